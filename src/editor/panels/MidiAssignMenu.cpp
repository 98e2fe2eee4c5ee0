/*
 * Shows the table of MIDI assignments and edits it by mouse and menu. A press copies the row into
 * pressedAssign; a menu or a drag makes a changed copy, which goes to store() or add(). As the
 * table can change meanwhile, an existing row is looked up again by its content before it is
 * altered in the map and announced to "Preferences". A row being added lives in pendingAssign,
 * outside the map, until a parameter or a selected mode is chosen for it. During a drag the table
 * isn't refreshed, so drag has to be reset before calls that rely on update().
 */
#include "editor/panels/MidiAssignMenu.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "storage/PreferencesView.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

using AM_STD::debugLog;

namespace {

constexpr const char* k_Colours[] = {"Background",       "Border",           "Text",          "BackgroundInactive",
                                     "BorderInactive",   "TextInactive",     "TextHighLight", "ScrollbarBG",
                                     "ScrollbarHandle",  "HeaderTextColour", "currentRowBG",  "currentRowText",
                                     "toolbarInactiveBG"};
constexpr const char* k_Graphics[] = {"ScrollUp", "ScrollDown", "Delete"};

constexpr int k_LastChannel = 16, k_LastController = 127;
constexpr float k_UnitsPerChannel = 8.5f, k_UnitsPerController = 7; // of a drag

/// These drive whatever parameter was touched last.
bool isSelectedMode(AM_MidiMode mode) {
    return mode == AM_MidiMode_Selected || mode == AM_MidiMode_FineSelected;
}

bool isLearnable(const AM_ParamInfo& parameter) {
    return parameter.kind() < AM_Param_Meter &&
           !parameter.has(AM_ParamFlag_NotSaved | AM_ParamFlag_NotLearnable | AM_ParamFlag_Hidden) &&
           parameter.minValue != parameter.maxValue;
}

/// "VCF9" comes before "VCF10".
bool isBefore(const std::string& a, const std::string& b) {
    // Names of different length count as numbered alike when the longer one starts with the
    // shorter without its last character: "VCF9" without the 9 is "VCF", which begins "VCF10", so
    // the shorter comes first. The addresses tell which of the two a is.
    if (a.size() != b.size()) {
        const std::string &shorter = a.size() < b.size() ? a : b, &longer = a.size() < b.size() ? b : a;
        if (longer.starts_with(std::string_view(shorter).substr(0, shorter.size() - 1)))
            return &a == &shorter;
    }
    return a < b;
}

} // namespace

const AM_ControlTypeInfo AM_View_MidiAssignMenu::typeInfo = {"MidiAssignMenu", 430, 12, k_LabelBelowLeft,
                                                             createControlOf<AM_View_MidiAssignMenu>};

AM_View_MidiAssignMenu::AM_View_MidiAssignMenu(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds) {
    setNumberedName("MidiAssignMenu");
    setupControl({.colours = k_Colours, .graphics = k_Graphics, .wantsTimer = true});
    // The last entry of the mode menu; showValueMenu() offers the modes from Normal up to this
    // one.
    lastMode = viewMan->getProcessDescription().extendedMidiLearn ? AM_MidiMode_Semitone : AM_MidiMode_Fine;
    // The first content of a new row. Later changes to such a row stay here, also when it is
    // closed without being added.
    pendingAssign.channel = pendingAssign.controller = 1;
    pendingAssign.parameter = 0;
    pendingAssign.mode = AM_MidiMode_Normal;
    pendingAssign.type = AM_MidiType_Continuous7bit;
    collectParameters();
    updateLayout();
}

