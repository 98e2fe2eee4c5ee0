#include "script/BuiltIns.h"

#include "foundation/FastRandom.h"
#include "foundation/Log.h"

#include <cmath>
#include <numbers>

namespace {

/// The limit counts on both sides; the lower one is applied last, so a negative limit gives its magnitude.
float clamp(float value, float limit) {
    const float lowered = value > limit ? limit : value;
    return lowered < -limit ? -limit : lowered;
}

constexpr float log2Factor = 1.0f / std::numbers::ln2_v<float>;
constexpr float log10Factor = 1.0f / std::numbers::ln10_v<float>;

/// Puts a function of one or two numbers on the registers.
template <auto function> void unary(float* f, int32_t*) {
    f[0] = function(f[0]);
}
template <auto function> void binary(float* f, int32_t*) {
    f[0] = function(f[0], f[1]);
}

const AM_FunctionEntry builtIns[] = {
    {"abs", "FF", unary<[](float x) { return std::fabs(x); }>},
    {"atan", "FF", unary<[](float x) { return std::atan(x); }>},
    {"cos", "FF", unary<[](float x) { return std::cos(x); }>},
    {"clamp", "FFF", binary<clamp>},
    {"ln", "FF", unary<[](float x) { return std::log(x); }>},
    {"log2", "FF", unary<[](float x) { return std::log(x) * log2Factor; }>},
    {"log10", "FF", unary<[](float x) { return std::log(x) * log10Factor; }>},
    {"max", "FFF", binary<[](float x, float y) { return (x > y) ? x : y; }>},
    {"min", "FFF", binary<[](float x, float y) { return (x >= y) ? y : x; }>},
    {"pow", "FFF", binary<[](float x, float y) { return std::pow(x, y); }>},
    {"pow2", "FF", unary<[](float x) { return std::pow(2.0f, x); }>},
    {"rand", "FFF", binary<[](float a, float b) { return a + (AM_FastRandom::next() - 1.0f) * (b - a); }>},
    {"sin", "FF", unary<[](float x) { return std::sin(x); }>},
    {"sqrt", "FF", unary<[](float x) { return x < 0 ? 0.0f : std::sqrt(x); }>},
    {"tan", "FF", unary<[](float x) { return std::tan(x); }>},
    {"tanh", "FF", unary<[](float x) { return std::tanh(x); }>},
    {"paramTest", "FFIFIIF",
     [](float* f, int32_t* i) {
         AM_STD::debugLog("paramTest( %.2f, %d, %.2f, %d, %d, %.2f )\n", f[0], i[0], f[1], i[1], i[2], f[2]);
     }},
};

} // namespace

std::span<const AM_FunctionEntry> getBuiltInFunctions() {
    return builtIns;
}
