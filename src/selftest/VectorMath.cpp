#include "editor/graphics/VectorMath.h"

#include <boost/test/unit_test.hpp>

#include <cmath>
#include <cstdio>
#include <limits>

using namespace AM_VectorMath;

namespace {

constexpr float tolerance = 0.0001f, largest = std::numeric_limits<float>::max();
constexpr int numPoints = 5, capacity = 2000;

constexpr AM_Vec2 straightPath[numPoints] = {{0, 0}, {1.2f, 0}, {2.4f, 0}, {3.2f, 0}, {4, 0}};
constexpr AM_Vec2 bentPath[numPoints] = {{0, 0}, {100.2f, 0}, {200.4f, 100}, {300.2f, 200}, {400, 0}};

constexpr bool isNear(float value, float expected) {
    return value <= expected + tolerance && value >= expected - tolerance;
}

struct Outline {
    Outline(const AM_Vec2* path, float offset) { outLinePath(path, numPoints, offset, points, count); }

    AM_Vec2 points[capacity] = {};
    int count = capacity;
};

struct FoundSegments {
    FoundSegments(AM_Vec2 point, const AM_Vec2* path) {
        getClosestPathSegmentPoints(point, path, numPoints, points, count);
    }

    AM_Vec2 points[numPoints] = {};
    int count = -1;
};

/// The path's nearest point; of equally near ones the first.
AM_Vec2 findNearest(AM_Vec2 point, const AM_Vec2* path, float& distance) {
    AM_Vec2 nearest = {0, 0};
    distance = largest;
    for (int i = 0; i < numPoints; ++i) {
        const float length = (path[i] - point).length();
        if (length < distance)
            distance = length, nearest = path[i];
    }
    return nearest;
}

/// Some segment is found, and the nearest one is no further away than `limit`.
void checkDistance(AM_Vec2 point, float limit) {
    const FoundSegments found(point, bentPath);
    AM_Vec2 directionVec = {-largest, -largest};
    float shortest = largest;
    for (int i = 0; i < found.count; ++i) {
        AM_Vec2 vector = {0, 0};
        getShortestVecFromPointToLine(point, found.points[2 * i], found.points[2 * i + 1], vector);
        if (vector.length() < shortest)
            shortest = vector.length(), directionVec = vector;
    }
    BOOST_CHECK_EQUAL(true, directionVec.x != -largest && directionVec.y != -largest);
    if (directionVec.length() > limit + tolerance)
        std::printf("directionVec.length() <= offset, length %f, offset %f\n",
                    static_cast<double>(directionVec.length()), static_cast<double>(limit));
    BOOST_CHECK_EQUAL(true, directionVec.length() <= limit + tolerance);
}

} // namespace

BOOST_AUTO_TEST_CASE(am_vectorMath_vf_scanLineIntersection) {
    VF outX;
    const int testMask1 = vf_scanLineIntersection(vf_set(-1, 5, -8, 5), vf_set(-1, 0, 10, 2), vf_set(-1, -5, 12, 10),
                                                  vf_set(1, 0, -10, 12), vf_zero, outX);
    BOOST_CHECK_EQUAL(testMask1, 1 + 4);
    BOOST_CHECK_EQUAL(true, isNear(outX[0], -1));
    BOOST_CHECK_EQUAL(true, outX[1] == 0);
    BOOST_CHECK_EQUAL(true, isNear(outX[2], 2));
    BOOST_CHECK_EQUAL(true, outX[3] == 0);

    const int testMask2 = vf_scanLineIntersection(vf_set(-1, 5, -8, 5), vf_set(-6, -2, 0, -10), vf_set(-1, -5, 12, 10),
                                                  vf_set(-4, -2, -20, 0), vf_zero, outX);
    BOOST_CHECK_EQUAL(testMask2, 4 + 8);
    BOOST_CHECK_EQUAL(true, outX[0] == 0);
    BOOST_CHECK_EQUAL(true, outX[1] == 0);
    BOOST_CHECK_EQUAL(true, isNear(outX[2], -8));
    BOOST_CHECK_EQUAL(true, isNear(outX[3], 10));
}

BOOST_AUTO_TEST_CASE(am_vectorMath_outLinePath) {
    const Outline outline(straightPath, 3);
    for (int i = 0; i < outline.count; ++i) {
        float closetDist;
        findNearest(outline.points[i], straightPath, closetDist);
        BOOST_CHECK_EQUAL(true, isNear(closetDist, 3));
    }
}

BOOST_AUTO_TEST_CASE(am_vectorMath_getClosestPathSegmentPoints) {
    const Outline outline(straightPath, 3);
    for (int i = 0; i < outline.count; ++i) {
        float distance;
        const AM_Vec2 nearest = findNearest(outline.points[i], straightPath, distance);
        const FoundSegments found(outline.points[i], straightPath);
        bool isOneOfTheFoundPoints = false;
        for (int j = 0; j < found.count; ++j)
            isOneOfTheFoundPoints |= found.points[j] == nearest;
        BOOST_CHECK_EQUAL(true, isOneOfTheFoundPoints);
    }
}

BOOST_AUTO_TEST_CASE(am_vectorMath_getShortestVecFromPointToLine) {
    constexpr float offset = 2.8f;
    const Outline outline(bentPath, offset);
    for (int i = 0; i < outline.count; ++i)
        checkDistance(outline.points[i], offset);
    for (int i = 0; i < outline.count - 1; ++i)
        checkDistance(outline.points[i] + (outline.points[i + 1] - outline.points[i]) * 0.5f, offset);

    constexpr AM_Vec2 bend = bentPath[3];
    for (int a = 0; a < 50; ++a)
        for (int b = 0; b < 50; ++b) {
            const AM_Vec2 point = {bend.x + static_cast<float>(a - 25), bend.y + static_cast<float>(b - 25)};
            checkDistance(point, (bend - point).length());
        }
}
