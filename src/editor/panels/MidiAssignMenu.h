#pragma once

#include "editor/controls/FontControl.h"
#include "editor/panels/MidiMapWatch.h"
#include "editor/panels/PageParts.h"
#include "storage/MidiAssignMap.h"

#include <array>

/// The table of MIDI controllers and what they drive. Changes go to the engine, which writes them down for all
/// instances.
class AM_View_MidiAssignMenu final : public AM_FontControl {
public:
    AM_View_MidiAssignMenu(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveCom(const char* subject, const char* body) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;
    void settingsChanged() override { updateLayout(); }
    void writeControl(std::string& skin) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    enum Column {
        ParameterColumn,
        ChannelColumn,
        ControllerColumn,
        ModeColumn,
        TypeColumn,
        DeleteColumn,
        ScrollColumn
    };
    static constexpr int k_NumColumns = ScrollColumn + 1;

    // The table (MidiAssignMenu.cpp)
    void collectParameters();
    MidiAssignMap* getMap() const;
    std::vector<AM_MidiAssign> getAssigns() const;
    void update(); // takes over what the engine has written
    bool isNewRow() const { return currentRow == k_NewRow; }
    int findPressedRow();
    void store(const AM_MidiAssign& changed);
    void remove();
    void add(const AM_MidiAssign& assign);
    void send(const char* subject, const std::string& text);

    void pressButton(AM_Point point);
    bool pressCell(AM_Point point, Column column, int row);
    void showValueMenu(AM_Point point, Column column);
    void showParameterMenu(AM_Point point);
    void assign(int parameter, AM_MidiMode mode);

    // Place and looks (MidiAssignMenu_draw.cpp)
    void updateLayout();
    float getRowHeight() const { return fontSize * rowHeightFactor; }
    int getNumRows() const { return std::max(maxDisplayedRows, 1); } // that fit
    AM_Rect getCell(Column column, float y) const;
    AM_Rect getButton(bool deletes) const;
    int findColumn(float x) const; // -1 between them
    int getLastScrollPosition() const;
    void scrollTo(int position);
    float getScrollBarPosition() const;
    std::string getParameterText(const AM_MidiAssign& assign) const;
    void drawRowNumber(AM_Context& context, int row, float y) const;
    void drawRow(AM_Context& context, const AM_MidiAssign& assign, bool isNew, float y, const CellColours& colours);
    void drawText(AM_Context& context, std::string_view text, const AM_Rect& cell, int textAlignment,
                  const CellColours& colours) const;

    std::vector<const AM_ParamInfo*> learnableParameters; // by name
    std::vector<std::string> moduleNames;                 // that have any
    AM_MidiMode lastMode;                                 // that is offered

    MidiMapWatch mapWatch;
    AM_MidiAssign pendingAssign; // the row that is being added
    bool addingRow = false;
    static constexpr int k_NewRow = -2;         // that one, wherever the table ends
    int currentRow = -1;                        // the one that was pressed last
    AM_MidiAssign pressedAssign, draggedAssign; // of that row, as it was and as the drag has made it
    enum class Drag { None, Value, ScrollBar };
    Drag drag = Drag::None;
    Column dragColumn = ChannelColumn;
    AM_Point dragPoint = {};
    int scrollPosition = 0; // the first row that shows
    TableScrollBar scrollBar;

    ControlRef<AM_ViewControl> deleteAllPane; // asks before everything goes; without one the editor does
    bool paneWasOpen = false;

    // Lengths in units
    float headerOffsetY = 100, headerFontSize = 10;
    int maxDisplayedRows = 15;
    float gapYRow = 5, gapXColumn = 10, rowHeightFactor = 1.2f;
    float offsetXRowIndex = 50, offsetXScrollbar = 0, offsetXDeleteAll = 50;
    std::array<float, k_NumColumns> widths = {150, 100, 100, 100, 100, 0, 15}, columnX = {};
    float widthAddButton = 100, widthDeleteAll = 100;
    float listHeight = 0;
};
