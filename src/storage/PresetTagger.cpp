/*
 * Keeps the presets that carry a tag, grouped by folder, and stores them as a text file in the
 * root folder. Taggers are shared: getTagger hands out an existing one or creates it, and the last
 * releaseTagger destroys them all, which also saves them. Additions and removals take effect in
 * memory at once and are also recorded as changes. Saving reads the file again, applies those
 * changes on top and replaces the file, so entries written by others in the meantime are kept. One
 * mutex guards all of this, and the internal methods expect it to be held.
 */
#include "storage/PresetTagger.h"

#include "foundation/Log.h"
#include "foundation/Text.h"

#include <algorithm>
#include <memory>
#include <mutex>

static constexpr int64_t k_MaxFileSize = 1 << 26; // far beyond any real one

// Guards all taggers, their list and the count. The list outlives static destruction: hosts may unload late.
static std::mutex taggerLock;
// A union doesn't destroy its members by itself, and the empty destructor leaves the vector alone.
// Its contents are therefore freed by releaseTagger.
static union TaggerList {
    std::vector<std::unique_ptr<PresetTagger>> list;
    TaggerList() : list() {}
    ~TaggerList() {}
} taggerList;
static auto& taggers = taggerList.list;
// Counts the users of all taggers together, not of each one.
static int numReferences = 0;

// Each call has to be matched by one releaseTagger. The root folder matters only when a tagger is
// created; a known key and tag name return the existing one with its own root. The pointer stays
// valid when the list grows, since the list holds pointers.
PresetTagger* PresetTagger::getTagger(const std::string& key, const char* tagName, const AM_Directory& rootFolder) {
    const std::lock_guard lock(taggerLock);
    ++numReferences;
    for (const auto& tagger : taggers)
        if (tagger->key == key && tagger->tagName == tagName)
            return tagger.get();
    return taggers.emplace_back(std::make_unique<PresetTagger>(key, tagName, rootFolder)).get();
}

void PresetTagger::releaseTagger() {
    const std::lock_guard lock(taggerLock);
    if (--numReferences > 0)
        return;
    if (taggers.empty())
        AM_STD::debugLog("deleting non-exitent taglist");
    // Runs the destructors, and so the saving, while the mutex is held.
    taggers.clear();
    taggers.shrink_to_fit();
}

// The file name is made from the member, so `tagName` has to be initialized before `fileName`. If
// reading fails, the tagger starts without tags.
PresetTagger::PresetTagger(const std::string& key, const char* tagName, const AM_Directory& rootFolder)
    : key(key), tagName(tagName), fileName(this->tagName + ".db.txt"), rootFolder(rootFolder) {
    std::string content;
    readFile(content);
    parse(content);
}

PresetTagger::~PresetTagger() {
    SaveReport report;
    // Not save(), which would lock the mutex that releaseTagger already holds.
    saveChanges(report);
    // Set by the first preset applied, whether it came from the file or from a call, so a list
    // that was emptied keeps its file.
    if (hadPresets)
        return;
    // A file that has held nothing all the time can go. One with text that isn't understood stays.
    const platform::FolderLock folderLock = rootFolder.lock();
    std::string content;
    // The file is read anew under the folder lock, as it may have been written since it was last
    // looked at.
    if (readFile(content) == 0 && content.empty()) {
        AM_STD::debugLog("deleting tag file");
        AM_File file;
        if (rootFolder.getFile(fileName, file, false) == 0)
            file.remove();
    }
}

/// Returns whether it made a difference.
bool PresetTagger::apply(const Change& change) {
    // Removing the last preset leaves the folder's node, so the folder keeps its place if a preset
    // is added again; format skips it while it is empty.
    if (!change.added) {
        const auto node = folders.find(change.folder);
        return node != folders.end() && node->second.presets.erase(change.preset) > 0;
    }
    hadPresets = true;
    // Numbers record the order of arrival and may have gaps, because one is used up even if the
    // folder exists. From 5 on, a new folder takes 5 and its preset 6; a second preset there uses
    // up 7 and takes 8.
    AM_TagNode& node = folders.try_emplace(change.folder, AM_TagNode{nextNumber++, {}}).first->second;
    return node.presets.try_emplace(change.preset, nextNumber++).second;
}

// True also when the preset was already there; false means that the keys can't be stored. The
// folder key must begin with a separator and the preset key mustn't, since parse tells them apart
// by that.
bool PresetTagger::add(const std::string& folderKey, const std::string& presetKey) {
    // A line is a folder or a preset by its first character.
    const auto isLine = [](const std::string& text) {
        // The length of 3 is given because the zero byte would otherwise end the set. That byte is
        // refused since readFile cuts the text at the first one.
        return !text.empty() && text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos;
    };
    if (!isLine(folderKey) || !AM_STD::isSeparator(folderKey[0]) || !isLine(presetKey) ||
        AM_STD::isSeparator(presetKey[0])) {
        AM_STD::debugLog("PresetTagger can't store '%s' of '%s'", presetKey, folderKey);
        return false;
    }
    const std::lock_guard lock(taggerLock);
    Change change = {folderKey, presetKey, true};
    // A change without effect isn't recorded, so the list holds just what has to be repeated on
    // the file.
    if (apply(change))
        changes.push_back(std::move(change));
    return true;
}

