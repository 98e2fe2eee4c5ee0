#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

namespace AM_math {

/// Adding it to a float of magnitude below 2^22 leaves the nearest integer (ties to even) in the low bits of the sum.
inline constexpr float roundMagic = 12582912.f;
inline constexpr std::uint32_t roundMagicBits = 0x4B400000;

/// Fast base-2 logarithm, 0 for x <= 0 and NaN. A hair low at 1 and 2 (-2^-24 and 0.99999994): smart_round_pow2 needs
/// exactly these values.
constexpr float fastLog2(float x) {
    if (!(x > 0.f))
        return 0.f;
    const auto bits = std::bit_cast<std::uint32_t>(x);
    const int exponent = static_cast<int>(bits >> 23);
    const float m = std::bit_cast<float>((bits & 0x007FFFFFu) | 0x3F800000u);
    constexpr float third = 1.f / 3.f, twoThirds = 2.f / 3.f;
    return static_cast<float>(exponent - 128) + ((2.f - m * third) * m - twoThirds);
}

/// Coefficients of fastPow2, from the first power up.
inline constexpr float exp2C1 = 0.6960656642913818f, exp2C2 = 0.2244943380355835f, exp2C3 = 0.07944023609161377f;

/// Fast 2^x, within 0.015 %. The caller keeps 2^x in the range of normal floats.
constexpr float fastPow2(float x) {
    const std::uint32_t i = std::bit_cast<std::uint32_t>((x - 0.5f) + roundMagic) - roundMagicBits;
    const float f = x - static_cast<float>(static_cast<std::int32_t>(i));
    const float p = ((exp2C3 * f + exp2C2) * f + exp2C1) * f + 1.f;
    return std::bit_cast<float>(std::bit_cast<std::uint32_t>(p) + (i << 23));
}

/// Frequency in Hz; note 69 is 110 Hz.
constexpr float NoteToFrequency(float note) {
    return fastPow2((note - 69.f) * (1.f / 12.f)) * 110.f;
}

/// Exponent of x in base 2, its sign ignored.
constexpr std::int8_t getFloatExponent(float x) {
    return static_cast<std::int8_t>(static_cast<int>((std::bit_cast<std::uint32_t>(x) >> 23) & 0xFF) - 127);
}

/// x brought to a magnitude in [1, 2), its sign kept.
constexpr float getFloatMantissa(float x) {
    return std::bit_cast<float>((std::bit_cast<std::uint32_t>(x) & 0x807FFFFFu) + 0x3F800000u);
}

/// mantissa * 2^exponent, without a range check.
constexpr float getFloat(int exponent, float mantissa) {
    return std::bit_cast<float>(std::bit_cast<std::uint32_t>(mantissa) + (static_cast<std::uint32_t>(exponent) << 23));
}

/// value * scale, snapped to a multiple of 1 / denominator where a value rounded to two decimals may have meant one.
float smart_round(float value, float scale, int denominator);
/// The same for powers of two up to 1. A product above 1 yields `value` itself.
float smart_round_pow2(float value, float scale);
/// value * scale, snapped to thirds, else to sixths, else to a power of two.
float smart_round(float value, float scale);

// Spectral windows over x from 0 to 1, with their peak of 1 in the middle.
double window_hann(double x);
double window_hamming(double x);
double window_blackman(double x);
double window_nuttall(double x);
double window_blackmann_nuttall(double x);
double window_blackmann_harris(double x);
double window_cosineSum(double x, double a0, double a1, double a2, double a3, double a4);
double window_flatTop(double x);

/// Whether a window (null: Hann) peaks at 1 in the middle and is symmetric; the log says what isn't.
bool checkWindow(double (*window)(double));
/// Checks all windows; runs once while the library is loaded.
bool testWindows();

} // namespace AM_math

inline constexpr float f_log2E = 1.f / 0.693147182f;
inline constexpr float f_invFastLog2E = 1.f / AM_math::fastLog2(2.7182817f);
