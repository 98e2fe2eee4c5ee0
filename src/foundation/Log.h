#pragma once

#include "foundation/Format.h"

#include <atomic>

// The trace log. Messages go to "Quillane.log" on the user's desktop if that file exists, else to the debugger output.

namespace AM_STD {

/// False once it is clear that nobody reads the log: a message then costs this look and nothing else.
extern std::atomic<bool> logIsHeard;

void debugLogWrite(const char* format, AM_VarArgs arguments);

/// Writes one message; no line end is needed. The format also knows %v, a pointer to four floats.
/// Text from elsewhere goes through "%s", never into the format.
template <class... Values> void debugLog(const char* format, const Values&... values) {
    if (!logIsHeard.load(std::memory_order_relaxed) || !format)
        return;
    AM_VarArgs arguments;
    collectVarArgs(arguments, format, values...);
    debugLogWrite(format, arguments);
}

/// Hands every message to a function as well, for tests; null ends it. A message comes in pieces, the last one "\n".
using LogListener = void (*)(const char* text);
void setLogListener(LogListener listener);

/// Whether failed assertions stop in an attached debugger before they throw.
void setDebugBreak(bool enabled);
bool getDebugBreak();

/// Logs `message`, breaks if asked to, and throws the message as a const char*.
[[noreturn]] void assertionFailed(const char* message);

/// 0 a usual value, 1 infinity, 2 NaN, 3 a magnitude above 10000; logs what it finds under `checkName` (may be null).
int test_Float(float value, const char* checkName);

} // namespace AM_STD

#define AM_LINE_TEXT_(line) #line
#define AM_LINE_TEXT(line) AM_LINE_TEXT_(line)
#define AM_ASSERTION_PLACE "Assert failed at " __FILE__ " line " AM_LINE_TEXT(__LINE__)

/// Throws a const char*, `Assert failed at <file> line <line>: "<text>"`, unless the condition holds.
#define AM_ASSERT_TEXT(condition, text)                                                                                \
    ((condition) ? void() : AM_STD::assertionFailed(AM_ASSERTION_PLACE ": \"" text "\""))
/// The same with the condition as the text.
#define AM_ASSERT(condition) AM_ASSERT_TEXT(condition, #condition)
