#pragma once

#include "editor/core/InspectorField.h"
#include "editor/core/ViewControl.h"

#include <optional>

/// The field of the skin editor's inspector: shows one thing of another control, and changes it by a menu, by dragging,
/// with the wheel or by typing.
class AM_View_EditMenus final : public AM_ViewControl, public InspectorField {
public:
    AM_View_EditMenus(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override;

    void bindValue(AM_ViewControl* owner, std::string_view label, int* number, const ValueNames* names, int minimum,
                   int maximum) override;
    void bindText(AM_ViewControl* owner, std::string* text, int maxBytes, std::string_view label) override;
    void bindProperty(AM_ViewControl* owner, const AM_ControlPropertyDesc& row) override;
    void bindName(AM_ViewControl* control) override;
    void bindColourSlot(AM_ViewControl* control, int slot) override;
    void bindGraphicSlot(AM_ViewControl* control, int slot) override;
    void bindParameterPort(AM_ViewControl* control, int port) override;
    void bindLayerSelector(AM_ViewControl* layered, int layer) override;
    void bindColourChannel(AM_ViewControl* owner, AM_Colour* newColour, int channel) override;
    void unbind() override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override;
    void buildContextMenu(ControlMenu& menu) override;
    void timer() override;
    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

private:
    enum class Mode { Value, ColourSlot, GraphicSlot, ParameterPort, Text, Name, Channel, LayerSelector, Property };

    void bind(Mode newMode, AM_ViewControl* owner, int slot, std::string_view label);
    bool isNumber() const { return mode == Mode::Value || mode == Mode::Channel; }
    bool isSwitch() const;
    int getValue() const; // of a number, within its range
    void setValue(int value);
    float getChannel() const;
    void changed(); // tells the owner
    std::string getText() const override;
    bool showMenu(AM_Point point);
    void addParameterItems(ControlMenu& menu);

    Mode mode = Mode::Value;
    ControlRef<AM_ViewControl> target;
    int slotIndex = 0;                              // or the port, the layer, the channel
    std::optional<AM_ControlPropertyDesc> property; // of a value, a text or a property
    ControlRef<AM_Colour> colour;                   // of a channel
    std::string shownText;                          // as painted last
    AM_Point pressPoint = {};
    bool iterate = false; // kept for the skin
};
