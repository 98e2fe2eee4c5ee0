#pragma once

#include "editor/graphics/Rect.h"
#include "foundation/Vector.h"

#include <vector>

struct AM_Vec3 {
    float x = 0, y = 0, z = 0;

    float length() const;
    constexpr bool operator==(const AM_Vec3&) const = default;
};

constexpr AM_Vec3 operator+(const AM_Vec3& a, const AM_Vec3& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr AM_Vec3 operator-(const AM_Vec3& a, const AM_Vec3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr AM_Vec3 operator*(const AM_Vec3& a, float factor) {
    return {a.x * factor, a.y * factor, a.z * factor};
}

/// Geometry of lines and of the outlines that strokes are filled with. Free of state, for every thread.
namespace AM_VectorMath {

constexpr float dot(AM_Vec2 a, AM_Vec2 b) {
    return a.x * b.x + a.y * b.y;
}
constexpr float dot(const AM_Vec3& a, const AM_Vec3& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr AM_Vec3 cross(const AM_Vec3& a, const AM_Vec3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
AM_Vec2 normalize(AM_Vec2 vector); // not a number without a length
AM_Vec3 normalize(const AM_Vec3& vector);

/// 0 parallel, 1 the segments cross, 2 the lines cross elsewhere. Coincident lines give the middle of the first.
int getLineIntersection(AM_Vec2 p1, AM_Vec2 p2, AM_Vec2 p3, AM_Vec2 p4, AM_Vec2& crossing);

/// The polygon that a line of twice the half width covers: mitred joins, bevels at sharp turns, butt ends. A line that
/// ends where it begins gives an outer and an inner ring with k_PathSeparator between them.
void strokeOutline(const AM_Vec2* points, int count, float halfWidth, std::vector<AM_Vec2>& outline);

/// The polygon at a distance around a line, with round ends: 2 * count + 6 points. `outlineCount` holds the room in
/// `outline` and gets the number of points, 0 when they don't fit.
void outLinePath(const AM_Vec2* points, int count, float offset, AM_Vec2* outline, int& outlineCount);

/// From the segment's nearest point to the point.
void getShortestVecFromPointToLine(AM_Vec2 point, AM_Vec2 start, AM_Vec2 end, AM_Vec2& vector);

/// The one or two segments that meet at the nearest point of a path, as up to 4 points. That point ends each of two and
/// begins a single one.
void getClosestPathSegmentPoints(AM_Vec2 point, const AM_Vec2* path, int count, AM_Vec2* segments, int& segmentCount);

/// To the infinite line through both points.
float distancePointToLine3D(const AM_Vec3& point, const AM_Vec3& start, const AM_Vec3& end, AM_Vec3* foot = nullptr);

/// Drops points that are closer than the minimum step to the one before or hardly leave the straight line, in place.
/// Returns how many are left.
int simplifyPath(AM_Vec2* points, int count, float minimumStep, float minimumDeviation);

/// Where four edges meet a horizontal line: the bits of the lanes that do, and their x; that of the others is 0.
inline int vf_scanLineIntersection(VF x1, VF y1, VF x2, VF y2, VF scanLine, VF& outX) {
    const VF hits = vf_and(vf_cmpLe((y2 - scanLine) * (y1 - scanLine), vf_zero), vf_cmpNeq(y1, y2));
    outX = vf_and(x1 + (scanLine - y1) * (x2 - x1) / (y2 - y1), hits);
    return _mm_movemask_ps(hits);
}

} // namespace AM_VectorMath
