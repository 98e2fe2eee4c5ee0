/*
 * Edits a set of waves, each held both as points with bent curves between them and as plain
 * samples. The mode decides which of the two forms moving, copying, interpolating and rendering
 * use. All waves share one number of points, so inserting or removing changes each of them, while
 * moving, bending and shaping points touch only the current wave. Point 0 stays first, and no
 * selection flag may remain set behind the last point, because several methods go through the
 * whole array of flags.
 */
#include "editor/editors/WaveSet.h"

#include "editor/editors/Limits.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>

/// Calls it with each of the four tables of the block.
template <class Function> static void forEachTable(WavePointBlock& block, Function&& function) {
    for (auto* const table : {&block.positions, &block.levels, &block.inShapes, &block.outShapes})
        function(*table);
}

static float mix(float a, float b, float part) {
    return a + (b - a) * part;
}

// --- Curves

WavePoints WavePoints::blend(const WavePoints& a, const WavePoints& b, float part) {
    WavePoints result = a;
    for (const auto row : {&WavePoints::positions, &WavePoints::levels, &WavePoints::inShapes, &WavePoints::outShapes})
        std::transform((a.*row).begin(), (a.*row).end(), (b.*row).begin(), (result.*row).begin(),
                       [part](float x, float y) { return mix(x, y, part); });
    return result;
}

// Gathers the segment from point index to the next one with its outer neighbours, which getLevel
// needs for the slopes. The segment behind the last point closes the wave at position 1.
WaveSegment::WaveSegment(const WavePoints& wave, int index, WaveMode mode, WaveCurveUse use) {
    const int last = wave.count - 1, next = index + 1;
    const bool isPeriodic = mode == WaveMode_Periodic, closes = next > last;
    const auto level = [&](int point) { return wave.levels[static_cast<size_t>(point)]; };
    const float bottom = use == WaveCurveUse::Inserting ? 0.f : 1.f;
    // A periodic wave closes at the level of its first point; other modes go to a fixed level that
    // depends on the use.
    const float closing = isPeriodic ? level(0) : bottom;

    start = wave.positions[static_cast<size_t>(index)];
    end = closes ? 1 : wave.positions[static_cast<size_t>(next)];
    outShape = wave.outShapes[static_cast<size_t>(index)];
    // The closing segment arrives with the shape of point 0, as that is where the wave begins
    // again.
    inShape = wave.inShapes[static_cast<size_t>(closes ? 0 : next)];

    levels[1] = level(index);
    // The four levels are those before, at the start, at the end and after.
    levels[2] = closes ? closing : level(next);
    if (index > 0)
        levels[0] = level(index - 1);
    else
        levels[0] = isPeriodic || use == WaveCurveUse::Sampling ? level(last) : level(0);
    if (next < last)
        levels[3] = level(next + 1);
    else if (!closes || !isPeriodic)
        levels[3] = closing;
    else
        levels[3] = use == WaveCurveUse::Sampling ? 0 : level(std::min(1, last));
}

// Cubic Hermite interpolation: t = 0 gives from and t = 1 gives to, whatever the shapes are. With
// both shapes 0 the slopes equal to - from and the line is straight. With 1/3 the leaving slope
// becomes (to - before) / 2 and the arriving one (after - from) / 2, so neighbouring segments that
// share these levels join smoothly when they are equally long.
float WaveSegment::getLevel(float t) const {
    const auto [before, from, to, after] = levels;
    const float leaving = (to - from) - 1.5f * outShape * (before - 2 * from + to);
    const float arriving = (to - from) + 1.5f * inShape * (after - 2 * to + from);
    const float t2 = t * t, t3 = t2 * t;
    return from * (2 * t3 - 3 * t2 + 1) + leaving * (t3 - 2 * t2 + t) + to * (3 * t2 - 2 * t3) + arriving * (t3 - t2);
}

// --- Waves

WaveSet::WaveSet() : points{} {
    points.numPoints = 4;
    points.positions.fill({0, 0.1f, 0.5f, 0.9f});
    points.levels.fill({0, 0.5f, 0, -0.5f});
}

void WaveSet::limitNumPoints() {
    points.numPoints = std::clamp(points.numPoints, 1, k_MaxWavePoints);
    // Clears the flags of points that no longer exist; bendSelected and getNumSelected would count
    // them otherwise.
    std::fill(selected.begin() + points.numPoints, selected.end(), false);
}

