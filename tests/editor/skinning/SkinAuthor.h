#pragma once

#include "editor/core/MenuView.h"
#include "editor/core/MessageBox.h"
#include "editor/core/Overlay.h"
#include "support/EditorFixture.h"

#include <algorithm>

/// An author of skins at work: the editor is open with its own panes, the skin in edit mode.
class SkinAuthor : public EditorFixture {
public:
    explicit SkinAuthor(std::string_view skin = {}) : EditorFixture(skin) { openForAuthors(); }

    const PopupMenu& menu() {
        auto* const view = dynamic_cast<MenuView*>(viewMan().getOverlays().getMenu());
        if (!view)
            throw std::runtime_error("no menu is open");
        return view->getMenu();
    }
    /// The number of the entry "Colours/Border/red" of the open menu, or -1.
    int findEntry(std::string_view path) {
        const PopupMenu& open = menu();
        int parent = 0, found = -1;
        while (!path.empty()) {
            const std::string_view name = path.substr(0, path.find('/'));
            path.remove_prefix(std::min(name.size() + 1, path.size()));
            const auto entry = std::find_if(open.items.begin() + 1, open.items.end(), [&](const AM_MenuItem& item) {
                return item.menu == parent && item.text == name;
            });
            if (entry == open.items.end())
                return -1;
            found = static_cast<int>(entry - open.items.begin());
            parent = entry->command;
        }
        return found;
    }
    /// Chooses it from the menu that is open.
    void choose(std::string_view path) {
        const int entry = findEntry(path);
        if (entry < 0)
            throw std::runtime_error("no such entry: " + std::string(path));
        dynamic_cast<MenuView&>(*viewMan().getOverlays().getMenu()).choose(entry);
        viewMan().getOverlays().closeMenu();
        tick();
    }
    /// Chooses it from the menu of the control there.
    void choose(AM_Point point, std::string_view path) {
        click(point, platform::ModifierSecondary);
        choose(path);
    }
    void choose(std::string_view name, std::string_view path) { choose(on(name), path); }

    /// The message that is shown, "title: text", and closes it.
    std::string takeMessage() {
        tick(2);
        AM_View_IModalMessageBox* const box = viewMan().getCurrentMessageBox();
        const std::string text = box ? box->getTitle() + ": " + box->getMessage() : "";
        if (box)
            box->dismiss();
        tick(2);
        return text;
    }
    void chooseSkin(std::string_view name) {
        const auto& skins = viewMan().getScripts();
        viewMan().scheduleThemeLoad(static_cast<int>(
            std::find_if(skins.begin(), skins.end(), [&](auto& each) { return each.name == name; }) - skins.begin()));
        tick(2);
    }
    AM_ViewControl* selected() { return viewMan().getSelectedControl(); }
};
