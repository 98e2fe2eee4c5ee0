#pragma once

#include <cstdint>

/// What surfaces are made of: the colours are already multiplied by alpha.
struct alignas(uint32_t) AM_Pixel {
    uint8_t red = 0, green = 0, blue = 0, alpha = 0;

    constexpr bool operator==(const AM_Pixel&) const = default;
};
static_assert(sizeof(AM_Pixel) == 4);

/// Hue in degrees, the others from 0 to 1.
struct AM_HSV {
    float hue = 0, saturation = 0, value = 0;

    /// Adds to the hue and wraps it once, multiplies the others and keeps them in their range.
    void shift(float hueOffset, float saturationFactor, float valueFactor);
};

/// A colour, each channel from 0 to 1 and not multiplied by alpha.
struct AM_ColourValue {
    float red = 0, green = 0, blue = 0, alpha = 0;

    constexpr AM_ColourValue() = default;
    constexpr AM_ColourValue(float red, float green, float blue, float alpha)
        : red(red), green(green), blue(blue), alpha(alpha) {}
    /// 0xRRGGBBAA, the form of skins.
    explicit constexpr AM_ColourValue(uint32_t packed)
        : red(fromByte(packed >> 24)), green(fromByte(packed >> 16)), blue(fromByte(packed >> 8)),
          alpha(fromByte(packed)) {}
    explicit AM_ColourValue(AM_Pixel pixel); // black when it is transparent

    uint32_t getPacked() const;
    AM_Pixel getPixel() const;

    AM_HSV getHSV() const;
    void setHSV(const AM_HSV& hsv); // alpha stays
    /// Takes the hue of another colour by as much as its alpha says. Brightness and alpha stay.
    void tintWith(const AM_ColourValue& tint);

    constexpr bool operator==(const AM_ColourValue&) const = default;

    /// A channel from the low 8 bits.
    static constexpr float fromByte(uint32_t value) { return static_cast<float>(value & 0xFF) * 0.003921569f; }
};
