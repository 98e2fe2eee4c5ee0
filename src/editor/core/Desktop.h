#pragma once

#include "platform/DragDrop.h"
#include "platform/Window.h"

#include <cstdint>
#include <string>
#include <string_view>

/// What an editor asks of the desktop it is shown on. Its window implements this; tests have their own.
class Desktop {
public:
    virtual ~Desktop() = default;

    /// Shows an area of the editor's picture: R, G, B, A bytes, `bytesPerRow` apart, counted from the whole picture's
    /// first pixel.
    virtual void present(const uint8_t* pixels, int bytesPerRow, const WindowArea& area) = 0;
    /// The editor has a new size in pixels.
    virtual void setSize(int width, int height) = 0;

    virtual void getCursorPosition(int& x, int& y) = 0; // on the screen
    virtual int getModifierKeys() = 0;                  // platform::Modifier, at this moment
    virtual int getMouseModifierState() = 0;            // the same with the secondary button

    /// Begins a drag out of the editor and returns at once; AM_ViewMan::handleDragFinished hears of its end. False when
    /// there can be none.
    virtual bool startDrag(AM_DragDropType type, std::string_view data) = 0;
    virtual void cancelDrag() = 0;

    /// Opens a folder that exists, or an http, https or mailto address.
    virtual bool open(const std::string& folderOrAddress) = 0;

    virtual void takeKeyboardFocus() = 0;
    virtual void setClipboardText(std::string_view text) = 0;
    virtual void requestClipboardText() = 0; // AM_ViewMan::handleClipboardText brings the answer
};
