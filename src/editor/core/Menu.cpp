#include "editor/core/Menu.h"

int PopupMenu::addItem(AM_MenuItem item) {
    if (item.text == "-")
        item.flags |= AM_MenuItem_Separator;
    if (item.isSeparator()) {
        const AM_MenuItem* last = nullptr; // of the same menu
        for (size_t i = 1; i < items.size(); i++)
            if (items[i].menu == item.menu)
                last = &items[i];
        if (!last || last->isSeparator())
            return 0;
    }
    items.push_back(std::move(item));
    return static_cast<int>(items.size()) - 1;
}
