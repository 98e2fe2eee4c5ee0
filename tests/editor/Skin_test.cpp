/*
 * Runs the editor in the skin that EditorFixture loads when it is given no layout, and checks what
 * a user would meet there: pages, menus, undo, themes, sizes and the painted picture. Controls are
 * addressed by their names in the skin, so renaming one there means renaming it here too. Input
 * goes through calls such as click, drag, type and key, and tick lets the editor carry out what it
 * has put off before a check reads the result. "WarpPlate" is what shows when none of the other
 * pages is open.
 */
#include "editor/graphics/Context.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

#include <thread>

// The skin that ships. With QUILLANE_LOOK=<folder> each of its pages ends up there as a picture.

namespace {

// One row ties the press that leads to a page to a control whose visibility proves that the page
// is open.
struct Page {
    const char* name;
    const char* button;  // opens it
    float place;         // where on the button
    const char* control; // shows there
};
// "Tabs" is one wide control with several pages behind it, so its four rows differ only in the
// place: 0.1 is a tenth of its width from the left. The other buttons are pressed in the middle.
constexpr Page pages[] = {{"modulation", "Tabs", 0.1f, "TuneDepth"},     {"effects", "Tabs", 0.4f, "ChorusSpeed2"},
                          {"voice", "Tabs", 0.6f, "VoicePan"},           {"arpeggiator", "Tabs", 0.9f, "StepMod"},
                          {"presets", "Browse", 0.5f, "_ModulePresets"}, {"midi", "Midi", 0.5f, "MidiAssigns"},
                          {"setup", "Setup", 0.5f, "DisplayPreferences"}};

} // namespace

// Every page gets a fresh editor, so it has to open from the initial state and not from the page
// before it.
BOOST_AUTO_TEST_CASE(every_page_of_the_shipped_skin_opens) {
    for (const Page& page : pages) {
        BOOST_TEST_CONTEXT(page.name) {
            EditorFixture editor;
            BOOST_TEST(editor.viewMan().getBounds().width == 1042);
            BOOST_TEST(editor.viewMan().getBounds().height == 460);
            editor.click(editor.on(page.button, page.place));
            BOOST_TEST(editor.find(page.control).isVisible());
            // Twenty rounds of 10 ms give that thread at least 200 ms, and the tick in each round
            // lets the editor take in what has arrived so far.
            for (int i = 0; i < 20; i++) { // the images come from another thread
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                editor.tick();
            }
        }
    }
}

// Tries all nine pairs of the three buttons, each with itself included, and then the ways to
// presets and tunings that start elsewhere.
BOOST_AUTO_TEST_CASE(every_page_leads_to_every_other_one_and_back_to_the_knobs) {
    EditorFixture editor;
    // Checks all five at once: the named one has to be visible and the other four hidden. The
    // string_view is needed because == on two plain char pointers would compare addresses.
    const auto shows = [&](const char* only) {
        for (const char* const name : {"WarpPlate", "SoundPage", "TuningPage", "MidiPage", "SetupPage"})
            BOOST_TEST(editor.find(name).isVisible() == (std::string_view(name) == only), name);
    };
    static constexpr std::pair<const char*, const char*> buttons[] = {
        {"Browse", "SoundPage"}, {"Midi", "MidiPage"}, {"Setup", "SetupPage"}};
    for (const auto& [from, fromPage] : buttons)
        for (const auto& [to, toPage] : buttons)
            BOOST_TEST_CONTEXT(from << " to " << to) {
                editor.click(from);
                shows(fromPage);
                editor.click(to); // the same place, where the button of an open page leads back
                shows(from == to ? "WarpPlate" : toPage);
                // After "Browse to Midi" the page of Midi is still open and a third click closes
                // it. After "Browse to Browse" the second click has closed it already, and a third
                // would open it again.
                if (from != to)
                    editor.click(to);
                shows("WarpPlate");
            }

    // Presets and tunings are told apart by the label "_PresetType", which has to follow whichever
    // way the user came in.
    editor.click(editor.on("Tabs", 0.6f));
    editor.click("Tuning");
    shows("TuningPage");
    BOOST_TEST(editor.find("_PresetType").getText() == "Tunings");
    editor.click("Browse");
    shows("SoundPage");
    BOOST_TEST(editor.find("_PresetType").getText() == "Presets");
    editor.click("CloseBrowser");
    shows("WarpPlate");

    // The file can stay empty because it is only listed here, not loaded. The rescan puts it into
    // the list before the menu opens.
    editor.write(editor.data / "Presets/Quillane/A.v2o", "");
    editor.interface().rescanPresets(nullptr);
    editor.click("PresetField");
    editor.type("m\n"); // "more in Browse"
    shows("SoundPage");
    BOOST_TEST(editor.find("_PresetType").getText() == "Presets");
}

