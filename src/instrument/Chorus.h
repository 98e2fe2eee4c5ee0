#pragma once

#include "circuit/AudioObject.h"
#include "instrument/DelayLine.h"

#include <vector>

/// A stereo chorus: each channel hears its own delay line at a slowly moving distance, one nearing while the other
/// moves away.
class AM_Chorus final : public AM_AudioObject {
public:
    struct Parameters {
        float center, speed, depth, feedback, mix; // percent
    };

    AM_Chorus(AM_EngineServices* owner, const char* name);

    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    AM_ProcessFunction getProcessFunction() override { return render; }
    void prepare() override;

private:
    struct State {
        float* lines;    // left, then right; null before prepare
        int32_t length;  // of one line
        int32_t write;   // position of the last frame written
        int32_t offset;  // of the read points from the centre, in frames
        float fraction;  // of a frame, on top of the offset
        int32_t swapped; // which channel nears
        EffectRamps ramps;
    };

    static void render(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);

    std::vector<std::vector<float>> buffers; // per instance
};
