#pragma once

#include <cstdint>
#include <string>

/// Keyboard and mouse as the editor sees them.
namespace platform {

/// Bits of every modifier mask. Super counts as Alt, because many window managers keep Alt with a drag for themselves.
enum Modifier : int {
    ModifierShift = 1,
    ModifierSecondary = 2, // a press of the secondary button
    ModifierControl = 4,
    ModifierAlt = 8,
};

/// Keys have the usual virtual key codes; digits and capital letters are their own.
enum VirtualKey : int {
    KeyBack = 8,
    KeyTab = 9,
    KeyReturn = 13,
    KeyEscape = 27,
    KeySpace = 32,
    KeyPageUp = 33,
    KeyPageDown = 34,
    KeyEnd = 35,
    KeyHome = 36,
    KeyLeft = 37,
    KeyUp = 38,
    KeyRight = 39,
    KeyDown = 40,
    KeyInsert = 45,
    KeyDelete = 46,
    KeyF1 = 112,
    KeyF12 = 123,
};

struct KeyPress {
    int key;                   // VirtualKey, 0 for a key without a code
    int modifiers;             // Modifier
    std::string text;          // what the key types in UTF-8; empty for keys that type nothing
    uint32_t milliseconds = 0; // when it happened, as of a MousePress
    bool isRepeat = false;     // the key is held
};

struct MousePress {
    float x, y;            // pixels from the window's corner, negative when left of it or above
    int modifiers;         // Modifier, at the moment of the press
    uint32_t milliseconds; // when it happened; differences count, and they may wrap
};

/// The state at the moment of the call, for moments without an event; all zero without a display.
int getModifierKeys();                  // Shift, Control, Alt
int getMouseModifierState();            // the same and ModifierSecondary while the secondary button is held
void getCursorPosition(int& x, int& y); // on the screen
void getScreenSize(int& width, int& height);

} // namespace platform