/// What the menu of parameters offers.
void AM_View_MidiAssignMenu::collectParameters() {
    AM_View_Interface& viewInterface = getInterface();
    for (int i = 0; i < viewInterface.getNumParameters(true); ++i) {
        const AM_ParamInfo* const parameter = viewInterface.getParameterInfo(i, true);
        if (!parameter || !isLearnable(*parameter))
            continue;
        // The parameter is kept even if its module turns out to have no name, but
        // showParameterMenu() goes by module names and so doesn't list it then.
        learnableParameters.push_back(parameter);
        const AM_ObjectNameRecord* const module = viewInterface.getModule(parameter->moduleIndex);
        if (!module || !module->shortId[0])
            debugLog(module ? "what?? no module name?" : "no module info???");
        else if (findNameIndex(moduleNames, module->shortId) < 0)
            moduleNames.push_back(module->shortId);
    }
    std::stable_sort(learnableParameters.begin(), learnableParameters.end(),
                     [](const auto* a, const auto* b) { return std::string_view(a->name) < b->name; });
    std::sort(moduleNames.begin(), moduleNames.end(), isBefore);
}

// --- The assignments

MidiAssignMap* AM_View_MidiAssignMenu::getMap() const {
    // Null without a view of the preferences; getAssigns() then gives an empty table, so code that
    // has found a row can use the map unchecked.
    AM_PreferencesView* const preferences = getViewMan()->getPreferencesView();
    return preferences ? &preferences->getMidiAssignMap() : nullptr;
}

std::vector<AM_MidiAssign> AM_View_MidiAssignMenu::getAssigns() const {
    MidiAssignMap* const map = getMap();
    return map ? map->getAssigns() : std::vector<AM_MidiAssign>();
}

/// Not during a drag: its row could become another one.
void AM_View_MidiAssignMenu::update() {
    if (drag == Drag::None && mapWatch.update(*getViewMan()))
        redraw();
}

void AM_View_MidiAssignMenu::receiveCom(const char* subject, const char* body) {
    debugLog("AM_View_MidiAssignMenu::receiveCom: %s %s", subject, body);
    if (drag == Drag::None && mapWatch.update(*getViewMan(), subject, body))
        redraw();
}

void AM_View_MidiAssignMenu::timer() {
    if (isVisible())
        update();
    const bool isOpen = deleteAllPane && deleteAllPane->isVisible();
    if (isOpen != paneWasOpen)
        redraw(); // the button that opens it looks different
    paneWasOpen = isOpen;
}

void AM_View_MidiAssignMenu::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    // The state is taken before and after the base class does its work, because a call needn't
    // change it. Only a change from hidden to visible hides the other control and refreshes the
    // table.
    const bool wasVisible = isVisible();
    AM_FontControl::changeVisibility(shows, layers, withSiblings);
    if (!wasVisible && isVisible()) {
        hideControl(*getViewMan(), "PresetBrowserOVL");
        update();
    }
}

/// Where the row that was pressed is by now, or -1. Other instances change the table too, and the engine knows rows by
/// their number alone.
int AM_View_MidiAssignMenu::findPressedRow() {
    getViewMan()->loadMidiAssignMap(); // other processes tell nobody
    const std::vector<AM_MidiAssign> assigns = getAssigns();
    // The old number is tried first. If another instance has deleted row 1 meanwhile, pressed row
    // 4 is found at 3; of several equal rows the first is taken. When the row is gone, currentRow
    // becomes -1 too.
    if (currentRow >= 0 && currentRow < static_cast<int>(assigns.size()) && assigns[currentRow] == pressedAssign)
        return currentRow;
    const auto found = std::find(assigns.begin(), assigns.end(), pressedAssign);
    currentRow = found == assigns.end() ? -1 : static_cast<int>(found - assigns.begin());
    return currentRow;
}

/// The pressed row's new content.
void AM_View_MidiAssignMenu::store(const AM_MidiAssign& changed) {
    redraw();
    if (isNewRow()) {
        pendingAssign = changed;
        return;
    }
    // An unchanged row is neither looked up nor sent. A row that was found also proves that there
    // is a map, so getMap() isn't null below.
    const int row = changed == pressedAssign ? -1 : findPressedRow();
    if (row < 0)
        return;
    // pressedAssign follows along, so that a further change of the same row finds it by its new
    // content.
    pressedAssign = changed;
    getMap()->replaceAssign(row, changed);
    send("SINGLE_MIDI_ASSIGN_CHANGED",
         AM_STD::formatText("%d->%s", row, MidiAssignMap::formatAssign(changed, getInterface())));
}

