/*
 * Turns mouse presses, drags and releases into edits of the waves. mouseDown chooses between
 * samples and points by the mode and sets up the state that the later events rely on: lastMouse,
 * dragMode, rubberBand, dragRect and lastSample. dragRect has two uses: the rubber band while one
 * is drawn, and the room left to the pointer while points are moved. An edit changes the WaveSet
 * first and is then passed on with sendPoints or sendSamples.
 */
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/DataBlock.h"
#include "editor/editors/Limits.h"
#include "editor/editors/MultiOrder.h"
#include "editor/editors/Multipoint.h"
#include "platform/Input.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace {

// Holds the points and the samples together, so a paste replaces both, whichever mode is on.
struct WaveSetCopy {
    WavePointBlock points;
    WaveSampleBlock samples;
};
SharedClipboard<WaveSetCopy> waveSetClipboard;

} // namespace

// A handle answers in a square of 5 by 5 around it; where squares overlap, the lowest index wins.
// The handle behind the last point stands for point 0 again, so callers get a real point index, or
// -1 for none.
int AM_View_Multipoint::hitTest(AM_Point point) const {
    for (int i = 0; i < getNumHandles(); ++i) {
        const AM_Point handle = getHandle(i);
        if (AM_Rect{handle.x - 2, handle.y - 2, 5, 5}.contains(point))
            return i == waves.points.numPoints ? 0 : i;
    }
    return -1;
}

bool AM_View_Multipoint::mouseDown(AM_Point point, int modifiers) {
    lastMouse = point;
    // The same field holds bend bits for points and a drawing mode for samples, so nothing may
    // remain from the last press.
    dragMode = 0;
    return isHeld = waves.mode == WaveMode_Samples ? pressSamples(point, modifiers) : pressPoints(point, modifiers);
}

void AM_View_Multipoint::mouseDrag(AM_Point point) {
    if (waves.mode == WaveMode_Samples)
        dragSamples(point);
    else if (rubberBand)
        dragRubberBand(point);
    else
        dragPoints(point);
}

void AM_View_Multipoint::mouseUp(AM_Point) {
    // The band must be read before the flags are reset below. It changes only the selection, so no
    // change of the wave is told.
    if (waves.mode != WaveMode_Samples && rubberBand)
        selectInRubberBand();
    else
        tellChanged();
    rubberBand = isHeld = false;
    dragMode = 0;
    followPosition();
    redraw();
}

// --- Points

bool AM_View_Multipoint::pressPoints(AM_Point point, int modifiers) {
    const int handle = hitTest(point), count = waves.points.numPoints;
    if (modifiers & platform::ModifierSecondary) {
        const bool isQuick = modifiers & platform::ModifierAlt;
        // Point 0, or a set that has reached its smallest or largest number of points, falls
        // through to the menu instead.
        if (isQuick && handle > 0 && count > WaveSet::k_MinPoints)
            removePoint(handle);
        else if (isQuick && handle < 0 && count < k_MaxWavePoints)
            insertPoint(toPlace(point));
        else
            return showPointMenu(point, handle);
        return false;
    }
    if (handle >= 0)
        return pressHandle(point, handle, modifiers);
    // With Shift the old selection stays and the band adds to it.
    if (!(modifiers & platform::ModifierShift))
        waves.selected = {};
    rubberBand = true;
    // Gives dragRect its size at once, so a release without a drag tests a small square at the
    // press and not an older rectangle.
    dragRubberBand(point);
    return true;
}

bool AM_View_Multipoint::pressHandle(AM_Point point, int index, int modifiers) {
    bool& isSelected = waves.selected[static_cast<size_t>(index)];
    redraw();
    if (modifiers & platform::ModifierShift) {
        isSelected = !isSelected;
        return false;
    }
    // Pressing a point that is already selected keeps the others, so a group can be dragged by any
    // of its points.
    if (!isSelected) {
        waves.selected = {};
        isSelected = true;
    }
    // Both bits can be set together to bend both sides; 0 means that the drag moves the points.
    dragMode =
        (modifiers & platform::ModifierControl ? k_BendIn : 0) | (modifiers & platform::ModifierAlt ? k_BendOut : 0);
    rubberBand = false;
    beginMove(point);
    return true;
}