WavePoints WaveSet::getWave(int wave) const {
    const size_t i = static_cast<size_t>(wave);
    return {points.positions[i], points.levels[i], points.inShapes[i], points.outShapes[i], points.numPoints};
}

void WaveSet::moveWave(int from, int to) {
    const auto move = [&](auto& rows) {
        // The waves in between close the gap and keep their order. From 2 to 5, waves 3, 4 and 5
        // become 2, 3 and 4, and the old wave 2 lands at 5. Equal places change nothing.
        if (from < to)
            std::rotate(rows.begin() + from, rows.begin() + from + 1, rows.begin() + to + 1);
        else
            std::rotate(rows.begin() + to, rows.begin() + from, rows.begin() + from + 1);
    };
    if (mode == WaveMode_Samples)
        move(samples);
    else
        forEachTable(points, move);
}

void WaveSet::copyWave(int from, int to) {
    const auto copy = [&](auto& rows) { rows[static_cast<size_t>(to)] = rows[static_cast<size_t>(from)]; };
    if (mode == WaveMode_Samples)
        copy(samples);
    else
        forEachTable(points, copy);
}

void WaveSet::interpolateWaves(int a, int b) {
    // The two waves can come in either order and stay unchanged. Between 2 and 6, wave 3 takes a
    // quarter of the way; neighbours have nothing between them.
    const int first = std::min(a, b), last = std::max(a, b);
    const auto interpolate = [&](auto& rows) {
        const auto &from = rows[static_cast<size_t>(first)], &to = rows[static_cast<size_t>(last)];
        for (int wave = first + 1; wave < last; ++wave) {
            const float part = static_cast<float>(wave - first) / static_cast<float>(last - first);
            for (size_t i = 0; i < from.size(); ++i)
                rows[static_cast<size_t>(wave)][i] = mix(from[i], to[i], part);
        }
    };
    if (mode == WaveMode_Samples)
        interpolate(samples);
    else
        forEachTable(points, interpolate);
}

std::array<float, 256> WaveSet::renderWave(int wave) const {
    std::array<float, 256> rendered{};
    if (mode == WaveMode_Samples) {
        for (size_t i = 0; i < rendered.size(); ++i)
            rendered[i] = samples[static_cast<size_t>(wave)][i * 127 / 256];
        return rendered;
    }
    const WavePoints curve = getWave(wave);
    int start = 0;
    for (int i = 0; i < curve.count; ++i) {
        const WaveSegment segment(curve, i, mode, WaveCurveUse::Sampling);
        // An end is never before its start, so positions out of order give an empty segment and
        // not a step back. The last segment fills up to 256. An end at 0.1 gives 25, so samples 0
        // to 24 belong to it.
        const int end = i == curve.count - 1 ? 256 : std::clamp(truncate(256 * segment.end), start, 256);
        // An empty segment skips the loop and with it the division by 0.
        for (int sample = start; sample < end; ++sample)
            rendered[static_cast<size_t>(sample)] =
                -segment.getLevel(static_cast<float>(sample - start) / static_cast<float>(end - start));
        start = end;
    }
    return rendered;
}

std::vector<float> WaveSet::getWaveOverview(int wave, int count) const {
    const std::array<float, 256> rendered = renderWave(wave);
    // Limited so that each peak covers at least one sample.
    std::vector<float> peaks(static_cast<size_t>(std::clamp(count, 1, 256)));
    const float length = 256 / static_cast<float>(peaks.size());
    size_t sample = 0;
    float sum = 0;
    for (float& peak : peaks) {
        // Adding up a broken length spreads the remainder: 100 peaks of 2.56 samples end at 2, 5,
        // 7 and so on. The limit below guards against rounding past the end.
        sum += length;
        for (const size_t end = std::min(static_cast<size_t>(sum), rendered.size()); sample < end; ++sample)
            if (std::fabs(rendered[sample]) > std::fabs(peak))
                peak = rendered[sample];
    }
    return peaks;
}

// --- Points

int WaveSet::getNumSelected() const {
    return static_cast<int>(std::count(selected.begin(), selected.end(), true));
}

// Exchanges all that belongs to two points of the current wave, their selection included.
void WaveSet::swapPoints(int a, int b) {
    forEachTable(points, [&](auto& rows) {
        WavePointRow& row = rows[static_cast<size_t>(current)];
        std::swap(row[static_cast<size_t>(a)], row[static_cast<size_t>(b)]);
    });
    std::swap(selected[static_cast<size_t>(a)], selected[static_cast<size_t>(b)]);
}

