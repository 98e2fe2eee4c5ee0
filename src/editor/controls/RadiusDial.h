#pragma once

#include "editor/core/ViewControl.h"

/// A ball on a dial: its angle and its distance from the centre are two parameters. A second mark follows the engine.
class AM_View_RadiusDial final : public AM_ViewControl {
public:
    AM_View_RadiusDial(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseWheel(int, int) override {}
    void timer() override;

    void draw(AM_Context& context) override;

private:
    AM_Rect getPlace(const AM_Graphic& graphic, float atAngle, float atRadius) const;
    float intoTurn(float value) const;
    void dragBall(AM_Point point);

    float angleMax = 100, radiusMax = 100;
    float values[4] = {50, 50, 0, 0}; // by port
    float dragSensitivity = 1;
    bool ballDrag = false; // the ball is moved, otherwise the dial is turned
    float dragStartAngle = 0;
    AM_Point pressPoint = {}, ballCentre = {};
};
