/*
 * Produces slow periodic or random modulation, one value per group of frames, for all voices
 * together or for each voice. run is the entry point for each call: it has write advance the phase
 * and fill the modulation rows, or, in single mode, lets one voice write and the others copy.
 * write takes one of two paths: normally it computes one waveform value per call and lets a filter
 * glide there, while the per-group and three-output kinds compute every value exactly. prepare has
 * to come first, as it works out the filter responses and clears the voices' states; triggerVoice
 * then restarts phase and fade-in, partly by flags that write acts on.
 */
#include "instrument/Lfo.h"

#include "circuit/EngineServices.h"
#include "foundation/FastRandom.h"
#include "foundation/Log.h"
#include "foundation/Vector.h"
#include "model/NoteRates.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

enum Restart { RestartSync, RestartGate, RestartSingle, RestartRandom };
// These are indexes of rows, so they have to follow the order of both tables below. The first six
// rows stand for the same things in both.
enum Param { k_Sync, k_Restart, k_Wave, k_Phase, k_Meter, k_Polarity, k_Delay, k_DepthSource, k_DepthAmount };

// Indexed by -1 - sync: -1 gives 0.1 Hz, a cycle of 10 seconds, and -3 gives 10 Hz.
constexpr double secondsRates[3] = {0.1, 1, 10}; // Hz
// Since a call moves the phase by a tenth of a cycle at most, subtracting 1 once is enough to wrap
// it.
constexpr float maxCyclesPerCall = 0.1f;
constexpr int chunksPerSubBlock = k_FramesPerSubBlock / k_FramesPerChunk;

// clang-format off
using P = AM_Lfo::Parameters;
// Both tables copy this row, so it has to be defined above them: objects in a file are initialised
// in order.
const AM_ParameterRow valueMeter = AM_ParameterRow("VMet", "ValueMeter", &P::valueMeter, -1, 1, 0).asMeter();
const AM_ParameterRow globalTable[6] = {
    // short id, name         member     min  max default                                        sort
    {"Sync",  "Sync",       &P::sync,     -3,  23, 2, k_Choice},
    {"Trig",  "Restart",    &P::restart,   0,  32, 0},
    {"Wave",  "Waveform",   &P::waveform,  0,   7, 1, k_Choice | AM_ParamFlag_RefreshProcess, k_AddedLater},
    {"Phse",  "Phase",      &P::phase,     0, 100, 0, k_Knob},
    valueMeter,
    {"Polar", "Polarity",   &P::polarity,  0,   1, 0, k_Choice,                               k_AddedLater},
};
const AM_ParameterRow voiceTable[12] = {
    {"Sync",  "Sync",          &P::sync,       -3,  23, 6, k_Choice},
    {"Trig",  "Restart",       &P::restart,     0,   3, 1, k_Choice,                               k_AddedLater},
    {"Wave",  "Waveform",      &P::waveform,    0,   7, 1, k_Choice | AM_ParamFlag_RefreshProcess, k_AddedLater},
    {"Phse",  "Phase",         &P::phase,       0, 100, 0, k_Knob,                                 k_AddedLater},
    valueMeter,
    {"Polar", "Polarity",      &P::polarity,    0,   1, 0, k_Choice,                               k_AddedLater},
    {"Dly",   "Delay",         &P::delay,       0, 100, 0, k_Knob},
    {"DMS1",  "DepthMod Src1", &P::depthSource, 0,   0, 0, AM_ParamFlag_ModSourceSelector | AM_Source_ModWheel},
    {"DMD1",  "DepthMod Dpt1", &P::depthAmount, 0, 100, 0, k_Knob,                                 k_AddedLater},
    {"Rate",  "Rate",          &P::rate,       -5,   5, 0, k_Knob,                                 k_AddedLater},
    {"FMS1",  "FreqMod Src1",  &P::rateSource,  0,   0, 0, AM_ParamFlag_ModSourceSelector},
    {"FMD1",  "FreqMod Dpt",   &P::rateAmount, -5,   5, 0, k_Knob,                                 k_AddedLater},
};
const AM_ParameterRow symmetryRow("Sym", "Symmetry", &P::symmetry, 0, 100, 50, k_Knob);

