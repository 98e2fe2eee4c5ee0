#pragma once

#include "circuit/AudioObject.h"
#include "instrument/DelayLine.h"

#include <vector>

class AM_SDelayWriteHead;

/// The read heads of a stereo delay in time with the host: gives the delayed pair. A write head, which runs later,
/// feeds the lines and makes the mix.
class AM_SDelay final : public AM_AudioObject {
public:
    struct Parameters {
        int32_t syncLeft, syncRight;
        float feedback, crossfeed, mix; // percent
        float led;                      // meter: the level, 9 and 10 while it is held down
    };

    AM_SDelay(AM_EngineServices* owner, const char* name);

    /// Write heads that are switched off and on together with the delay.
    void addWriteHead(AM_AudioObject* head);

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    AM_ProcessFunction getProcessFunction() override { return render; }
    int getLinkedObjects(AM_AudioObject**& objects) override;
    void prepare() override;

private:
    friend class AM_SDelayWriteHead;

    /// The DC blocker in front of a line.
    struct Blocker {
        float lastInput, output;
    };
    /// Where a line is read. A new place fades in over the old one.
    struct ReadHead {
        int32_t distance; // frames behind the write position, 0 before the first call
        int32_t previousDistance;
        int32_t fade; // frames until the old place is silent
    };
    struct State {
        float* lines;   // left, then right; null before prepare
        int32_t length; // of one line; always whole groups of 4, as is the position
        int32_t write;
        ReadHead heads[2];
        EffectRamps ramps;
        float share;   // of the delay that is heard, 0 while it is off
        float dryLoss; // what the mix takes of the dry sound, where the last call ended
        Blocker left, right;
        float level; // of what goes into the lines
        float gain;  // falls while the level is above 1
    };

    static void render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    static void read(const float* line, const State& state, int distance, float* out, int frames);

    std::vector<float> buffer;
    std::vector<AM_AudioObject*> writeHeads;
};

/// Writes the dry signal, feedback and crossfeed into the lines of a delay, and mixes dry and delayed.
class AM_SDelayWriteHead final : public AM_AudioObject {
public:
    AM_SDelayWriteHead(AM_SDelay* delay, AM_EngineServices* owner, const char* name);

    int getStateSize() override { return sizeof(int32_t); }
    int getParameterBlockSize() override { return sizeof(int32_t); }
    AM_ProcessFunction getProcessFunction() override { return render; }

private:
    static void render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);

    AM_SDelay* delay;
};
