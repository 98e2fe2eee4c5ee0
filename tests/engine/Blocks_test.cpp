/*
 * Tests what the engine does with blocks of audio: delay, gain, meters, bypass and the transport.
 * The module in the test engine turns the signal upside down and records events and bars, which
 * makes its work visible from outside. For the delay tests, a Stream sends one long signal through
 * in blocks and then compares the whole output with the input. The transport tests set the host's
 * position before a block and look at the bars or the context afterwards.
 */
#include "circuit/HostTransport.h"
#include "engine/TestEngine.h"

#include <boost/test/unit_test.hpp>

#include <random>

namespace {

/// A long signal per channel that passes through an engine in blocks.
struct Stream {
    Stream(int channels, int frames) : input(channels), output(channels) {
        // A fixed seed, so that a failure can be repeated.
        std::minstd_rand random(1);
        for (int i = 0; i < channels; ++i) {
            input[i].resize(frames);
            // 9 lies outside the signal's range of -1 to 1, so a frame that the engine leaves
            // unwritten is noticed.
            output[i].assign(frames, 9.f);
            for (float& sample : input[i])
                sample = std::uniform_real_distribution<float>(-1, 1)(random);
        }
    }
    /// With inPlace, the host gives one buffer for input and output.
    void pass(TestEngine& engine, int frames, bool inPlace) {
        std::vector<float*> in, out;
        for (size_t i = 0; i < input.size(); ++i) {
            // The engine overwrites its own input in this case, so the signal is copied first and
            // the original stays intact for check().
            if (inPlace)
                std::copy_n(&input[i][position], frames, &output[i][position]);
            in.push_back(inPlace ? &output[i][position] : &input[i][position]);
            out.push_back(&output[i][position]);
        }
        engine.render(frames, in.data(), out.data());
        position += frames;
    }
    /// From that frame on the output is the input upside down, that much later.
    void check(int from, int delay) const {
        // The comparison is exact. With a delay of 16, frame 20 must be the negative of input
        // frame 4, and frames 0 to 15 must be zero.
        for (size_t channel = 0; channel < input.size(); ++channel)
            for (int i = from; i < position; ++i)
                BOOST_REQUIRE_MESSAGE(output[channel][i] == (i < delay ? 0 : -input[channel][i - delay]),
                                      "channel " << channel << " frame " << i);
    }
    std::vector<std::vector<float>> input, output;
    int position = 0;
};

} // namespace

BOOST_AUTO_TEST_CASE(with_the_latency_buffer_the_output_is_16_frames_late_whatever_the_lengths) {
    std::minstd_rand random(2);
    for (int channels : {2, 4}) {
        for (int largest : {1, 15, 16, 64, 100, 700}) {
            for (bool inPlace : {false, true}) {
                TestEngine engine(channels, true);
                // With this layout the four channels are processed too, so the same check holds
                // for both channel counts.
                engine.getProcessContext()->channelLayout = 1;
                engine.getProcessContext()->surroundOptions = 0;
                Stream stream(channels, 20000);
                // Stops as soon as the largest possible block might no longer fit into the signal.
                while (stream.position + largest <= 20000)
                    stream.pass(engine, std::uniform_int_distribution(0, largest)(random), inPlace);
                stream.check(0, 16);
            }
        }
    }
}

BOOST_AUTO_TEST_CASE(without_it_whole_chunks_pass_at_once_until_another_block_switches_it_on) {
    for (int channels : {2, 4}) {
        TestEngine engine(channels);
        engine.getProcessContext()->channelLayout = 1;
        Stream stream(channels, 4000);
        // These lengths are multiples of 16, zero included, and pass without delay.
        for (int frames : {64, 0, 16, 512, 80})
            stream.pass(engine, frames, false);
        stream.check(0, 0);
        BOOST_TEST(engine.getAudioPreference(k_Pref_BaseLatencyBuffer) == 0);

        const int firstOther = stream.position;
        // 100 is 6 * 16 + 4, and the 4 frames left over need the latency buffer. It then stays on,
        // even for the blocks of 64 that follow.
        for (int frames : {100, 64, 64, 1, 512})
            stream.pass(engine, frames, false);
        // The first 16 frames after the switch are left out, as they are the gap that the new
        // delay makes.
        stream.check(firstOther + 16, 16);
        BOOST_TEST(engine.getAudioPreference(k_Pref_BaseLatencyBuffer) == 1);
        BOOST_TEST(engine.getPluginDescription()->latencySamples == 16);
    }
}

