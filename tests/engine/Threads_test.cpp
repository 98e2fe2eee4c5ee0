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
        for (int i = 0; i < 20000; ++i)
            engine.render(i % 200);
        stop = true;
    });
    std::thread host([&] {
        for (int i = 0; !stop; ++i) {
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
    for (int i = 0; i < 51; ++i)
        engine.render(64);
    BOOST_TEST(engine.module->amount == 1.25f);
}

BOOST_AUTO_TEST_SUITE_END()