/// The pointer stays where every selected point has room.
void AM_View_Multipoint::beginMove(AM_Point point) {
    const WavePoints wave = waves.getWave(waves.current);
    // The widest distances possible, as positions span 1 and levels span 2. Each selected point
    // narrows them: with positions 0.25 and 0.75 selected, left becomes -0.25 and right 0.25.
    float left = -1, right = 1, up = -2, down = 2;
    for (size_t i = 0; i < static_cast<size_t>(wave.count); ++i) {
        if (!waves.selected[i])
            continue;
        // Point 0 never moves sideways, so it doesn't restrict the others.
        if (i > 0) {
            left = std::max(left, -wave.positions[i]);
            right = std::min(right, 1 - wave.positions[i]);
        }
        up = std::max(up, -(wave.levels[i] + 1));
        down = std::min(down, 1 - wave.levels[i]);
    }
    const AM_Rect inner = getInner();
    // Levels grow downwards like y, and their span of 2 fills the height, hence the 0.5.
    dragRect = {point.x + left * inner.width, point.y + up * 0.5f * inner.height, (right - left) * inner.width,
                (down - up) * 0.5f * inner.height};
}

void AM_View_Multipoint::dragPoints(AM_Point point) {
    if (dragMode != 0) {
        // A hundred pixels bend by 1, and moving down counts as positive.
        const float distance = (point.y - lastMouse.y) * 0.01f;
        waves.bendSelected(dragMode & k_BendIn ? distance : 0, dragMode & k_BendOut ? distance : 0);
    } else {
        // Limiting the pointer instead of the single points keeps the distances within a group
        // when one of them reaches an edge.
        point.x = limit(point.x, dragRect.x, dragRect.x + dragRect.width);
        point.y = limit(point.y, dragRect.y, dragRect.y + dragRect.height);
        const AM_Vec2 from = toPlace(lastMouse), to = toPlace(point);
        waves.moveSelected(to.x - from.x, to.y - from.y);
    }
    // This is the limited point, so the next distance starts from where the points really are.
    lastMouse = point;
    sendPoints();
}

void AM_View_Multipoint::dragRubberBand(AM_Point point) {
    // lastMouse isn't moved on during a band, so it remains the corner where the press was.
    dragRect.setFromPoints(lastMouse, point);
    // One more on each side, so that even a band without width or height has an area.
    dragRect = {dragRect.x - 1, dragRect.y - 1, dragRect.width + 2, dragRect.height + 2};
    redraw();
}

void AM_View_Multipoint::selectInRubberBand() {
    // Only ever adds to the selection. Point 0 is caught by either of its two handles.
    for (int i = 0; i < getNumHandles(); ++i)
        if (dragRect.contains(getHandle(i)))
            waves.selected[static_cast<size_t>(i == waves.points.numPoints ? 0 : i)] = true;
}

void AM_View_Multipoint::insertPoint(AM_Vec2 place) {
    // This inserts into every wave, not just the current one, so the change is told with
    // tellAllChanged.
    waves.insertPoint(place);
    sendPoints();
    tellAllChanged();
}

void AM_View_Multipoint::removePoint(int index) {
    waves.removePoint(index);
    sendPoints();
    tellAllChanged();
}

// --- Samples

bool AM_View_Multipoint::pressSamples(AM_Point point, int modifiers) {
    // -1 means that no sample has been drawn yet, which a press outside the inner area leaves so.
    // The first drawn sample then has nothing to be joined to.
    lastSample = -1;
    if (modifiers & platform::ModifierSecondary)
        return showSampleMenu(point);
    // Alt wins when both keys are held.
    dragMode = modifiers & platform::ModifierAlt       ? k_Erase
               : modifiers & platform::ModifierControl ? k_LineFromStart
                                                       : k_DrawSamples;
    if (getInner().contains(point)) {
        lastSample = std::clamp(truncate(toPlace(point).x * 127), 0, k_NumWaveSamples - 1);
        drawSample(lastSample, point);
        sendSamples();
    }
    return true;
}

