#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>
#include <xcb/xcb.h>

namespace x11 {

struct Free {
    void operator()(void* block) const { free(block); }
};
/// What xcb answers: null after an error.
template <class Reply> using Answer = std::unique_ptr<Reply, Free>;

enum Atom {
    XdndAware,
    XdndEnter,
    XdndPosition,
    XdndStatus,
    XdndLeave,
    XdndDrop,
    XdndFinished,
    XdndSelection,
    XdndTypeList,
    XdndActionCopy,
    Clipboard,
    Targets,
    Utf8String,
    UriList,
    TransferredData, // the property through which our windows receive selections
    PresetFile,      // followed by the other drag and drop types
    MidiFile,
    Text,
    NumAtoms,
};

constexpr Atom atomOf(int dragDropType) {
    return static_cast<Atom>(int{PresetFile} + dragDropType - 1);
}

struct Pointer {
    xcb_window_t root;
    int x, y;           // on the screen
    uint16_t modifiers; // modifiers and buttons as events have them
};

using Clock = std::chrono::steady_clock;
/// Another program that hasn't answered after this time won't.
constexpr auto patience = std::chrono::seconds(2);

/// A connection to the X server that nobody shares. The server's errors arrive on it like events and are dropped:
/// the error handlers of the host never hear of them, and a lost connection doesn't end the process.
class Connection {
public:
    Connection();
    ~Connection();
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    bool works() const { return !xcb_connection_has_error(connection); }
    operator xcb_connection_t*() const { return connection; }
    xcb_screen_t* screen() const { return firstScreen; }

    xcb_atom_t atom(Atom name) const { return atoms[name]; }

    Pointer queryPointer() const;

    /// The bytes of a property whose numbers have so many bits; empty when there is none.
    std::string readProperty(xcb_window_t window, xcb_atom_t property, int bits) const;
    /// False when the data is larger than one request.
    bool writeProperty(xcb_window_t window, xcb_atom_t property, xcb_atom_t type, int bits,
                       std::string_view data) const;
    void sendMessage(xcb_window_t window, Atom type, const std::array<uint32_t, 5>& data) const;

private:
    xcb_connection_t* connection;
    xcb_screen_t* firstScreen = nullptr;
    std::array<xcb_atom_t, NumAtoms> atoms{};
};

/// Shift, Control, Alt or Super as platform::Modifier, from the state that events carry.
int modifiersOf(uint16_t state);

/// The bytes of numbers, as properties hold them.
template <class Number, size_t Count> std::string_view bytesOf(const std::array<Number, Count>& numbers) {
    return {reinterpret_cast<const char*>(numbers.data()), sizeof(numbers)};
}

} // namespace x11
