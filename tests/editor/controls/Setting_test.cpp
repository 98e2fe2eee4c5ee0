/*
 * Operates the controls that set values, such as knobs, sliders, buttons, labels, tabs and dials,
 * the way a user would, and checks what reaches the parameters, the undo list and the picture.
 * Three small helpers write skin lines, and each test adds just the controls it needs to an empty
 * skin. Input goes through the fixture's pointer and keys, and a tick lets controls notice values
 * that were set past them. Some tests connect a parameter description of their own to a control,
 * under the id of a real parameter, to get a range that the engine doesn't offer.
 */
#include "editor/controls/Button.h"
#include "editor/controls/Display.h"
#include "editor/controls/FaderBox.h"
#include "editor/controls/InfoDisplay.h"
#include "editor/controls/Knob.h"
#include "editor/controls/Label.h"
#include "editor/controls/RecKnob.h"
#include "editor/controls/Scale4.h"
#include "editor/controls/Slider.h"
#include "editor/controls/SnapshotDial.h"
#include "support/ControlTables.h"

namespace {

// The id picks one entry of a property that has several, such as a colour or a layer, and stays 0
// for the others.
std::string property(const char* control, const char* name, const char* value, int id = 0) {
    return std::string("PROPERTY control='") + control + "' name='" + name + "' id='" + std::to_string(id) +
           "' value='" + value + "'\n";
}
std::string connect(const char* control, const char* port, const char* module, const char* parameter) {
    return std::string("PARAMETER control='") + control + "' port='" + port + "' module='" + module + "' parameter='" +
           parameter + "'\n";
}
std::string make(const char* type, const char* name, const char* bounds) {
    return std::string("CONTROL type='") + type + "' name='" + name + "' bounds='" + bounds +
           "' parent='Skin' layerMask='1'\n";
}

struct Fixture : EditorFixture {
    Fixture() : EditorFixture(k_EmptySkin) {}
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Setting, Fixture)

BOOST_AUTO_TEST_CASE(labels_show_and_change_texts_of_the_preset) {
    addSkin(make("Label", "L", "10 10 100 12") + connect("L", "Text", "PCore", "MetaA"));
    doubleClick("L");
    type("Ada");
    // Control and Return end the entry and write the text. The tick comes before the reading.
    key(platform::KeyReturn, platform::ModifierControl);
    tick();
    BOOST_TEST(getText("PCore:MetaA") == "Ada");
    viewMan().undo();
    BOOST_TEST(getText("PCore:MetaA") == "");

    // Whoever goes on to the next text has written this one.
    addSkin(make("Label", "M", "10 200 100 12") + connect("M", "Text", "PCore", "MetaD"));
    doubleClick("L");
    type("Ada");
    // The entry of the first label is still open here. The undo above has emptied its text, so the
    // check can only pass if this double click writes it again.
    doubleClick("M");
    type("Warm");
    BOOST_TEST(getText("PCore:MetaA") == "Ada");
    // A click beside the controls ends an entry too.
    click(AM_Point{700, 450});
    BOOST_TEST(getText("PCore:MetaD") == "Warm");

    // The host has set another sound, and closes the window at once.
    doubleClick("M");
    type("er");
    getMarks().markState();
    // No tick comes between the mark and the closing, so the closing itself has to drop what was
    // typed, or it would write over the new sound.
    close();
    open();
    BOOST_TEST(getText("PCore:MetaD") == "Warm");
}

BOOST_AUTO_TEST_CASE(names_of_sounds_and_folders_are_never_cut_off) {
    addSkin("COLOUR name='light' rgba='ffffffff'\nCOLOUR name='dark' rgba='000000ff'\n" +
            property("Skin", "colours", "dark") + make("Label", "Folder", "100 10 100 20") +
            property("Folder", "colours", "light", 1) + property("Folder", "FontAlignment", "2") +
            property("Folder", "withoutRoot", "yes") + connect("Folder", "Text", "PCore", "PFold") +
            make("InfoDisplay", "Sound", "100 10 100 20") + property("Sound", "colours", "dark", 1) +
            property("Sound", "colours", "light", 2) + property("Sound", "FontAlignment", "0") +
            property("Sound", "oneSize", "YES") + property("Sound", "bigFontScale", "1"));
    // In a larger place the same text would show more of itself.
    const auto isCutOff = [&](AM_ViewControl& control, const AM_Rect& larger) {
        int numOutside;
        // Paints the control in the given place and returns the pixels between 100 and 200, while
        // those beyond are only counted when they aren't black. The count starts anew each time,
        // so it belongs to the latest painting.
        const auto paint = [&](const AM_Rect& bounds) {
            control.setBounds(bounds);
            viewMan().invalidate();
            tick();
            std::vector<uint32_t> inside;
            numOutside = 0;
            // Half units, so that at a scale of 2 no pixel is left out. The margin of 2 units
            // keeps the edges out of it.
            for (float y = 12; y < 28; y += 0.5f)
                for (float x = larger.x + 2; x < larger.x + larger.width - 2; x += 0.5f)
                    if (const float scale = viewMan().getGuiScale(); // a pixel belongs to all that touch it
                        x * scale >= std::floor(100 * scale) && x * scale < std::ceil(200 * scale))
                        inside.push_back(pixel({x, y}));
                    else
                        numOutside += pixel({x, y}) != 0;
            return inside;
        };
        const auto shown = paint({100, 10, 100, 20});
        // Cut off means that the normal place shows the same pixels as the larger one, while the
        // larger one shows more outside. A text made to fit differs inside, and one that fits
        // anyway has nothing outside. The count is read after the second painting, as && keeps
        // that order.
        return shown == paint(larger) && numOutside > 0;
    };
    for (const float scale : {0.7f, 0.85f, 1.f, 2.f}) {
        viewMan().setGuiScale(scale);
        tick(30);
        // Grows by one narrow letter at a time, from 10 to 39 characters, so the end of the text
        // passes the edge in small steps.
        for (std::string name = "Soft pluck"; name.size() < 40; name += "i") {
            // Both controls share one place, so only one may be visible while its pixels are
            // compared.
            find("Sound").hide();
            find("Folder").show();
            find("Folder").setParameterValue(0, AM_ParameterValue("Sounds/" + name));
            // The larger place grows away from the side on which the text is aligned: to the left
            // for the folder, to the right for the sound. The text thus keeps its anchor, and the
            // pixels can be compared.
            BOOST_TEST(!isCutOff(find("Folder"), {60, 10, 140, 20}), name << " at " << scale);
            find("Folder").hide();
            find("Sound").show();
            interface().setPresetDisplayName(name, "v2o");
            viewMan().announcePresetName();
            BOOST_TEST(!isCutOff(find("Sound"), {100, 10, 140, 20}), name << " at " << scale);
        }
    }
}

BOOST_AUTO_TEST_CASE(a_knob_whose_list_stands_on_none_sleeps) {
    addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "FM1") +
            connect("K", "Menu", "VCF0", "FS1"));
    auto& knob = find<AM_View_Knob>("K");
    // The list stands on its first entry, which is none, so the wheel must not move the amount.
    // Once the list names a source, the knob wakes with the next tick.
    BOOST_TEST(!knob.isEnabled());
    wheel("K", 3);
    BOOST_TEST(get("VCF0:FM1") == 0);
    set("VCF0:FS1", 1);
    tick();
    BOOST_TEST(knob.isEnabled());
    wheel("K", 3);
    BOOST_TEST(get("VCF0:FM1") > 0);
}

