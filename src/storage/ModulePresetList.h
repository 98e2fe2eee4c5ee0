#pragma once

#include "storage/PresetFolder.h"
#include "storage/PresetListItem.h"
#include "storage/SaveReport.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

class PresetTagger;

/// The presets of the product or of one module: the folders below a root, the files of the folder that the user looks
/// at, and the marks on them. The lists of an instance form a chain; each owns the one behind it.
class ModulePresetList {
public:
    static constexpr const char* mainListName = "Presets";

    ModulePresetList(const char* productName, const char* moduleName, int selector);
    ~ModulePresetList();

    void append(std::unique_ptr<ModulePresetList> list); // behind the last one
    ModulePresetList* getNext() const { return next.get(); }
    static ModulePresetList* find(ModulePresetList* head, const char* moduleName);

    const std::string& getProductName() const { return productName; }
    const std::string& getModuleName() const { return moduleName; }
    int getSelector() const { return selector; }

    /// Replaces the folders. No folder is current then, and there are no items.
    void setPresetFolders(std::unique_ptr<PresetFolder> root);
    PresetFolder* getPresetFolders() const { return presetFolders.get(); } // the root, null before a scan
    void setCurrentFolder(PresetFolder* folder) { currentFolder = folder; }
    PresetFolder* getCurrentFolder() const { return currentFolder; }
    PresetFolder* findFolder(const AM_String& diskPath) const; // null when the list doesn't know it
    /// The display names from the root down, with '/' between them. Empty without a folder.
    std::string getFolderPath(const PresetFolder* folder) const;
    /// Null also when several have this path: long names are cut.
    PresetFolder* findNamedFolder(std::string_view path) const;
    /// Reads the files of the current folder anew, with their marks. Before tunings stands one without file and name,
    /// which takes the tuning off.
    void loadItems();
    PresetListItem* getItems() const { return items.get(); }

    // Tags: "Favourites" and "Junk". A preset carries one at most. Setting one returns false when it couldn't be
    // written to disk; it then lasts until the last list closes.
    void createTaggers();
    bool setTag(PresetListItem& item, const char* tagName, bool set);
    bool setTagForSelected(const char* tagName, bool set);
    const char* getTagName(const PresetListItem& item) const; // null for none
    void updateTagFlags();

    /// Copies or moves files, one path a line, and their tags with them. False when one of them couldn't be. `moved`
    /// hears the old and the new path of each that isn't where it was.
    using Moved = std::function<void(const AM_String& from, const AM_String& to)>;
    bool copyPresets(const char* pathList, PresetFolder& target, bool copy, const Moved& moved = {});

    std::string presetName = "...";       // at most 127 bytes
    std::string presetExtension = "host"; // at most 63 bytes
    int moduleNumber = 0;                 // of a tuning list: 1 + the index of the parameter that it sets
    SaveReport saveReport;                // what couldn't be written, until the user hears of it

private:
    /// The tagger of a tag, and that of the other one; null for an unknown tag.
    std::pair<PresetTagger*, PresetTagger*> getTaggers(const char* tagName) const;
    bool changeTag(PresetListItem& item, const char* tagName, bool set);
    bool saveTags(const char* tagName);
    bool copyPreset(const std::string& path, PresetFolder& target, bool copy, const Moved& moved);
    template <class Function> void forEachFolder(Function function) const;

    std::string productName, moduleName;
    int selector;
    std::unique_ptr<PresetFolder> presetFolders;
    PresetFolder* currentFolder = nullptr;
    std::unique_ptr<PresetListItem> items;
    PresetTagger* junkTagger = nullptr;
    PresetTagger* favouritesTagger = nullptr;
    std::unique_ptr<ModulePresetList> next;
};
