/*
 * Routes the mod wheel to the Inverter's amount through a matrix slot, runs 100 blocks and checks
 * both the sound and the stored parameter.
 */
#include "engine/TestEngine.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(a_matrix_slot_moves_its_target_while_modules_run) {
    struct Engine : AM_AudioMan {
        Engine() : AM_AudioMan(nullptr, 2, 2) { init(); }
        void createModules() override {
            addToMainLoop(module = new Inverter(this, 2));
            module->setGroupIndex(0);
        }
        Inverter* module = nullptr;
    } engine;
    const int amount = engine.getParameterIndex("Inv", "Amnt");
    // Switches smoothing off, so the wheel counts at its full value.
    engine.setAudioPreference(k_Pref_ControllerSmoothing, 0);
    engine.setParameterValue(engine.getParameterIndex("PCore", "MMT1"), amount, false);
    engine.setParameterValue(engine.getParameterIndex("PCore", "MMS1"), engine.findModSource("ModWheel"), false);
    engine.setParameterValue(engine.getParameterIndex("PCore", "MMD1"), 25, false);
    engine.processMidiController(0, 1, 127, 0);

    float samples[2][64];
    AM_ProcessContext& context = *engine.getProcessContext();
    for (int block = 0; block < 100; ++block)
        for (int channel = 0; channel < 2; ++channel) {
            // Filled again for every block, because input and output are the same buffer. process
            // runs once both channels are ready.
            std::fill_n(samples[channel], 64, 1.f);
            context.inputs[channel] = context.outputs[channel] = samples[channel];
            context.numFrames = 64;
            if (channel)
                engine.process();
        }
    // Depth 25 of the range 0 to 2 adds 0.5 to the amount of 1, and the input of 1 comes out
    // inverted as -1.5.
    BOOST_TEST(samples[0][0] == -1.5f); // a quarter of the range more
    // The slot moves only what is heard; the parameter keeps its own value.
    BOOST_TEST(engine.module->amount == 1);
}
