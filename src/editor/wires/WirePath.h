#pragma once

#include "editor/graphics/Rect.h"

#include <optional>
#include <vector>

/// The curve of a hanging cable, from its upper to its lower end.
using WirePath = std::vector<AM_Vec2>;

WirePath computeWireCurve(AM_Vec2 start, AM_Vec2 end);
AM_Rect getPathBounds(const WirePath& path);
AM_Rect getWireBounds(const WirePath& path); // with the thickness of a wire

/// Points of a path, the last one included.
struct PathRange {
    size_t first, last;
};
/// The part that passes the rectangle, with a point more at each end.
std::optional<PathRange> findPathRangeNearRect(const AM_Rect& rect, const WirePath& path);
