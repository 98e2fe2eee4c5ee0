#include "support/ControlTables.h"

#include <boost/test/unit_test.hpp>

// Controls that show what the engine does, and those that are played: every type, and what a user does to it.

// Cut goes from 0 to 150, its default is 150.
static const GestureRow k_Gestures[] = {
    {"XY", "X Value", "VCF0:Cut", "", 50, "drag -10 0", 31.82f, 1, 1},
    {"XY", "Y Value", "VCF0:Cut", "", 50, "drag 0 999", 0, 1, 1},
    {"MetaXY", "MetaX Value1", "VCF0:Cut", "", 50, "drag 10 -30", 60, 1, 1},
    {"MetaXY", "MetaY Value2", "VCF0:Cut", "", 50, "fine 30 -10", 50.2f, 1, 1},
    {"MetaXY", "MetaY Value1", "VCF0:Cut", "PROPERTY control='C' name='controlSensitivityY' value='2'\n", 50,
     "drag 0 -10", 70, 1, 1},
    {"MetaXY", "MetaY Value1", "VCF0:Cut", "", 50, "wheel 2", 54, 1, 1},
    {"MetaXY", "MetaX Value1", "VCF0:Cut", "", 50, "wheel 2", 50, 0, 0},
    {"MetaXY", "MetaX Value1", "VCF0:Cut", "", 50, "double", 150, 1, 1},
    {"MetaXY", "MetaX Value1", "VCF0:Cut", "", 50, "click", 50, 0, 0},
    {"Keyboard", "InternalKey", "VCC:RNote", "", 0, "click", 66, 0, 0}, // playing is no change
};

BOOST_FIXTURE_TEST_SUITE(ShowAndPlay, EditorFixture)

BOOST_AUTO_TEST_CASE(gestures) {
    checkGestures(*this, k_Gestures);
}

BOOST_AUTO_TEST_SUITE_END()
