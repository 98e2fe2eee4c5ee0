/*
 * Wraps system services: paths of the program and this library, debugger support, clocks, aligned
 * memory and case folding. The library's path passes through three steps: findLibrary asks the
 * loader and makes the answer absolute, loadedLibraryPath keeps that, and libraryPath keeps a
 * version with symbolic links resolved. Both are filled while the library loads and don't change
 * afterwards.
 */
#include "platform/System.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cwctype>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <link.h>
#include <locale.h>
#include <memory>
#include <mutex>
#include <type_traits>

namespace platform {

namespace {

std::string findLibrary() {
    Dl_info info;
    link_map* object = nullptr;
    // The address of this very function leads to the object that contains it. The loader gives the
    // main program an empty name, so code linked into it falls back to programPath.
    if (!dladdr1(reinterpret_cast<void*>(&findLibrary), &info, reinterpret_cast<void**>(&object), RTLD_DL_LINKMAP) ||
        !object || !object->l_name || !*object->l_name)
        return programPath();
    std::error_code error;
    const std::filesystem::path path = std::filesystem::absolute(object->l_name, error);
    return error ? object->l_name : path.string();
}

// The loader's path can be relative to a working folder that the host changes later, so it is resolved at load.
[[maybe_unused]] const bool resolvedAtLoad = (libraryPath(), true);

} // namespace

std::string programPath() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

std::string loadedLibraryPath() {
    static const std::string path = findLibrary();
    return path;
}

std::string libraryPath() {
    static const std::string path = [] {
        std::error_code error;
        const std::filesystem::path resolved = std::filesystem::canonical(loadedLibraryPath(), error);
        return error ? loadedLibraryPath() : resolved.string();
    }();
    return path;
}

bool debuggerOutputIsHeard() {
    const char* wanted = getenv("QUILLANE_DEBUG_OUTPUT");
    return wanted && *wanted;
}

void debuggerOutput(const char* text) {
    if (debuggerOutputIsHeard())
        fputs(text, stderr);
}

void debuggerBreak() {
    std::ifstream status("/proc/self/status");
    int tracer = 0;
    // Only the line with the tracer's process number makes sscanf return 1; the number is 0 when
    // nobody traces.
    for (std::string line; std::getline(status, line);)
        if (sscanf(line.c_str(), "TracerPid: %d", &tracer) == 1)
            break;
    if (!tracer)
        return;
    // A tracer that is no debugger lets the signal pass, and without a handler it would end the process.
    static constinit std::mutex lock;
    // Signal handlers belong to the whole process. Without the lock, a second thread could save
    // the temporary handler as its "before" and put it back for good.
    const std::lock_guard guard(lock);
    struct sigaction goOn = {}, before;
    goOn.sa_handler = [](int) {};
    sigaction(SIGTRAP, &goOn, &before);
    raise(SIGTRAP);
    sigaction(SIGTRAP, &before, nullptr);
}

int64_t microseconds() {
    const auto time = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::microseconds>(time).count();
}

// Wraps to 0 after 2^32 milliseconds, about 49.7 days. Unsigned differences survive that: from
// 4294967290 to 5 is 11.
uint32_t millisecondTicks() {
    return static_cast<uint32_t>(microseconds() / 1000);
}

void* alignedAlloc(size_t size, size_t alignment) {
    void* block = nullptr;
    // posix_memalign refuses alignments below the size of a pointer, so 4 becomes 8 on a 64-bit
    // system. Larger ones must be powers of two.
    return posix_memalign(&block, alignment < sizeof(void*) ? sizeof(void*) : alignment, size) == 0 ? block : nullptr;
}

void alignedFree(void* block) {
    free(block);
}

char16_t foldCase(char16_t unit) {
    using Locale = std::unique_ptr<std::remove_pointer_t<locale_t>, void (*)(locale_t)>;
    // A locale of its own keeps the result independent of what the host sets with setlocale. If
    // the system lacks it, only A to Z are folded: 65 becomes 97.
    static const Locale unicode(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr), freelocale);
    if (!unicode)
        return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit;
    return static_cast<char16_t>(towlower_l(unit, unicode.get()));
}

} // namespace platform
