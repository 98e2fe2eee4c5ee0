#include "instrument/SDelay.h"

#include "circuit/EngineServices.h"
#include "instrument/DelayLine.h"
#include "instrument/OnePole.h"
#include "instrument/ParameterTable.h"
#include "model/NoteRates.h"

#include <algorithm>
#include <cmath>

namespace {

// clang-format off
AM_ParamInfo table[] = {
    // short id        name       kind min  max default flags
    parameterRow("SncL", "Sync Left",  0,  0,  16, 4, 0x4),
    parameterRow("SncR", "Sync Right", 0,  0,  16, 4, 0x4),
    parameterRow("FeeB", "Feedback",   1,  0, 100, 0, 0xF),
    parameterRow("CrsB", "Crossfeed",  1,  0, 100, 0, 0xF),
    parameterRow("Mix",  "Mix",        1,  0, 100, 0, 0xF),
    parameterRow("LED",  "LED",        3,  0,  10, 0, 0),
};
// clang-format on

constexpr int lineSeconds = 3;
constexpr int maxWriteHeads = 16;

/// Frames between writing and reading; as long as the line allows when the tempo asks for more, or for nonsense.
int getDelay(int sync, int lineLength, const AM_ProcessContext& context) {
    const int longest = lineLength - k_FramesPerSubBlock;
    const double frames =
        context.sampleRate * 60 / (k_NoteRates[std::clamp(sync, 0, k_NumShortNoteRates - 1)] * context.tempo);
    return frames >= 0 && frames <= longest ? static_cast<int>(frames) : longest;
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
    objects = writeHeads.data();
    return static_cast<int>(writeHeads.size());
}

int AM_SDelay::getParameterValueNames(int index, const AM_ValueName*& names) {
    if (index > 1)
        return 0;
    names = k_NoteRateNames;
    return k_NumShortNoteRates;
}

void* AM_SDelay::getParameterPointer(int index) {
    Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    void* const cells[] = {&p.syncLeft, &p.syncRight, &p.feedback, &p.crossfeed, &p.mix, &p.led};
    return index >= 0 && index < numParameters ? cells[index] : nullptr;
}

void AM_SDelay::prepare() {
    const int sampleRate = std::max(static_cast<int>(owner->getProcessContext()->sampleRate), 44100);
    buffer.assign(2 * lineSeconds * sampleRate, 0.0f);
    State& state = *static_cast<State*>(getInstanceState(0));
    state.lines = buffer.data();
    state.length = lineSeconds * sampleRate / 4 * 4;
    state.write = 0;
    state.left = state.right = {};
}

void AM_SDelay::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    const State& state = entry.getState<State>();
    for (int side = 0; side < 2; side++) {
        const float* line = state.lines + side * state.length;
        int position = state.write - getDelay(side ? p.syncRight : p.syncLeft, state.length, context);
        if (position < 0)
            position += state.length;
        float* out = context.getBusRow(entry.outputChannel + side) + firstChunk * k_FramesPerChunk;
        const int frames = numChunks * k_FramesPerChunk;
        const int beforeEnd = std::min(frames, state.length - position);
        std::copy_n(line, frames - beforeEnd, std::copy_n(line + position, beforeEnd, out));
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
    const VF mix(p.mix / 100);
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
    for (int frame = 0; frame < numChunks * k_FramesPerChunk; frame += 4) {
        // Back to 1 within seconds, down at once while the lines run hot
        const bool hot = state.level > 1 && state.gain > 1 / state.level;
        const float gainStep =
            (hot ? (1 / state.level - state.gain) * 0.01f : 0) - (state.gain - 1) * 0.5f * context.secondsPerFrameFloat;
        const VF gain = VF(state.gain) + VF(gainStep) * VF(1, 2, 3, 4);
        state.gain += 4 * gainStep;

        const VF dl = vf_load(delayedLeft + frame), dr = vf_load(delayedRight + frame);
        const VF vl = vf_load(left + frame), vr = vf_load(right + frame);
        const VF l = blockDC(state.left, toLine((dl * feedback + vl + dr * crossfeed) * gain));
        const VF r = blockDC(state.right, toLine((dr * feedback + vr + dl * crossfeed) * gain));
        vf_store(state.lines + state.write, l);
        vf_store(state.lines + state.length + state.write, r);
        state.write += 4;
        if (state.write >= state.length)
            state.write = 0;
        vf_store(left + frame, vl * (vf_one - mix) + dl * mix);
        vf_store(right + frame, vr * (vf_one - mix) + dr * mix);

        const VF squares = l * l + r * r;
        state.level = (std::sqrt((squares[0] + squares[1] + squares[2] + squares[3]) / 6) * 1.33f + state.level) / 2;
    }
    stored = state;
    p.led = state.gain < 0.25f ? 10 : state.gain < 0.75f ? 9 : 8 * state.level;
}
