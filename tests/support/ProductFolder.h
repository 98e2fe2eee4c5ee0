#pragma once

#include "support/Sandbox.h"

/// A "Quillane.data" of the test's own, empty and gone afterwards. The product finds it as if it lay beside the
/// library.
struct ProductFolder : Sandbox {
    std::filesystem::path library = path / "plugin";
    std::filesystem::path data = library / "Quillane.data";

    ProductFolder() { std::filesystem::create_directories(data / "Support"); }
};
