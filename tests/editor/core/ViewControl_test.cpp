/*
 * Tests what controls share: ports that follow parameters, hit testing, geometry, repainting,
 * prototypes and typed numbers. Probe adds nothing but a record of the last value its listener
 * port heard. Three of them, two nested and one overlapping, come from the skin text that Probes
 * hands to the fixture. Values set from the host side reach the controls with the next tick, so
 * set is followed by tick before a control is asked.
 */
#include "editor/core/ViewControl.h"

#include "editor/graphics/Context.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

namespace {

// Without the integer kind, so that the first port has something to refuse.
constexpr int k_NumberKinds[] = {AM_Param_Continuous, AM_Param_XYAxis};
constexpr int k_AnyKinds[] = {AM_Param_Integer, AM_Param_Continuous, AM_Param_XYAxis};
const AM_ControlPortDescriptor k_Ports[] = {{0, "Value", k_NumberKinds}, {1, "Other", k_AnyKinds}};
const AM_ControlPortDescriptor k_Listeners[] = {{0, "Follows", k_AnyKinds}};
constexpr const char* k_Colours[] = {"Fill"};

/// Does nothing of its own but remember.
class Probe : public AM_ViewControl {
public:
    Probe(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
        setupControl({.ports = k_Ports, .listenerPorts = k_Listeners, .colours = k_Colours});
    }
    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void listenerValueChanged(int, const AM_ParameterValue& value) override { heard = value.number(); }

    // Starts at a value that no test sends, so silence can be told from a value.
    float heard = -1;
};
const AM_ControlTypeInfo Probe::typeInfo = {"Probe", 20, 20, 0, createControlOf<Probe>};

// Handed to the fixture so that skin lines with type='Probe' can create one.
constexpr const AM_ControlTypeInfo* k_Types[] = {&Probe::typeInfo};

/// "A" contains "B"; "C" lies above both.
struct Probes : EditorFixture {
    // Bounds count from the root, not from the parent: moving A changes those of B too.
    Probes()
        : EditorFixture("CONTROL type='Probe' name='A' bounds='0 0 200 200' parent='root'\n"
                        "CONTROL type='Probe' name='B' bounds='10 10 50 50' parent='A'\n"
                        "CONTROL type='Probe' name='C' bounds='40 40 100 100' parent='root'\n",
                        {k_Types, {}}) {}

