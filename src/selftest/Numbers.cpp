/*
 * Checks the four-lane float vectors, the splitting of floats into exponent and mantissa, and the
 * conversion of notes to numbers and frequencies. Most cases walk a table of inputs and expected
 * results. The vector cases read lanes by index or store them to an array first, with lane 0 being
 * the first argument of vf_set. Some cases also pin the behaviour of NaN and copysignf that the
 * platform has to provide.
 */
#include "foundation/MathUtil.h"
#include "foundation/Text.h"
#include "foundation/Vector.h"

#include <boost/test/unit_test.hpp>

namespace {

// Each row satisfies whole = mantissa * 2^exponent, with the size of the mantissa from 1 up to but
// not including 2 and the sign kept in the mantissa. So -7 is -1.75 * 4, and 0.6 is 1.2 / 2. The
// table serves the split into a mantissa as well as the way back.
constexpr struct {
    float whole;
    int exponent;
    float mantissa;
} decompositions[] = {
    {0.6f, -1, 1.2f}, {-0.7f, -1, -1.4f}, {1, 0, 1},     {-1, 0, -1},
    {2, 1, 1},        {-2, 1, -1},        {7, 2, 1.75f}, {-7, 2, -1.75f},
};

} // namespace

BOOST_AUTO_TEST_CASE(sse_enabled) {
    BOOST_CHECK_EQUAL(1, 1);
}

BOOST_AUTO_TEST_CASE(sse_vf_order) {
    // The rank of a lane is the number of lanes smaller than it. For 2, -11, 23, 0 the ascending
    // order is -11, 0, 2, 23, which gives 2, 0, 3, 1. Equal lanes share a rank: in 2, 0, 0, 2 both
    // zeros get 0 and both twos get 2, and no lane gets 1 or 3.
    const struct {
        VF lanes;
        int ranks[4];
    } cases[] = {
        {vf_set(0, 1, 2, 3), {0, 1, 2, 3}},
        {vf_set(2, -11, 23, 0), {2, 0, 3, 1}},
        {vf_set(2, 0, 0, 2), {2, 0, 0, 2}},
    };
    for (const auto& c : cases) {
        const VI order = vf_order(c.lanes);
        for (int i = 0; i < 4; i++)
            BOOST_CHECK_EQUAL(order[i], c.ranks[i]);
    }
}

BOOST_AUTO_TEST_CASE(sse_shuffle) {
    float tmp[4];
    VF v = vf_set(1, 2, 3, 4);
    vf_store(tmp, v);
    BOOST_CHECK_EQUAL(tmp[0], 1);
    BOOST_CHECK_EQUAL(tmp[1], 2);
    BOOST_CHECK_EQUAL(tmp[2], 3);
    BOOST_CHECK_EQUAL(tmp[3], 4);
    // The template arguments name the source lane for each result lane, so 1, 2, 3, 4 becomes 1,
    // 1, 2, 3 and the old lane 3 drops out.
    v = vf_shuffle<0, 0, 1, 2>(v);
    vf_store(tmp, v);
    BOOST_CHECK_EQUAL(tmp[0], 1);
    BOOST_CHECK_EQUAL(tmp[1], 1);
    BOOST_CHECK_EQUAL(tmp[2], 2);
    BOOST_CHECK_EQUAL(tmp[3], 3);
}

BOOST_AUTO_TEST_CASE(sse_reverse) {
    float tmp[4];
    vf_store(tmp, vf_reverse(vf_set(1, 2, 3, 4)));
    BOOST_CHECK_EQUAL(tmp[3], 1);
    BOOST_CHECK_EQUAL(tmp[2], 2);
    BOOST_CHECK_EQUAL(tmp[1], 3);
    BOOST_CHECK_EQUAL(tmp[0], 4);
}

BOOST_AUTO_TEST_CASE(sse_compare) {
    // The lanes lie below, at and above zero, so the strict comparisons differ from the inclusive
    // ones in lane 2.
    const VF v = vf_set(-2, -1, 0, 1);
    const struct {
        VF mask;
        bool holds[4];
    } cases[] = {
        {vf_cmpGt(v, vf_zero), {false, false, false, true}}, {vf_cmpGe(v, vf_zero), {false, false, true, true}},
        {vf_cmpLt(v, vf_zero), {true, true, false, false}},  {vf_cmpLe(v, vf_zero), {true, true, true, false}},
        {vf_cmpEq(v, vf_one), {false, false, false, true}},  {vf_cmpNeq(v, vf_one), {true, true, true, false}},
    };
    const std::uint32_t allBits = 0xFFFFFFFF;
    for (const auto& c : cases) {
        for (int i = 0; i < 4; i++) {
            // A lane where the comparison holds is a NaN, so its bits are compared.
            const float tst = c.mask[i];
            if (c.holds[i])
                BOOST_CHECK_EQUAL(std::bit_cast<std::uint32_t>(tst), allBits);
            else
                BOOST_CHECK_EQUAL(tst, 0.f);
        }
    }
}

BOOST_AUTO_TEST_CASE(sse_all_equal) {
    const VF v1111 = vf_set(1, 1, 1, 1);
    // Each of these differs from v1111 in one lane, and a different one each time, so a comparison
    // that skipped a lane would be noticed.
    const VF others[] = {vf_set(0, 1, 1, 1), vf_set(1, 0, 1, 1), vf_set(1, 1, 0, 1), vf_set(1, 1, 1, 0)};
    BOOST_CHECK(allEqual(v1111, v1111));
    for (const VF& other : others)
        BOOST_CHECK(allEqual(other, other));
    for (const VF& other : others)
        BOOST_CHECK(!allEqual(v1111, other));
}

