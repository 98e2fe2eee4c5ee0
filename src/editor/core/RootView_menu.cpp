#include "editor/core/ControlMenu.h"
#include "editor/core/InspectorField.h"
#include "editor/core/RootView.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

namespace {

constexpr int k_SmallestGrid = 8, k_LargestGrid = 32; // GUI units

/// Which parameters a clone gets. The index is the view manager's edit option.
const ValueNames k_CloneModes{"empty instance", "Param +1",  "Param +2",  "Param +3",  "Param +4",  "Param +5",
                              "Param +6",       "Param +7",  "Param +8",  "Param +9",  "Param +10", "Param +11",
                              "Param +12",      "Param +13", "Param +14", "Param +15", "Param +16", "next Module"};
const ValueNames k_OffOn{"off", "on"};

enum RootCommand {
    Root_ShowGrid = 1,
    Root_GridSize,
    Root_Save,
    Root_Reload,
    Root_EditMode,
    Root_CloneMode,
    Root_History,
    Root_LiveScale,
    Root_FirstClick,
    Root_Key
};

struct KeyItem {
    const char* text;
    const char* key; // as AM_Message_KeyText has it; null is a separator
    const char* shortcut;
};
constexpr KeyItem k_Keys[] = {
    {"Inspector", "i", "i"},
    {"ColurLab", "c", "c"},
    {"TreeView", "t", "t"},
    {"Transform", "x", "x"},
    {"ShapeLab", "s", "s"},
    {"Layers", "l", "l"},
    {"Layer", "L", "L"},
    {"-", nullptr, ""},
    {"Undo", "@u", "@u"},
    {"Redo", "@r", "@r"},
    {"Delete Selection", "\b", ""},
    {"+", "+", "+"},
    {"- ", "-", "-"}, // without the blank it would be a
                      // separator
};

} // namespace

/// The fields of the edit skin for grid, transform and array.
void AM_RootView::bindFields() {
    const struct {
        const char* field;
        const char* label;
        int* value;
        const ValueNames* names;
        int minimum, maximum;
    } fields[] = {
        {"*i*GridMenu", "Grid px", &gridSize, nullptr, k_SmallestGrid, k_LargestGrid},
        {"*i*GridSwitch", "show Grid", &showGrid, &k_OffOn, 0, 1},
        {"*i*TF_x", "", &transformX, nullptr, -100, 100},
        {"*i*TF_y", "", &transformY, nullptr, -100, 100},
        {"*i*TF_w", "", &transformWidth, nullptr, 25, 400},
        {"*i*TF_h", "", &transformHeight, nullptr, 25, 400},
        {"*i*CloneMode", "", &cloneMode, &k_CloneModes, 0, k_CloneModes.getMaximum()},
        {"*i*CloneArray", "", &cloneArrayCount, nullptr, 2, 16},
    };
    for (const auto& row : fields)
        if (auto* const field = dynamic_cast<InspectorField*>(getViewMan()->findControl(row.field)))
            field->bindValue(this, row.label, row.value, row.names, row.minimum, row.maximum);
}

void AM_RootView::buildContextMenu(ControlMenu& menu) {
    AM_ViewMan& viewMan = *getViewMan();
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addCheck("show Grid", Root_ShowGrid, showGrid);
    const int spacings = menu.addSubMenu("Grid Spacing");
    static int choices[k_LargestGrid - k_SmallestGrid + 1];
    for (int size = k_SmallestGrid; size <= k_LargestGrid; ++size) {
        choices[size - k_SmallestGrid] = size;
        menu.addCheck(AM_STD::formatText("%dpx", size), Root_GridSize, size == gridSize, spacings, ControlMenu::own,
                      &choices[size - k_SmallestGrid]);
    }
    menu.addCheck("Construction History", Root_History, viewMan.isConstructionHistoryOn());
    menu.addCheck("Live Scale", Root_LiveScale, viewMan.isLiveScale());
    menu.addCheck("First Click", Root_FirstClick, viewMan.isFirstClick());
    menu.addSeparator();
    const int cloning = menu.addSubMenu("Cloning");
    for (int mode = 0; mode < k_CloneModes.getCount(); ++mode) {
        const std::string& name = k_CloneModes[static_cast<float>(mode)];
        menu.addCheck(name, Root_CloneMode, mode == cloneMode, cloning, ControlMenu::own,
                      const_cast<std::string*>(&name));
    }
    menu.addSeparator();
    if (viewMan.isEditMode()) {
        menu.add("save changes", Root_Save);
        menu.addSeparator();
        menu.add("check out", Root_EditMode);
    } else
        menu.add("back to edit", Root_EditMode);
    menu.addSeparator();
    for (const KeyItem& item : k_Keys)
        if (item.key)
            menu.add({.text = item.text,
                      .command = ControlMenu::own | Root_Key << 16,
                      .data = const_cast<char*>(item.key),
                      .shortcut = item.shortcut});
        else
            menu.addSeparator();
}

bool AM_RootView::handleMenuCommand(AM_Point point, int code, int chosen, const AM_MenuItem* item) {
    if (!item || code != k_EditMenu || ControlMenu::getKind(*item) != ControlMenu::own)
        return AM_ViewControl::handleMenuCommand(point, code, chosen, item);
    AM_ViewMan& viewMan = *getViewMan();
    switch (ControlMenu::getIndex(*item)) {
    case Root_ShowGrid:
        showGrid = !showGrid;
        redraw();
        break;
    case Root_GridSize:
        gridSize = *static_cast<const int*>(item->data);
        if (showGrid)
            redraw();
        break;
    case Root_Save:
        viewMan.saveSetup();
        break;
    case Root_Reload: {
        const std::string path = viewMan.getSkinName();
        viewMan.clearSetup(); // this object is gone
        viewMan.loadSetupFile(path, true);
        return true;
    }
    case Root_EditMode:
        viewMan.setEditMode(!viewMan.isEditMode());
        break;
    case Root_CloneMode:
        cloneMode = k_CloneModes.find(*static_cast<const std::string*>(item->data)).value_or(0);
        AM_STD::debugLog("cloning mode %s", k_CloneModes[static_cast<float>(cloneMode)]);
        viewMan.setGlobalEditOption(cloneMode);
        redraw();
        break;
    case Root_History:
        viewMan.setConstructionHistory(!viewMan.isConstructionHistoryOn());
        break;
    case Root_LiveScale:
        viewMan.setLiveScale(!viewMan.isLiveScale());
        break;
    case Root_FirstClick:
        viewMan.setFirstClick(!viewMan.isFirstClick());
        break;
    case Root_Key: {
        char* const key = static_cast<char*>(item->data);
        if (std::string_view(key) == "i")
            AM_STD::debugLog("fake inspector i pressed");
        sendMessage(0, AM_Message_KeyText, 0, key);
        break;
    }
    }
    return true;
}
