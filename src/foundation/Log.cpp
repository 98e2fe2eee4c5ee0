/*
 * Sends messages to a log file on the desktop, or without one to the debugger output, and in
 * addition to a listener. The first message opens the file and finds out whether anybody reads; if
 * not, logIsHeard turns false and debugLog gives up early from then on. Each message is formatted
 * through a Line on the stack, which passes it on in pieces, so threads share no text buffer.
 * Failed assertions and the float check report the same way.
 */
#include "foundation/Log.h"

#include "foundation/FormatSpecifier.h"
#include "platform/Files.h"
#include "platform/Folders.h"
#include "platform/System.h"

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace AM_STD {

constinit std::atomic<bool> logIsHeard{true}; // until the first message has looked for readers

} // namespace AM_STD

namespace {

constexpr int maxMessages = 100001;
constexpr int maxLineLength = 250;

// Usable from the first static constructor to the last destructor, hence no constructors here.
constinit std::atomic<int> messages{0};
constinit std::atomic<bool> firstMessage{true};
constinit std::atomic<FILE*> logFile{nullptr};
constinit std::atomic<AM_STD::LogListener> logListener{nullptr};
constinit std::atomic<bool> breakOnAssert{true};

void findReaders() {
    AM_STD::logIsHeard = logFile || logListener || platform::debuggerOutputIsHeard();
}

void openLogFile() {
    const std::string desktop = platform::desktopFolder();
    if (desktop.empty())
        return;
    const std::string path = desktop + "/Quillane.log";
    fprintf(stderr, "%s \n", path.c_str());
    // Opened for reading only to see whether it exists: a missing file isn't created, and the
    // messages then go to the debugger output.
    FILE* file = fopen(path.c_str(), "re");
    if (!file) {
        fputs("no deskTopFile found \n", stderr);
        return;
    }
    fclose(file);
    // Emptied like this, a link that came from a stranger isn't followed.
    file = platform::createFile(path, true) == 0 ? fopen(path.c_str(), "we") : nullptr;
    fputs(file ? "deskTopFile found \n" : "deskTopFile write protected \n", stderr);
    logFile = file;
}

/// The memory report, which comes before this, was the last message.
[[gnu::destructor(101)]] void closeLogFile() {
    // Cleared before the file goes, so that later messages turn back in debugLog.
    AM_STD::logIsHeard = false;
    if (FILE* file = logFile.exchange(nullptr))
        fclose(file);
}

/// Collects one line of a message and sends it off when it ends or gets too long.
class Line {
public:
    /// Numbers never end a line, unless there's no room left at all.
    void addNumber(const char* characters, int count) {
        if (length + count > capacity)
            write();
        memcpy(text + length, characters, count);
        length += count;
    }

    void addNumber(const char* characters) { addNumber(characters, static_cast<int>(strlen(characters))); }

    void add(char character, bool flushAtEnd) {
        if (length == capacity)
            write();
        text[length++] = character;
        const bool ended = character == '\n' || character == '\r';
        if (!ended && length <= maxLineLength)
            return;
        write();
        if (flushAtEnd && file)
            fflush(file);
    }

    void addText(const char* characters) {
        for (; *characters; ++characters)
            add(*characters, false);
    }

    void endMessage() {
        // Called even with nothing left, since the file may still lack its line end. lastCharacter
        // remembers how the previous piece ended, so a message ending in "\n" gets no second one
        // there.
        write(true);
        if (file)
            fflush(file);
        else
            platform::debuggerOutput("\n");
        if (listener)
            listener("\n");
    }

private:
    void write(bool endsMessage = false) {
        text[length] = 0;
        if (length)
            lastCharacter = text[length - 1];
        if (listener)
            listener(text);
        if (!file) {
            platform::debuggerOutput(text);
        } else {
            // The line end replaces the terminator, for which the array has one byte more than the
            // capacity; fwrite goes by the length.
            if (endsMessage && lastCharacter != '\n')
                text[length++] = '\n'; // in one piece with the text: other threads write, too
            fwrite(text, 1, length, file);
        }
        length = 0;
    }

