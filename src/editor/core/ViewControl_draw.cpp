/*
 * Finds the area of a control that needs repainting, and paints a control with its children and
 * the marks above them. redraw() passes the area from getVisibleRect() to the view manager and
 * tells the parents. drawWithChildren() walks down the tree with a dirty rect and does the control
 * itself, its edit overlay, its children and its lock marker, in that order. Area and marks both
 * depend on isInEditMode(), so a change to one has to be checked against the other. The context
 * carries font and colour from one step to the next.
 */
#include "editor/core/ViewControl.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "model/ParamInfo.h"
#include "storage/PreferencesView.h"

#include <algorithm>

// With visible off, nothing is marked dirty and no parent is told, so a caller that hides a
// control has to redraw it while the flag is still on.
void AM_ViewControl::redraw() {
    if (!visible)
        return;
    const AM_Rect area = getVisibleRect();
    if (isInEditMode() || (area.width > 0 && area.height > 0))
        viewMan->addDirtyRect(&area);
    // Each parent is told of its own direct child, not of the control where it began: for A in B
    // in C, B hears of A and C hears of B. This happens even when the area was empty.
    for (const AM_ViewControl* child = this; child->getParentControl(); child = child->getParentControl())
        child->getParentControl()->contentChanged(*child);
}

AM_Rect AM_ViewControl::getVisibleRect() const {
    if (isInEditMode()) {
        AM_Rect all = getBoundsWithChildren(false);
        all.unite(getDrawBounds());
        return all;
    }
    const AM_ViewControl* const around = getParentControl();
    if (!around)
        return bounds;
    AM_Rect area = getDrawBounds();
    if (around->isContainer()) {
        // Only the direct parent cuts the area. A child drawn from x 90 to 120 in a container from
        // 0 to 100 keeps 90 to 100. One that lies wholly outside gets size 0, which redraw()
        // leaves out in play.
        area.intersect(around->bounds);
        if (area.width <= 0 || area.height <= 0)
            return {bounds.x, bounds.y, 0, 0};
    }
    return area;
}

// --- The way through the tree

void AM_ViewControl::drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) {
    if (!isVisible())
        return;
    // A container in play is skipped with its whole subtree here, which is right only as long as
    // its children show nothing outside it.
    if (!getDrawBounds().touches(dirty)) {
        if (isInEditMode() || !container) // children may lie outside
            drawChildren(context, dirty, drawSelf, drawOverlays);
        return;
    }
    if (drawSelf) {
        // Fonts stay set on the context, so without this a control would draw with what the one
        // before it chose.
        context.setFont(nullptr);
        draw(context);
    }
    if (drawOverlays)
        drawEditOverlay(context);
    drawChildren(context, dirty, drawSelf, drawOverlays);
    // Comes after the children, so that they can't cover the marker.
    if (drawOverlays)
        drawLockMarker(context);
}

void AM_ViewControl::drawChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) {
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
        child->drawWithChildren(context, dirty, drawSelf, drawOverlays);
}

// Draws the whole subtree without a test for visibility or a dirty rect, and without overlays or
// markers.
void AM_ViewControl::drawAll(AM_Context& context) {
    context.setFont(nullptr);
    draw(context);
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
        child->drawAll(context);
}

// --- Marks above the control

/// The controls before have left theirs.
static void setMarkerFont(AM_Context& context) {
    context.setFont(nullptr);
    context.setFontSize(10);
}

// Moves the path half a unit in, so that a line of width 1 stays inside: bounds from 10 to 30 give
// a path from 10.5 to 29.5, and the line covers 10 to 30.
static AM_Rect insideLine(const AM_Rect& bounds) {
    return {bounds.x + 0.5f, bounds.y + 0.5f, bounds.width - 1, bounds.height - 1};
}

