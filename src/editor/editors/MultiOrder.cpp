/*
 * Shows the client's waves as thumbnails and turns presses and drags into calls that choose, move,
 * copy and blend them. The waves stay with the client; kept here are their places on the strip and
 * coarse overviews. mouseDown sets dragMode, which mouseDrag and mouseUp follow. Gestures call the
 * client and mark overviews as outdated, while the timer slides thumbnails to their targets, walks
 * the highlight back and fetches one overview a tick. currentWave and highlight are the two ends
 * of the marked range.
 */
#include "editor/editors/MultiOrder.h"

#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/editors/Limits.h"
#include "editor/editors/Multipoint.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int pointKinds[] = {0x204}, clusterKinds[] = {0x304}, positionKinds[] = {AM_Param_Continuous},
              modeKinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor portTable[] = {
    {0, "Curve", pointKinds}, {1, "Cluster", clusterKinds}, {2, "Select", positionKinds}, {3, "Mode", modeKinds}};
constexpr const char* colourSlots[] = {"Background", "Border", "Dot", "Line", "Text", "SelectBorder", "TweenBorder"};
enum { k_Background, k_Border, k_SelectBorder = 5, k_TweenBorder };
constexpr const char* graphicSlots[] = {"Background"};

constexpr float getSlot(int index) {
    return static_cast<float>(index) / k_NumWaves;
}

} // namespace

const AM_ControlTypeInfo AM_View_MultiOrder::typeInfo = {"MultiOrder", 200, 16, k_LabelBelow,
                                                         createControlOf<AM_View_MultiOrder>};

AM_View_MultiOrder::AM_View_MultiOrder(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("MultiOrder");
    setupControl({.ports = portTable, .colours = colourSlots, .graphics = graphicSlots, .wantsTimer = true});
    for (int i = 0; i < k_NumWaves; ++i) {
        at(i).target = getSlot(i);
        at(i).rect = bounds;
        at(i).overview.fill(0.5f);
    }
}

// --- Thumbnails

void AM_View_MultiOrder::layoutThumbnail(int index) {
    // The insets leave gaps: in a strip 200 wide a thumbnail is 10.25 wide and the slots are
    // 12.125 apart.
    at(index).rect = {bounds.x + 3.5f + (bounds.width - 6) * at(index).position, bounds.y + 0.5f,
                      (bounds.width - 36) / k_NumWaves, bounds.height - 1};
}

void AM_View_MultiOrder::boundsChanged() {
    for (int i = 0; i < k_NumWaves; ++i)
        layoutThumbnail(i);
}

/// They gather in the middle and fan out.
void AM_View_MultiOrder::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    for (int i = 0; i < k_NumWaves; ++i) {
        // Lies between slots 7 (0.4375) and 8 (0.5) and equals neither, so at the next tick slide
        // finds a distance for each thumbnail and lays it out afresh.
        at(i).position = 8 / 17.f;
        at(i).target = getSlot(i);
        waveChanged(i);
    }
    AM_ViewControl::changeVisibility(shows, layers, withSiblings);
}

int AM_View_MultiOrder::findThumbnail(AM_Point point) const {
    for (int i = 0; i < k_NumWaves; ++i)
        if (getThumbnailRect(i).contains(point))
            return i;
    return -1;
}

// Looks only at x, so a drag may leave the strip above or below. In a gap or past the ends it
// gives the current wave, which mouseDrag takes as no change.
int AM_View_MultiOrder::findWaveAt(float x) const {
    for (int i = 0; i < k_NumWaves; ++i)
        if (const AM_Rect& rect = getThumbnailRect(i); rect.x < x && x - rect.x < rect.width)
            return i;
    return currentWave;
}

// --- The client

void AM_View_MultiOrder::waveChanged(int wave) {
    at(wave).isOutdated = true;
}

// For the client to call, so unlike chooseWave it does not tell the client again. The marked range
// shrinks to this wave.
void AM_View_MultiOrder::currentWaveChanged(int wave) {
    currentWave = highlight = wave;
    redraw();
}

void AM_View_MultiOrder::settingsChanged() {
    if (client == told)
        return;
    // told is the client that knows this view. It is released before the new one is hooked up, so
    // two clients never report here at once.
    if (told)
        told->setClientView(nullptr);
    told = client;
    for (int i = 0; i < k_NumWaves; ++i)
        waveChanged(i);
    if (client)
        client->setClientView(this);
    redraw();
}

void AM_View_MultiOrder::chooseWave(int wave) {
    currentWave = wave;
    if (client)
        client->selectWave(wave);
    redraw();
}

