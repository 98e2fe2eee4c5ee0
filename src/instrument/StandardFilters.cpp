/*
 * Filters voices through two recursive stages in a row, with one template that handles either a
 * single voice in floats or up to four side by side in a vector. A note start or prepare only
 * marks a voice as fresh. The next render copies each voice's state into a Lane, which resets it
 * if fresh and plans its coefficients for the whole call. Then the recursion runs over all lanes
 * together, and a last pass applies drive and stores each state for the next call.
 */
#include "instrument/StandardFilters.h"

#include "circuit/ParameterTable.h"
#include "engine/VoiceMixer.h"
#include "instrument/OnePole.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

// clang-format off
using P = AM_StandardFilters::Parameters;
// Type has to stay the first row, because getParameterValueNames supplies its names for index 0.
// Its range of 0 to 2 matches both the names in types and the cases in chooseRoutine.
AM_ParameterRow table[] = {
    // short id, name          member          min  max default
    {"Typ",    "Type",        &P::type,          0,   2,   0, k_Choice | AM_ParamFlag_RefreshProcess},
    {"Cut",    "Cutoff",      &P::cutoff,        0, 150, 150, k_Knob},
    {"Res",    "Resonance",   &P::resonance,     0, 100,   0, k_Knob},
    {"Drv",    "Drive",       &P::drive,         0, 100,   0, k_Knob},
    {"FM1",    "CutoffMod 1", &P::cutoffMod1, -150, 150,   0, k_Knob},
    {"FS1",    "Modsource1",  &P::modSource1,    0,   0,   0, k_SourceChoice},
    {"FM2",    "CutoffMod 2", &P::cutoffMod2, -150, 150,   0, k_Knob},
    {"FS2",    "Modsource2",  &P::modSource2,    0,   0,   0, k_SourceChoice},
    {"KeySrc", "key source",  &P::keySource,     0,   0,   0, k_FixedSource | AM_Source_KeyFollow},
    {"KeyScl", "KeyFollow",   &P::keyFollow,  -100, 100,  50, k_Knob},
    {"AFM",    "AutoFM",      &P::autoFM,     -100, 100,   0, k_Knob},
    {"Clk",    "Click",       &P::click,         0, 100,   0, k_Knob},
};
// clang-format on
const AM_ValueName types[] = {{"Lowpass"}, {"Bandpass"}, {"Highpass"}};

// One value of each voice, side by side: of one voice a float, of four a vector.
template <class Lane, class Get> float collectLanes(const std::array<Lane, 1>& lanes, Get get) {
    return get(lanes[0]);
}
template <class Lane, class Get> VF collectLanes(const std::array<Lane, 4>& lanes, Get get) {
    return {get(lanes[0]), get(lanes[1]), get(lanes[2]), get(lanes[3])};
}
// The way back from collectLanes. The float and VF overloads let render take a value apart without
// knowing which of the two it works with.
float getLane(float value, size_t) {
    return value;
}
float getLane(VF value, size_t lane) {
    return value[static_cast<int>(lane)];
}

/// sin for small angles
VF sine(VF w) {
    // The sine series up to the ninth power of w. plan passes at most 1.5, where the first term
    // left out is about 0.000002.
    const VF w2 = w * w;
    return w * (vf_one - w2 * (VF(0.16666667f) -
                               w2 * (VF(0.008333334f) - w2 * (VF(0.0001984127f) - w2 * VF(0.0000027557319f)))));
}

} // namespace

AM_StandardFilters::AM_StandardFilters(AM_EngineServices* owner, const char* name) : AM_AudioObject(owner, name) {
    configure(AM_Type_VoiceEventReceiver | AM_Type_PerChannel, table, 1, 0, 0);
}

int AM_StandardFilters::getParameterValueNames(int index, const AM_ValueName*& names) {
    if (index != 0)
        return 0;
    names = types;
    return std::size(types);
}

/// Another type in the middle of a note would click.
void AM_StandardFilters::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    AM_AudioObject::receiveMessage(sender, message, value, data);
    if (message != AM_Message_RefreshProcess || value != getObjectIndex())
        return;
    const int32_t type = static_cast<Parameters*>(getParameterBlock())->type;
    // The exchange remembers the new type in any case, so a refresh caused by something else, with
    // the type unchanged, sends nothing.
    if (std::exchange(heardType, type) != type)
        sendMessage(0, AM_Message_OtherSound, 0, nullptr);
}

