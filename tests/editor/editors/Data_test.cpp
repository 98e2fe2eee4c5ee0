/*
 * Checks the data classes behind the editors with tables: a row names a change and the numbers
 * expected after it, and a loop applies the change and compares. Patterns, envelopes and wave sets
 * are made anew for each row, so rows can be added or moved freely, while the one equaliser curve
 * is started again by begin. The checks outside the loops work on one object from line to line, so
 * there the order matters. The last case brings numbers from a damaged preset and asks that the
 * calls cope with them.
 */
#include "editor/editors/EqCurve.h"
#include "editor/editors/StageEnvelope.h"
#include "editor/editors/StepPattern.h"
#include "editor/editors/WaveSet.h"

#include <boost/test/unit_test.hpp>
#include <cmath>
#include <functional>
#include <limits>
#include <vector>

// What the editors change, without any editor: one table for each kind of data.

static constexpr float k_Nan = std::numeric_limits<float>::quiet_NaN();

// A difference of NaN is not below the tolerance, so NaN is near nothing, not even itself. The
// default suits expectations that are written with two or three decimals.
static bool isNear(float a, float b, float tolerance = 0.006f) {
    return std::fabs(a - b) < tolerance;
}

// The curve is shared by the rows, so begin must drop the band before; otherwise levels would add
// up from row to row. Negative y is up for a gain: a peak of 24 has its top at -24, and at -48
// with the scale {1, 2}. The same scale takes the end of the high pass from -48 to -96.
BOOST_AUTO_TEST_CASE(shapes_of_equaliser_bands) {
    using enum EQFilterType;
    const struct {
        bool isNatural; // as the fixed views draw it
        EQFilterType type;
        EqBand band;
        int point;
        float y;
    } rows[] = {
        {true, Peak, {50, 24, 0}, 50, -24},        {true, Peak, {50, 24, 0}, 25, -3.51f},
        {true, Peak, {0, 24, 0}, 0, -24},          {true, Peak, {50, 24, 100}, 42, 0}, // 7 points wide
        {true, LowShelf, {50, 24, 0}, 29, -24},    {true, LowShelf, {50, 24, 0}, 100, -0.96f},
        {true, LowShelf, {0, 24, 0}, 0, -24},      {true, HighShelf, {50, 24, 0}, 100, -24},
        {true, HighShelf, {50, 24, 0}, 0, -0.96f}, {true, LowPass, {50, 0, 0}, 0, -48},
        {true, LowPass, {50, 0, 0}, 50, -42},      {true, LowPass, {50, 0, 100}, 50, -66},
        {true, LowPass, {50, 0, 0}, 80, 0},        {true, HighPass, {50, 0, 0}, 100, -48},
        {true, HighPass, {50, 0, 0}, 50, -42},     {true, HighPass, {50, 0, 0}, 20, 0},
        {true, BandPass, {50, 0, 0}, 50, -48},     {true, BandPass, {50, 0, 100}, 50, -72},
        {true, BandPass, {50, 0, 0}, 20, 0},       {false, Peak, {50, 24, 0}, 50, -48}, // twice as high
        {false, HighPass, {50, 0, 0}, 100, -96},   {false, HighPass, {50, 0, 0}, 50, -84},
        {false, Peak, {-1e9f, 24, 0}, 0, -48},     {false, LowPass, {k_Nan, 0, k_Nan}, 0, 0},
    };
    EqCurve curve;
    for (const auto& row : rows) {
        if (row.isNatural)
            curve.begin({0, 0});
        else
            curve.begin({0, 0}, EqCurve::k_NumPoints, {1, 2});
        curve.addFilterCurve(row.type, row.band);
        const float y = curve.getPoints()[static_cast<size_t>(row.point)].y;
        // For a position of NaN no level can be expected, so that row just shows that the curve is
        // computed and has its point.
        BOOST_TEST((isNear(y, row.y) || std::isnan(row.band.position)),
                   "type " << static_cast<int>(row.type) << " at " << row.band.position << ", width " << row.band.width
                           << ": point " << row.point << " is at " << y << ", not " << row.y);
    }
}

