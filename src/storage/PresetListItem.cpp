/*
 * Lists the preset files of a folder as an owned chain of items and keeps a tag and a selection
 * mark on each. A selector picks the filter that decides which directory entries become items, and
 * file names are split into a shortened name and extension that together form the key. Walking
 * methods start at the item they are called on, and most of them can pass over junk.
 */
#include "storage/PresetListItem.h"

#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "storage/PresetFolder.h"

#include <algorithm>
#include <span>

static constexpr size_t k_MaxNameLength = 127;
static constexpr size_t k_MaxExtensionLength = 11;

/// Whether the entry is a file whose name ends with one of the texts; a dot isn't asked for.
static bool isFileOfKind(AM_FileObject& entry, std::span<const AM_String> endings) {
    if (entry.getType() == 2)
        return false;
    // The endings are compared without a dot, so a file named just "tun" would match as well.
    const AM_String name = entry.getName();
    return std::any_of(endings.begin(), endings.end(), [&](const AM_String& ending) { return name.endsWith(ending); });
}

AM_DirectoryIterator::FilterFunc GetFilterFunc(int selector) {
    switch (selector) {
    case AM_Presets_Product:
    case 1:
        return [](AM_FileObject& entry) {
            static const AM_String endings[] = {"aupreset", "fxp", "v2o", "vstpreset", "nksf"};
            return isFileOfKind(entry, endings);
        };
    case AM_Presets_Module:
        return [](AM_FileObject& entry) {
            static const AM_String endings[] = {"v2o"};
            return isFileOfKind(entry, endings);
        };
    case AM_Presets_Tuning:
        return [](AM_FileObject& entry) {
            static const AM_String endings[] = {"tun"};
            return isFileOfKind(entry, endings);
        };
    default:
        // The caller gets null here, and readFolder hands that on as its filter.
        AM_STD::debugLog("ALERT: AM_DirectoryIterator::FilterFunc GetFilterFunc called with unexpected selector %d",
                         selector);
        return nullptr;
    }
}

// The file name is taken by value because removing the extension changes it. Without an extension
// the output text isn't touched, so callers pass empty ones.
static void splitFileName(AM_String fileName, std::string& name, std::string& extension) {
    AM_String end;
    if (fileName.getExtension(end))
        extension = cutText(end.toUtf8(), k_MaxExtensionLength);
    fileName.removeExtension();
    name = cutText(fileName.toUtf8(), k_MaxNameLength);
}

// The folder is a plain pointer and isn't owned. Without a file, name and extension stay empty.
PresetListItem::PresetListItem(std::unique_ptr<AM_FileObject> newFile, PresetFolder* folder)
    : file(std::move(newFile)), folder(folder) {
    if (file)
        splitFileName(file->getName(), name, extension);
}

PresetListItem::~PresetListItem() {
    // One after the other: a long list would otherwise recurse deeply.
    while (next)
        next = std::move(next->next);
}

std::unique_ptr<PresetListItem> PresetListItem::readFolder(PresetFolder& folder, int selector) {
    std::unique_ptr<PresetListItem> head;
    // Points to the link that the next item goes into: first the head, then the `next` of the
    // newest item. So appending needs no walk, and the order is that of the iterator.
    std::unique_ptr<PresetListItem>* end = &head;
    AM_DirectoryIterator entries(folder.getFolderObject(), GetFilterFunc(selector));
    while (auto entry = entries.next()) {
        *end = std::make_unique<PresetListItem>(std::move(entry), &folder);
        end = &(*end)->next;
    }
    return head;
}

// Goes through the same split and cuts as the constructor, so a bare file name gives the same key
// as its item. "Init" without an extension gives "Init.", with the dot.
std::string PresetListItem::getKey(const AM_String& fileName) {
    std::string name, extension;
    splitFileName(fileName, name, extension);
    return name + "." + extension;
}

// There is one tag for both states, so passing false clears a junk tag too.
void PresetListItem::setFavourite(bool favourite) {
    tag = favourite ? Tag::Favourite : Tag::None;
}

void PresetListItem::setJunk(bool junk) {
    tag = junk ? Tag::Junk : Tag::None;
    // forEach looks at the selection alone, so junk that stayed selected would still be processed.
    if (junk)
        selected = false;
}

PresetListItem* PresetListItem::getNext(bool all) const {
    PresetListItem* item = next.get();
    // Passes over a whole run of junk, not just one item.
    while (item && item->isJunk() && !all)
        item = item->next.get();
    return item;
}

// This item is included. For a preset, a junk one and another preset the result is 2, or 3 with
// `all`.
int PresetListItem::count(bool all) const {
    int number = 0;
    for (const PresetListItem* item = this; item; item = item->next.get())
        number += all || !item->isJunk();
    return number;
}

// Without `all`, junk items keep whatever mark they have.
void PresetListItem::selectAll(bool select, bool all) {
    for (PresetListItem* item = this; item; item = item->next.get())
        if (all || !item->isJunk())
            item->selected = select;
}

int PresetListItem::forEach(const std::function<void(PresetListItem&)>& function, bool selectedOnly) {
    int calls = 0;
    for (PresetListItem* item = this; item; item = item->next.get())
        if (item->selected || !selectedOnly) {
            // The link to the next item is read after the call, so the function may change marks
            // but mustn't destroy the item it is given.
            function(*item);
            ++calls;
        }
    return calls;
}

// Gives the nearest item before `item` that counts, even if `item` itself is junk. Null means that
// there is none, or that `item` isn't in the list.
PresetListItem* PresetListItem::getPrevious(PresetListItem* head, const PresetListItem* item, bool all) {
    PresetListItem* previous = nullptr;
    for (; head; head = head->next.get()) {
        if (head == item)
            return previous;
        if (all || !head->isJunk())
            previous = head;
    }
    return nullptr;
}

// Null for an empty list; junk is included.
PresetListItem* PresetListItem::getLast(PresetListItem* head) {
    while (head && head->next)
        head = head->next.get();
    return head;
}
