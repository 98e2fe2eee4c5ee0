#pragma once

#include "editor/core/ViewControl.h"

class AM_Context;

/// Shows one image over a background and lets the user try on it what the drawing context can do: filters, noise,
/// scaling, blending. The wheel changes one of the values; the menu says which.
class AM_ViewGraphicControl final : public AM_ViewControl {
public:
    AM_ViewGraphicControl(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_ViewGraphicControl() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseWheel(int steps, int modifiers) override;

    void draw(AM_Context& context) override;
    void boundsChanged() override;

    bool setProperty(std::string_view name, int id, std::string_view value) override;
    void getProperties(PropertyRows& rows) override;

private:
    struct WheelTarget {
        const char* name;
        float AM_ViewGraphicControl::*value;
        float minimum, maximum, step;
    };
    static const WheelTarget wheelTargets[];

    void drawImage(AM_Graphic& image);

    float scale = 1; // of the image's own size
    float blur = 1, contrast = 0, brightness = 0, gamma = 1;
    float perlinAlpha = 2, perlinBeta = 2, perlinN = 0; // octaves; below 1 there is no noise
    float WorleySeed = 1, WorleyZoom = 1;               // at 1 there are no cells
    int scaleAlgorithm = 2, blendMode = 1, wheelTarget = 0;
    std::unique_ptr<AM_Context> backgroundBuffer, imageBuffer;
};
