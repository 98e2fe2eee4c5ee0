/*
 * Keeps a grid of modules in one record, edits it by mouse and menu, and tells others about it. A
 * record that arrives at port 0 is checked, copied and then applied to the attached rack and the
 * modules' connection flags. A press picks a cell, a drag follows it, and the release switches or
 * moves the module there; a press on an empty cell opens a menu instead. Edits change the record
 * in place and then send the whole of it through the port. Menu actions refer to slots of the
 * record, so they compare the module's name before they run.
 */
#include "editor/panels/Grid.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/panels/Pane.h"
#include "editor/panels/Rack.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "platform/Input.h"

#include <algorithm>
#include <cmath>
#include <utility>

const AM_ControlTypeInfo AM_View_Grid::typeInfo = {"Grid", 200, 300, 0, createControlOf<AM_View_Grid>};

static constexpr int k_Kinds[] = {AM_Param_Complex, AM_Param_Data, 0x204, 0x304, 0x404};
static constexpr AM_ControlPortDescriptor k_Ports[] = {{0, "Grid Structure", k_Kinds}};
// The order is that of the Colours enum in Grid_draw.cpp, which serves as the index: Line is 3,
// TextOff is 10. A new colour has to go into both at the same place.
static constexpr const char* k_Colours[] = {"Background",   "Border",     "Dot",          "Line",
                                            "Text",         "Moduleback", "Moduleborder", "Moduleshade",
                                            "ModuleSelect", "TextSelect", "TextOff"};
static constexpr const char* k_Graphics[] = {"Background", "ModuleBG", "ModuleBGSelect"};

using Slot = AM_GridSlot;

AM_View_Grid::AM_View_Grid(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setupControl({.ports = k_Ports, .colours = k_Colours, .graphics = k_Graphics});
    setNumberedName("Grid");
}

// --- The structure

void AM_View_Grid::setParameterValue(int port, const AM_ParameterValue& value) {
    AM_ViewControl::setParameterValue(port, value);
    if (port != 0)
        return;
    const std::optional<AM_GridStructure> received = value.record<AM_GridStructure>();
    if (!received || received->magic != AM_GridStructure::k_Magic) {
        AM_STD::debugLog("AM_View_Grid::setParameterValue encountered non-Grid parameter structure\n");
        return;
    }
    if (!getParamInfo(0)) {
        AM_STD::debugLog("AM_View_Grid::setParameterValue ( int inNumPort, void* inValue ) value NULL\n");
        return;
    }
    // The counts serve as divisors in getCellSize() and as limits for array indices, so 0 or 5
    // columns must not get through. The old structure stays when they don't fit.
    if (received->columns < 1 || received->columns > AM_GridStructure::k_MaxColumns || received->rows < 1 ||
        received->rows > AM_GridStructure::k_MaxRows) {
        AM_STD::debugLog("%s can't show %d columns and %d rows", getName(), received->columns, received->rows);
        return;
    }
    structure = *received;
    columns = structure.columns;
    rows = structure.rows;
    // A drag that is under way ends here, as its cell can now hold another module: mouseUp() finds
    // no valid cell and changes nothing.
    selectedCell = {};
    applyStructure();
}

// Walks through all 64 slots, not just the visible ones, so that modules outside the counts are
// hidden in the rack and get their flag cleared.
void AM_View_Grid::applyStructure() {
    for (int row = 0; row < AM_GridStructure::k_MaxRows; ++row)
        for (int column = 0; column < AM_GridStructure::k_MaxColumns; ++column) {
            const Slot& slot = getSlot({column, row});
            if (!slot.hasModule())
                continue;
            const bool shows = slot.isActive() && column < columns && row < rows;
            commandRack(slot, shows ? AM_View_Rack::ShowUnit : AM_View_Rack::HideUnit);
            // getName() is a view of up to 8 characters that needn't end in a zero, so a
            // std::string makes the terminated copy.
            getInterface().setConnectionFlag(std::string(slot.getName()).c_str(), shows);
        }
}

