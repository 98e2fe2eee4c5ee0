#pragma once

#include "circuit/ProcessContext.h"
#include "foundation/Vector.h"

#include <algorithm>

/// What may go into a line that feeds back: one bad value would stay in it for ever.
inline VF toLine(VF values) {
    const VF magnitude = vf_and(values, VF(_mm_castsi128_ps(_mm_set1_epi32(0x7FFFFFFF))));
    return vf_and(values, vf_cmpLt(magnitude, VF(1e9f)));
}
inline float toLine(float value) {
    return toLine(VF(value))[0];
}

/// The same, with peaks above 1 bent so that none reaches 2.
inline VF toLimitedLine(VF values) {
    const VF clean = toLine(values);
    const VF magnitude = vf_max(vf_max(clean, vf_zero - clean), vf_one);
    return clean * (vf_two - vf_one / magnitude) / magnitude;
}

/// What an effect does gradually, across its calls.
struct EffectRamps {
    static constexpr float inputStep = 1 / 512.0f; // per frame

    int32_t isRunning; // 0 before the first call
    float mix;         // where the last call ended
    float input;       // what the lines hear of the input

    /// Begins a call, and returns how far the mix moves per frame. Lines that begin in the middle of a sound, as the
    /// effect is switched on, hear it fade in: else the first echo would begin with a step.
    float start(float newMix, int frames, const AM_ModuleEntry& entry) {
        if (!isRunning)
            *this = {1, newMix, entry.getFadeCounter() > 0 ? 0.0f : 1.0f};
        return (newMix - mix) / frames;
    }
};
