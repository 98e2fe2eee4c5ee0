/*
 * Shows a list of presets, as one column that scrolls by rows or as a grid that scrolls by
 * columns, and lets them be selected, loaded and dragged away. The presets form a linked list, and
 * rows, scroll positions and clicks are indices into it, counted from getFirstItem with the same
 * setting for junk. A press goes from itemAtPoint through select and load to a drag. Loading may
 * read the list anew, so no item may be used after it. A preset bar tied to the pane by showListOf
 * is told the name of what was loaded.
 */
#include "editor/browser/PresetSelector.h"

#include "bridge/ViewInterface.h"
#include "editor/browser/PresetActions.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "platform/DragDrop.h"
#include "platform/Input.h"
#include "storage/ModulePresetList.h"

#include <algorithm>
#include <cmath>

using AM_STD::debugLog;

// The first six must stay in the order of PresetPane's colour slots, which the base class reads by
// index. The same holds for the first graphic, its background.
static constexpr const char* k_Colours[] = {"PresetSelectorBackground",
                                            "Text",
                                            "HiliteBack",
                                            "HiliteText",
                                            "ScrollBorder",
                                            "ScrollBar",
                                            "FavText",
                                            "FavHiliteText",
                                            "FavBack",
                                            "FavHiliteBack",
                                            "JunkText",
                                            "JunkHiliteText",
                                            "JunkBack",
                                            "JunkHiliteBack"};
static constexpr const char* k_Graphics[] = {"PresetSelectorBackground", "FavIcon", "JunkIcon"};

const AM_ControlTypeInfo AM_View_PresetSelector::typeInfo = {"PresetSelector", 400, 400, 0,
                                                             createControlOf<AM_View_PresetSelector>};

AM_View_PresetSelector::AM_View_PresetSelector(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : PresetPane(viewMan, bounds, "PresetSelector", k_Colours, k_Graphics) {}

void AM_View_PresetSelector::connectParameterPort(int port, const AM_ParamInfo* parameter) {
    if (port == 0 && parameter && parameter->type == AM_Param_Text) {
        listName = parameter->name;
        getInterface().getPatchLocation(parameter->name, AM_Presets_Module);
    }
    PresetPane::connectParameterPort(port, parameter);
}

bool AM_View_PresetSelector::showListOf(std::string_view name, AM_ViewControl* bar) {
    // Compared before the new bar is stored. The same bar keeps its scroll position, another
    // starts at the top, and with a null bar the result is false.
    const bool wasShown = bar && presetBar.get() == bar;
    presetBar = bar;
    scrollPosition = wasShown ? scrollPosition : 0;
    setListName(name);
    showCurrentPreset();
    return wasShown;
}

/// Closing the browser ends what a preset bar has made of it. Otherwise nothing would lead back to the instrument's own
/// presets.
void AM_View_PresetSelector::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    // Only the change from visible to hidden counts, so the state is taken before and after the
    // base class has done its work.
    const bool wasVisible = isVisible();
    PresetPane::changeVisibility(shows, layers, withSiblings);
    if (wasVisible && !isVisible() && presetBar)
        pointBrowserAt(*getViewMan(), {}, nullptr);
}

void AM_View_PresetSelector::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    switch (message) {
    case AM_Message_PresetListChanged:
        debugLog("AM_Message_PresetListChanged");
        // A position in the old list means nothing in the new one. The rest is the same as for a
        // changed preset.
        scrollPosition = 0;
        [[fallthrough]];
    case AM_Message_PresetChanged: {
        debugLog("AM_Message_PresetChanged");
        const auto* const module = static_cast<const char*>(data);
        // The instrument's list has a null name, so its proper name stands in for the comparison
        // of kinds.
        const char* const shown = getListName() ? getListName() : ModulePresetList::mainListName;
        // A message without a name concerns whichever list is shown. Otherwise the kinds are
        // compared, so a pane for another module of the same kind follows too.
        if (!module || AM_View_Interface::getModuleKind(module) == AM_View_Interface::getModuleKind(shown))
            showCurrentPreset();
        redraw();
        return;
    }
    case AM_Message_AskShowJunk:
        *static_cast<bool*>(data) = showsJunk;
        break;
    }
    PresetPane::receiveMessage(sender, message, value, data);
}

