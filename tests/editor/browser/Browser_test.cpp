/*
 * Tests the preset browser on a small skin of its own, with the tree of folders on the left, the
 * list of presets on the right and two buttons below. The fixture Browser writes five presets to
 * disk whose tunes differ, so the tune tells which one is loaded. Tests press rows by their
 * position, so what they hit depends on the order of the folders and files at that moment. Results
 * are read from the sound, the shown name, the lists, the undo steps and the files themselves.
 * Tagger, near the end, is a second fixture for the tags of a preset.
 */
#include "editor/browser/PresetManager.h"
#include "editor/browser/PresetSaver.h"
#include "editor/browser/PresetSelector.h"
#include "editor/browser/PresetTagger.h"
#include "editor/core/Overlay.h"
#include "storage/ModulePresetList.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>
#include <fstream>

namespace {

// The smallest preset that the tests need; 3 gives "Tune=3.00". Tests compare whole files with
// this text to see that a file is still as it was written here, so a change of the format has to
// be made in this one place.
std::string presetText(int tune) {
    return "#AM=Quillane\n#cm=OSC1\nTune=" + std::to_string(tune) + ".00\n";
}

/// Presets "A" to "D" in the first folder, whose tunes are 1 to 4, and "E" in "Bells".
struct Browser : EditorFixture {
    // The tree covers x from 0 to 150 and the list x from 150 to 400. Both are 160 high, which
    // makes ten rows of 16, and folder() and preset() rely on these numbers. "Tuning" names "Page"
    // as its pane and belongs to a parameter of VCC, so it uses the same browser for tunings.
    explicit Browser(int columns = 1)
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 400 200' parent='root'\n"
                        "CONTROL type='Pane' name='Page' bounds='0 0 400 160' parent='Skin'\n"
                        "CONTROL type='PresetManager' name='_PresetFolders' bounds='0 0 150 160' parent='Page'\n"
                        "CONTROL type='PresetSelector' name='_ModulePresets' bounds='150 0 250 160' parent='Page'\n"
                        "PROPERTY control='_ModulePresets' name='Columns' id='1' value='" +
                        std::to_string(columns) +
                        "'\n"
                        "CONTROL type='PresetSaver' name='Save' bounds='0 170 60 20' parent='Skin'\n"
                        "CONTROL type='PresetSaver' name='Tuning' bounds='70 170 60 20' parent='Skin'\n"
                        "PROPERTY control='Tuning' name='clientpane' id='1' value='Page'\n"
                        "PARAMETER control='Tuning' port='MPreset' module='VCC' parameter='MTunN'\n") {
        // i = 2 writes "C.v2o" with a tune of 3: row and tune always differ by one in the first
        // folder.
        for (int i = 0; i < 4; ++i)
            writePreset(std::string(1, static_cast<char>('A' + i)) + ".v2o", i + 1);
        writePreset("Bells/E.v2o", 5);
        refresh();
    }

    std::filesystem::path presets() const { return data / "Presets/Quillane"; }
    // The name is relative to presets() and may contain folders, as in "Bells/E.v2o".
    void writePreset(const std::string& name, int tune) { write(presets() / name, presetText(tune)); }
    bool exists(const std::string& name) const { return std::filesystem::exists(presets() / name); }
    // Without a name for the list the instrument's own presets are meant. The tick lets the views
    // take over the new list before the next press.
    void refresh() {
        interface().rescanPresets(nullptr);
        tick();
    }

    /// The middle of a row
    AM_Point folder(int row) { return {60, 8.f + 16 * static_cast<float>(row)}; }
    // Row 1 is at 8 + 16 = 24. An x of 200 lies in the first column whether the list has one
    // column or two, which are 125 wide each.
    AM_Point preset(int row) { return {200, 8.f + 16 * static_cast<float>(row)}; }
    /// Chooses from the menu that a press opens: the entries that begin with the letter, in turn.
    void choose(AM_Point point, char letter, int times = 1) {
        click(point, platform::ModifierSecondary);
        // Each letter moves on to the next entry that begins with it: 'm' typed twice passes "make
        // favourite" and stops at "mark as junk". Return then takes that entry, so a new entry
        // with the same letter can shift what a test chooses.
        for (; times > 0; --times)
            type(std::string(1, letter));
        key(platform::KeyReturn);
        tick();
    }

    // Cutting off the fraction loses nothing, as the tests use whole tunes only.
    int tune() { return static_cast<int>(get("OSC1:Tune")); }
    std::string name() {
        return interface().getPresetDisplayName(nullptr) + "." + interface().getPresetSuffix(nullptr);
    }
    // The names run together in the order of the list: "BD" means that B and D are selected and C
    // isn't.
    std::string selected(const char* list = nullptr) {
        std::string names;
        for (const PresetListItem* item = interface().getPresetItems(list); item; item = item->getNext(true))
            names += item->isSelected() ? item->getName() : "";
        return names;
    }
    // An entry without a name leaves no trace here, so an empty result means that there are no
    // names, not that there are no entries.
    std::string listed(const char* list = nullptr) {
        std::string names;
        for (const PresetListItem* item = interface().getPresetItems(list); item; item = item->getNext(true))
            names += item->getName();
        return names;
    }
};

} // namespace

BOOST_AUTO_TEST_SUITE(preset_browser)