BOOST_AUTO_TEST_CASE(captions_say_what_the_list_stands_on) {
    for (const auto& [type, port] : {std::pair("Knob", "Menu"), std::pair("MultiKnob", "Menu")}) {
        set("VCF0:FS1", 1);
        // The label is a child of the control and has no parameter of its own, so its text can
        // only come from the control.
        showControl(*this, type,
                    connect("C", port, "VCF0", "FS1") +
                        "CONTROL type='Label' name='T' bounds='0 0 40 12' parent='C' layerMask='1'\n");
        for (const float source : {2.f, 3.f}) {
            set("VCF0:FS1", source);
            tick();
            BOOST_TEST(find("T").getText() == interface().getParameterText(parameter("VCF0:FS1").ParamID, source),
                       type);
        }
    }
}

BOOST_AUTO_TEST_CASE(steps_and_periods_of_a_knob_cannot_stop_the_host) {
    addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "Cut"));
    for (const char* const step : {"0", "-3", "1e-30", "nan", "1000"})
        for (const char* const kind : {"quantize", "modulo"}) {
            find("K").setProperty(kind, 0, step);
            drag("K", 0, 30);
            doubleClick("K");
            viewMan().invalidate();
            tick();
            // A value that isn't a number fails both comparisons, so this catches it along with
            // those out of range.
            BOOST_TEST((get("VCF0:Cut") >= 0 && get("VCF0:Cut") <= 150));
        }
    find("K").setProperty("modulo", 0, "12");
    // A double click keeps the period and takes the default's place in it: 150 is 6 above a
    // multiple of 12, so 25 goes to 24 + 6 = 30, and 144 goes to 150.
    for (const auto& [from, to] : {std::pair(25.f, 30.f), std::pair(144.f, 150.f)}) { // the default is 150
        set("VCF0:Cut", from);
        tick();
        doubleClick("K");
        BOOST_TEST(get("VCF0:Cut") == to);
    }
}

