/*
 * Turns a key as a VST 2 host reports it into the editor's KeyPress. Named keys come from a table
 * and function keys from their distance to the first; what is left is treated as a character,
 * which gives text and, for ASCII letters, digits and space, a key as well.
 */
#include "plugin/EditorKeys.h"

#include "foundation/WideString.h"
#include "platform/vst2/abi.h"

#include <cctype>

using namespace platform;

// The host's bits are renumbered, and Alt and Super both become Alt.
static int translateHostModifiers(int modifiers) {
    enum { Shift = 1, Alt = 2, Control = 4, Super = 8 };
    return (modifiers & Shift ? ModifierShift : 0) | (modifiers & Control ? ModifierControl : 0) |
           (modifiers & (Alt | Super) ? ModifierAlt : 0);
}

KeyPress translateHostKey(int virtualKey, int character, int modifiers) {
    constexpr struct {
        int hostKey, key;
    } keys[] = {
        {vst2::keyBack, KeyBack},     {vst2::keyTab, KeyTab},       {vst2::keyReturn, KeyReturn},
        {vst2::keyEscape, KeyEscape}, {vst2::keyEnd, KeyEnd},       {vst2::keyHome, KeyHome},
        {vst2::keyLeft, KeyLeft},     {vst2::keyUp, KeyUp},         {vst2::keyRight, KeyRight},
        {vst2::keyDown, KeyDown},     {vst2::keyPageUp, KeyPageUp}, {vst2::keyPageDown, KeyPageDown},
        {vst2::keyEnter, KeyReturn},  {vst2::keyInsert, KeyInsert}, {vst2::keyDelete, KeyDelete},
    };
    constexpr int numFunctionKeys = 12, firstCharacter = 128; // characters are numbered from '0' on
    KeyPress press{0, translateHostModifiers(modifiers), {}};
    for (const auto& known : keys)
        if (known.hostKey == virtualKey)
            press.key = known.key;
    if (virtualKey >= vst2::keyF1 && virtualKey < vst2::keyF1 + numFunctionKeys)
        press.key = KeyF1 + virtualKey - vst2::keyF1;
    if (virtualKey == vst2::keySpace)
        character = ' ';
    else if (character == 0 && virtualKey >= firstCharacter)
        character = virtualKey - firstCharacter + '0';
    // Leaves out control characters, delete and whatever doesn't fit one UTF-16 unit.
    if (press.key == 0 && character >= ' ' && character <= 0xFFFF && character != 0x7F) {
        const char16_t text[] = {static_cast<char16_t>(character), 0};
        press.text = AM_String(text).toUtf8();
        // The range test comes first because isalnum is undefined for values beyond unsigned char.
        if (character < 0x80 && (isalnum(character) || character == ' '))
            press.key = toupper(character);
    }
    return press;
}
