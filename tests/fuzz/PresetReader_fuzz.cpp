// Gives the preset reader any bytes at all. The engine must survive them, and whatever state they leave it in must come
// back whole.
//
//     CC=clang CXX=clang++ cmake -S . -B build-fuzz -G Ninja -DQUILLANE_SANITIZE=fuzzer && ninja -C build-fuzz
//     build-fuzz/fuzz_PresetReader -close_fd_mask=1 -dict=tests/fuzz/preset.dict corpus

#include "instrument/Quillane.h"

#include <cstdio>
#include <cstdlib>

/// The first byte chooses between a preset, a project and a preset of one module.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
    static auto* const engine = [] {
        auto* created = new Quillane_AudioMan(k_QuillaneCode);
        created->init();
        return created;
    }();
    static unsigned runs = 0;
    if (size == 0)
        return 0;
    const int choice = data[0] % 32;
    // A copy that ends where the input ends, for the address sanitizer
    const std::string text(reinterpret_cast<const char*>(data) + 1, size - 1);
    if (choice < 8) {
        engine->setStateInfo(reinterpret_cast<const char*>(data) + 1, static_cast<int>(size - 1), choice % 2);
    } else {
        std::string copy = text;
        engine->sendMessage(0, AM_Message_ReadModulePreset, choice % engine->getNumModules(), copy.data());
    }

    if (++runs % 8)
        return 0;
    const char* const header = "#pgm=Big $$ Bass";
    const std::string state = engine->getStateInfo(header);
    engine->setStateInfo(state.data(), static_cast<int>(state.size()), true);
    const std::string again = engine->getStateInfo(header);
    if (state != again) {
        for (const std::string& shown : {state, again}) {
            std::fwrite(shown.data(), 1, shown.size(), stderr);
            std::fputs("\n----------------\n", stderr);
        }
        std::abort();
    }
    return 0;
}
