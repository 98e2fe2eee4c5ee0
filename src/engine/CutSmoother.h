#pragma once

#include "circuit/ProcessContext.h"

#include <algorithm>
#include <cmath>

/// Where the engine's sound breaks off, the output glides on from its last value: a step would click.
class CutSmoother {
public:
    /// The next block doesn't go on where the last one ended.
    void cut() { isCut = true; }
    /// Nor does the host: nothing of what it heard before belongs in front of the new sound.
    void restart() { *this = {}; }

    void process(float* const* outputs, int frames) {
        if (isCut)
            framesLeft = k_GlideFrames;
        const int gliding = std::min(frames, framesLeft);
        for (int channel = 0; channel < k_MaxHostChannels; ++channel) {
            float* output = outputs[channel];
            if (!output || (channel > 0 && output == outputs[0])) {
                lastValues[channel] = distances[channel] = 0;
                continue;
            }
            if (isCut) // after silence, sound may begin as it likes
                distances[channel] = lastValues[channel] == 0 ? 0 : lastValues[channel] - output[0];
            if (distances[channel] != 0 && std::isfinite(distances[channel])) {
                for (int i = 0; i < gliding; ++i) {
                    const float rest = static_cast<float>(framesLeft - i) / k_GlideFrames;
                    output[i] += distances[channel] * rest * rest * (3 - 2 * rest);
                }
            }
            lastValues[channel] = output[frames - 1];
        }
        framesLeft -= gliding;
        isCut = false;
    }

private:
    static constexpr int k_GlideFrames = 128;

    float lastValues[k_MaxHostChannels] = {};
    float distances[k_MaxHostChannels] = {}; // from the new sound to the old one's last value
    int framesLeft = 0;
    bool isCut = false;
};
