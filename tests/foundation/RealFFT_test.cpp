/*
 * Compares the real transform with directly computed cosine and sine sums, for powers of two up to
 * 2048. The spectrum then goes back through the inverse and must give the signal again. Neither
 * direction may change its input.
 */
#include "foundation/RealFFT.h"

#include <boost/test/unit_test.hpp>

#include <cmath>
#include <random>

BOOST_AUTO_TEST_SUITE(RealFFT)

/// Short and long transforms take different ways; each spectrum is held against the sums that define it.
BOOST_AUTO_TEST_CASE(transforms_every_length) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-1.f, 1.f);
    for (int n = 1; n <= 2048; n *= 2) {
        BOOST_TEST_CONTEXT("length " << n) {
            std::vector<float> signal(n), spectrum(n), back(n);
            for (float& x : signal)
                x = noise(random);
            const std::vector<float> signalBefore = signal;
            AM_RealFFT transform(n);
            transform.forward(spectrum.data(), signal.data());
            BOOST_TEST(signal == signalBefore);

            double worst = 0;
            for (int k = 0; k <= n / 2; k++) {
                double re = 0, im = 0;
                for (int i = 0; i < n; i++) {
                    // Taking k * i modulo n keeps the angle below one turn, so long transforms
                    // lose no precision here.
                    const double angle = 2 * M_PI * (k * i % n) / n;
                    re += signal[i] * std::cos(angle);
                    im += signal[i] * std::sin(angle);
                }
                worst = std::max(worst, std::abs(spectrum[k] - re));
                // Real parts fill places 0 to n / 2, and the imaginary parts follow. For n = 8
                // these are 0 to 4, then 5 to 7 for k = 1 to 3.
                if (k > 0 && k < n / 2)
                    worst = std::max(worst, std::abs(spectrum[n / 2 + k] - im));
            }
            BOOST_TEST(worst < 1e-6 * n);

            const std::vector<float> spectrumBefore = spectrum;
            // The inverse does not scale: its result is n times the signal.
            transform.inverse(spectrum.data(), back.data());
            BOOST_TEST(spectrum == spectrumBefore);
            for (int i = 0; i < n; i++)
                BOOST_TEST(std::abs(back[i] / n - signal[i]) < 1e-5);
        }
    }
}

BOOST_AUTO_TEST_SUITE_END()
