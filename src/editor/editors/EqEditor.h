#pragma once

#include "editor/core/ViewControl.h"
#include "editor/editors/DataBlock.h"
#include "editor/editors/EqCurve.h"

#include <vector>

class ControlMenu;

/// What the equaliser views have in common: bands with a frequency, gain and width, a handle for each of them and one
/// for the output gain, and the same values once more as modulation leaves them.
///
/// Ports: all frequencies, all gains, all widths, the output gain; the modulated ones in this order; the mode.
class EqEditor : public AM_ViewControl {
public:
    std::optional<AM_ParameterValue> getPortParameterData(int port) const override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int, int) override {}
    void timer() override;

protected:
    using Scrapbook = SharedClipboard<std::vector<float>>; // each class has its own

    EqEditor(AM_ViewMan* viewMan, const AM_Rect& bounds, int maxBands, Scrapbook& scrapbook);

    static constexpr float k_Margin = 10; // beside the curve
    static constexpr AM_Vec2 k_NaturalSize = {221, 117};

    int getOutputPort() const { return 3 * maxBands; }
    int getModePort() const { return 2 * getOutputPort() + 2; }
    /// Ready to be drawn: units instead of decibels, points instead of percent.
    EqBand getBand(int band, bool isModulated) const;
    float getOutputGain(bool isModulated) const {
        return (isModulated ? modulatedValues : portValues)[static_cast<size_t>(getOutputPort())];
    }
    float getShownOutputGain() const; // its handle stays in the picture
    float getZeroLine() const { return bounds.y + (bounds.height - 1) / 2; }
    float getLeft() const { return bounds.x + k_Margin * scale.x; } // of the curve
    void drawFrame(AM_Context& context);

    virtual int getNumBands() const { return maxBands; }
    virtual AM_Rect getHandleRect(int band) const = 0; // where it can be grabbed; empty without a handle
    virtual AM_Rect getGainHandleRect() const = 0;
    virtual void resetToModulation();
    virtual void addModes(ControlMenu& menu) = 0;
    void chooseMode(int mode) { setPortValue(getModePort(), static_cast<float>(mode)); }

    const int maxBands;
    std::vector<float> portValues, modulatedValues;
    AM_Vec2 scale = {1, 1}; // of the picture

private:
    void drag(int port, float value, float minimum, float maximum);
    bool showMenu(AM_Point point);

    Scrapbook& scrapbook;
    int selectedHandle = -1; // maxBands is the output gain's
    bool secondaryPress = false;
    AM_Point lastPoint = {};
};
