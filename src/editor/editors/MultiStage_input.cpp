/*
 * Turns mouse gestures and menu choices into changes of the current envelope or of the visible
 * range. mouseDown tests mode buttons, loop handles, points and curves in that order and records
 * the result in dragTarget, selectedPoint and selectedSegment; mouseDrag dispatches on dragTarget
 * until mouseUp clears them. Changes to the envelope go through edited() and are followed by
 * sendEnvelope(). A new envelope can arrive in the middle of a gesture or while a menu is open, so
 * validity is checked again at each of those stages.
 */
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/DataBlock.h"
#include "editor/editors/Limits.h"
#include "editor/editors/MultiStage.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>
#include <utility>

// One clipboard serves every view of this type, so an envelope copied in one can be pasted into
// another.
static SharedClipboard<StageEnvelope> envelopeClipboard;

// --- What is under the pointer

int AM_View_MultiStage::hitTestPoint(AM_Point point) {
    int nearest = -1;
    // The reach is the square root of 20, about 4.5 pixels. The comparison is strict, so of two
    // points equally far away the earlier one wins.
    float distance = 20; // squared
    for (int i = 0; i <= getEnvelope().numSegments; ++i) {
        const AM_Vec2 offset = toScreen(getEnvelope().points[i].time, getEnvelope().points[i].level) - point;
        const float squared = offset.x * offset.x + offset.y * offset.y;
        if (squared < distance) {
            distance = squared;
            nearest = i;
            // Kept from the pointer to the point's centre, so that dragPoint can add it back and
            // the point does not jump to the pointer when grabbed off-centre.
            grabOffset = offset;
        }
    }
    return nearest;
}

int AM_View_MultiStage::hitTestCurve(AM_Point point) const {
    const StageEnvelope& envelope = getEnvelope();
    const float time = toTime(point.x);
    int segment = 0;
    // Stops at the first segment that ends after the pointer's time. Segments of no length are
    // passed over, and a time at or beyond the last point runs the index up to numSegments, which
    // counts as a miss.
    while (segment < envelope.numSegments && !(time < envelope.points[segment + 1].time))
        ++segment;
    if (segment == envelope.numSegments || time < envelope.points[0].time)
        return -1;
    const StageEnvelope::Point &from = envelope.points[segment], &to = envelope.points[segment + 1];
    const SegmentCurve curve({from.time, from.level}, {to.time, to.level}, from.curveA, from.curveB);
    // Takes the box around two places on the curve as the hit area for the stretch between them. A
    // level stretch at y = 40 has no height, so its box is widened to 37.5 to 42.5.
    const auto isBetween = [&](float first, float second) {
        const AM_Vec2 a = curve.at(first), b = curve.at(second);
        AM_Rect box;
        box.setFromPoints(toScreen(a.x, a.y), toScreen(b.x, b.y));
        if (box.height < 5) { // thin lines can be hit, too
            box.y -= 2.5f;
            box.height += 5;
        }
        return box.contains(point);
    };
    // The stretches overlap by half: 0 to 0.2, 0.2 to 0.4 and so on, then 0.1 to 0.3, 0.3 to 0.5
    // and so on. This closes the gaps at the box corners. The last one, 0.8 to 1, is tested
    // separately below.
    for (const float first : {0.f, 0.1f})
        for (float t = first; t < 0.75f; t += 0.2f)
            if (isBetween(t, t + 0.2f))
                return segment;
    return isBetween(0.8f, 1) ? segment : -1;
}

// --- Presses

bool AM_View_MultiStage::pressModeButton(AM_Point point) {
    // Returns true for the button of the active mode as well, so that the press does not fall
    // through to what lies beneath it. Only a real change of mode is stored.
    for (int mode = 0; mode < 3 && point.y > bounds.y + bounds.height - 14; ++mode)
        if (const AM_Rect button = getModeButton(mode); !button.isEmpty() && button.contains(point)) {
            if (mode != editMode) {
                editMode = mode;
                storeModeWord();
            }
            return true;
        }
    return false;
}

bool AM_View_MultiStage::pressLoop(AM_Point point) {
    if (!(point.y < bounds.y + 10))
        return false;
    const StageEnvelope& envelope = getEnvelope();
    const int first = envelope.getLoopStart(), last = envelope.getLoopEnd();
    const float start = toScreen(envelope.points[first].time, 0).x, end = toScreen(envelope.points[last].time, 0).x;
    // The handles sit 3 pixels outside the loop and reach 8 pixels each way. When both are on one
    // point at x = 100, a press at 103 is still within reach of the start handle but right of the
    // point, so it takes the end; a press at 96 takes the start.
    if (std::fabs(start - 3 - point.x) < 8)
        dragTarget = first == last && point.x > start ? Drag::LoopEnd : Drag::LoopStart;
    else if (std::fabs(end + 3 - point.x) < 8)
        dragTarget = Drag::LoopEnd;
    else
        return false;
    redraw();
    return true;
}

