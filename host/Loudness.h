#pragma once

#include <vector>

/// How loud people find a sound, in dB: its low end counts less, its high end more.
class Loudness {
public:
    explicit Loudness(double sampleRate);

    void add(const float* left, const float* right, int numFrames);
    /// Of any 0.4 seconds.
    double getLoudest() const;

private:
    struct Filter {
        Filter(double hertz, double q, double gain, double sampleRate);
        double run(double x);
        double b0, b1, b2, a1, a2, z1 = 0, z2 = 0;
    };
    std::vector<Filter> filters; // two for each side
    std::vector<double> powers;  // of whole slices
    double sum = 0;              // of the slice that has begun
    int framesPerSlice, frame = 0;
};
