/*
 * Shows tags as cells to press and keeps them in step with a text parameter. Connecting a
 * parameter chooses the tag list by its short name; text arriving at port 0 selects tags, and a
 * mouse press changes them and writes the selection back as text. Tags come in three layouts:
 * plain columns, pairs of opposites, or categories with the subcategories of the open one beside
 * them. Mouse and drawing both take their cells from getCellRect(), so what is pressed is what is
 * seen.
 */
#include "editor/browser/PresetTagger.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "engine/PlugDef.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int k_TextKinds[] = {AM_Param_Text};
constexpr AM_ControlPortDescriptor k_Ports[] = {{0, "meta text", k_TextKinds}};
// The values index k_Colours, and the first three also index k_BuiltIn in getCellColour(), so all
// three must keep the same order.
enum { Colour_Background, Colour_Border, Colour_Text, Colour_BackSelect, Colour_TextSelect };
constexpr const char* k_Colours[] = {"Background", "Border", "Text", "BackSelect", "TextSelect"};

constexpr struct {
    const char* parameter;
    const char* list;
    // Tags 0 and 1, 2 and 3 and so on are opposites: they share a row, and press() clears one when
    // the other is selected.
    bool isPairs;
} k_Lists[] = {{"MetaCat", "Categories", false}, {"MetaF", "Features", false}, {"MetaCha", "Characters", true}};

constexpr size_t k_MaxText = 4096;

} // namespace

const AM_ControlTypeInfo AM_View_PresetTagger::typeInfo = {"PresetTagger", 64, 12, k_LabelBelowLeft,
                                                           createControlOf<AM_View_PresetTagger>};

AM_View_PresetTagger::AM_View_PresetTagger(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds) {
    setNumberedName("PresetTagger");
    setupControl({.ports = k_Ports, .colours = k_Colours});
    // Serves until connectParameterPort() meets a parameter that is named in k_Lists.
    setTagList(k_Lists[0].list);
    rows = 10;
}

// --- The tags

void AM_View_PresetTagger::setTagList(const char* listName) {
    setTagDefinition(getPlugDefList(getViewMan()->getProcessDescription().pluginName, listName));
}

void AM_View_PresetTagger::setTagDefinition(const char* definition) {
    tags.createTagBase(definition);
    // The old index means nothing in the new definition. draw() opens the first selected category
    // again.
    openCategory = -1;
    hasSubCategories = tags.getMaxNumSubCategories() > 0;
    // With subcategories every entry needs a row of its own in its column. Rows only grow here: 10
    // rows, 12 categories and at most 7 subcategories give 12.
    if (hasSubCategories)
        rows = std::max({rows, tags.getNumCategories(), tags.getMaxNumSubCategories()});
    redraw();
}

void AM_View_PresetTagger::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == 0 && parameter) {
        // A parameter that isn't in k_Lists ends the pairing but keeps the tags that are loaded.
        isPairs = false;
        for (const auto& list : k_Lists)
            if (std::string_view(parameter->shortName) == list.parameter) {
                isPairs = list.isPairs;
                setTagList(list.list);
            }
    }
    AM_FontControl::connectParameterPort(port, parameter);
}

void AM_View_PresetTagger::setParameterValue(int port, const AM_ParameterValue& value) {
    AM_FontControl::setParameterValue(port, value);
    if (port == 0 && value.isComplex())
        tags.selectFromString(value.text().c_str(), true);
}

/// As much as the parameter holds: whole entries only, for it refuses longer texts.
std::string AM_View_PresetTagger::getSelectionText() const {
    std::string text = tags.printSelected(k_MaxText);
    const AM_ParamInfo* const parameter = getParamInfo(0);
    // The text has to stay shorter than the capacity. With a capacity of 12, "Bass, Lead, Pad"
    // (15) loses its last entry and "Bass, Lead" (10) is kept. A single entry that is too long
    // leaves an empty text, which ends the loop. The tags themselves aren't changed here.
    while (parameter && !text.empty() && static_cast<int>(text.size()) >= parameter->capacity()) {
        const size_t last = text.rfind(", ");
        text.erase(last == std::string::npos ? 0 : last);
    }
    return text;
}

// --- The mouse

bool AM_View_PresetTagger::mouseDown(AM_Point point, int) {
    for (int i = 0; i < tags.getNumCategories(); ++i) {
        if (!getCellRect(0, i).contains(point))
            continue;
        // With subcategories the first press on a category only opens it; pressing it again while
        // it is open toggles it.
        if (hasSubCategories && i != openCategory) {
            openCategory = i;
            break;
        }
        press(i);
    }
    for (int i = 0; hasSubCategories && i < tags.getNumSubCategories(openCategory); ++i)
        if (getCellRect(1, i).contains(point))
            pressSubCategory(i);
    // Runs after every press when there are categories, even one that only opened a category or
    // hit no cell.
    if (tags.getNumCategories() > 0)
        setPortValue(0, AM_ParameterValue(std::string_view(getSelectionText())));
    redraw();
    return false;
}

void AM_View_PresetTagger::press(int category) {
    // This is the new state, not the present one. Switching a category off also clears its
    // subcategories, since none may stay selected under a category that isn't.
    const bool isSelected = !tags.isSelected(category, -1);
    tags.setSelected(isSelected, category, -1);
    for (int i = 0; !isSelected && i < tags.getNumSubCategories(category); ++i)
        tags.setSelected(false, category, i);
    // Flipping the lowest bit gives the partner: 4 and 5 lead to each other. Both may be off, but
    // a press never leaves both on.
    if (isSelected && isPairs)
        tags.setSelected(false, category ^ 1, -1); // the opposite
}

