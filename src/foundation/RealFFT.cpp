#include "foundation/RealFFT.h"

#include "foundation/Vector.h"

#include <algorithm>
#include <utility>

// Radix 2, decimation in time, on packed real spectra: level L joins pairs of spectra of length 2^L into one of twice
// the length. Levels 0 to 2 run in registers, four groups of eight samples at a time; each further level is one pass
// from one buffer into another.

namespace {

const float sqrt2Half = std::sqrt(2.f) * 0.5f;

inline float doubled(float x) {
    return x + x;
}
inline VF doubled(VF x) {
    return x + x;
}

/// Levels 0 to 2: eight samples, an eighth of the signal apart, to their packed spectrum. T is float or VF.
template <class T> inline void forward8(const T (&x)[8], T (&out)[8]) {
    const T h(sqrt2Half);
    const T even = x[0] + x[4], odd = x[2] + x[6], even2 = x[1] + x[5], odd2 = x[3] + x[7];
    const T d0 = even + odd, d1 = x[0] - x[4], d2 = even - odd, d3 = x[2] - x[6];
    const T d4 = even2 + odd2, d5 = x[1] - x[5], d6 = even2 - odd2, d7 = x[3] - x[7];
    const T v = (d5 - d7) * h, w = (d5 + d7) * h;
    out[0] = d0 + d4;
    out[1] = d1 + v;
    out[2] = d2;
    out[3] = d1 - v;
    out[4] = d0 - d4;
    out[5] = w + d3;
    out[6] = d6;
    out[7] = w - d3;
}

template <class T> inline void inverse8(const T (&f)[8], T (&x)[8]) {
    const T h(sqrt2Half);
    const T vr = f[1] - f[3], vi = f[5] + f[7];
    const T d0 = f[0] + f[4], d1 = doubled(f[1] + f[3]), d2 = doubled(f[2]), d3 = doubled(f[5] - f[7]);
    const T d4 = f[0] - f[4], d5 = doubled((vr + vi) * h), d6 = doubled(f[6]), d7 = doubled((vi - vr) * h);
    const T even = d0 + d2, odd = d0 - d2, even2 = d4 + d6, odd2 = d4 - d6;
    x[0] = even + d1;
    x[4] = even - d1;
    x[2] = odd + d3;
    x[6] = odd - d3;
    x[1] = even2 + d5;
    x[5] = even2 - d5;
    x[3] = odd2 + d7;
    x[7] = odd2 - d7;
}

inline void transpose(VF& a, VF& b, VF& c, VF& d) {
    _MM_TRANSPOSE4_PS(a.lanes, b.lanes, c.lanes, d.lanes);
}

/// `v` with lane 0 taken from `first`.
inline VF withFirst(VF v, VF first) {
    return _mm_move_ss(v, first);
}
inline VF first(float x) {
    return _mm_set_ss(x);
}

/// One block of a level from 3 up: two spectra of length m = 2q behind each other in `in` to one of length 2m.
/// Half of the results run backwards through `out`. They are stored in vectors that end before a multiple of four, so
/// each store waits for one value of the next step.
inline void forwardBlock(const float* in, float* out, int q, const float* cosine, const float* sine) {
    const int m = 2 * q;
    VF lowerWaiting = vf_zero, upperWaiting = vf_zero;
    for (int i = 0; i < q; i += 4) {
        const VF co = vf_load(cosine + i), si = vf_load(sine + i);
        const VF re = vf_load(in + m + i), im = vf_load(in + m + q + i);
        const VF baseRe = vf_load(in + i), baseIm = vf_load(in + q + i);
        const VF v = re * co - im * si, w = re * si + im * co;
        const VF lower = baseRe - v, upper = w - baseIm;
        vf_store(out + i, baseRe + v);
        if (i == 0) {
            vf_store(out + m, withFirst(w + baseIm, lower));
        } else {
            vf_store(out + m + i, w + baseIm);
            vf_store(out + m - i, vf_shuffle<0, 3, 2, 1>(withFirst(lowerWaiting, lower)));
            vf_store(out + 2 * m - i, vf_shuffle<0, 3, 2, 1>(withFirst(upperWaiting, upper)));
        }
        lowerWaiting = lower;
        upperWaiting = upper;
    }
    vf_store(out + q, vf_shuffle<0, 3, 2, 1>(withFirst(lowerWaiting, first(in[q]))));
    vf_store(out + m + q, vf_shuffle<0, 3, 2, 1>(withFirst(upperWaiting, first(in[m + q]))));
}

/// Undoes forwardBlock, times two.
inline void inverseBlock(const float* in, float* out, int q, const float* cosine, const float* sine) {
    const int m = 2 * q;
    VF lowerNext = first(in[m]), upperNext = first(-in[q]);
    for (int i = 0; i < q; i += 4) {
        const VF lowerLoaded = vf_load(in + m - i - 4), upperLoaded = vf_load(in + 2 * m - i - 4);
        const VF lower = withFirst(vf_shuffle<0, 3, 2, 1>(lowerLoaded), lowerNext);
        const VF upper = withFirst(vf_shuffle<0, 3, 2, 1>(upperLoaded), upperNext);
        lowerNext = lowerLoaded;
        upperNext = upperLoaded;
        const VF co = vf_load(cosine + i), si = vf_load(sine + i);
        const VF baseRe = vf_load(in + i);
        const VF baseIm = i == 0 ? withFirst(vf_load(in + m), first(in[q])) : vf_load(in + m + i);
        const VF vr = baseRe - lower, vi = baseIm + upper;
        vf_store(out + i, baseRe + lower);
        vf_store(out + q + i, baseIm - upper);
        vf_store(out + m + i, vr * co + vi * si);
        vf_store(out + m + q + i, vi * co - vr * si);
    }
    out[m + q] = doubled(in[m + q]);
}

void forwardTiny(float* f, const float* x, int length) {
    if (length == 1) {
        f[0] = x[0];
    } else if (length == 2) {
        f[0] = x[0] + x[1];
        f[1] = x[0] - x[1];
    } else {
        const float even = x[0] + x[2], odd = x[1] + x[3];
        f[0] = even + odd;
        f[1] = x[0] - x[2];
        f[2] = even - odd;
        f[3] = x[1] - x[3];
    }
}

void inverseTiny(const float* f, float* x, int length) {
    if (length == 1) {
        x[0] = f[0];
    } else if (length == 2) {
        x[0] = f[0] + f[1];
        x[1] = f[0] - f[1];
    } else {
        const float even = f[0] + f[2], odd = f[0] - f[2];
        x[0] = even + doubled(f[1]);
        x[1] = odd + doubled(f[3]);
        x[2] = even - doubled(f[1]);
        x[3] = odd - doubled(f[3]);
    }
}

} // namespace

