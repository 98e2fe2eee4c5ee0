/*
 * Builds the folders of a preset list as one owned chain in which a folder's subtree follows it
 * directly and depth alone tells the levels apart. The constructor derives the names and paths,
 * scan appends what lies below, and loadItems fills a folder with its files. Searching, counting
 * and stepping back all walk the chain from a given folder on, so they depend on that order.
 */
#include "storage/PresetFolder.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"

#include <algorithm>

static constexpr size_t k_MaxGivenNameLength = 62;
static constexpr size_t k_MaxFolderNameLength = 63;
static constexpr size_t k_MaxLookupLength = 256;
// One budget for the whole scan, shared by all levels of the recursion.
static constexpr int k_MaxFolders = 20000; // more only come from links that lead in circles

PresetFolder::PresetFolder(const AM_Directory& folder, int depth, const char* givenName)
    : folder(folder), path(folder.getPath().toUtf8()), depth(depth), collapsed(depth > 0) {
    displayName = givenName ? cutText(givenName, k_MaxGivenNameLength)
                            : cutText(folder.getName().toUtf8(), k_MaxFolderNameLength);
    if (path.empty() || !AM_STD::isSeparator(path.back()))
        path += '\\';
    // Starts at the final separator and goes back one separator per level. For
    // "C:\Presets\Sub\Deeper\" at depth 2 it moves from 21 to 14 to 10, which leaves
    // "\Sub\Deeper\"; at depth 0 just the final separator is left.
    relativeStart = path.size() - 1;
    for (int level = 0; level < depth && relativeStart > 0; level++)
        do
            --relativeStart;
        while (relativeStart > 0 && !AM_STD::isSeparator(path[relativeStart]));
}

// Moving the successor out first leaves the folder being deleted with an empty next, so its own
// destructor has nothing to follow.
PresetFolder::~PresetFolder() {
    // One after the other: a long list would otherwise recurse deeply.
    while (next)
        next = std::move(next->next);
}

// Takes ownership; folders already chained behind the new one come along.
void PresetFolder::append(std::unique_ptr<PresetFolder> newFolder) {
    getLast(this)->next = std::move(newFolder);
}

void PresetFolder::scan() {
    // New folders go to the end of the chain, so scanning has to happen before anything else is
    // appended behind this subtree.
    PresetFolder* last = getLast(this);
    int left = k_MaxFolders;
    scanFolders(folder, last, depth + 1, left);
    if (left == 0)
        AM_STD::debugLog("too many preset folders in %s", path);
}

void PresetFolder::scanFolders(const AM_Directory& parent, PresetFolder*& last, int depth, int& left) {
    if (depth >= maxDepth)
        return;
    AM_DirectoryIterator entries(parent);
    while (const auto entry = left > 0 ? entries.nextFolder() : nullptr) {
        const AM_Directory subFolder(entry->getPath());
        // `last` is the chain's end here, so append needn't walk the list.
        last->append(std::make_unique<PresetFolder>(subFolder, depth));
        last = last->next.get();
        --left;
        // Going down before the next sibling is read puts the subtree right behind its folder.
        // `last` and `left` are references, so the siblings continue where the subtree stopped.
        scanFolders(subFolder, last, depth + 1, left);
    }
}

// Replaces the items loaded before and destroys them, so pointers to them become invalid.
void PresetFolder::loadItems(int selector) {
    items = PresetListItem::readFolder(*this, selector);
}

void PresetFolder::dump() const {
    for (const PresetFolder* entry = this; entry; entry = entry->getNext())
        AM_STD::debugLog("%d - %s", entry->depth, entry->displayName);
}

PresetFolder* PresetFolder::findByName(std::string_view text) {
    PresetFolder* found = this;
    while (found && found->displayName != text)
        found = found->getNext();
    return found;
}

// For "Local/Sub" it finds "Local" at depth 0, then looks for "Sub" at depth 1 among the folders
// behind it. Among siblings of the same name the first is taken. An empty component, as in
// "Local/" or an empty text, gives null.
PresetFolder* PresetFolder::findByPath(std::string_view text) {
    text = text.substr(0, k_MaxLookupLength);
    PresetFolder* candidate = this;
    for (int level = 0;; level++) {
        const size_t length = std::min(text.find('/'), text.size());
        const std::string_view component = text.substr(0, length);
        if (component.empty())
            return nullptr;
        // Deeper folders are passed over; a depth below the level means that the parent's subtree
        // has ended.
        while (candidate && candidate->depth >= level &&
               !(candidate->depth == level && candidate->displayName == component))
            candidate = candidate->getNext();
        if (!candidate || candidate->depth < level)
            return nullptr;
        if (length == text.size())
            return candidate;
        text.remove_prefix(length + 1);
        candidate = candidate->getNext();
    }
}

int PresetFolder::countFolders(const PresetFolder* head, bool all) {
    int number = 0;
    while (head) {
        const PresetFolder* counted = head;
        ++number;
        // Skips what is deeper than a collapsed folder. Depths 0, 1, 2, 1 with both folders of
        // depth 1 collapsed count as 3, or as 4 with `all`.
        do
            head = head->getNext();
        while (head && !all && counted->collapsed && head->depth > counted->depth);
    }
    return number;
}

// Null both for the first folder and for one that isn't in the chain.
PresetFolder* PresetFolder::getPrevious(PresetFolder* head, const PresetFolder* folder) {
    PresetFolder* previous = nullptr;
    for (; head; head = head->getNext()) {
        if (head == folder)
            return previous;
        previous = head;
    }
    return nullptr;
}

PresetFolder* PresetFolder::getLast(PresetFolder* head) {
    while (head && head->next)
        head = head->next.get();
    return head;
}
