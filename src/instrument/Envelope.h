#pragma once

#include "circuit/AudioObject.h"
#include "foundation/Vector.h"

/// An envelope per voice: attack or hold, decay, a sustain that can fall or rise, release. A modulation source.
class AM_Envelope final : public AM_AudioObject {
public:
    struct Parameters {
        int32_t mode; // 0 and 2 curved, 1 and 3 straight; 2 and 3 hold in place of the attack
        float attack, decay, sustain, fallRise, release, velocity; // percent
        int32_t velocitySource;
    };

    AM_Envelope(AM_EngineServices* owner, const char* name);

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override;
    void getModulationOutputName(int output, AM_ModSourceRecord& record) override;

private:
    enum Stage : int32_t { Attack, Decay, Sustain, Release, Off, Hold = 6 };

    struct State {
        float velocity; // 0 to 1, of the note
        float output;
        float time;        // seconds in this stage
        float rate;        // 1 / length of the stage; while sustaining its slope
        int32_t remaining; // groups of 4 frames left in this stage
        int32_t stage;
        float releaseLevel; // the output when the key was released
    };
    /// A stage's levels are base + range * what is left of it, from 1 down to 0; while sustaining + what has passed.
    struct Curve {
        float base, range;
    };

    static void enter(State& state, Stage stage, double seconds, double sampleRate);
    static void startSustain(State& state, const Parameters& parameters, double sampleRate);
    static void endStage(State& state, const Parameters& parameters, double sampleRate);
    static Curve getCurve(const State& state, const Parameters& parameters);
    template <bool curved> static VF getLevels(const State& state, const Curve& curve, VF time);
    template <bool curved>
    static void render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
};