BOOST_AUTO_TEST_CASE(a_click_loads_in_one_undo_step) {
    Browser browser;
    browser.click(browser.preset(1));
    BOOST_TEST(browser.tune() == 2);
    BOOST_TEST(browser.name() == "B.v2o");
    BOOST_TEST(browser.selected() == "B");
    BOOST_TEST(browser.countUndoSteps() == 1);
    browser.click(browser.preset(2));
    // One step has to bring back the sound, its name and the selection together.
    browser.viewMan().undo();
    BOOST_TEST(browser.tune() == 2);
    BOOST_TEST(browser.name() == "B.v2o");
    BOOST_TEST(browser.selected() == "B");

    browser.click(browser.preset(7)); // nothing there
    BOOST_TEST(browser.tune() == 2);
    // A is still in the list, but the file no longer holds a preset. The failed load must leave
    // the sound, the selection and the number of undo steps alone, and the next tick brings the
    // message.
    browser.write(browser.presets() / "A.v2o", "no preset");
    const int steps = browser.countUndoSteps();
    browser.click(browser.preset(0));
    BOOST_TEST(browser.tune() == 2);
    BOOST_TEST(browser.countUndoSteps() == steps);
    BOOST_TEST(browser.selected() == "B");
    browser.tick();
    BOOST_TEST(browser.find("ModalMessageMessageLabel").getText().starts_with("\"A.v2o\" couldn't be read from"));
}

BOOST_AUTO_TEST_CASE(it_opens_where_the_sound_comes_from) {
    Browser browser;
    // Hiding and showing the page is what makes the browser look for the folder of the current
    // sound. The result is the list that it then shows.
    const auto reopen = [&] {
        browser.find("Page").hide();
        browser.find("Page").show();
        return browser.listed();
    };
    browser.click(browser.folder(1));
    browser.click(browser.preset(0));
    // The sound is E from "Bells", and the user has only looked into the first folder since.
    browser.click(browser.folder(0));
    BOOST_TEST(reopen() == "E");
    // Now the sound claims to come from "Local", where only D is left. The browser still has to
    // find E in "Bells", and F shows that the folder was read anew, as nothing has called refresh.
    browser.interface().view_setParameter(browser.parameter("PCore:PFold").ParamID, AM_ParameterValue("Local", 5));
    for (const char* name : {"A.v2o", "B.v2o", "C.v2o"})
        std::filesystem::remove(browser.presets() / name);
    browser.writePreset("Bells/F.v2o", 6);
    BOOST_TEST(reopen() == "EF");

    browser.writePreset("Bells/Soft/G.v2o", 7);
    browser.writePreset("Bells/Soft/H.v2o", 8);
    browser.refresh();
    PresetFolder* const bells = browser.interface().getModulePresetRoot(nullptr)->getNext();
    browser.interface().setModulePresetFolder(bells->getNext(), nullptr);
    browser.tick();
    browser.click(browser.preset(0));
    // With its parent closed, "Soft" is out of sight in the tree. Opening the browser has to
    // unfold the parent as well as choose the folder.
    bells->setCollapsed(true);
    browser.click(browser.folder(0));
    BOOST_TEST(reopen() == "GH");
    BOOST_TEST(!bells->isCollapsed());
}

BOOST_AUTO_TEST_CASE(steps_go_on_from_what_the_user_sees) {
    Browser browser;
    // Loads C from the first folder, looks into "Bells" and then asks for the next preset, with
    // the browser open or hidden.
    const auto stepFromC = [&](bool showsBrowser) {
        browser.click(browser.folder(0));
        browser.click(browser.preset(2));
        browser.click(browser.folder(1));
        browser.find("Page").show(showsBrowser);
        browser.viewMan().handleCommand(fourCharacters("nepr"));
        browser.find("Page").show();
        return browser.name();
    };
    // In the open browser the list of "Bells" is what the user sees, so the step leads to E. With
    // the browser hidden only the sound counts, and D follows C.
    BOOST_TEST(stepFromC(true) == "E.v2o");
    BOOST_TEST(stepFromC(false) == "D.v2o");
}

BOOST_AUTO_TEST_CASE(keys_step_through_the_presets) {
    Browser browser;
    browser.click(browser.preset(1));
    browser.key(platform::KeyDown);
    BOOST_TEST(browser.tune() == 3);
    // From C two steps up lead over B to A.
    browser.key(platform::KeyUp);
    browser.key(platform::KeyUp);
    BOOST_TEST(browser.tune() == 1);
    // An unused key has to be reported as such, so that it isn't swallowed.
    BOOST_TEST(!browser.key('J'));
}

BOOST_AUTO_TEST_CASE(several_can_be_selected) {
    Browser browser;
    browser.click(browser.preset(1));
    // Shift selects everything between the last plain click and this one, in either direction:
    // from row 1 to row 3 it is "BCD", from row 2 up to row 0 "ABC".
    const auto shiftClick = [&](int row) { browser.click(browser.preset(row), platform::ModifierShift); };
    shiftClick(3);
    BOOST_TEST(browser.selected() == "BCD");
    // Alt takes a single preset out of the selection and leaves the others.
    browser.click(browser.preset(2), platform::ModifierAlt);
    BOOST_TEST(browser.selected() == "BD");
    browser.click(browser.preset(3)); // one of several: it may be about to be dragged
    BOOST_TEST(browser.selected() == "BD");
    BOOST_TEST(browser.tune() == 2);
    // C isn't part of the selection, so a plain click drops the other two and loads it.
    browser.click(browser.preset(2));
    BOOST_TEST(browser.selected() == "C");
    shiftClick(0);
    BOOST_TEST(browser.selected() == "ABC");
}

