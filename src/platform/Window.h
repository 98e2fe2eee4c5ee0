#pragma once

#include "platform/DragDrop.h"
#include "platform/Input.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

struct WindowArea {
    int x, y, width, height; // pixels
};

/// Hears what happens to a window. Every call comes out of Window::processEvents, positions are pixels from the
/// window's corner, and the window may be destroyed in any of them.
class WindowClient {
public:
    virtual ~WindowClient() = default;

    /// While the answer is true the pointer belongs to the window until the release, and further presses are ignored.
    virtual bool mouseDown(const platform::MousePress& press) = 0;
    virtual void mouseMove(float x, float y, bool isButtonHeld) = 0;
    virtual void mouseUp(float x, float y) = 0;
    virtual void mouseWheel(float x, float y, int modifiers, float steps) = 0; // steps is 1 (up) or -1

    /// False gives the key back to the host.
    virtual bool keyDown(const platform::KeyPress& press) = 0;

    /// Pixels of this area were lost: present them again.
    virtual void expose(const WindowArea& area) = 0;
    /// The host has hidden the window, perhaps with its own. Known once there was a press in it.
    virtual void hidden() = 0;
    /// Comes every 25 ms, or as often as the host gives us time.
    virtual void tick() = 0;

    /// Something is dragged over the window. AM_DragDropType_None at (-1, -1) says that it has left.
    virtual void dragOver(float x, float y, int modifiers, int type) = 0;
    virtual void drop(float x, float y, int modifiers, int type, std::string_view data) = 0;
    /// Of several files only the first comes.
    virtual void dropFile(float x, float y, int modifiers, const std::string& path) = 0;
    /// A drag that began here is over. The distance is how far the pointer went, in pixels.
    virtual void dragFinished(float distance) = 0;

    /// The answer to Window::requestClipboardText.
    virtual void clipboardText(std::string_view text) = 0;
};

/// A window inside the host's own. Nothing here waits: events are taken when processEvents is called.
class Window {
public:
    /// `parent` is the host's window in the form of the system: an X11 window id. Null when there is no display or the
    /// parent doesn't exist.
    static std::unique_ptr<Window> create(void* parent, int width, int height, WindowClient& client);
    virtual ~Window() = default;

    virtual void setSize(int width, int height) = 0;
    virtual WindowArea getScreenArea() const = 0;

    /// Shows an area of a picture as large as the window: R, G, B, A bytes, `bytesPerRow` apart. Alpha is ignored.
    virtual void present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) = 0;

    /// Takes all waiting events and, when 25 ms have passed, the tick.
    virtual void processEvents() = 0;
    /// Becomes readable when events wait.
    virtual int getFileDescriptor() const = 0;

    virtual DragDrop& getDragDrop() = 0;

    virtual void takeKeyboardFocus() = 0;
    virtual void setClipboardText(std::string_view text) = 0;
    /// WindowClient::clipboardText brings the answer; none comes when the clipboard holds no text.
    virtual void requestClipboardText() = 0;
};
