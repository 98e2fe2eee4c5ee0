/*
 * Drives a PluginHost as a test needs it: reads all parameters as values or texts, sets them all
 * from a seed, and renders blocks while it checks the samples. Lists taken before and after an
 * action can be compared directly.
 */
#pragma once

#include "host/PluginHost.h"

#include <boost/test/unit_test.hpp>
#include <cmath>
#include <limits>
#include <random>
#include <string>
#include <vector>

// What tests of any plug-in interface do with a loaded plug-in.

constexpr float notANumber = std::numeric_limits<float>::quiet_NaN();
const MidiMessage noteOn{0, {0x90, 60, 100}}, noteOff{0, {0x80, 60, 0}};

inline std::vector<float> getParameters(PluginHost& host) {
    std::vector<float> values;
    for (int i = 0; i < host.getNumParameters(); ++i)
        values.push_back(host.getParameter(i));
    return values;
}

inline std::vector<std::string> getParameterTexts(PluginHost& host) {
    std::vector<std::string> texts;
    for (int i = 0; i < host.getNumParameters(); ++i)
        texts.push_back(host.getParameterText(i));
    return texts;
}

inline void setRandomParameters(PluginHost& host, unsigned seed) {
    // mt19937 gives the same sequence for the same seed on every platform, so a setting can be
    // repeated. Values are steps of 0.001: 250 becomes 0.25.
    std::mt19937 random(seed);
    for (int i = 0; i < host.getNumParameters(); ++i)
        host.setParameter(i, float(random() % 1001) / 1000);
}

/// The loudest sample of the next blocks, which all have to be numbers.
inline float renderPeak(PluginHost& host, int blocks, std::vector<MidiMessage> messages = {}) {
    float peak = 0;
    for (int block = 0; block < blocks; ++block) {
        host.render(host.getBlockSize(), messages);
        // Only the first block gets the messages, or a note would start again in each one.
        messages.clear();
        for (int channel = 0; channel < host.getNumOutputs(); ++channel)
            for (int i = 0; i < host.getBlockSize(); ++i) {
                const float sample = host.getOutput(channel)[i];
                // Must come before std::max, which keeps the old peak when the sample is a NaN and
                // would hide it.
                BOOST_REQUIRE(std::isfinite(sample));
                peak = std::max(peak, std::abs(sample));
            }
    }
    return peak;
}
