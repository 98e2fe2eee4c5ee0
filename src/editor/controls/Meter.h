#pragma once

#include "editor/core/ViewControl.h"
#include "model/GraphBlocks.h"

#include <array>

/// Shows a value that the engine changes by itself: as a bar, as a frame of a graphic, as one lamp of a running light,
/// or the levels of several channels.
class AM_View_Meter final : public AM_ViewControl {
public:
    AM_View_Meter(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    std::optional<AM_ParameterValue> getPortParameterData(int) const override { return currentValue; }
    void setParameterValue(int port, const AM_ParameterValue& newValue) override;

    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;

    void copyPropertiesTo(AM_ViewControl& clone) override;
    void getProperties(PropertyRows& rows) override;

private:
    void pollLevels(int port);
    void pollValue();
    void resendModule() const;
    bool isLit(float value) const { return value >= runningStep && value < runningStep + runningRange; }
    void drawValue(AM_Context& context);
    void drawChannels(AM_Context& context);
    void drawSurround(AM_Context& context);

    float minValue = 0, maxValue = 1, currentValue = 0;
    std::array<uint8_t, 8> levels{};
    uint32_t divisor = 0;
    int pollCountdown = 0; // levels at rest are read on every fifth tick
    bool vertical = false;
    bool moduleUpdate = false; // a change makes all controls of the module show their parameters anew
    bool dimming = false, runningLight = false;
    float runningStep = 0, runningRange = 1; // the values at which the lamp is lit
};
