#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "storage/FileObject.h"

// What the library offers to programs that only load it for a moment, such as installers.

#define EXPORTED extern "C" __attribute__((visibility("default")))

static AM_String fromNativeWide(const wchar_t* text) {
    std::u16string units;
    for (; text && *text; ++text)
        AM_STD::appendCharacter(units, static_cast<char32_t>(*text));
    return units.c_str();
}

EXPORTED void Function1() {
    AM_STD::debugLog("HELLO WORLD!");
}

EXPORTED void Function2(const wchar_t* text) {
    AM_STD::debugLog("Log: %S", fromNativeWide(text));
}

/// The target of a shortcut, valid until the thread's next call; empty when there is none.
EXPORTED const char* resolveShortcut(const wchar_t* path) {
    static thread_local std::string target;
    const AM_String link = fromNativeWide(path);
    AM_STD::debugLog("Trying to resolve link called %S", link);
    target = toDiskPath(link);
    if (!platform::resolveLink(target))
        target.clear();
    AM_STD::debugLog("What we found was: %S", AM_String(target));
    AM_STD::debugLog("(equally): %s", target);
    return target.c_str();
}
