/*
 * Gives both panes of the preset browser what they share: the name of the list they show, the
 * label settings of the skin, the painting of rows, and one scroll bar. The bar has no model of
 * its own. paintScrollBar measures the thumb and how far it moves per step, and grabThumb and
 * dragThumb work with those measures, so a press refers to what was last painted. A unitsPerStep
 * of 0 means that there is no bar to grab.
 */
#include "editor/browser/PresetPane.h"

#include "editor/browser/PresetPorts.h"
#include "editor/controls/Painting.h"
#include "editor/core/OverlayStyle.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"

#include <algorithm>
#include <cmath>

PresetPane::PresetPane(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind,
                       std::span<const char* const> colourSlots, std::span<const char* const> graphicSlots)
    : AM_ViewControl(viewMan, bounds) {
    // The name must be set first, because the label text starts out as a copy of it.
    setNumberedName(kind);
    labelText = getName();
    setupControl({.ports = std::span(k_PresetPorts).first(1), .colours = colourSlots, .graphics = graphicSlots});
    if (!getColour(Colour_Text))
        setColour(viewMan->findColour("black"), Colour_Text);
}

void PresetPane::setListName(std::string_view name) {
    listName = name;
    redraw();
}

// Only the look of the labels is carried over; list, scroll position and label text stay the
// clone's own. A clone of another class is left as it is.
void PresetPane::copyPropertiesTo(AM_ViewControl& clone) {
    if (auto* const pane = dynamic_cast<PresetPane*>(&clone)) {
        pane->labelSize = labelSize;
        pane->labelAlignment = labelAlignment;
        pane->labelVerticalAlignment = labelVerticalAlignment;
        pane->labelOffset = labelOffset;
    }
}

void PresetPane::getProperties(PropertyRows& rows) {
    constexpr SkinLine always{.written = SkinLine::Always};
    AM_ViewControl::getProperties(rows);
    // The defaults given here (0, 1, 11 and -2) equal the initial values of the members, so change
    // both together.
    rows.insert(rows.end(), {{"labeltext", &labelText, k_LabelBytes},
                             {"labelTextAlignment", &labelAlignment, 0, 2, 0, 1, nullptr, always},
                             {"labelTextVAlignment", &labelVerticalAlignment, 0, 1, 1, 1, nullptr, always},
                             {"labelTextSize", &labelSize, 7, 100, 11, 1, always},
                             {"labelTextVOffset", &labelOffset, -20, 20, -2, 1, always}});
}

// --- Painting

int PresetPane::getNumFittingRows() const {
    // The limit is applied before the cast, since a float too large for an int has no defined
    // result. A height of 100 gives 6 rows, and a height of 0 or less gives none.
    static constexpr float k_Most = 4096; // more than any screen shows
    return bounds.height > 0 ? static_cast<int>(std::min(bounds.height / k_RowHeight, k_Most)) : 0;
}

float PresetPane::getRowWidth(bool scrolls) const {
    return std::trunc(bounds.width) - (scrolls ? k_ScrollBarWidth : 0);
}

// Also leaves the label size set in the context, which paintLabel relies on.
void PresetPane::paintBackground(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
    fillWithColour(*this, context, Colour_Background, bounds);
    context.setFontSize(labelSize);
}

// The bar lies 3 units down and is 15 high, so it ends 2 units below a row of 16. A null colour
// paints nothing.
void PresetPane::paintHighlight(AM_Context& context, const AM_Rect& row, const AM_Colour* colour) const {
    if (!colour)
        return;
    context.setPaintColour(colour);
    context.fillRoundRect({row.x, row.y + 3, row.width, 15}, 3);
}

// The half units put the middle of the 1 unit line just inside the edge, so that its outside
// matches the area of paintHighlight: 3 to 18 units below the top of the row.
void PresetPane::paintFrame(AM_Context& context, const AM_Rect& row) const {
    AM_ColourValue colour = OverlayStyle(*getViewMan()).faint;
    colour.alpha *= 0.5f;
    context.setColour(colour);
    context.drawRoundRect({row.x + 0.5f, row.y + 3.5f, row.width - 1, 14}, 2.5f, 1);
}

