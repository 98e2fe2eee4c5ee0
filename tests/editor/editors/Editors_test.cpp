/*
 * Drives the editors' views as a user does, with clicks, drags, keys and menus, and compares what
 * arrives in the instrument, in the control and on the screen. EditorsFixture opens an editor with
 * an EditorsModule in its engine; show writes a skin with one control called E and connects its
 * ports to the module's parameters. Tests then alternate between gestures, parameters set from
 * outside and ticks, which let the views catch up. Hence a tick belongs between setting a
 * parameter and looking at the control or a pixel. The last case mixes these at random, with
 * spoilt records.
 */
#include "editor/core/MenuView.h"
#include "editor/core/Overlay.h"
#include "editor/editors/EQView.h"
#include "editor/editors/EditorsModule.h"
#include "editor/editors/GenericEQ_View.h"
#include "editor/editors/GenericStep.h"
#include "editor/editors/MultiOrder.h"
#include "editor/editors/MultiStage.h"
#include "editor/editors/Multipoint.h"
#include "support/ControlTables.h"

#include <algorithm>
#include <boost/test/unit_test.hpp>
#include <cstring>
#include <limits>
#include <random>

static void addEditors(Quillane_AudioMan& engine) {
    engine.addToMainLoop(new EditorsModule(&engine));
}

// show refers to these colours by name, so a name changed here has to change there too.
static constexpr const char* k_Colours =
    "COLOUR name='back' rgba='202428FF'\nCOLOUR name='line' rgba='E0A040FF'\nCOLOUR name='dot' rgba='60C0FFFF'\n"
    "COLOUR name='grid' rgba='50565CFF'\nCOLOUR name='region' rgba='E0A04060'\n";

/// One editor of 240 x 120 units at (20, 20), with the module's parameters.
struct EditorsFixture : EditorFixture {
    EditorsFixture()
        : EditorFixture(std::string(k_Colours) + std::string(k_EmptySkin), getEditorTypes(), 0, addEditors) {}

    // Builds the skin's lines for one control, with pairs of the control's port and the module's
    // parameter, and returns the control once it has been ticked. The name E is fixed, and other
    // skin lines in this file refer to it.
    template <class Control>
    Control& show(const std::string& type, const std::vector<std::pair<const char*, const char*>>& ports) {
        std::string lines = "CONTROL type='" + type + "' name='E' bounds='20 20 240 120' parent='Skin' layerMask='1'\n";
        for (const auto& [port, parameter] : ports)
            lines +=
                "PARAMETER control='E' port='" + std::string(port) + "' module='Edit' parameter='" + parameter + "'\n";
        // The place in this list is the number of the colour slot, from 0 to 12, so the order
        // matters and names may repeat.
        const auto colours = {"back", "grid",   "dot",  "line", "grid", "line", "grid",
                              "line", "region", "grid", "line", "dot",  "line"};
        int slot = 0;
        for (const char* const colour : colours)
            lines += "PROPERTY control='E' name='colours' id='" + std::to_string(slot++) + "' value='" + colour + "'\n";
        addSkin(lines);
        tick(2);
        // Takes away what loading has told the host, so that a test starts with an empty log.
        takeHostLog();
        return find<Control>("E");
    }
    // Asks the interface and not the control, so a test sees what has reached the instrument
    // rather than the view's own copy.
    template <class Record> Record read(const char* parameterName) {
        const auto record = interface().getParameterValue(parameter(parameterName).ParamID).template record<Record>();
        return record.value();
    }
    // Brings a whole record from outside, as a preset does, and ticks so that the view notices it
    // before the test goes on.
    template <class Record> void write(const char* parameterName, const Record& record) {
        interface().view_setParameter(parameter(parameterName).ParamID, AM_ParameterValue(&record, sizeof record));
        tick();
    }
    // Null when no menu is open or when the open overlay isn't a MenuView.
    MenuView* getMenu() { return dynamic_cast<MenuView*>(viewMan().getOverlays().getMenu()); }
    /// Chooses an entry of the menu that is open, by its number or its text.
    void choose(size_t entry) {
        getMenu()->choose(static_cast<int>(entry));
        viewMan().getOverlays().closeMenu();
    }
    void choose(std::string_view text) {
        BOOST_REQUIRE(getMenu());
        const std::vector<AM_MenuItem>& items = getMenu()->getMenu().items;
        // Entries without an action are passed over, so a heading with the same text can't be
        // found in place of the command. The number is still counted over the whole list, as the
        // menu itself counts.
        const auto entry = std::find_if(items.begin(), items.end(),
                                        [&](const AM_MenuItem& item) { return item.action && item.text == text; });
        BOOST_REQUIRE((entry != items.end()));
        choose(static_cast<size_t>(entry - items.begin()));
    }
    void choose(AM_Point point, std::string_view text) {
        click(point, platform::ModifierSecondary);
        choose(text);
    }
};

