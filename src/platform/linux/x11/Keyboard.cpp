/*
 * Translates X key events into key codes and text by means of libxkbcommon. The constructor loads
 * the keymap of the core keyboard and the compose table of the locale. For each press, translate
 * sets the modifiers, looks up the symbol and derives the code and the text from it. The compose
 * state carries over from one key to the next, so presses have to come in order and once each. A
 * new layout isn't loaded in place: isOutdatedBy reports it, and the owner makes a new object.
 */
#include "platform/linux/x11/Keyboard.h"

#define explicit isExplicit // the header is written for C
#include <xcb/xkb.h>
#undef explicit
#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbcommon-x11.h>

namespace x11 {

using namespace platform;

namespace {

struct NamedKey {
    xkb_keysym_t symbol;
    int key;
};
constexpr NamedKey namedKeys[] = {
    {XKB_KEY_BackSpace, KeyBack}, {XKB_KEY_Tab, KeyTab},         {XKB_KEY_ISO_Left_Tab, KeyTab},
    {XKB_KEY_Return, KeyReturn},  {XKB_KEY_KP_Enter, KeyReturn}, {XKB_KEY_Escape, KeyEscape},
    {XKB_KEY_space, KeySpace},    {XKB_KEY_Page_Up, KeyPageUp},  {XKB_KEY_Page_Down, KeyPageDown},
    {XKB_KEY_End, KeyEnd},        {XKB_KEY_Home, KeyHome},       {XKB_KEY_Left, KeyLeft},
    {XKB_KEY_Up, KeyUp},          {XKB_KEY_Right, KeyRight},     {XKB_KEY_Down, KeyDown},
    {XKB_KEY_Insert, KeyInsert},  {XKB_KEY_Delete, KeyDelete},
};
// What the number pad gives without Num Lock. These stand apart because virtualKey looks at the
// first level, where the pad has them even with Num Lock on; a 7 typed there would become Home.
constexpr NamedKey padKeys[] = {
    {XKB_KEY_KP_Page_Up, KeyPageUp}, {XKB_KEY_KP_Page_Down, KeyPageDown}, {XKB_KEY_KP_End, KeyEnd},
    {XKB_KEY_KP_Home, KeyHome},      {XKB_KEY_KP_Left, KeyLeft},          {XKB_KEY_KP_Up, KeyUp},
    {XKB_KEY_KP_Right, KeyRight},    {XKB_KEY_KP_Down, KeyDown},          {XKB_KEY_KP_Insert, KeyInsert},
    {XKB_KEY_KP_Delete, KeyDelete},
};

// Codes of letters are their capitals, so the symbol for c gives 'C', and digits are their own
// characters. Capital symbols aren't looked for, since the caller passes the level without Shift.
// 0 means no known key.
int findKey(xkb_keysym_t symbol) {
    for (const NamedKey& named : namedKeys)
        if (named.symbol == symbol)
            return named.key;
    if (symbol >= XKB_KEY_F1 && symbol <= XKB_KEY_F12)
        return KeyF1 + static_cast<int>(symbol - XKB_KEY_F1);
    if (symbol >= XKB_KEY_a && symbol <= XKB_KEY_z)
        return 'A' + static_cast<int>(symbol - XKB_KEY_a);
    return symbol >= XKB_KEY_0 && symbol <= XKB_KEY_9 ? static_cast<int>(symbol) : 0;
}

const char* userLocale() {
    // The first that is set and not empty wins, in the order in which the C library ranks them.
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* value = getenv(name); value && *value)
            return value;
    return "C";
}

} // namespace

Keyboard::Keyboard(const Connection& connection) : context(xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
    if (!context)
        return;
    xkb_context_set_log_level(context, XKB_LOG_LEVEL_CRITICAL);
    // Has to precede the other calls that use the extension. It also fills in layoutEvent, which
    // stays 0 when the extension isn't available.
    xkb_x11_setup_xkb_extension(connection, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                                XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &layoutEvent, nullptr);
    watchLayout(connection);
    const int device = xkb_x11_get_core_keyboard_device_id(connection);
    // A negative number means failure. Then keymap and state stay null, and translate returns only
    // the modifiers.
    if (device >= 0)
        keymap = xkb_x11_keymap_new_from_device(context, connection, device, XKB_KEYMAP_COMPILE_NO_FLAGS);
    if (keymap)
        state = xkb_state_new(keymap);
    // Without a table for the locale, compose stays null and keys give their plain text.
    if (auto* table = xkb_compose_table_new_from_locale(context, userLocale(), XKB_COMPOSE_COMPILE_NO_FLAGS)) {
        compose = xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS);
        // The compose state holds its own reference to the table.
        xkb_compose_table_unref(table);
    }
}

