#pragma once

#include "support/Sandbox.h"

/// A "Quillane.data" of the test's own, empty and gone afterwards. The product finds it as if it lay beside the
/// library.
struct ProductFolder : Sandbox {
    std::filesystem::path library = path / "plugin";
    std::filesystem::path data = library / "Quillane.data";

    ProductFolder() { std::filesystem::create_directories(data / "Support"); }

    static std::string read(const std::filesystem::path& path) {
        std::ifstream file(path, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    }
    static void write(const std::filesystem::path& path, const std::string& content) {
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << content;
    }
};
