/*
 * Lights and darkens the edges of an image and lays a drop shadow under it. paintShadow() has to
 * come first, as it sets `width`, `height` and the size of `mask`, which the other methods share.
 * Each of the three passes fills the mask from the alpha the image has by then, so the drop shadow
 * also takes in what highlight and shade have changed.
 */
#include "editor/skinning/Shadow.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/PixelMath.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr const char* k_Colours[] = {"Highlight"};
static constexpr float k_FullCircle = 2 * std::numbers::pi_v<float>;

const AM_ControlTypeInfo AM_View_Shadow::typeInfo = {"Shadow", 128, 32, 0, createControlOf<AM_View_Shadow>};

AM_View_Shadow::AM_View_Shadow(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_View_ImageFilter(viewMan, bounds, "Shadow", k_Colours) {}

void AM_View_Shadow::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"angle", &angle, 0, 360, 45, 5},
                             {"distance", &distance, 0, 20, 3, 1},
                             {"blur", &blur, 0, 1, 0.5f, 0.01f},
                             {"alpha", &alpha, 0, 1, 0.8f, 0.01f},
                             {"inside", &inside, false},
                             {"ParentBounds", &parentBounds, true},
                             {"highLight", &highLight, 0, 4, 0, 0.01f},
                             {"shade", &shade, 0, 4, 0, 0.01f},
                             {"depth", &depth, 0, 1, 0, 0.01f},
                             {"softness", &softness, 0, 1, 0, 0.01f}});
}

// --- The mask

/// Calls `step` (running value, byte) along every line of the mask; the running value begins at 0 in each.
template <class Step> void AM_View_Shadow::runOverMask(Direction direction, const Step& step) {
    const bool isRow = direction == Direction::Right || direction == Direction::Left;
    const bool isBackwards = direction == Direction::Left || direction == Direction::Up;
    const int numLines = isRow ? height : width, length = isRow ? width : height;
    const std::ptrdiff_t nextByte = isRow ? 1 : width, nextLine = isRow ? width : 1;
    for (int line = 0; line < numLines; ++line) {
        uint8_t* byte = mask.data() + line * nextLine + (isBackwards ? (length - 1) * nextByte : 0);
        float running = 0;
        for (int i = 0; i < length; ++i, byte += isBackwards ? -nextByte : nextByte)
            step(running, *byte);
    }
}

void AM_View_Shadow::buildLightMask(const AM_Context& image, float turn) {
    std::transform(image.getPixels(), image.getPixels() + mask.size(), mask.begin(),
                   [](const AM_Pixel& pixel) { return pixel.alpha; });
    const auto smear = [this](float component, Direction forwards, Direction backwards) {
        if (component == 0)
            return;
        // The mask lags behind the alpha where a run enters a shape, and getEdge() turns that lag
        // into an edge. At a rise of 0.5 a solid line of 255 goes 127.5, 191.25, 223.1; a depth of
        // 0 gives no lag there.
        const float rise = 1 - std::min(std::fabs(component), 1.f) * depth;
        const float fall = rise * softness;
        runOverMask(component > 0 ? forwards : backwards, [=](float& running, uint8_t& byte) {
            const float height = byte;
            // A transparent byte starts over, so shapes with a gap between them get edges of their
            // own. Where alpha sinks without reaching 0, softness 0 keeps the old height.
            running = byte == 0 ? 0 : running + (height - running) * (height >= running ? rise : fall);
            byte = toByte(running);
        });
    };
    // Doubled, so the full depth is reached from 30 degrees off an axis. `turn` is in full
    // circles; 45 degrees smears right and down, which leaves the left and top edges low.
    smear(2 * std::sin(turn * k_FullCircle), Direction::Right, Direction::Left);
    smear(2 * std::cos(turn * k_FullCircle), Direction::Down, Direction::Up);
}

void AM_View_Shadow::blurMask(float coefficient, float gain) {
    // Both ways along rows and columns, so the blur doesn't lean to one side. The gain counts in
    // each of the four passes: 0.8 leaves about 0.41.
    for (const Direction direction : {Direction::Right, Direction::Left, Direction::Down, Direction::Up})
        runOverMask(direction, [=](float& running, uint8_t& byte) {
            running += (static_cast<float>(byte) - running) * coefficient;
            byte = toByte(running * gain);
        });
}