    Probe& probe(const char* name) { return find<Probe>(name); }
    void connect(const char* control, int port, const char* path) {
        find(control).connectParameterPort(port, interface().getParameterInfo(parameter(path).ParamID, false));
    }
    std::string at(float x, float y) {
        const AM_ViewControl* const control = viewMan().getRootControl()->getControlInPoint({x, y});
        return control ? control->getName() : "";
    }
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(ViewControl, Probes)

BOOST_AUTO_TEST_CASE(a_port_follows_one_parameter_at_a_time) {
    Probe& control = probe("B");
    connect("B", 0, "VCF0:Cut");
    set("VCF0:Cut", 40);
    tick();
    BOOST_TEST(control.getValue(0) == 40);

    // The port drops the cutoff when it gets the resonance. The two then receive different values,
    // so the result shows which one is followed.
    connect("B", 0, "VCF0:Res");
    set("VCF0:Cut", 50);
    set("VCF0:Res", 7);
    tick();
    BOOST_TEST(control.getValue(0) == 7);

    // A kind that the port doesn't take changes nothing.
    const AM_ParamInfo* const connected = control.getParamInfo(0);
    connect("B", 0, "VCF0:Typ");
    BOOST_TEST(control.getParamInfo(0) == connected);
}

BOOST_AUTO_TEST_CASE(what_the_user_sets_goes_through_the_curve_once) {
    // The local variable hides the fixture's method of the same name within its own initialiser,
    // hence this->.
    AM_ParamInfo& parameter = *interface().getParameterInfo(this->parameter("VCF0:Cut").ParamID, false);
    parameter.curve = 0.2f; // half way in the control is a fifth of the range
    Probe& control = probe("B");
    control.connectParameterPort(0, &parameter);

    const float middle = (parameter.minValue + parameter.maxValue) / 2;
    const float expected = parameter.minValue + 0.2f * (parameter.maxValue - parameter.minValue);
    // With a range of 0 to 100, for example, the control would set 50 and the parameter get 20. A
    // curve applied twice would miss that.
    control.setPortValue(0, middle);
    BOOST_TEST(std::fabs(get("VCF0:Cut") - expected) < 0.02f);
    // The control reports the value of the parameter, not the position that was set; curveValue
    // leads back to the position.
    BOOST_TEST(std::fabs(control.getValue(0) - expected) < 0.02f);
    BOOST_TEST(std::fabs(control.curveValue(0, AM_ViewControl::ToControl, expected) - middle) < 0.02f);
}

BOOST_AUTO_TEST_CASE(ports_of_other_controls_are_followed_until_they_are_gone) {
    connect("B", 0, "VCF0:Cut");
    probe("C").setListenerSource(0, probe("B").getPort(0));
    set("VCF0:Cut", 33);
    tick();
    BOOST_TEST(probe("C").heard == 33);

    AM_ViewControl& gone = find("B");
    // Takes B out of its parent first, so that A no longer holds it when it is deleted here.
    gone.unlink();
    delete &gone;
    BOOST_TEST(!probe("C").getListenerSource(0));
    set("VCF0:Cut", 44);
    tick();
    // Still the old value: the 44 had no port left to come through.
    BOOST_TEST(probe("C").heard == 33);
}

BOOST_AUTO_TEST_CASE(what_is_painted_on_top_gets_the_press) {
    BOOST_TEST(at(20, 20) == "B");
    // This point lies in all three. C wins over B, although B is nested deeper, because C comes
    // after A.
    BOOST_TEST(at(45, 45) == "C"); // a later sibling of the parent
    BOOST_TEST(at(150, 20) == "A");
    BOOST_TEST(at(300, 300) == "");

    find("B").setOrderLevel(3);
    // The order level lifts B out of the nesting and above C, for hit tests as well as for
    // painting.
    viewMan().addToControlOrder(&find("B"));
    BOOST_TEST(at(45, 45) == "B");
    viewMan().suspendOrderedControls(true); // not painted at the moment
    BOOST_TEST(at(45, 45) == "C");
    viewMan().suspendOrderedControls(false);

    find("B").hide();
    BOOST_TEST(at(20, 20) == "A");
}

BOOST_AUTO_TEST_CASE(children_go_along_and_sizes_stay_usable) {
    find("A").moveBy(5, 0);
    BOOST_TEST(find("B").getBounds().x == 15);
    find("A").scaleBy(2, 2);
    // Scaling keeps the corner of A, now at 5, 0: (15 - 5) * 2 + 5 = 25 across and 10 * 2 = 20
    // down.
    BOOST_TEST((find("B").getBounds() == AM_Rect{25, 20, 100, 100}));
    // The size would become 100 - 500 = -400; it stops at 6 and the position stays.
    find("B").moveAndResizeBy(0, 0, -500, -500);
    BOOST_TEST((find("B").getBounds() == AM_Rect{25, 20, 6, 6}));
    // Here 21 centres in both directions: 40 + (100 - 6) / 2 = 87.
    find("B").alignBounds(21, find("C").getBounds());
    BOOST_TEST((find("B").getBounds() == AM_Rect{87, 87, 6, 6}));
}

BOOST_AUTO_TEST_CASE(only_what_can_be_seen_is_painted_anew) {
    tick();
    // Drops the pixels of the first painting, after which idle ticks must paint nothing.
    takePaintedPixels();
    tick(3);
    BOOST_TEST(takePaintedPixels() == 0);
    find("B").redraw();
    tick();
    const int painted = takePaintedPixels();
    // At most two pixels more on each side than the 50 by 50 of B, and far less than its parent's
    // 200 by 200.
    BOOST_TEST((painted >= 50 * 50 && painted <= 54 * 54));
}

BOOST_AUTO_TEST_CASE(prototypes_hand_changes_on_but_never_in_a_ring) {
    viewMan().getRootControl()->setEditMode(true);
    find("B").setPrototype(&find("C"));
    // Refused, since B already follows C and changes would run round between them.
    find("C").setPrototype(&find("B"));
    BOOST_TEST(!find("C").getPrototype());

    AM_Colour* const colour = viewMan().findColour("red");
    find("C").setColour(colour, 0);
    BOOST_TEST(find("B").getColour(0) == colour);
    find("C").moveAndResizeBy(0, 0, 10, 0);
    BOOST_TEST(find("B").getBounds().width == 60);

    // The probe has one colour, with index 0. An index of 1, -1 or 100 must change nothing.
    find("C").setColour(nullptr, 1);
    find("C").setProperty("colours", -1, "none");
    find("C").setProperty("colours", 100, "none");
    BOOST_TEST(find("C").getColour(0) == colour);
}

BOOST_AUTO_TEST_CASE(a_value_can_be_typed_and_stepped) {
    connect("B", 0, "VCF0:Cut");
    viewMan().setKeyControlEnabled(true);
    click("B");
    const float maximum = find("B").getMaxValue(0);
    set("VCF0:Cut", 20);
    tick();

    // type tells whether the editor took the key; a false answer leaves it to the host.
    BOOST_TEST(type("12.5\n"));
    BOOST_TEST(get("VCF0:Cut") == 12.5f);
    BOOST_TEST(type("+"));
    BOOST_TEST(get("VCF0:Cut") == 13.5f);
    key(0, platform::ModifierShift, "+"); // where many keyboards have it
    BOOST_TEST(get("VCF0:Cut") == 14.5f);
    BOOST_TEST(type("99999999999\n")); // more than ten digits, and more than the parameter takes
    BOOST_TEST(get("VCF0:Cut") == maximum);
    BOOST_TEST(!type("\n")); // nothing typed: the host may want the key
    viewMan().setKeyControlEnabled(false);
    BOOST_TEST(!type("1"));
}

BOOST_AUTO_TEST_CASE(numbers_are_the_characters_typed) {
    connect("B", 0, "OSC1:Tune");
    viewMan().setKeyControlEnabled(true);
    const auto typeKeys = [this](std::string_view keys) { // '<' is BackSpace, '!' Escape; a key for the host shows
        std::string forHost;
        for (const char letter : keys)
            if (!(letter == '<'   ? key(platform::KeyBack)
                  : letter == '!' ? key(platform::KeyEscape)
                                  : type(std::string(1, letter))))
                forHost += letter;
        return forHost;
    };
    // Each row starts at 2. In "-12" the minus first steps down to 1 and then turns into a sign.
    // In "-5!" Escape takes that step back too, giving 2. In "3-" the minus discards the 3 and
    // steps to 1, so Return has nothing to finish and goes to the host.
    const struct {
        const char* keys;
        float value;
        const char* forHost;
    } rows[] = {
        {"10<<5\n", 5, ""}, {"4,5\n", 4.5f, ""}, {"12!\n", 2, "\n"},   {"1<<<\n", 2, ""},
        {".\n", 2, ""},     {"-12\n", -12, ""},  {"-.5\n", -0.5f, ""}, {"-", 1, ""},
        {"--", 0, ""},      {"-5!", 2, ""},      {"1k3\n", 3, "k"},    {"1 3\n", 3, " "},
        {"<", 2, ""},       {"!", 2, "!"},       {"-<", 1, ""},        {"3-\n", 1, "\n"},
    };
    for (const auto& row : rows)
        BOOST_TEST_CONTEXT(row.keys) {
            set("OSC1:Tune", 2);
            tick();
            click("B");
            BOOST_TEST(typeKeys(row.keys) == row.forHost);
            BOOST_TEST(get("OSC1:Tune") == row.value);
        }

    // A number is one step, also with a sign that looked like a step down.
    set("OSC1:Tune", 2);
    tick();
    click("B");
    typeKeys("-12\n");
    // From -12 straight to 2; stopping at 1 would mean that the step down had stayed in the
    // history.
    viewMan().undo();
    BOOST_TEST(get("OSC1:Tune") == 2);

    // Long after a step down it is no sign.
    click("B");
    typeKeys("-");
    // After this long gap the minus remains a step of its own, 2 to 1, so the undo goes from 7 to
    // 1.
    key('7', 0, "7", 5000);
    typeKeys("\n");
    BOOST_TEST(get("OSC1:Tune") == 7);
    viewMan().undo();
    BOOST_TEST(get("OSC1:Tune") == 1);
    set("OSC1:Tune", 2);
    tick();

    // Neither is one that was taken back.
    click("B");
    typeKeys("-");
    // Undoes the step. The 7 follows shortly after, yet must not become -7.
    key('U', platform::ModifierAlt, {}, 100);
    BOOST_TEST(get("OSC1:Tune") == 2);
    key('7', 0, "7", 100);
    typeKeys("\n");
    BOOST_TEST(get("OSC1:Tune") == 7);
    set("OSC1:Tune", 2);
    tick();

    // With Control only a step is ours.
    click("B");
    BOOST_TEST(!key('5', platform::ModifierControl, "5"));
    BOOST_TEST(key(0, platform::ModifierControl, "-"));
    // With Control a step is ten: 2 - 10 = -8.
    BOOST_TEST(get("OSC1:Tune") == -8);
}

BOOST_AUTO_TEST_SUITE_END()
