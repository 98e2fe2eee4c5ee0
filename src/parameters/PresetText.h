#pragma once

#include <cstdint>
#include <string>

// What the writer and the reader of preset texts have to agree on.

/// Stands in front of each parameter's data in the binary section, in the byte order of whoever wrote it.
struct PresetChunkHeader {
    static constexpr uint32_t expectedMagic = 0x414D6263;

    uint32_t magic = expectedMagic;
    uint32_t size = 0; // of the data, in bytes
    float minValue = 0;
    float defaultValue = 0;
};
static_assert(sizeof(PresetChunkHeader) == 16);

/// A module's short id without its number, "VCF" for "VCF0": what presets of one module are for.
inline std::string getModuleKind(const char* shortId) {
    std::string kind = shortId;
    for (int removed = 0; removed < 2 && !kind.empty() && kind.back() <= 0x40; ++removed)
        kind.pop_back();
    return kind;
}
