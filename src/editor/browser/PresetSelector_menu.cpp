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

enum Command {
    Command_Reveal = 3,
    Command_Convert = 4,
    Command_Mark = 100, // and the row of the table
    Command_MarkSelected = 200,
    Command_ToggleJunk = 300,
    Command_SelectAll = 400,
    Command_Deselect = 401,
};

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
constexpr int k_NumMarks = static_cast<int>(std::size(k_Marks));

constexpr int k_MaxColumns = 4;

} // namespace

bool AM_View_PresetSelector::showPresetMenu(AM_Point point, const PresetListItem* item) {
    if (item && !item->getFileObject())
        item = nullptr;
    menuPath = item ? item->getFileObject()->getPath() : AM_String();
    ControlMenu menu(*this, point);
    if (item) {
        const auto addMark = [&](int index) {
            if (item->isSelected())
                menu.add(k_Marks[index].labelForSelected, Command_MarkSelected + index);
            else
                menu.add(k_Marks[index].label, Command_Mark + index);
        };
        addMark(item->isFavourite() ? 0 : 1);
        addMark(item->isJunk() ? 2 : 3);
        menu.addSeparator();
    }
    if (getFirstItem()) {
        menu.add("select all", Command_SelectAll);
        menu.add("deselect", Command_Deselect);
        menu.addSeparator();
    }
    menu.add(showsJunk ? "hide Junk" : "show Junk", Command_ToggleJunk);
    if (item) {
        menu.addSeparator();
        menu.add("open folder", Command_Reveal);
        const bool isInstrument = !getListName() || listName == ModulePresetList::mainListName;
        if (isInstrument && getInterface().findParameter("PCore", "PForm"))
            menu.add("convert to " + getSaveFormatName(getInterface()), Command_Convert);
    }
    return menu.show();
}

void AM_View_PresetSelector::buildContextMenu(ControlMenu& menu) {
    menu.addSeparator();
    for (int count = 1; count <= k_MaxColumns; ++count)
        menu.addCheck(count == 1 ? "1 Column" : AM_STD::formatText("%d Cols", count), count, count == columns);
    AM_ViewControl::buildContextMenu(menu);
}

bool AM_View_PresetSelector::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!chosen || !item)
        return true;
    const int command = ControlMenu::getIndex(*item);
    const bool isOwn = ControlMenu::getKind(*item) == ControlMenu::own;
    if (isOwn && code == k_PlayMenu) {
        handleCommand(command);
        return true;
    }
    if (isOwn && code == k_EditMenu && command >= 1 && command <= k_MaxColumns) {
        columns = command;
        isGrid |= columns > 1;
        redraw();
        return true;
    }
    return PresetPane::handleMenuCommand(point, code, chosen, item);
}

/// Null when it has gone since the menu was opened.
PresetListItem* AM_View_PresetSelector::getMenuItem() const {
    PresetListItem* item = menuPath.isEmpty() ? nullptr : getInterface().getPresetItems(getListName());
    while (item && !(item->getFileObject() && item->getFileObject()->getPath() == menuPath))
        item = item->getNext(true);
    return item;
}

void AM_View_PresetSelector::handleCommand(int command) {
    PresetListItem* const item = getMenuItem();
    ModulePresetList* const list = getInterface().getModulePresetList(getListName());
    if (command >= Command_Mark && command < Command_Mark + k_NumMarks) {
        const auto& mark = k_Marks[command - Command_Mark];
        if (list && item)
            list->setTag(*item, mark.tag, mark.isSet);
    } else if (command >= Command_MarkSelected && command < Command_MarkSelected + k_NumMarks) {
        const auto& mark = k_Marks[command - Command_MarkSelected];
        if (list)
            list->setTagForSelected(mark.tag, mark.isSet);
    } else if (command == Command_ToggleJunk) {
        toggleJunk();
    } else if (command == Command_SelectAll || command == Command_Deselect) {
        if (PresetListItem* const first = getFirstItem())
            first->selectAll(command == Command_SelectAll, showsJunk);
    } else if (command == Command_Reveal) {
        if (item)
            getInterface().revealFile(*item->getFileObject());
    } else if (command == Command_Convert) {
        convert(item);
    }
    redraw();
}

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
    if (item && !item->isSelected())
        add(*item);
    else if (PresetListItem* const first = getInterface().getPresetItems(getListName()))
        first->forEach(add, true);
    else
        debugLog("ViewMan->getInterface()->getPresets( ModuleName ) is NULL");
    getInterface().convertPresets(std::move(files));
}
