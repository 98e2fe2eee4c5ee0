/*
 * Tests wires that are painted in the background, and the shape of their curves. A painting test
 * pushes jobs to a WireCacheUpdater, keeps the number that the push returns and polls until the
 * picture with that number has come. The curve test needs no updater and looks at bounds and path
 * ranges alone.
 */
#include "editor/wires/WireCacheUpdater.h"

#include "editor/graphics/Context.h"

#include <boost/test/unit_test.hpp>

#include <chrono>
#include <fstream>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

WireLook makeWire(float length) {
    return {computeWireCurve({10, 10}, {10 + length, 40}), AM_ColourValue(0xFF8040FFu), {Wire_Natural, 0, {}}, 1};
}

/// Waits for the picture of a job, and answers how many came.
int waitFor(WireCacheUpdater& updater, int number, WireImage& image) {
    int count = 0;
    // Gives up after 5000 rounds of at least 1 ms, and image then holds whatever came last.
    for (int i = 0; i < 5000 && image.number != number; ++i) {
        for (WireImage& each : updater.takeImages()) {
            image = std::move(each);
            ++count;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return count;
}

} // namespace

BOOST_AUTO_TEST_SUITE(WirePainter)

BOOST_AUTO_TEST_CASE(it_can_end_at_any_moment) {
    for (int round = 0; round < 60; ++round) {
        WireCacheUpdater updater;
        for (int wire = 0; wire < 20; ++wire)
            updater.pushPaintWireJob(wire, makeWire(static_cast<float>(100 + wire * 10)));
        // The pause grows from 0 to 2950 microseconds, so the destructor meets the jobs at
        // different stages.
        std::this_thread::sleep_for(std::chrono::microseconds(round * 50));
    }
}

BOOST_AUTO_TEST_CASE(a_wire_waits_only_once) {
    WireCacheUpdater updater;
    int last = 0;
    for (int i = 0; i < 200; ++i)
        last = updater.pushPaintWireJob(7, makeWire(300));
    WireImage image;
    // Fewer pictures than jobs can come only if a newer job for wire 7 replaces the one still
    // waiting.
    BOOST_TEST(waitFor(updater, last, image) < 200);
    BOOST_TEST(image.number == last);
}

BOOST_AUTO_TEST_CASE(the_picture_lies_where_the_wire_is) {
    WireCacheUpdater updater;
    WireImage image;
    WireLook wire = makeWire(200);
    wire.scale = 2;
    waitFor(updater, updater.pushPaintWireJob(1, wire), image);
    AM_Context context(600, 300);
    image.pixels.blendInto(context, image.x, image.y);
    // The path is in unscaled units, so its points are doubled like the picture.
    const AM_Vec2 middle = wire.path[wire.path.size() / 2] * 2;
    const int x = static_cast<int>(middle.x), y = static_cast<int>(middle.y);
    BOOST_TEST(context.getPixel(x, y).alpha == 255);
    BOOST_TEST(context.getPixel(x, y).red > context.getPixel(x, y).blue);
    BOOST_TEST(context.getPixel(x, y + 12).alpha == 0);
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // they need more than the limit
BOOST_AUTO_TEST_CASE(without_memory_there_is_no_picture) {
    WireCacheUpdater updater;
    WireImage image;
    // A small job before the limit, so that memory the painter takes once is already there.
    waitFor(updater, updater.pushPaintWireJob(1, makeWire(100)), image);
    WireLook large = makeWire(1000);
    large.scale = 100; // 256 MB

    size_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    rlimit before;
    getrlimit(RLIMIT_AS, &before);
    // The limit is today's address space plus 16 MiB. The hard limit stays, as an ordinary process
    // couldn't raise it again.
    const rlimit little = {pages * static_cast<size_t>(getpagesize()) + (16 << 20), before.rlim_max};
    setrlimit(RLIMIT_AS, &little);
    updater.pushPaintWireJob(2, large);
    const int numImages = waitFor(updater, updater.pushPaintWireJob(3, makeWire(100)), image);
    setrlimit(RLIMIT_AS, &before);
    // The one picture is that of job 3: the failed job yields none and doesn't stop the next.
    BOOST_TEST(numImages == 1);
}
#endif

BOOST_AUTO_TEST_CASE(curves_hang) {
    struct {
        AM_Vec2 start, end;
        float lowest; // GUI units
    } static const k_Wires[] = {{{0, 0}, {200, 0}, 30}, {{0, 0}, {40, 0}, 20}, {{5, 0}, {5, 100}, 100}};
    for (const auto& row : k_Wires) {
        const AM_Rect bounds = getPathBounds(computeWireCurve(row.start, row.end));
        BOOST_TEST(std::abs(bounds.y + bounds.height - row.lowest) <= 1);
        BOOST_TEST(getPathBounds(computeWireCurve(row.end, row.start)).height == bounds.height);
    }
    const WirePath path = computeWireCurve({0, 0}, {400, 0});
    BOOST_TEST(!findPathRangeNearRect({0, 60, 400, 20}, path));
    BOOST_TEST(findPathRangeNearRect({190, 20, 20, 20}, path)->first > 0u);
}

BOOST_AUTO_TEST_SUITE_END()
