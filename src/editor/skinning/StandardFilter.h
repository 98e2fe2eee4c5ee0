/*
 * Holds the settings of a filter that works on the image handed to it.
 */
#pragma once

#include "editor/skinning/ImageFilter.h"

/// Changes tone, colour and sharpness of its parent's image.
class AM_View_StandardFilter final : public AM_View_ImageFilter {
public:
    AM_View_StandardFilter(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;

private:
    void applyFilter(AM_Context& image) override;
    bool filtersGivenImage() const override { return true; }

    // Zero switches a step off, except for gamma, gauss and alpha, where 1 does.
    float brightness = 0, contrast = 0, gamma = 1;
    float noise = 0, gauss = 1;
    float hue = 0, saturation = 0, value = 0;
    float alpha = 1;
    // An index into k_BlendModeNames, used only when the overlay slot has a colour.
    int overlayMode = 4;
};
