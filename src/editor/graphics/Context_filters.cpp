/*
 * Changes the surface's pixels in place: fading and masking, blurs and sharpening, colour
 * corrections and noise. Colour channels are stored multiplied by alpha, so a channel must not
 * exceed its pixel's alpha, and many of the filters cap their results for that reason. Masks go
 * through changeByMask, filters of single pixels through changeVisible or through changeColours,
 * which takes the alpha out of the colour and puts it back. Blurs and sharpening treat the rows
 * first and then the columns, each pass working on the result of the one before.
 */
#include "editor/graphics/Context.h"

#include "editor/graphics/PixelMath.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <vector>

void AM_Context::fadeAlpha(float factor) {
    const int amount = toByte(factor * 255);
    // Full strength returns early because the shift by 8 divides by 256, not 255: 255 * 255 >> 8
    // is 254 and would darken a surface that should stay as it is.
    if (amount == 255)
        return;
    if (amount == 0)
        return clear();
    auto* const bytes = reinterpret_cast<uint8_t*>(pixels.get());
    // All four bytes shrink by the same factor, so the colours stay within alpha. With an amount
    // of 128, 200 becomes 200 * 128 >> 8 = 100.
    for (size_t i = 0; i < 4 * getNumPixels(); ++i)
        bytes[i] = static_cast<uint8_t>(bytes[i] * amount >> 8);
}

/// Calls `change` (pixel, the mask's pixel) where both surfaces have one.
template <class Change> static void changeByMask(AM_Context& context, const AM_Context& mask, Change&& change) {
    // The surfaces may differ in size, so each row start is found with that surface's own width.
    // Pixels of the context beyond the mask's right or lower edge stay unchanged.
    const int width = std::min(context.getWidth(), mask.getWidth());
    const int height = std::min(context.getHeight(), mask.getHeight());
    for (int y = 0; y < height; ++y) {
        AM_Pixel* const row = context.getPixels() + static_cast<size_t>(y) * static_cast<size_t>(context.getWidth());
        const AM_Pixel* const maskRow =
            mask.getPixels() + static_cast<size_t>(y) * static_cast<size_t>(mask.getWidth());
        for (int x = 0; x < width; ++x)
            change(row[x], maskRow[x]);
    }
}

void AM_Context::applyMask(const AM_Context& mask, float strength, bool invert) {
    const int amount = toByte(strength * 255);
    changeByMask(*this, mask, [=](AM_Pixel& pixel, AM_Pixel by) {
        // Mask and strength form one factor of up to 65280, and the shift by 16 below brings the
        // product back to a byte. Mask alpha 128 at full strength gives 128 * 255 + 255 = 32895,
        // which turns 200 into 100. Where mask or strength is 0 the factor is 255, too small to
        // leave anything, so a strength of 0 clears the shared area instead of ignoring the mask.
        const int factor = (invert ? 255 - by.alpha : by.alpha) * amount + 255;
        for (uint8_t* byte : {&pixel.red, &pixel.green, &pixel.blue, &pixel.alpha})
            *byte = static_cast<uint8_t>((*byte * factor + 255) >> 16);
    });
}

// The result is white at the mask's alpha: with multiplied colours, that means the same number in
// all four channels.
void AM_Context::copyAlphaFrom(const AM_Context& mask) {
    changeByMask(*this, mask, [](AM_Pixel& pixel, AM_Pixel by) { pixel = {by.alpha, by.alpha, by.alpha, by.alpha}; });
}

/// Calls `change` for every pixel that can be seen.
template <class Change> static void changeVisible(AM_Context& context, Change&& change) {
    AM_Pixel* const end =
        context.getPixels() + static_cast<size_t>(context.getWidth()) * static_cast<size_t>(context.getHeight());
    for (AM_Pixel* pixel = context.getPixels(); pixel < end; ++pixel)
        if (pixel->alpha > 0)
            change(*pixel);
}

void AM_Context::toGrey() {
    changeVisible(*this, [](AM_Pixel& pixel) {
        // The root of the mean square can't exceed the largest channel, so the grey stays within
        // alpha without a cap. Pure red of 255 gives sqrt(65025 / 3), about 147.
        const int squares = pixel.red * pixel.red + pixel.green * pixel.green + pixel.blue * pixel.blue;
        pixel.red = pixel.green = pixel.blue = toByte(std::sqrt(static_cast<float>(squares) / 3));
    });
}

