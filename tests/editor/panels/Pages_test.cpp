// The MIDI and the preferences page, and the pane for learning controllers.

#include "editor/panels/MidiAssignMenu.h"
#include "editor/panels/MidiLearnPane.h"
#include "editor/panels/PreferencesMenu.h"
#include "engine/PreferencesAudio.h"
#include "storage/PreferencesView.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>
#include <numeric>

namespace {

// Opens an editor on a root pane of 800 by 500 called Skin and adds the given lines after it, so
// that a test's controls can name Skin as their parent.
struct Page : EditorFixture {
    explicit Page(const std::string& skin)
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 800 500' parent='root'\n" + skin) {
        tick(2);
    }

    // Picks a menu entry by keyboard: the click opens the menu, the letters move to an entry and
    // Return takes it. Repeating a letter goes on to the next match, so "1111" ends on the fourth
    // entry that begins with 1. A test that must look at the state before the tick has to do these
    // steps itself.
    void choose(AM_Point point, std::string_view letters) {
        click(point);
        type(letters);
        key(platform::KeyReturn);
        tick();
    }
};

/// The table of MIDI controllers. It begins 50 units below its top, a row is 20 high.
struct MidiPage : Page {
    MidiPage()
        : Page("CONTROL type='MidiAssignMenu' name='Table' bounds='0 0 10 10' parent='Skin'\n"
               "PROPERTY control='Table' name='headerOffsetY' id='0' value='50'\n"
               "PROPERTY control='Table' name='FontSize' id='0' value='10'\n"
               "PROPERTY control='Table' name='rowHeightFactor' id='0' value='1.5'\n"
               "PROPERTY control='Table' name='maxDisplayedRows' id='0' value='5'\n") {
        setRows({}); // all editors of a process share them
    }

    // The values are the x positions of the columns, so an enumerator can be used as a coordinate.
    // Bar is the scroll bar.
    enum Column { Parameter = 60, Channel = 220, Controller = 330, Mode = 440, Type = 550, Delete = 655, Bar = 690 };
    // A point 5 units below the upper edge of a displayed row: row 1 begins at 50 + 20 = 70, so
    // its y is 75. Rows count from the one that is scrolled to the top, not from the start of the
    // table.
    static AM_Point cell(int row, Column column) {
        return {static_cast<float>(column), 55 + 20 * static_cast<float>(row)};
    }
    static constexpr AM_Point add{60, 180}, deleteAll{210, 180};

    /// "1:74=Cut normal Continuous7bit", a line each, as the engine has them.
    std::string engineAssigns() {
        return format(AM_PreferencesAudio::getInstance(*engine.getPluginDescription())->getMidiAssignMap());
    }
    // The same text for the table in the editor's preferences view. Comparing it with
    // engineAssigns() tells whether both sides agree after a change.
    std::string shown() { return format(viewMan().getPreferencesView()->getMidiAssignMap()); }

    /// Cutoff on these controllers, as if another instance had changed the table.
    void setRows(const std::vector<int>& controllers) {
        AM_PreferencesAudio& preferences = *AM_PreferencesAudio::getInstance(*engine.getPluginDescription());
        MidiAssignMap& map = preferences.getMidiAssignMap();
        // Emptied first, as the loop adds its rows to what is there.
        map.setNumberOfMIDIassigns(0);
        for (const int controller : controllers)
            map.addAssign({1, static_cast<uint8_t>(controller), AM_MidiMode_Normal, AM_MidiType_Continuous7bit, 0,
                           false, parameter("VCF0:Cut").ParamID});
        preferences.saveMidiAssignMap(*viewMan().getFilesystem(), engine, nullptr);
        tick();
    }

private:
    // One line for each assignment, in the order of the map: channel 1, controller 10 and cutoff
    // give "1:10=Cut normal". A parameter the engine doesn't know is written as "none". The line
    // ends with the mode, so a comparison of these texts says nothing about the type.
    std::string format(MidiAssignMap& map) {
        std::string text;
        for (const AM_MidiAssign& assign : map.getAssigns()) {
            const AM_ParamInfo* const info = engine.getParameterInfo(assign.parameter, false);
            text += std::to_string(assign.channel) + ":" + std::to_string(assign.controller) + "=" +
                    (info ? info->shortName : "none") + " " + MidiAssignMap::getModeNames()[assign.mode] + "\n";
        }
        return text;
    }
};

} // namespace

