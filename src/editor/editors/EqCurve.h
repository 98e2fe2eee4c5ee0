#pragma once

#include "editor/graphics/Rect.h"

#include <span>
#include <string_view>
#include <vector>

enum class EQFilterType { Peak, BandPass, LowShelf, LowPass, HighShelf, HighPass };

/// What one band adds to a curve.
struct EqBand {
    float position; // in points
    float gain;     // in units upwards
    float width;    // 0 the widest, 100 the narrowest
};

/// The response of an equaliser as it is drawn: no transfer functions, but a template of its own for each kind of
/// filter, added to a row of points that lie 2 units apart.
class EqCurve {
public:
    static constexpr int k_NumPoints = 101;  // of a curve in its natural size
    static constexpr int k_MaxPoints = 8192; // more than a screen shows

    /// A level line. Bands are as wide as the row is long.
    void begin(AM_Vec2 first, int numPoints, AM_Vec2 scale);
    /// A level line of the natural size, whose bands are measured by its 100 steps.
    void begin(AM_Vec2 first);

    void addPeakCurve(const EqBand& band);
    void addLowShelfCurve(const EqBand& band);
    void addHighShelfCurve(const EqBand& band);
    void addLowPassCurve(const EqBand& band);
    void addHighPassCurve(const EqBand& band);
    void addBandPassCurve(const EqBand& band);
    void addFilterCurve(EQFilterType type, const EqBand& band);

    std::span<AM_Vec2> getPoints() { return points; }
    std::span<const AM_Vec2> getPoints() const { return points; }

private:
    int getCount() const { return static_cast<int>(points.size()); }
    int limitIndex(float index) const;
    void add(int index, float offset);
    template <class IndexOf> void addShelf(int start, float gain, float narrowing, IndexOf&& indexOf);
    template <class IndexOf> void addPass(int cutoff, const EqBand& band, IndexOf&& indexOf);

    std::vector<AM_Vec2> points;
    AM_Vec2 scale = {1, 1};
    int length = 0; // the steps that widths are measured by
};

/// The bands of an equaliser mode, known by the text of its value; empty for others.
std::span<const EQFilterType> findFilterTypes(std::string_view modeName);
/// Filters let parts of the sound through: their curves rise from the bottom edge, not from the middle.
bool areFilters(std::span<const EQFilterType> types);
/// Those of a mode that isn't known.
std::span<const EQFilterType> getFallbackFilterTypes();
