#pragma once

#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

/// What a parameter holds: a number, or the bytes of a complex parameter with their length.
class AM_ParameterValue {
public:
    AM_ParameterValue() = default;
    AM_ParameterValue(float number) : value(number) {}
    explicit AM_ParameterValue(std::string_view text) : content(text), complex(true) {}
    AM_ParameterValue(const void* data, size_t size)
        : content(static_cast<const char*>(data), data ? size : 0), complex(true) {}

    bool isComplex() const { return complex; }
    float number() const { return value; } // 0 for a complex parameter
    std::string text() const { return content.c_str(); }
    const std::string& bytes() const& { return content; }
    std::string bytes() && { return std::move(content); }

    /// The bytes as a plain record of the caller's; nothing when they are more or fewer.
    template <class Record> std::optional<Record> record() const {
        static_assert(std::is_trivially_copyable_v<Record>);
        if (content.size() != sizeof(Record))
            return {};
        std::optional<Record> copy(std::in_place);
        std::memcpy(&*copy, content.data(), sizeof(Record));
        return copy;
    }

    bool operator==(const AM_ParameterValue&) const = default;

private:
    float value = 0;
    std::string content;
    bool complex = false;
};
