#include "circuit/SampleDelay.h"

#include "foundation/Log.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(AM_SampleDelay_empty) {
    for (int length : {0, -1})
        BOOST_CHECK_THROW(std::make_unique<sampleDelay>(length), const char*);
    for (int length : {0, -1})
        BOOST_CHECK_THROW(std::make_unique<sampleDelay>(length, nullptr), const char*);
}

BOOST_AUTO_TEST_CASE(AM_SampleDelay_single) {
    sampleDelay sd(1);
    BOOST_CHECK_EQUAL(sd.mask, 0);
    BOOST_CHECK_EQUAL(sd.len, 0);
    BOOST_CHECK_EQUAL(sd.max, 1);
    sd.clear();
    sd.write(99);
    BOOST_CHECK_EQUAL(sd.read(), 99);
    BOOST_CHECK_EQUAL(sd.read(88), 99);
    BOOST_CHECK_EQUAL(sd.read_ix(0), 88);
    BOOST_CHECK_EQUAL(sd.readF(0), 88);
}

namespace {

/// Fills the line twice, then reads it at its delay while new samples come in.
void passSamples(sampleDelay& sd, int count) {
    for (int i = 0; i < count; i++) {
        sd.write(i);
        for (int j = 0; j <= i; j++)
            BOOST_CHECK_EQUAL(sd.read_ix(j), i - j);
    }
    for (int i = 0; i < count; i++) {
        sd.write(i + 100);
        for (int j = 0; j <= i; j++)
            BOOST_CHECK_EQUAL(sd.read_ix(j), i - j + 100);
    }
    for (int i = 0; i < count; i++) {
        AM_STD::debugLog("i %d", i);
        BOOST_CHECK_EQUAL(sd.read(i + 1000), i + 100);
        BOOST_CHECK_EQUAL(sd.read_ix(0), i + 1000);
    }
}

} // namespace

BOOST_AUTO_TEST_CASE(AM_SampleDelay_integer) {
    sampleDelay sd(8);
    BOOST_CHECK_EQUAL(sd.mask, 7);
    BOOST_CHECK_EQUAL(sd.len, 7);
    BOOST_CHECK_EQUAL(sd.max, 8);
    passSamples(sd, 8);
}

BOOST_AUTO_TEST_CASE(AM_SampleDelay_nonpower_length) {
    sampleDelay sd(5);
    passSamples(sd, 5);
}

BOOST_AUTO_TEST_CASE(AM_SampleDelay_set) {
    sampleDelay sd(16);
    const struct {
        int length, newmask, mask;
    } calls[] = {{0, -1, 15}, {8, -1, 15}, {15, -1, 15}, {0, 0, 0}, {7, 7, 7}, {15, 15, 15}, {3, -1, 15}, {7, -1, 15}};
    for (const auto& call : calls) {
        if (call.newmask < 0)
            sd.set(call.length);
        else
            sd.set(call.length, call.newmask);
        BOOST_CHECK_EQUAL(sd.mask, call.mask);
        BOOST_CHECK_EQUAL(sd.len, call.length);
        BOOST_CHECK_EQUAL(sd.max, 16);
    }
    BOOST_CHECK_THROW(sd.set(-1), const char*);
    BOOST_CHECK_THROW(sd.set(1, 2), const char*);
    BOOST_CHECK_THROW(sd.set(4, 5), const char*);
    BOOST_CHECK_THROW(sd.set(4, 31), const char*);
}

BOOST_AUTO_TEST_CASE(AM_SampleDelay_interpolation) {
    sampleDelay sd(2);
    BOOST_CHECK_EQUAL(sd.mask, 1);
    BOOST_CHECK_EQUAL(sd.len, 1);
    BOOST_CHECK_EQUAL(sd.max, 2);
    sd.write(5);
    sd.write(6);
    BOOST_CHECK_CLOSE(sd.readF(0), 6.f, 1E-6);
    BOOST_CHECK_CLOSE(sd.readF(1), 5.f, 1E-6);
    BOOST_CHECK_CLOSE(sd.readF(0.5), 5.5f, 1E-6);
    BOOST_CHECK_CLOSE(sd.readF(0.1), 5.9f, 1E-6);
    BOOST_CHECK_CLOSE(sd.readF(-0), 6.f, 1E-6);
}
