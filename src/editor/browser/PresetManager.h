#pragma once

#include "editor/browser/PresetPane.h"

#include <optional>

class PresetFolder;

/// The folders of the preset browser, as a tree. The chosen one is what the list of presets shows; files dropped on a
/// folder go there.
class AM_View_PresetManager final : public PresetPane {
public:
    AM_View_PresetManager(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override;
    bool mouseDragEnter(AM_Point point, int modifiers, int type) override;
    void mouseDragLeave() override;
    bool mouseDragDrop(AM_Point point, int modifiers, int type, int size, const char* data) override;
    void timer() override;

    void draw(AM_Context& context) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    PresetFolder* getRoot() const;
    PresetFolder* getCurrentFolder() const;
    PresetFolder* findFolder(const std::string& path) const; // null when it has gone
    PresetFolder* folderAtPoint(AM_Point point) const;
    void showCurrentFolder(); // opens and scrolls the tree as far as it takes
    void openTree();
    void choose(PresetFolder& folder);
    bool showFolderMenu(AM_Point point, const PresetFolder* folder);
    void createFolder(const std::string& name);
    void drawRow(AM_Context& context, const PresetFolder& folder, const AM_Rect& row) const;

    /// Files that were dropped. They are copied on the next tick, when the drag has ended.
    struct Drop {
        std::string folder, paths;
        bool copies;
    };

    // The tree can be read anew at any time, so folders are remembered by their paths.
    std::string shownFolder;  // the current one when the tree last moved to it
    std::string markedFolder; // under a drag of presets, or what the open menu is for
    std::string parentOfNew;  // where the folder goes whose name is being typed
    std::optional<Drop> drop;
    int expansionLevel; // -1: none of the list
};
