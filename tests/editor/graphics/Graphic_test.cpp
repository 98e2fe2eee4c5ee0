/*
 * Checks how graphics form trees, how a strip of frames chooses what to draw, and which lines a
 * graphic writes to a skin. The strip is filled with frames that paint nothing but append their
 * name and drawing values to one shared string, so the choice of frames can be compared as text.
 * The remaining cases use plain graphics and look at searching, use counts and properties.
 */
#include "editor/graphics/Graphic.h"

#include "editor/graphics/Context.h"
#include "editor/graphics/MultiFrameGraphic.h"
#include "editor/graphics/Rect.h"
#include "foundation/Format.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <memory>

BOOST_AUTO_TEST_SUITE(graphics)

namespace {

/// Notes how it is drawn.
struct Frame : AM_Graphic {
    Frame(const char* name, std::string* notes) : AM_Graphic(nullptr, 0), notes(notes) { setName(name); }
    void draw(AM_Context&, const AM_Rect&, float value, float angle, float opacity, AM_Colour*, AM_Colour*) override {
        *notes += AM_STD::formatText("%s %.2f %.2f %.2f; ", getName(), value, angle, opacity);
    }
    std::string* notes;
};

// The frames keep a pointer to the notes, so the notes are declared first and outlive the strip.
// Copying a Strip would leave the frames writing to the old one's notes.
struct Strip {
    std::string notes;
    AM_MultiFrameGraphic strip{nullptr, 0};

    Strip(const char* name, int numFrames) {
        strip.setName(name);
        // Numbers are padded to three digits so that order by name is also order by number;
        // without that "f10" would come before "f2".
        for (int i = numFrames - 1; i >= 0; --i) // they sort themselves
            strip.addChild(new Frame(AM_STD::formatText(i < 10    ? "f00%d"
                                                        : i < 100 ? "f0%d"
                                                                  : "f%d",
                                                        i)
                                         .c_str(),
                                     &notes));
    }
    std::string draw(float value) {
        notes.clear();
        AM_Context context(4, 4);
        // The cast calls the base class's short form of draw, which fills in angle 0 and opacity
        // 1, as the knob rows show.
        static_cast<AM_Graphic&>(strip).draw(context, {0, 0, 4, 4}, value);
        return notes;
    }
};

} // namespace

BOOST_AUTO_TEST_CASE(a_strip_picks_turns_or_blends_frames) {
    // A plain strip takes the nearest frame: 0.506 of 100 steps is 50.6, so f051. Values outside
    // the strip draw nothing, even those far too large for an int. With rot270, 0.5 falls halfway
    // between f001 and f002; a step is 270 / 3 = 90 degrees, so they are turned by -45 and 45 and
    // the second is laid over the first at half opacity. With LED, the strip's own value picks the
    // place between frames and the drawn value acts as opacity.
    const struct {
        const char* name;
        int numFrames;
        float lamp, value;
        const char* drawn;
    } cases[] = {{"knob", 101, 0, 0.5f, "f050 0.50 0.00 1.00; "},
                 {"knob", 101, 0, 0.504f, "f050 0.50 0.00 1.00; "},
                 {"knob", 101, 0, 0.506f, "f051 0.51 0.00 1.00; "},
                 {"knob", 101, 0, 1.1f, ""},
                 {"knob", 101, 0, 1e20f, ""},
                 {"knob", 101, 0, -1e20f, ""},
                 {"knob", 0, 0, 0.5f, ""},
                 {"pointer_rot270", 4, 0, 0.5f, "f001 0.50 -45.00 1.00; f002 0.50 45.00 0.50; "},
                 {"pointer_rot270", 4, 0, 1, "f003 1.00 0.00 1.00; "},
                 {"lamp_LED", 2, 0.25f, 1, "f000 1.00 0.00 1.00; f001 1.00 0.00 0.25; "},
                 {"lamp_LED", 2, 1, 0.5f, "f001 1.00 0.00 0.50; "}};
    for (const auto& [name, numFrames, lamp, value, drawn] : cases) {
        Strip strip(name, numFrames);
        strip.strip.setValue(lamp);
        BOOST_CHECK_EQUAL(strip.draw(value), drawn);
    }
}

