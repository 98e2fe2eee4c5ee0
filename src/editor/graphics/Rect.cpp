/*
 * Computes intersections, unions, alignment, resize handles and bounding boxes of float
 * rectangles. Intersection, union and rounding outwards take the four corners, work on each edge
 * and turn the result back into place and size with fromCorners. Edges belong to a rectangle, so
 * two that only touch still meet, in a rectangle with a width or height of 0. Each operation needs
 * nothing but its arguments and the rectangle itself.
 */
#include "editor/graphics/Rect.h"

#include "foundation/Log.h"

#include <algorithm>
#include <cmath>

float AM_Vec2::length() const {
    return std::sqrt(x * x + y * y);
}

void AM_Rect::setFromPoints(AM_Vec2 a, AM_Vec2 b) {
    *this = {std::min(a.x, b.x), std::min(a.y, b.y), std::fabs(a.x - b.x), std::fabs(a.y - b.y)};
}

void AM_Rect::intersect(const AM_Rect& other) {
    const Corners a = getCorners(), b = other.getCorners();
    if (b.left > a.right || b.right < a.left || b.top > a.bottom || b.bottom < a.top)
        width = height = 0;
    else
        *this = fromCorners(std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                            std::min(a.bottom, b.bottom));
}

AM_Rect AM_Rect::intersection(const AM_Rect& other) const {
    AM_Rect common = *this;
    common.intersect(other);
    return common;
}

// An empty rectangle still counts with its place: {0, 0, 0, 0} united with {10, 10, 5, 5} gives
// {0, 0, 15, 15}. addPoint depends on this, so empty ones must not be skipped here.
void AM_Rect::unite(const AM_Rect& other) {
    const Corners a = getCorners(), b = other.getCorners();
    *this = fromCorners(std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                        std::max(a.bottom, b.bottom));
}

void AM_Rect::addPoint(AM_Vec2 point) {
    unite({point.x, point.y, 0, 0});
}

// The size is rounded apart from the place, so the right edge can move: x 0.5 and width 1.5 become
// 1 and 2, which takes the edge from 2 to 3.
void AM_Rect::round() {
    for (float* member : {&x, &y, &width, &height})
        *member = std::floor(*member + 0.5f);
}

void AM_Rect::roundOut() {
    const Corners edges = getCorners();
    *this = fromCorners(std::floor(edges.left), std::floor(edges.top), std::ceil(edges.right), std::ceil(edges.bottom));
}

static float align(float place, float size, float otherPlace, float otherSize, int code) {
    switch (code) {
    case 1:
        return otherPlace - size;
    case 2:
        return otherPlace;
    case 3:
        return otherPlace + (otherSize - size) / 2;
    case 4:
        return otherPlace + otherSize - size;
    case 5:
        return otherPlace + otherSize;
    default:
        return place;
    }
}

// Code 20 splits into 3 and 2: centred in x, at the other's top in y.
void AM_Rect::alignTo(const AM_Rect& other, int code) {
    x = align(x, width, other.x, other.width, code / 6);
    y = align(y, height, other.y, other.height, code % 6);
}

int AM_Rect::findHandle(AM_Vec2 point) const {
    const bool isLarge = width > 14 && height > 14;
    const float size = isLarge ? 7 : 5, half = isLarge ? 3 : 2;
    // This test must precede the handles, because their squares include their inner edges. When a
    // side is shorter than two handles, the inner rectangle gets a negative size and contains no
    // point.
    if (fromCorners(x + size, y + size, x + width - size, y + height - size).contains(point))
        return -1;
    const float columns[] = {x, x + width / 2 - half, x + width - size};
    const float rows[] = {y, y + height / 2 - half, y + height - size};
    // Where handles of a small rectangle overlap, the first of this order wins.
    static constexpr struct {
        int handle, column, row;
    } handles[] = {{5, 1, 2}, {3, 2, 1}, {7, 0, 1}, {1, 1, 0}, {0, 0, 0}, {2, 2, 0}, {6, 0, 2}, {4, 2, 2}};
    for (const auto& [handle, column, row] : handles)
        if (AM_Rect{columns[column], rows[row], size, size}.contains(point))
            return handle;
    return -1;
}

void AM_Rect::log(const char* label) const {
    AM_STD::debugLog("%s: %f %f %f %f", label, x, y, width, height);
}

AM_Rect getBoundingBox(const AM_Vec2* points, int count) {
    if (count < 2)
        return {};
    AM_Rect box;
    box.setFromPoints(points[0], points[1]);
    AM_Rect::Corners edges = box.getCorners();
    for (const AM_Vec2* point = points + 2; point < points + count; ++point) {
        // Taken as a point, a separator would pull the left and top edges to -10000.
        if (*point == k_PathSeparator)
            continue;
        edges = {std::min(edges.left, point->x), std::min(edges.top, point->y), std::max(edges.right, point->x),
                 std::max(edges.bottom, point->y)};
    }
    return AM_Rect::fromCorners(edges.left, edges.top, edges.right, edges.bottom);
}
