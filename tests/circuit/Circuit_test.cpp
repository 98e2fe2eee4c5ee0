/*
 * Renders small circuits of constant-writing modules and compares samples in the buses with
 * expected values: fades, module order, channels, ports, controller smoothing and parameter
 * routes. The engine works in chunks of 16 frames, and four chunks fill the 64 frames that a
 * channel has in the main bus. Modules are added before the engine starts. The tests then change
 * switches or send MIDI events between calls of render and read a bus or a modulation row, so a
 * result depends on all the calls before it.
 */
#include "support/SmallEngine.h"

#include <boost/test/unit_test.hpp>

#include <numeric>

namespace {

/// Writes a constant over its input and counts its runs.
struct Constant : AM_AudioObject {
    explicit Constant(AM_EngineServices* owner, const char* name = "Cnst: Constant", int channels = 1)
        : AM_AudioObject(owner, name) {
        configure(AM_Type_Bypassable | AM_Type_PerChannel, 0, channels, 0, 0);
    }
    int getStateSize() override { return 16; }
    int getParameterBlockSize() override { return 0; }
    void prepare() override { ++preparations; }
    void process(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) override {
        // Counts chunks, not calls, so that a test sees whether a faded-out module is still run.
        runs += numChunks;
        float* row = context.getBusRow(entry.outputChannel);
        // Overwrites the row instead of adding to it: of two modules on one channel, the later one
        // is heard.
        std::fill(row + firstChunk * 16, row + (firstChunk + numChunks) * 16, level);
    }
    float level = 1;
    int runs = 0, preparations = 0;
};

// The module writes 1 over a bus of 0, so a sample of the output is the gain of its fade at that
// frame.
struct Fixture {
    SmallEngine engine{1};
    Constant* module = new Constant(&engine);
    Fixture() {
        engine.root.addChild(module);
        engine.start();
        // Forgets the preparations of the start, so that the count shows what switching does.
        module->preparations = 0;
    }
    /// The output's last frame after that many chunks over an input of 0.
    float run(int chunks) {
        // Works in calls of at most four chunks, since the bus holds no more. 50 chunks become
        // twelve calls of 4 and one of 2.
        for (; chunks > 0; chunks -= 4) {
            std::fill_n(engine.context.mainBus, 64, 0.f);
            engine.render(0, std::min(chunks, 4));
        }
        // The loop leaves chunks at 0 or below, and adding 4 gives the size of the last call. For
        // 50 it ends at -2, so the last frame is 2 * 16 - 1 = 31; for 100 it ends at 0 and the
        // frame is 63.
        return engine.context.mainBus[(chunks + 4) * 16 - 1];
    }
};

} // namespace

