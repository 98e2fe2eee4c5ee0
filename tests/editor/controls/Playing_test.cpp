/*
 * Plays the engine from on-screen keyboards and shows its levels on meters, joining editor and
 * audio in one process. The fixture connects two keyboards of different kinds to the same three
 * parameters, so either can start and end notes on one instrument. The engine moves on only when
 * play() processes blocks, and the editor catches up only through ticks or a draw, so a check on
 * the picture needs play() first and then tick(). Notes are read back from the engine's own record
 * of held keys, and meters are judged by the pixels they paint or the values they hand to a
 * graphic.
 */
#include "editor/graphics/Graphic.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <vector>

// Keyboards that play the instrument, and meters that show what comes of it.

namespace {

// Each piece starts inside the quotes opened for the port and leaves those of the parameter open,
// and the loop supplies the first quote and the last. A piece with its own closing quote would
// break the line.
std::string connect(const std::string& control) {
    std::string lines;
    for (const char* const words : {"InternalKey' module='VCC' parameter='RNote",
                                    "InternalVel' module='VCC' "
                                    "parameter='RVel",
                                    "KeyPressed' module='VCC' parameter='KeyP"})
        lines += "PARAMETER control='" + control + "' port='" + words + "'\n";
    return lines;
}

/// Keys are 10 units wide. The newer keyboard takes them from its images.
const std::string k_Skin =
    "CONTROL type='Pane' name='Skin' bounds='0 0 600 450' parent='root' layerMask='1'\n"
    "COLOUR name='red' rgba='FF0000FF'\nCOLOUR name='black' rgba='000000FF'\n"
    "GRAPHIC type='rounded rect' name='keys'\nGR_PROPERTY graphic='keys' name='width' value='360'\n"
    "GR_PROPERTY graphic='keys' name='height' value='100'\n"
    "GR_PROPERTY graphic='keys' name='colour' id='0' value='black'\n"
    "GRAPHIC type='rounded rect' name='white'\nGR_PROPERTY graphic='white' name='width' value='10'\n"
    "GR_PROPERTY graphic='white' name='height' value='100'\n"
    "GR_PROPERTY graphic='white' name='colour' id='0' value='red'\n"
    "GRAPHIC type='rounded rect' name='black'\nGR_PROPERTY graphic='black' name='width' value='6'\n"
    "GR_PROPERTY graphic='black' name='height' value='65'\n"
    "CONTROL type='KeyboardV2' name='New' bounds='10 10 360 100' parent='Skin' layerMask='1'\n"
    "PROPERTY control='New' name='graphics' id='0' value='keys'\n"
    "PROPERTY control='New' name='graphics' id='3' value='white'\n"
    "PROPERTY control='New' name='graphics' id='4' value='white'\n"
    "PROPERTY control='New' name='graphics' id='5' value='black'\n"
    "PROPERTY control='New' name='controlMode' value='1'\n"
    "CONTROL type='Keyboard' name='Old' bounds='10 150 360 100' parent='Skin' layerMask='1'\n";

struct PlayingFixture : EditorFixture {
    // The tests get an open editor with both keyboards in place. "New" starts in mode 1, where a
    // note ends with the release, while "Old" latches its notes.
    PlayingFixture() : EditorFixture(k_Skin + connect("New") + connect("Old")) {}

    /// Notes that the instrument holds: "36 60".
    std::string play(int blocks = 20) {
        float left[64], right[64];
        AM_ProcessContext& context = *engine.getProcessContext();
        for (int i = 0; i < blocks; ++i) {
            context.outputs[0] = left;
            context.outputs[1] = right;
            context.numFrames = 64;
            engine.process();
            // Only the left channel is measured. The peak is kept across calls, so it tells that
            // something has sounded since the test began, not that it still does.
            for (const float sample : left)
                loudest = std::max(loudest, std::fabs(sample));
        }
        const auto* const held = static_cast<const uint8_t*>(engine.getParameterText(parameter("VCC:KeyP").ParamID));
        std::string notes;
        // The held keys are 128 bits, lowest bit first: note 60 is bit 4 of byte 7. The shift
        // binds tighter than the &, so the expression needs no parentheses.
        for (int note = 0; note < 128; ++note)
            if (held[note / 8] & 1 << note % 8)
                notes += (notes.empty() ? "" : " ") + std::to_string(note);
        return notes;
    }
    // Counts white keys from the left, starting at note 36: 0 is 36, 3 is 41, 7 is 48 and 14 is
    // 60. The point is the middle of a key 10 units wide. The default height of 90 lies below the
    // black keys, which are 65 high, and a smaller one may hit a black key near the edges.
    AM_Point key(const char* keyboard, int white, float height = 90) {
        const AM_Rect& bounds = find(keyboard).getBounds();
        return {bounds.x + static_cast<float>(white) * 10 + 5, bounds.y + height};
    }