/// Whoever knows this extension isn't told of new layouts by the core protocol any more.
void Keyboard::watchLayout(const Connection& connection) const {
    constexpr uint16_t events = XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
    constexpr uint16_t parts = XCB_XKB_MAP_PART_KEY_TYPES | XCB_XKB_MAP_PART_KEY_SYMS | XCB_XKB_MAP_PART_MODIFIER_MAP;
    if (layoutEvent)
        xcb_xkb_select_events(connection, XCB_XKB_ID_USE_CORE_KBD, events, 0, events, parts, parts, nullptr);
}

bool Keyboard::isOutdatedBy(const xcb_generic_event_t& event) const {
    // All events of the extension share one type, so any of those selected counts. The test for 0
    // matters, because errors arrive with type 0 and would match otherwise.
    return layoutEvent && (event.response_type & 0x7F) == layoutEvent;
}

Keyboard::~Keyboard() {
    xkb_compose_state_unref(compose);
    xkb_state_unref(state);
    xkb_keymap_unref(keymap);
    xkb_context_unref(context);
}

KeyPress Keyboard::translate(const xcb_key_press_event_t& event) {
    KeyPress press{0, modifiersOf(event.state), {}};
    if (!state)
        return press;
    // Events carry the modifiers in the low 8 bits and the layout in bits 13 and 14.
    xkb_state_update_mask(state, event.state & 0xFF, 0, 0, 0, 0, event.state >> 13 & 3);
    // The symbol depends on the modifiers just set, so it is the one really typed, with Shift, Num
    // Lock and the layout applied.
    const xkb_keysym_t symbol = xkb_state_key_get_one_sym(state, event.detail);
    press.key = virtualKey(event.detail);
    for (const NamedKey& named : padKeys)
        if (named.symbol == symbol)
            press.key = named.key;
    // This advances the compose state and must run for every press, even if nobody needs the text.
    press.text = typedText(symbol);
    return press;
}

/// The key's own letter, whatever is held with it. Where the layout in use has no Latin letter there, another one may.
int Keyboard::virtualKey(xcb_keycode_t keycode) const {
    const xkb_layout_index_t current = xkb_state_key_get_layout(state, keycode);
    const xkb_layout_index_t count = xkb_keymap_num_layouts_for_key(keymap, keycode);
    // Begins with the layout in use and goes round. With Cyrillic as layout 1 of 2, the key for c
    // finds nothing there, then layout 0 gives 'C', so shortcuts work. A key without layouts has a
    // count of 0 and skips the loop.
    for (xkb_layout_index_t i = 0; i < count; i++) {
        const xkb_keysym_t* symbols = nullptr;
        if (xkb_keymap_key_get_syms_by_level(keymap, keycode, (current + i) % count, 0, &symbols) == 1)
            if (const int key = findKey(symbols[0]))
                return key;
    }
    return 0;
}

std::string Keyboard::typedText(uint32_t symbol) {
    char text[64] = "";
    // Modifier keys are ignored by the compose state and don't break a sequence; they go on to the
    // plain conversion, which finds no text for them.
    if (compose && xkb_compose_state_feed(compose, symbol) == XKB_COMPOSE_FEED_ACCEPTED) {
        switch (xkb_compose_state_get_status(compose)) {
        case XKB_COMPOSE_COMPOSING:
        // The key that breaks a sequence is swallowed with it.
        case XKB_COMPOSE_CANCELLED:
            return {};
        case XKB_COMPOSE_COMPOSED:
            xkb_compose_state_get_utf8(compose, text, sizeof(text));
            return text;
        case XKB_COMPOSE_NOTHING:
            break;
        }
    }
    xkb_keysym_to_utf8(symbol, text, sizeof(text));
    // Return, Tab, Escape and the like act through their key code only. An empty text starts with
    // a zero byte and takes the same way.
    const bool isControlCharacter = static_cast<unsigned char>(text[0]) < ' ' || text[0] == '\x7F';
    return isControlCharacter ? std::string() : std::string(text);
}

} // namespace x11