BOOST_AUTO_TEST_CASE(steps_and_what_is_done_to_them) {
    using Steps = std::vector<float>;
    const auto selectFirstAndLast = [](StepPattern& pattern) { pattern.selectEvery(3); };
    const struct {
        const char* name;
        Steps before;
        std::function<void(StepPattern&)> change;
        Steps after;
    } rows[] = {
        {"quantise", {0.3f, -1, 1}, [](auto& p) { p.quantise(4); }, {0.25f, -1, 1}},
        {"soften", {0, 0, 1, 0}, [](auto& p) { p.soften(); }, {0, 0.2f, 0.6f, 0.2f}},
        {"normalise", {0, 0.5f, 0.25f}, [](auto& p) { p.normalise(); }, {-1, 1, 0}},
        {"unipolar", {-1, 1, 0}, [](auto& p) { p.makeUnipolar(); }, {0, 1, 0.5f}},
        {"straighten", {0, 1, -1, 0.6f}, [](auto& p) { p.straighten(); }, {0, 0.2f, 0.4f, 0.6f}},
        {"ramp", {0, 0, 0}, [](auto& p) { p.fill(StepPattern::Ramp); }, {-1, 0, 1}},
        {"triangle", {0, 0, 0, 0}, [](auto& p) { p.fill(StepPattern::Triangle); }, {-1, 0, 1, 0}},
        {"a ramp of one step", {0.5f}, [](auto& p) { p.fill(StepPattern::Ramp); }, {-1}},
        {"reverse the selection",
         {0.1f, 0.2f, 0.3f, 0.4f},
         [&](auto& p) {
             selectFirstAndLast(p);
             p.reverse();
         },
         {0.4f, 0.2f, 0.3f, 0.1f}},
        {"straighten one step",
         {0.1f, 0.2f, 0.3f},
         [](auto& p) {
             p.selectOnly(1);
             p.straighten();
         },
         {0.1f, 0.2f, 0.3f}},
        {"invert the selection",
         {0.1f, 0.2f},
         [](auto& p) {
             p.selectOnly(1);
             p.invert();
         },
         {0.1f, -0.2f}},
        {"draw over several",
         {0, 0, 0, 0},
         [](auto& p) {
             // Steps that the hand has skipped are filled in: 0.9 over three steps makes 0.3 for
             // each, both ends included.
             p.drawTo({0, 0}, {3, 0.9f});
         },
         {0, 0.3f, 0.6f, 0.9f}},
        {"draw beyond the end",
         {0, 0},
         [](auto& p) {
             p.drawTo({1, 0}, {5, 4});
         },
         {0, 0}},
        {"draw before the beginning",
         {0, 0},
         [](auto& p) {
             // This stroke lies wholly before step 0 and must not be pulled onto it.
             p.drawTo({-3, 1}, {-9, 1});
         },
         {0, 0}},
        {"line",
         {1, 1, 1, 1},
         [](auto& p) {
             p.drawLine({1, 0}, {2, 0.5f});
         },
         {1, 0, 0.5f, 1}},
        {"erase",
         {1, 1, 1},
         [](auto& p) {
             p.alter(StepDraw::Erase, {1, 0}, {9, 0});
         },
         {1, 0, 0}},
        {"scale",
         {0.5f, -1},
         [](auto& p) {
             p.alter(StepDraw::Scale, {0, 0}, {0, -0.5f});
         },
         {0.25f, -0.5f}},
        {"shift to the right",
         {0.1f, 0.2f, 0.3f},
         [](auto& p) {
             p.alter(StepDraw::Shift, {0, 0}, {1, 0});
         },
         {0.3f, 0.1f, 0.2f}},
        {"shift up",
         {0.5f, 0},
         [](auto& p) {
             // Levels go round like steps do: 0.5 + 0.8 = 1.3 leaves the range from -1 to 1, which
             // is 2 wide, and returns as -0.7.
             p.alter(StepDraw::Shift, {0, 0}, {0, 0.8f});
         },
         {-0.7f, 0.8f}},
        {"shift an empty selection",
         {0.1f, 0.2f},
         [](auto& p) {
             // Step 7 is behind the two in use, so there is a selection but no step in it to
             // rotate.
             p.selectOnly(7);
             p.alter(StepDraw::Shift, {0, 0}, {1, 5});
         },
         {0.1f, 0.2f}},
        {"warp nowhere",
         {0.1f, -0.2f, 0.3f},
         [](auto& p) {
             p.alter(StepDraw::Warp, {1, 0.2f}, {1, 0.2f});
         },
         {0.1f, -0.2f, 0.3f}},
        {"warp one step",
         {0.1f},
         [](auto& p) {
             p.alter(StepDraw::Warp, {0, 0}, {0, 1});
         },
         {0.1f}},
        {"fine",
         {0.05f, -0.1f},
         [](auto& p) {
             p.alter(StepDraw::Fine, {0, 0}, {0, 0.5f});
         },
         {0.05f, -0.1f}},
    };
    for (const auto& row : rows) {
        StepPattern pattern;
        pattern.setCount(static_cast<int>(row.before.size()));
        std::copy(row.before.begin(), row.before.end(), pattern.values.begin());
        pattern.backUp();
        row.change(pattern);
        for (size_t i = 0; i < row.after.size(); ++i)
            BOOST_TEST(isNear(pattern.values[i], row.after[i], 0.0001f),
                       row.name << ": step " << i << " is " << pattern.values[i] << ", not " << row.after[i]);
    }

    StepPattern pattern;
    pattern.setCount(4);
    pattern.selectEvery(3); // 1 0 0 1
    // The selection goes round to the right: 3 moves to 0 and 0 to 1.
    pattern.shiftSelection(false);
    BOOST_TEST((pattern.selected[0] && pattern.selected[1] && !pattern.selected[2] && !pattern.selected[3]));
    // NaN has to be caught as well, though it compares false with both limits; it becomes -1.
    pattern.values = {1.5f, -3, k_Nan};
    pattern.limitValues();
    BOOST_TEST((pattern.values[0] == 1 && pattern.values[1] == -1 && pattern.values[2] == -1));
    for (const auto& [index, count] : {std::pair{-5, 2}, {0, 2}, {11, 16}, {17, 128}, {99, 128}})
        BOOST_TEST(StepPattern::getMappedCount(index) == count);
}

