/*
 * Holds the presets of one module: the folder tree, the items of the current folder, and the two
 * taggers that remember favourites and junk. Lists are chained through next, each owning the one
 * behind it. The taggers come from createTaggers, which needs the folder tree; loadItems refreshes
 * them and then sets the items' flags. Tag changes are made in memory first and saved afterwards,
 * once for a whole selection or list of paths. Copying and moving files carries their tags along.
 */
#include "storage/ModulePresetList.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "storage/PresetTagger.h"

#include <algorithm>
#include <cerrno>
#include <functional>
#include <vector>

static constexpr char k_Favourites[] = "Favourites";
static constexpr char k_Junk[] = "Junk";
static constexpr size_t k_MaxListNameLength = 31;
static constexpr size_t k_MaxFolderPathLength = 254;
static constexpr int k_LongestShownTag = 70; // characters: longer names never show as tagged

ModulePresetList::ModulePresetList(const char* productName, const char* moduleName, int selector)
    : productName(cutText(productName, k_MaxListNameLength)), moduleName(cutText(moduleName, k_MaxListNameLength)),
      selector(selector) {}

ModulePresetList::~ModulePresetList() {
    // Gives back what createTaggers got, one release for each tagger. A list that never had
    // taggers releases none.
    for (const auto& [tagger, complaint] :
         {std::pair(junkTagger, "no junk tagger"), std::pair(favouritesTagger, "no fave tagger")}) {
        if (tagger)
            PresetTagger::releaseTagger();
        else
            AM_STD::debugLog(complaint);
    }
}

void ModulePresetList::append(std::unique_ptr<ModulePresetList> list) {
    ModulePresetList* last = this;
    while (last->next)
        last = last->next.get();
    last->next = std::move(list);
}

ModulePresetList* ModulePresetList::find(ModulePresetList* head, const char* moduleName) {
    while (head && head->moduleName != moduleName)
        head = head->next.get();
    return head;
}

void ModulePresetList::setPresetFolders(std::unique_ptr<PresetFolder> root) {
    items.reset(); // they point to their folder
    // Points into the old tree, which the next line destroys. A new folder has to be chosen before
    // items can be loaded.
    currentFolder = nullptr;
    presetFolders = std::move(root);
}

/// Calls it with each folder and its path.
template <class Function> void ModulePresetList::forEachFolder(Function function) const {
    // Relies on getNext giving a folder before those inside it. After "Bass" at depth 0, ends is
    // {4}. "Sub" at depth 1 keeps these 4 characters and makes "Bass/Sub". A following "FM" at
    // depth 1 goes back to the 4 and makes "Bass/FM".
    std::string path;
    std::vector<size_t> ends; // of the paths around the folder, then of its own
    for (PresetFolder* folder = presetFolders.get(); folder; folder = folder->getNext()) {
        ends.resize(std::min<size_t>(ends.size(), folder->getDepth()));
        path.resize(ends.empty() ? 0 : ends.back());
        path.append(path.empty() ? "" : "/").append(folder->getDisplayName());
        ends.push_back(path.size());
        // Only the path handed out is cut. The one kept here stays whole, as ends holds positions
        // in it.
        function(*folder, cutText(path, k_MaxFolderPathLength));
    }
}

std::string ModulePresetList::getFolderPath(const PresetFolder* folder) const {
    std::string found;
    forEachFolder([&](const PresetFolder& each, const std::string& path) {
        if (&each == folder)
            found = path;
    });
    return found;
}

// Null when no folder has this path and also when several do, since display names needn't be
// unique and long paths are cut.
PresetFolder* ModulePresetList::findNamedFolder(std::string_view wanted) const {
    PresetFolder* found = nullptr;
    int count = 0;
    forEachFolder([&](PresetFolder& folder, const std::string& path) {
        if (path == wanted && ++count)
            found = &folder;
    });
    return count == 1 ? found : nullptr;
}

