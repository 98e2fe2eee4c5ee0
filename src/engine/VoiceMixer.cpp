/*
 * Renders the final stage of a voice: input is scaled by an amplitude value, an attack ramp and
 * left and right gains, then added to the output rows. Events and messages leave a restart or a
 * steal count in the voice's State, which mix() picks up at its next call. There it rebuilds the
 * state, turns the last frame that sounded into a fading tail, and raises the end-of-voice flag
 * once the amplitude source is silent or a steal has faded out.
 */
#include "engine/VoiceMixer.h"

#include "circuit/ParameterTable.h"
#include "foundation/Vector.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int stealChunks = 28;
constexpr float attackPerFrame = 1 / 64.0f; // the last note's tail is as long
constexpr float changePerFrame = 1 / 256.0f;

// clang-format off
using P = AM_SimpleVoiceMixer::Parameters;
// getParameterValueNames() counts on the row order: AttackSmooth must stay at index 8 to show as
// off and on.
AM_ParameterRow table[] = {
    // short id, name            member             min  max default
    {"Pan",    "Pan",           &P::pan,          -100, 100,  0, k_Knob},
    {"Vol",    "Volume",        &P::volume,          0, 100, 30, k_Knob},
    {"Gate",   "Gate",          &P::gate,            0,   0,  0, k_FixedSource | AM_Source_Gate},
    {"VCA",    "VCA",           &P::vca,             0,   0,  0,
     AM_ParamFlag_ModSourceSelector | AM_ParamFlag_SecondaryList | AM_ParamFlag_SecondaryDefault},
    {"ModSrc", "Modulation",    &P::modSource,       0,   0,  0, AM_ParamFlag_ModSourceSelector},
    {"ModDpt", "ModDepth",      &P::modDepth,     -100, 100,  0, k_Knob},
    {"PanSrc", "PanModulation", &P::panSource,       0,   0,  0, AM_ParamFlag_ModSourceSelector},
    {"PanDpt", "PanModDepth",   &P::panDepth,     -100, 100,  0, k_Knob},
    {"AttS",   "AttackSmooth",  &P::attackSmooth,    0,   1,  1},
};
// clang-format on
const AM_ValueName offOn[] = {{"off"}, {"on"}};

} // namespace

AM_SimpleVoiceMixer::AM_SimpleVoiceMixer(AM_EngineServices* owner, const char* name, int inputMode, int outputChannel)
    : AM_AudioObject(owner, name), inputMode(inputMode), outputChannel(outputChannel) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_PerChannel, table, inputMode, 0, 0);
}

// mix() takes a mixer for linked by its offset, getAttackSmooth() by its master pointer, so a
// master needs to come with a nonzero offset.
void AM_SimpleVoiceMixer::linkToMaster(int offset, AM_SimpleVoiceMixer* newMaster) {
    inputOffset = offset;
    master = newMaster;
}

int AM_SimpleVoiceMixer::getAttackSmooth() const {
    const AM_SimpleVoiceMixer* source = master ? master : this;
    return static_cast<Parameters*>(source->getParameterBlock())->attackSmooth;
}

int AM_SimpleVoiceMixer::getParameterValueNames(int index, const AM_ValueName*& names) {
    if (index != 8)
        return 0;
    names = offOn;
    return 2;
}

// A start clears the steal, so a voice taken over in mid-fade comes back at full level. The new
// note itself begins in mix(), which still needs the old last frame for the tail.
void AM_SimpleVoiceMixer::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    State& mixer = getVoiceState<State>(voice);
    if (type == AM_VoiceEvent_Start) {
        mixer.restart = NewNote;
        mixer.stealCount = 0;
    } else if (type == AM_VoiceEvent_Steal && mixer.stealCount == 0) { // a fade that has begun goes on
        mixer.stealCount = stealChunks;
        mixer.stealLevel = 1;
    }
}

void AM_SimpleVoiceMixer::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    AM_AudioObject::receiveMessage(sender, message, value, data);
    if (message != AM_Message_OtherSound)
        return;
    // A pending NewNote is kept, since OtherSound would replace its short attack by the slower
    // change and ignore that AttackSmooth is off.
    for (int voice = 0; voice < voiceCount; voice++)
        if (State& mixer = getVoiceState<State>(voice); mixer.restart == None)
            mixer.restart = OtherSound;
}

