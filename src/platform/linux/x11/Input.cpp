/*
 * Answers questions about modifier keys, the cursor and the screen for callers that have no window
 * at hand. Each call makes a connection of its own, so it costs at least one round trip to the
 * server, and without a working connection the result is a default one.
 */
#include "platform/Input.h"

#include "platform/linux/x11/Connection.h"

#include <xcb/randr.h>

namespace platform {

namespace {

x11::Pointer queryPointer() {
    const x11::Connection connection;
    return connection.works() ? connection.queryPointer() : x11::Pointer{};
}

} // namespace

int getModifierKeys() {
    return x11::modifiersOf(queryPointer().modifiers);
}

int getMouseModifierState() {
    const uint16_t state = queryPointer().modifiers;
    // The right button counts as a modifier here, as it does for presses in the window.
    return x11::modifiersOf(state) | (state & XCB_BUTTON_MASK_3 ? ModifierSecondary : 0);
}

void getCursorPosition(int& x, int& y) {
    const x11::Pointer pointer = queryPointer();
    x = pointer.x;
    y = pointer.y;
}

/// Of several monitors it is the largest: a window that fits there can be moved to it.
void getScreenSize(int& width, int& height) {
    width = height = 0;
    const x11::Connection connection;
    if (!connection.works())
        return;
    // The whole screen spans all monitors together. It remains the answer when RandR is missing or
    // its request fails.
    width = connection.screen()->width_in_pixels;
    height = connection.screen()->height_in_pixels;

    const xcb_query_extension_reply_t* const extension = xcb_get_extension_data(connection, &xcb_randr_id);
    if (!extension || !extension->present)
        return;
    const auto cookie = xcb_randr_get_monitors(connection, connection.screen()->root, true);
    const x11::Answer<xcb_randr_get_monitors_reply_t> reply{xcb_randr_get_monitors_reply(connection, cookie, nullptr)};
    // Compared by area: 2560 x 1440 gives 3686400 and beats 1920 x 1080 with 2073600. Of equal
    // ones the first stays.
    int largest = 0;
    for (auto i = reply ? xcb_randr_get_monitors_monitors_iterator(reply.get()) : xcb_randr_monitor_info_iterator_t{};
         i.rem > 0; xcb_randr_monitor_info_next(&i))
        if (const int area = i.data->width * i.data->height; area > largest) {
            largest = area;
            width = i.data->width;
            height = i.data->height;
        }
}

} // namespace platform
