/*
 * Checks the echoes of the chorus and the delay by sending clicks, tones and offsets through a
 * small engine that holds only these effects. A case builds an Effects, turns parameters with set,
 * and calls run or hum, which render in calls of a few chunks and return both channels. getPeak,
 * getLargestBend and findEcho then boil that sound down to a number or a place to compare. One
 * Effects keeps its delay lines and the phase of its tone from call to call, so several cases fill
 * the lines with one call and measure the next.
 */
#include "instrument/Chorus.h"
#include "instrument/Player.h"
#include "instrument/SDelay.h"
#include "support/SmallEngine.h"

#include <functional>
#include <numbers>

namespace {

/// Chorus and delay alone, channels as in the instrument.
struct Effects : SmallEngine {
    // The write head takes a pointer to the delay, so the delay is made first. The modules are
    // placed after start(), by the same full names that they were built with, while the tests use
    // the short part before the colon.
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
        // The frames count from the start of this run, and an empty list gives silence, with which
        // the cases hear what is left in the lines.
        return run(frames, [&](int channel, int frame) {
            return channel == 0 && std::find(clicks.begin(), clicks.end(), frame) != clicks.end() ? 1.0f : 0.0f;
        });
    }
    /// Feeds both channels a tone of 97 Hz, which goes on with the next call.
    Sound hum(int frames, const std::function<void(int call)>& beforeCall = nullptr) {
        // The frame starts at 0 in each run, so hummed, the length of all earlier hums, carries
        // the phase on.
        const auto tone = [this](int, int frame) {
            return static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * 97 / 44100 * (hummed + frame)));
        };
        const Sound sound = run(frames, tone, beforeCall);
        // Takes the real length and not the frames asked for, because run rounds up to whole
        // calls. Adding the frames instead would make the tone jump at the start of the next hum,
        // which never_click would take for a click.
        hummed += static_cast<int>(sound[0].size());
        return sound;
    }
    // Input and output share the first two bus rows: each call writes them, renders, and copies
    // them out. The sound ends with a whole call, so it can be longer than asked for. beforeCall
    // gets the number of the call within this run, from 0.
    Sound run(int frames, const std::function<float(int channel, int frame)>& input,
              const std::function<void(int call)>& beforeCall = nullptr) {
        Sound sound;
        const int callFrames = chunksPerCall * k_FramesPerChunk;
        for (int first = 0; first < frames; first += callFrames) {
            if (beforeCall)
                beforeCall(first / callFrames);
            // The rows still hold the output of the last call, and only the first two get new
            // input below.
            std::fill_n(context.mainBus, 6 * k_FramesPerSubBlock, 0.0f);
            for (int frame = 0; frame < callFrames; frame++)
                for (int channel = 0; channel < 2; channel++)
                    context.getBusRow(channel)[frame] = input(channel, first + frame);
            render(0, chunksPerCall);
            for (int channel = 0; channel < 2; channel++)
                sound[channel].insert(sound[channel].end(), context.getBusRow(channel),
                                      context.getBusRow(channel) + callFrames);
        }
        return sound;
    }

    // Must be at least 1: run advances by this many chunks and would never end with 0.
    int chunksPerCall = 4;

private:
    int hummed = 0;
};

// One sample that is infinite or not a number makes the result infinite for good, so that an upper
// limit fails. std::max alone would drop a NaN, which compares false with everything.
float getPeak(const Sound& sound) {
    float peak = 0;
    for (const auto& channel : sound)
        for (float sample : channel)
            peak = std::isfinite(sample) ? std::max(peak, std::fabs(sample)) : INFINITY;
    return peak;
}

/// How far the sound leaves a straight line within three frames: little for a low tone, all of it for a step.
float getLargestBend(const Sound& sound) {
    // The second difference: a step of height h gives h, a sine about its amplitude times the
    // square of its phase step. For the hum that is 0.5 * (2 * pi * 97 / 44100)^2, or about
    // 0.0001.
    float bend = 0;
    for (const auto& channel : sound)
        for (std::size_t i = 2; i < channel.size(); i++)
            bend = std::max(bend, std::fabs(channel[i] - 2 * channel[i - 1] + channel[i - 2]));
    return bend;
}

struct Echo {
    int frame;
    float height;
};

/// The highest sample from a frame on.
Echo findEcho(const std::vector<float>& channel, int from) {
    // The highest value counts, not the largest magnitude. Of equal samples the first wins, so a
    // silent channel gives the starting frame itself, which must lie within the channel.
    const auto highest = std::max_element(channel.begin() + from, channel.end());
    return {static_cast<int>(highest - channel.begin()), *highest};
}

constexpr int second = 44100;
// When the chorus is measured for the second time
constexpr int later = 17640;

