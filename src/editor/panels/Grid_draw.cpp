/*
 * Paints the grid from the record and the state of a drag, and changes neither. draw() goes from
 * back to front: background, cells, routing, and the dragged module on top. The lines treat the
 * modules in reading order, row by row: the inputs of an active module are joined to the nearest
 * active one before it in the column they name. Colours that aren't there are skipped, or replaced
 * by the ordinary ones for a selected module.
 */
#include "editor/panels/Grid.h"

#include "editor/controls/Painting.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"

#include <algorithm>
#include <cmath>

enum Colours {
    Colour_Background,
    Colour_Border,
    Colour_Dot,
    Colour_Line,
    Colour_Text,
    Colour_ModuleBack,
    Colour_ModuleBorder,
    Colour_ModuleShade,
    Colour_ModuleSelect,
    Colour_TextSelect,
    Colour_TextOff
};
enum { Graphic_Background, Graphic_Module, Graphic_ModuleSelect };

static constexpr float k_LabelSize = 9;

static void drawFrame(AM_Context& context, const AM_Colour* colour, const AM_Rect& rect) {
    if (!colour)
        return;
    context.setPaintColour(colour);
    context.drawRect({rect.x + 0.5f, rect.y + 0.5f, rect.width, rect.height}, 1);
}

void AM_View_Grid::draw(AM_Context& context) {
    fillWithColour(*this, context, Colour_Background, bounds);
    frameWithColour(*this, context, Colour_Border, 0.8f);
    paintGraphic(*this, context, Graphic_Background, 1);

    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const Cell cell{column, row};
            // Shows a single column as moveModule() would leave it. Dragging row 1 to row 3 moves
            // rows 2 and 3 up by one; dragging row 3 to row 1 moves rows 1 and 2 down. The record
            // itself changes at the release.
            Cell shownAt = cell;
            if (columns == 1 && selectedCell.isValid() && targetCell.isValid()) { // they make room
                const int from = selectedCell.row, to = targetCell.row;
                shownAt.row += to <= row && row < from ? 1 : from < row && row <= to ? -1 : 0;
            }
            drawCell(context, cell, getCellRect(shownAt));
            if (cell == targetCell)
                drawFrame(context, getColour(Colour_ModuleShade), getCellRect(cell));
        }
    // drawRouting() and drawCurve() set no colour themselves and rely on this one.
    if (const AM_Colour* const line = getColour(Colour_Line)) {
        context.setPaintColour(line);
        drawRouting(context);
    }
    if (selectedCell.isValid())
        drawDraggedModule(context);
}

void AM_View_Grid::drawCell(AM_Context& context, Cell cell, const AM_Rect& rect) const {
    const AM_GridSlot& slot = getSlot(cell);
    // The pressed cell looks empty, as drawDraggedModule() paints its module under the pointer.
    if (!slot.isPlaced() || cell == selectedCell) {
        drawFrame(context, getColour(Colour_ModuleBorder), rect);
        return;
    }
    const bool isSelected = slot.getName() == selectedModule, isActive = slot.isActive();
    AM_Graphic* const selectedGraphic = isSelected ? getGraphic(Graphic_ModuleSelect) : nullptr;
    // Graphic_Module decides for both: without it the graphic for a selected module isn't drawn
    // either. Inactive modules get none.
    if (AM_Graphic* const graphic = getGraphic(Graphic_Module); graphic && isActive)
        (selectedGraphic ? selectedGraphic : graphic)->drawDefault(context, rect, 1);

    const auto choose = [&](int slotOfSelected, int slotOfOthers) {
        const AM_Colour* const colour = isSelected ? getColour(slotOfSelected) : nullptr;
        return colour ? colour : getColour(slotOfOthers);
    };
    if (getColour(Colour_ModuleBack)) {
        context.setPaintColour(choose(Colour_ModuleSelect, Colour_ModuleBack));
        if (isActive)
            context.fillRect(rect);
        else
            context.drawRect(rect, 0.5f);
    }
    if (getColour(Colour_Text)) {
        const bool isOff = !isActive && getColour(Colour_TextOff);
        context.setPaintColour(choose(Colour_TextSelect, isOff ? Colour_TextOff : Colour_Text));
        context.setFontSize(k_LabelSize);
        drawModuleLabel(context, {rect.x, rect.y - 1, rect.width, rect.height}, cell.column, cell.row);
    }
}

void AM_View_Grid::drawModuleLabel(AM_Context& context, const AM_Rect& rect, int column, int row) const {
    const AM_GridSlot& slot = getSlot({column, row});
    std::string_view name = slot.getName();
    // Takes off one digit at most: "Osc1" becomes "Osc" and "Osc11" becomes "Osc1".
    if ((slot.flags & AM_GridSlot::HidesNumber) && name.ends_with('1'))
        name.remove_suffix(1);
    context.renderText(name, rect, AM_Text_Centre, true);
}