// clang-format on

const std::array<AM_ValueName, 27> syncNames = [] {
    std::array<AM_ValueName, 27> names = {{{"0.1s"}, {"1s"}, {"10s"}}};
    std::copy(std::begin(k_NoteRateNames), std::end(k_NoteRateNames), names.begin() + 3);
    return names;
}();
const AM_ValueName restartNames[4] = {{"sync"}, {"gate"}, {"single"}, {"random"}};
const AM_ValueName waveNames[8] = {{"sine"},      {"triangle"},  {"saw up"},    {"saw down"},
                                   {"sqr hi-lo"}, {"sqr lo-hi"}, {"rand hold"}, {"rand glide"}};
const AM_ValueName polarityNames[2] = {{"bipolar"}, {"positive"}};
const std::array<AM_ValueName, 33> barNames = [] {
    std::array<AM_ValueName, 33> names = {{{"off"}, {"each bar"}}};
    for (int bars = 2; bars <= 32; bars++)
        AM_STD::sprintv(names[bars].text, "%d bars", bars);
    return names;
}();

/// The time of a fade-in is worth one line in the log.
std::atomic<bool> delayIsLogged{false};

// One subtraction is enough, as the phase and the offset added to it are at most 1 each. Exactly 1
// stays 1.
float wrap(double phase) {
    return static_cast<float>(phase > 1 ? phase - 1 : phase);
}

// Gives -1 to 1, counting on next() to lie between 1 and 2, as triggerVoice does where it
// subtracts 1 for a random phase.
float randomSwing() {
    return AM_FastRandom::next() * 2 - 3;
}

} // namespace

AM_Lfo::AM_Lfo(AM_EngineServices* owner, const char* name, bool perVoice, bool threeOutputs)
    : AM_AudioObject(owner, name), perVoice(perVoice), threeOutputs(threeOutputs) {
    const int outputs = threeOutputs ? 3 : 1;
    // The span views the member array, whose rows are copied in only afterwards; the changes made
    // to them below are seen through it too.
    configure(AM_Type_Bypassable | AM_Type_VoiceEventReceiver | AM_Type_ModSource,
              std::span(table).first(perVoice ? 12 : 6), 0, outputs, outputs);
    if (perVoice) {
        std::copy(std::begin(voiceTable), std::end(voiceTable), table.begin());
        if (std::strchr(this->name + 1, '1')) { // the first of its kind is the vibrato under the modulation wheel
            table[k_Sync].info.defaultValue = 2;
            table[k_DepthAmount].info.defaultValue = 100;
        }
    } else {
        std::copy(std::begin(globalTable), std::end(globalTable), table.begin());
        if (threeOutputs) {
            table[k_Restart] = {"Trig", "Restart", &P::restart, 0, 3, 1, k_Choice};
            table[k_Polarity].info.flags = 0;
        }
    }
    // Three outputs leave no waveform to choose, so its row edits the symmetry instead. This has
    // to follow the copying of the tables, which would overwrite it.
    if (threeOutputs)
        table[k_Wave] = symmetryRow;
}

int AM_Lfo::getParameterValueNames(int index, const AM_ValueName*& names) {
    switch (index) {
    case k_Sync:
        names = syncNames.data();
        return std::size(syncNames);
    case k_Restart:
        names = perVoice || threeOutputs ? restartNames : barNames.data();
        return perVoice || threeOutputs ? std::size(restartNames) : barNames.size();
    case k_Wave:
        names = waveNames;
        // With three outputs this row holds the symmetry, a plain number without names.
        return threeOutputs ? 0 : std::size(waveNames);
    case k_Polarity:
        names = polarityNames;
        return std::size(polarityNames);
    default:
        return 0;
    }
}