BOOST_AUTO_TEST_SUITE(pages)

BOOST_FIXTURE_TEST_CASE(midi_assignments_reach_the_engine_at_once, MidiPage) {
    click(add);
    // Dragging upwards counts up: 17 units take the channel from 1 to 3, and 21 units take the
    // controller from 1 to 4. The engine has no assignment yet, because the new row still lacks a
    // parameter.
    drag(cell(0, Channel), 0, -17);
    drag(cell(0, Controller), 0, -21);
    BOOST_TEST(engineAssigns() == "");
    choose(cell(0, Parameter), "V\n"); // the first module's
    BOOST_TEST(engineAssigns() == "3:4=#LFO1 normal\n");
    BOOST_TEST(shown() == engineAssigns());

    drag(cell(0, Channel), 0, 8);  // too short
    drag(cell(0, Channel), 0, 17); // back to 1
    choose(cell(0, Mode), "o");    // "octaves"
    BOOST_TEST(engineAssigns() == "1:4=#LFO1 octaves\n");
    // The second row begins with 3:4, which the first one was made with, although that one has
    // gone back to channel 1 since.
    click(add);
    choose(cell(1, Parameter), "ff"); // "fineSelected"
    BOOST_TEST(engineAssigns() == "1:4=#LFO1 octaves\n3:4=CcOp fineSelected\n");
    const AM_Point channel = cell(1, Channel);
    click(channel);
    // Two steps up again, from 3 to 5, with a click on the same cell just before the drag.
    press(channel, 0, 100);
    move({channel.x, channel.y - 17});
    release();
    BOOST_TEST(shown() == "1:4=#LFO1 octaves\n5:4=CcOp fineSelected\n");
    drag(channel, 0, 17);
    choose(cell(1, Mode), "n"); // only "fineSelected" is there
    BOOST_TEST(shown() == engineAssigns());
    doubleClick(cell(0, Delete)); // doesn't take the next one, too
    BOOST_TEST(engineAssigns() == "3:4=CcOp fineSelected\n");
    BOOST_TEST(shown() == engineAssigns());

    // A newly opened editor has to show the table that the engine kept.
    close();
    open();
    tick();
    BOOST_TEST(shown() == engineAssigns());
}

BOOST_FIXTURE_TEST_CASE(all_of_them_go_after_a_question, MidiPage) {
    setRows({10, 20});
    // Escape leaves the question without touching the rows; Return agrees to it.
    click(deleteAll);
    key(platform::KeyEscape);
    BOOST_TEST(shown() == "1:10=Cut normal\n1:20=Cut normal\n");
    click(deleteAll);
    key(platform::KeyReturn);
    tick();
    BOOST_TEST(engineAssigns() == "");
    BOOST_TEST(shown() == "");
}

BOOST_FIXTURE_TEST_CASE(changes_meet_the_row_that_was_pressed, MidiPage) {
    setRows({10, 20, 30});
    // Controller 20 is held in the second row and dragged one step up, to 21. Meanwhile the first
    // row goes, so 20 moves to the first place and 30 to the second. Going by position, the
    // release would change 30.
    press(cell(1, Controller));
    move({Controller, 55 + 20 - 7});
    setRows({20, 30});
    release();
    BOOST_TEST(engineAssigns() == "1:21=Cut normal\n1:30=Cut normal\n");

    // The menu is opened for controller 30, which then disappears. The choice must not fall on 21,
    // the one row that is left.
    click(cell(1, Mode));
    setRows({21});
    type("f"); // of a row that has gone
    key(platform::KeyReturn);
    BOOST_TEST(engineAssigns() == "1:21=Cut normal\n");

    // The new row stands in the second place and isn't in the engine yet. When 22 takes that
    // place, the choice still belongs to the new row, which ends up behind it as 1:1.
    click(add);
    click(cell(1, Parameter));
    setRows({21, 22}); // a controller was learned
    type("ff");        // "fineSelected"
    key(platform::KeyReturn);
    BOOST_TEST(engineAssigns() == "1:21=Cut normal\n1:22=Cut normal\n1:1=CcOp fineSelected\n");
}