// --- What is painted with it

static uint8_t screen(int a, int b) {
    return static_cast<uint8_t>(a + b - ((a * b + 255) >> 8));
}

/// How much light or shade an edge gets. Only whole numbers of the strength count.
static int getEdge(int mask, int alpha, float strength) {
    // Mask 155 on an opaque pixel at strength 1: 100 * 255 >> 8 is 99, then 99 * 255 >> 8 is 98.
    // The cut at 256 keeps the product within an int.
    return std::min(255, (((255 - mask) * alpha >> 8) * static_cast<int>(std::min(strength, 256.f)) * 255) >> 8);
}

void AM_View_Shadow::paintHighlight(AM_Context& image) {
    buildLightMask(image, angle / 360);
    const AM_Colour* const colour = getColour(0) ? getColour(0) : getViewMan()->findColour("white");
    if (!colour)
        return;
    for (size_t i = 0; i < mask.size(); ++i) {
        AM_Pixel& pixel = image.getPixels()[i];
        const int edge = getEdge(mask[i], pixel.alpha, highLight);
        if (edge == 0)
            continue;
        const AM_Pixel light = colour->getPixelAt(static_cast<float>(edge) / 255);
        const auto scaled = [edge](int channel) { return (channel * edge + 255) >> 8; };
        if (scaled(light.alpha) != 0)
            pixel = {screen(pixel.red, scaled(light.red)), screen(pixel.green, scaled(light.green)),
                     screen(pixel.blue, scaled(light.blue)), screen(pixel.alpha, scaled(light.alpha))};
    }
}

void AM_View_Shadow::paintShade(AM_Context& image) {
    // Half a turn further flips both signs, so the shade falls on the edges opposite the
    // highlight.
    buildLightMask(image, angle / 360 + 0.5f);
    for (size_t i = 0; i < mask.size(); ++i) {
        AM_Pixel& pixel = image.getPixels()[i];
        const int edge = getEdge(mask[i], pixel.alpha, shade);
        if (edge == 0)
            continue;
        const auto darkened = [edge](int channel) { return static_cast<uint8_t>((channel * (255 - edge) + 255) >> 8); };
        pixel = {darkened(pixel.red), darkened(pixel.green), darkened(pixel.blue), screen(pixel.alpha, edge)};
    }
}

void AM_View_Shadow::paintDropShadow(AM_Context& image) {
    const float turn = angle * k_FullCircle / 360;
    // Where to read from, against the way the shadow falls: 90 degrees and distance 3 give dx =
    // -3, a shadow 3 pixels to the right.
    const int dx = toPixelIndex(std::trunc(-std::sin(turn) * distance));
    const int dy = toPixelIndex(std::trunc(-std::cos(turn) * distance));
    for (int y = 0, i = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, ++i)
            mask[static_cast<size_t>(i)] = image.getPixel(x + dx, y + dy).alpha;
    // The mask has to be complete before the loop below changes the alpha it came from. A blur of
    // 1 makes the coefficient 0, and the shadow vanishes.
    blurMask(1 - blur, alpha);
    for (size_t i = 0; i < mask.size(); ++i) {
        uint8_t& cover = image.getPixels()[i].alpha;
        // Just alpha grows, so the shadow is black and lies beneath: a transparent pixel takes the
        // mask's value and an opaque one stays 255.
        cover = static_cast<uint8_t>(cover + (((255 - cover) * mask[i] + 255) >> 8));
    }
}

void AM_View_Shadow::paintShadow(AM_Context& image) {
    width = image.getWidth();
    height = image.getHeight();
    mask.resize(static_cast<size_t>(width) * static_cast<size_t>(height));
    if (!image.getPixels() || mask.empty())
        return;
    if (highLight > 0)
        paintHighlight(image);
    if (shade > 0)
        paintShade(image);
    if (alpha > 0)
        paintDropShadow(image);
}
