/*
 * Opens a connection to the X server and wraps the requests that drags and selections need. The
 * constructor finds the screen and turns names into atoms, which the other methods then use
 * without asking again. Callers must check works() first, because after a failed connect there is
 * no screen and the atoms are zero. Reading a property or the pointer waits for the server, while
 * writing and sending only queue a request until xcb flushes its buffer.
 */
#include "platform/linux/x11/Connection.h"

#include "platform/DragDrop.h"
#include "platform/Input.h"

#include <cstring>
#include <mutex>

// The type is used as an index unchecked, so it must lie from 0 to below Num_AM_DragDropTypes.
const char* getDragDropFormat(int type) {
    static const char* const names[Num_AM_DragDropTypes] = {"ORVI_CLIPBOARD_UNKNOWN", "ORVI_CLIPBOARD_PresetFile",
                                                            "ORVI_CLIPBOARD_MidiFile", "ORVI_CLIPBOARD_Text"};
    return names[type];
}

namespace x11 {

Connection::Connection() {
    int screenNumber = 0;
    {
        static std::mutex lock; // xcb looks for the server's key in a buffer that threads share
        const std::lock_guard guard(lock);
        connection = xcb_connect(nullptr, &screenNumber);
    }
    // xcb_connect gives an object even when it fails, so the destructor can disconnect in either
    // case.
    if (!works())
        return;
    auto screens = xcb_setup_roots_iterator(xcb_get_setup(connection));
    // Stopping while one screen is left keeps the iterator on a valid screen, even if the number
    // is too high.
    while (screenNumber-- > 0 && screens.rem > 1)
        xcb_screen_next(&screens);
    firstScreen = screens.data;

    // The order must match enum Atom, since the index of a name is its Atom value. The last three
    // also follow the order of the drag and drop types, which atomOf relies on.
    static const char* const names[NumAtoms] = {"XdndAware",
                                                "XdndEnter",
                                                "XdndPosition",
                                                "XdndStatus",
                                                "XdndLeave",
                                                "XdndDrop",
                                                "XdndFinished",
                                                "XdndSelection",
                                                "XdndTypeList",
                                                "XdndActionCopy",
                                                "CLIPBOARD",
                                                "TARGETS",
                                                "UTF8_STRING",
                                                "text/uri-list",
                                                "ORVI_TRANSFER",
                                                getDragDropFormat(AM_DragDropType_PresetFile),
                                                getDragDropFormat(AM_DragDropType_MidiFile),
                                                getDragDropFormat(AM_DragDropType_Text)};
    std::array<xcb_intern_atom_cookie_t, NumAtoms> cookies;
    // All requests go out before the first reply is awaited, so the 18 names cost about one round
    // trip instead of 18.
    for (int i = 0; i < NumAtoms; i++)
        cookies[i] = xcb_intern_atom(connection, false, strlen(names[i]), names[i]);
    for (int i = 0; i < NumAtoms; i++)
        if (const Answer<xcb_intern_atom_reply_t> reply{xcb_intern_atom_reply(connection, cookies[i], nullptr)})
            atoms[i] = reply->atom;
}

Connection::~Connection() {
    xcb_disconnect(connection);
}

Pointer Connection::queryPointer() const {
    const auto cookie = xcb_query_pointer(connection, firstScreen->root);
    const Answer<xcb_query_pointer_reply_t> reply{xcb_query_pointer_reply(connection, cookie, nullptr)};
    return reply ? Pointer{reply->root, reply->root_x, reply->root_y, reply->mask}
                 : Pointer{firstScreen->root, 0, 0, 0};
}

std::string Connection::readProperty(xcb_window_t window, xcb_atom_t property, int bits) const {
    // The length counts units of four bytes, so this asks for the whole property in one reply.
    const auto cookie = xcb_get_property(connection, false, window, property, XCB_ATOM_ANY, 0, UINT32_MAX / 4);
    const Answer<xcb_get_property_reply_t> reply{xcb_get_property_reply(connection, cookie, nullptr)};
    // A missing property has format 0 and so ends here as well.
    if (!reply || reply->format != bits)
        return {};
    return {static_cast<const char*>(xcb_get_property_value(reply.get())),
            static_cast<size_t>(xcb_get_property_value_length(reply.get()))};
}

bool Connection::writeProperty(xcb_window_t window, xcb_atom_t property, xcb_atom_t type, int bits,
                               std::string_view data) const {
    constexpr size_t header = 32;
    // The server's limit also counts units of four bytes: 65535 units are 262140 bytes, which
    // leaves 262108 for data after the header.
    if (data.size() + header > size_t{xcb_get_maximum_request_length(connection)} * 4)
        return false;
    // X wants the number of elements, not bytes: 12 bytes of 32-bit numbers are 3.
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, property, type, bits, data.size() / (bits / 8),
                        data.data());
    return true;
}

void Connection::sendMessage(xcb_window_t window, Atom type, const std::array<uint32_t, 5>& data) const {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = atom(type);
    memcpy(event.data.data32, data.data(), sizeof(data));
    // With an event mask of 0 the message goes to the client that created the window.
    xcb_send_event(connection, false, window, 0, reinterpret_cast<const char*>(&event));
}

// Lock keys and mouse buttons in the state are dropped: Shift with Mod4 and a held button gives
// ModifierShift | ModifierAlt.
int modifiersOf(uint16_t state) {
    return (state & XCB_MOD_MASK_SHIFT ? platform::ModifierShift : 0) |
           (state & XCB_MOD_MASK_CONTROL ? platform::ModifierControl : 0) |
           (state & (XCB_MOD_MASK_1 | XCB_MOD_MASK_4) ? platform::ModifierAlt : 0);
}

} // namespace x11
