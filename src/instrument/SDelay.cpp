/*
 * Delays two channels with a pair of modules that share one buffer and one State. AM_SDelay reads
 * the delayed sound from both lines and crossfades when a delay time changes; AM_SDelayWriteHead
 * then stores input, feedback and crossfeed in the lines and mixes dry and delayed sound. The read
 * has to come first in each call: it leaves the share for the writer, and it measures its distance
 * from a write position that the writer then moves on.
 */
#include "instrument/SDelay.h"

#include "circuit/EngineServices.h"
#include "circuit/ParameterTable.h"
#include "instrument/OnePole.h"
#include "model/NoteRates.h"

#include <algorithm>
#include <cmath>

namespace {

// clang-format off
using P = AM_SDelay::Parameters;
AM_ParameterRow table[] = {
    // short id, name        member      min  max default
    {"SncL", "Sync Left",  &P::syncLeft,  0,  16, 4, k_Choice},
    {"SncR", "Sync Right", &P::syncRight, 0,  16, 4, k_Choice},
    {"FeeB", "Feedback",   &P::feedback,  0, 100, 0, k_Knob},
    {"CrsB", "Crossfeed",  &P::crossfeed, 0, 100, 0, k_Knob},
    {"Mix",  "Mix",        &P::mix,       0, 100, 0, k_Knob},
    AM_ParameterRow("LED", "LED", &P::led, 0, 10, 0).asMeter(),
};
// clang-format on

constexpr int lineSeconds = 3;
constexpr int maxWriteHeads = 16;

constexpr int readFadeFrames = 1024;

/// Frames between writing and reading; as long as the line allows when the tempo asks for more, or for nonsense.
int getDelay(int sync, int lineLength, const AM_ProcessContext& context) {
    const int longest = lineLength - k_FramesPerSubBlock;
    // At 44100, tempo 120 and a rate of 1 make 22050 frames.
    const double frames =
        context.sampleRate * 60 / (k_NoteRates[std::clamp(sync, 0, k_NumShortNoteRates - 1)] * context.tempo);
    // A call reads before its own frames are written, hence the minimum of one sub-block. A NaN
    // fails both comparisons and ends up as longest.
    return frames >= k_FramesPerSubBlock && frames <= longest ? static_cast<int>(frames) : longest;
}

} // namespace

AM_SDelay::AM_SDelay(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_Bypassable | AM_Type_PerChannel, table, 2, 0, 0);
}

void AM_SDelay::addWriteHead(AM_AudioObject* head) {
    if (writeHeads.size() < maxWriteHeads)
        writeHeads.push_back(head);
}

int AM_SDelay::getLinkedObjects(AM_AudioObject**& objects) {
    // Points into the vector, so it goes stale after an addWriteHead that makes the vector grow.
    objects = writeHeads.data();
    return static_cast<int>(writeHeads.size());
}

int AM_SDelay::getParameterValueNames(int index, const AM_ValueName*& names) {
    // Rows 0 and 1 of the table are the two sync choices.
    if (index > 1)
        return 0;
    names = k_NoteRateNames;
    return k_NumShortNoteRates;
}

void AM_SDelay::prepare() {
    const int sampleRate = std::max(static_cast<int>(owner->getProcessContext()->sampleRate), 44100);
    buffer.assign(2 * lineSeconds * sampleRate, 0.0f);
    State& state = *static_cast<State*>(getInstanceState(0));
    // Distance 0 in the cleared heads means no delay yet, so the first one starts without a
    // crossfade.
    state = {};
    state.lines = buffer.data();
    // Rounded down to a multiple of 4, because the write head stores four frames at a time and
    // wraps at exactly this length: 132303 becomes 132300.
    state.length = lineSeconds * sampleRate / 4 * 4;
    state.gain = 1;
}

void AM_SDelay::read(const float* line, const State& state, int distance, float* out, int frames) {
    // Distance 300 at write position 100 wraps to length - 200.
    const int position = distance > state.write ? state.write - distance + state.length : state.write - distance;
    const int beforeEnd = std::min(frames, state.length - position);
    // The inner copy runs first and returns where the second part goes. With 10 frames left before
    // the end and 64 wanted, 54 come from the line's start.
    std::copy_n(line, frames - beforeEnd, std::copy_n(line + position, beforeEnd, out));
}

void AM_SDelay::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State& state = entry.getState<State>();
    const int frames = numChunks * k_FramesPerChunk;
    // The write head goes on with these. It has no switch of its own.
    if (!state.ramps.isRunning)
        state.dryLoss = entry.getFadeCounter() > 0 ? 0 : p.mix / 100;
    state.ramps.start(p.mix / 100, frames, entry);
    state.share = entry.getShareAfter(numChunks);
    for (int side = 0; side < 2; side++) {
        const float* line = state.lines + side * state.length;
        ReadHead& head = state.heads[side];
        const int distance = getDelay(side ? p.syncRight : p.syncLeft, state.length, context);
        // A change during a fade waits until the fade is over; the comparison is made again in
        // each call, so it is not lost.
        if (distance != head.distance && head.fade == 0)
            head = {distance, head.distance, head.distance ? readFadeFrames : 0};

        float* out = context.getBusRow(entry.outputChannel + side) + firstChunk * k_FramesPerChunk;
        read(line, state, head.distance, out, frames);
        if (head.fade == 0)
            continue;
        float previous[k_FramesPerSubBlock];
        read(line, state, head.previousDistance, previous, frames);
        for (int i = 0; i < frames && head.fade > 0; i++) { // it can end within a call
            // Falls from 1023/1024 to 0; halfway, 0.25 * 2 gives a weight of 0.5.
            const float left = static_cast<float>(--head.fade) / readFadeFrames;
            out[i] += (previous[i] - out[i]) * left * left * (3 - 2 * left); // without a corner at either end
        }
    }
}

