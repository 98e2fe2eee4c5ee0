#include "instrument/Chorus.h"
#include "instrument/Player.h"
#include "instrument/SDelay.h"
#include "support/SmallEngine.h"

namespace {

/// Chorus and delay alone, channels as in the instrument.
struct Effects : SmallEngine {
    Effects() : SmallEngine(6) {
        root.addChild(new AM_Chorus(this, "Chrs: Chorus"));
        auto* delay = new AM_SDelay(this, "Dly1: Delay1");
        root.addChild(delay);
        root.addChild(new AM_SDelayWriteHead(delay, this, "DlyW1: DelayWrite1"));
        start();
        root.resetModuleOrder(0);
        root.setModule("Chrs: Chorus", 0, 0);
        root.setModule("Dly1: Delay1", 2, 2);
        root.setModule("DlyW1: DelayWrite1", 2, 0);
    }

    /// Feeds the left channel clicks of height 1 at these frames.
    Sound run(const std::vector<int>& clicks, int frames) {
        Sound sound;
        for (int first = 0; first < frames; first += k_FramesPerSubBlock) {
            std::fill_n(context.mainBus, 6 * k_FramesPerSubBlock, 0.0f);
            for (int click : clicks)
                if (click >= first && click < first + k_FramesPerSubBlock)
                    context.mainBus[click - first] = 1;
            render(0, 4);
            for (int channel = 0; channel < 2; channel++)
                sound[channel].insert(sound[channel].end(), context.getBusRow(channel),
                                      context.getBusRow(channel) + k_FramesPerSubBlock);
        }
        return sound;
    }
};

struct Echo {
    int frame;
    float height;
};

/// The highest sample from a frame on.
Echo findEcho(const std::vector<float>& channel, int from) {
    const auto highest = std::max_element(channel.begin() + from, channel.end());
    return {static_cast<int>(highest - channel.begin()), *highest};
}

constexpr int second = 44100;
// A new delay's gain rises to 1 in that time.
constexpr int warmUp = 12 * second;
// When the chorus is measured for the second time
constexpr int later = 17640;

const struct {
    const char* module;
    const char* parameter;
    float value;
    std::vector<std::pair<const char*, float>> context; // of the same module
    int click, channel;
    int frame; // of the first echo after the click
    float height;
} cases[] = {
    {"Chrs", "Mix", 25, {{"Dpth", 0}}, 0, 0, 0, 0.75f},
    {"Chrs", "Mix", 100, {{"Dpth", 0}}, 0, 0, 176, 1}, // 4 ms
    {"Chrs", "Cent", 100, {{"Dpth", 0}, {"Mix", 100}}, 0, 0, 441, 1},
    // From the centre at 441 frames by 75 % a second, or by that in 8 seconds
    {"Chrs", "Dpth", 100, {{"Cent", 100}, {"Sped", 0}, {"Mix", 100}}, later, 0, 174, 0.7f},
    {"Chrs", "Dpth", 50, {{"Cent", 100}, {"Sped", 0}, {"Mix", 100}}, later, 0, 306, 0.7f},
    {"Chrs", "Sped", 100, {{"Cent", 100}, {"Dpth", 100}, {"Mix", 100}}, later, 0, 408, 0.7f},

    // At 120 beats a minute; the blocker of constant offsets takes nothing of a click
    {"Dly1", "Mix", 25, {}, 0, 0, 0, 0.75f},
    {"Dly1", "Mix", 100, {}, 0, 0, 22050, 1},
    {"Dly1", "SncL", 9, {{"Mix", 100}}, 0, 0, 16537, 1},
    {"Dly1", "SncL", 16, {{"Mix", 100}}, 0, 0, 58800, 1},
    {"Dly1", "SncR", 1, {{"Mix", 100}, {"SncL", 3}, {"CrsB", 50}}, 0, 1, 11025 + 2756, 0.5f},
    {"Dly1", "CrsB", 100, {{"Mix", 100}}, 0, 1, 44100, 1},
};

} // namespace

BOOST_AUTO_TEST_SUITE(Echoes)

BOOST_AUTO_TEST_CASE(come_when_and_as_loud_as_set) {
    Effects warm;
    warm.run({}, warmUp);
    for (const auto& c : cases) {
        Effects fresh; // its chorus starts its sweep in the middle
        Effects& effects = std::string(c.module) == "Chrs" ? fresh : warm;
        for (int i = 0; i < effects.getNumParameters(); i++)
            effects.setParameterValue(i, effects.getParameterInfo(i, false)->defaultValue, false);
        for (const auto& [parameter, value] : c.context)
            effects.set(c.module, parameter, value);
        effects.set(c.module, c.parameter, c.value);
        effects.root.prepareAll(); // empties the lines
        const Sound sound = effects.run({c.click}, c.click + 2 * second);
        keepSound(sound);
        const Echo echo = findEcho(sound[c.channel], c.click);
        BOOST_TEST(std::abs(echo.frame - c.click - c.frame) <= 1,
                   c.module << ':' << c.parameter << '=' << c.value << " after " << echo.frame - c.click);
        BOOST_TEST(std::fabs(echo.height - c.height) < 0.3f * c.height,
                   c.module << ':' << c.parameter << '=' << c.value << " height " << echo.height);
    }
}

BOOST_AUTO_TEST_CASE(repeat_with_feedback) {
    for (float feedback : {0.5f, -0.5f}) {
        Effects effects;
        effects.set("Chrs", "Dpth", 0);
        effects.set("Chrs", "Mix", 100);
        effects.set("Chrs", "FeeB", 100 * feedback);
        const Sound sound = effects.run({0}, 512);
        BOOST_TEST(sound[0][176] == 1);
        BOOST_TEST(sound[0][352] == feedback);
    }
    Effects effects;
    effects.run({}, warmUp);
    effects.set("Dly1", "Mix", 100);
    effects.set("Dly1", "FeeB", 50);
    const Sound sound = effects.run({0}, 2 * second);
    BOOST_TEST(sound[0][22050] == 1, boost::test_tools::tolerance(0.01f));
    BOOST_TEST(sound[0][44100] == 0.5f, boost::test_tools::tolerance(0.01f));
}

/// A centre or depth that shrinks while the sweep is far out must not lead past the newest sample, to the oldest ones.
BOOST_AUTO_TEST_CASE(of_the_chorus_never_come_from_the_far_end_of_its_lines) {
    Effects effects;
    effects.set("Chrs", "Mix", 100);
    effects.set("Chrs", "Cent", 100);
    effects.set("Chrs", "Dpth", 100);
    effects.set("Chrs", "Sped", 0);
    for (int turn = 0; turn < 8; turn++) {
        effects.set("Chrs", "Cent", 100);
        effects.run({}, second * 3 / 7);
        effects.set("Chrs", "Cent", 0);
        const Sound sound = effects.run({0}, second / 2);
        for (const auto& channel : sound)
            BOOST_TEST(findEcho(channel, 0).frame < 220);
    }
}

BOOST_AUTO_TEST_SUITE_END()