void AM_Context::alphaFromFirstChannel() {
    changeVisible(*this, [](AM_Pixel& pixel) {
        // Alpha has to change first, as the other channels are capped at the new value: (100, 150,
        // 40) with alpha 200 becomes (100, 100, 40) with alpha 100.
        pixel.alpha = pixel.red;
        pixel.green = std::min(pixel.green, pixel.alpha);
        pixel.blue = std::min(pixel.blue, pixel.alpha);
    });
}

// --- Blurs: each pixel takes over a part of the one before

void AM_Context::smearRows(float start, float end, bool backwards) {
    if (!(start > 0 || end > 0))
        return;
    // The strength goes evenly from start to end along the direction of travel, so for a backwards
    // pass start belongs to the right edge.
    const float growth = (start - end) / static_cast<float>(width);
    for (int y = 0; y < height; ++y) {
        AM_Pixel* const row = &pixels[index(0, y)];
        // `part` is the share a pixel keeps of itself; the rest comes from the running colour.
        // With a start of 0.75, a first pixel of 100 becomes 25, because the running colour begins
        // transparent. It stays in floats, so rounding in the stored pixels doesn't add up along
        // the row.
        float red = 0, green = 0, blue = 0, alpha = 0, part = 1 - start;
        for (int i = 0; i < width; ++i, part += growth) {
            AM_Pixel& pixel = row[backwards ? width - 1 - i : i];
            red += (pixel.red - red) * part;
            green += (pixel.green - green) * part;
            blue += (pixel.blue - blue) * part;
            alpha += (pixel.alpha - alpha) * part;
            pixel = {toByte(red), toByte(green), toByte(blue), toByte(alpha)};
        }
    }
}

void AM_Context::smearColumns(float start, float end, bool backwards) {
    if (!(start > 0 || end > 0))
        return;
    // A row at a time, as columns are far apart in memory.
    std::vector<float> running(4 * static_cast<size_t>(width));
    // The same recurrence as in smearRows, with one running value for each byte of a row. `part`
    // depends on the row alone, so it changes once per row.
    const float growth = (start - end) / static_cast<float>(height);
    float part = 1 - start;
    for (int i = 0; i < height; ++i, part += growth) {
        auto* const row = reinterpret_cast<uint8_t*>(&pixels[index(0, backwards ? height - 1 - i : i)]);
        for (size_t byte = 0; byte < running.size(); ++byte) {
            running[byte] += (row[byte] - running[byte]) * part;
            row[byte] = toByte(running[byte]);
        }
    }
}

void AM_Context::blurIIRGraded(float rightStart, float leftStart, float downStart, float upStart, float rightEnd,
                               float leftEnd, float downEnd, float upEnd) {
    // The smear methods index the pixels without a check of their own, so a surface without pixels
    // has to stop here.
    if (!pixels)
        return;
    // One pass trails colour to one side; the pass back over its result spreads it to the other.
    // Each start value applies where its pass begins: leftStart at the right edge, upStart at the
    // bottom.
    smearRows(rightStart, rightEnd, false);
    smearRows(leftStart, leftEnd, true);
    smearColumns(downStart, downEnd, false);
    smearColumns(upStart, upEnd, true);
}

void AM_Context::blurIIRDirectional(float right, float left, float down, float up) {
    blurIIRGraded(right, left, down, up, right, left, down, up);
}

void AM_Context::blurIIR(float strength, float direction) {
    // Direction falls into thirds: below 1/3 blurs both ways, from 1/3 up to 2/3 the columns
    // alone, from 2/3 the rows alone. For example, 0.5 * 3 = 1.5 sets the horizontal strength to
    // 0.
    const float horizontal = direction * 3 >= 1 && direction * 3 < 2 ? 0 : strength;
    const float vertical = direction * 3 >= 2 ? 0 : strength;
    blurIIRDirectional(horizontal, horizontal, vertical, vertical);
}

