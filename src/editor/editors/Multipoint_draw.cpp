/*
 * Paints the wave editor: background, wave number, then either curves or samples according to
 * waves.mode, and the rubber band on top. Both modes show two things at once: the blend at
 * wavePosition, which lies between two neighbouring waves, and a single wave drawn over it. Curves
 * are sampled from WaveSegment into polylines, while samples are joined directly and also drawn as
 * stems. Places are mapped by toScreen, where a larger level lies further down.
 */
#include "editor/controls/Painting.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/Limits.h"
#include "editor/editors/Multipoint.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"

#include <algorithm>

// Numbers the slots of colourSlots in Multipoint.cpp; the order has to be the same there.
enum { k_Background, k_Border, k_Dot, k_Line, k_Text, k_SelectDot, k_MorphCurve };

/// A wave position as two neighbours and the way between them.
struct WaveBlend {
    explicit WaveBlend(float position) {
        // The upper limit keeps first at 15 or below, a valid row of the 16 waves. Position 3.25
        // gives first = 3 and part = 0.25; position 20 gives first = 15 and part = 0.9999.
        position = limit(position, 0, 15.9999f);
        first = static_cast<int>(position);
        part = position - static_cast<float>(first);
    }
    int first;
    float part;
};

void AM_View_Multipoint::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border, 0.8f);
    paintGraphic(*this, context, 0, 1);
    if (const AM_Colour* const colour = getColour(k_Text)) {
        context.setPaintColour(colour);
        context.setFontSize(32);
        context.renderText("Wave " + std::to_string(waves.current + 1), getInner(), AM_Text_Centre, true);
    }
    if (waves.mode == WaveMode_Samples) {
        drawSampleBlend(context);
        drawStems(context);
    } else {
        drawBlend(context);
        drawCurrentWave(context);
        drawHandles(context);
    }
    // dragRect also serves as the limit for moving points, so it is drawn only while a rubber band
    // is open.
    if (rubberBand) {
        context.setPaintColour(getColour(k_SelectDot));
        context.drawRect(dragRect, 1);
    }
}

// --- Curves

static const AM_Vec2 k_LineOffset = {0.5f, 0};

void AM_View_Multipoint::drawBlend(AM_Context& context) {
    constexpr int k_NumSteps = 10;
    const WaveBlend blend(wavePosition);
    // The neighbour wraps around: beyond wave 15 the curve blends towards wave 0.
    const WavePoints wave =
        WavePoints::blend(waves.getWave(blend.first), waves.getWave((blend.first + 1) % k_NumWaves), blend.part);
    context.setPaintColour(getColour(k_MorphCurve));
    for (int i = 0; i < wave.count; ++i) {
        const WaveSegment segment(wave, i, waves.mode, WaveCurveUse::Drawing);
        std::array<AM_Vec2, k_NumSteps + 1> points;
        for (int step = 0; step <= k_NumSteps; ++step) {
            const float t = static_cast<float>(step) / k_NumSteps;
            points[static_cast<size_t>(step)] =
                toScreen(segment.start + (segment.end - segment.start) * t, segment.getLevel(t)) + k_LineOffset;
        }
        context.drawPolyline(points.data(), k_NumSteps + 1, 1, false);
    }
}

/// Long segments get more steps.
static int getNumSteps(float length) {
    // A segment without width is a vertical jump, for which one straight line is enough. The
    // largest result, 25, sets the size of the array in drawCurrentWave, so the two must be
    // changed together.
    return length == 0 ? 1 : length < 10 ? 8 : length <= 80 ? 10 : 25;
}

void AM_View_Multipoint::drawCurrentWave(AM_Context& context) {
    const WavePoints wave = waves.getWave(waves.current);
    context.setPaintColour(getColour(k_Line));
    for (int i = 0; i < wave.count; ++i) {
        const WaveSegment segment(wave, i, waves.mode, WaveCurveUse::Drawing);
        // The length is in pixels. In an inner width of 190, a segment from 0.25 to 0.75 is 95
        // pixels long and gets 25 steps.
        const int numSteps = getNumSteps((segment.end - segment.start) * getInner().width);
        std::array<AM_Vec2, 26> points;
        for (int step = 0; step <= numSteps; ++step) {
            const float t = static_cast<float>(step) / static_cast<float>(numSteps);
            points[static_cast<size_t>(step)] =
                toScreen(segment.start + (segment.end - segment.start) * t, segment.getLevel(t)) + k_LineOffset;
        }
        context.drawPolyline(points.data(), numSteps + 1, 1, false);
    }
}

void AM_View_Multipoint::drawHandles(AM_Context& context) {
    const int count = waves.points.numPoints;
    for (int i = 0; i <= count; ++i) {
        // Runs one past the last point. In WaveMode_ToBottom getNumHandles() equals count, so the
        // final square is a fixed mark in the bottom right corner. Otherwise it is count + 1, the
        // mark never appears and the final square is the closing handle.
        const bool isMark = i == getNumHandles(); // where the curve ends
        const AM_Point centre = isMark ? toScreen(1, 1) : getHandle(i);
        // The closing handle has no selection flag of its own; it stands for point 0 and shows
        // that point's state.
        const bool isSelected = !isMark && waves.selected[static_cast<size_t>(i == count ? 0 : i)];
        context.setPaintColour(getColour(isSelected ? k_SelectDot : k_Dot));
        context.fillRect({centre.x - 2, centre.y - 2, 5, 5});
    }
}

// --- Samples

void AM_View_Multipoint::drawSampleBlend(AM_Context& context) {
    const WaveBlend blend(wavePosition);
    const WaveSampleRow& from = waves.samples[static_cast<size_t>(blend.first)];
    // Unlike the curves, samples do not wrap: at wave 15 both rows are the same, so the blend
    // simply holds the last wave.
    const WaveSampleRow& to = waves.samples[static_cast<size_t>(std::min(blend.first + 1, k_NumWaves - 1))];
    std::array<AM_Vec2, k_NumWaveSamples> points;
    // Values are negated because positive samples should point up while toScreen puts larger
    // levels lower. Dividing by k_NumWaveSamples - 1 places the last sample exactly on the right
    // edge.
    for (size_t i = 0; i < points.size(); ++i)
        points[i] =
            toScreen(static_cast<float>(i) / (k_NumWaveSamples - 1), -(from[i] + (to[i] - from[i]) * blend.part)) +
            AM_Vec2{0.5f, 0.5f};
    context.setPaintColour(getColour(k_MorphCurve));
    context.drawPolyline(points.data(), k_NumWaveSamples, 1, false);
}

void AM_View_Multipoint::drawStems(AM_Context& context) {
    // Takes the lower neighbour as it is, without blending: at position 3.75 the stems show row 3.
    const WaveSampleRow& row = waves.samples[static_cast<size_t>(WaveBlend(wavePosition).first)];
    context.setPaintColour(getColour(k_Line));
    for (size_t i = 0; i < row.size(); ++i) {
        const float position = static_cast<float>(i) / (k_NumWaveSamples - 1);
        // Each stem runs from the zero line in the middle to the sample's value.
        context.drawLine(toScreen(position, 0) + k_LineOffset, toScreen(position, -row[i]) + k_LineOffset, 1);
    }
}
