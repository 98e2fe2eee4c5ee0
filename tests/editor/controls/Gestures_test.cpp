/*
 * Plays mouse, wheel and keyboard input on small skins and checks what reaches the parameters, the
 * host's log and the undo list. The helpers build skin lines as text, and the suite's fixture
 * gives each test a fresh editor with one knob on the cutoff. Tests then add controls, act on them
 * and compare values. Two calls matter for the order: tick lets the editor catch up with values
 * set from outside, and takeHostLog empties the log, so it is called before the action whose edits
 * are compared.
 */
#include "support/ControlTables.h"

namespace {

std::string make(const char* type, const char* name, const char* bounds, const char* parent = "Skin") {
    return std::string("CONTROL type='") + type + "' name='" + name + "' bounds='" + bounds + "' parent='" + parent +
           "' layerMask='1'\n";
}
std::string property(const char* control, const char* name, const char* value, int id = 1) {
    return std::string("PROPERTY control='") + control + "' name='" + name + "' id='" + std::to_string(id) +
           "' value='" + value + "'\n";
}
std::string connect(const char* control, const char* port, const char* module, const char* parameter) {
    return std::string("PARAMETER control='") + control + "' port='" + port + "' module='" + module + "' parameter='" +
           parameter + "'\n";
}

/// "K" turns the cutoff.
struct Editor : EditorFixture {
    // The cutoff gets its value before the knob exists, so the knob starts at 50. Taking the log
    // at the end drops what the setup has written.
    Editor() : EditorFixture(k_EmptySkin) {
        set("VCF0:Cut", 50);
        addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "Cut"));
        takeHostLog();
    }
    /// The host's automation.
    void automate(const char* path, float value) {
        set(path, value);
        // Without this tick the parameter has its new value while the controls still show the old
        // one.
        tick();
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Gestures, Editor)

BOOST_AUTO_TEST_CASE(undo_takes_back_what_the_hand_has_moved) {
    // One knob with two parameters: the drag moves FM1, while FS1 hangs on the menu port and is
    // changed by the host alone. Undo must put FM1 back to 0 but leave FS1 at 3, because a step
    // that restored all the control's parameters would overwrite automation.
    addSkin(make("Knob", "D", "60 10 40 40") + connect("D", "Knob Value", "VCF0", "FM1") +
            connect("D", "Menu", "VCF0", "FS1"));
    automate("VCF0:FS1", 1);
    drag("D", 0, -20);
    const float depth = get("VCF0:FM1");
    automate("VCF0:FS1", 3);
    viewMan().undo();
    BOOST_TEST(get("VCF0:FM1") == 0);
    BOOST_TEST(get("VCF0:FS1") == 3);
    automate("VCF0:FM1", 7); // redo brings what the gesture has sent
    viewMan().redo();
    BOOST_TEST(get("VCF0:FM1") == depth);
}

// The value changes twice behind the control's back: to 60 before the press without a tick, and to
// 70 while the button is down. A control that sent its own stale value at the press or at the
// release would undo one of them.
BOOST_AUTO_TEST_CASE(a_click_leaves_automation_alone) {
    for (const auto& [type, port] :
         {std::pair("Knob", "Knob Value"), std::pair("MultiKnob", "Value"), std::pair("Slider", "Slider Value"),
          std::pair("Rec_Knob", "Value"), std::pair("MetaXY", "MetaY Value1")})
        BOOST_TEST_CONTEXT(type) {
            showControl(*this, type, connect("C", port, "VCF0", "Cut"));
            set("VCF0:Cut", 60); // not shown yet
            press(on("C"));
            BOOST_TEST(get("VCF0:Cut") == 60);
            automate("VCF0:Cut", 70);
            release();
            BOOST_TEST(get("VCF0:Cut") == 70);
            BOOST_TEST(countUndoSteps() == 0);
        }
}

