/*
 * Turns samples, blocks of curves and spectra into points that a graph can draw. The functions
 * append to the trace without clearing it, so a caller that wants a fresh picture clears it first.
 * For a spectrum, analyse places the labels, works out the power of each bin and lets follow turn
 * bins into column levels, which then become points. Columns, labels and the end frequency persist
 * from one picture to the next.
 */
#include "editor/controls/GraphTrace.h"

#include "foundation/Log.h"
#include "foundation/MathUtil.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// --- Oscilloscope and curves

void traceSamples(GraphTrace& trace, std::span<const uint8_t> samples, GraphSize size) {
    // Leaves 2 units free at both sides: 101 samples in a width of 104 run from x 2 to 102. A
    // single sample gets step 0 instead of a division by zero.
    const float step = samples.size() > 1 ? (size.width - 4) / static_cast<float>(samples.size() - 1) : 0;
    for (size_t i = 0; i < samples.size(); ++i)
        trace.add(2 + static_cast<float>(i) * step, size.height - static_cast<float>(samples[i]) * size.height / 255);
}

std::vector<uint8_t> readRing(const GraphSampleRing& ring) {
    std::vector<uint8_t> samples(ring.samples ? std::min<uint32_t>(ring.length, GraphTrace::maxPoints) : 0);
    // Starts at ring.start and wraps: length 4 and start 3 read 3, 0, 1, 2. For length 0 the loop
    // doesn't run, so there is no modulo by zero.
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = ring.samples[(ring.start + i) % ring.length];
    return samples;
}

int traceCurves(GraphTrace& trace, std::string_view block, float split, GraphSize size) {
    GraphCurveBlock head;
    if (block.size() < sizeof(head))
        return 0;
    // Copied out because the bytes of a string view need not be aligned for the struct; the floats
    // below are read likewise.
    std::memcpy(&head, block.data(), sizeof(head));
    const auto room = static_cast<int64_t>((block.size() - sizeof(head)) / sizeof(float));
    // The product is taken in 64 bits, so large counts can't overflow and slip past the size
    // check. A refused block leaves the trace as it was.
    if (head.numCurves < 1 || head.numPoints < 1 || int64_t(head.numCurves) * head.numPoints > room)
        return 0;

    trace.split = static_cast<int>(static_cast<float>(head.numPoints) * split);
    const float step = head.numPoints > 1 ? (size.width - 1) / static_cast<float>(head.numPoints - 1) : 0;
    const int count = std::min(head.numCurves * head.numPoints, GraphTrace::maxPoints);
    for (int i = 0; i < count; ++i) {
        float value;
        std::memcpy(&value, block.data() + sizeof(head) + i * sizeof(value), sizeof(value));
        // Curves follow one another in the trace, and the remainder sends x back to the left for
        // each. Value 1 lies at y 0.5, value 0 at height - 0.5.
        trace.add(0.5f + static_cast<float>(i % head.numPoints) * step, (1 - value) * (size.height - 1) + 0.5f);
    }
    return head.numPoints;
}

// --- Spectrum

static constexpr float k_StartFrequency = 50; // Hz
static constexpr float k_DefaultRate = 44100;
static constexpr int k_MaxLength = 2048;

static float toDecibels(float power) {
    const float amplitude = std::sqrt(power);
    // The floor also keeps silence out of the logarithm. Power 0.25 is amplitude 0.5, about -6 dB.
    return amplitude < 0.00001f ? -120 : 6.0377364f * AM_math::fastLog2(amplitude);
}

void SpectrumAnalyser::placeLabels(float width) {
    numLabels = std::min(static_cast<int>(width * 0.04347826f), maxLabels);
    // Each label stands in the middle of its share: a width of 240 gives 10 labels, at columns 12,
    // 36, 60 and so on. Their frequencies are filled in by follow.
    for (int i = 0; i < numLabels; ++i)
        labels[i].column =
            static_cast<int>(width / static_cast<float>(numLabels) * (static_cast<float>(i) + 0.5f) + 0.5f);
}

