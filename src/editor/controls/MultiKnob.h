#pragma once

#include "editor/core/ViewControl.h"

#include <array>

/// A knob with two further values at its sides. Each of the three can have a list to choose from.
class AM_View_MultiKnob final : public AM_ViewControl {
public:
    AM_View_MultiKnob(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

private:
    /// One of three pairs: port 2n holds the value, port 2n + 1 the list.
    enum Section { k_Value = 0, k_Aux1 = 2, k_Aux2 = 4 };
    static constexpr int k_Menu = k_Value + 1;
    struct Port {
        float minimum = -100, maximum = 100, defaultValue = 0, value = 0;
        ValueNames texts; // of lists
    };
    Section getSection(AM_Point point, bool isSecondary) const;
    void updateLabel();
    bool showMenu(AM_Point point);
    void beginDrag(AM_Point point, bool isFine);
    void drawSide(AM_Context& context, const Port& side, bool isRight) const;

    std::array<Port, 6> portData;
    float dragSensitivity = 1;
    Section section = k_Value; // of the last press
    float dragStartValue = 0;
    AM_Point pressPoint = {}, lastPoint = {};
    bool fineDrag = false;
    bool touchSelect = true; // kept for the skin
    int textAlignment = 1, textVAlignment = 1;
    float textSize = 9, textVOffset = -2;
};