BOOST_FIXTURE_TEST_CASE(switching_a_module_fades_and_turns_round, Fixture) {
    BOOST_TEST(run(4) == 1);
    engine.set("main", "#Cnst", 0);
    BOOST_TEST(!module->isActive());
    // A fade lasts 511 chunks, and after 100 of them 411 are left.
    BOOST_TEST(run(100) == 411 / 511.f, boost::test_tools::tolerance(1e-3f));
    engine.set("main", "#Cnst", 1);
    // Turning round keeps the gain: the counter becomes 511 - 411 = 100, the chunks that the
    // fade-in would have needed to get here. Starting from 511 would make the sound jump.
    BOOST_TEST(engine.root.getEntry(0).getFadeCounter() == 100);
    BOOST_TEST(module->preparations == 0); // it never stopped
    BOOST_TEST(run(50) == 461 / 511.f, boost::test_tools::tolerance(1e-3f));
    BOOST_TEST(run(50) == 1, boost::test_tools::tolerance(1e-3f));

    engine.set("main", "#Cnst", 0);
    float last = 1;
    // One chunk at a time, at each of the four places in the bus, so that steps between chunks and
    // between calls show up as well as those within a chunk.
    for (int chunk = 0; chunk < 511; ++chunk) {
        std::fill_n(engine.context.mainBus, 64, 0.f);
        engine.render(chunk % 4, 1);
        for (int i = chunk % 4 * 16; i < (chunk % 4 + 1) * 16; ++i) {
            // A fade over 511 * 16 = 8176 frames falls by 1 / 8176 a frame. Twice that leaves room
            // for rounding but not for a fade that moves in steps of a chunk, which would be 16 /
            // 8176.
            BOOST_REQUIRE(std::abs(engine.context.mainBus[i] - last) < 2.f / 8176);
            last = engine.context.mainBus[i];
        }
    }
    const int runs = module->runs;
    BOOST_TEST(run(4) == 0);
    // A module whose fade-out has ended isn't run any more, so the bus keeps its input of 0.
    BOOST_TEST(module->runs == runs);
    engine.set("main", "#Cnst", 1);
    // This time it had stopped, so switching it on prepares it, unlike the turn in mid-fade above.
    BOOST_TEST(module->preparations == 1);
    // Four chunks into the fade-in the gain is at most 4 / 511, about 0.008.
    BOOST_TEST(run(4) < 0.01f);
    engine.root.prepareAll(); // as a song starts
    // Preparing everything ends a fade at once; otherwise a song would start with its modules
    // still fading in.
    BOOST_TEST(run(4) == 1);
}

BOOST_AUTO_TEST_CASE(modules_run_in_the_order_and_on_the_channels_asked_for) {
    SmallEngine engine(2);
    auto* first = new Constant(&engine, "A: first");
    auto* second = new Constant(&engine, "B: second");
    engine.root.addChild(first);
    engine.root.addChild(second);
    // A module of three channels doesn't fit into an engine of two, so it isn't added.
    engine.root.addChild(new Constant(&engine, "C: too wide", 3));
    BOOST_TEST(engine.root.getNumChildren() == 2);
    engine.start();
    second->level = 2;
    engine.render(0, 4);
    // Without an order of its own, the circuit runs modules as they were added, both on channel 0,
    // so the second one's 2 covers the 1.
    BOOST_TEST(engine.context.mainBus[0] == 2);

    engine.root.resetModuleOrder(0);
    // The last argument is the channel. The second module goes to channel 1, whose samples start
    // at 64 in the bus, so it no longer covers the first.
    engine.root.setModule("B: second", 0, 1);
    engine.root.setModule("A: first", 0, 0);
    // An unknown name adds no entry, which the size of 2 confirms.
    engine.root.setModule("nobody", 0, 0);
    BOOST_TEST(engine.root.getOrder().size() == 2u);
    engine.render(0, 4);
    BOOST_TEST(engine.context.mainBus[0] == 1);
    BOOST_TEST(engine.context.mainBus[64] == 2);
}

BOOST_AUTO_TEST_CASE(a_replicating_circuit_runs_a_module_once_per_channel) {
    SmallEngine engine(3);
    engine.root.setReplicatePerChannel(true);
    engine.root.addChild(new Constant(&engine));
    engine.start();
    BOOST_TEST(engine.root.getNumEntries() == 3);
    for (int i = 0; i < 3; ++i) {
        BOOST_TEST(engine.root.getEntry(i).outputChannel == i);
        // The three entries share one module but have a state each. With a common state the
        // channels would disturb each other.
        BOOST_TEST(engine.root.getEntry(i).state == engine.root.getEntry(0).module->getInstanceState(i));
    }
    engine.render(0, 1);
    // One switch serves all the entries, so the fade has to begin in each of them.
    engine.set("main", "#Cnst", 0); // all of them
    for (int i = 0; i < 3; ++i)
        BOOST_TEST(engine.root.getEntry(i).getFadeCounter() == 511);
}

