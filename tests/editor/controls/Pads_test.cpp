/*
 * Moves two-axis pads and range controls with a simulated pointer and reads back the engine
 * parameters they drive. The fixture lays out one pad and one range as skin text, then points the
 * range at a target by writing that parameter's id into another parameter. Drags, double clicks,
 * typed numbers and undo run through the editor, while the checks mostly read the engine and not
 * the picture. Values set past the controls need ticks before the offsets' limits follow.
 */
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

// Pads and what they move. The axes and their targets are parameters that only other products have.

namespace {

struct PadFixture : EditorFixture {
    PadFixture()
        : EditorFixture(
              "CONTROL type='XY' name='Pad' bounds='10 10 107 107' parent='Skin' layerMask='1'\n"
              "PARAMETER control='Pad' port='X Value' module='PCore' parameter='X_2'\n"
              "PARAMETER control='Pad' port='Y Value' module='PCore' parameter='Y_2'\n"
              "CONTROL type='MetaRange' name='Range' bounds='200 10 107 40' parent='Skin' layerMask='1'\n"
              "GRAPHIC type='rounded rect' name='marker'\nGR_PROPERTY graphic='marker' name='width' value='40'\n"
              "GR_PROPERTY graphic='marker' name='height' value='10'\n"
              "PROPERTY control='Range' name='graphics' id='3' value='marker'\n"
              "PARAMETER control='Range' port='Upper' module='PCore' parameter='ML31'\n"
              "PARAMETER control='Range' port='Lower' module='PCore' parameter='MR31'\n"
              "PARAMETER control='Range' port='Param' module='PCore' parameter='MT31'\n",
              getEditorTypes(), 8) {
        set("VCF0:Cut", 50);
        set("PCore:MT31", static_cast<float>(parameter("VCF0:Cut").ParamID));
        tick(2);
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Pads, PadFixture)

BOOST_AUTO_TEST_CASE(the_puck_stays_in_the_field) {
    // The field starts 3 units inside the bounds and spans about 100 for -100 to 100. So 75 across
    // gives -100 + 150 = 50, and 25 down gives 100 - 50 = 50, as Y grows upwards.
    click(AM_Point{10 + 3 + 75, 10 + 3 + 25});
    BOOST_TEST(get("PCore:X_2") == 50);
    BOOST_TEST(get("PCore:Y_2") == 50);
    drag("Pad", 500, 500);
    BOOST_TEST(get("PCore:X_2") == 100);
    BOOST_TEST(get("PCore:Y_2") == -100);
    doubleClick("Pad");
    BOOST_TEST(get("PCore:X_2") == 0);
    BOOST_TEST(get("PCore:Y_2") == 0);
}

/// The release that nobody has made is where the pointer was last.
BOOST_AUTO_TEST_CASE(closing_in_the_middle_of_a_press_moves_nothing) {
    drag("Pad", 500, 500);
    press(on("Pad"));
    // Read after the press, because the press itself may already set a value. Only the closing is
    // on trial.
    const float value = get("PCore:X_2");
    close();
    BOOST_TEST(get("PCore:X_2") == value);
}

BOOST_AUTO_TEST_CASE(offsets_reach_as_far_as_the_target) {
    // The offsets reach as far as the target's own span, here 150 for VCF0:Cut. With -1 in place
    // of an id the limit falls back to 100.
    BOOST_TEST(parameter("PCore:ML31").minValue == -150);
    BOOST_TEST(parameter("PCore:MR31").maxValue == 150);
    drag(AM_Point{203.5f + 50 + 16, 12}, 500, 0); // 50 of 150
    BOOST_TEST(get("PCore:ML31") == 150);

    set("PCore:MT31", -1);
    tick(2);
    BOOST_TEST(parameter("PCore:ML31").maxValue == 100);
}

BOOST_AUTO_TEST_CASE(the_marker_drags_the_target) {
    // The scale runs from right to left: 20 of about 100 units are 30 of 150, so a drag to the
    // right takes the target from 50 down to 20.
    drag("Range", 20, 0);
    BOOST_TEST(std::fabs(get("VCF0:Cut") - 20) < 0.01f);
    BOOST_TEST(countUndoSteps() == 1);
    viewMan().undo();
    BOOST_TEST(get("VCF0:Cut") == 50);
}

/// Those of all such controls together
BOOST_AUTO_TEST_CASE(double_clicks_go_through_the_whole_range) {
    addSkin("CONTROL type='MetaRange' name='Other' bounds='200 60 107 40' parent='Skin' layerMask='1'\n"
            "PARAMETER control='Other' port='Upper' module='PCore' parameter='ML31'\n"
            "PARAMETER control='Other' port='Lower' module='PCore' parameter='MR31'\n"
            "PARAMETER control='Other' port='Param' module='PCore' parameter='MT31'\n");
    tick(2);
    const char* clicked = "Range";
    // With the target at 50, offsets of -50 and 100 reach exactly 0 and 150. The next step swaps
    // them, and the one after clears them. The first click goes to one control and the rest to the
    // other, so the place in the cycle can't belong to a single control.
    const float expected[][2] = {{0, 0}, {-50, 100}, {100, -50}, {0, 0}};
    for (const auto& [upper, lower] : expected) {
        find(clicked).mouseDoubleClick({}, 0);
        clicked = "Other";
        BOOST_TEST(get("PCore:ML31") == upper);
        BOOST_TEST(get("PCore:MR31") == lower);
    }
}

BOOST_AUTO_TEST_CASE(a_number_chooses_the_target_in_edit_mode) {
    find("Range").setEditMode(true);
    // Plays a whole text entry: the double click opens it, the message delivers the text, and
    // endInput closes it. The text is copied because the message takes a pointer to writable
    // characters.
    const auto enter = [&](const char* text) {
        doubleClick("Range");
        std::string copy = text;
        find("Range").receiveMessage(&viewMan(), AM_Message_TextInputEnded, 0, copy.data());
        viewMan().endInput();
        return std::string(find("Range").getParamInfo(0)->shortName);
    };
    BOOST_TEST(enter("82") == "ML82");
    BOOST_TEST(find("Range").getParamInfo(2)->shortName == std::string("MT82"));
    // Neither 9 nor 89 is taken, and the earlier connection stays.
    BOOST_TEST(enter("9") == "ML82");
    BOOST_TEST(enter("89") == "ML82");
    BOOST_TEST(find("Range").getName() == std::string("Range"));
}

BOOST_AUTO_TEST_CASE(a_meta_pad_moves_many_and_takes_over_the_selection) {
    addSkin("CONTROL type='MetaXY' name='Meta' bounds='10 150 100 100' parent='Skin' layerMask='1'\n"
            "PARAMETER control='Meta' port='MetaX Value1' module='PCore' parameter='X_1'\n"
            "PARAMETER control='Meta' port='MetaX Value2' module='PCore' parameter='Y_1'\n"
            "PARAMETER control='Meta' port='MetaY Value1' module='VCF0' parameter='Cut'\n");
    // 10 of 100 units across a span of 200 are 20. With Alt the second value of the same axis goes
    // the other way.
    drag("Meta", 10, -10, platform::ModifierAlt);
    BOOST_TEST(get("PCore:X_1") == 20);
    BOOST_TEST(get("PCore:Y_1") == -20);
    BOOST_TEST(get("VCF0:Cut") == 60);
    BOOST_TEST(countUndoSteps() == 1);
    viewMan().undo();
    BOOST_TEST(get("PCore:X_1") == 0);
    BOOST_TEST(get("PCore:Y_1") == 0);
    BOOST_TEST(get("VCF0:Cut") == 50);

    // A sensitivity of -20 turns one unit into 20 the other way, which is -40 on a span of 200.
    find("Meta").setProperty("controlSensitivityX", 0, "-20");
    drag("Meta", 1, 0);
    BOOST_TEST(get("PCore:X_1") == -40);
    viewMan().undo();
    find("Meta").setProperty("controlSensitivityX", 0, "1");

    find("Meta").setProperty("displayMode", 0, "1"); // pan and width
    doubleClick("Meta");
    BOOST_TEST(get("VCF0:Cut") == 150);
    doubleClick("Meta");
    BOOST_TEST(get("VCF0:Cut") == 0);

    find("Meta").setProperty("displayMode", 0, "2"); // to be grabbed within 30 units
    // X_1 at 0 puts the puck in the middle of the 100 units. 0.9 lies 40 units beside it and
    // misses, 0.6 lies 10 beside it and grabs.
    drag(on("Meta", 0.9f, 0.9f), 10, 0);
    BOOST_TEST(get("PCore:X_1") == 0);
    drag(on("Meta", 0.6f, 0.6f), 10, 0);
    BOOST_TEST(get("PCore:X_1") == 20);
}

BOOST_AUTO_TEST_SUITE_END()
