/*
 * Lists the children of one control as rows that can be hidden, selected, reordered or entered.
 * mouseDown picks a paint mode from the place of the press, mouseDrag applies it to the rows it
 * passes, and mouseUp carries out a pending move and resets the mode. Drawing and the mouse both
 * find rows through getRowControl, which also pulls the list back when it is scrolled past its
 * end. If the listed control is unset or disposed, the edit root takes its place.
 */
#include "editor/skinning/TreeGraph.h"

#include "editor/controls/Painting.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char* colourSlots[] = {"BackGround", "Border", "Text", "Cell back", "Cell selected"};
// Indexes into colourSlots, so both must keep the same order.
enum { k_BackGround, k_Border, k_Text, k_Cell, k_SelectedCell };

constexpr float textSize = 12, smallTextSize = 10;
// Rows of these types get a fixed text colour in drawRow instead of the one from the Text slot.
constexpr int specialTypes = AM_Type_Surface | AM_Type_ImageFilter | AM_Type_Light;

bool isHidden(const AM_ViewControl& control) {
    return control.getControlFlags() & AM_Control_HiddenInEdit;
}

/// Children that the outline lists: also those that the eye has hidden.
AM_ViewControl* findVisibleChild(const AM_ViewControl& parent, int index, int& count) {
    // Goes on after the match, so that count ends as the number of listed children, which
    // getRowControl needs. The caller has to start it at 0.
    AM_ViewControl* found = nullptr;
    for (AM_ViewControl* child = parent.getFirstChildControl(); child; child = child->getNextControl())
        if (child->isVisible(false) && count++ == index)
            found = child;
    return found;
}

std::string getCaption(AM_ViewControl& control) {
    // The first port that has a parameter gives the caption; the label is used only if none has.
    for (int port = 0; port < control.getNumPorts(); ++port)
        if (const AM_ParamInfo* const parameter = control.getParamInfo(port))
            return parameter->name;
    return control.getLabelText();
}

/// Draws it at its own size at the left of the free area, and takes the width away.
void drawIcon(AM_Context& context, AM_Graphic* icon, AM_Rect& free, float taken) {
    if (icon) {
        // The margin that centres the icon vertically is used at the left as well: 20 high in 24
        // gives 2 for both.
        const float height = icon->getHeight(), margin = (free.height - height) / 2;
        icon->drawDefault(context, {free.x + margin, free.y + margin, icon->getWidth(), height}, 1);
    }
    // Done without an icon too, so that what follows stays aligned.
    free.x += taken;
    free.width -= taken;
}

} // namespace

const AM_ControlTypeInfo AM_View_TreeGraph::typeInfo = {"TreeGraph", 24, 24, 0, createControlOf<AM_View_TreeGraph>};

AM_View_TreeGraph::AM_View_TreeGraph(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("TreeGraph");
    setupControl({.colours = colourSlots});
}

// --- Rows

AM_ViewControl* AM_View_TreeGraph::getCurrentNode() {
    // May still give null if there is no edit root, so callers test the result.
    if (!currentNode || currentNode->isDisposed())
        currentNode = getViewMan()->getEditRootControl();
    return currentNode.get();
}

void AM_View_TreeGraph::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // A reveal whose sender is not a control goes to the base class like any other message.
    if (AM_ViewControl* node = message == AM_Message_Reveal ? dynamic_cast<AM_ViewControl*>(sender) : nullptr)
        enter(node);
    else
        AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_View_TreeGraph::enter(AM_ViewControl* node) {
    currentNode = node;
    // The old row number counted the children of another control.
    scrollRow = 0;
    redraw();
}

void AM_View_TreeGraph::scrollTo(int row) {
    const int shown = std::max(row, 0);
    // Redraws only on a change. draw itself can get here through getRowControl, and would
    // otherwise ask for a new drawing each time.
    if (shown != scrollRow) {
        scrollRow = shown;
        redraw();
    }
}