bool AM_Lfo::isSingle() const {
    return perVoice && static_cast<const Parameters*>(getParameterBlock())->restart == RestartSingle;
}

void AM_Lfo::getModulationOutputName(int output, AM_ModSourceRecord& record) {
    if (threeOutputs) {
        static constexpr const char* formats[] = {"%s Tri", "%s Sqr", "%s Rnd"};
        record.set(AM_STD::formatText(formats[output], getShortId()).c_str(), AM_Source_Other);
        return;
    }
    AM_AudioObject::getModulationOutputName(output, record);
    record.flags = AM_Source_Lfo | AM_Source_Bipolar;
    if (perVoice)
        record.flags |= AM_ParamFlag_PreferredDefault;
}

// The start of notes is only noted here; triggerVoice uses up the flag with the next note, and
// only in single mode.
void AM_Lfo::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_NotesStart)
        restartRequested = true;
    else if (message != AM_Message_NotesEnd)
        AM_AudioObject::receiveMessage(sender, message, value, data);
}

void AM_Lfo::drawRandoms(State& state) const {
    state.previousRandom = randomSwing();
    state.nextRandom = randomSwing();
}

/// A two-pole low-pass behind a straight ramp to the new value: steps never click. It is linear, so its responses,
/// worked out once, give all values of a call side by side.
void AM_Lfo::prepareSmoothing(double secondsPerFrame) {
    constexpr double cutoffHz = 40;
    const double f = 2 * std::sin(2 * std::numbers::pi * cutoffHz * secondsPerFrame);
    // Each run starts the filter with a 1 in one place and zeros elsewhere: in output, in band, in
    // target, or as a target that rises by 1 per value. smooth scales the four runs by the real
    // starting values and adds them up.
    for (int i = 0; i < 4; i++) {
        double output = i == 0, band = i == 1, target = i == 2;
        const double step = i == 3;
        for (int value = 0; value < k_ValuesPerSubBlock; value++) {
            // The target moves before the filter does, so a ramp spread over n values has arrived
            // by the n-th. smooth counts on this when it stores the new value as the target.
            target += step;
            output += f * band;
            band += f * (target - output - band);
            responses[i].output[value] = static_cast<float>(output);
            responses[i].band[value] = static_cast<float>(band);
        }
    }
}

void AM_Lfo::prepare() {
    // The responses depend on the sample rate, so they have to be worked out again whenever it
    // changes.
    prepareSmoothing(owner->getProcessContext()->secondsPerFrame);
    for (int voice = 0; voice < voiceCount; voice++) {
        State& state = getVoiceState<State>(voice);
        state = {};
        drawRandoms(state);
    }
}

// An LFO for all voices keeps its phase through new notes, and only its delay counters are reset.
// One per voice restarts its phase and draws new random values. In single mode all voices use the
// state of voice 0, and only the first note after the notes-start message restarts it.
void AM_Lfo::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    if (type != AM_VoiceEvent_Start && type != AM_VoiceEvent_Continue)
        return;
    const Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    const bool single = isSingle();
    State& state = getVoiceState<State>(perVoice && !single ? voice : 0);
    if (perVoice) {
        if (single) {
            if (!restartRequested)
                return;
            restartRequested = false;
            // Puts the mark behind the clock, so that run writes afresh instead of handing out
            // values from before the restart.
            writtenUntil = 0;
        }
        if (p.restart == RestartSync) {
            // The phase depends on the song position and on the cycles of the call, which are
            // known only in write.
            state.restartPending = 1;
        } else {
            state.phase = p.restart == RestartRandom ? AM_FastRandom::next() - 1 : 0;
            // The filter starts from rest, so the new note does not glide away from the last value
            // of the previous one.
            state.target = state.band = state.output = 0;
        }
        drawRandoms(state);
        state.secondHalf = 0;
    }
    state.delayProgress = 0;
    state.chunks = 0;
}

