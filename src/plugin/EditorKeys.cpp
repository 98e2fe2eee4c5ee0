#include "plugin/EditorKeys.h"

#include "editor/core/Protocol.h"
#include "platform/vst2/abi.h"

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
