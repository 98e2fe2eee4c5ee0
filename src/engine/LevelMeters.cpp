/*
 * Keeps a smoothed level and a decaying peak for each channel from block to block, and reports the
 * largest of each in dB. measure() updates the channels that have buffers and clears the rest.
 * holdPeak() works on the peaks that measure() left, so it belongs after it, and holds their
 * maximum for a while.
 */
#include "engine/LevelMeters.h"

#include "circuit/EngineServices.h"
#include "foundation/MathUtil.h"
#include "foundation/Vector.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr float k_Silence = 0.00001f;
constexpr float k_DBPerOctave = 6.037736f;

float toDB(float level) {
    // The threshold also keeps zero away from the logarithm.
    return level < k_Silence ? k_SilenceDB : k_DBPerOctave * AM_math::fastLog2(level);
}

/// Moves a channel's meters on over a block. Samples that are no numbers count as nothing.
void measureChannel(const float* samples, int frames, float& level, float& peak) {
    constexpr float decay = 0.999f; // of the peak, per frame
    constexpr float decay2 = decay * decay;
    const VF laneWeights(decay2 * decay, decay2, decay, 1);
    const VF noSign(_mm_castsi128_ps(_mm_set1_epi32(0x7FFFFFFF)));
    VF peaks(0, 0, 0, peak), squares(0.f);
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
        const VF values = vf_load(samples + i);
        peaks = vf_max(vf_and(values, noSign), peaks * VF(decay2 * decay2)); // in this order, for NaN
        squares += values * values;
    }
    // The lanes decay by four frames per step but hold samples up to three frames apart; the
    // weights bring them to the same frame.
    peaks *= laneWeights;
    peak = std::max(std::max(peaks[0], peaks[1]), std::max(peaks[2], peaks[3]));
    float sum = squares[0] + squares[1] + squares[2] + squares[3];
    for (; i < frames; ++i) {
        // With NaN the comparison inside std::max is false, so the decayed peak, being the first
        // argument, stays.
        peak = std::max(peak * decay, std::abs(samples[i]));
        sum += samples[i] * samples[i];
    }
    // The fall is per block, whatever its length. A constant RMS of 0.5 adds about 0.087 each time
    // and settles near 0.087 / 0.07 = 1.24.
    level = std::sqrt(sum * 0.03f / frames) + 0.93f * std::max(level, 0.f);
    if (!std::isfinite(level))
        level = 0;
    if (!std::isfinite(peak))
        peak = 0;
}

} // namespace

void LevelMeters::measure(const float* const* buffers, int channels, int frames, float& levelDB, float& peakDB) {
    float largestLevel = 0, largestPeak = 0;
    for (int channel = 0; channel < k_MaxHostChannels; ++channel) {
        const float* samples = channel < channels ? buffers[channel] : nullptr;
        if (!samples) {
            clear(channel);
            continue;
        }
        measureChannel(samples, frames, levels[channel], peaks[channel]);
        largestLevel = std::max(largestLevel, levels[channel]);
        largestPeak = std::max(largestPeak, peaks[channel]);
    }
    levelDB = toDB(largestLevel);
    peakDB = toDB(largestPeak);
}

void LevelMeters::holdPeak(double seconds) {
    constexpr double k_HoldSeconds = 4;
    heldSeconds += seconds;
    // Once the time is up, each call takes off a tenth, until a current peak is higher and starts
    // the wait again.
    if (heldSeconds > k_HoldSeconds && heldPeak > k_Silence)
        heldPeak *= 0.9f;
    const float peak = *std::max_element(std::begin(peaks), std::end(peaks));
    if (peak > heldPeak) {
        heldPeak = peak;
        heldSeconds = 0;
    }
}

void LevelMeters::clear(int channel) {
    // The -1 marks a channel without a buffer; measureChannel() counts it as 0 when one comes
    // back.
    levels[channel] = -1;
    peaks[channel] = 0;
}
