#pragma once

#include "bridge/EditorHost.h"
#include "platform/vst3/Object.h"
#include "plugin/EditorSlot.h"

#include <atomic>
#include <memory>
#include <thread>

class AM_VST3_Controller;
class SharedEngine;

/// The editor as VST 3 hosts know it: lives in their window and on their event loop, and tells them what the user does.
/// A host may keep it longer than its controller.
class AM_VST3_ViewInterface final : public vst3::Object<vst3::IPlugView>, private EditorHost {
public:
    explicit AM_VST3_ViewInterface(AM_VST3_Controller& controller);
    ~AM_VST3_ViewInterface() override;

    // --- IPlugView
    int32_t isPlatformTypeSupported(const char* type) override;
    int32_t attached(void* parent, const char* type) override;
    int32_t removed() override;
    int32_t onWheel(float) override { return vst3::ok; } // the window hears of it
    int32_t onKeyDown(char16_t character, int16_t key, int16_t modifiers) override;
    int32_t onKeyUp(char16_t, int16_t, int16_t) override { return vst3::ok; }
    int32_t getSize(vst3::ViewRect* size) override;
    int32_t onSize(vst3::ViewRect* size) override;
    int32_t onFocus(uint8_t) override { return vst3::ok; }
    int32_t setFrame(vst3::IPlugFrame* newFrame) override;
    int32_t canResize() override { return vst3::isFalse; }
    int32_t checkSizeConstraint(vst3::ViewRect*) override { return vst3::ok; }

    // --- For the controller
    void leaveController(); // its last call
    void engineChanged();
    void presentPresetChanged();
    void showStoredPresetName();
    /// On any thread. False on all but the editor's: then its next tick has to show the value.
    bool showHostValue(int parameter, float value);

private:
    class LoopClient;

    // --- EditorHost
    AM_AudioMan* getAudioMan() override;
    ChangeMarks* getChangeMarks() override;
    std::unique_ptr<AM_AudioMan> createEngine() override;
    void beginEdit(int parameter) override;
    void setParameterAutomated(int parameter, float value) override;
    void endEdit(int parameter) override;
    void resize(int width, int height) override;
    void storeProgramName(const char* name) override;

    bool open();
    void close();
    void runLoop();
    void hold(int parameter, bool isHeld);

    AM_VST3_Controller* controller;    // null once it has ended
    vst3::IPlugFrame* frame = nullptr; // the host's to keep
    void* parentWindow = nullptr;      // while it is attached
    vst3::ViewRect rect{};

    std::shared_ptr<SharedEngine> engine; // of the open editor
    EditorSlot editor;
    std::atomic<std::thread::id> thread; // the editor's while it is open
    vst3::Reference<LoopClient> loopClient;
    bool isOutdated = false; // the editor shows an engine that the controller has left
};
