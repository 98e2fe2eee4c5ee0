// The menu of the presets: marks, selection, conversion.

#include "bridge/ViewInterface.h"
#include "editor/browser/PresetActions.h"
#include "editor/browser/PresetSelector.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "storage/ModulePresetList.h"

#include <string_view>

using AM_STD::debugLog;

namespace {

constexpr char k_Favourites[] = "Favourites", k_Junk[] = "Junk";

// showPresetMenu() picks entries by index: 0 and 2 take a mark away, 1 and 3 set it. Keep this
// order.
constexpr struct {
    const char* tag;
    bool isSet;
    const char* label;
    const char* labelForSelected;
} k_Marks[] = {
    {k_Favourites, false, "un-favourite", "un-favourite selected"},
    {k_Favourites, true, "make favourite", "make selected favourite"},
    {k_Junk, false, "un-junk", "un-junk selected"},
    {k_Junk, true, "mark as junk", "mark selected as Junk"},
};

constexpr int k_MaxColumns = 4;

} // namespace

// A preset without a file is treated like a click on empty space: marks, folder and conversion are
// left out, while selection and junk entries remain.
bool AM_View_PresetSelector::showPresetMenu(AM_Point point, const PresetListItem* item) {
    if (item && !item->getFileObject())
        item = nullptr;
    // The list can be read anew while the menu is open.
    const AM_String path = item ? item->getFileObject()->getPath() : AM_String();
    ControlMenu menu(*this, point);
    if (item) {
        const auto addMark = [&](int index) {
            const bool isSelected = item->isSelected();
            const auto& mark = k_Marks[index];
            // The action keeps copies of the mark, the path and whether the preset was selected
            // when the menu opened, but not the item pointer. On a click it looks up the list and
            // the item again, and does nothing if they are gone.
            menu.add(isSelected ? mark.labelForSelected : mark.label, [this, mark, isSelected, path] {
                ModulePresetList* const list = getInterface().getModulePresetList(getListName());
                if (list && isSelected)
                    list->setTagForSelected(mark.tag, mark.isSet);
                else if (PresetListItem* const marked = findItem(path); list && marked)
                    list->setTag(*marked, mark.tag, mark.isSet);
            });
        };
        // Offers the opposite of the present state: a favourite that isn't junk gets entries 0 and
        // 3, "un-favourite" and "mark as junk".
        addMark(item->isFavourite() ? 0 : 1);
        addMark(item->isJunk() ? 2 : 3);
        menu.addSeparator();
    }
    if (getFirstItem()) {
        const auto addSelect = [&](const char* text, bool selects) {
            menu.add(text, [this, selects] {
                // Both the first item and showsJunk are read at the click, not when the menu is
                // built.
                if (PresetListItem* const first = getFirstItem())
                    first->selectAll(selects, showsJunk);
            });
        };
        addSelect("select all", true);
        addSelect("deselect", false);
        menu.addSeparator();
    }
    menu.add(showsJunk ? "hide Junk" : "show Junk", [this] { toggleJunk(); });
    if (item) {
        menu.addSeparator();
        menu.add("open folder", [this, path] {
            if (const PresetListItem* const shown = findItem(path))
                getInterface().revealFile(*shown->getFileObject());
        });
        const bool isInstrument = !getListName() || listName == ModulePresetList::mainListName;
        if (isInstrument && getInterface().findParameter("PCore", "PForm"))
            menu.add("convert to " + getSaveFormatName(getInterface()), [this, path] { convert(findItem(path)); });
        // Set before the menu is shown, so that drawCell() frames this preset while it is open.
        // The close handler empties the path and redraws to remove the frame.
        menuPath = path;
        menu.whenClosed([this] {
            menuPath = {};
            redraw();
        });
        redraw();
    }
    return menu.show();
}

void AM_View_PresetSelector::buildContextMenu(ControlMenu& menu) {
    menu.addSeparator();
    for (int count = 1; count <= k_MaxColumns; ++count)
        menu.addCheck(count == 1 ? "1 Column" : AM_STD::formatText("%d Cols", count), count == columns, [this, count] {
            columns = count;
            // This only switches the grid on. Going from 3 columns back to 1 leaves isGrid true,
            // so drawing still goes through drawGrid().
            isGrid |= columns > 1;
        });
    AM_ViewControl::buildContextMenu(menu);
}

/// Null when there is none any more.
PresetListItem* AM_View_PresetSelector::findItem(const AM_String& path) const {
    // Starts at the head of the whole list and steps with getNext(true) whatever showsJunk says,
    // so a preset that is hidden at the moment is found too. Items without a file are passed over;
    // a result that isn't null therefore has a file object, which callers rely on.
    PresetListItem* item = getInterface().getPresetItems(getListName());
    while (item && !(item->getFileObject() && item->getFileObject()->getPath() == path))
        item = item->getNext(true);
    return item;
}

// The flag is shared by all selectors, so each one under the root control is redrawn, not just
// this one. Their next draw also pulls back a scroll position that is too high for a shortened
// list.
void AM_View_PresetSelector::toggleJunk() {
    showsJunk = !showsJunk;
    std::vector<AM_ViewControl*> lists;
    getViewMan()->getRootControl()->collectControlsOfType(typeInfo.typeName, lists);
    for (AM_ViewControl* const list : lists)
        list->redraw();
}

// --- Saving presets again in the present format

/// Converts one preset that isn't selected, or all that are.
void AM_View_PresetSelector::convert(PresetListItem* item) {
    std::vector<AM_String> files;
    const auto add = [&](const PresetListItem& preset) { files.push_back(preset.getFileObject()->getPath()); };
    // A selected preset stands for the whole selection, as with the marks in the menu.
    if (item && !item->isSelected())
        add(*item);
    else if (PresetListItem* const first = getInterface().getPresetItems(getListName()))
        first->forEach(add, true);
    else
        debugLog("ViewMan->getInterface()->getPresets( ModuleName ) is NULL");
    // The paths are collected completely before this call, so the walk through the items is over
    // when conversion begins.
    getInterface().convertPresets(std::move(files));
}
