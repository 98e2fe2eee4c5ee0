#pragma once

#include <msgpack/pack.hpp>

#include <bit>
#include <cstdint>
#include <ostream>
#include <string>

/// Writes the generation of msgpack that every reader of NKS files knows: texts have no one-byte lengths, and a whole
/// number in a float stays a float.
class Packer : public msgpack::packer<std::ostream> {
public:
    explicit Packer(std::ostream& stream) : packer(stream), stream(stream), start(stream.tellp()) {}

    void packText(const std::string& text) {
        const auto size = static_cast<uint32_t>(text.size());
        pack_v4raw(size);
        pack_v4raw_body(text.data(), size);
    }
    void packFloat(float value) {
        stream.put('\xca');
        for (int shift = 24; shift >= 0; shift -= 8)
            stream.put(static_cast<char>(std::bit_cast<uint32_t>(value) >> shift));
    }
    int getNumBytes() const { return static_cast<int>(stream.tellp() - start); }

private:
    std::ostream& stream;
    std::streampos start;
};
