/*
 * Measures loudness by filtering both sides, adding up their squares in slices of 10 ms and
 * looking for the loudest run of 40 slices. Sound can be added in pieces of any length, since the
 * filters and the open slice carry over from one call to the next.
 */
#include "host/Loudness.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

constexpr int slicesPerSecond = 100;
constexpr int slicesHeard = 40;

} // namespace

/// A shelf that lifts everything above a frequency, or, without a gain, a high-pass.
Loudness::Filter::Filter(double hertz, double q, double gain, double sampleRate) {
    // The tangent makes up for the bend that the bilinear transform puts into the frequency scale,
    // so the corner lands on the wanted frequency.
    const double k = std::tan(std::numbers::pi * hertz / sampleRate);
    const double a0 = 1 + k / q + k * k;
    a1 = 2 * (k * k - 1) / a0;
    a2 = (1 - k / q + k * k) / a0;
    if (gain == 0) {
        b0 = b2 = 1;
        b1 = -2;
        return;
    }
    b0 = (gain + std::sqrt(gain) * k / q + k * k) / a0;
    b1 = 2 * (k * k - gain) / a0;
    b2 = (gain - std::sqrt(gain) * k / q + k * k) / a0;
}

double Loudness::Filter::run(double x) {
    const double y = b0 * x + z1;
    z1 = b1 * x - a1 * y + z2;
    z2 = b2 * x - a2 * y;
    return y;
}

Loudness::Loudness(double sampleRate) : framesPerSlice(int(sampleRate / slicesPerSecond)) {
    for (int side = 0; side < 2; ++side) {
        filters.emplace_back(1682, 0.7072, std::pow(10, 4 / 20.0), sampleRate);
        filters.emplace_back(38.14, 0.5003, 0, sampleRate);
    }
}

void Loudness::add(const float* left, const float* right, int numFrames) {
    for (int i = 0; i < numFrames; ++i) {
        sum += std::pow(filters[1].run(filters[0].run(left[i])), 2);
        sum += std::pow(filters[3].run(filters[2].run(right[i])), 2);
        if (++frame == framesPerSlice) {
            powers.push_back(sum / framesPerSlice);
            // At 48000 Hz a slice is 480 frames. An unfinished one stays out of the result.
            sum = frame = 0;
        }
    }
}

double Loudness::getLoudest() const {
    double loudest = 1e-10;
    // The window moves on by one slice at a time. With fewer than 40 slices the loop doesn't run,
    // and the floor of 1e-10 gives -100.7 dB.
    for (size_t end = slicesHeard; end <= powers.size(); ++end)
        loudest = std::max(loudest, std::accumulate(&powers[end - slicesHeard], &powers[0] + end, 0.0) / slicesHeard);
    return 10 * std::log10(loudest) - 0.7;
}
