/*
 * Follows pointer, wheel, key and drag input through the view manager to the controls, and from
 * there to the host and the undo history. Two probes are tied to two parameters; they note the
 * events they get, while the fixture notes each begin, change and end that the host is told. The
 * rule behind most cases is that an edit, once begun, is ended exactly once, even when the release
 * is lost, the control vanishes or a drag leaves the editor.
 */
#include "foundation/Format.h"
#include "support/ProbeControl.h"

#include <boost/test/unit_test.hpp>

namespace {

constexpr const char k_TwoProbes[] = "CONTROL type='Pane' name='Back' bounds='0 0 400 300' parent='root'\n"
                                     "CONTROL type='Probe' name='A' bounds='10 10 40 40' parent='Back'\n"
                                     "PARAMETER control='A' port='Value' module='VCF0' parameter='Cut'\n"
                                     "CONTROL type='Probe' name='B' bounds='100 10 40 40' parent='Back'\n"
                                     "PARAMETER control='B' port='Value' module='VCF0' parameter='Res'\n";

// The references are bound after the base class has loaded the skin, so both probes exist by then.
// A test that removes a probe must not use its reference afterwards.
struct Editor : EditorFixture {
    Editor() : EditorFixture(k_TwoProbes, getTypesWithProbe()) {}
    ProbeControl& a = find<ProbeControl>("A");
    ProbeControl& b = find<ProbeControl>("B");
};

} // namespace

BOOST_AUTO_TEST_CASE(WindowPointsBecomeGuiUnits) {
    Editor editor;
    editor.viewMan().setGuiScale(1.5f);
    // The window point is divided by the scale: 30 / 1.5 = 20 and 45 / 1.5 = 30.
    editor.viewMan().handleMouseDown({30, 45}, 0, 5000);
    BOOST_TEST(editor.a.last.x == 20);
    BOOST_TEST(editor.a.last.y == 30);
    editor.viewMan().handleMouseUp({30, 45});
    editor.viewMan().setGuiScale(2);
    editor.viewMan().handleMouseDown({45, 46}, 0, 9000);
    // With a scale of 2, 45 gives 22.5 and is rounded up, while 46 gives 23 exactly. Both
    // coordinates end at 23.
    BOOST_TEST(editor.a.last.x == 23); // 22.5
    BOOST_TEST(editor.a.last.y == 23);
}

BOOST_AUTO_TEST_CASE(OneGestureIsOneUndoStepAndOneHostEdit) {
    Editor editor;
    editor.set("VCF0:Cut", 50);
    editor.tick(2);
    editor.takeHostLog();
    // Taking the log empties it, so each call sees only the latest gesture. The undo steps are not
    // reset and add up through the whole test.
    const auto expect = [&](const char* what, const std::string& hostLog, int undoSteps) {
        BOOST_TEST_CONTEXT(what) {
            BOOST_TEST(editor.takeHostLog() == hostLog);
            BOOST_TEST(editor.countUndoSteps() == undoSteps);
        }
    };
    const std::string edit = "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut";

    editor.click("A");
    expect("a click that changes nothing", "", 0);
    // Twelve units upwards raise the value by 12, from 50 to 62. However many moves lie between,
    // the host gets one edit.
    editor.drag("A", 0, -12);
    BOOST_TEST(editor.get("VCF0:Cut") == 62);
    expect("a drag", edit, 1);
    editor.wheel("A", 3);
    // A wheel has no release, so its edit ends by itself after a while. The next turn isn't given
    // that time, and there the press on B has to end it.
    editor.tick(25);
    BOOST_TEST(editor.get("VCF0:Cut") == 65);
    expect("a turn of the wheel", edit, 2);
    editor.wheel("A", 1);
    editor.wheel("B", 0);
    editor.click("B");
    BOOST_TEST(editor.takeHostLog().starts_with(edit)); // the press elsewhere has ended it
    BOOST_TEST(editor.countUndoSteps() == 3);
    editor.doubleClick("A");
    expect("a double click", edit, 4);

    // The release got lost: the next press stands for it.
    editor.press(editor.on("A"));
    editor.move(editor.on("A", 0.5f, 0.25f));
    // No release came for A, yet its edit is closed and counts as one step. The release that
    // follows belongs to B and adds nothing.
    editor.press(editor.on("B"));
    editor.release();
    expect("an interrupted drag", edit, 5);

    const float before = editor.get("VCF0:Cut");
    editor.viewMan().undo();
    BOOST_TEST(editor.get("VCF0:Cut") != before);
    editor.viewMan().redo();
    BOOST_TEST(editor.get("VCF0:Cut") == before);
}