void WaveSet::insertPoint(AM_Vec2 place) {
    if (points.numPoints >= k_MaxWavePoints)
        return;
    // Places outside are brought just inside the ends.
    const float position = place.x > 1 ? 0.999f : place.x < 0 ? 0.001f : place.x;
    selected = {};
    for (int wave = 0; wave < k_NumWaves; ++wave) {
        const WavePoints old = getWave(wave);
        // Each wave has its own positions, so the index can differ from wave to wave. With 0, 0.1,
        // 0.5 and 0.9, a position of 0.3 goes to index 2. It never goes below 1.
        int index = old.count;
        while (index > 1 && position < old.positions[static_cast<size_t>(index - 1)])
            --index;
        float level = place.y;
        // Only the current wave gets the level of the pointer. The others take it from their own
        // curve at this position, so the new point lies on it; if it lies before their first
        // point, the given level remains.
        if (wave == current)
            selected[static_cast<size_t>(index)] = true;
        else if (const WaveSegment split(old, index - 1, mode, WaveCurveUse::Inserting); position >= split.start)
            level =
                split.getLevel(split.end == split.start ? 0.5f : (position - split.start) / (split.end - split.start));
        const auto insert = [&](auto& rows, float value) {
            WavePointRow& row = rows[static_cast<size_t>(wave)];
            std::copy_backward(row.begin() + index, row.begin() + old.count, row.begin() + old.count + 1);
            row[static_cast<size_t>(index)] = value;
        };
        insert(points.positions, position);
        insert(points.levels, level);
        insert(points.inShapes, 0);
        insert(points.outShapes, 0);
    }
    // Comes after the loop, since getWave reads the old number for every wave.
    ++points.numPoints;
}

void WaveSet::removePoint(int index) {
    if (index < 1 || index >= points.numPoints || points.numPoints <= k_MinPoints)
        return;
    const auto toEnd = [&](auto& row) {
        // Brings the removed entry to the last place, which the smaller number then hides. It
        // reads numPoints, so the number may only go down after all tables are done.
        std::rotate(row.begin() + index, row.begin() + index + 1, row.begin() + points.numPoints);
    };
    // Cleared first, so that no set flag ends up behind the last point.
    selected[static_cast<size_t>(index)] = false;
    toEnd(selected);
    forEachTable(points, [&](auto& rows) { std::for_each(rows.begin(), rows.end(), toEnd); });
    --points.numPoints;
}

void WaveSet::moveSelected(float distance, float levelDistance) {
    WavePointRow& positions = points.positions[static_cast<size_t>(current)];
    WavePointRow& levels = points.levels[static_cast<size_t>(current)];
    // Points that pass others change their places, so those that wait are marked like the selection.
    std::array<bool, k_MaxWavePoints> waiting = selected;
    // The mark has to travel with its point, or a point would be moved twice and another not at
    // all.
    const auto pass = [&](int a, int b) {
        swapPoints(a, b);
        std::swap(waiting[static_cast<size_t>(a)], waiting[static_cast<size_t>(b)]);
    };
    // Searches from the beginning every time, because passing can carry a waiting point to a lower
    // index. Each round clears one mark, so it ends.
    for (auto next = waiting.begin(); (next = std::find(waiting.begin(), waiting.end(), true)) != waiting.end();) {
        *next = false;
        int index = static_cast<int>(next - waiting.begin());
        float& level = levels[static_cast<size_t>(index)];
        level = limit(level + levelDistance, -1, 1);
        // Point 0 changes its level but keeps its position and place.
        if (index == 0)
            continue;
        float& position = positions[static_cast<size_t>(index)];
        // A copy, because the swaps below put another point's value where position refers to.
        const float moved = limit(position + distance, 0, 1);
        position = moved;
        // With 0.2 and 0.3 both selected and a distance of 0.2, the first goes to 0.4 and passes
        // the second, which then goes to 0.5 and passes back, so their order is kept.
        for (; distance > 0 && index + 1 < points.numPoints && moved > positions[static_cast<size_t>(index + 1)];
             ++index)
            pass(index, index + 1);
        // Stops at 1, so no point gets in front of point 0.
        for (; distance < 0 && index > 1 && moved < positions[static_cast<size_t>(index - 1)]; --index)
            pass(index, index - 1);
    }
}

