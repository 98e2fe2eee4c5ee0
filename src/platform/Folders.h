#pragma once

#include <string>
#include <vector>

namespace platform {

enum class SystemFolder {
    Applications,    // where products keep their data, writable
    SharedDocuments, // for all users
    Documents,
    Desktop,
};

/// The folder's path without a separator at its end. The folder exists afterwards. Returns 0 or the system's error
/// number.
int getSystemFolder(SystemFolder folder, std::string& path);

/// The folders beside which a product may keep its data, the nearest first: the one that holds the library file, and
/// when that lies in a bundle, the one that holds the bundle.
std::vector<std::string> getLibraryFolders();

} // namespace platform