BOOST_AUTO_TEST_CASE(a_press_alone_changes_nothing) {
    addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "Cut") +
            make("Slider", "S", "60 10 20 100") + connect("S", "Slider Value", "VCF0", "Cut"));
    // The value has more digits than a control would set. A click that wrote it back rounded would
    // show as a change and as an undo step.
    for (const char* const control : {"K", "S"}) {
        set("VCF0:Cut", 74.1234f); // hosts know no hundredths
        tick();
        click(control);
        BOOST_TEST(get("VCF0:Cut") == 74.1234f);
        BOOST_TEST(countUndoSteps() == 0);
    }
}

BOOST_AUTO_TEST_CASE(sliders_without_a_handle_go_to_the_pointer) {
    addSkin(make("Slider", "S", "10 10 100 20") + property("S", "direction", "horizontal"));
    AM_ParamInfo narrow("N", "Narrow", AM_Param_Continuous, 0, 2, 0);
    // The range is the test's own, but the id must be that of a real parameter, as changes go to
    // the engine under it.
    narrow.ParamID = parameter("VCF0:Cut").ParamID;
    find("S").connectParameterPort(0, &narrow);
    // 60 is the middle of a slider from 10 to 110, so 0 to 2 gives 1.
    press({60, 20});
    BOOST_TEST(std::fabs(find("S").getValue(0) - 1) < 0.05f);
    release();
    // The description dies with this function while the control lives on in the fixture, so the
    // port must let go of it first.
    find("S").connectParameterPort(0, nullptr);
}

BOOST_AUTO_TEST_CASE(sliders_drag_in_round_steps) {
    const std::string horizontal = property("S", "direction", "horizontal");
    addSkin(make("Slider", "S", "10 10 200 20") + horizontal);
    auto& slider = find<AM_View_Slider>("S");
    AM_ParamInfo wide("W", "Wide", AM_Param_Continuous, 0, 1000, 0),
        narrow("N", "Narrow", AM_Param_Continuous, 0, 1, 0);
    wide.ParamID = narrow.ParamID = parameter("VCF0:Cut").ParamID;
    slider.connectParameterPort(0, &wide);
    // 1000 over 200 units is 5 for each unit. The span of 1 below gets 0.002, which is finer than
    // the plain quotient of 0.005.
    BOOST_TEST(slider.handleDragScale() == 5);
    slider.connectParameterPort(0, &narrow);
    BOOST_TEST(slider.handleDragScale() == 1.f / 500);
    slider.connectParameterPort(0, nullptr);
}