AM_ProcessFunction AM_Lfo::getProcessFunction() {
    // A lambda without captures converts to a plain function pointer; the object is reached
    // through the entry.
    return [](int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
        static_cast<AM_Lfo*>(entry.module)->run(firstChunk, numChunks, entry, context);
    };
}

void AM_Lfo::run(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    Parameters& p = entry.getParameters<Parameters>();
    const int voice = entry.voiceIndex;
    const int end = firstChunk + numChunks;
    if (!isSingle()) {
        write(entry.getState<State>(), p, firstChunk, numChunks, perVoice ? voice : -1, context);
    } else {
        // Whichever voice comes first runs it for all; they copy what it wrote.
        const int64_t ahead = writtenUntil - context.chunkClock;
        // Counts the chunks of this block that another voice has already written. If the clock is
        // at 1000 and a voice has written up to 1004, ahead is 4 and a voice with end 4 only
        // copies. A mark from the past, or further ahead than a sub-block, counts as nothing
        // written.
        const int written = ahead > 0 && ahead <= chunksPerSubBlock ? std::min(static_cast<int>(ahead), end) : 0;
        const int first = written * k_ValuesPerChunk;
        if (written < end) {
            // Writing begins at written, not at firstChunk: a voice that joins in the middle of
            // the block must not leave a gap in the values that the others copy.
            write(getVoiceState<State>(0), p, written, end - written, -1, context);
            writtenUntil = context.chunkClock + end;
        }
        for (int output = 0; output < numModOutputs; output++) {
            float* row = context.getModulationRow(firstModBuffer + output);
            // The part just written goes out to shared, then the part before it comes in from
            // there, so that the row is complete from 0 to end either way.
            std::copy(row + first, row + end * k_ValuesPerChunk, shared[output] + first);
            std::copy_n(shared[output], first, row);
        }
    }
    if (!perVoice || voice == context.currentVoice) // other voices may run on other threads
        p.valueMeter = context.getModulationRow(firstModBuffer)[end * k_ValuesPerChunk - 1];
}

/// How far the phase moves in a call.
double AM_Lfo::getCycles(const Parameters& p, int frames, int lastValue, AM_ProcessContext& context) const {
    // The note rates are cycles per quarter note: a rate of 1 at tempo 120 gives 2 Hz. The min
    // calls keep both indexes inside their tables.
    const double hertz =
        p.sync >= 0 ? k_NoteRates[std::min(p.sync, 23)] * context.tempo / 60 : secondsRates[std::min(-1 - p.sync, 2)];
    float octaves = 0;
    // The source is read at one value only, the last of the call, so the rate is constant within a
    // call. One octave up doubles it.
    if (perVoice)
        octaves = p.rate + p.rateAmount * context.getModulationRow(p.rateSource)[lastValue];
    const double cycles =
        frames * context.secondsPerFrame * hertz * AM_math::fastPow2(std::clamp(octaves, -100.0f, 100.0f));
    // A NaN fails the comparison and stops the oscillator for this call, instead of staying in the
    // phase for good.
    return cycles > 0 ? std::min<double>(cycles, maxCyclesPerCall) : 0;
}

