/*
 * Lays one context over another, copied, scaled linearly or scaled with a cubic filter.
 * `drawContext` turns GUI units into pixels and picks the way; each way hands `blit` a sampler
 * that makes one row of source pixels at a time. `blit` alone deals with origin, clip and blend
 * mode, so the samplers only have to map destination columns and rows to the source. The steps are
 * source pixels per destination pixel: 2 at half size, 0.5 at double size.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/Blend.h"
#include "editor/graphics/PixelMath.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <emmintrin.h>
#include <vector>

void AM_Context::setBlendMode(int mode) {
    // 0 can't be stored, because `blit` reads it as a request for the destination's own mode.
    if (mode != 0)
        blendMode = mode;
}

void AM_Context::drawContext(AM_Context& destination, const AM_Rect& rect, int mode) const {
    // Blits add the origin themselves.
    const float s = destination.scale;
    const AM_Rect pixelRect{rect.x * s, rect.y * s, rect.width * s, rect.height * s};
    // At a scale of 2, a context of 100 x 50 pixels in a rectangle of 50 x 25 units is not scaled
    // and needs no filter.
    const bool isScaled =
        pixelRect.width != static_cast<float>(width) || pixelRect.height != static_cast<float>(height);
    if (destination.resampleFilter != 0 && isScaled)
        blendContextWeighted(destination, pixelRect, mode);
    else
        blendContext(destination, pixelRect, mode);
}

/// Calls `sample` (column, row, pixel) for the visible part of a rectangle, and lays the pixels over the destination.
/// Columns and rows count from the rectangle's corner.
template <class Sample>
void AM_Context::blit(AM_Context& destination, const AM_Rect& pixelRect, int mode, Sample&& sample) const {
    const float x = pixelRect.x + destination.originX, y = pixelRect.y + destination.originY;
    const PixelBox touched = getTouchedPixels({x, y, pixelRect.width, pixelRect.height});
    // `touched` stays unclipped, since the samplers count from its corner; only `seen` may be
    // written to.
    const PixelBox seen = destination.clip.intersection(touched);
    if (!pixels || !destination.pixels || seen.isEmpty())
        return;
    if (mode == 0)
        mode = destination.blendMode;
    // One buffer serves all rows, so a sampler must set every element, or pixels of the row before
    // would show again.
    std::vector<AM_Pixel> samples(static_cast<size_t>(seen.right - seen.left));
    for (int row = seen.top; row < seen.bottom; ++row) {
        // The sampler gets the row, the first visible column and the buffer. With the rectangle at
        // column 10 and the clip from 14 on, that first column is 4.
        sample(row - touched.top, seen.left - touched.left, samples);
        blendRow(mode, &destination.pixels[destination.index(seen.left, row)], samples.data(),
                 static_cast<int>(samples.size()));
    }
}

void AM_Context::blendPixels(int x, int y, const AM_Pixel* source, int count) {
    // Pixels cut off on the left are skipped in the source as well: with x = -3 and a clip from 0,
    // reading starts at `source + 3`. Coordinates are pixels already, without the origin.
    const int first = std::max(x, clip.left), last = std::min(x + count, clip.right);
    if (pixels && y >= clip.top && y < clip.bottom && first < last)
        blendRow(blendMode, &pixels[index(first, y)], source + (first - x), last - first);
}

void AM_Context::blendContext(AM_Context& destination, const AM_Rect& pixelRect, int mode) const {
    const float stepX = static_cast<float>(width) / pixelRect.width,
                stepY = static_cast<float>(height) / pixelRect.height;
    // Differences up to a fifth of a pixel, as rounding of scaled sizes leaves them, count as
    // none: the image is copied and stays sharp.
    const bool isScaled = std::fabs(pixelRect.width - static_cast<float>(width)) > 0.2f ||
                          std::fabs(pixelRect.height - static_cast<float>(height)) > 0.2f;
    if (!isScaled) {
        blit(destination, pixelRect, mode, [&](int row, int first, std::vector<AM_Pixel>& samples) {
            // A rectangle between pixels touches one more than its width: 100 pixels at x = 10.5
            // cover the columns 10 to 110, which are 101. The source has nothing for the last one,
            // so it is left blank, as is a row beyond the height.
            const int count = static_cast<int>(samples.size()), end = std::min(first + count, width);
            if (first >= end || row >= height)
                return std::fill(samples.begin(), samples.end(), AM_Pixel{});
            const auto rest =
                std::copy(&pixels[index(first, row)], &pixels[index(first, row)] + (end - first), samples.begin());
            std::fill(rest, samples.end(), AM_Pixel{});
        });
        return;
    }

    /// The left one of two pixels, and four channels of weights for each, which add up to 256.
    struct Column {
        int index;
        __m128i weights;
    };
    const auto getWeights = [](float place) {
        // A place of 3.25 gives the right pixel 64 and the left one 192. Taking the second weight
        // from 256 keeps the sum exact, so that a flat area doesn't change its colour.
        const auto second = static_cast<int16_t>((place - std::floor(place)) * 256);
        const auto first = static_cast<int16_t>(256 - second);
        // The arguments run from the highest lane down, so the left pixel's weights end up in the
        // lower four, where `loadPair` puts that pixel.
        return _mm_set_epi16(second, second, second, second, first, first, first, first);
    };
    const auto loadPair = [this](int column, int row) {
        // The load reads two pixels at once, so the right neighbour must be in the row too; in the
        // last column it would come from the next row or from behind the array.
        if (isInside(column, row) && column + 1 < width)
            return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(&pixels[index(column, row)]));
        // Beyond the edge its pixels go on: what is opaque stays so.
        const int left = std::bit_cast<int>(getPixelClamped(column, row)),
                  right = std::bit_cast<int>(getPixelClamped(column + 1, row));
        return _mm_set_epi32(0, 0, right, left);
    };
    // Of 16-bit channels; the mixed ones are the lower four.
    const auto mix = [](__m128i pair, __m128i weights) {
        // The channels 200 and 100 with the weights 192 and 64 give 38400 + 6400 = 44800, and
        // shifted by 8 bits 175. The largest sum, 255 * 256 = 65280, still fits 16 unsigned bits,
        // which is why the shift must be the logical one.
        const __m128i products = _mm_mullo_epi16(pair, weights);
        return _mm_srli_epi16(_mm_add_epi16(products, _mm_srli_si128(products, 8)), 8);
    };
    std::vector<Column> columns;
    blit(destination, pixelRect, mode, [&](int row, int first, std::vector<AM_Pixel>& samples) {
        // `first` and the number of samples are the same for each row of a blit, so the columns
        // are worked out once, on the first row.
        if (columns.empty())
            for (size_t i = 0; i < samples.size(); ++i) {
                // At double size the step is 0.5: column 3 lies at 1.5 and mixes the source pixels
                // 1 and 2 by halves.
                const float x = static_cast<float>(first + static_cast<int>(i)) * stepX;
                columns.push_back({toPixelIndex(x), getWeights(x)});
            }
        const float y = static_cast<float>(row) * stepY;
        const int sourceRow = toPixelIndex(y);
        const __m128i rowWeights = getWeights(y);
        for (size_t i = 0; i < samples.size(); ++i) {
            const Column& column = columns[i];
            const auto mixRow = [&](int fromRow) {
                // Interleaving with zeros widens the channels from 8 to 16 bits, to make room for
                // the products.
                return mix(_mm_unpacklo_epi8(loadPair(column.index, fromRow), _mm_setzero_si128()), column.weights);
            };
            // The two mixed rows become a pair themselves, the upper one in the lower half, so the
            // same `mix` works downwards. Below the last row `loadPair` repeats it.
            const __m128i mixed = mix(_mm_unpacklo_epi64(mixRow(sourceRow), mixRow(sourceRow + 1)), rowWeights);
            samples[i] = std::bit_cast<AM_Pixel>(_mm_cvtsi128_si32(_mm_packus_epi16(mixed, mixed)));
        }
    });
}

namespace {

/// A cubic that weighs the two pixels on each side.
class ResampleFilter {
public:
    // Values other than 2 and 4 take the last branch, b = 0 and c = 0.5. For each choice the four
    // weights add up to 1.
    explicit ResampleFilter(int filter)
        : b(filter == 2   ? 1
            : filter == 4 ? 1 / 3.f
                          : 0),
          c(filter == 2   ? 0
            : filter == 4 ? 1 / 3.f
                          : 0.5f) {}

    /// The weights of four pixels for a place between the middle ones.
    std::array<float, 4> getWeights(float fraction) const {
        // The distances from the place to the four pixels, from left to right. Halfway, with b = 0
        // and c = 0.5, the weights are -1/16, 9/16, 9/16 and -1/16.
        return {weigh(fraction + 1), weigh(fraction), weigh(1 - fraction), weigh(2 - fraction)};
    }

private:
    // Expects a distance of at least 0. At 0 it gives 1 - b / 3: only with b = 0 does a place
    // right on a pixel keep that pixel unchanged.
    float weigh(float x) const {
        if (x < 1)
            return (((12 - 9 * b - 6 * c) * x + (-18 + 12 * b + 6 * c)) * x * x + (6 - 2 * b)) / 6;
        if (x < 2)
            return ((((-b - 6 * c) * x + (6 * b + 30 * c)) * x + (-12 * b - 48 * c)) * x + (8 * b + 24 * c)) / 6;
        return 0;
    }

    float b, c;
};

} // namespace

void AM_Context::blendContextWeighted(AM_Context& destination, const AM_Rect& pixelRect, int mode) const {
    const float stepX = static_cast<float>(width) / pixelRect.width,
                stepY = static_cast<float>(height) / pixelRect.height;
    if (destination.resampleFilter == 0 || (stepX == 1 && stepY == 1)) {
        blit(destination, pixelRect, 1, [&](int row, int first, std::vector<AM_Pixel>& samples) {
            // Takes the nearest pixel to the upper left without mixing: with a step of 2, column 3
            // shows source column 6.
            const int sourceRow = toPixelIndex(static_cast<float>(row) * stepY);
            for (size_t i = 0; i < samples.size(); ++i)
                samples[i] = getPixel(toPixelIndex(static_cast<float>(first + static_cast<int>(i)) * stepX), sourceRow);
        });
        return;
    }

    struct Column {
        int source; // the second of its four pixels
        std::array<float, 4> weights;
    };
    const ResampleFilter filter(destination.resampleFilter);
    std::vector<Column> columns;
    blit(destination, pixelRect, mode, [&](int row, int first, std::vector<AM_Pixel>& samples) {
        if (columns.empty())
            for (size_t i = 0; i < samples.size(); ++i) {
                const float x = static_cast<float>(first + static_cast<int>(i)) * stepX;
                // The place splits into a whole pixel and a fraction; the filter needs only the
                // fraction.
                columns.push_back({toPixelIndex(x), filter.getWeights(x - std::floor(x))});
            }
        const float y = static_cast<float>(row) * stepY;
        const int sourceRow = toPixelIndex(y);
        const std::array<float, 4> rowWeights = filter.getWeights(y - std::floor(y));
        for (size_t i = 0; i < samples.size(); ++i) {
            // Adds up 4 x 4 pixels, from one before the source pixel to two after it, each
            // weighted by row times column. Outside the image `getPixel` answers blank pixels, so
            // the border mixes with them, whereas `blendContext` repeats the edge.
            PixelSum sum;
            for (int j = 0; j < 4; ++j)
                for (int k = 0; k < 4; ++k)
                    sum.add(getPixel(columns[i].source + k - 1, sourceRow + j - 1),
                            rowWeights[static_cast<size_t>(j)] * columns[i].weights[static_cast<size_t>(k)]);
            samples[i] = sum.getPixel();
        }
    });
}
