#include "instrument/QuilOsc.h"

#include "foundation/MathUtil.h"
#include "foundation/RealFFT.h"
#include "foundation/Vector.h"
#include "instrument/ParameterTable.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>

namespace {

enum Param { k_Tune = 1, k_KeyScale = 3, k_WarpSource = 11, k_VibratoSource = 13 };

constexpr int tableSize = 2048;
constexpr int numBins = tableSize / 2;
constexpr uint32_t phaseMask = (1u << 23) - 1;

// clang-format off
AM_ParamInfo table[] = {
    // short id           name              kind   min  max default flags
    parameterRow("Wave",    "WaveForm",       0,    0,   8,    0, 0),
    parameterRow("Tune",    "Tune",           1,  -24,  24,    0, 0xF),
    parameterRow("KeySrc",  "key source",     0,    0,   0,    0, 0x20110),
    parameterRow("KeyScl",  "key scale",      1, -200, 200,  100, 0xB),
    parameterRow("TMSrc",   "TuneModSrc",     0,    0,   0,    0, 0x14),
    parameterRow("TMDpt",   "TuneModDepth",   1,  -24,  24,    0, 0xF),
    parameterRow("Phse",    "Phase",          1,    0, 100,   50, 0xF),
    parameterRow("PhsMSrc", "PhaseModSrc",    0,    0,   0,    0, 0x14),
    parameterRow("PhsMDpt", "PhaseModDepth",  1,  -50,  50,    0, 0xF),
    parameterRow("InvVol",  "Inverse Volume", 1, -100, 100, -100, 0xF),
    parameterRow("Sym1",    "WaveWarp",       1,    0, 100,   50, 0xF),
    parameterRow("WPSrc",   "WarpModSrc",     0,    0,   0,    0, 0x14),
    parameterRow("WPDpt",   "WarpModDepth",   1, -100, 100,    0, 0xF),
    parameterRow("VtoS",    "Vibrato Src",    0,    0,   0,    0, 0x800110),
    parameterRow("VtoD",    "Vibrato",        1,    0, 100,    0, 0xF),
};
// clang-format on

/// The low 23 bits of a fraction of a cycle.
uint32_t toPhase(float cycles) {
    return std::bit_cast<uint32_t>(1 + cycles) & phaseMask;
}

/// Four points of a table, between two samples each.
VF read(const float* samples, __m128i phases) {
    const __m128i index = _mm_srli_epi32(phases, 12);
    const __m128i sixtyFourths = _mm_and_si128(_mm_srli_epi32(phases, 6), _mm_set1_epi32(63));
    const VF fraction = VF(_mm_cvtepi32_ps(sixtyFourths)) * VF(1 / 64.0f);
    alignas(16) int32_t at[4];
    _mm_store_si128(reinterpret_cast<__m128i*>(at), index);
    const auto pair = [&](int lane) {
        return _mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i_u*>(samples + at[lane])));
    };
    const __m128 low = _mm_movelh_ps(pair(0), pair(1));
    const __m128 high = _mm_movelh_ps(pair(2), pair(3));
    const VF left = _mm_shuffle_ps(low, high, _MM_SHUFFLE(2, 0, 2, 0));
    const VF right = _mm_shuffle_ps(low, high, _MM_SHUFFLE(3, 1, 3, 1));
    return left + (right - left) * fraction;
}

/// Bends a curve along its time; both ends stay.
void warpPhase(const float* curve, float warp, float* out) {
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
    if (warp <= 0.5f) {
        const float bend = 1 - 2 * warp;
        for (int i = 0; i < tableSize; i++) {
            const float f = 1 - i / 1024.0f;
            curve[i] = (1.5f * f * f * f * f * f - f) * bend + f;
        }
        return;
    }
    const float v = 2 * (warp - 0.5f);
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
    float signal[tableSize];
    float spectrum[tableSize];
    AM_RealFFT fft{tableSize};
};

QuilOsc::QuilOsc(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_PerChannel, std::size(table), 1, 0, 0);
}

QuilOsc::~QuilOsc() = default;

AM_ParamInfo* QuilOsc::getParameterInfo(int index) {
    return index >= 0 && index < numParameters ? &table[index] : nullptr;
}

void* QuilOsc::getParameterPointer(int index) {
    Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    void* const cells[] = {&p.wave,         &p.tune,          &p.keySource,      &p.keyScale,      &p.tuneModSource,
                           &p.tuneModDepth, &p.phase,         &p.phaseModSource, &p.phaseModDepth, &p.inverseVolume,
                           &p.warp,         &p.warpModSource, &p.warpModDepth,   &p.vibratoSource, &p.vibrato};
    return index >= 0 && index < numParameters ? cells[index] : nullptr;
}

bool QuilOsc::isRandomized(int index) {
    return index != k_Tune && index != k_KeyScale && index != k_WarpSource && index != k_VibratoSource;
}

void QuilOsc::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    if (type == 1)
        getVoiceState<State>(voice).fresh = 1;
}

void QuilOsc::prepare() {
    tablesOfVoices.resize(voiceCount);
    for (int voice = 0; voice < voiceCount; voice++) {
        if (!tablesOfVoices[voice])
            tablesOfVoices[voice] = std::make_unique<WaveTables>();
        State& state = getVoiceState<State>(voice);
        state.fresh = 1;
        state.tables = tablesOfVoices[voice].get();
    }
}

