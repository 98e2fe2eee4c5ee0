/*
 * Builds the context menu of the root control and ties its values to the fields of the edit skin.
 * Both ways lead to the same members: bindFields hands out their addresses, and the menu's actions
 * assign them when they are chosen. Choosing a clone mode also informs the view manager. Entries
 * that stand for keys do no work of their own but send the key as a message through pressKey.
 */
#include "editor/core/ControlMenu.h"
#include "editor/core/InspectorField.h"
#include "editor/core/RootView.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

namespace {

// The grid's field and its submenu share these limits, so both offer the same sizes.
constexpr int k_SmallestGrid = 8, k_LargestGrid = 32; // GUI units

/// Which parameters a clone gets. The index is the view manager's edit option.
const ValueNames k_CloneModes{"empty instance", "Param +1",  "Param +2",  "Param +3",  "Param +4",  "Param +5",
                              "Param +6",       "Param +7",  "Param +8",  "Param +9",  "Param +10", "Param +11",
                              "Param +12",      "Param +13", "Param +14", "Param +15", "Param +16", "next Module"};
const ValueNames k_OffOn{"off", "on"};

// A null key makes the separator, whatever the text says.
struct KeyItem {
    const char* text;
    const char* key; // as AM_Message_KeyText has it; null is a separator
    const char* shortcut;
};
constexpr KeyItem k_Keys[] = {
    {"Inspector", "i", "i"},        {"ColurLab", "c", "c"}, {"TreeView", "t", "t"}, {"Transform", "x", "x"},
    {"ShapeLab", "s", "s"},         {"-", nullptr, ""},     {"Undo", "@u", "@u"},   {"Redo", "@r", "@r"},
    {"Delete Selection", "\b", ""}, {"+", "+", "+"},        {"- ", "-", "-"}, // "-" is a separator
};

} // namespace

/// The fields of the edit skin for grid, transform and array.
void AM_RootView::bindFields() {
    // The table is gone after this method, but what its rows point to isn't: the values are
    // members of this control, and the names are constants of the file.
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
    // A field that the edit skin lacks, or that is a control of another type, is passed over;
    // dynamic_cast gives null for both.
    for (const auto& row : fields)
        if (auto* const field = dynamic_cast<InspectorField*>(getViewMan()->findControl(row.field)))
            field->bindValue(this, row.label, row.value, row.names, row.minimum, row.maximum);
}

void AM_RootView::buildContextMenu(ControlMenu& menu) {
    // Actions capture this reference by reference, which binds them to the view manager itself and
    // not to a local variable, so they can run after the menu is built.
    AM_ViewMan& viewMan = *getViewMan();
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addCheck("show Grid", showGrid, [this] { showGrid = !showGrid; });
    // The number returned goes to addCheck as its last argument and puts the entry into the
    // submenu.
    const int spacings = menu.addSubMenu("Grid Spacing");
    for (int size = k_SmallestGrid; size <= k_LargestGrid; ++size)
        menu.addCheck(
            AM_STD::formatText("%dpx", size), size == gridSize, [this, size] { gridSize = size; }, spacings);
    // Read once while the menu is built. The actions set the opposite of what the check marks
    // showed, whereas "show Grid" flips the value it finds when it is chosen.
    const bool hasHistory = viewMan.isConstructionHistoryOn(), isLive = viewMan.isLiveScale(),
               isFirst = viewMan.isFirstClick();
    menu.addCheck("Construction History", hasHistory,
                  [&viewMan, hasHistory] { viewMan.setConstructionHistory(!hasHistory); });
    menu.addCheck("Live Scale", isLive, [&viewMan, isLive] { viewMan.setLiveScale(!isLive); });
    menu.addCheck("First Click", isFirst, [&viewMan, isFirst] { viewMan.setFirstClick(!isFirst); });
    menu.addSeparator();
    const int cloning = menu.addSubMenu("Cloning");
    // The position in the list is the mode itself: 0 is "empty instance", 3 is "Param +3" and 17,
    // the last, is "next Module". Reordering the names would change what a mode means.
    for (int mode = 0; mode < k_CloneModes.getCount(); ++mode)
        menu.addCheck(
            k_CloneModes[static_cast<float>(mode)], mode == cloneMode,
            [this, mode] {
                cloneMode = mode;
                AM_STD::debugLog("cloning mode %s", k_CloneModes[static_cast<float>(mode)]);
                // Assigning the member alone isn't enough: the view manager is told as well, just
                // as after an edit of the field.
                getViewMan()->setGlobalEditOption(mode);
            },
            cloning);
    menu.addSeparator();
    const auto toggleEditMode = [&viewMan] { viewMan.setEditMode(!viewMan.isEditMode()); };
    if (viewMan.isEditMode()) {
        menu.add("save changes", [&viewMan] { viewMan.saveSetup(); });
        menu.addSeparator();
        menu.add("check out", toggleEditMode);
    } else
        menu.add("back to edit", toggleEditMode);
    menu.addSeparator();
    // The actions copy the key's pointer. It points to a string literal, so it outlasts the loop
    // and the menu.
    for (const KeyItem& item : k_Keys)
        if (item.key)
            menu.add(
                {.text = item.text, .shortcut = item.shortcut, .action = [this, key = item.key] { pressKey(key); }});
        else
            menu.addSeparator();
}

void AM_RootView::pressKey(const char* key) {
    if (std::string_view(key) == "i")
        AM_STD::debugLog("fake inspector i pressed");
    // Message data isn't const, hence the cast. Receivers must not write to it, since the keys are
    // string literals.
    sendMessage(0, AM_Message_KeyText, 0, const_cast<char*>(key));
}