void AM_SimpleVoiceMixer::prepare() {
    for (int voice = 0; voice < voiceCount; voice++)
        getVoiceState<State>(voice) = {.renderedUntil = -1, .restart = NewNote};
}

void AM_SimpleVoiceMixer::reset(AM_ProcessContext& context) {
    getVoiceState<State>(0).restart = NewNote;
}

AM_ProcessFunction AM_SimpleVoiceMixer::getProcessFunction() {
    return inputMode == 2 ? mix<2> : mix<1>;
}

/// The amplitude of a stolen voice. True when it has come to its end.
bool AM_SimpleVoiceMixer::State::fadeOut(const float* vca, int numChunks, float* faded) {
    // The level falls in a straight line over 28 chunks and is squared when applied. With blocks
    // of 8 chunks it goes from 1 to 0.714, 0.429, 0.143 and 0, while the count goes 28, 20, 12, 4,
    // 0; the last block ends at silence although only 4 chunks were due.
    const int steps = numChunks * k_ValuesPerChunk;
    const float end = std::max(stealLevel - static_cast<float>(numChunks) / stealChunks, 0.0f);
    const float step = (end - stealLevel) / steps;
    for (int i = 0; i < steps; i++) {
        stealLevel += step;
        faded[i] = stealLevel * stealLevel * vca[i];
    }
    stealLevel = end;
    stealCount = std::max(stealCount - numChunks, 0);
    return stealCount == 0;
}

/// What sounded before, as the voice's new sound comes in.
void AM_SimpleVoiceMixer::State::addTail(float* left, float* right, int frames) {
    // The tail is a single held frame, not old audio that runs on. It falls as fast as the attack
    // rises: after 16 frames of a new note it stands at 0.75 and the attack at 0.25.
    for (int i = 0; i < frames && tail > 0; i++) {
        tail -= getRampPerFrame();
        left[i] += shape(tail) * tailLeft;
        right[i] += shape(tail) * tailRight;
    }
    // A restart during the fade must carry on from what was heard, so the last frame includes the
    // tail's share; mix() has to store the new sound's part first.
    lastLeft += shape(tail) * tailLeft;
    lastRight += shape(tail) * tailRight;
}

float AM_SimpleVoiceMixer::State::getRampPerFrame() const {
    return fadesOver ? changePerFrame : attackPerFrame;
}

// Linear for a new note, an S-curve for a change of sound. Either way attack and tail sum to 1: a
// ramp of 0.25 gives 0.156 on the curve, and the tail's 0.75 gives 0.844.
template <class Value> Value AM_SimpleVoiceMixer::State::shape(Value ramp) const {
    return fadesOver ? ramp * ramp * (Value(3) - ramp - ramp) : ramp;
}