// --- The list

PresetListItem* AM_View_PresetSelector::getFirstItem() const {
    PresetListItem* const first = getInterface().getPresetItems(getListName());
    // Only the first item needs this test, as getNext passes over junk by itself. If there is
    // nothing but junk and it is hidden, the result is null.
    return first && first->isJunk() && !showsJunk ? first->getNext(false) : first;
}

// Gives null for a negative index and for one past the end, which stepColumn relies on at both
// edges.
PresetListItem* AM_View_PresetSelector::getItem(int index) const {
    PresetListItem* item = index < 0 ? nullptr : getFirstItem();
    while (item && index-- > 0)
        item = item->getNext(showsJunk);
    return item;
}

int AM_View_PresetSelector::countItems() const {
    const PresetListItem* const first = getFirstItem();
    return first ? first->count(showsJunk) : 0;
}

/// As many as are at least as wide as high.
int AM_View_PresetSelector::getNumColumns() const {
    const float possible = std::min(bounds.width / k_RowHeight, 1000.f);
    // However narrow the pane, one column remains. With 4 wanted, a width of 40 allows 40 / 16 =
    // 2.5 and so gives 2.
    return std::clamp(columns, 1, possible > 1 ? static_cast<int>(possible) : 1);
}

/// The last row gives way to the scroll bar when there are more presets than cells.
int AM_View_PresetSelector::getRowsPerColumn() const {
    const int rows = getNumFittingRows();
    // With 10 rows in 2 columns, 20 presets fit; 21 leave 9 rows and the bar. The result is never
    // below 1, because callers divide by it.
    return std::max(rows * getNumColumns() < countItems() ? rows - 1 : rows, 1);
}

PresetListItem* AM_View_PresetSelector::itemAtPoint(AM_Point point) const {
    if (!bounds.contains(point))
        return nullptr;
    const int row = static_cast<int>((point.y - bounds.y) / k_RowHeight);
    if (!isGrid) {
        const bool scrolls = getNumFittingRows() < countItems();
        // The strip of the scroll bar belongs to no preset, and it exists only when there are more
        // presets than rows.
        return scrolls && point.x >= bounds.x + getRowWidth(true) ? nullptr : getItem(scrollPosition + row);
    }
    const int rows = getRowsPerColumn();
    // The grid is filled column by column. In a pane 200 wide with 4 columns, x = 150 is column 3;
    // scrolled by 2, with 9 rows, its row 4 is preset (3 + 2) * 9 + 4 = 49.
    const float column = (point.x - bounds.x) * static_cast<float>(getNumColumns()) / bounds.width;
    return row < rows ? getItem((static_cast<int>(column) + scrollPosition) * rows + row) : nullptr;
}

// One walk finds the index and, if asked to, leaves the current preset as the only one selected
// among those shown. The result is -1 when there is no current preset or when it is hidden junk.
int AM_View_PresetSelector::findCurrentPreset(bool select) const {
    PresetListItem* const current = getInterface().getCurrentPreset(getListName());
    int found = -1, index = 0;
    for (PresetListItem* item = getFirstItem(); item; item = item->getNext(showsJunk), ++index) {
        if (item == current)
            found = index;
        if (select)
            item->setSelected(item == current);
    }
    return found;
}

/// Selects it and scrolls to it.
void AM_View_PresetSelector::showCurrentPreset() {
    if (!isDrawn)
        return;
    const int index = findCurrentPreset(true);
    // The scroll position stays, but the walk has already cleared the selection.
    if (index < 0) {
        debugLog("setFoundToCorrectNumber == NULL %s %d", __FILE__, __LINE__);
        return;
    }
    if (!isGrid) {
        const int rows = getNumFittingRows();
        // A preset in view leaves the list where it is; another is put in the middle. Index 50
        // with 20 rows scrolls to 40.
        if (index < scrollPosition || index >= scrollPosition + rows)
            scrollPosition = std::max(index - rows / 2, 0);
        return;
    }
    const int column = index / getRowsPerColumn();
    // Scrolls no further than needed. With column 5 and 4 columns in view, the position may be 2
    // to 5, so 0 becomes 2 and 7 becomes 5.
    scrollPosition = std::clamp(scrollPosition, std::max(column - getNumColumns() + 1, 0), column);
}