// A mix of 25 leaves 0.75 of the dry click, which beats the echo and is found at frame 0. A beat
// at this tempo has 22050 frames, so 16537 is three quarters of a beat and 58800 two and two
// thirds.
const struct {
    const char* module;
    const char* parameter;
    float value;
    std::vector<std::pair<const char*, float>> context; // of the same module
    // The click waits where the sweep must have moved first. At depth 50, 0.4 seconds at 75 % a
    // second take 30 % off the 441 frames and leave about 309, near the 306 of the table.
    int click, channel;
    // The right channel gets no input, so an echo there has come through the crossfeed: 11025
    // frames in the left line, then 2756 in the right one.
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

// The names of the cases go on from the name of the suite, as in "Echoes repeat with feedback".
BOOST_AUTO_TEST_SUITE(Echoes)

BOOST_AUTO_TEST_CASE(come_when_and_as_loud_as_set) {
    for (const auto& c : cases) {
        Effects effects;
        for (const auto& [parameter, value] : c.context)
            effects.set(c.module, parameter, value);
        effects.set(c.module, c.parameter, c.value);
        // Two seconds after the click leave room for the latest echo of the table, at 58800
        // frames.
        const Sound sound = effects.run({c.click}, c.click + 2 * second);
        keepSound(sound);
        const Echo echo = findEcho(sound[c.channel], c.click);
        BOOST_TEST(std::abs(echo.frame - c.click - c.frame) <= 1,
                   c.module << ':' << c.parameter << '=' << c.value << " after " << echo.frame - c.click);
        // The height may be off by 30 %: a row with 0.7 takes 0.49 to 0.91.
        BOOST_TEST(std::fabs(echo.height - c.height) < 0.3f * c.height,
                   c.module << ':' << c.parameter << '=' << c.value << " height " << echo.height);
    }
}

BOOST_AUTO_TEST_CASE(repeat_with_feedback) {
    for (float feedback : {0.5f, -0.5f}) {
        // Depth 0 holds the delay still, so the second pass ends at exactly twice 176 frames.
        // Negative feedback must turn that second echo upside down.
        Effects effects;
        effects.set("Chrs", "Dpth", 0);
        effects.set("Chrs", "Mix", 100);
        effects.set("Chrs", "FeeB", 100 * feedback);
        const Sound sound = effects.run({0}, 512);
        BOOST_TEST(sound[0][176] == 1);
        BOOST_TEST(sound[0][352] == feedback);
    }
    Effects effects;
    effects.set("Dly1", "Mix", 100);
    effects.set("Dly1", "FeeB", 50);
    // A pass takes one beat here: the click comes back whole after 22050 frames and halved after
    // 44100.
    const Sound sound = effects.run({0}, 2 * second);
    BOOST_TEST(sound[0][22050] == 1, boost::test_tools::tolerance(0.01f));
    BOOST_TEST(sound[0][44100] == 0.5f, boost::test_tools::tolerance(0.01f));
}

BOOST_AUTO_TEST_CASE(wander_from_side_to_side) {
    Effects effects;
    effects.set("Dly1", "Mix", 100);
    effects.set("Dly1", "CrsB", 50);
    // With half crossfed, each pass halves the click and sends it to the other side: left 1, right
    // 0.5, left 0.25, a beat apart. The side whose turn it isn't must be silent.
    const Sound sound = effects.run({0}, 2 * second);
    for (const auto& [frame, left, right] :
         {std::tuple{22050, 1.0f, 0.0f}, {44100, 0.0f, 0.5f}, {66150, 0.25f, 0.0f}}) {
        BOOST_TEST(std::fabs(sound[0][frame] - left) < 0.02f, frame << " left " << sound[0][frame]);
        BOOST_TEST(std::fabs(sound[1][frame] - right) < 0.02f, frame << " right " << sound[1][frame]);
    }
}

BOOST_AUTO_TEST_CASE(are_gone_after_a_reset) {
    for (const char* module : {"Chrs", "Dly1"}) {
        Effects effects;
        effects.set(module, "Mix", 100);
        // This second only fills the lines, as the delay takes half a second to give the tone
        // back. The check on the next one makes sure that there is sound for the reset to remove.
        effects.hum(second);
        BOOST_TEST(getPeak(effects.hum(second)) > 0.1f);
        effects.root.prepareAll();
        BOOST_TEST(getPeak(effects.run({}, second)) == 0, module);
    }
}

BOOST_AUTO_TEST_CASE(of_the_chorus_end_with_every_setting) {
    for (float feedback : {-100.0f, 95.0f, 100.0f})
        for (float center : {0.0f, 100.0f})
            for (float depth : {0.0f, 100.0f}) {
                Effects effects;
                effects.set("Chrs", "Mix", 100);
                effects.set("Chrs", "FeeB", feedback);
                effects.set("Chrs", "Cent", center);
                effects.set("Chrs", "Dpth", depth);
                effects.run(second, [](int, int) { return 0.1f; }); // an offset
                // Even a feedback of 100 or -100 % must have died away after these twelve seconds.
                effects.run({}, 12 * second);
                BOOST_TEST(getPeak(effects.run({}, 64)) < 1e-5f, feedback << ' ' << center << ' ' << depth);
            }
}

BOOST_AUTO_TEST_CASE(of_the_delay_stay_near_full_scale) {
    for (float crossfeed : {0.0f, 100.0f})
        for (bool isHum : {false, true}) {
            Effects effects;
            effects.set("Dly1", "Mix", 100);
            effects.set("Dly1", "FeeB", 100);
            effects.set("Dly1", "CrsB", crossfeed);
            effects.set("Dly1", "SncL", 3);
            isHum ? effects.hum(20 * second) : effects.run({0, 1000}, 20 * second);
            // Without input, what circulates must neither have grown out of bounds nor have faded
            // away, hence the two limits.
            const Sound sound = effects.run({}, 3 * second);
            BOOST_TEST(getPeak(sound) < 1.5f);
            BOOST_TEST(getPeak(sound) > 0.3f);
        }
}

BOOST_AUTO_TEST_CASE(leave_the_dry_sound_whole_when_switched_off) {
    for (const char* module : {"Chrs", "Dly1"}) {
        Effects effects;
        effects.set(module, "Mix", 100);
        effects.set("main", (std::string("#") + module).c_str(), 0);
        // This second isn't measured, so that the switching is over. The tone has an amplitude of
        // 0.5, which must come out unchanged.
        effects.hum(second);
        BOOST_TEST(getPeak(effects.hum(second)) == 0.5f, boost::test_tools::tolerance(0.001f));
    }
}

/// While a low tone sounds, whatever is turned or switched.
BOOST_AUTO_TEST_CASE(never_click) {
    const struct {
        const char* name;
        const char* module;
        // Sets what holds from this call on. The mixes climb by 2 a call and reach 100 at call 50,
        // the tempo ramp ends at 170 with call 500, and the switches flip at call 100.
        void (*act)(Effects& effects, int call);
    } cases[] = {
        {"nothing", "Dly1", [](Effects&, int) {}},
        {"chorus mix", "Chrs", [](Effects& e, int call) { e.set("Chrs", "Mix", std::min(2.0f * call, 100.0f)); }},
        {"delay mix", "Dly1", [](Effects& e, int call) { e.set("Dly1", "Mix", std::min(2.0f * call, 100.0f)); }},
        {"tempo", "Dly1", [](Effects& e, int call) { e.context.tempo = call < 100 ? 120 : 97; }},
        {"tempo ramp", "Dly1", [](Effects& e, int call) { e.context.tempo = 120 + 0.1 * std::min(call, 500); }},
        {"sync", "Dly1", [](Effects& e, int call) { e.set("Dly1", "SncL", call < 100 ? 4 : 3); }},
        {"chorus on", "Chrs", [](Effects& e, int call) { e.set("main", "#Chrs", call >= 100); }},
        {"delay on", "Dly1", [](Effects& e, int call) { e.set("main", "#Dly1", call >= 100); }},
        {"delay off", "Dly1", [](Effects& e, int call) { e.set("main", "#Dly1", call < 100); }},
    };
    // Call 100 begins after 400 chunks or after 300, so the same change meets the tone at another
    // place.
    for (const int chunks : {4, 3}) {
        for (const auto& [name, module, act] : cases) {
            Effects effects;
            effects.chunksPerCall = chunks;
            effects.set("Chrs", "Dpth", 0);
            effects.set(module, "Mix", 100);
            // The choice rests on the name: a new case whose name ends like this also gets its
            // first state set ahead of the hum.
            if (std::string(name).ends_with("on"))
                act(effects, 0);
            // Holds the state of call 0 while the lines fill. The measured hum goes on in phase,
            // so no jump comes from the input.
            effects.hum(2 * second, [&, act = act](int) { act(effects, 0); });
            const Sound sound = effects.hum(2 * second, [&, act = act](int call) { act(effects, call); });
            keepSound(sound);
            // About 20 times the bend of the tone itself, and still far below its height of 0.5.
            BOOST_TEST(getLargestBend(sound) < 0.002f,
                       name << ": " << getLargestBend(sound) << ", calls of " << chunks);
        }
    }
}

/// A centre or depth that shrinks while the sweep is far out must not lead past the newest sample, to the oldest ones.
BOOST_AUTO_TEST_CASE(of_the_chorus_never_come_from_the_far_end_of_its_lines) {
    Effects effects;
    effects.set("Chrs", "Mix", 100);
    effects.set("Chrs", "Cent", 100);
    effects.set("Chrs", "Dpth", 100);
    effects.set("Chrs", "Sped", 0);
    // One engine serves all turns, so the sweep runs on, and the centre drops at other points of
    // it.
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