void QuilOsc::buildWaveTable(WaveTables& tables, const Drawing& drawing, float* destination) {
    switch (drawing.wave) {
    case 1:
        drawCubic(destination);
        warpPhase(destination, drawing.warp, tables.signal);
        break;
    case 3:
        drawParabolas(destination);
        warpPhase(destination, drawing.warp, tables.signal);
        break;
    case 4:
        drawPulses(destination);
        warpPhase(destination, drawing.warp, tables.signal);
        break;
    default:
        drawSaw(tables.signal, drawing.warp);
    }

    float* const real = tables.spectrum;
    float* const imaginary = tables.spectrum + numBins; // from bin 1 on
    tables.fft.forward(tables.spectrum, tables.signal);
    real[0] = real[1] = real[numBins] = 0;
    std::fill(real + drawing.harmonics, real + numBins, 0.0f);
    std::fill(imaginary + drawing.harmonics, imaginary + numBins, 0.0f);
    tables.fft.inverse(tables.spectrum, tables.signal);

    constexpr float scale = 1 / 4096.0f;
    for (int i = 0; i < tableSize; i++)
        destination[i] = tables.signal[i] * scale;
    destination[tableSize] = destination[0];
}

/// Draws into the table that does not sound, then fades it in until the next one is due.
void QuilOsc::renewTable(State& state, const Drawing& drawing, bool isFirst, int groups) {
    state.countdown = groups;
    state.weight = 0;
    state.weightStep = 0;
    if (!isFirst && drawing == state.drawing)
        return;
    state.drawing = drawing;
    state.newest = isFirst ? 0 : 1 - state.newest;
    buildWaveTable(*state.tables, drawing, state.tables->slots[state.newest]);
    if (!isFirst) {
        state.weight = 1;
        state.weightStep = -1.0f / (4 * groups);
    }
}

void QuilOsc::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State& stored = entry.getState<State>();
    if (!stored.tables) {
        std::printf("myData->WaveTables is NULL\n");
        return;
    }
    State state = stored;
    bool isFirst = false;
    if (state.fresh) {
        state = {};
        state.tables = stored.tables;
        isFirst = true;
    }

    const int first = firstChunk * k_ValuesPerChunk;
    const int last = first + numChunks * k_ValuesPerChunk - 1;
    const float* vibrato = context.getModulationRow(p.vibratoSource);
    const float* key = context.getModulationRow(p.keySource);
    const float* tuneMod = context.getModulationRow(p.tuneModSource);
    const float* phaseMod = context.getModulationRow(p.phaseModSource);
    float* out = context.getBusRow(entry.inputChannel) + firstChunk * k_FramesPerChunk;

    const float second = 0.005f * p.inverseVolume + 0.5f; // share of the inverted second read point
    const float keep = 1 - 126 * context.secondsPerFrameFloat;
    const int groupsPerTable = std::max(static_cast<int>(context.sampleRate) / 128, 1);

    for (int group = first; group <= last; group++) {
        const float octaves = (p.tune + 76 + 0.005f * p.vibrato * vibrato[group] + 0.64f * p.keyScale * key[group] +
                               p.tuneModDepth * tuneMod[group] - 69) *
                              (1 / 12.0f);
        const uint32_t increment = toPhase(110 * AM_math::fastPow2(octaves) * context.secondsPerFrameFloat);
        const float distance = 0.01f * p.phaseModDepth * phaseMod[group] + 0.005f * p.phase;
        const uint32_t offset = toPhase(std::min(std::max(0.001f, distance), 0.999f));

        if (--state.countdown <= 0) {
            const float warp =
                0.01f * p.warpModDepth * context.getModulationRow(p.warpModSource)[last] + 0.01f * p.warp;
            const float harmonics = numBins / (increment * (tableSize / 8388608.0f));
            const Drawing drawing = {p.wave, std::min(std::max(0.0f, warp), 1.0f),
                                     static_cast<int32_t>(std::clamp(harmonics, 1.0f, 1023.0f))};
            renewTable(state, drawing, isFirst, groupsPerTable);
            isFirst = false;
        }

        const float* current = state.tables->slots[state.newest];
        const float* previous = state.tables->slots[1 - state.newest];
        const __m128i mask = _mm_set1_epi32(phaseMask);
        const __m128i phases =
            _mm_add_epi32(_mm_set1_epi32(state.phase), _mm_setr_epi32(0, increment, 2 * increment, 3 * increment));
        const VF weight = VF(state.weight) + VF(state.weightStep) * VF(1, 2, 3, 4);
        const auto readBoth = [&](__m128i at) {
            at = _mm_and_si128(at, mask);
            const VF value = read(current, at);
            return state.weightStep == 0 ? value : value + (read(previous, at) - value) * weight;
        };
        VF samples(0.0f);
        if (second != 1)
            samples = readBoth(_mm_sub_epi32(phases, _mm_set1_epi32(offset))) * VF(1 - second);
        if (second != 0)
            samples -= readBoth(_mm_add_epi32(phases, _mm_set1_epi32(offset))) * VF(second);
        state.phase = (state.phase + 4 * increment) & phaseMask;
        state.weight += 4 * state.weightStep;

        for (int frame = 0; frame < 4; frame++) {
            state.blocker = samples[frame] - state.lastSample + state.blocker * keep;
            state.lastSample = samples[frame];
            *out++ += state.blocker;
        }
    }
    stored = state;
}