AM_RealFFT::AM_RealFFT(int requestedLength)
    : length(static_cast<int>(std::bit_floor(static_cast<unsigned>(std::max(requestedLength, 1))))) {
    if (length < 8)
        return;
    const int eighth = length / 8;
    bitReversal.resize(eighth);
    for (int i = 1; i < eighth; i++)
        bitReversal[i] = bitReversal[i / 2] / 2 + (i % 2 ? length / 2 : 0);
    constexpr double pi = 3.1415927f;
    for (int q = 4; q * 4 <= length; q *= 2) {
        Twiddles& level = twiddles.emplace_back();
        for (int i = 0; i < q; i++)
            level.cosine.push_back(static_cast<float>(std::cos(i * (pi / (2 * q)))));
        level.sine.assign(level.cosine.rbegin(), level.cosine.rend() - 1);
        level.sine.insert(level.sine.begin(), 0.f);
    }
    scratch.resize(length);
}

void AM_RealFFT::forward(float* spectrum, const float* signal) {
    if (length < 8) {
        forwardTiny(spectrum, signal, length);
        return;
    }
    // Each pass reads what the one before wrote; the last one writes the spectrum.
    float* from = twiddles.size() % 2 == 0 ? spectrum : scratch.data();
    float* to = twiddles.size() % 2 == 0 ? scratch.data() : spectrum;
    const int eighth = length / 8;
    int i = 0;
    // Unrolled, the small arrays stay in registers.
    for (; i + 4 <= eighth; i += 4) {
        VF x[8], f[8];
#pragma GCC unroll 8
        for (int k = 0; k < 8; k++)
            x[k] = vf_load(signal + i + k * eighth);
        forward8(x, f);
        transpose(f[0], f[1], f[2], f[3]);
        transpose(f[4], f[5], f[6], f[7]);
#pragma GCC unroll 4
        for (int k = 0; k < 4; k++) {
            vf_store(from + bitReversal[i + k], f[k]);
            vf_store(from + bitReversal[i + k] + 4, f[k + 4]);
        }
    }
    for (; i < eighth; i++) {
        float x[8], f[8];
        for (int k = 0; k < 8; k++)
            x[k] = signal[i + k * eighth];
        forward8(x, f);
        std::copy_n(f, 8, from + bitReversal[i]);
    }
    int q = 4;
    for (const Twiddles& level : twiddles) {
        for (int block = 0; block < length; block += 4 * q)
            forwardBlock(from + block, to + block, q, level.cosine.data(), level.sine.data());
        std::swap(from, to);
        q *= 2;
    }
}

void AM_RealFFT::inverse(const float* spectrum, float* signal) {
    if (length < 8) {
        inverseTiny(spectrum, signal, length);
        return;
    }
    // The last pass before the time domain writes the work buffer.
    const float* from = spectrum;
    float* to = twiddles.size() % 2 == 0 ? signal : scratch.data();
    float* other = twiddles.size() % 2 == 0 ? scratch.data() : signal;
    int q = length / 4;
    for (auto level = twiddles.rbegin(); level != twiddles.rend(); ++level) {
        for (int block = 0; block < length; block += 4 * q)
            inverseBlock(from + block, to + block, q, level->cosine.data(), level->sine.data());
        from = to;
        std::swap(to, other);
        q /= 2;
    }
    const int eighth = length / 8;
    int i = 0;
    for (; i + 4 <= eighth; i += 4) {
        VF f[8], x[8];
#pragma GCC unroll 4
        for (int k = 0; k < 4; k++) {
            f[k] = vf_load(from + bitReversal[i + k]);
            f[k + 4] = vf_load(from + bitReversal[i + k] + 4);
        }
        transpose(f[0], f[1], f[2], f[3]);
        transpose(f[4], f[5], f[6], f[7]);
        inverse8(f, x);
#pragma GCC unroll 8
        for (int k = 0; k < 8; k++)
            vf_store(signal + i + k * eighth, x[k]);
    }
    for (; i < eighth; i++) {
        float f[8], x[8];
        std::copy_n(from + bitReversal[i], 8, f);
        inverse8(f, x);
        for (int k = 0; k < 8; k++)
            signal[i + k * eighth] = x[k];
    }
}
