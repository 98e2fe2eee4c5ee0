/*
 * Holds fast approximations, window functions and float sanitisers to known results. The
 * approximations are compared exactly, small errors included, so any change of their constants or
 * rounding shows. Windows are checked at their edges and quarter points and then by the library's
 * own check, which is itself tried with two broken shapes. The sanitisers get one value too many,
 * to show that they stop at the given count.
 */
#include "foundation/Sanitise.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <limits>

namespace {

// Comparing bits tells 0 from -0, which are equal as floats.
std::uint32_t bits(float value) {
    return std::bit_cast<std::uint32_t>(value);
}

} // namespace

BOOST_AUTO_TEST_SUITE(MathUtil)

BOOST_AUTO_TEST_CASE(fast_logarithm_and_power_keep_their_exact_values) {
    // Zero, negative numbers and NaN all give 0. The logarithm of 1 is a tiny negative number here
    // and not 0, so callers can't rely on its sign.
    const struct {
        float x, log;
    } logs[] = {{0.f, 0.f}, {-1.f, 0.f},        {std::nanf(""), 0.f}, {1.f, -0x1p-24f},
                {4.f, 2.f}, {2.f, 0.99999994f}, {0.25f, -2.f},        {8.f, 3.f}};
    for (const auto& c : logs)
        BOOST_TEST(AM_math::fastLog2(c.x) == c.log);
    BOOST_TEST(bits(f_invFastLog2E) == 0x3F324A54u);
    BOOST_TEST(bits(f_log2E) == 0x3FB8AA3Bu);

    const struct {
        float x, power;
    } powers[] = {{0.f, 1.f},       {2.f, 4.f},          {10.f, 1024.f},    {1.f, 2.0000002f},
                  {3.f, 8.000001f}, {-1.f, 0.50000006f}, {2.5f, 5.6563458f}};
    for (const auto& c : powers) {
        BOOST_TEST(AM_math::fastPow2(c.x) == c.power);
        // The vector version must give the same result to the last bit, here in the second of its
        // four lanes.
        BOOST_TEST(AM_math::fastPow2(vf_set(0, c.x, 0, 0))[1] == c.power);
    }
}

BOOST_AUTO_TEST_CASE(rounding_with_a_scale_rounds_the_scaled_value) {
    // The scaled value is about 0.3333, and it is drawn to the nearest float of a third. Likewise
    // 200 times 0.01 must give exactly 2, although 0.01 has no exact float.
    BOOST_TEST(AM_math::smart_round(33.33f, 0.01f) == 1.f / 3.f);
    BOOST_TEST(AM_math::smart_round(200.f, 0.01f) == 2.f);
    BOOST_TEST(AM_math::smart_round(6.25f, 0.01f) == 0.0625f);
}

BOOST_AUTO_TEST_CASE(windows_have_their_shapes) {
    // Positions run from 0 to 1. At 0.25 the first cosine of such a window is 0 and the second is
    // -1, so Blackman gives 0.42 - 0.08 = 0.34, and Hamming keeps its constant 0.54.
    const struct {
        double (*window)(double);
        double edge, quarter;
    } windows[] = {
        {AM_math::window_hann, 0, 0.5},
        {AM_math::window_hamming, 0.08, 0.54},
        {AM_math::window_blackman, 0, 0.34},
        {AM_math::window_nuttall, 0, 0.211536},
        {AM_math::window_blackmann_nuttall, 0.0003628, 0.2269824},
        {AM_math::window_blackmann_harris, 0.00006, 0.21747},
        {AM_math::window_flatTop, 0, -0.262 / 4.636},
    };
    for (const auto& w : windows) {
        BOOST_TEST(std::abs(w.window(0) - w.edge) < 1e-12);
        BOOST_TEST(std::abs(w.window(1) - w.edge) < 1e-12);
        BOOST_TEST(std::abs(w.window(0.25) - w.quarter) < 1e-12);
    }
    BOOST_TEST(AM_math::testWindows());
}

BOOST_AUTO_TEST_CASE(a_broken_window_is_reported) {
    CapturedLog log;
    // This ramp is 0.5 in the middle, where a window must be 1.
    BOOST_TEST(!AM_math::checkWindow([](double x) { return x; }));
    BOOST_TEST(log.take() == "Window center not 1, but 0.5000000000 instead\n");
    // This step is 1 in the middle and passes that check, so the difference between its two ends
    // is what gets reported.
    BOOST_TEST(!AM_math::checkWindow([](double x) { return x < 0.25 ? 0.0 : 1.0; }));
    BOOST_TEST(log.take() == "Window not symmetric - pos 0 is 0.0000000 vs 1.0000000\n");
}

BOOST_AUTO_TEST_CASE(only_normal_numbers_pass_the_sanitisers) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    // The smallest normal float is about 1.175e-38, so 1.0e-38 becomes 0 while 1.2e-38 stays.
    // Negative zero turns into plain zero.
    const float given[] = {1.f,       -0.f,          1.0e-38f, 1.2e-38f, -5.f,     infinity,
                           -infinity, std::nanf(""), 1.0e-45f, 3.0e38f,  -infinity};
    const float kept[] = {1.f, 0.f, 0.f, 1.2e-38f, -5.f, 0.f, 0.f, 0.f, 0.f, 3.0e38f, -infinity};
    float values[11];
    std::copy_n(given, 11, values);
    // Ten of the eleven values are given, so the last infinity must survive.
    AM_math::flushBadFloats(values, 10);
    for (int i = 0; i < 11; i++)
        BOOST_TEST(bits(values[i]) == bits(kept[i]), "value " << i << " became " << values[i]);

    VF vectors[] = {vf_load(given), vf_load(given + 4)};
    // The count is in vectors of four floats. The second vector is not included, and its infinity
    // must still be there.
    AM_math::flushBadFloats4(vectors, 1);
    for (int i = 0; i < 4; i++)
        BOOST_TEST(bits(vectors[0][i]) == bits(kept[i]));
    BOOST_TEST(vectors[1][1] == infinity);
}

BOOST_AUTO_TEST_SUITE_END()
