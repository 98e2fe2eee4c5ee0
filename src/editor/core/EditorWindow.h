#pragma once

#include "editor/core/Desktop.h"

#include <memory>

class AM_ViewMan;

/// The editor's window inside the host's: brings the view manager what the user does, and the desktop what it asks for.
class EditorWindow final : public Desktop, private WindowClient {
public:
    /// The view manager is initialised by then; it isn't owned. Throws when there can be no window.
    EditorWindow(int width, int height, void* parent, AM_ViewMan* viewMan);
    ~EditorWindow() override;
    EditorWindow(const EditorWindow&) = delete;
    EditorWindow& operator=(const EditorWindow&) = delete;

    /// For hosts that leave their own windows to the plug-in. Here those are out of reach, so only ours changes.
    void resizeHostWindows(int width, int height);

    /// The host calls this from its loop, as often as it can and when the descriptor is readable.
    void processEvents();
    int getFileDescriptor() const { return window->getFileDescriptor(); }
    WindowArea getScreenArea() const { return window->getScreenArea(); }

    // --- Desktop
    void present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) override;
    void setSize(int width, int height) override;
    void getCursorPosition(int& x, int& y) override;
    int getModifierKeys() override;
    int getMouseModifierState() override;
    bool startDrag(AM_DragDropType type, std::string_view data) override;
    void cancelDrag() override;
    bool open(const std::string& folderOrAddress) override;
    void takeKeyboardFocus() override;
    void setClipboardText(std::string_view text) override;
    void requestClipboardText() override;

private:
    // --- WindowClient
    bool mouseDown(const platform::MousePress& press) override;
    void mouseMove(float x, float y, bool isButtonHeld) override;
    void mouseUp(float x, float y) override;
    void mouseWheel(float x, float y, int modifiers, float steps) override;
    bool keyDown(const platform::KeyPress& press) override;
    void expose(const WindowArea& area) override;
    void hidden() override;
    void tick() override;
    void dragOver(float x, float y, int modifiers, int type) override;
    void drop(float x, float y, int modifiers, int type, std::string_view data) override;
    void dropFile(float x, float y, int modifiers, const std::string& path) override;
    void dragFinished(float distance) override;
    void clipboardText(std::string_view text) override;

    AM_ViewMan& viewMan;
    std::unique_ptr<Window> window;
};
