/*
 * Shows the folders of a preset list as a tree in which they are chosen, folded, created and given
 * dropped presets. The tree is fetched from the interface each time and is a flat list in which
 * depth tells what lies in what. Rows are counted by walking it past closed folders, and drawing,
 * clicks and scrolling share that walk. Folder objects can be replaced when the list is read anew,
 * so what must last from one event to the next, such as the marked folder or a pending drop, is
 * kept as a path.
 */
#include "editor/browser/PresetManager.h"

#include "bridge/PresetName.h"
#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "foundation/Log.h"
#include "platform/DragDrop.h"
#include "platform/Input.h"
#include "storage/ModulePresetList.h"

#include <algorithm>
#include <utility>

using AM_STD::debugLog;

namespace {

constexpr const char* k_Colours[] = {
    "PresetManagerBackground", "Text", "HiliteBack", "HiliteText", "ScrollBorder", "ScrollBar"};
constexpr const char* k_Graphics[] = {"PresetManagerBackground"};

constexpr char k_PreferenceGroup[] = "PresetManager", k_PreferenceKey[] = "Folder Expansion Level";
// Both the menu entries and the texts stored as the preference. Before the last one, the index is
// the deepest level left open: "one down" is 1 and closes folders from depth 2 on.
constexpr const char* k_ExpansionLevels[] = {"top level only", "one down", "two down", "three down", "all levels"};
constexpr int k_AllLevels = 4;
constexpr int k_ShortTree = 20; // folders: all of them are open

constexpr int k_MaxParentDepth = 5; // new folders aren't offered from here on
constexpr int k_MaxNameBytes = 63;
constexpr char k_NewFolder[] = "new";

constexpr int k_NewFolderTag = 1; // of the text entry for its name

constexpr float k_Indent = 10; // units a level

// A folder's children follow it directly in the list with a greater depth. In depths 0, 1, 2, 1
// the second folder has a child, the third and fourth have none.
bool hasChildren(const PresetFolder& folder) {
    return folder.getNext() && folder.getNext()->getDepth() > folder.getDepth();
}

/// What stands in the next row.
PresetFolder* getNextShown(const PresetFolder& folder) {
    // With depths 1, 2, 3, 1 and the first folder closed, both deeper ones are skipped, whether or
    // not they are closed themselves.
    PresetFolder* next = folder.getNext();
    while (next && folder.isCollapsed() && next->getDepth() > folder.getDepth())
        next = next->getNext();
    return next;
}

/// The row that the folder stands in, or -1.
int findRow(const PresetFolder* root, const PresetFolder* folder) {
    // Null has no row, nor has a folder inside a closed one.
    int row = 0;
    for (const PresetFolder* shown = root; shown; shown = getNextShown(*shown), ++row)
        if (shown == folder)
            return row;
    return -1;
}

} // namespace

const AM_ControlTypeInfo AM_View_PresetManager::typeInfo = {"PresetManager", 400, 400, 0,
                                                            createControlOf<AM_View_PresetManager>};

AM_View_PresetManager::AM_View_PresetManager(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : PresetPane(viewMan, bounds, "PresetManager", k_Colours, k_Graphics) {
    const char* const level = viewMan->getPreferencesStorage().getPreference(k_PreferenceGroup, k_PreferenceKey, 0);
    expansionLevel = level ? findNameIndex(k_ExpansionLevels, level) : 0;
}

void AM_View_PresetManager::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    switch (message) {
    case AM_Message_TextInputEnded:
        if (value == k_NewFolderTag) {
            createFolder(static_cast<const char*>(data));
            return;
        }
        break;
    case AM_Message_PresetListChanged:
        // Whoever has scrolled away stays there, until another folder is chosen.
        if (const PresetFolder* const current = getCurrentFolder();
            findRow(getRoot(), current) < 0 || current->getPath() != shownFolder)
            showCurrentFolder();
        redraw();
        break;
    case AM_Message_ViewInitialized:
        openTree();
        break;
    }
    PresetPane::receiveMessage(sender, message, value, data);
}

// --- The tree

PresetFolder* AM_View_PresetManager::getRoot() const {
    return getInterface().getModulePresetRoot(getListName());
}

PresetFolder* AM_View_PresetManager::getCurrentFolder() const {
    return getInterface().getCurrentPresetFolder(getListName());
}

PresetFolder* AM_View_PresetManager::findFolder(const std::string& path) const {
    PresetFolder* folder = getRoot();
    while (folder && folder->getPath() != path)
        folder = folder->getNext();
    return folder;
}

