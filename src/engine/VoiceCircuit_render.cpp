// Up to four voices for some chunks: of each its modulation sources and its fades, then their modules.

#include "engine/VoiceCircuit.h"
#include "foundation/Vector.h"

#include <algorithm>
#include <cmath>

namespace {

// Renders a group of voices over a run of chunks. For each voice startRender fills the modulation
// rows: last known values for the modules' rows, then routes, then the circuit's own sources from
// writeSources. After that renderVoices runs the modules in order, with the whole group in each
// module before the next one. What must last from run to run lives in the voice record: glide
// progress, pressure, gate level, fade counter and the last value of each modulation row, which is
// saved at the end and read back by the next startRender.
constexpr int pitchWheelBuffer = 2; // of the main loop, the first circuit that takes modulation buffers
// KeyFollow is 0 at key 64 and moves by 1/64 per semitone, so keys 0 to 128 span -1 to 1.
constexpr float perSemitone = 1 / 64.0f;

// Offsets from firstModBuffer, in the order of the names in getModulationOutputName.
enum Source { Gate, Velocity, Pressure, KeyFollow, KeyFollow2, Alternate, Random, Stack };

/// A glide in KeyFollow units: where it stands and how far it moves per 4 frames.
struct Ramp {
    float value, step;
};

// Moves progress on by the given chunks and returns the straight line for them. It changes the
// voice's progress, so it must run once per voice and run of chunks; a second call would make the
// glide too fast.
Ramp advanceGlide(float& progress, float from, float target, float length, bool byRate, int chunks,
                  float secondsPerFrame) {
    if (progress >= 1)
        return {target, 0};
    constexpr float slowest = 4; // seconds, for the whole way or an octave
    // Converts a KeyFollow distance to octaves: 12/64 times 64/12 is 1.
    constexpr float octaves = 64 / 12.0f;
    const float distance = target - from;
    // The time grows with the cube of the length: 1 takes 4 seconds, 0.5 takes half a second. By
    // rate, these times hold per octave, and two octaves take twice as long.
    float rate = k_FramesPerChunk * secondsPerFrame / (slowest * length * length * length); // per chunk
    if (byRate && distance != 0)
        rate /= std::fabs(distance) * octaves;
    const float start = distance * progress + from;
    progress = std::min(progress + rate * chunks, 1.0f); // a glide without length has arrived
    return {start, (distance * progress + from - start) / (chunks * k_ValuesPerChunk)};
}

} // namespace

// Gives the routes their sources at a single position, the last value of the run. It uses the
// target pitches without the glide, and writeSources fills the complete rows afterwards.
void AM_VoiceCircuitMin::setRouteSources(const AM_VoiceRecord& voice, int lastValue, AM_ProcessContext& context) const {
    const float detune = numModOutputs > 5 ? values.stackDetune[voice.stackIndex & 7] : 0;
    const float wheel = context.getModulationRow(pitchWheelBuffer)[lastValue];
    // Down and up have ranges of their own: a wheel at -0.5 with bendDown 2 lowers the pitch by
    // one semitone.
    const float bend = (wheel < 0 ? values.bendDown : values.bendUp) * wheel;
    const float offset = (bend + values.fineTune * 0.01f) * perSemitone;
    const auto set = [&](int source, float value) {
        // A reduced circuit has fewer rows; writing on would hit the buffers behind its own.
        if (source < numModOutputs)
            context.getModulationRow(firstModBuffer + source)[lastValue] = value;
    };
    set(Gate, voice.gateLevel);
    set(Velocity, voice.velocity);
    set(Pressure, voice.keyPressure);
    set(KeyFollow, offset + (detune + voice.pitch - 64) * perSemitone);
    set(KeyFollow2, offset + (detune + voice.pitch2 - 64) * perSemitone);
}