// Just the plain drag of the equaliser's handle changes its parameter, from 50 to 61.3. In the
// other rows the value must end where it began.
BOOST_AUTO_TEST_CASE(gestures) {
    // A press on the handle of the first band, which is made to lie in the control's middle
    static const GestureRow rows[] = {
        {"GenericEQ_View", "Freq band1", "VCF0:Res", "", 50, "menu", 50, 0, 0},
        {"GenericEQ_View", "Freq band1", "VCF0:Res", "", 50, "wheel 3", 50, 0, 0},
        {"GenericEQ_View", "Freq band1", "VCF0:Res", "", 50, "drag 4 0", 61.3f, 1, 1},
        {"EQView", "Freq LowShelf", "VCF0:Res", "", 50, "drag 4 0", 50, 0, 0}, // no handle without its graphic
        {"MultiPoint", "Select", "VCF0:Res", "", 5, "drag 4 0", 5, 0, 0},
        {"MultiStage", "Phase1", "VCF0:Res", "", 5, "drag 4 0", 5, 0, 0},
    };
    // The rows use a parameter of the instrument itself, so the test module isn't added here.
    EditorFixture editor(k_EmptySkin);
    checkGestures(editor, rows);
}

BOOST_FIXTURE_TEST_CASE(steps_are_drawn_and_undone, EditorsFixture) {
    auto& control =
        show<AM_View_GenericStep>("GenericStep", {{"Steps", "Steps"}, {"NumSteps", "Count"}, {"StepMode", "Style"}});
    set("Edit:Count", 11);
    tick();
    // The parameter holds a place in the list of counts, not the count: 11 stands for 16 steps.
    BOOST_TEST(control.getPattern().getCount() == 16);
    const AM_Point from{control.stepToPoint(2).x + 3, 50}, to{control.stepToPoint(9).x + 3, 110};
    click(from, platform::ModifierShift);
    BOOST_TEST((control.getPattern().isSelectionActive && control.getPattern().isSelected(2)));
    choose(from, "deselect");
    set("Edit:Style", 1); // lines: the corner at the left of step 3 is nearer
    tick();
    // With 16 steps on 230 units a step is 14.4 wide, so 10 is past its middle. The same spot
    // would still be step 2 if steps were drawn as bars.
    click(AM_Point{control.stepToPoint(2).x + 10, 50}, platform::ModifierShift);
    BOOST_TEST((control.getPattern().isSelected(3) && !control.getPattern().isSelected(2)));
    choose(from, "deselect");
    set("Edit:Style", 0);
    tick();
    drag(from, to.x - from.x, to.y - from.y, 0, 2);
    const auto steps = read<StepPattern::Values>("Edit:Steps");
    // The hand goes down while it goes right, so steps 2 to 9 must fall without a gap, even where
    // no move has touched them. Steps 1 and 10, just outside the stroke, stay 0.
    for (int i = 3; i < 10; ++i)
        BOOST_TEST(steps[static_cast<size_t>(i)] < steps[static_cast<size_t>(i - 1)]);
    BOOST_TEST((steps[1] == 0 && steps[10] == 0));
    BOOST_TEST(countUndoSteps() == 1);
    viewMan().undo();
    // Undo has to reach both the record in the instrument and the copy the control draws from.
    BOOST_TEST(read<StepPattern::Values>("Edit:Steps")[5] == 0);
    BOOST_TEST(control.getPattern().values[5] == 0);
    viewMan().redo();

    choose(from, "cosine");
    // Step 8 is half way through 16 steps, where this shape stands at its top.
    BOOST_TEST(std::fabs(read<StepPattern::Values>("Edit:Steps")[8] - 1) < 0.001f);
    BOOST_TEST(countUndoSteps() == 2);
    click(AM_Point{control.stepToPoint(8).x + 3, 50}, platform::ModifierAlt); // "erase"
    BOOST_TEST(read<StepPattern::Values>("Edit:Steps")[8] == 0);
    BOOST_TEST(countUndoSteps() == 3);
    {
        // The drawing tool is shared between instances: "warp" is chosen in the first editor and
        // must be ticked in the menu of the second, which was open before.
        EditorsFixture other; // another instance
        other.show<AM_View_GenericStep>("GenericStep", {{"Steps", "Steps"}});
        choose(from, "warp");
        other.click(from, platform::ModifierSecondary);
        const auto& items = other.getMenu()->getMenu().items;
        BOOST_TEST(std::any_of(items.begin(), items.end(),
                               [](const AM_MenuItem& item) { return item.isChecked() && item.text == "warp"; }));
    }
    set("Edit:Count", 17); // 128 steps on 230 units
    // Steps are now less than 2 units wide, and drawing them has to work as well.
    tick();
    BOOST_TEST(control.getPattern().getCount() == 128);
    tick();
}

