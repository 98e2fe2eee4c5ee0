/*
 * Computes a level from 0 to 1 for each voice, one value per group of four frames, and writes it
 * to a modulation row. triggerVoice puts the voice's state into a stage; render turns that stage
 * into a curve, evaluates it, and moves on through endStage when the stage has run out. Attack or
 * hold leads to decay, decay to a sustain that lasts until the release event, and release to Off.
 * A stage's length is fixed on entering it, but peak and sustain are read anew in each call, so
 * those knobs also move a sounding note.
 */
#include "instrument/Envelope.h"

#include "circuit/ParameterTable.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>

namespace {

// clang-format off
using P = AM_Envelope::Parameters;
AM_ParameterRow table[] = {
    // short id, name            member               min  max default
    {"Mode", "Mode",           &P::mode,             0,   3,  0, AM_ParamFlag_RefreshProcess},
    {"Atk",  "Attack",         &P::attack,           0, 100,  1, k_Knob},
    {"Dec",  "Decay",          &P::decay,            0, 100, 50, k_Knob},
    {"Sus",  "Sustain",        &P::sustain,          0, 100, 80, k_Knob},
    {"SusT", "Fall - Rise",    &P::fallRise,      -100, 100,  0, k_Knob},
    {"Rel",  "Release",        &P::release,          0, 100, 10, k_Knob},
    {"Vel",  "Velocity",       &P::velocity,         0, 100, 25, k_Knob},
    {"VSrc", "VelocitySource", &P::velocitySource,   0,   0,  0, k_FixedSource | AM_Source_Velocity},
};
// clang-format on
const AM_ValueName modes[] = {{"adsr exp"}, {"adsr lin"}, {"hdsr exp"}, {"hdsr lin"}};

/// Percent to seconds: fine at the short end, 8 seconds at the long one.
double cubicSeconds(double percent, double least) {
    // At 50 percent this is 8 * 0.125 = 1 second plus least. least keeps the result above zero, as
    // enter divides by it.
    const double x = percent / 100;
    return 8 * x * x * x + least;
}

// The cap comes before the cast because converting a double beyond the range of int is undefined.
// The shift divides by the four frames of a group, rounding down: 0.01 seconds at 48000 Hz are 480
// frames, so 120 groups.
int countGroups(double seconds, double sampleRate) {
    return static_cast<int>(std::min(seconds * sampleRate, 2147483647.0)) >> 2;
}

} // namespace

AM_Envelope::AM_Envelope(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_ModSource, table, 0, 1, 1);
}

int AM_Envelope::getParameterValueNames(int index, const AM_ValueName*& names) {
    // Only the mode, the first row of the table, has named values.
    if (index != 0)
        return 0;
    names = modes;
    return std::size(modes);
}

AM_ProcessFunction AM_Envelope::getProcessFunction() {
    // The lowest bit of the mode picks straight or curved here; the choice between hold and attack
    // is left to triggerVoice.
    const int mode = static_cast<Parameters*>(getParameterBlock())->mode;
    return mode & 1 ? render<false> : render<true>;
}

void AM_Envelope::getModulationOutputName(int output, AM_ModSourceRecord& record) {
    AM_AudioObject::getModulationOutputName(output, record);
    record.flags = AM_Source_Envelope | AM_ParamFlag_SecondaryList | AM_ParamFlag_SecondaryDefault;
}

// time and rate decide when the stage is over; remaining lets render skip that test for a whole
// call. They describe the same length, so they have to be set together.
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
    // A level sustain has rate 0 and no end, so render can stay on its fast path.
    state.remaining = INT_MAX;
    // The factor keeps the slope within 0.999 either way, so that z below never becomes zero and
    // the division stays finite.
    const float slope = 0.00999f * parameters.fallRise;
    if (std::fabs(slope) < 0.00999f)
        return;
    // With fallRise at 50 the slope is 0.4995, z is 0.5005 and a rise by 1 takes about 2 seconds;
    // at -50 both z and the rate turn negative and the level falls as fast.
    const float z = (slope > 0 ? 1 : -1) - slope;
    const float seconds = 16 * z * z * z; // negative for a fall
    state.rate = 1 / seconds;
    state.remaining = countGroups(std::fabs(seconds), sampleRate);
}