BOOST_AUTO_TEST_CASE(one_output_gets_both_channels_at_half_gain) {
    for (bool latencyBuffer : {true, false}) {
        for (bool sameBuffer : {false, true}) {
            TestEngine engine(2, latencyBuffer);
            std::vector<float> left(96, 0.5f), right(96, 0.25f), output(96);
            float* inputs[] = {left.data(), right.data()};
            // A host can ask for a single output in two ways: with no second buffer, or with the
            // same one twice.
            float* outputs[] = {output.data(), sameBuffer ? output.data() : nullptr};
            engine.render(96, inputs, outputs); // the gain moves to its half
            engine.render(96, inputs, outputs);
            // The mean of 0.5 and 0.25 is 0.375, and the module turns the sign.
            BOOST_TEST(output[95] == -0.375f, boost::test_tools::tolerance(1e-5f));
        }
    }
}

BOOST_AUTO_TEST_CASE(a_changed_output_level_glides_with_blocks_of_any_length) {
    for (int frames : {1, 5, 64, 1000}) {
        TestEngine engine(2, true);
        std::vector<float> input(1000, -1.f), output(1000), right(1000);
        float* buffers[] = {input.data(), input.data()};
        float* outputs[] = {output.data(), right.data()};
        // At least 2000 frames pass first, so that the output has settled at 1 before the level
        // changes.
        for (int i = 0; i < 2000; i += frames)
            engine.render(frames, buffers, outputs);
        engine.setParameterValue(engine.getParameterIndex("main", "CcOp"), 150, false);
        float last = 1;
        for (int i = 0; i < 10000; i += frames) {
            engine.render(frames, buffers, outputs);
            // The level may only rise from 1 towards 1.5. A drop between blocks would mean that
            // the glide starts again or jumps back, and the next check excludes overshooting.
            BOOST_REQUIRE(output[0] >= last - 1e-5f);
            BOOST_REQUIRE(output[0] < 1.5001f);
            last = output[0];
        }
        BOOST_TEST(last == 1.5f, boost::test_tools::tolerance(1e-5f));
    }
}

BOOST_AUTO_TEST_CASE(bad_samples_become_silence_and_leave_the_meters_alone) {
    TestEngine engine(2, false);
    std::vector<float> input(64, std::numeric_limits<float>::quiet_NaN()), output(64);
    input[1] = std::numeric_limits<float>::infinity();
    float* inputs[] = {input.data(), input.data()};
    std::vector<float> right(64);
    float* outputs[] = {output.data(), right.data()};
    engine.render(64, inputs, outputs);
    // Both NaN and infinity have to come out as zero.
    BOOST_TEST(output == std::vector<float>(64));
    std::fill(input.begin(), input.end(), 0.5f);
    for (int i = 0; i < 100; ++i)
        engine.render(64, inputs, outputs);
    // 0.5 is about -6.02 dB. If a NaN had entered a running level, later good samples couldn't
    // bring it back to a number.
    BOOST_TEST(engine.getMeters().inputPeakDB == -6, boost::test_tools::tolerance(0.02f));
    BOOST_TEST(engine.getMeters().outputLevelDB > 0);
    // Turning the signal upside down doesn't change its level.
    BOOST_TEST(engine.getInputMeterLevel(1) == engine.getOutputMeterLevel(1));
    BOOST_TEST(engine.getInputMeterLevel(2) == -1);
}

BOOST_AUTO_TEST_CASE(the_output_s_peak_is_held_for_four_seconds) {
    LevelMeters meters;
    // Only the first sample is 0.5 and the other 63 are zero, so a mean would be far below the 0.4
    // expected for the peak.
    float loud[64] = {0.5f}, silence[64] = {}, level, peak;
    const auto pass = [&](const float* samples, double seconds) {
        meters.measure(&samples, 1, 64, level, peak);
        meters.holdPeak(seconds);
        return meters.getHeldPeak();
    };
    const float held = pass(loud, 1);
    BOOST_TEST(held > 0.4f);
    BOOST_TEST(pass(silence, 3.9) == held);
    // 3.9 + 0.2 = 4.1 seconds have passed since the loud block, so the hold is over and the value
    // drops to nine tenths.
    BOOST_TEST(pass(silence, 0.2) == held * 0.9f);
    BOOST_TEST(pass(loud, 1) == held);
}