BOOST_FIXTURE_TEST_CASE(a_preset_replaces_the_steps_that_are_drawn, EditorsFixture) {
    show<AM_View_GenericStep>("GenericStep", {{"Steps", "Steps"}});
    StepPattern::Values steps;
    for (const int modifiers : {platform::ModifierControl, platform::ModifierAlt}) {
        steps.fill(0);
        write("Edit:Steps", steps);
        // The button stays down while the record is replaced below. A control that went on from
        // the steps it had at the press would bring the zeros back.
        press({60, 60}, modifiers);
        move({80, 50});
        steps.fill(0.5f);
        write("Edit:Steps", steps);
        move({82, 50});
        release();
        steps = read<StepPattern::Values>("Edit:Steps");
        // The hand stays between x 60 and 82, far from the first and last step, so these show
        // whether the new record has survived.
        BOOST_TEST((steps.front() == 0.5f && steps.back() == 0.5f));
    }
}

BOOST_FIXTURE_TEST_CASE(a_moving_value_stays_inside_the_graph, EditorsFixture) {
    show<AM_View_GenericStep>("GenericStep", {{"Meter", "Play"}, {"WaveVal", "FreqM"}});
    // A spot far outside the control, taken as the colour of the empty background.
    const uint32_t ground = pixel({390, 290});
    BOOST_TEST(pixel({0, 60}) == ground);
    set("Edit:FreqM", 80);
    for (const auto& [place, x] : {std::pair(0.5f, 140.f), std::pair(1.3f, 328.f)}) {
        set("Edit:Play", place);
        tick(2);
        // Place 0.5 is drawn at 140, the control's middle. Place 1.3 would come near 328, but the
        // control ends at 260, so nothing may show there.
        BOOST_TEST((pixel({x, 80}) != ground) == (place < 1));
    }
}

BOOST_FIXTURE_TEST_CASE(step_lists_have_many_sizes, EditorsFixture) {
    auto& control = show<AM_View_GenericStep>("GenericStep", {{"Steps", "Few"}});
    // No port gives the number of steps here, so it follows from the record: 16 bytes are four
    // floats.
    BOOST_TEST(control.getPattern().getCount() == 4);
    click(AM_Point{control.stepToPoint(3).x + 5, 25});
    BOOST_TEST((read<std::array<float, 4>>("Edit:Few")[3] > 0.9f));
    control.connectParameterPort(0, nullptr);
    // A copy, so that the size can be changed without touching the module's own description. With
    // 1024 bytes the port has to refuse the parameter, which then reads as not connected.
    AM_ParamInfo large = parameter("Edit:Steps");
    large.maxValue = 1024;
    control.connectParameterPort(0, &large);
    BOOST_TEST(!control.getParamInfo(0));
}