BOOST_AUTO_TEST_CASE(a_group_of_buttons_shares_a_parameter) {
    // Only the master has a parameter. The other button writes its own onValue through it, so the
    // two act as choices of one value, with an undo step for each click.
    addSkin(make("Button On-Off", "A", "10 10 20 20") + property("A", "isMaster", "YES") +
            property("A", "onValue", "0") + connect("A", "Button Value", "LFO1", "Wave") +
            make("Button On-Off", "B", "40 10 20 20") + property("B", "master", "A") + property("B", "onValue", "3"));
    click("B");
    BOOST_TEST(get("LFO1:Wave") == 3);
    click("A");
    BOOST_TEST(get("LFO1:Wave") == 0);
    BOOST_TEST(countUndoSteps() == 2);
}

BOOST_AUTO_TEST_CASE(a_push_button_is_on_for_three_ticks_at_least) {
    set("main:#Chrs", 0);
    addSkin(make("Button On-Off", "B", "10 10 20 20") + property("B", "PushOnly", "Yes", 1) +
            connect("B", "Button Value", "main", "#Chrs"));
    click("B");
    std::string states;
    // Reads before it ticks: the value is on right after the click and after one and two ticks,
    // and off after the third, although the button was let go at once.
    for (int i = 0; i < 5; i++) {
        states += get("main:#Chrs") == 1 ? '1' : '0';
        tick();
    }
    BOOST_TEST(states == "11100");
    press(on("B"));
    // No release comes for this press, so the button has to switch off as it is removed.
    viewMan().clearSetup(); // the skin changes while it is held
    BOOST_TEST(get("main:#Chrs") == 0);
}

BOOST_AUTO_TEST_CASE(buttons_open_panes) {
    addSkin(make("Pane", "P", "100 10 20 20") + property("P", "hideOnInit", "YES") +
            make("Button On-Off", "B", "10 10 20 20") + property("B", "clientpane", "P"));
    for (const char* const onValue : {"1", "2"}) {
        find("B").setProperty("onValue", 0, onValue);
        // The round before ends with the pane open. Hiding it and ticking makes the first click
        // open it again.
        find("P").hide();
        tick();
        for (const bool isOpen : {true, false, true}) {
            click("B");
            tick();
            BOOST_TEST(find("P").isVisible() == isOpen, onValue);
        }
    }
}

BOOST_AUTO_TEST_CASE(a_swipe_reaches_every_fader) {
    std::string skin = make("FaderBox16", "F", "10 10 322 102");
    for (int i = 1; i <= 16; ++i)
        skin += connect("F", ("Value " + std::to_string(i)).c_str(), "VCC", ("AMDpt" + std::to_string(i)).c_str());
    addSkin(skin);
    const AM_View_FaderBox& faders = find<AM_View_FaderBox>("F");
    // With a single move the pointer jumps over all the faders between, and they have to be filled
    // in along the line.
    for (const int moves : {1, 12}) {
        // This swipe sets every fader to the top, so none can pass with a value left from the
        // round before.
        drag({11, 11}, 320, 0, 0, moves);
        drag({11, 111}, 320, -100, 0, moves); // from corner to corner
        for (int port = 1; port <= 16; ++port) {
            const float height = normalise(faders.getValue(port), faders.getMinValue(port), faders.getMaxValue(port));
            // The line crosses fader 1 at 0.5 / 16 and fader 16 at 15.5 / 16. The tolerance of
            // 0.04 is less than the distance of 1 / 16 between neighbours, so a value can't pass
            // for that of the next fader.
            BOOST_TEST(std::fabs(height - (static_cast<float>(port) - 0.5f) / 16) < 0.04f,
                       "fader " << port << " after " << moves << " moves: " << height);
        }
    }
    // Two drags in each of two rounds, however many faders each of them changes.
    BOOST_TEST(countUndoSteps() == 4);
}

