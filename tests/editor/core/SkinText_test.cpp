/*
 * Feeds skin text to an editor, well formed or not, and checks which controls, colours, graphics
 * and skin list come of it. Text gets in either directly through addSkin or as script files, which
 * are read when they are included, when a theme is loaded or when the editor is opened again.
 * Several tests put a control behind the troublesome lines, so that finding it proves that reading
 * went on. Others give far too much input and check that a limit holds. A scheduled theme change
 * takes effect in a tick, so looking earlier shows the old skin.
 */
#include "editor/core/ControlMenu.h"
#include "editor/core/Overlay.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "support/CapturedLog.h"
#include "support/ProbeControl.h"

#include <boost/test/unit_test.hpp>

namespace {

// Gives the skins below a parent at 0, 0, so bounds of its direct children are the same in the
// skin and on the screen.
constexpr const char k_Pane[] = "CONTROL type='Pane' name='Back' bounds='0 0 400 300' parent='root'\n";

// Puts the given skin behind the pane Back and makes the control type Probe known, which these
// skins use throughout.
struct Editor : EditorFixture {
    explicit Editor(const std::string& skin = "") : EditorFixture(k_Pane + skin, getTypesWithProbe()) {}
    // Writes among the product's own scripts. A file that is already loaded has no effect until it
    // is read again.
    void writeScript(const std::string& name, const std::string& text) {
        write(data / "Data" / "Scripts" / name, text);
    }
};

// Turns bounds into text, so that a failed check shows all four numbers at once.
std::string describe(const AM_Rect& rect) {
    return AM_STD::formatText("%.1f %.1f %.1f %.1f", rect.x, rect.y, rect.width, rect.height);
}

} // namespace

BOOST_AUTO_TEST_CASE(LinesThatAskForTheImpossibleAreSkipped) {
    Editor editor;
    // The rows run in order in one editor, and what they add stays. The PARAMETER rows about Lost
    // rely on the earlier row that names this control, so they can't be moved above it.
    const struct {
        const char* skin;
        const char* log; // a part of it
    } cases[] = {
        {"CONTROL type='Teapot' name='T' parent='Back'", "NO SUCH CONTROL TYPE INFO KNOWN: Teapot"},
        {"CONTROL name='T' parent='Back'", ""},
        {"CONTROL type='Probe' name='Lost' bounds='1 1 2 2' parent='nobody'",
         "CONSISTENCY ERROR: Control Lost wants parent nobody, but couldn't find it"},
        {"CONTROL type='Probe' name='Odd' bounds='10.5 10 20 20' parent='Back'", "Crazy Bounds - Odd"},
        {"PROPERTY control='nobody' name='colours' id='0' value='red'", ""},
        {"PROPERTY control='Back' name='colours' id='-1' value='red'", ""},
        {"PROPERTY control='Back' name='colours' id='999999' value='none'", ""},
        {"PROPERTY name='colours'", ""},
        {"PARAMETER control='Back'", ""},
        {"PARAMETER control='Lost' port='Value' module='VCF0' parameter='nope'", "no target"},
        {"PARAMETER control='Lost' port='nope' module='VCF0' parameter='Cut'", "wrong port"},
        {"GRAPHIC type='png' name='unknown'", ""},
        {"GRAPHIC type='rounded rect'", ""},
        {"GR_PROPERTY graphic='unknown' name='border' value='1'", ""},
        {"COLOUR name='nothing' rgba='00000000'", ""},
        {"COLOUR rgba='ff0000ff'", ""},
        {"COL_ELEMENT name='e' parent='unknown' rgba='ff0000ff'", ""},
        {"LISTENER control='Back' port='x' listento='nobody' extport='y'", ""},
        {"DEFAULT type='Font' value='1'", "property NULL"},
        {"THEME name='nothing'", "No scripts, can't load Theme"},
        {"INCLUDE filename='../../../../etc/passwd'", ""},
        {"INCLUDE", ""},
        {"ALTERNATIVE name='x'", ""},
        {"V_PROPERTY name='Preference' value='::::'", ""},
        {". some broadcast", ""},
        {"control type='Probe' name='lower' parent='Back'", ""},
        {"CONTROL type='Probe' name='Cut off' bounds='1 2", ""},
    };
    for (const auto& row : cases)
        BOOST_TEST_CONTEXT(row.skin) {
            // A fresh capture for each row ties a message to the line that caused it.
            CapturedLog log;
            editor.addSkin(row.skin);
            BOOST_TEST(log.take().find(row.log) != std::string::npos);
        }
    // Lets the editor run for a while with whatever the lines have left behind.
    editor.tick(3);
    BOOST_TEST(!editor.viewMan().findColour("nothing"));
    // Keywords are case-sensitive: "control" isn't CONTROL.
    BOOST_TEST(!editor.viewMan().findControl("lower"));
    // Uneven bounds are only reported. The control is made all the same and keeps its 10.5.
    BOOST_TEST(describe(editor.find("Odd").getBounds()) == "10.5 10.0 20.0 20.0");
}

