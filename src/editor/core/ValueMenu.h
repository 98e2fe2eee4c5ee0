#pragma once

#include "editor/graphics/GuiObject.h"

#include <string>
#include <string_view>
#include <vector>

/// One value of a parameter and its name.
struct AM_ValueMenuEntry {
    int value = 0; // below 0: a heading, no value
    std::string name;
};

/// Names for the whole values of a parameter, found by its own name.
class AM_ValueMenu : public AM_GuiObject {
public:
    explicit AM_ValueMenu(const char* name, std::vector<AM_ValueMenuEntry> newEntries = {})
        : AM_GuiObject(nullptr), entries(std::move(newEntries)) {
        setName(name);
    }
    std::vector<AM_ValueMenuEntry> entries;
};

/// The menus that findValueMenu knows: this one, its children and siblings. It stays the caller's.
void setValueMenus(AM_ValueMenu* root);
const AM_ValueMenu* findValueMenu(std::string_view name);

/// The entry that the typed text abbreviates best. This and the following answer null when there is none.
const AM_ValueMenuEntry* findMenuEntryByName(const AM_ValueMenu& menu, const char* text);
/// The neighbours of a value, headings left out.
const AM_ValueMenuEntry* getNextMenuEntry(const AM_ValueMenu& menu, int value);
const AM_ValueMenuEntry* getPreviousMenuEntry(const AM_ValueMenu& menu, int value);
