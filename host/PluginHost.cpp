/*
 * Chooses the host class for a plug-in by its file name, and holds what both kinds share: opening
 * the library, reading files and loading presets. A preset is read whole and checked here, then
 * handed to the virtual setPreset.
 */
#include "host/PluginHost.h"

#include "host/Vst2Host.h"
#include "host/Vst3Host.h"

#include <algorithm>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

uint32_t readBigEndian(const std::string& data, size_t position) {
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i)
        value = value << 8 | uint8_t(data[position + i]);
    return value;
}

/// The chunk inside a program file: 60 bytes of header, whose last four are the chunk's size.
std::string unpackProgram(const std::string& path, const std::string& file, int32_t productCode) {
    constexpr size_t headerSize = 60;
    // The size comes first, as the reads at fixed places below rely on a full header.
    if (file.size() < headerSize || file.compare(0, 4, "CcnK") != 0 || file.compare(8, 4, "FPCh") != 0)
        throw HostError(path + " is no program file with a chunk");
    if (int32_t(readBigEndian(file, 16)) != productCode)
        throw HostError(path + " belongs to another plug-in");
    const size_t size = readBigEndian(file, 56);
    // Subtracting on the side of the file can't wrap around, because it has at least 60 bytes;
    // adding to the size read could.
    if (size > file.size() - headerSize)
        throw HostError(path + " is cut off");
    return file.substr(headerSize, size);
}

} // namespace

std::string readFile(const std::string& path) {
    std::error_code error;
    if (std::filesystem::is_directory(path, error))
        throw HostError(path + " is a folder");
    std::ifstream file(path, std::ios::binary);
    std::ostringstream content;
    // Streaming an empty buffer counts as a failure, so an empty file is told apart by peek and
    // gives an empty string.
    if (!file || (file.peek() != EOF && !(content << file.rdbuf())))
        throw HostError("can't read " + path);
    return content.str();
}

// Ignores the case of the path's extension; the one to compare with has to be in lower case.
static bool endsWith(const std::string& path, std::string_view extension) {
    const std::string own = std::filesystem::path(path).extension().string();
    return std::equal(own.begin(), own.end(), extension.begin(), extension.end(),
                      [](char a, char b) { return (a >= 'A' && a <= 'Z' ? char(a + 32) : a) == b; });
}

std::unique_ptr<PluginHost> PluginHost::load(const std::string& path, const Options& options) {
    // A bundle is a folder and may come with a slash at the end. "Synth.vst3/" would have no
    // extension, so the slashes go first.
    const std::string name = path.substr(0, path.find_last_not_of('/') + 1);
    if (endsWith(name, ".vst3"))
        return std::make_unique<Vst3Host>(name, options);
    return std::make_unique<Vst2Host>(path, options);
}

PluginHost::Library::Library(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::exists(path, error))
        throw HostError("there is no " + path);
    // A bare file name would be looked for in the system's library folders.
    const std::string file = path.find('/') == std::string::npos ? "./" + path : path;
    // RTLD_NOW makes missing symbols fail here and not in the middle of playing; RTLD_LOCAL keeps
    // the symbols of one plug-in from serving another.
    handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle) {
        const char* reason = dlerror();
        throw HostError("can't load " + path + (reason ? std::string(": ") + reason : ""));
    }
}

// What find has returned is invalid from here on, so the library has to outlive every use of it.
PluginHost::Library::~Library() {
    dlclose(handle);
}

void* PluginHost::Library::find(const char* name) const {
    return dlsym(handle, name);
}

void PluginHost::loadPreset(const std::string& path) {
    const std::string file = readFile(path);
    if (endsWith(path, ".fxp"))
        setPreset(unpackProgram(path, file, getProductCode()));
    else if (endsWith(path, ".v2o") && file.find("#cm=") != std::string::npos) // starts the values of each module
        setPreset(file);
    else
        throw HostError(path + " is no preset: .v2o and .fxp files are");
}
