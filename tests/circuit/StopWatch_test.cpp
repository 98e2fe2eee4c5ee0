/*
 * Times short sleeps with the stop watch and checks elapsed nanoseconds, load in per cent of the
 * time that the frames last, and the messages for calls out of order. A measurement is a Start
 * followed by a Stop with the same number of frames. Sleeps can last longer than asked but not
 * shorter, so lower bounds are tight and upper ones generous.
 */
#include "circuit/StopWatch.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <chrono>
#include <thread>

namespace {

constexpr double sampleRate = 44100;

void sleep(int milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

} // namespace

BOOST_AUTO_TEST_SUITE(StopWatch)

BOOST_AUTO_TEST_CASE(load_is_an_average_over_the_last_64000_frames) {
    AM_StopWatch watch(nullptr, "watch: watch");
    watch.measure(AM_StopWatch::Start, 64, sampleRate);
    sleep(2);
    watch.measure(AM_StopWatch::Stop, 64, sampleRate);
    BOOST_TEST(watch.getElapsedTime() >= 2000000);
    const double load = watch.getCpuLoad(); // of 64 frames, which last 1.45 ms
    // 2 ms of work for 1.45 ms of sound is a load of about 138.
    BOOST_TEST(load > 130);

    watch.measure(AM_StopWatch::Start, 0, sampleRate);
    watch.measure(AM_StopWatch::Stop, 0, sampleRate);
    // A call without frames has no duration to compare with, so it must leave the average as it
    // was.
    BOOST_TEST(watch.getCpuLoad() == load);

    // 100 * 640 frames make up the 64000 of the average, so these short measurements outweigh the
    // sleep. The maximum still remembers it.
    for (int i = 0; i < 100; i++) {
        watch.measure(AM_StopWatch::Start, 640, sampleRate);
        watch.measure(AM_StopWatch::Stop, 640, sampleRate);
    }
    BOOST_TEST(watch.getCpuLoad() < load);
    BOOST_TEST(watch.getMaxCpuLoad() >= load);
}

BOOST_AUTO_TEST_CASE(a_small_load_shows) {
    AM_StopWatch watch(nullptr, "watch: watch");
    watch.measure(AM_StopWatch::Start, 44100, sampleRate);
    sleep(1);
    watch.measure(AM_StopWatch::Stop, 44100, sampleRate);
    BOOST_TEST(watch.getCpuLoad() >= 0.1);
    // 1 ms in a second of sound is 0.1 per cent; the limit of 4 forgives a sleep of almost 40 ms.
    BOOST_TEST(watch.getCpuLoad() < 4);
}

BOOST_AUTO_TEST_CASE(partners_drive_the_last_watch) {
    AM_StopWatch last(nullptr, "last"), first(nullptr, "first", AM_StopWatch::Start, &last);
    CapturedLog log;
    // The calls on the first watch go on to its partner, so both messages name "last". The second
    // call starts it without complaint, and the third finds it running.
    first.measure(AM_StopWatch::Stop, 64, sampleRate);
    first.measure(AM_StopWatch::Start, 64, sampleRate);
    last.measure(AM_StopWatch::Start, 64, sampleRate);
    BOOST_TEST(log.take() == "StopWatch last stopped while idle\nStopWatch last started while running\n");
}

BOOST_AUTO_TEST_CASE(a_plain_watch_runs_from_the_start) {
    AM_StopWatch watch;
    sleep(1);
    // Without a call of measure, the time counts from construction and goes on between readings.
    const int64_t early = watch.getElapsedTime();
    BOOST_TEST(early >= 1000000);
    sleep(1);
    BOOST_TEST(watch.getElapsedTime() > early);
}

BOOST_AUTO_TEST_SUITE_END()