    FILE* const file = logFile;
    const AM_STD::LogListener listener = logListener;
    static constexpr int capacity = 512;
    char text[capacity + 1];
    int length = 0;
    char lastCharacter = 0;
};

void addReal(Line& line, double value, int precision, const char* checkName) {
    // What the check finds is logged as a message of its own, ahead of the rest of this line.
    // Negative infinity counts as kind 1, too, and appears without its sign.
    const int kind = AM_STD::test_Float(static_cast<float>(value), checkName);
    char number[AM_STD::realSize];
    if (kind == 1)
        line.addNumber("inf");
    else if (kind == 2)
        line.addNumber("NaN");
    else
        line.addNumber(number, AM_STD::doubleToDecimal(number, value, precision));
}

void addFourReals(Line& line, const float* values) {
    if (!values) {
        line.addNumber("NULL");
        return;
    }
    for (int i = 0; i < 4; ++i) {
        if (i > 0)
            line.addNumber(" ");
        addReal(line, values[i], 2, "logging");
    }
}

/// Writes what one specifier asks for and returns where the format goes on.
const char* writeArgument(Line& line, const char* format, AM_VarArgs& arguments) {
    char number[AM_STD::numberSize];
    // Must come before the switch: a length of 0 means the argument wasn't taken, so the cases
    // below can still fetch it.
    if (const int length = writeShortArgument(number, *format, arguments)) {
        line.addNumber(number, length);
        return format + 1;
    }
    switch (*format) {
    case '%':
        line.add('%', true);
        break;
    case 's': {
        const char* text = static_cast<const char*>(arguments.getNextPtr());
        line.addText(text ? text : "NULL");
        break;
    }
    case 'S':
        line.addText(wideArgument(arguments).c_str());
        break;
    case 'f':
        addReal(line, arguments.getNextDouble(), 2, "printfdouble");
        break;
    case 'v':
        addFourReals(line, static_cast<const float*>(arguments.getNextPtr()));
        break;
    case '.': {
        const FormatPrecision precision = readPrecision(format + 1);
        if (precision.digits >= 0)
            addReal(line, arguments.getNextDouble(), precision.digits, "printfdouble");
        return precision.end;
    }
    // The format ended in '%'. It stays on the terminator, or the loop in debugLogWrite would run
    // past it.
    case 0:
        return format;
    default: // unknown: dropped with the character behind it
        return format[1] ? format + 2 : format + 1;
    }
    return format + 1;
}

} // namespace

namespace AM_STD {

void debugLogWrite(const char* format, AM_VarArgs arguments) {
    // The first look keeps the counter from growing on after the limit. The second counts this
    // message, and since the increment is atomic, two threads can't take the same number.
    if (messages >= maxMessages || messages++ >= maxMessages) {
        logIsHeard = false;
        return;
    }
    // Cleared first: looking for the file may log.
    if (firstMessage.exchange(false)) {
        openLogFile();
        findReaders();
    }
    if (!format || !logIsHeard)
        return;
    Line line;
    while (*format) {
        if (*format == '%')
            format = writeArgument(line, format + 1, arguments);
        else
            line.add(*format++, true);
    }
    line.endMessage();
}

void setLogListener(LogListener listener) {
    logListener = listener;
    // Before the first message there's nothing to do, as that one calls findReaders itself. Later
    // the flag must be worked out again, or a new listener would hear nothing once the log was
    // found unread.
    if (!firstMessage)
        findReaders();
}

void setDebugBreak(bool enabled) {
    breakOnAssert = enabled;
}
bool getDebugBreak() {
    return breakOnAssert;
}

void assertionFailed(const char* message) {
    // Goes through "%s" because the text of a condition such as a % b == 0 contains a '%'. The
    // pointer itself is thrown below, so the text must outlive this call, as the literals of the
    // macros do.
    debugLog("%s", message);
    if (getDebugBreak())
        platform::debuggerBreak();
    throw message;
}

int test_Float(float value, const char* checkName) {
    const uint32_t bits = std::bit_cast<uint32_t>(value);
    const uint32_t exponent = bits & 0x7F800000;
    // With all exponent bits set, an empty fraction means infinity and any other NaN: 0x7F800000
    // against 0x7FC00000.
    if (exponent == 0x7F800000) {
        const bool infinite = (bits & 0x007FFFFF) == 0;
        if (checkName)
            debugLog(infinite ? "test_Float infinity at check %s" : "test_Float NaN at check %s", checkName);
        return infinite ? 1 : 2;
    }
    if (exponent == 0 && bits != 0)
        debugLog("test_Float denormal at check %s", checkName);
    if (std::abs(value) <= 10000)
        return 0;
    // Formatted by snprintf, as %f would lead through addReal back into this function and report
    // the same value again.
    if (checkName && logIsHeard) {
        char text[256];
        snprintf(text, sizeof(text), "%f - %s", value, checkName);
        debugLog("test_Float BIGZAHL at %s", text);
    }
    return 3;
}

} // namespace AM_STD
