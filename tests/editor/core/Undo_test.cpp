/*
 * Runs the undo history of an editor that holds one pane, and checks values, host messages, pixels
 * and controls after each undo and redo. Parameter steps are closed by the end of a gesture,
 * colour and control steps by validateUndo. What is to be restored is recorded before it is
 * changed. Changes from the host and repaints need a tick before they can be checked.
 */
#include "editor/graphics/Colour.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(undo)

static constexpr char cutoff[] = "VCF0:Cut", resonance[] = "VCF0:Res";

struct Editor : EditorFixture {
    Editor() : EditorFixture("CONTROL type='Pane' name='P' bounds='0 0 400 300' parent='root'\n") {}

    void change(std::initializer_list<const char*> paths, float value) {
        // The scope ends with this method, so one call of change makes at most one step, however
        // many paths it gets.
        const GestureScope gesture(viewMan().getGesture(), "Change Parameter");
        for (const char* path : paths)
            viewMan().setParameter(parameter(path), value);
    }
};

BOOST_FIXTURE_TEST_CASE(last_ten_steps, Editor) {
    for (int i = 1; i <= 12; i++)
        change({cutoff}, static_cast<float>(i));
    BOOST_TEST(countUndoSteps() == 10);
    // Twelve changes leave the steps to 3 up to 12. Ten undos therefore walk from 11 down to 2,
    // the value before the oldest step that was kept.
    for (int i = 11; i >= 2; i--) {
        viewMan().undo();
        BOOST_TEST(get(cutoff) == i);
    }
    // One undo too many, and below one redo too many, must leave the value alone.
    viewMan().undo();
    BOOST_TEST(get(cutoff) == 2);
    for (int i = 0; i < 11; i++)
        viewMan().redo();
    BOOST_TEST(get(cutoff) == 12);
}

BOOST_FIXTURE_TEST_CASE(new_change_drops_what_was_undone, Editor) {
    for (const float value : {1, 2, 3})
        change({cutoff}, value);
    viewMan().undo();
    viewMan().undo();
    change({cutoff}, 7);
    viewMan().redo();
    BOOST_TEST(get(cutoff) == 7);
    // What remains is the step to 1 and the step to 7; those to 2 and 3 went with the new change.
    BOOST_TEST(countUndoSteps() == 2);
    viewMan().undo();
    BOOST_TEST(get(cutoff) == 1);
}

