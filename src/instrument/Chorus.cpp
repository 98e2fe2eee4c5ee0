/*
 * Mixes each of two channels with an echo read from its own circular line at a moving distance.
 * prepare sizes and clears the lines of each instance; render then carries on from the stored
 * State, working on a copy that it writes back at the end. One offset drives both read points in
 * opposite directions, and once it has passed the depth the channels change roles and it starts
 * again from the other side.
 */
#include "instrument/Chorus.h"

#include "circuit/EngineServices.h"
#include "circuit/ParameterTable.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// clang-format off
using P = AM_Chorus::Parameters;
AM_ParameterRow table[] = {
    // short id, name      member        min  max default
    {"Cent", "Center",   &P::center,     0, 100, 20, k_Knob},
    {"Sped", "Speed",    &P::speed,      0, 100, 50, k_Knob},
    {"Dpth", "Depth",    &P::depth,      0, 100, 50, k_Knob},
    {"FeeB", "Feedback", &P::feedback, -100, 100,  0, k_Knob},
    {"Mix",  "Mix",      &P::mix,        0, 100,  0, k_Knob},
};
// clang-format on

constexpr double secondsForBothLines = 0.4;

/// As set up to 95 %. The rest stays so far below 100 % that echoes end and no offset piles up.
float getFeedback(float percent) {
    constexpr float asSet = 0.95f, most = 0.98f;
    // 100 % gives 0.95 + 0.05 * 0.03 / 0.05 = 0.98, and -100 % gives -0.98.
    const float feedback = percent / 100;
    const float excess = std::fabs(feedback) - asSet;
    return excess > 0 ? std::copysign(asSet + excess * (most - asSet) / (1 - asSet), feedback) : feedback;
}

} // namespace

AM_Chorus::AM_Chorus(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_Bypassable | AM_Type_PerChannel, table, 2, 0, 0);
}

void AM_Chorus::prepare() {
    const double sampleRate = std::max(owner->getProcessContext()->sampleRate, 44100.0);
    // At 44100 Hz this is 17640, so 8816 positions per line or about 200 ms, far more than the
    // 17.5 ms that centre and depth can ask for.
    const int size = static_cast<int>(secondsForBothLines * sampleRate);
    buffers.resize(numInstances);
    for (int instance = 0; instance < numInstances; instance++) {
        buffers[instance].assign(size, 0.0f);
        State& state = *static_cast<State*>(getInstanceState(instance));
        state = {};
        state.lines = buffers[instance].data();
        state.length = size / 2 - 4; // the first position stands once more behind the last one
    }
}

void AM_Chorus::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State state = entry.getState<State>();
    const float sampleRate = context.sampleRateFloat;
    const float center = (p.center / 100 * 7.5f + 2.5f) * sampleRate / 1000; // frames
    // At most three quarters of the centre, which keeps the nearer read point behind the write
    // position.
    const float depth = p.depth / 100 * center * 0.75f;
    const float speed = p.speed / 100;
    // The way from -depth to depth takes 7 * speed * speed + 1 seconds: 1 s at 0, 8 s at 100.
    const float sweep = depth * 2 / ((7 * speed * speed + 1) * sampleRate);
    const float feedback = getFeedback(p.feedback);
    const int frames = numChunks * k_FramesPerChunk;
    const float mixStep = state.ramps.start(p.mix / 100, frames, entry);
    const int distance = static_cast<int>(center);

    // Relative to the centre, one read point stands at offset + fraction and the other at 1 minus
    // that. Negating the offset and mirroring the fraction exchanges these two values, so after
    // the change of roles each line is read on without a jump.
    if (state.offset > depth) {
        state.swapped = !state.swapped;
        state.offset = -state.offset;
        state.fraction = 1 - state.fraction;
    }
    // When depth or centre have become smaller, the offset could lead past the position written last.
    state.offset = std::max(state.offset, -static_cast<int>(depth) - 1);

    const int firstFrame = firstChunk * k_FramesPerChunk;
    float* nearing = state.lines;
    float* leaving = state.lines + state.length + 4;
    const float* in[2] = {context.getBusRow(entry.inputChannel) + firstFrame,
                          context.getBusRow(entry.inputChannel + 1) + firstFrame};
    float* out[2] = {context.getBusRow(entry.outputChannel) + firstFrame,
                     context.getBusRow(entry.outputChannel + 1) + firstFrame};
    // Lines, inputs and outputs are swapped together, so each channel keeps its own line.
    if (state.swapped) {
        std::swap(nearing, leaving);
        std::swap(in[0], in[1]);
        std::swap(out[0], out[1]);
    }
    const auto wrap = [length = state.length](int position) {
        return position >= length ? position - length : position < 0 ? position + length : position;
    };

    for (int frame = 0; frame < frames; frame++) {
        state.fraction += sweep;
        // The sweep is at most 0.015 frames per frame, so one carry is enough.
        if (state.fraction >= 1) {
            state.fraction -= 1;
            state.offset++;
        }
        state.write++;
        const float g = state.fraction;
        const int a = wrap(state.write - distance + state.offset);
        const int b = wrap(state.write - distance - state.offset);
        const float nearEcho = (1 - g) * nearing[a] + g * nearing[a + 1];
        // The weights are mirrored, as this point moves back while the fraction grows.
        const float farEcho = (1 - g) * leaving[b + 1] + g * leaving[b];

        // Both inputs are read before either output is written, so input and output may share
        // their rows.
        const float nearInput = in[0][frame], farInput = in[1][frame];
        nearing[state.write] = toLine(state.ramps.input * nearInput + feedback * nearEcho);
        leaving[state.write] = toLine(state.ramps.input * farInput + feedback * farEcho);
        // Position `length` doubles position 0, so that interpolating from length - 1 finds its
        // neighbour without another wrap.
        if (state.write >= state.length) {
            nearing[0] = nearing[state.write];
            leaving[0] = leaving[state.write];
            state.write = 0;
        }
        state.ramps.input = std::min(state.ramps.input + EffectRamps::inputStep, 1.0f);
        const float mix = state.ramps.mix += mixStep;
        out[0][frame] = nearInput * (1 - mix) + nearEcho * mix;
        out[1][frame] = farInput * (1 - mix) + farEcho * mix;
    }
    // Replaces the sum of many small steps, with its rounding error, by the exact target.
    state.ramps.mix = p.mix / 100;
    entry.getState<State>() = state;
}
