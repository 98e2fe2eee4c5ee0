/*
 * Declares the fader bank and the state its methods share. Parameter ports fill the range and
 * value of each fader, the timer moves the highlight, and the mouse methods turn pointer positions
 * into new port values.
 */
#pragma once

#include "editor/core/ViewControl.h"

#include <array>

/// A bank of small faders. Dragging across it draws a curve.
class AM_View_FaderBox final : public AM_ViewControl {
public:
    static constexpr int k_MaxFaders = 16;

    AM_View_FaderBox(AM_ViewMan* viewMan, const AM_Rect& bounds, int faderCount = k_MaxFaders);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    std::optional<AM_ParameterValue> getPortParameterData(int) const override { return faders[0].value; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void getProperties(PropertyRows& rows) override;

private:
    struct Fader {
        float minimum = 0, maximum = 1, value = 0;
    };
    AM_Rect getCell(int fader) const;
    int findFader(AM_Point point) const; // -1 for none
    void pointAt(int index, AM_Point point);

    // Indexed from 0, one less than the port. Only the first faderCount entries are in use.
    std::array<Fader, k_MaxFaders> faders;
    int faderCount;
    // -1 lights none, until timer has read a step.
    int hiliteStep = -1; // the fader whose turn it is
    bool vertical = true;
    // Moves on with each drag event, so that the next one knows where its stretch begins.
    AM_Point lastPoint = {}; // of the press
};
