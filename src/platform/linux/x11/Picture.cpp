/*
 * Keeps the pixels of a window and puts areas of them on the screen. The constructor first tries
 * memory shared with the X server and falls back to a vector of its own; whether there is a
 * segment tells the other methods which of the two it is. An area has to be written, which
 * converts it to the layout of the server, before it is shown.
 */
#include "platform/linux/x11/Picture.h"

#include <algorithm>
#include <cstring>
#include <sys/mman.h>
#include <unistd.h>

namespace x11 {

Picture::Picture(const Connection& connection, int width, int height)
    : connection(connection), width(width), height(height) {
    // The leading size_t makes the whole product wide, so large sizes don't overflow an int.
    const size_t count = size_t{1} * width * height;
    if (share(count * sizeof(uint32_t)))
        return;
    ownMemory.resize(count);
    pixels = ownMemory.data();
}

Picture::~Picture() {
    if (segment == XCB_NONE)
        return;
    xcb_shm_detach(connection, segment);
    munmap(pixels, size_t{1} * width * height * sizeof(uint32_t));
}

bool Picture::share(size_t size) {
    const xcb_query_extension_reply_t* extension = xcb_get_extension_data(connection, &xcb_shm_id);
    if (!extension || !extension->present)
        return false;
    const int file = memfd_create("picture", MFD_CLOEXEC);
    // A new memory file is empty; it has to get its size before the mapping can be used.
    void* const memory = file >= 0 && ftruncate(file, static_cast<off_t>(size)) == 0
                             ? mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                             : MAP_FAILED;
    if (memory == MAP_FAILED) {
        close(file);
        return false;
    }
    const xcb_shm_seg_t id = xcb_generate_id(connection);
    const auto cookie = xcb_shm_attach_fd_checked(connection, id, file, true); // this closes the file
    // Waits for the server, so a refusal shows here and not at the first picture. A broken
    // connection yields no error, hence the second test.
    if (const Answer<xcb_generic_error_t> error{xcb_request_check(connection, cookie)}; error || !connection.works()) {
        munmap(memory, size);
        return false;
    }
    // Set only after success, because the destructor detaches and unmaps whatever has a segment.
    segment = id;
    pixels = static_cast<uint32_t*>(memory);
    return true;
}

void Picture::write(const uint8_t* source, int bytesPerRow, const WindowArea& area) {
    for (int y = area.y; y < area.y + area.height; y++) {
        // The source is the first pixel of the whole picture, not of the area.
        const uint8_t* from = source + ptrdiff_t{1} * y * bytesPerRow + ptrdiff_t{4} * area.x;
        uint32_t* to = pixels + ptrdiff_t{1} * y * width + area.x;
        for (int i = 0; i < area.width; i++) {
            uint32_t pixel;
            memcpy(&pixel, from + 4 * i, 4);
            // The bytes 11 22 33 in hexadecimal are read as 0x332211 on a little-endian machine
            // and become 0xFF112233. Red and blue change places, green stays, and alpha is made
            // opaque.
            to[i] = 0xFF000000 | (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
        }
    }
}

void Picture::show(xcb_window_t window, xcb_gcontext_t graphics, uint8_t depth, const WindowArea& area) const {
    if (segment != XCB_NONE) {
        xcb_shm_put_image(connection, window, graphics, width, height, area.x, area.y, area.width, area.height, area.x,
                          area.y, depth, XCB_IMAGE_FORMAT_Z_PIXMAP, false, segment, 0);
        return;
    }
    // Whole rows, because they lie together, in requests of the largest size.
    constexpr size_t header = 32;
    const size_t rowSize = size_t{4} * width;
    // The limit is given in units of four bytes. The room kept for the header is a little more
    // than a request needs.
    const size_t largestRequest = size_t{xcb_get_maximum_request_length(connection)} * 4 - header;
    // With a width of 1000 and a limit of 65535 units, 262108 bytes hold 65 rows of 4000. At least
    // 1, or the loop below would never advance.
    const int rowsPerRequest = static_cast<int>(std::max<size_t>(largestRequest / rowSize, 1));
    for (int y = area.y; y < area.y + area.height; y += rowsPerRequest) {
        const int rows = std::min(rowsPerRequest, area.y + area.height - y);
        xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, window, graphics, width, rows, 0, y, 0, depth,
                      rows * rowSize, reinterpret_cast<const uint8_t*>(pixels + ptrdiff_t{1} * y * width));
    }
}

} // namespace x11
