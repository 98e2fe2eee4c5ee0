#pragma once

#include <string>

namespace platform {

/// Opens a folder that exists, or an http, https or mailto address, in the program that the user has chosen for it.
/// False for anything else.
bool openInDesktop(const std::string& folderOrAddress);

} // namespace platform
