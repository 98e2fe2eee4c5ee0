/*
 * Finds the binary data that belongs to a preset, cuts it into numbered chunks and hands out one
 * chunk at a time. The constructor takes either an encoded section near the end of the text or raw
 * bytes behind the text's zero, and index() notes where each chunk lies without copying it. The
 * chunks point into binary or into the caller's state, so that state must outlive the object.
 * find() copies the data and turns its byte order where the parameter needs it.
 */
#include "parameters/PresetChunks.h"

#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "parameters/BinaryCodec.h"
#include "parameters/PresetText.h"

#include <algorithm>
#include <cstring>

using AM_STD::debugLog;

namespace {

constexpr int maxBinarySize = 1000000;
constexpr uint32_t chunkMagic = PresetChunkHeader::expectedMagic;

// 0x11223344 becomes 0x44332211; applied twice it gives the word back.
uint32_t reverseBytes(uint32_t word) {
    return word << 24 | (word & 0xFF00) << 8 | (word >> 8 & 0xFF00) | word >> 24;
}

} // namespace

/// The last section that can be decoded counts. Without one, the data may follow behind the end of the text as it is.
PresetChunks::PresetChunks(std::string_view text, std::string_view state) {
    constexpr std::string_view mark = "$$$$";
    constexpr int mostTried = 8; // presets have one; of a few bytes each can make a megabyte
    bool isFound = false;
    std::string_view rest = text;
    for (int tried = 0; tried < mostTried && !isFound; ++tried) {
        const std::size_t begin = rest.rfind(mark);
        if (begin == std::string_view::npos)
            break;
        const std::string_view section = rest.substr(begin + mark.size());
        rest = rest.substr(0, rest.find_last_not_of('$', begin) + 1);
        // From the mark on there must be more than 50 characters; a shorter section is passed over
        // but counts as tried.
        if (rest.size() + 50 >= text.size())
            continue;
        int size = 0;
        AM_STD::scanInt(std::string(section.substr(0, 16)).c_str(), &size);
        if (size <= 0)
            debugLog("couldn't determine max size of compressed binary chunk.../n");
        else if (size > maxBinarySize)
            debugLog("Horribly big number for binary chunk: %d/n", size);
        else
            isFound = AM_BinaryCodec::decode(&binary, section, size);
    }
    if (isFound) {
        index(binary);
        return;
    }
    // Aligned to four bytes, counted from where the text began for its writer.
    for (std::size_t gap = 1; gap <= 4 && text.size() + gap + sizeof chunkMagic <= state.size(); ++gap) {
        // A text of 10 characters has its zero at 10; the gaps try 11 to 14, and 12 is the
        // multiple of four.
        const std::string_view bytes = state.substr(text.size() + gap);
        uint32_t magic;
        std::memcpy(&magic, bytes.data(), sizeof magic);
        if (magic == chunkMagic || magic == reverseBytes(chunkMagic)) {
            index(bytes);
            return;
        }
    }
}

void PresetChunks::index(std::string_view bytes) {
    while (bytes.size() >= sizeof(PresetChunkHeader)) {
        PresetChunkHeader header;
        std::memcpy(&header, bytes.data(), sizeof header);
        const bool isReversed = header.magic == reverseBytes(chunkMagic);
        if (!isReversed && header.magic != chunkMagic) {
            debugLog("FOUND INVALID BINARY CHUNK #%d\n", static_cast<int>(chunks.size()));
            return;
        }
        bytes.remove_prefix(sizeof header);
        const uint32_t size = isReversed ? reverseBytes(header.size) : header.size;
        // A chunk cut short ends the list; those before it stay usable.
        if (size > bytes.size())
            return;
        // An empty chunk is listed too, or the numbers of later ones would shift.
        chunks.push_back({bytes.substr(0, size), isReversed});
        bytes.remove_prefix(size);
    }
}

bool PresetChunks::find(int number, const AM_ParamInfo& info, std::string& data) const {
    if (chunks.empty())
        debugLog("Binary Chunks are NULL!\n");
    if (number < 0 || number >= static_cast<int>(chunks.size()) || chunks[number].data.empty())
        return false;
    const Chunk& chunk = chunks[number];
    // One byte beyond the capacity is kept so that the caller can still recognize oversized data.
    data = chunk.data.substr(0, std::size_t{1} + info.capacity()); // more is refused anyway
    if (chunk.isReversed && !info.has(AM_ParamFlag_Bytes)) {
        for (std::size_t i = 0; i + 4 <= data.size(); i += 4)
            std::reverse(data.begin() + i, data.begin() + i + 4);
    }
    return true;
}
