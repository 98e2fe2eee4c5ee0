// Any bytes as a picture of a skin: what is decoded has the size that its header said.
//
//     build-fuzz/fuzz_Image -dict=tests/fuzz/png.dict corpus tests/fuzz/png_corpus

#include "editor/graphics/Image.h"
#include "platform/MemoryFile.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <zlib.h>

/// Random bytes never get past the checksums.
static void seal(std::string& png) {
    const auto at = [&](size_t place) { return reinterpret_cast<unsigned char*>(png.data()) + place; };
    for (size_t place = 8; place + 12 <= png.size();) {
        const size_t size = at(place)[0] << 24u | at(place)[1] << 16 | at(place)[2] << 8 | at(place)[3];
        if (size > png.size() - place - 12)
            return;
        const uint32_t sum = __builtin_bswap32(crc32(0, at(place + 4), size + 4));
        std::memcpy(at(place + 8 + size), &sum, sizeof sum);
        place += size + 12;
    }
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
    std::string content(reinterpret_cast<const char*>(data), size);
    seal(content);
    const platform::MemoryFile file(content);
    const auto header = readPngSize(file.getPath());
    if (header && int64_t{header->width} * header->height > 1 << 20)
        return 0; // larger ones only cost time
    const ImagePointer image = decodePng(file.getPath(), 2.2f);
    if (image && (!header || image->width != header->width || image->height != header->height ||
                  image->pixels.size() != size_t{4} * image->width * image->height))
        std::abort();
    return 0;
}