BOOST_AUTO_TEST_CASE(BoundsCountFromTheParent) {
    Editor editor("CONTROL type='Pane' name='Inner' bounds='10 10 100 100' parent='Back'\n"
                  "CONTROL type='Probe' name='A' bounds='5 5 28 28' parent='Inner'\n"
                  "CONTROL type='Probe' name='B' parent='Inner'\n");
    // The skin says 5, 5 and the parent stands at 10, 10, which makes 15, 15.
    BOOST_TEST(describe(editor.find("A").getBounds()) == "15.0 15.0 28.0 28.0");
    // Without bounds a Probe goes to the corner of its parent and is 20 by 20.
    BOOST_TEST(describe(editor.find("B").getBounds()) == "10.0 10.0 20.0 20.0");
    std::string skin;
    // Writing takes the parent's position off again, 15 - 10 = 5, so the text can be read back as
    // it was.
    editor.find("A").writeControl(skin);
    BOOST_TEST(skin.find("CONTROL type='Probe' name='A' bounds='5.00 5.00 28.00 28.00' parent='Inner'") !=
               std::string::npos);
}

BOOST_AUTO_TEST_CASE(ControlsStandOnlySoDeepInEachOther) {
    Editor editor;
    std::string skin, around = "Back";
    for (int i = 0; i < 1000; ++i) { // many more would exhaust the stack
        const std::string name = "N" + std::to_string(i);
        // Each control names the one before it as its parent, which makes a single chain of a
        // thousand.
        skin += "CONTROL type='Probe' name='" + name + "' bounds='0 0 9 9' parent='" + around + "'\n";
        around = name;
    }
    editor.addSkin(skin);
    int depth = 0;
    // Goes down by first children and counts Back as well, so a depth of 1 would mean an empty
    // pane.
    for (const AM_ViewControl* control = &editor.find("Back"); control; control = control->getFirstChildControl())
        ++depth;
    // The lower bound shows that ordinary nesting still works, the upper one that the chain was
    // cut.
    BOOST_TEST(depth > 50);
    BOOST_TEST(depth <= 100);
}

BOOST_AUTO_TEST_CASE(ColoursAreMadeOnce) {
    Editor editor("COLOUR name='mine' rgba='ff0000ff'\nCOL_ELEMENT name='end' parent='mine' rgba='0000ffff' "
                  "location='0.5'\n");
    const AM_Colour* const mine = editor.viewMan().findColour("mine");
    BOOST_TEST_REQUIRE(mine);
    // The colour itself is element 0, and the COL_ELEMENT line adds element 1 at 0.5.
    BOOST_TEST(mine->getElementCount() == 2);
    BOOST_TEST(mine->getElement(1)->getLocation() == 0.5f);
    editor.addSkin("COLOUR name='mine' rgba='00ff00ff'");
    // A second COLOUR line of the same name changes the existing object, so pointers to it stay
    // good and see the new value.
    BOOST_TEST(editor.viewMan().findColour("mine") == mine);
    BOOST_TEST(mine->getValue().getPacked() == 0x00FF00FFu);
}