BOOST_AUTO_TEST_CASE(ports_stand_in_their_order) {
    SmallEngine engine;
    engine.root.addChild(new Constant(&engine));
    engine.root.addSelectorPort(3);
    engine.root.addExtraPort();
    const auto getPorts = [&] {
        std::string names;
        for (int i = 0; i < engine.root.getNumParameters(false); ++i)
            names += std::string(engine.root.getParameterInfo(i)->name) + "|";
        return names;
    };
    // The routing port comes before the module's switch although it was added after the module.
    // The order mustn't change at the start either, since the ports are addressed by index.
    const std::string ports = "Output|Random|Randomize|Circuit Routing|Active #Cnst|Sync Trigger|";
    BOOST_TEST(getPorts() == ports);
    engine.start();
    BOOST_TEST(getPorts() == ports);
    // Three choices are numbered from 0, so the highest is 2.
    BOOST_TEST(engine.root.getParameterInfo(3)->maxValue == 2);
    for (int i = 0; i < 6; ++i)
        BOOST_TEST(engine.root.getParameterValue(i) == engine.root.getParameterInfo(i)->defaultValue);
}

BOOST_AUTO_TEST_CASE(controllers_become_modulation_sources) {
    const struct {
        int type;
        float field1, value;
        // The modulation row that the event should reach. Controller 1 sent as a plain controller
        // reaches none, as the mod wheel has an event type of its own.
        int buffer; // 0: nobody listens
    } cases[] = {{AM_Midi_ModWheel, 1, 0.5f, 1}, {AM_Midi_PitchBend, 0, -1, 2}, {AM_Midi_Controller, 2, 0.3f, 3},
                 {AM_Midi_Controller, 11, 1, 4}, {AM_Midi_Controller, 1, 1, 0}, {AM_Midi_Note, 2, 100, 0}};
    for (int smoothing = 0; smoothing < 3; ++smoothing) {
        for (const auto& event : cases) {
            SmallEngine engine;
            engine.start();
            engine.context.controllerSmoothing = smoothing;
            engine.render(0, 4);
            engine.context.firstMidiReceiver->receiveMidiEvent(event.type, 0, event.field1, event.value, 0);
            engine.render(0, 4);
            const float* row = engine.context.getModulationRow(event.buffer);
            if (event.buffer) {
                // The row has to react in the first call after the event, however strong the
                // smoothing is.
                BOOST_TEST(std::abs(row[0]) > 0);
                if (smoothing < 2) // which takes a jump over the whole range at once
                    BOOST_TEST(std::abs(row[0]) < std::abs(event.value));
            }
            // Without smoothing, the ramp ends within the row: its first value is still short of
            // the target, its last one has reached it.
            if (smoothing == 0)
                BOOST_TEST(row[15] == (event.buffer ? event.value : 0), boost::test_tools::tolerance(1e-6f));
            for (int i = 0; i < 400; ++i) {
                const float last = row[15];
                engine.render(0, 4);
                // Absolute values make this work for the bend to -1 too: the glide goes outwards
                // and doesn't swing back.
                BOOST_REQUIRE(std::abs(row[15]) >= std::abs(last));
            }
            for (int buffer = 1; buffer <= 4; ++buffer) {
                const float expected = buffer == event.buffer ? event.value : 0;
                // The glide has to end on the exact value, and the other three rows have to stay
                // at 0.
                BOOST_TEST(engine.context.getModulationRow(buffer)[0] == expected);
                BOOST_TEST(engine.context.currentValues[buffer] == expected);
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(a_clean_start_finds_the_wheels_where_they_stand) {
    SmallEngine engine;
    engine.start();
    const auto bend = [&](float value) {
        engine.context.firstMidiReceiver->receiveMidiEvent(AM_Midi_PitchBend, 0, 0, value, 0);
        engine.render(0, 4);
        return engine.context.getModulationRow(2)[0];
    };
    // The first event after a start arrives before anything was rendered, so the row begins at the
    // new value instead of gliding up from 0.
    BOOST_TEST(bend(0.5f) == 0.5f);
    BOOST_TEST(bend(0.25f) > 0.25f); // while it runs they glide
    engine.root.prepareAll();
    engine.render(0, 4);
    // Preparing again drops the glide that was under way, and the row stands at the wheel's last
    // value.
    BOOST_TEST(engine.context.getModulationRow(2)[0] == 0.25f);
}

BOOST_AUTO_TEST_CASE(resting_controllers_fill_calls_of_any_length) {
    for (int mode : {0, 1}) {
        SmallEngine engine;
        engine.root.setProcessMode(mode);
        engine.start();
        engine.context.firstMidiReceiver->receiveMidiEvent(AM_Midi_ModWheel, 0, 1, 1, 0);
        // Lets the wheel come to rest in calls of one chunk, then asks for four: a row filled for
        // the short calls must also do for the long one.
        for (int i = 0; i < 100; ++i)
            engine.render(0, 1);
        engine.render(0, 4);
        // Rows lie 16 floats apart, so the range from row 1 to row 2 is the whole of row 1.
        BOOST_TEST(std::vector(engine.context.getModulationRow(1), engine.context.getModulationRow(2)) ==
                   std::vector<float>(16, 1));
    }
}

BOOST_AUTO_TEST_CASE(routes_move_a_parameter_only_while_the_modules_run) {
    // Notes what its parameter holds during the run, when the routes are applied. From outside,
    // the cell can only be read after they have been taken back.
    struct Probe : Constant {
        using Constant::Constant;
        void process(int, int, AM_ModuleEntry&, AM_ProcessContext&) override {
            seen = cell;
            if (change)
                cell = 7;
        }
        float cell = 0.25f, seen = 0;
        bool change = false;
    };
    SmallEngine engine(2, 2);
    auto* probe = new Probe(&engine);
    engine.root.addChild(probe);
    engine.start();
    // Two routes onto one cell: mod wheel, and expression scaled by the breath controller.
    engine.context.routes[0] = {1, 0, 0.5f, 0, 0, &probe->cell, 0, 0, 0, 1, 0, 1};
    // The source in row 4 has a depth of 0.5, and 50 per cent of that depends on row 3. The last
    // two numbers are the limits of the cell.
    engine.context.routes[1] = {4, 0, 0.5f, 3, 50, &probe->cell, 0, 0, 0, 1, 0, 1};
    for (int i = 0; i < 2; ++i)
        engine.context.applyLists[i] = engine.context.restoreLists[i] = i;
    // Both lists hold routes 0 and 1, so what is applied before the modules run is also what is
    // restored after them.
    engine.context.applyCounts[0] = engine.context.restoreCounts[0] = 2;
    const auto setSource = [&](int type, float number, float value) {
        engine.context.firstMidiReceiver->receiveMidiEvent(type, 0, number, value, 0);
    };
    // The routed value must be there during the run and the cell's own 0.25 after it. A value left
    // behind would add up from call to call.
    const auto check = [&](float expected) {
        engine.render(0, 4);
        BOOST_TEST(probe->seen == expected, boost::test_tools::tolerance(1e-5f));
        BOOST_TEST(probe->cell == 0.25f);
    };
    check(0.25f);
    setSource(AM_Midi_ModWheel, 1, 1);
    check(0.75f);
    setSource(AM_Midi_ModWheel, 1, 0);
    setSource(AM_Midi_Controller, 11, 1);
    check(0.5f); // half of the depth, as the breath controller rests
    setSource(AM_Midi_Controller, 2, 1);
    check(0.75f);
    // Both routes at full depth would give 0.25 + 0.5 + 0.5 = 1.25, above the upper limit of 1.
    setSource(AM_Midi_ModWheel, 1, 1);
    check(1);             // clamped
    probe->change = true; // somebody sets the parameter meanwhile
    engine.render(0, 4);
    // Restoring must leave a cell alone that no longer holds the routed value, or it would undo
    // the new setting.
    BOOST_TEST(probe->cell == 7);
}
