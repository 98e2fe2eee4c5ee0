/*
 * Runs the control around a skin and its grid. showGrid and gridSize decide both what
 * drawLockMarker draws and where snapToGrid pulls a point; either does nothing while the grid is
 * off or the size is below 1, which also rules out a division by zero. Messages tie these values
 * to the fields of the edit skin, pass on a changed clone mode and switch the grid. Both drawing
 * methods need the edit mode flag, which the constructor sets when the editor is enabled.
 */
#include "editor/core/RootView.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

#include <cmath>

static constexpr float k_SnapDistance = 8; // GUI units

static constexpr int k_AnyKind[] = {AM_Param_Integer, AM_Param_Continuous, AM_Param_XYAxis};
static const AM_ControlPortDescriptor k_ListenerPorts[] = {
    {0, "Gamma", k_AnyKind},        {1, "FontGamma", k_AnyKind}, {2, "FontWeight", k_AnyKind},
    {3, "FontRenderer", k_AnyKind}, {4, "FontFace", k_AnyKind},  {5, "GridSize", k_AnyKind},
};

AM_RootView::AM_RootView(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    ControlSetup setup;
    setup.listenerPorts = k_ListenerPorts;
    setupControl(setup);
    setControlFlags(AM_Control_Locked | AM_Control_NoLockEntry | AM_Control_MoveOnly | 0x400000 |
                    (viewMan->isEditorEnabled() ? AM_Control_EditMode : 0u)); // also while an author plays
    setContainer(true);
    setName("root");
}

void AM_RootView::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_ViewInitialized)
        bindFields();
    else if (message == AM_Message_FieldEdited) {
        // Which field was edited isn't looked at, so an edit of the grid size passes the clone
        // mode on, too, and gets its redraw here.
        getViewMan()->setGlobalEditOption(cloneMode);
        redraw();
    } else if (message == AM_Message_ToggleGrid) {
        showGrid = !showGrid;
        redraw();
        getViewMan()->showInfo(0, 0, getName(), showGrid ? "Grid ON" : "Grid OFF",
                               AM_STD::formatText("pix: %d", gridSize));
    }
    // The base class gets each message as well, including those handled above.
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

// An axis that doesn't snap leaves its part of `offset` as it was, so the caller has to set both
// before.
bool AM_RootView::snapToGrid(AM_Point point, AM_Point& offset) const {
    if (!showGrid || gridSize < 1)
        return false;
    const auto snap = [&](float position, float& distance) {
        // The remainder keeps the sign of the position. With a grid of 20, 45 leaves 5 and gets
        // the distance -5, to 40; -45 leaves -5 and gets 5, to -40.
        const float remainder = std::fmod(position, static_cast<float>(gridSize));
        // Written as a negation so that a position that isn't a number doesn't snap either.
        if (!(std::fabs(remainder) < k_SnapDistance))
            return false;
        distance = -remainder;
        return true;
    };
    // Both axes are worked out before they are combined: a direct || would skip y whenever x
    // snaps.
    const bool snapsX = snap(point.x, offset.x);
    const bool snapsY = snap(point.y, offset.y);
    return snapsX || snapsY;
}

void AM_RootView::drawEditOverlay(AM_Context& context) {
    if (!(getControlFlags() & AM_Control_EditMode))
        return; // panes move over the free space around the skin
    const AM_Rect& bounds = getBounds();
    const AM_Rect inside{bounds.x + 0.5f, bounds.y + 0.5f, bounds.width - 1, bounds.height - 1};
    context.setColour(0xE0E0E0FF);
    context.fillRect(bounds); // also what lies below the line
    context.setColour(0x0000FF60);
    context.drawRect(inside, 1);
    context.setColour(0x404040FF);
    context.setFont(nullptr);
    context.setFontSize(12);
    context.renderText(getViewMan()->isEditMode() ? "This skin is being edited. Escape plays."
                                                  : "Escape edits this skin.",
                       {bounds.x + 12, bounds.y + bounds.height - 30, bounds.width - 24, 20}, AM_Text_Left, true);
}

void AM_RootView::drawLockMarker(AM_Context& context) {
    if (!(getControlFlags() & AM_Control_EditMode) || !showGrid || gridSize < 1)
        return;
    const AM_Rect& bounds = getBounds();
    const float left = bounds.x + 0.5f, top = bounds.y + 0.5f;
    // Every fourth line gets the stronger colour: with a grid of 20, those at 80, 160 and so on.
    const auto setLineColour = [&](int line) { context.setColour(line % 4 == 0 ? 0xA080FF80 : 0xA080FF30); };
    // Starts at 1, as the border needs no line. A width of 100 with a grid of 20 gets lines at 20,
    // 40, 60 and 80.
    for (int i = 1; i < static_cast<int>(bounds.width / gridSize); ++i) {
        setLineColour(i);
        const float x = left + i * gridSize;
        context.drawLine({x, top}, {x, top + bounds.height}, 1);
    }
    for (int i = 1; i < static_cast<int>(bounds.height / gridSize); ++i) {
        setLineColour(i);
        const float y = top + i * gridSize;
        context.drawLine({left, y}, {left + bounds.width, y}, 1);
    }
}
