#pragma once

#include "circuit/ProcessContext.h"

/// How loud the channels of the engine's input or output are.
class LevelMeters {
public:
    /// Moves on over a block. The loudest channel counts in dB.
    void measure(const float* const* buffers, int channels, int frames, float& levelDB, float& peakDB);
    void holdPeak(double seconds); // since the last block
    void clear(int channel);
    float getLevel(int channel) const { return channel >= 0 && channel < k_MaxHostChannels ? levels[channel] : -1; }
    float getHeldPeak() const { return heldPeak; } // the loudest sample of the last seconds

private:
    float levels[k_MaxHostChannels] = {}; // -1 where there is no channel
    float peaks[k_MaxHostChannels] = {};
    float heldPeak = 0;
    double heldSeconds = 0;
};
