/*
 * Paints the multi-stage envelope editor from back to front: fill, graphic, loop band and rulings,
 * frame, mode buttons, time grid, the other active envelopes as shades, then the current envelope
 * and its point squares. draw fixes this order, and its helpers read the selection, drag target,
 * visible range and last phase without changing them. Times and levels go through toScreen, so
 * curves, grid, loop and phase line share one scale. Several elements are left out when their
 * colour slot is empty.
 */
#include "editor/controls/Painting.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/Limits.h"
#include "editor/editors/MultiStage.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"

#include <algorithm>
#include <cmath>

enum {
    k_Background,
    k_Border,
    k_Dot,
    k_Line,
    k_Text,
    k_SelectDot,
    k_Grid,
    k_SelectLoop,
    k_LoopRegion,
    k_ShadeEnv,
    k_LoopPoint,
    k_PhaseLine,
    k_OffLine
};

static constexpr float k_BandHeight = 12; // of the loop, along the top edge

void AM_View_MultiStage::draw(AM_Context& context) {
    const BoundsClip clip(*this, context);
    fillWithColour(*this, context, k_Background, bounds);
    paintGraphic(*this, context, 0, 1);
    drawHeader(context);
    frameWithColour(*this, context, k_Border, 0.8f);
    for (int mode = 0; mode < 3; ++mode)
        if (mode != editMode)
            drawModeButton(context, mode);
    drawModeButton(context, editMode); // on top of the others
    drawGrid(context);

    context.setPaintColour(getColour(k_ShadeEnv));
    for (int i = 0; i < k_NumEnvelopes; ++i) {
        const StageEnvelope& other = envelopes[static_cast<size_t>(i)];
        // Another envelope is shaded only if a parameter is connected to it, it is switched on and
        // its data is valid, as drawSegment indexes its points unchecked.
        if (i != current && getParamInfo(i) && isActive[static_cast<size_t>(i)] && other.isValid())
            for (int segment = 0; segment < other.numSegments; ++segment)
                drawSegment(context, other, segment);
    }
    const StageEnvelope& envelope = getEnvelope();
    // Without a k_OffLine colour an inactive envelope keeps the normal line colour. The selected
    // segment's colour takes precedence over both.
    const bool isOff = !isActive[static_cast<size_t>(current)] && getColour(k_OffLine);
    for (int segment = 0; segment < envelope.getNumDrawnSegments(); ++segment) {
        const bool isSelected = segment == selectedSegment && getColour(k_SelectDot);
        context.setPaintColour(getColour(isSelected ? k_SelectDot : isOff ? k_OffLine : k_Line));
        drawSegment(context, envelope, segment);
    }
    // A curve of n segments has n + 1 points, hence the <=. A negative numSegments draws no points
    // at all.
    for (int i = 0; envelope.numSegments >= 0 && i <= envelope.getNumDrawnSegments(); ++i)
        drawPoint(context, i);
}

void AM_View_MultiStage::drawModeButton(AM_Context& context, int mode) {
    if (AM_Graphic* const graphic = getGraphic(1 + mode))
        graphic->drawDefault(context, getModeButton(mode), 1);
}

// --- The background

void AM_View_MultiStage::drawHeader(AM_Context& context) {
    if (!getColour(k_Background))
        return;
    drawLoop(context);
    const float right = bounds.x + bounds.width - 0.5f, bottom = bounds.y + bounds.height - 15.5f;
    if (const AM_Colour* const colour = getColour(k_Grid)) {
        context.setPaintColour(colour);
        for (const float y : {bounds.y + k_BandHeight - 0.5f, bottom})
            context.drawLine({bounds.x + 1.5f, y}, {right, y}, 0.5f);
    }
    // A negative lastPhase means there is no position to mark.
    if (const AM_Colour* const colour = getColour(k_PhaseLine); colour && pointerMode != 0 && lastPhase >= 0) {
        const float x = std::trunc(toScreen(lastPhase, 0).x) + 0.5f;
        context.setPaintColour(colour);
        context.drawLine({x, getGraph().y + 1.5f}, {x, bounds.y + bounds.height - 19}, 1);
    }
}

