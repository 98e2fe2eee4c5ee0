/*
 * Paints the presets either as one column that scrolls by rows or as a grid that scrolls by
 * columns, with a hint when there are none. The first draw brings the current preset into view;
 * after that each draw limits scrollPosition to what the list allows now, walks the linked items
 * from the first visible one and gives each to drawCell(). That takes colours and icon from the
 * item's mark and the text from getLabel(). Both layouts pass showsJunk to getNext(), so a change
 * of that shared flag shows at the next draw.
 */
#include "editor/browser/PresetActions.h"
#include "editor/browser/PresetSelector.h"
#include "editor/controls/Painting.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "storage/PresetListItem.h"

#include <algorithm>
#include <cmath>
#include <utility>

/// Four colours for each mark, in this order.
enum { Mark_Text, Mark_HiliteText, Mark_Back, Mark_HiliteBack };
// Each is the first of four colour slots, to which a Mark_ value is added: favourites use 6 to 9,
// junk 10 to 13. The back of a selected junk preset is 10 + 3 = 13.
enum { Colour_Favourite = 6, Colour_Junk = 10 };
enum { Graphic_Favourite = 1, Graphic_Junk };

void AM_View_PresetSelector::draw(AM_Context& context) {
    if (!std::exchange(isDrawn, true))
        showCurrentPreset();
    paintBackground(context);
    removeScrollBar();
    // Has to live until the end of draw(), because drawList() may start a last row that reaches
    // almost half a row past the lower edge.
    const BoundsClip clip(*this, context);
    if (countItems() == 0)
        drawEmpty(context);
    else
        isGrid ? drawGrid(context) : drawList(context);
}

void AM_View_PresetSelector::drawEmpty(AM_Context& context) const {
    const AM_Rect line{bounds.x, bounds.getCentre().y - k_RowHeight, bounds.width, k_RowHeight};
    const auto write = [&](const char* text, int slot, float y) {
        context.setColour(0x000000FFu);
        context.setPaintColour(getColour(slot));
        context.renderText(text, {line.x, line.y + y, line.width, line.height}, AM_Text_Centre, true);
    };
    write("No presets in this folder.", Colour_Text, 0);
    if (!getListName())
        write("Save can put the present sound here.", Colour_Junk, k_RowHeight + 2);
}

void AM_View_PresetSelector::drawList(AM_Context& context) {
    const int numItems = countItems(), numFitting = getNumFittingRows();
    // The list may have become shorter since the last draw. With 30 items and 12 fitting rows the
    // highest position is 18; when all fit it is 0.
    scrollPosition = std::min(scrollPosition, std::max(numItems - numFitting, 0));
    const bool scrolls = numFitting > 0 && numFitting < numItems;
    AM_Rect cell{bounds.x, bounds.y + labelOffset, getRowWidth(scrolls), k_RowHeight};
    const float end = bounds.y + bounds.height - k_RowHeight / 2; // half a row more is still readable
    for (const PresetListItem* item = getItem(scrollPosition); item && cell.y < end; item = item->getNext(showsJunk)) {
        drawCell(context, *item, cell);
        cell.y += k_RowHeight;
    }
    if (scrolls)
        paintScrollBar(context, {bounds.x + getRowWidth(true) + 2.5f, bounds.y + 2.5f, 11, bounds.height - 5}, false,
                       numFitting, numItems);
}

void AM_View_PresetSelector::drawGrid(AM_Context& context) {
    const int numColumns = getNumColumns(), rows = getRowsPerColumn();
    // Rounded up, so a column that is partly filled counts: 25 items in 10 rows need (25 + 9) / 10
    // = 3. The rows must be at least 1, as they divide here and in the loop.
    const int neededColumns = (countItems() + rows - 1) / rows;
    scrollPosition = std::clamp(scrollPosition, 0, std::max(neededColumns - numColumns, 0));
    // Cut to a whole number so that columns lie at equal whole steps: 200 over 3 columns gives 66,
    // and the remaining 2 stay free at the right.
    const float width = std::trunc(std::trunc(bounds.width) / static_cast<float>(numColumns));
    // In the grid scrollPosition counts columns, not items, hence the factor. The loop then fills
    // downwards first: with 10 rows, i = 13 is column 1, row 3.
    const PresetListItem* item = getItem(scrollPosition * rows);
    for (int i = 0; item && i < numColumns * rows; ++i, item = item->getNext(showsJunk))
        drawCell(context, *item,
                 {bounds.x + static_cast<float>(i / rows) * width,
                  bounds.y + static_cast<float>(i % rows) * k_RowHeight + labelOffset, width, k_RowHeight});
    if (neededColumns > numColumns)
        paintScrollBar(context, {bounds.x + 0.5f, bounds.y + bounds.height - 11.5f, bounds.width - 1, 11}, true,
                       numColumns, neededColumns);
}

void AM_View_PresetSelector::drawCell(AM_Context& context, const PresetListItem& item, const AM_Rect& cell) const {
    // A preset with both marks is drawn as a favourite; the icon below follows the same order.
    const int mark = item.isFavourite() ? Colour_Favourite : item.isJunk() ? Colour_Junk : -1;
    const auto ofMark = [&](int slot) { return mark < 0 ? nullptr : getColour(mark + slot); };
    const AM_Colour* back = nullptr;
    const AM_Colour* text = nullptr;
    if (item.isSelected()) {
        back = ofMark(Mark_HiliteBack) ? ofMark(Mark_HiliteBack) : getColour(Colour_HiliteBack);
        text = ofMark(Mark_HiliteText) ? ofMark(Mark_HiliteText) : getColour(Colour_HiliteText);
    } else
        text = ofMark(Mark_Text);
    // Reached with null for presets that aren't selected, and for selected ones when neither
    // highlight colour is set. A preset with no mark then stays null.
    if (!back)
        back = ofMark(Mark_Back);
    paintHighlight(context, cell, back);
    if (item.getFileObject() && item.getFileObject()->getPath() == menuPath)
        paintFrame(context, cell);
    context.setColour(0x000000FFu);
    context.setPaintColour(text ? text : getColour(Colour_Text));
    paintLabel(context, getLabel(item), cell, 16);
    if (mark >= 0)
        if (AM_Graphic* const icon = getGraphic(item.isFavourite() ? Graphic_Favourite : Graphic_Junk))
            icon->draw(context, {cell.x, cell.y + 1, icon->getWidth(), icon->getHeight()}, 1);
}

std::string AM_View_PresetSelector::getLabel(const PresetListItem& item) const {
    static constexpr std::pair<const char*, const char*> k_Kinds[] = {
        {"v2o", ""}, {"aupreset", " (AU)"}, {"vstpreset", " (VST3)"}, {"fxp", " (VST)"}};
    for (const auto& [extension, kind] : k_Kinds)
        if (item.getExtension() == extension)
            return item.getName() + kind;
    // Comes after the table, so a known extension decides the label even without a file. Past this
    // point "Pad" with the extension "wav" becomes "Pad.wav"; "nksf" gets its short form in the
    // grid only.
    if (!item.getFileObject())
        return getPresetLabel(item);
    if (isGrid && item.getExtension() == "nksf")
        return item.getName() + " (NKS)";
    return item.getName() + "." + item.getExtension();
}
