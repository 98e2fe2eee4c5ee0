/*
 * Connects the view manager with a native window, in both directions. What the editor asks of its
 * desktop goes to the window or to the platform's functions; what the window reports goes to the
 * view manager through logExceptions(), with coordinates packed into points. The view manager
 * knows this object only between the end of the constructor and the start of the destructor, and
 * has to outlive it. Drags and drops are more than passed on: their data is adapted to what other
 * programs send and expect.
 */
#include "editor/core/EditorWindow.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "foundation/LogExceptions.h"
#include "platform/Files.h"
#include "platform/Folders.h"
#include "platform/Shell.h"

#include <strings.h>

using AM_STD::debugLog;
using AM_STD::logExceptions;

namespace {

// A function of its own, so that the checks run within the initialiser list, before the pointer is
// followed.
AM_ViewMan& checkArguments(int width, int height, void* ptr, AM_ViewMan* ViewMan) {
    AM_ASSERT(ViewMan != NULL);
    AM_ASSERT(ptr != NULL);
    AM_ASSERT(width > 0);
    AM_ASSERT(height > 0);
    return *ViewMan;
}

/// Writes a phrase where other programs can fetch it: the next one replaces it. Answers the path, or nothing.
std::string writeMidiFile(std::string_view data) {
    const std::string folder = platform::getPrivateFolder();
    const std::string path = folder + "/orvi_midi.mid";
    // Without a private folder the path would point to the root of the file system, so nothing is
    // written and an error stands in.
    const int error = folder.empty() ? ENOENT : platform::replaceFile(path, data);
    if (error)
        debugLog("can't write %s: error %d", path, error);
    return error ? std::string() : path;
}

} // namespace

EditorWindow::EditorWindow(int width, int height, void* parent, AM_ViewMan* viewMan)
    : viewMan(checkArguments(width, height, parent, viewMan)), window(Window::create(parent, width, height, *this)) {
    // Thrown before the view manager hears of this object: no destructor runs after a failed
    // constructor, and the pointer would be left behind. What is thrown is a plain `const char*`.
    if (!window)
        throw "The editor can't open a window here";
    viewMan->setDesktop(this);
}

EditorWindow::~EditorWindow() {
    // Runs before the members are destroyed, so the view manager no longer reaches a window that
    // is going away.
    viewMan.setDesktop(nullptr);
}

void EditorWindow::resizeHostWindows(int width, int height) {
    debugLog("WINDOW SET TO %d+%d %d+%d", width, 0, height, 0);
    window->setSize(width, height);
}

void EditorWindow::processEvents() {
    window->processEvents();
}

// Desktop

void EditorWindow::present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) {
    window->present(pixels, bytesPerRow, area);
}

void EditorWindow::setSize(int width, int height) {
    window->setSize(width, height);
}

void EditorWindow::getCursorPosition(int& x, int& y) {
    platform::getCursorPosition(x, y);
}

int EditorWindow::getModifierKeys() {
    return platform::getModifierKeys();
}

int EditorWindow::getMouseModifierState() {
    return platform::getMouseModifierState();
}

bool EditorWindow::startDrag(AM_DragDropType type, std::string_view data) {
    AM_ASSERT(type >= AM_DragDropType_Unknown);
    AM_ASSERT(type < Num_AM_DragDropTypes);
    if (type == AM_DragDropType_Unknown)
        return false;
    std::string sent(data);
    if (type == AM_DragDropType_PresetFile && !sent.ends_with('\0'))
        sent += '\0'; // others read up to it
    // A phrase is offered both as data and as a file. If the file can't be written, the path is
    // empty and the drag begins all the same.
    window->getDragDrop().doDragDrop(type, sent, type == AM_DragDropType_MidiFile ? writeMidiFile(data) : "");
    return true;
}

void EditorWindow::cancelDrag() {
    window->getDragDrop().cancel();
}

