#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/Desktop.h"
#include "editor/core/MenuView.h"
#include "editor/core/MessageBox.h"
#include "editor/core/Overlay.h"
#include "editor/core/ProductLinks.h"
#include "editor/core/RootView.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cstring>

// --- Showing

void AM_ViewMan::sortMenus() {
    AM_STD::debugLog("AM_ViewMan::sortMenus() is not yet ready to go (Cocoa menu Index bug)");
}

bool AM_ViewMan::showPopupMenu(PopupMenu menu) {
    if (menu.items.size() > 1) {
        overlays->openMenu(std::make_unique<MenuView>(*this, std::move(menu), overlays->getPointer()));
        if (desktop)
            desktop->takeKeyboardFocus();
    }
    return false;
}

void AM_ViewMan::dispatchMenuCommand(AM_ViewControl* owner, int code, const AM_MenuItem& item) {
    if (!owner || !item.action)
        return;
    const ControlRef<AM_ViewControl> ownerRef = owner;
    if (code == k_EditMenu && owner->isInEditMode()) {
        addSettingsUndo(*owner, "edit");
        for (const ControlRef<AM_ViewControl>& control : selection)
            if (control)
                addSettingsUndo(*control, "edit");
    }
    item.action();
    if (ownerRef && code == k_EditMenu)
        ownerRef->settingsChanged();
    if (ownerRef)
        ownerRef->redraw();
}

// --- Commands

namespace {

struct Command {
    int code;
    const char* label;
};

constexpr Command k_Commands[] = {
    {fourCharacters("nepr"), "next preset"},
    {fourCharacters("pvpr"), "prev preset"},
    {fourCharacters("undo"), "undo"},
    {fourCharacters("redo"), "redo"},
    {fourCharacters("xfrm"), "transform"},
    {fourCharacters("xarr"), "array"},
    {fourCharacters("alnt"), "align top"},
    {fourCharacters("alnl"), "align left"},
    {fourCharacters("alnr"), "align right"},
    {fourCharacters("alnb"), "align bottom"},
    {fourCharacters("_web"), "go website"},
    {fourCharacters("rmaM"), "clear all MIDI assigns"},
    {fourCharacters("mmCC"), "message box confirm"},
    {fourCharacters("mmDC"), "message box disagree"},
    {fourCharacters("mmAC"), "message box abort"},
};

constexpr int k_StepsWithAlt = 100; // after the first one, one a tick

/// Moves and scales the selection by the figures of the root view.
void transformSelection(AM_ViewMan& viewMan) {
    AM_ViewControl* const control = viewMan.getSelectedControl();
    const AM_RootView* const root = viewMan.getRootView();
    if (!control || !root)
        return;
    const float dx = static_cast<float>(root->transformX), dy = static_cast<float>(root->transformY);
    const float scaleX = static_cast<float>(root->transformWidth) * 0.01f,
                scaleY = static_cast<float>(root->transformHeight) * 0.01f;
    const bool isMove = scaleX == 1 && scaleY == 1;
    if (isMove)
        control->pushBoundsUndo("move", AM_ViewControl::UndoMove, false, false);
    else
        control->pushBoundsUndo("scale", AM_ViewControl::UndoResize, true, false);
    control->moveBy(dx, dy, false, true);
    if (!isMove)
        control->scaleBy(scaleX, scaleY, false, true);
    viewMan.validateUndo();
}

/// Continues the row that a control and its clone have begun.
void repeatSelection(AM_ViewMan& viewMan) {
    AM_ViewControl* control = viewMan.getSelectedControl();
    const AM_ViewControl* const prototype = control ? control->getPrototype() : nullptr;
    if (!prototype || !viewMan.getRootView())
        return;
    const float dx = control->getBounds().x - prototype->getBounds().x;
    const float dy = control->getBounds().y - prototype->getBounds().y;
    const int count = viewMan.getRootView()->cloneArrayCount;
    AM_STD::debugLog("doing %d clones now...", count);
    const GestureScope step(viewMan.getGesture(), "array"); // one undo step for all
    for (int i = 2; i < count && control; i++) {
        control = control->cloneControl(false, nullptr, dx, dy);
        viewMan.collectSelection();
        viewMan.setActiveControl(control);
    }
    viewMan.refreshTools();
}

/// AM_Rect::alignTo explains the code.
void alignSelection(AM_ViewMan& viewMan, int code) {
    AM_ViewControl* const control = viewMan.getSelectedControl();
    if (!control || !viewMan.hasMultipleSelection())
        return;
    control->pushBoundsUndo("move", AM_ViewControl::UndoMove, false, false);
    control->alignBounds(code, control->getBounds(), true);
    viewMan.validateUndo();
}

} // namespace

