#pragma once

#include "foundation/WideString.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

/// A fresh folder for one test. Meanwhile the product looks for all its folders in there:
/// "plugin" stands for the library's folder, "share" for the place of shared data, "home" for the user's.
struct Sandbox {
    std::filesystem::path path;

    Sandbox() {
        std::string name = (std::filesystem::temp_directory_path() / "quillane-test-XXXXXX").string();
        path = ::mkdtemp(name.data());
        for (const char* folder : {"plugin", "share", "home"})
            std::filesystem::create_directory(path / folder);
        ::setenv("QUILLANE_LIBRARY_FOLDER", (path / "plugin").c_str(), 1);
        ::setenv("XDG_DATA_HOME", (path / "share").c_str(), 1);
        ::setenv("XDG_CONFIG_HOME", (path / "home" / ".config").c_str(), 1);
        ::setenv("HOME", (path / "home").c_str(), 1);
    }
    ~Sandbox() { std::filesystem::remove_all(path); }
    Sandbox(const Sandbox&) = delete;
    Sandbox& operator=(const Sandbox&) = delete;

    AM_String getPath(const std::string& name = "") const { return (path / name).string(); }

    // Names are paths from the sandbox on, or whole ones.

    void write(const std::filesystem::path& name, const std::string& content) const {
        std::filesystem::create_directories((path / name).parent_path());
        std::ofstream(path / name, std::ios::binary) << content;
    }

    std::string read(const std::filesystem::path& name) const {
        std::ifstream file(path / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    /// How many files and folders there are in all.
    long count() const {
        return std::distance(std::filesystem::recursive_directory_iterator(path),
                             std::filesystem::recursive_directory_iterator());
    }
};