void WaveSet::bendSelected(float inDistance, float outDistance) {
    for (size_t i = 0; i < selected.size(); ++i) {
        if (!selected[i])
            continue;
        float& in = points.inShapes[static_cast<size_t>(current)][i];
        float& out = points.outShapes[static_cast<size_t>(current)][i];
        in = limit(in + inDistance, -1, 1);
        out = limit(out + outDistance, -1, 1);
    }
}

void WaveSet::setShapes(float shape) {
    // Without a selection the whole row is set, including the entries behind the last point.
    const bool isForAll = getNumSelected() == 0;
    for (size_t i = 0; i < selected.size(); ++i)
        if (isForAll || selected[i])
            points.inShapes[static_cast<size_t>(current)][i] = points.outShapes[static_cast<size_t>(current)][i] =
                shape;
}

void WaveSet::distributePoints() {
    // Divides by the number of points, not by one less, so the gap to the end of the wave is as
    // wide as the others: 4 points stand at 0.25, 0.5 and 0.75 behind point 0.
    for (int i = 1; i < points.numPoints; ++i)
        points.positions[static_cast<size_t>(current)][static_cast<size_t>(i)] =
            static_cast<float>(i) / static_cast<float>(points.numPoints);
}

void WaveSet::flatten() {
    WavePointRow& levels = points.levels[static_cast<size_t>(current)];
    // Takes the level of point 0 for every point, whatever is selected.
    std::fill_n(levels.begin(), points.numPoints, levels[0]);
}

void WaveSet::lineUpSelected() {
    const auto first = std::find(selected.begin(), selected.end(), true);
    if (first == selected.end()) {
        AM_STD::debugLog("damn, havn't found selected start...\n");
        return;
    }
    const size_t start = static_cast<size_t>(first - selected.begin());
    size_t end = selected.size() - 1;
    // Needs no lower limit, as the search above has found a selected point.
    while (!selected[end])
        --end;
    const WavePointRow& positions = points.positions[static_cast<size_t>(current)];
    WavePointRow& levels = points.levels[static_cast<size_t>(current)];
    // A line that begins at point 0 is level; others rise to the last selected point.
    const float span = positions[end] - positions[start], rise = start == 0 ? 0 : levels[end] - levels[start];
    for (size_t i = start + 1; i <= end; ++i)
        if (selected[i])
            levels[i] =
                limit(levels[start] + (positions[i] - positions[start]) * rise / (span == 0 ? 1e-9f : span), -1, 1);
}

// --- Samples

void WaveSet::fillBetween(int from, int to) {
    WaveSampleRow& row = samples[static_cast<size_t>(current)];
    const float first = row[static_cast<size_t>(from)], last = row[static_cast<size_t>(to)];
    // Both ends stay, and neighbours or equal indices skip the loop, so nothing divides by 0. From
    // 6 down to 2 the two differences are both negative and their quotient is still positive.
    for (int i = std::min(from, to) + 1; i < std::max(from, to); ++i)
        row[static_cast<size_t>(i)] = mix(first, last, static_cast<float>(i - from) / static_cast<float>(to - from));
}

static float getPeak(const WaveSampleRow& row) {
    float peak = 0;
    for (const float sample : row)
        peak = std::max(peak, std::fabs(sample));
    return peak;
}

/// Twice over the wave, which goes round, and back to its loudness.
void WaveSet::filter(float side, float centre) {
    WaveSampleRow& row = samples[static_cast<size_t>(current)];
    const float before = getPeak(row);
    for (int pass = 0; pass < 2; ++pass) {
        // Each pass reads a copy, or a sample would mix with neighbours that are already filtered.
        const WaveSampleRow old = row;
        for (size_t i = 0; i < row.size(); ++i)
            row[i] = side * old[(i + row.size() - 1) % row.size()] + centre * old[i] + side * old[(i + 1) % row.size()];
    }
    // A wave that has become silent can't be scaled back.
    if (const float after = getPeak(row); after > 0)
        for (float& sample : row)
            sample *= before / after;
}

void WaveSet::maximise() {
    WaveSampleRow& row = samples[static_cast<size_t>(current)];
    // 0 always counts as part of the range. Samples from 0.2 to 0.5 are therefore scaled from 0 to
    // 0.5 and become -0.2 to 1.
    const float highest = std::max(*std::max_element(row.begin(), row.end()), 0.f);
    const float lowest = std::min(*std::min_element(row.begin(), row.end()), 0.f);
    // Only a silent wave has no range here, and it stays silent.
    if (highest > lowest)
        for (float& sample : row)
            sample = (sample - (highest + lowest) / 2) * 2 / (highest - lowest);
}
