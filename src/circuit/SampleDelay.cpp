/*
 * Gives a delay line its ring of samples, allocated here or lent by the caller, and changes its
 * delay without moving what is stored; ring sizes are powers of two so that a mask can wrap
 * positions.
 */
#include "circuit/SampleDelay.h"

#include "foundation/Log.h"

#include <algorithm>
#include <bit>

sampleDelay::sampleDelay(int inMax) {
    AM_ASSERT(inMax > 0);
    max = static_cast<int>(std::bit_ceil(static_cast<unsigned>(inMax)));
    mask = max - 1;
    len = inMax - 1;
    owned = std::make_unique<float[]>(max);
    buffer = owned.get();
}

sampleDelay::sampleDelay(int inMax, float* inBuffer) : buffer(inBuffer) {
    AM_ASSERT(inMax > 0);
    max = static_cast<int>(std::bit_floor(static_cast<unsigned>(inMax)));
    mask = max - 1;
    len = max - 1;
    std::fill_n(buffer, max, 0.f);
}

void sampleDelay::clear() {
    std::fill_n(buffer, mask + 1, 0.f);
    position = std::min(len, mask);
    fraction = 0.f;
}

void sampleDelay::set(int inLen, int newmask) {
    AM_ASSERT(inLen >= 0);
    AM_ASSERT(newmask < max);
    if (newmask >= 0) {
        const bool foundZero = (newmask & (newmask + 1)) != 0; // below a set bit
        AM_ASSERT(!foundZero);
        mask = newmask;
        position &= mask;
    }
    // Further back than the mask, reading would wrap round to newer samples: with mask 63, 70 back
    // is the same as 6 back.
    if (inLen > mask) {
        AM_STD::debugLog("sampleDelay::set(): inLen (%d) >= mask (%d)", inLen, mask);
        inLen = mask;
    }
    len = inLen;
}
