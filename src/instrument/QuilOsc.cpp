/*
 * Adds a wavetable voice to the input bus: the difference of two reads around a running phase,
 * sent through a DC blocker. prepare gives each voice its tables, triggerVoice flags a restart,
 * and render carries it out. In a call, Path first works out phases and offsets for all frames;
 * then render goes in stretches between table changes, where renewTable may draw a new
 * band-limited table into the slot that is not sounding, and Tables blends it in. State carries
 * phase, countdown and filter memory from call to call.
 */
#include "instrument/QuilOsc.h"

#include "circuit/ParameterTable.h"
#include "foundation/RealFFT.h"
#include "foundation/Vector.h"
#include "instrument/OnePole.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

// Row numbers in the table below, counted from 0; a row inserted before one of these shifts it.
enum Param { k_Tune = 1, k_KeyScale = 3, k_WarpSource = 11, k_VibratoSource = 13 };

constexpr int tableSize = 2048;
constexpr int numBins = tableSize / 2;
constexpr float cycle = 1 << 23; // of a phase
constexpr int32_t phaseMask = (1 << 23) - 1;

// clang-format off
using P = QuilOsc::Parameters;
AM_ParameterRow table[] = {
    // short id, name               member               min  max default
    {"Wave",    "WaveForm",       &P::wave,             0,   8,    0},
    {"Tune",    "Tune",           &P::tune,           -24,  24,    0, k_Knob},
    {"KeySrc",  "key source",     &P::keySource,        0,   0,    0, k_FixedSource | AM_Source_KeyFollow},
    {"KeyScl",  "key scale",      &P::keyScale,      -200, 200,  100, k_Knob & ~AM_ParamFlag_Automatable},
    {"TMSrc",   "TuneModSrc",     &P::tuneModSource,    0,   0,    0, k_SourceChoice},
    {"TMDpt",   "TuneModDepth",   &P::tuneModDepth,   -24,  24,    0, k_Knob},
    {"Phse",    "Phase",          &P::phase,            0, 100,   50, k_Knob},
    {"PhsMSrc", "PhaseModSrc",    &P::phaseModSource,   0,   0,    0, k_SourceChoice},
    {"PhsMDpt", "PhaseModDepth",  &P::phaseModDepth,  -50,  50,    0, k_Knob},
    {"InvVol",  "Inverse Volume", &P::inverseVolume, -100, 100, -100, k_Knob},
    {"Sym1",    "WaveWarp",       &P::warp,             0, 100,   50, k_Knob},
    {"WPSrc",   "WarpModSrc",     &P::warpModSource,    0,   0,    0, k_SourceChoice},
    {"WPDpt",   "WarpModDepth",   &P::warpModDepth,  -100, 100,    0, k_Knob},
    {"VtoS",    "Vibrato Src",    &P::vibratoSource,    0,   0,    0, k_FixedSource | AM_ParamFlag_PreferredDefault},
    {"VtoD",    "Vibrato",        &P::vibrato,          0, 100,    0, k_Knob},
};
// clang-format on

/// Fractions of a cycle, below 1, as phases.
__m128i toPhases(VF cycles) {
    // Between 1 and 2 a float's exponent is constant, so its 23 mantissa bits are the fraction
    // itself: 0.25 becomes 1.25, whose mantissa is 2097152, a quarter of 2^23. An input of 1 would
    // come out as 0, hence the limit of 0.999 before the calls.
    return _mm_and_si128(_mm_castps_si128(cycles + vf_one), _mm_set1_epi32(phaseMask));
}

/// Four places in a table, each between two samples.
struct Places {
    int32_t index[4];
    VF fraction;

    explicit Places(__m128i phases) {
        // The mask drops whole cycles, so a phase may overflow or go below zero. Phase 2^21, a
        // quarter of a cycle, gives index 512.
        const __m128i inTable = _mm_and_si128(_mm_srli_epi32(phases, 12), _mm_set1_epi32(tableSize - 1));
        _mm_storeu_si128(reinterpret_cast<__m128i_u*>(index), inTable);
        fraction = VF(_mm_cvtepi32_ps(_mm_and_si128(_mm_srli_epi32(phases, 6), _mm_set1_epi32(63)))) * VF(1 / 64.0f);
    }

