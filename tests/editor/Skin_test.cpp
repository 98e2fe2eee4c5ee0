#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

// The skin that ships.

BOOST_AUTO_TEST_CASE(the_shipped_skin_opens) {
    EditorFixture editor;
    BOOST_TEST(editor.viewMan().getBounds().width == 1042);
    BOOST_TEST(editor.viewMan().getBounds().height == 460);
    editor.drag(editor.on("Cutoff"), 0, 20);
    BOOST_TEST(editor.get("VCF0:Cut") < 150);
}
