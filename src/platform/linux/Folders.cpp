/*
 * Works out where files belong from environment variables, the user's folder list and the password
 * database, with fixed defaults when those say nothing usable. The lookups build on each other:
 * getListedFolder finds its list through getBaseFolder, and both rest on getHome. Only
 * getSystemFolder and getPrivateFolder can create a folder; the other functions give paths that
 * may not exist.
 */
#include "platform/Folders.h"
#include "platform/System.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <pwd.h>
#include <unistd.h>

namespace platform {

namespace {

std::string getHome() {
    if (const char* home = std::getenv("HOME"); home && *home == '/')
        return home;
    char texts[16384];
    passwd record;
    passwd* found = nullptr;
    // A user without an entry gives 0 with a null found, hence both checks. The strings of the
    // record lie in texts, so the result must be a copy.
    if (::getpwuid_r(::getuid(), &record, texts, sizeof(texts), &found) == 0 && found && found->pw_dir)
        return found->pw_dir;
    return "/";
}

/// A folder that the desktop's conventions let the user move with an environment variable.
std::string getBaseFolder(const char* variable, const char* usual) {
    const char* path = std::getenv(variable);
    return path && *path == '/' ? path : getHome() + usual;
}

/// A folder from the user's list, whose lines read `XDG_DOCUMENTS_DIR="$HOME/Documents"`.
std::string getListedFolder(const std::string& key, const char* usual) {
    std::string result = getHome() + usual;
    std::ifstream list(getBaseFolder("XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs");
    // Without a list this loop ends at once and the usual folder stays. If several lines set the
    // key, the last absolute path wins.
    for (std::string line; std::getline(list, line);) {
        line.erase(0, line.find_first_not_of(" \t"));
        if (!line.starts_with(key + "=\""))
            continue;
        std::string path;
        // The key is followed by an equals sign and a quote: XDG_DESKTOP_DIR has 15 characters, so
        // its value starts at 17. A backslash makes the next character literal, so an escaped
        // quote doesn't end the value.
        for (size_t i = key.size() + 2; i < line.size() && line[i] != '"'; ++i) {
            if (line[i] == '\\' && i + 1 < line.size())
                ++i;
            path += line[i];
        }
        if (path == "$HOME" || path.starts_with("$HOME/"))
            path.replace(0, 5, getHome());
        if (path.starts_with('/'))
            result = path;
    }
    while (result.size() > 1 && result.ends_with('/'))
        result.pop_back();
    return result;
}

} // namespace

std::string desktopFolder() {
    return getListedFolder("XDG_DESKTOP_DIR", "/Desktop");
}

// Gives 0 or the system's error number. The path is set even when creating the folder fails, and a
// folder that exists already is no error.
int getSystemFolder(SystemFolder folder, bool create, std::string& path) {
    switch (folder) {
    case SystemFolder::Applications:
        path = getBaseFolder("XDG_DATA_HOME", "/.local/share");
        break;
    case SystemFolder::SharedDocuments:
        path = getListedFolder("XDG_PUBLICSHARE_DIR", "/Public");
        break;
    case SystemFolder::Documents:
        path = getListedFolder("XDG_DOCUMENTS_DIR", "/Documents");
        break;
    case SystemFolder::Desktop:
        path = desktopFolder();
        break;
    }
    std::error_code error;
    if (create)
        std::filesystem::create_directories(path, error);
    return error.value();
}

std::vector<std::string> getFontFolders() {
    return {"/usr/share/fonts", "/usr/local/share/fonts", getBaseFolder("XDG_DATA_HOME", "/.local/share") + "/fonts",
            getHome() + "/.fonts"};
}

std::string getPrivateFolder() {
    if (const char* folder = std::getenv("XDG_RUNTIME_DIR"); folder && *folder == '/' && ::access(folder, W_OK) == 0)
        return folder;
    // Made once per process, so later calls share the folder; the empty result of a failed mkdtemp
    // is kept too.
    static const std::string own = [] {
        std::error_code error;
        std::string path = (std::filesystem::temp_directory_path(error) / "quillane-XXXXXX").string();
        return ::mkdtemp(path.data()) ? path : std::string();
    }();
    return own;
}

std::vector<std::string> getLibraryFolders() {
    std::vector<std::string> folders;
    // The folder /a/Foo.vst3/Contents/x86_64-linux adds itself and then /a, which holds the
    // bundle.
    const auto add = [&](const std::filesystem::path& folder) {
        folders.push_back(folder.string());
        // <name>.vst3/Contents/x86_64-linux/<name>.so
        if (folder.parent_path().filename() == "Contents")
            folders.push_back(folder.parent_path().parent_path().parent_path().string());
    };
    if (const char* other = std::getenv("QUILLANE_LIBRARY_FOLDER")) {
        add(other);
        return folders;
    }
    add(std::filesystem::path(libraryPath()).parent_path());
    // The two paths differ when the library was loaded through a symbolic link, for example. The
    // link's folder then comes after that of the real file.
    if (loadedLibraryPath() != libraryPath())
        add(std::filesystem::path(loadedLibraryPath()).parent_path());
    return folders;
}

} // namespace platform
