/*
 * Stands in for the editor when graphics are tested alone, mostly with fixed answers. Tests set
 * `gamma` and `editMode` directly and read `info` after an action; the owner has to outlive the
 * graphics that point to it.
 */
#pragma once

#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/GraphicsOwner.h"

#include <memory>
#include <string>

/// What graphics need of an editor: it knows one colour, "red", and remembers
/// what it is told.
struct TestOwner : GraphicsOwner {
    AM_Colour red{this, "red", 0xFF0000FF};
    int numObjects = 0;
    int gamma = 2;
    bool editMode = false;
    std::string info;

    int nextObjectId() override { return ++numObjects; }
    AM_Graphic* findGraphic(std::string_view) const override { return nullptr; }
    // The interface asks for a changeable colour from a const method. The cast is allowed as long
    // as the owner itself isn't declared const.
    AM_Colour* findColour(std::string_view name) const override {
        return name == "red" ? const_cast<AM_Colour*>(&red) : nullptr;
    }
    int getGraphicsGamma() override { return gamma; }
    bool isEditMode() const override { return editMode; }
    int getCurrentThemeIndex() const override { return 0; }
    // Accepts any number of pixels, so no limit on images applies in these tests.
    bool addImagePixels(int, int64_t) override { return true; }
    std::unique_ptr<AM_Context> createOffscreenContext(const AM_Rect& bounds) const override {
        return std::make_unique<AM_Context>(static_cast<int>(bounds.width), static_cast<int>(bounds.height));
    }
    void showInfo(int, int, std::string_view owner, std::string_view title, std::string_view text) override {
        // Keeps only the latest message, as "owner/title/text".
        info = std::string(owner).append("/").append(title).append("/").append(text);
    }
};
