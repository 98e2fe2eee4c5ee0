/*
 * Keeps the state that drawing depends on: the pixel storage, the mapping from GUI units to
 * pixels, the clip, the paint colour and the lists for shaded pictures. Rectangles go through
 * `toPixels` and then `getTouchedPixels`, which gives the whole pixels that clipping works with. A
 * change of size clears the image, and each call of `setSize` opens the clip to the whole surface.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/PixelMath.h"
#include "editor/graphics/PolygonFill.h"
#include "editor/graphics/Rasteriser.h"
#include "editor/graphics/TextEngine.h"
#include "foundation/Log.h"

#include <algorithm>

AM_Context::AM_Context() : offscreen(false) {}

AM_Context::AM_Context(int width, int height) : offscreen(true) {
    setSize(width, height);
}

// Defined here because the header only declares Rasteriser and PolygonFill, and deleting them
// through `unique_ptr` needs the full types.
AM_Context::~AM_Context() = default;

void AM_Context::setSize(int newWidth, int newHeight) {
    constexpr int maxSide = 8192;
    newWidth = std::clamp(newWidth, 0, maxSide);
    newHeight = std::clamp(newHeight, 0, maxSide);
    if (newWidth != width || newHeight != height) {
        const size_t count = static_cast<size_t>(newWidth) * static_cast<size_t>(newHeight);
        // Storage only grows: going from 800 x 600 to 400 x 300 keeps room for 480000 pixels, and
        // going back allocates nothing.
        if (count > capacity) {
            // The old pixels go first, so that both blocks never have to fit into memory together.
            pixels.reset();
            capacity = 0;
            try {
                pixels = AM_STD::trackedArray<AM_Pixel>(count);
                capacity = count;
            } catch (const char*) { // the allocator's
                AM_STD::debugLog("No memory for a surface of %d x %d pixels", newWidth, newHeight);
                // Keeps the size in step with the null storage. The next call with the wanted size
                // differs from 0 x 0 and so tries again.
                newWidth = newHeight = 0;
            }
        }
        width = newWidth;
        height = newHeight;
        clear();
    }
    clip = getSurface();
}

void AM_Context::setScale(float newScale, float pixelWidth, float pixelHeight) {
    scale = newScale;
    // Comparing a value with itself rejects NaN. The two negations turn rounding down into
    // rounding up: 100.25 pixels take 101.
    if (pixelWidth != 0 && pixelHeight != 0 && pixelWidth == pixelWidth && pixelHeight == pixelHeight)
        setSize(-toPixelIndex(-double{pixelWidth}), -toPixelIndex(-double{pixelHeight}));
}

void AM_Context::setOrigin(float x, float y) {
    originX = x;
    originY = y;
}

AM_Pixel AM_Context::getPixelClamped(int x, int y) const {
    // The inner `max` keeps the bounds of `clamp` in order on an empty surface, where `getPixel`
    // then answers a blank pixel.
    return getPixel(std::clamp(x, 0, std::max(width - 1, 0)), std::clamp(y, 0, std::max(height - 1, 0)));
}

void AM_Context::clear() {
    std::fill_n(pixels.get(), getNumPixels(), AM_Pixel{});
}

AM_Rect AM_Context::toPixels(const AM_Rect& rect) const {
    return {rect.x * scale + originX, rect.y * scale + originY, rect.width * scale, rect.height * scale};
}

// --- The clip

PixelBox PixelBox::intersection(const PixelBox& other) const {
    // Boxes that don't meet give left >= right or top >= bottom, which counts as empty and stays
    // so in further intersections.
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
}

void AM_Context::beginPaint() {
    clipStack.clear();
    clip = getSurface();
}

PixelBox AM_Context::getTouchedPixels(const AM_Rect& pixelRect) {
    constexpr double tolerance = 0.01; // a rectangle that reaches less far into a pixel does so by a rounding error
    const double left = pixelRect.x, top = pixelRect.y;
    // A left edge of 10.995 and a width of 5 give the columns 11 to 15, with right = 16.
    return {toPixelIndex(left + tolerance), toPixelIndex(top + tolerance),
            -toPixelIndex(-(left + pixelRect.width - tolerance)), -toPixelIndex(-(top + pixelRect.height - tolerance))};
}

void AM_Context::clipTo(const AM_Rect& rect) {
    clip = clip.intersection(getTouchedPixels(toPixels(rect)));
}

int AM_Context::popClip() {
    if (clipStack.empty()) {
        // More pops than pushes open the whole surface instead of failing.
        clip = getSurface();
        return 0;
    }
    clip = clipStack.back();
    clipStack.pop_back();
    return static_cast<int>(clipStack.size());
}

bool AM_Context::isClippedAway(const AM_Rect& rect) const {
    return clip.intersection(getTouchedPixels(toPixels(rect))).isEmpty();
}

// --- The paint colour

void AM_Context::setColour(const AM_ColourValue& newColour) {
    colour = newColour;
    gradient = nullptr;
}

void AM_Context::setColourFrom(const AM_Colour* source, float location) {
    if (source)
        setColour(source->getValueAt(location));
}

void AM_Context::setPaintColour(const AM_Colour* source) {
    if (!source)
        return;
    // Has to come before the gradient is set, as `setColour` drops it. The plain colour serves
    // whatever can't draw a gradient.
    setColour(source->getValueAt(0));
    if (source->isGradient())
        gradient = source;
}

AM_ColourValue AM_Context::getTintedColour(const AM_Colour& source) const {
    AM_ColourValue tinted = source.getValue();
    if (tintColour)
        tinted.tintWith(tintColour->getValue());
    return tinted;
}

// --- Shaded pictures

void AM_Context::registerLight(ContextLight& light) {
    if (getNumLights() == maxLights)
        return;
    // Only the pointer is kept: the light must live until `clearLights`, which ShadingScope calls.
    lights.push_back(&light);
    light.prepareLight();
}

void AM_Context::registerPrimitive(ContextPrimitive& primitive) {
    // A body beyond the limit isn't prepared either.
    if (getNumPrimitives() == maxPrimitives)
        return;
    primitives.push_back(&primitive);
    primitive.preparePrimitive();
}