BOOST_FIXTURE_TEST_CASE(stages_are_moved_inserted_and_removed, EditorsFixture) {
    auto& control = show<AM_View_MultiStage>("MultiStage", {{"MSEG1", "Env"}, {"Phase1", "Play"}});
    // Works from the envelope as it is at the moment of the call, so the place follows a point
    // that has been moved or renumbered.
    const auto getPoint = [&](int index) {
        const StageEnvelope::Point& point = control.getEnvelope().points[index];
        return control.toScreen(point.time, point.level);
    };
    // The point looks different while its menu is open and must look as before once the menu is
    // closed.
    const uint32_t unpressed = pixel(getPoint(5));
    click(getPoint(5), platform::ModifierSecondary);
    tick();
    BOOST_TEST(pixel(getPoint(5)) != unpressed);
    key(platform::KeyEscape);
    tick(2);
    BOOST_TEST(pixel(getPoint(5)) == unpressed);
    const AM_Point onCurve{(getPoint(7).x + getPoint(8).x) / 2, getPoint(7).y};
    click(onCurve, platform::ModifierSecondary);
    BOOST_TEST(viewMan().getOverlays().getMenu());
    key(platform::KeyEscape);
    // A secondary press on the curve opens the menu and must not straighten the curve on the way.
    BOOST_TEST(control.getEnvelope().points[7].curveB != 0);

    drag(getPoint(5), 0, -40);
    const StageEnvelope moved = read<StageEnvelope>("Edit:Env");
    // The drag goes straight up, so the time has to be exactly 5 still, not just near it.
    BOOST_TEST((moved.points[5].level > 0.4f && moved.points[5].time == 5));
    BOOST_TEST(countUndoSteps() == 1);

    // The same modifier does two things: between points it inserts one, and on a point it removes
    // that one. The count therefore goes to 17 and back to 16.
    press({getPoint(7).x + 5, 60}, platform::ModifierAlt);
    release();
    BOOST_TEST(read<StageEnvelope>("Edit:Env").numSegments == 17);
    click(getPoint(3), platform::ModifierAlt);
    BOOST_TEST(read<StageEnvelope>("Edit:Env").numSegments == 16);
    choose(onCurve, "Unit snap 4");
    BOOST_TEST(read<StageEnvelope>("Edit:Env").getUnitSnap() == 4);
    drag(getPoint(16), -8, 0);
    const float time = read<StageEnvelope>("Edit:Env").points[16].time;
    // With a snap of 4 the time must be a whole number of quarters.
    BOOST_TEST((time < 16 && time * 4 == std::trunc(time * 4)), time);
    doubleClick(AM_Point{100, 40});
    tick(2);
}

