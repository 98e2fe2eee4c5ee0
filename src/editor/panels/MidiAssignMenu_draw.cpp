/*
 * Works out where the columns, rows, buttons and scroll bar of the table lie, and paints them.
 * updateLayout turns the settings into column offsets, a list height and the size of the control;
 * getCell, getButton and findColumn read these, so it has to run after a setting changes and
 * before they are used. draw paints the window of rows that starts at scrollPosition, with the row
 * being added as an extra one at the end. It also changes state: it pulls scrollPosition back into
 * range and places the scroll bar.
 */
#include "bridge/ViewInterface.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "editor/panels/MidiAssignMenu.h"
#include "foundation/Format.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

// Slot numbers for getColour. They count from 0, so a new entry in the middle shifts all that
// follow.
enum {
    Colour_Background,
    Colour_Border,
    Colour_Text,
    Colour_BackgroundInactive,
    Colour_BorderInactive,
    Colour_TextInactive,
    Colour_Highlight,
    Colour_ScrollTrack,
    Colour_ScrollHandle,
    Colour_HeaderText,
    Colour_CurrentBackground,
    Colour_CurrentText,
    Colour_ToolbarInactive
};
enum { Graphic_ScrollUp, Graphic_ScrollDown, Graphic_Delete };

static constexpr float k_GapBelowList = 20, k_Margin = 5;

// --- The layout

/// The control is as large as its table.
void AM_View_MidiAssignMenu::updateLayout() {
    const float rowHeight = getRowHeight();
    // The delete cell is square, so its width follows the row height and replaces the 0 it starts
    // with.
    widths[DeleteColumn] = rowHeight;
    float x = offsetXRowIndex;
    for (int column = 0; column < k_NumColumns; ++column) {
        // With the default widths and a row height of 12 the columns start at 50, 210, 320, 430,
        // 540, 650 and 672. offsetXScrollbar moves the scroll column alone.
        columnX[column] = column == ScrollColumn ? x + offsetXScrollbar : x;
        x += widths[column] + gapXColumn;
    }
    const auto rows = static_cast<float>(getNumRows());
    // There is one gap fewer than rows: 15 rows of 12 with gaps of 5 give 14 * 5 + 15 * 12 = 250.
    listHeight = (rows - 1) * gapYRow + rows * rowHeight;

    AM_Rect size = bounds;
    size.width = std::trunc(columnX[ScrollColumn] + widths[ScrollColumn] + k_Margin);
    size.height = std::trunc(headerOffsetY + listHeight + k_GapBelowList + rowHeight + k_Margin);
    // draw comes through here on every paint in edit mode, so setBounds is called only when the
    // size really differs.
    if (!(size == bounds))
        setBounds(size);
}

// y counts from the top of the control, not of the window; the bounds are added here.
AM_Rect AM_View_MidiAssignMenu::getCell(Column column, float y) const {
    return {bounds.x + columnX[column], bounds.y + y, widths[column], getRowHeight()};
}

AM_Rect AM_View_MidiAssignMenu::getButton(bool deletes) const {
    const float x = bounds.x + offsetXRowIndex, y = bounds.y + headerOffsetY + listHeight + k_GapBelowList;
    return deletes ? AM_Rect{x + widthAddButton + offsetXDeleteAll, y, widthDeleteAll, getRowHeight()}
                   : AM_Rect{x, y, widthAddButton, getRowHeight()};
}

int AM_View_MidiAssignMenu::findColumn(float x) const {
    // x counts from the left edge of the control, as columnX does. Both edges belong to a column:
    // by default 200 is still the first one, 205 lies in the gap and gives -1, and 210 is the
    // second.
    for (int column = 0; column < k_NumColumns; ++column)
        if (x >= columnX[column] && x <= columnX[column] + widths[column])
            return column;
    return -1;
}

// --- Scrolling

int AM_View_MidiAssignMenu::getLastScrollPosition() const {
    // addingRow counts as 1: 20 stored rows and a new one, with 15 that fit, give 6. A table that
    // fits gives 0, which keeps the range in scrollTo valid.
    return std::max(static_cast<int>(getAssigns().size()) + addingRow - getNumRows(), 0);
}

