/*
 * Checks what image filters do to pixels. The first tests build one filter control, hand it a tiny
 * AM_Context with a few known pixels and compare exact results or limits. The last two put the
 * filters into whole skins and let the view manager paint them, reading the pane's offscreen image
 * or the window afterwards. Colours are premultiplied throughout, so a channel above its alpha is
 * a mistake even where no exact value is expected.
 */
#include "editor/graphics/Context.h"
#include "editor/skinning/BumpFilter.h"
#include "editor/skinning/Shadow.h"
#include "support/ControlTables.h"

#include <algorithm>
#include <boost/test/unit_test.hpp>

namespace {

constexpr AM_Pixel k_Grey = {100, 100, 100, 255}, k_Nothing = {};

struct Filters : EditorFixture {
    Filters() : EditorFixture(k_EmptySkin) {}

    // Builds a filter with the given properties. A setting is split at its first '=', so "blur=0"
    // becomes name='blur' value='0'. The sign must be there: without it npos + 1 wraps to 0 and
    // the whole text becomes both name and value. The cast is to a reference, so a control of
    // another class throws instead of giving null.
    template <class Filter> Filter& show(std::string_view type, std::initializer_list<const char*> settings = {}) {
        std::string lines;
        for (const std::string setting : settings) {
            const size_t equals = setting.find('=');
            lines += "PROPERTY control='C' name='" + setting.substr(0, equals) + "' id='0' value='" +
                     setting.substr(equals + 1) + "'\n";
        }
        return dynamic_cast<Filter&>(showControl(*this, type, lines));
    }
};

/// Both are aggregates of bytes.
bool equal(AM_Pixel a, AM_Pixel b) {
    return a.red == b.red && a.green == b.green && a.blue == b.blue && a.alpha == b.alpha;
}

} // namespace

BOOST_FIXTURE_TEST_SUITE(ImageFilters, Filters)

BOOST_AUTO_TEST_CASE(a_shadow_falls_away_from_the_light) {
    // An angle of 90 throws the shadow to greater x, 0 to greater y. At 45 a distance of 3 gives 3
    // * 0.707 = 2.12 on both axes, which rounds to 2.
    const struct {
        const char *angle, *distance;
        int dx, dy;
    } rows[] = {{"angle=90", "distance=3", 3, 0}, {"angle=0", "distance=4", 0, 4}, {"angle=45", "distance=3", 2, 2}};
    for (const auto& [angle, distance, dx, dy] : rows) {
        AM_Context image(9, 9);
        image.setPixel(3, 3, k_Grey);
        show<AM_View_Shadow>("Shadow", {angle, distance, "blur=0", "alpha=1"}).paintShadow(image);
        for (int y = 0; y < 9; ++y)
            for (int x = 0; x < 9; ++x) {
                const bool isShadow = x == 3 + dx && y == 3 + dy;
                // The caster keeps its colour because the shadow lies beneath it. With no blur and
                // full alpha the shadow is one opaque black pixel, and the rest must stay empty.
                const AM_Pixel expected = x == 3 && y == 3 ? k_Grey : isShadow ? AM_Pixel{0, 0, 0, 255} : k_Nothing;
                BOOST_TEST(equal(image.getPixel(x, y), expected), angle << " at " << x << ", " << y);
            }
    }
}

BOOST_AUTO_TEST_CASE(a_shadow_of_nothing) {
    AM_Context image(9, 9);
    // There are no rows of pixels to compare here; the test passes if painting an image of width 0
    // comes back at all.
    image.setSize(0, 9);
    show<AM_View_Shadow>("Shadow").paintShadow(image);
}

BOOST_AUTO_TEST_CASE(light_and_shade_on_soft_edges) {
    // At strength 1 alpha rises from 128 to 159 either way. Light takes the colours up by the same
    // 31 to 159, shade takes them down by 31 to 97.
    const struct {
        const char* strength;
        AM_Pixel after;
    } rows[] = {
        {"highLight=0.5", {128, 128, 128, 128}}, {"highLight=1", {159, 159, 159, 159}}, {"shade=1", {97, 97, 97, 159}}};
    for (const auto& [strength, after] : rows) {
        AM_Context image(4, 1);
        image.setPixel(1, 0, {128, 128, 128, 128});
        image.setPixel(2, 0, k_Grey);
        // With alpha=0 no cast shadow mixes into the numbers. Only the half covered pixel may
        // change, not the empty one or the opaque one beside it.
        show<AM_View_Shadow>("Shadow", {strength, "softness=1", "alpha=0"}).paintShadow(image);
        BOOST_TEST(equal(image.getPixel(0, 0), k_Nothing));
        BOOST_TEST(equal(image.getPixel(1, 0), after), strength << " gives " << int(image.getPixel(1, 0).red));
        BOOST_TEST(equal(image.getPixel(2, 0), k_Grey));
    }
}