void AM_Lfo::advanceDelay(State& state, const Parameters& p, int chunks, const AM_ProcessContext& context) const {
    if (state.delayProgress >= 1)
        return;
    const double sampleRate = context.sampleRate;
    const double amount = delayTimeScale * p.delay / 100;
    // The cubic law gives fine control of short delays; the per-group kind is linear unless a
    // delay law is set.
    const double length = perGroup && delayLaw == 0 ? amount : amount * amount * amount;
    // The extra frame keeps the divisor above zero, so with a delay of 0 the fade-in is complete
    // in the first call. Progress counts values, each worth four frames: at 50 percent and scale 1
    // the cubic law gives 4 * 0.125 * sampleRate values, which last 2 seconds.
    const double frames = (4 * length + context.secondsPerFrame) * sampleRate;
    state.delayProgress += static_cast<float>(chunks * k_ValuesPerChunk / frames);
    // Holds the depth at zero for a while before the fade-in: delayStartScale is that time in
    // seconds at a delay of 100 percent. At its default of 0 there is no wait.
    if (state.chunks < static_cast<int>(delayStartScale * sampleRate * p.delay / 100 / k_FramesPerChunk)) {
        state.delayProgress = 0;
        delayIsLogged = false;
    }
    if (state.delayProgress >= 1) {
        state.delayProgress = 1;
        // Voices may finish on several threads at once; exchange lets just one of them log. The
        // plain load before it spares the others a write to shared memory.
        if (!delayIsLogged.load(std::memory_order_relaxed) && !delayIsLogged.exchange(true))
            AM_STD::debugLog("Delay took %f", state.chunks * k_FramesPerChunk * context.secondsPerFrame);
    }
}

/// What delay and modulation leave of the swing.
float AM_Lfo::getDepth(const State& state, const Parameters& p, int value, AM_ProcessContext& context) const {
    const float progress = state.delayProgress;
    const float fadeIn = delayCurve == 0 ? progress : delayCurve == 1 ? progress * progress : 1;
    const float amount = p.depthAmount / 100;
    return fadeIn * (1 - amount + amount * context.getModulationRow(p.depthSource)[value]);
}

float AM_Lfo::getWave(State& state, const Parameters& p, float phase) const {
    const bool secondHalf = phase > 0.5f;
    switch (p.waveform) {
    case 0:
        return std::sin(2 * std::numbers::pi_v<float> * phase);
    case 1:
        return 1 - 4 * std::fabs(phase - 0.5f);
    case 2:
        return 2 * phase - 1;
    case 3:
        return 1 - 2 * phase;
    case 4:
        return secondHalf ? -1 : 1;
    case 5:
        return secondHalf ? 1 : -1;
    case 6:
    case 7:
        // A random value is drawn whenever the phase enters the other half, so twice per cycle.
        // The half is remembered in the state, so the calls have to follow the phase in order.
        if (secondHalf != (state.secondHalf != 0)) {
            state.previousRandom = state.nextRandom;
            state.nextRandom = randomSwing();
            state.secondHalf = secondHalf;
        }
        if (p.waveform == 6)
            return state.previousRandom;
        // Each half is stretched to a whole glide: at phase 0.75 it is 2 * 0.25 = 0.5 of the way
        // to the next value.
        return state.previousRandom + (state.nextRandom - state.previousRandom) * 2 * (phase - (secondHalf ? 0.5f : 0));
    default:
        return 0;
    }
}

void AM_Lfo::getThreeWaves(State& state, const Parameters& p, float phase, Outputs& outputs) const {
    const float corner = std::clamp(p.symmetry / 100, 0.0f, 1.0f);
    const bool rising = phase < corner;
    // A corner of 0 is never divided by, since no phase lies below it; the max covers a corner of
    // 1.
    const float progress = rising ? phase / corner : (phase - corner) / std::max(1 - corner, 1e-6f);
    outputs[0] = rising ? 2 * progress - 1 : 1 - 2 * progress;
    outputs[1] = rising ? -1 : 1;
    outputs[2] =
        rising ? state.previousRandom + (state.nextRandom - state.previousRandom) * progress : state.nextRandom;
}

void AM_Lfo::smooth(State& state, float value, bool jump, float* out, int groups) const {
    if (jump)
        state.target = value;
    // The starting values are copied first because output is overwritten before band is worked out
    // from them. The last one spreads the way to the new value evenly over the call.
    const float starts[4] = {state.output, state.band, state.target, (value - state.target) / groups};
    for (int i = 0; i < groups; i += 4) {
        VF sum(0.0f);
#pragma GCC unroll 4
        for (int k = 0; k < 4; k++)
            sum += VF(starts[k]) * vf_load(responses[k].output + i);
        vf_store(out + i, sum);
    }
    state.output = out[groups - 1];
    state.band = 0;
    for (int k = 0; k < 4; k++)
        state.band += starts[k] * responses[k].band[groups - 1];
    state.target = value;
}