BOOST_AUTO_TEST_CASE(rows_of_bits_show_what_they_switch) {
    addSkin(make("Radio/Buttongroup", "R", "10 10 20 20") + property("R", "colours", "black", 0) +
            property("R", "colours", "none", 2) + property("R", "colours", "white", 3));
    // The highest value gives the rows: 5 has the bits 1 and 4, so there are two rows, 1 above 4,
    // and none for the 2.
    AM_ParamInfo gap("G", "With a gap", AM_Param_Integer, 0, 5, 0);
    gap.ParamID = parameter("LFO1:Wave").ParamID;
    set("LFO1:Wave", 0);
    find("R").connectParameterPort(0, &gap);
    const auto isLit = [&](float y) { return pixel({20, y}) == 0xFFFFFF; };
    click(AM_Point{20, 25});
    tick();
    BOOST_TEST(get("LFO1:Wave") == 4);
    BOOST_TEST((!isLit(15) && isLit(25)));
    click(AM_Point{20, 15});
    tick();
    BOOST_TEST(get("LFO1:Wave") == 5);
    BOOST_TEST((isLit(15) && isLit(25)));
    set("LFO1:Wave", 2); // in the gap
    // 2 has a bit without a row. Adding 4 to it would make 6, beyond the maximum, so the bit is
    // dropped and 4 remains.
    click(AM_Point{20, 25});
    BOOST_TEST(get("LFO1:Wave") == 4);
    find("R").connectParameterPort(0, nullptr);
}

struct Tabs : Fixture {
    /// "L" shows the layers A, B, C and D of a pane.
    Tabs() {
        std::string skin = make("Pane", "P", "10 60 100 40");
        for (int i = 0; i < 4; ++i)
            skin += property("P", "layer", std::string(1, static_cast<char>('A' + i)).c_str(), i);
        addSkin(skin + make("LayerSelector", "L", "10 10 122 20") + property("L", "clientpane", "P"));
    }
};

BOOST_FIXTURE_TEST_CASE(tabs_choose_what_they_say, Tabs) {
    addSkin(property("L", "skipselected", "yes") + connect("L", "integer", "VCC", "Mode"));
    set("VCC:Mode", 2);
    tick();
    // The present layer C is left out, which makes three cells of the four, and the middle one is
    // B, with the value 1.
    click(on("L", 0.5f)); // of A, B and D
    BOOST_TEST(get("VCC:Mode") == 1);
    BOOST_TEST(find("P").getCurrentLayer() == 1);
}

BOOST_FIXTURE_TEST_CASE(the_default_tab_comes_back_at_each_opening, Tabs) {
    for (int tab : {2, 1}) {
        // Four tabs take a quarter each: 0.1 + 0.25 * 2 = 0.6 lies in the third.
        click(on("L", 0.1f + 0.25f * static_cast<float>(tab)));
        // The first entry of this menu makes the present tab the default.
        click("L", platform::ModifierSecondary);
        key(platform::KeyDown);
        key(platform::KeyReturn);
        // Goes to the first tab, or the check couldn't tell a return from a tab that was still
        // open.
        click(on("L", 0.1f));
        find("Skin").sendMessage(0, AM_Message_ViewInitialized, 0, &tab); // not the first one
        BOOST_TEST(find("P").getCurrentLayer() == tab);
    }
}

BOOST_AUTO_TEST_CASE(tabs_without_a_pane_stand_as_they_are_clicked) {
    const std::string black = property("V", "colours", "black", 0) + property("V", "colours", "grey40", 1) +
                              property("V", "colours", "none", 2) + property("V", "colours", "white", 3);
    addSkin(make("LayerSelector", "V", "10 10 83 83") + black + connect("V", "integer", "VCC", "Amul1")); // 1 to 4
    for (const bool isVertical : {false, true}) {
        find("V").setProperty("vertical", 1, isVertical ? "yes" : "no");
        for (int value = 1; value <= 4; ++value) {
            // Four cells share 83 units from 10 on, about 20 each, so 20, 40, 60 and 80 lie near
            // their middles. The values start at 1, not at 0 as the cells do.
            const float place = static_cast<float>(value) * 20;
            const AM_Point cell = isVertical ? AM_Point{50, place} : AM_Point{place, 50};
            click(cell);
            tick();
            BOOST_TEST(get("VCC:Amul1") == value);
            BOOST_TEST(pixel(cell) == 0xFFFFFFu);
        }
    }
}

