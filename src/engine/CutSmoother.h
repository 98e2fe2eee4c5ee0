#pragma once

#include "circuit/ProcessContext.h"

/// Where the engine's sound breaks off or changes at once, the output glides on from its last value: a step would
/// click.
class CutSmoother {
public:
    /// With the next block the sound begins anew. After silence it may do so as it likes.
    void breakOff() {
        framesToCut = hasPlayed ? 0 : k_Never;
        beginsAnew = true;
    }
    /// It goes on, but so many frames later it isn't the same.
    void change(int framesLater) {
        if (!hasPlayed || framesToCut != k_Never)
            return;
        framesToCut = framesLater;
        beginsAnew = false;
    }
    /// The host begins anew as well: nothing that it heard before belongs in front of the next sound.
    void restart() { *this = {}; }

    void process(float* const* outputs, int frames);

private:
    static constexpr int k_GlideFrames = 128;
    static constexpr int k_Never = -1;

    static void glide(float* output, int frames, float distance, int framesLeft);

    float lastValues[k_MaxHostChannels] = {};
    float distances[k_MaxHostChannels] = {}; // from the new sound to the old one's last value
    int framesLeft = 0;                      // of the glide
    int framesToCut = k_Never;
    bool beginsAnew = false;
    bool hasPlayed = false;
};
