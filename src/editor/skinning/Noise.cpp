/*
 * Paints patterns over the pixels of an image. For the smooth one, waves() is worked out once per
 * column and once per row; paintNoise() adds the two, stretches the sums to 0 to 1 and hands them
 * to the painter it was given. The cell pattern strews points that PointNumbers draws from a
 * cell's place and the seed, so equal arguments give an equal pattern and nothing is stored
 * between calls.
 */
#include "editor/skinning/Noise.h"

#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int maximumOctaves = 9;

/// How far a coordinate is into its cell, 0 to 1.
double fraction(double coordinate) {
    // Rounded down, not towards zero: -0.25 is 0.75 into its cell, so the pattern runs on through
    // zero.
    const double part = coordinate - std::floor(coordinate);
    return std::isfinite(part) ? part : 0;
}

/// Gradient noise whose gradients all point the same way is the same in every cell, and the sum of what each coordinate
/// gives by itself: this is one coordinate's part.
double waves(double t, double alpha, double beta, int octaves) {
    double sum = 0, scale = 1;
    for (int octave = 0; octave < std::min(octaves, maximumOctaves); ++octave) {
        const double place = fraction(t);
        // Zero at 0, 0.5 and 1, so neighbouring cells join without a jump; at 0.25 the first
        // octave gives -(0.25 - 0.15625) / 1.414 = -0.066.
        sum -= (place - place * place * (3 - 2 * place)) / (std::numbers::sqrt2 * scale);
        scale *= alpha;
        t *= beta;
    }
    // An alpha of 0 divides by zero from the second octave on; such a sum counts as 0 as a whole.
    return std::isfinite(sum) ? sum : 0;
}

/// Calls `paint` (pixel, share) for every pixel, the share from 0 to 1 being the noise in its whole range.
template <class Paint>
void paintNoise(AM_Context& context, double zoomX, double zoomY, double alpha, double beta, int octaves,
                const Paint& paint) {
    const int width = context.getWidth(), height = context.getHeight();
    AM_Pixel* pixel = context.getPixels();
    if (width < 1 || height < 1 || !pixel)
        return;
    // The longer side covers `zoom` cells of the first octave: at 200 x 100 and zoom 3 the columns
    // reach almost 3, the rows almost 1.5.
    const double step = 1.0 / std::max(width, height);
    const auto wavesAlong = [&](int length, double zoom) {
        std::vector<double> values;
        for (int i = 0; i < length; ++i)
            values.push_back(waves(i * step * zoom, alpha, beta, octaves));
        return values;
    };
    const std::vector<double> columns = wavesAlong(width, zoomX), rows = wavesAlong(height, zoomY);
    const auto [lowestX, highestX] = std::minmax_element(columns.begin(), columns.end());
    const auto [lowestY, highestY] = std::minmax_element(rows.begin(), rows.end());
    const double smallest = std::min(*lowestX + *lowestY, 1.0), largest = std::max(*highestX + *highestY, 0.0);
    for (const double row : rows)
        for (const double column : columns) {
            const double share = (column + row - smallest) / (largest - smallest);
            paint(*pixel++, share > 0 ? std::min(share, 1.0) : 0); // no number is 0
        }
}

void setGrey(AM_Pixel& pixel, double share) {
    pixel.red = pixel.green = pixel.blue = static_cast<uint8_t>(pixel.alpha * share);
}

/// The numbers that place the points of a cell.
class PointNumbers {
public:
    PointNumbers(uint32_t x, uint32_t y) {
        constexpr uint32_t basis = 2166136261u, prime = 16777619u;
        state = (((x ^ basis) * prime) ^ y) * prime;
    }
    uint32_t next() { return state = state * 1103515245u + 12345u; }
    float nextPlace() { return static_cast<float>(next() & 0x7FFFFF) / 8388608.f; } // 0 to 1

private:
    uint32_t state;
};

} // namespace

double perlinNoise2D(double x, double y, double alpha, double beta, int octaves) {
    return waves(x, alpha, beta, octaves) + waves(y, alpha, beta, octaves);
}

void paintSmoothNoise(AM_Context& context, double zoomX, double zoomY, double alpha, double beta, int octaves) {
    paintNoise(context, zoomX, zoomY, alpha, beta, octaves, setGrey);
}

void paintSmoothNoiseGradient(AM_Context& context, double zoomX, double zoomY, double alpha, double beta, int octaves,
                              const AM_Colour& gradient) {
    paintNoise(context, zoomX, zoomY, alpha, beta, octaves, [&](AM_Pixel& pixel, double share) {
        const AM_ColourValue colour = gradient.getValueAt(static_cast<float>(share));
        const int opacity = static_cast<int>(colour.alpha * 255);
        const auto channel = [&](float value) {
            // The 255 added keeps full at full: 255 * 255 + 255 shifted by 8 is 255, where 255 *
            // 255 alone would give 254.
            return static_cast<uint8_t>((static_cast<int>(value * static_cast<float>(opacity)) * pixel.alpha + 255) >>
                                        8);
        };
        // The four values are worked out from the old alpha before it is replaced; a gradient that
        // isn't opaque lowers it.
        pixel = {channel(colour.red), channel(colour.green), channel(colour.blue),
                 static_cast<uint8_t>((pixel.alpha * opacity + 255) >> 8)};
    });
}

float cellNoise(AM_Vec2 point, uint32_t seed) {
    if (!std::isfinite(point.x) || !std::isfinite(point.y))
        return 0;
    const auto toCell = [](float coordinate) {
        // Clamped, since converting a float that doesn't fit is undefined. Cell -1 wraps to
        // 0xFFFFFFFF, and the casts to int32_t below bring it back.
        return static_cast<uint32_t>(static_cast<int64_t>(std::floor(std::clamp(coordinate, -1e9f, 1e9f))));
    };
    const uint32_t cellX = toCell(point.x), cellY = toCell(point.y);
    // Points further than 1 away don't count, which is why the cell and its eight neighbours are
    // enough.
    float nearest = 1;
    for (int i = 0; i < 9; ++i) {
        const uint32_t x = cellX + static_cast<uint32_t>(i / 3 - 1), y = cellY + static_cast<uint32_t>(i % 3 - 1);
        // The seed is added to x, so seed 1 is the pattern of seed 0 moved by one cell.
        PointNumbers numbers(x + seed, y);
        // One to eight points. The order in which numbers are drawn settles the pattern, the one
        // skipped below included.
        for (uint32_t left = (numbers.next() >> 16 & 7) + 1; left > 0; --left) {
            const float dx = static_cast<float>(static_cast<int32_t>(x)) + numbers.nextPlace() - point.x;
            const float dy = static_cast<float>(static_cast<int32_t>(y)) + numbers.nextPlace() - point.y;
            numbers.next();
            nearest = std::min(nearest, dx * dx + dy * dy);
        }
    }
    return nearest;
}

void paintCellNoise(AM_Context& context, uint32_t seed, float zoom) {
    AM_STD::debugLog("seed %d", static_cast<int>(seed));
    const int width = context.getWidth(), height = context.getHeight();
    AM_Pixel* const pixels = context.getPixels();
    if (width < 1 || !pixels)
        return;
    // Squared: zoom 4 lays 16 cells along the longer side.
    const float step = zoom * zoom / static_cast<float>(std::max(width, height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            setGrey(pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)],
                    cellNoise({static_cast<float>(x) * step, static_cast<float>(y) * step}, seed));
}