AM_SDelayWriteHead::AM_SDelayWriteHead(AM_SDelay* delay, AM_EngineServices* owner, const char* name)
    : AM_AudioObject(owner, name), delay(delay) {
    configure(AM_Type_PerChannel, 0, 2, 0, 0);
}

void AM_SDelayWriteHead::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    AM_SDelay* delay = static_cast<AM_SDelayWriteHead*>(entry.module)->delay;
    AM_SDelay::Parameters& p = *static_cast<AM_SDelay::Parameters*>(delay->getParameterBlock());
    AM_SDelay::State& stored = *static_cast<AM_SDelay::State*>(delay->getInstanceState(0));
    const VF feedback(p.feedback / 100);
    const VF crossfeed(p.crossfeed / 100);
    const OnePole pole(1 - 126 * context.secondsPerFrameFloat);
    const auto blockDC = [&pole](AM_SDelay::Blocker& blocker, VF input) {
        return pole.run(input - takeEarlier(input, blocker.lastInput), blocker.output);
    };

    const int firstFrame = firstChunk * k_FramesPerChunk;
    const float* delayedLeft = context.getBusRow(entry.inputChannel) + firstFrame;
    const float* delayedRight = context.getBusRow(entry.inputChannel + 1) + firstFrame;
    float* left = context.getBusRow(entry.outputChannel) + firstFrame;
    float* right = context.getBusRow(entry.outputChannel + 1) + firstFrame;

    AM_SDelay::State state = stored;
    const int frames = numChunks * k_FramesPerChunk;
    const VF mixStep(state.ramps.start(p.mix / 100, frames, entry));
    VF mix = VF(state.ramps.mix) + mixStep * VF(1, 2, 3, 4);
    // The dry sound gives way by the share that the read head left: a mix of 40 at a share of 0.5
    // ends at a loss of 0.2.
    const float lastDryLoss = p.mix / 100 * state.share;
    const VF dryLossStep((lastDryLoss - state.dryLoss) / frames);
    // Steps 1 to 4 instead of 0 to 3, so the last frame of the call lands on lastDryLoss.
    VF dryLoss = VF(state.dryLoss) + dryLossStep * VF(1, 2, 3, 4);
    VF input = VF(state.ramps.input) + VF(EffectRamps::inputStep) * VF(0, 1, 2, 3);
    for (int frame = 0; frame < frames; frame += 4) {
        // Back to 1 within seconds, down at once while the lines run hot
        float gainStep = (1 - state.gain) * 0.5f * context.secondsPerFrameFloat;
        // A level of 2 takes 0.5 * 0.01 of the gain per frame, 2 % per group of four.
        if (state.level > 1)
            gainStep -= (1 - 1 / state.level) * state.gain * 0.01f;
        const VF gain = VF(state.gain) + VF(gainStep) * VF(1, 2, 3, 4);
        state.gain += 4 * gainStep;

        const VF dl = vf_load(delayedLeft + frame), dr = vf_load(delayedRight + frame);
        // Loaded before the stores below, which overwrite the dry sound in place.
        const VF vl = vf_load(left + frame), vr = vf_load(right + frame);
        const VF heard = vf_min(input, vf_one);
        const VF l = blockDC(state.left, toLimitedLine((dl * feedback + vl * heard + dr * crossfeed) * gain));
        const VF r = blockDC(state.right, toLimitedLine((dr * feedback + vr * heard + dl * crossfeed) * gain));
        vf_store(state.lines + state.write, l);
        vf_store(state.lines + state.length + state.write, r);
        state.write += 4;
        if (state.write >= state.length)
            state.write = 0;
        vf_store(left + frame, vl * (vf_one - dryLoss) + dl * mix);
        vf_store(right + frame, vr * (vf_one - dryLoss) + dr * mix);
        mix += vf_four * mixStep;
        dryLoss += vf_four * dryLossStep;
        input += VF(4 * EffectRamps::inputStep);

        const VF squares = l * l + r * r;
        // A steady 0.5 on both sides settles at about 0.77; halving with the old level smooths the
        // way there.
        state.level = (std::sqrt((squares[0] + squares[1] + squares[2] + squares[3]) / 6) * 1.33f + state.level) / 2;
    }
    state.ramps.mix = p.mix / 100;
    state.dryLoss = lastDryLoss;
    // Lane 0 already holds the value for the frame after this call.
    state.ramps.input = std::min(input[0], 1.0f);
    stored = state;
    // A gain below a quarter shows 10, below three quarters 9; otherwise a level of 0.5 shows 4.
    p.led = state.gain < 0.25f ? 10 : state.gain < 0.75f ? 9 : 8 * state.level;
}
