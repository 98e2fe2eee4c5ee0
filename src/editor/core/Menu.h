#pragma once

#include "editor/core/Overlay.h"
#include "editor/graphics/ControlRef.h"

#include <cstdint>
#include <string>
#include <vector>

class AM_ViewControl;
class AM_ViewMan;

enum AM_MenuItemFlag : uint32_t {
    AM_MenuItem_SubMenu = 0x10000,
    AM_MenuItem_Checkable = 0x20000,
    AM_MenuItem_Checked = 0x60000, // checkable and checked: test it with isChecked
    AM_MenuItem_Separator = 0x80000,
    AM_MenuItem_CopiedText = 0x100000,     // every text is copied, so this asks for nothing more
    AM_MenuItem_WholeSelection = 0x200000, // the command is for every selected control
};

/// One entry of a popup menu.
struct AM_MenuItem {
    std::string text;
    uint32_t flags = 0;   // AM_MenuItemFlag
    int menu = 0;         // the menu it stands in; the main menu is 0
    int command = 0;      // of a sub-menu: that menu's number
    void* data = nullptr; // given back with the command
    std::string shortcut;

    bool isChecked() const { return (flags & AM_MenuItem_Checked) == AM_MenuItem_Checked; }
};

/// A menu while it is built and shown, and whom its choice belongs to.
struct PopupMenu {
    ControlRef<AM_ViewControl> owner;
    AM_Point point = {};            // where the owner was pressed
    int code = 0;                   // the number given to beginMenu: the owner's own mark
    std::vector<AM_MenuItem> items; // entry 0 is the main menu itself
    int subMenuCount = 0;

    int addItem(int menu, int command, std::string text, std::string shortcut, uint32_t flags, void* data);
    int addSubMenu(int menu, std::string text, std::string shortcut);
};
