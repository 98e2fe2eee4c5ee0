#pragma once

#include <string>
#include <vector>

namespace platform {

enum class SystemFolder {
    Applications,    // where products keep their data, writable
    SharedDocuments, // what the user shares with others
    Documents,
    Desktop,
};

/// The user's desktop folder, without a separator at its end. It need not exist.
std::string desktopFolder();

/// The folder's path without a separator at its end. With `create` the folder exists afterwards. Returns 0 or the
/// system's error number.
int getSystemFolder(SystemFolder folder, bool create, std::string& path);

/// Where the system and the user keep fonts, with more folders inside.
std::vector<std::string> getFontFolders();

/// A folder that nobody but the user can enter, for files that other programs fetch; empty when there can be none.
std::string getPrivateFolder();

/// The folders beside which the product's data may lie, the nearest first: the one that holds the library file and,
/// when the library is part of a bundle, the one that holds the bundle; then the same for a link that the host took.
/// QUILLANE_LIBRARY_FOLDER names another one.
std::vector<std::string> getLibraryFolders();

} // namespace platform
