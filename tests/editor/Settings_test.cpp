/*
 * Checks that settings of controls survive writing, cloning, undo and redo. Skins are built from a
 * list of lines in a data file, with a plain and a changed control of each type, and results are
 * compared as written text. For comparisons with the list or with a clone, that text is reduced to
 * a set of lines, so their order doesn't count. The edit mode tests compare complete skins before
 * and after a step instead.
 */
#include "editor/skinning/SkinAuthor.h"

#include <boost/test/unit_test.hpp>

#include <fstream>
#include <map>
#include <set>
#include <sstream>

// What an author can set of every type of control. settings.txt has the lines that a skin keeps of it: "a Knob" has
// everything at another value than its default, "plain Knob" nothing. A new setting adds its lines there.

namespace {

constexpr char k_Parts[] = "COLOUR name='warm' rgba='ff8040ff'\n"
                           "GRAPHIC type='rounded rect' name='plate' path='1'\n"
                           "GRAPHIC type='comp' name='composed' path='1'\n"
                           "CONTROL type='Pane' name='Skin' bounds='0 0 800 500' parent='root' layerMask='1'\n";

// The lines serve twice: makeSkin puts them into a skin, and the first test expects them back.
std::vector<std::string> readSettings() {
    std::vector<std::string> lines;
    std::ifstream file(TEST_DATA "/settings.txt");
    for (std::string line; std::getline(file, line);)
        lines.push_back(line);
    return lines;
}

/// Controls of both kinds, of all types or of one. What the plain ones hold comes from their classes, but for texts
/// that number them.
std::string makeSkin(const AM_ControlTypeInfo* only = nullptr) {
    std::string skin = k_Parts;
    for (const char* const kind : {"plain ", "a "})
        for (const AM_ControlTypeInfo* const type : getEditorTypes().controls)
            if (!only || type == only)
                skin += std::string("CONTROL type='") + type->typeName + "' name='" + kind + type->typeName +
                        "' bounds='10 10 60 40' parent='Skin' layerMask='1'\n";
    if (only) // something to stand behind, with a graphic to choose
        skin += "CONTROL type='RoundedPane' name='Neighbour' bounds='10 10 60 40' parent='Skin' layerMask='1'\n";
    // Lines of plain controls are left out of the skin, so finding them in the written text shows
    // that the class itself supplies the values. Their label texts are kept, because a class can't
    // know the number in them.
    for (const std::string& line : readSettings())
        if (line.find("control='plain ") == line.npos || line.find("name='labeltext'") != line.npos)
            skin += line + "\n";
    return skin;
}

// Covers the control with everything below it, so writing "Skin" gives the whole skin.
std::string write(AM_ViewControl& control) {
    std::string skin;
    control.writeControls(skin);
    control.writeAllProperties(skin);
    return skin;
}

/// The lines of a control's settings, without those that every control has.
std::set<std::string> getSettings(const std::string& skin) {
    std::set<std::string> lines;
    std::istringstream text(skin);
    for (std::string line; std::getline(text, line);) {
        const auto has = [&](const char* part) { return line.find(part) != line.npos; };
        // Graphics count only where they name 'plate', the one that the list assigns; other
        // graphics, colours and prototypes say nothing about the type's own settings.
        if (line.starts_with("PROPERTY") && !has("control='Skin'") && !has("name='colours'") &&
            !has("name='prototype'") && (!has("name='graphics'") || has("'plate'")))
            lines.insert(line);
    }
    return lines;
}

// Looks both ways and reports line by line, so that a new setting can be told from a lost one.
void compare(const std::set<std::string>& lines, const std::set<std::string>& expected) {
    for (const std::string& line : lines)
        BOOST_TEST(expected.contains(line), "new: " << line);
    for (const std::string& line : expected)
        BOOST_TEST(lines.contains(line), "missing: " << line);
}

} // namespace

BOOST_AUTO_TEST_SUITE(settings)

BOOST_AUTO_TEST_CASE(skins_say_every_setting) {
    EditorFixture editor("CONTROL type='Pane' name='P' bounds='0 0 800 500' parent='root'\n");
    editor.viewMan().clearSetup();
    editor.viewMan().parseSetup(makeSkin(), true);
    // These lines come after those that gave the settings their values. A different spelling of
    // no, or an unknown word, must leave them alone, so the list is expected unchanged.
    for (const char* const clearsNothing :
         {"'a Meter' name='Dimming' id='0' value='No'", "'a Display' name='iterate' id='1' value='no'",
          "'a InfoDisplay' name='channel' id='0' value='NO'",
          "'a GraphicControl' name='blendMode' id='0' value='unknown'",
          "'a CompositeView' name='BlendMode' id='1' value='selected'",
          "'a CompositeView' name='enable_diffuse' id='1' value='NO'"})
        editor.viewMan().parseSetup(std::string("PROPERTY control=") + clearsNothing + "\n", true);
    const std::vector<std::string> expected = readSettings();
    compare(getSettings(write(editor.find("Skin"))), {expected.begin(), expected.end()});
}