AM_ViewControl* AM_View_TreeGraph::getRowControl(float y) {
    // Here y starts below the header. floor turns a slightly negative y into row -1, where a plain
    // cast would give row 0.
    const int row = static_cast<int>(std::floor(y / rowHeight));
    const int numRows = static_cast<int>((bounds.height - headerHeight) / rowHeight);
    const AM_ViewControl* const node = getCurrentNode();
    if (row < 0 || row >= numRows || !node)
        return nullptr;
    int count = 0;
    AM_ViewControl* const found = findVisibleChild(*node, row + scrollRow, count);
    // Either the children fill the rows from here on, or the list is at its top already. Otherwise
    // rows would stay empty at the end: with 10 children, 4 rows and scrollRow 8, count is 10 and
    // less than 12, so the list goes back to row 6.
    if (count >= scrollRow + numRows || scrollRow == 0)
        return found;
    scrollTo(std::min(scrollRow, count - numRows)); // never past the last child
    // The same y now means another child, so the search starts over.
    count = 0;
    return findVisibleChild(*node, row + scrollRow, count);
}

// --- What the user does

static void hideInEditMode(AM_ViewControl& row, bool hidden) {
    const unsigned flags = row.getControlFlags();
    // Changes this one flag and keeps the others.
    row.setControlFlags(hidden ? flags | AM_Control_HiddenInEdit : flags & ~AM_Control_HiddenInEdit);
    row.redraw();
}

void AM_View_TreeGraph::select(AM_ViewControl& row, bool on) {
    getViewMan()->selectControlForEdit(&row, on);
    if (on)
        row.updateInspector();
}

// Returns true for gestures that a drag continues, and false for those that are finished with the
// press or hit nothing.
bool AM_View_TreeGraph::mouseDown(AM_Point point, int modifiers) {
    dragSource = nullptr;
    redraw();
    AM_ViewControl* const node = getCurrentNode();
    if (!node)
        return false;
    // The header leads one level up, but not above the edit root.
    if (point.y - bounds.y <= headerHeight) {
        if (node != getViewMan()->getEditRootControl())
            enter(node->getParentControl());
        return false;
    }
    AM_ViewControl* const row = getRowAt(point);
    if (!row)
        return false;
    AM_STD::debugLog("TOUCH %s", row->getName());
    const float x = point.x - bounds.x;
    // The square at the right, where drawRow writes the number of children, enters the row.
    // Without children it acts like the rest of the row.
    if (x > bounds.width - rowHeight && row->getFirstChild()) {
        enter(row);
        return false;
    }
    const bool withShift = modifiers & platform::ModifierShift;
    if (x < rowHeight) {
        // The first row decides the direction, and the drag gives all rows it passes that same
        // state instead of toggling each.
        paintMode = isHidden(*row) ? k_TreeViewPaintMode_Show : k_TreeViewPaintMode_Hide;
        hideInEditMode(*row, paintMode == k_TreeViewPaintMode_Hide);
        return true;
    }
    if (withShift) {
        paintMode = row->isSelected() ? k_TreeViewPaintMode_Deselect : k_TreeViewPaintMode_Select;
        select(*row, paintMode == k_TreeViewPaintMode_Select);
        return true;
    }
    // A row that is already selected leaves the selection as it is.
    if (!row->isSelected()) {
        getViewMan()->selectControlForEdit(nullptr, false);
        select(*row, true);
    }
    paintMode = k_TreeViewPaintMode_Move;
    dragY = point.y;
    dragSource = row;
    return true;
}

/// Above the rows it scrolls up, below them down.
bool AM_View_TreeGraph::scrollAtEdge(AM_Point point) {
    // Scrolls one row per call. A false result also promises that getRowAt finds a row for this
    // point, which is why mouseDrag and mouseUp use the row without a null test.
    const bool isAbove = point.y - bounds.y <= headerHeight;
    if (!isAbove && getRowAt(point))
        return false;
    mouseWheel(isAbove ? 1 : -1, 0);
    return true;
}