void AM_View_MultiOrder::blend(int from, int to) {
    // walkHighlight counts this down, so the range stays marked for one more tick before it
    // shrinks.
    highlightCountdown = 2;
    if (!client)
        return;
    client->interpolateWaves(from, to);
    // Only the waves strictly between are marked: from 3 to 7 these are 4, 5 and 6.
    for (int i = std::min(from, to) + 1; i < std::max(from, to); ++i)
        waveChanged(i);
}

// --- The mouse

bool AM_View_MultiOrder::mouseDown(AM_Point point, int modifiers) {
    lastPoint = point;
    const int pressed = findThumbnail(point);
    const bool hasControl = modifiers & platform::ModifierControl, hasAlt = modifiers & platform::ModifierAlt;
    if ((modifiers & platform::ModifierSecondary) && pressed >= 0 && pressed != currentWave)
        return showMenu(point, pressed);
    if (hasControl && hasAlt) {
        if (pressed >= 0 && client) {
            client->copyWave(currentWave, pressed);
            waveChanged(pressed);
        }
        return false;
    }
    // Kept because chooseWave changes currentWave: with Alt the range runs from the old wave to
    // the pressed one.
    const int before = currentWave;
    if (pressed >= 0)
        chooseWave(pressed);
    highlight = hasAlt ? before : currentWave;
    dragMode = hasAlt ? Drag::Range : hasControl ? Drag::Reorder : Drag::Select;
    if (dragMode == Drag::Reorder) {
        // slide skips a thumbnail that is at its target, so from here on only dragThumbnail moves
        // this rect.
        at(currentWave).target = at(currentWave).position; // it stays with the pointer
        dropIndex = currentWave;
    }
    return true;
}

void AM_View_MultiOrder::mouseDrag(AM_Point point) {
    const float distance = point.x - lastPoint.x;
    lastPoint = point;
    if (dragMode == Drag::Reorder)
        return dragThumbnail(distance);
    const int wave = findWaveAt(point.x);
    if (wave == currentWave)
        return;
    // Saved because chooseWave may lead the client to call currentWaveChanged, which would move
    // the fixed end of the range.
    const int marked = highlight;
    chooseWave(wave);
    highlight = dragMode == Drag::Range ? marked : wave;
}

void AM_View_MultiOrder::dragThumbnail(float distance) {
    AM_Rect& rect = at(currentWave).rect;
    rect.x = limit(rect.x + distance, bounds.x, bounds.x + bounds.width - rect.width);
    // The slot under the thumbnail's centre: in a strip 200 wide, a rect 60 from the left gives
    // 65.125 * 16 / 200 = 5.2, so slot 5.
    const float place = (rect.x + rect.width / 2 - bounds.x) * k_NumWaves / std::max(bounds.width, 1.f);
    dropIndex = std::clamp(truncate(place), 0, k_NumWaves - 1);
    int slot = 0; // the others leave one free
    for (int i = 0; i < k_NumWaves; ++i) {
        // Waves after the dragged one are placed before the free slot is skipped, waves before it
        // afterwards. Dragging 2 to 5 puts 3, 4, 5 in slots 2, 3, 4 and leaves 5 free; dragging 5
        // to 2 puts 2, 3, 4 in slots 3, 4, 5 and leaves 2 free.
        if (i > currentWave)
            at(i).target = getSlot(slot++);
        if (i == dropIndex)
            ++slot;
        if (i < currentWave)
            at(i).target = getSlot(slot++);
    }
    redraw();
}

void AM_View_MultiOrder::dropThumbnail() {
    const int from = currentWave, to = dropIndex;
    at(from).position = (at(from).rect.x - bounds.x) / std::max(bounds.width, 1.f);
    // The entries between both places turn by one, overviews included, so none has to be fetched
    // again: from 2 to 5, entries 3, 4, 5 become 2, 3, 4.
    const auto begin = thumbnails.begin();
    if (from < to)
        std::rotate(begin + from, begin + from + 1, begin + to + 1);
    else
        std::rotate(begin + to, begin + from, begin + from + 1);
    if (client && from != to) {
        client->moveWave(from, to);
        client->selectWave(to);
    }
    currentWave = highlight = to;
    // The dropped thumbnail's target was pinned when the drag began; now it gets its slot, and
    // slide takes it there.
    for (int i = 0; i < k_NumWaves; ++i)
        at(i).target = getSlot(i);
    boundsChanged();
    redraw();
}

void AM_View_MultiOrder::mouseUp(AM_Point) {
    if (dragMode == Drag::Reorder)
        dropThumbnail();
    else if (dragMode == Drag::Range)
        blend(highlight, currentWave);
    // Comes last because the branches above read it. walkHighlight waits for Select.
    dragMode = Drag::Select;
}

// --- The timer