void AM_View_MidiAssignMenu::remove() {
    redraw();
    // The new row isn't in the map yet, so closing it is enough and nothing is sent.
    if (isNewRow()) {
        addingRow = false;
        currentRow = -1;
        return;
    }
    const int row = findPressedRow();
    if (row < 0)
        return;
    currentRow = -1;
    getMap()->removeAssign(row);
    send("SINGLE_MIDI_ASSIGN_DELETED", std::to_string(row));
}

void AM_View_MidiAssignMenu::add(const AM_MidiAssign& assign) {
    // Unlike store() and remove(), this leaves the map alone and just sends the message. The last
    // row of the table read after that becomes the current one, or -1 when the table is empty.
    addingRow = false;
    send("ADD_MIDI_ASSIGN", MidiAssignMap::formatAssign(assign, getInterface()));
    currentRow = static_cast<int>(getAssigns().size()) - 1;
    redraw();
}

void AM_View_MidiAssignMenu::send(const char* subject, const std::string& text) {
    getInterface().sendMessage("Preferences", subject, text.c_str());
    update();
}

// --- The mouse

bool AM_View_MidiAssignMenu::mouseDown(AM_Point point, int) {
    // update() does nothing while a drag is set, so a leftover one has to go first. The row found
    // below then belongs to the refreshed table.
    drag = Drag::None;
    update();
    const float x = point.x - bounds.x, y = point.y - bounds.y - headerOffsetY;
    // Written this way round to turn away NaN as well as points in the header.
    if (!(y >= 0))
        return false;
    if (y > listHeight + 3) {
        pressButton(point);
        return false;
    }
    const int column = findColumn(x);
    if (column == ScrollColumn) {
        const TableScrollBar::Part part = scrollBar.findPart(point, getScrollBarPosition());
        if (part == TableScrollBar::Up || part == TableScrollBar::Down) {
            scrollTo(scrollPosition + (part == TableScrollBar::Up ? -1 : 1));
            return false;
        }
        scrollBar.grab(point, getScrollBarPosition());
        drag = Drag::ScrollBar;
        return true;
    }
    // The gap below a row belongs to it. With rows 12 high and a gap of 3, y = 40 gives 2.67, the
    // third row shown; with scrollPosition 5 that is row 7 of the table.
    const float row = y / (getRowHeight() + gapYRow);
    return column >= 0 && row < static_cast<float>(getNumRows()) &&
           pressCell(point, static_cast<Column>(column), static_cast<int>(row) + scrollPosition);
}

/// A second click on the same place of the delete column would meet the next row.
void AM_View_MidiAssignMenu::mouseDoubleClick(AM_Point point, int modifiers) {
    if (findColumn(point.x - bounds.x) != DeleteColumn)
        AM_FontControl::mouseDoubleClick(point, modifiers);
}

bool AM_View_MidiAssignMenu::pressCell(AM_Point point, Column column, int row) {
    const std::vector<AM_MidiAssign> assigns = getAssigns();
    const int count = static_cast<int>(assigns.size());
    // addingRow counts as 1, so with 10 assignments row 10 exists just while a new one is being
    // added.
    if (row < 0 || row >= count + addingRow)
        return false;
    currentRow = row < count ? row : k_NewRow;
    // Copies, not references: pressedAssign is what findPressedRow() searches for, and
    // draggedAssign takes the changes of a drag until the button is released.
    pressedAssign = draggedAssign = row < count ? assigns[row] : pendingAssign;
    redraw();
    getViewMan()->draw(); // shows at once which row is meant
    debugLog("\tcurrentRow: %d", currentRow);

    switch (column) {
    case ParameterColumn:
        showParameterMenu(point);
        break;
    case ChannelColumn:
    case ControllerColumn:
        drag = Drag::Value;
        dragColumn = column;
        dragPoint = point;
        return true;
    case ModeColumn:
    case TypeColumn:
        showValueMenu(point, column);
        break;
    default:
        remove();
    }
    return false;
}

