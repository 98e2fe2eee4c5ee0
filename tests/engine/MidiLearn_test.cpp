/*
 * Plays controller messages into a whole product and watches what becomes of its parameters, its
 * assignment table and the file on disk. turn() takes a controller, a value and a channel counted
 * from 0, which the file counts from 1. After learn(), the next suitable controller is bound to
 * the parameter and moves it at once. Engines over the same folders share the assignment file, and
 * tick() carries changes to it and from it. Pages decide which of the page-bound assignments are
 * active.
 */
#include "engine/Product.h"

#include <boost/test/unit_test.hpp>

#include <sstream>

BOOST_AUTO_TEST_SUITE(MidiControllers)

BOOST_AUTO_TEST_CASE(each_mode_moves_its_parameter) {
    // Encoders send steps. With Encoder127, 3 means three forward and 127 one back, so 500 becomes
    // 500 + 3 - 1 = 502; 118 means ten back. Encoder64 counts from 64, so 67 and 63 do the same. A
    // switch such as Unit needs ten steps to flip, and nine leave it alone. In fine mode a step on
    // Wide is 0.01, in semitone mode a step on Pitch is 0.1, and in octaves it is 12. A step
    // beyond the range is dropped, not clipped: 0 + 36 stays 0.
    const struct {
        const char* assignment; // "parameter, mode, page, type"
        float start;
        // Continuous values span the range from 0 to 126, and 127 counts as 126, so that 63 is the
        // exact middle. 10 on Wide gives 10 / 126 * 1000 = 79.4, in integer mode 79. With 14 bits
        // the full scale is 126 * 128 = 16128, and 63 with 64 below it gives 63 * 128 + 64 = 8128.
        const char* values; // from controller 7, behind a slash from 39
        float expected;
    } cases[] = {
        {"Unit, normal, 0, Encoder127", 0, "1 1 1 1 1 1 1 1 1", 0},
        {"Unit, normal, 0, Encoder127", 0, "1 1 1 1 1 1 1 1 1 1", 1},
        {"Unit, normal, 0, Encoder127", 1, "118", 0},
        {"Wide, normal, 0, Encoder127", 500, "3 127", 502},
        {"Wide, normal, 0, Encoder64", 500, "67 63", 502},
        {"Pitch, normal, 0, Encoder127", 0, "1 1 1", 1}, // 2 steps a unit
        {"Wide, integer, 0, Encoder127", 0.4f, "1", 1.4f},
        {"Wide, fine, 0, Encoder127", 500, "10", 500.1f},
        {"Pitch, octaves, 0, Encoder127", 1, "1", 13},
        {"Pitch, octaves, 0, Encoder127", 0, "3", 0}, // there is no third octave
        {"Pitch, semitone, 0, Encoder127", 1, "5", 1.5f},
        {"Pitch, semitone, 0, Encoder64", 1, "69", 1.5f},

        {"Unit, normal, 0, Continuous7bit", 0, "63", 0.5f},
        {"Unit, normal, 0, Continuous7bit", 0, "126", 1},
        {"Unit, normal, 0, Continuous7bit", 0, "127", 1},
        {"Unit, normal, 0, Continuous7bit", 1, "0", 0},
        {"Wide, integer, 0, Continuous7bit", 0, "10", 79},
        {"Step, normal, 0, Continuous7bit", 0, "127", 3},
        {"Pitch, octaves, 0, Continuous7bit", 1, "127", 1}, // octaves would end at 25
        {"Pitch, octaves, 0, Continuous7bit", 0, "127", 24},
        {"Pitch, semitone, 0, Continuous7bit", 1, "127", 5.9f},
        {"Pitch, semitone, 0, Continuous7bit", -24, "0", -24},
        {"Pitch, normal, 0, Continuous7bit", 3, "63", 0},
        {"Pitch, normal, 0, Continuous7bit", 3, "64", 48 / 126.f},
        {"Fixed, normal, 0, Continuous7bit", 5, "100", 5},

        {"Unit, normal, 0, Continuous14bit", 0, "63 /64", 8128 / 16128.f},
        {"Unit, normal, 0, Continuous14bit", 0, "63 /64 32", 4160 / 16128.f}, // the low half stays
        {"Unit, none, 0, Continuous7bit", 0, "100", 0},
        {"Unit, page, 0, Continuous7bit", 0, "100", 0},
    };
    const ProductFolders folders;
    Product engine(folders);
    MidiAssignMap& map = engine.getPreferences()->getMidiAssignMap();
    for (const auto& test : cases) {
        const std::string assignment = test.assignment;
        const std::string parameter = assignment.substr(0, assignment.find(','));
        engine.set(parameter.c_str(), test.start);
        // Each case starts with an empty table, or the assignments before it would answer to
        // controller 7 too.
        map.setNumberOfMIDIassigns(0);
        engine.send("\\@Preferences\\#ADD_MIDI_ASSIGN\\+1:7=Mod:" + assignment + ", No //");
        engine.tick();
        std::istringstream values(test.values);
        for (std::string value; values >> value;) {
            // The flag doubles as the position where the number starts: 1 skips the slash.
            // Controller 39 is 7 + 32, which carries the low half in MIDI.
            const bool isLowHalf = value[0] == '/';
            engine.turn(isLowHalf ? 39 : 7, std::stoi(value.substr(isLowHalf)));
        }
        BOOST_TEST_CONTEXT(assignment << ", values " << test.values)
        BOOST_TEST(engine.get(parameter.c_str()) == test.expected, boost::test_tools::tolerance(1e-5f));
    }
}