BOOST_AUTO_TEST_CASE(bumps_are_lit_from_the_upper_left) {
    for (const char* const shade : {"shade=1", "shade=5"}) {
        auto& bump = show<AM_View_BumpFilter>("BumpFilter", {shade});
        AM_Context image(12, 12);
        for (int y = 3; y < 9; ++y)
            for (int x = 3; x < 9; ++x)
                image.setPixel(x, y, k_Grey);
        bump.applyBump(image);
        // The grey block covers 3 to 8 on both axes, so these are its upper left and lower right
        // corners. Limits are tested instead of values because they have to hold for both
        // strengths.
        BOOST_TEST(image.getPixel(3, 3).red > 150);
        BOOST_TEST(image.getPixel(8, 8).red < 70);
        BOOST_TEST(equal(image.getPixel(5, 5), k_Grey));
        BOOST_TEST(equal(image.getPixel(0, 0), k_Nothing));
        BOOST_TEST(equal(image.getPixel(11, 11), k_Nothing));
    }
}

/// Their numbers are taken as they are.
BOOST_AUTO_TEST_CASE(numbers_of_hostile_skins) {
    for (const char* const type : {"StandardFilter", "Shadow", "BumpFilter", "PNoise"})
        for (const char* const value : {"0", "-1", "30", "1000000000", "-1000000000", "inf", "nan"}) {
            viewMan().clearSetup();
            addSkin("COLOUR name='half' rgba='80808080'\n"
                    "CONTROL type='Pane' name='Skin' bounds='0 0 60 40' parent='root' layerMask='1'\n"
                    "PROPERTY control='Skin' name='useOffscreen' id='0' value='YES'\n"
                    "PROPERTY control='Skin' name='colours' id='0' value='half'\n"
                    "CONTROL type='" +
                    std::string(type) + "' name='F' bounds='10 10 50 50' parent='Skin' layerMask='1'\n");
            PropertyRows own, ofAll;
            find("F").getProperties(own);
            find("F").AM_ViewControl::getProperties(ofAll);
            // The qualified call lists only the rows of the base class. The filter's own rows are
            // taken to follow them, so starting at ofAll.size() leaves bounds, name and the like
            // untouched.
            for (size_t i = ofAll.size(); i < own.size(); ++i)
                own[i].setText(value);
            find("Skin").redraw();
            tick();
            AM_Context& image = *find("Skin").getOffscreenContext();
            BOOST_TEST(image.getWidth() == 60);
            for (int x = 0; x < 60; ++x) {
                const AM_Pixel pixel = image.getPixel(x, 20);
                // Row 20 runs through the filter, which begins at 10, 10. Whatever the number was,
                // no colour may exceed its alpha.
                BOOST_TEST(std::max({pixel.red, pixel.green, pixel.blue}) <= pixel.alpha, type << " with " << value);
            }
        }
}

BOOST_AUTO_TEST_CASE(repaints_do_not_add_up) {
    for (const char* const type : {"StandardFilter", "Shadow", "BumpFilter", "PNoise"}) {
        viewMan().clearSetup();
        addSkin(
            "COLOUR name='half' rgba='8080ffff'\n"
            "CONTROL type='Pane' name='Skin' bounds='0 0 800 600' parent='root' layerMask='1'\n" // all of the window
            "PROPERTY control='Skin' name='useOffscreen' id='0' value='YES'\n"
            "CONTROL type='Pane' name='P' bounds='20 20 100 100' parent='Skin' layerMask='1'\n"
            "PROPERTY control='P' name='colours' id='0' value='half'\n"
            "CONTROL type='" +
            std::string(type) +
            "' name='F' bounds='10 10 50 50' parent='Skin' layerMask='1'\n"
            "PROPERTY control='F' name='brightness' id='0' value='-0.20'\n"
            "CONTROL type='Knob' name='K' bounds='200 200 40 40' parent='Skin' layerMask='1'\n");
        viewMan().invalidate();
        tick(3);
        const uint32_t inside = pixel({60, 60}), edge = pixel({119, 119});
        // Repainting a part must start from the unfiltered picture. A filter applied to its own
        // earlier result would drift further from the first reading with each round.
        for (int i = 0; i < 4; ++i) {
            const AM_Rect part{50, 50, 80, 80};
            viewMan().addDirtyRect(&part);
            tick();
        }
        BOOST_TEST(pixel({60, 60}) == inside, type);
        BOOST_TEST(pixel({119, 119}) == edge, type);
        // Without this the comparisons would also hold for a filter that does nothing: 0x8080ff is
        // the plain colour of the pane.
        if (type == std::string_view("StandardFilter"))
            BOOST_TEST(inside != 0x8080ffu);
    }
}

BOOST_AUTO_TEST_SUITE_END()
