/*
 * Snaps values to nearby simple fractions or powers of two and computes spectral windows. The
 * two-argument smart_round tries the three-argument one with 3 and then 6 before it turns to
 * smart_round_pow2. The windows with more than three terms share window_cosineSum. During static
 * initialisation testWindows passes each window of its table to checkWindow, and a failure shows
 * up in the log only.
 */
#include "foundation/MathUtil.h"

#include "foundation/Log.h"

#include <initializer_list>

namespace AM_math {

namespace {

/// Half a step of two decimals, and a little more: how far a displayed value may lie beside the one that was meant.
constexpr float snapBand = 0.0051f;

constexpr double pi2 = 6.283185307179586, pi4 = 12.566370614359172, pi6 = 18.84955592153876, pi8 = 25.132741228718345;

} // namespace

// Compares the whole steps of 1 / denominator reached at value and at both ends of snapBand; a
// step crossed in between is the result. With scale 1 and denominator 3, 0.33 gives 0.99 and floor
// 0, but 0.3351 gives 1.0053 and floor 1, so 1/3 comes back. Otherwise the plain product does.
float smart_round(float value, float scale, int denominator) {
    const float d = static_cast<float>(denominator);
    const float above = std::floor((value + snapBand) * scale * d);
    const float here = std::floor(value * scale * d);
    const float below = std::floor((value - snapBand) * scale * d);
    if (below < here)
        return here / d;
    if (above > here)
        return above / d;
    return value * scale;
}

float smart_round_pow2(float value, float scale) {
    if (value == 0.f || std::isnan(value))
        return 0.f;
    const float product = value * scale;
    if (product > 1.f)
        return value;
    // A negative product gets logarithm 0, which equals its floor, and so comes back unchanged
    // below.
    const float exponent = fastLog2(product);
    const float here = std::floor(exponent);
    if (exponent == here)
        return product;
    // With scale 1, 0.13 has floor -3 and 0.1249 has floor -4, so the result is 2^-3 = 0.125. If
    // the lower end is not positive, fastLog2 gives 0, which is not below `here`, and nothing
    // snaps down.
    const float below = std::floor(fastLog2((value - snapBand) * scale));
    const float above = std::floor(fastLog2((value + snapBand) * scale));
    if (below < here)
        return std::ldexp(1.f, static_cast<int>(here));
    if (above > here)
        return std::ldexp(1.f, static_cast<int>(above));
    return product;
}

float smart_round(float value, float scale) {
    const float product = value * scale;
    for (const int denominator : {3, 6}) {
        const float rounded = smart_round(value, scale, denominator);
        // An unchanged product lets the next denominator try: 0.17 passes the thirds and becomes
        // 1/6.
        if (rounded != product)
            return rounded;
    }
    // Products above 1 must not reach smart_round_pow2, which would return them without the scale.
    return product > 1.f ? product : smart_round_pow2(value, scale);
}

double window_hann(double x) {
    return (1.0 - std::cos(x * pi2)) * 0.5;
}

double window_hamming(double x) {
    return 0.54 - std::cos(x * pi2) * 0.46;
}

double window_blackman(double x) {
    return 0.42 - std::cos(x * pi2) * 0.5 + std::cos(x * pi4) * 0.08;
}

double window_nuttall(double x) {
    return window_cosineSum(x, 0.355768, 0.487396, 0.144232, 0.012604, 0.0);
}

double window_blackmann_nuttall(double x) {
    return window_cosineSum(x, 0.3635819, 0.4891775, 0.1365995, 0.0106411, 0.0);
}

double window_blackmann_harris(double x) {
    return window_cosineSum(x, 0.35875, 0.48829, 0.14128, 0.01168, 0.0);
}

// At x = 0.5 the cosines are -1, 1, -1 and 1, so all coefficients add up there. A window peaks at
// 1 if they sum to 1.
double window_cosineSum(double x, double a0, double a1, double a2, double a3, double a4) {
    return a0 - std::cos(x * pi2) * a1 + std::cos(x * pi4) * a2 - std::cos(x * pi6) * a3 + std::cos(x * pi8) * a4;
}

double window_flatTop(double x) {
    const auto sum = [](double at) { return window_cosineSum(at, 1.0, 1.93, 1.29, 0.388, 0.028); };
    // The coefficients sum to 4.636, so the peak is divided out; the factor is computed on the
    // first call.
    static const double normalise = 1.0 / sum(0.5);
    return sum(x) * normalise;
}

bool checkWindow(double (*window)(double)) {
    constexpr int centre = 100;
    // Floats just below 1 lie about 6e-8 apart, so the middle may miss 1 by a single such step.
    constexpr float tolerance = 1.0e-7f;
    float v[2 * centre + 1];
    for (int i = 0; i <= 2 * centre; i++)
        v[i] = static_cast<float>((window ? window : window_hann)(i * 0.005));
    if (std::fabs(v[centre] - 1.f) >= tolerance) {
        AM_STD::debugLog("Window center not 1, but %.10f instead", v[centre]);
        return false;
    }
    for (int i = 0; i < centre; i++) {
        if (std::fabs(v[i] - v[2 * centre - i]) >= tolerance) {
            AM_STD::debugLog("Window not symmetric - pos %d is %.7f vs %.7f", i, v[i], v[2 * centre - i]);
            return false;
        }
    }
    return true;
}

bool testWindows() {
    static constexpr struct {
        double (*window)(double);
        const char* alert;
    } windows[] = {
        {window_hann, "ALERT: AM_math::window_hann window broken"},
        {window_hamming, "ALERT: AM_math::window_hamming window broken"},
        {window_blackman, "ALERT: AM_math::window_blackman window broken"},
        {window_nuttall, "ALERT: AM_math::window_nuttall window broken"},
        {window_blackmann_nuttall, "ALERT: AM_math::window_blackmann_nuttall window broken"},
        {window_blackmann_harris, "ALERT: AM_math::window_blackmann_harris window broken"},
        {window_flatTop, "ALERT: AM_math::window_flatTop window broken"},
    };
    for (const auto& [window, alert] : windows) {
        if (!checkWindow(window)) {
            AM_STD::debugLog("%s", alert);
            return false;
        }
    }
    return true;
}

// Its initialiser is what makes the check run. The multiples of pi are constexpr and therefore
// ready by then.
[[maybe_unused]] static const bool windowsTested = testWindows();

} // namespace AM_math
