// The decoder behind its checksum, which random bytes never get past; and every sequence of bytes must come back.

#include "parameters/BinaryCodec.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    std::string sealed = '?' + bytes.substr(0, bytes.find('='));
    int sum = 0;
    for (unsigned char c : sealed)
        sum += c > ' ' ? c : 0;
    sealed += '=' + std::to_string(sum);
    std::string out;
    if (AM_BinaryCodec::decode(&out, sealed, 1000) && out.size() > 1000)
        std::abort();

    std::string text;
    AM_BinaryCodec::encode(text, bytes.data(), bytes.size());
    if (size > 0 && (!AM_BinaryCodec::decode(&out, text, size) || out != bytes))
        std::abort();
    return 0;
}
