#include "instrument/Envelope.h"

#include "instrument/ParameterTable.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>

namespace {

// clang-format off
AM_ParamInfo table[] = {
    // short id        name              kind  min   max default flags
    parameterRow("Mode", "Mode",           0,     0,   3,   0, 0x20),
    parameterRow("Atk",  "Attack",         1,     0, 100,   1, 0xF),
    parameterRow("Dec",  "Decay",          1,     0, 100,  50, 0xF),
    parameterRow("Sus",  "Sustain",        1,     0, 100,  80, 0xF),
    parameterRow("SusT", "Fall - Rise",    1,  -100, 100,   0, 0xF),
    parameterRow("Rel",  "Release",        1,     0, 100,  10, 0xF),
    parameterRow("Vel",  "Velocity",       1,     0, 100,  25, 0xF),
    parameterRow("VSrc", "VelocitySource", 0,     0,   0,   0, 0x30110),
};
// clang-format on
const AM_ValueName modes[] = {{"adsr exp"}, {"adsr lin"}, {"hdsr exp"}, {"hdsr lin"}};

/// Percent to seconds: fine at the short end, 8 seconds at the long one.
double cubicSeconds(double percent, double least) {
    const double x = percent / 100;
    return 8 * x * x * x + least;
}

int countGroups(double seconds, double sampleRate) {
    return static_cast<int>(std::min(seconds * sampleRate, 2147483647.0)) >> 2;
}

} // namespace

struct AM_Envelope::Levels {
    float peak;
    float sustainFraction;
    float sustain; // peak * sustainFraction
};

AM_Envelope::AM_Envelope(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_ModSource, std::size(table), 0, 1, 1);
}

AM_ParamInfo* AM_Envelope::getParameterInfo(int index) {
    return index >= 0 && index < numParameters ? &table[index] : nullptr;
}

int AM_Envelope::getParameterValueNames(int index, const AM_ValueName*& names) {
    if (index != 0)
        return 0;
    names = modes;
    return std::size(modes);
}

void* AM_Envelope::getParameterPointer(int index) {
    Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    void* const cells[] = {&p.mode,     &p.attack,  &p.decay,    &p.sustain,
                           &p.fallRise, &p.release, &p.velocity, &p.velocitySource};
    return index >= 0 && index < numParameters ? cells[index] : nullptr;
}

AM_ProcessFunction AM_Envelope::getProcessFunction() {
    const int mode = static_cast<Parameters*>(getParameterBlock())->mode;
    return mode & 1 ? render<false> : render<true>;
}

void AM_Envelope::getModulationOutputName(int output, AM_ModSourceRecord& record) {
    AM_AudioObject::getModulationOutputName(output, record);
    record.flags = 0x590000;
}

void AM_Envelope::enter(State& state, Stage stage, double seconds, double sampleRate) {
    state.stage = stage;
    state.time = 0;
    state.rate = static_cast<float>(1 / seconds);
    state.remaining = countGroups(seconds, sampleRate);
}

void AM_Envelope::startSustain(State& state, const Parameters& parameters, double sampleRate) {
    state.stage = Sustain;
    state.time = 0;
    state.rate = 0;
    state.remaining = INT_MAX;
    const float slope = 0.00999f * parameters.fallRise;
    if (std::fabs(slope) < 0.00999f)
        return;
    const float z = (slope > 0 ? 1 : -1) - slope;
    const float seconds = 16 * z * z * z; // negative for a fall
    state.rate = 1 / seconds;
    state.remaining = countGroups(std::fabs(seconds), sampleRate);
}

void AM_Envelope::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    const Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    State& state = getVoiceState<State>(voice);
    if (type == 1) {
        if (p.attack < 0)
            std::printf("ooops %f\n", p.attack);
        state.velocity = velocity;
        enter(state, p.mode >= 2 ? Hold : Attack, cubicSeconds(std::max(p.attack, 0.0f), 0.0002), context.sampleRate);
    } else if (type == 0) {
        state.releaseLevel = state.output;
        enter(state, Release, cubicSeconds(p.release + 1, 0.002), context.sampleRate);
    }
}

template <bool curved> float AM_Envelope::getLevel(const State& state, const Levels& levels) {
    const float x = state.time * state.rate;
    const float left = curved ? (1 - x) * (1 - x) : 1 - x;
    switch (state.stage) {
    case Attack:
        return levels.peak * (1 - left);
    case Decay:
        return levels.peak * (left * (1 - levels.sustainFraction) + levels.sustainFraction);
    case Sustain:
        return std::clamp(x + levels.sustain, 0.0f, 1.0f);
    case Release:
        return state.releaseLevel * left;
    case Hold:
        return levels.peak;
    default:
        return 0;
    }
}

template <bool curved>
void AM_Envelope::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State& state = entry.getState<State>();
    const int buffer = entry.module->getFirstModBuffer();
    float* out = context.getModulationRow(buffer) + firstChunk * k_ValuesPerChunk;
    const int groups = numChunks * k_ValuesPerChunk;
    const float secondsPerGroup = 4 * context.secondsPerFrameFloat;

    const float velocityShare = p.velocity / 100;
    Levels levels;
    levels.peak = 1 - velocityShare + velocityShare * state.velocity;
    levels.sustainFraction = p.sustain / 100;
    levels.sustain = levels.peak * levels.sustainFraction;

    context.sourceActivity[buffer] = 1;
    if (state.stage == Off) {
        std::fill_n(out, groups, 0.0f);
        context.sourceActivity[buffer] = 0;
        state.output = 0;
        return;
    }
    if (groups < state.remaining) {
        state.remaining -= groups;
        for (int i = 0; i < groups; i++) {
            out[i] = getLevel<curved>(state, levels);
            state.time += secondsPerGroup;
        }
        state.output = out[groups - 1];
        return;
    }
    for (int i = 0; i < groups; i++) {
        if (state.stage != Sustain)
            state.remaining--;
        const bool ended = state.stage != Sustain && state.time * state.rate >= 1;
        if (!ended) {
            out[i] = getLevel<curved>(state, levels);
        } else if (state.stage == Decay) {
            out[i] = levels.sustain;
            startSustain(state, p, context.sampleRate);
        } else if (state.stage == Attack || state.stage == Hold) {
            out[i] = levels.peak;
            enter(state, Decay, cubicSeconds(p.decay, 0.0001), context.sampleRate);
        } else {
            out[i] = 0;
            state.stage = Off;
            context.sourceActivity[buffer] = 0;
        }
        state.time += secondsPerGroup;
    }
    state.output = out[groups - 1];
}
