// Gives the reader of NKS files any bytes at all, and those of its maps too. It may throw std::exceptions. What it
// accepts must come back the same when it is written and read again.
//
//     CC=clang CXX=clang++ cmake -S . -B build-fuzz -G Ninja -DQUILLANE_SANITIZE=fuzzer && ninja -C build-fuzz
//     build-fuzz/fuzz_NKS_File -dict=tests/fuzz/nks.dict corpus tests/fuzz/nks_corpus

#include "nks/NKS_Data.h"
#include "nks/NKS_File.h"

#include <cstdlib>
#include <sstream>

namespace {

template <class Chunk> void check(const Chunk& chunk) {
    std::stringstream written, again;
    chunk.pack(written);
    Chunk copy;
    copy.parse(written, 0, written.view().size());
    copy.pack(again);
    if (written.view() != again.view())
        std::abort();
}

template <class Chunk> void parse(std::string_view bytes) {
    Chunk chunk;
    try {
        chunk.parse(std::stringstream(std::string(bytes)), 0, bytes.size());
    } catch (const std::exception&) {
        return;
    }
    check(chunk);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view content(reinterpret_cast<const char*>(bytes), size);
    parse<SoundInfoChunk>(content);
    parse<ControllerAssignmetChunk>(content);
    parse<PluginInfoChunk>(content);

    NKS_Data data;
    try {
        NKS_File::load(content, data);
    } catch (const std::exception&) {
        return 0;
    }
    check(data.soundInfo);
    check(data.controllerAssignment);
    check(data.pluginInfo);
    if (data.pluginState.size() > size)
        std::abort();
    data.toString();
    return 0;
}
