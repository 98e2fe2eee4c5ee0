#pragma once

#include "plugin/vst2/VST_base.h"

#include <string>

/// The plug-in that VST 2.4 hosts get: the engine, and what hosts of NKS controllers want to know.
class AM_VST_Edit final : public AM_VST_base {
public:
    explicit AM_VST_Edit(audioMasterCallback host);
    ~AM_VST_Edit() override;

    intptr_t dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) override;
    intptr_t vendorSpecific(int32_t index, intptr_t value, void* pointer, float number) override;
    void hostCallback(int32_t type, int32_t value, void* extra) override;

private:
    bool sendNksNotification(int32_t id, void* data, intptr_t size);
    void sendKeyLights(int32_t percent);
    void sendControllerPages();
    void sendHeldKeys();

    std::string nksAssignmentBuffer; // the controller pages last sent: the host may go on reading them
};