BOOST_AUTO_TEST_CASE(channels_that_pass_by_are_16_frames_late) {
    TestEngine engine(4, true);
    engine.getProcessContext()->channelLayout = 3; // stereo 3+4
    Stream stream(4, 4000);
    for (int frames : {100, 64, 7, 500})
        stream.pass(engine, frames, true);
    for (int i = 16; i < stream.position; ++i) {
        // The first pair isn't processed in this layout and keeps its sign, while the second pair
        // is turned. Both must be equally late, or they would drift apart.
        BOOST_REQUIRE_MESSAGE(stream.output[0][i] == stream.input[0][i - 16], i);
        BOOST_REQUIRE(stream.output[1][i] == stream.input[1][i - 16]);
        BOOST_REQUIRE(stream.output[2][i] == -stream.input[2][i - 16]);
        BOOST_REQUIRE(stream.output[3][i] == -stream.input[3][i - 16]);
    }
}

BOOST_AUTO_TEST_CASE(a_bypassed_engine_is_silent_and_lets_no_note_hang) {
    TestEngine engine;
    engine.handleMidiEvent(AM_Midi_Note, 0, 60, 100, 0);
    engine.render(64);
    engine.setBypass(true);
    // The note is released during the bypass, when the module doesn't get the event.
    engine.handleMidiEvent(AM_Midi_Note, 0, 60, 0, 0);
    // Filled with ones, so that the check shows silence that was written and not a buffer left
    // alone.
    std::fill(engine.rendered[0].begin(), engine.rendered[0].end(), 1.f);
    engine.render(64);
    engine.render(64);
    BOOST_TEST(engine.rendered[0] == std::vector<float>(64));
    engine.setBypass(false);
    engine.render(64);
    // The note and one message that ends all notes. The release from the bypass isn't passed on.
    BOOST_REQUIRE(engine.module->events.size() == 2u);
    BOOST_TEST(engine.module->events[1].type == AM_Midi_AllNotesOff);
}

BOOST_AUTO_TEST_CASE(the_bypass_delays_keep_the_latency) {
    TestEngine engine(2, true);
    engine.createBypassDelays();
    std::vector<float> ramp(100), output(100);
    // Each sample is its own frame number, so an output value tells which frame it came from.
    for (int i = 0; i < 100; ++i)
        ramp[i] = i;
    AM_ProcessContext& context = *engine.getProcessContext();
    context.inputs[0] = ramp.data();
    context.outputs[0] = output.data();
    context.numFrames = 100;
    // Fills the delays from the block without processing it. The 83 at the start of the output
    // therefore comes from this first pass, and the 82 at its end from the second.
    engine.feedBypassDelays();
    engine.processBypassDelays();
    BOOST_TEST(output[0] == 83);
    BOOST_TEST(output[99] == 82);
}

/// In a loop of 4 bars, and in a song whose host rounds its positions.
BOOST_AUTO_TEST_CASE(each_bar_begins_once) {
    for (double sampleRate : {44100.0, 48000.0})
        for (int frames : {48, 100, 512, 1024})
            for (double tempo : {61.0, 120.0, 128.0, 133.3})
                for (bool isRounded : {false, true}) {
                    TestEngine engine(2, true);
                    AM_ProcessContext& context = *engine.getProcessContext();
                    context.sampleRate = sampleRate;
                    context.secondsPerFrame = 1 / sampleRate;
                    for (int64_t frame = 0; engine.module->bars.size() < 12; frame += frames) {
                        const double quarter = frame / sampleRate * tempo / 60;
                        AM_HostTransport transport{tempo};
                        // Either rounded to 1/1920 of a quarter, or back to 0 after 16 quarters.
                        // Rounding can put a block slightly before or after the end of the last
                        // one, where a bar could be lost or doubled.
                        transport.quarter = isRounded ? std::round(quarter * 1920) / 1920 : std::fmod(quarter, 16);
                        transport.barStart = std::floor(transport.quarter / 4) * 4;
                        updateTransport(context, transport);
                        engine.render(frames);
                        // Twelve bars of 4 quarters end at 48. If a bar were missed, the loop
                        // would go on past that and fail here.
                        BOOST_REQUIRE(quarter < 48);
                    }
                    // Compared modulo 4, because the loop starts again at bar 0 while the song
                    // counts on. A doubled or missing bar would shift the rest.
                    for (int i = 0; i < 12; i++)
                        BOOST_TEST(engine.module->bars[i] % 4 == i % 4, sampleRate << ' ' << frames << ' ' << tempo);
                }
}