bool AM_View_MultiStage::pressPoint(AM_Point point, int modifiers) {
    if (modifiers & platform::ModifierSecondary)
        return showPointMenu(point);
    if (modifiers & platform::ModifierAlt) {
        // The selection is cleared first because the index is stale once the point is gone. The
        // last remaining segment cannot be removed.
        const int index = std::exchange(selectedPoint, -1);
        if (getEnvelope().numSegments <= 1)
            return false;
        edited().removePoint(index);
        sendEnvelope();
        // Keeps the gesture alive as an eraser: mouseDrag removes further points that the pointer
        // comes across.
        dragTarget = Drag::Remove;
        return true;
    }
    isSnapOff = modifiers & platform::ModifierShift;
    // Control swaps the two kinds of drag: it draws levels in the other modes and moves a single
    // point in DrawLevels.
    const bool drawsLevels = (editMode == DrawLevels) != bool(modifiers & platform::ModifierControl);
    dragTarget = drawsLevels ? Drag::Levels : Drag::Point;
    redraw();
    return true;
}

bool AM_View_MultiStage::mouseDown(AM_Point point, int modifiers) {
    lastPoint = point;
    hasMoved = false;
    dragTarget = Drag::None;
    // Must come before the hit tests, which index the envelope's points.
    if (!getEnvelope().isValid() || pressModeButton(point))
        return false;
    if (pressLoop(point))
        return true;
    selectedPoint = hitTestPoint(point);
    if (selectedPoint >= 0)
        return pressPoint(point, modifiers);

    if (modifiers & platform::ModifierAlt) {
        if (getEnvelope().numSegments < StageEnvelope::k_MaxSegments) {
            edited().insertPoint(toTime(point.x), toLevel(point.y));
            sendEnvelope();
        }
        return false;
    }
    if (modifiers & platform::ModifierSecondary)
        return showEnvelopeMenu(point);
    selectedSegment = hitTestCurve(point);
    if (selectedSegment >= 0) {
        dragTarget = Drag::Curve;
        // Only the stronger of the two bends is kept as the starting value. With curveA = 0.6 and
        // curveB = -0.2, curveB becomes 0; if both are equally strong, curveA does. The result is
        // sent by the first dragCurve, or replaced by zeros in mouseUp if the pointer has not
        // moved.
        StageEnvelope::Point& start = edited().points[selectedSegment];
        (std::fabs(start.curveB) < std::fabs(start.curveA) ? start.curveB : start.curveA) = 0;
        curveValues = {start.curveA, start.curveB};
        allCurves = modifiers & platform::ModifierControl;
        redraw();
        return true;
    }
    dragTarget = Drag::View;
    return true;
}

// --- Drags

void AM_View_MultiStage::dragPoint(AM_Point point) {
    StageEnvelope& envelope = edited();
    // The envelope may have been replaced since the press and now have fewer points than the index
    // expects.
    if (selectedPoint < 0 || selectedPoint > envelope.numSegments)
        return;
    const StageEnvelope::Point old = envelope.points[selectedPoint];
    const bool pushesLater = editMode == PushLater;
    float level = limit(toLevel(point.y + grabOffset.y), 0, 1);
    float time = envelope.limitTime(selectedPoint, toTime(point.x + grabOffset.x), pushesLater);
    if (time == old.time && level == old.level)
        return;
    // Scrolls just far enough to keep the point in view. With 4 units visible from 0, dragging to
    // time 5 moves viewStart to 1.
    if (time > old.time && time > viewStart + viewLength)
        viewStart = time - viewLength;
    else if (time < old.time && time < viewStart)
        viewStart = time;
    if (!isSnapOff) {
        // Snapping can carry the time beyond what limitTime allowed, so the limit is applied a
        // second time.
        const float snapped = StageEnvelope::snap(time, unitSnap, StageEnvelope::k_Length);
        time = envelope.limitTime(selectedPoint, snapped, pushesLater); // not past its neighbours
        level = StageEnvelope::snap(level, valueSnap, 1);
    }
    envelope.movePoint(selectedPoint, time, level, pushesLater);
    sendEnvelope();
}

