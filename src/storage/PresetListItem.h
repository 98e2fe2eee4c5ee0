#pragma once

#include "storage/FileObject.h"

#include <functional>
#include <memory>
#include <string>

class PresetFolder;

/// Which files a preset list holds.
enum AM_PresetSelector : int {
    AM_Presets_Product = 0, // also 1
    AM_Presets_Module = 2,
    AM_Presets_Tuning = 4,
};

/// What names of presets end with. Hosts keep some themselves: "host" and "tfx" are no files of ours.
constexpr char k_PresetExtensions[] = "v2o,fxp,nksf,vstpreset,aupreset,fxb,tfx,host";

/// In bytes. A preset has some thousand; this one is for all that brings us any.
constexpr int64_t k_MaxPresetSize = 4 << 20;

/// The filter for the files of a selector; null for an unknown one, which takes every entry.
AM_DirectoryIterator::FilterFunc GetFilterFunc(int selector);

/// A preset file in the list of its folder. Each item owns the one behind it.
class PresetListItem {
public:
    explicit PresetListItem(std::unique_ptr<AM_FileObject> file, PresetFolder* folder = nullptr);
    ~PresetListItem();

    /// The files of a folder by name, as a list; null when there are none.
    static std::unique_ptr<PresetListItem> readFolder(PresetFolder& folder, int selector);

    AM_FileObject* getFileObject() const { return file.get(); } // can be null
    PresetFolder* getFolder() const { return folder; }          // can be null
    const std::string& getName() const { return name; }
    const std::string& getExtension() const { return extension; } // without the dot
    /// What the preset is called in tag files.
    std::string getKey() const { return name + "." + extension; }
    static std::string getKey(const AM_String& fileName);

    bool isSelected() const { return selected; }
    void setSelected(bool select) { selected = select; }
    bool isFavourite() const { return tag == Tag::Favourite; }
    bool isJunk() const { return tag == Tag::Junk; }
    void setFavourite(bool favourite); // also ends being junk
    void setJunk(bool junk);           // also ends being a favourite, or selected

    // The list from this item on. Junk counts only with `all`.
    void setNext(std::unique_ptr<PresetListItem> item) { next = std::move(item); }
    PresetListItem* getNext(bool all) const;
    int count(bool all) const;
    void selectAll(bool select, bool all);
    int forEach(const std::function<void(PresetListItem&)>& function, bool selectedOnly); // returns the number of calls
    static PresetListItem* getPrevious(PresetListItem* head, const PresetListItem* item, bool all);
    static PresetListItem* getLast(PresetListItem* head);

private:
    enum class Tag : unsigned char { None, Favourite, Junk };

    std::unique_ptr<AM_FileObject> file;
    PresetFolder* folder;
    std::string name, extension;
    Tag tag = Tag::None;
    bool selected = false;
    std::unique_ptr<PresetListItem> next;
};
