#pragma once

#include "editor/browser/PresetPane.h"
#include "foundation/WideString.h"

#include <atomic>

class PresetListItem;

/// The presets of the folder that is chosen in the browser: one column that scrolls down, or several that scroll
/// sideways. A click loads a preset; what is selected can be marked, converted and dragged away.
class AM_View_PresetSelector final : public PresetPane {
public:
    AM_View_PresetSelector(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;

    /// The bar hears of the presets that are chosen here. True when it was the one already.
    bool showListOf(std::string_view name, AM_ViewControl* bar);

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override;
    std::string getDragData() override;
    void mouseDragDropFinished(float distance) override;
    bool setValueFromText(int keyCode, int modifiers) override;
    bool acceptsKeyControl() override { return true; }
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view value) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    // The list (PresetSelector.cpp)
    PresetListItem* getFirstItem() const;
    PresetListItem* getItem(int index) const; // null beyond the last
    PresetListItem* itemAtPoint(AM_Point point) const;
    int findCurrentPreset(bool select) const; // -1 when it isn't in the folder
    int countItems() const;
    int getNumColumns() const;
    int getRowsPerColumn() const; // of several
    void showCurrentPreset();

    void pressScrollBar(AM_Point point);
    bool select(PresetListItem& item, int modifiers); // true when it is to be loaded
    void load(PresetListItem& item);
    void step(bool forward);
    bool stepColumn(bool forward);

    // Drawing (PresetSelector_draw.cpp)
    void drawEmpty(AM_Context& context) const;
    void drawList(AM_Context& context);
    void drawGrid(AM_Context& context);
    void drawCell(AM_Context& context, const PresetListItem& item, const AM_Rect& cell) const;
    std::string getLabel(const PresetListItem& item) const;

    // The menu (PresetSelector_menu.cpp)
    bool showPresetMenu(AM_Point point, const PresetListItem* item);
    PresetListItem* findItem(const AM_String& path) const;
    void toggleJunk();
    void convert(PresetListItem* item);

    inline static std::atomic<bool> showsJunk = false; // in all lists

    bool isGrid = false;
    int columns = 1;
    bool isDrawn = false; // once: before that nobody knows how many rows there are
    ControlRef<AM_ViewControl> presetBar;
    AM_String menuPath; // the preset that the open menu is for
};