void AM_ViewControl::drawEditOverlay(AM_Context& context) {
    if (!isInEditMode()) {
        if (isSelected() && (globalEditOption & 2)) {
            context.setColour(0x80FF0040u);
            context.fillRect(bounds);
        }
        if (isSelected() && (globalEditOption & 1)) {
            context.setColour(0x80FF0080u);
            context.drawRect(insideLine(bounds), 1);
        }
        // Worked out again at each overlay drawn in play, so the member tells whether the last one
        // had the frame.
        midiAssignMarked = viewMan->getActiveControl() == this && viewMan->isKeyControlEnabled() && acceptsKeyControl();
        if (midiAssignMarked)
            drawMidiAssignFrame(context, false, AM_ColourValue(0xFF800080u), {});
        return;
    }

    // By the kind of control, then by: not selected, selected, member of a group, both.
    static constexpr unsigned k_FrameColours[3][4] = {{0x8080FF40, 0xFF0000FF, 0x8080FFA0, 0xFF0000A0},
                                                      {0x80FFFF40, 0x00FFFFFF, 0x8080FFA0, 0x00FFFFA0},
                                                      {0x80FF8040, 0x00FF00FF, 0x80FF80A0, 0x00FF00A0}};
    const bool isLight = typeFlags & AM_Type_Light;
    const bool isFilter = typeFlags & (AM_Type_Surface | AM_Type_ImageFilter);
    const bool isMember = controlFlags & AM_Control_GroupMember;
    // A light takes row 2 even if it is a filter too; otherwise the bool gives row 0 or 1. A
    // selected filter in a group reads row 1, column 1 + 2 = 3.
    context.setColour(k_FrameColours[isLight ? 2 : isFilter][isSelected() + 2 * isMember]);
    context.drawRect(insideLine(bounds), 1);

    const bool hasHandles = !(controlFlags & (AM_Control_Locked | AM_Control_NoLockEntry | AM_Control_MoveOnly));
    if (isSelected() && !isMember && hasHandles && viewMan->isLiveScale()) {
        constexpr float size = 5;
        // The 2 is about half a handle. For x 0 and width 100 the columns start at 0, 48 and 95,
        // so the outer handles end flush with the bounds.
        const float columns[] = {bounds.x, bounds.x + bounds.width / 2 - 2, bounds.x + bounds.width - size};
        const float rows[] = {bounds.y, bounds.y + bounds.height / 2 - 2, bounds.y + bounds.height - size};
        // Counts row by row: handle 5 is column 2, row 1, the middle of the right edge. They take
        // the frame colour that is still set.
        for (int handle = 0; handle < 9; ++handle)
            if (handle != 4) // the middle
                context.fillRect({columns[handle % 3], rows[handle / 3], size, size});
    }
    if (isLight || isFilter) {
        setMarkerFont(context);
        context.renderText(getName(), bounds, AM_Text_Left, false);
    }
}

void AM_ViewControl::drawLockMarker(AM_Context& context) {
    const bool isLocked = std::any_of(ports.begin(), ports.end(), [](const AM_ControlPort& port) {
        return port.paramInfo && port.paramInfo->has(AM_ParamFlag_Locked);
    });
    if (!isLocked || !isVisible())
        return;
    AM_Graphic* const lock = viewMan->findGraphic("Lock");
    if (!lock) {
        setMarkerFont(context);
        context.setColour(0xFF8800FFu);
        context.renderText("locked", bounds, AM_Text_Left, false);
        return;
    }
    const float width = lock->getWidth(), height = lock->getHeight();
    // Keeps a graphic without size out of the divisions below.
    if (!(width > 0 && height > 0))
        return;
    // The graphic shrinks to fit but never grows. One of 20 x 10 in bounds of 10 x 40 gets scale
    // 0.5, so it is drawn 10 x 5, centred at the bottom.
    const float scale = std::min({1.f, bounds.width / width, bounds.height / height});
    const AM_Rect place{bounds.x + (bounds.width - width * scale) / 2, bounds.y + bounds.height - height * scale,
                        width * scale, height * scale};
    lock->drawDefault(context, place, 1);
}

void AM_ViewControl::drawMidiAssignMarker(AM_Context& context) {
    std::vector<const AM_ParamInfo*> parameters;
    collectMidiLearnParameters(parameters);
    if (parameters.empty())
        return;
    AM_PreferencesView* const preferences = viewMan->getPreferencesView();
    bool isAssigned = false, isTarget = false;
    // One assigned parameter is enough for the fill and one target for the outline, however many
    // the control has.
    for (const AM_ParamInfo* const parameter : parameters) {
        isAssigned |= preferences && preferences->getMidiAssignMap().findAssignByParameter(parameter->ParamID);
        isTarget |= viewMan->isMidiLearnTarget(parameter->ParamID);
    }
    const auto colourOf = [&](const char* name) {
        const AM_Colour* const colour = viewMan->findColour(name);
        return colour ? colour->getValue() : AM_ColourValue{};
    };
    drawMidiAssignFrame(context, isAssigned, colourOf(isTarget ? "CC select" : "CC unset"), colourOf("CC set"));
}

void AM_ViewControl::drawMidiAssignFrame(AM_Context& context, bool fill, const AM_ColourValue& outlineColour,
                                         const AM_ColourValue& fillColour) {
    // The radius is half the shorter side less 1, so bounds of 40 x 20 give 9. The outline is
    // drawn after the fill, which would cover it otherwise.
    const AM_Rect inside{bounds.x + 1, bounds.y + 1, bounds.width - 2, bounds.height - 2};
    const float radius = std::min(bounds.width, bounds.height) / 2 - 1;
    if (fill) {
        context.setColour(fillColour);
        if (hasRoundMarker())
            context.fillArc(bounds.getCentre(), 0, radius, 0, 360);
        else
            context.fillRect(inside);
    }
    context.setColour(outlineColour);
    if (hasRoundMarker())
        context.drawCircle(bounds.getCentre(), radius, 1);
    else
        context.drawRect(inside, 1);
}
