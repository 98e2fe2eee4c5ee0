#pragma once

#include "platform/Input.h"
#include "platform/linux/x11/Connection.h"

struct xkb_compose_state;
struct xkb_context;
struct xkb_keymap;
struct xkb_state;

namespace x11 {

/// Turns keys into codes and text, with the user's layout and dead keys.
class Keyboard {
public:
    explicit Keyboard(const Connection& connection);
    ~Keyboard();
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    platform::KeyPress translate(const xcb_key_press_event_t& event);
    /// The event says that the keys mean something else from now on.
    bool isOutdatedBy(const xcb_generic_event_t& event) const;

private:
    int virtualKey(xcb_keycode_t keycode) const;
    std::string typedText(uint32_t symbol);

    void watchLayout(const Connection& connection) const;

    uint8_t layoutEvent = 0; // the type of all events of this kind
    xkb_context* context;
    xkb_keymap* keymap = nullptr;
    xkb_state* state = nullptr;
    xkb_compose_state* compose = nullptr;
};

} // namespace x11
