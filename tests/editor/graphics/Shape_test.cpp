/*
 * Tests the shapes that graphics are made of: their properties as skin text, the limits of the
 * shape editor, the points of their outlines and the pixels they paint. The table `shapeTypes`
 * lets several cases put each listed type through the same steps, while the later cases use single
 * shapes with numbers worked out by hand. A `TestOwner` supplies the colour "red" and keeps the
 * last info text; it is declared before the shapes that point to it, so that it outlives them.
 */
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/DialShapes.h"
#include "editor/graphics/PanelShapes.h"
#include "editor/graphics/TestOwner.h"
#include "foundation/Format.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <cmath>
#include <memory>
#include <sstream>

BOOST_AUTO_TEST_SUITE(shapes)

namespace {

// The table below needs plain function pointers, and a constructor's address can't be taken.
template <class Shape> std::unique_ptr<AM_Shape> make(GraphicsOwner* owner) {
    return std::make_unique<Shape>(owner, 0);
}

// `members` are the property names of a type. They are as many as its parameters except for
// "circ", where each of the 2 names has 4 ids, which makes 8.
const struct ShapeType {
    const char* type;
    std::unique_ptr<AM_Shape> (*create)(GraphicsOwner*);
    int numColours, numParameters;
    std::vector<const char*> members;
} shapeTypes[] = {
    {"rotate tri", make<AM_ShapeRotateTri>, 1, 5, {"minAngle", "maxAngle", "innerRadius", "outerRadius", "arrowAngle"}},
    {"tick ring",
     make<AM_ShapeTickRing>,
     1,
     10,
     {"minAngle", "maxAngle", "numTicks", "numDivs", "innerRadius", "outerRadius", "tickWidth", "divWidth", "divLen",
      "shape"}},
    {"circ", make<AM_ShapeCirc>, 9, 8, {"angles", "radius"}},
    {"rounded rect", make<AM_RoundRect>, 2, 2, {"border", "radius"}},
    {"lolli rect", make<AM_LolliRect>, 4, 4, {"border", "radius", "shadowSize", "shadowAlpha"}},
    {"captioned rect", make<AM_CaptionRect>, 4, 3, {"border", "radius", "caption"}},
    {"star shape",
     make<AM_ShapeStar>,
     2,
     6,
     {"minAngle", "maxAngle", "numEdges", "cornerRadius", "edgeBow", "outlineWidth"}},
};

std::string write(AM_Shape& shape) {
    std::string skin;
    shape.writeGraphic(skin);
    return skin;
}

/// Reads the GR_PROPERTY lines of a skin text.
void read(AM_Shape& shape, const std::string& skin) {
    std::istringstream lines(skin);
    for (std::string line; std::getline(lines, line);) {
        // Collects what stands between quotes, which must come in pairs. Of these, 1 is the
        // property's name, 2 its id and 3 its value; 0 is not needed, as the caller has chosen the
        // shape.
        std::vector<std::string> quoted;
        for (size_t at = 0; (at = line.find('\'', at)) != std::string::npos;) {
            const size_t end = line.find('\'', at + 1);
            quoted.push_back(line.substr(at + 1, end - at - 1));
            at = end + 1;
        }
        if (line.starts_with("GR_PROPERTY"))
            shape.readProperty(quoted.at(1), std::stoi(quoted.at(2)), quoted.at(3));
    }
}

} // namespace