bool PresetTagger::remove(const std::string& folderKey, const std::string& presetKey) {
    const std::lock_guard lock(taggerLock);
    Change change = {folderKey, presetKey, false};
    if (!apply(change))
        return false;
    changes.push_back(std::move(change));
    return true;
}

// Returns the tag's name instead of true; the text lives as long as the tagger.
const char* PresetTagger::contains(const std::string& folderKey, const std::string& presetKey) const {
    const std::lock_guard lock(taggerLock);
    const auto node = folders.find(folderKey);
    return node != folders.end() && node->second.presets.contains(presetKey) ? tagName.c_str() : nullptr;
}

/// The file's text; zero bytes behind it are padding.
AM_FileErr PresetTagger::readFile(std::string& content) const {
    // A missing file is reported without a log entry, and saveChanges treats it differently from a
    // failed read.
    if (!rootFolder.exists(fileName))
        return AM_FileErr_Missing;
    AM_File file;
    AM_FileErr error = rootFolder.getFile(fileName, file, false);
    if (!error)
        error = file.readContent(content, k_MaxFileSize);
    if (error) {
        AM_STD::debugLog("PresetTagger e: %d", error);
        return error;
    }
    content.resize(std::min(content.find('\0'), content.size()));
    return 0;
}

// Adds to what is there; readTags clears the folders first. The lines "\Sub\", "A.fxp" and "B.fxp"
// put two presets into "\Sub\", numbered in the file's order.
void PresetTagger::parse(std::string_view content) {
    if (const size_t carriageReturn = content.find("\r\n"); carriageReturn != content.npos)
        AM_STD::debugLog("Found carriare return at %s", std::string(content.substr(carriageReturn, 250)));
    // Empty until the first folder line, so presets before it are dropped.
    std::string folder;
    // A last line without an end may be half a name.
    for (size_t end; (end = content.find_first_of("\r\n")) != content.npos; content.remove_prefix(end + 1)) {
        const std::string line(content.substr(0, end));
        // Also covers the gap between '\r' and '\n', each of which ends a line.
        if (line.empty())
            continue;
        if (AM_STD::isSeparator(line[0]))
            folder = line;
        else if (!folder.empty())
            apply({folder, line, true});
    }
}

/// The entries of a map by their numbers.
template <class Map, class Number> static auto inOrder(const Map& map, Number getNumber) {
    // Pointers into the map, valid only while it isn't changed.
    std::vector<const typename Map::value_type*> entries;
    for (const auto& entry : map)
        entries.push_back(&entry);
    std::sort(entries.begin(), entries.end(),
              [&](auto* a, auto* b) { return getNumber(a->second) < getNumber(b->second); });
    return entries;
}

// Each line gets its end, the last one too, because parse ignores a line without it.
std::string PresetTagger::format() const {
    std::string content;
    for (const auto* folder : inOrder(folders, [](const AM_TagNode& node) { return node.number; })) {
        if (folder->second.presets.empty())
            continue;
        content += folder->first + '\n';
        for (const auto* preset : inOrder(folder->second.presets, [](int number) { return number; }))
            content += preset->first + '\n';
    }
    return content;
}

AM_FileErr PresetTagger::readTags() {
    std::string content;
    // Returns before anything is cleared, so a failed read leaves the tags in memory as they were.
    if (const AM_FileErr error = readFile(content))
        return error;
    folders.clear();
    parse(content);
    // Repeated in their original order, so that adding and then removing a preset ends with it
    // removed.
    for (const Change& change : changes)
        apply(change);
    return 0;
}

// Unsaved changes survive this, as readTags applies them again.
void PresetTagger::refresh() {
    const std::lock_guard lock(taggerLock);
    readTags();
}

bool PresetTagger::save(SaveReport& report) {
    const std::lock_guard lock(taggerLock);
    return saveChanges(report);
}

bool PresetTagger::saveChanges(SaveReport& report) {
    if (changes.empty())
        return true;
    // Held from the reading to the replacing, so that another holder of the lock can't write in
    // between and have its tags overwritten.
    const platform::FolderLock folderLock = rootFolder.lock();
    const std::string path = toDiskPath(rootFolder.getPath()) + fileName;
    const AM_FileErr error = readTags();
    // A missing file is no obstacle: the tags in memory are then written to a new one.
    if (error && error != AM_FileErr_Missing)
        return report.add(path, error); // it may hold more than we know
    if (error)
        AM_STD::debugLog("creating tag file");
    // On failure the changes stay recorded for the next attempt.
    if (!report.add(path, rootFolder.replaceFile(fileName, format())))
        return false;
    changes.clear();
    return true;
}