BOOST_AUTO_TEST_CASE(presets_are_dragged_to_another_folder) {
    Browser browser;
    browser.click(browser.preset(0));
    browser.click(browser.preset(1), platform::ModifierShift);
    BOOST_TEST(browser.desktop.dragType == AM_DragDropType_PresetFile);
    const std::string first = (browser.presets() / "A.v2o").string(), second = (browser.presets() / "B.v2o").string();
    // The paths are separated by line breaks, and a zero at the end counts as part of the data.
    // Taking the text through c_str() below drops that zero again.
    BOOST_TEST(browser.desktop.dragData == first + "\n" + second + '\0');

    // The list can be read anew before the drop arrives.
    const std::string dragged = browser.desktop.dragData.c_str();
    browser.refresh();
    // Control makes it a copy: the files stay where they were, and so does the folder of the
    // sound.
    browser.drop(browser.folder(1), AM_DragDropType_PresetFile, dragged, platform::ModifierControl);
    browser.refresh();
    browser.tick();
    BOOST_TEST((browser.exists("A.v2o") && browser.exists("Bells/A.v2o") && browser.exists("Bells/B.v2o")));
    BOOST_TEST(browser.getText("PCore:PFold") == "Local");
    // Without Control it is a move. "Bells" has an A and a B already from the copy, so the new
    // ones become "A 1" and "B 1" and replace nothing.
    browser.drop(browser.folder(1), AM_DragDropType_PresetFile, dragged);
    browser.tick();
    BOOST_TEST(browser.listed() == "CD");
    // The sound was loaded from the file that has just moved, so its folder and name have to
    // follow.
    BOOST_TEST(browser.getText("PCore:PFold") + "/" + browser.name() == "Local/Bells/A 1.v2o"); // it still plays
    BOOST_TEST(browser.read(browser.presets() / "Bells/B 1.v2o") == presetText(2)); // the copy is still there

    // Refused are a drop below the last folder and one whose data isn't a preset file.
    BOOST_TEST(!browser.drop(browser.folder(5), AM_DragDropType_PresetFile, dragged));
    BOOST_TEST(!browser.drop(browser.folder(1), AM_DragDropType_Text, dragged));
}

BOOST_AUTO_TEST_CASE(folders_are_chosen_opened_and_made) {
    Browser browser;
    browser.click(browser.folder(1));
    BOOST_TEST(browser.listed() == "E");
    // The entry with 'c' makes a folder inside the pressed one and asks for its name.
    browser.choose(browser.folder(1), 'c');
    browser.type("Soft\n");
    BOOST_TEST(std::filesystem::is_directory(browser.presets() / "Bells/Soft"));
    BOOST_TEST(browser.listed() == ""); // Save puts the next sound there
    // Without a name of its own there is none.
    for (const uint32_t end : {platform::KeyEscape, platform::KeyReturn}) {
        // The dialog suggests "new". Escape cancels, and Return on the untouched suggestion must
        // not make a folder either.
        browser.choose(browser.folder(1), 'c');
        browser.key(end);
        BOOST_TEST(!browser.exists("Bells/new"));
    }
    browser.choose(browser.folder(0), 'c'); // in the folder that was pressed, wherever the user has been
    browser.type("Wood\n");
    BOOST_TEST(browser.exists("Wood"));
    // Takes "Wood" away again, so that the rows below are the first folder, "Bells" and "Soft".
    std::filesystem::remove(browser.presets() / "Wood");
    browser.refresh();
    browser.click(browser.folder(1));

    // The box of a folder closes it.
    browser.click({6, 8});
    browser.click(browser.folder(1));
    BOOST_TEST(browser.listed() == "E");
    // The second press on the box opens the folder again, which brings "Soft" back to row 2. It is
    // empty, hence no names.
    browser.click({6, 8});
    browser.click(browser.folder(2));
    BOOST_TEST(browser.listed() == "");
}

BOOST_AUTO_TEST_CASE(long_trees_open_around_the_current_folder) {
    Browser browser;
    // Makes F10 to F39, each with two levels inside: far more than the ten rows that the view has.
    for (int i = 0; i < 30; ++i)
        std::filesystem::create_directories(browser.presets() / ("F" + std::to_string(10 + i)) / "Inner" / "Deep");
    browser.refresh();
    PresetFolder* const root = browser.interface().getModulePresetRoot(nullptr);
    browser.interface().setModulePresetFolder(root->findByPath("Local/F35/Inner"), nullptr);
    // Sends the message that a view gets when it is set up, so the tree arranges itself around the
    // folder chosen just before.
    browser.find("_PresetFolders").receiveMessage(nullptr, AM_Message_ViewInitialized, 0, nullptr);
    BOOST_TEST(PresetFolder::countFolders(root, false) == 34); // the root, its 32, and the current one
    // It stands in the middle of the tree: a press on its row finds it.
    browser.tick();
    std::string shown;
    // Presses all ten visible rows and collects the names of the folders they lead to. "F35 Inner
    // F36" in one piece proves that F35 is open, that "Deep" stays closed and that the neighbours
    // are in view.
    for (int row = 0; row < 10; ++row) {
        browser.click(browser.folder(row));
        shown += browser.interface().getCurrentPresetFolder(nullptr)->getDisplayName() + " ";
    }
    BOOST_TEST(shown.find("F35 Inner F36") != std::string::npos, shown);

    // Opened again, the browser shows the folder of the sound, wherever the tree has been scrolled to.
    browser.writePreset("F38/G.v2o", 7);
    browser.writePreset("F38/H.v2o", 8);
    browser.interface().setModulePresetFolder(browser.interface().getModulePresetRoot(nullptr)->findByPath("Local/F38"),
                                              nullptr);
    browser.tick();
    browser.click(browser.preset(0));
    // Scrolls far away from F38, which reopening has to undo.
    browser.wheel(browser.folder(3), 100);
    browser.find("Page").hide();
    browser.find("Page").show();
    browser.tick();
    bool isShown = false;
    // Which row the folder lands on is left open. It only has to be among the visible ones, and
    // the loop stops as soon as its two presets are listed.
    for (int row = 0; row < 10 && !isShown; ++row) {
        browser.click(browser.folder(row));
        isShown = browser.listed() == "GH";
    }
    BOOST_TEST(isShown);

    // A new folder shows, although others of its depth are closed, and is the one that Save uses.
    browser.choose(browser.folder(5), 'c');
    browser.type("Soft\n");
    const PresetFolder* const created = browser.interface().getCurrentPresetFolder(nullptr);
    BOOST_TEST(created->getDisplayName() == "Soft");
    const PresetFolder* parent = created;
    // Goes back from the new folder to the first one of a smaller depth. That is its parent, since
    // a parent comes before its children; with depth 3 it passes all folders of depth 3 or more.
    while (parent->getDepth() >= created->getDepth())
        parent = PresetFolder::getPrevious(browser.interface().getModulePresetRoot(nullptr), parent);
    BOOST_TEST(!parent->isCollapsed());

    browser.choose(browser.folder(0), 'o', 2); // "on open expand to"
    // Right goes into the submenu, and the input ends while that is still open.
    browser.key(platform::KeyRight);
    browser.viewMan().endInput();
}