void AM_View_Grid::sendStructure() {
    setPortValue(0, AM_ParameterValue(&structure, sizeof structure));
}

void AM_View_Grid::commandRack(const Slot& slot, int command) {
    if (clientRack)
        clientRack->unitCommand(slot.getName(), command);
}

void AM_View_Grid::selectModule(const Slot* slot) {
    // The old highlight is taken back before selectedModule is overwritten, because the message
    // carries that name. The name is copied, so the selection survives a slot that moves or
    // changes.
    if (!selectedModule.empty())
        sendMessage(AM_Type_Control, AM_Message_Highlight, 0, selectedModule.data());
    selectedModule = slot ? slot->getName() : std::string_view();
    if (slot)
        sendMessage(AM_Type_Control, AM_Message_Highlight, 1, selectedModule.data());
}

// Switches the module in the rack and in the record. Turning one off clears the selection, even if
// another was selected. Callers send the structure afterwards.
void AM_View_Grid::switchModule(Slot& slot) {
    const bool turnsOn = !slot.isActive();
    commandRack(slot, turnsOn ? AM_View_Rack::ShowUnit : AM_View_Rack::HideUnit);
    slot.flags ^= Slot::Active;
    selectModule(turnsOn ? &slot : nullptr);
}

/// Modules change places. In a single column the one that moves pushes the others along.
void AM_View_Grid::moveModule(Cell from, Cell to) {
    if (columns > 1) {
        std::swap(getSlot(from), getSlot(to));
    } else {
        // The copy is needed because the first step overwrites the slot. From row 1 to row 4, rows
        // 1, 2 and 3 take over 2, 3 and 4, and the copy goes into 4.
        const Slot moved = getSlot(from);
        for (const int step = to.row > from.row ? 1 : -1; from.row != to.row; from.row += step)
            getSlot(from) = structure.slots[from.row + step][from.column];
        getSlot(to) = moved;
    }
    // The main input is kept as one bit per column: after a move to column 2 the four bits are
    // cleared and 0x100 << 2 = 0x400 is set.
    if (Slot& slot = getSlot(to); slot.flags & Slot::SameColumn)
        slot.flags = (slot.flags & ~Slot::AllMainInputs) | Slot::MainInput << to.column;
}

void AM_View_Grid::logStructure(const char* title) const {
    AM_STD::debugLog("Grid %d x %d - %s", structure.columns, structure.rows, title);
    for (int row = 0; row < AM_GridStructure::k_MaxRows; ++row)
        for (int column = 0; column < AM_GridStructure::k_MaxColumns; ++column)
            if (const Slot& slot = getSlot({column, row}); slot.hasModule())
                AM_STD::debugLog("Row %d Slot %d: %s - %X", row, column, std::string(slot.getName()), slot.flags);
}

// --- Cells

static int toIndex(float position, int count) {
    return position > 0 ? static_cast<int>(std::min(position, static_cast<float>(count - 1))) : 0;
}

// The result is a valid cell for points outside the bounds too, so it can go to getSlot()
// unchecked. A grid 200 wide with 4 columns has cells of 50, and 120 from the left is 2.4, column
// 2.
AM_View_Grid::Cell AM_View_Grid::getCell(AM_Point point) const {
    const AM_Vec2 size = getCellSize();
    return {toIndex((point.x - bounds.x) / size.x, columns), toIndex((point.y - bounds.y) / size.y, rows)};
}

AM_Vec2 AM_View_Grid::getCellSize() const {
    return {bounds.width / static_cast<float>(columns), bounds.height / static_cast<float>(rows)};
}

AM_Rect AM_View_Grid::getCellRect(Cell cell) const {
    const AM_Vec2 size = getCellSize();
    return {bounds.x + static_cast<float>(cell.column) * size.x + 4,
            bounds.y + static_cast<float>(cell.row) * size.y + 3, size.x - 8, size.y - 6};
}

