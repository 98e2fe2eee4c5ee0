#pragma once

#include "circuit/ProcessContext.h"

#include <array>

/// Which host channels the engine renders, and which go past it.
struct ChannelArrangement {
    int inputs[k_MaxHostChannels];                // by bus row: a host input, or -1
    std::array<int, k_MaxHostChannels> outputs{}; // by host output: a bus row, or -1
    std::array<bool, k_MaxHostChannels> passThrough{};
    float positions[k_MaxHostChannels];

    /// For the buffers that the host has given and the layout that the user has chosen. Answers what the meter shows.
    int arrange(const AM_ProcessContext& context);

private:
    void passBy(int channel);
    void place(bool hasSubwoofer);
    void leaveOutCentre(const AM_ProcessContext& context, bool hasSubwoofer);
    void takePair(const AM_ProcessContext& context, int first);
};