BOOST_AUTO_TEST_CASE(the_hint_in_setup_stays_while_a_table_beside_it_moves) {
    EditorFixture editor;
    editor.click("Setup");
    editor.tick();
    // One wheel step over the table, with a tick before it to settle and one after it to react.
    // Only the beginning of the hint is compared, so the rest of its wording may change.
    editor.wheel("DisplayPreferences", 1);
    editor.tick();
    BOOST_TEST(editor.find("PreferencesMenuInfo").getText().starts_with("* We recommend"));
}

BOOST_AUTO_TEST_CASE(a_tuning_is_undone_where_it_shows) {
    EditorFixture editor;
    editor.write(editor.data / "Tunefiles/High.tun", "[Tuning]\nnote 0=100\n");
    // The tuning was written after the editor had opened, so the editor is closed and opened again
    // before its list is used.
    editor.close();
    editor.open();
    editor.click(editor.on("Tabs", 0.6f));
    editor.click("Tuning");
    // Rows are 16 units high: 24 is the middle of the second one, and dividing by the height of
    // 288 makes it the fraction that on() takes.
    const AM_Point second = editor.on("_ModulePresets", 0.5f, 24 / 288.f); // behind "none"
    editor.click(second);
    BOOST_TEST(editor.getText("VCC:MTunN") == "High");
    editor.click("CloseBrowser");
    // Leaves the tab with the tuning, so that undo has to turn back to it and not just restore the
    // name.
    editor.click(editor.on("Tabs", 0.1f));
    BOOST_TEST(!editor.find("Tuning").isVisible());
    editor.viewMan().undo();
    BOOST_TEST(editor.getText("VCC:MTunN") == "");
    BOOST_TEST(editor.find("Tuning").isVisible());
}

BOOST_AUTO_TEST_CASE(another_theme_keeps_the_page) {
    EditorFixture editor;
    editor.drag("Cutoff", 0, 30);
    const float cutoff = editor.get("VCF0:Cut");
    editor.click(editor.on("Tabs", 0.6f));
    editor.click("Tuning");
    // The load is only scheduled and has happened after two ticks. Both ways are tried, and the
    // open page and the kind of list in it have to come through each.
    for (const int theme : {1, 0}) {
        editor.viewMan().scheduleThemeLoad(theme);
        editor.tick(2);
        BOOST_TEST(editor.find("TuningPage").isVisible());
        BOOST_TEST(editor.find("_PresetType").getText() == "Tunings");
    }
    editor.viewMan().undo();
    BOOST_TEST(editor.get("VCF0:Cut") == cutoff); // what there was to undo has gone with the old one
    editor.click("CloseBrowser");
    // The list was last used for tunings. Opened by the instrument's own button, it has to hold
    // presets again.
    editor.click("Browse");
    BOOST_TEST(editor.find("_PresetType").getText() == "Presets");
    editor.click("CloseBrowser");

    // Undo turns to the page of what it changes.
    editor.click(editor.on("Tabs", 0.6f));
    editor.drag("VoicePan", 0, 30);
    editor.click(editor.on("Tabs", 0.1f));
    BOOST_TEST(!editor.find("VoicePan").isVisible());
    editor.viewMan().undo();
    BOOST_TEST(editor.find("VoicePan").isVisible());
}

BOOST_AUTO_TEST_CASE(the_theme_that_is_there_takes_nothing_from_undo) {
    EditorFixture editor;
    editor.drag("Cutoff", 0, 30);
    editor.click("Size");
    editor.type("d\n"); // "Dark"
    editor.tick(2);
    BOOST_TEST(editor.getText("PCore:GFile") == "Dark");
    // The one step is the drag. Choosing the theme that is already loaded must neither add a step
    // nor clear the history, as a real change of theme does.
    BOOST_TEST(editor.countUndoSteps() == 1);
}