/// Whatever the last blocks have left in the latency buffer, and in hosts whose position lags behind or stands.
BOOST_AUTO_TEST_CASE(a_song_begins_with_a_bar) {
    // Leaves from 0 to a chunk less one frame in the buffer, so the song starts at each possible
    // offset.
    for (int waiting = 0; waiting < k_FramesPerChunk; waiting++)
        for (int frames : {8, 64, 512}) {
            TestEngine engine(2, true);
            AM_ProcessContext& context = *engine.getProcessContext();
            const auto play = [&](double quarter, bool isPlaying, int length) {
                updateTransport(context, {120, 4, 4, quarter, std::floor(quarter / 4) * 4, isPlaying});
                engine.render(length);
            };
            // The 1000 frames cross quarter 100, where bar 25 begins. Bar 2 must still be reported
            // afterwards, although its number is smaller.
            play(99.99, true, 1000); // a bar far behind the next ones
            play(7, false, 1000);
            if (waiting)
                play(7, false, waiting);
            engine.module->bars.clear();
            // At 120 beats a minute a quarter lasts 22050 frames, so about 4000 frames contain no
            // second bar.
            for (int block = 0; block * frames < 4000; block++)
                play(8 + block * frames / 22050.0, true, frames);
            BOOST_TEST((engine.module->bars == std::vector{2}), waiting << " frames wait, blocks of " << frames);

            engine.module->bars.clear();
            // The position is the same for each block. Bar 4, at quarter 16, must begin once and
            // not with every block.
            for (int block = 0; block * frames < 4000; block++)
                play(16, true, frames);
            BOOST_TEST((engine.module->bars == std::vector{4}), "a position that stands, blocks of " << frames);
        }
}

BOOST_AUTO_TEST_CASE(the_transport_moves_with_the_rendered_frames) {
    TestEngine engine;
    AM_ProcessContext& context = *engine.getProcessContext();
    context.tempo = 60;
    context.sampleRate = 64 * 64; // 64 sub-blocks a second, which is a quarter note
    context.secondsPerFrame = 1 / context.sampleRate;
    context.songPosition = 4;
    engine.render(64);
    // 64 of 4096 frames a second are 1/64 of a quarter at this tempo: 4 + 0.015625.
    BOOST_TEST(context.songPosition == 4.015625);
    BOOST_TEST(context.swingPhase == 0.5);
    BOOST_TEST(context.offBeat == 1);

    // The phase is the distance from the grid's start divided by the length of a pair, without the
    // whole pairs. The shaped values fit phase - amount / 100 * phase * (1 - phase): for phase
    // 0.75 and amount 1 that is 0.75 - 0.01 * 0.1875 = 0.748125. With origin 1 and position 2, the
    // phase is (2 - 1) / 2 = 0.5.
    const struct {
        int base;
        float amount;
        double position, origin; // at the sub-block's end; origin -1: not in step with it
        double phase, shaped;
    } cases[] = {{4, 50, 1, -1, 0.5, 0.375},      // quarters: a pair lasts two
                 {4, 100, 1, -1, 0.5, 0.25},      //
                 {4, 1, 1.5, -1, 0.75, 0.748125}, //
                 {4, 50, 2, 1, 0.5, 0.375},       // the grid starts at the origin
                 {4, 50, 1, 1e12, 0.5, 0.375},    // and goes back before the position, however far
                 {23, 100, 32, -1, 0.5, 0.25}};   // 8/1: a pair lasts 64
    for (const auto& test : cases) {
        context.swingBase = test.base;
        context.swingAmount = test.amount;
        context.swingSync = test.origin >= 0;
        context.swingOrigin = test.origin;
        // Rendering 64 frames moves the position by 1/64, so the block ends where the row says.
        context.songPosition = test.position - 1 / 64.0;
        context.swungPosition = 0;
        engine.render(64);
        BOOST_TEST(context.swingPhase == test.phase, boost::test_tools::tolerance(1e-3));
        BOOST_TEST(context.swingShapedPhase == test.shaped, boost::test_tools::tolerance(1e-3));
        BOOST_TEST(context.offBeat == (test.shaped > 0.5));
        const double pair = context.swungPosition;
        // An unshaped step is 1/64, about 0.0156. The swung position must go forward by a similar
        // amount, neither standing still nor jumping to another pair.
        engine.render(64); // the host goes on without a jump
        BOOST_TEST(context.swungPosition > pair);
        BOOST_TEST(context.swungPosition < pair + 0.02);
    }
}