BOOST_AUTO_TEST_CASE(a_controller_learned_once_works_everywhere_and_after_a_restart) {
    const ProductFolders folders;
    {
        Product engine(folders), other(folders);
        engine.learn("Unit");
        for (const int controller : {120, 121, 127}) // messages to the whole channel
            engine.turn(controller, 127, 2);
        BOOST_TEST(engine.get("Unit") == 0);
        // The message that teaches the controller also sets the value: 63 / 126 = 0.5, with a
        // single report of the change.
        engine.turn(74, 63, 2);
        BOOST_TEST(engine.get("Unit") == 0.5f);
        BOOST_TEST(engine.changedParameters.size() == 1);
        engine.turn(75, 10, 2); // only the first one is learned
        engine.learn("Unit");
        engine.turn(74, 126, 2); // and only once
        // The first tick brings the new assignment into the file, the second lets the other engine
        // pick it up. Its turn on channel 3 must then do nothing.
        engine.tick();
        other.tick();
        other.turn(74, 63, 2);
        other.turn(74, 0, 3);
        BOOST_TEST(other.get("Unit") == 0.5f);
        BOOST_TEST(folders.read(folders.assignFile) ==
                   "// Global MidiCC Map\n\n\n3:74=Mod:Unit, normal, 0, Continuous7bit, No //Module One:Unit\n");
        other.learn("Wide");
        // No tick follows, so the assignment of Wide reaches the file only if the engine saves it
        // while it is destroyed.
        other.turn(98, 1, 0); // the last thing that this engine does
    }
    Product engine(folders);
    // Unit already has this assignment from the file. Learning it again must not add a second one,
    // so the table stays at two entries.
    engine.learn("Unit"); // once more: an encoder mustn't turn twice as fast
    engine.turn(74, 126, 2);
    engine.turn(98, 126, 0);
    BOOST_TEST(engine.get("Unit") == 1);
    BOOST_TEST(engine.get("Wide") == 1000);
    engine.tick();
    BOOST_TEST(engine.getPreferences()->getMidiAssignMap().getNumberOfMIDIassigns() == 2);

    // The request goes through a text parameter as raw bytes: the index of the parameter to
    // forget, then 0. Afterwards controller 74 leaves Unit at 1.
    const int32_t forget[2] = {engine.getParameterIndex("Mod", "Unit"), 0};
    engine.setParameterText(engine.getParameterIndex("PCore", "MidiC"), forget, sizeof forget);
    engine.turn(74, 0, 2);
    BOOST_TEST(engine.get("Unit") == 1);
    BOOST_TEST(folders.read(folders.assignFile).find("Unit") == std::string::npos);
}

BOOST_AUTO_TEST_CASE(assignments_may_go_while_their_controller_drives_them) {
    const ProductFolders folders;
    folders.write(folders.assignFile, "0:7=Mod:Unit, normal, 0, Continuous7bit, No //\n"
                                      "0:7=Mod:Wide, normal, 0, Continuous7bit, No //\n");
    Product engine(folders);
    // Moving Unit calls back with type 1, and the callback empties the table while the controller
    // is still being worked off. Wide, the second in line, must then stay at 0 and no removed
    // entry may be touched.
    engine.setHostCallback(
        [](int type, int, void* self) {
            if (type == 1)
                static_cast<Product*>(self)->clearMidiAssignments();
        },
        &engine);
    engine.turn(7, 126);
    BOOST_TEST(engine.get("Unit") == 1);
    BOOST_TEST(engine.get("Wide") == 0);
}