void ModulePresetList::loadItems() {
    items.reset();
    if (currentFolder)
        items = PresetListItem::readFolder(*currentFolder, selector);
    if (currentFolder && selector == AM_Presets_Tuning) {
        // A tuning list gets an extra item in front, so it has one even if the folder gave none.
        auto none = std::make_unique<PresetListItem>(nullptr, currentFolder);
        none->setNext(std::move(items));
        items = std::move(none);
    }
    // The flags are read from the taggers, so these must be up to date before updateTagFlags.
    for (PresetTagger* const tagger : {junkTagger, favouritesTagger})
        if (tagger)
            tagger->refresh();
    updateTagFlags();
}

void ModulePresetList::createTaggers() {
    // A second call gets no more taggers, which keeps their number in step with the releases in
    // the destructor.
    if (junkTagger)
        return;
    if (!presetFolders) {
        AM_STD::debugLog("oh... ModulePresetList::presetFolders still NULL");
        return;
    }
    const std::string& key = moduleName == mainListName ? productName : moduleName;
    junkTagger = PresetTagger::getTagger(key, k_Junk, presetFolders->getFolderObject());
    favouritesTagger = PresetTagger::getTagger(key, k_Favourites, presetFolders->getFolderObject());
}

// The tagger of this name first, then the opposite one; both null for an unknown name or before
// createTaggers.
std::pair<PresetTagger*, PresetTagger*> ModulePresetList::getTaggers(const char* tagName) const {
    if (AM_STD::Strcmp(tagName, k_Favourites) == 0)
        return {favouritesTagger, junkTagger};
    if (AM_STD::Strcmp(tagName, k_Junk) == 0)
        return {junkTagger, favouritesTagger};
    return {};
}

// Changes the taggers and the item's flag in memory; the caller saves. An item without a folder of
// its own is taken to be in the current one.
bool ModulePresetList::changeTag(PresetListItem& item, const char* tagName, bool set) {
    const PresetFolder* folder = item.getFolder() ? item.getFolder() : currentFolder;
    const auto [tagger, otherTagger] = getTaggers(tagName);
    if (!tagger || !folder || !item.getFileObject())
        return false;
    const std::string folderKey = folder->getRelativePath();
    const std::string presetKey = item.getKey();
    if (set && !tagger->add(folderKey, presetKey))
        return false;
    if (!set)
        tagger->remove(folderKey, presetKey);
    // Done when a tag is set and when it is cleared: a preset is to have one of the two tags at
    // most.
    otherTagger->remove(folderKey, presetKey);
    if (tagger == favouritesTagger)
        item.setFavourite(set);
    else
        item.setJunk(set);
    return true;
}

/// The tag that presets may have gained comes first: interrupted in between, they carry both, not none.
bool ModulePresetList::saveTags(const char* tagName) {
    // Call it only after changeTag has succeeded for this name, which shows that there are
    // taggers; they aren't checked here.
    const auto [tagger, otherTagger] = getTaggers(tagName);
    const bool saved = tagger->save(saveReport);
    // The save stands before the "&&" so that it is also tried when the first one has failed.
    return otherTagger->save(saveReport) && saved;
}

bool ModulePresetList::setTag(PresetListItem& item, const char* tagName, bool set) {
    return changeTag(item, tagName, set) && saveTags(tagName);
}

bool ModulePresetList::setTagForSelected(const char* tagName, bool set) {
    if (!items) {
        AM_STD::debugLog("no presets available for tagging");
        return false;
    }
    bool changed = false;
    // changeTag runs for each item visited, whatever the earlier results, and one save follows for
    // them all. If nothing changed, nothing is saved and the result is false.
    items->forEach([&](PresetListItem& item) { changed |= changeTag(item, tagName, set); }, true);
    return changed && saveTags(tagName);
}