/// Up and down zooms around the pointer, left and right scrolls.
void AM_View_MultiStage::dragView(AM_Point point) {
    const AM_Rect graph = getGraph();
    const float width = std::max(graph.width, 1.f);
    // Zooms in steps of 0.25 units for every 4 pixels: 10 pixels up give trunc(2.5) * 0.25 = 0.5
    // units more. lastPoint.y moves on only after a step was taken, so slow movements add up
    // instead of being lost.
    const float wanted = std::trunc((lastPoint.y - point.y) * 0.25f) * 0.25f;
    const float growth = limit(requestedLength + wanted, 1, StageEnvelope::k_Length) - requestedLength;
    if (growth != 0) {
        requestedLength += growth;
        // Shifts the start so that the time under the pointer stays where it is. With the pointer
        // in the middle and a growth of 2, the start moves back by 1.
        requestedStart += (graph.x - point.x) * growth / width;
        lastPoint.y = point.y;
    }
    requestedStart = limit(requestedStart + requestedLength * (lastPoint.x - point.x) / width, 0,
                           StageEnvelope::k_Length - requestedLength);
    lastPoint.x = point.x;
    setViewRange(requestedLength, requestedStart);
    redraw();
}

void AM_View_MultiStage::setCurves(float curveA, float curveB) {
    for (int i = 0; i < getEnvelope().numSegments; ++i)
        if (allCurves || i == selectedSegment)
            edited().setCurve(i, curveA, curveB);
}

void AM_View_MultiStage::dragCurve(AM_Point point) {
    // Each pixel changes a bend by 0.01, sideways for curveA and vertically for curveB; 30 pixels
    // up add 0.3 to curveB. hasMoved has to be worked out before lastPoint is overwritten.
    curveValues = curveValues + (lastPoint - point) * 0.01f;
    hasMoved |= !(lastPoint == point);
    lastPoint = point;
    setCurves(curveValues.x, curveValues.y);
    sendEnvelope();
}

void AM_View_MultiStage::dragLevels(AM_Point point) {
    const float level = limit(toLevel(point.y), 0, 1);
    // Searches from the last point down, so where several lie within 6 pixels of the pointer the
    // latest one is set. Only that one changes per call.
    for (int i = getEnvelope().numSegments; i >= 0; --i) {
        StageEnvelope::Point& candidate = edited().points[i];
        if (!(std::fabs(toScreen(candidate.time, 0).x - point.x) < 6))
            continue;
        if (candidate.level != level) {
            candidate.level = level;
            sendEnvelope();
        }
        return;
    }
}

void AM_View_MultiStage::mouseDrag(AM_Point point) {
    if (!getEnvelope().isValid()) // a preset has come meanwhile
        return;
    // The cases that return skip the update of lastPoint at the end. dragView and dragCurve keep
    // it themselves, and dragView relies on an older y until a zoom step is complete.
    switch (dragTarget) {
    case Drag::Point:
        return dragPoint(point);
    case Drag::View:
        return dragView(point);
    case Drag::Curve:
        return dragCurve(point);
    case Drag::Levels:
        return dragLevels(point);
    case Drag::Remove:
        if (const int index = hitTestPoint(point); index >= 0 && getEnvelope().numSegments >= 2) {
            edited().removePoint(index);
            sendEnvelope();
        }
        return;
    case Drag::LoopStart:
    case Drag::LoopEnd: {
        // A full copy, since edited() changes the envelope in place. Nothing is sent until a loop
        // end has actually moved to another point.
        const StageEnvelope old = getEnvelope();
        const bool toLeft = point.x < lastPoint.x;
        if (dragTarget == Drag::LoopStart)
            edited().moveLoopStart(toTime(point.x), toLeft);
        else
            edited().moveLoopEnd(toTime(point.x), toLeft);
        if (old.loopStart != getEnvelope().loopStart || old.loopEnd != getEnvelope().loopEnd)
            sendEnvelope();
        break;
    }
    case Drag::None:
        break;
    }
    lastPoint = point;
}

void AM_View_MultiStage::mouseUp(AM_Point) {
    selectedPoint = -1;
    // A press on a curve without movement straightens it, or all curves if Control was held. This
    // needs selectedSegment, which is therefore cleared only afterwards.
    const bool isClick = dragTarget == Drag::Curve && !hasMoved;
    dragTarget = Drag::None;
    if (isClick && getEnvelope().isValid()) {
        setCurves(0, 0);
        sendEnvelope();
    }
    selectedSegment = -1;
    redraw();
}