void AM_VoiceCircuitMin::writeSources(int firstChunk, int numChunks, int index, AM_ProcessContext& context) {
    AM_VoiceRecord& voice = voices[index];
    const int first = firstChunk * k_ValuesPerChunk;
    const int steps = numChunks * k_ValuesPerChunk;
    const float* wheel = context.getModulationRow(pitchWheelBuffer) + first;
    // The first wheel value picks the range for the whole run, even if the wheel crosses the
    // middle within it.
    const float bend = (wheel[0] < 0 ? values.bendDown : values.bendUp) * perSemitone;
    const float fineTune = values.fineTune * 0.01f * perSemitone;
    const float detune = numModOutputs > 5 ? values.stackDetune[voice.stackIndex & 7] : 0;

    float lengthFactor = 1;
    // A spread of -1 shortens the length to 0.1 of the setting and 1 stretches it to 1.9, so it
    // stays above zero in that range.
    if (glideSpreadTable && *glideSpreadTable && glideSpreadCount >= 1)
        lengthFactor += 0.9f * (*glideSpreadTable)[index % glideSpreadCount];
    const auto follow = [&](float pitch) { return (detune + pitch - 64) * perSemitone; };
    const bool byRate = values.glideMode == 1;
    const Ramp key = advanceGlide(voice.glideProgress, follow(voice.glideStart), follow(voice.pitch),
                                  values.glide * 0.01f * lengthFactor, byRate, numChunks, context.secondsPerFrameFloat);
    // glide2 is relative to glide. With 50 and -100 the sum is negative, and the limit at 0 makes
    // this glide arrive at once.
    const Ramp key2 = advanceGlide(voice.glideProgress2, follow(voice.glideStart2), follow(voice.pitch2),
                                   std::max((values.glide2 + values.glide) * 0.01f * lengthFactor, 0.0f), byRate,
                                   numChunks, context.secondsPerFrameFloat);

    // Takes the values of sources without a row, so the loop needs no cases. It holds one
    // sub-block, which limits numChunks.
    float scratch[k_ValuesPerSubBlock];
    const auto getRow = [&](int source) {
        return source < numModOutputs ? context.getModulationRow(firstModBuffer + source) + first : scratch;
    };

    const float pressureStep =
        std::clamp((keyPressure[voice.struckKey] - voice.keyPressure) / steps, -0.0003f, 0.0003f);
    const VF count(0, 1, 2, 3);
    float* pressure = getRow(Pressure);
    float* gate = getRow(Gate);
    float* keyFollow = getRow(KeyFollow);
    float* keyFollow2 = getRow(KeyFollow2);
    // Writes four values at a time, so steps must be a multiple of 4.
    for (int i = 0; i < steps; i += 4) {
        const VF step = VF(static_cast<float>(i)) + count;
        // The fade is linear and held at zero; its square is stored, so a level of 0.5 comes out
        // as 0.25.
        const VF level = vf_max(VF(voice.gateLevel) - VF(voice.fadeRate) * step, vf_zero);
        const VF bent = VF(bend) * vf_load(wheel + i) + VF(fineTune);
        vf_store(pressure + i, VF(voice.keyPressure) + VF(pressureStep) * (step + vf_one));
        vf_store(gate + i, level * level);
        vf_store(keyFollow + i, bent + VF(key.value) + VF(key.step) * step);
        vf_store(keyFollow2 + i, bent + VF(key2.value) + VF(key2.step) * step);
    }
    // Carries on where the row ended: the + vf_one above makes its last value equal to this one.
    voice.keyPressure += steps * pressureStep;
    voice.gateLevel -= steps * voice.fadeRate;
    if (voice.gateLevel < 0) {
        voice.gateLevel = 0;
        voice.fadeRate = 0;
    }

    std::fill_n(getRow(Velocity), steps, voice.velocity);
    if (numModOutputs > 5) {
        std::fill_n(getRow(Alternate), steps, voice.alternate);
        std::fill_n(getRow(Random), steps, voice.random);
        std::fill_n(getRow(Stack), steps, voice.stackSpread);
    }
}

