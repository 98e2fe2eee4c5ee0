/*
 * Renders the instrument without a host and measures what comes out. Player takes the host's part:
 * it writes rate, tempo and output pointers into the engine's process context, calls process block
 * by block and moves the transport on. The Sound it returns can be kept as a file or, one channel
 * at a time, handed to Spectrum. Time passes only inside render, so settings and notes take their
 * place in the sound by being given between two render calls.
 */
#pragma once

#include "circuit/HostTransport.h"
#include "foundation/RealFFT.h"
#include "foundation/Vector.h"
#include "host/WavFile.h"
#include "instrument/Quillane.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <array>
#include <cmath>
#include <sstream>
#include <string>
#include <vector>

/// What was rendered, left and right.
using Sound = std::array<std::vector<float>, 2>;

/// With QUILLANE_LISTEN=<folder> sounds end up there as files, to be listened to.
inline void keepSound(const Sound& sound, int sampleRate = 44100) {
    const char* folder = std::getenv("QUILLANE_LISTEN");
    if (!folder)
        return;
    // One counter for the whole program, so that several sounds from one test case get different
    // file names.
    static int count = 0;
    const auto& name = boost::unit_test::framework::current_test_case().p_name.get();
    WavFile file(std::string(folder) + "/" + name + "-" + std::to_string(++count) + ".wav", 2, sampleRate);
    file.write({sound[0].data(), sound[1].data()}, static_cast<int>(sound[0].size()));
    file.finish();
}

/// The instrument in a folder of its own, played as a host plays it.
class Player {
public:
    Player() {
        engine.init();
        setSampleRate(44100);
    }

    // The fields hold one rate in several forms and must agree. With reset false the rate changes
    // without the engine being reset.
    void setSampleRate(double rate, bool reset = true) {
        AM_ProcessContext& context = *engine.getProcessContext();
        context.sampleRate = rate;
        context.sampleRateFloat = static_cast<float>(rate);
        context.secondsPerFrame = 1 / rate;
        context.secondsPerFrameFloat = static_cast<float>(1 / rate);
        context.sampleRateInteger = static_cast<int64_t>(rate);
        if (reset)
            engine.reset();
    }

    /// "OSC1:Tune=12 VCF0:Cut=60"
    void set(const std::string& settings) {
        std::istringstream stream(settings);
        // The example above gives OSC1, Tune and 12, then VCF0, Cut and 60. A value ends at white
        // space, and the loop ends when a read fails.
        for (std::string module, parameter, value;
             std::getline(stream >> std::ws, module, ':') && std::getline(stream, parameter, '=') && stream >> value;) {
            const int index = engine.getParameterIndex(module.c_str(), parameter.c_str());
            // A misspelt name would otherwise go on as a negative index.
            BOOST_REQUIRE_MESSAGE(index >= 0, module << ':' << parameter);
            engine.setParameterValue(index, std::stof(value), false);
        }
    }
    float get(const char* module, const char* parameter) {
        return engine.getParameterValue(engine.getParameterIndex(module, parameter), false);
    }

    void play(int key, int velocity = 127) { engine.handleMidiEvent(AM_Midi_Note, 0, key, velocity, 0); }
    void release(int key) { play(key, 0); }

    Sound render(double seconds) {
        constexpr int block = 64;
        AM_ProcessContext& context = *engine.getProcessContext();
        // Rounded to whole blocks: 0.1 s at 44100 Hz is 68.9 blocks, so 69 are rendered, 4416
        // frames.
        const int blocks = static_cast<int>(std::lround(seconds * context.sampleRate / block));
        Sound sound;
        for (auto& channel : sound)
            channel.resize(blocks * block);
        for (int i = 0; i < blocks; i++) {
            updateTransport(context, transport);
            context.tempo = transport.tempo; // also one that no host should give
            for (int channel = 0; channel < 2; channel++)
                context.outputs[channel] = sound[channel].data() + i * block;
            context.numFrames = block;
            engine.process();
            transport.quarter += block / context.sampleRate * transport.tempo / 60;
            // In quarters: 4/4 gives 4, 6/8 gives 3.
            const double barLength = transport.numerator * 4.0 / transport.denominator;
            transport.barStart = std::floor(transport.quarter / barLength) * barLength;
        }
        return sound;
    }

    AM_HostTransport transport;

private:
    // Declared before the engine, so it is there when the engine is constructed and outlives it.
    Sandbox sandbox;

public:
    Quillane_AudioMan engine{k_QuillaneCode};
};

/// Levels of a stretch of sound by frequency, in dB.
class Spectrum {
public:
    Spectrum(const float* samples, int length, double sampleRate) : binsPerHertz(length / sampleRate) {
        std::vector<float> signal(length), packed(length);
        for (int i = 0; i < length; i++)
            signal[i] =
                static_cast<float>(samples[i] * AM_math::window_blackmann_harris(static_cast<double>(i) / length));
        AM_RealFFT(length).forward(packed.data(), signal.data());
        // A constant offset is left out by giving bin 0 the same floor that the 1e-10 below sets
        // for silence, -200 dB.
        levels.push_back(-200);
        for (int i = 1; i < length / 2; i++)
            levels.push_back(20 * std::log10(std::hypot(packed[i], packed[length / 2 + i]) / length + 1e-10));
    }

    double getStrongestHertz() const {
        return findPeak(std::max_element(levels.begin(), levels.end()) - levels.begin()).bin / binsPerHertz;
    }
    /// Of the peak at or very near a frequency.
    double getLevel(double hertz) const {
        // Searches three bins to either side. The frequency must lie at least four bins above 0,
        // as findPeak also reads a neighbour.
        const auto near = levels.begin() + std::lround(hertz * binsPerHertz);
        return findPeak(std::max_element(near - 3, near + 4) - levels.begin()).level;
    }

    std::vector<double> levels; // by bin

private:
    struct Peak {
        double bin, level;
    };
    /// The top of a parabola through the highest bin and its neighbours.
    Peak findPeak(long bin) const {
        // Levels of -10, -4 and -6 give slope 2 and bend -8: the top lies 0.25 bins higher, at
        // -3.75 dB.
        const double slope = (levels[bin + 1] - levels[bin - 1]) / 2;
        const double bend = levels[bin - 1] - 2 * levels[bin] + levels[bin + 1];
        return {bin - slope / bend, levels[bin] - slope * slope / (2 * bend)};
    }

    double binsPerHertz;
};
