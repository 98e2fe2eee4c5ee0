#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

class AM_Colour;
class AM_Context;
class AM_Graphic;
struct AM_Rect;

/// What colours, graphics and controls ask of the editor they belong to.
class GraphicsOwner {
public:
    virtual int nextObjectId() = 0;
    virtual AM_Colour* findColour(std::string_view name) const = 0;
    virtual AM_Graphic* findGraphic(std::string_view name) const = 0; // of the theme, else of the product
    virtual int getCurrentThemeIndex() const = 0;
    virtual int getGraphicsGamma() = 0; // index into the list of gammas
    virtual bool isEditMode() const = 0;
    /// False when the images of this theme take up too much memory with so many more.
    virtual bool addImagePixels(int themeIndex, int64_t count) = 0;
    /// As many pixels as the bounds have units.
    virtual std::unique_ptr<AM_Context> createOffscreenContext(const AM_Rect& bounds) const = 0;
    /// A line for the info displays.
    virtual void showInfo(int index, int state, std::string_view owner, std::string_view title,
                          std::string_view info) = 0;

protected:
    ~GraphicsOwner() = default;
};