/// The modulation that a voice starts with, and where its fade stands after these chunks.
void AM_VoiceCircuitMin::startRender(const VoiceGroup& group, int index, AM_ProcessContext& context) {
    AM_VoiceRecord& voice = voices[index];
    const int lastValue = (group.firstChunk + group.numChunks) * k_ValuesPerChunk - 1;

    // Modules start from the values that this voice had last.
    for (int i = firstModBuffer + numModOutputs; i < context.modulationBufferCount; i++)
        std::fill_n(context.getModulationRow(i), lastValue + 1, voice.modValues[i]);
    // The routes need the rows filled above and the sources at lastValue, so they come after the
    // first and before modules run.
    if (context.routeCapacity != 0) {
        setRouteSources(voice, lastValue, context);
        applyRoutes(context, lastValue);
    }
    context.currentNote = voice.noteIndex;
    context.currentVelocity = static_cast<int>(voice.velocity * 127);
    writeSources(group.firstChunk, group.numChunks, index, context);

    context.sourceActivity[firstModBuffer] = 1;
    // Counts in chunks; k_NoFade means that no fade is under way.
    if (voice.fadeCounter < AM_VoiceRecord::k_NoFade) {
        voice.fadeCounter -= group.numChunks;
        if (voice.fadeCounter <= 0) {
            voice.fadeCounter = 0;
            voice.fadeRate = 0;
            voice.gateLevel = 0;
            context.sourceActivity[firstModBuffer] = 0;
            // A stolen voice is available again only now that its fade is over.
            if (voice.playing == AM_VoiceRecord::Stolen)
                voice.playing = AM_VoiceRecord::Free;
        }
    }
}

/// Module by module. Voices share the rows that they are mixed into, and nothing else that they write: the first ones
/// have modulation of their own, the last one leaves its modulation in the context.
void AM_VoiceCircuitMin::renderVoices(const VoiceGroup& group, const AM_ModuleEntry& entry,
                                      AM_ProcessContext& context) {
    // One context fewer than voices, because the last voice works in the caller's.
    std::array<VoiceContext, k_VoicesPerGroup - 1> ownContexts;
    std::array<AM_VoiceRun, k_VoicesPerGroup> allRuns;
    const std::span runs(allRuns.data(), group.count);
    for (int i = 0; i < group.count; i++) {
        const bool isLast = i == group.count - 1;
        if (!isLast)
            ownContexts[i].copy(context, firstModBuffer + numModOutputs); // startRender fills the other buffers
        runs[i].context = isLast ? &context : &ownContexts[i];
        startRender(group, group.voices[i], *runs[i].context);
    }

    for (int slot : getOrder()) {
        for (int i = 0; i < group.count; i++) {
            // Voices have copies of a module's state at a fixed distance in 32-bit words: with a
            // stride of 100, voice 3 lies 300 words on.
            const int offset = childStrideWords * group.voices[i];
            // Must be read before getEntry overwrites the run's entry. It passes the flag from
            // module to module, so the last one's answer is still there at the end.
            const int ended = runs[i].entry.flags & AM_ModuleEntry::EndOfVoice; // as the last module left it
            AM_ModuleEntry& copy = runs[i].entry = getEntry(slot);
            copy.state = static_cast<uint32_t*>(copy.state) + offset;
            copy.voiceIndex = static_cast<uint8_t>(group.voices[i]);
            copy.voiceStateOffset = offset;
            // Counts by the place in the group, not by voice number, so voices of a group get
            // separate channels.
            copy.inputChannel += i * numChannels;
            copy.outputChannel += i * numChannels;
            copy.runFlag = entry.runFlag;
            copy.flags = (copy.flags & ~AM_ModuleEntry::EndOfVoice) | ended;
            // The entry's counter refers to the start of the call. With 10 chunks left and a group
            // that begins 4 chunks in, 6 remain.
            copy.setFadeCounter(std::max(copy.getFadeCounter() - (group.firstChunk - callFirst), 0));
        }
        runModule(group.firstChunk, group.numChunks, runs);
    }
    // Waits until the last module has run, since the modules read the parameters that the routes
    // have moved.
    if (context.routeCapacity != 0)
        restoreRoutes(context);

    const int lastValue = (group.firstChunk + group.numChunks) * k_ValuesPerChunk - 1;
    for (int i = 0; i < group.count; i++) {
        AM_VoiceRecord& voice = voices[group.voices[i]];
        // The modules have reported the end, so the voice can take a new note.
        if (runs[i].entry.flags & AM_ModuleEntry::EndOfVoice)
            voice.playing = AM_VoiceRecord::Free;
        // Covers the circuit's own rows too; the next startRender begins from these values.
        for (int buffer = 0; buffer < context.modulationBufferCount; buffer++)
            voice.modValues[buffer] = runs[i].context->getModulationRow(buffer)[lastValue];
    }
}