BOOST_FIXTURE_TEST_CASE(the_table_is_the_one_that_plays, MidiPage) {
    setRows({10, 20, 30});
    const std::filesystem::path file = data / "Support/com.orvi.Quillane.midiassign.txt";
    std::string text = read(file);
    const size_t first = text.find("1:10=");
    // Cuts the line out together with its line break: the count runs from the start of "1:10=" to
    // one past the next '\n'.
    write(file, text.erase(first, text.find('\n', first) + 1 - first)); // another process has removed a row
    // The click is on 30, the third row of the table that was shown, while the file has just two
    // rows left. Both removals must count, which leaves 20.
    click(cell(2, Delete));
    BOOST_TEST(engineAssigns() == "1:20=Cut normal\n");

    // A file that can't be written
    std::filesystem::remove(file);
    // A directory in the file's place makes each attempt to write it fail. The change must still
    // reach the engine and the editor, and the user gets a message.
    std::filesystem::create_directory(file);
    click(add);
    choose(cell(1, Parameter), "ff"); // "fineSelected"
    BOOST_TEST(shown() == engineAssigns());
    BOOST_TEST(shown() == "1:20=Cut normal\n1:1=CcOp fineSelected\n");
    tick();
    BOOST_TEST(find("ModalMessageMessageLabel").getText().ends_with("Is a directory."));
    click("ModalMessageConfirmButton");
    tick();
    // The directory is still there, so this checks that later changes work in spite of the
    // failure, too.
    click(cell(1, Delete));
    BOOST_TEST(engineAssigns() == "1:20=Cut normal\n");
    BOOST_TEST(shown() == engineAssigns());
}

BOOST_FIXTURE_TEST_CASE(long_tables_scroll, MidiPage) {
    std::vector<int> controllers(20);
    std::iota(controllers.begin(), controllers.end(), 1);
    setRows(controllers);
    /// Deletes what stands in the first place; tells which row that was.
    const auto takeFirst = [&] {
        // Counts the line breaks before the first difference of the two texts. The controllers are
        // all different, so that difference lies in the removed line: with one whole line before
        // it the result is 1 + 1 = 2.
        const std::string before = engineAssigns();
        click(cell(0, Delete));
        const std::string after = engineAssigns();
        const auto difference = std::mismatch(before.begin(), before.end(), after.begin(), after.end()).first;
        return std::count(before.begin(), difference, '\n') + 1;
    };
    BOOST_TEST(takeFirst() == 1);
    // One notch moves the table by one row, so the second row is now the first one displayed.
    wheel(cell(0, Mode), -1);
    BOOST_TEST(takeFirst() == 2);
    click({Bar, 145}); // the box at the lower end
    BOOST_TEST(takeFirst() == 3);
    // Three rows have gone, which leaves 17, and the new one makes 18. With five displayed at the
    // end, 13 are above them and the 14th comes first.
    click(add); // shows the end
    BOOST_TEST(takeFirst() == 14);
    drag({Bar, 115}, 0, -60);
    BOOST_TEST(takeFirst() == 1);
}

BOOST_AUTO_TEST_CASE(preferences_can_be_chosen) {
    Page page("CONTROL type='Label' name='PreferencesMenuInfo' bounds='400 0 300 90' parent='Skin'\n"
              "CONTROL type='PreferencesMenu' name='Table' bounds='0 0 10 300' parent='Skin'\n"
              "PROPERTY control='Table' name='AddToGroup' id='0' value='AllViews->Looks'\n"
              "PROPERTY control='Table' name='AddToGroup' id='0' value='All->Looks'\n"
              "PROPERTY control='Table' name='AddToGroup' id='0' value='nonsense'\n"
              "PROPERTY control='Table' name='PreferenceDisplayName' id='0' value='DefaultUISize->A size'\n"
              "PROPERTY control='Table' name='ValueDisplayName' id='0' value='All:NO->never'\n"
              "PROPERTY control='Table' name='AddToPreferenceIgnoreList' id='0' value='Graphics Gamma'\n");
    // "Looks": the size, the wheel's raster, antialiasing; then the engine's
    const auto value = [](int row) { return AM_Point{150, 30 + 15.8f * static_cast<float>(row)}; };
    // Reads a preference by its own group and key, whatever the skin calls them.
    const auto get = [&](const char* group, const char* key) {
        return page.viewMan().getStringPreference(group, key, 0, "", 1);
    };
    // The skin displays NO as "never" in the group "All", but the stored value has to stay "NO".
    page.choose(value(1), "n"); // "never"
    BOOST_TEST(get("All", "MouseWheel Raster") == "NO");
    page.choose(value(2), "n");
    BOOST_TEST(get("AllViews", "Text Antialiasing") == "NO");
    // The default size changes the scale of the open editor, yet it must not overwrite the
    // parameter in the song.
    page.set("PCore:GScale", 5);
    page.choose(value(0), "1111");             // "100%" ... "130%"
    BOOST_TEST(page.get("PCore:GScale") == 5); // the song's own
    BOOST_TEST(get("AllViews", "DefaultUISize") == "130%");
    BOOST_TEST(page.viewMan().getGuiScale() == 1.3f);
    BOOST_TEST(page.find("PreferencesMenuInfo").getText().starts_with("* We recommend"));

    // The first ticks let outstanding painting finish, and the first call takes its pixels out of
    // the count. After that, 20 idle ticks must paint nothing.
    page.tick(5);
    page.takePaintedPixels();
    page.tick(20);
    BOOST_TEST(page.takePaintedPixels() == 0); // it rests
}

