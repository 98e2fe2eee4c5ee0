#pragma once

#include "foundation/Vector.h"

namespace AM_math {

/// Replaces every value that is not a normal number (zeros, denormals, infinities, NaN) by +0.
inline VF flushBadFloats(VF v) {
    const VF exponentMask(_mm_castsi128_ps(_mm_set1_epi32(0x7F800000)));
    const VF exponent = vf_and(v, exponentMask);
    return vf_and(v, vf_and(vf_cmpLt(vf_zero, exponent), vf_cmpLt(exponent, exponentMask)));
}

/// The same over aligned vectors in place.
inline void flushBadFloats4(VF* values, int vectorCount) {
    for (int i = 0; i < vectorCount; i++)
        values[i] = flushBadFloats(values[i]);
}

/// The same over any run of floats in place.
inline void flushBadFloats(float* values, int count) {
    int i = 0;
    for (; i + 4 <= count; i += 4)
        vf_store(values + i, flushBadFloats(vf_load(values + i)));
    for (; i < count; i++)
        values[i] = flushBadFloats(VF(values[i]))[0];
}

} // namespace AM_math
