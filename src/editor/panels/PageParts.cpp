/*
 * Hides skin controls, falls back to built-in colours, and paints the cells and scroll bars of
 * tables. The scroll bar keeps its geometry and the grab offset, while the position stays with the
 * caller and is passed in. So place() has to come first, and grab() before getDraggedPosition(),
 * which turns the pointer back into a position.
 */
#include "editor/panels/PageParts.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"

#include <algorithm>

bool hideControl(AM_ViewMan& viewMan, std::string_view name) {
    AM_ViewControl* const control = viewMan.findControl(name);
    if (!control || !control->isVisible())
        return false;
    control->hide();
    return true;
}

const AM_Colour* getColourOr(const AM_ViewControl& control, int slot, const char* builtIn) {
    const AM_Colour* const colour = control.getColour(slot);
    return colour ? colour : control.getViewMan()->findColour(builtIn);
}

// --- Cells

static constexpr float k_CellRadius = 3.5f, k_TextDistance = 7, k_ArrowSize = 8, k_ArrowDistance = 9, k_ArrowDrop = 2;
static constexpr float k_ScrollHandleWidth = 6;

static AM_Rect inset(const AM_Rect& rect, float distance) {
    return {rect.x + distance, rect.y + distance, rect.width - 2 * distance, rect.height - 2 * distance};
}

void paintCell(AM_Context& context, const AM_Rect& cell, const CellColours& colours) {
    if (colours.background) {
        context.setPaintColour(colours.background);
        context.fillRoundRect(inset(cell, 0.5f), k_CellRadius);
    }
    if (colours.frame) {
        context.setPaintColour(colours.frame);
        context.drawRoundRect(inset(cell, 0.5f), k_CellRadius, 1);
    }
}

void paintMenuArrow(AM_Context& context, const AM_Rect& cell, AM_Graphic* arrow, bool asleep) {
    // Centred in height and then lowered by 2: in a cell of 100 by 20 at the origin the arrow's
    // box runs from 87 to 95 across and from 8 to 16 down.
    const AM_Rect place{cell.x + cell.width - k_ArrowDistance - k_ArrowSize / 2,
                        cell.y + (cell.height - k_ArrowSize) / 2 + k_ArrowDrop, k_ArrowSize, k_ArrowSize};
    if (arrow && asleep)
        arrow->draw(context, place, 1, 0, 0.5f);
    else if (arrow)
        arrow->drawDefault(context, place, 1);
}

void paintCellText(AM_Context& context, std::string_view text, AM_Rect box, int alignment, bool centredVertically,
                   const AM_Colour* colour) {
    if (alignment == AM_Text_Left) {
        box.x += k_TextDistance;
        // Narrowed by the same amount, so the right edge stays in place.
        box.width -= k_TextDistance;
    }
    context.setPaintColour(colour);
    context.renderText(text, box, alignment, centredVertically);
}

// --- The scroll bar. All lengths are parts of its width.

void TableScrollBar::place(const AM_Rect& newBounds, float shown) {
    bounds = newBounds;
    isNeeded = shown < 1;
    const float area = std::max(getHandleArea().height, 0.f);
    // The handle is at least two bar widths high, but never higher than its area. A bar of 10 by
    // 200 has an area of 171: half shown gives 85.5, a twentieth gives 20 instead of 8.55.
    handleHeight = std::min(std::max(area * std::clamp(shown, 0.f, 1.f), 2 * bounds.width), area);
}

AM_Rect TableScrollBar::getTrack() const {
    return {bounds.x, bounds.y + 1.2f * bounds.width, bounds.width, bounds.height - 2.4f * bounds.width};
}

AM_Rect TableScrollBar::getHandleArea() const {
    return inset(inset(getTrack(), 1), 0.15f * bounds.width);
}

float TableScrollBar::getHandleTop(float position) const {
    const AM_Rect area = getHandleArea();
    // Position 1 puts the handle's bottom on the area's bottom.
    return area.y + position * (area.height - handleHeight);
}

void TableScrollBar::paint(AM_Context& context, const AM_Colour* colour, float position) const {
    if (!isNeeded)
        return;
    const float width = std::min(k_ScrollHandleWidth, bounds.width);
    context.setPaintColour(colour);
    context.fillRoundRect({bounds.x + (bounds.width - width) / 2, getHandleTop(position), width, handleHeight},
                          width / 2);
}

TableScrollBar::Part TableScrollBar::findPart(AM_Point point, float position) const {
    // Only the height of the point counts. Up is tested first, so it wins where a short bar makes
    // the ends overlap.
    if (point.y <= getTrack().y)
        return Up;
    if (point.y >= bounds.y + bounds.height - bounds.width)
        return Down;
    const float top = getHandleTop(position);
    return point.y >= top && point.y < top + handleHeight ? Handle : Track;
}

void TableScrollBar::grab(AM_Point point, float position) {
    if (findPart(point, position) == Handle)
        grabOffset = point.y - getHandleTop(position);
}

float TableScrollBar::getDraggedPosition(AM_Point point, float position) const {
    const AM_Rect track = getTrack(), area = getHandleArea();
    const float way = area.height - handleHeight;
    // A handle that fills its area has no way to go, and the division below would fail.
    if (!(way > 0) || point.y < track.y || point.y > track.y + track.height)
        return position;
    // With a bar of 10 by 200 at 0 and half shown, the way is 85.5 and the area starts at 14.5: a
    // pointer at 77.25 that grabbed the handle 20 below its top gives 42.75 / 85.5 = 0.5.
    return std::clamp((point.y - grabOffset - area.y) / way, 0.f, 1.f);
}
