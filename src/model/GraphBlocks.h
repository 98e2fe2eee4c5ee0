#pragma once

#include <array>
#include <cstdint>

// What parameters that hold bytes hand from the engine to the editor's graphs and meters. Both run in one process.

/// Curves of equally many points. Their values follow, curve after curve, as floats from 0 at the bottom to 1.
struct GraphCurveBlock {
    int32_t numCurves;
    int32_t numPoints;
};

/// An oscilloscope's picture, from left to right; 255 is the top.
using GraphSamples = std::array<uint8_t, 512>;

/// An oscilloscope's memory that is written round and round.
struct GraphSampleRing {
    uint32_t reserved;
    uint32_t length;
    uint64_t reserved2;
    const uint8_t* samples;
    uint64_t reserved3;
    uint32_t start; // the sample on the left
};

/// A Fourier transform in the scale of its 2048 samples.
struct GraphSpectrum {
    int32_t length;                          // of the transform, in samples
    float sampleRate;                        // Hz
    std::array<float, 1024> real, imaginary; // by bin; the first of each isn't used
};
static_assert(sizeof(GraphSpectrum) == 8200); // graphs know the parameter by it

/// Levels of up to eight channels, for a meter.
struct AM_MultiMeterRecord {
    std::array<uint8_t, 8> levels; // channel 1 first; 255: the channel isn't shown
    uint32_t divisor;              // the level that stands for full scale
};
static_assert(sizeof(AM_MultiMeterRecord) == 12);
