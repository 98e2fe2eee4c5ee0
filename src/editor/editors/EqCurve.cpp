/*
 * Builds the picture of an equaliser response from simple templates. A call of begin lays out a
 * level row of points, then each band adds its offsets on top of what is already there, so bands
 * may be added in any order and overlap by summing. All offsets pass through add, which drops
 * indices outside the row. Shelves and passes are written once for the left side and mirrored by
 * an index function for the right. The lists at the end translate the text of a mode into the
 * filter type of each band.
 */
#include "editor/editors/EqCurve.h"

#include "editor/editors/Limits.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr float k_Pi = std::numbers::pi_v<float>;

/// A sine between -90 and 90 degrees.
static float sine(float u) {
    // The first five terms of the sine series, nested to save multiplications. At 90 degrees the
    // error is about 0.000004; beyond that it grows quickly, so callers must keep within the
    // range.
    const float m = u * u;
    return u * (1 + m * (-1 / 6.f + m * (1 / 120.f + m * (-1 / 5040.f + m * (1 / 362880.f)))));
}

// Rises from 0 at t = 0 to 1 at t = 1, flat at both ends; t = 0.5 gives about 0.15. Values of t
// outside 0 to 1 would leave the range of sine.
static float bell(float t) {
    return 0.5f * (1 + sine(k_Pi * t * t - k_Pi / 2));
}

// Also leads from 0 to 1, but starts more steeply: t = 0.5 gives about 0.37.
static float ease(float t) {
    return 0.5f * (1 + sine(k_Pi * 0.3333333f * (t + 2) * t - k_Pi / 2));
}

static float square(float value) {
    return value * value;
}

void EqCurve::begin(AM_Vec2 first, int numPoints, AM_Vec2 newScale) {
    points.resize(static_cast<size_t>(std::clamp(numPoints, 0, k_MaxPoints)));
    for (AM_Vec2& point : points) {
        // Every point is overwritten, so nothing of an earlier curve remains when the vector is
        // reused.
        point = first;
        first.x += 2;
    }
    scale = newScale;
    length = getCount();
}

void EqCurve::begin(AM_Vec2 first) {
    begin(first, k_NumPoints, {1, 1});
    // Must follow the call above, which sets length to the 101 points. The difference of one also
    // tells addHighPassCurve that the row has its natural size.
    length = k_NumPoints - 1;
}

int EqCurve::limitIndex(float index) const {
    // The result can equal the number of points: good as the end of a loop, but not as an index
    // without the check in add.
    return std::clamp(truncate(index), 0, getCount());
}

void EqCurve::add(int index, float offset) {
    if (index >= 0 && index < getCount())
        points[static_cast<size_t>(index)].y += offset * scale.y;
}

void EqCurve::addPeakCurve(const EqBand& band) {
    // The step is chosen so that t runs through its range within half the width. With 100 steps
    // and width 0 that is 50 points of 0.02 each; with width 50 narrowing is 4, which gives 12
    // points of 0.08.
    const float narrowing = band.width * 0.06f + 1, step = narrowing * 0.02f / scale.x;
    const int centre = limitIndex(band.position);
    const int half = truncate(static_cast<float>(length) * 0.5f / narrowing);
    float t = 1;
    for (int i = centre; i < std::min(centre + half, getCount()); ++i, t -= step)
        add(i, -bell(t) * band.gain);
    const int start = centre - half;
    // If the bell begins left of the row, t skips the hidden part: position 10 at width 0 starts
    // at -40, so index 0 begins with t = 0.8.
    t = start < 0 ? static_cast<float>(-start) * step : 0;
    for (int i = std::max(start, 0); i < centre; ++i, t += step)
        add(i, -bell(t) * band.gain);
}

/// Full gain before the start, then a ramp to nothing.
template <class IndexOf> void EqCurve::addShelf(int start, float gain, float narrowing, IndexOf&& indexOf) {
    // The added 5 keeps the width above zero, as the ramp divides by it.
    const int width = truncate(static_cast<float>(length) * 0.8f * narrowing + 5);
    for (int i = 0; i < start; ++i)
        add(indexOf(i), -gain);
    float t = 1;
    for (int i = start; i < std::min(start + width, getCount()); ++i, t -= 1 / static_cast<float>(width))
        add(indexOf(i), -ease(t) * gain);
}

static float getShelfNarrowing(float width) {
    // Gives 1 for width 0, about 0.44 for 50 and 1/6 for 100.
    return 1 / (square(width * 0.01f) * 5 + 1);
}

void EqCurve::addLowShelfCurve(const EqBand& band) {
    const float narrowing = getShelfNarrowing(band.width);
    // The ramp starts before the position: at 50 with width 0 and 100 steps it starts at 50 - 5 -
    // 15 = 30. With width 100 it starts at 42 and is only 18 points long.
    const int start = limitIndex((band.position - 5) - static_cast<float>(length) * 0.15f * narrowing);
    addShelf(start, band.gain, narrowing, [](int i) { return i; });
}

void EqCurve::addHighShelfCurve(const EqBand& band) {
    const float narrowing = getShelfNarrowing(band.width);
    const int distance = truncate(static_cast<float>(length) * 0.15f * narrowing + band.position + 5);
    // Counts from the right end: position 50 with width 0 gives a distance of 70 and a start of
    // 30, which the mirror turns into index 70.
    addShelf(std::clamp(length - distance, 0, getCount()), band.gain, narrowing,
             [last = getCount() - 1](int i) { return last - i; });
}

