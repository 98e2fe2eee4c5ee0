/*
 * Declares the effect that joins the engine side, AM_VST_base, to the editor side, EditorHost.
 * Where both bases want the same service, a one-line override here forwards the editor's call to
 * the host side. The host's requests and the engine's reports come in through dispatcher,
 * vendorSpecific and hostCallback, which this class overrides on top of the base.
 */
#pragma once

#include "bridge/EditorHost.h"
#include "plugin/vst2/VST_base.h"

#include <string>

class AM_VST_Editor;

/// The plug-in that VST 2.4 hosts get: the engine, its editor, and what hosts of NKS controllers want to know.
class AM_VST_Edit final : public AM_VST_base, public EditorHost {
public:
    explicit AM_VST_Edit(audioMasterCallback host);
    // Defined out of line because AM_VST_Editor is only forward declared here, and the unique_ptr
    // below can delete it only where the type is complete.
    ~AM_VST_Edit() override;

    intptr_t dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) override;
    intptr_t vendorSpecific(int32_t index, intptr_t value, void* pointer, float number) override;
    void hostCallback(int32_t type, int32_t value, void* extra) override;

    // --- EditorHost
    AM_AudioMan* getAudioMan() override { return AM_VST_base::getAudioMan(); }
    ChangeMarks* getChangeMarks() override { return AM_VST_base::getChangeMarks(); }
    std::unique_ptr<AM_AudioMan> createEngine() override;
    void beginEdit(int parameter) override;
    // The call is qualified: without AudioEffectX:: it would find this override again and recurse
    // without end.
    void setParameterAutomated(int parameter, float value) override {
        AudioEffectX::setParameterAutomated(parameter, value);
    }
    void endEdit(int parameter) override;
    void resize(int width, int height) override;
    // Returns the stored name; the base's overload with a char buffer shortens long names for the
    // host.
    std::string getProgramName() override { return getStoredProgramName(); }
    void storeProgramName(const char* name) override { AM_VST_base::storeProgramName(name); }

    using AM_VST_base::canHostDo;
    using AM_VST_base::getProgramName;
    using AM_VST_base::sizeWindow;

private:
    void hold(int parameter, bool isHeld);
    bool sendNksNotification(int32_t id, void* data, intptr_t size);
    void sendKeyLights(int32_t percent);
    void sendControllerPages();
    void sendHeldKeys();

    const bool hostSurvivesGestures;
    std::unique_ptr<AM_VST_Editor> editor;
    std::string nksAssignmentBuffer; // the controller pages last sent: the host may go on reading them
};
