#pragma once

#include "editor/skinning/ImageFilter.h"

/// Gives what its parent has painted a pattern of waves.
class AM_View_PNoise final : public AM_View_ImageFilter {
public:
    AM_View_PNoise(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;

private:
    void applyFilter(AM_Context& image) override;
    bool coversParent() const override { return parentBounds; }

    int octaves = 8;
    float alpha = 2, beta = 2; // how much lower and finer each octave is
    float zoomX = 1, zoomY = 1;
    bool parentBounds = true;
};