BOOST_AUTO_TEST_CASE(favourites_and_junk) {
    Browser browser;
    // Asks for the first entry anew each time, as marking or saving can replace the list and a
    // kept pointer could be stale.
    const auto item = [&] { return browser.interface().getPresetItems(nullptr); };
    browser.choose(browser.preset(0), 'm', 2); // "make favourite", "mark as junk"
    BOOST_TEST(item()->isJunk());
    browser.click(browser.preset(0)); // hidden, so this is the next one
    BOOST_TEST(browser.tune() == 2);
    // The point is in the lowest row, below the last preset, so the menu is the one of the list
    // and not of an entry.
    browser.choose({390, 150}, 's', 2); // "select all", "show Junk"
    browser.click(browser.preset(0));
    BOOST_TEST(browser.tune() == 1);
    // A is junk but shown now, so going down and up again has to come back to it.
    browser.key(platform::KeyDown);
    browser.key(platform::KeyUp);
    BOOST_TEST(browser.tune() == 1);        // steps don't leave it out either
    browser.choose(browser.preset(0), 'm'); // of the selection
    BOOST_TEST(item()->isFavourite());
    browser.choose({390, 150}, 'h'); // "hide Junk": the next test begins without

    browser.choose(browser.preset(0), 'm'); // "mark selected as Junk"
    BOOST_TEST(item()->isJunk());
    // The last argument lets it replace the existing file without asking. Saving a preset again
    // takes the junk mark off it.
    BOOST_TEST(browser.interface().savePresetFile("A", nullptr, true));
    BOOST_TEST(!item()->isJunk());
}

BOOST_AUTO_TEST_CASE(what_is_open_ends_with_the_sound_that_it_was_opened_for) {
    Browser browser;
    browser.addSkin("CONTROL type='Label' name='About' bounds='140 170 100 20' parent='Skin'\n"
                    "PARAMETER control='About' port='Text' module='PCore' parameter='MetaD'\n");
    // Five things that can be open when the sound changes: a text field, the save dialog, the
    // question before replacing a file, the name of a new folder and a menu.
    const std::pair<const char*, std::function<void()>> openings[] = {
        {"text", [&] { browser.doubleClick(browser.on("About")); }},
        {"save", [&] { browser.click("Save"); }},
        {"question", [&] { browser.interface().savePresetFile("A", nullptr, false); }},
        {"folder", [&] { browser.choose(browser.folder(0), 'c'); }},
        {"menu", [&] { browser.click(browser.preset(0), platform::ModifierSecondary); }},
    };
    // Three ways in which the sound changes underneath. For the host only the mark is set, and the
    // next tick acts on it.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"next", [&] { browser.viewMan().handleCommand(fourCharacters("nepr")); }},
        {"undo", [&] { browser.viewMan().undo(); }},
        {"host", [&] { browser.getMarks().markState(); }},
    };
    OverlayStack& overlays = browser.viewMan().getOverlays();
    for (const auto& [opened, open] : openings)
        for (const auto& [changed, change] : changes)
            BOOST_TEST_CONTEXT(opened << ", " << changed) {
                // Loading A and then B gives undo a step to take back and leaves C as the next
                // preset, so each change has something to do.
                browser.click(browser.preset(0));
                browser.click(browser.preset(1));
                open();
                BOOST_TEST((overlays.isDialogOpen() || overlays.isMenuOpen()));
                change();
                browser.tick();
                BOOST_TEST(!overlays.isDialogOpen());
                BOOST_TEST(!overlays.isMenuOpen());
                // Whatever was being entered belonged to the previous sound and must not end up in
                // the new one.
                BOOST_TEST(browser.getText("PCore:MetaD") == "");
            }

    // "Cancel" doesn't bring back what was undone meanwhile.
    browser.doubleClick(browser.on("About"));
    browser.type("Warm");
    browser.key(platform::KeyReturn, platform::ModifierControl); // several lines: Return makes a new one
    BOOST_TEST(browser.getText("PCore:MetaD") == "Warm");
    browser.doubleClick(browser.on("About"));
    // The field was opened with "Warm" in it. Undo empties the text, and Escape must not write the
    // old one back.
    browser.viewMan().undo();
    browser.key(platform::KeyEscape);
    BOOST_TEST(browser.getText("PCore:MetaD") == "");
}

BOOST_AUTO_TEST_CASE(a_new_folder_goes_where_it_was_asked_for) {
    Browser browser;
    browser.choose(browser.folder(1), 'c');
    // Choosing another folder while the name is asked for must not redirect the new one. It
    // belongs to "Bells", where the menu was opened.
    browser.click(browser.folder(0));
    browser.type("Soft\n");
    BOOST_TEST(browser.exists("Bells/Soft"));
}

