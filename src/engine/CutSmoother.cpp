/*
 * After a cut, adds a fading offset to each channel so that the first new sample equals the last
 * one heard; offsets and remaining frames carry over from block to block.
 */
#include "engine/CutSmoother.h"

#include <algorithm>
#include <cmath>

void CutSmoother::process(float* const* outputs, int frames) {
    const bool isCut = framesToCut != k_Never && framesToCut < frames;
    const int before = isCut ? framesToCut : frames;
    for (int channel = 0; channel < k_MaxHostChannels; ++channel) {
        float* output = outputs[channel];
        float& distance = distances[channel];
        float& last = lastValues[channel];
        // A buffer shared with channel 0 would otherwise get the glide twice.
        if (!output || (channel > 0 && output == outputs[0])) {
            distance = last = 0;
            continue;
        }
        // Comes first, so that the last value includes an older glide which the cut interrupts.
        glide(output, before, distance, framesLeft);
        if (isCut) {
            if (before > 0)
                last = output[before - 1];
            distance = beginsAnew && last == 0 ? 0 : last - output[before];
            glide(output + before, frames - before, distance, k_GlideFrames);
        }
        last = output[frames - 1];
    }
    // A cut at frame 500 of 512 has used 12 frames and leaves 116.
    framesLeft = std::max(isCut ? k_GlideFrames - (frames - before) : framesLeft - frames, 0);
    if (framesToCut != k_Never)
        framesToCut = isCut ? k_Never : framesToCut - frames;
    hasPlayed = true;
}

void CutSmoother::glide(float* output, int frames, float distance, int framesLeft) {
    if (distance == 0 || !std::isfinite(distance))
        return;
    for (int i = 0; i < std::min(frames, framesLeft); ++i) {
        // The weight is 1 at full rest and 0.5 at half.
        const float rest = static_cast<float>(framesLeft - i) / k_GlideFrames;
        output[i] += distance * rest * rest * (3 - 2 * rest);
    }
}