AM_Point AM_View_Grid::getCellCentre(Cell cell) const {
    return getCellRect(cell).getCentre();
}

// --- What the user does

bool AM_View_Grid::mouseDown(AM_Point point, int modifiers) {
    logStructure("mouseDown");
    const Cell cell = getCell(point);
    Slot& slot = getSlot(cell);
    pointer = getCellCentre(cell);
    // Keeps the box centred on its cell at the press: with the centre at 100 and the press at 110
    // the offset is -10, and a drag to 160 puts the pointer at 150.
    pointerOffset = pointer - point;
    if (!slot.isPlaced())
        return showAddMenu(point, cell);
    if ((modifiers & platform::ModifierSecondary) && columns > 1)
        return showModuleMenu(point, slot);
    redraw();
    if (modifiers == 0) {
        selectedCell = cell;
        if (slot.isActive()) {
            selectModule(&slot);
            commandRack(slot, AM_View_Rack::SelectUnit);
        }
        AM_STD::debugLog("no modifiers %d %d", cell.column, cell.row);
        return true;
    }
    // With a modifier no drag starts, so mouseUp() returns early. Alt alone does what a double
    // click does.
    selectedCell = targetCell = {};
    if (modifiers == platform::ModifierAlt)
        mouseDoubleClick(point, modifiers);
    return false;
}

void AM_View_Grid::mouseDoubleClick(AM_Point point, int) {
    pointer = point;
    Slot& slot = getSlot(getCell(point));
    if (!slot.isPlaced())
        return;
    switchModule(slot);
    sendStructure();
}

void AM_View_Grid::mouseDrag(AM_Point point) {
    pointer = point + pointerOffset;
    targetCell = getCell(pointer);
    redraw();
}

void AM_View_Grid::mouseUp(AM_Point point) {
    pointer = point + pointerOffset;
    // Taking selectedCell also clears it. It is invalid, and nothing happens, when the press had
    // modifiers or a new structure has arrived since.
    const Cell cell = getCell(pointer), from = std::exchange(selectedCell, {});
    targetCell = {};
    if (!from.isValid())
        return;
    if (Slot& slot = getSlot(from); (slot.flags & Slot::Fixed) && cell == from) {
        AM_STD::debugLog("selX == x && selY == y");
        AM_STD::debugLog(slot.isActive() ? "%s is on, wills witch off" : "%s is off, wills witch on",
                         std::string(slot.getName()));
        switchModule(slot);
    }
    moveModule(from, cell);
    sendStructure();
}

// --- Menus

/// An entry's action. Another preset may come while the menu is open: then it does nothing.
std::function<void()> AM_View_Grid::changeModule(Slot& slot, std::function<void()> change) {
    return [this, &slot, name = std::string(slot.getName()), change = std::move(change)] {
        selectedCell = {};
        if (slot.hasModule() && slot.getName() == name)
            change();
    };
}