/// Each tab of a pane has its envelope, also after a page has been turned or the window was closed.
BOOST_AUTO_TEST_CASE(tabs_hold_an_envelope_each) {
    // The mask 3 puts E on both tabs, so one control has to switch between its two envelopes. Both
    // ports lead to the same record, as the test looks at the number of the envelope and not at
    // its content.
    EditorFixture editor("CONTROL type='Pane' name='Pages' bounds='0 0 400 300' parent='root'\n"
                         "PROPERTY control='Pages' name='layer' id='1' value='Other page'\n"
                         "CONTROL type='Pane' name='Tabs' bounds='0 0 400 300' parent='Pages' layerMask='1'\n"
                         "PROPERTY control='Tabs' name='layer' id='1' value='Two'\n"
                         "CONTROL type='MultiStage' name='E' bounds='20 20 240 120' parent='Tabs' layerMask='3'\n"
                         "PARAMETER control='Tabs' port='LayerMem' module='Edit' parameter='Mode'\n"
                         "PARAMETER control='E' port='MSEG1' module='Edit' parameter='Env'\n"
                         "PARAMETER control='E' port='MSEG2' module='Edit' parameter='Env'\n",
                         getEditorTypes(), 0, addEditors);
    // Finds the control again for each question, because closing and opening the window may have
    // made a new one.
    const auto getEnvelope = [&] { return editor.find<AM_View_MultiStage>("E").getCurrentEnvelope(); };
    BOOST_TEST(getEnvelope() == 0);
    editor.find("Tabs").selectLayer(1);
    BOOST_TEST(getEnvelope() == 1);
    // Turns to the other page and back, which hides the tabs and shows them again; the second tab
    // must still be chosen.
    for (const int page : {1, 0})
        editor.find("Pages").selectLayer(page);
    BOOST_TEST(getEnvelope() == 1);
    editor.close();
    editor.open();
    BOOST_TEST(getEnvelope() == 1);
}

/// Presets can hold anything: it is shown somehow, and a press changes nothing that isn't there.
BOOST_FIXTURE_TEST_CASE(damaged_records_are_harmless, EditorsFixture) {
    auto& control = show<AM_View_MultiStage>("MultiStage", {{"MSEG1", "Env"}});
    // Below the range, one above 32, far above it, and the smallest integer, which has no positive
    // counterpart.
    for (const int number : {-1, 33, 2000000000, std::numeric_limits<int>::min()}) {
        StageEnvelope envelope;
        envelope.numSegments = envelope.loopStart = envelope.loopEnd = envelope.modeWord = number;
        write("Edit:Env", envelope);
        for (const int modifiers : {0, 1, 2, 4, 8})
            BOOST_TEST(!press({60, 80}, modifiers));
        for (const float time : {5.f, 7.5f}) { // on a point, and between two
            // The menu is opened on a good envelope and the damaged one arrives before the choice.
            // The entry then speaks of a point that the new record doesn't have, and must do
            // nothing.
            write("Edit:Env", StageEnvelope());
            click(control.toScreen(time, control.getEnvelope().points[5].level), platform::ModifierSecondary);
            write("Edit:Env", envelope);
            choose(time == 5 ? "remove point" : "upside down");
            const StageEnvelope after = read<StageEnvelope>("Edit:Env");
            // Compares bytes, so a change in whichever field is noticed.
            BOOST_TEST(std::memcmp(&after, &envelope, sizeof after) == 0);
        }
    }
    StageEnvelope loop;
    loop.loopStart = -70000;
    loop.loopEnd = 70000;
    // NaN compares false with everything, so a search for the point under the hand finds no order
    // among these times.
    for (StageEnvelope::Point& point : loop.points)
        point.time = std::numeric_limits<float>::quiet_NaN();
    write("Edit:Env", loop);
    for (const float x : {25.f, 60.f, 250.f})
        drag(AM_Point{x, 25}, 30, 0);
    doubleClick(AM_Point{100, 60});
    // What the control works with has to be valid, whatever the record held.
    BOOST_TEST(control.getEnvelope().isValid());
}