void AM_Context::blur(float radius) {
    constexpr float maxRadius = 15;
    // Written so that NaN also ends up as 1. The upper limit keeps the taps within `weights`: a
    // radius of 15 needs 31, just what the array holds, and 2.5 gives a reach of 3 and 7 taps.
    const float r = radius > 1 ? std::min(radius, maxRadius) : 1;
    const int reach = static_cast<int>(r + 0.5f);
    std::array<float, 2 * static_cast<int>(maxRadius) + 1> weights{};
    const int taps = 2 * reach + 1;
    // With a third of the radius as sigma, the bell curve has almost faded out where the taps end.
    const float sigma = r * 0.33333334f;
    float sum = 0;
    for (int i = 0; i < taps; ++i) {
        const auto distance = static_cast<float>(i - reach);
        sum += weights[static_cast<size_t>(i)] = std::exp(-distance * distance / (2 * sigma * sigma));
    }
    // The weights must add up to 1, or the blur would change the brightness. Entries beyond the
    // taps are 0 and stay so.
    for (float& weight : weights)
        weight /= sum;

    // A row or column with transparent pixels around it.
    std::vector<AM_Pixel> line(static_cast<size_t>(std::max(width, height) + 2 * reach));
    // Blurs one row or column from a copy, because the results overwrite pixels that later taps
    // still need.
    const auto blurLine = [&](AM_Pixel* first, size_t step, int count) {
        for (int i = 0; i < count; ++i)
            line[static_cast<size_t>(reach + i)] = first[static_cast<size_t>(i) * step];
        // The end has to be cleared for each line: after wide rows, a shorter column would
        // otherwise pick up leftover row pixels. The front part is never written and stays
        // transparent.
        std::fill_n(line.begin() + reach + count, reach, AM_Pixel{});
        for (int i = 0; i < count; ++i) {
            PixelSum sum;
            for (int tap = 0; tap < taps; ++tap)
                sum.add(line[static_cast<size_t>(i + tap)], weights[static_cast<size_t>(tap)]);
            first[static_cast<size_t>(i) * step] = sum.getPixel();
        }
    };
    if (!pixels)
        return;
    for (int y = 0; y < height; ++y)
        blurLine(&pixels[index(0, y)], 1, width);
    for (int x = 0; x < width; ++x)
        blurLine(&pixels[index(x, 0)], static_cast<size_t>(width), height);
}

// Sharpens by pushing each pixel away from a soft average of its line. A forward pass stores
// averages in `around`; the backward pass smooths these again and changes the pixels, so the
// averages come from values not yet sharpened in this line.
void AM_Context::sharpenIIR(float strength) {
    /// The pixels of a line with those around them.
    struct Surroundings {
        float red = 0, green = 0, blue = 0, alpha = 0;

        void follow(const Surroundings& next) {
            constexpr float part = 0.5f;
            red += (next.red - red) * part;
            green += (next.green - green) * part;
            blue += (next.blue - blue) * part;
            alpha += (next.alpha - alpha) * part;
        }
    };
    std::vector<Surroundings> around(static_cast<size_t>(std::max(width, height)));
    const auto sharpenLine = [&](AM_Pixel* first, ptrdiff_t step, int count) {
        Surroundings running;
        for (int i = 0; i < count; ++i) {
            const AM_Pixel pixel = first[i * step];
            running.follow({static_cast<float>(pixel.red), static_cast<float>(pixel.green),
                            static_cast<float>(pixel.blue), static_cast<float>(pixel.alpha)});
            around[static_cast<size_t>(i)] = running;
        }
        running = {};
        for (int i = count - 1; i >= 0; --i) {
            running.follow(around[static_cast<size_t>(i)]);
            AM_Pixel& pixel = first[i * step];
            // This check follows the running average, so transparent pixels still count for their
            // neighbours. For the others the division below can't meet 0: two halvings leave
            // running.alpha at no less than a quarter of the pixel's alpha.
            if (pixel.alpha == 0)
                continue;
            // Where the colour is even, transparent pixels beside it make no difference.
            const float share = static_cast<float>(pixel.alpha) / running.alpha;
            const auto sharpen = [&](uint8_t& channel, float soft) {
                const float value = static_cast<float>(channel);
                // With a strength of 1, a value of 120 against an adjusted average of 100 becomes
                // 140, unless alpha is lower. Alpha itself isn't sharpened.
                channel = std::min(toByte(value + strength * (value - soft * share) + 0.5f), pixel.alpha);
            };
            sharpen(pixel.red, running.red);
            sharpen(pixel.green, running.green);
            sharpen(pixel.blue, running.blue);
        }
    };
    if (!pixels)
        return;
    for (int y = 0; y < height; ++y)
        sharpenLine(&pixels[index(0, y)], 1, width);
    for (int x = 0; x < width; ++x)
        sharpenLine(&pixels[index(x, 0)], width, height);
}

// --- Colours