BOOST_AUTO_TEST_CASE(ScriptsThatIncludeThemselvesEnd) {
    Editor editor;
    // Including itself twice would double the work at each level if nothing stopped it. AfterSelf
    // stands behind both lines and is made only if reading goes on after them.
    editor.writeScript("Self.txt", "INCLUDE filename='Self.txt'\nINCLUDE filename='Self.txt'\n"
                                   "CONTROL type='Probe' name='AfterSelf' parent='Back'\n");
    // The name 'default' leads to this very file, so this is another way for a script to include
    // itself.
    editor.writeScript("Quillanedefault.txt", "INCLUDE filename='default'\nINCLUDE filename='Self.txt'\n");
    editor.addSkin("INCLUDE filename='Self.txt'");
    BOOST_TEST(editor.viewMan().findControl("AfterSelf"));
    editor.addSkin("INCLUDE filename='default'");

    // None is inside itself, and yet they would never end.
    for (int i = 0; i < 40; ++i)
        editor.writeScript("Chain" + std::to_string(i) + ".txt",
                           "INCLUDE filename='Chain" + std::to_string(i + 1) + ".txt'");
    editor.addSkin("INCLUDE filename='Chain0.txt'");

    std::string many;
    // Seven spellings of one path. Whoever compares the names as written takes them for different
    // files, and with seven includes in each, three levels would already make 343.
    for (const char* const spelling : {"", "./", "././", "./././", ".//", ".///", "././//"})
        many += "INCLUDE filename='" + skinValue(spelling + std::string("Many.txt")) + "'\n";
    editor.writeScript("Many.txt", many + "CONTROL type='Probe' name='AfterMany' parent='Back'\n");
    CapturedLog log;
    editor.addSkin("INCLUDE filename='Many.txt'");
    BOOST_TEST(editor.viewMan().findControl("AfterMany"));

    // Nor do short ones that fill the memory or take for ever: what they ask for together counts.
    editor.writeScript("Late.txt", "CONTROL type='Probe' name='Late' parent='Back'\n");
    // Late comes after two Pads and is made only if there is still something left to read with.
    editor.writeScript("Pads.txt",
                       "INCLUDE filename='Pad.txt'\nINCLUDE filename='Pad.txt'\nINCLUDE filename='Late.txt'");
    std::string lines;
    for (int i = 0; i < 60000; ++i)
        lines += "x\n";
    // Each padding is used twice: 33 MiB of spaces become 66, and 60000 lines become 120000. The
    // limit has to count the sum, since a single Pad of 60000 lines is below the 100001 that
    // another test here uses as too many.
    for (const std::string& pad : {std::string(33 << 20, ' '), lines}) {
        editor.writeScript("Pad.txt", pad);
        editor.addSkin("INCLUDE filename='Pads.txt'");
        BOOST_TEST(!editor.viewMan().findControl("Late"));
    }
}

BOOST_AUTO_TEST_CASE(OfSeveralWithOneNameTheNearestIsMeant) {
    Editor editor;
    editor.writeScript("Inner.txt", "CONTROL type='Probe' name='Twin' parent='Near'\n");
    editor.writeScript("Outer.txt", "CONTROL type='Probe' name='Twin' parent='Back'\n"
                                    "CONTROL type='Probe' name='Near' parent='Back'\n"
                                    "INCLUDE filename='Inner.txt'\n"
                                    "PROPERTY control='Twin' name='colours' id='0' value='red'\n");
    editor.addSkin("INCLUDE filename='Outer.txt'");
    const AM_Colour* const red = editor.viewMan().findColour("red");
    // Two controls are named Twin when the PROPERTY line is read. It means the one made last
    // before it, the one from Inner.txt inside Near, although a lookup by name from outside finds
    // the other.
    BOOST_TEST(editor.find("Near").getFirstChildControl()->getColour(0) == red);
    BOOST_TEST(editor.find("Twin").getColour(0) != red);

    // What has got another name since isn't meant any more.
    editor.find("Near").setName("Away");
    editor.find("Back").setName("Near");
    editor.addSkin("PROPERTY control='Near' name='colours' id='0' value='red'\n");
    BOOST_TEST(editor.find("Near").getColour(0) == red);
}

