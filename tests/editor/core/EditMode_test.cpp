/*
 * Drives the editor in edit mode through real pointer and key input and checks which controls are
 * selected, where they stand and what is saved. SkinEditor loads a pane with two probes, makes
 * editing available and reopens the editor, so each case starts in edit mode with the inspector
 * present. The cases then click, drag, undo, save and reload, and compare bounds as text.
 * Selection is state that carries over from one input to the next, so the order of calls in a case
 * matters.
 */
#include "editor/skinning/TreeGraph.h"
#include "foundation/Format.h"
#include "support/ProbeControl.h"

#include <boost/test/unit_test.hpp>

namespace {

/// The editor as those see it who make skins.
struct SkinEditor : EditorFixture {
    // The base class has already opened the editor once by the time this body runs. The setup file
    // and the editorAvailable flag come after that, so the editor is closed and opened again to
    // start with both in place.
    SkinEditor()
        : EditorFixture("CONTROL type='Pane' name='Back' bounds='0 0 400 300' parent='root'\n"
                        "CONTROL type='Probe' name='A' bounds='10 10 40 40' parent='Back'\n"
                        "CONTROL type='Probe' name='B' bounds='100 10 40 40' parent='Back'\n",
                        getTypesWithProbe()) {
        write(data / "Data/Scripts/EditorSetup.txt",
              "CONTROL type='Pane' name='*i*Inspector' bounds='0 0 100 100' parent='editRootControl'\n");
        engine.getPluginDescription()->editorAvailable = true;
        close();
        open();
    }
    std::string getSkin() { return Sandbox::read(data / "Data/Scripts/Quillane.txt"); }
    // Rounds to whole units, so results can be compared as short strings such as "40 30 40 40", in
    // the order x, y, width, height.
    std::string where(const char* name) {
        const AM_Rect& bounds = find(name).getBounds();
        return AM_STD::formatText("%.0f %.0f %.0f %.0f", bounds.x, bounds.y, bounds.width, bounds.height);
    }
};

} // namespace

BOOST_AUTO_TEST_CASE(ControlsAreSelectedMovedAndDeleted) {
    SkinEditor editor;
    AM_ViewMan& viewMan = editor.viewMan();
    BOOST_TEST_REQUIRE(viewMan.isEditMode());
    editor.drag("A", 30, 30); // the first click only selects
    BOOST_TEST(viewMan.getSelectedControl() == &editor.find("A"));
    BOOST_TEST(editor.where("A") == "10 10 40 40");
    editor.drag("A", 30, 20);
    BOOST_TEST(editor.where("A") == "40 30 40 40");
    viewMan.undo();
    BOOST_TEST(editor.where("A") == "10 10 40 40");
    viewMan.redo();

    // Three presses move A from 40 to 43, one unit each. The undo below takes back all three at
    // once and stops at 40, where the drag had left it.
    for (int i = 0; i < 3; ++i)
        editor.key(platform::KeyRight);
    BOOST_TEST(editor.where("A") == "43 30 40 40");
    viewMan.undo(); // one step for a row of arrows
    BOOST_TEST(editor.where("A") == "40 30 40 40");

    // With Shift the click adds B to the selection instead of replacing A, so the arrow and the
    // deletion that follow act on both, and a single undo brings both back.
    editor.click("B", platform::ModifierShift);
    BOOST_TEST(viewMan.getSelection().size() == 2u);
    editor.key(platform::KeyDown);
    BOOST_TEST(editor.where("A") == "40 31 40 40");
    BOOST_TEST(editor.where("B") == "100 11 40 40");
    editor.key(platform::KeyBack);
    BOOST_TEST(!viewMan.findControl("A"));
    BOOST_TEST(!viewMan.findControl("B"));
    viewMan.undo();
    BOOST_TEST(viewMan.findControl("A"));
    BOOST_TEST(viewMan.findControl("B"));
    editor.tick(3);
}

BOOST_AUTO_TEST_CASE(TheOutlineFollowsTheSelection) {
    SkinEditor editor;
    auto* const outline = static_cast<AM_View_TreeGraph*>(editor.viewMan().getRootControl()->addControl(
        std::make_unique<AM_View_TreeGraph>(&editor.viewMan(), AM_Rect{300, 0, 80, 200}), ~0u, true));
    outline->setName("*i*TreeView");
    BOOST_TEST(outline->getRowControl(1) == &editor.find("Back"));
    // Selecting B opens the branch that holds it: row 1 showed Back before, and now shows A, the
    // first child of Back.
    editor.click("B");
    BOOST_TEST(outline->getRowControl(1) == &editor.find("A"));
}

BOOST_AUTO_TEST_CASE(ASavedSkinReadsBackTheSame) {
    SkinEditor editor;
    // The first drag only selects A, the second moves it by 5, from 10 to 15. With one drag the
    // saved bounds would still be 10.
    editor.drag("A", 5, 5);
    editor.drag("A", 5, 5);
    editor.viewMan().saveSetup();
    const std::string saved = editor.getSkin();
    BOOST_TEST(saved.find("CONTROL type='Probe' name='A' bounds='15.00 15.00 40.00 40.00' parent='Back'") !=
               std::string::npos);
    // The inspector belongs to the editor's own setup and must not leak into the skin of the user.
    BOOST_TEST(saved.find("Inspector") == std::string::npos);
    editor.close();
    editor.open();
    BOOST_TEST(editor.where("A") == "15 15 40 40");
    // Saving what was just loaded has to give the same text, or a skin would change a little with
    // each round of saving and loading.
    editor.viewMan().saveSetup();
    BOOST_TEST(editor.getSkin() == saved);

    editor.key(platform::KeyEscape); // play
    BOOST_TEST(!editor.viewMan().isEditMode());
    // Out of edit mode the click goes to the probe itself, which notes the press and the release,
    // instead of selecting it.
    editor.click("A");
    BOOST_TEST(editor.find<ProbeControl>("A").take() == "down up");
}

BOOST_AUTO_TEST_CASE(ToolsOpenByTheirKeys) {
    SkinEditor editor;
    AM_ViewControl& inspector = editor.find("*i*Inspector");
    inspector.hide();
    editor.key(platform::KeyF1 + 3);
    BOOST_TEST(inspector.isVisible());
    editor.key(platform::KeyF1 + 3);
    BOOST_TEST(!inspector.isVisible());
    char key[] = "i";
    // The letter arrives here as a text message to the root control, a different way in than the
    // function key above, and shows the hidden inspector too.
    editor.viewMan().getRootControl()->sendMessage(0, AM_Message_KeyText, 0, key);
    BOOST_TEST(inspector.isVisible());
}