/// A category is selected as long as any of its subcategories is.
void AM_View_PresetTagger::pressSubCategory(int subCategory) {
    tags.setSelected(!tags.isSelected(openCategory, subCategory), openCategory, subCategory);
    bool isAnySelected = false;
    for (int i = 0; i < tags.getNumSubCategories(openCategory); ++i)
        isAnySelected |= tags.isSelected(openCategory, i);
    // Switching off the last subcategory therefore clears the category too, even if it had been
    // selected by itself before.
    tags.setSelected(isAnySelected, openCategory, -1);
}

// --- Drawing

AM_Rect AM_View_PresetTagger::getCellRect(int columnGroup, int index) const {
    const int numRows = std::max(rows, 1);
    // The plain layout fills downwards first: 23 tags in 10 rows take 3 columns, and index 13 is
    // column 1, row 3. The division is why numRows is kept at 1 or more.
    int column = index / numRows, row = index % numRows, numColumns = tags.getNumCategories() / numRows + 1;
    // Two columns in both cases. Pairs run across, so index 5 is column 1, row 2; with
    // subcategories, columnGroup 0 holds the categories and 1 the subcategories.
    if (hasSubCategories || isPairs) {
        column = hasSubCategories ? columnGroup : index % 2;
        row = hasSubCategories ? index : index / 2;
        numColumns = 2;
    }
    // Room for the arrow between the columns: a width of 220 with an arrow of 20 gives two columns
    // of 100, the second starting at 120.
    const float gap = hasSubCategories ? arrowWidth : 0;
    const float width = (bounds.width - gap) / static_cast<float>(numColumns);
    const float height = bounds.height / static_cast<float>(numRows);
    // Cells share their edges, whatever the scale.
    const auto snap = [](float position) { return std::floor(position * 20) * 0.05f; };
    // Positions and sizes are rounded down to steps of 0.05, so 10.37 becomes 10.35.
    return {snap(bounds.x + static_cast<float>(column) * width + (column > 0 ? gap : 0)),
            snap(bounds.y + static_cast<float>(row) * height), snap(width), snap(height)};
}

/// What the skin leaves open has another colour of the control, or one of the editor's own.
const AM_Colour* AM_View_PresetTagger::getCellColour(int slot) const {
    static constexpr const char* k_BuiltIn[] = {"grey", "black", "white"};
    if (const AM_Colour* const colour = getColour(slot))
        return colour;
    // The two selection slots must be redirected before the table is read, as it has only three
    // entries. An unset BackSelect takes the skin's Background, and failing that "grey".
    return slot == Colour_BackSelect   ? getCellColour(Colour_Background)
           : slot == Colour_TextSelect ? getCellColour(Colour_Text)
                                       : getViewMan()->findColour(k_BuiltIn[slot]);
}

void AM_View_PresetTagger::draw(AM_Context& context) {
    useFont(context);
    for (int i = 0; i < tags.getNumCategories(); ++i) {
        const AM_Rect cell = getCellRect(0, i);
        const bool isSelected = tags.isSelected(i, -1);
        // Drawing changes state here: if nothing is open, the first selected category is opened.
        // It happens before the arrow and the second column are drawn, so both appear in the same
        // pass.
        if (isSelected && openCategory < 0)
            openCategory = i;
        drawCell(context, cell, tags.getCategoryName(i), isSelected);
        if (!hasSubCategories || i != openCategory)
            continue;
        const float right = cell.x + cell.width;
        // A triangle that fills the gap left by getCellRect() and points from the open category to
        // its subcategories.
        const AM_Vec2 arrow[] = {
            {right, cell.y}, {right + arrowWidth, cell.y + cell.height / 2}, {right, cell.y + cell.height}};
        context.setPaintColour(getCellColour(Colour_Border));
        context.fillPolygon(arrow, static_cast<int>(std::size(arrow)));
    }
    for (int i = 0; hasSubCategories && i < tags.getNumSubCategories(openCategory); ++i)
        drawCell(context, getCellRect(1, i), tags.getSubCategoryName(openCategory, i),
                 tags.isSelected(openCategory, i));
}

void AM_View_PresetTagger::drawCell(AM_Context& context, const AM_Rect& cell, const char* name, bool isSelected) const {
    context.setPaintColour(getCellColour(isSelected ? Colour_BackSelect : Colour_Background));
    context.fillRect(cell);
    context.setPaintColour(getCellColour(Colour_Border));
    context.drawRect({cell.x + 0.5f, cell.y + 0.5f, cell.width - 1, cell.height - 1}, 1);
    context.setPaintColour(getCellColour(isSelected ? Colour_TextSelect : Colour_Text));
    context.renderText(name ? name : "", {cell.x, cell.y + verticalOffset, cell.width, cell.height}, alignment,
                       verticalAlignment);
}

void AM_View_PresetTagger::getProperties(PropertyRows& list) {
    AM_FontControl::getProperties(list);
    // The entries hold pointers to the members, so they may be used only as long as this control
    // exists.
    list.insert(list.end(), {{"ArrowWidth", &arrowWidth, 5, 40, 20, 1}, {"Rows", &rows, 5, 20, 10}});
}