BOOST_AUTO_TEST_CASE(every_property_survives_the_skin) {
    TestOwner owner;
    for (const auto& [type, create, numColours, numParameters, members] : shapeTypes) {
        BOOST_TEST_CONTEXT(type) {
            const auto shape = create(&owner);
            // Whole texts are compared below, so the shape and its copy get the same name.
            shape->setName("shape");
            BOOST_CHECK_EQUAL(shape->getTypeName(), type);
            BOOST_CHECK_EQUAL(shape->getColourCount(), numColours);
            BOOST_CHECK_EQUAL(shape->getParameterCount(), numParameters);
            const std::string fresh = write(*shape);

            const int numIds = std::string_view(type) == "circ" ? 4 : 1;
            // Goes up by 0.25 before each use, so the properties get 0.75, 1.00, 1.25 and so on.
            // As no two are alike, values that end up in the wrong property show in the text.
            float value = 0.5f;
            for (const char* const member : members)
                for (int id = 0; id < numIds; ++id)
                    shape->readProperty(member, id, AM_STD::formatText("%.2f", value += 0.25f));
            shape->readProperty("width", 0, "31");
            shape->readProperty("scalable", 0, "no");
            for (int i = 0; i < numColours; ++i)
                shape->readProperty("colour", i, "red");
            const std::string changed = write(*shape);
            // Each property that was set must give exactly one line: "circ" has 2 + 3 + 4 * 2 + 9
            // = 22, "rounded rect" 2 + 3 + 2 + 2 = 9.
            BOOST_CHECK_EQUAL(std::ranges::count(changed, '\n'), 2 + 3 + numIds * std::ssize(members) + numColours);

            const auto copy = create(&owner);
            copy->setName("shape");
            read(*copy, changed);
            BOOST_CHECK_EQUAL(write(*copy), changed);
            // The copy has taken over every change by now, so a property that the reset forgets
            // makes its text differ from that of a new shape.
            copy->resetProperties();
            BOOST_CHECK_EQUAL(write(*copy), fresh);
        }
    }
}

BOOST_AUTO_TEST_CASE(a_colour_that_the_theme_lacks_leaves_the_one_before) {
    TestOwner owner;
    AM_RoundRect shape(&owner, 0);
    // The order matters, as each step starts from the colour that the one before left. "lost"
    // gives null at first because nothing was set, but keeps red later; only "none" takes the
    // colour away.
    for (const auto& [name, expected] : {std::pair{"lost", static_cast<AM_Colour*>(nullptr)},
                                         {"red", &owner.red},
                                         {"lost", &owner.red},
                                         {"none", nullptr}}) {
        shape.readProperty("colour", 0, name);
        BOOST_TEST(shape.getColour(0) == expected, name);
    }
}

BOOST_AUTO_TEST_CASE(the_shape_editor_stays_inside_the_limits) {
    TestOwner owner;
    for (const auto& [type, create, numColours, numParameters, members] : shapeTypes) {
        const auto shape = create(&owner);
        // Runs from one below the first parameter to one past the last, as both must do no harm.
        // Each one is pushed to its upper limit, then to its lower one, then moved up a little.
        for (int i = -1; i <= numParameters; ++i)
            for (const float delta : {1e9f, -1e9f, 1.f})
                shape->adjustParameter(i, delta);
        BOOST_TEST_CONTEXT(type << write(*shape)) {
            // There is no picture to compare with: the drawing only has to cope with the extreme
            // values. If it fails, the context shows the shape's text.
            AM_Context context(50, 50);
            shape->draw(context, {0, 0, 50, 50}, 0.3f);
        }
    }
    AM_ShapeCirc circ(&owner, 0);
    // A step of 100 ends at the limit of 0.40, and the info tells the value after bounding, not
    // the one asked for.
    circ.adjustParameter(2, 100);
    BOOST_CHECK_EQUAL(owner.info, circ.getName() + std::string("/CircParam/minRadiusInner: 0.40"));
    AM_ShapeStar star(&owner, 0);
    star.adjustParameter(5, 1.5f);
    BOOST_CHECK_EQUAL(owner.info, star.getName() + std::string("/RRParam/outline: 1.50"));
    BOOST_CHECK_EQUAL(star.getParameterName(6), "huh?");
    BOOST_CHECK_EQUAL(AM_ShapeTickRing(&owner, 0).getParameterName(10), "none");
}