void AM_View_MidiAssignMenu::pressButton(AM_Point point) {
    constexpr float tolerance = 2;
    const auto isHit = [&](const AM_Rect& button) {
        return AM_Rect{button.x - tolerance, button.y - tolerance, button.width + 2 * tolerance,
                       button.height + 2 * tolerance}
            .contains(point);
    };
    if (isHit(getButton(false))) {
        addingRow = true;
        if (isSelectedMode(pendingAssign.mode))
            pendingAssign.mode = AM_MidiMode_Normal;
        scrollTo(getLastScrollPosition());
    }
    if (getAssigns().empty() || !isHit(getButton(true)))
        return;
    AM_ViewControl* const pane = deleteAllPane.get();
    // An attached pane takes over the question; if it is already open, the press does nothing.
    // Without one the view manager asks.
    if (!pane) {
        getViewMan()->askDeleteMidiAssignments();
    } else if (!pane->isVisible()) {
        pane->show();
        if (pane->getOrderLevel() != 0)
            getViewMan()->addToControlOrder(pane); // to the front
        pane->redraw();
        redraw();
    }
}

void AM_View_MidiAssignMenu::mouseDrag(AM_Point point) {
    if (drag == Drag::ScrollBar) {
        const float position = scrollBar.getDraggedPosition(point, getScrollBarPosition());
        // The bar gives a fraction of the way: 0.4 of a last position of 10 is row 4.
        scrollTo(static_cast<int>(std::lround(position * static_cast<float>(getLastScrollPosition()))));
    }
    if (drag != Drag::Value)
        return;
    const bool isChannel = dragColumn == ChannelColumn;
    const float unitsPerStep = isChannel ? k_UnitsPerChannel : k_UnitsPerController;
    // Upwards raises the value, as y grows downwards. With 7 units per step for controllers, 17
    // units make 2 steps; dragPoint moves on by 14, and the remaining 3 count towards the next
    // move. The clamp keeps the cast to int within range.
    const int steps = static_cast<int>(std::clamp((dragPoint.y - point.y) / unitsPerStep, -256.f, 256.f));
    if (steps == 0)
        return;
    dragPoint.y -= static_cast<float>(steps) * unitsPerStep; // small moves add up
    uint8_t& value = isChannel ? draggedAssign.channel : draggedAssign.controller;
    // The sum is an int, so it can't wrap before the clamp brings it to 1 to 16 or 1 to 127.
    // Controller 0 is out of reach here.
    value = static_cast<uint8_t>(std::clamp(value + steps, 1, isChannel ? k_LastChannel : k_LastController));
    redraw();
}

void AM_View_MidiAssignMenu::mouseUp(AM_Point) {
    // drag is cleared before store() runs, because the update() at the end of send() would be
    // skipped during a drag.
    if (std::exchange(drag, Drag::None) == Drag::Value)
        store(draggedAssign);
}

void AM_View_MidiAssignMenu::mouseWheel(int steps, int) {
    // One row per event, however many steps it reports.
    if (steps != 0)
        scrollTo(scrollPosition + (steps > 0 ? -1 : 1));
}

// --- Menus

void AM_View_MidiAssignMenu::showValueMenu(AM_Point point, Column column) {
    ControlMenu menu(*this, point);
    const auto addValues = [&](auto AM_MidiAssign::*member, std::span<const char* const> names, int first, int last) {
        for (int value = first; value <= last; ++value)
            menu.addCheck(names[value], value == pressedAssign.*member, [this, member, value] {
                // The copy is made when the entry is chosen; the member pointer lets the same code
                // set mode or type.
                AM_MidiAssign changed = pressedAssign;
                changed.*member = static_cast<std::remove_reference_t<decltype(changed.*member)>>(value);
                store(changed);
            });
    };
    const AM_MidiMode mode = pressedAssign.mode;
    // A row in one of the selected modes is offered that mode alone. The way out is the parameter
    // menu, which sets Normal along with the chosen parameter.
    if (column == TypeColumn)
        addValues(&AM_MidiAssign::type, MidiAssignMap::getTypeNames(), 0, k_NumMidiControllerTypes - 1);
    else if (isSelectedMode(mode))
        addValues(&AM_MidiAssign::mode, MidiAssignMap::getModeNames(), mode, mode);
    else
        addValues(&AM_MidiAssign::mode, MidiAssignMap::getModeNames(), AM_MidiMode_Normal, lastMode);
    menu.show();
}