void AM_View_PresetManager::showCurrentFolder() {
    const PresetFolder* const current = getCurrentFolder();
    shownFolder = current ? current->getPath() : "";
    // The folds are touched only when the current folder is hidden; otherwise the user's own ones
    // last.
    if (findRow(getRoot(), current) < 0)
        openTree();
    const int row = findRow(getRoot(), current), numFitting = getNumFittingRows();
    // A row out of sight is brought to the middle: row 30 with 10 rows fitting gives 25. A visible
    // row doesn't move the list.
    if (row >= 0 && (row < scrollPosition || row >= scrollPosition + numFitting))
        scrollPosition = std::max(row - numFitting / 2, 0);
}

PresetFolder* AM_View_PresetManager::folderAtPoint(AM_Point point) const {
    if (!bounds.contains(point))
        return nullptr;
    // Scrolled by 5, a point two and a half rows down means row 7. Below the last row the walk
    // ends in null.
    int row = scrollPosition + static_cast<int>((point.y - bounds.y) / k_RowHeight);
    PresetFolder* folder = getRoot();
    while (folder && row-- > 0)
        folder = getNextShown(*folder);
    return folder;
}

/// Opens the tree down to the current folder, a long one otherwise to the preferred level, and scrolls there.
void AM_View_PresetManager::openTree() {
    PresetFolder* const root = getRoot();
    const PresetFolder* const current = getCurrentFolder();
    if (!root || !current) {
        debugLog(root ? "currentFolder is NULL\n" : "presetFolders is NULL\n");
        return;
    }
    // A short tree keeps the folds it has, apart from those around the current folder.
    const bool isLong = PresetFolder::countFolders(root, true) > k_ShortTree;
    std::vector<PresetFolder*> around; // the folder and those that it lies in
    bool isBefore = true;
    for (PresetFolder* folder = root; folder; folder = folder->getNext()) {
        if (isLong)
            folder->setCollapsed(expansionLevel < k_AllLevels && folder->getDepth() > expansionLevel);
        // What follows the current folder may need its fold set but can't enclose it.
        if (!isBefore)
            continue;
        // Removes the branches that ended before this folder. With depths 0, 1, 2, 1 and then the
        // current folder at 2, the second 1 drops the 2 and the first 1, which leaves the root and
        // the current folder's parent.
        while (!around.empty() && around.back()->getDepth() >= folder->getDepth())
            around.pop_back();
        isBefore = folder != current;
        if (isBefore)
            around.push_back(folder);
    }
    // Only after the loop, which may have closed them.
    for (PresetFolder* const folder : around)
        folder->setCollapsed(false);

    // The beginning of the branch, when both fit.
    int row = 0, branchRow = 0;
    for (const PresetFolder* folder = root; folder && folder != current; folder = getNextShown(*folder), ++row)
        if (folder->getDepth() <= 1)
            branchRow = row;
    // With the branch in row 8 and the folder in row 12, the list starts at 8 when 10 rows fit and
    // at 12 when 4 do.
    const int numFitting = getNumFittingRows();
    if (branchRow < row)
        scrollPosition = row - branchRow < numFitting ? branchRow : row;
    // 30 rows with 10 fitting allow 20 at most, so that no empty rows show below the last folder.
    scrollPosition = std::clamp(scrollPosition, 0, std::max(PresetFolder::countFolders(root, false) - numFitting, 0));
}

void AM_View_PresetManager::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    const bool wasVisible = isVisible();
    PresetPane::changeVisibility(shows, layers, withSiblings);
    if (!isVisible())
        getInterface().forgetChosenFolder();
    // Goes on only when the tree comes into view, not on calls while it is seen, and only for the
    // instrument's own list; a module's list stays where it was.
    if (wasVisible || !isVisible() || getListName())
        return;
    getInterface().showFolderOfPreset();
    showCurrentFolder();
}

void AM_View_PresetManager::choose(PresetFolder& folder) {
    getInterface().choosePresetFolder(folder, getListName());
}

// --- The mouse

