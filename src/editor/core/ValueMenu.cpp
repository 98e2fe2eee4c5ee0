/*
 * Keeps a pointer to the root of the value menus and looks up entries, by typed text or by
 * stepping from a value to its neighbour. Until setValueMenus has been given a root, findValueMenu
 * answers null. The root isn't owned, so it has to live as long as it is set.
 */
#include "editor/core/ValueMenu.h"

#include "foundation/Text.h"

#include <algorithm>

static AM_ValueMenu* valueMenus = nullptr;

void setValueMenus(AM_ValueMenu* root) {
    valueMenus = root;
}

const AM_ValueMenu* findValueMenu(std::string_view name) {
    return valueMenus ? static_cast<const AM_ValueMenu*>(valueMenus->findByKey(name)) : nullptr;
}

const AM_ValueMenuEntry* findMenuEntryByName(const AM_ValueMenu& menu, const char* text) {
    int bestScore = 64;
    const AM_ValueMenuEntry* best = nullptr;
    for (const AM_ValueMenuEntry& entry : menu.entries) {
        const int score = AM_STD::matchAbbreviation(entry.name.c_str(), text);
        // Scores from 1 to 63 count; the lowest wins, and on a tie the earlier entry stays.
        if (score > 0 && score < bestScore) {
            bestScore = score;
            best = &entry;
        }
    }
    return best;
}

const AM_ValueMenuEntry* getNextMenuEntry(const AM_ValueMenu& menu, int value) {
    const AM_ValueMenuEntry* found = nullptr;
    for (const AM_ValueMenuEntry& entry : menu.entries) {
        // With the values 0, -1, 5 the step from 0 passes the heading and gives 5.
        if (found && entry.value >= 0)
            return &entry;
        if (!found && entry.value == value)
            found = &entry;
    }
    return nullptr;
}

const AM_ValueMenuEntry* getPreviousMenuEntry(const AM_ValueMenu& menu, int value) {
    const AM_ValueMenuEntry* previous = nullptr;
    for (const AM_ValueMenuEntry& entry : menu.entries) {
        if (entry.value == value)
            return previous;
        if (entry.value >= 0)
            previous = &entry;
    }
    return nullptr;
}
