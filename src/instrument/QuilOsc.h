#pragma once

#include "circuit/AudioObject.h"

#include <memory>
#include <vector>

/// The instrument's sound source: per voice a single-cycle wavetable, redrawn about 32 times a second without the
/// harmonics that would alias at the voice's pitch, and read at two points.
class QuilOsc final : public AM_AudioObject {
public:
    QuilOsc(AM_EngineServices* owner, const char* name);
    ~QuilOsc() override;

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    AM_ParamInfo* getParameterInfo(int index) override;
    void* getParameterPointer(int index) override;
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override { return render; }
    void prepare() override;
    bool isRandomized(int index) override;

private:
    struct Parameters {
        int32_t wave;
        float tune; // semitones
        int32_t keySource;
        float keyScale; // percent
        int32_t tuneModSource;
        float tuneModDepth; // semitones
        float phase;        // percent: how far the read points are apart
        int32_t phaseModSource;
        float phaseModDepth; // percent
        float inverseVolume; // percent: from the first read point to the inverted second one
        float warp;          // percent
        int32_t warpModSource;
        float warpModDepth; // percent
        int32_t vibratoSource;
        float vibrato; // percent
    };
    /// What a table was drawn from; the same again needs no new one.
    struct Drawing {
        int32_t wave;
        float warp;
        int32_t harmonics;
        bool operator==(const Drawing&) const = default;
    };
    struct WaveTables;
    struct State {
        int32_t fresh;     // start over with the next call
        uint32_t phase;    // 2^23 a cycle
        float weight;      // of the previous table while the new one fades in
        float weightStep;  // per frame
        int32_t countdown; // groups of 4 frames until the next table
        int32_t newest;    // which of the two tables
        float lastSample;  // before the DC blocker
        float blocker;
        Drawing drawing;
        WaveTables* tables; // null before prepare
    };

    static void render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    static void renewTable(State& state, const Drawing& drawing, bool isFirst, int groups);
    static void buildWaveTable(WaveTables& tables, const Drawing& drawing, float* destination);

    std::vector<std::unique_ptr<WaveTables>> tablesOfVoices;
};