bool AM_View_Grid::showModuleMenu(AM_Point point, Slot& slot) {
    ControlMenu menu(*this, point);
    const auto add = [&](const std::string& text, bool isOn, const auto& change) {
        menu.addCheck(text, isOn, changeModule(slot, [this, change] {
                          change();
                          sendStructure();
                      }));
    };
    const auto addInput = [&](const std::string& text, bool isOn, int column, uint32_t more) {
        add(text, isOn, [&slot, column, more] {
            slot.flags = (slot.flags & ~(Slot::AllMainInputs | Slot::SameColumn)) | Slot::MainInput << column | more;
        });
    };
    const bool isSame = slot.flags & Slot::SameColumn;
    for (int column = 0; column < columns; ++column)
        addInput(AM_STD::formatText("Input %d", column + 1), !isSame && (slot.flags & Slot::MainInput << column),
                 column, 0);
    // The slot's own column comes from its index in the array: row 2, column 3 is slot 11, and 11
    // % 4 = 3. Choosing "same" sets that column's bit now, and moveModule() sets the new one after
    // a move.
    addInput("same", isSame, static_cast<int>(&slot - structure.slots[0]) % AM_GridStructure::k_MaxColumns,
             Slot::SameColumn);
    if (slot.flags & Slot::HasSideChain) {
        menu.addSeparator();
        for (int column = 0; column < columns; ++column)
            add(AM_STD::formatText("SideChain %d", column + 1), slot.flags & Slot::SideChain << column,
                [&slot, column] { slot.flags = (slot.flags & ~Slot::AllSideChains) | Slot::SideChain << column; });
    }
    menu.addSeparator();
    add("active", slot.isActive(), [this, &slot] { switchModule(slot); });
    if (!(slot.flags & Slot::Fixed)) {
        menu.addSeparator();
        // The module keeps its slot and name; Parked makes the cell count as empty, and
        // showAddMenu() offers the module from there.
        menu.add("remove", changeModule(slot, [this, &slot] {
                     slot.flags = (slot.flags & ~Slot::Active) | Slot::Parked;
                     sendStructure();
                 }));
    }
    return menu.show();
}

/// Offers the modules that stand in no cell, in the order of the instrument.
bool AM_View_Grid::showAddMenu(AM_Point point, Cell cell) {
    AM_STD::debugLog("AM_View_Grid::mouseDown 1");
    std::vector<std::pair<int, Slot*>> parked;
    for (auto& row : structure.slots)
        for (Slot& slot : row)
            if (slot.hasModule() && (slot.flags & Slot::Parked))
                if (const AM_ObjectNameRecord* const module =
                        getInterface().findModule(std::string(slot.getName()).c_str()))
                    parked.emplace_back(module->objectIndex, &slot);
    AM_STD::debugLog("AM_View_Grid::mouseDown 2");
    const auto byModule = [](auto& a, auto& b) { return a.first < b.first; };
    const auto isSameModule = [](auto& a, auto& b) { return a.first == b.first; };
    // A module can have several parked slots. Sorted stably by index, the first slot in grid order
    // stays in front, and unique() keeps that one, so the menu lists each module once.
    std::stable_sort(parked.begin(), parked.end(), byModule);
    parked.erase(std::unique(parked.begin(), parked.end(), isSameModule), parked.end());

    ControlMenu menu(*this, point);
    for (const auto& [module, slot] : parked)
        menu.add(slot->getName(), changeModule(*slot, [this, slot = slot, cell] { insertModule(*slot, cell); }));
    AM_STD::debugLog("AM_View_Grid::mouseDown 3");
    return menu.show();
}

void AM_View_Grid::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Attach Rack", AM_Message_ListControlsOfType, clientRack, AM_View_Rack::typeInfo.typeName);
    menu.addControls("Attach Pane", AM_Message_ListLayerPanes, clientPane);
}

void AM_View_Grid::insertModule(Slot& slot, Cell cell) {
    if (cell.column >= columns || cell.row >= rows)
        return;
    AM_STD::debugLog("inserting GridObject at %d - %d\n", cell.column, cell.row);
    slot.flags = (slot.flags & ~(Slot::Parked | Slot::AllMainInputs)) | Slot::Active | Slot::MainInput << cell.column;
    // What the cell held, as a rule nothing or a parked module, goes to the slot the new one
    // leaves. From here on slot refers to that, hence getSlot(cell) for the selection.
    std::swap(slot, getSlot(cell));
    sendStructure();
    selectModule(&getSlot(cell));
    AM_STD::debugLog("done that");
}

// --- Skin text

void AM_View_Grid::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"clientRack", &clientRack, getViewMan(), {.id = 1}},
                             {"clientPane", &clientPane, getViewMan(), {.id = 1}}});
}