BOOST_AUTO_TEST_CASE(TheUsersChoiceIsTheCurrentSkin) {
    Editor editor;
    AM_ViewMan& viewMan = editor.viewMan();
    // The way to the skin is Quillane.txt, then 'default', which is Quillanedefault.txt, then
    // One.txt, which includes Shared.txt. One.txt has to count as the current skin, not the first
    // file or the last one read.
    editor.writeScript("Quillane.txt", "ALTERNATIVE filename='One.txt' name='One'\n"
                                       "ALTERNATIVE filename='Two.txt' name='Two'\nINCLUDE filename='default'\n");
    editor.writeScript("Quillanedefault.txt", "INCLUDE filename='One.txt'\n");
    editor.writeScript("Shared.txt", k_Pane);
    editor.writeScript("One.txt", "INCLUDE filename='Shared.txt'\nCONTROL type='Probe' name='One' parent='Back'\n"
                                  "CONTROL type='Probe' name='Stray' parent='nobody'\n");
    editor.writeScript("Two.txt", "INCLUDE filename='Shared.txt'\nCONTROL type='Probe' name='Two' parent='Back'\n");
    // Asks the fixture for the view manager at each call, so it can also be used after the editor
    // was reopened.
    const auto getSkin = [&] { return SkinList::getFileName(editor.viewMan().getSkinName()); };

    editor.close();
    editor.open();
    BOOST_TEST(getSkin() == "One.txt");
    BOOST_TEST(editor.viewMan().findControl("One"));
    BOOST_TEST_REQUIRE(editor.viewMan().findCurrentScript());
    BOOST_TEST(editor.viewMan().findCurrentScript()->name == "One");

    // Positions count from 0 in the order of the ALTERNATIVE lines, so 1 is Two.
    editor.viewMan().scheduleThemeLoad(1);
    editor.tick();
    BOOST_TEST(getSkin() == "Two.txt");
    BOOST_TEST(!editor.viewMan().findControl("One"));
    // Stray never found its parent, yet it has to go with the old skin like the controls that did.
    BOOST_TEST(!editor.viewMan().findControl("Stray"));
    // Writes the choice into Quillanedefault.txt. This is what makes the reopened editor start
    // with Two.
    editor.viewMan().saveDefaultTheme();
    BOOST_TEST(editor.read(editor.data / "Data/Scripts/Quillanedefault.txt") == "INCLUDE filename='Two.txt'\n");
    editor.close();
    editor.open();
    BOOST_TEST(getSkin() == "Two.txt");
    (void)viewMan;
}

BOOST_AUTO_TEST_CASE(ASkinThatNeverEndsIsCutOff) {
    Editor editor;
    std::string controls, colours, shapes;
    // The controls make the longest text with 60000 lines, 40000 of them for controls, half of
    // which stand inside another. Colours and shapes have 20000 lines each.
    for (int i = 0; i < 20000; ++i) {
        const std::string number = std::to_string(i);
        controls += "CONTROL type='Probe' name='P" + number + "' bounds='0 0 9 9' parent='Back'\n" +
                    "CONTROL type='Probe' name='In" + number + "' bounds='0 0 9 9' parent='P" + number + "'\n" +
                    "PROPERTY control='Nobody" + number + "' name='colours' id='0' value='red'\n";
        colours += "COLOUR name='c" + number + "' rgba='ff8040ff'\n";
        shapes += "GRAPHIC type='rounded rect' name='s" + number + "'\n";
    }
    for (const std::string& skin : {colours, shapes, controls}) {
        // Clears what the skin before has made, so that each count is about one kind only.
        editor.viewMan().clearSetup();
        editor.viewMan().parseSetup(k_Pane + skin, true);
        BOOST_TEST(editor.viewMan().getHost()->getCount() < 11000);
    }
    editor.viewMan().parseSetup(k_Pane, true);
}