BOOST_FIXTURE_TEST_CASE(waves_and_their_thumbnails, EditorsFixture) {
    auto& control = show<AM_View_Multipoint>(
        "MultiPoint", {{"Curve", "Curve"}, {"Wavetables", "Waves"}, {"Select", "Select"}, {"Mode", "Mode"}});
    addSkin("CONTROL type='MultiOrder' name='O' bounds='20 150 200 16' parent='Skin' layerMask='1'\n"
            "PROPERTY control='O' name='clientmultipoint' id='1' value='E'\n");
    auto& order = find<AM_View_MultiOrder>("O");
    tick(60);
    BOOST_TEST(std::fabs(order.getThumbnailRect(0).x - 23.5f) < 0.01f);
    // The strip has 16 thumbnails, 12.125 units apart: 23.5 + 15 * 12.125 = 205.375.
    BOOST_TEST(std::fabs(order.getThumbnailRect(15).x - 205.375f) < 0.01f);
    const auto getThumbnail = [&](int wave) { return order.getThumbnailRect(wave).getCentre(); };

    click(getThumbnail(3));
    BOOST_TEST((control.getCurrentWave() == 3 && get("Edit:Select") == 3));
    const auto& points = control.getWaves().points;
    const AM_Point handle{25 + 0.5f * 230, 80}; // of point 2
    // From the middle, 55 units reach the top of the graph. The level there is -1, since levels of
    // points grow downwards.
    drag(handle, 0, -55);
    BOOST_TEST(read<WavePointBlock>("Edit:Curve").levels[3][2] == -1);
    BOOST_TEST(points.levels[4][2] == 0);
    BOOST_TEST(countUndoSteps() == 2);

    click(getThumbnail(7), platform::ModifierAlt); // blends 4 to 6
    // Wave 3 holds -1 and wave 7 holds 0, and wave 5 is half way between them.
    BOOST_TEST(points.levels[5][2] == -0.5f);
    // The choice is made at once, while the highlight in the strip takes some ticks to follow.
    BOOST_TEST((order.getHighlight() == 3 && control.getCurrentWave() == 7));
    tick(30);
    BOOST_TEST(order.getHighlight() == 7);

    click(getThumbnail(3));
    const AM_Point from = getThumbnail(3);
    drag(from, getThumbnail(6).x - from.x, 0, platform::ModifierControl); // 3 becomes 6
    BOOST_TEST((points.levels[6][2] == -1 && control.getCurrentWave() == 6));
    click(from, platform::ModifierControl); // and a click moves nothing
    BOOST_TEST(points.levels[6][2] == -1);

    // Automation moves on while a hand is busy: what it edits stays.
    const auto before = points;
    const int held = control.getCurrentWave();
    const AM_Point third = control.getBounds().getCentre();
    // While the button is down, the wave in hand stays, although the parameter already says 2. The
    // release lets the control follow, and the levels show that neither wave was written to.
    press(third);
    set("Edit:Select", 2);
    tick();
    BOOST_TEST(control.getCurrentWave() == held);
    release();
    BOOST_TEST(control.getCurrentWave() == 2);
    BOOST_TEST((points.levels == before.levels));
    set("Edit:Select", static_cast<float>(held));
    tick();

    set("Edit:Mode", 2);
    tick();
    // The row's 128 samples lie on 230 units, so the stroke from x 40 to 100 covers about samples
    // 8 to 41. It crosses the middle at y 80: sample 12 is above and positive, 38 is below and
    // negative, and 60 isn't reached.
    drag(AM_Point{40, 40}, 60, 60);
    const WaveSampleRow drawn = read<WaveSampleBlock>("Edit:Waves")[static_cast<size_t>(control.getCurrentWave())];
    BOOST_TEST((drawn[12] > 0 && drawn[38] < 0 && drawn[60] == 0));
    tick(2);
    // Between two waves, on the last and on the first: the ends are where a neighbour to blend
    // with is missing.
    for (const float position : {14.6f, 15.f, 0.f}) {
        set("Edit:Select", position);
        tick(2);
    }
    // Announces that E goes away while the strip is still linked to it; the strip must cope when
    // the editor is closed afterwards.
    viewMan().findControl("E")->receiveMessage(nullptr, AM_Message_AnnounceDisposed, 0, nullptr);
}

BOOST_FIXTURE_TEST_CASE(equalisers_keep_to_what_is_connected, EditorsFixture) {
    show<AM_View_EQView>("EQView", {{"Freq LowShelf", "Select"}, {"Gain LowShelf", "Gain"}});
    set("Edit:Select", 5);
    set("Edit:Gain", 6);
    tick();
    click(AM_Point{200, 100}, platform::ModifierAlt); // no meter says what modulation does
    BOOST_TEST(get("Edit:Gain") == 6);
}

