#include "foundation/Format.h"

#include "foundation/FormatSpecifier.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "foundation/WideString.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>

using AM_STD::isBlank, AM_STD::isDigit;

namespace {

const AM_VarArgs::Slot& nextSlot(AM_VarArgs& arguments, const char* error) {
    if (arguments.readIndex >= arguments.count)
        throw error;
    return arguments.slots[arguments.readIndex++];
}

void addSlot(AM_VarArgs& arguments, AM_VarArgs::Slot slot) {
    if (arguments.count < AM_VarArgs::maxSlots)
        arguments.slots[arguments.count++] = slot;
}

int toHex(char* target, uint32_t value, const char* digits) {
    int length = 1;
    while (length < 8 && value >> (4 * length))
        ++length;
    for (int i = 0; i < length; ++i)
        target[i] = digits[value >> (4 * (length - 1 - i)) & 15];
    return length;
}

/// Decimal digits; numbers too large wrap around.
int scanDigits(const char* text, uint32_t& value) {
    int length = 0;
    for (value = 0; isDigit(text[length]); ++length)
        value = value * 10 + (text[length] - '0');
    return length;
}

/// 10 to the power of -n, with the same rounding everywhere.
double negativePowerOfTen(int n) {
    static constexpr double powers[] = {1,     1e-1,  1e-2,  1e-3,  1e-4,  1e-5,  1e-6,  1e-7,
                                        1e-8,  1e-9,  1e-10, 1e-11, 1e-12, 1e-13, 1e-14, 1e-15,
                                        1e-16, 1e-17, 1e-18, 1e-19, 1e-20, 1e-21, 1e-22, 1e-23};
    if (n < static_cast<int>(std::size(powers)))
        return powers[n];
    double result = 1;
    for (double square = 10; n; n >>= 1, square *= square)
        if (n & 1)
            result *= square;
    return 1 / result;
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
    if (kind == Kind::real)
        return std::abs(real) < 2147483648.0 ? static_cast<int>(real) : 0;
    return static_cast<int>(kind == Kind::pointer ? reinterpret_cast<intptr_t>(pointer) : integer);
}

double AM_FormatValue::asDouble() const {
    return kind == Kind::real ? real : kind == Kind::integer ? static_cast<double>(integer) : 0.0;
}

const void* AM_FormatValue::asPointer() const {
    return kind == Kind::pointer ? pointer : nullptr;
}

void AM_ScanTarget::storeInt(int value) const {
    if (kind == Kind::integer)
        *static_cast<int*>(pointer) = value;
    else if (kind == Kind::real)
        *static_cast<float*>(pointer) = static_cast<float>(value);
}

void AM_ScanTarget::storeFloat(float value) const {
    if (kind == Kind::real)
        *static_cast<float*>(pointer) = value;
    else if (kind == Kind::integer)
        *static_cast<int*>(pointer) = AM_FormatValue(value).asInt();
}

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
            format = precision.end;
            continue;
        }
        default: // no specifier: the character stands for itself
            continue;
        }
        ++format;
    }
}

/// "C#5" for 61; returns the length.
int noteName(char* target, int note) {
    static constexpr const char* names[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    const int inOctave = (note % 12 + 12) % 12;
    const int length = AM_STD::Strlen(names[inOctave]);
    memcpy(target, names[inOctave], length);
    return length + AM_STD::intToDecimal(target + length, (note - inOctave) / 12, 0);
}

} // namespace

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
    return text->length() <= longest ? text->toUtf8() : std::string();
}

