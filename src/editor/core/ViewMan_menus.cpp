/*
 * Shows popup menus, carries out what is chosen in them and runs the commands that are named by a
 * four-character code. One table holds the codes with their labels and functions:
 * addCommandMenuItems() offers its labelled rows, and handleCommand() finds a row by its code and
 * runs it. The functions for the selection and the message box do nothing when there is none. The
 * rest builds the menu of images by category and tells the controls which name is highlighted.
 */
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
    // A menu with one item or none isn't opened. The answer is false either way, so callers can't
    // tell from it whether a menu came up.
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
    // The settings of the owner and the selection are recorded before the action changes them. The
    // owner is tested again afterwards, as the action may have deleted it.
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

constexpr int k_StepsWithAlt = 100; // after the first one, one a tick

/// Moves and scales the selection by the figures of the root view.
void transformSelection(AM_ViewMan& viewMan, const std::string&) {
    AM_ViewControl* const control = viewMan.getSelectedControl();
    const AM_RootView* const root = viewMan.getRootView();
    if (!control || !root)
        return;
    const float dx = static_cast<float>(root->transformX), dy = static_cast<float>(root->transformY);
    // The root's figures are percentages: 100 gives a factor of 1 and 150 gives 1.5. With both at
    // 100 nothing is scaled, and the undo step is recorded as a mere move. Either kind is pushed
    // before the bounds change.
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
void repeatSelection(AM_ViewMan& viewMan, const std::string&) {
    AM_ViewControl* control = viewMan.getSelectedControl();
    const AM_ViewControl* const prototype = control ? control->getPrototype() : nullptr;
    if (!prototype || !viewMan.getRootView())
        return;
    const float dx = control->getBounds().x - prototype->getBounds().x;
    const float dy = control->getBounds().y - prototype->getBounds().y;
    const int count = viewMan.getRootView()->cloneArrayCount;
    AM_STD::debugLog("doing %d clones now...", count);
    const GestureScope step(viewMan.getGesture(), "array"); // one undo step for all
    // Starts at 2 because the prototype and its first clone already count. With a count of 5, a
    // prototype at x 10 and a clone at x 50, three more follow at 90, 130 and 170, each made from
    // the one before. A failed clone ends the row.
    for (int i = 2; i < count && control; i++) {
        control = control->cloneControl(false, nullptr, dx, dy);
        viewMan.collectSelection();
        viewMan.setActiveControl(control);
    }
    viewMan.refreshTools();
}

/// AM_Rect::alignTo explains the code.
template <int code> void alignSelection(AM_ViewMan& viewMan, const std::string&) {
    AM_ViewControl* const control = viewMan.getSelectedControl();
    if (!control || !viewMan.hasMultipleSelection())
        return;
    control->pushBoundsUndo("move", AM_ViewControl::UndoMove, false, false);
    control->alignBounds(code, control->getBounds(), true);
    viewMan.validateUndo();
}

void openAddress(AM_ViewMan& viewMan, const std::string& text) {
    if (const std::string address = text.empty() ? k_HomePage : text; viewMan.getDesktop() && !address.empty())
        viewMan.getDesktop()->open(address);
}

void openFolder(AM_ViewMan& viewMan, const std::string& text) {
    // Without this test an empty text would open the home page, which openAddress() takes in its
    // place.
    if (!text.empty())
        openAddress(viewMan, text);
}

template <void (AM_View_IModalMessageBox::*reaction)()> void answerBox(AM_ViewMan& viewMan, const std::string&) {
    // The box reacts first and is dismissed afterwards. handleKeyEvent() comes here too, with
    // Return for confirm and Escape for abort.
    if (AM_View_IModalMessageBox* const box = viewMan.getCurrentMessageBox()) {
        (box->*reaction)();
        box->dismiss();
    }
}

/// What buttons can do. Those without a label aren't offered in menus.
struct Command {
    int code;
    const char* label;
    void (*run)(AM_ViewMan& viewMan, const std::string& text);
};

constexpr Command k_Commands[] = {
    {fourCharacters("nepr"), "next preset",
     [](AM_ViewMan& viewMan, const std::string& list) { viewMan.stepPresets(true, list); }},
    {fourCharacters("pvpr"), "prev preset",
     [](AM_ViewMan& viewMan, const std::string& list) { viewMan.stepPresets(false, list); }},
    {fourCharacters("undo"), "undo", [](AM_ViewMan& viewMan, const std::string&) { viewMan.undo(); }},
    {fourCharacters("redo"), "redo", [](AM_ViewMan& viewMan, const std::string&) { viewMan.redo(); }},
    {fourCharacters("xfrm"), "transform", transformSelection},
    {fourCharacters("xarr"), "array", repeatSelection},
    {fourCharacters("alnt"), "align top", alignSelection<2>},
    {fourCharacters("alnl"), "align left", alignSelection<12>},
    {fourCharacters("alnr"), "align right", alignSelection<24>},
    {fourCharacters("alnb"), "align bottom", alignSelection<4>},
    {fourCharacters("_web"), "go website", openAddress},
    {fourCharacters("_lnk"), nullptr, openAddress},
    {fourCharacters("_dir"), nullptr, openFolder},
    {fourCharacters("rmaM"), "clear all MIDI assigns",
     [](AM_ViewMan& viewMan, const std::string&) { viewMan.clearAllMidiAssignments(); }},
    {fourCharacters("mmCC"), "message box confirm", answerBox<&AM_View_IModalMessageBox::onConfirmButtonClicked>},
    {fourCharacters("mmDC"), "message box disagree", answerBox<&AM_View_IModalMessageBox::onDisagreeButtonClicked>},
    {fourCharacters("mmAC"), "message box abort", answerBox<&AM_View_IModalMessageBox::onAbortButtonClicked>},
};

} // namespace

