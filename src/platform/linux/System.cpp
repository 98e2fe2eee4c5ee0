#include "platform/System.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <cwctype>
#include <dlfcn.h>
#include <link.h>
#include <locale.h>
#include <memory>
#include <type_traits>
#include <unistd.h>
#include <vector>

namespace platform {

namespace {

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

File openToRead(const char* path) {
    return File(fopen(path, "re"), fclose);
}

std::string findLibrary() {
    Dl_info info;
    link_map* object = nullptr;
    char path[PATH_MAX];
    if (dladdr1(reinterpret_cast<void*>(&findLibrary), &info, reinterpret_cast<void**>(&object), RTLD_DL_LINKMAP) &&
        object && object->l_name && *object->l_name)
        return realpath(object->l_name, path) ? path : object->l_name;
    return realpath("/proc/self/exe", path) ? path : "";
}

// The loader's path can be relative to a working folder that the host changes later, so it is resolved at load.
[[maybe_unused]] const bool resolvedAtLoad = (libraryPath(), true);

} // namespace

std::string libraryPath() {
    static const std::string path = findLibrary();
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
    File status = openToRead("/proc/self/status");
    char line[256];
    int tracer = 0;
    while (status && fgets(line, sizeof(line), status.get()))
        if (sscanf(line, "TracerPid: %d", &tracer) == 1)
            break;
    if (tracer)
        raise(SIGTRAP);
}

int64_t microseconds() {
    const auto time = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::microseconds>(time).count();
}

uint32_t millisecondTicks() {
    return static_cast<uint32_t>(microseconds() / 1000);
}

void* alignedAlloc(size_t size, size_t alignment) {
    void* block = nullptr;
    return posix_memalign(&block, alignment < sizeof(void*) ? sizeof(void*) : alignment, size) == 0 ? block : nullptr;
}

void alignedFree(void* block) {
    free(block);
}

char16_t foldCase(char16_t unit) {
    using Locale = std::unique_ptr<std::remove_pointer_t<locale_t>, void (*)(locale_t)>;
    static const Locale unicode(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr), freelocale);
    if (!unicode)
        return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit;
    return static_cast<char16_t>(towlower_l(unit, unicode.get()));
}

} // namespace platform
