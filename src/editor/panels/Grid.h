#pragma once

#include "editor/core/ViewControl.h"

#include <array>
#include <cstdint>
#include <functional>

class AM_View_Rack;

/// A module in a grid. Its place in the record is its place in the grid.
struct AM_GridSlot {
    enum Flag : uint32_t {
        Active = 0x1,
        Parked = 0x2,      // in no cell: the menu of empty ones offers it
        MainInput = 0x100, // from the first column; the next bits stand for the others
        AllMainInputs = 0xF00,
        SameColumn = 0x1000,   // the main input follows the module's own column
        HasSideChain = 0x2000, // the menu offers side chains
        SideChain = 0x4000,    // from the first column, as above
        AllSideChains = 0x3C000,
        Fixed = 0x80000,        // can't be removed; a click switches it
        HidesNumber = 0x100000, // a "1" at the end of its name isn't shown
    };

    char name[8]; // short id of the module; empty without one
    uint32_t flags;

    std::string_view getName() const { return {name, strnlen(name, sizeof name)}; }
    bool hasModule() const { return static_cast<signed char>(name[0]) > 0; }
    bool isPlaced() const { return hasModule() && !(flags & Parked); }
    bool isActive() const { return hasModule() && (flags & Active); }
};

/// Which modules run and where they get their input. Presets and engine hold it in this form.
struct AM_GridStructure {
    static constexpr uint32_t k_Magic = 0x47524944;
    static constexpr int k_MaxColumns = 4, k_MaxRows = 16;

    uint32_t magic;
    int32_t columns, rows;
    AM_GridSlot slots[k_MaxRows][k_MaxColumns]; // all of them, whatever the counts
};
static_assert(sizeof(AM_GridStructure) == 780);

/// Shows and edits a grid of modules and the way of the sound through them. A rack can follow it and show the panels of
/// the modules that run.
class AM_View_Grid final : public AM_ViewControl {
public:
    AM_View_Grid(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void selectModule(const AM_GridSlot* slot); // null: none
    const AM_GridStructure& getStructure() const { return structure; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int, int) override {}
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void drawModuleLabel(AM_Context& context, const AM_Rect& rect, int column, int row) const;

    void getProperties(PropertyRows& rows) override;
    void settingsChanged() override { applyStructure(); }

private:
    struct Cell {
        int column = -1, row = -1;
        bool isValid() const { return column >= 0; }
        bool operator==(const Cell&) const = default;
    };

    AM_GridSlot& getSlot(Cell cell) { return structure.slots[cell.row][cell.column]; }
    const AM_GridSlot& getSlot(Cell cell) const { return structure.slots[cell.row][cell.column]; }
    Cell getCell(AM_Point point) const;
    AM_Vec2 getCellSize() const;
    AM_Rect getCellRect(Cell cell) const;
    AM_Point getCellCentre(Cell cell) const;

    void applyStructure(); // to rack and modules
    void sendStructure();
    void commandRack(const AM_GridSlot& slot, int command);
    void switchModule(AM_GridSlot& slot);
    void moveModule(Cell from, Cell to);
    bool showModuleMenu(AM_Point point, AM_GridSlot& slot);
    bool showAddMenu(AM_Point point, Cell cell);
    std::function<void()> changeModule(AM_GridSlot& slot, std::function<void()> change);
    void insertModule(AM_GridSlot& slot, Cell cell);
    void logStructure(const char* title) const;

    // Grid_draw.cpp
    void drawCell(AM_Context& context, Cell cell, const AM_Rect& rect) const;
    void drawRouting(AM_Context& context) const;
    void drawCurve(AM_Context& context, AM_Point from, AM_Point to) const;
    void drawDraggedModule(AM_Context& context) const;
    int findSource(int column, int row) const;

    ControlRef<AM_View_Rack> clientRack;
    ControlRef<AM_ViewControl> clientPane; // only kept for skins
    AM_GridStructure structure{};
    int columns = AM_GridStructure::k_MaxColumns, rows = AM_GridStructure::k_MaxRows;
    std::string selectedModule;
    Cell selectedCell, targetCell; // of a drag
    AM_Point pointer = {};
    AM_Point pointerOffset = {}; // from the press to the cell's centre
};