void AM_View_MultiStage::drawLoop(AM_Context& context) {
    if (!getColour(k_LoopRegion))
        return;
    const bool isDragged = dragTarget == Drag::LoopStart || dragTarget == Drag::LoopEnd;
    context.setPaintColour(getColour(isDragged && getColour(k_SelectLoop) ? k_SelectLoop : k_LoopRegion));
    const StageEnvelope& envelope = getEnvelope();
    const float left = bounds.x, right = bounds.x + bounds.width;
    const float start = toScreen(envelope.points[envelope.getLoopStart()].time, 0).x;
    const float end = toScreen(envelope.points[envelope.getLoopEnd()].time, 0).x;
    if (envelope.getLoopStart() == envelope.getLoopEnd()) {
        // With start and end on one point a bar would have no width, so a triangle 16 wide and 9
        // high points down at that time instead.
        const AM_Vec2 triangle[] = {{start - 8, bounds.y + 2}, {start, bounds.y + 11}, {start + 8, bounds.y + 2}};
        if (start > left - 8 && start < right + 8)
            context.fillPolygon(triangle, 3);
        return;
    }
    // The bar is cut to the view on both sides. With the view from 0 to 200, a loop from -30 to 50
    // gives first = 0 and a width of 50. At least 2 pixels stay visible for a very short loop.
    const float first = limit(start, left, right);
    if (start < right && end > left)
        context.fillRect({first, bounds.y, std::max(limit(end, left, right) - first, 2.f), k_BandHeight});
}

void AM_View_MultiStage::drawGrid(AM_Context& context) {
    const AM_Rect graph = getGraph();
    const int first = truncate(viewStart), last = truncate(viewStart + viewLength);
    // Doubles until at most 24 labels' worth of units remain. For 100 visible units count goes
    // 100, 50, 25, 12 and step ends at 8, so units 0, 8, 16 are labelled 1, 9, 17.
    int step = 1; // of the labels
    for (int count = last - first; count > 24; count /= 2)
        step *= 2;
    context.setFontSize(9);
    for (int unit = first; unit <= last; ++unit) {
        const float x = toScreen(static_cast<float>(unit), 0).x;
        const bool hasLabel = unit % step == 0;
        if (const AM_Colour* const colour = getColour(k_Grid)) {
            context.setPaintColour(colour);
            context.drawLine({x + 0.5f, graph.y + graph.height + 0.5f},
                             {x + 0.5f, graph.y + 0.5f - (hasLabel ? k_BandHeight : 0)}, 0.5f);
        }
        // Labels in the last 16 pixels are dropped because their text would run over the right
        // edge.
        if (const AM_Colour* const colour = getColour(k_Text); colour && hasLabel && x <= graph.x + graph.width - 16) {
            context.setPaintColour(colour);
            context.renderText(std::to_string(unit + 1), {x + 3.5f, graph.y - k_BandHeight, 32, k_BandHeight},
                               AM_Text_Left, false);
        }
    }
}

// --- Envelopes

void AM_View_MultiStage::drawSegment(AM_Context& context, const StageEnvelope& envelope, int segment) {
    constexpr int k_NumPieces = 20;
    const StageEnvelope::Point &from = envelope.points[segment], &to = envelope.points[segment + 1];
    const AM_Point start = toScreen(from.time, from.level), end = toScreen(to.time, to.level);
    const AM_Rect graph = getGraph();
    if (end.x < graph.x || start.x > graph.x + graph.width)
        return;
    // The curve is built from screen positions, and its two bend values belong to the point where
    // the segment starts. The segment after the last point does not exist, so segment + 1 must be
    // a valid point.
    const SegmentCurve curve(start, end, from.curveA, from.curveB);
    std::array<AM_Vec2, k_NumPieces + 1> points;
    for (int i = 0; i <= k_NumPieces; ++i)
        points[static_cast<size_t>(i)] = curve.at(static_cast<float>(i) / k_NumPieces) + AM_Vec2{0.5f, 0.5f};
    context.drawPolyline(points.data(), static_cast<int>(points.size()), 1, false);
}

void AM_View_MultiStage::drawPoint(AM_Context& context, int index) {
    const StageEnvelope& envelope = getEnvelope();
    const AM_Point centre = toScreen(envelope.points[index].time, envelope.points[index].level);
    const AM_Rect square{centre.x - 2, centre.y - 2, 5, 5};
    if (!square.touches(getGraph()))
        return;
    const bool isLoop = index == envelope.getLoopStart() || index == envelope.getLoopEnd();
    // The selected point never takes the loop colour: without a k_SelectDot colour it falls back
    // to k_Dot, even if it is a loop end.
    int slot = k_Dot;
    if (index == selectedPoint && getColour(k_SelectDot))
        slot = k_SelectDot;
    else if (index != selectedPoint && isLoop && getColour(k_LoopPoint))
        slot = k_LoopPoint;
    context.setPaintColour(getColour(slot));
    context.fillRect(square);
}
