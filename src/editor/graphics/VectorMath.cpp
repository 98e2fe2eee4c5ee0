/*
 * Turns paths of points into polygons that can be filled, and measures and thins such paths. Both
 * outline functions step from one distinct point to the next with skipEqual, because direction
 * divides by a length that equal points don't have. strokeOutline gathers its two sides in
 * OutlineSides and asks getLineIntersection where the shifted edges of a corner meet, while
 * outLinePath writes a count known beforehand into the caller's array.
 */
#include "editor/graphics/VectorMath.h"

#include "foundation/Log.h"

#include <algorithm>
#include <cmath>
#include <limits>

float AM_Vec3::length() const {
    return std::sqrt(x * x + y * y + z * z);
}

namespace AM_VectorMath {

AM_Vec2 normalize(AM_Vec2 vector) {
    const float length = vector.length();
    return {vector.x / length, vector.y / length};
}

AM_Vec3 normalize(const AM_Vec3& vector) {
    const float length = vector.length();
    return {vector.x / length, vector.y / length, vector.z / length};
}

static AM_Vec2 direction(AM_Vec2 from, AM_Vec2 to) {
    return normalize(to - from);
}

static AM_Vec2 leftOf(AM_Vec2 vector) {
    return {-vector.y, vector.x};
}

// Solves p1 + a * partA = p3 + b * partB. For (0, 0)-(2, 0) and (1, -1)-(1, 1) the denominator is
// 4 and both numerators are 2, so both parts are 0.5, the crossing is (1, 0) and the result 1.
int getLineIntersection(AM_Vec2 p1, AM_Vec2 p2, AM_Vec2 p3, AM_Vec2 p4, AM_Vec2& crossing) {
    constexpr float tiny = 1e-5f;
    const AM_Vec2 a = p2 - p1, b = p4 - p3, between = p1 - p3;
    const float denominator = b.y * a.x - b.x * a.y;
    const float numeratorA = b.x * between.y - b.y * between.x, numeratorB = a.x * between.y - a.y * between.x;
    if (std::fabs(denominator) < tiny) {
        const bool coincide = std::fabs(numeratorA) < tiny && std::fabs(numeratorB) < tiny;
        crossing = coincide ? (p1 + p2) * 0.5f : AM_Vec2{0, 0};
        return 0;
    }
    const float partA = numeratorA / denominator, partB = numeratorB / denominator;
    crossing = p1 + a * partA;
    return partA >= 0 && partA <= 1 && partB >= 0 && partB <= 1 ? 1 : 2;
}

/// The next index whose point differs from the one at `index`, or `count`.
static int skipEqual(const AM_Vec2* points, int count, int index) {
    int next = index + 1;
    while (next < count && points[next] == points[index])
        ++next;
    return next;
}

namespace {

/// Both sides of a stroke in one buffer: the left one grows from its beginning, the right one from its end.
class OutlineSides {
public:
    OutlineSides(std::vector<AM_Vec2>& points, size_t capacity) : points(points), back(capacity) {
        points.resize(capacity);
    }

    void addLeft(AM_Vec2 point) { points[front++] = point; }
    void addRight(AM_Vec2 point) { points[--back] = point; }
    bool isEmpty() const { return front == 0 || back == points.size(); }
    AM_Vec2 getFirstLeft() const { return points.front(); }
    AM_Vec2 getFirstRight() const { return points.back(); }

