#include "plugin/EditorKeys.h"

#include "editor/core/Overlay.h"
#include "editor/core/Protocol.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/WideString.h"
#include "platform/vst2/abi.h"

#include <cctype>
#include <string_view>

int translateHostKey(int virtualKey, bool withEditorKeys) {
    constexpr std::string_view editorKeys = "gcsih"; // F1 to F5
    using namespace vst2;
    switch (virtualKey) {
    case keyReturn:
    case keyEnter:
        return AM_Key_Enter;
    case keyEscape:
        return AM_Key_Escape;
    case keyLeft:
        return AM_Key_Left;
    case keyUp:
        return AM_Key_Up;
    case keyRight:
        return AM_Key_Right;
    case keyDown:
        return AM_Key_Down;
    case keyDelete:
        return AM_Key_Back;
    }
    const size_t functionKey = size_t(virtualKey) - keyF1;
    return withEditorKeys && functionKey < editorKeys.size() ? editorKeys[functionKey] : 0;
}

int translateHostModifiers(int modifiers) {
    enum { Shift = 1, Alt = 2, Control = 4, Super = 8 };
    return (modifiers & Shift ? platform::ModifierShift : 0) | (modifiers & Control ? platform::ModifierControl : 0) |
           (modifiers & (Alt | Super) ? platform::ModifierAlt : 0);
}

bool typeIntoOverlay(AM_ViewMan& viewMan, int virtualKey, int character, int modifiers) {
    using namespace platform;
    constexpr struct {
        int hostKey, key;
    } keys[] = {
        {1, KeyBack},    {2, KeyTab},       {4, KeyReturn},  {6, KeyEscape},  {9, KeyEnd},
        {10, KeyHome},   {11, KeyLeft},     {12, KeyUp},     {13, KeyRight},  {14, KeyDown},
        {15, KeyPageUp}, {16, KeyPageDown}, {19, KeyReturn}, {21, KeyInsert}, {22, KeyDelete},
    };
    KeyPress press{0, translateHostModifiers(modifiers), {}};
    for (const auto& known : keys)
        if (known.hostKey == virtualKey)
            press.key = known.key;
    const int letter = virtualKey == vst2::keySpace ? ' ' : character;
    if (press.key == 0 && letter >= ' ' && letter <= 0xFFFF && letter != 0x7F) {
        const char16_t text[] = {static_cast<char16_t>(letter), 0};
        press.text = AM_String(text).toUtf8();
        if (letter < 0x80 && isalnum(letter))
            press.key = toupper(letter);
    }
    return (press.key != 0 || !press.text.empty()) && viewMan.getOverlays().keyDown(press);
}