// Only sets a mark: the state is cleared in Lane::start, with the click setting that holds then.
// Other events leave the filter ringing on undisturbed.
void AM_StandardFilters::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    if (type == AM_VoiceEvent_Start)
        getVoiceState<State>(voice).fresh = 1;
}

void AM_StandardFilters::prepare() {
    for (int voice = 0; voice < voiceCount; voice++)
        getVoiceState<State>(voice).fresh = 1;
}

AM_ProcessFunction AM_StandardFilters::getProcessFunction() {
    // Wraps the single voice as a group of one, so both entry points share render. The type is
    // looked up in each call here, while getGroupFunction settles it when the routine is fetched.
    return [](int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
        AM_VoiceRun voice{entry, &context};
        chooseRoutine<float>(entry.getParameters<Parameters>())(firstChunk, numChunks, {&voice, 1});
    };
}

AM_GroupFunction AM_StandardFilters::getGroupFunction() {
    return chooseRoutine<VF>(*static_cast<Parameters*>(getParameterBlock()));
}

template <class Value> AM_GroupFunction AM_StandardFilters::chooseRoutine(const Parameters& p) {
    // A type outside 1 and 2 ends up as low-pass.
    switch (p.type) {
    case 1:
        return render<Band, Value>;
    case 2:
        return render<High, Value>;
    default:
        return render<Low, Value>;
    }
}

/// One frame of a stage are two steps with the same input x, each: low += f * band; high = x - damping * band - low;
/// band += f * high. Its output is the mean of both steps' low, band or high. Written out, all of that is made of band
/// and x - low, and the next band hangs on the last one by few operations: they are what limits the speed.
struct AM_StandardFilters::Coefficients {
    // Of the next low and band, and of the output; one value per 4 frames
    alignas(16) float bandToLow[k_ValuesPerSubBlock];
    alignas(16) float restToLow[k_ValuesPerSubBlock];
    alignas(16) float bandToBand[k_ValuesPerSubBlock];
    alignas(16) float bandToTap[k_ValuesPerSubBlock];
    alignas(16) float restToTap[k_ValuesPerSubBlock];

    void plan(Tap tap, State& state, const Parameters& p, const float* in, int first, int groups,
              AM_ProcessContext& context) {
        // 100 percent gives 0.75 and so a damping of 1 - sqrt(0.75), about 0.13; 0 percent gives
        // nearly 1. The upper bound keeps the damping above zero.
        const float resonance = p.resonance * 0.0075f;
        const float r = resonance >= 0.00000001f ? std::min(resonance, 0.75f) : 0.00000001f;
        const VF damping(1 - std::sqrt(r));
        // Pi instead of two pi, because each frame runs two steps and a step covers half a frame's
        // time.
        const float radiansPerHertz = std::numbers::pi_v<float> * context.secondsPerFrameFloat;
        const float* mod1 = context.getModulationRow(p.modSource1) + first;
        const float* mod2 = context.getModulationRow(p.modSource2) + first;
        const float* key = context.getModulationRow(p.keySource) + first;
        for (int group = 0; group < groups; group += 4) {
            // In semitones. Each modulation row holds one value per 4 frames, so one vector covers
            // 16 frames. A key value of -1 adds nothing: with cutoff 60, KeyFollow 50, a key value
            // of 0 and no other modulation, the pitch is 72 + 32 = 104.
            VF pitch = VF(p.cutoff + 12) + VF(p.cutoffMod1) * vf_load(mod1 + group) +
                       VF(p.cutoffMod2) * vf_load(mod2 + group) +
                       VF(0.64f * p.keyFollow) * (vf_load(key + group) + vf_one);
            // At zero the average isn't updated either, so it keeps its old value until AutoFM is
            // used again.
            if (p.autoFM != 0)
                pitch += VF(0.12f * p.autoFM) * averageInput(state, in + 4 * group);
            const VF octaves = (vf_min(vf_max(pitch, VF(24)), VF(160)) - VF(69)) * VF(1 / 12.0f);
            const VF radians = vf_min(AM_math::fastPow2(octaves) * VF(110 * radiansPerHertz), VF(1.5f));
            set(group, tap, vf_min(vf_two * sine(radians), VF(0.499999f)), damping);
        }
    }