void SpectrumAnalyser::analyse(GraphTrace& trace, const GraphSpectrum* spectrum, GraphSize size, float minimumDb,
                               float rangeDb) {
    const int numColumns = static_cast<int>(std::min<float>(size.width, maxColumns));
    if (numColumns < 1)
        return;
    placeLabels(size.width);

    std::array<float, 1024> powers;
    // Stays in place when no usable spectrum comes, and gives a flat line at about -3 dB.
    powers.fill(0.5f);
    float hertzPerBin = k_DefaultRate / k_MaxLength;
    if (spectrum && spectrum->length != 0) {
        const float rate = spectrum->sampleRate;
        if (rate < 10000 || rate > 300000) {
            if (rate != reportedRate)
                AM_STD::debugLog("sample rate %d in spectrum out of bounds. Set to 44k1 default.",
                                 static_cast<int>(std::clamp(rate, -1e9f, 1e9f)));
            reportedRate = rate;
        } else if (endFrequency > rate / 2) {
            // Only ever lowered: a spectrum at 32000 Hz brings it to 16000, and it stays there for
            // later spectra with higher rates.
            endFrequency = rate / 2;
        }
        const bool isValid = rate > 10000 && rate < 300000;
        const float start = isValid ? k_StartFrequency * static_cast<float>(spectrum->length) / rate : 0;
        if (start < 0 || start > 500) {
            AM_STD::debugLog("startBin %f, endBin %f", start, start * endFrequency / k_StartFrequency);
            return;
        }
        if (isValid && spectrum->length <= k_MaxLength) {
            constexpr float scale = 1.f / k_MaxLength;
            const auto square = [](float value) { return value * scale * value * scale; };
            for (size_t bin = 1; bin < powers.size(); ++bin)
                powers[bin] = square(spectrum->real[bin]) + square(spectrum->imaginary[bin]);
            powers[0] = square(spectrum->real[1]);
            hertzPerBin = rate / static_cast<float>(spectrum->length);
        }
    }
    follow(powers, hertzPerBin, size.width, numColumns);

    const float unitsPerDb = (size.height - 9) / rangeDb, zero = (rangeDb + minimumDb) * unitsPerDb - 9;
    // Column 0 is added twice, so the trace gets numColumns + 1 points. That is why maxColumns is
    // one less than maxPoints.
    trace.add(0, zero - unitsPerDb * columns[0].level);
    for (int i = 0; i < numColumns; ++i)
        trace.add(static_cast<float>(i), zero - unitsPerDb * columns[i].level);
}

/// Finds each column's level: on a smooth line through the bins where they are wider than columns, otherwise the
/// highest of the bins that fall into it.
void SpectrumAnalyser::follow(const std::array<float, 1024>& powers, float hertzPerBin, float width, int numColumns) {
    constexpr int lastBin = 1023;
    const float start = k_StartFrequency / hertzPerBin;
    // Multiplying by this once per column makes the axis logarithmic and reaches endFrequency
    // after width columns. From 50 to 21000 Hz over 600 columns it is about 1.01.
    const float ratio = std::pow(endFrequency / hertzPerBin / start, 1 / width);
    float position = start; // in bins
    int column = 0, label = 0;
    const auto passLabel = [&] {
        if (label < numLabels && column >= labels[label].column)
            labels[label++].frequency = position * hertzPerBin;
    };

    const int first = static_cast<int>(start);
    float here = toDecibels(powers[first]), next = toDecibels(powers[first + 1]);
    float before = first > 0 ? toDecibels(powers[first - 1]) : here;
    float a0 = 0, a1 = 0, a2 = 0, a3 = 0;
    for (int current = -1; column < numColumns;) {
        const int bin = static_cast<int>(position);
        // A new bin shifts the window of four levels by one and makes a new cubic. It passes
        // through here at t = 0 and next at t = 1, with slopes taken from the neighbours on either
        // side, so the pieces join without a kink.
        if (bin != current) {
            current = std::min(bin, lastBin - 2);
            const float afterNext = toDecibels(powers[current + 2]);
            a0 = here;
            a1 = (next - before) / 2;
            a3 = (afterNext - here) / 2 + 2 * (here - next) + a1;
            a2 = -(here - next + a1 + a3);
            before = here;
            here = next;
            next = afterNext;
        }
        const float t = position - static_cast<float>(bin);
        store(column, ((a3 * t + a2) * t + a1) * t + a0);
        passLabel();
        ++column;
        const float from = position;
        position *= ratio;
        // Columns are now at least a bin apart, which at a ratio of 1.01 happens near bin 100.
        // Column and position have already moved on, so the loop below continues without a gap.
        if (position - from >= 1)
            break;
    }
    for (; column < numColumns; ++column) {
        const int from = std::min(static_cast<int>(position), lastBin);
        position *= ratio;
        // At least one bin is searched, and the end is exclusive: from 200 to 202.02 takes the
        // higher of bins 200 and 201.
        const int to = std::clamp(static_cast<int>(position), from + 1, lastBin + 1);
        store(column, toDecibels(*std::max_element(powers.begin() + from, powers.begin() + to)));
        passLabel();
    }
}

void SpectrumAnalyser::store(int column, float level) {
    Column& stored = columns[column];
    stored.level = level;
    // A louder level replaces the peak at once; otherwise the peak stands for peakHold pictures
    // and then drops to the current level.
    if (level > stored.peak || stored.peakAge >= peakHold)
        stored = {level, level, 0};
    else
        ++stored.peakAge;
}