BOOST_AUTO_TEST_CASE(a_menu_of_presets_outlives_their_list) {
    Browser browser;
    browser.addSkin("CONTROL type='InfoDisplay' name='I' bounds='140 170 100 20' parent='Skin'\n");
    // Opens the menu, lets something happen to the list behind it and then chooses B by its
    // letter.
    const auto chooseB = [&](auto&& meanwhile) {
        browser.click("I");
        meanwhile();
        browser.type("b\n");
        browser.tick();
    };
    // Rereading replaces the entries that the menu was made from, so the choice has to work
    // without them.
    chooseB([&] { browser.refresh(); });
    BOOST_TEST(browser.name() == "B.v2o");
    browser.click(browser.preset(0));
    chooseB([&] { browser.interface().goNextPreset(nullptr); });
    BOOST_TEST(browser.name() == "B.v2o");
    const int steps = browser.countUndoSteps();
    // The file is gone by the time it is chosen. Nothing can be loaded, and no undo step may be
    // left behind.
    chooseB([&] {
        std::filesystem::remove(browser.presets() / "B.v2o");
        browser.refresh();
    });
    BOOST_TEST(browser.countUndoSteps() == steps);
}

BOOST_AUTO_TEST_CASE(a_menu_of_presets_leaves_the_open_browser_alone) {
    Browser browser;
    browser.addSkin("CONTROL type='InfoDisplay' name='I' bounds='140 170 100 20' parent='Skin'\n");
    browser.click(browser.preset(0));
    // The sound is from the first folder while the browser shows "Bells". The menu has to offer
    // what is in "Bells" and leave that list as it is.
    browser.click(browser.folder(1));
    browser.click("I");
    BOOST_TEST(browser.listed() == "E");
    browser.type("e\n");
    BOOST_TEST(browser.name() == "E.v2o");
    browser.interface().createPresetFolder("Empty", nullptr);
    // Row 2 is the new folder. It has no presets, and still the menu has to open.
    browser.click(browser.folder(2));
    browser.click("I");
    BOOST_TEST(browser.viewMan().getOverlays().isMenuOpen()); // it says where the others are
}

BOOST_AUTO_TEST_CASE(the_menu_of_presets_leads_back_to_the_initial_sound) {
    Browser browser;
    browser.addSkin("CONTROL type='InfoDisplay' name='I' bounds='140 170 100 20' parent='Skin'\n");
    browser.writePreset("default.v2o", 9);
    browser.writePreset("Bells/F.v2o", 6);
    browser.refresh();
    browser.click(browser.folder(1));
    browser.click(browser.preset(0));
    BOOST_TEST(browser.tune() == 5);
    browser.click("I");
    // No preset in "Bells" begins with 'd', so the entry can only be the initial sound from the
    // first folder.
    browser.type("d\n");
    BOOST_TEST(browser.tune() == 9);
    BOOST_TEST(browser.name() == "default.v2o");
}

BOOST_AUTO_TEST_CASE(conversion_replaces_nothing_else) {
    Browser browser;
    // A tune of 9 marks the content that goes into the new file, to tell it from the other "A"
    // further down.
    browser.writePreset("A.v2o", 9);
    browser.interface().setSaveFormat(AM_Save_HostProgram);
    browser.click(browser.preset(1));
    browser.refresh();
    browser.choose(browser.preset(0), 'c'); // "convert to native"
    BOOST_TEST(browser.exists("A.fxp"));
    // Converting A must not load it: the sound is still B.
    BOOST_TEST(browser.tune() == 2);
    BOOST_TEST(browser.name() == "B.v2o");

    // Back again: the other "A.v2o" stays what it is, and what can't be read changes nothing.
    browser.interface().setSaveFormat(AM_Save_PresetText);
    browser.writePreset("A.v2o", 7);
    browser.write(browser.presets() / "Broken.fxp", "nothing");
    browser.refresh();
    // "A.fxp" and "A.v2o" are separate entries with the same name, hence the double A at the
    // start.
    BOOST_TEST(browser.listed() == "AABBrokenCD");
    browser.choose(browser.preset(0), 's');
    browser.choose(browser.preset(0), 'c');
    // Conversion goes on from tick to tick, and the message comes at its end. The loop has no
    // other way out, so it would run on if the message didn't come.
    while (!browser.viewMan().getCurrentMessageBox())
        browser.tick();
    BOOST_TEST(browser.find("ModalMessageMessageLabel").getText().starts_with("\"Broken.fxp\" couldn't be read"));
    BOOST_TEST(!browser.exists("Broken.v2o"));
    // The list held A with 9 as fxp and with 7 as v2o. The 7 in both the backup and the new file
    // proves that "A.v2o" was rewritten from itself and not from "A.fxp".
    BOOST_TEST(browser.read(browser.presets() / "A.v2o.bak0") == presetText(7));
    BOOST_TEST(browser.read(browser.presets() / "A.v2o").find("\nTune=7.00") != std::string::npos);
    BOOST_TEST(browser.name() == "B.v2o");
}

/// Here by characters that names of new files don't have; two formats can have one name as well.
BOOST_AUTO_TEST_CASE(presets_that_would_get_the_same_new_file_stay_apart) {
    Browser browser;
    browser.writePreset("A:1.v2o", 8);
    browser.writePreset("A_1.v2o", 9);
    browser.interface().setSaveFormat(AM_Save_HostProgram);
    browser.refresh();
    browser.choose(browser.preset(0), 's');
    browser.choose(browser.preset(0), 'c');
    while (!browser.viewMan().getCurrentMessageBox())
        browser.tick();
    // Both names lead to "A_1.fxp". "A:1" comes first and gets it with its tune of 8; the second
    // is refused, so there is no backup of the first either.
    BOOST_TEST(browser.read(browser.presets() / "A_1.fxp").find("\nTune=8.00") != std::string::npos);
    BOOST_TEST(!browser.exists("A_1.fxp.bak0"));
    BOOST_TEST(browser.find("ModalMessageMessageLabel")
                   .getText()
                   .ends_with("\"A_1.v2o\" would replace another of these presets."));
}

