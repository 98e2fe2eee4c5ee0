#pragma once

#include <string>
#include <string_view>

namespace platform {

/// A file that exists only in memory, for libraries that know files by their path alone.
class MemoryFile {
public:
    explicit MemoryFile(std::string_view content = {});
    ~MemoryFile();
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;

    /// Leads nowhere when there was no room for the content.
    const std::string& getPath() const { return path; }
    /// What it holds by now. Returns 0 or the system's error number.
    int read(std::string& content) const;

private:
    int handle;
    std::string path;
};

} // namespace platform
