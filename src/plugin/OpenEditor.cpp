/*
 * Builds the editor from the bottom up: the view interface, then the view manager, and last the
 * window, in the size that the bounds have after initialize. Paths, description and screen size
 * are set before initialize. Keys from the host are translated, checked for repetition and handed
 * to the view manager.
 */
#include "plugin/OpenEditor.h"

#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"
#include "editor/ControlTypes.h"
#include "editor/core/EditorWindow.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "platform/Input.h"
#include "plugin/EditorKeys.h"
#include "storage/FileObject.h"

#include <chrono>

using AM_STD::debugLog;

// Runs before the other constructor does, so a missing engine throws before any part of the editor
// is made.
static std::unique_ptr<AM_View_Interface> makeViewInterface(EditorHost& host) {
    if (!host.getAudioMan())
        throw "There is no engine to edit";
    return std::make_unique<AM_View_Interface>(host);
}

OpenEditor::OpenEditor(EditorHost& host, void* parentWindow) : OpenEditor(makeViewInterface(host), parentWindow) {}

OpenEditor::OpenEditor(std::unique_ptr<AM_View_Interface> newInterface, void* parentWindow)
    : viewInterface(std::move(newInterface)) {
    const AM_ProcessDescription description = viewInterface->copyPluginDescription();
    viewMan = std::make_unique<AM_ViewMan>(*viewInterface, getEditorTypes());

    AM_Directory dataFolder;
    dataFolder.setToSpecialFolder(AM_Folder_Data, 0, description.makerName, description.fileBaseName);
    const std::string path = toDiskPath(dataFolder.getPath());
    viewMan->setPath(AM_ViewPath_Scripts, path + "Scripts/");
    viewMan->setPath(AM_ViewPath_Images, path + "Images/");
    viewMan->setPath(AM_ViewPath_Fonts, path + "Fonts/");
    viewMan->setProcessDescription(description);
    int screenWidth = 0, screenHeight = 0;
    platform::getScreenSize(screenWidth, screenHeight);
    viewMan->setScreenSize(screenWidth, screenHeight);

    debugLog("Before ViewMan->initialize()");
    AM_Rect bounds{0, 0, 1142, 560}; // until the skin gives its own
    viewMan->initialize(bounds);
    debugLog("After ViewMan->initialize()");
    width = static_cast<int>(bounds.width);
    height = static_cast<int>(bounds.height);

    debugLog("NEW WINDOW");
    window = std::make_unique<EditorWindow>(width, height, parentWindow, viewMan.get());
    debugLog("created.");
}

OpenEditor::~OpenEditor() = default;

bool OpenEditor::handleHostKey(int virtualKey, int character, int modifiers) {
    using namespace std::chrono;
    // The same key at 1000 and 1600 ms counts as held, as 600 is within the limit; at 1000 and
    // 1800 ms it is a new press.
    static constexpr uint32_t longestDelay = 700; // ms until a held key repeats
    platform::KeyPress press = translateHostKey(virtualKey, character, modifiers);
    // From the steady clock, as a change of the system's time would spoil the difference below.
    press.milliseconds =
        static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
    // Hosts don't say whether a key is held.
    press.isRepeat = press.key == lastHostKey.key && press.text == lastHostKey.text &&
                     press.milliseconds - lastHostKey.milliseconds <= longestDelay;
    // Kept whether the editor uses the key or not. Each press is measured from the one before it,
    // so a key held for many seconds stays a repeat.
    lastHostKey = press;
    return viewMan->handleKeyPress(press);
}
