#pragma once

#include "circuit/AudioObject.h"
#include "circuit/ParameterTable.h"

#include <array>

/// A low-frequency oscillator in time with the host: one for all voices, or one per voice that starts with notes,
/// fades in, and has its depth and rate modulated. A modulation source.
class AM_Lfo final : public AM_AudioObject {
public:
    struct Parameters {
        int32_t sync;    // a note value, or 10, 1 and 0.1 seconds from -1 down
        int32_t restart; // per voice: sync, gate, single, random; else at every n-th bar of the song
        int32_t waveform;
        float symmetry; // percent, with three outputs
        float phase;    // percent
        float valueMeter;
        int32_t polarity; // 1: from 0 to 1
        float delay;      // percent
        int32_t depthSource;
        float depthAmount; // percent
        float rate;        // octaves
        int32_t rateSource;
        float rateAmount; // octaves
    };

    /// threeOutputs: triangle, square and random at once in place of one waveform.
    AM_Lfo(AM_EngineServices* owner, const char* name, bool perVoice, bool threeOutputs);

    // Set-up of the less usual kinds
    void setPerGroup(bool on) { perGroup = on; } // exact steps, no smoothing
    void setDelayCurve(int curve) { delayCurve = curve; }
    void setDelayTimeScale(float scale) { delayTimeScale = scale; }
    void setDelayStartScale(float scale) { delayStartScale = scale; }
    void setDelayLaw(int law) { delayLaw = law; }

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override;
    bool isSharedBetweenVoices() override { return isSingle(); }
    void prepare() override;
    void getModulationOutputName(int output, AM_ModSourceRecord& record) override;

private:
    static constexpr int k_MaxOutputs = 3;

    struct State {
        double phase;        // cycles, 0 to 1
        float delayProgress; // 0 to 1
        int32_t chunks;      // since the note began
        float target;        // where the smoothing ramp ended
        float band, output;  // of the smoothing filter
        float previousRandom, nextRandom;
        int32_t secondHalf;
        int32_t restartPending;
    };
    using Outputs = float[k_MaxOutputs];
    /// What the smoothing filter makes, value by value, of one thing that it starts with.
    struct Response {
        float output[k_ValuesPerSubBlock], band[k_ValuesPerSubBlock];
    };

    bool isSingle() const;
    void drawRandoms(State& state) const;
    void prepareSmoothing(double secondsPerFrame);
    void run(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    void write(State& state, const Parameters& p, int firstChunk, int numChunks, int voice, AM_ProcessContext& context);
    double getCycles(const Parameters& p, int frames, int lastValue, AM_ProcessContext& context) const;
    void advanceDelay(State& state, const Parameters& p, int chunks, const AM_ProcessContext& context) const;
    float getDepth(const State& state, const Parameters& p, int value, AM_ProcessContext& context) const;
    float getWave(State& state, const Parameters& p, float phase) const;
    void getThreeWaves(State& state, const Parameters& p, float phase, Outputs& outputs) const;
    void smooth(State& state, float value, bool jump, float* out, int groups) const;

    const bool perVoice;
    const bool threeOutputs;
    bool perGroup = false;
    int delayCurve = 0;
    float delayTimeScale = 1;
    float delayStartScale = 0;
    int delayLaw = 0;

    std::array<AM_ParameterRow, 12> table; // its own, as defaults depend on the name
    Response responses[4] = {};            // to output, band, target and the target's step

    // "single": one run for all voices, whose values the others copy
    bool restartRequested = false; // the first note after silence restarts it
    int64_t writtenUntil = 0;      // on the engine's chunk clock
    float shared[k_MaxOutputs][k_ValuesPerSubBlock] = {};
};