BOOST_AUTO_TEST_CASE(another_default_theme_leaves_open_songs_alone) {
    // Two editors at once: the first changes the default, the second stands for a song that is
    // open meanwhile.
    EditorFixture editor, other;
    const std::string theme = other.viewMan().findCurrentScript()->name;
    other.drag("Cutoff", 0, 30);
    editor.viewMan().scheduleThemeLoad(1);
    editor.tick(2);
    BOOST_TEST(editor.viewMan().findCurrentScript()->name != theme);
    editor.click("Size");
    editor.type("m\n"); // "make default"
    other.tick(2);
    BOOST_TEST(other.viewMan().findCurrentScript()->name == theme);
    // The song names no theme of its own, and still it keeps the one it was opened with. Only an
    // editor that opens afterwards, as below, takes the new default.
    BOOST_TEST(other.getText("PCore:GFile") == "");
    BOOST_TEST(other.viewMan().getUndoHistory());
    editor.close();
    editor.open();
    BOOST_TEST(editor.viewMan().findCurrentScript()->name != theme);
}

BOOST_AUTO_TEST_CASE(names_and_values_fit_their_fields) {
    EditorFixture editor;
    // Measures each text that a field can show. The text starts 7 units inside the field and has
    // to end more than 1 unit before the given right edge.
    const auto check = [&](AM_ViewControl& field, float right) {
        const AM_ParamInfo& parameter = *field.getParamInfo(0);
        AM_Context& context = *editor.viewMan().getContext();
        context.setFont(nullptr);
        context.setFontSize(11);
        // Steps of 1 from the lowest to the highest value reach every choice of a parameter that
        // counts in whole numbers.
        for (float value = parameter.minValue; value <= parameter.maxValue; ++value) {
            const std::string text = editor.interface().getParameterText(parameter.ParamID, value);
            // The context measures in pixels of the current scale. Dividing by the scale gives
            // units of the skin, in which the bounds are kept.
            BOOST_TEST(field.getBounds().x + 7 + context.getTextWidth(text) / context.getScale() < right - 1,
                       field.getName() << ": " << text);
        }
    };
    for (const float scale : {0.7f, 1.f, 2.f}) {
        editor.viewMan().setGuiScale(scale);
        // Each field has a partner with "Arrow" after its name, as "Lfo1Wave" has "Lfo1WaveArrow",
        // and the left edge of that one is the limit for the text.
        for (const char* const name :
             {"EnvelopeMode", "Lfo1Wave", "Lfo1Sync", "Lfo1Restart", "Lfo1Polarity", "LfoGWave", "DelayLeft",
              "VoicePriority", "VoiceTrsp", "ArpSync", "ArpOrder", "ArpLoop", "VoiceMode", "Voices"})
            check(editor.find(name), editor.find(name + std::string("Arrow")).getBounds().x);

        AM_Context& context = *editor.viewMan().getContext(); // as the header says them
        context.setFont((editor.data / "Data/Fonts/Roboto-Medium.ttf").c_str());
        context.setFontSize(13);
        for (int i = 0; i < editor.interface().getNumParameters(false); ++i)
            if (const AM_ParamInfo* const parameter = editor.interface().getParameterInfo(i, false);
                parameter && parameter->has(AM_ParamFlag_Automatable)) {
                const std::string text = parameter->name + std::string(": controller forgotten");
                BOOST_TEST(context.getTextWidth(text) / context.getScale() <
                               editor.find("TouchedName").getBounds().width - 4,
                           text);
            }
    }
}

BOOST_AUTO_TEST_CASE(the_arpeggiators_page_switches_it_on) {
    EditorFixture editor;
    editor.click(editor.on("Tabs", 0.9f));
    // The first click has to set the mode to 3 and the second to 0, with the light following at
    // once, without a tick between.
    for (const bool isOn : {true, false}) {
        editor.click("ArpOn");
        BOOST_TEST(editor.get("VCC:Mode") == (isOn ? 3 : 0));
        BOOST_TEST(editor.find("StepLight").isVisible() == isOn);
    }
}

