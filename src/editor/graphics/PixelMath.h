#pragma once

#include "editor/graphics/ColourValue.h"

#include <algorithm>
#include <bit>
#include <cmath>

/// Cuts the fraction off and stays inside a byte; what is not a number is 0.
constexpr uint8_t toByte(float value) {
    return value > 0 ? static_cast<uint8_t>(value < 255 ? value : 255) : 0;
}

/// A pixel's place as a whole number. Places far outside every surface stay there.
inline int toPixelIndex(double place) {
    constexpr double farAway = 1 << 24;
    return place > -farAway ? static_cast<int>(std::min(std::floor(place), farAway)) : -(1 << 24);
}

/// A straight colour in bytes.
struct ColourBytes {
    explicit ColourBytes(const AM_ColourValue& colour)
        : red(toByte(colour.red * 255 + 0.5f)), green(toByte(colour.green * 255 + 0.5f)),
          blue(toByte(colour.blue * 255 + 0.5f)), alpha(toByte(colour.alpha * 255 + 0.5f)) {}
    ColourBytes(int red, int green, int blue, int alpha) : red(red), green(green), blue(blue), alpha(alpha) {}
    AM_Pixel getOpaquePixel() const {
        return {static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue), 255};
    }

    int red, green, blue, alpha;
};

/// A weighted mean of pixels.
struct PixelSum {
    void add(AM_Pixel pixel, float weight) {
        red += weight * pixel.red;
        green += weight * pixel.green;
        blue += weight * pixel.blue;
        alpha += weight * pixel.alpha;
    }
    AM_Pixel getPixel() const {
        const uint8_t cover = toByte(alpha);
        const auto channel = [cover](float value) { return std::min(toByte(value), cover); };
        return {channel(red), channel(green), channel(blue), cover};
    }

    float red = 0, green = 0, blue = 0, alpha = 0;
};

/// As whole words, several at a time: compilers copy pixels one by one.
inline void fillPixels(AM_Pixel* first, AM_Pixel* end, AM_Pixel pixel) {
    std::fill(reinterpret_cast<uint32_t*>(first), reinterpret_cast<uint32_t*>(end), std::bit_cast<uint32_t>(pixel));
}

/// Lays a straight colour over a pixel that it covers by `cover` of 255.
inline void blendColour(AM_Pixel& pixel, const ColourBytes& colour, int cover) {
    const int alpha = cover == 255 ? colour.alpha : colour.alpha * (cover + 1) >> 8;
    if (alpha == 0)
        return;
    if (alpha == 255) {
        pixel = colour.getOpaquePixel();
        return;
    }
    const auto mix = [alpha](uint8_t& channel, int value) {
        channel = static_cast<uint8_t>(channel + ((value - channel) * alpha >> 8));
    };
    mix(pixel.red, colour.red);
    mix(pixel.green, colour.green);
    mix(pixel.blue, colour.blue);
    pixel.alpha = static_cast<uint8_t>(pixel.alpha + alpha - ((alpha * pixel.alpha + 255) >> 8));
}

/// Lays one pixel of a surface over another.
inline void blendPixel(AM_Pixel& pixel, AM_Pixel source) {
    const int rest = 255 - source.alpha;
    const auto over = [rest](uint8_t& channel, int value) {
        channel = static_cast<uint8_t>(((channel * rest + 255) >> 8) + value);
    };
    over(pixel.red, source.red);
    over(pixel.green, source.green);
    over(pixel.blue, source.blue);
    over(pixel.alpha, source.alpha);
}
