/*
 * Draws images onto the surface. The scaled, unscaled and rotated draws turn their rectangle into
 * surface pixels and build an ImageMap that leads from the surface back to the image. drawImage
 * then lets the rasteriser find the covered pixels, follows the map with ImagePlace, reads the
 * colour with ImageSampler and blends it by cover and opacity. copyGraphicPixels takes none of
 * these steps and replaces pixels one to one. Each public draw asks isUsable first, since the
 * later steps read the image without a check.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/Image.h"
#include "editor/graphics/PixelMath.h"
#include "editor/graphics/Rasteriser.h"
#include "foundation/Log.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <emmintrin.h>
#include <numbers>

/// Where in an image a point of the surface lies, both in pixels.
struct ImageMap {
    // Image x is x0 + xFromX * x + xFromY * y for the surface point (x, y), and image y follows
    // from the second row in the same way.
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
        // The limit keeps the fixed-point number within 2^48, far inside 64 bits.
        return std::llround(std::clamp(value, -limit, limit) * (int64_t{1} << bits));
    }

    int64_t start, step;
};

/// What lies around an image.
enum class Outside { Transparent, NearestPixel };

/// Reads an image between its pixels.
class ImageSampler {
public:
    ImageSampler(const Image& image, Outside outside) : image(image), outside(outside) {}

    // Mixes the four pixels around a place by their distance. `x` and `y` come from
    // ImagePlace::at, in 256ths of a pixel.
    ColourBytes sample(int64_t x, int64_t y) const {
        // The shift rounds down for negative places too: -128 gives column -1 with 128 left over,
        // halfway between the pixel outside and the first one.
        const int64_t column = x >> 8, row = y >> 8;
        const auto right = static_cast<int16_t>(x & 255), low = static_cast<int16_t>(y & 255);
        __m128i upper, lower; // two pixels each
        // Two pixels are loaded at once per row, so the right and lower neighbours must lie inside
        // as well. Otherwise each pixel goes through `find`.
        if (column >= 0 && row >= 0 && column + 1 < image.width && row + 1 < image.height) {
            const uint8_t* const pixels = getPixel(column, row);
            upper = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels));
            lower = _mm_loadl_epi64(
                reinterpret_cast<const __m128i*>(pixels + size_t{4} * static_cast<size_t>(image.width)));
        } else {
            upper = _mm_set_epi32(0, 0, find(column + 1, row), find(column, row));
            lower = _mm_set_epi32(0, 0, find(column + 1, row + 1), find(column, row + 1));
        }
        // If all four alphas are equal, weighting by alpha makes no difference and the quicker mix
        // below will do.
        const __m128i alphas = _mm_srli_epi32(_mm_unpacklo_epi64(upper, lower), 24);
        if (_mm_movemask_epi8(_mm_cmpeq_epi32(alphas, _mm_shuffle_epi32(alphas, 0))) != 0xFFFF)
            return mixByAlpha(upper, lower, right, low);

        // Each 32-bit lane holds both column weights, so the multiply-add mixes a channel of the
        // left and right pixel in one step: 100 and 200 at right = 64 give 100 * 192 + 200 * 64 =
        // 32000, which is 125 * 256.
        const __m128i across = _mm_set1_epi32(right << 16 | (256 - right));
        const auto mixPair = [across](__m128i pair) {
            const __m128i channels = _mm_unpacklo_epi8(pair, _mm_setzero_si128());
            return _mm_cvtepi32_ps(_mm_madd_epi16(_mm_unpacklo_epi16(channels, _mm_srli_si128(channels, 8)), across));
        };
        // All sums stay below 2^24, where floats are exact.
        const __m128 sum = _mm_add_ps(_mm_mul_ps(mixPair(upper), _mm_set1_ps(256.f - low)),
                                      _mm_mul_ps(mixPair(lower), _mm_set1_ps(low)));
        // Removes both weights of 256, one for the columns and one for the rows.
        return toBytes(_mm_mul_ps(sum, _mm_set1_ps(1 / 65536.f)));
    }

private:
    static ColourBytes toBytes(__m128 channels) {
        alignas(16) int bytes[4];
        _mm_store_si128(reinterpret_cast<__m128i*>(bytes), _mm_cvttps_epi32(_mm_add_ps(channels, _mm_set1_ps(0.5f))));
        return {bytes[0], bytes[1], bytes[2], bytes[3]};
    }

    /// The less a pixel can be seen, the less its colour counts.
    static ColourBytes mixByAlpha(__m128i upper, __m128i lower, int right, int low) {
        const float columns[] = {static_cast<float>(256 - right) / 256, static_cast<float>(right) / 256};
        const float rows[] = {static_cast<float>(256 - low) / 256, static_cast<float>(low) / 256};
        __m128 sum = _mm_setzero_ps();
        float alpha = 0;
        for (int i = 0; i < 4; ++i) {
            const __m128i bytes = _mm_unpacklo_epi8(i < 2 ? upper : lower, _mm_setzero_si128());
            const __m128i pixel =
                i % 2 ? _mm_unpackhi_epi16(bytes, _mm_setzero_si128()) : _mm_unpacklo_epi16(bytes, _mm_setzero_si128());
            const __m128 channels = _mm_cvtepi32_ps(pixel);
            // The weight is the pixel's alpha times its share of the area. Halfway between opaque
            // red and a transparent pixel, the red stays 255 and alpha becomes 128.
            const float weight = _mm_cvtss_f32(_mm_shuffle_ps(channels, channels, 0xFF)) * columns[i % 2] * rows[i / 2];
            sum = _mm_add_ps(sum, _mm_mul_ps(channels, _mm_set1_ps(weight)));
            alpha += weight;
        }
        // The weights can all be 0, as when the place is exactly on a transparent pixel beside
        // visible ones. The lower bound avoids dividing by 0 then.
        ColourBytes mixed = toBytes(_mm_mul_ps(sum, _mm_set1_ps(1 / std::max(alpha, 1e-6f))));
        // The loop weighted alpha by itself as well, so that channel is replaced with the plain
        // average.
        mixed.alpha = static_cast<int>(alpha + 0.5f);
        return mixed;
    }

    const uint8_t* getPixel(int64_t column, int64_t row) const {
        return image.pixels.data() + 4 * (row * image.width + column);
    }
    int find(int64_t column, int64_t row) const {
        const int64_t insideX = std::clamp<int64_t>(column, 0, image.width - 1);
        const int64_t insideY = std::clamp<int64_t>(row, 0, image.height - 1);
        int pixel = 0;
        // Outside the image, a pixel is either the nearest one at the edge or stays 0, fully
        // transparent.
        if (outside == Outside::NearestPixel || (insideX == column && insideY == row))
            std::memcpy(&pixel, getPixel(insideX, insideY), sizeof pixel);
        return pixel;
    }

    // Held by reference, so the image must outlive the sampler.
    const Image& image;
    const Outside outside;
};

// An image without pixels counts as missing too; `find` couldn't clamp to a size of 0.
bool isUsable(const Image* image) {
    if (image && !image->pixels.empty())
        return true;
    AM_STD::debugLog("Graphic is NULL");
    return false;
}

} // namespace

void AM_Context::drawImage(const Image& image, const AM_Rect& area, const ImageMap& map, bool isTurned, int opacity) {
    if (!pixels)
        return;
    const auto [left, top, right, bottom] = area.getCorners();
    const AM_Vec2 corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    Rasteriser& shape = getRasteriser();
    shape.addPolygon(corners, 4);
    // An upright image fills its area to the edge, so samples half outside repeat the edge pixel
    // instead of fading. A turned one ends within the area, and its edges fade into transparency.
    const ImageSampler sampler(image, isTurned ? Outside::Transparent : Outside::NearestPixel);
    shape.sweep(clip, [&](int x, int y, int length, const uint8_t* covers) {
        // Places are taken at the centres of surface pixels, hence 0.5 in both directions.
        const double middle = y + 0.5;
        const ImagePlace imageX(map.x0 + map.xFromX * 0.5 + map.xFromY * middle, map.xFromX);
        const ImagePlace imageY(map.y0 + map.yFromX * 0.5 + map.yFromY * middle, map.yFromX);
        AM_Pixel* const run = &pixels[index(x, y)];
        for (int i = 0; i < length; ++i) {
            ColourBytes colour = sampler.sample(imageX.at(x + i), imageY.at(x + i));
            // Opacity counts in 256ths: 256 leaves alpha as it is, 128 turns 255 into 127.
            colour.alpha = colour.alpha * opacity >> 8;
            blendColour(run[i], colour, covers[i]);
        }
    });
}

void AM_Context::drawGraphicScaled(const Image* image, const AM_Rect& rect) {
    if (!isUsable(image))
        return;
    AM_Rect area = toPixels(rect);
    // Rounding comes before the scale is worked out, so that the whole image fits the whole
    // pixels. It may leave nothing, and the check after it also protects the division.
    area.round();
    if (area.isEmpty())
        return;
    const double scaleX = image->width / double{area.width}, scaleY = image->height / double{area.height};
    // An image 100 wide in an area 50 wide at x = 10 has scale 2 and x0 = -20: surface x 10 leads
    // to 0, and 60 to 100.
    drawImage(*image, area, {-area.x * scaleX, scaleX, 0, -area.y * scaleY, 0, scaleY}, false, 256);
}

void AM_Context::drawGraphicUnscaled(const Image* image, const AM_Rect& rect) {
    if (!isUsable(image))
        return;
    AM_Rect area = toPixels(rect);
    // The area is cut to the image's size, or the edge pixels would be repeated across the rest of
    // a larger rectangle. A smaller one crops the image.
    area.width = std::min(area.width, static_cast<float>(image->width));
    area.height = std::min(area.height, static_cast<float>(image->height));
    if (!area.isEmpty())
        drawImage(*image, area, {-area.x, 1, 0, -area.y, 0, 1}, false, 256);
}

void AM_Context::drawGraphicRotated(const Image* image, const AM_Rect& rect, float angle, float opacity) {
    if (!isUsable(image))
        return;
    AM_Rect area = toPixels(rect);
    if (area.isEmpty() || !std::isfinite(angle))
        return;
    const double radians = angle * (std::numbers::pi / 180), cosine = std::cos(radians), sine = std::sin(radians);
    const double scaleX = image->width / double{area.width}, scaleY = image->height / double{area.height};
    const AM_Vec2 centre = area.getCentre();
    // Turns around the centre: the middle of the area leads to the middle of the image. At 90
    // degrees, points above the centre show the image's right half. The area itself isn't turned,
    // so corners that swing out of it are cut off.
    const ImageMap map = {
        image->width * 0.5 - centre.x * scaleX * cosine + centre.y * scaleY * sine,  scaleX * cosine, -scaleY * sine,
        image->height * 0.5 - centre.x * scaleX * sine - centre.y * scaleY * cosine, scaleX * sine,   scaleY * cosine};
    const bool isTurned = sine != 0 || cosine != 1;
    // The area grows after the map is made, so the image keeps its size and centre.
    if (isTurned) { // between two pixels it reaches into one more
        ++area.width;
        ++area.height;
    }
    drawImage(*image, area, map, isTurned, toByte(opacity * 255 + 0.5f));
}

void AM_Context::copyGraphicPixels(const Image* image, const AM_Rect& rect) {
    if (!isUsable(image))
        return;
    const AM_Vec2 corner = toPixels(AM_Vec2{rect.x, rect.y});
    const int x = toPixelIndex(corner.x), y = toPixelIndex(corner.y);
    // Clipping comes before the loops, so the offsets `row - y` and `column - x` stay inside the
    // image.
    const PixelBox copied = clip.intersection({x, y, x + std::min(image->width, toPixelIndex(rect.width)),
                                               y + std::min(image->height, toPixelIndex(rect.height))});
    for (int row = copied.top; row < copied.bottom; ++row)
        for (int column = copied.left; column < copied.right; ++column) {
            const uint8_t* const source =
                &image->pixels[4 * (static_cast<size_t>(row - y) * image->width + (column - x))];
            AM_Pixel& pixel = pixels[index(column, row)];
            // Emptied first, so that blending at full cover replaces the old pixel, even where the
            // image is transparent.
            pixel = {};
            blendColour(pixel, {source[0], source[1], source[2], source[3]}, 255);
        }
}
