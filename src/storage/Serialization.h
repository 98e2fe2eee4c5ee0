#pragma once

#include <cstdint>
#include <istream>
#include <ostream>

/// A small record that travels as binary data.
class AM_Serializable {
public:
    virtual ~AM_Serializable() = default;
    virtual int getSerializedSize() const = 0; // bytes that `write` produces
    virtual std::ostream& write(std::ostream& stream) const = 0;
    virtual std::istream& read(std::istream& stream) = 0;
};

/// Values of 4 bytes, little-endian. A stream that isn't good before or after is an assertion failure.
namespace AM_Serialization {
std::ostream& writeInt(std::ostream& stream, int32_t value);
std::ostream& writeInt(std::ostream& stream, uint32_t value);
std::ostream& writeFloat(std::ostream& stream, float value);
std::istream& readInt(std::istream& stream, int32_t& value);
std::istream& readInt(std::istream& stream, uint32_t& value);
std::istream& readFloat(std::istream& stream, float& value);
} // namespace AM_Serialization