BOOST_AUTO_TEST_CASE(numbers_of_hostile_skins) {
    TestOwner owner;
    // Nothing is compared here; the case passes if reading and drawing come to an end. The long
    // row of nines is too large even for a float, and the ids run past both ends of the valid
    // ones.
    for (const auto& [type, create, numColours, numParameters, members] : shapeTypes)
        for (const char* const value :
             {"0", "-1", "1", "1000000000", "-1000000000", "nan", "99999999999999999999999999999999999999999999"}) {
            const auto shape = create(&owner);
            for (const char* const member : members)
                for (int id = -1; id < 17; ++id)
                    shape->readProperty(member, id, value);
            for (int i = -1; i < 17; ++i)
                shape->readProperty("colour", i, "red");
            AM_Context context(50, 50);
            // An ordinary place, an empty one, one of negative width, and one that reaches far
            // beyond the 50 pixels of the context.
            for (const AM_Rect& rect : {AM_Rect{5, 5, 40, 40}, {5, 5, 0, 0}, {5, 5, -40, 10}, {5, 5, 1, 8000}})
                for (const float drawn : {0.f, 0.5f, 1.f, -7.f})
                    shape->draw(context, rect, drawn);
        }
}

BOOST_AUTO_TEST_CASE(outlines) {
    const AM_Rect rect{0, 0, 200, 200};
    // A radius of 1.5 is too small to be round and leaves the 4 corners. With 2 each corner has 2
    // points, with 100 it has 63, and 4 * 63 = 252.
    BOOST_CHECK_EQUAL(AM_Shape::buildRoundRectOutline(rect, 1.5f).size(), 4);
    BOOST_CHECK_EQUAL(AM_Shape::buildRoundRectOutline(rect, 2).size(), 8);
    BOOST_CHECK_EQUAL(AM_Shape::buildRoundRectOutline(rect, 100).size(), 252);

    // The points of a dot grow with its size: 5 for 2.4 and 30 for 15, about two per unit.
    BOOST_CHECK_EQUAL(AM_ShapeTickRing::buildTickPolygon({0, 0}, 0, 2.4f, 1, 1, AM_ShapeTickRing::Dot).size(), 5);
    BOOST_CHECK_EQUAL(AM_ShapeTickRing::buildTickPolygon({0, 0}, 0, 15, 1, 1, AM_ShapeTickRing::Dot).size(), 30);
    // An angle of 90 points to the right. From the centre at 10 the bar reaches from 5 to 8, so x
    // runs from 15 to 18, and its width of 2 puts y at 9 and 11. Points 0 and 2 are opposite
    // corners.
    const auto bar = AM_ShapeTickRing::buildTickPolygon({10, 10}, 90, 8, 5, 2, AM_ShapeTickRing::Bar);
    BOOST_CHECK_SMALL(bar[0].x - 15, 1e-4f);
    BOOST_CHECK_SMALL(bar[0].y - 11, 1e-4f);
    BOOST_CHECK_SMALL(bar[2].x - 18, 1e-4f);
    BOOST_CHECK_SMALL(bar[2].y - 9, 1e-4f);

    AM_ShapeRotateTri triangle(nullptr, 0);
    // Point 1 is the tip, 70 above the centre at 100; points 0 and 2 are the base, 10 to either
    // side.
    const auto pointer = triangle.getOutline(rect, 0.5f, 3); // straight up
    BOOST_CHECK_SMALL(pointer[1].x - 100, 1e-4f);
    BOOST_CHECK_SMALL(pointer[1].y - 30, 1e-4f);
    BOOST_CHECK_SMALL(pointer[0].x - 110, 1e-3f);
    BOOST_CHECK_SMALL(pointer[2].x - 90, 1e-3f);
    // With half the height the centre is at 50, but the tip still lies 70 above it, at -20.
    BOOST_CHECK_SMALL(triangle.getOutline({0, 0, 200, 100}, 0.5f, 3)[1].y + 20, 1e-4f); // the width counts

    AM_ShapeStar star(nullptr, 0);
    // The last argument is the most points that the outline may have. Five sharp corners and
    // straight edges need just 5.
    BOOST_CHECK_EQUAL(star.getOutline(rect, 0, 600).size(), 5);
    star.readProperty("cornerRadius", 0, "20");
    // A rounded corner takes 10 points, and a bowed edge takes 10 more, which makes 5 * 20 = 100
    // below.
    BOOST_CHECK_EQUAL(star.getOutline(rect, 0, 600).size(), 50);
    star.readProperty("edgeBow", 0, "20");
    const auto outline = star.getOutline(rect, 0, 600);
    BOOST_REQUIRE_EQUAL(outline.size(), 100);
    // Corners and edges take turns in runs of 10, so 9, 19 and so on are the last points of a run.
    // The remainder leads from 99 back to 0, as the outline is closed.
    for (int i = 9; i < 100; i += 10) { // corners and edges join
        const AM_Vec2 end = outline[i], begin = outline[(i + 1) % 100];
        BOOST_CHECK_SMALL(std::hypot(end.x - begin.x, end.y - begin.y), 0.01f);
    }
    // 100 points are more than 40, so the outline falls back to its 5 bare corners; where even
    // these are too many, it is empty.
    BOOST_CHECK_EQUAL(star.getOutline(rect, 0, 40).size(), 5);
    BOOST_CHECK_EQUAL(star.getOutline(rect, 0, 4).size(), 0);
    // 29 * 20 = 580 points are still within 600. The 40 edges below would need 800 and so get one
    // point each.
    star.readProperty("numEdges", 0, "29"); // more than the shape editor offers
    BOOST_CHECK_EQUAL(star.getOutline(rect, 0, 600).size(), 580);
    star.readProperty("numEdges", 0, "40"); // too many to be round
    BOOST_CHECK_EQUAL(star.getOutline(rect, 0, 600).size(), 40);
}