// --- The mouse

bool AM_View_PresetSelector::mouseDown(AM_Point point, int modifiers) {
    thumbDragging = false;
    // The bar comes first, so that a press on it never selects a preset. The result is true only
    // while the thumb is held; a press beside it turns a page.
    if (unitsPerStep > 0 && trackRect.contains(point)) {
        if (!grabThumb(point))
            pressScrollBar(point);
        return thumbDragging;
    }
    PresetListItem* const item = itemAtPoint(point);
    if (modifiers & platform::ModifierSecondary)
        return showPresetMenu(point, item);
    if (!item)
        return false;
    // Both answers are taken before load, after which the item may be gone. An Alt press that has
    // just deselected the preset starts no drag.
    const bool isLoaded = select(*item, modifiers), isDragged = item->isSelected();
    redraw();
    if (isLoaded)
        load(*item); // the list may have been read anew afterwards
    // The paths are gathered by a new walk through the list, so this also works when loading has
    // read it anew.
    if (const std::string paths = isDragged ? getDragData() : ""; !paths.empty())
        getViewMan()->startDrag(this, AM_DragDropType_PresetFile, paths);
    return false;
}

/// A page on or back, or a column.
void AM_View_PresetSelector::pressScrollBar(AM_Point point) {
    const bool isBefore = isGrid ? point.x < thumbRect.x : point.y < thumbRect.y;
    // The grid moves by a single column, the list by as many rows as fit.
    const int page = isGrid ? 1 : std::max(getNumFittingRows(), 1);
    scrollPosition = std::max(scrollPosition + (isBefore ? -page : page), 0);
    redraw();
}

// Tells whether the preset is to be loaded, which Alt and Shift never ask for. The clicked one
// must belong to the list as it is now shown, since the walk up to it doesn't test for the end.
bool AM_View_PresetSelector::select(PresetListItem& clicked, int modifiers) {
    PresetListItem* const first = getFirstItem();
    if (modifiers & platform::ModifierAlt) {
        clicked.setSelected(!clicked.isSelected());
        return false;
    }
    if (!(modifiers & platform::ModifierShift)) {
        // The function does nothing; only the number of selected presets is wanted. A press on the
        // sole selected one loads it again, while a press on one of several keeps them together.
        const int count = first->forEach([](PresetListItem&) {}, true);
        if (clicked.isSelected())
            return count == 1; // several may be about to be dragged
        first->selectAll(false, true);
        clicked.setSelected(true);
        return true;
    }
    // From the first selected one on up to this one, or back from the next one.
    bool isInside = false;
    // With 2 selected and a press on 6, the walk selects 2 to 5, and 6 follows at the end.
    for (PresetListItem* item = first; item != &clicked; item = item->getNext(showsJunk)) {
        isInside |= item->isSelected();
        item->setSelected(isInside);
    }
    // With only 8 selected and a press on 4, the end is 8 and 5 to 7 are filled in. If nothing
    // further down is selected, just the clicked one is added.
    PresetListItem* end = isInside ? nullptr : clicked.getNext(showsJunk);
    while (end && !end->isSelected())
        end = end->getNext(showsJunk);
    if (end)
        for (PresetListItem* item = clicked.getNext(showsJunk); item != end; item = item->getNext(showsJunk))
            item->setSelected(true);
    clicked.setSelected(true);
    return false;
}

void AM_View_PresetSelector::load(PresetListItem& item) {
    // Taken beforehand, because the item may no longer exist once loadPreset has run.
    const AM_ParameterValue name(item.getName());
    if (!loadPreset(*this, item, getListName())) {
        getInterface().reloadCurrentFolder(getListName()); // the file may have gone
    } else if (presetBar)
        presetBar->setPortValue(0, name);
}

/// Loads the preset above or below as a click on it would.
void AM_View_PresetSelector::step(bool forward) {
    AM_View_Interface& viewInterface = getInterface();
    getViewMan()->addPresetUndo(); // one step for preset and ports
    // At the end of the list nothing was loaded, so the ports keep their values.
    if (!(forward ? viewInterface.goNextPreset(getListName()) : viewInterface.stepPreset(getListName())))
        return;
    // The interface picks the neighbour itself, so its name is known only now. This pane's port
    // and that of the bar both get it.
    const AM_ParameterValue name(viewInterface.getPresetDisplayName(getListName()));
    setPortValue(0, name);
    if (presetBar)
        presetBar->setPortValue(0, name);
}

