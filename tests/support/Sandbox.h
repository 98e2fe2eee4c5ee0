#pragma once

#include "foundation/WideString.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

/// A fresh folder for one test. Meanwhile the product looks for all its folders in there:
/// "plugin" stands for the library's folder, "share" for the place of shared data, "home" for the user's.
struct Sandbox {
    std::filesystem::path path;

    Sandbox() {
        std::string name = (std::filesystem::temp_directory_path() / "quillane-test-XXXXXX").string();
        path = ::mkdtemp(name.data());
        for (const char* folder : {"plugin", "share", "home"})
            std::filesystem::create_directory(path / folder);
        set("QUILLANE_LIBRARY_FOLDER", path / "plugin");
        set("XDG_DATA_HOME", path / "share");
        set("XDG_CONFIG_HOME", path / "home" / ".config");
        set("HOME", path / "home");
    }
    /// An older one is in force again: what still lives in there may save.
    ~Sandbox() {
        for (const auto& [name, value] : before)
            value ? ::setenv(name, value->c_str(), 1) : ::unsetenv(name);
        std::filesystem::remove_all(path);
    }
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

private:
    void set(const char* name, const std::filesystem::path& value) {
        const char* const old = std::getenv(name);
        before.emplace_back(name, old ? std::optional<std::string>(old) : std::nullopt);
        ::setenv(name, value.c_str(), 1);
    }

    std::vector<std::pair<const char*, std::optional<std::string>>> before;
};
