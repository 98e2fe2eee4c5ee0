/*
 * Checks which pixels the editor repaints and which control gets a click where several overlap.
 * The fixture shows two probes on a pane of 400 by 300, A in a known colour and bound to VCF0:Cut,
 * and discards the first painting so that later counts start from zero. Its paint() marks
 * rectangles as dirty, runs one tick and returns the areas that reached the window as text. The
 * probes record their draws and presses for the other checks.
 */
#include "support/ProbeControl.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>

namespace {

struct Editor : EditorFixture {
    Editor()
        : EditorFixture("COLOUR name='mine' rgba='336699ff'\n"
                        "CONTROL type='Pane' name='Back' bounds='0 0 400 300' parent='root'\n"
                        "CONTROL type='Probe' name='A' bounds='10 10 10 10' parent='Back'\n"
                        "PROPERTY control='A' name='colours' id='0' value='mine'\n"
                        "PARAMETER control='A' port='Value' module='VCF0' parameter='Cut'\n"
                        "CONTROL type='Probe' name='B' bounds='200 200 10 10' parent='Back'\n",
                        getTypesWithProbe()) {
        tick(3);
        takePaintedPixels();
    }

    /// Where the next tick paints, as "x y width height; …" in pixels.
    std::string paint(std::initializer_list<AM_Rect> dirty) {
        for (const AM_Rect& rect : dirty)
            viewMan().addDirtyRect(&rect);
        // Cleared right before the tick, so the result holds the areas of this one tick.
        desktop.presented.clear();
        tick();
        std::vector<std::string> areas;
        for (const WindowArea& area : desktop.presented)
            areas.push_back(std::to_string(area.x) + " " + std::to_string(area.y) + " " + std::to_string(area.width) +
                            " " + std::to_string(area.height));
        // Makes the result independent of the painting order. The areas are compared as text,
        // which is why "299 …" comes before "9 …" in the expectations.
        std::sort(areas.begin(), areas.end());
        std::string text;
        for (const std::string& area : areas)
            text += (text.empty() ? "" : "; ") + area;
        return text;
    }
};

} // namespace

BOOST_AUTO_TEST_CASE(TheEditorIsAsLargeAsItsSkin) {
    Editor editor;
    BOOST_TEST(editor.desktop.width == 400);
    BOOST_TEST(editor.desktop.height == 300);
    BOOST_TEST(editor.pixel({15, 15}) == 0x336699);
    editor.viewMan().setGuiScale(2);
    editor.tick();
    BOOST_TEST(editor.desktop.width == 800);
    // The point is in unscaled coordinates: at scale 2 the probe covers the pixels 20 to 40, and
    // (19, 19) lands on 38.
    BOOST_TEST(editor.pixel({19, 19}) == 0x336699);
    BOOST_TEST(editor.pixel({300, 100}) != 0x336699);
}

BOOST_AUTO_TEST_CASE(OnlyWhatChangesIsPainted) {
    Editor editor;
    editor.tick(100);
    BOOST_TEST(editor.takePaintedPixels() == 0);

    ProbeControl& a = editor.find<ProbeControl>("A");
    ProbeControl& b = editor.find<ProbeControl>("B");
    a.draws = b.draws = 0;
    editor.drag("A", 0, -5);
    editor.tick();
    BOOST_TEST(a.draws == 1);
    BOOST_TEST(b.draws == 0);
    // The probe measures 10 by 10 and one more pixel is painted on each side, which gives at most
    // 144 pixels.
    BOOST_TEST(editor.takePaintedPixels() <= 12 * 12);
}

BOOST_AUTO_TEST_CASE(DirtyRectanglesAreMerged) {
    Editor editor;
    // One more pixel on each side
    BOOST_TEST(editor.paint({{10, 10, 10, 10}}) == "9 9 12 12");
    // Two neighbours become one area: together they span 10 to 30, and with the margin 9 to 31, a
    // width of 22. A rectangle inside another adds nothing, in either order, while distant ones
    // stay apart.
    BOOST_TEST(editor.paint({{10, 10, 10, 10}, {20, 10, 10, 10}}) == "9 9 22 12");
    BOOST_TEST(editor.paint({{10, 10, 50, 50}, {20, 20, 5, 5}}) == "9 9 52 52");
    BOOST_TEST(editor.paint({{20, 20, 5, 5}, {10, 10, 50, 50}}) == "9 9 52 52");
    BOOST_TEST(editor.paint({{10, 10, 10, 10}, {300, 200, 10, 10}}) == "299 199 12 12; 9 9 12 12");
    BOOST_TEST(editor.paint({{10, 10, 0.5f, 10}}).empty());
    // Cut off at the editor's edge: from 389 to 400 and from 289 to 300 there are 11 pixels left.
    // Rectangles with NAN or a width of half a pixel paint nothing.
    BOOST_TEST(editor.paint({{390, 290, 50, 50}}) == "389 289 11 11");
    BOOST_TEST(editor.paint({{NAN, 0, 10, 10}, {0, 0, NAN, 10}}).empty());

    std::vector<AM_Rect> many;
    // Nine small rectangles on a grid of three by three, too far apart to touch. At most eight
    // areas may result, so some have to be joined all the same.
    for (int i = 0; i < 9; ++i) {
        const AM_Rect rect{i % 3 * 150.f, i / 3 * 120.f, 5, 5};
        editor.viewMan().addDirtyRect(&rect);
    }
    editor.desktop.presented.clear();
    editor.tick();
    BOOST_TEST(editor.desktop.presented.size() <= 8u);

    editor.viewMan().setGuiScale(1.5f);
    editor.tick();
    // The edges 10 and 20 scale to 15 and 30; the margin of one pixel is added after scaling,
    // giving 14 to 31.
    BOOST_TEST(editor.paint({{10, 10, 10, 10}}) == "14 14 17 17");
}

BOOST_AUTO_TEST_CASE(AnExcludedAreaIsNeitherPaintedNorPressed) {
    Editor editor;
    const AM_Rect excluded{0, 0, 50, 50};
    editor.viewMan().setExcludedRect(&excluded);
    BOOST_TEST(editor.paint({{20, 20, 100, 100}}) == "20 50 100 70; 50 20 70 30");
    // The probe lies at 10 to 20, wholly within the excluded square of 50, so the click must not
    // reach it.
    editor.click("A");
    BOOST_TEST(editor.find<ProbeControl>("A").take().empty());
}

BOOST_AUTO_TEST_CASE(ControlsOfHigherLevelsAreOnTop) {
    Editor editor;
    editor.addSkin("CONTROL type='Probe' name='C' bounds='10 10 10 10' parent='Back'\n");
    ProbeControl& a = editor.find<ProbeControl>("A");
    AM_ViewMan& viewMan = editor.viewMan();
    editor.click({15, 15});
    BOOST_TEST(a.take().empty()); // later siblings lie above
    a.setOrderLevel(10);
    viewMan.addToControlOrder(&a);
    editor.click({15, 15});
    BOOST_TEST(a.take() == "down up");

    ProbeControl& b = editor.find<ProbeControl>("B");
    b.setOrderLevel(5);
    viewMan.addToControlOrder(&b);
    // The order follows the level and not the time of adding: B with level 5 comes before A with
    // level 10, though it was added later.
    BOOST_TEST(viewMan.getControlOrder(&b) == 0);
    BOOST_TEST(viewMan.getControlOrder(&a) == 1);
    BOOST_TEST(viewMan.removeFromControlOrder(&a));
    BOOST_TEST(!viewMan.removeFromControlOrder(&a));
    BOOST_TEST(viewMan.getControlOrder(&a) == -1);
}