const char* ModulePresetList::getTagName(const PresetListItem& item) const {
    const std::string& name = item.getName();
    if (!junkTagger || !item.getFolder() ||
        std::count_if(name.begin(), name.end(), std::not_fn(AM_STD::isInsideCharacter)) > k_LongestShownTag)
        return nullptr;
    const std::string folderKey = item.getFolder()->getRelativePath();
    // Favourites are asked first, so they win if a preset carries both tags.
    const char* tagName = favouritesTagger->contains(folderKey, item.getKey());
    return tagName ? tagName : junkTagger->contains(folderKey, item.getKey());
}

void ModulePresetList::updateTagFlags() {
    for (PresetListItem* item = items.get(); item; item = item->getNext(true)) {
        const char* tagName = getTagName(*item);
        item->setFavourite(false);
        if (tagName && AM_STD::Strcmp(tagName, k_Junk) == 0)
            item->setJunk(true);
        else if (tagName)
            item->setFavourite(true);
    }
}

// Compares whole path strings, so the path must be written just as the folder writes its own. Null
// for a folder outside of the tree.
PresetFolder* ModulePresetList::findFolder(const AM_String& path) const {
    PresetFolder* folder = presetFolders.get();
    while (folder && folder->getFolderObject().getPath() != path)
        folder = folder->getNext();
    return folder;
}

bool ModulePresetList::copyPresets(const char* pathList, PresetFolder& target, bool copy, const Moved& moved) {
    bool success = true;
    AM_LineReader reader(pathList);
    std::string path;
    // One path per line. A failure doesn't stop the rest, but makes the result false.
    while (reader.readLine(path))
        if (!path.empty())
            success &= copyPreset(path, target, copy, moved);
    for (PresetTagger* tagger : {junkTagger, favouritesTagger})
        if (tagger)
            tagger->save(saveReport);
    return success;
}

bool ModulePresetList::copyPreset(const std::string& path, PresetFolder& target, bool copy, const Moved& moved) {
    AM_STD::debugLog("copying '%s'", path);
    const AM_File file{AM_String(path)};
    const AM_String name = file.getName();
    const PresetFolder* source = findFolder(file.getParentPath());
    if (source == &target && !copy) {
        AM_STD::debugLog("copy within same folder, nothing to do here...");
        return true;
    }
    if (!source) {
        AM_STD::debugLog("file comes from outer space - we duplicate anyway!");
        // The original isn't in a folder of this list, so it is left where it is.
        copy = true;
    }

    // A name that is taken gets a number: "abc 1.v2o".
    const AM_Directory& folder = target.getFolderObject();
    AM_String stem = name, extension;
    // For "abc.v2o" the stem is "abc" and the extension "v2o". The dot comes from the format
    // below.
    const bool hasExtension = stem.removeExtension() && name.getExtension(extension);
    AM_String newName = name, newPath;
    for (int number = 1;; number++) {
        // Starts as "exists", so a name that is taken leads to the next number. The same happens
        // if the copy or move itself reports EEXIST because the name was taken after the check.
        AM_FileErr error = EEXIST;
        if (!folder.exists(newName)) {
            newPath = folder.getPath();
            newPath.append(newName);
            error = copy ? file.copyTo(newPath) : file.moveTo(newPath);
        }
        if (!error)
            break;
        if (error != EEXIST)
            return saveReport.add(toDiskPath(folder.getPath()) + name.toUtf8(), error);
        // Built from the stem each time: after "abc 1.v2o" comes "abc 2.v2o", not "abc 1 2.v2o".
        newName = stem;
        newName.appendCString(AM_STD::formatText(hasExtension ? " %d." : " %d", number).c_str());
        newName.append(extension);
    }

    if (moved && !copy)
        moved(file.getPath(), newPath);

    // The tags follow the file once it is there.
    if (!source || !junkTagger)
        return true;
    // remove tells whether the preset had the tag; only then is it added under the new folder and
    // name. copyPresets saves the taggers after the last path.
    for (PresetTagger* tagger : {junkTagger, favouritesTagger})
        if (tagger->remove(source->getRelativePath(), PresetListItem::getKey(name)))
            tagger->add(target.getRelativePath(), PresetListItem::getKey(newName));
    return true;
}
