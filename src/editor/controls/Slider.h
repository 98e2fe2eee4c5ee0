#pragma once

#include "editor/core/ViewControl.h"

/// A linear control for one parameter. A list of values divides it into cells.
class AM_View_Slider final : public AM_ViewControl {
public:
    AM_View_Slider(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    std::optional<AM_ParameterValue> getPortParameterData(int) const override { return value; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;
    void setPortValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void timer() override;
    bool isMidiLearnable() const override { return true; }
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;

    float valueFromPoint(AM_Point point) const;
    float handleDragScale() const; // units for a pixel while the handle is dragged

private:
    struct Travel {
        float start, length; // along the way of the handle
    };

    float getRange() const { return maxValue - minValue; }
    float normalisedPosition() const;
    AM_Rect getTrack() const;
    Travel getTravel() const;
    float getHandleSize() const; // along the travel; 0 without a handle graphic
    AM_Rect getHandleRect() const;
    bool isInHandle(AM_Point point) const;
    float getAbsoluteValue(AM_Point point) const;

    ValueNames valueTexts;
    float minValue = 0, maxValue = 1, defaultValue = 0;
    float value = 0, feedbackValue = 0;

    // The drag under way
    AM_Point pressPoint = {};
    float dragStartValue = 0;
    bool fineDrag = false, handleGrabbed = false;
    bool straightValue = false; // follows the pointer in whole units

    bool feedbackIsValue = false; // the instrument's own value is shown and taken up
    bool wantRTZ = false;         // springs back to the default
    bool vertical = true, upsideDown = false;
    bool listMode = false;
    float leftInset = 0, topInset = 0, rightInset = 0, bottomInset = 0;
};
