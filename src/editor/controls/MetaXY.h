#pragma once

#include "editor/core/ViewControl.h"

#include <array>

/// A pad that moves up to four parameters with each direction of the pointer, all relative to where they stood.
class AM_View_MetaXY final : public AM_ViewControl {
public:
    AM_View_MetaXY(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    void showParameterValue(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

private:
    static constexpr int k_NumPairs = 4;
    enum Axis { k_X = 0, k_Y = k_NumPairs }; // their first ports
    enum DisplayMode { k_NoDisplay, k_PanWidth, k_GrabFeedback };

    float getPortValue(int port) const; // in the control's own space
    void readValues();
    void moveAxis(Axis axis, float distance, bool alternates);
    void resetAxis(Axis axis);
    void toggleWidth();
    void assignSelection(Axis axis);
    float getLastPosition(Axis axis, float centredScale) const;
    float getDeviation(Axis axis) const;
    float getFeedbackSize() const;
    void drawPanWidth(AM_Context& context);
    void drawGrabFeedback(AM_Context& context);

    std::array<float, 2 * k_NumPairs> values{}; // at the press, by port
    AM_Point pressPoint{}, dragPoint{};
    float stepX = 1, stepY = 1; // of a drag by two units
    float sensitivityX = 1, sensitivityY = 1;
    bool fine = false;
    bool alternate = false; // every other pair moves the other way
    bool dragging = false;
    float feedbackFade = 0; // opacity of the grab graphic at rest
    int displayMode = k_NoDisplay;
    float displayLineWidth = 1.5f, displayPaddingSides = 0, displayPaddingHigh = 0;
    int assignedAxis = -1; // while the selected controls answer
};