BOOST_AUTO_TEST_CASE(clones_have_every_setting) {
    // The next lamp of a running light, the one meter that updates a module, the next button of a group, the graphic
    // that shows the pattern's image
    static constexpr const char* k_Own[] = {"'runningStep'", "'ModuleUpdate'", "'isMaster'", "'master'",
                                            "'CompositeGraphic'"};
    // One author serves all types, so each round has to leave the skin as it found it.
    SkinAuthor author(makeSkin());
    for (const AM_ControlTypeInfo* const type : getEditorTypes().controls) {
        BOOST_TEST_CONTEXT(type->typeName) {
            AM_ViewControl& pattern = author.find(std::string("a ") + type->typeName);
            author.viewMan().collectSelection(&pattern, true);
            AM_ViewControl* const clone = pattern.cloneControl(false, nullptr, 5, 5);
            BOOST_REQUIRE(clone);
            const auto getLines = [](AM_ViewControl& control) {
                std::string skin;
                control.writeControl(skin);
                control.writeProperties(skin);
                std::set<std::string> lines;
                for (std::string line : getSettings(skin)) {
                    // Cuts off the part with the control's name, in which clone and pattern
                    // differ. This comes after getSettings, which needs that part for its choice.
                    line.erase(0, line.find("name="));
                    if (std::none_of(std::begin(k_Own), std::end(k_Own),
                                     [&](const char* name) { return line.find(name) != line.npos; }))
                        lines.insert(line);
                }
                return lines;
            };
            compare(getLines(*clone), getLines(pattern));
            author.viewMan().validateUndo();
            // Takes the clone away again, so the next type starts with the same skin.
            author.viewMan().undo();
        }
    }
}

BOOST_AUTO_TEST_CASE(every_entry_of_edit_mode_can_be_undone) {
    constexpr int k_MostAlike = 2; // of one sub-menu
    for (const AM_ControlTypeInfo* const type : getEditorTypes().controls) {
        SkinAuthor author(makeSkin(type)); // it is written after every step, so it is small
        author.write(author.data / "Data/Scripts/Inject.txt",
                     "CONTROL type='Knob' name='injected' bounds='0 0 20 20' parent='*placeholder*'\n");
        AM_ViewMan& viewMan = author.viewMan();
        const auto getSkin = [&] { return write(author.find("Skin")); };
        const std::string name = std::string("a ") + type->typeName;
        std::map<int, int> tried; // in each sub-menu
        // The menu is opened anew for each entry, because choosing one closes it. Its length is
        // read each time too, as it can depend on the state of the skin.
        for (size_t entry = 1;; ++entry) {
            // Undo and redo can create controls anew, so the control is looked up by name in every
            // round.
            AM_ViewControl& control = author.find(name);
            viewMan.collectSelection(&control, true);
            control.handleMouseDown(author.on(name), platform::ModifierSecondary);
            control.handleMouseUp(author.on(name));
            // A copy, which stays valid when the menu closes.
            const std::vector<AM_MenuItem> items = author.menu().items;
            if (entry >= items.size()) {
                viewMan.endInput();
                break;
            }
            const AM_MenuItem& item = items[entry];
            if (item.isSubMenu() || item.isSeparator() || item.isChecked() ||
                (item.menu > 0 && tried[item.menu]++ >= k_MostAlike))
                continue;
            BOOST_TEST_CONTEXT(type->typeName << ": " << item.text) {
                // Without older steps in the history, undo can only take back what this entry
                // does.
                viewMan.flushUndoHistory();
                const std::string before = getSkin();
                dynamic_cast<MenuView&>(*viewMan.getOverlays().getMenu()).choose(static_cast<int>(entry));
                viewMan.getOverlays().closeMenu();
                // Entries that ask for a text get one, and the line break confirms it. Left open,
                // the dialog would take the next click.
                if (viewMan.getOverlays().isDialogOpen())
                    author.type("Other text\n");
                author.tick();
                const std::string after = getSkin();
                // An entry that changes nothing in the skin has nothing to undo here.
                if (after == before)
                    continue;
                viewMan.undo();
                BOOST_TEST((getSkin() == before), "undo leaves something");
                viewMan.redo();
                BOOST_TEST((getSkin() == after), "redo forgets something");
                // Leaves the skin as it was before the entry, so that the next one doesn't build
                // on this change.
                viewMan.undo();
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(children_turn_to_another_module_and_back) {
    SkinAuthor author("CONTROL type='Pane' name='Skin' bounds='0 0 800 500' parent='root' layerMask='1'\n"
                      "CONTROL type='Pane' name='Inner' bounds='100 100 60 40' parent='Skin' layerMask='1'\n"
                      "CONTROL type='Knob' name='K' bounds='0 0 60 40' parent='Inner' layerMask='1'\n"
                      "PARAMETER control='K' port='Knob Value' module='LFO1' parameter='Phse'\n");
    // Both modules have a parameter of the same short name, which lets the knob find its
    // counterpart in the other module.
    const AM_ParamInfo &first = author.parameter("LFO1:Phse"), &second = author.parameter("LFOG:Phse");
    // The point lies in "Skin" but outside "Inner", so the menu belongs to the outer pane. The
    // knob is a child of its child and has to be reached as well.
    author.choose(AM_Point{300, 300},
                  std::string("create control/reassign children/") + author.interface().findModule("LFOG")->longName);
    // Compares addresses: the knob must use the other module's parameter itself, not one that
    // merely looks the same.
    BOOST_TEST(author.find("K").getParamInfo(0) == &second);
    author.viewMan().undo();
    BOOST_TEST(author.find("K").getParamInfo(0) == &first);
    author.viewMan().redo();
    BOOST_TEST(author.find("K").getParamInfo(0) == &second);
}

BOOST_AUTO_TEST_SUITE_END()
