#pragma once

#include <cstdint>

// Which modulation sources are in use, in two words. Each has the exponent of 1.0 and 23 sources in its mantissa, so
// that a meter can read it as a float from 1 to 2. Sources count from 1; those behind the 46th have no bit.

constexpr uint32_t k_NoModUsage = 0x3F800000; // 1.0
constexpr int k_ModUsageBits = 23;            // of each word

/// Nobody keeps count of sources without a bit: they are always in use.
inline bool isModSourceUsed(const uint32_t* usage, int source) {
    const int bit = source - 1;
    return bit >= 2 * k_ModUsageBits || (usage[bit / k_ModUsageBits] >> (bit % k_ModUsageBits) & 1);
}

inline void markModSource(uint32_t* usage, int source, bool isUsed) {
    const int bit = source - 1;
    if (bit >= 2 * k_ModUsageBits)
        return;
    uint32_t& word = usage[bit / k_ModUsageBits];
    const uint32_t mask = 1u << (bit % k_ModUsageBits);
    word = isUsed ? word | mask : word & ~mask;
}