BOOST_AUTO_TEST_CASE(a_link_moves_two_controls) {
    set("VCF0:Res", 50);
    set("VCF0:Drv", 50);
    addSkin(make("Knob", "A", "10 10 20 20") + connect("A", "Knob Value", "VCF0", "Res") +
            make("Knob", "B", "40 10 20 20") + connect("B", "Knob Value", "VCF0", "Drv") +
            make("ControlLink", "L", "70 10 20 20") + property("L", "linkedControl1", "A") +
            property("L", "linkedControl2", "B"));
    // With Alt the two controls go opposite ways, by 10 for 20 units. Without it, the drag further
    // down raises the second one from 60 to 70.
    drag("L", 0, -20, platform::ModifierAlt);
    BOOST_TEST(get("VCF0:Res") == 40);
    BOOST_TEST(get("VCF0:Drv") == 60);
    BOOST_TEST(countUndoSteps() == 1);
    // A link that followed itself without a check would call itself without end. The other control
    // still has to move.
    find("L").setProperty("linkedControl1", 0, "L"); // leads back to itself
    drag("L", 0, -20);
    BOOST_TEST(get("VCF0:Drv") == 70);
}

BOOST_AUTO_TEST_CASE(every_control_of_a_locked_parameter_says_so) {
    addSkin(property("Skin", "colours", "black") + make("Knob", "A", "10 10 40 40") +
            connect("A", "Knob Value", "VCF0", "Cut") + make("Knob", "B", "60 10 40 40") +
            connect("B", "Knob Value", "VCF0", "Cut") + make("ControlLink", "L", "110 10 40 40") +
            property("L", "linkedControl1", "A"));
    std::vector<uint8_t> before = desktop.picture;
    // The lock is set at one control and taken away at a link to another one with the same
    // parameter, so it belongs to the parameter and not to the control.
    for (const char* const control : {"B", "L"}) { // locks, unlocks
        click(control, platform::ModifierSecondary);
        key(platform::KeyDown);
        key(platform::KeyReturn);
        tick(2);
        const std::vector<uint8_t> picture = desktop.picture;
        // The exchange compares with the picture of the round before and keeps the new one for the
        // next.
        BOOST_TEST((picture != std::exchange(before, picture)));
        viewMan().invalidate();
        tick();
        // Painting everything anew must change nothing. A control that missed the news of the lock
        // would look different only now.
        BOOST_TEST((picture == desktop.picture), control);
    }
}

BOOST_AUTO_TEST_CASE(a_knobs_menu_lets_keys_change_values) {
    addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "Cut"));
    // The click alone doesn't let the keys reach the value. That has to be switched on in the menu
    // first.
    click("K");
    type("45\n");
    BOOST_TEST(get("VCF0:Cut") != 45);
    click("K", platform::ModifierSecondary);
    key(platform::KeyUp); // the last entry
    key(platform::KeyReturn);
    click("K");
    type("45\n");
    BOOST_TEST(get("VCF0:Cut") == 45);
}

BOOST_AUTO_TEST_CASE(displays_offer_the_names_of_their_values) {
    addSkin(make("Display", "D", "10 10 60 16") + connect("D", "integer", "LFO1", "Wave"));
    click("D");
    for (int i = 0; i < 4; i++) // the first one finds the present value
        key(platform::KeyDown);
    key(platform::KeyReturn);
    BOOST_TEST(get("LFO1:Wave") == 3);
    tick();
    // The info line has the name of the value, not its number.
    BOOST_TEST(viewMan().getInfo(0).info == "saw down");
}

