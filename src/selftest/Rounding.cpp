/*
 * Checks the rounding that turns a shortened decimal back into the fraction it probably stood for,
 * such as 0.33 into 1/3. The tables pair values that should snap with close neighbours that must
 * stay as they are. The comparisons are exact, so the expected value has to be the very float that
 * the function returns.
 */
#include "foundation/MathUtil.h"

#include <boost/test/unit_test.hpp>

namespace {

// The function multiplies value by scale, and expected is the result after that multiplication.
struct Rounding {
    float value, scale, expected;
};

} // namespace

BOOST_AUTO_TEST_CASE(am_math_smart_round_3) {
    // The rows that snap are thirds shortened to two decimals before scaling. With a scale of
    // 0.01, 2/3 corresponds to 66.666..., so 66.67 gives 2/3, while 66.66 and 66.68 are merely
    // multiplied. With a scale of 10, 1/3 corresponds to 0.0333..., so 0.03 gives 1/3 although the
    // plain product is 0.3.
    for (const Rounding& r : std::initializer_list<Rounding>{
             {0.f, 0.01f, 0.f},
             {1.f, 0.01f, 0.01f},
             {66.66f, 0.01f, 66.66f * 0.01f},
             {66.67f, 0.01f, 2.f / 3.f},
             {66.68f, 0.01f, 66.68f * 0.01f},
             {3.32f, 0.1f, 0.332f},
             {3.33f, 0.1f, 1.f / 3.f},
             {3.34f, 0.1f, 0.334f},
             {1.32f, 1.f, 1.32f},
             {1.33f, 1.f, 4.f / 3.f},
             {1.34f, 1.f, 1.34f},
             {1.19f, 1.f, 1.19f},
             {1.20f, 1.f, 1.2f},
             {1.21f, 1.f, 1.21f},
             {0.66f, 1.f, 0.66f},
             {0.67f, 1.f, 2.f / 3.f},
             {0.68f, 1.f, 0.68f},
             {0.32f, 1.f, 0.32f},
             {0.33f, 1.f, 1.f / 3.f},
             {0.34f, 1.f, 0.34f},
             {0.02f, 10.f, 0.02f * 10.f},
             {0.03f, 10.f, 1.f / 3.f},
             {0.04f, 10.f, 0.04f * 10.f},
             {100.7f, 1.f, 100.7f},
             {100.71f, 1.f, 100.71f},
         })
        BOOST_CHECK_EQUAL(AM_math::smart_round(r.value, r.scale, 3), r.expected);
}

BOOST_AUTO_TEST_CASE(am_math_smart_round_6) {
    // The last argument is the denominator. Thirds are sixths as well, so 3.33 * 0.1 still becomes
    // 2/6 = 1/3.
    for (const Rounding& r : std::initializer_list<Rounding>{
             {0.16f, 1.f, 0.16f},
             {0.17f, 1.f, 1.f / 6.f},
             {0.18f, 1.f, 0.18f},
             {3.32f, 0.1f, 0.332f},
             {3.33f, 0.1f, 1.f / 3.f},
             {3.34f, 0.1f, 0.334f},
         })
        BOOST_CHECK_EQUAL(AM_math::smart_round(r.value, r.scale, 6), r.expected);
}

BOOST_AUTO_TEST_CASE(am_math_smart_round_pow2) {
    // Here the targets are powers of two. 0.125 lies midway between 0.12 and 0.13, so both snap to
    // it, while 0.11 and 0.14 stay. The same holds for 3.12 and 3.13 at a scale of 0.01, which
    // give 0.03125. 1.5625 is nearer to 1.56, so that one snaps to 0.015625 and 1.57 does not.
    for (const Rounding& r : std::initializer_list<Rounding>{
             {-1.f, 1.f, -1.f},         {0.f, 1.f, 0.f},
             {1.f, 1.f, 1.f},           {4.01f, 1.f, 4.01f},
             {4.f, 1.f, 4.f},           {3.99f, 1.f, 3.99f},
             {1.01f, 1.f, 1.01f},       {1.00f, 1.f, 1.f},
             {0.99f, 1.f, 0.99f},       {0.51f, 1.f, 0.51f},
             {0.50f, 1.f, 0.5f},        {0.49f, 1.f, 0.49f},
             {0.26f, 1.f, 0.26f},       {0.25f, 1.f, 0.25f},
             {0.24f, 1.f, 0.24f},       {0.11f, 1.f, 0.11f},
             {0.12f, 1.f, 0.125f},      {0.13f, 1.f, 0.125f},
             {0.14f, 1.f, 0.14f},       {3.11f, 0.01f, 3.11f * 0.01f},
             {3.12f, 0.01f, 0.03125f},  {3.13f, 0.01f, 0.03125f},
             {3.14f, 0.01f, 0.0314f},   {1.55f, 0.01f, 1.55f * 0.01f},
             {1.56f, 0.01f, 0.015625f}, {1.57f, 0.01f, 0.0157f},
         })
        BOOST_CHECK_EQUAL(AM_math::smart_round_pow2(r.value, r.scale), r.expected);
}

BOOST_AUTO_TEST_CASE(am_math_smart_round) {
    // Without a denominator, thirds, sixths and powers of two are all tried: 0.33, 0.17 and 0.12
    // each snap to a different kind of fraction, and 0.14 is close to none.
    for (const Rounding& r : std::initializer_list<Rounding>{
             {0.33f, 1.f, 1.f / 3.f},
             {0.17f, 1.f, 1.f / 6.f},
             {0.12f, 1.f, 0.125f},
             {0.14f, 1.f, 0.14f},
         })
        BOOST_CHECK_EQUAL(AM_math::smart_round(r.value, r.scale), r.expected);
}
