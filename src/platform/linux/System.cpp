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
#include <pwd.h>
#include <unistd.h>
#include <vector>

namespace platform {

namespace {

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

File openToRead(const char* path) {
    return File(fopen(path, "re"), fclose);
}

std::string homeFolder() {
    if (const char* home = getenv("HOME"); home && *home == '/')
        return home;
    passwd record;
    passwd* found = nullptr;
    std::vector<char> texts(16384);
    if (getpwuid_r(getuid(), &record, texts.data(), texts.size(), &found) == 0 && found && found->pw_dir)
        return found->pw_dir;
    return {};
}

/// The value of a line `XDG_DESKTOP_DIR="$HOME/Desktop"`; empty when the line says something else.
std::string desktopFromSettingsLine(const char* line, const std::string& home) {
    line += strspn(line, " \t");
    constexpr const char* key = "XDG_DESKTOP_DIR=\"";
    if (strncmp(line, key, strlen(key)) != 0)
        return {};
    line += strlen(key);
    std::string path;
    if (strncmp(line, "$HOME", 5) == 0 && (line[5] == '/' || line[5] == '"')) {
        path = home;
        line += 5;
    } else if (*line != '/') {
        return {};
    }
    for (; *line && *line != '"' && *line != '\n'; ++line) {
        if (*line == '\\' && line[1])
            ++line;
        path += *line;
    }
    return path;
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

std::string desktopFolder() {
    const std::string home = homeFolder();
    if (home.empty())
        return {};
    const char* settingsFolder = getenv("XDG_CONFIG_HOME");
    const std::string settings =
        (settingsFolder && *settingsFolder == '/' ? settingsFolder : home + "/.config") + "/user-dirs.dirs";
    std::string desktop = home + "/Desktop";
    if (File file = openToRead(settings.c_str())) {
        char line[PATH_MAX + 64];
        while (fgets(line, sizeof(line), file.get()))
            if (std::string path = desktopFromSettingsLine(line, home); !path.empty())
                desktop = path;
    }
    while (desktop.size() > 1 && desktop.back() == '/')
        desktop.pop_back();
    return desktop;
}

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
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (!unicode)
        return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit;
    return static_cast<char16_t>(towlower_l(unit, unicode));
}

} // namespace platform
