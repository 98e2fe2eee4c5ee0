#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

/// A "Quillane.data" of the test's own, empty and gone afterwards. The product finds it as if it lay beside the
/// library.
struct ProductFolder {
    std::filesystem::path library;
    std::filesystem::path data;

    ProductFolder() {
        std::string name = std::filesystem::temp_directory_path() / "quillane-test-XXXXXX";
        library = mkdtemp(name.data());
        data = library / "Quillane.data";
        std::filesystem::create_directories(data / "Support");
        setenv("QUILLANE_LIBRARY_FOLDER", library.c_str(), 1);
    }
    ~ProductFolder() {
        unsetenv("QUILLANE_LIBRARY_FOLDER");
        std::error_code ignored;
        std::filesystem::remove_all(library, ignored);
    }

    static std::string read(const std::filesystem::path& path) {
        std::ifstream file(path, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    }
    static void write(const std::filesystem::path& path, const std::string& content) {
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << content;
    }
};