BOOST_AUTO_TEST_CASE(one_fader_is_one_edit) {
    addSkin(make("FaderBox16", "F", "10 110 320 60") + connect("F", "Value 1", "VCC", "AMDpt1") +
            connect("F", "Value 2", "VCC", "AMDpt2"));
    takeHostLog();
    // 0.03 of a width of 320 is 9.6 units from the left edge, which is on the first fader. The log
    // must name AMDpt1 alone, although AMDpt2 belongs to the same control.
    click(on("F", 0.03f, 0.25f));
    BOOST_TEST(takeHostLog() == "begin VCC:AMDpt1; VCC:AMDpt1; end VCC:AMDpt1");
}

BOOST_AUTO_TEST_CASE(pads_send_the_axis_that_moves) {
    for (const auto& [type, x, y] :
         {std::tuple("MetaXY", "MetaX Value1", "MetaY Value1"), {"XY", "X Value", "Y Value"}})
        BOOST_TEST_CONTEXT(type) {
            showControl(*this, type, connect("C", x, "VCF0", "Res") + connect("C", y, "VCF0", "Cut"));
            press(on("C"));
            takeHostLog();
            // The pointer moves only sideways here and in the next move, so the vertical axis has
            // nothing to send. If it were sent along, it would overwrite the 42 that the host sets
            // in between.
            move(on("C", 0.75f));
            automate("VCF0:Cut", 42);
            move(on("C", 1));
            BOOST_TEST(get("VCF0:Cut") == 42);
            BOOST_TEST(takeHostLog().find("VCF0:Cut") == std::string::npos);
            release();
        }
}

BOOST_AUTO_TEST_CASE(what_a_press_begins_ends_at_its_release) {
    addSkin(make("Button On-Off", "B", "60 10 40 40") + connect("B", "Button Value", "main", "#Chrs"));
    takeHostLog();
    BOOST_TEST(press(on("B"))); // the button itself doesn't ask for more
    BOOST_TEST(takeHostLog() == "begin main:#Chrs; main:#Chrs");
    release();
    BOOST_TEST(takeHostLog() == "end main:#Chrs");
    click("K");
    takeHostLog();
    // The last argument is the time since the previous press; 100 is short enough for a double
    // click. The knob goes to its default at this press already, but the edit stays open until the
    // release.
    press(on("K"), 0, 100);
    BOOST_TEST(takeHostLog() == "begin VCF0:Cut; VCF0:Cut");
    release();
    BOOST_TEST(takeHostLog() == "end VCF0:Cut");
}

