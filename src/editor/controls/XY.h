#pragma once

#include "editor/core/ViewControl.h"

/// A field with a puck that sets one parameter across and another one upwards.
class AM_View_XY final : public AM_ViewControl {
public:
    AM_View_XY(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    bool isMidiLearnable() const override { return true; }

    void draw(AM_Context& context) override;

private:
    float getPosition(int port) const;     // 0 to 1
    void moveTo(int port, AM_Point point); // as far as the port's axis goes

    float values[2] = {};    // in the control's own space
    AM_Point lastPoint = {}; // of the press
};