BOOST_AUTO_TEST_CASE(ValuesWithoutAGestureReachTheHostWhole) {
    Editor editor;
    // There is no press around this change, so the port itself supplies the begin and the end. It
    // leaves no undo step, which gestures do.
    editor.a.setPortValue(0, 70.f);
    BOOST_TEST(editor.takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
    BOOST_TEST(editor.countUndoSteps() == 0);
}

BOOST_AUTO_TEST_CASE(AControlCanVanishUnderThePointer) {
    Editor editor;
    // The setup is cleared from within the control's own mouse handler, so the view manager must
    // not rely on the control after the call returns. The edit still has to be closed for the
    // host.
    editor.a.onPress = [&] {
        editor.a.setPortValue(0, 70.f);
        editor.viewMan().clearSetup();
    };
    editor.click({30, 30});
    editor.tick();
    BOOST_TEST(editor.takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
    BOOST_TEST(!editor.viewMan().findControl("A"));
}

BOOST_AUTO_TEST_CASE(AGestureEndsWithoutItsControlAndItsRelease) {
    Editor editor;
    editor.press(editor.on("A"));
    editor.move(editor.on("A", 0.5f, 0));
    // Unlinked and deleted in the middle of a drag. The begin was already sent, so the next press,
    // on another control, must bring the end without touching the deleted one.
    editor.a.unlink();
    delete &editor.a;
    editor.click("B");
    BOOST_TEST(editor.takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
}

BOOST_AUTO_TEST_CASE(SecondaryClicksAreNoDoubleClicks) {
    Editor editor;
    editor.click("A");
    // A secondary press soon after a click is no double click, and the primary press soon after it
    // isn't one either. Only the next two primary presses are, and they show no "up" because
    // nothing releases them.
    editor.press(editor.on("A"), platform::ModifierSecondary, 100);
    editor.release();
    BOOST_TEST(editor.a.take() == "down up down up");
    editor.press(editor.on("A"), 0, 100);
    editor.release();
    BOOST_TEST(editor.a.take() == "down up");
    editor.press(editor.on("A"), 0, 100);
    editor.press(editor.on("A"), 0, 100);
    BOOST_TEST(editor.a.take() == "double double");
}

BOOST_AUTO_TEST_CASE(KeysThatNothingUsesGoBackToTheHost) {
    Editor editor;
    BOOST_TEST(!editor.key(platform::KeyLeft));
    editor.click("A");
    // The typed text goes before the key: '7' with "&" arrives as '&', and "7" without any key as
    // '7'. A small "c" arrives as 'C'. Return alone is used by the probe, so the other keys are
    // reported as unused and the host may have them, even where the control got a code.
    const struct {
        int key;
        const char* text;
        int code; // as the control gets it, 0 when it doesn't
        bool isUsed;
    } cases[] = {
        {platform::KeyReturn, "\r", AM_Key_Enter, true},
        {'7', "7", '7', false},
        {0, "7", '7', false}, // with Shift on a French keyboard, and on the keypad
        {'7', "&", '&', false},
        {0, "\u00E8", 0, false},
        {0, ".", '.', false},
        {0, "+", '+', false},
        {'C', "c", 'C', false},
        {platform::KeyLeft, "", AM_Key_Left, false},
        {platform::KeyF1 + 2, "", 0, false},
        {platform::KeySpace, " ", 0, false},
        {platform::KeyBack, "", AM_Key_Back, false},
    };
    for (const auto& row : cases)
        BOOST_TEST_CONTEXT("key " << row.key << " '" << row.text << "'") {
            editor.a.keys.clear();
            BOOST_TEST(editor.key(row.key, 0, row.text) == row.isUsed);
            BOOST_TEST((editor.a.keys.empty() ? 0 : editor.a.keys.front()) == row.code);
        }
    // While a button is held the keyboard is out of play, so even Return, used a moment ago, goes
    // back to the host.
    editor.press(editor.on("A"));
    BOOST_TEST(!editor.key(platform::KeyReturn));
    editor.release();
}

BOOST_AUTO_TEST_CASE(ArrowKeysGoToTheNearestControl) {
    std::string skin = "CONTROL type='Pane' name='Back' bounds='0 0 400 300' parent='root'\n";
    // Start has its centre at 110, 110. To the right, Edge is 30 away and 15 lower, Near is 50
    // away at the same height. Out is 25 to the right but 50 lower, which is outside the band.
    const std::pair<const char*, const char*> places[] = {
        {"Start", "100 100 20 20"}, {"Near", "150 100 20 20"},
        {"Far", "180 100 20 20"},   {"Edge", "130 115 20 20"}, // its centre lies on the band's edge
        {"Out", "125 150 20 20"},   {"Below", "100 200 20 20"},
    };
    for (const auto& [name, bounds] : places)
        skin += AM_STD::formatText("CONTROL type='Probe' name='%s' bounds='%s' parent='Back'\n"
                                   "PARAMETER control='%s' port='Value' module='VCF0' parameter='Cut'\n",
                                   name, bounds, name);
    EditorFixture editor(skin, getTypesWithProbe());
    // Each walk starts afresh with a click on Start and an empty log, and returns the name of the
    // control where the keys have led.
    const auto walk = [&](std::initializer_list<int> keys) {
        editor.click("Start");
        editor.takeHostLog();
        for (const int key : keys)
            editor.key(key);
        return std::string(editor.viewMan().getActiveControl()->getName());
    };
    using namespace platform;
    BOOST_TEST(walk({KeyRight}) == "Start"); // only where the keyboard steers controls
    editor.viewMan().setKeyControlEnabled(true);
    BOOST_TEST(walk({KeyRight}) == "Edge");
    BOOST_TEST(editor.takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut"); // the host shows it
    // Edge lies lower than Start, but the second step goes on along the row where the walk began,
    // and so reaches Near.
    BOOST_TEST(walk({KeyRight, KeyRight}) == "Near");                             // still in the row of the start
    BOOST_TEST(walk({KeyRight, KeyRight, KeyRight, KeyLeft}) == "Near");
    BOOST_TEST(walk({KeyDown}) == "Below");
    BOOST_TEST(walk({KeyUp}) == "Start");
    BOOST_TEST(editor.key(KeyUp)); // leads nowhere, and stays here all the same
    // Moving to a control is shown to the host as an edit, but no value changes, so nothing is
    // left to undo.
    BOOST_TEST(editor.countUndoSteps() == 0);
}

BOOST_AUTO_TEST_CASE(DropsReachTheControlUnderThem) {
    Editor editor;
    BOOST_TEST(editor.drop(editor.on("A"), AM_DragDropType_Text, "hello"));
    BOOST_TEST(editor.a.take() == "enter drop hello leave");
    editor.viewMan().handleDragOver(editor.on("A"), 0, AM_DragDropType_Text);
    // Passing from A to B makes A hear a leave without a drop. The call after it, with no type and
    // a point outside, ends the drag for B.
    editor.viewMan().handleDragOver(editor.on("B"), 0, AM_DragDropType_Text);
    editor.viewMan().handleDragOver({-1, -1}, 0, AM_DragDropType_None);
    BOOST_TEST(editor.a.take() == "enter leave");
    BOOST_TEST(editor.b.take() == "enter leave");
}

BOOST_AUTO_TEST_CASE(ADragOutOfTheEditorEndsThePress) {
    Editor editor;
    editor.press(editor.on("A"));
    editor.move(editor.on("A", 0.5f, 0));
    // From here on the drag has the pointer: the move over B and the late release reach no
    // control, so the probe hears "finished" but no "up". The edit begun by the press is closed
    // all the same.
    editor.viewMan().startDrag(&editor.a, AM_DragDropType_Text, "out");
    BOOST_TEST(editor.desktop.dragData == "out");
    editor.move(editor.on("B"));
    editor.viewMan().handleDragFinished(50);
    editor.release();
    BOOST_TEST(editor.a.take() == "down drag finished");
    BOOST_TEST(editor.takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
}