void AM_View_MidiAssignMenu::scrollTo(int position) {
    scrollPosition = std::clamp(position, 0, getLastScrollPosition());
    redraw();
}

float AM_View_MidiAssignMenu::getScrollBarPosition() const {
    const int last = getLastScrollPosition();
    // From 0 at the top to 1 at the end; a table that can't scroll stays at 0 instead of dividing
    // by zero.
    return last > 0 ? static_cast<float>(scrollPosition) / static_cast<float>(last) : 0;
}

// --- Drawing

void AM_View_MidiAssignMenu::draw(AM_Context& context) {
    if (isInEditMode())
        updateLayout();
    const CellColours active{getColourOr(*this, Colour_Border, "black"), getColourOr(*this, Colour_Text, "white"),
                             getColour(Colour_Background)};
    const CellColours inactive{getColourOr(*this, Colour_BorderInactive, "black"),
                               getColourOr(*this, Colour_TextInactive, "white"), getColour(Colour_BackgroundInactive)};
    const AM_Colour* const currentText = getColour(Colour_CurrentText);
    const AM_Colour* const currentBackground = getColour(Colour_CurrentBackground);
    // A skin may leave out the colours of the current row. The text then falls back to that of a
    // normal row, and the background to the normal one and finally to blue.
    const CellColours current{active.frame, currentText ? currentText : active.text,
                              currentBackground   ? currentBackground
                              : active.background ? active.background
                                                  : getViewMan()->findColour("blue")};
    const AM_Colour* const headerColour = getColour(Colour_HeaderText) ? getColour(Colour_HeaderText) : active.frame;

    useFont(context);
    context.setFontSize(headerFontSize);
    // The index of a title is used as its Column, so the order has to follow that enum. The delete
    // and scroll columns have no title.
    static constexpr const char* k_Titles[] = {"Parameter", "Channel", "Controller", "Mode", "Type"};
    for (int column = 0; column < static_cast<int>(std::size(k_Titles)); ++column)
        paintCellText(context, k_Titles[column], getCell(static_cast<Column>(column), 1),
                      column == ParameterColumn                               ? static_cast<int>(AM_Text_Left)
                      : column == ChannelColumn || column == ControllerColumn ? static_cast<int>(AM_Text_Centre)
                                                                              : alignment,
                      true, headerColour);
    context.setFontSize(fontSize);

    const std::vector<AM_MidiAssign> assigns = getAssigns();
    const int count = static_cast<int>(assigns.size()), numRows = count + addingRow;
    // The table may have shrunk since the last scroll. With 15 rows that fit, position 5 of 20
    // rows becomes 2 once 17 are left.
    scrollPosition = std::min(scrollPosition, getLastScrollPosition());
    for (int i = 0; i < getNumRows() && scrollPosition + i < numRows; ++i) {
        const int row = scrollPosition + i;
        const float y = headerOffsetY + static_cast<float>(i) * (getRowHeight() + gapYRow);
        // The row being added sits at index count but is known as k_NewRow, so it stays current
        // even if the number of stored rows changes.
        const bool isCurrent = currentRow == (row < count ? row : k_NewRow);
        const AM_MidiAssign& stored = row < count ? assigns[row] : pendingAssign;
        // During a value drag the current row shows draggedAssign, while the stored assignment
        // stays as it is. The new row keeps the inactive colours even when it is current.
        drawRow(context, isCurrent && drag == Drag::Value ? draggedAssign : stored, row == count, y,
                row == count ? inactive
                : isCurrent  ? current
                             : active);
        drawRowNumber(context, row, y);
    }

    // The share of the table that fits: 15 of 30 rows give 0.5. It exceeds 1 when there is room to
    // spare.
    const float shown = numRows > 0 ? static_cast<float>(getNumRows()) / static_cast<float>(numRows) : 1;
    scrollBar.place({bounds.x + columnX[ScrollColumn], bounds.y + headerOffsetY, widths[ScrollColumn], listHeight},
                    shown);
    const AM_Colour* const handle = getColour(Colour_ScrollHandle);
    scrollBar.paint(context, handle ? handle : getColourOr(*this, Colour_Border, "black"), getScrollBarPosition());

    const AM_Colour* const raised = getViewMan()->findColour("raised");
    const CellColours button{nullptr, active.text, raised ? raised : active.background};
    const CellColours asleep{nullptr, headerColour, getColour(Colour_ToolbarInactive)};
    drawText(context, "Add", getButton(false), AM_Text_Centre, addingRow ? asleep : button);
    // Only stored rows count here, so a table with nothing but the new row has nothing to delete.
    // The button also sleeps while the pane is asking.
    const bool canDeleteAll = !(deleteAllPane && deleteAllPane->isVisible()) && count > 0;
    drawText(context, "Delete All", getButton(true), AM_Text_Centre, canDeleteAll ? button : asleep);
}

