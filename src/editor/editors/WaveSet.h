#pragma once

#include "editor/graphics/Rect.h"

#include <array>
#include <cstdint>
#include <vector>

// As presets and engines hold them: little-endian, one wave after the other.

constexpr int k_NumWaves = 16, k_MaxWavePoints = 32, k_NumWaveSamples = 128;

using WavePointRow = std::array<float, k_MaxWavePoints>;
using WaveSampleRow = std::array<float, k_NumWaveSamples>;

struct WavePointBlock {
    std::array<WavePointRow, k_NumWaves> positions; // 0 to 1, sorted; the first point lies at 0
    std::array<WavePointRow, k_NumWaves> levels;    // from -1 at the top to 1 at the bottom
    std::array<WavePointRow, k_NumWaves> inShapes;  // -1 to 1, of the segment that arrives at the point
    std::array<WavePointRow, k_NumWaves> outShapes; // and of the one that leaves it
    int32_t numPoints;                              // of every wave
};
static_assert(sizeof(WavePointBlock) == 8196);

using WaveSampleBlock = std::array<WaveSampleRow, k_NumWaves>; // -1 to 1, upwards
static_assert(sizeof(WaveSampleBlock) == 8192);

/// The points of one wave, or of a blend of two.
struct WavePoints {
    WavePointRow positions, levels, inShapes, outShapes;
    int count;

    static WavePoints blend(const WavePoints& a, const WavePoints& b, float part);
};

enum WaveMode {
    WaveMode_Periodic, // the curve ends where it begins
    WaveMode_ToBottom, // it ends on the bottom edge
    WaveMode_Samples   // no points, but 128 samples
};

/// What a curve is computed for: each takes other neighbours at the ends of a wave.
enum class WaveCurveUse { Drawing, Sampling, Inserting };

/// The curve from a point to the next one. Behind the last point the wave closes at position 1.
struct WaveSegment {
    WaveSegment(const WavePoints& wave, int index, WaveMode mode, WaveCurveUse use);
    float getLevel(float t) const; // t from 0 to 1

    float start, end; // positions
    float levels[4];  // of the point before, both ends and the point after
    float outShape, inShape;
};

/// 16 waves, of which one is edited at a time: curves through up to 32 points, or drawn samples.
class WaveSet {
public:
    static constexpr int k_MinPoints = 4; // none is removed below that

    WaveSet();

    WavePointBlock points;
    WaveSampleBlock samples{};
    WaveMode mode = WaveMode_Periodic;
    int current = 0;                              // the wave being edited
    std::array<bool, k_MaxWavePoints> selected{}; // points of the current wave

    WavePoints getWave(int wave) const;
    void limitNumPoints(); // presets can bring any number

    // --- Whole waves: their points, or in mode 2 their samples
    void moveWave(int from, int to);
    void copyWave(int from, int to);
    void interpolateWaves(int a, int b); // the ones between them
    std::array<float, 256> renderWave(int wave) const;
    std::vector<float> getWaveOverview(int wave, int count) const; // the peak of each part

    // --- Points of the current wave. They are inserted and removed in all waves.
    int getNumSelected() const;
    void insertPoint(AM_Vec2 place);
    void removePoint(int index);
    void moveSelected(float distance, float levelDistance);
    void bendSelected(float inDistance, float outDistance);
    void setShapes(float shape); // of the selected points, without any of all
    void distributePoints();
    void flatten();
    void lineUpSelected();

    // --- Samples of the current wave
    void fillBetween(int from, int to); // a straight line
    void blur() { filter(0.25f, 0.5f); }
    void sharpen() { filter(-0.1f, 0.8f); }
    void maximise();

private:
    void swapPoints(int a, int b);
    void filter(float side, float centre);
};