    /// The average before each of four groups.
    static VF averageInput(State& state, const float* in) {
        const OnePole averaging(0.9f);
        VF averages;
        for (int i = 0; i < 4; i++) {
            // Taken before the group's own samples are added, so a group's cutoff depends only on
            // input that came earlier.
            averages.lanes[i] = state.inputAverage;
            averaging.run(VF(0.1f) * vf_load(in + 4 * i), state.inputAverage);
        }
        return averages;
    }

    void set(int group, Tap tap, VF f, VF damping) {
        // Follows from putting the first step into the second. After one step the band is keep *
        // band + f * (x - low). With f = 0.4 and damping = 0.5, keep is 0.64, through is 0.656 and
        // bandToBand is 0.4096 - 0.16 = 0.2496.
        const VF f2 = f * f;
        const VF keep = vf_one - f * damping - f2;
        const VF through = f * (vf_one + keep);
        vf_store(bandToLow + group, through); // also of x - low to band
        vf_store(restToLow + group, f2);
        vf_store(bandToBand + group, keep * keep - f2);
        // These leave out the old low itself, which enters both steps' low with a factor of 1. For
        // the low-pass, render adds it to the output.
        const VF meanLow = vf_half * (f + through), restToMeanLow = vf_half * f2;
        const VF meanBand = vf_half * (vf_one + keep), restToMeanBand = vf_half * f; // as the steps find it
        if (tap == Low) {
            vf_store(bandToTap + group, meanLow);
            vf_store(restToTap + group, restToMeanLow);
        } else if (tap == Band) {
            // The mean of the bands after each step, unlike meanBand, which is the mean of the
            // bands before them. Its share of x - low happens to equal meanLow.
            vf_store(bandToTap + group, vf_half * (keep + keep * keep - f2));
            vf_store(restToTap + group, meanLow);
        } else {
            // The mean of x - damping * band - low. The old low is already contained in x - low,
            // so nothing has to be added later.
            vf_store(bandToTap + group, vf_zero - meanLow - damping * meanBand);
            vf_store(restToTap + group, vf_one - restToMeanLow - damping * restToMeanBand);
        }
    }
};

/// What the recursion needs of a voice.
struct AM_StandardFilters::Lane {
    State state;
    Coefficients coefficients;
    const float* in;
    float* out;
    alignas(16) float levels[k_FramesPerSubBlock];

    void start(Tap tap, const AM_VoiceRun& voice, int firstChunk, int groups) {
        const auto& [entry, context] = voice;
        const Parameters& p = entry.getParameters<Parameters>();
        state = entry.getState<State>();
        // With Click at 0 the voice starts from silence. At 100 the first stage starts with a low
        // of 2 and the second gets a single input of -2, so the filter sounds even without input.
        if (state.fresh) {
            state = {};
            state.low[0] = 0.02f * p.click;
            state.secondInput = -0.02f * p.click;
        }
        in = context->getBusRow(entry.inputChannel) + firstChunk * k_FramesPerChunk;
        out = context->getBusRow(entry.outputChannel) + firstChunk * k_FramesPerChunk;
        // Reads the input of the whole call for AutoFM. This happens before render writes any
        // output, so it also holds when input and output are the same bus row.
        coefficients.plan(tap, state, p, in, firstChunk * k_ValuesPerChunk, groups, *context);
    }
};