/// The box under the pointer, which stays inside the grid.
void AM_View_Grid::drawDraggedModule(AM_Context& context) const {
    const AM_Vec2 size = getCellSize();
    AM_Rect box{pointer.x - size.x / 2 + 3, pointer.y - size.y / 2 + 1, size.x - 6, size.y - 2};
    // With a grid from 0 to 200 and 4 columns the box is 44 wide; a pointer at 190 gives x = 168,
    // which is pulled back to 156.
    box.x = std::min(std::max(box.x, bounds.x), bounds.x + bounds.width - box.width);
    box.y = std::min(std::max(box.y, bounds.y), bounds.y + bounds.height - box.height);
    if (const AM_Colour* const back = getColour(Colour_ModuleBack)) {
        context.setPaintColour(back);
        context.fillRect(box);
    }
    if (const AM_Colour* const text = getColour(Colour_Text)) {
        context.setPaintColour(text);
        context.setFontSize(k_LabelSize);
        drawModuleLabel(context, box, selectedCell.column, selectedCell.row);
    }
}

// --- The way of the sound

/// The row of the nearest active module in a column, upwards from this row; -1 when there is none.
int AM_View_Grid::findSource(int column, int row) const {
    // row is tested first, so a start at -1 returns -1 without a look at the array.
    while (row >= 0 && !getSlot({column, row}).isActive())
        --row;
    return row;
}

void AM_View_Grid::drawRouting(AM_Context& context) const {
    const AM_Vec2 size = getCellSize();
    const auto getX = [&](float column) { return bounds.x + (column + 0.5f) * size.x; };
    const auto getTop = [&](int row) { return bounds.y + static_cast<float>(row) * size.y + 3; };
    const auto getBottom = [&](int row) { return bounds.y + static_cast<float>(row + 1) * size.y - 3; };
    const auto drawDown = [&](int column, float from, float to) {
        const float x = getX(static_cast<float>(column)) + 0.5f;
        context.drawLine({x, from}, {x, to}, 1);
    };

    for (int column = 0; column < columns; ++column)
        if (const int last = findSource(column, rows - 1); last >= 0)
            drawDown(column, getBottom(last), bounds.y + bounds.height);

    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const AM_GridSlot& slot = getSlot({column, row});
            if (!slot.isActive())
                continue;
            for (int from = 0; from < columns; ++from) {
                // Columns to the left are searched from this row, the others from the row above. A
                // module in row 2, column 1 can be fed from row 2 in column 0, but from row 1 at
                // the nearest in columns 1 to 3, so it can't be its own source.
                const int source = findSource(from, from < column ? row : row - 1);
                if (source < 0)
                    continue;
                const auto connect = [&](float to) {
                    drawCurve(context, {getX(to), getTop(row)}, {getX(static_cast<float>(from)), getBottom(source)});
                };
                const float place = static_cast<float>(column);
                if (slot.flags & AM_GridSlot::MainInput << from) {
                    if (from == column)
                        drawDown(column, getBottom(source), getTop(row));
                    else
                        connect(place);
                }
                // A side chain arrives a quarter of a column beside the centre, on the side it
                // comes from, and so stays apart from the main input. One from the same column
                // arrives on the right.
                if (slot.flags & AM_GridSlot::SideChain << from)
                    connect(place + (from >= column ? 0.25f : -0.25f));
            }
        }
}

/// Leaves and arrives upright, with a swing that grows with the cells.
void AM_View_Grid::drawCurve(AM_Context& context, AM_Point from, AM_Point to) const {
    static constexpr float k_SegmentLength = 2, k_MaxSegments = 1000;
    const AM_Vec2 way = to - from;
    const float count = std::floor(std::min(way.length() / k_SegmentLength, k_MaxSegments));
    // Ways shorter than 2 end here, since t divides by count. Written this way round, the test
    // also catches NaN.
    if (!(count >= 1))
        return;
    // At both ends x has no slope and y has this one, which makes the ends upright. The curve
    // starts at the module's top and has to leave upwards, even to a source in the same row: with
    // cells 40 high way.y is then 34, and (34 - 200) / 2 = -83 still points up.
    const float slope = (way.y - 5 * getCellSize().y) / 2;
    std::vector<AM_Vec2> points;
    for (float i = 0; i <= count; ++i) {
        const float t = i / count;
        points.push_back({from.x + way.x * t * t * (3 - 2 * t),
                          from.y + t * (slope + t * (3 * way.y - 3 * slope + t * (2 * slope - 2 * way.y)))});
    }
    context.drawPolyline(points.data(), static_cast<int>(points.size()), 1, false);
}
