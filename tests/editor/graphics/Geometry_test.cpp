/*
 * Checks the geometry the editor draws with: rectangles, crossing lines, outlines of strokes,
 * paths and cones. Larger sets of cases are tables of input and expected result, run by the loop
 * that follows. Rectangles and point lists are turned into text first, so a failure shows the
 * coordinates, and points are rounded so that float noise doesn't matter. The cases share no
 * state.
 */
#include "editor/graphics/Cone.h"
#include "editor/graphics/Rect.h"
#include "editor/graphics/VectorMath.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <cmath>
#include <sstream>

using namespace AM_VectorMath;

BOOST_AUTO_TEST_SUITE(geometry)

namespace {

std::string text(const AM_Rect& rect) {
    std::ostringstream out;
    out << rect.x << ' ' << rect.y << ' ' << rect.width << ' ' << rect.height;
    return out.str();
}

/// "0,0 10,0 ...", to hundredths.
std::string text(const AM_Vec2* points, int count) {
    std::ostringstream out;
    // Adding 0.f turns a negative zero into a plain one; -0.001 would otherwise be rounded and
    // printed as "-0".
    for (int i = 0; i < count; ++i)
        out << (i ? " " : "") << std::round(points[i].x * 100) / 100 + 0.f << ','
            << std::round(points[i].y * 100) / 100 + 0.f;
    return out.str();
}

} // namespace

BOOST_AUTO_TEST_CASE(rectangles) {
    const AM_Rect ten{0, 0, 10, 10};
    // Rectangles that only touch still meet in a strip without width, which keeps its place and
    // height. With a gap between them the result is all zeros.
    BOOST_TEST(text(ten.intersection({10, 0, 5, 5})) == "10 0 0 5");
    BOOST_TEST(text(ten.intersection({11, 0, 5, 5})) == "0 0 0 0");

    // Code 21 centres the rectangle in the target: 100 + (40 - 10) / 2 = 115 and 50 + (20 - 6) / 2
    // = 57. Codes 7 and 35 put it outside, corner to corner, and 0 leaves it where it was.
    const struct {
        int code;
        const char* placed;
    } alignments[] = {{14, "100 50 10 6"}, {21, "115 57 10 6"}, {7, "90 44 10 6"},
                      {35, "140 70 10 6"}, {28, "130 64 10 6"}, {0, "1 2 10 6"}};
    for (const auto& [code, placed] : alignments) {
        AM_Rect rect{1, 2, 10, 6};
        rect.alignTo({100, 50, 40, 20}, code);
        BOOST_TEST(text(rect) == placed);
    }

    // A handle is hit only near its own place: {30, 1} lies on the top edge but between two
    // handles, so it gives -1. The rows of size 10 check that handles can still be told apart on a
    // small rectangle.
    const struct {
        float size;
        AM_Vec2 point;
        int handle;
    } handles[] = {{100, {1, 1}, 0},   {100, {50, 1}, 1},  {100, {50, 50}, -1}, {100, {99, 99}, 4}, {100, {99, 50}, 3},
                   {100, {30, 1}, -1}, {10, {4.5f, 0}, 1}, {10, {9, 5}, 3},     {10, {0, 0}, 0}};
    for (const auto& [size, point, handle] : handles)
        BOOST_TEST((AM_Rect{0, 0, size, size}.findHandle(point)) == handle);

    // The separator is a mark and not a place, so it must not stretch the box. The other points
    // span 1 to 5 and 0 to 9.
    const AM_Vec2 points[] = {{5, 5}, {1, 9}, k_PathSeparator, {3, 0}};
    BOOST_TEST(text(getBoundingBox(points, 4)) == "1 0 4 9");
}

BOOST_AUTO_TEST_CASE(line_intersections) {
    // Kind 1 is a crossing within both segments. Kind 2 is one that needs a segment made longer:
    // {1, 1} stops short of {2, 2}. Parallel lines give 0, but when they coincide the crossing is
    // still set, here to the middle of the segment.
    const struct {
        AM_Vec2 p[4];
        int kind;
        AM_Vec2 crossing;
    } cases[] = {
        {{{0, 0}, {4, 4}, {0, 4}, {4, 0}}, 1, {2, 2}},
        {{{0, 0}, {1, 1}, {0, 4}, {4, 0}}, 2, {2, 2}},
        {{{0, 0}, {4, 0}, {0, 1}, {4, 1}}, 0, {0, 0}},
        {{{0, 0}, {4, 0}, {0, 0}, {4, 0}}, 0, {2, 0}},
    };
    for (const auto& [p, kind, expected] : cases) {
        AM_Vec2 crossing;
        BOOST_TEST(getLineIntersection(p[0], p[1], p[2], p[3], crossing) == kind);
        BOOST_TEST((crossing == expected));
    }
}

