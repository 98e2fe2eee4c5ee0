/*
 * Formats and scans text by printf-like formats whose arguments come from a record of slots
 * instead of C varargs. collect() and collectTargets() walk the format and put each value, or the
 * address of each target, into the next slot; sprintf_va(), formatText_va() and SScanf_va() walk
 * it again and take slots in turn. AM_FormatValue converts a value to what the specifier asks for,
 * and AM_ScanTarget converts what was read to the type of its destination. Records are passed by
 * value there, so reading moves only the copy's readIndex.
 */
#include "foundation/Format.h"

#include "foundation/FormatSpecifier.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "foundation/WideString.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

using AM_STD::isDigit;

namespace {

const AM_VarArgs::Slot& nextSlot(AM_VarArgs& arguments, const char* error) {
    // A format that asks for more arguments than were collected ends here, with a plain C string
    // as the exception.
    if (arguments.readIndex >= arguments.count)
        throw error;
    return arguments.slots[arguments.readIndex++];
}

void addSlot(AM_VarArgs& arguments, AM_VarArgs::Slot slot) {
    // Once maxSlots is reached, further arguments are dropped; a reader that wants them gets the
    // exception from nextSlot().
    if (arguments.count < AM_VarArgs::maxSlots)
        arguments.slots[arguments.count++] = slot;
}

} // namespace

int AM_VarArgs::getNextInt() {
    return nextSlot(*this, "Error in getNextInt").integer;
}
double AM_VarArgs::getNextDouble() {
    return nextSlot(*this, "Error in getNextDouble").real;
}
const void* AM_VarArgs::getNextPtr() {
    return nextSlot(*this, "Error in getNextPtr").pointer;
}

void AM_VarArgs::addInt(int value) {
    addSlot(*this, {.integer = value});
}
void AM_VarArgs::addDouble(double value) {
    addSlot(*this, {.real = value});
}
void AM_VarArgs::addPtr(const void* value) {
    addSlot(*this, {.pointer = value});
}

int AM_FormatValue::asInt() const {
    // Converting a real outside the range of int is undefined, so it becomes 0, and so does NaN,
    // which fails the comparison. -3.9 becomes -3, 3e9 becomes 0.
    if (kind == Kind::real)
        return std::abs(real) < 2147483648.0 ? static_cast<int>(real) : 0;
    return static_cast<int>(kind == Kind::pointer ? reinterpret_cast<intptr_t>(pointer) : integer);
}

double AM_FormatValue::asDouble() const {
    return kind == Kind::real ? real : kind == Kind::integer ? static_cast<double>(integer) : 0.0;
}

// A number given for %s or %S turns into null here and prints as NULL, instead of being used as an
// address.
const void* AM_FormatValue::asPointer() const {
    return kind == Kind::pointer ? pointer : nullptr;
}

void AM_ScanTarget::storeInt(int value) const {
    if (kind == Kind::integer)
        *static_cast<int*>(pointer) = value;
    else if (kind == Kind::real)
        *static_cast<float*>(pointer) = static_cast<float>(value);
}

// An int target is filled through asInt(), so the fraction is lost and a number too large for an
// int gives 0.
void AM_ScanTarget::storeFloat(float value) const {
    if (kind == Kind::real)
        *static_cast<float*>(pointer) = value;
    else if (kind == Kind::integer)
        *static_cast<int*>(pointer) = AM_FormatValue(value).asInt();
}

// A text target gets the one byte without a terminator. For a number, the cast to unsigned char
// keeps bytes from 128 up positive: 0xE9 is stored as 233.
void AM_ScanTarget::storeChar(char value) const {
    if (kind == Kind::text && size > 0)
        *static_cast<char*>(pointer) = value;
    else if (kind == Kind::string)
        static_cast<std::string*>(pointer)->assign(1, value);
    else
        storeInt(static_cast<unsigned char>(value));
}

void AM_ScanTarget::storeText(const char* text, size_t length) const {
    if (kind == Kind::string)
        static_cast<std::string*>(pointer)->assign(text, length);
    if (kind != Kind::text || size == 0)
        return;
    // Leaves room for the terminator and drops a character that would be cut: a target of 8 bytes
    // holds at most 7 bytes of text.
    length = AM_STD::wholeCharacters({text, length}, size - 1);
    char* target = static_cast<char*>(pointer);
    memcpy(target, text, length);
    target[length] = 0;
}

// --- formats

