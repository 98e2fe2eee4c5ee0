/*
 * Feeds positions, tempos and time signatures of a host to the transport functions and checks the
 * song position, bar start and running flag they leave in the context. The context remembers the
 * last position, so the rows of the first table form a sequence and can't be reordered. The host
 * counts as running when its position has changed or when it begins to say that it plays;
 * otherwise the engine's own position stays in charge.
 */
#include "circuit/HostTransport.h"
#include "circuit/ProcessContext.h"

#include <boost/test/unit_test.hpp>
#include <cmath>
#include <limits>

namespace {
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();
constexpr double infinity = std::numeric_limits<double>::infinity();
} // namespace

BOOST_AUTO_TEST_CASE(the_transport_finds_the_bar_of_a_moving_position) {
    AM_ProcessContext context{};
    context.barLength = 4;
    const struct {
        double quarter, barStart;
        bool isPlaying;
        double expectedBarStart;
        int running;
    } table[] = {
        {9.5, 8, false, 8, 1},         {9.75, 12, false, 8, 1}, // a host that is a bar ahead
        {9.75, 12, false, 8, 0},                                // stands
        {9.75, 8, true, 8, 1},                                  // goes on from there
        {9.75, 8, true, 8, 0},                                  // only says that it plays
        {10, 8, true, 8, 1},                                    // and does
        {notANumber, 12, false, 8, 0},                          // no position
        {-0.5, 0, false, -4, 1},                                // count-in
        {-0.25, -4, false, -4, 1},
    };
    for (const auto& row : table) {
        // Moves the engine's position away from the host's, so that the comparison below shows
        // whether the host's was taken. In the third row 9.75 becomes 10.75 and stays, in the
        // fourth it goes back to 9.75.
        context.songPosition += 1;
        setCurrentQuarter(context, row.quarter, row.barStart, row.isPlaying);
        BOOST_TEST_CONTEXT(row.quarter) {
            BOOST_TEST((context.songPosition == row.quarter) == (row.running == 1));
            // The start given by the host is moved by whole bars until the position lies in the
            // bar: 12 becomes 8 for 9.75, and 0 becomes -4 for -0.5.
            BOOST_TEST(context.barStart == row.expectedBarStart);
            BOOST_TEST(context.transportRunning == row.running);
        }
    }

    // While the host stands, the engine's own position runs on and finds its own bars.
    context.songPosition = 13;
    // The same quarter as in the last row means that the host stands, so 13 stays and lies in the
    // bar from 12 to 16.
    setCurrentQuarter(context, -0.25, 0, false);
    BOOST_TEST(context.songPosition == 13);
    BOOST_TEST(context.barStart == 12);

    setCurrentQuarter(context, 1, 1e12, false); // unreachable: gives up
    // The search ends after 100001 bars of 4 quarters, so a senseless bar start can't hold up the
    // audio thread.
    BOOST_TEST(context.barStart == 1e12 - 100001 * 4.0);
}

BOOST_AUTO_TEST_CASE(whatever_the_host_says_the_music_has_a_tempo_and_bars) {
    // Tempo and signature are judged separately. 6/8 gives 6 * 4 / 8 = 3 quarters, and an unusable
    // tempo becomes 120 while its 3/4 still counts.
    const struct {
        AM_HostTransport host;
        double tempo;
        float barLength;
    } table[] = {
        {{}, 120, 4},
        {{90, 6, 8, 0, 0}, 90, 3},
        {{0, 0, 0, 0, 0}, 120, 4},
        {{-1, 3, -4, 0, 0}, 120, 4},
        {{notANumber, 3, 4, notANumber, notANumber}, 120, 3},
        {{infinity, 3, 4, infinity, -infinity}, 120, 3},
    };
    for (const auto& row : table) {
        AM_ProcessContext context{};
        updateTransport(context, row.host);
        BOOST_TEST(context.tempo == row.tempo);
        BOOST_TEST(context.barLength == row.barLength);
        BOOST_TEST(std::isfinite(context.songPosition));
        BOOST_TEST(std::isfinite(context.barStart));
    }

    AM_ProcessContext context{};
    updateTransport(context, {120, 4, 4, 9.5, 12});
    BOOST_TEST(context.barStart == 8);
    context.songPosition = 13; // while the host stands
    updateTransport(context, {120, 4, 4, 9.5, 8});
    // The unchanged 9.5 doesn't pull the position back, and the bar follows the engine's 13, not
    // the host's 8.
    BOOST_TEST(context.barStart == 12);
}