BOOST_AUTO_TEST_CASE(envelopes_of_many_stages) {
    const struct {
        const char* name;
        std::function<void(StageEnvelope&)> change;
        int numSegments, loopStart, loopEnd, point;
        float time, level, curveB;
    } rows[] = {
        {"insert", [](auto& e) { e.insertPoint(2.5f, 0.5f); }, 17, 5, 13, 3, 2.5f, 0.5f, -0.3f},
        {"insert outside", [](auto& e) { e.insertPoint(999, 9); }, 17, 4, 12, 17, 128, 1, -0.3f},
        {"remove", [](auto& e) { e.removePoint(12); }, 15, 4, 11, 12, 13, 0, -0.3f},
        {"remove the first", [](auto& e) { e.removePoint(0); }, 16, 4, 12, 0, 0, 0, -0.3f},
        {"remove most",
         [](auto& e) {
             // These are more rounds than there are points, so removing has to stop by itself when
             // point 0 is left.
             for (int i = 0; i < 99; ++i)
                 e.removePoint(1);
         },
         0, 0, 0, 0, 0, 0, -0.3f},
        {"move with the later ones", [](auto& e) { e.movePoint(4, 6, 1, true); }, 16, 4, 12, 16, 18, 0, -0.3f},
        {"move alone", [](auto& e) { e.movePoint(4, 4.5f, 1, false); }, 16, 4, 12, 5, 5, 0, -0.3f},
        {"space evenly",
         [](auto& e) {
             // The 16 units become 8, and spread over 16 segments that is 0.5 for each, so point 8
             // lies at 4.
             e.stretch(0.5f);
             e.spaceEvenly();
         },
         16, 4, 12, 8, 4, 0, -0.3f},
        {"snap",
         [](auto& e) {
             e.points[3] = {2.6f, 0.3f, 0, 0};
             e.quantise(4, 12);
         },
         16, 4, 12, 3, 2.5f, 0.3333f, 0},
        {"loop to the left", [](auto& e) { e.moveLoopEnd(3.5f, true); }, 16, 4, 4, 0, 0, 0, -0.3f},
        {"loop to the right", [](auto& e) { e.moveLoopStart(7.5f, false); }, 16, 7, 12, 0, 0, 0, -0.3f},
    };
    for (const auto& row : rows) {
        StageEnvelope envelope;
        row.change(envelope);
        BOOST_TEST_CONTEXT(row.name) {
            const StageEnvelope::Point& point = envelope.points[row.point];
            BOOST_TEST(envelope.numSegments == row.numSegments);
            BOOST_TEST(envelope.loopStart == row.loopStart);
            BOOST_TEST(envelope.loopEnd == row.loopEnd);
            BOOST_TEST(isNear(point.time, row.time), point.time);
            BOOST_TEST(isNear(point.level, row.level), point.level);
            BOOST_TEST(isNear(point.curveB, row.curveB), point.curveB);
        }
    }

    // The numbers are those of a cubic Bezier curve. With curveA 1 its inner points are (0, 1) and
    // (1, 0), so at 0.1 x is 0.027 + 0.001 and y is 0.243 + 0.001.
    const struct {
        float curveA, curveB, t, x, y;
    } curves[] = {{0, 0, 0.5f, 0.5f, 0.5f},
                  {1, 0, 0.5f, 0.5f, 0.5f},
                  {1, 0, 0.1f, 0.028f, 0.244f},
                  {-1, 0, 0.1f, 0.244f, 0.028f},
                  {0, 1, 0.5f, 0.875f, 0.125f},
                  {0, -1, 0.5f, 0.125f, 0.875f},
                  {0.5f, -0.5f, 0.5f, 0.3125f, 0.6875f}};
    for (const auto& row : curves) {
        const AM_Vec2 point = SegmentCurve({0, 0}, {1, 1}, row.curveA, row.curveB).at(row.t);
        BOOST_TEST((isNear(point.x, row.x) && isNear(point.y, row.y)),
                   row.curveA << "/" << row.curveB << " at " << row.t << ": " << point.x << " " << point.y);
    }
}

