/*
 * Plays a table of user gestures on controls and checks where the bar of a value is drawn. A row
 * of the table gives a control type, the port and parameter it is connected to, extra skin lines,
 * a start value, the gesture in words and the value that must come out. checkGestures runs the
 * rows inside the suite's fixture, so a further control type needs a new row and no new code. The
 * second test calls getValueBar directly, with areas worked out by hand.
 */
#include "editor/controls/Painting.h"
#include "support/ControlTables.h"

#include <boost/test/unit_test.hpp>

// Every type of this folder, and what a user does to it.

// Cut goes from 0 to 150, its default is 150.
static const GestureRow k_Gestures[] = {
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "drag 0 -20", 70, 1, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "fine 0 -20", 50.2f, 1, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50.4f, "wheel 3", 53, 1, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "double", 150, 1, 2},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "click", 50, 0, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "type 12.5", 12.5f, 1, 1},
    {"Slider", "Slider Value", "ENV1:SusT", "", 0, "drag 0 -10", 50, 1, 1},
    {"Slider", "Slider Value", "ENV1:SusT", "", 0, "wheel -3", -3, 1, 1},
    {"Slider", "Slider Value", "ENV1:SusT", "", 50, "double", 0, 1, 2},
    {"Slider", "Slider Value", "ENV1:SusT", "PROPERTY control='C' name='wantRTZ' id='0' value='YES'\n", 0, "drag 0 -10",
     0, 0, 1},
    {"Slider", "Slider Value", "LFO1:Wave", "", 0, "click", 4, 1, 1}, // one cell for each of eight values
    {"Display", "integer", "LFO1:Wave", "", 2, "wheel 1", 3, 1, 1},
    {"Display", "integer", "LFO1:Wave", "PROPERTY control='C' name='iterate' id='1' value='yes'\n", 7, "click", 0, 1,
     1},
    {"Button On-Off", "Button Value", "main:#Chrs", "", 1, "click", 0, 1, 1},
    {"Radio/Buttongroup", "Radio 1", "main:#Chrs", "", 1, "click", 0, 1, 1},
    {"LayerSelector", "integer", "VCC:Mode", "", 0, "click", 2, 1, 1},
    {"RadiusDial", "RadiusDial Angle", "VCF0:Res", "", 50, "drag 0 -20", 60, 1, 1},
    {"MultiKnob", "Value", "VCF0:Res", "", 50, "drag 0 -20", 60, 1, 1},
    {"MultiKnob", "Value", "VCF0:Res", "", 50, "wheel 3", 53, 1, 1},
    {"Rec_Knob", "Value", "VCF0:Res", "", 50, "drag 0 -20", 60, 1, 1},
    {"SnapshotDial", "SnapshotDial Value", "VCF0:Res", "", 50, "drag 0 -20", 55.95f, 1, 1},
};

BOOST_FIXTURE_TEST_SUITE(Controls, EditorFixture)

BOOST_AUTO_TEST_CASE(gestures) {
    checkGestures(*this, k_Gestures);
}

// A bar starts at zero, or at the end of the range nearest to zero if the range leaves zero out.
// For 0.5 in -1 to 1, zero lies at 50 and the value at 75, so the bar covers 50 to 75. For -3 in
// -4 to -2 it runs from the right end back to 50. A value of 9 in 1 to 2 is clipped to the full
// area, and an empty range gives an empty bar.
BOOST_AUTO_TEST_CASE(value_bars_stay_in_their_area) {
    const struct {
        float value, minimum, maximum;
        AM_Rect across, up; // in an area of 100 x 100
    } rows[] = {{0.25f, 0, 1, {0, 0, 25, 100}, {0, 75, 100, 25}},
                {0.5f, -1, 1, {50, 0, 25, 100}, {0, 25, 100, 25}},
                {-0.5f, -1, 1, {25, 0, 25, 100}, {0, 50, 100, 25}},
                {1.25f, 1, 2, {0, 0, 25, 100}, {0, 75, 100, 25}},
                {-3, -4, -2, {50, 0, 50, 100}, {0, 0, 100, 50}},
                {9, 1, 2, {0, 0, 100, 100}, {0, 0, 100, 100}},
                {1, 1, 1, {0, 0, 0, 0}, {0, 0, 0, 0}}};
    for (const auto& [value, minimum, maximum, across, up] : rows) {
        const AM_Rect area{0, 0, 100, 100};
        // The third number passed is the extent of the range, not its maximum; 0 is the case that
        // must not be divided by.
        BOOST_TEST((getValueBar(area, value, minimum, maximum - minimum, false) == across), value << " across");
        BOOST_TEST((getValueBar(area, value, minimum, maximum - minimum, true) == up), value << " up");
    }
}

BOOST_AUTO_TEST_SUITE_END()