    // Loads each sample together with its right neighbour, then sorts the pairs into left and
    // right for the interpolation. Index 2047 reads element 2048, so a table needs the copy of its
    // first sample there.
    VF read(const float* samples) const {
        const auto readPairs = [&](int first, int second) {
            const __m128i low = _mm_loadl_epi64(reinterpret_cast<const __m128i_u*>(samples + index[first]));
            return _mm_loadh_pi(_mm_castsi128_ps(low), reinterpret_cast<const __m64*>(samples + index[second]));
        };
        const __m128 low = readPairs(0, 1), high = readPairs(2, 3);
        const VF left = _mm_shuffle_ps(low, high, _MM_SHUFFLE(2, 0, 2, 0));
        const VF right = _mm_shuffle_ps(low, high, _MM_SHUFFLE(3, 1, 3, 1));
        return left + (right - left) * fraction;
    }
};

/// Bends a curve along its time; both ends stay.
void warpPhase(const float* curve, float warp, float* out) {
    // a1 - a2 + a3 is 1 whatever the warp, which pins the end. With warp 0 the line is straight;
    // with 0.5 the middle of the output already reads three quarters into the curve.
    const float a1 = 3 * warp, a2 = 6.5f * warp, a3 = 1 + 3.5f * warp;
    for (int i = 0; i < tableSize; i++) {
        const float d = i * 0.0004885198f;
        const float position = ((a1 * d - a2) * d + a3) * d * (tableSize - 2);
        const int index = std::clamp(static_cast<int>(position), 0, tableSize - 2);
        out[i] = curve[index] + (curve[index + 1] - curve[index]) * (position - index);
    }
}

void drawCubic(float* curve) {
    constexpr int falling = 1536;
    for (int i = 0; i < falling; i++) {
        const float f = 1 - i * 0.0013029316f;
        curve[i] = f * f * f;
    }
    for (int i = 0; i < tableSize - falling; i++)
        curve[falling + i] = curve[falling - 1 - 3 * i];
}

void drawParabolas(float* curve) {
    for (int i = 0; i < 512; i++) {
        const float f = -1 + i / 256.0f;
        curve[i] = curve[1023 - i] = std::fabs(f) * f;
    }
    for (int i = 0; i < 1024; i++)
        curve[1024 + i] = -curve[1023 - i];
}

void drawPulses(float* curve) {
    std::fill_n(curve, tableSize, 0.0f);
    std::fill_n(curve, 16, 2.0f);
    std::fill_n(curve + 500, 16, -2.0f);
}

/// A falling saw in the middle, towards a triangle above, bent below.
void drawSaw(float* curve, float warp) {
    // bend goes from 1 at warp 0, where the curve is 1.5 * f^5, to 0 at warp 0.5, where the plain
    // saw is left and the other branch takes over without a jump.
    if (warp <= 0.5f) {
        const float bend = 1 - 2 * warp;
        for (int i = 0; i < tableSize; i++) {
            const float f = 1 - i / 1024.0f;
            curve[i] = (1.5f * f * f * f * f * f - f) * bend + f;
        }
        return;
    }
    const float v = 2 * (warp - 0.5f);
    // A warp of 0.75 gives v = 0.5 and a rise over 128 samples; a warp of 1 gives 512, the
    // triangle. With corner 0 the division by it is not reached.
    const int corner = static_cast<int>(512 * v * v);
    for (int i = 0; i < 1024; i++) {
        curve[i] = i < corner ? static_cast<float>(i) / corner : 1 - static_cast<float>(i - corner) / (1024 - corner);
        curve[2047 - i] = -curve[i];
    }
}

} // namespace