bool AM_View_PresetManager::mouseDown(AM_Point point, int modifiers) {
    thumbDragging = false;
    const bool isMenu = modifiers & platform::ModifierSecondary;
    // Right of the rows lies the scroll bar. A menu opened there belongs to no folder.
    if (point.x >= bounds.x + getRowWidth(unitsPerStep > 0))
        return isMenu ? showFolderMenu(point, nullptr) : grabThumb(point);
    PresetFolder* const folder = folderAtPoint(point);
    if (!folder)
        return false;
    if (isMenu)
        return showFolderMenu(point, folder);
    // At depth 2 the box ends 32 units from the left, just behind the triangle that drawRow()
    // paints between 22 and 30. The indent before it folds too; a folder without children is
    // chosen wherever it is hit.
    const float boxEnd = static_cast<float>(folder->getDepth()) * k_Indent + 12;
    if (point.x - bounds.x >= boxEnd || !hasChildren(*folder))
        choose(*folder);
    else
        folder->setCollapsed(!folder->isCollapsed());
    redraw();
    return false;
}

void AM_View_PresetManager::mouseDrag(AM_Point point) {
    dragThumb(dragStart.y, point.y, PresetFolder::countFolders(getRoot(), false) - getNumFittingRows());
}

void AM_View_PresetManager::mouseDoubleClick(AM_Point point, int modifiers) {
    if (point.x >= bounds.x + getRowWidth(unitsPerStep > 0)) {
        PresetPane::mouseDoubleClick(point, modifiers);
        return;
    }
    PresetFolder* const folder = folderAtPoint(point);
    if (!folder || !hasChildren(*folder))
        return;
    folder->setCollapsed(!folder->isCollapsed());
    redraw();
}

void AM_View_PresetManager::mouseWheel(int steps, int) {
    // Only the top is checked here; draw() limits the other end, where it knows the number of
    // rows.
    scrollPosition = std::max(scrollPosition - steps, 0);
    redraw();
}

// --- Presets that are dragged here

bool AM_View_PresetManager::mouseDragEnter(AM_Point point, int, int type) {
    const PresetFolder* const folder = type == AM_DragDropType_PresetFile ? folderAtPoint(point) : nullptr;
    const std::string path = folder ? folder->getPath() : "";
    if (path != markedFolder) {
        markedFolder = path;
        redraw();
    }
    return folder;
}

void AM_View_PresetManager::mouseDragLeave() {
    if (!std::exchange(markedFolder, {}).empty())
        redraw();
}

bool AM_View_PresetManager::mouseDragDrop(AM_Point point, int modifiers, int type, int size, const char* data) {
    const PresetFolder* const folder = type == AM_DragDropType_PresetFile ? folderAtPoint(point) : nullptr;
    mouseDragLeave();
    if (!folder)
        return false;
    // The work waits for timer(), so this call returns to the drag first. Path and data are
    // copied, since neither the folder object nor the buffer need exist by then. A second drop
    // before the timer replaces the first.
    drop = Drop{folder->getPath(), std::string(data, size), (modifiers & platform::ModifierControl) != 0};
    setTimerEnabled(true);
    return true;
}

void AM_View_PresetManager::timer() {
    // The timer is switched off and the drop emptied before the work, so each drop is handled
    // once. If its folder has gone meanwhile, nothing happens.
    setTimerEnabled(false);
    const std::optional<Drop> dropped = std::exchange(drop, {});
    if (PresetFolder* const folder = dropped ? findFolder(dropped->folder) : nullptr)
        getInterface().dropPresets(dropped->paths, *folder, dropped->copies, getListName());
}

// --- Menus

bool AM_View_PresetManager::showFolderMenu(AM_Point point, const PresetFolder* folder) {
    // The entries hold a path or a copied file object, not the folder pointer, as the list can be
    // read anew before one is picked.
    ControlMenu menu(*this, point);
    menu.add("refresh", [this] {
        getInterface().rescanPresets(getListName());
        openTree();
    });
    // A folder at depth 4 can still get one at depth 5, which is the last level.
    if (folder && folder->getDepth() < k_MaxParentDepth) {
        menu.addSeparator();
        menu.add("create new folder", [this, path = folder->getPath()] {
            PresetFolder* const parent = findFolder(path);
            if (!parent)
                return;
            // createPresetFolder() takes no parent, so the parent has to be the chosen folder.
            choose(*parent);
            parentOfNew = path;
            getViewMan()->startTextInput(this, k_MaxNameBytes, k_NewFolder, k_NewFolderTag, false,
                                         "New folder in " + parent->getDisplayName());
        });
    }
    menu.add("open folder", [this, chosen = folder ? std::optional(folder->getFolderObject()) : std::nullopt] {
        if (chosen)
            getInterface().revealFile(*chosen);
    });
    menu.addSeparator();
    // A choice is stored at once but shows only when openTree() next runs on a long tree.
    const int levels = menu.addSubMenu("on open expand to");
    for (int level = 0; level <= k_AllLevels; ++level)
        menu.addCheck(
            k_ExpansionLevels[level], level == expansionLevel,
            [this, level] {
                expansionLevel = level;
                getViewMan()->getPreferencesStorage().setPreference(k_PreferenceGroup, k_PreferenceKey,
                                                                    k_ExpansionLevels[level], 0, 1, true);
            },
            levels);
    markedFolder = folder ? folder->getPath() : "";
    menu.whenClosed([this] {
        markedFolder.clear();
        redraw();
    });
    redraw();
    return menu.show();
}