BOOST_AUTO_TEST_CASE(what_is_touched_shows_its_value_over_the_name_of_the_preset) {
    EditorFixture editor;
    // Known values make the texts predictable: a mix of 30 reads "70 : 30", and the chorus is on,
    // so that the click on it shows "Off".
    editor.set("VCF0:Cut", 87);
    editor.set("VCF0:Res", 35);
    editor.set("Chrs:Mix", 30);
    editor.set("main:#Chrs", 1);
    editor.tick();
    for (const auto& [control, value] : {std::pair("Cutoff", "87.00"),
                                         {"Resonance", "35%"},
                                         {"ChorusMix", "70 : 30"},
                                         {"Cubic", "1"},
                                         {"ChorusOn", "Off"}}) {
        // 120 ticks let the display of the previous control run out. Otherwise the picture "at
        // rest" would still contain it.
        editor.tick(120);
        const std::vector<uint8_t> atRest = editor.desktop.picture;
        editor.click(control);
        editor.tick();
        BOOST_TEST(editor.viewMan().getInfo(0).info == value);
        BOOST_TEST((atRest != editor.desktop.picture));
        for (const auto& [place, behind] : {std::pair("TouchedName", "PresetName"), {"TouchedValue", "PresetField"}})
            BOOST_TEST(editor.viewMan().getRootControl()->getControlInPoint(editor.on(place, 0.5f)) ==
                       &editor.find(behind)); // the list of presets is in reach all the time
    }
    BOOST_TEST(editor.viewMan().getInfo(0).title == editor.parameter("main:#Chrs").name);

    // Moving by keyboard counts as touching as well: Down leads from the attack to the field with
    // the title "Mode".
    editor.viewMan().setKeyControlEnabled(true);
    editor.click("Attack");
    editor.key(platform::KeyDown);
    BOOST_TEST(editor.viewMan().getInfo(0).title == "Mode");
    BOOST_TEST(editor.viewMan().getInfo(0).info == "adsr exp");
}

BOOST_AUTO_TEST_CASE(texts_stay_whole_when_something_below_them_changes) {
    EditorFixture editor;
    editor.viewMan().setGuiScale(1.2f);
    editor.tick(30);
    const std::vector<uint8_t> whole = editor.desktop.picture;
    // Repaints a strip 3 units high right under each visible control, one at a time. It is a
    // std::function because it calls itself for the children; siblings are taken by the loop.
    const std::function<void(AM_ViewControl*)> repaintBelow = [&](AM_ViewControl* control) {
        for (; control; control = control->getNextControl()) {
            const AM_Rect& bounds = control->getBounds();
            const AM_Rect below{bounds.x, bounds.y + bounds.height, bounds.width, 3};
            if (control->isVisible())
                editor.viewMan().draw(&below);
            repaintBelow(control->getFirstChildControl());
        }
    };
    // Each partial repaint has to leave the same pixels as the full one. A scale of 1.2 puts many
    // edges between whole pixels.
    repaintBelow(editor.viewMan().getRootControl());
    BOOST_TEST((editor.desktop.picture == whole));
}

BOOST_AUTO_TEST_CASE(a_drag_on_a_depth_without_source_chooses_none) {
    EditorFixture editor;
    editor.set("LFO1:FMS1", 0);
    editor.tick();
    editor.press(editor.on("LfoRateDepth"));
    // The press opens the menu, and -2 puts the pointer two heights above the field, so the
    // release ends a drag and must not pick an entry.
    editor.move(editor.on("LfoRateDepth", 0.8f, -2));
    editor.tick(20);
    editor.release();
    BOOST_TEST(editor.get("LFO1:FMS1") == 0);
    editor.type("g\n"); // the menu has stayed: "Gate"
    BOOST_TEST(editor.get("LFO1:FMS1") != 0);
}

BOOST_AUTO_TEST_CASE(menu_fields_open_at_their_very_edge) {
    EditorFixture editor;
    // 0.02 is 2% of the width from the left edge. The typed letter can change the mode only if the
    // menu has opened there.
    editor.click(editor.on("VoiceModeBox", 0.02f));
    editor.type("m\n"); // "mono"
    BOOST_TEST(editor.get("VCC:Mode") != 0);
}

BOOST_AUTO_TEST_CASE(the_editor_stays_on_the_screen) {
    EditorFixture editor;
    editor.viewMan().setScreenSize(1366, 768);
    editor.set("PCore:GScale", 10); // the song's own
    editor.viewMan().setGuiScale(2);
    // The skin is 1042 wide: at 1.3 that makes 1355, which fits into 1366, while 1.4 would make
    // 1459.
    BOOST_TEST(editor.viewMan().getGuiScale() == 1.3f);
    BOOST_TEST(editor.desktop.width <= 1366);
    BOOST_TEST(editor.get("PCore:GScale") == 10);
    editor.viewMan().setScreenSize(640, 480);
    editor.viewMan().setGuiScale(1);
    // Even 0.7 makes 729 and is wider than this screen, but the scale goes no lower.
    BOOST_TEST(editor.viewMan().getGuiScale() == 0.7f);
}