void AM_View_MidiAssignMenu::showParameterMenu(AM_Point point) {
    ControlMenu menu(*this, point);
    const bool isNew = isNewRow(), isSelected = isSelectedMode(pressedAssign.mode);
    const int current = isNew || isSelected ? -1 : pressedAssign.parameter;
    const AM_MidiMode mode = isSelected ? AM_MidiMode_Normal : pressedAssign.mode;
    for (const std::string& name : moduleNames) {
        const AM_ObjectNameRecord* const module = getInterface().findConnectionByPath(name.c_str());
        int subMenu = moduleNames.size() == 1 ? 0 : -1; // the parameters of a single module need none
        for (const AM_ParamInfo* const parameter : learnableParameters) {
            if (!module || getInterface().getModule(parameter->moduleIndex) != module)
                continue;
            // Made at the first parameter that belongs to the module, so a module without one
            // leaves no empty submenu.
            if (subMenu < 0)
                subMenu = menu.addSubMenu(name);
            const int id = parameter->ParamID;
            menu.addCheck(
                parameter->name, id == current, [this, id, mode] { assign(id, mode); }, subMenu);
        }
    }
    // Offered for a new row; an existing one can't be turned into these here. The parameter goes
    // in as 0, since these modes don't name one.
    for (const AM_MidiMode selected : {AM_MidiMode_Selected, AM_MidiMode_FineSelected})
        if (isNew)
            menu.addCheck(MidiAssignMap::getModeNames()[selected], pendingAssign.mode == selected,
                          [this, selected] { assign(0, selected); });
    menu.show();
}

/// Completes the new row, or changes the one that was pressed.
void AM_View_MidiAssignMenu::assign(int parameter, AM_MidiMode mode) {
    // For a new row pressedAssign is the copy of pendingAssign made in pressCell(), so the
    // channel, controller and type set before are kept.
    AM_MidiAssign changed = pressedAssign;
    changed.parameter = parameter;
    changed.mode = mode;
    if (isNewRow())
        add(changed);
    else
        store(changed);
}

void AM_View_MidiAssignMenu::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Attach Pane", AM_Message_ListPanes, deleteAllPane);
    menu.addSeparator();
}

// --- The skin

void AM_View_MidiAssignMenu::getProperties(PropertyRows& rows) {
    AM_FontControl::getProperties(rows);
    rows.insert(rows.end(), {{"headerFontSize", &headerFontSize, 10, 50, 10, 1},
                             {"maxDisplayedRows", &maxDisplayedRows, 1, 70, 15},
                             {"gapYRow", &gapYRow, 1, 50, 5, 1},
                             {"gapXColumn", &gapXColumn, 1, 50, 10, 1},
                             {"rowHeightFactor", &rowHeightFactor, 1, 10, 1.2f, 0.1f},
                             {"headerOffsetY", &headerOffsetY, 1, 200, 100, 1},
                             {"offsetXRowIndex", &offsetXRowIndex, 1, 200, 50, 1},
                             {"widthParamName", &widths[ParameterColumn], 1, 200, 150, 1},
                             {"widthChannel", &widths[ChannelColumn], 1, 200, 100, 1},
                             {"widthControllerNr", &widths[ControllerColumn], 1, 200, 100, 1},
                             {"widthMode", &widths[ModeColumn], 1, 200, 100, 1},
                             {"widthResolution", &widths[TypeColumn], 1, 200, 100, 1},
                             {"widthScrollbar", &widths[ScrollColumn], 1, 200, 15, 1},
                             {"offsetXScrollbar", &offsetXScrollbar, 0, 200, 0, 1},
                             {"widthAddButton", &widthAddButton, 0, 200, 100, 1},
                             {"widthDeleteAll", &widthDeleteAll, 1, 200, 100, 1},
                             {"offsetXDeleteAll", &offsetXDeleteAll, 0, 200, 50, 1},
                             {"deleteAllPane", &deleteAllPane, getViewMan(), {.id = 1}}});
}

void AM_View_MidiAssignMenu::writeControl(std::string& skin) {
    updateLayout(); // the size follows from properties that can just have changed
    AM_FontControl::writeControl(skin);
}