void AM_Lfo::write(State& state, const Parameters& p, int firstChunk, int numChunks, int voice,
                   AM_ProcessContext& context) {
    constexpr int halfCycle = 69;
    const int groups = numChunks * k_ValuesPerChunk;
    const int first = firstChunk * k_ValuesPerChunk;
    const int last = first + groups - 1;
    const int frames = numChunks * k_FramesPerChunk;
    // advanceDelay measures its wait by this count, so it has to go up before that call.
    state.chunks += numChunks;

    if (!perVoice && p.restart > 0 && context.newBar && context.barNumber % p.restart == 0)
        state.phase = 0;
    const double cycles = getCycles(p, frames, last, context);
    const bool jump = state.restartPending;
    if (jump) {
        // Where it would stand had it run since the song began
        state.restartPending = 0;
        const double quarters = frames * context.secondsPerFrame * context.tempo / 60;
        // cycles / quarters is the number of cycles per quarter note: at 2 of them and song
        // position 3.3 the position is 6.6, so the phase is 0.6. With tempo 0 the division is not
        // finite and the phase becomes 0.
        const double position = cycles * context.songPosition / quarters;
        state.phase = std::isfinite(position) ? position - std::floor(position) : 0;
    }
    if (perVoice)
        advanceDelay(state, p, numChunks, context);

    const float offset = p.phase / 100;
    // The polarity is applied before the depth, so a positive swing shrinks towards 0 and not
    // towards its middle.
    const auto shape = [&](float value, int group) {
        if (p.polarity == 1)
            value = (value + 1) / 2;
        return perVoice ? value * getDepth(state, p, group, context) : value;
    };
    // Taken after the restarts above, so that setting the phase back does not count as a new
    // cycle.
    const double before = state.phase;
    if (!perGroup && !threeOutputs) {
        state.phase += cycles;
        if (state.phase > 1)
            state.phase -= 1;
        // Only the value at the end of the call is computed; smooth fills in the way there.
        const float value = shape(getWave(state, p, wrap(state.phase + offset)), last);
        smooth(state, value, jump, context.getModulationRow(firstModBuffer) + first, groups);
        if (before > state.phase)
            sendMessage(0, AM_Message_CycleStart, voice, nullptr);
        return;
    }

    // With three outputs the middle of the cycle is the corner of the triangle, where the square
    // output switches.
    const float half = threeOutputs ? p.symmetry / 100 : 0.5f;
    for (int group = first; group <= last; group++) {
        const float phaseBefore = wrap(state.phase + offset);
        state.phase += cycles / groups;
        if (state.phase > 1)
            state.phase -= 1;
        const float phase = wrap(state.phase + offset);
        // The phase with its offset can only drop by wrapping, so this marks a new cycle. Unlike
        // on the smoothed path, the phase knob moves the moment of the message.
        if (phase < phaseBefore) {
            if (threeOutputs) {
                // The old goal becomes the new start, so the random output goes on without a step.
                // This has to happen before getThreeWaves reads the pair.
                state.previousRandom = state.nextRandom;
                state.nextRandom = randomSwing();
            }
            sendMessage(0, AM_Message_CycleStart, voice, nullptr);
        } else if (phaseBefore < half && phase >= half) {
            sendMessage(0, halfCycle, voice, nullptr);
        }
        Outputs outputs;
        if (threeOutputs)
            getThreeWaves(state, p, phase, outputs);
        else
            outputs[0] = getWave(state, p, phase);
        for (int output = 0; output < numModOutputs; output++)
            context.getModulationRow(firstModBuffer + output)[group] = shape(outputs[output], group);
    }
    state.output = context.getModulationRow(firstModBuffer)[last];
}
