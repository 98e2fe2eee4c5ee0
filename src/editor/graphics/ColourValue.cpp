/*
 * Converts colours between floats, packed skin values, premultiplied pixels and HSV, and tints one
 * colour with another. Floats hold the plain colour, so going to a pixel multiplies by alpha and
 * coming back divides by it. The HSV conversions leave alpha out.
 */
#include "editor/graphics/ColourValue.h"

#include "editor/graphics/PixelMath.h"

#include <algorithm>
#include <cmath>

AM_ColourValue::AM_ColourValue(AM_Pixel pixel) : alpha(fromByte(pixel.alpha)) {
    // Avoids dividing by zero; the channels keep their default of 0. Otherwise a red of 64 with
    // alpha 128 becomes 0.5.
    if (pixel.alpha == 0)
        return;
    red = fromByte(pixel.red) / alpha;
    green = fromByte(pixel.green) / alpha;
    blue = fromByte(pixel.blue) / alpha;
}

uint32_t AM_ColourValue::getPacked() const {
    // Widened before the shift, because a red of 128 or more moved up by 24 bits does not fit into
    // an int.
    return uint32_t{toByte(red * 255)} << 24 | uint32_t{toByte(green * 255)} << 16 | uint32_t{toByte(blue * 255)} << 8 |
           toByte(alpha * 255);
}

AM_Pixel AM_ColourValue::getPixel() const {
    const float cover = alpha * 255;
    const uint8_t alphaByte = toByte(cover);
    // No channel may exceed alpha in a premultiplied pixel, so values above 1 are cut here.
    const auto channel = [&](float value) { return std::min(toByte(value * cover), alphaByte); };
    return {channel(red), channel(green), channel(blue), alphaByte};
}

void AM_HSV::shift(float hueOffset, float saturationFactor, float valueFactor) {
    hue += hueOffset;
    if (hue < 0)
        hue += 360;
    // Not an else: a tiny negative hue plus 360 can round to exactly 360, which has to become 0.
    if (hue >= 360)
        hue -= 360;
    saturation = std::clamp(saturation * saturationFactor, 0.f, 1.f);
    value = std::clamp(value * valueFactor, 0.f, 1.f);
}

AM_HSV AM_ColourValue::getHSV() const {
    const float largest = std::max({red, green, blue}), range = largest - std::min({red, green, blue});
    AM_HSV hsv{0, 0, largest};
    if (!(largest > 0))
        return hsv;
    hsv.saturation = range / largest;
    if (range == 0)
        return hsv;
    if (red >= largest)
        hsv.hue = (green - blue) / range;
    else if (green >= largest)
        hsv.hue = (blue - red) / range + 2;
    else
        hsv.hue = (red - green) / range + 4;
    hsv.hue *= 60;
    // Reds that lean to blue come out negative: red 1, green 0, blue 0.5 gives -30, hence 330.
    if (hsv.hue < 0)
        hsv.hue += 360;
    return hsv;
}

void AM_ColourValue::setHSV(const AM_HSV& hsv) {
    const float saturation = std::max(hsv.saturation, 0.f), value = hsv.value;
    // A hue outside the circle counts as 0. For 90 the sextant is 1.5, so row 1 applies with a
    // fraction of 0.5; at full saturation and value that is 0.5, 1, 0.
    const float sextant = (hsv.hue >= 0 && hsv.hue < 360 ? hsv.hue : 0) * 0.016666668f;
    const int index = static_cast<int>(sextant);
    const float fraction = sextant - static_cast<float>(index);
    const float low = (1 - saturation) * value, falling = (1 - saturation * fraction) * value,
                rising = (1 - (1 - fraction) * saturation) * value;
    const float channels[][3] = {{value, rising, low},  {falling, value, low}, {low, value, rising},
                                 {low, falling, value}, {rising, low, value},  {value, low, falling}};
    // Just below 360 the product can round up to 6, one past the last row.
    const float* const rgb = channels[std::min(index, 5)];
    red = rgb[0], green = rgb[1], blue = rgb[2];
}

void AM_ColourValue::tintWith(const AM_ColourValue& tint) {
    const auto length = [](const AM_ColourValue& c) {
        return std::sqrt(c.red * c.red + c.green * c.green + c.blue * c.blue);
    };
    const float tintLength = length(tint);
    // Brings the tint to this colour's length, so it must be computed before the channels change.
    // Red 0.5 tinted with green 1 at alpha 0.5 gives a scale of 0.25, and red and green both
    // become 0.25.
    const float scale = (tintLength != 0 ? length(*this) / tintLength : 1) * tint.alpha;
    const auto mix = [&](float own, float other) { return std::min((1 - tint.alpha) * own + scale * other, 1.f); };
    red = mix(red, tint.red);
    green = mix(green, tint.green);
    blue = mix(blue, tint.blue);
}
