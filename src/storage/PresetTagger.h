#pragma once

#include "storage/FileObject.h"
#include "storage/SaveReport.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

/// A folder in a tag file, with the keys of its tagged presets. Numbers keep the order of the file.
struct AM_TagNode {
    int number = 0;
    std::unordered_map<std::string, int> presets;
};

/// The presets that carry one tag, in memory and in a file such as "Favourites.db.txt" in the list's root folder:
/// a line for each folder, beginning with a separator, and behind it one for each of its presets.
///
/// All lists with the same key share a tagger, whatever instance or thread they belong to. Every change goes to the
/// file by `save`, which keeps what other processes have written there meanwhile; `refresh` takes that over, too.
class PresetTagger {
public:
    /// Never null. Every call needs one releaseTagger; all taggers live until the last one.
    static PresetTagger* getTagger(const std::string& key, const char* tagName, const AM_Directory& rootFolder);
    static void releaseTagger();

    PresetTagger(const std::string& key, const char* tagName, const AM_Directory& rootFolder);
    ~PresetTagger();
    PresetTagger(const PresetTagger&) = delete;
    PresetTagger& operator=(const PresetTagger&) = delete;

    /// False for names that the file can't hold.
    bool add(const std::string& folderKey, const std::string& presetKey);
    /// Whether there was such a preset.
    bool remove(const std::string& folderKey, const std::string& presetKey);
    /// The tag's name when the preset carries it, else null.
    const char* contains(const std::string& folderKey, const std::string& presetKey) const;
    void refresh();
    /// Writes the changes since the last save. After a failure, which returns false, they stay for the next one.
    bool save(SaveReport& report);

private:
    struct Change {
        std::string folder, preset;
        bool added;
    };

    bool apply(const Change& change);
    AM_FileErr readFile(std::string& content) const;
    AM_FileErr readTags(); // the changes stay
    void parse(std::string_view content);
    std::string format() const;
    bool saveChanges(SaveReport& report);

    std::string key, tagName, fileName;
    AM_Directory rootFolder;
    std::unordered_map<std::string, AM_TagNode> folders;
    std::vector<Change> changes; // not yet in the file
    int nextNumber = 0;
    bool hadPresets = false;
};