void AM_View_PresetSelector::mouseDrag(AM_Point point) {
    // The last position is the number of columns needed, rounded up, less those in view: 50
    // presets in 9 rows need (50 + 8) / 9 = 6, so 4 columns scroll up to 2. A negative result is
    // harmless, as dragThumb takes it for no way forward.
    if (isGrid)
        dragThumb(dragStart.x, point.x, (countItems() + getRowsPerColumn() - 1) / getRowsPerColumn() - getNumColumns());
    else
        dragThumb(dragStart.y, point.y, countItems() - getNumFittingRows());
}

// Only double clicks on the scroll bar reach the base class; those on presets end here.
void AM_View_PresetSelector::mouseDoubleClick(AM_Point point, int modifiers) {
    if (unitsPerStep > 0 && trackRect.contains(point))
        PresetPane::mouseDoubleClick(point, modifiers);
}

void AM_View_PresetSelector::mouseWheel(int steps, int) {
    // The two directions are opposite: positive steps lead back up the list but onwards through
    // the columns.
    scrollPosition = std::max(scrollPosition + (isGrid ? steps : -steps), 0);
    redraw();
}

// --- Dragging presets away

std::string AM_View_PresetSelector::getDragData() {
    std::string paths;
    // Presets without a file are left out, and a selection of nothing else gives an empty text, so
    // that mouseDown starts no drag.
    for (PresetListItem* item = getFirstItem(); item; item = item->getNext(showsJunk))
        if (item->isSelected() && item->getFileObject())
            paths.append(paths.empty() ? "" : "\n").append(toDiskPath(item->getFileObject()->getPath()));
    if (!paths.empty())
        paths += '\0';
    return paths;
}

void AM_View_PresetSelector::mouseDragDropFinished(float distance) {
    static constexpr float k_Click = 5; // pixels: less is no drag
    debugLog("AM_View_PresetSelector::mouseDragDropFinished( %d )", distance > k_Click);
    // A plain press on a preset also starts a drag, and it ends here with a short distance.
    // Reading the folder again is kept for real drags.
    if (distance > k_Click)
        getInterface().reloadCurrentFolder(getListName()); // files may have moved
    redraw();
}

// --- Keys

bool AM_View_PresetSelector::setValueFromText(int keyCode, int) {
    // The result tells whether the key was used. In a single column, left and right are not,
    // because stepColumn returns false.
    switch (keyCode) {
    case AM_Key_Up:
    case AM_Key_Down:
        step(keyCode == AM_Key_Down);
        break;
    case AM_Key_Left:
    case AM_Key_Right:
        return stepColumn(keyCode == AM_Key_Right);
    default:
        return false;
    }
    redraw();
    return true;
}

/// Loads the preset beside the current one. At the right edge the columns scroll.
bool AM_View_PresetSelector::stepColumn(bool forward) {
    if (getNumColumns() < 2)
        return false;
    const int current = findCurrentPreset(false), rows = getRowsPerColumn();
    // Without a current preset there is nothing to step from, yet the key counts as used.
    if (current < 0)
        return true;
    // One column is as many presets as there are rows: with 9 rows, 20 leads to 29 or 11. To the
    // left of the first column there is no target, and nothing happens.
    if (PresetListItem* const target = getItem(current + (forward ? rows : -rows)))
        load(*target);
    else if (forward) {
        ++scrollPosition;
        redraw();
    }
    return true;
}

// --- The skin

void AM_View_PresetSelector::getProperties(PropertyRows& rows) {
    PresetPane::getProperties(rows);
    rows.push_back({"Columns", &columns, 1, 4, 1, 1, nullptr, {.id = 1}});
}

bool AM_View_PresetSelector::setProperty(std::string_view name, int id, std::string_view value) {
    const bool isKnown = PresetPane::setProperty(name, id, value);
    // Must follow the base class, which stores the number of columns. Once more than one has been
    // set, the pane stays a grid even if the number goes back to 1.
    isGrid |= columns > 1;
    return isKnown;
}
