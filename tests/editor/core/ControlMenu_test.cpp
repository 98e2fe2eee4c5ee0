/*
 * Opens the menu of a knob bound to VCF0:Cut with simulated clicks and keys, and checks what its
 * entries do to the engine, the parameter and the info text. The learning cases pick an entry by
 * its first letter, then play controller 74 into the engine to see whether a link exists. Steps
 * within a case build on the state left by the earlier ones, so their order matters.
 */
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

using namespace platform;

BOOST_AUTO_TEST_SUITE(control_menus)

static constexpr char skin[] = "CONTROL type='Pane' name='P' bounds='0 0 600 400' parent='root'\n"
                               "CONTROL type='Knob' name='K' bounds='50 50 40 40' parent='P'\n"
                               "PARAMETER control='K' port='Knob Value' module='VCF0' parameter='Cut'\n";

struct Editor : EditorFixture {
    Editor() : EditorFixture(skin) {}

    /// Opens the knob's menu and chooses the entry that begins with the letter.
    void choose(char letter, int times = 1) {
        click("K", ModifierSecondary);
        // Typing the same letter again moves on to the next entry that begins with it: 'M' once is
        // MidiLearn, twice MidiUnLearn, three times the wheel raster. Another entry with M placed
        // among them would shift these counts.
        for (int i = 0; i < times; i++)
            key(letter, 0, std::string(1, letter));
        key(KeyReturn);
        tick(2);
    }
    void moveController(int value) {
        engine.processMidiController(0, 74, value, 0);
        engine.onTimer();
        tick(2);
    }
};

BOOST_FIXTURE_TEST_CASE(learns_and_forgets_a_controller, Editor) {
    const AM_ParamInfo& cutoff = parameter("VCF0:Cut");
    choose('M'); // "MidiLearn"
    BOOST_TEST(viewMan().isMidiLearnTarget(cutoff.ParamID));
    // The learning itself uses up this first movement. The later ones show the scaling: 127 gives
    // the maximum of the parameter and 0 its minimum.
    moveController(10);
    BOOST_TEST(!viewMan().isMidiLearnTarget(cutoff.ParamID));
    BOOST_TEST(viewMan().getInfo(0).title == cutoff.name + std::string(": controller learned"));
    moveController(127);
    BOOST_TEST(get("VCF0:Cut") == cutoff.maxValue);
    moveController(0);
    BOOST_TEST(get("VCF0:Cut") == cutoff.minValue);

    choose('M', 2); // "MidiUnLearn"
    BOOST_TEST(viewMan().getInfo(0).title == cutoff.name + std::string(": controller forgotten"));
    // The value was left at the minimum above, so a link that still existed would show here as the
    // maximum.
    moveController(127);
    BOOST_TEST(get("VCF0:Cut") == cutoff.minValue);

    set("PCore:MidiL", 0); // "none"
    choose('M');
    moveController(127);
    BOOST_TEST(viewMan().getInfo(0).title == cutoff.name + std::string(": no controller"));
}

BOOST_FIXTURE_TEST_CASE(waits_for_a_controller_until_one_comes, Editor) {
    const AM_ParamInfo& cutoff = parameter("VCF0:Cut");
    const auto isWaiting = [&] { return engine.isLearningMidi(); };
    choose('M');
    BOOST_TEST(viewMan().getInfo(0).title == cutoff.name + std::string(": move a controller"));
    BOOST_TEST(isWaiting());
    // A click on the pane, a preset announcement and the wheel leave the waiting on; they may
    // cover its prompt for a while, but it is back after the long tick.
    click({350, 250});
    viewMan().announcePresetName();
    wheel("K", -1);
    tick(40);
    BOOST_TEST(viewMan().getInfo(0).title == cutoff.name); // there's time to read the value
    tick(1300);
    BOOST_TEST(isWaiting());
    BOOST_TEST(viewMan().getInfo(0).title == cutoff.name + std::string(": move a controller"));
    viewMan().setKeyControlEnabled(true);
    click("K");
    type("3");
    key(platform::KeyEscape); // takes the number back
    BOOST_TEST(isWaiting());
    key(platform::KeyEscape);
    BOOST_TEST(!isWaiting());
    choose('M');
    BOOST_TEST(isWaiting());
    choose('M', 2); // "MidiUnLearn"
    BOOST_TEST(!isWaiting());
    choose('M');
    BOOST_TEST(isWaiting());
    close();
    BOOST_TEST(!isWaiting());
    open();
}

BOOST_FIXTURE_TEST_CASE(locks_parameters, Editor) {
    const AM_ParamInfo& cutoff = parameter("VCF0:Cut");
    choose('L');
    BOOST_TEST(cutoff.has(AM_ParamFlag_Locked));
    choose('L');
    BOOST_TEST(!cutoff.has(AM_ParamFlag_Locked));
}

BOOST_FIXTURE_TEST_CASE(wheel_raster, Editor) {
    const auto getRaster = [this] { return viewMan().getStringPreference("All", "MouseWheel Raster", 0, "", 1); };
    BOOST_TEST(getRaster() == "YES");
    choose('M', 3);
    BOOST_TEST(getRaster() == "NO");
    choose('M', 3);
    BOOST_TEST(getRaster() == "YES");
}

BOOST_AUTO_TEST_SUITE_END()