/// A handle stays inside its parameter's range, and shelves and peaks in the middle, whatever the mode's number is.
BOOST_FIXTURE_TEST_CASE(equalisers_keep_to_their_ranges, EditorsFixture) {
    const AM_Rect& bounds =
        show<AM_View_GenericEQ_View>("GenericEQ_View", {{"Freq band1", "Select"}, {"EQ Mode", "Mode"}}).getBounds();
    const float scaleX = bounds.width / 221;
    // The handle starts at frequency 0, 10 of the drawing's 221 units from the left. The drag
    // would lead far beyond 15, the end of the connected parameter.
    drag({bounds.x + 10 * scaleX, bounds.getCentre().y}, 100, 0);
    BOOST_TEST(get("Edit:Select") == 15);
    const AM_Point line{bounds.x + bounds.width / 3, bounds.getCentre().y - 0.5f};
    set("Edit:Mode", 0);
    tick(2);
    const uint32_t colour = pixel(line);
    set("Edit:Mode", 3);
    tick(2);
    BOOST_TEST(pixel(line) == colour);
}

BOOST_FIXTURE_TEST_CASE(equaliser_modes_and_handles, EditorsFixture) {
    auto& control = show<AM_View_GenericEQ_View>("GenericEQ_View", {{"Freq band2", "Freq"},
                                                                    {"Gain band2", "Gain"},
                                                                    {"Q band2", "Q"},
                                                                    {"Output Gain", "Out"},
                                                                    {"Freq band2 M", "FreqM"},
                                                                    {"EQ Mode", "EQ"}});
    BOOST_TEST(control.getNumBands() == 4);
    set("Edit:EQ", 1);
    tick(2);
    BOOST_TEST(control.getNumBands() == 6);
    set("Edit:Freq", 50);
    tick();
    const AM_Rect& bounds = control.getBounds();
    const float scaleX = bounds.width / 221, scaleY = bounds.height / 117;
    // Frequency 50 lies 100 units right of the start, so 20 units to the right add 10. Gain 0 is
    // at half height, and 20 units up add 10 as well.
    const AM_Point handle{bounds.x + 10 * scaleX + 100 * scaleX, bounds.getCentre().y};
    drag(handle, 20 * scaleX, -20 * scaleY);
    BOOST_TEST(std::fabs(get("Edit:Freq") - 60) < 0.1f);
    BOOST_TEST(std::fabs(get("Edit:Gain") - 10) < 0.5f);
    const AM_Point moved{handle.x + 20 * scaleX, handle.y - 20 * scaleY};
    press(moved);
    set("Edit:Gain", 12); // automation goes on while the frequency is dragged
    tick();
    // Goes one unit sideways and back, so the frequency ends at 60, which the check after "paste"
    // needs. The gain wasn't moved by the hand and must keep the 12 from outside.
    move({moved.x - 1, moved.y});
    move(moved);
    release();
    BOOST_TEST(get("Edit:Gain") == 12);
    // A corner away from the handles, so that the menu is the one for the whole equaliser.
    const AM_Point corner{bounds.x + 2, bounds.y + 2};
    choose(corner, "copy");
    choose(corner, "clear");
    BOOST_TEST(get("Edit:Freq") == 0);
    choose(corner, "paste");
    BOOST_TEST(std::fabs(get("Edit:Freq") - 60) < 0.1f);
    // This is the third name the module gives for "EQ", so the value becomes 2 and there are four
    // bands again.
    choose(corner, "LP-BP-BP-HP");
    BOOST_TEST((control.getNumBands() == 4 && get("Edit:EQ") == 2));
    tick(2);
}

