#pragma once

#include "editor/core/ViewControl.h"

#include <array>
#include <functional>

/// A row of tabs: switches the layer of up to eight panes together.
class AM_View_LayerSelector final : public AM_ViewControl {
public:
    AM_View_LayerSelector(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view text) override;

    bool setLayerByName(std::string_view name); // false when there is no such layer
    /// Takes the pane into the place, or into the first free one. One that is attached already goes.
    void attachPane(AM_ViewControl* pane, int index);
    std::span<const ControlRef<AM_ViewControl>> getClientPanes() const override { return panes; }
    bool isThroughMidiLearn() const override { return throughMidiLearn; }

private:
    AM_ViewControl* getPrimaryPane() const { return panes[0].get(); }
    int getValueLayer() const;
    void switchPanes(int layer);
    bool loadDefaultLayer();
    void storeDefaultLayer();
    void drawCells(AM_Context& context, int count, int current, const std::function<std::string(int)>& nameOf,
                   bool stacked, bool skips) const;

    std::array<ControlRef<AM_ViewControl>, 8> panes; // the first one's layers are shown
    ValueNames valueNames;
    float minValue = 0, maxValue = 16, value = 0;
    bool defaultFromPreferences = false; // the value -1 stands for the layer that the user prefers
    bool skipSelected = false;           // the current layer has no cell
    bool vertical = false;
    bool throughMidiLearn = false; // stays usable while controllers are learned
};
