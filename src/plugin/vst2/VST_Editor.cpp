#include "plugin/vst2/VST_Editor.h"

#include "bridge/ViewInterface.h"
#include "editor/core/EditorWindow.h"
#include "editor/core/Protocol.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/LogExceptions.h"
#include "plugin/OpenEditor.h"
#include "plugin/vst2/VST_Edit.h"

#include <algorithm>
#include <string>
#include <string_view>

using AM_STD::debugLog;

namespace {

/// The host's keys as the editor knows them; 0 for those that it leaves to the host.
int translateKey(const VstKeyCode& keyCode, bool withEditorKeys) {
    using namespace vst2;
    constexpr std::string_view editorKeys = "gcsih"; // F1 to F5
    switch (keyCode.virtualKey) {
    case keyReturn:
    case keyEnter:
        return AM_Key_Enter;
    case keyEscape:
        return AM_Key_Escape;
    case keyLeft:
        return AM_Key_Left;
    case keyUp:
        return AM_Key_Up;
    case keyRight:
        return AM_Key_Right;
    case keyDown:
        return AM_Key_Down;
    case keyDelete:
        return AM_Key_Back;
    }
    const size_t functionKey = size_t(keyCode.virtualKey) - keyF1;
    if (functionKey < editorKeys.size())
        return withEditorKeys ? editorKeys[functionKey] : 0;
    return keyCode.virtualKey > lastKey ? keyCode.character : 0;
}

struct BusyScope {
    explicit BusyScope(bool& flag) : flag(flag), before(flag) { flag = true; }
    ~BusyScope() { flag = before; }
    bool& flag;
    const bool before;
};

} // namespace

AM_VST_Editor::AM_VST_Editor(AM_VST_Edit& plugin) : AEffEditor(&plugin), plugin(plugin) {
    plugin.setEditor(this);
}

AM_VST_Editor::~AM_VST_Editor() = default;

void AM_VST_Editor::setSize(int width, int height) {
    constexpr int largest = INT16_MAX;
    rect.right = static_cast<int16_t>(std::clamp(width, 1, largest));
    rect.bottom = static_cast<int16_t>(std::clamp(height, 1, largest));
}

bool AM_VST_Editor::getRect(ERect** answer) {
    if (!editor)
        setSize(plugin.getSizedWidth(), plugin.getSizedHeight());
    debugLog("AM_VST_Editor::getRect %d x %d", rect.right, rect.bottom);
    reportedRect = rect;
    *answer = &reportedRect;
    return true;
}

bool AM_VST_Editor::open(void* parentWindow) {
    if (isBusy)
        return false;
    close();
    debugLog("AM_VST_Editor::open");
    const BusyScope busy(isBusy);
    AM_STD::logExceptions([&] {
        this->parentWindow = parentWindow;
        editor = std::make_unique<OpenEditor>(plugin, parentWindow);
        std::string name = plugin.getStoredProgramName();
        if (name == "...")
            name = "initialize";
        if (name == "initialize") {
            editor->getViewInterface().externSetPresetName(name.c_str());
        } else {
            editor->getViewInterface().presentPresetChanged();
            editor->getViewMan().announcePresetName();
        }
        resize(editor->getWidth(), editor->getHeight());
        debugLog("/ AM_VST_Editor::open");
    });
    return editor != nullptr;
}

void AM_VST_Editor::close() {
    if (isBusy) {
        isClosing = true;
        return;
    }
    isClosing = false;
    if (!editor)
        return;
    editor.reset();
    AEffEditor::close();
    debugLog("closed editor.");
}

void AM_VST_Editor::idle() {
    if (editor && !isBusy) {
        const BusyScope busy(isBusy);
        editor->getWindow().processEvents();
    }
    if (isClosing && !isBusy)
        close();
}

void AM_VST_Editor::resize(int width, int height) {
    setSize(width, height);
    if (!editor)
        return;
    editor->getViewMan().addDirtyRect();
    const bool isAsked = plugin.canHostDo("sizeWindow") > 0;
    if (isAsked && plugin.sizeWindow(width, height))
        editor->getWindow().setSize(width, height);
    if (!isAsked || std::string_view(plugin.getAudioMan()->getHostName()) == "Orion")
        editor->getWindow().resizeHostWindows(width, height);
}

bool AM_VST_Editor::handleKeyEvent(int key, int modifiers) {
    if (!editor || isBusy)
        return false;
    const BusyScope busy(isBusy);
    debugLog("AM_VST_Editor::handleKeyEvent %d", key);
    return editor->getViewMan().handleKeyEvent(key, modifiers);
}

bool AM_VST_Editor::onKeyDown(const VstKeyCode& keyCode) {
    const int key = translateKey(keyCode, plugin.getAudioMan()->getPluginDescription()->editorAvailable);
    if (key != 0 && handleKeyEvent(key, 0)) {
        debugLog("key handled by orvi plugin");
        return true;
    }
    debugLog("orvi plugin doesn't use key, returns false (VST) or jumps to default key handler (WindowProc)");
    return false;
}

bool AM_VST_Editor::onWheel(float distance) {
    if (!editor || isBusy)
        return true;
    const BusyScope busy(isBusy);
    const WindowArea area = editor->getWindow().getScreenArea();
    int x = 0, y = 0;
    platform::getCursorPosition(x, y);
    editor->getViewMan().handleMouseWheel({static_cast<float>(x - area.x), static_cast<float>(y - area.y)},
                                          platform::getModifierKeys(), distance);
    return true;
}