/// The tables of a voice, and what drawing them needs: voices can be rendered on several threads.
struct QuilOsc::WaveTables {
    float slots[2][tableSize + 4] = {}; // a copy of the first sample follows the last one
    // Also scratch: buildWaveTable puts the trimmed spectrum here, so the shape's signal is lost
    // once a table is built.
    float signal[tableSize];
    float spectrum[tableSize]; // of the shape, with all its harmonics
    AM_RealFFT fft{tableSize};
};

/// What sounds: the newest table, and the one before while it fades out.
struct QuilOsc::Tables {
    const float* newest;
    const float* previous;
    VF weight, fade; // of the previous one, and how much of it goes per 4 frames

    // Has to be built before render lowers the countdown. With a full countdown of 344 groups, the
    // previous table's weight starts at 1 - 1/1376 and reaches 0 with the fourth frame of the last
    // group.
    Tables(const State& state, int groupsPerTable)
        : newest(state.tables->slots[state.newest]),
          previous(state.fades ? state.tables->slots[1 - state.newest] : nullptr),
          weight((VF(4.0f * state.countdown) - VF(1, 2, 3, 4)) * VF(0.25f / groupsPerTable)),
          fade(1.0f / groupsPerTable) {}

    /// group: how many groups of 4 frames after the first ones
    VF read(__m128i phases, int group) const {
        const Places places(phases);
        const VF value = places.read(newest);
        return previous ? value + (places.read(previous) - value) * (weight - VF(group) * fade) : value;
    }
};

QuilOsc::QuilOsc(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_PerChannel, table, 1, 0, 0);
}

QuilOsc::~QuilOsc() = default;

bool QuilOsc::isRandomized(int index) {
    return index != k_Tune && index != k_KeyScale && index != k_WarpSource && index != k_VibratoSource;
}

void QuilOsc::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    if (type == AM_VoiceEvent_Start)
        getVoiceState<State>(voice).fresh = 1;
}

void QuilOsc::prepare() {
    // State holds a raw pointer to tables that tablesOfVoices owns. They are allocated one by one,
    // so growing the vector leaves their addresses as they are.
    tablesOfVoices.resize(voiceCount);
    for (int voice = 0; voice < voiceCount; voice++) {
        if (!tablesOfVoices[voice])
            tablesOfVoices[voice] = std::make_unique<WaveTables>();
        State& state = getVoiceState<State>(voice);
        state.fresh = 1;
        state.tables = tablesOfVoices[voice].get();
    }
}

/// The curve and what it is made of.
void QuilOsc::drawShape(WaveTables& tables, int wave, float warp) {
    float* const curve = tables.spectrum; // not needed yet
    switch (wave) {
    case 1:
        drawCubic(curve);
        warpPhase(curve, warp, tables.signal);
        break;
    case 3:
        drawParabolas(curve);
        warpPhase(curve, warp, tables.signal);
        break;
    case 4:
        drawPulses(curve);
        warpPhase(curve, warp, tables.signal);
        break;
    default:
        drawSaw(tables.signal, warp);
    }
    tables.fft.forward(tables.spectrum, tables.signal);
    tables.spectrum[0] = tables.spectrum[1] = tables.spectrum[numBins] = 0;
}

/// The shape's harmonics below that one.
void QuilOsc::buildWaveTable(WaveTables& tables, int harmonics, float* destination) {
    constexpr float scale = 1 / 4096.0f;
    for (int part : {0, numBins}) { // real, imaginary
        const float* from = tables.spectrum + part;
        float* to = tables.signal + part;
        for (int i = 0; i < harmonics; i++)
            to[i] = from[i] * scale;
        std::fill(to + harmonics, to + numBins, 0.0f);
    }
    tables.fft.inverse(tables.signal, destination);
    // Places::read takes this as the right neighbour of sample 2047.
    destination[tableSize] = destination[0];
}