/// One that brings the editor down isn't there again at the next start.
BOOST_AUTO_TEST_CASE(a_skin_is_chosen_once_it_has_loaded) {
    Page page("ALTERNATIVE filename='Quillane.txt' name='One'\nALTERNATIVE filename='Two.txt' name='Two'\n"
              "CONTROL type='PreferencesMenu' name='Table' bounds='0 0 10 300' parent='Skin'\n");
    page.write(page.data / "Data/Scripts/Two.txt", "CONTROL type='Pane' name='OfTwo' bounds='0 0 90 90' parent='root'");
    const auto isStored = [&] {
        return page.read(page.data / "Support/com.orvi.Quillane.Preferences.txt").find("DefaultSkin:Two") !=
               std::string::npos;
    };
    // Done step by step instead of with choose(), whose tick would already load the skin. Return
    // alone must not store the choice; the next tick loads the skin, and then it is in the file.
    page.click({150, 30});
    page.type("t");
    page.key(platform::KeyReturn);
    BOOST_TEST(!isStored());
    page.tick();
    BOOST_TEST(page.viewMan().findControl("OfTwo"));
    BOOST_TEST(isStored());
}

BOOST_AUTO_TEST_CASE(learning_through_the_pane) {
    Page page("CONTROL type='Knob' name='Cutoff' bounds='50 50 40 40' parent='Skin'\n"
              "PARAMETER control='Cutoff' port='Knob Value' module='VCF0' parameter='Cut'\n"
              "CONTROL type='Pane' name='GeneralLinkOVL' bounds='0 0 9 9' parent='Skin'\n"
              "CONTROL type='MidiLearnPane' name='MidiLearnPane' bounds='0 0 800 500' parent='Skin'\n");
    AM_ViewControl& pane = page.find("MidiLearnPane");
    const int cutoff = page.parameter("VCF0:Cut").ParamID;
    BOOST_TEST(page.pixel(page.on("Cutoff")) != 0u); // marked from the start
    pane.hide();
    pane.show();
    BOOST_TEST(!page.find("GeneralLinkOVL").isVisible());
    page.click("Cutoff");
    BOOST_TEST(page.viewMan().isMidiLearnTarget(cutoff));
    BOOST_TEST(page.countUndoSteps() == 0); // nothing was set
    // A click beside the controls gives up the target.
    page.click({300, 300});
    BOOST_TEST(!page.viewMan().isMidiLearnTarget(cutoff));

    page.click("Cutoff");
    // The controller goes in through the engine, whose timer runs before the editor's tick; after
    // both, the assignment is in the table. A double click on the knob takes it out again.
    page.engine.processMidiController(0, 74, 10, 0);
    page.engine.onTimer();
    page.tick();
    MidiAssignMap& map = page.viewMan().getPreferencesView()->getMidiAssignMap();
    BOOST_TEST(map.findAssignByParameter(cutoff).has_value());
    page.doubleClick("Cutoff");
    page.tick();
    BOOST_TEST(!map.findAssignByParameter(cutoff).has_value());

    pane.hide();
    BOOST_TEST(page.find("GeneralLinkOVL").isVisible());
    // With the pane hidden, the mouse reaches the knob itself again, so the drag counts as an
    // edit.
    page.drag("Cutoff", 0, -20);
    BOOST_TEST(page.countUndoSteps() == 1);
}

BOOST_AUTO_TEST_SUITE_END()