void AM_ViewMan::addCommandMenuItems(ControlMenu& menu, int& command) {
    for (const Command& entry : k_Commands)
        menu.add(entry.label, [&command, code = entry.code] { command = code; });
}

void AM_ViewMan::handleCommand(int code, std::string_view text, void*) {
    const std::string argument(text);
    const char* const listName = argument.empty() ? nullptr : argument.c_str();
    const bool manySteps = lastModifiers & platform::ModifierAlt;
    const auto answerBox = [&](void (AM_View_IModalMessageBox::*reaction)()) {
        if (!currentMessageBox)
            return;
        ((*currentMessageBox).*reaction)();
        currentMessageBox->dismiss();
    };

    switch (code) {
    case fourCharacters("nepr"):
        if (manySteps)
            pendingPresetSteps = k_StepsWithAlt;
        viewInterface.goNextPreset(listName);
        break;
    case fourCharacters("pvpr"):
        if (manySteps)
            pendingPresetSteps = -k_StepsWithAlt;
        viewInterface.stepPreset(listName);
        break;
    case fourCharacters("undo"):
        undo();
        break;
    case fourCharacters("redo"):
        redo();
        break;
    case fourCharacters("xfrm"):
        transformSelection(*this);
        break;
    case fourCharacters("xarr"):
        repeatSelection(*this);
        break;
    case fourCharacters("alnt"):
        alignSelection(*this, 2);
        break;
    case fourCharacters("alnl"):
        alignSelection(*this, 12);
        break;
    case fourCharacters("alnr"):
        alignSelection(*this, 24);
        break;
    case fourCharacters("alnb"):
        alignSelection(*this, 4);
        break;
    case fourCharacters("_web"):
    case fourCharacters("_lnk"):
        if (desktop && (!argument.empty() || *k_HomePage))
            desktop->open(argument.empty() ? k_HomePage : argument);
        break;
    case fourCharacters("_dir"):
        if (desktop && !argument.empty())
            desktop->open(argument);
        break;
    case fourCharacters("rmaM"):
        clearAllMidiAssignments();
        break;
    case fourCharacters("mmCC"):
        answerBox(&AM_View_IModalMessageBox::onConfirmButtonClicked);
        break;
    case fourCharacters("mmDC"):
        answerBox(&AM_View_IModalMessageBox::onDisagreeButtonClicked);
        break;
    case fourCharacters("mmAC"):
        answerBox(&AM_View_IModalMessageBox::onAbortButtonClicked);
        break;
    }
}

// --- Image categories

static constexpr const char* k_ImageCategories[] = {"no path",    "Shapes", "Controls", "Panes",
                                                    "Animations", "Icons",  "Stickers", "Other"};

int AM_ViewMan::getNumImageCategories() {
    return static_cast<int>(std::size(k_ImageCategories));
}

int AM_ViewMan::findImageCategory(std::string_view name) {
    const auto found = std::find(std::begin(k_ImageCategories), std::end(k_ImageCategories), name);
    return found == std::end(k_ImageCategories) ? 0 : static_cast<int>(found - std::begin(k_ImageCategories));
}

const char* AM_ViewMan::getImageCategoryName(int index) {
    return k_ImageCategories[index >= 0 && index < getNumImageCategories() ? index : 0];
}

void AM_ViewMan::addImageMenuItems(ControlMenu& menu, int parent, const std::function<void(AM_Graphic*)>& choose) {
    std::vector<int> menus = {parent};
    for (int i = 1; i < getNumImageCategories(); i++)
        menus.push_back(menu.addSubMenu(getImageCategoryName(i), parent));
    for (AM_Graphic* graphic = getFirstGraphic(); graphic; graphic = graphic->getNextGraphic())
        if (graphic->getStateFlag()) {
            const int category = graphic->getPath();
            const bool isKnown = category >= 0 && category < getNumImageCategories();
            menu.add(
                graphic->getName(), [choose, chosen = ControlRef<AM_Graphic>(graphic)] { choose(chosen.get()); },
                isKnown ? menus[category] : parent);
        }
}

// --- Highlight

void AM_ViewMan::setHighlightedName(std::string_view name) {
    static constexpr size_t k_MaxNameLength = 31;
    const auto tell = [this](int isOn) {
        if (rootControl)
            rootControl->sendMessage(AM_Type_Control, AM_Message_Highlight, isOn, highlightName.data());
    };
    const std::string newName = cutText(std::string(name).c_str(), k_MaxNameLength);
    if (newName != highlightName) {
        if (!highlightName.empty())
            tell(0);
        highlightName = newName;
    }
    tell(1);
}

bool AM_ViewMan::hasMidiLearnPane() const {
    return findControl("MidiLearnPane") != nullptr;
}