/// A new table is due. It is drawn beside the one that sounds, and fades in until the next one.
void QuilOsc::renewTable(State& state, int wave, float warp, float increment, int groups) {
    const bool isFirst = state.harmonics == 0;
    const bool sameShape = !isFirst && wave == state.wave && warp == state.warp;
    // The harmonic that lands on half the sample rate: 440 Hz at 44100 moves 20.4 samples a frame,
    // and 1024 / 20.4 is about 50. An increment of 0 gives infinity, which the clamp turns into
    // 1023.
    const float limit = numBins / (increment * (tableSize / cycle));
    // Index 0 of the spectrum is cleared, so a count of 1 means silence; that happens above a
    // quarter of the sample rate.
    const int harmonics = static_cast<int>(std::clamp(limit, 1.0f, 1023.0f));

    // Set before the early return, so a table that is kept gets examined again after a full
    // interval. With a limit of 50.1, tables made for 49 to 51 harmonics are kept: 51 reaches up
    // to harmonic 50.
    state.countdown = groups;
    state.fades = false;
    // The table that sounds will do while no harmonic is too high and at most the top 3 % are missing.
    if (sameShape && state.harmonics - 1 <= limit && state.harmonics >= harmonics - harmonics / 32)
        return;
    // A change of pitch alone can reuse the spectrum from the last drawing.
    if (!sameShape)
        drawShape(*state.tables, wave, warp);
    state.wave = wave;
    state.warp = warp;
    state.harmonics = harmonics;
    // The other slot is free, since its fade has run out with the countdown. A first table has
    // nothing to fade from.
    state.newest = 1 - state.newest;
    buildWaveTable(*state.tables, harmonics, state.tables->slots[state.newest]);
    state.fades = !isFirst;
}

/// Where a voice is in its cycle during a call, and how far from there it reads. One entry per 4 frames.
struct QuilOsc::Path {
    alignas(16) uint32_t increments[k_ValuesPerSubBlock]; // of the phase, per frame
    __m128i phases[k_ValuesPerSubBlock];
    __m128i offsets[k_ValuesPerSubBlock];

    void plan(State& state, const Parameters& p, int first, int groups, AM_ProcessContext& context) {
        const float* vibrato = context.getModulationRow(p.vibratoSource) + first;
        const float* key = context.getModulationRow(p.keySource) + first;
        const float* tuneMod = context.getModulationRow(p.tuneModSource) + first;
        const float* phaseMod = context.getModulationRow(p.phaseModSource) + first;
        __m128i phase = _mm_set1_epi32(state.phase);
        // Spreads one increment over four frames without multiplying: phase 1000 and increment 100
        // give 1000, 1100, 1200, 1300, and 1400 for the next group. Overflow of the 32 bits does
        // no harm, as 2^32 is a whole number of cycles.
        const auto place = [&](int group, __m128i increment, __m128i offset) {
            const __m128i odd = _mm_and_si128(increment, _mm_setr_epi32(0, -1, 0, -1));
            const __m128i later = _mm_and_si128(_mm_slli_epi32(increment, 1), _mm_setr_epi32(0, 0, -1, -1));
            phases[group] = _mm_add_epi32(phase, _mm_add_epi32(odd, later));
            offsets[group] = offset;
            phase = _mm_add_epi32(phase, _mm_slli_epi32(increment, 2));
        };
        // Each pass does four groups, so groups has to be a multiple of 4; otherwise state.phase
        // would move on too far.
        for (int group = 0; group < groups; group += 4) {
            // With tune and all modulation at 0 this is 7 semitones above 110 Hz, about 164.8 Hz.
            // Key scale 100 adds 64 semitones per unit of the key source, vibrato 100 half a
            // semitone per unit of its own.
            const VF semitones = VF(p.tune + 76 - 69) + VF(0.005f * p.vibrato) * vf_load(vibrato + group) +
                                 VF(0.64f * p.keyScale) * vf_load(key + group) +
                                 VF(p.tuneModDepth) * vf_load(tuneMod + group);
            const VF cycles = AM_math::fastPow2(semitones * VF(1 / 12.0f)) * VF(110 * context.secondsPerFrameFloat);
            // Counted to one side: a phase of 50 gives 0.25, and the read points, one on either
            // side, are half a cycle apart.
            const VF distance = VF(0.01f * p.phaseModDepth) * vf_load(phaseMod + group) + VF(0.005f * p.phase);
            const __m128i increment = toPhases(vf_min(cycles, VF(0.999f)));
            const __m128i offset = toPhases(vf_min(vf_max(distance, VF(0.001f)), VF(0.999f)));
            _mm_store_si128(reinterpret_cast<__m128i*>(increments + group), increment);
            place(group, _mm_shuffle_epi32(increment, 0x00), _mm_shuffle_epi32(offset, 0x00));
            place(group + 1, _mm_shuffle_epi32(increment, 0x55), _mm_shuffle_epi32(offset, 0x55));
            place(group + 2, _mm_shuffle_epi32(increment, 0xAA), _mm_shuffle_epi32(offset, 0xAA));
            place(group + 3, _mm_shuffle_epi32(increment, 0xFF), _mm_shuffle_epi32(offset, 0xFF));
        }
        state.phase = _mm_cvtsi128_si32(phase);
    }
};