// Attack and hold share the last branch. Sustain never comes here, since render does not test it
// for an end.
void AM_Envelope::endStage(State& state, const Parameters& parameters, double sampleRate) {
    if (state.stage == Decay)
        startSustain(state, parameters, sampleRate);
    else if (state.stage == Release)
        state.stage = Off;
    else
        enter(state, Decay, cubicSeconds(parameters.decay, 0.0001), sampleRate);
}

void AM_Envelope::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    const Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    State& state = getVoiceState<State>(voice);
    if (type == AM_VoiceEvent_Start) {
        if (p.attack < 0)
            std::printf("ooops %f\n", p.attack);
        state.velocity = velocity;
        enter(state, p.mode >= 2 ? Hold : Attack, cubicSeconds(std::max(p.attack, 0.0f), 0.0002), context.sampleRate);
    } else if (type == AM_VoiceEvent_Release) {
        // The release starts from the last level written, whichever stage that came from, so a key
        // let go during the attack makes no jump.
        state.releaseLevel = state.output;
        enter(state, Release, cubicSeconds(p.release + 1, 0.002), context.sampleRate);
    }
}

// With velocity at 25 percent, a note of velocity 0.5 peaks at 0.75 + 0.125 = 0.875, and a sustain
// of 80 percent then lies at 0.7. The attack's range is negative so that it climbs from 0 to the
// peak.
AM_Envelope::Curve AM_Envelope::getCurve(const State& state, const Parameters& parameters) {
    const float velocityShare = parameters.velocity / 100;
    const float peak = 1 - velocityShare + velocityShare * state.velocity;
    const float sustain = peak * parameters.sustain / 100;
    switch (state.stage) {
    case Attack:
        return {peak, -peak};
    case Hold:
        return {peak, 0};
    case Decay:
        return {sustain, peak - sustain};
    case Sustain:
        return {sustain, 1};
    case Release:
        return {0, state.releaseLevel};
    default:
        return {0, 0};
    }
}

template <bool curved> VF AM_Envelope::getLevels(const State& state, const Curve& curve, VF time) {
    const VF passed = time * VF(state.rate);
    const VF left = vf_one - passed;
    // Squaring what is left makes a stage fast at first and slow at its end: halfway through, a
    // curved attack has reached 0.75 of the peak, a straight one 0.5.
    const VF shape = state.stage == Sustain ? passed : curved ? left * left : left;
    // A sloping sustain goes on moving past its target, so the clamp is what holds it at 0 or 1.
    return vf_min(vf_max(VF(curve.base) + VF(curve.range) * shape, vf_zero), vf_one);
}

template <bool curved>
void AM_Envelope::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State& state = entry.getState<State>();
    const int buffer = entry.module->getFirstModBuffer();
    float* out = context.getModulationRow(buffer) + firstChunk * k_ValuesPerChunk;
    const int groups = numChunks * k_ValuesPerChunk;
    const float secondsPerGroup = 4 * context.secondsPerFrameFloat;

    Curve curve = getCurve(state, p);
    if (groups < state.remaining && state.stage != Off) { // no stage ends in this call
        const VF times = VF(state.time) + VF(secondsPerGroup) * VF(0, 1, 2, 3);
        for (int i = 0; i < groups; i += 4)
            vf_store(out + i, getLevels<curved>(state, curve, times + VF(i * secondsPerGroup)));
        state.time += groups * secondsPerGroup;
        state.remaining -= groups;
    } else {
        for (int i = 0; i < groups; i++) {
            if (state.stage != Sustain && state.stage != Off) {
                state.remaining--;
                // The test comes before the level is computed, so the group in which a stage ends
                // already shows the start of the next one.
                if (state.time * state.rate >= 1) {
                    endStage(state, p, context.sampleRate);
                    // The next stage begins where this one ends.
                    curve = getCurve(state, p);
                }
            }
            out[i] = getLevels<curved>(state, curve, VF(state.time))[0];
            state.time += secondsPerGroup;
        }
    }
    // triggerVoice takes this as the level from which a release falls.
    state.output = out[groups - 1];
    context.sourceActivity[buffer] = state.stage != Off;
}
