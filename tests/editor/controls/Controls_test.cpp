#include "support/ControlTables.h"

#include <boost/test/unit_test.hpp>

// Every type of this folder, and what a user does to it.

static const ControlType k_Types[] = {
    {"Knob"},          {"Label", {"labeltext", "parentLabel", "metaDisplay", "fitTextToRect", "font"}},
    {"Button On-Off"}, {"Slider"},
    {"Meter"},         {"LayerSelector"},
    {"InfoDisplay"},   {"GSwitch"},
    {"FaderBox16"},    {"Display"},
    {"KeyboardV2"},
    {"ControlLink"},
    {"MultiKnob"},
    {"Radio/Buttongroup"},
    {"RadiusDial"},
    {"Rec_Knob"},
    {"Scale4"},
    {"SnapshotDial"},
};

// Cut goes from 0 to 150, its default is 150.
static const GestureRow k_Gestures[] = {
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "drag 0 -20", 70, 1, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "fine 0 -20", 50.2f, 1, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "wheel 2", 54, 1, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "double", 150, 1, 2},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "click", 50, 0, 1},
    {"Knob", "Knob Value", "VCF0:Cut", "", 50, "type 12.5", 12.5f, 1, 1},
};

BOOST_FIXTURE_TEST_SUITE(Controls, EditorFixture)

BOOST_AUTO_TEST_CASE(gestures) {
    checkGestures(*this, k_Gestures);
}

BOOST_AUTO_TEST_CASE(any_skin_is_survived) {
    checkHostileSkins(*this, k_Types);
}

BOOST_AUTO_TEST_CASE(skins_come_back_as_they_were_written) {
    checkRoundTrips(*this, k_Types);
}

BOOST_AUTO_TEST_SUITE_END()