void AM_View_Multipoint::drawSample(int index, AM_Point point) {
    // The sign turns because places grow downwards while samples grow upwards.
    waves.samples[static_cast<size_t>(waves.current)][static_cast<size_t>(index)] =
        dragMode == k_Erase ? 0 : limit(-toPlace(point).y, -1, 1);
}

void AM_View_Multipoint::dragSamples(AM_Point point) {
    const float place = toPlace(point).x * k_NumWaveSamples;
    // Truncating takes everything above -1 to index 0, so the index below is always within the
    // wave.
    if (!(place > -1 && place < k_NumWaveSamples))
        return;
    const int index = truncate(place);
    drawSample(index, point);
    // Fast drags skip samples, so the gap back to the last one is filled with a line.
    if (lastSample >= 0)
        waves.fillBetween(index, lastSample);
    // For a line from the start lastSample stays at the first sample, so each event draws the
    // whole line anew.
    if (dragMode != k_LineFromStart || lastSample < 0)
        lastSample = index;
    sendSamples();
}

// --- Menus

bool AM_View_Multipoint::showPointMenu(AM_Point point, int handle) {
    ControlMenu menu(*this, point);
    const auto addChange = [&](const std::string& text, std::function<void(WaveSet&)> change) {
        // The item owns its change, because the parameter is gone when addChange returns.
        menu.add(text, [this, change = std::move(change)] {
            change(waves);
            sendPoints();
            tellChanged();
        });
    };
    // The place is worked out now, from the point where the menu was opened. Point 0 gets neither
    // of the two items.
    if (handle < 0 && waves.points.numPoints < k_MaxWavePoints)
        menu.add("insert point", [this, place = toPlace(point)] { insertPoint(place); });
    else if (handle > 0 && waves.points.numPoints > WaveSet::k_MinPoints)
        menu.add("remove point", [this, handle] { removePoint(handle); });
    menu.addSeparator(); // dropped at the beginning
    const int numSelected = waves.getNumSelected();
    // In WaveSegment::getLevel a shape of 1/3 gives the slope between the neighbours on both
    // sides, and 0 on both ends gives a straight line.
    constexpr std::pair<const char*, float> shapes[] = {{"smooth", 1 / 3.f}, {"linear", 0.f}, {"peaks", -1.f}};
    // Only the text is chosen here; setShapes itself looks whether anything is selected.
    for (const auto& [name, shape] : shapes)
        addChange(numSelected ? std::string(name) + " selected" : std::string("all ") + name,
                  [shape = shape](WaveSet& changed) { changed.setShapes(shape); });
    menu.addSeparator();
    addChange("distribute all", &WaveSet::distributePoints);
    if (numSelected < 3)
        addChange("clear", &WaveSet::flatten);
    else
        addChange("line up selected", &WaveSet::lineUpSelected);
    menu.addSeparator();
    addClipboardItems(menu, "paste waveset");
    menu.addSeparator();
    collectPortParameters(menu);
    return menu.show();
}

bool AM_View_Multipoint::showSampleMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    constexpr std::pair<const char*, void (WaveSet::*)()> changes[] = {
        {"blur", &WaveSet::blur}, {"sharpen", &WaveSet::sharpen}, {"maximize", &WaveSet::maximise}};
    for (const auto& [text, change] : changes)
        menu.add(text, [this, change = change] {
            (waves.*change)();
            sendSamples();
            tellChanged();
        });
    menu.addSeparator();
    addClipboardItems(menu, "Paste waveset");
    return menu.show();
}

void AM_View_Multipoint::addClipboardItems(ControlMenu& menu, const char* paste) {
    menu.add("copy waveset", [this] { waveSetClipboard.store({waves.points, waves.samples}); });
    if (waveSetClipboard.load())
        menu.add(paste, [this] {
            // Loaded again when the item is chosen, so it pastes what the clipboard holds by then.
            const WaveSetCopy copy = waveSetClipboard.load().value();
            waves.points = copy.points;
            waves.samples = copy.samples;
            // The flags belonged to the old points, whose number may have been different.
            waves.selected = {};
            sendPoints();
            sendSamples();
            tellAllChanged();
        });
}