void AM_ViewMan::addCommandMenuItems(ControlMenu& menu, int& command) {
    // Choosing an item only writes its code into command. The items keep a reference to that
    // variable, so it has to live as long as they can be chosen.
    for (const Command& entry : k_Commands)
        if (entry.label)
            menu.add(entry.label, [&command, code = entry.code] { command = code; });
}

bool AM_ViewMan::isBrowserOpen() const {
    const AM_ViewControl* const folders = findControl("_PresetFolders");
    return folders && folders->isVisible();
}

void AM_ViewMan::stepPresets(bool forward, const std::string& list) {
    // Alt is read from lastModifiers, which the input handlers set, as a command carries no
    // modifiers. One step is taken below at once and 100 more are left pending, as a negative
    // number for going back.
    if (lastModifiers & platform::ModifierAlt)
        pendingPresetSteps = forward ? k_StepsWithAlt : -k_StepsWithAlt;
    const char* const listName = list.empty() ? nullptr : list.c_str();
    // Once the browser has closed, nobody sees which folder was chosen there.
    if (!listName && !isBrowserOpen() && !viewInterface.getCurrentPreset(nullptr))
        viewInterface.showFolderOfPreset();
    forward ? viewInterface.goNextPreset(listName) : viewInterface.stepPreset(listName);
}

void AM_ViewMan::handleCommand(int code, std::string_view text, void*) {
    const auto command = std::find_if(std::begin(k_Commands), std::end(k_Commands),
                                      [=](const Command& entry) { return entry.code == code; });
    // A code that isn't in the table does nothing.
    if (command != std::end(k_Commands))
        command->run(*this, std::string(text));
}

// --- Image categories

static constexpr const char* k_ImageCategories[] = {"no path",    "Shapes", "Controls", "Panes",
                                                    "Animations", "Icons",  "Stickers", "Other"};

int AM_ViewMan::getNumImageCategories() {
    return static_cast<int>(std::size(k_ImageCategories));
}

int AM_ViewMan::findImageCategory(std::string_view name) {
    // The position in the table is the category's number, so "Icons" gives 5. An unknown name
    // gives 0, the same as "no path".
    const auto found = std::find(std::begin(k_ImageCategories), std::end(k_ImageCategories), name);
    return found == std::end(k_ImageCategories) ? 0 : static_cast<int>(found - std::begin(k_ImageCategories));
}

const char* AM_ViewMan::getImageCategoryName(int index) {
    return k_ImageCategories[index >= 0 && index < getNumImageCategories() ? index : 0];
}

using GraphicsByName = std::unordered_map<std::string_view, const AM_Graphic*>;

/// In the order of AM_Graphic::findGraphic: the first one of a name is what a skin means by it.
static void collectByName(const AM_Graphic* graphic, int themeIndex, GraphicsByName& found) {
    for (; graphic; graphic = graphic->getNextGraphic()) {
        // try_emplace() keeps an entry that is already there, so earlier graphics win over later
        // ones, and a graphic over its own frames. The keys only view the names and mustn't
        // outlive them.
        if (graphic->getThemeIndex() == themeIndex)
            found.try_emplace(graphic->getName(), graphic);
        collectByName(graphic->getFirstFrame(), themeIndex, found);
    }
}

void AM_ViewMan::addImageMenuItems(ControlMenu& menu, int parent, const std::function<void(AM_Graphic*)>& choose) {
    // Indexed by category. The first place holds the parent itself, so that images of category 0
    // go straight into it, like those with an unknown number.
    std::vector<int> menus = {parent};
    for (int i = 1; i < getNumImageCategories(); i++)
        menus.push_back(menu.addSubMenu(getImageCategoryName(i), parent));
    GraphicsByName found;
    // The current theme goes first, so that its graphic hides one of the same name from theme 0.
    // If theme 0 is the current one, the second round adds nothing.
    for (const int theme : {currentThemeIndex, 0})
        collectByName(getFirstGraphic(), theme, found);
    // Only top-level graphics are offered, but frames count for the names: one whose name a frame
    // bears earlier is left out. For a name of another theme the lookup yields null, which matches
    // nothing.
    for (AM_Graphic* graphic = getFirstGraphic(); graphic; graphic = graphic->getNextGraphic())
        if (graphic->getStateFlag() && found[graphic->getName()] == graphic) {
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
        // tell() reads highlightName when it is called, so the old name must be switched off
        // before the new one replaces it. An unchanged name is only sent again as on. Names are
        // compared after the cut to 31, as the stored one was cut too.
        if (!highlightName.empty())
            tell(0);
        highlightName = newName;
    }
    tell(1);
}

bool AM_ViewMan::hasMidiLearnPane() const {
    return findControl("MidiLearnPane") != nullptr;
}
