#pragma once

#include <string>
#include <vector>

namespace platform {

/// Opens a folder that exists, or an http, https or mailto address, in the program that the user has chosen for it.
/// False for anything else.
bool openInDesktop(const std::string& folderOrAddress);
/// What that program has failed to open since the last call, in any editor.
std::vector<std::string> takeFailedOpenings();

} // namespace platform