BOOST_AUTO_TEST_CASE(ThemesOfTheUserCountFromOne) {
    Editor editor;
    const std::filesystem::path themes = editor.data / "Support/Themes";
    // Alpha has a folder but no skin, so it is neither listed nor numbered. Beta gets theme index
    // 1 although it comes second by name.
    editor.write(themes / "Alpha/readme.txt", "no skin");
    editor.write(themes / "Beta/Scripts/Quillane.txt",
                 std::string(k_Pane) + "CONTROL type='Probe' name='OfBeta' parent='Back'\n");
    editor.writeScript("Quillane.txt", std::string(k_Pane) + "ALTERNATIVE filename='One.txt' name='One'\n");
    editor.close();
    editor.open();
    AM_ViewMan& viewMan = editor.viewMan();
    BOOST_TEST_REQUIRE(viewMan.getScripts().size() == 2u);
    BOOST_TEST(viewMan.getSkins().get(0)->name == "Beta");
    BOOST_TEST(viewMan.getSkins().get(0)->themeIndex == 1);
    // Index 0 stands for the product's own skins.
    BOOST_TEST(viewMan.getSkins().get(1)->themeIndex == 0);
    // This is the position in the list, not the theme index: position 0 holds Beta, whose theme
    // index is 1.
    viewMan.scheduleThemeLoad(0);
    editor.tick();
    BOOST_TEST(viewMan.findControl("OfBeta"));
    BOOST_TEST(viewMan.getCurrentThemeIndex() == 1);
}

BOOST_AUTO_TEST_CASE(WhoDeletesHisThemeGetsTheProductsSkin) {
    // The second name has blanks and an equals sign in it, which have to survive being saved and
    // read back.
    for (const char* const name : {"Mine", "Dark = Light"}) {
        EditorFixture editor;
        AM_ViewMan* viewMan = nullptr;
        const std::filesystem::path theme = editor.data / "Support/Themes" / name;
        // Fetches the view manager again, as the old pointer isn't to be used after closing.
        // Cutoff is in the product's skins and in the copied theme, so it shows each time that a
        // real skin was loaded.
        const auto reopen = [&] {
            editor.close();
            editor.open();
            viewMan = &editor.viewMan();
            BOOST_TEST(viewMan->findControl("Cutoff"));
        };
        // The theme is a copy of the light skin, while the product falls back to the dark one, so
        // the two can't be mistaken for each other.
        editor.write(theme / "Scripts/Quillane.txt", editor.read(editor.data / "Data/Scripts/QuillaneLight.txt"));
        reopen();
        viewMan->scheduleThemeLoad(0);
        editor.tick();
        // Without saving, the reopened editor wouldn't know of the choice, and deleting the theme
        // would test nothing.
        viewMan->saveDefaultTheme();
        reopen();
        BOOST_TEST(viewMan->getSkinName() == (theme / "Scripts/Quillane.txt").string());
        std::filesystem::remove_all(theme);
        reopen();
        BOOST_TEST(SkinList::getFileName(viewMan->getSkinName()) == "QuillaneDark.txt");
    }
}

/// It asks for the user's choice, as the product's own does, and it is that choice.
BOOST_AUTO_TEST_CASE(AThemeCanBeginAsACopyOfAllScripts) {
    EditorFixture editor;
    const std::filesystem::path theme = editor.data / "Support/Themes/Mine";
    // The copy below makes the folder Scripts itself, but not the folders above it.
    std::filesystem::create_directories(theme);
    std::filesystem::copy(editor.data / "Data/Scripts", theme / "Scripts", std::filesystem::copy_options::recursive);
    editor.close();
    editor.open();
    editor.viewMan().getPreferencesStorage().setPreference("AllViews", "DefaultSkin", "Mine", 0, 1, true);
    // Run once after the preference was set and once after reopening. The skin has to be the
    // theme's own Quillane.txt, not a script that it includes.
    const auto check = [&] {
        editor.tick();
        BOOST_TEST(editor.viewMan().findControl("Cutoff"));
        BOOST_TEST(editor.viewMan().getSkinName() == (theme / "Scripts/Quillane.txt").string());
        BOOST_TEST_REQUIRE(editor.viewMan().findCurrentScript());
        BOOST_TEST(editor.viewMan().findCurrentScript()->name == "Mine");
    };
    check();
    editor.close();
    editor.open();
    check();
}

