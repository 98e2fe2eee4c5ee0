#include "editor/graphics/Context.h"

#include "editor/graphics/Image.h"
#include "editor/graphics/PixelMath.h"
#include "editor/graphics/Rasteriser.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>
#include <numbers>

/// Where in an image a point of the surface lies, both in pixels.
struct ImageMap {
    double x0, xFromX, xFromY;
    double y0, yFromX, yFromY;
};

namespace {

/// A place in an image that moves along a row of the surface. Its steps are exact, so the place in a column doesn't
/// depend on the one where the row begins.
class ImagePlace {
public:
    ImagePlace(double start, double step) : start(toFixed(start)), step(toFixed(step)) {}
    /// In 256ths of a pixel, from the centre of the first one.
    int64_t at(int column) const { return ((start + step * column) >> (bits - 8)) - 128; }

private:
    static constexpr int bits = 32;
    static int64_t toFixed(double value) {
        constexpr double limit = 1 << 16; // twice as far as images and surfaces reach
        return std::llround(std::clamp(value, -limit, limit) * (int64_t{1} << bits));
    }

    int64_t start, step;
};

/// Reads an image between its pixels.
class ImageSampler {
public:
    ImageSampler(const Image& image, AM_Pixel outside) : image(image), outside(outside) {}

    ColourBytes sample(int64_t x, int64_t y) const {
        const int64_t column = x >> 8, row = y >> 8;
        const auto right = static_cast<uint32_t>(x & 255), low = static_cast<uint32_t>(y & 255);
        const uint8_t *p00, *p10, *p01, *p11;
        if (column >= 0 && row >= 0 && column + 1 < image.width && row + 1 < image.height) {
            p00 = getPixel(column, row);
            p10 = p00 + 4;
            p01 = p00 + size_t{4} * static_cast<size_t>(image.width);
            p11 = p01 + 4;
        } else {
            p00 = find(column, row);
            p10 = find(column + 1, row);
            p01 = find(column, row + 1);
            p11 = find(column + 1, row + 1);
        }
        const uint32_t w00 = (256 - right) * (256 - low), w10 = right * (256 - low), w01 = (256 - right) * low,
                       w11 = right * low;
        const auto mix = [&](int channel) {
            return static_cast<int>(
                (p00[channel] * w00 + p10[channel] * w10 + p01[channel] * w01 + p11[channel] * w11 + 32768) >> 16);
        };
        return {mix(0), mix(1), mix(2), mix(3)};
    }

private:
    const uint8_t* getPixel(int64_t column, int64_t row) const {
        return image.pixels.data() + 4 * (row * image.width + column);
    }
    const uint8_t* find(int64_t column, int64_t row) const {
        const bool isInside = column >= 0 && row >= 0 && column < image.width && row < image.height;
        return isInside ? getPixel(column, row) : &outside.red;
    }

    const Image& image;
    const AM_Pixel outside;
};

bool isUsable(const Image* image) {
    if (image && !image->pixels.empty())
        return true;
    AM_STD::debugLog("Graphic is NULL");
    return false;
}

constexpr AM_Pixel clearWhite{255, 255, 255, 0};

} // namespace

void AM_Context::drawImage(const Image* image, const AM_Rect& area, const ImageMap& map, const AM_Pixel& outside,
                           int opacity) {
    if (!pixels)
        return;
    const auto [left, top, right, bottom] = area.getCorners();
    const AM_Vec2 corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    Rasteriser& shape = getRasteriser();
    shape.addPolygon(corners, 4);
    const ImageSampler sampler(*image, outside);
    shape.sweep(clip, [&](int x, int y, int length, const uint8_t* covers) {
        const double middle = y + 0.5;
        const ImagePlace imageX(map.x0 + map.xFromX * 0.5 + map.xFromY * middle, map.xFromX);
        const ImagePlace imageY(map.y0 + map.yFromX * 0.5 + map.yFromY * middle, map.yFromX);
        AM_Pixel* const run = &pixels[index(x, y)];
        for (int i = 0; i < length; ++i) {
            ColourBytes colour = sampler.sample(imageX.at(x + i), imageY.at(x + i));
            colour.alpha = colour.alpha * opacity >> 8;
            blendColour(run[i], colour, covers[i]);
        }
    });
}

void AM_Context::drawGraphicScaled(const Image* image, const AM_Rect& rect) {
    if (!isUsable(image))
        return;
    AM_Rect area = toPixels(rect);
    area.round();
    if (area.isEmpty())
        return;
    const double scaleX = image->width / double{area.width}, scaleY = image->height / double{area.height};
    drawImage(image, area, {-area.x * scaleX, scaleX, 0, -area.y * scaleY, 0, scaleY}, clearWhite, 256);
}

/// Between two pixels an image reaches into one more.
static AM_Rect withEdge(const AM_Rect& area) {
    return {area.x, area.y, area.width + 1, area.height + 1};
}

void AM_Context::drawGraphicUnscaled(const Image* image, const AM_Rect& rect) {
    if (!isUsable(image))
        return;
    const AM_Rect area = toPixels(rect);
    if (!area.isEmpty())
        drawImage(image, withEdge(area), {-area.x, 1, 0, -area.y, 0, 1}, clearWhite, 256);
}

void AM_Context::drawGraphicRotated(const Image* image, const AM_Rect& rect, float angle, float opacity) {
    if (!isUsable(image))
        return;
    const AM_Rect area = toPixels(rect);
    if (area.isEmpty())
        return;
    const double radians = angle * (std::numbers::pi / 180), cosine = std::cos(radians), sine = std::sin(radians);
    const double scaleX = image->width / double{area.width}, scaleY = image->height / double{area.height};
    const AM_Vec2 centre = area.getCentre();
    const ImageMap map = {
        image->width * 0.5 - centre.x * scaleX * cosine + centre.y * scaleY * sine,  scaleX * cosine, -scaleY * sine,
        image->height * 0.5 - centre.x * scaleX * sine - centre.y * scaleY * cosine, scaleX * sine,   scaleY * cosine};
    const uint8_t amount = toByte(opacity * 255 + 0.5f);
    drawImage(image, withEdge(area), map, {amount, amount, amount, 0}, amount);
}

void AM_Context::copyGraphicPixels(const Image* image, const AM_Rect& rect) {
    if (!isUsable(image))
        return;
    const AM_Vec2 corner = toPixels(AM_Vec2{rect.x, rect.y});
    const int x = toPixelIndex(corner.x), y = toPixelIndex(corner.y);
    const PixelBox copied = clip.intersection({x, y, x + std::min(image->width, toPixelIndex(rect.width)),
                                               y + std::min(image->height, toPixelIndex(rect.height))});
    for (int row = copied.top; row < copied.bottom; ++row)
        for (int column = copied.left; column < copied.right; ++column) {
            const uint8_t* const source =
                &image->pixels[4 * (static_cast<size_t>(row - y) * image->width + (column - x))];
            AM_Pixel& pixel = pixels[index(column, row)];
            pixel = {};
            blendColour(pixel, {source[0], source[1], source[2], source[3]}, 255);
        }
}