BOOST_AUTO_TEST_CASE(outlines_of_strokes) {
    // The outline runs along one side at distance 1 and comes back along the other. An ordinary
    // corner gets one mitred point per side. At the sharp turn a mitre would stick out about 10
    // units, so three points at distance 1 go round it instead. A closed ring becomes two loops
    // with a separator between them.
    const struct {
        const char* what;
        std::vector<AM_Vec2> line;
        const char* outline;
    } cases[] = {
        {"a line", {{0, 0}, {10, 0}}, "0,1 10,1 10,-1 0,-1"},
        {"equal neighbours", {{0, 0}, {0, 0}, {10, 0}, {10, 0}}, "0,1 10,1 10,-1 0,-1"},
        {"a corner", {{0, 0}, {10, 0}, {10, 10}}, "0,1 9,1 9,10 11,10 11,-1 0,-1"},
        {"a sharp turn",
         {{0, 0}, {10, 0}, {0, 2}},
         "0,1 10,1 9,0.1 9.8,-0.98 -0.2,1.02 0.2,2.98 10.2,0.98 11,-0.1 10,-1 0,-1"},
        {"a ring",
         {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}},
         "9,1 9,9 1,9 1,1 9,1 -10000,-10000 11,-1 -1,-1 -1,11 11,11 11,-1"},
        {"there and back", {{0, 0}, {10, 0}, {0, 0}}, "0,1 10,1 10,-1 0,-1"},
        {"a point", {{3, 3}, {3, 3}}, ""},
        {"nothing", {}, ""},
    };
    // Starts with seven points and is used again for each row, so the empty results also prove
    // that old contents are dropped.
    std::vector<AM_Vec2> outline(7);
    for (const auto& [what, line, expected] : cases) {
        strokeOutline(line.data(), static_cast<int>(line.size()), 1, outline);
        const std::string got = text(outline.data(), static_cast<int>(outline.size()));
        BOOST_TEST(got == expected, what << ": " << got);
    }
}

BOOST_AUTO_TEST_CASE(outlines_with_round_ends) {
    const AM_Vec2 line[] = {{0, 0}, {0, 0}, {10, 0}, {20, 0}};
    AM_Vec2 outline[12];
    // The count goes in as the room in the array and comes out as the number of points written.
    // Three distinct points need 3 on each side and 3 more round each end, which makes 12; with
    // room for 11 nothing is returned.
    int count = 11;
    CapturedLog log;
    outLinePath(line, 4, 2, outline, count);
    BOOST_TEST(count == 0);
    BOOST_TEST(log.take().find("too many points in outline path!") != std::string::npos);
    count = 12;
    outLinePath(line, 4, 2, outline, count);
    BOOST_TEST(text(outline, count) == "-2,0 -1.41,1.41 0,2 10,2 20,2 21.41,1.41 22,0 21.41,-1.41 20,-2 10,-2 0,-2 "
                                       "-1.41,-1.41");
    // The first two points are equal, so there is no direction to draw in and no outline.
    count = 12;
    outLinePath(line, 2, 2, outline, count);
    BOOST_TEST(count == 0);
}

BOOST_AUTO_TEST_CASE(distances_and_simple_paths) {
    AM_Vec2 vector;
    getShortestVecFromPointToLine({3, 4}, {1, 1}, {1, 1}, vector);
    BOOST_TEST((vector == AM_Vec2{2, 3}));
    // The vector runs from the line to the point, and the line ends at its end points: the nearest
    // place is {4, 0}, not {9, 0}.
    getShortestVecFromPointToLine({9, 1}, {0, 0}, {4, 0}, vector);
    BOOST_TEST((vector == AM_Vec2{5, 1}));

    AM_Vec2 segments[4];
    int count = -1;
    const AM_Vec2 path[] = {{0, 0}, {10, 0}, {20, 0}};
    // The path's point nearest to {9, 3} is {10, 0}, and the result is a pair of points for each
    // of the two segments that meet there.
    getClosestPathSegmentPoints({9, 3}, path, 3, segments, count);
    BOOST_TEST(count == 2);
    BOOST_TEST(text(segments, 4) == "0,0 10,0 20,0 10,0");
    getClosestPathSegmentPoints({9, 3}, path, 1, segments, count);
    BOOST_TEST(count == 1);
    BOOST_TEST(text(segments, 2) == "0,0 0,0");
    getClosestPathSegmentPoints({9, 3}, nullptr, 3, segments, count);
    BOOST_TEST(count == 0);

    AM_Vec3 foot;
    // Unlike the flat version, this line goes on past {1, 0, 0}, so the foot can be at x = 5. The
    // distance is the root of 3 * 3 + 4 * 4.
    BOOST_TEST(distancePointToLine3D({5, 3, 4}, {0, 0, 0}, {1, 0, 0}, &foot) == 5);
    BOOST_TEST((foot == AM_Vec3{5, 0, 0}));

    AM_Vec2 wave[] = {{0, 0}, {0.1f, 0.1f}, {1, 0}, {2, 0}, {3, 1}, {3, 1}};
    // The path is shortened in place and the new count returned. The point close to the start, the
    // one on the straight stretch and the repeated end are dropped.
    BOOST_TEST(text(wave, simplifyPath(wave, 6, 0.3f, 0.05f)) == "0,0 2,0 3,1");
}

BOOST_AUTO_TEST_CASE(cones) {
    const cone body({100, 100, 10}, 50, 20);
    // The point is 60 from the centre and so off the cone. The other two are 30 away and find
    // their facet by direction; comparing addresses proves that it is the cone's own facet and no
    // copy.
    BOOST_TEST(body.findFacet({100, 160}) == nullptr);
    BOOST_TEST(body.findFacet({130, 100.5f}) == &body.getFacet(0));
    BOOST_TEST(body.findFacet({100, 70}) == &body.getFacet(53));
    const AM_Vec3* const* const normals = body.getFacet(30).getVertexNormals();
    BOOST_TEST(normals[0]->z == -1, boost::test_tools::tolerance(1e-5f));
    BOOST_TEST(normals[1]->length() == 1, boost::test_tools::tolerance(1e-5f));
}

BOOST_AUTO_TEST_SUITE_END()
