#include "editor/controls/Button.h"
#include "editor/controls/Display.h"
#include "editor/controls/InfoDisplay.h"
#include "editor/controls/Knob.h"
#include "editor/controls/Label.h"
#include "editor/controls/RecKnob.h"
#include "editor/controls/Scale4.h"
#include "editor/controls/Slider.h"
#include "editor/controls/SnapshotDial.h"
#include "support/ControlTables.h"

namespace {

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
    key(platform::KeyReturn, platform::ModifierControl);
    tick();
    BOOST_TEST(getText("PCore:MetaA") == "Ada");
    viewMan().undo();
    BOOST_TEST(getText("PCore:MetaA") == "");
}

BOOST_AUTO_TEST_CASE(a_knob_whose_list_stands_on_none_sleeps) {
    addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "FM1") +
            connect("K", "Menu", "VCF0", "FS1"));
    auto& knob = find<AM_View_Knob>("K");
    BOOST_TEST(!knob.isEnabled());
    wheel("K", 3);
    BOOST_TEST(get("VCF0:FM1") == 0);
    set("VCF0:FS1", 1);
    tick();
    BOOST_TEST(knob.isEnabled());
    wheel("K", 3);
    BOOST_TEST(get("VCF0:FM1") > 0);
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
            BOOST_TEST((get("VCF0:Cut") >= 0 && get("VCF0:Cut") <= 150));
        }
    find("K").setProperty("modulo", 0, "12");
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
    narrow.ParamID = parameter("VCF0:Cut").ParamID;
    find("S").connectParameterPort(0, &narrow);
    press({60, 20});
    BOOST_TEST(std::fabs(find("S").getValue(0) - 1) < 0.05f);
    release();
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
    BOOST_TEST(slider.handleDragScale() == 5);
    slider.connectParameterPort(0, &narrow);
    BOOST_TEST(slider.handleDragScale() == 1.f / 500);
    slider.connectParameterPort(0, nullptr);
}

BOOST_AUTO_TEST_CASE(a_group_of_buttons_shares_a_parameter) {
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
    for (int i = 0; i < 5; i++) {
        states += get("main:#Chrs") == 1 ? '1' : '0';
        tick();
    }
    BOOST_TEST(states == "11100");
    press(on("B"));
    viewMan().clearSetup(); // the skin changes while it is held
    BOOST_TEST(get("main:#Chrs") == 0);
}

BOOST_AUTO_TEST_CASE(buttons_open_panes) {
    addSkin(make("Pane", "P", "100 10 20 20") + property("P", "hideOnInit", "YES") +
            make("Button On-Off", "B", "10 10 20 20") + property("B", "clientpane", "P"));
    find("P").setVisibleInLayers(false, ~0u, false);
    for (const bool isOpen : {true, false, true}) {
        click("B");
        tick();
        BOOST_TEST(find("P").isVisible() == isOpen);
    }
}

BOOST_AUTO_TEST_CASE(a_link_moves_two_controls) {
    set("VCF0:Res", 50);
    set("VCF0:Drv", 50);
    addSkin(make("Knob", "A", "10 10 20 20") + connect("A", "Knob Value", "VCF0", "Res") +
            make("Knob", "B", "40 10 20 20") + connect("B", "Knob Value", "VCF0", "Drv") +
            make("ControlLink", "L", "70 10 20 20") + property("L", "linkedControl1", "A") +
            property("L", "linkedControl2", "B"));
    drag("L", 0, -20, platform::ModifierAlt);
    BOOST_TEST(get("VCF0:Res") == 40);
    BOOST_TEST(get("VCF0:Drv") == 60);
    BOOST_TEST(countUndoSteps() == 1);
    find("L").setProperty("linkedControl1", 0, "L"); // leads back to itself
    drag("L", 0, -20);
    BOOST_TEST(get("VCF0:Drv") == 70);
}

BOOST_AUTO_TEST_CASE(a_knobs_menu_lets_keys_change_values) {
    addSkin(make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCF0", "Cut"));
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
    BOOST_TEST(viewMan().getInfo(0).info == "saw down");
}

BOOST_AUTO_TEST_CASE(the_info_line_shows_a_change_for_a_while) {
    addSkin(make("Knob", "K", "10 60 40 40") + connect("K", "Knob Value", "VCF0", "Cut") +
            make("InfoDisplay", "I", "10 10 200 30"));
    tick(15);
    interface().setPresetDisplayName("Warm", "v2o");
    viewMan().announcePresetName();
    viewMan().invalidate();
    tick(15);
    takePaintedPixels();
    drag("K", 0, 10);
    tick();
    BOOST_TEST(takePaintedPixels() > 200 * 30); // the change
    tick(98);
    takePaintedPixels();
    tick(3);
    BOOST_TEST(takePaintedPixels() >= 200 * 30); // the name again
    tick(200);
    BOOST_TEST(takePaintedPixels() == 0);
}

BOOST_AUTO_TEST_CASE(a_movement_is_recorded_into_steps) {
    addSkin(make("Rec_Knob", "R", "10 10 40 40") + property("R", "recParamOffset", "6") +
            connect("R", "RecParam", "VCC", "AMDpt1") + connect("R", "RecStep", "VCC", "ArRun"));
    press(on("R"), platform::ModifierAlt);
    move({30, 20});
    tick();
    release();
    BOOST_TEST(get("VCC:AMDpt2") == 5); // the step after the one that plays
    viewMan().undo();
    BOOST_TEST(get("VCC:AMDpt2") == 0);

    find("R").setProperty("recParamOffset", 0, "100000"); // parameters of nobody, or of others
    press(on("R"), platform::ModifierAlt);
    tick();
    release();
}

BOOST_AUTO_TEST_CASE(points_of_a_scale_change_places) {
    const uint8_t bytes[8] = {48, 64, 80, 96, 1, 2, 3, 4};
    ScaleCurve curve = ScaleCurve::read(bytes);
    BOOST_TEST(curve.move(1, {100, 9}) == 3);
    uint8_t written[8];
    curve.write(written);
    const uint8_t expected[8] = {48, 80, 96, 100, 1, 3, 4, 9};
    BOOST_TEST(written == expected, boost::test_tools::per_element());
    BOOST_TEST(curve.move(3, {0, 5}) == 0);
}

BOOST_AUTO_TEST_CASE(a_snapshot_dial_turns_its_group_to_the_chosen_step) {
    addSkin(make("SnapshotDial", "D", "100 10 100 100") + property("D", "s_parameter", "VCC:AMDpt1") +
            property("D", "s_offset", "VCC:AMDpt2") + property("D", "s_parameter", "VCF0:Cut", 64) +
            make("Knob", "K", "10 10 40 40") + connect("K", "Knob Value", "VCC", "AMDpt1"));
    const auto shown = [&] { return std::string(find("K").getParamInfo(0)->shortName); };
    for (const auto& [place, name] : {std::pair(AM_Point{195, 60}, "AMDpt3"), std::pair(AM_Point{150, 105}, "AMDpt5"),
                                      std::pair(AM_Point{105, 60}, "AMDpt7"), std::pair(AM_Point{150, 15}, "AMDpt1")}) {
        click(place);
        BOOST_TEST(shown() == name);
    }
}

BOOST_AUTO_TEST_SUITE_END()
