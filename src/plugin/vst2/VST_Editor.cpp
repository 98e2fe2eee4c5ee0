/*
 * Carries the host's editor calls to the open editor, which the slot `editor` holds between open
 * and close. Time, keys and wheel reach it through the slot. The size lives in an atomic rectangle
 * that resize updates and getRect copies out for the host. A new size goes through resize, which
 * open also calls once the view exists, and which settles with the host who changes the window.
 */
#include "plugin/vst2/VST_Editor.h"

#include "bridge/ViewInterface.h"
#include "editor/core/EditorWindow.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "plugin/vst2/VST_Edit.h"

#include <algorithm>
#include <string>
#include <string_view>

using AM_STD::debugLog;

AM_VST_Editor::AM_VST_Editor(AM_VST_Edit& plugin) : AEffEditor(&plugin), plugin(plugin) {
    plugin.setEditor(this);
}

AM_VST_Editor::~AM_VST_Editor() = default;

void AM_VST_Editor::setSize(int width, int height) {
    // The rectangle has 16-bit fields, so a width of 40000 is stored as 32767 and a width of 0 as
    // 1. Height comes before width in its order.
    constexpr int largest = INT16_MAX;
    rect = {0, 0, static_cast<int16_t>(std::clamp(height, 1, largest)),
            static_cast<int16_t>(std::clamp(width, 1, largest))};
}

bool AM_VST_Editor::getRect(ERect** answer) {
    // While closed, the size is computed afresh; once open, the last resize decides.
    if (!editor.isOpen())
        setSize(plugin.getSizedWidth(), plugin.getSizedHeight());
    const ERect size = rect;
    debugLog("AM_VST_Editor::getRect %d x %d", size.right, size.bottom);
    // The host receives a pointer, so it must point to a member that outlives this call. The store
    // is atomic because several threads may ask at once.
    std::atomic_ref(reportedRect).store(size);
    *answer = &reportedRect;
    return true;
}

bool AM_VST_Editor::open(void* parentWindow) {
    debugLog("AM_VST_Editor::open");
    this->parentWindow = parentWindow;
    return editor.open(plugin, parentWindow, [this](OpenEditor& opened) {
        std::string name = plugin.getStoredProgramName();
        if (name == "...")
            name = "initialize";
        // The placeholder name "..." is shown as "initialize". That name is set directly, while
        // other names make the view present the preset and announce it.
        if (name == "initialize") {
            opened.getViewInterface().externSetPresetName(name.c_str());
        } else {
            opened.getViewInterface().presentPresetChanged();
            opened.getViewMan().announcePresetName();
        }
        resize(opened.getWidth(), opened.getHeight());
        debugLog("/ AM_VST_Editor::open");
    });
}

void AM_VST_Editor::close() {
    if (!editor.isOpen())
        return;
    editor.close();
    // Without this, a parameter still held when the window closes would stay held, and
    // setParameter would go on ignoring the host's values for it.
    plugin.getHeldParameters().releaseAll();
    AEffEditor::close();
    debugLog("closed editor.");
}

void AM_VST_Editor::idle() {
    editor.use([](OpenEditor& opened) { opened.getWindow().processEvents(); });
}

void AM_VST_Editor::resize(int width, int height) {
    setSize(width, height);
    OpenEditor* const opened = editor.get();
    if (!opened)
        return;
    opened->getViewMan().addDirtyRect();
    // If the host can size windows, the editor's own window follows only when the host agrees. If
    // it can't, the host's windows are resized directly. Orion gets the direct resize in either
    // case.
    const bool isAsked = plugin.canHostDo("sizeWindow") > 0;
    if (isAsked && plugin.sizeWindow(width, height))
        opened->getWindow().setSize(width, height);
    if (!isAsked || std::string_view(plugin.getAudioMan()->getHostName()) == "Orion")
        opened->getWindow().resizeHostWindows(width, height);
}

bool AM_VST_Editor::onKeyDown(const VstKeyCode& keyCode) {
    // Stays false unless the open editor takes the key, so the host may then use it itself.
    bool isHandled = false;
    editor.use([&](OpenEditor& opened) {
        isHandled = opened.handleHostKey(keyCode.virtualKey, keyCode.character, keyCode.modifiers);
    });
    debugLog(isHandled
                 ? "key handled by orvi plugin"
                 : "orvi plugin doesn't use key, returns false (VST) or jumps to default key handler (WindowProc)");
    return isHandled;
}

bool AM_VST_Editor::onWheel(float distance) {
    editor.use([=](OpenEditor& opened) {
        // The cursor is given in screen coordinates and the view wants its own: a cursor at x 500
        // over a window starting at 420 becomes 80.
        const WindowArea area = opened.getWindow().getScreenArea();
        int x = 0, y = 0;
        platform::getCursorPosition(x, y);
        opened.getViewMan().handleMouseWheel({static_cast<float>(x - area.x), static_cast<float>(y - area.y)},
                                             platform::getModifierKeys(), distance);
    });
    return true;
}
