#include "platform/Input.h"

#include "platform/linux/x11/Connection.h"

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
    return x11::modifiersOf(state) | (state & XCB_BUTTON_MASK_3 ? ModifierSecondary : 0);
}

void getCursorPosition(int& x, int& y) {
    const x11::Pointer pointer = queryPointer();
    x = pointer.x;
    y = pointer.y;
}

void getScreenSize(int& width, int& height) {
    const x11::Connection connection;
    width = connection.works() ? connection.screen()->width_in_pixels : 0;
    height = connection.works() ? connection.screen()->height_in_pixels : 0;
}

} // namespace platform