BOOST_AUTO_TEST_CASE(conversion_keeps_the_author) {
    Browser browser;
    browser.write(browser.presets() / "A.v2o", "/*@meta\n\nAuthor:\n'Quillane'\n\n*/\n" + presetText(1));
    browser.choose(browser.preset(0), 'c');
    browser.tick();
    // Converting from v2o to v2o rewrites the file in place. The backup proves that this has
    // happened, so the author below is read from the new file.
    BOOST_TEST(browser.exists("A.v2o.bak0"));
    BOOST_TEST(browser.read(browser.presets() / "A.v2o").find("Author:\n'Quillane'") != std::string::npos);
}

BOOST_AUTO_TEST_CASE(conversion_and_what_sounds_meanwhile_leave_each_other_alone) {
    Browser browser;
    constexpr int number = 200;
    // Four digits keep the files in the order of their numbers. The tunes run from 0 to 19 and so
    // never reach the 24 that the sound gets below.
    for (int i = 0; i < number; ++i)
        browser.writePreset("Many/" + std::to_string(1000 + i) + ".v2o", i % 20);
    browser.refresh();
    browser.click(browser.folder(2));
    browser.set("OSC1:Tune", 24);
    // A locked value usually withstands loading. Here it must neither get into the converted files
    // in place of their own tune nor leave a word about the lock in them.
    browser.interface().lockParameter(browser.parameter("OSC1:Tune"), true);
    browser.choose(browser.preset(0), 's');
    browser.choose(browser.preset(0), 'c'); // "convert to v2o"
    // Each converted file leaves one copy, so the number of copies is the progress.
    const auto countCopies = [&] {
        int count = 0;
        for (const auto& entry : std::filesystem::directory_iterator(browser.presets() / "Many"))
            count += entry.path().extension() == ".bak0";
        return count;
    };
    BOOST_TEST(countCopies() < number); // some a tick: the host's window waits
    while (countCopies() < number) {
        // Checked between all steps: the sound must not take on the tune of a file that is being
        // converted.
        BOOST_TEST(browser.tune() == 24);
        browser.tick();
    }
    browser.tick();
    for (int i = 0; i < number; ++i) {
        const std::string file = "Many/" + std::to_string(1000 + i) + ".v2o";
        const std::string text = browser.read(browser.presets() / file);
        BOOST_TEST(text.find("\nTune=" + std::to_string(i % 20) + ".00") != std::string::npos, text);
        BOOST_TEST(text.find("lock") == std::string::npos);
        BOOST_TEST(browser.read(browser.presets() / (file + ".bak0")) == presetText(i % 20));
    }
    BOOST_TEST(browser.countUndoSteps() == 0);

    // A second run over the same files makes copies ending in "bak1", as "bak0" is taken, so it
    // can be counted apart from the first.
    browser.choose(browser.preset(0), 's');
    browser.choose(browser.preset(0), 'c');
    int converted = 0;
    browser.close(); // ends it between two files
    // Files are converted in order, so the first one without a new copy marks how far it got.
    while (browser.exists("Many/" + std::to_string(1000 + converted) + ".v2o.bak1"))
        ++converted;
    BOOST_TEST((converted > 0 && converted < number));
    // Opens the editor, reads the message that is waiting, if there is one, and closes the editor
    // again.
    const auto takeMessage = [&] {
        browser.open();
        const bool isShown = browser.viewMan().getCurrentMessageBox();
        const std::string text = isShown ? browser.find("ModalMessageMessageLabel").getText() : "";
        browser.close();
        return text;
    };
    // If 60 were done, it has to say " 140 are left"; the space in front keeps a longer number
    // from matching. The second opening stays silent, so the message comes only once.
    BOOST_TEST(takeMessage().find(" " + std::to_string(number - converted) + " are left") != std::string::npos);
    BOOST_TEST(takeMessage() == "");
}

BOOST_AUTO_TEST_CASE(the_bar_saves_at_once_only_over_its_own_file) {
    Browser browser;
    browser.click(browser.preset(0));
    browser.set("OSC1:Tune", 11);
    // Alt saves without the dialog. A was loaded from this very file, so there is nothing to ask.
    browser.click("Save", platform::ModifierAlt);
    BOOST_TEST(browser.read(browser.presets() / "A.v2o").find("Tune=11") != std::string::npos);

    // In another folder there is another "A": the user is asked, and goes on only once it is saved.
    browser.writePreset("Bells/A.v2o", 6);
    browser.refresh();
    browser.click(browser.folder(1));
    browser.set("OSC1:Tune", 12);
    // With Shift it goes on to the next preset after saving. Until the question is answered, the
    // file and the sound must both stay as they are.
    browser.click("Save", platform::ModifierAlt | platform::ModifierShift);
    BOOST_TEST(browser.read(browser.presets() / "Bells/A.v2o") == presetText(6));
    BOOST_TEST(browser.tune() == 12);
    browser.key(platform::KeyReturn); // "Backup + Save"
    BOOST_TEST(browser.read(browser.presets() / "Bells/A.v2o.bak0") == presetText(6));
    // E follows A in "Bells", so its tune of 5 shows that the step was made after the answer.
    BOOST_TEST(browser.tune() == 5);

    browser.set("OSC1:Tune", 13);
    // Under the name "initialize" the sound has no file that could be replaced at once.
    browser.interface().setPresetDisplayName("initialize", "");
    browser.click("Save", platform::ModifierAlt);
    browser.type("Fresh\n"); // the dialog asks for a name
    BOOST_TEST(browser.exists("Bells/Fresh.v2o"));
}

