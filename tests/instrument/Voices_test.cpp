#include "engine/VoiceCircuit.h"
#include "instrument/Quillane.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

struct Player {
    Quillane_AudioMan engine{k_QuillaneCode};
    std::vector<float> sound; // the left channel

    Player() { engine.init(); }

    void set(const char* module, const char* parameter, float value) {
        const int index = engine.getParameterIndex(module, parameter);
        BOOST_REQUIRE_MESSAGE(index >= 0, parameter);
        engine.setParameterValue(index, value, false);
    }
    void play(std::initializer_list<int> keys, int velocity) {
        for (int key : keys)
            engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), static_cast<float>(velocity), 0);
    }
    /// The loudest sample.
    float render(int blocks) {
        float right[256];
        AM_ProcessContext& context = *engine.getProcessContext();
        const std::size_t start = sound.size();
        for (int i = 0; i < blocks; i++) {
            sound.resize(sound.size() + 256);
            context.numFrames = 256;
            context.outputs[0] = &sound[sound.size() - 256];
            context.outputs[1] = right;
            engine.process();
        }
        float peak = 0;
        for (std::size_t i = start; i < sound.size(); i++)
            peak = std::isfinite(sound[i]) ? std::max(peak, std::fabs(sound[i])) : INFINITY;
        return peak;
    }
};

} // namespace

BOOST_AUTO_TEST_SUITE(Voices)

BOOST_AUTO_TEST_CASE(the_keyboard_on_the_screen_plays) {
    const Sandbox sandbox;
    Player player;
    player.set("VCC", "RNote", 60);
    player.set("VCC", "RVel", 100);
    BOOST_TEST(player.render(50) > 0.01f);
    const std::string state = player.engine.getStateInfo(nullptr);
    player.set("VCC", "RVel", 0);
    player.render(4000);
    BOOST_TEST(player.render(10) < 0.001f);
    player.engine.setStateInfo(state.data(), static_cast<int>(state.size()), false); // no key is down in it
    BOOST_TEST(player.render(50) < 0.001f);
}

BOOST_AUTO_TEST_CASE(notes_end_whatever_came_between) {
    const Sandbox sandbox;
    const auto bypass = [](Player& player) {
        player.engine.setBypass(true);
        player.render(2);
        player.play({60, 64}, 0); // nobody listens
        player.render(2);
        player.engine.setBypass(false);
    };
    const auto loadState = [](Player& player) {
        const std::string state = player.engine.getStateInfo(nullptr);
        player.engine.setStateInfo(state.data(), static_cast<int>(state.size()), true);
        player.render(2);
        player.play({60, 64}, 0);
    };
    const auto changeMode = [](Player& player) {
        player.set("VCC", "Mode", 3);
        player.render(2);
        player.set("VCC", "Mode", 1);
        player.play({60, 64}, 0);
    };
    const auto reset = [](Player& player) {
        player.engine.reset();
        player.play({60, 64}, 0);
    };
    for (const auto& between : {+bypass, +loadState, +changeMode, +reset}) {
        Player player;
        player.play({60, 64}, 100);
        BOOST_TEST(player.render(50) > 0.01f);
        between(player);
        player.render(4000);
        BOOST_TEST(player.render(10) < 0.001f);
        player.play({67}, 100);
        BOOST_TEST(player.render(50) > 0.01f);
    }
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(threads)

BOOST_AUTO_TEST_CASE(several_threads_sound_like_one) {
    const Sandbox sandbox;
    for (float restart : {1, 2}) { // of the LFO: per voice, or one run for all
        std::vector<float> sounds[2];
        for (int multiCore : {0, 1}) {
            Player player;
            auto* voices =
                dynamic_cast<AM_VoiceCircuitMin*>(player.engine.getMainCircuit()->findByName("VCC: VoiceCircuit"));
            BOOST_REQUIRE(voices);
            voices->setWorthWaking(0);
            player.set("VCC", "MuCore", static_cast<float>(multiCore));
            player.set("VCC", "Voices", 2);
            player.set("LFO1", "Trig", restart);
            player.set("OSC1", "VtoD", 100);
            player.engine.handleMidiEvent(AM_Midi_ModWheel, 0, 1, 1, 0);
            for (int note = 0; note < 24; note++) {
                player.play({40 + note}, 100);
                player.render(5);
                if (note % 3 == 0)
                    player.play({40 + note}, 0);
            }
            sounds[multiCore] = player.sound;
        }
        float difference = 0;
        for (std::size_t i = 0; i < sounds[0].size(); i++)
            difference = std::max(difference, std::fabs(sounds[0][i] - sounds[1][i]));
        BOOST_TEST(difference < 1e-4f);
    }
}

BOOST_AUTO_TEST_SUITE_END()
