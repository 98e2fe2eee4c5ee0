#pragma once

#include "platform/Window.h"
#include "platform/linux/x11/Connection.h"

#include <vector>
#include <xcb/shm.h>

namespace x11 {

/// All pixels of a window, in memory that the X server reads by itself. Where it can't, they go through the connection.
class Picture {
public:
    Picture(const Connection& connection, int width, int height);
    ~Picture();
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    /// Takes over an area, which lies inside, from rows of R, G, B, A bytes.
    void write(const uint8_t* source, int bytesPerRow, const WindowArea& area);
    /// The server may read later, and then finds what has been written meanwhile: that only shows it earlier.
    void show(xcb_window_t window, xcb_gcontext_t graphics, uint8_t depth, const WindowArea& area) const;

private:
    bool share(size_t size);

    const Connection& connection;
    const int width, height;
    uint32_t* pixels = nullptr;
    xcb_shm_seg_t segment = XCB_NONE; // none: the pixels lie in `ownMemory`
    std::vector<uint32_t> ownMemory;
};

} // namespace x11