void AM_View_MultiStage::mouseDoubleClick(AM_Point, int) {
    if (!getEnvelope().isValid())
        return;
    requestedLength =
        limit(std::ceil(getEnvelope().points[getEnvelope().numSegments].time), 4, StageEnvelope::k_Length);
    requestedStart = 0;
    setViewRange(requestedLength, requestedStart);
    redraw();
}

// --- Menus

/// An entry's action. A damaged preset can come while the menu is open: then it does nothing.
std::function<void()> AM_View_MultiStage::changeEnvelope(std::function<void(StageEnvelope&)> change) {
    return [this, change = std::move(change)] {
        if (!getEnvelope().isValid())
            return;
        change(edited());
        sendEnvelope();
    };
}

bool AM_View_MultiStage::showPointMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    const auto add = [&](const char* text, void (*change)(StageEnvelope&, int)) {
        menu.add(text, changeEnvelope([this, change](StageEnvelope& envelope) {
                     // The pressed index is read when the entry is chosen and clamped, as the
                     // envelope may have become shorter while the menu was open.
                     change(envelope, std::clamp(std::exchange(selectedPoint, -1), 0, envelope.numSegments));
                 }));
    };
    if (getEnvelope().numSegments > 1 && selectedPoint > 0)
        add("remove point", [](StageEnvelope& envelope, int pressed) { envelope.removePoint(pressed); });
    // The strict comparisons here and below keep the loop's start ahead of its end when either is
    // set from the menu.
    if (selectedPoint < getEnvelope().getLoopEnd())
        add("loop start", [](StageEnvelope& envelope, int pressed) { envelope.loopStart = pressed; });
    if (selectedPoint > getEnvelope().getLoopStart())
        add("loop end", [](StageEnvelope& envelope, int pressed) { envelope.loopEnd = pressed; });
    return menu.show();
}

bool AM_View_MultiStage::showEnvelopeMenu(AM_Point point) {
    const StageEnvelope& envelope = getEnvelope();
    ControlMenu menu(*this, point);
    const auto add = [&](const char* text, std::function<void(StageEnvelope&)> change) {
        menu.add(text, changeEnvelope(std::move(change)));
    };
    // "Unit snap off", "Unit snap 3", ...
    const auto addSnaps = [&](const std::string& name, int& snap, std::initializer_list<int> values) {
        for (const int value : values)
            menu.addCheck(name + (value ? std::to_string(value) : "off"), value == snap,
                          changeEnvelope([this, &snap, value](StageEnvelope& changed) {
                              snap = value;
                              // The snap settings travel inside the envelope's mode word, so
                              // choosing one counts as a change to the envelope and is sent with
                              // it.
                              changed.setModeWord(editMode, unitSnap, valueSnap);
                          }));
        menu.addSeparator();
    };

    menu.add("copy", [this] {
        if (getEnvelope().isValid())
            envelopeClipboard.store(getEnvelope());
    });
    // The clipboard is loaded again when the entry is chosen; if it is empty by then, value_or
    // leaves the envelope as it is.
    if (envelopeClipboard.load())
        add("paste", [](StageEnvelope& changed) { changed = envelopeClipboard.load().value_or(changed); });
    menu.addSeparator();
    add("half size", [](StageEnvelope& changed) { changed.stretch(0.5f); });
    // Offered only while the doubled envelope still fits into k_Length.
    if (envelope.points[envelope.numSegments].time <= StageEnvelope::k_Length / 2)
        add("double size", [](StageEnvelope& changed) { changed.stretch(2); });
    add("upside down", &StageEnvelope::turnUpsideDown);
    menu.addSeparator();
    addSnaps("Unit snap ", unitSnap, {0, 3, 4, 6, 8});
    addSnaps("Value snap ", valueSnap, {0, 12, 24, 36, 48, 15});
    // Quantising needs at least one grid, so the entry is missing while both snaps are off.
    if (unitSnap || valueSnap)
        add("quantise to snap", [this](StageEnvelope& changed) { changed.quantise(unitSnap, valueSnap); });
    add("unit spacing", &StageEnvelope::spaceByUnits);
    add("even spacing", &StageEnvelope::spaceEvenly);
    menu.addSeparator();
    constexpr const char* pointers[] = {"Pointer off", "Pointer coarse", "Pointer fine"};
    // The pointer mode belongs to the view rather than the envelope, so it is set directly and
    // nothing is sent.
    for (int mode = 0; mode < 3; ++mode)
        menu.addCheck(pointers[mode], mode == pointerMode, [this, mode] { pointerMode = mode; });
    menu.addSeparator();
    collectPortParameters(menu);
    return menu.show();
}
