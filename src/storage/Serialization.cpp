/*
 * Copies 4 bytes between a stream and memory. Floats and unsigned numbers go through the int32_t
 * functions with their bits unchanged, so the stream is checked in one place for each direction.
 */
#include "storage/Serialization.h"
#include "foundation/Log.h"

#include <bit>

// Nothing here swaps bytes, so the order in memory is the order in the stream: 1 becomes 01 00 00
// 00.
static_assert(std::endian::native == std::endian::little && sizeof(float) == 4);

namespace AM_Serialization {

std::ostream& writeInt(std::ostream& s, int32_t value) {
    AM_ASSERT(s.good());
    s.write(reinterpret_cast<const char*>(&value), sizeof(value));
    AM_ASSERT(s.good());
    return s;
}

std::ostream& writeInt(std::ostream& s, uint32_t value) {
    return writeInt(s, static_cast<int32_t>(value));
}

std::ostream& writeFloat(std::ostream& s, float value) {
    return writeInt(s, std::bit_cast<int32_t>(value));
}

std::istream& readInt(std::istream& s, int32_t& value) {
    AM_ASSERT(s.good());
    s.read(reinterpret_cast<char*>(&value), sizeof(value));
    AM_ASSERT(s.good());
    return s;
}

std::istream& readInt(std::istream& s, uint32_t& value) {
    return readInt(s, reinterpret_cast<int32_t&>(value));
}

std::istream& readFloat(std::istream& s, float& value) {
    int32_t bits = 0;
    readInt(s, bits);
    value = std::bit_cast<float>(bits);
    return s;
}

} // namespace AM_Serialization
