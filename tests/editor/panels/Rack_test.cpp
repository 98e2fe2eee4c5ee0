/*
 * Builds a small skin whose rack is shorter than the members stacked in it, then works it by
 * wheel, drag, menu and message and checks where the members end up. Each case starts from a fresh
 * fixture, so the rack is back at its top. The first two cases read the result through places(),
 * which ticks until the motion has run out; the other two look at layer masks, where a unit of the
 * rack is one bit.
 */
#include "editor/panels/Rack.h"

#include "editor/core/Menu.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

namespace {

/// A rack of 200 units with members of 100, 50 and 80, and a knob in the last one.
struct Racks : EditorFixture {
    Racks()
        : EditorFixture("COLOUR name='Red' rgba='FF0000FF'\n"
                        "CONTROL type='Pane' name='Skin' bounds='0 0 400 400' parent='root'\n"
                        "CONTROL type='Rack' name='Rack' bounds='10 20 120 200' parent='Skin'\n"
                        "PROPERTY control='Rack' name='layer' id='0' value='One'\n"
                        "PROPERTY control='Rack' name='layer' id='1' value='Two'\n"
                        "PROPERTY control='Rack' name='layer' id='2' value='Three'\n"
                        "PROPERTY control='Rack' name='layer' id='32' value='Beyond'\n"
                        "CONTROL type='Pane' name='M1' bounds='0 0 100 100' parent='Rack' layerMask='1'\n"
                        "CONTROL type='Pane' name='M2' bounds='0 0 100 50' parent='Rack' layerMask='2'\n"
                        "CONTROL type='Pane' name='M3' bounds='0 0 100 80' parent='Rack' layerMask='4'\n"
                        "PROPERTY control='M3' name='colours' id='0' value='Red'\n") {
        tick(30);
    }

    AM_View_Rack& rack() { return find<AM_View_Rack>("Rack"); }
    /// Where the members stand in the rack, once they have come to rest: "6,0 6,100 -"; hidden ones are "-".
    std::string places() {
        tick(30);
        std::string text;
        for (const char* const name : {"M1", "M2", "M3"}) {
            const AM_ViewControl& member = find(name);
            text += text.empty() ? "" : " ";
            // The casts cut towards zero, so a position of -11.5 would read as -11.
            text += member.isVisible() ? std::to_string(static_cast<int>(member.getRelativeX())) + "," +
                                             std::to_string(static_cast<int>(member.getRelativeY()))
                                       : "-";
        }
        return text;
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Rack, Racks)

BOOST_AUTO_TEST_CASE(members_are_stacked_and_scrolled) {
    BOOST_TEST(places() == "0,0 0,100 0,150");
    wheel("Rack", -1);
    // The members need 100 + 50 + 80 = 230 units and the rack has 200, which leaves 30 to scroll.
    // One notch reaches that end, so the next changes nothing.
    BOOST_TEST(places() == "0,-30 0,70 0,120");
    wheel("Rack", -1);
    BOOST_TEST(places() == "0,-30 0,70 0,120");
    wheel("Rack", 5);
    BOOST_TEST(places() == "0,0 0,100 0,150");
    for (const int steps : {1, 10}) { // however often the pointer is asked
        drag(on("Rack", 0.97f, 0.3f), 0, 10, 0, steps);
        BOOST_TEST(places() == "0,-11 0,89 0,139");
        // Pulls back further than the 10 pixels before, which ends at the top, so the next round
        // starts from 0 again.
        drag(on("Rack", 0.97f, 0.3f), 0, -20, 0, steps);
    }
    drag(on("Rack", 0.97f, 0.3f), 0, 10, 0, 1);
    BOOST_TEST(places() == "0,-11 0,89 0,139");

    // What is cut off at the rack's edge isn't painted, and what follows the rack is.
    BOOST_TEST(pixel({20, 215}) == 0xFF0000u);
    // The rack ends at y = 20 + 200 = 220, while M3 would reach 20 + 139 + 80 = 239. So 215 still
    // shows its red and 225 doesn't.
    BOOST_TEST(pixel({20, 225}) != 0xFF0000u);

    // Taking the count resets it, so what is read after the ticks was painted by a rack at rest.
    takePaintedPixels();
    tick(10);
    BOOST_TEST(takePaintedPixels() == 0);
}

BOOST_AUTO_TEST_CASE(units_are_switched_by_name) {
    const auto send = [&](int command, const char* unit) {
        rack().receiveMessage(nullptr, AM_Message_ModuleSwitched, command, const_cast<char*>(unit));
    };
    send(AM_View_Rack::HideUnit, "Two");
    BOOST_TEST(places() == "6,0 - 6,100"); // all fits: aside of the left edge
    send(AM_View_Rack::HideUnit, "Unknown");
    send(AM_View_Rack::ShowUnit, "Two");
    BOOST_TEST(places() == "0,0 0,100 0,150");
    send(AM_View_Rack::SelectUnit, "Three");
    // M3 starts at 150, but scrolling ends after 30 units, so it stops at 120 with its lower edge
    // on the rack's.
    BOOST_TEST(places() == "0,-30 0,70 0,120");
    send(AM_View_Rack::SelectUnit, "One");
    BOOST_TEST(places() == "0,0 0,100 0,150");

    click(on("Rack", 0.97f, 0.9f), platform::ModifierSecondary);
    type("s\n"); // "selected on top"
    send(AM_View_Rack::SelectUnit, "Three");
    // M3 leads with its 80 units, and the others follow in their old order at 80 and 80 + 100 =
    // 180.
    BOOST_TEST(places() == "0,80 0,180 0,0");
    rack().hide();
    BOOST_TEST(places() == "- - -");
}

/// Grids name units by the modules' short ids.
BOOST_AUTO_TEST_CASE(members_join_the_unit_of_a_module) {
    const AM_ObjectNameRecord* const module = interface().findModule("VCF0");
    addSkin("PROPERTY control='Rack' name='layer' id='3' value='VCF0'\n"
            "PROPERTY control='M1' name='RackMember' id='0' value='YES'\n");
    find("M1").reassignChildren(module->objectIndex);
    // The unit with id 3 is bit 3 of the mask, 1 << 3 = 8, and replaces the mask of 1 from the
    // skin.
    BOOST_TEST(find("M1").getLayerMask() == 8u);
}

BOOST_AUTO_TEST_CASE(a_control_without_a_unit_gets_one) {
    const int before = rack().getNumLayers();
    AM_ViewControl* const added = rack().addControl(viewMan().createControl("Pane"), ~0u, true);
    // A mask of all bits names no unit, so the control gets a new one, whose index is the old
    // count: after 3 units the mask would be 1 << 3 = 8.
    BOOST_TEST(added->getLayerMask() == 1u << before);
    for (int i = 0; i < 40; ++i)
        rack().createLayer();
    BOOST_TEST(rack().getNumLayers() == AM_View_Rack::k_MaxUnits);
    // Nothing that contains the rack
    rack().receiveMessage(&find("Skin"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    // The skin is the rack's parent. Taking it in would close a ring in the tree of controls, so
    // the message has to leave the parent as it is.
    BOOST_TEST(rack().getParentControl() == &find("Skin"));
}

BOOST_AUTO_TEST_SUITE_END()