void AM_View_MidiAssignMenu::drawRow(AM_Context& context, const AM_MidiAssign& assign, bool isNew, float y,
                                     const CellColours& colours) {
    if (isNew) {
        const AM_Colour* const highlight = getColourOr(*this, Colour_Highlight, "red");
        drawText(context, " -not assigned- ", getCell(ParameterColumn, y), alignment,
                 {highlight, highlight, colours.background});
    } else
        drawText(context, getParameterText(assign), getCell(ParameterColumn, y), AM_Text_Left, colours);
    // Channel 0 stands for every channel.
    drawText(context, assign.channel ? std::to_string(assign.channel) : "any", getCell(ChannelColumn, y),
             AM_Text_Centre, colours);
    drawText(context, std::to_string(assign.controller), getCell(ControllerColumn, y), AM_Text_Centre, colours);
    // Mode and type index the name tables directly, so both must be valid values of their enums.
    drawText(context, MidiAssignMap::getModeNames()[assign.mode], getCell(ModeColumn, y), alignment, colours);
    drawText(context, MidiAssignMap::getTypeNames()[assign.type], getCell(TypeColumn, y), alignment, colours);
    for (const Column column : {ParameterColumn, ModeColumn, TypeColumn})
        paintMenuArrow(context, getCell(column, y), getGraphic(Graphic_ScrollDown), isNew && column != ParameterColumn);
    const AM_Rect box = getCell(DeleteColumn, y);
    if (AM_Graphic* const cross = getGraphic(Graphic_Delete))
        cross->drawDefault(context, {box.x + 0.5f, box.y + 0.5f, box.width - 1, box.height - 1}, 1);
}

/// Left of the columns, if there is room.
void AM_View_MidiAssignMenu::drawRowNumber(AM_Context& context, int row, float y) const {
    // At most four font sizes wide: 40 of the default 50 at font size 10. Below one font size the
    // number is left out.
    const float width = std::min(4 * fontSize, offsetXRowIndex);
    if (width < fontSize)
        return;
    const AM_Colour* const header = getColour(Colour_HeaderText);
    context.setPaintColour(header ? header : getColourOr(*this, Colour_Border, "black"));
    context.renderText(std::to_string(row + 1), {bounds.x, bounds.y + y, width, getRowHeight()}, AM_Text_Right, true);
}

std::string AM_View_MidiAssignMenu::getParameterText(const AM_MidiAssign& assign) const {
    // These modes are shown by their own name, and whatever parameter is stored with them is
    // ignored.
    if (assign.mode == AM_MidiMode_Selected || assign.mode == AM_MidiMode_FineSelected)
        return MidiAssignMap::getModeNames()[assign.mode];
    const AM_ParamInfo* const parameter = getInterface().getParameterInfo(assign.parameter, false);
    const AM_ObjectNameRecord* const module = parameter ? getInterface().getModule(parameter->moduleIndex) : nullptr;
    if (!module)
        return "none";
    // The module is named only if there is more than one to tell apart.
    return moduleNames.size() == 1 ? parameter->name : AM_STD::formatText("%s:%s", module->shortId, parameter->name);
}

void AM_View_MidiAssignMenu::drawText(AM_Context& context, std::string_view text, const AM_Rect& cell,
                                      int textAlignment, const CellColours& colours) const {
    paintCell(context, cell, colours);
    // The text gets a box of 1.1 font sizes, not the full cell, so verticalOffset and
    // verticalAlignment act within that height from the top of the cell.
    paintCellText(context, text, {cell.x, cell.y + verticalOffset, cell.width, fontSize * 1.1f}, textAlignment,
                  verticalAlignment, colours.text);
}
