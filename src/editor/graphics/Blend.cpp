/*
 * Lays one row of pixels over another in place, in a mode picked by number. Most modes are a
 * formula for one channel, which blendChannels applies to red, green and blue; the normal and the
 * colour-only mode work on whole pixels. blendVisible skips transparent source pixels, joins both
 * alphas and bounds the results. The formulas count on premultiplied input, in which no channel
 * exceeds its alpha.
 */
#include "editor/graphics/Blend.h"

#include "editor/graphics/PixelMath.h"

#include <algorithm>
#include <iterator>

namespace {

// Each takes a byte of the source and of the destination with both alphas. All are multiplied by their alpha.

int multiply(int s, int d, int sa, int da) {
    // Adding 255 makes up for dividing by 256 instead of 255: opaque white on white gives (255 *
    // 255 + 255) >> 8 = 255, without it 254.
    return ((255 - da + d) * s + (255 - sa) * d + 255) >> 8;
}
int screen(int s, int d, int, int) {
    return d + s - ((d * s + 255) >> 8);
}
int overlay(int s, int d, int sa, int da) {
    // The destination alone decides: below half of its alpha the colours are multiplied, from
    // there on screened.
    if (2 * d < da)
        return (s * (2 * d + 255 - da) + d * (255 - sa)) >> 8;
    return (d * (255 - sa) + s * (255 - da) + da * sa + (2 * d - 2 * da) * (sa - s) + 255) >> 8;
}
int darken(int s, int d, int sa, int da) {
    // Each colour times the other's alpha brings both to the same scale, so that they can be
    // compared.
    return (std::min(s * da, d * sa) + s * (255 - da) + d * (255 - sa) + 255) >> 8;
}
int lighten(int s, int d, int sa, int da) {
    return (std::max(s * da, d * sa) + s * (255 - da) + d * (255 - sa) + 255) >> 8;
}
int colourDodge(int s, int d, int sa, int da) {
    if (s * da + d * sa >= sa * da)
        return (s * (255 - da) + sa * da + d * (255 - sa) + 255) >> 8;
    // Here s is less than sa, so the divisor is at least 1. sa is not 0 either, as blendVisible
    // skips such pixels.
    return d * sa / (255 - s * 256 / sa) + ((d * (255 - sa) + s * (255 - da) + 255) >> 8);
}
int colourBurn(int s, int d, int sa, int da) {
    // s == 0 has to be caught here because the formula below divides by s.
    if (s == 0 || s * da + d * sa <= sa * da)
        return (s * (255 - da) + d * (255 - sa)) >> 8;
    return (sa * (s * da + d * sa - sa * da) / s + d * (255 - sa) + s * (255 - da) + 255) >> 8;
}
int difference(int s, int d, int sa, int da) {
    // With both opaque, 200 on 50 gives 250 - ((2 * 12750 + 255) >> 8) = 150.
    return d + s - ((2 * std::min(s * da, d * sa) + 255) >> 8);
}

using ChannelMode = int (*)(int, int, int, int);

template <class PixelMode> void blendVisible(AM_Pixel* row, const AM_Pixel* source, int count, PixelMode&& mode) {
    for (int i = 0; i < count; ++i) {
        const AM_Pixel s = source[i];
        if (s.alpha == 0)
            continue;
        AM_Pixel& d = row[i];
        const int alpha = d.alpha + s.alpha - ((s.alpha * d.alpha + 255) >> 8);
        const auto bounded = [alpha](int value) { return static_cast<uint8_t>(std::clamp(value, 0, alpha)); };
        mode(d, s, bounded);
        // Written last, since the modes still need the destination's old alpha.
        d.alpha = static_cast<uint8_t>(alpha);
    }
}

template <ChannelMode mode> void blendChannels(AM_Pixel* row, const AM_Pixel* source, int count) {
    blendVisible(row, source, count, [](AM_Pixel& d, AM_Pixel s, const auto& bounded) {
        d.red = bounded(mode(s.red, d.red, s.alpha, d.alpha));
        d.green = bounded(mode(s.green, d.green, s.alpha, d.alpha));
        d.blue = bounded(mode(s.blue, d.blue, s.alpha, d.alpha));
    });
}

void blendNormal(AM_Pixel* row, const AM_Pixel* source, int count) {
    for (int i = 0; i < count; ++i)
        if (source[i].alpha == 255)
            row[i] = source[i];
        else if (source[i] != AM_Pixel{})
            blendPixel(row[i], source[i]);
}

/// The source's colour in the brightness of what lies below.
void blendColourOnly(AM_Pixel* row, const AM_Pixel* source, int count) {
    blendVisible(row, source, count, [](AM_Pixel& d, AM_Pixel s, const auto& bounded) {
        // Uncovered parts of the destination count as white: over an empty pixel light is 255, and
        // a red of 200 ends as 199.
        const int light = ((d.red + 2 * d.green + d.blue) >> 2) + 255 - d.alpha;
        const int rest = 255 - s.alpha;
        d.red = bounded((s.red * light + d.red * rest) >> 8);
        d.green = bounded((s.green * light + d.green * rest) >> 8);
        d.blue = bounded((s.blue * light + d.blue * rest) >> 8);
    });
}

} // namespace

void blendRow(int mode, AM_Pixel* row, const AM_Pixel* source, int count) {
    // The index is the mode number, so the order must match k_BlendModeNames.
    static constexpr void (*modes[])(AM_Pixel*, const AM_Pixel*, int) = {
        blendNormal,
        blendNormal,
        blendChannels<multiply>,
        blendChannels<screen>,
        blendChannels<overlay>,
        blendChannels<darken>,
        blendChannels<lighten>,
        blendChannels<colourDodge>,
        blendChannels<colourBurn>,
        blendChannels<difference>,
        blendColourOnly,
    };
    if (mode >= 0 && mode < static_cast<int>(std::size(modes)))
        modes[mode](row, source, count);
}
