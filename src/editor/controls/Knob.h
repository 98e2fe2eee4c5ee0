#pragma once

#include "editor/core/ViewControl.h"

/// A rotary control for one continuous parameter. It can carry a list to choose from, the source of a modulation for
/// example; while that stands on "none" the knob sleeps at its default.
class AM_View_Knob : public AM_ViewControl {
public:
    AM_View_Knob(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseWheel(int steps, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    AM_ViewControl* getControlInPoint(AM_Point point) override;
    bool acceptsKeyControl() override { return enabled && AM_ViewControl::acceptsKeyControl(); }
    bool isMidiLearnable() const override { return true; }
    bool hasRoundMarker() const override { return true; }
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void drawLockMarker(AM_Context& context) override;

    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view value) override;

    /// The value that a press at this point of the ring chooses.
    float valueFromPoint(AM_Point point) const;
    bool isEnabled() const { return enabled; }

protected:
    enum Port { k_ValuePort, k_MenuPort };

    float value = 50; // in the control's linear range
    float minValue = 0, maxValue = 100, defaultValue = 50;

private:
    float getRange() const { return maxValue - minValue; }
    float getStep() const { return useModulo || !(quantizeStep > 0) ? 0 : quantizeStep; } // 0 without steps
    float getPeriod() const { return useModulo && quantizeStep > 0 ? quantizeStep : 0; }  // 0 without a period
    float toRange(float newValue) const { return std::min(std::max(newValue, minValue), maxValue); }
    float getPosition() const;
    float getRingAngle(AM_Point point) const;
    float getDragTarget(float distance) const;
    float moveBySteps(float target) const;
    bool isOnSnapPoint() const;
    bool showMenu(AM_Point point, bool withList);
    void updateLabel();

    ValueNames menuTexts;
    float menuValue = 0;
    bool enabled = true; // false while the list stands on "none"

    // The drag under way
    float dragStartValue = 0;
    AM_Point pressPoint = {}, lastPoint = {};
    bool fineDrag = false, radialDrag = false;
    int snapHold = 0; // drag events that still change nothing

    float dragSensitivity = 1;                  // units for two pixels
    float customScale = 0;                      // units for a pixel; 0 is off, here and below
    float customSnap = 0;                       // where drags rest for a moment
    float radialExtent = 0;                     // how far a ring around the knob takes presses, in radii
    float quantizeStep = 0;                     // or the period of values that look the same
    int normedMouseTravel = 0;                  // percent of the editor's height for the whole range
    float pointerSize = 10, pointerRadius = 50; // percent of the knob's width
    int foreGroundBlend = 0, pointerBlend = 0;  // 0 keeps the context's
    bool useModulo = false;
    bool touchSelect = true; // a press shows the panes named like the list's entry
    bool pointerNeedsRotation = true;
    bool backgroundNeedsValue = false;
};