BOOST_AUTO_TEST_CASE(save_replaces_what_the_bar_shows_wherever_the_user_has_looked) {
    Browser browser;
    browser.writePreset("Bells/A.v2o", 6);
    browser.refresh();
    // Leaves the sound and the folder in step; the cases then pull them apart.
    const auto load = [&](int folder, int preset) {
        browser.click(browser.folder(folder));
        browser.click(browser.preset(preset));
    };
    // Four things that can happen between looking into another folder and saving. After each of
    // them Save has to replace the file that the sound came from.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"window closed",
         [&] {
             browser.close();
             browser.open();
             browser.interface().presentPresetChanged(); // as hosts do
         }},
        {"browser closed",
         [&] {
             browser.find("Page").hide();
             browser.find("Page").show();
         }},
        {"undo",
         [&] {
             // Row 1 of "Bells" is E. Undo returns to A from the first folder, together with the
             // tune changed before.
             browser.click(browser.preset(1));
             browser.viewMan().undo();
         }},
        {"song",
         [&] {
             // Keeps the state, loads another sound and gives the state back to the engine
             // directly. The marks then tell the editor about it, and the tick takes it in.
             const std::string song = browser.interface().getStateInfo();
             browser.click(browser.preset(1));
             browser.click(browser.folder(1));
             browser.engine.setStateInfo(song.data(), static_cast<int>(song.size()), true);
             browser.getMarks().markState();
             browser.getMarks().markPreset();
             browser.tick();
         }},
    };
    int tune = 10;
    for (const auto& [name, meanwhile] : cases)
        BOOST_TEST_CONTEXT(name) {
            load(0, 0);
            // The tune grows from 11 to 14 over the four cases, so a file left over from the case
            // before can't pass for the new one.
            browser.set("OSC1:Tune", static_cast<float>(++tune));
            browser.click(browser.folder(1)); // only to look
            meanwhile();
            BOOST_TEST(browser.name() == "A.v2o");
            browser.click("Save", platform::ModifierAlt);
            BOOST_TEST(!browser.viewMan().getOverlays().isDialogOpen());
            BOOST_TEST(browser.read(browser.presets() / "A.v2o").find("Tune=" + std::to_string(tune)) !=
                       std::string::npos);
            // The A in "Bells" is the one that would be hit if Save went by the folder last looked
            // at.
            BOOST_TEST(browser.read(browser.presets() / "Bells/A.v2o") == presetText(6));
            BOOST_TEST(browser.listed() == "ABCD"); // where it is now
        }
}

BOOST_AUTO_TEST_CASE(a_sound_without_a_folder_goes_to_the_first_one) {
    Browser browser;
    for (const char* name : {"A.v2o", "B.v2o", "C.v2o", "D.v2o"})
        std::filesystem::remove(browser.presets() / name);
    browser.writePreset("Bells/F.v2o", 6);
    browser.refresh();
    browser.find("Page").hide();
    browser.find("Page").show();
    // The first folder is empty, so the browser opens at "Bells", where there is something to
    // show. Save still has to put the new sound into the first folder.
    BOOST_TEST(browser.listed() == "EF");
    browser.click("Save");
    browser.type("Fresh\n");
    BOOST_TEST(browser.exists("Fresh.v2o"));
}

BOOST_AUTO_TEST_CASE(the_bar_chooses_the_format) {
    Browser browser;
    const AM_Point bar = browser.on("Save");
    browser.choose(bar, 'n');
    BOOST_TEST(browser.interface().getSaveFormat() == AM_Save_HostProgram);
    // The folder is made before the menu opens again, where "nksf" is then the second entry with
    // 'n'.
    std::filesystem::create_directories(browser.data / "NKS");
    browser.choose(bar, 'n', 2); // "native", "nksf"
    BOOST_TEST(browser.interface().getSaveFormat() == AM_Save_NKS);
    // The parameters are sent again while the chosen format has to stay: it belongs to the user
    // and not to the sound.
    browser.interface().resendAllParameters(); // as every preset does
    BOOST_TEST(browser.interface().getSaveFormat() == AM_Save_NKS);
    browser.choose(bar, 'v');
    BOOST_TEST(browser.interface().getSaveFormat() == AM_Save_PresetText);
}

BOOST_AUTO_TEST_CASE(a_module_borrows_the_browser) {
    Browser browser;
    for (const char* name : {"High", "Low"})
        browser.write(browser.data / "Tunefiles" / (std::string(name) + ".tun"), "[Tuning]\nnote 0=-100\nnote 1=0\n");
    // The tunings were written after the editor had opened, so it is opened once more to have them
    // in its list.
    browser.close();
    browser.open();
    // Hidden first, so that the press on "Tuning" has to open it.
    browser.find("Page").hide();
    browser.click("Tuning");
    BOOST_TEST(browser.find("Page").isVisible());
    browser.tick();
    BOOST_TEST(browser.listed("VCC Tuning") == "HighLow"); // behind "none", which has no name
    // Row 0 is "none", so row 1 is "High". Choosing it sets two parameters, the name and MTunS,
    // and one undo has to take back both.
    browser.click(browser.preset(1));
    BOOST_TEST(browser.getText("VCC:MTunN") == "High");
    BOOST_TEST(browser.get("VCC:MTunS") == 1);
    browser.key(platform::KeyDown);
    BOOST_TEST(browser.getText("VCC:MTunN") == "Low");
    browser.viewMan().undo();
    BOOST_TEST(browser.getText("VCC:MTunN") == "High");
    browser.tick();
    BOOST_TEST(browser.selected("VCC Tuning") == "High");
    browser.click(browser.preset(0));
    BOOST_TEST(browser.getText("VCC:MTunN") == "");
    BOOST_TEST(browser.get("VCC:MTunS") == 0);
    // The history now holds "High" and "none", as "Low" was undone before. The first undo returns
    // to "High", the second to no tuning at all.
    browser.viewMan().undo();
    BOOST_TEST(browser.get("VCC:MTunS") == 1);
    browser.viewMan().undo();
    BOOST_TEST(browser.getText("VCC:MTunN") == "");

    // The second press closes it, and then it is the instrument's again.
    browser.click("Tuning");
    BOOST_TEST(!browser.find("Page").isVisible());
    browser.find("Page").show();
    // Row 2 would be "Low" in the tunings. That it loads C shows that the list is the instrument's
    // own.
    browser.click(browser.preset(2));
    BOOST_TEST(browser.name() == "C.v2o");
}