BOOST_AUTO_TEST_CASE(waves_of_points_and_samples) {
    WaveSet waves;
    // Rendering turns the sign and puts points on whole samples: the level 0.5 at a tenth of 256
    // samples is -0.5 at sample 25, and sample 12 has gone 12/25 of the way, to -0.24.
    const auto rendered = waves.renderWave(0);
    for (const auto& [sample, value] : {std::pair{0, 0.f}, {12, -0.24f}, {25, -0.5f}, {230, 0.5f}})
        BOOST_TEST(isNear(rendered[static_cast<size_t>(sample)], value), sample);
    // A single column has to show the peak that 256 columns have at 25, not the 0 with which the
    // wave begins.
    BOOST_TEST(waves.getWaveOverview(0, 1)[0] == waves.getWaveOverview(0, 256)[25]);

    // Half way from the first to the second point, whose neighbours depend on the use
    waves.points.outShapes[0][0] = 1 / 3.f;
    const auto getLevel = [&](WaveCurveUse use) {
        return WaveSegment(waves.getWave(0), 0, WaveMode_ToBottom, use).getLevel(0.5f);
    };
    // A straight line from level 0 to 0.5 would pass 0.25 here, which sampling gives and drawing
    // doesn't.
    BOOST_TEST(isNear(getLevel(WaveCurveUse::Drawing), 0.219f, 0.001f));
    BOOST_TEST(isNear(getLevel(WaveCurveUse::Sampling), 0.25f, 0.001f));

    const struct {
        const char* name;
        std::function<void(WaveSet&)> change;
        int numPoints, wave, point;
        float position, level;
        int selected; // point, -1 none
    } rows[] = {
        {"insert here",
         [](auto& w) {
             w.insertPoint({0.3f, -1});
         },
         5, 0, 2, 0.3f, -1, 2},
        {"insert elsewhere",
         [](auto& w) {
             // A wave that isn't being edited gets the point on its own line, which keeps its
             // shape: 0.3 is half way between 0.1 and 0.5, so the level is 0.25.
             w.insertPoint({0.3f, -1});
         },
         5, 9, 2, 0.3f, 0.25f, 2},
        {"insert behind the end",
         [](auto& w) {
             w.insertPoint({7, 0});
         },
         5, 0, 4, 0.999f, 0, 4},
        {"remove nothing below four", [](auto& w) { w.removePoint(2); }, 4, 0, 2, 0.5f, 0, -1},
        {"remove, and the selection stays",
         [](auto& w) {
             w.insertPoint({0.3f, -1});
             w.removePoint(1);
         },
         4, 3, 1, 0.3f, 0.25f, 1},
        {"move past the next",
         [](auto& w) {
             // 0.1 + 0.5 = 0.6 passes the point at 0.5, so the points change places and the
             // selection goes along to index 2.
             w.selected[1] = true;
             w.moveSelected(0.5f, 0);
         },
         4, 0, 2, 0.6f, 0.5f, 2},
        {"the first moves only up and down",
         [](auto& w) {
             w.selected[0] = true;
             w.moveSelected(0.5f, 3);
         },
         4, 0, 0, 0, 1, 0},
        {"distribute", [](auto& w) { w.distributePoints(); }, 4, 0, 3, 0.75f, -0.5f, -1},
        {"line up",
         [](auto& w) {
             // Point 2 is first pulled off the line between its neighbours, whose middle is 0. The
             // selection is cleared afterwards because the row expects none.
             w.selected[1] = w.selected[2] = w.selected[3] = true;
             w.points.levels[0][2] = 1;
             w.lineUpSelected();
             w.selected = {};
         },
         4, 0, 2, 0.5f, 0, -1},
        {"move a wave",
         [](auto& w) {
             w.points.levels[2][1] = 1;
             w.moveWave(2, 5);
         },
         4, 5, 1, 0.1f, 1, -1},
        {"blend waves",
         [](auto& w) {
             // Wave 2 is a quarter of the way from wave 1 with 0.5 to wave 5 with 0.9.
             w.points.levels[5][1] = 0.9f;
             w.interpolateWaves(5, 1);
         },
         4, 2, 1, 0.1f, 0.6f, -1},
    };
    for (const auto& row : rows) {
        WaveSet set;
        row.change(set);
        const WavePoints wave = set.getWave(row.wave);
        const size_t point = static_cast<size_t>(row.point);
        BOOST_TEST_CONTEXT(row.name) {
            BOOST_TEST(wave.count == row.numPoints);
            BOOST_TEST(isNear(wave.positions[point], row.position), wave.positions[point]);
            BOOST_TEST(isNear(wave.levels[point], row.level), wave.levels[point]);
            // Looks behind the points in use too, where a selection could be left over; -1 matches
            // no index, so then nothing may be selected.
            for (int i = 0; i < k_MaxWavePoints; ++i)
                BOOST_TEST(set.selected[static_cast<size_t>(i)] == (i == row.selected), "selection of point " << i);
        }
    }

    WaveSampleRow& samples = waves.samples[0];
    samples[0] = 1;
    // The wave is a loop, so sample 127 is next to sample 0 and gets its share. The blur ends
    // before sample 3.
    waves.blur();
    BOOST_TEST((samples[0] == 1 && samples[127] > 0.5f && samples[2] > 0.1f && samples[3] == 0));
    samples.fill(0.2f);
    samples[9] = 0.6f;
    // The expected numbers come from taking 0 to 0.6 onto -1 to 1: 2 * 0.2 / 0.6 - 1 = -0.333.
    waves.maximise();
    BOOST_TEST((isNear(samples[9], 1) && isNear(samples[0], -0.333f)));
}

/// What a damaged preset can bring: any number anywhere.
BOOST_AUTO_TEST_CASE(damaged_waves_stay_inside) {
    for (const float position : {7.f, -3.f, k_Nan, 1e30f})
        for (const int numPoints : {-1, 0, 1, 3, 4, 32, 1000000}) {
            WaveSet waves;
            waves.points.numPoints = numPoints;
            // Must come before the calls below, which go through rows of fixed length by this
            // count.
            waves.limitNumPoints();
            for (WavePointRow& row : waves.points.positions)
                row.fill(position);
            waves.selected[1] = true;
            waves.moveSelected(0.1f, 0.1f);
            waves.insertPoint({0.5f, 0});
            waves.removePoint(2);
            for (const WaveMode mode : {WaveMode_Periodic, WaveMode_ToBottom}) {
                waves.mode = mode;
                BOOST_TEST(waves.getWaveOverview(15, 20).size() == 20u);
            }
        }
}