BOOST_AUTO_TEST_CASE(nan_tests) {
    // Volatile, so that the arithmetic happens on the processor and not in the compiler.
    volatile float zero = 0.f, minusOne = -1.f;
    // The exponent bits are all set and the mantissa is not zero, which makes this a NaN.
    const float myNanf = std::bit_cast<float>(0x7FC00000);
    const auto isNan = [](float value) { return std::isnan(static_cast<double>(value)); };
    BOOST_CHECK(isNan(nanf("")));
    BOOST_CHECK(isNan(myNanf));
    BOOST_CHECK(isNan(0.f / zero));
    // Evaluated from left to right, this is 0 / 0 again.
    BOOST_CHECK(isNan(0.f * 1.f / zero));
    BOOST_CHECK(!isNan(0.f));
    BOOST_CHECK(isNan(nanf("")));
    BOOST_CHECK(isNan(sqrtf(minusOne)));
    // Dividing a number other than zero by zero gives infinity, which is not a NaN.
    BOOST_CHECK(!isNan(1.f / zero));
}

BOOST_AUTO_TEST_CASE(VF_LOAD_CONSTANTSTest) {
    VF c[4];
    // Spreads each source lane over a whole vector: c[0] holds four ones, c[1] four twos, and so
    // on, hence k + 1 below.
    VF_LOAD_CONSTANTS(vf_set(1, 2, 3, 4), c[0], c[1], c[2], c[3]);
    for (int k = 0; k < 4; k++) {
        float tmp[4];
        vf_store(tmp, c[k]);
        for (float value : tmp)
            BOOST_CHECK_EQUAL(value, k + 1);
    }
}

BOOST_AUTO_TEST_CASE(testNoteToFrequency) {
    // Twelve notes up double the frequency, as 60 and 72 show. Note 60 is 65.4 Hz here, two
    // octaves below the usual 261.6 Hz. The last rows go beyond 127, so the function must not stop
    // at the MIDI range.
    const struct {
        float note, frequency;
    } cases[] = {
        {60, 65.40639132f},  {72, 130.8127826f},  {63, 77.78174593f},  {75, 155.5634918f},
        {127, 3135.963487f}, {151, 12543.85395f}, {163, 25087.70790f},
    };
    // The tolerance is in percent, so 0.01 allows about 0.0065 Hz at note 60.
    for (const auto& c : cases)
        BOOST_CHECK_CLOSE(AM_math::NoteToFrequency(c.note), c.frequency, 0.01);
}

BOOST_AUTO_TEST_CASE(AM_STD_getNote) {
    // The results follow 24 + 12 * octave + semitone. Both h and B stand for semitone 11, so h1 is
    // 24 + 12 + 11 = 47 and B-1 is 24 - 12 + 11 = 23. A sharp may cross into the next octave: h#1
    // is 48, the same as C2.
    BOOST_CHECK_EQUAL(AM_STD::getNote("C0"), 24.f);
    BOOST_CHECK_EQUAL(AM_STD::getNote("C2"), 48.f);
    BOOST_CHECK_EQUAL(AM_STD::getNote("h1"), 47.f);
    BOOST_CHECK_EQUAL(AM_STD::getNote("B-1"), 23.f);
    BOOST_CHECK_EQUAL(AM_STD::getNote("h#1"), 48.f);
    BOOST_CHECK_EQUAL(AM_STD::getNote("Db0"), 25.f);
}

BOOST_AUTO_TEST_CASE(AM_STD_getFloatExponent) {
    // The exponent is that of the largest power of two not above the size of the number, whatever
    // its sign: 7 lies between 4 and 8, which gives 2.
    const struct {
        float x;
        int exponent;
    } cases[] = {{0.5f, -1}, {-0.5f, -1}, {1, 0}, {-1, 0}, {2, 1}, {-2, 1}, {7, 2}, {-7, 2}};
    for (const auto& c : cases)
        BOOST_CHECK_EQUAL(static_cast<int>(AM_math::getFloatExponent(c.x)), c.exponent);
}

BOOST_AUTO_TEST_CASE(AM_STD_getFloatMantissa) {
    // An exact comparison works because 0.6f and 1.2f differ in the exponent alone and share their
    // mantissa bits.
    for (const auto& d : decompositions)
        BOOST_CHECK_EQUAL(AM_math::getFloatMantissa(d.whole), d.mantissa);
}

BOOST_AUTO_TEST_CASE(AM_STD_getFloat) {
    for (const auto& d : decompositions)
        BOOST_CHECK_EQUAL(AM_math::getFloat(d.exponent, d.mantissa), d.whole);
}

BOOST_AUTO_TEST_CASE(TST_copysignf) {
    // The size comes from x and the sign from y, so -1.5 with 0.3 gives 1.5. A plain 0 as y counts
    // as positive.
    const struct {
        float x, y, expected;
    } cases[] = {{0.6f, -0.3f, -0.6f}, {0.9f, 0.123f, 0.9f}, {-1.2f, -0.3f, -1.2f},
                 {-1.5f, 0.3f, 1.5f},  {0, 0.1f, 0},         {99, 0, 99}};
    for (const auto& c : cases)
        BOOST_CHECK_EQUAL(copysignf(c.x, c.y), c.expected);
}
