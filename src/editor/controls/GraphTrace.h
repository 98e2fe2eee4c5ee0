#pragma once

#include "editor/graphics/Rect.h"
#include "model/GraphBlocks.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

/// What a data graph draws: points in GUI units from its corner. What is more than fits is left out.
struct GraphTrace {
    static constexpr int maxPoints = 1024;

    void clear() { count = 0; }
    void add(float x, float y) {
        if (count < maxPoints)
            points[count++] = {x, y};
    }

    std::array<AM_Vec2, maxPoints> points{};
    int count = 0;
    int split = 0; // the first point in the second colour
};

/// A graph's size in GUI units.
struct GraphSize {
    float width, height;
};

/// Levels from 0 at the bottom to 255, from left to right.
void traceSamples(GraphTrace& trace, std::span<const uint8_t> samples, GraphSize size);
/// The samples of a ring in the order in which they are drawn, as many as a trace has points.
std::vector<uint8_t> readRing(const GraphSampleRing& ring);
/// A block of curves, split at a place from 0 to 1. Answers the number of points of each; 0 for a block that isn't one.
int traceCurves(GraphTrace& trace, std::string_view block, float split, GraphSize size);

/// Draws spectra over a logarithmic frequency axis, and knows where the labels of that axis stand.
class SpectrumAnalyser {
public:
    static constexpr int maxColumns = GraphTrace::maxPoints - 1, maxLabels = 32;
    static constexpr int peakHold = 200; // pictures

    struct Label {
        float frequency; // Hz, 0 until there was a spectrum
        int column;
    };

    /// Without a usable spectrum the line is flat.
    void analyse(GraphTrace& trace, const GraphSpectrum* spectrum, GraphSize size, float minimumDb, float rangeDb);
    std::span<const Label> getLabels() const { return {labels.data(), static_cast<size_t>(numLabels)}; }
    float getEndFrequency() const { return endFrequency; }
    float getPeak(int column) const { return columns[column].peak; } // dB

private:
    struct Column {
        float level, peak; // dB
        int peakAge;
    };

    void placeLabels(float width);
    void follow(const std::array<float, 1024>& powers, float hertzPerBin, float width, int numColumns);
    void store(int column, float level);

    float endFrequency = 21000; // never above half of any sample rate seen
    float reportedRate = 0;     // one out of bounds, once it was logged
    std::array<Column, maxColumns> columns{};
    std::array<Label, maxLabels> labels{};
    int numLabels = 0;
};
