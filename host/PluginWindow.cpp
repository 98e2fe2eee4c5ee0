/*
 * Gives a plug-in's editor an X11 window to live in. The constructor makes the window, waits until
 * the server knows it and then lets the plug-in open its editor inside. After that the owner has
 * to call idle again and again: it passes keys to the listener, notices the wish to close and
 * gives the editor its time. Pictures are read back from the server in the window's present size.
 */
#include "host/PluginWindow.h"

#include <cstdlib>
#include <cstring>
#include <memory>
#include <png.h>
#include <tuple>
#include <utility>
#include <xcb/xcb.h>

namespace {

// Replies and events of xcb come from malloc, so delete would be wrong for them.
struct Free {
    void operator()(void* block) const { free(block); }
};

} // namespace

PluginWindow::PluginWindow(PluginHost& host) : host(host), connection(xcb_connect(nullptr, nullptr)) {
    if (xcb_connection_has_error(connection)) {
        xcb_disconnect(connection);
        throw HostError("there is no display; xvfb-run makes one without a screen");
    }
    // The destructor doesn't run when a constructor throws, so the connection has to be closed
    // here.
    const auto fail = [&](const char* text) {
        xcb_disconnect(connection);
        throw HostError(text);
    };
    const auto size = host.getEditorSize();
    if (!size)
        fail("the plug-in has no editor");
    std::tie(width, height) = *size;
    if (width <= 0 || height <= 0)
        fail("the editor has no size");

    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(connection)).data;
    window = xcb_generate_id(connection);
    // The values must stand in the order of their mask bits: back pixel before event mask.
    const uint32_t values[] = {screen.black_pixel, XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE};
    xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, screen.root, 0, 0, uint16_t(width), uint16_t(height), 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual, XCB_CW_BACK_PIXEL | XCB_CW_EVENT_MASK, values);
    const std::string name = host.getName();
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8,
                        uint32_t(name.size()), name.data());
    // With this protocol set, the window manager sends a message when the user closes the window,
    // instead of cutting the connection.
    closeMessage = internAtom("WM_DELETE_WINDOW");
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, internAtom("WM_PROTOCOLS"), XCB_ATOM_ATOM, 32, 1,
                        &closeMessage);
    xcb_map_window(connection, window);
    xcb_flush(connection);
    internAtom("WM_NAME"); // the server has made the window when it answers

    // The editor may reach the server over another connection, which is why the window had to be
    // there for certain before this call.
    if (!host.openEditor(window))
        fail("the plug-in can't open its editor");
    // Some editors know their size only now.
    if (const auto opened = host.getEditorSize())
        resize(opened->first, opened->second);
}

PluginWindow::~PluginWindow() {
    // Disconnecting destroys the window, so the editor has to leave it first.
    host.closeEditor();
    xcb_disconnect(connection);
}

uint32_t PluginWindow::internAtom(const char* name) const {
    const auto cookie = xcb_intern_atom(connection, false, uint16_t(strlen(name)), name);
    // Waiting for the reply also makes the server work through all requests sent before it; other
    // methods call this just for that.
    const std::unique_ptr<xcb_intern_atom_reply_t, Free> reply(xcb_intern_atom_reply(connection, cookie, nullptr));
    return reply ? reply->atom : 0;
}

void PluginWindow::resize(int newWidth, int newHeight) {
    // A size of 0 is an error to the X server, and a negative one would turn into a huge number.
    if (newWidth <= 0 || newHeight <= 0)
        return;
    width = newWidth;
    height = newHeight;
    const uint32_t values[] = {uint32_t(width), uint32_t(height)};
    xcb_configure_window(connection, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
    xcb_flush(connection);
}

bool PluginWindow::idle() {
    // A release is held back until the next event shows whether it is real. For a held key X sends
    // a release and a press with the same time, over and over; passed on, they would strike the
    // note again and again.
    int released = 0;
    uint32_t releaseTime = 0;
    const auto tellOfRelease = [&] {
        // The exchange clears the key, so a release is told only once.
        if (released && keyListener)
            keyListener(std::exchange(released, 0), false);
    };
    while (const std::unique_ptr<xcb_generic_event_t, Free> event{xcb_poll_for_event(connection)}) {
        const auto& key = reinterpret_cast<xcb_key_press_event_t&>(*event);
        const auto& message = reinterpret_cast<xcb_client_message_event_t&>(*event);
        // The top bit only marks events sent by another client, as the message to close is.
        switch (event->response_type & 0x7F) {
        case XCB_CLIENT_MESSAGE:
            if (message.data.data32[0] == closeMessage)
                return false;
            break;
        case XCB_KEY_PRESS:
            if (key.detail == released && key.time == releaseTime) { // a held key repeats
                released = 0;
                break;
            }
            tellOfRelease();
            if (keyListener)
                keyListener(key.detail, true);
            break;
        case XCB_KEY_RELEASE:
            // Another key may have been let go just before; its release has to be told before this
            // one takes its place.
            tellOfRelease();
            released = key.detail;
            releaseTime = key.time;
            break;
        }
    }
    // With the queue empty, no press has followed the last release, so it is taken as real.
    tellOfRelease();
    host.idleEditor();
    return !xcb_connection_has_error(connection);
}

PluginWindow::Picture PluginWindow::takePicture() const {
    const auto cookie =
        xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, window, 0, 0, uint16_t(width), uint16_t(height), ~0u);
    const std::unique_ptr<xcb_get_image_reply_t, Free> reply(xcb_get_image_reply(connection, cookie, nullptr));
    const size_t count = size_t(width) * size_t(height);
    // Four bytes a pixel are needed below; the check keeps the loop from reading past the end of
    // the reply.
    if (!reply || size_t(xcb_get_image_data_length(reply.get())) < count * 4)
        throw HostError("the screen is too small for the editor: it needs " + std::to_string(width) + " x " +
                        std::to_string(height));
    const uint8_t* source = xcb_get_image_data(reply.get());
    Picture picture{width, height, std::vector<uint8_t>(count * 3)};
    for (size_t i = 0; i < count; ++i)
        for (size_t colour = 0; colour < 3; ++colour)
            picture.pixels[i * 3 + colour] = source[i * 4 + 2 - colour];
    return picture;
}

void PluginWindow::Picture::writePng(const std::string& path) const {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = uint32_t(width);
    image.height = uint32_t(height);
    image.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr))
        throw HostError("can't write " + path);
}

// Lays a child window over the whole editor and destroys it again, so the server asks for what was
// under it to be drawn anew.
void PluginWindow::uncover() {
    const xcb_window_t cover = xcb_generate_id(connection);
    xcb_create_window(connection, XCB_COPY_FROM_PARENT, cover, window, 0, 0, uint16_t(width), uint16_t(height), 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_map_window(connection, cover);
    xcb_destroy_window(connection, cover);
    internAtom("WM_NAME"); // it is over when the server answers
}
