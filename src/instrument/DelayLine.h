#pragma once

#include "foundation/Vector.h"

/// What may go into a line that feeds back: one bad value would stay in it for ever.
inline VF toLine(VF values) {
    const VF magnitude = vf_and(values, VF(_mm_castsi128_ps(_mm_set1_epi32(0x7FFFFFFF))));
    return vf_and(values, vf_cmpLt(magnitude, VF(1e9f)));
}
inline float toLine(float value) {
    return toLine(VF(value))[0];
}