BOOST_AUTO_TEST_CASE(AnEditorWithoutASkinSaysSo) {
    Editor editor;
    std::filesystem::remove_all(editor.data / "Data/Scripts");
    editor.close();
    editor.open();
    // With no script to read, a pane with a message takes the place of the skin. It has a size of
    // its own and has to bear a click.
    BOOST_TEST(editor.viewMan().findControl("MsgPane"));
    BOOST_TEST(editor.desktop.width == 600);
    editor.click({300, 200});

    std::string lines; // of something else, and more than are read
    for (int i = 0; i < 100001; ++i)
        lines += "x\n";
    editor.writeScript("Quillane.txt", lines);
    editor.close();
    editor.open();
    BOOST_TEST(editor.viewMan().findControl("MsgPane"));

    // A control without a parent is still a control, so this counts as a skin and no message
    // appears.
    editor.writeScript("Quillane.txt", "CONTROL type='Pane' name='Free' bounds='0 0 400 300'\n"); // without a parent
    editor.close();
    editor.open();
    BOOST_TEST(editor.viewMan().findControl("Free"));
    BOOST_TEST(!editor.viewMan().findControl("MsgPane"));
}

BOOST_AUTO_TEST_CASE(ThemesChangeWhateverTheUserIsDoing) {
    Editor editor("CONTROL type='Probe' name='A' bounds='10 10 40 40' parent='Back'\n"
                  "PARAMETER control='A' port='Value' module='VCF0' parameter='Cut'\n"
                  "ALTERNATIVE filename='Quillane.txt' name='Same'\n");
    // Each entry brings the editor into the middle of something and leaves it there. The loops
    // below then take the controls away, once by a theme change and once by closing.
    const std::pair<const char*, std::function<void()>> states[] = {
        {"a button is held", [&] { editor.press(editor.on("A")); }},
        {"the wheel turns", [&] { editor.wheel("A", 1); }},
        {"a menu is open",
         [&] {
             ControlMenu menu(editor.find("A"), {20, 20});
             menu.add("Entry", [] {});
             menu.show();
         }},
        {"a text is entered", [&] { editor.viewMan().startTextInput(&editor.find("A"), 31, "text", 1, false); }},
        {"something is dragged out",
         [&] {
             editor.press(editor.on("A"));
             editor.viewMan().startDrag(&editor.find("A"), AM_DragDropType_Text, "out");
         }},
    };
    for (const auto& [name, enter] : states)
        BOOST_TEST_CONTEXT("while " << name) {
            enter();
            // The only alternative is Quillane.txt. A has to be there again afterwards, as the
            // drag further down needs it.
            editor.viewMan().scheduleThemeLoad(0);
            editor.tick(2);
            BOOST_TEST(!editor.viewMan().getOverlays().isMenuOpen());
            BOOST_TEST(!editor.viewMan().getOverlays().isDialogOpen());
            // Button and drag end only now, when the control they began on has been replaced.
            editor.release();
            editor.viewMan().handleDragFinished(10);
            const std::string log = editor.takeHostLog();
            // Either the host heard nothing, or the last thing it heard is the end of the gesture.
            // A begin without its end must not remain.
            BOOST_TEST((log.empty() || log.ends_with("end VCF0:Cut")));
            // Exactly one begin, one change and one end show that the new control is connected and
            // nothing of the old gesture is left over.
            editor.drag("A", 0, -3);
            BOOST_TEST(editor.takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
        }
    for (const auto& [name, enter] : states)
        BOOST_TEST_CONTEXT("closed while " << name) {
            // Here nothing is released before closing, and opening again gives the next state a
            // fresh start.
            enter();
            editor.close();
            editor.open();
        }
}

BOOST_AUTO_TEST_CASE(ShapesStartAnewWithEverySkin) {
    Editor editor("ALTERNATIVE filename='Plain.txt' name='Plain'\nGRAPHIC type='rounded rect' name='plate'\n"
                  "GR_PROPERTY graphic='plate' name='border' id='0' value='0.9'\n");
    editor.writeScript("Plain.txt", std::string(k_Pane) + "GRAPHIC type='rounded rect' name='plate'\n");
    // Looks the graphic up at each call, since the skin may have brought another one of that name.
    const auto write = [&] {
        std::string text;
        editor.viewMan().findGraphic("plate")->writeGraphic(text);
        return text;
    };
    // The closing quote is left out of the search because the number may be written with more
    // digits.
    BOOST_TEST(write().find("value='0.9") != std::string::npos);
    editor.viewMan().scheduleThemeLoad(0);
    editor.tick();
    // Plain.txt has a plate of the same name but sets no border, so the 0.9 of the old skin must
    // not carry over.
    BOOST_TEST(write().find("value='0.9") == std::string::npos);
}