BOOST_AUTO_TEST_CASE(columns_scroll_sideways) {
    Browser browser(2);
    // N10 to N49 follow A to D, which makes 44 presets and, with 9 in a column, five columns.
    for (int i = 0; i < 40; ++i)
        browser.writePreset("N" + std::to_string(10 + i) + ".v2o", i % 12);
    browser.refresh();
    // 9 rows, the tenth is the scroll bar
    browser.click(browser.preset(0));
    // The first column holds A to D and N10 to N14, so N15 is to the right of A.
    browser.key(platform::KeyRight);
    BOOST_TEST(browser.name() == "N15.v2o");
    // One step of the wheel moves the list by a whole column, which puts N15 into the first row.
    browser.wheel(browser.preset(0), 1);
    browser.tick();
    browser.click(browser.preset(0));
    BOOST_TEST(browser.name() == "N15.v2o");
    browser.click(AM_Point{250, 155});
    browser.press({250, 155}, 0, 100); // takes hold of the bar again
    // Dragging the bar to its end leaves the last two of the five columns in view. Three columns
    // of 9 are before them, so the first row shows entry 28: A to D and then N10 to N32 make 27,
    // and N33 is next.
    browser.move({390, 155});
    browser.release();
    browser.tick();
    browser.click(browser.preset(0));
    BOOST_TEST(browser.name() == "N33.v2o");
}

/// A tagger of 200 x 100 units on a parameter of the preset's.
struct Tagger : EditorFixture {
    // The tags are set after the skin has been built, and the tick lets the view arrange its cells
    // before the first press.
    explicit Tagger(const std::string& parameter, const char* tags)
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 400 200' parent='root'\n"
                        "CONTROL type='PresetTagger' name='Tags' bounds='0 0 200 100' parent='Skin'\n"
                        "PARAMETER control='Tags' port='meta text' module='PCore' parameter='" +
                        parameter + "'\n"),
          path("PCore:" + parameter) {
        find<AM_View_PresetTagger>("Tags").setTagDefinition(tags);
        tick();
    }
    std::string text() { return getText(path); }
    /// Presses the middle of a cell.
    std::string press(int column, int row, int numRows = 10) {
        // An x of 40 is in the left column and 150 in the right one. With ten rows, row 1 is at
        // 1.5 * 100 / 10 = 15.
        click({column ? 150.f : 40.f, (static_cast<float>(row) + 0.5f) * 100 / static_cast<float>(numRows)});
        return text();
    }

    const std::string path;
};

BOOST_AUTO_TEST_CASE(tags_with_subcategories) {
    // A bar separates the categories, a colon introduces the tags inside one and commas separate
    // those. Categories stand on the left, the tags of the open one on the right.
    Tagger tagger("MetaCat", "Bass:Acoustic, Digital|Pads:Strings, Choir|Other");
    BOOST_TEST(tagger.press(0, 1) == ""); // only opens it
    BOOST_TEST(tagger.press(1, 1) == "Pads:Choir");
    // The text follows the order of the definition, not that of the presses: Choir came first and
    // still stands last.
    BOOST_TEST(tagger.press(1, 0) == "Pads:Strings, Pads:Choir");
    // A second press takes a tag away again.
    tagger.press(1, 0);
    BOOST_TEST(tagger.press(1, 1) == "");
    tagger.press(0, 2);
    BOOST_TEST(tagger.press(0, 2) == "Other");
    tagger.viewMan().undo();
    tagger.tick();
    BOOST_TEST(tagger.text() == "");
}

BOOST_AUTO_TEST_CASE(opposite_tags_exclude_each_other) {
    // Tags without a colon stand in pairs, two to a row: "Dark" beside "Bright" and "Soft" beside
    // "Hard". Choosing one drops its neighbour and leaves the other row alone.
    Tagger tagger("MetaCha", "Dark|Bright|Soft|Hard");
    BOOST_TEST(tagger.press(0, 0) == "Dark");
    BOOST_TEST(tagger.press(1, 0) == "Bright");
    BOOST_TEST(tagger.press(1, 1) == "Bright, Hard");
}

BOOST_AUTO_TEST_CASE(tags_that_the_preset_cannot_hold_are_left_out) {
    std::string tags;
    // Ten tags of 15 equal letters each, far longer together than the field can take.
    for (int i = 0; i < 10; ++i)
        tags += (i ? "|" : "") + std::string(15, static_cast<char>('A' + i));
    Tagger tagger("MetaCat", tags.c_str());
    const int capacity = tagger.parameter("PCore:MetaCat").capacity();
    std::string text;
    for (int i = 0; i < 10; ++i)
        text = tagger.press(0, i);
    BOOST_TEST(static_cast<int>(text.size()) < capacity);
    // With ", " between them n tags need 17 * n - 2 characters: 15, 32, 49 and so on, which all
    // leave 15 when divided by 17. A tag cut short would leave something else.
    BOOST_TEST(text.size() % 17 == 15); // whole ones
}

BOOST_AUTO_TEST_SUITE_END()