BOOST_FIXTURE_TEST_CASE(one_gesture_is_one_step, Editor) {
    const float before[] = {get(cutoff), get(resonance)};
    takeHostLog();
    change({cutoff, resonance, cutoff}, 30);
    // A parameter begins when the gesture first touches it and ends with the gesture, so the
    // second change of the cutoff sends a value but no second begin.
    BOOST_TEST(takeHostLog() ==
               "begin VCF0:Cut; VCF0:Cut; begin VCF0:Res; VCF0:Res; VCF0:Cut; end VCF0:Cut; end VCF0:Res");
    change({cutoff}, 30); // nothing new
    BOOST_TEST(countUndoSteps() == 1);

    takeHostLog();
    viewMan().undo();
    BOOST_TEST(get(cutoff) == before[0]);
    BOOST_TEST(get(resonance) == before[1]);
    // Undo wraps each parameter in a begin and end of its own, and sends the cutoff once although
    // it was set twice.
    BOOST_TEST(takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut; begin VCF0:Res; VCF0:Res; end VCF0:Res");
    viewMan().redo();
    BOOST_TEST(get(cutoff) == 30);
    BOOST_TEST(get(resonance) == 30);
}

BOOST_FIXTURE_TEST_CASE(texts_and_states, Editor) {
    const AM_ParamInfo& text = parameter("PCore:MetaA");
    // Texts of different lengths, the last one empty, so that a restored text must bring its own
    // length along.
    for (const char* content : {"first", "a longer text", ""}) {
        const GestureScope gesture(viewMan().getGesture(), "Change Parameter");
        viewMan().setParameter(text, AM_ParameterValue(std::string_view(content)));
    }
    viewMan().undo();
    BOOST_TEST(getText("PCore:MetaA") == "a longer text");
    viewMan().undo();
    BOOST_TEST(getText("PCore:MetaA") == "first");

    interface().setPresetDisplayName("Old", "v2o");
    viewMan().flushUndoHistory();
    change({cutoff}, 10);
    viewMan().flushUndoHistory();
    // This leaves the step open. The gesture in change closes it, so that one undo takes back both
    // the name and the cutoff.
    viewMan().addPresetUndo();
    interface().setPresetDisplayName("New", "fxp");
    change({cutoff}, 20);
    viewMan().undo();
    BOOST_TEST(get(cutoff) == 10);
    BOOST_TEST(interface().getPresetDisplayName(nullptr) == "Old");
    viewMan().redo();
    BOOST_TEST(get(cutoff) == 20);
    BOOST_TEST(interface().getPresetDisplayName(nullptr) == "New");
}

BOOST_FIXTURE_TEST_CASE(a_state_from_the_host_empties_the_history, Editor) {
    change({cutoff}, 10);
    {
        const GestureScope held(viewMan().getGesture(), "Change Parameter");
        viewMan().setParameter(parameter(cutoff), 20.f);
        // The state arrives in the middle of a gesture. Neither the finished step nor the one
        // still held may survive, and closing the gesture afterwards must not add one.
        getMarks().markState();
        tick();
    }
    BOOST_TEST(countUndoSteps() == 0);
}

BOOST_FIXTURE_TEST_CASE(shapes_show_a_colour_that_is_taken_back, Editor) {
    addSkin("COLOUR name='plate colour' rgba='ff8040ff'\n"
            "GRAPHIC type='rounded rect' name='plate' path='1'\n"
            "GR_PROPERTY graphic='plate' name='radius' id='0' value='0'\n"
            "GR_PROPERTY graphic='plate' name='colour' id='0' value='plate colour'\n"
            "CONTROL type='Knob' name='K' bounds='10 10 40 40' parent='P' layerMask='1'\n"
            "PROPERTY control='K' name='graphics' id='0' value='plate'\n");
    BOOST_TEST(pixel(on("K")) == 0xFF8040u);
    AM_Colour* const colour = viewMan().findColour("plate colour");
    BOOST_REQUIRE(colour);
    viewMan().addColourUndo(*colour, "colour");
    colour->setRGBA(0x4080FFFF);
    // setRGBA is followed by a message to those who show the colour. The undo below gets no such
    // help and has to cause the repaint itself.
    colour->sendMessage(0, AM_Message_ColourChanged, 0, colour);
    viewMan().validateUndo();
    tick();
    BOOST_TEST(pixel(on("K")) == 0x4080FFu);
    viewMan().undo();
    tick();
    BOOST_TEST(pixel(on("K")) == 0xFF8040u);

    // What shows a gradient shows its stops.
    addSkin("COL_ELEMENT name='plate end' parent='plate colour' rgba='000000ff' location='1'\n"
            "PROPERTY control='P' name='colours' id='0' value='plate colour'\n");
    AM_Colour* const end = viewMan().findColour("plate end");
    BOOST_REQUIRE(end);
    viewMan().addColourUndo(*end, "colour");
    end->setRGBA(0xFFFFFFFF);
    viewMan().validateUndo();
    tick();
    // Empties the count, so that only what the undo repaints is measured: the whole pane, 120000
    // pixels.
    takePaintedPixels();
    viewMan().undo();
    tick();
    BOOST_TEST(takePaintedPixels() >= 400 * 300);
}

BOOST_FIXTURE_TEST_CASE(deleted_controls, Editor) {
    AM_ViewControl& pane = find("P");
    std::vector<AM_ViewControl*> controls;
    for (const char* name : {"A", "B", "C"}) {
        auto control = std::make_unique<AM_ViewControl>(&viewMan(), AM_Rect{0, 0, 20, 20});
        control->setName(name);
        // The pane owns the control from here on; the plain pointers stay usable because a deleted
        // control lives on in its undo step.
        controls.push_back(pane.addControl(std::move(control), ~0u, true));
    }
    const auto getNames = [&] {
        std::string names;
        for (AM_ViewControl* child = pane.getFirstChildControl(); child; child = child->getNextControl())
            names += child->getName();
        return names;
    };
    const auto deleteAll = [&](std::initializer_list<int> indexes) {
        for (const int index : indexes)
            viewMan().addUndoObject(std::make_unique<AM_ViewControl_DeleteUndo>(*controls[index], "delete control"));
        viewMan().validateUndo();
    };

    deleteAll({2, 1});
    BOOST_TEST(getNames() == "A");
    // A reference to a deleted control reads as null although the history still holds the object.
    BOOST_TEST(!ControlRef<AM_ViewControl>(controls[1]));
    viewMan().undo();
    BOOST_TEST(getNames() == "ABC");
    viewMan().redo();
    BOOST_TEST(getNames() == "A");
    viewMan().undo();

    // A step that is still open doesn't own its control.
    viewMan().addUndoObject(std::make_unique<AM_ViewControl_DeleteUndo>(*controls[0], "delete control"));
    viewMan().flushUndoHistory();
    BOOST_TEST(getNames() == "ABC");

    // Deleted from first to last this time, and from last to first above: the undo must restore
    // the order of the siblings in both cases.
    deleteAll({0, 1, 2});
    BOOST_TEST(getNames() == "");
    viewMan().undo();
    BOOST_TEST(getNames() == "ABC");
    deleteAll({0}); // and it goes with the history when the editor closes
}

BOOST_AUTO_TEST_SUITE_END()