    float loudest = 0;
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Playing, PlayingFixture)

BOOST_AUTO_TEST_CASE(a_key_sounds_until_it_is_let_go) {
    BOOST_TEST(play() == "");
    BOOST_TEST(press(key("New", 0)));
    // Velocity comes from how far down the key is hit: 90 of 100 units of 127 are 114.
    BOOST_TEST(get("VCC:RVel") == 114);
    BOOST_TEST(play() == "36");
    BOOST_TEST(loudest > 0.001f);
    tick();
    // Red is the colour of the image for a pressed white key, and the keyboard behind it is black.
    BOOST_TEST(pixel(key("New", 0)) == 0xFF0000u);
    // Two moves without a block between them. Only the last key may be held afterwards, and the
    // first key and the one passed on the way must both have ended.
    move(key("New", 1));
    move(key("New", 8));
    BOOST_TEST(play() == "50");
    move({1000, 50}); // beyond the keys the last one stays
    BOOST_TEST(play() == "50");
    move(key("New", 9));
    release();
    BOOST_TEST(play() == "");
    // Playing is no edit: the host hears nothing of it and there is nothing to undo.
    BOOST_TEST(takeHostLog() == "");
    BOOST_TEST(countUndoSteps() == 0);
}

BOOST_AUTO_TEST_CASE(every_press_of_a_fast_repetition_counts) {
    // Two short blocks are all the engine gets between press and release, so neither may wait for
    // a tick of the editor.
    for (int i = 0; i < 5; ++i) {
        press(key("New", 3), 0, 60);
        BOOST_TEST(play(2) == "41");
        release();
        BOOST_TEST(play(2) == "");
    }
    press(key("New", 3));
    release(); // over another key, without a move before
    BOOST_TEST(play() == "");
}

BOOST_AUTO_TEST_CASE(keys_lie_where_they_are_seen) {
    // The rows sit at the borders of keys. At x 9 a black key covers the white one down to 65
    // units, so y 10 is 37 and y 70 is 36. At x 31 there is no black key, since 40 and 41 are
    // neighbours. At x 359 the last key is 96.
    const struct {
        const char* keyboard;
        float x, y;
        const char* note;
    } rows[] = {{"New", 9, 10, "37"},  {"New", 9, 70, "36"},   {"New", 1, 10, "36"},   {"New", 66, 10, "47"},
                {"New", 71, 10, "48"}, {"New", 359, 10, "96"}, {"New", 359, 90, "96"}, {"Old", 9, 10, "37"},
                {"Old", 9, 70, "36"},  {"Old", 69, 10, "47"},  {"Old", 359, 10, "96"}, {"Old", 31, 10, "41"}};
    for (const auto& row : rows) {
        const AM_Rect& bounds = find(row.keyboard).getBounds();
        press({bounds.x + row.x, bounds.y + row.y});
        BOOST_TEST(play() == row.note, row.keyboard << " " << row.x << " " << row.y << " is " << play());
        release();
        // The old keyboard latches, so its note outlasts the release and a second press on the
        // same key has to end it.
        if (row.keyboard == std::string("Old"))
            press({bounds.x + row.x, bounds.y + row.y});
        BOOST_TEST(play() == "");
    }
}

BOOST_AUTO_TEST_CASE(latched_notes_end_with_the_next_press) {
    find("New").setProperty("controlMode", 0, "0");
    for (const char* const keyboard : {"New", "Old"}) {
        click(key(keyboard, 2));
        BOOST_TEST(play() == "40");
        click(key(keyboard, 4));
        BOOST_TEST(play() == "43");
        click(key(keyboard, 4));
        BOOST_TEST(play() == "");

        // A key that is held elsewhere stays held, and the own note doesn't hang.
        click(key(keyboard, 2));
        // White key 5 is the same note 45 that MIDI holds here. The click on it ends the latched
        // 40 and must not latch 45 as well, or the note would go on after the MIDI key is let go.
        // A velocity of 0 is a note off.
        engine.handleMidiEvent(AM_Midi_Note, 0, 45, 100, 0);
        BOOST_TEST(play() == "40 45");
        click(key(keyboard, 5));
        BOOST_TEST(play() == "45");
        engine.handleMidiEvent(AM_Midi_Note, 0, 45, 0, 0);
        BOOST_TEST(play() == "");
    }
}

BOOST_AUTO_TEST_CASE(no_note_outlives_the_keyboard) {
    for (const char* const mode : {"0", "1"})
        for (const char* const keyboard : {"New", "Old"})
            for (const bool closes : {true, false}) {
                BOOST_TEST_INFO_SCOPE(keyboard << " in mode " << mode << (closes ? ", closed" : ", another skin"));
                find("New").setProperty("controlMode", 0, mode);
                // The press is never released. The keyboard has to end its note itself when the
                // window closes or the skin is cleared.
                press(key(keyboard, 7));
                BOOST_TEST(play() == "48");
                if (closes)
                    close();
                else
                    viewMan().clearSetup();
                // The engine runs on without an editor, so a note left behind would still show
                // here.
                BOOST_TEST(play() == "");
                // Every round ends with a fresh editor, whichever way the keyboard went.
                close();
                open();
            }
}

/// A held note that a preset would make the keyboard forget.
BOOST_AUTO_TEST_CASE(a_latched_note_ends_after_another_preset) {
    // Taken before the click, so the state knows of no note.
    const std::string preset = interface().getStateInfo();
    click(key("Old", 7));
    BOOST_TEST(play() == "48");
    BOOST_REQUIRE(interface().setStateInfo(preset));
    tick(3); // the editor hears of it
    BOOST_TEST(play() == "");
    // Starts a note again. A keyboard that still remembered its old latch would take this click as
    // the end of it.
    click(key("Old", 7));
    BOOST_TEST(play() == "48");
}

BOOST_AUTO_TEST_CASE(keys_held_elsewhere_are_shown) {
    engine.handleMidiEvent(AM_Midi_Note, 0, 48, 100, 0);
    find("New").setProperty("velocityEffectOnAlpha", 0, "1");
    // The event reaches the record of held keys when the engine processes, and the picture follows
    // with the tick. In the other order the picture would lag behind.
    play();
    tick();
    BOOST_TEST(pixel(key("New", 7)) == 0xFF0000u);
    engine.handleMidiEvent(AM_Midi_Note, 0, 48, 0, 0);
    play();
    tick();
    BOOST_TEST(pixel(key("New", 7)) != 0xFF0000u);
}

BOOST_AUTO_TEST_CASE(without_images_there_are_no_keys) {
    addSkin("CONTROL type='KeyboardV2' name='Bare' bounds='10 300 360 100' parent='Skin' layerMask='1'\n"
            "PROPERTY control='Bare' name='graphics' id='0' value='none'\n"
            "PROPERTY control='Bare' name='graphics' id='3' value='none'\n" +
            connect("Bare"));
    // The point lies well inside the bounds, yet the press is not taken, because the keys come
    // from the images and there are none.
    BOOST_TEST(!press({50, 390}));
    BOOST_TEST(play() == "");
}

// --- Meters

/// How many of 100 units the bar covers.
static int getBarLength(EditorFixture& editor) {
    int length = 0;
    // Looks along one row, leaving out a unit at each end of a meter 102 wide. The comparison adds
    // 0 or 1. All red pixels count, wherever they are, so it gives a length only while the bar is
    // in one piece.
    for (int x = 0; x < 100; ++x)
        length += editor.pixel({401.f + static_cast<float>(x), 20}) == 0xFF0000;
    return length;
}

BOOST_AUTO_TEST_CASE(a_meter_shows_the_level_of_the_output) {
    addSkin("CONTROL type='Meter' name='M' bounds='400 10 102 20' parent='Skin' layerMask='1'\n"
            "PROPERTY control='M' name='colours' id='0' value='black'\n"
            "PROPERTY control='M' name='colours' id='1' value='none'\n"
            "PROPERTY control='M' name='colours' id='2' value='red'\n"
            "PROPERTY control='M' name='graphics' id='0' value='none'\n"
            "PROPERTY control='M' name='graphics' id='1' value='none'\n"
            "PROPERTY control='M' name='graphics' id='2' value='none'\n"
            "PARAMETER control='M' port='Meter Value' module='PCore' parameter='outPeak'\n");
    // The meter covers -100 to 6, which is 106 in all: -47 gives 53 / 106, or 50 units. Lower
    // levels count as -100. The checks allow one unit for rounding.
    const auto expected = [&] { return std::lround((std::max(get("PCore:outPeak"), -100.f) + 100) / 106 * 100); };
    play();
    tick(2);
    BOOST_TEST(std::labs(getBarLength(*this) - expected()) <= 1);
    const int silent = getBarLength(*this);
    // Drops the count of what was painted so far, so that the next reading covers just the five
    // ticks.
    takePaintedPixels();
    tick(5);
    BOOST_TEST(takePaintedPixels() == 0); // silence lies below the meter's range
    press(key("New", 14));
    play(200);
    tick(2);
    BOOST_TEST(std::labs(getBarLength(*this) - expected()) <= 1);
    BOOST_TEST(getBarLength(*this) > silent + 30);
}

BOOST_AUTO_TEST_CASE(a_running_light_is_lit_in_its_window) {
    addSkin("CONTROL type='Meter' name='M' bounds='400 10 102 20' parent='Skin' layerMask='1'\n"
            "PROPERTY control='M' name='colours' id='0' value='black'\n"
            "PROPERTY control='M' name='colours' id='2' value='red'\n"
            "PROPERTY control='M' name='graphics' id='0' value='none'\n"
            "PROPERTY control='M' name='graphics' id='1' value='none'\n"
            "PROPERTY control='M' name='graphics' id='2' value='none'\n"
            "PROPERTY control='M' name='RunningLight' value='Yes'\n"
            "PROPERTY control='M' name='runningStep' value='-12'\nPROPERTY control='M' name='runningRange' value='4'\n"
            "PARAMETER control='M' port='Meter Value' module='PCore' parameter='outPeak'\n");
    // The window begins at the step and is as wide as the range: from -12, which is lit, up to -8,
    // which no longer is.
    for (const auto& [value, isLit] :
         {std::pair(-12.5f, false), std::pair(-12.f, true), std::pair(-8.5f, true), std::pair(-8.f, false)}) {
        find("M").setParameterValue(0, value);
        viewMan().draw();
        // Lit means almost the whole bar and not a part of it, so 90 of 100 units decide.
        BOOST_TEST((getBarLength(*this) > 90) == isLit, value);
    }
}

/// The tuning table serves as their record.
BOOST_AUTO_TEST_CASE(channels_have_a_line_each_at_their_level) {
    std::string record(512, '\0');
    // In a meter 101 wide the levels 0, 50 and 100 stand at just these units. The five at 255 must
    // add no line within it.
    const uint8_t levels[8] = {0, 50, 100, 255, 255, 255, 255, 255};
    std::copy(std::begin(levels), std::end(levels), record.begin());
    record[8] = 100;
    interface().view_setParameter(parameter("VCC:MTunT").ParamID, AM_ParameterValue(record));
    std::string skin = "CONTROL type='Meter' name='M' bounds='400 10 101 20' parent='Skin' layerMask='1'\n"
                       "PARAMETER control='M' port='MultiMeter' module='VCC' parameter='MTunT'\n";
    // Slots 2 to 9 are red, eight of them, as many as there are levels.
    for (int slot = 0; slot < 10; ++slot)
        skin += "PROPERTY control='M' name='colours' id='" + std::to_string(slot) + "' value='" +
                (slot == 0   ? "black"
                 : slot == 1 ? "none"
                             : "red") +
                "'\n";
    addSkin(skin + "PROPERTY control='M' name='graphics' id='0' value='none'\n");
    tick(6);
    std::vector<int> lines;
    for (int x = 0; x <= 100; ++x)
        if (pixel({400.f + static_cast<float>(x), 20}) == 0xFF0000)
            lines.push_back(x);
    BOOST_TEST(lines == std::vector<int>({0, 50, 100}));
}

/// A column for each channel, the input above the output.
BOOST_AUTO_TEST_CASE(surround_levels_come_from_the_engine) {
    struct Recorder : AM_Graphic {
        using AM_Graphic::AM_Graphic;
        // Keeps the values in the order in which the meter draws them, and paints nothing.
        void drawDefault(AM_Context&, const AM_Rect&, float value) override { values.push_back(value); }
        std::vector<float> values;
    };
    auto created = std::make_unique<Recorder>(&viewMan(), 0);
    // The view manager owns the graphic after the move. The reference is taken before, and it
    // stays good as the object itself doesn't move.
    Recorder& recorder = *created;
    viewMan().addGraphic(std::move(created));
    addSkin("CONTROL type='Meter' name='M' bounds='400 10 80 20' parent='Skin' layerMask='1'\n"
            "PARAMETER control='M' port='SurroundVU' module='PCore' parameter='Levels'\n");
    find("M").setGraphic(&recorder, 1);
    const auto getOutputs = [&] {
        tick(6);
        // Cleared after the ticks and followed by one full draw, so the list starts with the first
        // channel. Input and output alternate, which puts the outputs of the first two channels at
        // 1 and 3. Eight channels give 16 values.
        recorder.values.clear();
        viewMan().invalidate();
        viewMan().draw();
        BOOST_REQUIRE(recorder.values.size() >= 16);
        return std::pair(recorder.values[1], recorder.values[3]);
    };
    play();
    // The inner parentheses make a plain bool of it, since a pair can't be printed by the macro.
    BOOST_TEST((getOutputs() == std::pair(1 / 15.f, 1 / 15.f))); // used, but silent
    press(key("New", 14));
    play(200);
    const auto [left, right] = getOutputs();
    BOOST_TEST(left > 0.1f);
    BOOST_TEST(right > 0.1f);
}

BOOST_AUTO_TEST_SUITE_END()
