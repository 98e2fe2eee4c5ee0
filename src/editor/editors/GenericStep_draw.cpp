/*
 * Paints the step editor from back to front: background, border, graphic and middle line, then one
 * of four pictures. draw takes the moving wave when steps are off or have no parameter, otherwise
 * stairs, lines or bars by stepMode. These three place their points with stepToPoint and end with
 * drawDots, so the dots lie on top. Without a line or dot colour the parts drawn in it are left
 * out. drawWave also changes state: it moves the trail on by one place.
 */
#include "editor/controls/Painting.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/GenericStep.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"

#include <algorithm>
#include <cmath>

enum { k_Background, k_Border, k_Dot, k_Line, k_Text, k_SelectDot, k_Meter };
enum { k_StepsPort = 0, k_WaveValPort = 5 };

static const AM_Vec2 k_PixelCentre = {0.5f, 0.5f};

void AM_View_GenericStep::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    fillWithColour(*this, context, k_Background, bounds);
    frameWithColour(*this, context, k_Border, 0.8f);
    paintGraphic(*this, context, 0, 1);
    if (const AM_Colour* const colour = getColour(k_Dot)) {
        const float middle = bounds.y + bounds.height / 2;
        context.setPaintColour(colour);
        context.drawLine({bounds.x + 2.5f, middle}, {bounds.x + bounds.width - 2.5f, middle}, 0.5f);
    }
    if (!showsSteps || !getParamInfo(k_StepsPort))
        return drawWave(context);
    if (stepMode == Stairs)
        drawStairs(context);
    else if (stepMode == Lines)
        drawLines(context);
    else if (stepMode == Bars)
        drawBars(context);
}

// The last slot that has a colour wins: meter before selection dot before the slot asked for.
// While a selection is active the played step gets no mark of its own. The callers check their own
// slot first, so they never get null.
const AM_Colour* AM_View_GenericStep::getStepColour(int step, int slot) const {
    const AM_Colour* colour = getColour(slot);
    const auto take = [&](int other) { colour = getColour(other) ? getColour(other) : colour; };
    if (pattern.isSelectionActive && pattern.isSelected(step)) {
        take(k_SelectDot);
        take(k_Meter);
    } else if (!pattern.isSelectionActive && step == meterStep)
        take(k_Meter);
    return colour;
}

void AM_View_GenericStep::drawDots(AM_Context& context, bool marksSelection) {
    constexpr int k_Layers = 4; // translucent colours deepen
    if (!getColour(k_Dot))
        return;
    for (int i = 0; i < pattern.getCount(); ++i) {
        const AM_Point point = stepToPoint(i);
        const bool isPlayed = i == meterStep && getColour(k_Meter);
        // Bars carry the selection colour themselves, so their dots show just the played step.
        context.setPaintColour(marksSelection ? getStepColour(i, k_Dot) : getColour(isPlayed ? k_Meter : k_Dot));
        for (int layer = 0; layer < k_Layers; ++layer)
            context.fillRect({std::trunc(point.x) - 1, std::trunc(point.y) - 1, 3, 3});
    }
}

void AM_View_GenericStep::drawStairs(AM_Context& context) {
    if (const AM_Colour* const colour = getColour(k_Line)) {
        const AM_Rect graph = getGraph();
        const float middle = graph.y + std::trunc(graph.height) * 0.5f + 0.5f, width = getStepWidth();
        AM_Vec2 end{graph.x + 0.5f, middle};
        context.setPaintColour(colour);
        for (int i = 0; i < pattern.getCount(); ++i) {
            const AM_Vec2 start = stepToPoint(i) + k_PixelCentre;
            // First the riser from the last level to this one, then the tread, one step wide. end
            // carries the level to the next step and begins on the middle line.
            context.drawLine({start.x, end.y}, start, 1);
            end = {start.x + width, start.y};
            context.drawLine(end, start, 1);
        }
        context.drawLine(end, {end.x, middle}, 1);
    }
    drawDots(context, true);
}

void AM_View_GenericStep::drawLines(AM_Context& context) {
    if (const AM_Colour* const colour = getColour(k_Line)) {
        context.setPaintColour(colour);
        AM_Vec2 from = stepToPoint(0) + k_PixelCentre;
        const float firstHeight = from.y;
        for (int i = 1; i < pattern.getCount(); ++i) {
            const AM_Vec2 to = stepToPoint(i) + k_PixelCentre;
            context.drawLine(from, to, 1);
            from = to;
        }
        context.drawLine(from, {from.x + getStepWidth(), firstHeight}, 1); // where it begins again
    }
    drawDots(context, true);
}

void AM_View_GenericStep::drawBars(AM_Context& context) {
    if (getColour(k_Line)) {
        const AM_Rect graph = getGraph();
        const float middle = graph.y + std::trunc(graph.height) * 0.5f, stepWidth = getStepWidth();
        // From 3 pixels on a bar leaves at least one pixel free: a step of 8.6 gives a bar of 7.
        const float width = stepWidth >= 3 ? std::floor(stepWidth - 1) : 1;
        for (int i = 0; i < pattern.getCount(); ++i) {
            const AM_Point point = stepToPoint(i);
            // The line spreads around its centre, so half the width is added to the rounded left
            // edge: 10.3 with width 7 gives 13.5, covering 10 to 17.
            const float x = stepWidth >= 3 ? std::floor(point.x + 0.5f) + width / 2 : point.x + 0.5f;
            // Both ends reach half a pixel further, so a step on the middle line still shows as a
            // bar one pixel high.
            const float overlap = point.y >= middle ? 0.5f : -0.5f;
            context.setPaintColour(getStepColour(i, k_Line));
            context.drawLine({x, middle - overlap}, {x, point.y + overlap}, width);
        }
    }
    drawDots(context, false);
}

/// The moving value with the way it has come.
void AM_View_GenericStep::drawWave(AM_Context& context) {
    const AM_Colour* const colour = getColour(k_Dot);
    if (!colour)
        return;
    const AM_Rect area{bounds.x + 2.5f, bounds.y + 2.5f, bounds.width - 5, bounds.height - 5};
    // Equal ends would make getHeight divide by zero, so they count as no range.
    const bool hasRange = getParamInfo(k_WaveValPort) && getMaxValue(k_WaveValPort) != getMinValue(k_WaveValPort);
    const float highest = hasRange ? getMaxValue(k_WaveValPort) : 1;
    const float lowest = hasRange ? getMinValue(k_WaveValPort) : -1;
    const auto getHeight = [&](float value) { return area.y + area.height * (highest - value) / (highest - lowest); };
    const auto drawValue = [&](const WavePlace& place) {
        const float x = area.x + area.width * place.position;
        context.drawLine({x, getHeight(0)}, {x, getHeight(place.value)}, 2);
    };
    // Copied from the back because the ranges overlap; the oldest place drops out. The trail
    // counts drawings, not time.
    std::copy_backward(trail.begin(), trail.end() - 1, trail.end());
    trail[0] = wave;

    AM_ColourValue faded = colour->getValue();
    for (size_t i = 1; i < trail.size(); ++i) {
        faded.alpha *= 0.7f;
        context.setColour(faded);
        drawValue(trail[i]);
    }
    context.setPaintColour(colour);
    drawValue(wave);
}