BOOST_AUTO_TEST_CASE(each_part_of_a_multi_knob_offers_its_own_list) {
    addSkin(make("MultiKnob", "M", "10 10 96 96") + connect("M", "Value", "VCF0", "FM1") +
            connect("M", "Menu", "VCF0", "FS1") + connect("M", "Menu1", "VCF0", "FS2"));
    // The middle of the knob belongs to the first list, and its left edge to the second.
    for (const auto& [x, list] : {std::pair(0.5f, "VCF0:FS1"), std::pair(0.1f, "VCF0:FS2")}) {
        click(on("M", x), platform::ModifierSecondary);
        key(platform::KeyDown); // the present value
        key(platform::KeyDown);
        key(platform::KeyReturn);
        BOOST_TEST(get(list) == 1, list);
    }
    // Connects a value to the outer part as well, to show that a double click there resets the
    // knob's own value and leaves this one alone.
    addSkin(connect("M", "Aux1", "VCF0", "FM2"));
    set("VCF0:FM1", 50);
    set("VCF0:FM2", 50);
    tick();
    doubleClick(on("M", 0.1f)); // the knob itself, wherever it is hit
    BOOST_TEST((get("VCF0:FM1") == 0 && get("VCF0:FM2") == 50));
    find("M").setBounds({10, 10, 20, 20}); // nothing but lists
    // The wheel still turns the knob itself at a size where a pointer finds only lists.
    wheel("M", 1);
    BOOST_TEST(get("VCF0:FM1") > 0);
}

BOOST_AUTO_TEST_CASE(the_info_line_shows_a_change_for_a_while) {
    addSkin(make("Knob", "K", "10 60 40 40") + connect("K", "Knob Value", "VCF0", "Cut") +
            make("InfoDisplay", "I", "10 10 200 30"));
    // Lets the first paintings settle, as the counts below would include them.
    tick(15);
    interface().setPresetDisplayName("Warm", "v2o");
    viewMan().announcePresetName();
    viewMan().invalidate();
    tick(15);
    takePaintedPixels();
    drag("K", 0, 10);
    tick();
    BOOST_TEST(takePaintedPixels() > 200 * 30); // the change
    // 99 ticks after the change it is still shown, and by the 102nd the name has come back. The
    // counts are those of the display's 200 * 30 units, and the knob adds to the first one.
    tick(98);
    takePaintedPixels();
    tick(3);
    BOOST_TEST(takePaintedPixels() >= 200 * 30); // the name again
    // Once the name is back, nothing may be painted again without a cause.
    tick(200);
    BOOST_TEST(takePaintedPixels() == 0);
}

BOOST_AUTO_TEST_CASE(a_movement_is_recorded_into_steps) {
    addSkin(make("Rec_Knob", "R", "10 10 40 40") + property("R", "recParamOffset", "6") +
            connect("R", "RecParam", "VCC", "AMDpt1") + connect("R", "RecStep", "VCC", "ArRun"));
    // With Alt held, the press starts recording. The tick after the move writes the value, so the
    // release must come after it.
    press(on("R"), platform::ModifierAlt);
    move({30, 20});
    tick();
    release();
    BOOST_TEST(get("VCC:AMDpt2") == 5); // the step after the one that plays
    viewMan().undo();
    BOOST_TEST(get("VCC:AMDpt2") == 0);

    find("R").setProperty("recParamOffset", 0, "100000"); // parameters of nobody, or of others
    // Nothing is checked here. Recording to ids this far off only has to come through without harm
    // to the test.
    press(on("R"), platform::ModifierAlt);
    tick();
    release();

    set("VCF0:Cut", 50);
    addSkin(make("Rec_Knob", "K", "60 10 40 40") + connect("K", "Value", "VCF0", "Cut"));
    drag("K", 0, -20, platform::ModifierAlt); // without a place for it
    // Without a parameter to record into, the Alt drag must not fall back to moving the value.
    BOOST_TEST(get("VCF0:Cut") == 50);

    addSkin(connect("K", "Menu", "VCF0", "FS1"));
    click("K", platform::ModifierSecondary);
    key(platform::KeyDown); // the present value
    key(platform::KeyDown);
    key(platform::KeyReturn);
    BOOST_TEST(get("VCF0:FS1") == 1);
}

