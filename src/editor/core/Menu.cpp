/*
 * Fills a popup's one flat list, in which an item's `menu` tells the menus apart.
 */
#include "editor/core/Menu.h"

void PopupMenu::addItem(AM_MenuItem item) {
    if (item.text == "-")
        item.flags |= AM_MenuItem_Separator;
    if (item.isSeparator()) {
        const AM_MenuItem* last = nullptr; // of the same menu
        // Begins at 1: the entry at 0 also has menu 0 and would count as something before the
        // separator.
        for (size_t i = 1; i < items.size(); i++)
            if (items[i].menu == item.menu)
                last = &items[i];
        if (!last || last->isSeparator())
            return;
    }
    items.push_back(std::move(item));
}

int PopupMenu::addSubMenu(std::string_view text, int menu) {
    addItem({std::string(text), AM_MenuItem_SubMenu, menu, ++subMenuCount});
    return subMenuCount;
}
