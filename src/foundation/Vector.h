#pragma once

#include "foundation/MathUtil.h"

#include <emmintrin.h>

/// Four single-precision lanes in one register; lane 0 comes first in memory.
struct VF {
    __m128 lanes;

    VF() = default;
    constexpr VF(__m128 value) : lanes(value) {}
    constexpr VF(float a, float b, float c, float d) : lanes{a, b, c, d} {}
    constexpr explicit VF(float everyLane) : VF(everyLane, everyLane, everyLane, everyLane) {}
    constexpr operator __m128() const { return lanes; }
    float operator[](int lane) const { return lanes[lane]; }
};

/// Four signed 32-bit lanes.
struct VI {
    using Lanes = int __attribute__((vector_size(16)));
    Lanes lanes;

    VI() = default;
    VI(__m128i value) : lanes(reinterpret_cast<Lanes>(value)) {}
    constexpr explicit VI(int everyLane) : lanes{everyLane, everyLane, everyLane, everyLane} {}
    operator __m128i() const { return reinterpret_cast<__m128i>(lanes); }
    int operator[](int lane) const { return lanes[lane]; }
};

inline constexpr VF vf_zero(0.f);
inline constexpr VF vf_half(0.5f);
inline constexpr VF vf_one(1.f);
inline constexpr VF vf_two(2.f);
inline constexpr VF vf_four(4.f);
inline constexpr VF vf_roundMagic(AM_math::roundMagic);
inline constexpr VI vi_roundMagic(AM_math::roundMagicBits);
inline constexpr VF vf_mixedA(3.2825f, -3.2825f, 27.f, 9.f);
inline constexpr VF vf_exp2Consts(AM_math::roundMagic, AM_math::exp2C1, AM_math::exp2C2, AM_math::exp2C3);
inline constexpr VF vf_twoOverLn2(2.f / 0.693147182f, 2.f / 0.693147182f, 1.f, 2.f);

inline VF vf_set(float a, float b, float c, float d) {
    return {a, b, c, d};
}
// Memory needs no alignment here.
inline VF vf_load(const float* from) {
    return _mm_loadu_ps(from);
}
inline void vf_store(float* out, VF v) {
    _mm_storeu_ps(out, v);
}

inline VF operator+(VF a, VF b) {
    return _mm_add_ps(a, b);
}
inline VF operator-(VF a, VF b) {
    return _mm_sub_ps(a, b);
}
inline VF operator*(VF a, VF b) {
    return _mm_mul_ps(a, b);
}
inline VF operator/(VF a, VF b) {
    return _mm_div_ps(a, b);
}
inline VF& operator+=(VF& a, VF b) {
    return a = a + b;
}
inline VF& operator-=(VF& a, VF b) {
    return a = a - b;
}
inline VF& operator*=(VF& a, VF b) {
    return a = a * b;
}
inline VF vf_min(VF a, VF b) {
    return _mm_min_ps(a, b);
}
inline VF vf_max(VF a, VF b) {
    return _mm_max_ps(a, b);
}
inline VF vf_and(VF a, VF b) {
    return _mm_and_ps(a, b);
}

// A comparison yields a mask: all bits of a lane where it holds, none where it doesn't.
inline VF vf_cmpGt(VF a, VF b) {
    return _mm_cmpgt_ps(a, b);
}
inline VF vf_cmpGe(VF a, VF b) {
    return _mm_cmpge_ps(a, b);
}
inline VF vf_cmpLt(VF a, VF b) {
    return _mm_cmplt_ps(a, b);
}
inline VF vf_cmpLe(VF a, VF b) {
    return _mm_cmple_ps(a, b);
}
inline VF vf_cmpEq(VF a, VF b) {
    return _mm_cmpeq_ps(a, b);
}
inline VF vf_cmpNeq(VF a, VF b) {
    return _mm_cmpneq_ps(a, b);
}

inline bool allEqual(VF a, VF b) {
    return _mm_movemask_ps(vf_cmpEq(a, b)) == 0xF;
}

/// Lane k of the result is lane sk of `v`.
template <int s0, int s1, int s2, int s3> inline VF vf_shuffle(VF v) {
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(s3, s2, s1, s0));
}
inline VF vf_reverse(VF v) {
    return vf_shuffle<3, 2, 1, 0>(v);
}

/// Spreads four constants over four vectors, each in all lanes of its own.
inline void VF_LOAD_CONSTANTS(VF constants, VF& c0, VF& c1, VF& c2, VF& c3) {
    c0 = vf_shuffle<0, 0, 0, 0>(constants);
    c1 = vf_shuffle<1, 1, 1, 1>(constants);
    c2 = vf_shuffle<2, 2, 2, 2>(constants);
    c3 = vf_shuffle<3, 3, 3, 3>(constants);
}

/// Ranks the lanes: how many of the others hold a strictly smaller value.
inline VI vf_order(VF v) {
    const VF smaller1 = vf_cmpLt(vf_shuffle<3, 0, 1, 2>(v), v);
    const VF smaller2 = vf_cmpLt(vf_shuffle<2, 3, 0, 1>(v), v);
    const VF smaller3 = vf_cmpLt(vf_shuffle<1, 2, 3, 0>(v), v);
    return _mm_cvttps_epi32(vf_and(smaller1, vf_one) + vf_and(smaller2, vf_one) + vf_and(smaller3, vf_one));
}

namespace AM_math {

/// fastPow2 of each lane.
inline VF fastPow2(VF x) {
    const __m128i i = _mm_sub_epi32(_mm_castps_si128((x - vf_half) + vf_roundMagic), vi_roundMagic);
    const VF f = x - VF(_mm_cvtepi32_ps(i));
    const VF p = ((VF(exp2C3) * f + VF(exp2C2)) * f + VF(exp2C1)) * f + vf_one;
    return _mm_castsi128_ps(_mm_add_epi32(_mm_castps_si128(p), _mm_slli_epi32(i, 23)));
}

} // namespace AM_math
