/*
 * Finds the running executable through /proc, or gives an empty string on failure.
 */
#include "platform/Process.h"

#include <filesystem>

namespace platform {

std::string programPath() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

} // namespace platform