BOOST_AUTO_TEST_CASE(what_reaches_over_a_low_place_is_cut_off) {
    TestOwner owner;
    AM_ShapeStar star(&owner, 0);
    star.setColour(1, &owner.red);
    star.readProperty("numEdges", 0, "4");
    star.readProperty("outlineWidth", 0, "8");
    // Each call paints on a new context, so no result depends on the one before.
    const auto isPainted = [&](const AM_Rect& place, int x, int y) {
        AM_Context context(100, 100);
        star.drawDefault(context, place, 0);
        return context.getPixel(x, y).alpha > 0;
    };
    // The square's centre is at 50 and its upper corner at 20; the outline, 8 wide, reaches beyond
    // it to 18.
    BOOST_TEST(isPainted({20, 20, 60, 60}, 50, 18));
    // The width of 60 sets the size here too, so the corner would again be at 20, but the place
    // begins at 40.
    BOOST_TEST(!isPainted({20, 40, 60, 20}, 50, 20));
    // Inside the place the edge is still painted: 30, 41 is 20 to the left of the centre and 9
    // above it, and 20 + 9 is close to the radius of 30.
    BOOST_TEST(isPainted({20, 40, 60, 20}, 30, 41));
}

BOOST_AUTO_TEST_CASE(a_ring_has_all_ticks_of_the_skin) {
    TestOwner owner;
    AM_ShapeTickRing ring(&owner, 0);
    ring.setColour(0, &owner.red);
    for (const auto& [name, value] : {std::pair{"minAngle", "0"}, {"maxAngle", "360"}, {"tickWidth", "0.5"}})
        ring.readProperty(name, 0, value);
    // Both pairs give a mark every 3 degrees: 121 ticks leave 120 gaps in 360 degrees, and 9 ticks
    // leave 8 gaps of 45, each split into 15 parts by 14 divisions.
    for (const auto& [ticks, divisions] : {std::pair{"121", "0"}, {"9", "14"}}) {
        ring.readProperty("numTicks", 0, ticks);
        ring.readProperty("numDivs", 0, divisions);
        ring.readProperty("divWidth", 0, "100");
        ring.readProperty("divLen", 0, "100");
        AM_Context context(400, 400);
        ring.drawDefault(context, {0, 0, 400, 400}, 0);
        // 93 is 31 * 3 and has a mark; 94.5 lies halfway to the next one and must be bare.
        for (const float angle : {93.f, 94.5f}) { // one every 3 degrees
            // Turns degrees into radians. Angles start at the top and go clockwise, hence the sine
            // for x and the negative cosine for y, 120 pixels from the centre.
            const float radians = angle * 0.01745329f;
            const AM_Pixel pixel = context.getPixel(static_cast<int>(200 + 120 * std::sin(radians)),
                                                    static_cast<int>(200 - 120 * std::cos(radians)));
            BOOST_TEST((pixel.alpha > 0) == (angle == 93), ticks << " at " << angle);
        }
    }
}

BOOST_AUTO_TEST_SUITE_END()