template <int inputs>
void AM_SimpleVoiceMixer::mix(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const auto& mixer = *static_cast<const AM_SimpleVoiceMixer*>(entry.module);
    const Parameters& p = entry.getParameters<Parameters>();
    State& s = entry.getState<State>();
    const int first = firstChunk * k_ValuesPerChunk;
    const int steps = numChunks * k_ValuesPerChunk;
    const int firstFrame = firstChunk * k_FramesPerChunk;
    const int frames = numChunks * k_FramesPerChunk;

    float pan = p.panDepth * context.getModulationRow(p.panSource)[first] + p.pan;
    if (mixer.panDepthAsPan && p.panSource == 0)
        pan = p.panDepth;
    // Pan -100, 0 and 100 become 0, 0.5 and 1. In the middle both sides get 0.707 of the volume,
    // so the squares of the two gains add up to the same power at every position.
    const float x = std::clamp(pan, -100.0f, 100.0f) * 0.005f + 0.5f; // equal power
    const float left = std::sqrt(1 - x) * p.volume * 0.01f;
    const float right = std::sqrt(x) * p.volume * 0.01f;

    const int vcaBuffer = context.selectableSourceCount > 0 ? context.selectableSources[p.vca] : 0;
    const float* vca = context.getModulationRow(vcaBuffer) + first;
    const float* modulation = context.getModulationRow(p.modSource) + first;
    const float depth = p.modDepth * 0.01f;

    // Must be read before the state is rebuilt, which sets restart back to None.
    const bool immediate = s.restart == NewNote && !mixer.getAttackSmooth();
    if (s.restart) {
        entry.flags &= ~AM_ModuleEntry::EndOfVoice;
        // A tail is needed only if this block follows directly on what the voice rendered last;
        // after a pause there is no running sound to cut off.
        const bool cutsOff = s.renderedUntil == context.chunkClock + firstChunk;
        // Fields left out fall back to their defaults, so gains, amplitude and attack rise from 0.
        // A running steal is carried over, or a change of sound would cancel its fade.
        s = {.stealCount = s.stealCount,
             .stealLevel = s.stealLevel,
             .fadesOver = s.restart == OtherSound,
             .tail = cutsOff ? 1.0f : 0.0f,
             .tailLeft = s.lastLeft,
             .tailRight = s.lastRight};
    }
    s.renderedUntil = context.chunkClock + firstChunk + numChunks;
    // A linked mixer only confirms the end that its master has found.
    bool mayEnd = true;
    // The flag is taken down here and raised again below if this mixer's own source is silent too,
    // or its steal is over.
    if (mixer.inputOffset != 0) {
        mayEnd = entry.flags & AM_ModuleEntry::EndOfVoice;
        entry.flags &= ~AM_ModuleEntry::EndOfVoice;
    }

    float faded[k_ValuesPerSubBlock];
    if (s.stealCount != 0) {
        if (s.fadeOut(vca, numChunks, faded))
            entry.flags |= AM_ModuleEntry::EndOfVoice;
        vca = faded;
    }
    const bool isFadingOver = s.fadesOver && s.tail > 0; // from a sound that may have rung longer
    if (mayEnd && !isFadingOver && context.sourceActivity[vcaBuffer] == 0)
        entry.flags |= AM_ModuleEntry::EndOfVoice;

    if (immediate) {
        s.gainLeft = left;
        s.gainRight = right;
        s.vcaLevel = (depth * modulation[0] + 1) * vca[0];
        s.attackRamp = 1;
    }
    // Offsets of 1 to 4 put the target on the last frame of each four, and the next four go on
    // from there. From level 0 to 1 the frames get 0.25, 0.5, 0.75 and 1.
    const VF frameOfFour(1, 2, 3, 4);
    const float stepLeft = (left - s.gainLeft) / frames;
    const float stepRight = (right - s.gainRight) / frames;
    VF gainLeft = VF(s.gainLeft) + VF(stepLeft) * frameOfFour;
    VF gainRight = VF(s.gainRight) + VF(stepRight) * frameOfFour;
    float level = s.vcaLevel, attackRamp = s.attackRamp;
    VF left4, right4;

    float* in = context.getBusRow(entry.inputChannel + mixer.inputOffset) + firstFrame;
    float* inRight = inputs == 2 ? in + k_FramesPerSubBlock : in;
    float* outLeft = context.getBusRow(mixer.outputChannel) + firstFrame;
    float* outRight = outLeft + k_FramesPerSubBlock;
    for (int i = 0; i < steps; i++) {
        const float target = (depth * modulation[i] + 1) * vca[i];
        VF levels = VF(level) + VF((target - level) * 0.25f) * frameOfFour;
        level = target;
        if (attackRamp < 1) {
            const VF ramp = vf_min(VF(attackRamp) + VF(s.getRampPerFrame()) * frameOfFour, vf_one);
            levels *= s.shape(ramp);
            attackRamp = ramp[3];
        }
        const int frame = 4 * i;
        left4 = levels * vf_load(in + frame) * gainLeft;
        right4 = levels * vf_load(inRight + frame) * gainRight;
        vf_store(outLeft + frame, vf_load(outLeft + frame) + left4);
        vf_store(outRight + frame, vf_load(outRight + frame) + right4);
        gainLeft += VF(4 * stepLeft);
        gainRight += VF(4 * stepRight);
    }
    std::fill_n(in, frames, 0.0f); // the next voice uses the same rows
    std::fill_n(inRight, frames, 0.0f);
    s.lastLeft = left4[3];
    s.lastRight = right4[3];
    if (s.tail > 0)
        s.addTail(outLeft, outRight, frames);
    s.vcaLevel = level;
    s.attackRamp = attackRamp;
    s.gainLeft = left;
    s.gainRight = right;
}
