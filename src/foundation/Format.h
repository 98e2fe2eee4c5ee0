#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>

class AM_String;

// The system's own printf and scanf family. Formats know %d %u %x %X %c %s %f %.Nf %% and three of their own:
// %S an AM_String, %M and %m a note name. They know neither widths nor flags.

/// The arguments of one format, in its order. Passed by value: who reads it reads a copy.
struct AM_VarArgs {
    static constexpr int maxSlots = 100;

    union Slot {
        int integer;
        double real;
        const void* pointer;
    };

    Slot slots[maxSlots]; // only the first `count` are set
    int32_t readIndex = 0;
    int32_t count = 0;

    // They throw their name as a text ("Error in getNextInt") when nothing is left.
    int getNextInt();
    double getNextDouble();
    const void* getNextPtr();

    // A full record takes nothing more.
    void addInt(int value);
    void addDouble(double value);
    void addPtr(const void* value);
};
using AM_VarArgList = AM_VarArgs;

/// A text buffer with its size, for callers that only hold a pointer. Whatever is written stays inside, terminated.
struct AM_TextTarget {
    char* text;
    size_t size;

    AM_TextTarget(char* text, size_t size) : text(text), size(size) {}
    template <size_t size_> AM_TextTarget(char (&array)[size_]) : text(array), size(size_) {}
    AM_TextTarget(std::nullptr_t) : text(nullptr), size(0) {}
};

/// One value handed to a format. Its type is known here, so a format that asks for another gets it converted.
class AM_FormatValue {
public:
    template <class Number>
    requires std::integral<Number> || std::is_enum_v<Number> AM_FormatValue(Number value)
        : kind(Kind::integer), integer(static_cast<int64_t>(value)) {}
    AM_FormatValue(std::floating_point auto value) : kind(Kind::real), real(static_cast<double>(value)) {}
    AM_FormatValue(const void* value) : kind(Kind::pointer), pointer(value) {}
    AM_FormatValue(std::nullptr_t) : kind(Kind::pointer), pointer(nullptr) {}
    AM_FormatValue(const std::string& value) : kind(Kind::pointer), pointer(value.c_str()) {}
    AM_FormatValue(const AM_String& value) : kind(Kind::pointer), pointer(&value) {}

    int asInt() const;
    double asDouble() const;
    const void* asPointer() const;

private:
    enum class Kind { integer, real, pointer } kind;
    union {
        int64_t integer;
        double real;
        const void* pointer;
    };
};

/// Where the scanner stores one field. A null pointer skips the field.
class AM_ScanTarget {
public:
    template <std::integral Number>
    requires(sizeof(Number) == 4) AM_ScanTarget(Number* target) : kind(Kind::integer), pointer(target) {}
    AM_ScanTarget(float* target) : kind(Kind::real), pointer(target) {}
    AM_ScanTarget(std::string* target) : kind(Kind::string), pointer(target) {}
    AM_ScanTarget(AM_TextTarget target) : kind(Kind::text), pointer(target.text), size(target.size) {}
    template <size_t size_> AM_ScanTarget(char (&target)[size_]) : AM_ScanTarget(AM_TextTarget(target)) {}
    AM_ScanTarget(std::nullptr_t) : kind(Kind::text), pointer(nullptr) {}
    /// Nobody knows how much fits behind a bare pointer: say AM_TextTarget(pointer, size).
    template <std::same_as<char*> Pointer> AM_ScanTarget(const Pointer& target) = delete;

    explicit operator bool() const { return pointer; }
    void storeInt(int value) const;
    void storeFloat(float value) const;
    void storeChar(char value) const;
    void storeText(const char* text, size_t length) const;

private:
    enum class Kind { integer, real, string, text } kind;
    void* pointer;
    size_t size = 0;
};

namespace AM_STD {

// The bodies of the templates below.
void collect(AM_VarArgs& record, const char* format, const AM_FormatValue* values, int numValues);
void collectTargets(AM_VarArgs& record, const char* format, const AM_ScanTarget* targets, int numTargets);

/// Takes from the values what the format names.
template <class... Values> void collectVarArgs(AM_VarArgs& record, const char* format, const Values&... values) {
    const AM_FormatValue list[] = {AM_FormatValue(values)..., AM_FormatValue(nullptr)};
    collect(record, format, list, sizeof...(values));
}

/// Formats into the target, cuts what doesn't fit, and returns the number of characters written.
int sprintf_va(AM_TextTarget target, const char* format, AM_VarArgs arguments);
/// The same into a text that grows.
std::string formatText_va(const char* format, AM_VarArgs arguments);

/// sprintv(array, "%d", 5), or sprintv({pointer, size}, "%d", 5)
template <class... Values> int sprintv(AM_TextTarget target, const char* format, const Values&... values) {
    AM_VarArgs arguments;
    if (target.text && format)
        collectVarArgs(arguments, format, values...);
    return sprintf_va(target, format, arguments);
}

template <class... Values> int sprintf(AM_TextTarget target, const char* format, const Values&... values) {
    return sprintv(target, format, values...);
}

template <class... Values> std::string formatText(const char* format, const Values&... values) {
    AM_VarArgs arguments;
    if (format)
        collectVarArgs(arguments, format, values...);
    return formatText_va(format, arguments);
}

/// The record holds pointers to AM_ScanTarget.
int SScanf_va(const char* text, const char* format, AM_VarArgs targets);

/// Reads fields and returns how many were assigned. A literal character of the format skips one character of the text,
/// whatever it is; "%d" counts even where no digit stands, and then leaves its target as it was.
/// Targets: pointers to int, unsigned, float or std::string, char arrays, AM_TextTarget.
template <class... Targets> int SScanf(const char* text, const char* format, Targets&&... targets) {
    const AM_ScanTarget list[] = {AM_ScanTarget(targets)..., AM_ScanTarget(nullptr)};
    AM_VarArgs record;
    collectTargets(record, format, list, sizeof...(targets));
    return SScanf_va(text, format, record);
}

// Number writers: they write no terminator and return the number of characters. A target of `numberSize` characters
// holds every integer, one of `realSize` every real number.
constexpr int numberSize = 32;
constexpr int maxPrecision = 40;
constexpr int realSize = 312 + maxPrecision;
int intToDecimal(char* target, int value, int minimumDigits);
int uintToDecimal(char* target, uint32_t value, int minimumDigits);
int intToHexLower(char* target, uint32_t value);
int doubleToDecimal(char* target, double value, int precision);

// Number readers: they return the number of characters read.
int scanInt(const char* text, int* value);
int scanUint(const char* text, uint32_t* value); // 0 without digits; one too large wraps around
int scanHex(const char* text, int* value);
int scanFloat(const char* text, float* value);

} // namespace AM_STD

/// Upper-case hexadecimal, otherwise as AM_STD::intToHexLower.
int ItoX(char* target, uint32_t value);