BOOST_AUTO_TEST_CASE(pages_turn_and_keep_their_assignments) {
    const ProductFolders folders;
    folders.write(folders.assignFile, "Page1:Main, 0, 2, 0, 0\nPage2:More, 1, 0, 0, 0\n"
                                      "0:20=none, pageRight, 0, Continuous7bit, No //\n"
                                      "0:21=none, page, 2, Continuous7bit, No //\n"
                                      "0:7=Mod:Unit, normal, 2, Continuous7bit, Yes //\n"
                                      "0:8=none, selected, 0, Continuous7bit, No //\n");
    Product engine(folders);
    engine.turn(8, 100); // nothing is selected yet
    // Page 0 means none. Controller 20 turns to the right when pressed, and from page 2 it wraps
    // round to 1. Controller 21 jumps to page 2 whatever its value. Controller 7 is bound to page
    // 2 and does nothing on page 1. Controller 8 moves the parameter touched last, here Unit, from
    // 1 to 0.
    const struct {
        int controller, value, page;
        float unit;
    } steps[] = {
        {20, 1, 1, 0},                                        // from no page to the first
        {7, 63, 1, 0},                                        // belongs to page 2
        {20, 0, 1, 0},                                        // the button is released
        {20, 1, 2, 0},    {7, 63, 2, 0.5f}, {20, 1, 1, 0.5f}, // nothing to the right of page 2
        {21, 5, 2, 0.5f}, {7, 126, 2, 1},   {8, 0, 2, 0},     // the parameter touched last
    };
    for (const auto& step : steps) {
        engine.turn(step.controller, step.value);
        BOOST_TEST(engine.getPage() == step.page);
        BOOST_TEST(engine.get("Unit") == step.unit);
    }
    BOOST_TEST(engine.get("PAGE", "PCore") == 2);

    // What is learned while page 2 is open belongs to page 2 and is bound to it.
    engine.learn("Wide");
    engine.turn(30, 0);
    // The comma runs the tick first, so the copied list is read after it.
    const std::vector<AM_MidiAssign> assigns =
        (engine.tick(), engine.getPreferences()->getMidiAssignMap().getAssigns());
    BOOST_TEST(assigns.back().page == 2);
    BOOST_TEST(assigns.back().pageBound);

    for (int page : {1, 2}) { // as the editor and projects choose it
        engine.set("PAGE", static_cast<float>(page), "PCore");
        engine.set("Unit", 0);
        engine.turn(7, 63);
        BOOST_TEST(engine.get("Unit") == (page == 2 ? 0.5f : 0));
    }
}

BOOST_AUTO_TEST_CASE(the_editor_changes_adds_and_deletes_assignments) {
    const ProductFolders folders;
    folders.write(folders.assignFile, "0:7=Mod:Unit, normal, 0, Continuous7bit, No //\n");
    Product engine(folders);
    // Gives the last line with its line break. The search starts before the final break, and if it
    // finds no other, npos + 1 is 0 and the whole file is returned.
    const auto getFile = [&] {
        const std::string file = folders.read(folders.assignFile);
        return file.substr(file.rfind('\n', file.size() - 2) + 1);
    };
    const std::string unit = "0:7=Mod:Unit, normal, 0, Continuous7bit, No //";
    const std::string wide = "0:7=Mod:Wide, normal, 0, Continuous7bit, No //Module One:Wide\n";
    // A change names an index, an arrow and the new line. With a single assignment, index 1 is out
    // of range, and so are changes and deletions there. A refused message leaves the table alone
    // and announces nothing. Once a second one is added, index 1 exists and can be deleted, which
    // leaves Wide.
    const struct {
        std::string message;
        int assigns;
        bool announced;
    } steps[] = {
        {"SINGLE_MIDI_ASSIGN_CHANGED\\+0->" + wide, 1, true},
        {"SINGLE_MIDI_ASSIGN_CHANGED\\+0->0:7=Gone:Unit, normal, 0, Continuous7bit, No //", 1, false},
        {"SINGLE_MIDI_ASSIGN_CHANGED\\+1->" + unit, 1, false},
        {"SINGLE_MIDI_ASSIGN_CHANGED\\+x->" + unit, 1, false},
        {"SINGLE_MIDI_ASSIGN_CHANGED\\+" + unit, 1, false},
        {"ADD_MIDI_ASSIGN\\+nonsense", 1, false},
        {"SINGLE_MIDI_ASSIGN_DELETED\\+1", 1, false},
        {"ADD_MIDI_ASSIGN\\+" + unit, 2, true},
        {"SINGLE_MIDI_ASSIGN_DELETED\\+1", 1, true},
    };
    for (const auto& step : steps) {
        engine.send("\\@Preferences\\#" + step.message);
        BOOST_TEST(engine.getPreferences()->getMidiAssignMap().getNumberOfMIDIassigns() == step.assigns);
        // Built anew after each step, since the message carries the write count and every accepted
        // change raises it.
        const std::string news = "\\@Preferences,MidiLearnPane,MidiAssignMenu\\#MIDI_ASSIGN_MAP_CHANGED\\+" +
                                 std::to_string(MidiAssignMap::getFileWriteCount());
        BOOST_TEST(engine.fetch() == (step.announced ? news : ""), step.message);
    }
    BOOST_TEST(getFile() == wide);
}

BOOST_AUTO_TEST_SUITE_END()
