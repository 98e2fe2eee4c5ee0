/*
 * Computes the curve of a hanging wire and answers where it lies: its bounds, with or without the
 * thickness, and the part near a rectangle. The functions keep no state, and all work on the
 * points that computeWireCurve() returns.
 */
#include "editor/wires/WirePath.h"

#include "editor/graphics/VectorMath.h"

#include <algorithm>
#include <cmath>

// GUI units
static constexpr float k_Sag = 60;          // how far a long wire hangs below its lower end
static constexpr float k_Near = 20;         // of a rectangle
static constexpr float k_WireThickness = 8; // what a wire paints beside its path

// A quadratic Bezier curve that runs from the upper end to the lower one, whichever is the start,
// so front() is the higher point.
WirePath computeWireCurve(AM_Vec2 start, AM_Vec2 end) {
    static constexpr float k_MinPoints = 16, k_MaxPoints = 64;
    const AM_Vec2 upper = start.y < end.y ? start : end, lower = start.y < end.y ? end : start;
    const float distance = (lower - upper).length();
    // A distance of 300 gives 30 points and 29 steps; one of 50 gets the minimum, 16 points. The
    // whole number makes the last t exactly 1.
    const float steps = std::trunc(std::min(std::max(k_MinPoints, distance * 0.1f), k_MaxPoints)) - 1;
    // From (0, 0) to (30, 40) the distance is 50 and the control point (15, 50); over ten times
    // that span, the sag limits it to 400 + 60.
    const AM_Vec2 middle = {(upper.x + lower.x) / 2, std::min(upper.y + distance, lower.y + k_Sag)};

    WirePath path;
    for (float i = 0; i <= steps; ++i) {
        const float t = i / steps;
        const AM_Vec2 first = upper + (middle - upper) * t, second = middle + (lower - middle) * t;
        path.push_back(upper.x == lower.x ? upper + (lower - upper) * t : first + (second - first) * t);
    }
    // The points are thinned out in place, and the resize drops what lies behind those kept.
    path.resize(
        static_cast<size_t>(AM_VectorMath::simplifyPath(path.data(), static_cast<int>(path.size()), 0.5f, 0.2f)));
    return path;
}

AM_Rect getPathBounds(const WirePath& path) {
    if (path.empty())
        return {};
    const auto [left, right] =
        std::minmax_element(path.begin(), path.end(), [](auto& a, auto& b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(path.begin(), path.end(), [](auto& a, auto& b) { return a.y < b.y; });
    return {std::floor(left->x), std::floor(top->y), std::ceil(right->x - left->x), std::ceil(bottom->y - top->y)};
}

// Callers test for an empty path first, for which this would still give a box of 16 by 16.
AM_Rect getWireBounds(const WirePath& path) {
    const AM_Rect box = getPathBounds(path);
    return {box.x - k_WireThickness, box.y - k_WireThickness, box.width + 2 * k_WireThickness,
            box.height + 2 * k_WireThickness};
}

std::optional<PathRange> findPathRangeNearRect(const AM_Rect& rect, const WirePath& path) {
    const AM_Rect area{rect.x - k_Near, rect.y - k_Near, rect.width + 2 * k_Near, rect.height + 2 * k_Near};
    std::optional<PathRange> range;
    for (size_t i = 0; i + 1 < path.size(); ++i) {
        AM_Rect segment;
        segment.setFromPoints(path[i], path[i + 1]);
        if (!segment.touches(area))
            continue;
        // Begins one point early: if segments 3 to 5 of a path are near, the range is 2 to 6.
        // Segments between two near ones are included even if far away.
        if (!range)
            range = {i > 0 ? i - 1 : 0, i};
        range->last = std::min(i + 1, path.size() - 1);
    }
    return range;
}