BOOST_AUTO_TEST_CASE(frames_have_numbers) {
    Strip strip("knob", 3);
    BOOST_CHECK_EQUAL(strip.strip.getNumFrames(), 3);
    // An unknown name gives -1, while an index past the end gives the last frame's name.
    BOOST_CHECK_EQUAL(strip.strip.findFrameIndex("f001"), 1);
    BOOST_CHECK_EQUAL(strip.strip.findFrameIndex("f003"), -1);
    BOOST_CHECK_EQUAL(strip.strip.getFrameName(7), "f002");
}

BOOST_AUTO_TEST_CASE(only_graphics_are_children) {
    CapturedLog log;
    AM_Graphic graphic(nullptr, 0);
    AM_MultiFrameGraphic strip(nullptr, 0);
    AM_Tree other;
    graphic.addChild(&other);
    strip.addChild(&other);
    // One sum covers both: it is zero only if neither took the plain tree node as a child.
    BOOST_CHECK_EQUAL(graphic.getNumChildren() + strip.getNumFrames(), 0);
    BOOST_CHECK(log.take().find("TROUBLE in AM_Graphic::add!") != std::string::npos);
}

// A match needs both name and id, and case counts. Two graphics share the name "knob", so the id
// alone decides whether the child or the sibling is found.
BOOST_AUTO_TEST_CASE(search_goes_through_children_and_siblings) {
    AM_Graphic first(nullptr, 0);
    first.setName("first");
    auto* const child = new AM_Graphic(nullptr, 1);
    child->setName("knob");
    first.addChild(child);
    auto* const later = new AM_Graphic(nullptr, 2);
    later->setName("knob");
    first.addSibling(later);
    BOOST_CHECK(first.findGraphic("first", 0) == &first);
    BOOST_CHECK(first.findGraphic("knob", 1) == child);
    BOOST_CHECK(first.findGraphic("knob", 2) == later);
    BOOST_CHECK(!first.findGraphic("Knob", 1));
    BOOST_CHECK(!first.findGraphic("knob", 0));

    // Only the first acquire is passed on to the child, so its count stays at 1 after the second.
    // Siblings aren't touched.
    first.acquire();
    first.acquire();
    BOOST_CHECK_EQUAL(child->getUseCount(), 1);
    BOOST_CHECK_EQUAL(later->getUseCount(), 0);
}

BOOST_AUTO_TEST_CASE(skin_lines) {
    AM_Graphic graphic(nullptr, 0);
    graphic.setName("thing");
    // The rows work on one graphic, so their order matters: 12.5 stays in place for the rows after
    // it. A width of zero or one that isn't a number is ignored. Only the exact word "yes" makes
    // it scalable, so "YES" switches it off. The height is never set and keeps its default.
    const struct {
        const char *name, *value, *width, *scalable;
    } rows[] = {{"", "", "256.00", "yes"},          {"width", "12.5", "12.50", "yes"},
                {"width", "0", "12.50", "yes"},     {"width", "wide", "12.50", "yes"},
                {"scalable", "YES", "12.50", "no"}, {"scalable", "yes", "12.50", "yes"},
                {"unknown", "1", "12.50", "yes"}};
    for (const auto& [name, value, width, scalable] : rows) {
        graphic.readProperty(name, 0, value);
        std::string skin;
        graphic.receiveMessage(nullptr, AM_Message_WriteSkin, 0, &skin);
        BOOST_CHECK_EQUAL(skin, AM_STD::formatText("\n\nGRAPHIC name='thing' path='0' type='no type'"
                                                   "\nGR_PROPERTY graphic='thing' name='width' id='0' value='%s'"
                                                   "\nGR_PROPERTY graphic='thing' name='height' id='0' value='256.00'"
                                                   "\nGR_PROPERTY graphic='thing' name='scalable' id='0' value='%s'",
                                                   width, scalable));
    }
}

BOOST_AUTO_TEST_SUITE_END()