void AM_View_PresetManager::createFolder(const std::string& name) {
    debugLog("New folder '%s'", name);
    // The untouched suggestion counts as no name, so a folder can't be called "new" here.
    if (name.empty() || name == k_NewFolder || !getViewMan()->isTextConfirmed())
        debugLog("zero length - preset folder creation discarted");
    else if (PresetFolder* const parent = findFolder(parentOfNew)) {
        if (parent != getCurrentFolder()) // the user has looked elsewhere meanwhile
            choose(*parent);
        if (!getInterface().createPresetFolder(name, getListName()))
            return;
        PresetFolder* const current = getCurrentFolder(); // the parent, as it was read anew
        if (!current)
            return;
        current->setCollapsed(false);
        const std::string& path = current->getPath();
        // Paths end with their separator, so the last character also closes the new one: "a/b/"
        // and "c" give "a/b/c/".
        if (PresetFolder* const created = findFolder(path + cleanPresetName(name) + path.back()))
            choose(*created); // the next sound is to be saved there
    }
    redraw();
}

// --- Drawing

void AM_View_PresetManager::draw(AM_Context& context) {
    paintBackground(context);
    removeScrollBar();
    const PresetFolder* const root = getRoot();
    const int numRows = PresetFolder::countFolders(root, false), numFitting = getNumFittingRows();
    // Closed folders or a shorter list may have left the position behind the end.
    scrollPosition = std::min(scrollPosition, std::max(numRows - numFitting, 0));

    context.pushClip();
    const bool scrolls = numFitting > 0 && numFitting < numRows;
    context.clipTo({bounds.x, bounds.y, scrolls ? bounds.width - k_ScrollBarWidth : bounds.width, bounds.height});
    AM_Rect rect{bounds.x, bounds.y + labelOffset, getRowWidth(scrolls), k_RowHeight};
    int row = 0;
    // Walks from the root even when scrolled, since only the folds above tell which folder stands
    // in a row.
    for (const PresetFolder* folder = root; folder && row < scrollPosition + numFitting;
         folder = getNextShown(*folder), ++row)
        if (row >= scrollPosition) {
            drawRow(context, *folder, rect);
            rect.y += k_RowHeight;
        }
    context.popClip();
    if (scrolls)
        paintScrollBar(context, {bounds.x + getRowWidth(true) + 2.5f, bounds.y + 2.5f, 11, bounds.height - 5}, false,
                       numFitting, numRows);
}

void AM_View_PresetManager::drawRow(AM_Context& context, const PresetFolder& folder, const AM_Rect& row) const {
    const bool isCurrent = &folder == getCurrentFolder();
    paintHighlight(context, row, isCurrent ? getColour(Colour_HiliteBack) : nullptr);
    if (folder.getPath() == markedFolder)
        paintFrame(context, row);
    const AM_Colour* const hilite = isCurrent ? getColour(Colour_HiliteText) : nullptr;
    context.setColour(0x000000FFu);
    context.setPaintColour(hilite ? hilite : getColour(Colour_Text));

    const float indent = static_cast<float>(folder.getDepth()) * k_Indent;
    if (hasChildren(folder)) {
        const float x = row.x + indent + 2, y = row.y + 6;
        // Points right when closed, down when open. At depth 1 it lies between 12 and 20 units and
        // the name is set at 26, which stays the same without a triangle.
        const AM_Vec2 closed[] = {{x + 2, y}, {x + 7, y + 4}, {x + 2, y + 8}},
                      open[] = {{x, y + 2}, {x + 8, y + 2}, {x + 4, y + 7}};
        context.fillPolygon(folder.isCollapsed() ? closed : open, 3);
    }
    paintLabel(context, folder.getDisplayName(), row, indent + 16);
}