void QuilOsc::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State& state = entry.getState<State>();
    if (!state.tables) {
        std::printf("myData->WaveTables is NULL\n");
        return;
    }
    // Clearing harmonics and countdown makes the loop below draw a table at once, without a fade
    // from the previous note. The pointer to the tables has to survive.
    if (state.fresh) {
        WaveTables* const tables = state.tables;
        state = {};
        state.tables = tables;
    }

    const int groups = numChunks * k_ValuesPerChunk;
    Path path;
    path.plan(state, p, firstChunk * k_ValuesPerChunk, groups, context);
    const float warpMod = context.getModulationRow(p.warpModSource)[(firstChunk + numChunks) * k_ValuesPerChunk - 1];
    const float warp = std::min(std::max(0.0f, 0.01f * p.warpModDepth * warpMod + 0.01f * p.warp), 1.0f);

    // -100 gives 0, the first point alone; 0 gives one half each; 100 gives 1, the second alone.
    const float second = 0.005f * p.inverseVolume + 0.5f; // share of the inverted second read point
    // About 1/32 second: 44100 / 128 is 344 groups of 4 frames. At least 1, or the loop below
    // would not advance and the fade would divide by 0.
    const int groupsPerTable = std::max(static_cast<int>(context.sampleRate) / 128, 1);
    VF samples[k_ValuesPerSubBlock];
    for (int group = 0; group < groups;) {
        if (state.countdown <= 0)
            renewTable(state, p.wave, warp, path.increments[group], groupsPerTable);
        const Tables tables(state, groupsPerTable);
        const int end = std::min(group + state.countdown, groups);
        state.countdown -= end - group;
        for (int i = 0; group < end; group++, i++) {
            VF sample(0.0f);
            if (second != 1)
                sample = tables.read(_mm_sub_epi32(path.phases[group], path.offsets[group]), i) * VF(1 - second);
            if (second != 0)
                sample -= tables.read(_mm_add_epi32(path.phases[group], path.offsets[group]), i) * VF(second);
            samples[group] = sample;
        }
    }

    // At 44100 this keeps about 0.997 per frame, which puts the corner near 20 Hz.
    const OnePole blocker(1 - 126 * context.secondsPerFrameFloat);
    const float* in = context.getBusRow(entry.inputChannel) + firstChunk * k_FramesPerChunk;
    float* out = context.getBusRow(entry.outputChannel) + firstChunk * k_FramesPerChunk;
    float lastSample = state.lastSample, lastOutput = state.blocker;
    for (int group = 0; group < groups; group++) {
        const VF change = samples[group] - takeEarlier(samples[group], lastSample);
        vf_store(out + 4 * group, vf_load(in + 4 * group) + blocker.run(change, lastOutput));
    }
    state.lastSample = lastSample;
    state.blocker = lastOutput;
}
