#pragma once

#include "platform/Input.h"

#include <memory>

class AM_View_Interface;
class AM_ViewMan;
class EditorHost;
class EditorWindow;

/// The editor while a host shows it: all that a wrapper puts into its host's window.
class OpenEditor {
public:
    /// Throws when it can't be shown; then nothing is left of it.
    OpenEditor(EditorHost& host, void* parentWindow);
    OpenEditor(std::unique_ptr<AM_View_Interface> viewInterface, void* parentWindow);
    ~OpenEditor();

    AM_View_Interface& getViewInterface() { return *viewInterface; }
    AM_ViewMan& getViewMan() { return *viewMan; }
    EditorWindow& getWindow() { return *window; }
    /// A key that the host has got itself. False when the editor doesn't use it.
    bool handleHostKey(int virtualKey, int character, int modifiers);
    int getWidth() const { return width; } // pixels, when it was opened
    int getHeight() const { return height; }

private:
    // Deleted from the last to the first: the window still calls the view manager, and that the view interface.
    std::unique_ptr<AM_View_Interface> viewInterface;
    std::unique_ptr<AM_ViewMan> viewMan;
    std::unique_ptr<EditorWindow> window;
    int width = 0, height = 0;
    platform::KeyPress lastHostKey{};
};
