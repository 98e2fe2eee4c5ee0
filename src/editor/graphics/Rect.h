#pragma once

/// A point or a vector of the drawing plane: y grows downwards.
struct AM_Vec2 {
    float x, y;

    float length() const;
    constexpr bool operator==(const AM_Vec2&) const = default;
};
using AM_Point = AM_Vec2;

constexpr AM_Vec2 operator+(AM_Vec2 a, AM_Vec2 b) {
    return {a.x + b.x, a.y + b.y};
}
constexpr AM_Vec2 operator-(AM_Vec2 a, AM_Vec2 b) {
    return {a.x - b.x, a.y - b.y};
}
constexpr AM_Vec2 operator*(AM_Vec2 a, float factor) {
    return {a.x * factor, a.y * factor};
}

/// A rectangle in GUI units. Without a width or height above 0 it is empty.
struct AM_Rect {
    float x = 0, y = 0, width = 0, height = 0;

    struct Corners {
        float left, top, right, bottom;
    };
    constexpr Corners getCorners() const { return {x, y, x + width, y + height}; }
    static constexpr AM_Rect fromCorners(float left, float top, float right, float bottom) {
        return {left, top, right - left, bottom - top};
    }
    void setFromPoints(AM_Vec2 a, AM_Vec2 b);
    constexpr AM_Vec2 getCentre() const { return {x + width / 2, y + height / 2}; }
    constexpr bool isEmpty() const { return !(width > 0 && height > 0); }
    constexpr bool contains(AM_Vec2 point) const { // the edges count
        return point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;
    }
    constexpr bool touches(const AM_Rect& other) const { // the same
        return other.x <= x + width && other.x + other.width >= x && other.y <= y + height &&
               other.y + other.height >= y;
    }
    constexpr bool operator==(const AM_Rect&) const = default;

    /// What both have in common; without a common point it keeps its place and becomes empty.
    void intersect(const AM_Rect& other);
    AM_Rect intersection(const AM_Rect& other) const;
    void unite(const AM_Rect& other);
    void addPoint(AM_Vec2 point);
    void round();    // every member to the nearest whole number
    void roundOut(); // every edge outwards

    /// Moves it beside or into another one. code / 6 is for x, code % 6 for y: 0 stays, 1 before the other, 2 at its
    /// beginning, 3 centred, 4 at its end, 5 behind it.
    void alignTo(const AM_Rect& other, int code);

    /// The resize handle under the point, clockwise from 0 in the top left corner, or -1.
    int findHandle(AM_Vec2 point) const;

    void log(const char* label) const;
};

/// Ends one outline of a polygon and begins the next.
inline constexpr AM_Vec2 k_PathSeparator = {-10000, -10000};

/// The smallest rectangle around the points, separators left out from the third one on; empty for fewer than two.
AM_Rect getBoundingBox(const AM_Vec2* points, int count);