bool EditorWindow::open(const std::string& folderOrAddress) {
    return platform::openInDesktop(folderOrAddress);
}

void EditorWindow::takeKeyboardFocus() {
    window->takeKeyboardFocus();
}

void EditorWindow::setClipboardText(std::string_view text) {
    window->setClipboardText(text);
}

void EditorWindow::requestClipboardText() {
    window->requestClipboardText();
}

// WindowClient

bool EditorWindow::mouseDown(const platform::MousePress& press) {
    // Stays false if the handler breaks off, so the press doesn't count as taken.
    bool isTaken = false;
    logExceptions([&] { isTaken = viewMan.handleMouseDown({press.x, press.y}, press.modifiers, press.milliseconds); });
    return isTaken;
}

void EditorWindow::mouseMove(float x, float y, bool isButtonHeld) {
    logExceptions([&] { viewMan.handleMouseDrag({x, y}, isButtonHeld); });
}

void EditorWindow::mouseUp(float x, float y) {
    logExceptions([&] { viewMan.handleMouseUp({x, y}); });
}

void EditorWindow::mouseWheel(float x, float y, int modifiers, float steps) {
    logExceptions([&] { viewMan.handleMouseWheel({x, y}, modifiers, steps); });
}

bool EditorWindow::keyDown(const platform::KeyPress& press) {
    bool isUsed = false;
    logExceptions([&] {
        debugLog("WM_KEYDOWN %d", press.key);
        isUsed = viewMan.handleKeyPress(press);
    });
    return isUsed;
}

void EditorWindow::expose(const WindowArea& area) {
    logExceptions([&] { viewMan.presentArea(area); });
}

/// Many hosts do no more than this when the user closes the editor. What he no longer sees would still learn.
void EditorWindow::hidden() {
    logExceptions([&] { viewMan.abandonMidiLearn(); });
}

void EditorWindow::tick() {
    logExceptions([&] { viewMan.handleTimer(); });
}

void EditorWindow::dragOver(float x, float y, int modifiers, int type) {
    logExceptions([&] {
        debugLog("handleDragOver( %d )", type);
        viewMan.handleDragOver({x, y}, modifiers, type);
        debugLog("DONE with handleDragOver");
    });
}

void EditorWindow::drop(float x, float y, int modifiers, int type, std::string_view data) {
    logExceptions([&] {
        // Text ends at its first zero byte, as startDrag() adds one to presets, and is taken whole
        // if there is none. A MIDI file may have zeros anywhere and is passed on uncut.
        const bool isText = type == AM_DragDropType_PresetFile || type == AM_DragDropType_Text;
        viewMan.handleDrop({x, y}, modifiers, type, isText ? data.substr(0, data.find('\0')) : data);
    });
    // A drop ends with the button's release, which the view manager gets as a separate call after
    // the drop.
    mouseUp(x, y);
}

void EditorWindow::dropFile(float x, float y, int modifiers, const std::string& path) {
    std::string content;
    logExceptions([&] {
        debugLog("GOT FILE %s", path);
        constexpr std::string_view extension = ".mid";
        // The length is checked first, as a path like "a.c" is shorter than the extension and the
        // pointer would fall before its start. Case doesn't matter, so "SONG.MID" passes.
        const bool isMidi = path.size() >= extension.size() &&
                            strcasecmp(path.c_str() + path.size() - extension.size(), extension.data()) == 0;
        if (!isMidi || platform::readFile(path, content) != 0)
            content.clear();
    });
    if (content.empty())
        dragOver(-1, -1, modifiers, AM_DragDropType_None); // nothing that could be dropped
    else
        drop(x, y, modifiers, AM_DragDropType_MidiFile, content);
}

void EditorWindow::dragFinished(float distance) {
    logExceptions([&] { viewMan.handleDragFinished(distance); });
}

void EditorWindow::clipboardText(std::string_view text) {
    logExceptions([&] { viewMan.handleClipboardText(text); });
}
