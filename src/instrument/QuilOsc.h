#pragma once

#include "circuit/AudioObject.h"

#include <memory>
#include <vector>

/// The instrument's sound source: per voice a single-cycle wavetable, redrawn about 32 times a second without the
/// harmonics that would alias at the voice's pitch, and read at two points.
class QuilOsc final : public AM_AudioObject {
public:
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

    QuilOsc(AM_EngineServices* owner, const char* name);
    ~QuilOsc() override;

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override { return render; }
    void prepare() override;
    bool isRandomized(int index) override;

private:
    struct WaveTables;
    struct Tables;
    struct Path;
    struct State {
        int32_t fresh;     // start over with the next call
        uint32_t phase;    // 2^23 a cycle; what is above it does not count
        int32_t countdown; // groups of 4 frames until the next table is due
        int32_t newest;    // which of the two tables
        int32_t fades;     // it fades in meanwhile
        float lastSample;  // before the DC blocker
        float blocker;
        // What the newest table was drawn from
        int32_t wave;
        float warp;
        int32_t harmonics;  // it has those below this one; 0 before the first table
        WaveTables* tables; // null before prepare
    };

    static void render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    static void renewTable(State& state, int wave, float warp, float increment, int groups);
    static void drawShape(WaveTables& tables, int wave, float warp);
    static void buildWaveTable(WaveTables& tables, int harmonics, float* destination);

    std::vector<std::unique_ptr<WaveTables>> tablesOfVoices;
};