/// Frame by frame, as each hangs on the one before. That leaves the processor time for others: four voices side by side
/// in vectors take hardly longer than one in floats.
template <AM_StandardFilters::Tap tap, class Value>
void AM_StandardFilters::render(int firstChunk, int numChunks, std::span<AM_VoiceRun> voices) {
    // There must be at least one voice and no more than there are lanes. Drive is taken from the
    // first voice for the whole group, while the coefficients use each voice's own parameters.
    const Parameters& p = voices[0].entry.getParameters<Parameters>();
    const int groups = numChunks * k_ValuesPerChunk;
    std::array<Lane, sizeof(Value) / sizeof(float)> lanes;
    for (size_t i = 0; i < voices.size(); i++)
        lanes[i].start(tap, voices[i], firstChunk, groups);
    // With three voices, the fourth lane repeats the third and writes equal values to the same
    // output. The loop at the end covers only the real voices, so no state is stored twice.
    std::fill(lanes.begin() + voices.size(), lanes.end(), lanes[voices.size() - 1]); // does the same once more

    const auto collect = [&](auto get) { return collectLanes(lanes, get); };
    Value low[2], band[2]; // of the stages
    for (const int stage : {0, 1}) {
        low[stage] = collect([=](const Lane& lane) { return lane.state.low[stage]; });
        band[stage] = collect([=](const Lane& lane) { return lane.state.band[stage]; });
    }
    Value secondInput = collect([](const Lane& lane) { return lane.state.secondInput; });
    Value level = collect([](const Lane& lane) { return lane.state.level; });
    for (int group = 0; group < groups; group++) {
        const auto getCoefficient = [&](auto row) {
            return collect([=](const Lane& lane) { return (lane.coefficients.*row)[group]; });
        };
        const Value bandToLow = getCoefficient(&Coefficients::bandToLow);
        const Value restToLow = getCoefficient(&Coefficients::restToLow);
        const Value bandToBand = getCoefficient(&Coefficients::bandToBand);
        const Value bandToTap = getCoefficient(&Coefficients::bandToTap);
        const Value restToTap = getCoefficient(&Coefficients::restToTap);
        const auto run = [&](int stage, Value x) {
            // Both rest and output need low and band as the last frame left them, so they come
            // before the updates.
            const Value rest = x - low[stage];
            const Value output = bandToTap * band[stage] + restToTap * rest + (tap == Low ? low[stage] : Value(0.0f));
            const Value newBand = bandToLow * rest + bandToBand * band[stage];
            // Has to precede the change of band, since it uses the old one.
            low[stage] = low[stage] + restToLow * rest + bandToLow * band[stage];
            // Takes away a ten-thousandth of the cube: 1 becomes 0.9999 and 10 becomes 9.9.
            band[stage] = newBand - Value(0.0001f) * newBand * (newBand * newBand); // a soft limit
            return output;
        };
        for (int frame = 4 * group; frame < 4 * group + 4; frame++) {
            // Smooths the band that the second stage had after the previous frame. The sign is
            // kept here and dropped only when drive is applied.
            level = Value(0.9f) * level + Value(0.1f) * band[1];
            const Value input = collect([=](const Lane& lane) { return lane.in[frame]; });
            // Scaled down to keep the stages where the soft limit hardly acts; the last pass
            // multiplies by 10 again.
            const Value firstOutput = run(0, Value(0.1f) * input);
            // Within a frame neither stage has to wait for the other's result.
            const Value output = run(1, secondInput); // hears the first stage a frame late
            secondInput = firstOutput;
            for (size_t i = 0; i < lanes.size(); i++) {
                lanes[i].levels[frame] = getLane(level, i);
                lanes[i].out[frame] = getLane(output, i);
            }
        }
    }

    // Ranges from 0.00005 to about 5. At full drive, a level of 0.2 halves the output: 1 + 5 * 0.2
    // = 2.
    const VF drive(5 * (p.drive * 0.00999f + 0.00001f));
    const VF noSign(_mm_castsi128_ps(_mm_set1_epi32(0x7FFFFFFF)));
    for (size_t i = 0; i < voices.size(); i++) {
        const auto& [state, coefficients, in, out, levels] = lanes[i];
        for (int frame = 0; frame < 4 * groups; frame += 4)
            vf_store(out + frame,
                     VF(10) * vf_load(out + frame) / (vf_one + drive * vf_and(vf_load(levels + frame), noSign)));
        // The input average comes from the lane's copy, which plan has advanced, the rest from the
        // recursion. The test below is a negated less-than so that NaN fails it too. A state
        // cleared there isn't fresh, so it restarts without a click.
        State& stored = voices[i].entry.getState<State>();
        stored = {.fresh = 0,
                  .low = {getLane(low[0], i), getLane(low[1], i)},
                  .band = {getLane(band[0], i), getLane(band[1], i)},
                  .secondInput = getLane(secondInput, i),
                  .inputAverage = state.inputAverage,
                  .level = getLane(level, i)};
        // Extreme modulation can throw a stage off its path; it must not take the voice with it.
        if (!(std::fabs(stored.band[0]) + std::fabs(stored.band[1]) < 1e6f))
            stored = {};
    }
}