/// Calls `change` with the straight colour of every pixel. Alpha stays.
template <class Change> void AM_Context::changeColours(Change&& change) {
    for (size_t i = 0; i < getNumPixels(); ++i) {
        AM_Pixel& pixel = pixels[i];
        AM_ColourValue straight(pixel);
        change(straight);
        // Multiplies by alpha again and caps: 0.5 at alpha 200 becomes 100. At alpha 0 the cap
        // leaves no colour at all.
        const auto channel = [&](float value) { return std::min(toByte(value * pixel.alpha), pixel.alpha); };
        pixel = {channel(straight.red), channel(straight.green), channel(straight.blue), pixel.alpha};
    }
}

void AM_Context::adjustBrightnessContrast(float brightness, float contrast) {
    // Contrast stretches around the middle: 0.7 with contrast 1 and brightness 0 gives 0.2 * 2 +
    // 0.5 = 0.9. A contrast of -1 leaves one even grey.
    changeColours([&](AM_ColourValue& c) {
        for (float* channel : {&c.red, &c.green, &c.blue})
            *channel = std::clamp((*channel - 0.5f) * (contrast + 1) + brightness + 0.5f, 0.f, 1.f);
    });
}

void AM_Context::colourize(float hue, float saturation) {
    changeColours([&](AM_ColourValue& c) { c.setHSV({hue, saturation, c.getHSV().value}); });
}

void AM_Context::adjustHSV(float hueShift, float saturationFactor, float valueFactor) {
    changeColours([&](AM_ColourValue& c) {
        AM_HSV hsv = c.getHSV();
        hsv.shift(hueShift, saturationFactor, valueFactor);
        c.setHSV(hsv);
    });
}

void AM_Context::applyGamma(float gamma) {
    // Tabulates the curve for straight values, so the power is worked out 256 times and not per
    // pixel. A gamma of 2 maps 64 to 128.
    std::array<uint8_t, 256> table;
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = toByte(static_cast<float>(std::pow(static_cast<double>(i) / 255, 1 / double{gamma}) * 255 + 0.5));
    changeVisible(*this, [&](AM_Pixel& pixel) {
        const int alpha = pixel.alpha;
        for (uint8_t* byte : {&pixel.red, &pixel.green, &pixel.blue}) {
            // Divides by alpha with rounding: 50 at alpha 100 gives (50 + 12750) / 100 = 128. It
            // relies on changeVisible to skip alpha 0, and the limit of 255 keeps the index inside
            // the table.
            const int straight = alpha < 255 ? std::min((alpha / 2 + *byte * 255) / alpha, 255) : *byte;
            *byte = static_cast<uint8_t>((table[static_cast<size_t>(straight)] * alpha + 255) >> 8);
        }
    });
}

// --- Noise

float AM_Context::Noise::next() {
    first += 0x3336A4C3;
    second = (second ^ 0x8C52F) + first;
    // The low 23 bits become the fraction of a float whose exponent is that of 1, so the result
    // lies from 1 up to, but not including, 2. Callers subtract to centre it.
    return std::bit_cast<float>((second & 0x7FFFFF) | 0x3F800000);
}

static void addToColour(AM_Pixel& pixel, float amount) {
    // All three channels get the same amount, so the noise is grey. The cap keeps transparent
    // pixels empty.
    for (uint8_t* byte : {&pixel.red, &pixel.green, &pixel.blue})
        *byte = std::min(toByte(static_cast<float>(*byte) + amount), pixel.alpha);
}

void AM_Context::addNoise(float amount, float seed) {
    // The square makes low amounts finer: 1 gives 0.36, 0.5 gives 0.09. At full alpha and an
    // amount of 1, a channel moves by up to about 46.
    const float depth = amount * 0.6f * amount * 0.6f;
    // A new generator for each call, so the pattern follows from the seed and not from earlier
    // calls.
    Noise noise{static_cast<uint32_t>(toPixelIndex(seed)) * 286734};
    for (size_t i = 0; i < getNumPixels(); ++i)
        addToColour(pixels[i], (noise.next() - 1.5f) * depth * pixels[i].alpha);
}

void AM_Context::addGrain(float amount) {
    // Unlike in addNoise, the generator outlives the call, so the next call continues its sequence
    // with other grain. The offset runs from -amount to amount, times alpha: 0.1 moves an opaque
    // pixel by up to 25.5.
    for (size_t i = 0; i < getNumPixels(); ++i)
        addToColour(pixels[i], ((grain.next() - 1) * 2 * amount - amount) * pixels[i].alpha);
}