/// Moves the thumbnails towards their places; true when any has moved.
bool AM_View_MultiOrder::slide() {
    bool hasMoved = false;
    for (int i = 0; i < k_NumWaves; ++i) {
        const float distance = at(i).target - at(i).position;
        if (distance == 0)
            continue;
        // Goes 40 percent of the way each tick, then a step of 0.005, then lands exactly, as only
        // a distance of zero ends the movement. From 0.1 away the distance runs 0.06, 0.036,
        // 0.022, 0.013, 0.0078, 0.0028, 0.
        if (std::fabs(distance) > 0.01f)
            at(i).position += 0.4f * distance;
        else
            at(i).position =
                std::fabs(distance) <= 0.005f ? at(i).target : at(i).position + std::copysign(0.005f, distance);
        layoutThumbnail(i);
        hasMoved = true;
    }
    return hasMoved;
}

void AM_View_MultiOrder::walkHighlight() {
    // Equal ends return here, so the distance below is at least 1 and can be divided by.
    if (dragMode != Drag::Select || highlight == currentWave || --highlightCountdown > 0)
        return;
    const int distance = std::abs(currentWave - highlight);
    highlightCountdown = (1 + 3 / distance) / 2; // slower towards the end
    highlight += highlight < currentWave ? 1 : -1;
    redraw();
}

bool AM_View_MultiOrder::refreshOverview() {
    const auto outdated =
        std::find_if(thumbnails.begin(), thumbnails.end(), [](auto& each) { return each.isOutdated; });
    // Without a client the flags stay set, and the overviews are fetched once there is one.
    if (!client || outdated == thumbnails.end())
        return false;
    const std::vector<float> peaks =
        client->getWaveOverview(static_cast<int>(outdated - thumbnails.begin()), k_OverviewSize);
    // Peaks from 1 to -1 become heights from 0.1 to 0.9. The client must not return more than
    // k_OverviewSize values, as the array has no room for them.
    std::transform(peaks.begin(), peaks.end(), outdated->overview.begin(),
                   [](float peak) { return 0.5f - 0.4f * peak; });
    outdated->isOutdated = false;
    return true;
}

void AM_View_MultiOrder::timer() {
    const bool hasMoved = slide();
    walkHighlight();
    // refreshOverview stands first: after hasMoved it would be skipped for as long as anything
    // slides.
    if (refreshOverview() || hasMoved) // one overview a tick
        redraw();
}

// --- Drawing

void AM_View_MultiOrder::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    const auto orNamed = [&](int slot, const char* name) {
        return getColour(slot) ? getColour(slot) : getViewMan()->findColour(name);
    };
    const AM_Colour *const fill = orNamed(k_Background, "trans black"), *const frame = orNamed(k_Border, "grey"),
                           *const currentFrame = orNamed(k_SelectBorder, "orange"),
                           *const rangeFrame = orNamed(k_TweenBorder, "yellow");
    const int first = std::min(currentWave, highlight), last = std::max(currentWave, highlight);
    const auto drawThumbnail = [&](int index) {
        const Thumbnail& thumbnail = at(index);
        const AM_Rect& rect = thumbnail.rect;
        context.setPaintColour(fill);
        context.fillRect(rect);
        context.setPaintColour(index == currentWave              ? currentFrame
                               : index >= first && index <= last ? rangeFrame
                                                                 : frame);
        context.drawRect(rect, 1);
        std::array<AM_Vec2, k_OverviewSize> points;
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = {rect.x + 1 + static_cast<float>(i) * (rect.width - 2) / (k_OverviewSize - 1),
                         rect.y + 1 + (rect.height - 2) * thumbnail.overview[i]};
        context.drawPolyline(points.data(), k_OverviewSize, 0.5f, false);
    };
    for (int i = 0; i < k_NumWaves; ++i)
        if (i != currentWave)
            drawThumbnail(i);
    drawThumbnail(currentWave); // on top of the others
}

// --- Menus

/// What can be done with the current wave and another one.
bool AM_View_MultiOrder::showMenu(AM_Point point, int wave) {
    ControlMenu menu(*this, point);
    menu.add("morph", [this, wave] {
        // Marks the blended range, which then walks back to the current wave.
        highlight = wave;
        blend(wave, currentWave);
    });
    menu.add("duplicate", [this, wave] {
        if (client)
            client->copyWave(currentWave, wave);
        waveChanged(wave);
    });
    menu.add("exchange", [this, wave] {
        if (client)
            client->moveWave(currentWave, wave);
        for (int i = std::min(currentWave, wave); i <= std::max(currentWave, wave); ++i)
            waveChanged(i);
    });
    return menu.show();
}

void AM_View_MultiOrder::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Attach MultiPoint", AM_Message_ListControlsOfType, client, AM_View_Multipoint::typeInfo.typeName);
}

// --- The skin

void AM_View_MultiOrder::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.push_back({"clientmultipoint", &client, getViewMan(), {.id = 1}});
}