/// The pass band, a rise to the cut-off and the fall behind it, which ends at the level line.
template <class IndexOf> void EqCurve::addPass(int cutoff, const EqBand& band, IndexOf&& indexOf) {
    // Negative offsets point upwards. For gain 0 the pass band is 48 units high; the cut-off is 6
    // lower at width 0, level with it at 50 and 18 higher at 100. A gain of -48 flattens the pass
    // band to nothing.
    const float pass = -(band.gain + 48), peak = pass + 6 - 24 * square(band.width * 0.01f);
    const int reach = truncate(0.3f * static_cast<float>(length)) - truncate(0.26f * band.width);
    const int first = std::clamp(cutoff - reach, 0, getCount()), last = std::clamp(cutoff + reach, 0, getCount());
    cutoff = std::clamp(cutoff, 0, getCount());

    const auto addSegment = [&](int from, int to, auto&& shape) {
        if (to - from <= 1)
            return;
        float u = 0;
        for (int i = from; i < to; ++i) {
            // u doesn't advance here, so the shape starts with its first value at the first point
            // that exists.
            if (indexOf(i) >= getCount())
                continue; // there is no point there yet
            add(indexOf(i), shape(u));
            u += 1 / static_cast<float>(to - from);
        }
    };
    for (int i = 0; i < first; ++i)
        add(indexOf(i), pass);
    // The cubic leads from pass, where it is flat, to peak, where it arrives with a slope of -pass
    // / 2. The next segment leaves with the same slope and reaches 0 at u = 1. Changing one
    // without the other puts a kink into the cut-off.
    const float rise = pass - peak, p = -pass / 2 + 2 * rise, q = p + rise;
    addSegment(first, cutoff, [&](float u) { return p * u * u * u - q * u * u + pass; });
    const float slope = -pass / 2;
    addSegment(cutoff, last,
               [&](float u) { return (peak + slope) * u * u * u - 2 * (peak + slope) * u * u + slope * u + peak; });
}

void EqCurve::addLowPassCurve(const EqBand& band) {
    addPass(truncate(band.position), band, [](int i) { return i; });
}

void EqCurve::addHighPassCurve(const EqBand& band) {
    const bool isNatural = length < getCount(); // there the position is truncated, otherwise the distance
    const int cutoff =
        isNatural ? length - truncate(band.position) : truncate(static_cast<float>(length) - band.position);
    addPass(cutoff, band, [this](int i) { return length - i; });
}

void EqCurve::addBandPassCurve(const EqBand& band) {
    const float peak = -(band.gain + 48) - 24 * square(band.width * 0.01f);
    const int position = truncate(band.position);
    const int reach = truncate(0.3f * static_cast<float>(length)) - truncate(0.24f * band.width);
    const int first = std::clamp(position - reach, 0, getCount()), last = std::clamp(position + reach, 0, getCount());
    const int centre = std::clamp(position, 0, getCount());
    const auto addHalf = [&](int from, int to, bool rises) {
        if (to - from <= 1)
            return;
        float u = 0;
        for (int i = from; i < to; ++i, u += 1 / static_cast<float>(to - from)) {
            // Goes smoothly from 0 to 1 with level ends, so the halves meet at the peak without a
            // kink.
            const float part = 3 * u * u - 2 * u * u * u;
            add(i, peak * (rises ? part : 1 - part));
        }
    };
    addHalf(first, centre, true);
    addHalf(centre, last, false);
}

void EqCurve::addFilterCurve(EQFilterType type, const EqBand& band) {
    switch (type) {
    case EQFilterType::Peak:
        return addPeakCurve(band);
    case EQFilterType::BandPass:
        return addBandPassCurve(band);
    case EQFilterType::LowShelf:
        return addLowShelfCurve(band);
    case EQFilterType::LowPass:
        return addLowPassCurve(band);
    case EQFilterType::HighShelf:
        return addHighShelfCurve(band);
    case EQFilterType::HighPass:
        return addHighPassCurve(band);
    }
}

// --- Modes

using enum EQFilterType;
static constexpr EQFilterType k_Peaks[] = {Peak, Peak, Peak, Peak};
static constexpr EQFilterType k_FourBands[] = {LowShelf, Peak, Peak, HighShelf};
static constexpr EQFilterType k_SixBands[] = {LowShelf, Peak, Peak, Peak, Peak, HighShelf};
static constexpr EQFilterType k_Filters[] = {LowPass, BandPass, BandPass, HighPass};
static constexpr EQFilterType k_BandPasses[] = {BandPass, BandPass, BandPass, BandPass};

std::span<const EQFilterType> findFilterTypes(std::string_view modeName) {
    static constexpr struct {
        std::string_view name;
        std::span<const EQFilterType> types;
    } modes[] = {
        {"4 Peaks", k_Peaks},       {"LS-Peak-Peak-HS", k_FourBands}, {"LS-P-P-P-P-HS", k_SixBands},
        {"LP-BP-BP-HP", k_Filters}, {"4 Bandpasses", k_BandPasses},   {"Panned Bandpasses", k_BandPasses},
    };
    // The order within a list is the order of the bands. The spans point to static arrays and stay
    // valid after the return.
    for (const auto& mode : modes)
        if (mode.name == modeName)
            return mode.types;
    return {};
}

bool areFilters(std::span<const EQFilterType> types) {
    return std::any_of(types.begin(), types.end(), [](EQFilterType type) {
        return type == EQFilterType::LowPass || type == EQFilterType::BandPass || type == EQFilterType::HighPass;
    });
}

std::span<const EQFilterType> getFallbackFilterTypes() {
    return k_SixBands;
}
