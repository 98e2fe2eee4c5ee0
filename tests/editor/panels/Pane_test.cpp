#include "editor/panels/Pane.h"

#include "editor/panels/Surface.h"
#include "support/ControlTables.h"

#include <boost/test/unit_test.hpp>

namespace {

const ControlType k_Types[] = {{"Pane", {"layer", "movable", "hideOnInit", "RackMember", "OScache", "FxOnback"}},
                               {"CollPane", {"layer"}},
                               {"RoundedPane", {"layer"}},
                               {"Surface"}};

/// "Pages" has three layers with a pane on each.
struct Pages : EditorFixture {
    Pages()
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 400 300' parent='root'\n"
                        "CONTROL type='Pane' name='Pages' bounds='10 10 200 100' parent='Skin'\n"
                        "PROPERTY control='Pages' name='layer' id='0' value='one'\n"
                        "PROPERTY control='Pages' name='layer' id='1' value='two'\n"
                        "PROPERTY control='Pages' name='layer' id='2' value='three'\n"
                        "CONTROL type='Pane' name='P1' bounds='10 10 50 50' parent='Pages' layerMask='1'\n"
                        "CONTROL type='Pane' name='P2' bounds='10 10 50 50' parent='Pages' layerMask='2'\n"
                        "CONTROL type='Pane' name='P3' bounds='10 10 50 50' parent='Pages' layerMask='4'\n"
                        "CONTROL type='Pane' name='Help' bounds='220 10 50 50' parent='Skin'\n"
                        "PROPERTY control='Help' name='hideOnInit' id='0' value='YES'\n") {}

    AM_View_Pane& pane(const char* name) { return find<AM_View_Pane>(name); }
    std::string shown() {
        std::string names;
        for (const char* const name : {"P1", "P2", "P3", "Help"})
            if (find(name).isVisible())
                names += name;
        return names;
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Pane, Pages)

BOOST_AUTO_TEST_CASE(one_layer_shows) {
    BOOST_TEST(shown() == "P1");
    for (const auto& [value, expected] : std::initializer_list<std::pair<float, const char*>>{
             {2.7f, "P3"}, {1, "P2"}, {3, "P1"}, {-1, "P1"}, {NAN, "P1"}}) {
        pane("Pages").setParameterValue(0, value);
        BOOST_TEST(shown() == expected);
    }
    // Hidden along with its pane, and back on its layer only
    pane("Pages").selectLayer(1);
    pane("Pages").setVisibleInLayers(false, ~0u, false);
    BOOST_TEST(shown() == "");
    pane("Skin").setVisibleInLayers(true, ~0u, false);
    BOOST_TEST(shown() == "P2");
}

BOOST_AUTO_TEST_CASE(hidden_panes_show_only_when_they_are_meant) {
    pane("Skin").setVisibleInLayers(true, ~0u, false);
    BOOST_TEST(!find("Help").isVisible());
    find("Help").setVisibleInLayers(true, ~0u, false);
    BOOST_TEST(find("Help").isVisible());
}

BOOST_AUTO_TEST_CASE(names_and_children_turn_the_page) {
    viewMan().setHighlightedName("two");
    BOOST_TEST(shown() == "P2");
    pane("Pages").receiveMessage(&find("P3"), AM_Message_Reveal, 0, nullptr);
    BOOST_TEST(shown() == "P3");
    // Not while the user works on a control that would vanish
    viewMan().setActiveControl(&find("P3"));
    pane("Pages").receiveMessage(&find("P1"), AM_Message_Reveal, 0, nullptr);
    BOOST_TEST(shown() == "P3");
}

BOOST_AUTO_TEST_CASE(a_layer_called_minus_collapses_the_pane) {
    addSkin("CONTROL type='Pane' name='Frame' bounds='0 200 100 80' parent='Skin'\n"
            "CONTROL type='CollPane' name='Fold' bounds='0 40 100 40' parent='Frame'\n"
            "PROPERTY control='Fold' name='layer' id='1' value='-'\n");
    for (int i = 0; i < 2; ++i) { // once more changes nothing
        pane("Fold").selectLayer(1);
        BOOST_TEST(find("Frame").getBounds().height == 40);
    }
    for (int i = 0; i < 2; ++i) {
        pane("Fold").selectLayer(0);
        BOOST_TEST(find("Frame").getBounds().height == 80);
    }
}

BOOST_AUTO_TEST_CASE(a_pane_takes_no_control_that_contains_it) {
    pane("P1").receiveMessage(&find("Skin"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    pane("P1").receiveMessage(&find("P1"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    BOOST_TEST(find("P1").getParentControl() == &find("Pages"));
    pane("P1").receiveMessage(&find("Help"), AM_Message_PaneEmbedToLayerReply, 1, nullptr);
    BOOST_TEST(find("Help").getParentControl() == &find("P1"));
}

BOOST_AUTO_TEST_CASE(panes_above_overlays_are_counted_once) {
    const auto suspended = [&] { return viewMan().getOrderedControls().empty(); };
    find("P1").setOrderLevel(1);
    viewMan().addToControlOrder(&find("P1"));
    find("Help").setVisibleInLayers(true, ~0u, false);
    BOOST_TEST(!suspended());
    find("Help").setProperty("isAboveOverlays", 0, "YES"); // while it shows
    find("Help").setVisibleInLayers(true, ~0u, false);
    BOOST_TEST(suspended());
    AM_ViewControl& help = find("Help");
    help.unlink();
    delete &help; // while it shows
    BOOST_TEST(!suspended());
}

BOOST_AUTO_TEST_CASE(a_movable_pane_stays_inside_its_parent) {
    addSkin("CONTROL type='Pane' name='Note' bounds='300 100 60 40' parent='Skin'\n"
            "PROPERTY control='Note' name='movable' id='0' value='YES'\n");
    drag("Note", -20, 10);
    BOOST_TEST((find("Note").getBounds() == AM_Rect{280, 110, 60, 40}));
    drag("Note", 900, 900);
    BOOST_TEST((find("Note").getBounds() == AM_Rect{340, 260, 60, 40}));
}

BOOST_AUTO_TEST_CASE(a_cached_image_follows_its_children) {
    addSkin("COLOUR name='dark' rgba='102030ff'\nCOLOUR name='light' rgba='a0b0c0ff'\n"
            "CONTROL type='Pane' name='Cached' bounds='220 100 80 80' parent='Skin'\n"
            "PROPERTY control='Cached' name='useOffscreen' id='0' value='YES'\n"
            "CONTROL type='Pane' name='Spot' bounds='10 10 40 40' parent='Cached'\n"
            "PROPERTY control='Spot' name='colours' id='0' value='dark'\n");
    tick();
    BOOST_TEST(pixel({250, 130}) == 0x102030u);
    find("Spot").setColour(viewMan().findColour("light"), 0);
    tick();
    BOOST_TEST(pixel({250, 130}) == 0xa0b0c0u);
    viewMan().invalidate(); // painted from the image
    BOOST_TEST(pixel({250, 130}) == 0xa0b0c0u);
}

BOOST_AUTO_TEST_CASE(any_skin_is_survived) {
    checkHostileSkins(*this, k_Types);
}

BOOST_AUTO_TEST_CASE(skins_come_back_as_they_were_written) {
    checkRoundTrips(*this, k_Types);
}

BOOST_AUTO_TEST_SUITE_END()
