#pragma once

#include "storage/PresetListItem.h"

#include <memory>
#include <string>
#include <string_view>

/// A folder of presets. The folders of a list form one chain in display order, each followed by its subtree; the tree
/// shows in their depth alone. Each folder owns the one behind it.
class PresetFolder {
public:
    static constexpr int maxDepth = 8; // folders of this depth and deeper aren't shown
    static constexpr const char* rootName = "Local";

    /// Without a display name it is the folder's own.
    PresetFolder(const AM_Directory& folder, int depth, const char* displayName = nullptr);
    ~PresetFolder();

    /// Appends the folders below this one, with their subtrees.
    void scan();
    void loadItems(int selector);
    void append(std::unique_ptr<PresetFolder> folder); // behind the last one
    void dump() const;

    const AM_Directory& getFolderObject() const { return folder; }
    const std::string& getDisplayName() const { return displayName; }
    const std::string& getPath() const { return path; } // ends with a separator
    /// The path from the list's root on, such as "\Sub\Deeper\": the folder's name in tag files.
    std::string getRelativePath() const { return path.substr(relativeStart); }
    int getDepth() const { return depth; }
    PresetListItem* getItems() const { return items.get(); }
    bool isCollapsed() const { return collapsed; }
    void setCollapsed(bool collapse) { collapsed = collapse; }

    // The chain from this folder on
    PresetFolder* getNext() const { return next.get(); }
    PresetFolder* findByName(std::string_view text);
    /// Display names between '/', the root's first.
    PresetFolder* findByPath(std::string_view text);

    // The whole chain. What lies in a collapsed folder counts only with `all`.
    static int countFolders(const PresetFolder* head, bool all);
    static PresetFolder* getPrevious(PresetFolder* head, const PresetFolder* folder);
    static PresetFolder* getLast(PresetFolder* head);

private:
    /// Appends the subfolders of `parent` behind `last`, which then is the new last one; at most `left` of them.
    static void scanFolders(const AM_Directory& parent, PresetFolder*& last, int depth, int& left);

    AM_Directory folder;
    std::string displayName;
    std::string path;
    size_t relativeStart;
    int depth;
    bool collapsed;
    std::unique_ptr<PresetListItem> items;
    std::unique_ptr<PresetFolder> next;
};
