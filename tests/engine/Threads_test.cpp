/*
 * Runs engines from several threads at once and then checks that they still work. In the first two
 * tests the audio threads do a fixed number of blocks, and an atomic variable tells the other
 * threads when to finish, so the joins come to an end. Results are compared only after the joins,
 * when a single thread is left. The last test lets the host callback throw and waits for the timer
 * to call it again.
 */
#include "engine/Product.h"
#include "engine/TestEngine.h"

#include <boost/test/unit_test.hpp>

#include <thread>

// For the thread sanitizer; without it, still a test that nothing hangs or crashes.
BOOST_AUTO_TEST_SUITE(threads)

BOOST_AUTO_TEST_CASE(an_engine_renders_while_others_turn_its_parameters_load_states_and_create_engines) {
    TestEngine engine(2, true);
    const int amount = engine.getParameterIndex("Inv", "Amnt"), step = engine.getParameterIndex("Inv", "Step");
    std::atomic<bool> stop{false};

    std::thread audio([&] {
        // The blocks have 0 to 199 frames, so empty ones occur, and many do not fill whole chunks
        // of 16.
        for (int i = 0; i < 20000; ++i)
            engine.render(i % 200);
        stop = true;
    });
    std::thread host([&] {
        for (int i = 0; !stop; ++i) {
            // Both values stay in their ranges: the amount goes from 0 to 1.98, the step from -2
            // to 2.
            engine.setParameterValue(amount, (i % 100) * 0.02f, false);
            engine.setParameterValue(step, i % 5 - 2, false);
            engine.getParameterValue(amount, false);
            engine.handleMidiEvent(AM_Midi_Parameter, amount, 1, 0, 0);
            engine.handleMidiEvent(AM_Midi_Note, 0, i % 128, 100, i % 100);
            if (i % 100 == 0) {
                const std::string state = engine.getStateInfo(nullptr);
                engine.setStateInfo(state.data(), static_cast<int>(state.size()), false);
            }
        }
    });
    std::thread creator([&] {
        while (!stop)
            TestEngine().render(64);
    });
    audio.join();
    host.join();
    creator.join();

    engine.setParameterValue(amount, 1.25f, false);
    // The value gets 51 * 64 = 3264 frames to arrive. 1.25 has an exact float form, so it can be
    // compared with ==.
    for (int i = 0; i < 51; ++i)
        engine.render(64);
    BOOST_TEST(engine.module->amount == 1.25f);
}

BOOST_AUTO_TEST_CASE(controllers_are_learned_and_programs_change_while_audio_runs_and_instances_come_and_go) {
    const ProductFolders folders;
    folders.writePreset("MIDI Programs/Alpha.v2o", "0.1");
    folders.writePreset("MIDI Programs/Beta.v2o", "0.2");
    Product first(folders), second(folders);
    // The count is complete before a thread starts. If the audio threads added themselves, the
    // loops on playing could see 0 and end at once.
    std::atomic<int> playing{2};
    std::vector<std::thread> threads;
    for (Product* engine : {&first, &second}) {
        // engine is captured by value, because the loop moves on to the next one while this thread
        // runs.
        threads.emplace_back([&, engine] {
            std::vector<float> left(64), right(64);
            engine->getProcessContext()->outputs[0] = left.data();
            engine->getProcessContext()->outputs[1] = right.data();
            engine->getProcessContext()->numFrames = 64;
            for (int i = 0; i < 3000; ++i) {
                engine->turn(i % 120, i % 128);
                engine->setMidiProgram(i % 2, nullptr);
                engine->process();
            }
            --playing;
        });
        threads.emplace_back([&, engine] {
            for (int i = 0; playing; ++i) {
                engine->learn(i % 2 ? "Unit" : "Wide");
                engine->send("\\@Preferences\\#SINGLE_MIDI_ASSIGN_DELETED\\+0");
                engine->send("\\@AudioMan\\#COM_SET_AUDIO_PREF\\+SmoothMidiCtrls:" +
                             std::string(i % 2 ? "OFF" : "LIGHT"));
                while (!engine->fetch().empty()) {
                }
            }
        });
    }
    threads.emplace_back([&] {
        while (playing)
            Product(folders).saveMidiAssignments();
    });
    for (std::thread& thread : threads)
        thread.join();

    first.saveMidiAssignments(); // makes room for what is learned next
    first.learn("Wide");
    first.turn(119, 0);
    first.saveMidiAssignments();
    // second has not learned controller 119 itself. After this call it follows the assignment that
    // first has saved.
    second.saveMidiAssignments();
    second.turn(119, 126);
    BOOST_TEST(second.get("Wide") == 1000);
}

BOOST_AUTO_TEST_CASE(an_exception_on_the_timer_ends_neither_the_host_nor_the_timer) {
    const ProductFolders folders;
    // Declared before engine, so that it is still there if the callback runs while the engine is
    // being destroyed.
    std::atomic<int> calls{0};
    Product engine(folders);
    engine.setHostCallback(
        [](int, int, void* calls) {
            ++*static_cast<std::atomic<int>*>(calls);
            throw std::runtime_error("the host has no time");
        },
        &calls);
    // The first round makes the callback throw on the timer; the second shows that the timer goes
    // on after that. Each waits for 2000 * 5 ms, or ten seconds, at most.
    for (int expected = 1; expected <= 2; ++expected) {
        engine.heldKeysChanged();
        for (int waited = 0; calls < expected && waited < 2000; ++waited)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        BOOST_TEST(calls >= expected);
    }
}

BOOST_AUTO_TEST_SUITE_END()
