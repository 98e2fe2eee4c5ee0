#pragma once

#include "circuit/AudioObject.h"

/// A four-pole filter per voice: two state-variable stages in a row, as low-pass, band-pass or high-pass.
class AM_StandardFilters final : public AM_AudioObject {
public:
    struct Parameters {
        int32_t type;
        float cutoff;    // semitones, less 12
        float resonance; // percent
        float drive;     // percent
        float cutoffMod1;
        int32_t modSource1;
        float cutoffMod2;
        int32_t modSource2;
        int32_t keySource;
        float keyFollow; // percent
        float autoFM;    // percent
        float click;     // percent
    };

    AM_StandardFilters(AM_EngineServices* owner, const char* name);

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override;
    AM_GroupFunction getGroupFunction() override;
    void prepare() override;

private:
    struct State {
        int32_t fresh;         // start over with the next call
        float low[2], band[2]; // of the stages
        float secondInput;     // the first stage's output of the frame before
        float inputAverage;    // for AutoFM
        float level;           // of the second stage's band, for Drive
    };
    enum Tap { Low, Band, High };
    struct Coefficients;
    struct Lane;

    /// Value: a float for one voice, a vector for up to four.
    template <class Value> static AM_GroupFunction chooseRoutine(const Parameters& p);
    template <Tap tap, class Value> static void render(int firstChunk, int numChunks, std::span<AM_VoiceRun> voices);

    int32_t heardType = 0;
};
