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
    control->setVisibleInLayers(false, ~0u, false);
    return true;
}

const AM_Colour* getColourOr(const AM_ViewControl& control, int slot, const char* builtIn) {
    const AM_Colour* const colour = control.getColour(slot);
    return colour ? colour : control.getViewMan()->findColour(builtIn);
}

// --- Cells

static AM_Rect inset(const AM_Rect& rect, float distance) {
    return {rect.x + distance, rect.y + distance, rect.width - 2 * distance, rect.height - 2 * distance};
}

void paintCell(AM_Context& context, const AM_Rect& cell, const CellColours& colours) {
    if (colours.background) {
        context.setPaintColour(colours.background);
        context.fillRect(inset(cell, 1));
    }
    if (colours.frame) {
        context.setPaintColour(colours.frame);
        context.drawRect(inset(cell, 0.5f), 1);
    }
}

void paintCellText(AM_Context& context, std::string_view text, AM_Rect box, int alignment, bool centredVertically,
                   float fontSize, const AM_Colour* colour) {
    if (alignment == AM_Text_Left) {
        box.x += fontSize * 0.5f;
        box.width -= fontSize * 0.5f;
    }
    context.setPaintColour(colour);
    context.renderText(text, box, alignment, centredVertically);
}

// --- The scroll bar. All lengths are parts of its width.

void TableScrollBar::place(const AM_Rect& newBounds, float shown) {
    bounds = newBounds;
    const float area = std::max(getHandleArea().height, 0.f);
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
    return area.y + position * (area.height - handleHeight);
}

void TableScrollBar::paint(AM_Context& context, const Look& look, float position) const {
    const float end = bounds.y + bounds.height - bounds.width;
    for (const auto& [top, graphic] : {std::pair{bounds.y, look.up}, std::pair{end, look.down}}) {
        const AM_Rect box{bounds.x, top, bounds.width, bounds.width};
        paintCell(context, box, {look.frame, nullptr, nullptr});
        if (graphic)
            graphic->drawDefault(context, inset(box, 0.5f), 1);
    }
    const AM_Rect track = inset(getTrack(), 1);
    if (look.track) {
        context.setPaintColour(look.track);
        context.fillRect(track);
    }
    context.setPaintColour(look.frame);
    context.drawRect(track, 1);

    const AM_Rect area = getHandleArea();
    context.setPaintColour(look.handle ? look.handle : look.frame);
    context.fillRect(inset({area.x, getHandleTop(position), area.width, handleHeight}, 0.5f));
}

TableScrollBar::Part TableScrollBar::findPart(AM_Point point, float position) const {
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
    if (!(way > 0) || point.y < track.y || point.y > track.y + track.height)
        return position;
    return std::clamp((point.y - grabOffset - area.y) / way, 0.f, 1.f);
}