static constexpr float k_LabelMargin = 8; // on the right

void PresetPane::paintLabel(AM_Context& context, std::string_view text, const AM_Rect& row, float indent) const {
    context.renderText(text, {row.x + indent, row.y + 1, row.width - indent - k_LabelMargin, row.height},
                       labelAlignment, labelVerticalAlignment);
}

// --- The scroll bar

static constexpr float k_ThumbWidth = 6, k_MinThumb = 8; // units: it can still be grabbed

// With unitsPerStep at 0, grabThumb refuses presses and dragThumb does nothing.
void PresetPane::removeScrollBar() {
    trackRect = thumbRect = {};
    unitsPerStep = 0;
}

// Needs numRows greater than numFitting, or the division for unitsPerStep has no room to share
// out. With a track 101 high and 10 of 40 rows fitting, the length is 100, the thumb 25 and a step
// 75 / 30 = 2.5 units; scroll position 4 puts the thumb 10 units down.
void PresetPane::paintScrollBar(AM_Context& context, const AM_Rect& track, bool horizontal, int numFitting,
                                int numRows) {
    trackRect = track;
    const float length = (horizontal ? track.width : track.height) - 1;
    // On a track shorter than the smallest thumb, the thumb takes the whole length, so
    // unitsPerStep becomes 0 and not negative.
    const float thumb =
        std::max(length * static_cast<float>(numFitting) / static_cast<float>(numRows), std::min(k_MinThumb, length));
    unitsPerStep = (length - thumb) / static_cast<float>(numRows - numFitting);
    const float position = static_cast<float>(scrollPosition) * unitsPerStep;
    thumbRect = horizontal ? AM_Rect{track.x + 0.5f + position, track.y + 0.5f, thumb, track.height - 1}
                           : AM_Rect{track.x + 0.5f, track.y + 0.5f + position, track.width - 1, thumb};
    if (const AM_Colour* const colour = getColour(Colour_ScrollBar))
        context.setPaintColour(colour);
    // Only a strip 6 units wide is painted, but thumbRect keeps nearly the full width of the track
    // for grabbing.
    const float across = k_ThumbWidth / 2, middleX = thumbRect.x + thumbRect.width / 2,
                middleY = thumbRect.y + thumbRect.height / 2;
    context.fillRoundRect(horizontal ? AM_Rect{thumbRect.x, middleY - across, thumbRect.width, k_ThumbWidth}
                                     : AM_Rect{middleX - across, thumbRect.y, k_ThumbWidth, thumbRect.height},
                          across);
}

// A miss also ends an earlier drag, because the flag is set anew either way.
bool PresetPane::grabThumb(AM_Point point) {
    thumbDragging = unitsPerStep > 0 && thumbRect.contains(point);
    dragStart = point;
    return thumbDragging;
}

/// `start` follows the pointer by whole steps, so that slow moves add up.
void PresetPane::dragThumb(float& start, float position, int lastPosition) {
    if (!thumbDragging || !(unitsPerStep > 0))
        return;
    const float distance = (position - start) / unitsPerStep;
    // Keeps the distance small enough for the cast to int, yet one step larger than a move to
    // either end needs.
    const float reach = static_cast<float>(std::max(lastPosition, scrollPosition)) + 1;
    // The upper limit is 0 when the position already lies past the last one, so then the thumb can
    // only go back.
    const int steps = std::clamp(static_cast<int>(std::clamp(distance, -reach, reach)), -scrollPosition,
                                 std::max(lastPosition - scrollPosition, 0));
    if (steps == 0)
        return;
    scrollPosition += steps;
    // Moves the start by the steps really taken. At 2.5 units per step, a move of 9 units gives 3
    // steps and 7.5 units, and the other 1.5 count towards the next move.
    start += static_cast<float>(steps) * unitsPerStep;
    redraw();
}