namespace AM_STD {

void collect(AM_VarArgs& record, const char* format, const AM_FormatValue* values, int numValues) {
    record.readIndex = record.count = 0;
    int next = 0;
    forEachArgument(format, [&](char specifier) {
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

// --- numbers to text

int uintToDecimal(char* target, uint32_t value, int minimumDigits) {
    char digits[numberSize];
    int length = 0;
    for (; value || length < std::min(minimumDigits, numberSize - 1) || length == 0; value /= 10)
        digits[length++] = static_cast<char>('0' + value % 10);
    std::reverse_copy(digits, digits + length, target);
    return length;
}

int intToDecimal(char* target, int value, int minimumDigits) {
    if (value >= 0)
        return uintToDecimal(target, value, minimumDigits);
    *target = '-';
    return 1 + uintToDecimal(target + 1, 0u - static_cast<uint32_t>(value), minimumDigits);
}

int intToHexLower(char* target, uint32_t value) {
    return toHex(target, value, "0123456789abcdef");
}

int doubleToDecimal(char* target, double value, int precision) {
    precision = std::clamp(precision, 0, maxPrecision);
    if (std::isnan(value)) {
        memcpy(target, "NaN", 3);
        return 3;
    }
    char* const start = target;
    if (value < 0) {
        *target++ = '-';
        value = -value;
    }
    if (std::isinf(value)) {
        memcpy(target, "inf", 3);
        return static_cast<int>(target - start) + 3;
    }
    if (value >= 2147483648.0) {
        if (precision == 0)
            value = std::trunc(value);
        char* const end = start + realSize;
        return static_cast<int>(std::to_chars(target, end, value, std::chars_format::fixed, precision).ptr - start);
    }

    static constexpr double scales[] = {1, 10, 100, 1000, 10000, 100000, 1000000, 10000000};
    char digits[numberSize + maxPrecision] = {'0'}; // room for a carry
    int written = static_cast<int>(value);
    int length = 1 + intToDecimal(digits + 1, written, 1);
    if (precision > 0) {
        digits[length++] = '.';
        for (int remaining = precision; remaining > 0;) {
            const int chunk = std::min(remaining, 7);
            value = (value - written) * scales[chunk];
            written = static_cast<int>(value);
            length += intToDecimal(digits + length, written, chunk);
            remaining -= chunk;
        }
        const double rest = value - written;
        if (rest > 0.5 || (rest == 0.5 && (digits[length - 1] & 1))) {
            int i = length - 1;
            for (; digits[i] == '9' || digits[i] == '.'; --i)
                if (digits[i] == '9')
                    digits[i] = '0';
            ++digits[i];
        }
    }
    const char* first = digits;
    while (*first == '0' && isDigit(first[1]))
        ++first;
    const int count = static_cast<int>(digits + length - first);
    memcpy(target, first, count);
    return static_cast<int>(target - start) + count;
}

// --- text to numbers

int scanInt(const char* text, int* value) {
    const int sign = *text == '-';
    uint32_t magnitude;
    const int length = sign + scanDigits(text + sign, magnitude);
    if (length)
        *value = static_cast<int>(sign ? 0u - magnitude : magnitude);
    return length;
}

int scanHex(const char* text, int* value) {
    uint32_t number = 0;
    int length = 0;
    for (;; ++length) {
        const char c = text[length];
        if (isDigit(c))
            number = number << 4 | (c - '0');
        else if ((c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'))
            number = number << 4 | ((c & 15) + 9);
        else
            break;
    }
    if (length)
        *value = static_cast<int>(number);
    return length;
}

int scanFloat(const char* text, float* value) {
    const char* position = text;
    const bool negative = *position == '-';
    if (negative)
        ++position;
    double number = 0;
    for (; isDigit(*position); ++position)
        number = number * 10 + (*position - '0');
    if (*position == '.' || *position == ',') {
        const char* const fraction = ++position;
        bool onlyZeros = true;
        for (; isDigit(*position); ++position)
            onlyZeros = onlyZeros && *position == '0';
        if (!onlyZeros) {
            // What no longer fits into the range of a double doesn't change the result either.
            int digits = 0;
            for (; fraction + digits < position && digits < 300 && number < 1e300; ++digits)
                number = number * 10 + (fraction[digits] - '0');
            number *= negativePowerOfTen(digits);
        }
    }
    *value = static_cast<float>(negative ? -number : number);
    return static_cast<int>(position - text);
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
        if (*format != '%') {
            ++format;
            ++text;
            continue;
        }
        if (*++format == '%') {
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
                length = scanDigits(text, digits);
                value = static_cast<int>(digits);
            } else {
                length = scanHex(text, &value);
            }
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

int ItoX(char* target, uint32_t value) {
    return toHex(target, value, "0123456789ABCDEF");
}
