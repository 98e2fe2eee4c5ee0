#pragma once

#include <vector>

/// Fourier transform of real signals of one power-of-two length.
///
/// A spectrum of length N is packed into N floats: the real parts of bins 0 to N/2, then the imaginary parts of bins 1
/// to N/2 - 1. The forward exponent is positive: a sine gives a positive imaginary part. Nothing is scaled, so that
/// inverse(forward(x)) is N * x.
///
/// Transforms allocate nothing. Each uses the object's work buffer, so every thread needs an object of its own.
class AM_RealFFT {
public:
    /// A length between two powers of two counts as the lower one.
    explicit AM_RealFFT(int length);

    /// The arrays hold N floats each and must not overlap.
    void forward(float* spectrum, const float* signal);
    void inverse(const float* spectrum, float* signal);

private:
    /// Cosines and sines of i * pi / 2^level, for i below 2^(level - 1).
    struct Twiddles {
        std::vector<float> cosine, sine;
    };

    int length;
    std::vector<int> bitReversal;   ///< by position in the first eighth of the signal: where its group of eight starts
    std::vector<Twiddles> twiddles; ///< of the levels from 3 up
    std::vector<float> scratch;
};
