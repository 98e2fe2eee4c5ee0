#pragma once

#include "editor/core/ViewControl.h"

/// A knob that can record a movement into a row of step parameters while the engine plays them. A press with Alt
/// begins a recording.
class AM_View_Rec_Knob final : public AM_ViewControl {
public:
    AM_View_Rec_Knob(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

    void writeRecordedValue(); // into the parameter of the present step

private:
    void updateLabel();
    bool showList(AM_Point point);

    float minValue = 0, maxValue = 100, defaultValue = 50, value = 50;
    ValueNames menuTexts;
    float menuValue = 0;
    float dragSensitivity = 1;
    float dragStartValue = 0;
    AM_Point pressPoint = {};
    bool fineDrag = false;

    enum { k_Off, k_Armed, k_Recording } recordState = k_Off; // it begins with the next tick
    int recParamOffset = 0;                                   // from one step's parameter to the next one's
    int recordStep = 0;
    float recordedValue = 0;
    float lastWrittenValue = 0;
    int lastWrittenStep = -1;
};