FormatPrecision readPrecision(const char* afterPoint) {
    const char* position = afterPoint;
    const bool negative = *position == '-';
    if (negative)
        ++position;
    constexpr int beyondAnyUse = 1000000; // further digits would overflow
    int number = 0;
    for (; isDigit(*position); ++position)
        number = std::min(number * 10 + (*position - '0'), beyondAnyUse);
    // No digits, a negative number or a missing 'f' is a mismatch; "-0f" passes as 0. The end
    // returned then marks where reading stopped, and the callers go on from there.
    if (position == afterPoint || (negative && number > 0) || *position != 'f') {
        fputs("format mismatch error\n", stdout);
        return {-1, position};
    }
    return {number, position + 1};
}

namespace {

/// Reads what follows a '%': the specifier, 'f' for every precision, or 0 when there is none.
char readSpecifier(const char*& format) {
    if (*format == '.') {
        const FormatPrecision precision = readPrecision(format + 1);
        format = precision.end;
        return precision.digits < 0 ? 0 : 'f';
    }
    // strchr() would also find the terminator, hence the test for the end first. An unknown
    // character isn't consumed, so the callers treat it as plain text.
    return *format && strchr("MXcdmuxSfsv", *format) ? *format++ : 0;
}

/// Calls take(specifier) for each argument that the format names, in order, until it returns false.
template <class Take> void forEachArgument(const char* format, Take&& take) {
    while (format && *format) {
        if (*format++ != '%')
            continue;
        if (*format == '%') {
            ++format;
            continue;
        }
        const char specifier = readSpecifier(format);
        if (specifier && !take(specifier))
            return;
    }
}

/// Hands the formatted text to put(character).
template <class Put> void writeFormatted(const char* format, AM_VarArgs& arguments, Put&& put) {
    char number[AM_STD::realSize];
    const auto putAll = [&put](const char* text, int length) {
        for (int i = 0; i < length; ++i)
            put(text[i]);
    };
    while (*format) {
        if (*format != '%') {
            put(*format++);
            continue;
        }
        ++format;
        // Returns 0 without taking an argument when the specifier isn't one of its own, so the
        // switch can still take it.
        if (const int length = writeShortArgument(number, *format, arguments)) {
            putAll(number, length);
            ++format;
            continue;
        }
        switch (*format) {
        case '%':
            put('%');
            break;
        case 's':
            if (const char* text = static_cast<const char*>(arguments.getNextPtr()))
                putAll(text, AM_STD::Strlen(text));
            else
                putAll("NULL", 4);
            break;
        case 'S': {
            const std::string text = wideArgument(arguments);
            putAll(text.data(), static_cast<int>(text.size()));
            break;
        }
        case 'f':
            putAll(number, AM_STD::doubleToDecimal(number, arguments.getNextDouble(), 2));
            break;
        case '.': {
            const FormatPrecision precision = readPrecision(format + 1);
            if (precision.digits >= 0)
                putAll(number, AM_STD::doubleToDecimal(number, arguments.getNextDouble(), precision.digits));
            // This is already behind the 'f', so the common step at the end of the loop is
            // skipped. A mismatch takes no argument, and what follows it is printed as text.
            format = precision.end;
            continue;
        }
        default: // no specifier: the character stands for itself
            // The position stays on the character, which the loop then prints: "%q" gives "q", and
            // a '%' at the very end gives nothing.
            continue;
        }
        ++format;
    }
}

/// "C#5" for 61; returns the length.
int noteName(char* target, int note) {
    static constexpr const char* names[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    // Adding 12 brings negative notes into 0 to 11. For -1 that is 11, and (-1 - 11) / 12 is -1,
    // so the name is "B-1"; dividing -1 by 12 directly would give 0.
    const int inOctave = (note % 12 + 12) % 12;
    const int length = AM_STD::Strlen(names[inOctave]);
    memcpy(target, names[inOctave], length);
    return length + AM_STD::intToDecimal(target + length, (note - inOctave) / 12, 0);
}

} // namespace

// A result of 0 means that the specifier is not handled here and that no argument was taken.
int writeShortArgument(char* target, char specifier, AM_VarArgs& arguments) {
    switch (specifier) {
    case 'd':
        return AM_STD::intToDecimal(target, arguments.getNextInt(), 0);
    case 'u':
        return AM_STD::uintToDecimal(target, arguments.getNextInt(), 0);
    case 'x':
        return AM_STD::intToHexLower(target, arguments.getNextInt());
    case 'X':
        return ItoX(target, arguments.getNextInt());
    case 'M':
    case 'm':
        return noteName(target, arguments.getNextInt());
    case 'c':
        *target = static_cast<char>(arguments.getNextInt());
        return 1;
    }
    return 0;
}

std::string wideArgument(AM_VarArgs& arguments) {
    const AM_String* text = static_cast<const AM_String*>(arguments.getNextPtr());
    if (!text)
        return "NULL";
    constexpr int longest = 10000;
    // Longer texts are left out whole rather than cut.
    return text->length() <= longest ? text->toUtf8() : std::string();
}

namespace AM_STD {

void collect(AM_VarArgs& record, const char* format, const AM_FormatValue* values, int numValues) {
    record.readIndex = record.count = 0;
    int next = 0;
    forEachArgument(format, [&](char specifier) {
        // Values beyond the format's specifiers are ignored. With too few, the slots end early:
        // "%d %f" with one value fills one slot, and formatting then throws at the %f.
        if (next == numValues)
            return false;
        const AM_FormatValue& value = values[next++];
        if (specifier == 'f')
            record.addDouble(value.asDouble());
        else if (strchr("Ssv", specifier))
            record.addPtr(value.asPointer());
        else
            record.addInt(value.asInt());
        return true;
    });
}

void collectTargets(AM_VarArgs& record, const char* format, const AM_ScanTarget* targets, int numTargets) {
    record.readIndex = record.count = 0;
    int next = 0;
    forEachArgument(format, [&](char) {
        if (next == numTargets)
            return false;
        // The record holds addresses, so the targets must outlive its use.
        record.addPtr(&targets[next++]);
        return true;
    });
}

int sprintf_va(AM_TextTarget target, const char* format, AM_VarArgs arguments) {
    if (!target.text)
        debugLog("AM_STD::sprintv target NULL");
    if (!format)
        debugLog("AM_STD::sprintv format NULL");
    if (!target.text || !format || target.size == 0)
        return 0;
    size_t length = 0;
    // The character at the very end only shows whether the text was cut inside a character.
    writeFormatted(format, arguments, [&](char character) {
        if (length < target.size)
            target.text[length++] = character;
    });
    // A full buffer means that the text didn't fit, as the terminator needs the last byte. With
    // size 4, "abc" stays whole and "abcd" becomes "abc"; if a two-byte character fills bytes 3
    // and 4, only the two before it remain. The result is the length written, not the length
    // needed.
    if (length == target.size)
        length = wholeCharacters({target.text, length}, length - 1);
    target.text[length] = 0;
    return static_cast<int>(length);
}

std::string formatText_va(const char* format, AM_VarArgs arguments) {
    std::string text;
    if (format)
        writeFormatted(format, arguments, [&text](char character) { text += character; });
    else
        debugLog("AM_STD::sprintv format NULL");
    return text;
}

int SScanf_va(const char* text, const char* format, AM_VarArgs targets) {
    if (!text || !format)
        return 0;
    while (isBlank(*text))
        ++text;
    while (isBlank(*format))
        ++format;
    int fields = 0;
    while (*text && *format) {
        // Plain characters aren't compared: each one in the format skips one in the text, so
        // "a:%d" reads 12 from "x:12" too.
        if (*format != '%' || *++format == '%') {
            ++format;
            ++text;
            continue;
        }
        const char specifier = readSpecifier(format);
        if (!specifier)
            continue;
        while (isBlank(*text))
            ++text;
        const AM_ScanTarget* target = static_cast<const AM_ScanTarget*>(targets.getNextPtr());
        // An empty target uses up its slot but no text, so the next field reads from the same
        // place.
        if (!target || !*target)
            continue;
        switch (specifier) {
        case 'd':
        case 'x':
        case 'X':
        case 'u': {
            int value = 0;
            uint32_t digits = 0;
            int length;
            if (specifier == 'd') {
                length = scanInt(text, &value);
            } else if (specifier == 'u') {
                length = scanUint(text, &digits);
                value = static_cast<int>(digits);
            } else {
                length = scanHex(text, &value);
            }
            // When nothing could be read, the target keeps its value.
            if (length)
                target->storeInt(value);
            text += length;
            ++fields;
            break;
        }
        case 'f': {
            float value;
            text += scanFloat(text, &value);
            target->storeFloat(value);
            ++fields;
            break;
        }
        case 'c':
            target->storeChar(*text);
            ++fields;
            break;
        case 's':
        case 'S': {
            // The character after the specifier ends the text: "%s,%d" reads "Bass" and 12 from
            // "Bass,12". At the format's end it is the terminator, so all the rest is taken.
            const char delimiter = *format;
            size_t length = 0;
            while (text[length] && text[length] != delimiter)
                ++length;
            if (specifier == 's') {
                target->storeText(text, length);
                ++fields;
            } else {
                debugLog("percent-S not supported in SScanf!");
            }
            text += length;
            break;
        }
        default: // %M, %m and %v can't be read
            break;
        }
    }
    return fields;
}

} // namespace AM_STD