void AM_View_TreeGraph::mouseDrag(AM_Point point) {
    if (point.x < bounds.x || point.x > bounds.x + bounds.width || scrollAtEdge(point))
        return;
    AM_ViewControl* const row = getRowAt(point);
    switch (paintMode) {
    case k_TreeViewPaintMode_Hide:
    case k_TreeViewPaintMode_Show:
        hideInEditMode(*row, paintMode == k_TreeViewPaintMode_Hide);
        break;
    case k_TreeViewPaintMode_Select:
    case k_TreeViewPaintMode_Deselect:
        // Spares rows that are already in the wanted state, since the pointer can pass the same
        // row many times.
        if (row->isSelected() != (paintMode == k_TreeViewPaintMode_Select))
            select(*row, paintMode == k_TreeViewPaintMode_Select);
        break;
    case k_TreeViewPaintMode_Move:
        // Only the marker follows the pointer; the order changes in mouseUp.
        dragY = point.y;
    }
    redraw();
}

void AM_View_TreeGraph::mouseUp(AM_Point point) {
    const bool isInside = point.x >= bounds.x && point.x <= bounds.x + bounds.width;
    // Fetched before the reset below, which happens however the drag ends. A source that is gone
    // by now means no move.
    AM_ViewControl* const moved = dragSource.get();
    const bool moves = paintMode == k_TreeViewPaintMode_Move && moved;
    // Any mode but Move would do at rest, as draw shows the drop marker only for that one.
    paintMode = k_TreeViewPaintMode_Hide;
    dragSource = nullptr;
    redraw();
    if (!isInside || scrollAtEdge(point) || !moves)
        return;
    AM_ViewControl* const row = getRowAt(point);
    if (row == moved) {
        AM_STD::debugLog("on same!");
        return;
    }
    getViewMan()->addSettingsUndo(*moved, "move in tree");
    // The fraction tells the half of the row: 2.7 is in the lower half and inserts after row 2,
    // 2.3 inserts before it.
    const float place = (dragY - (headerHeight + bounds.y)) / rowHeight;
    const bool isBehind = place - std::floor(place) >= 0.5f;
    AM_STD::debugLog(isBehind ? "inserting after %s" : "inserting before %s", row->getName());
    isBehind ? moved->moveAfter(row) : moved->moveBefore(row);
    if (AM_ViewControl* const node = getCurrentNode())
        node->redraw();
}

void AM_View_TreeGraph::mouseWheel(int steps, int) {
    // Positive steps lead towards the top; scrollTo stops at row 0.
    scrollTo(scrollRow - steps);
    getRowControl(0); // keeps to the last child
}

// --- Drawing

/// Where the control lies in the one around it, as two frames.
static void drawPlace(AM_Context& context, const AM_ViewControl& control, AM_Rect& free) {
    constexpr float margin = 12;
    const AM_ViewControl* const around = control.getParentControl();
    if (!around)
        return;
    free.x += margin;
    free.width -= margin;
    const AM_Rect &outer = around->getBounds(), &inner = control.getBounds();
    // Covers both rectangles, so that a control reaching out of its parent still fits.
    AM_Rect both = outer;
    both.unite(inner);
    if (both.isEmpty())
        return;
    // Limits the height to the row less 4, and the width to twice the row's height. For 200 by 100
    // in a free height of 24 it is the smaller of 0.2 and 0.24, so the drawing is 40 by 20.
    const float scale = std::min((free.height - 4) / both.height, 2 * free.height / both.width);
    const AM_Rect frame{free.x + std::floor((outer.x - both.x) * scale) - 0.5f,
                        free.y + std::floor((outer.y - both.y) * scale + (free.height - both.height * scale) / 2) -
                            0.5f,
                        std::floor(outer.width * scale), std::floor(outer.height * scale)};
    context.setColour(0x000000FFu);
    context.drawRect(frame, 1);
    // At least 2 in each direction, so that a tiny control can still be seen.
    context.drawRect({frame.x + (inner.x - outer.x) * scale, frame.y + (inner.y - outer.y) * scale,
                      std::max(std::floor(inner.width * scale), 2.f), std::max(std::floor(inner.height * scale), 2.f)},
                     1);
    free.x += margin + frame.width;
    free.width -= margin + frame.width;
}