    /// Puts the right side, now running backwards, behind the left one.
    void join() {
        // The target lies before the source, so a forward copy works even where the two overlap.
        const auto end = std::copy(points.begin() + static_cast<ptrdiff_t>(back), points.end(),
                                   points.begin() + static_cast<ptrdiff_t>(front));
        points.erase(end, points.end());
    }

private:
    std::vector<AM_Vec2>& points;
    size_t front = 0, back;
};

} // namespace

// An open line becomes one polygon, out along the left side and back along the right: (0, 0)-(10,
// 0) with half width 1 gives (0, 1), (10, 1), (10, -1), (0, -1). Without two different points the
// outline stays empty.
void strokeOutline(const AM_Vec2* points, int count, float halfWidth, std::vector<AM_Vec2>& outline) {
    outline.clear();
    const int second = count > 0 ? skipEqual(points, count, 0) : count;
    if (second >= count)
        return;
    const AM_Vec2 first = points[0], last = points[count - 1];
    // A ring has at least three corners; a line there and back again is a line.
    int third = skipEqual(points, count, second);
    // For A, B, C, A the steps reach 1, 2 and 3, all below the count of 4: a ring. For A, B, A the
    // last step reaches the count, so A to B is stroked as an open line.
    const bool closed = first == last && third < count && skipEqual(points, count, third) < count;
    if (first == last && !closed) {
        const AM_Vec2 line[] = {first, points[second]};
        return strokeOutline(line, 2, halfWidth, outline);
    }

    const auto normalOf = [halfWidth](AM_Vec2 from, AM_Vec2 to) { return leftOf(direction(from, to)) * halfWidth; };
    // The add methods check no bounds, so this must suffice: a corner adds at most three points to
    // each side, and the 8 cover the ends or the closing of a ring.
    OutlineSides sides(outline, static_cast<size_t>(count) * 6 + 8);
    AM_Vec2 previous = first, normal = normalOf(first, points[second]);
    if (!closed) {
        sides.addLeft(first + normal);
        sides.addRight(first - normal);
    }

    const auto join = [&](AM_Vec2 corner, AM_Vec2 next) {
        const AM_Vec2 before = normalOf(previous, corner), after = normalOf(corner, next);
        const AM_Vec2 turn = after - before;
        // For a turn by the angle t the square is 2 * halfWidth² * (1 - cos t), which passes the
        // limit beyond 120 degrees. At half width 2 a right angle gives 8 against 12 and keeps its
        // mitre.
        const bool isSharp = dot(turn, turn) - 3 * halfWidth * halfWidth > 0;
        const auto joinSide = [&](AM_Vec2 a, AM_Vec2 b, const auto& add) {
            AM_Vec2 mitre;
            const int kind = getLineIntersection(previous + a, corner + a, corner + b, next + b, mitre);
            // The tip of a sharp mitre would run far out, so the middle one of three points stays
            // halfWidth from the corner. Where the shifted segments themselves cross, that
            // crossing is used even at a sharp turn.
            if (kind == 2 && isSharp) {
                add(corner + a);
                add(corner + direction(corner, mitre) * halfWidth);
                add(corner + b);
            } else if (kind != 0) {
                add(mitre);
            }
            return kind != 0;
        };
        joinSide(before, after, [&](AM_Vec2 point) { sides.addLeft(point); });
        if (joinSide(before * -1, after * -1, [&](AM_Vec2 point) { sides.addRight(point); })) {
            // Both sides compare the same two directions, so the right one answers for both. At
            // parallel edges the corner is left out and previous stays, which makes a straight run
            // of points one edge.
            previous = corner;
            normal = after;
        }
    };
    int corner = second;
    for (int next; (next = skipEqual(points, count, corner)) < count; corner = next)
        join(points[corner], points[next]);
    if (closed)
        join(last, points[second]);

    if (!closed) {
        sides.addLeft(last + normal);
        sides.addRight(last - normal);
    } else if (sides.isEmpty()) { // all points lie on one line
        outline.clear();
        return;
    } else {
        const AM_Vec2 firstRight = sides.getFirstRight();
        // Each ring ends with a copy of its first point. The right side is read from its last
        // added point on, so this copy of its first one comes right after the separator.
        sides.addLeft(sides.getFirstLeft());
        sides.addLeft(k_PathSeparator);
        sides.addRight(firstRight);
    }
    sides.join();
}

// Fills the array from both ends: left goes up, right comes down, and the five points of the far
// end close the gap. The near end has five too and each point between has two, so 2 distinct
// points give 10 and 3 give 12.
void outLinePath(const AM_Vec2* points, int count, float offset, AM_Vec2* outline, int& outlineCount) {
    const int capacity = outlineCount;
    outlineCount = 0;
    int distinct = 0;
    for (int i = 0; i < count; i = skipEqual(points, count, i))
        ++distinct;
    if (distinct < 2)
        return;
    if (capacity < 2 * distinct + 6) {
        AM_STD::debugLog("too many points in outline path!");
        return;
    }
    outlineCount = 2 * distinct + 6;

    const AM_Vec2 first = points[0], last = points[count - 1];
    const AM_Vec2 along = direction(first, points[skipEqual(points, count, 0)]), side = leftOf(along);
    constexpr float diagonal = 0.707106781f;
    AM_Vec2 *left = outline, *right = outline + outlineCount;
    *left++ = first - along * offset;
    *left++ = first + (side - along) * (diagonal * offset);
    *left++ = first + side * offset;
    *--right = first - (along + side) * (diagonal * offset);
    *--right = first - side * offset;

    AM_Vec2 previous = first;
    int index = skipEqual(points, count, 0);
    for (int next; (next = skipEqual(points, count, index)) < count; index = next) {
        // The normal of the chord from the point before to the one after: a bend needs just one
        // point on each side.
        const AM_Vec2 point = points[index], away = leftOf(direction(previous, points[next])) * offset;
        *left++ = point + away;
        *--right = point - away;
        previous = point;
    }

    const AM_Vec2 endAlong = direction(previous, last), endSide = leftOf(endAlong);
    *left++ = last + endSide * offset;
    *left++ = last + (endAlong + endSide) * (diagonal * offset);
    *left++ = last + endAlong * offset;
    *left++ = last + (endAlong - endSide) * (diagonal * offset);
    *left = last - endSide * offset;
}

void getShortestVecFromPointToLine(AM_Vec2 point, AM_Vec2 start, AM_Vec2 end, AM_Vec2& vector) {
    const AM_Vec2 line = end - start;
    // 0 at the start and 1 at the end. The point (3, 4) and the line (0, 0)-(10, 0) give 30 / 100
    // = 0.3, so the vector is (3, 4) - (3, 0) = (0, 4). Without a length it is 0 / 0, which fails
    // every comparison, hence the negated test below.
    const float part = dot(point - start, line) / dot(line, line);
    if (!(part >= 0)) // also when the line has no length
        vector = point - start;
    else if (part > 1)
        vector = point - end;
    else
        vector = point - (start + line * part);
}

// Distances are taken to the points of the path, not to places along its segments, and the first
// of equally near points wins. A path of one point gives a segment from that point to itself.
void getClosestPathSegmentPoints(AM_Vec2 point, const AM_Vec2* path, int count, AM_Vec2* segments, int& segmentCount) {
    if (!path) {
        AM_STD::debugLog("NULL? Why would you do that?!");
        count = 0;
    } else if (count == 0) {
        AM_STD::debugLog("numberOfPointsInPath = 0? Why would you do that?!");
    }
    int nearest = -1;
    float shortest = std::numeric_limits<float>::max();
    for (int i = 0; i < count; ++i) {
        const float distance = (point - path[i]).length();
        if (distance < shortest)
            shortest = distance, nearest = i;
    }
    segmentCount = 0;
    if (nearest < 0) {
        AM_STD::debugLog("no points in path found!");
        return;
    }
    const auto add = [&](AM_Vec2 from, AM_Vec2 to) {
        segments[2 * segmentCount] = from;
        segments[2 * segmentCount + 1] = to;
        ++segmentCount;
    };
    if (nearest == 0) {
        add(path[0], path[std::min(1, count - 1)]);
    } else if (nearest == count - 1) {
        add(path[nearest], path[nearest - 1]);
    } else {
        add(path[nearest - 1], path[nearest]);
        add(path[nearest + 1], path[nearest]);
    }
}

float distancePointToLine3D(const AM_Vec3& point, const AM_Vec3& start, const AM_Vec3& end, AM_Vec3* foot) {
    const AM_Vec3 line = end - start;
    // Not limited to the part between start and end, unlike the 2D function above. The two must
    // differ, or this divides by zero.
    const AM_Vec3 nearest = start + line * (dot(point - start, line) / dot(line, line));
    if (foot)
        *foot = nearest;
    return (point - nearest).length();
}

// A point stays only if it is far enough both from the last kept one and from the segment between
// that and the next point. With step 1 and deviation 0.5, (0, 0), (5, 0.1), (10, 0) loses its
// middle and 2 is returned. kept never passes i, so writing in place spoils no point that is still
// to be read.
int simplifyPath(AM_Vec2* points, int count, float minimumStep, float minimumDeviation) {
    if (count <= 2)
        return count;
    int kept = 0;
    for (int i = 1; i < count - 1; ++i) {
        const AM_Vec2 step = points[i] - points[kept];
        AM_Vec2 deviation;
        getShortestVecFromPointToLine(points[i], points[kept], points[i + 1], deviation);
        if (dot(step, step) >= minimumStep * minimumStep && deviation.length() >= minimumDeviation)
            points[++kept] = points[i];
    }
    if (points[count - 1] != points[kept])
        points[++kept] = points[count - 1];
    return kept + 1;
}

} // namespace AM_VectorMath