/// Whatever a preset brings while somebody works in it, nothing is read or written beyond the records.
BOOST_AUTO_TEST_CASE(random_records_under_random_hands) {
    // A fixed seed gives the same sequence of numbers in each run, so a failure can be looked
    // into.
    std::mt19937 random(7);
    const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    // Overwrites the first number and then one in every 1 to 9. The bytes are copied without
    // regard to the field, so integers receive the bits of a float.
    const auto spoil = [&](auto record) {
        constexpr float numbers[] = {0, 1, -1, 0.5f, 127, 1e9f, -1e30f, std::numeric_limits<float>::quiet_NaN()};
        for (size_t at = 0; at < sizeof(record); at += sizeof(float) * static_cast<size_t>(1 + pick(9)))
            std::memcpy(reinterpret_cast<char*>(&record) + at, &numbers[pick(std::size(numbers))], sizeof(float));
        return record;
    };
    const struct {
        const char* type;
        std::vector<std::pair<const char*, const char*>> ports;
    } rows[] = {{"GenericStep", {{"Steps", "Steps"}, {"NumSteps", "Count"}, {"StepMode", "Style"}}},
                {"MultiStage", {{"MSEG1", "Env"}, {"Phase1", "Play"}}},
                {"MultiPoint", {{"Curve", "Curve"}, {"Wavetables", "Waves"}, {"Select", "Select"}, {"Mode", "Mode"}}},
                {"GenericEQ_View", {{"Freq band2", "Freq"}, {"Gain band2", "Gain"}, {"EQ Mode", "EQ"}}}};
    for (const auto& row : rows) {
        EditorsFixture editor;
        auto& control = editor.show<AM_ViewControl>(row.type, row.ports);
        // The strip is also linked to controls that aren't wave editors, and has to get along with
        // them.
        editor.addSkin("CONTROL type='MultiOrder' name='O' bounds='20 150 200 16' parent='Skin' layerMask='1'\n"
                       "PROPERTY control='O' name='clientmultipoint' id='1' value='E'\n");
        // Reaches a few units beyond the control and the strip, so borders and empty ground are
        // hit too.
        const auto pickPoint = [&] {
            return AM_Point{static_cast<float>(15 + pick(250)), static_cast<float>(15 + pick(160))};
        };
        for (int round = 0; round < 200; ++round) {
            // Opens a menu before the records change, so the entry chosen below may act on data
            // other than the menu was made for.
            editor.click(pickPoint(), platform::ModifierSecondary);
            if (pick(4) == 0) {
                editor.write("Edit:Steps", spoil(StepPattern::Values{}));
                StageEnvelope envelope = spoil(StageEnvelope());
                // Set after spoiling, since random bits would hardly ever give a usable count.
                // From 0 to 33 there are good counts and one just above 32.
                envelope.numSegments = pick(34);
                editor.write("Edit:Env", envelope);
                WavePointBlock points = spoil(WaveSet().points);
                points.numPoints = pick(34);
                editor.write("Edit:Curve", points);
                editor.write("Edit:Waves", spoil(WaveSampleBlock{}));
            }
            constexpr const char* numbers[] = {"Edit:Count", "Edit:Style", "Edit:Mode", "Edit:EQ", "Edit:Select"};
            // Values up to 17 fit "Edit:Count" and go beyond the ranges of the other four.
            editor.set(numbers[pick(5)], static_cast<float>(pick(18)));
            if (MenuView* const menu = editor.getMenu())
                editor.choose(static_cast<size_t>(pick(static_cast<int>(menu->getMenu().items.size()))));
            constexpr int modifiers[] = {0, 0, 1, 4, 8, 10};
            editor.drag(pickPoint(), static_cast<float>(pick(300) - 150), static_cast<float>(pick(200) - 100),
                        modifiers[pick(6)], 3);
            if (pick(20) == 0)
                editor.viewMan().undo();
        }
        // The control is one of four kinds, and a cast that doesn't fit gives null and skips the
        // check. NaN would fail the comparison, so it is found too.
        if (const auto* const steps = dynamic_cast<AM_View_GenericStep*>(&control))
            for (const float value : steps->getPattern().values)
                BOOST_TEST((value >= -1 && value <= 1));
        if (const auto* const waves = dynamic_cast<AM_View_Multipoint*>(&control))
            BOOST_TEST((waves->getWaves().points.numPoints >= 1 && waves->getWaves().points.numPoints <= 32));
    }
}
