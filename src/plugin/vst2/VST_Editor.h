#pragma once

#include "platform/vst2/AEffEditor.h"
#include "plugin/EditorSlot.h"

#include <atomic>

class AM_VST_Edit;

/// The editor as VST 2.4 hosts know it: opens and closes it in their window, and passes keys, wheel and time on.
class AM_VST_Editor final : public AEffEditor {
public:
    /// Becomes the effect's editor. The effect deletes it.
    explicit AM_VST_Editor(AM_VST_Edit& plugin);
    ~AM_VST_Editor() override;

    bool getRect(ERect** answer) override;
    bool open(void* parentWindow) override;
    void close() override;
    bool isOpen() override { return editor.isOpen(); }
    void idle() override;
    bool onKeyDown(const VstKeyCode& keyCode) override;
    bool onWheel(float distance) override;

    /// The editor wants this size: the host's window follows, or is told to.
    void resize(int width, int height);

private:
    void setSize(int width, int height);

    AM_VST_Edit& plugin;
    std::atomic<ERect> rect{{0, 0, 460, 1042}}; // hosts ask on any thread
    ERect reportedRect = rect;                  // the host's to keep
    EditorSlot editor;
};