void AM_View_TreeGraph::drawRow(AM_Context& context, AM_ViewControl& control, const AM_Rect& row) {
    fillWithColour(*this, context, control.isSelected() ? k_SelectedCell : k_Cell, row);
    if (AM_Colour* const border = getColour(k_Border)) {
        context.setPaintColour(border);
        context.drawLine({row.x, row.y}, {row.x + row.width, row.y}, 1);
        context.setColour(0x000000FFu);
        context.drawLine({row.x, row.y + rowHeight - 1}, {row.x + row.width, row.y + rowHeight - 1}, 1);
    }
    AM_Rect free{row.x + 1, row.y + 1, row.width - 2, row.height - 2};
    const float square = free.height;

    // The first square is taken whether or not the icon is found, and matches the area where
    // mouseDown hides and shows.
    drawIcon(context, getViewMan()->findGraphic(isHidden(control) ? "empty" : "eye"), free, square);
    const AM_ControlTypeInfo* const type = control.getControlType();
    // A TreeGraph looks for "GUI_ItemIconTreeGraph" first and then for the general icon. If both
    // are missing, no width is taken.
    AM_Graphic* icon = getViewMan()->findGraphic(AM_STD::formatText("GUI_ItemIcon%s", type ? type->typeName : ""));
    if (!icon)
        icon = getViewMan()->findGraphic("GUI_ItemIcon");
    drawIcon(context, icon, free, icon ? icon->getWidth() : 0);
    drawPlace(context, control, free);

    const auto setTextColours = [&] {
        if (control.getTypeFlags() & specialTypes)
            context.setColour(0x004000FFu);
        else
            setTextColour(*this, context, k_Text);
    };
    setTextColours();
    // Keeps a square free at the right for the number of children.
    const AM_Rect text{free.x, free.y, free.width - square, free.height};
    const std::string caption = getCaption(control);
    // With a caption the name is written in the smaller size. The size is set back below, for the
    // child count and the next row.
    if (!caption.empty()) {
        context.renderText(caption, {text.x, text.y + 3, text.width, text.height}, AM_Text_Left, false);
        context.setFontSize(smallTextSize);
    }
    context.renderText(control.getName(), text, AM_Text_Left, true);
    context.setFontSize(textSize);
    if (const int numChildren = control.getNumChildren())
        context.renderText(AM_STD::formatText("> %d", numChildren), {text.x + text.width, text.y, square, text.height},
                           AM_Text_Left, true);
}

void AM_View_TreeGraph::draw(AM_Context& context) {
    fillWithColour(*this, context, k_BackGround, bounds);
    context.setFontSize(textSize);
    AM_Rect row{bounds.x + 1, bounds.y + headerHeight, bounds.width - 2, rowHeight};
    // One unit less than in getRowControl, so there are never more rows drawn than it accepts.
    const int numRows = static_cast<int>((bounds.height - headerHeight - 1) / rowHeight);
    for (int i = 0; i < numRows; ++i, row.y += rowHeight) {
        AM_ViewControl* const control = getRowControl(static_cast<float>(i) * rowHeight);
        // Rows are filled without gaps, so the first empty one ends the list.
        if (!control)
            break;
        drawRow(context, *control, row);
    }
    if (paintMode != k_TreeViewPaintMode_Move)
        return;
    context.setColour(0xFFFFFF40u);
    context.fillRect({row.x, dragY - rowHeight / 2, row.width, rowHeight});
    const float top = bounds.y + headerHeight;
    // Snaps to the nearest border between rows, in line with mouseUp: 2.7 rows give 3, the line
    // below row 2, and 2.3 give 2, the line above it.
    const float line = top + rowHeight * std::trunc((dragY - top) / rowHeight + 0.5f);
    context.setColour(0x000000FFu);
    context.drawLine({row.x, line}, {row.x + row.width, line}, 2);
}
