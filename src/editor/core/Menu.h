#pragma once

#include "editor/graphics/ControlRef.h"
#include "editor/graphics/Rect.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class AM_ViewControl;

enum AM_MenuItemFlag : unsigned {
    AM_MenuItem_SubMenu = 0x10000,
    AM_MenuItem_Checkable = 0x20000,
    AM_MenuItem_Checked = 0x60000, // and checkable
    AM_MenuItem_Separator = 0x80000,
    AM_MenuItem_CopiedText = 0x100000, // every text is copied, so this asks for nothing more
    AM_MenuItem_Heading = 0x200000,    // says what follows
};

/// One entry of a popup menu.
struct AM_MenuItem {
    std::string text;
    unsigned flags = 0; // AM_MenuItemFlag
    int menu = 0;       // the menu it stands in; the main menu is 0
    int command = 0;    // of a sub-menu: that menu's number
    std::string shortcut = {};
    std::function<void()> action = {};

    bool isSubMenu() const { return flags & AM_MenuItem_SubMenu; }
    bool isSeparator() const { return flags & AM_MenuItem_Separator; }
    bool isHeading() const { return flags & AM_MenuItem_Heading; }
    bool canBeChosen() const { return !isSeparator() && !isHeading(); }
    bool isChecked() const { return (flags & AM_MenuItem_Checked) == AM_MenuItem_Checked; }
};

/// A menu, and whom its choice belongs to.
struct PopupMenu {
    ControlRef<AM_ViewControl> owner;
    AM_Point point = {}; // where the owner was pressed
    int code = 0;        // the owner's own mark: k_EditMenu, k_PlayMenu
    std::vector<AM_MenuItem> items = {
        {.text = "MainMenu", .flags = AM_MenuItem_SubMenu}}; // the first is the menu itself
    int subMenuCount = 0;
    bool needsClick = false; // the press that opens it may be meant as a drag: its release chooses nothing
    std::function<void()> closed = {}; // called once, before the choice, while the owner lives

    void addItem(AM_MenuItem item); // no separator at a menu's start or after another one
    int addSubMenu(std::string_view text, int menu);
};