BOOST_AUTO_TEST_CASE(a_turn_of_the_wheel_is_one_step_wherever_it_lands) {
    // The caption is a child of the knob and C is linked to it, so the wheel never hits the knob
    // itself in this test.
    addSkin(make("Label", "Caption", "20 20 20 10", "K") + make("ControlLink", "C", "60 10 28 28") +
            property("C", "linkedControl1", "K"));
    int steps = 0;
    for (const char* const name : {"Caption", "C"}) {
        takeHostLog();
        wheel(name, 3);
        // A wheel has no release that could end its edit. The ticks give it the time to close, and
        // only then is the "end" in the log.
        tick(30);
        BOOST_TEST(countUndoSteps() == ++steps, name);
        BOOST_TEST(takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
    }
}

BOOST_AUTO_TEST_CASE(the_wheel_belongs_to_the_press_that_is_held) {
    press(on("K"));
    // This turn falls into a held press and shares its undo step. The turn after the release comes
    // without a tick in between and must still open a step of its own, which makes two.
    wheel("K", 5);
    release();
    const float pressed = get("VCF0:Cut");
    wheel("K", 3);
    tick(30);
    const float turned = get("VCF0:Cut");
    BOOST_TEST(countUndoSteps() == 2);
    viewMan().undo();
    BOOST_TEST(get("VCF0:Cut") == pressed);
    viewMan().redo();
    BOOST_TEST(get("VCF0:Cut") == turned);
}

BOOST_AUTO_TEST_CASE(a_drag_goes_on_from_where_the_wheel_has_led) {
    const std::string label = make("Label", "L", "0 0 40 40", "C");
    for (const auto& [type, port, lines] : {std::tuple("MetaXY", "MetaY Value1", std::string()),
                                            {"SnapshotDial", "SnapshotDial Value", std::string()},
                                            {"MultiKnob", "Value", label},
                                            {"Knob", "Knob Value", label}})
        BOOST_TEST_CONTEXT(type) {
            set("VCF0:Cut", 50);
            showControl(*this, type, connect("C", port, "VCF0", "Cut") + lines);
            const AM_Point from = on("C");
            press(from);
            move({from.x, from.y - 30});
            wheel(from, 1);
            const float wheeled = get("VCF0:Cut");
            // The pointer has moved one more unit since the wheel, so the value may differ only
            // slightly from where the wheel has left it. A drag that still counted from the point
            // or value of its press could jump here.
            move({from.x, from.y - 31});
            BOOST_TEST(std::fabs(get("VCF0:Cut") - wheeled) < 2);
            release();
        }
}

BOOST_AUTO_TEST_CASE(captions_pass_every_click_on) {
    const std::string label = make("Label", "L", "0 0 40 40", "C");
    showControl(*this, "Button On-Off", connect("C", "Button Value", "main", "#Chrs") + label);
    // Presses that follow this closely also look like double clicks. Each must still toggle the
    // button, so the value is compared before and after every round; four rounds cover both
    // positions twice.
    for (int i = 0; i < 4; ++i) {
        const float before = get("main:#Chrs");
        press(on("L"), 0, 100); // too fast for clicks of their own
        release();
        BOOST_TEST(get("main:#Chrs") != before);
    }
    showControl(*this, "Knob", connect("C", "Knob Value", "VCF0", "Cut") + label);
    doubleClick("L");
    BOOST_TEST(get("VCF0:Cut") == 150);
}

BOOST_AUTO_TEST_CASE(a_quick_second_press_can_be_dragged) {
    addSkin(make("FaderBox16", "F", "10 110 320 60") + connect("F", "Value 1", "VCC", "AMDpt1"));
    click(on("F", 0.03f));
    press(on("F", 0.03f), 0, 100);
    // A vertical position of 0 is the upper edge, where this fader reads 100.
    move(on("F", 0.03f, 0));
    release();
    BOOST_TEST(get("VCC:AMDpt1") == 100);
    BOOST_TEST(countUndoSteps() == 1);
}

BOOST_AUTO_TEST_CASE(a_quick_second_press_is_held) {
    addSkin(make("Button On-Off", "B", "60 10 40 40") + property("B", "PushOnly", "Yes") +
            connect("B", "Button Value", "main", "#Chrs") + make("SnapshotDial", "D", "110 10 60 60") +
            connect("D", "SnapshotDial Value", "VCF0", "Cut") + make("Pane", "P", "10 80 50 50") +
            property("P", "movable", "YES"));
    click("B");
    press(on("B"), 0, 100);
    // A PushOnly button falls back to 0 once it is let go, so the value must still be 1 after a
    // wait as long as the press lasts, even if that press is the second of a quick pair.
    tick(20);
    BOOST_TEST(get("main:#Chrs") == 1);
    release();
    for (const char* const name : {"D", "P"}) {
        click(name);
        // The point is kept before the press because the pane moves with the pointer. Its upper
        // edge starts at 80 and is dragged 20 up, to 60.
        const AM_Point from = on(name);
        press(from, 0, 100);
        move({from.x, from.y - 20});
        release();
    }
    BOOST_TEST(get("VCF0:Cut") != 50);
    BOOST_TEST(find("P").getBounds().y == 60);
}

BOOST_AUTO_TEST_CASE(a_double_click_on_a_button_leaves_what_it_has_opened_alone) {
    set("main:#Chrs", 0);
    // N sits in the corner of P, and P opens at the place of B, so N covers B exactly. The second
    // half of the double click therefore lands where N has just appeared and must not switch it.
    addSkin(make("Button On-Off", "B", "60 10 40 40") + make("Pane", "P", "60 10 100 100") +
            property("P", "hideOnInit", "YES") + make("Button On-Off", "N", "0 0 40 40", "P") +
            connect("N", "Button Value", "main", "#Chrs") + property("B", "clientpane", "P"));
    tick();
    doubleClick("B");
    BOOST_TEST(find("N").isVisible());
    BOOST_TEST(get("main:#Chrs") == 0);
    press(on("N"), 0, 450); // soon after the second one, but who goes on clicking wants something
    release();
    BOOST_TEST(get("main:#Chrs") == 1);
}

BOOST_AUTO_TEST_CASE(what_goes_back_by_itself_is_no_step) {
    set("main:#Chrs", 0);
    set("LFO1:Wave", 0);
    // The button writes two parameters, its own and the mirrored one. Both go to 1 with the click
    // and back to 0 a few ticks later; as nothing remains changed, there is nothing to undo.
    addSkin(make("Button On-Off", "B", "60 10 40 40") + property("B", "PushOnly", "Yes") +
            connect("B", "Button Value", "main", "#Chrs") + connect("B", "Mirror Value", "LFO1", "Wave"));
    click("B");
    BOOST_TEST(get("LFO1:Wave") == 1);
    tick(10);
    BOOST_TEST(get("main:#Chrs") == 0);
    BOOST_TEST(get("LFO1:Wave") == 0);
    BOOST_TEST(countUndoSteps() == 0);
}

BOOST_AUTO_TEST_CASE(an_undo_button_hears_its_release) {
    addSkin(make("Button On-Off", "U", "60 10 40 40") + property("U", "PushOnly", "Yes") +
            property("U", "ActionID", "756E646F") + property("U", "clientpane", "", 1));
    // Three drags give three undo steps. Each round of the loop below takes one back, so the count
    // must read 3, 2 and 1 at its start, and the button has to be up again before the next press.
    for (int i = 0; i < 3; ++i)
        drag("K", 0, -5);
    for (int i = 3; i > 0; --i) {
        BOOST_TEST(countUndoSteps() == i);
        press(on("U"));
        tick(5);
        release();
        BOOST_TEST(!find("U").isPressed());
        BOOST_TEST(find("U").getValue(0) == 0);
    }
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_CASE(a_target_menu_offers_what_was_touched_last) {
    EditorFixture editor(std::string(k_EmptySkin) + make("Knob", "K", "10 10 40 40") +
                             connect("K", "Knob Value", "VCF0", "Cut") + make("Display", "T", "60 10 80 16") +
                             connect("T", "integer", "PCore", "MT11"),
                         getEditorTypes(), 2);
    // Touching the knob puts its parameter first in the target menu, so one step down and Return
    // select it. MT11 then holds the ID of that parameter.
    editor.click("K");
    editor.click("T", platform::ModifierSecondary);
    editor.key(platform::KeyDown);
    editor.key(platform::KeyReturn);
    BOOST_TEST(editor.get("PCore:MT11") == editor.parameter("VCF0:Cut").ParamID);

    // Behind it, the modules that the editor shows
    for (const char* const module : {"ENV1", "LFO1"})
        editor.interface().findModule(module)->groupIndex = 0;
    // With ENV1 switched off, typing "e" finds no module, and MT11 keeps the cutoff. Typing "l"
    // reaches LFO1, whose submenu opens with the right key and has Phse as its first choice.
    editor.interface().setConnectionFlag("ENV1", false);
    for (const auto& [letter, target] : {std::pair("e", "VCF0:Cut"), {"l", "LFO1:Phse"}}) {
        editor.click("T", platform::ModifierSecondary);
        editor.type(letter);
        editor.key(platform::KeyRight);
        editor.key(platform::KeyReturn);
        editor.key(platform::KeyEscape);
        BOOST_TEST(editor.get("PCore:MT11") == editor.parameter(target).ParamID);
    }
}
