#include "instrument/StandardFilters.h"

#include "foundation/MathUtil.h"
#include "instrument/ParameterTable.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// clang-format off
AM_ParamInfo table[] = {
    // short id          name           kind   min  max default flags
    parameterRow("Typ",    "Type",        0,    0,   2,   0, 0x24),
    parameterRow("Cut",    "Cutoff",      1,    0, 150, 150, 0xF),
    parameterRow("Res",    "Resonance",   1,    0, 100,   0, 0xF),
    parameterRow("Drv",    "Drive",       1,    0, 100,   0, 0xF),
    parameterRow("FM1",    "CutoffMod 1", 1, -150, 150,   0, 0xF),
    parameterRow("FS1",    "Modsource1",  0,    0,   0,   0, 0x14),
    parameterRow("FM2",    "CutoffMod 2", 1, -150, 150,   0, 0xF),
    parameterRow("FS2",    "Modsource2",  0,    0,   0,   0, 0x14),
    parameterRow("KeySrc", "key source",  0,    0,   0,   0, 0x20110),
    parameterRow("KeyScl", "KeyFollow",   1, -100, 100,  50, 0xF),
    parameterRow("AFM",    "AutoFM",      1, -100, 100,   0, 0xF),
    parameterRow("Clk",    "Click",       1,    0, 100,   0, 0xF),
};
// clang-format on
const AM_ValueName types[] = {{"Lowpass"}, {"Bandpass"}, {"Highpass"}};

/// sin for small angles
float sine(float w) {
    const float w2 = w * w;
    return w * (1 - w2 * (0.16666667f - w2 * (0.008333334f - w2 * (0.0001984127f - w2 * 0.0000027557319f))));
}

} // namespace

AM_StandardFilters::AM_StandardFilters(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_PerChannel, std::size(table), 1, 0, 0);
}

AM_ParamInfo* AM_StandardFilters::getParameterInfo(int index) {
    return index >= 0 && index < numParameters ? &table[index] : nullptr;
}

int AM_StandardFilters::getParameterValueNames(int index, const AM_ValueName*& names) {
    if (index != 0)
        return 0;
    names = types;
    return std::size(types);
}

void* AM_StandardFilters::getParameterPointer(int index) {
    Parameters& p = *static_cast<Parameters*>(getParameterBlock());
    void* const cells[] = {&p.type,       &p.cutoff,     &p.resonance, &p.drive,     &p.cutoffMod1, &p.modSource1,
                           &p.cutoffMod2, &p.modSource2, &p.keySource, &p.keyFollow, &p.autoFM,     &p.click};
    return index >= 0 && index < numParameters ? cells[index] : nullptr;
}

void AM_StandardFilters::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    if (type == 1)
        getVoiceState<State>(voice).fresh = 1;
}

void AM_StandardFilters::prepare() {
    for (int voice = 0; voice < voiceCount; voice++)
        getVoiceState<State>(voice).fresh = 1;
}

AM_ProcessFunction AM_StandardFilters::getProcessFunction() {
    switch (static_cast<Parameters*>(getParameterBlock())->type) {
    case 1:
        return render<Band>;
    case 2:
        return render<High>;
    default:
        return render<Low>;
    }
}

template <AM_StandardFilters::Tap tap>
void AM_StandardFilters::render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    const Parameters& p = entry.getParameters<Parameters>();
    State state = entry.getState<State>();
    if (state.fresh) {
        state = {};
        state.first.low = 0.02f * p.click;
        state.secondInput = -0.02f * p.click;
    }
    const float resonance = p.resonance * 0.0075f;
    const float r = resonance >= 0.00000001f ? std::min(resonance, 0.75f) : 0.00000001f;
    const float leastDamping = 1 - std::sqrt(r);
    const float drive = 5 * (p.drive * 0.00999f + 0.00001f);
    const float radiansPerHertz = std::numbers::pi_v<float> * context.secondsPerFrameFloat;

    const int first = firstChunk * k_ValuesPerChunk;
    const float* mod1 = context.getModulationRow(p.modSource1) + first;
    const float* mod2 = context.getModulationRow(p.modSource2) + first;
    const float* key = context.getModulationRow(p.keySource) + first;
    const float* in = context.getBusRow(entry.inputChannel) + firstChunk * k_FramesPerChunk;
    float* out = context.getBusRow(entry.outputChannel) + firstChunk * k_FramesPerChunk;

    for (int group = 0; group < numChunks * k_ValuesPerChunk; group++) {
        const float pitch = p.cutoff + 12 + p.cutoffMod1 * mod1[group] + p.cutoffMod2 * mod2[group] +
                            0.64f * p.keyFollow * (key[group] + 1) + 0.12f * p.autoFM * state.inputAverage;
        const float hertz = 110 * AM_math::fastPow2((std::min(std::max(24.0f, pitch), 160.0f) - 69) * (1 / 12.0f));
        const float f = std::min(2 * sine(std::min(radiansPerHertz * hertz, 1.5f)), 0.499999f);
        const float damping = std::min(2 / f - f / 2, leastDamping);

        // One step is: low += f * band; high = x - damping * band - low; band += f * high. Written out, the next
        // band hangs on the last one by a single product, which is what limits the speed.
        const float keep = 1 - f * damping - f * f;
        const auto step = [&](Stage& stage, float x) {
            const float drivenBand = f * (x - stage.low);
            const float band = stage.band;
            stage.low += f * band;
            stage.band = keep * band + drivenBand;
            if constexpr (tap == Low)
                return stage.low;
            else if constexpr (tap == Band)
                return stage.band;
            else
                return x - damping * band - stage.low;
        };
        const auto limit = [](Stage& stage) { stage.band -= 0.0001f * stage.band * stage.band * stage.band; };

        for (int frame = 0; frame < 4; frame++) {
            const float input = *in++;
            const float x = 0.1f * input;
            state.level = 0.9f * state.level + 0.1f * state.second.band;
            // The second stage hears the first one a frame late, so both run side by side.
            const float firstTap = step(state.first, x);
            const float secondTap = step(state.second, state.secondInput);
            const float y1 = 0.5f * (firstTap + step(state.first, x));
            const float y = 0.5f * (secondTap + step(state.second, state.secondInput));
            limit(state.first);
            limit(state.second);
            state.secondInput = y1;
            state.inputAverage = 0.9f * state.inputAverage + 0.1f * input;
            *out++ = y * 10 / (1 + drive * std::fabs(state.level));
        }
    }
    // Extreme modulation can throw a stage off its path; it must not take the voice with it.
    if (!(std::fabs(state.first.band) + std::fabs(state.second.band) < 1e6f))
        state = {};
    entry.getState<State>() = state;
}