BOOST_AUTO_TEST_CASE(points_of_a_scale_change_places) {
    const uint8_t bytes[8] = {96, 80, 64, 48, 4, 3, 2, 1}; // words: the first point is the highest byte
    ScaleCurve curve = ScaleCurve::read(bytes);
    // The points are (48, 1), (64, 2), (80, 3) and (96, 4). The second becomes (100, 9), which
    // sorts behind all others, so its index is now 3, and the points between move down by one. The
    // caller has to go on with the returned index to keep hold of the same point.
    BOOST_TEST(curve.move(1, {100, 9}) == 3);
    uint8_t written[8];
    curve.write(written);
    const uint8_t expected[8] = {100, 96, 80, 48, 9, 4, 3, 1};
    BOOST_TEST(written == expected, boost::test_tools::per_element());
    BOOST_TEST(curve.move(3, {0, 5}) == 0);
}

BOOST_AUTO_TEST_CASE(points_of_a_scale_stay_where_they_arent_dragged) {
    addSkin(make("Scale4", "S", "10 10 132 68"));
    for (const char* const isVelocity : {"NO", "YES"}) {
        find("S").setProperty("scaleVal", 0, isVelocity);
        // The scale starts 5 units inside the bounds and is 122 wide. The third point stands at 80
        // of 127 for velocities and at 60 of 90 otherwise, which is about 92 or 96 across.
        const AM_Point third = {15 + 122 * (isVelocity[0] == 'Y' ? 80 / 127.f : 60 / 90.f), 15};
        // Drags up and down only. A rounding error in the other direction would add up over 20
        // drags and carry the point away from the pointer.
        for (int i = 0; i < 20; ++i)
            drag(third, 0, i % 2 ? -3 : 3);
        // The press is taken only if the point is still there.
        BOOST_TEST(press(third));
        release();
    }
}

BOOST_AUTO_TEST_CASE(small_moves_add_up) {
    const struct {
        const char *type, *properties;
        AM_ParamInfo parameter;
        float way, after;
    } rows[] = {{"SnapshotDial", "", {"S", "Steps", AM_Param_Continuous, 0, 8, 0}, -42, 2},
                {"Display",
                 "PROPERTY control='C' name='normedMouseTravel' id='0' value='50'\n", // 150 units
                 {"W", "Whole", AM_Param_Integer, 0, 100, 0},
                 -30,
                 21}};
    for (const auto& row : rows) {
        showControl(*this, row.type, row.properties);
        AM_ParamInfo info = row.parameter;
        info.ParamID = parameter("VCF0:Cut").ParamID;
        set("VCF0:Cut", 1);
        find("C").connectParameterPort(0, &info);
        // As many moves as units, so each one is a single unit and less than a step. A control
        // that rounded every move would stay at 1. For the display, 30 of 150 units are 20 of 100,
        // which makes 21.
        drag(on("C"), 0, row.way, 0, static_cast<int>(-row.way));
        BOOST_TEST(get("VCF0:Cut") == row.after, row.type);
        find("C").connectParameterPort(0, nullptr);
    }
}

BOOST_AUTO_TEST_CASE(a_snapshot_dial_turns_its_group_to_the_chosen_step) {
    // The knob starts on the first parameter of the group. The second one gives the distance from
    // step to step.
    addSkin(make("SnapshotDial", "D", "100 10 100 100") + property("D", "s_parameter", "VCC:AMDpt1") +
            property("D", "s_offset", "VCC:AMDpt2") + property("D", "s_parameter", "VCF0:Cut", 64) +
            make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCC", "AMDpt1"));
    const auto shown = [&] { return std::string(find("K").getParamInfo(0)->shortName); };
    // Eight steps go clockwise from the top, so a quarter turn is two of them: right is 3, below
    // is 5, left is 7, and the top leads back to 1.
    for (const auto& [place, name] : {std::pair(AM_Point{195, 60}, "AMDpt3"), std::pair(AM_Point{150, 105}, "AMDpt5"),
                                      std::pair(AM_Point{105, 60}, "AMDpt7"), std::pair(AM_Point{150, 15}, "AMDpt1")}) {
        click(place);
        BOOST_TEST(shown() == name);
    }
}

BOOST_AUTO_TEST_SUITE_END()
