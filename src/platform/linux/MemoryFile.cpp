/*
 * Keeps content in an anonymous memory file that this process can open by path for as long as the
 * object lives.
 */
#include "platform/MemoryFile.h"

#include "platform/Files.h"

#include <sys/mman.h>
#include <unistd.h>

namespace platform {

MemoryFile::MemoryFile(std::string_view content) : handle(memfd_create("content", MFD_CLOEXEC)) {
    while (!content.empty()) {
        // One write may take only part of the content, so the rest goes round again. After a
        // failure path stays empty.
        const ssize_t written = ::write(handle, content.data(), content.size());
        if (written <= 0)
            return;
        content.remove_prefix(written);
    }
    path = "/proc/self/fd/" + std::to_string(handle);
}

MemoryFile::~MemoryFile() {
    if (handle >= 0)
        ::close(handle);
}

int MemoryFile::read(std::string& content) const {
    File file;
    int64_t size = 0;
    size_t done;
    // Opening by path starts at offset 0, while handle stands behind the last byte written.
    if (const int error = file.open(path, FileAccess::Read))
        return error;
    if (const int error = file.getSize(size))
        return error;
    content.resize(size);
    return file.read(content.data(), content.size(), done);
}

} // namespace platform
