#pragma once

#include "editor/skinning/ImageFilter.h"

/// Embosses its parent's image: its alpha is the height, the light comes from the upper left.
class AM_View_BumpFilter final : public AM_View_ImageFilter {
public:
    AM_View_BumpFilter(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;

    void applyBump(AM_Context& image) const;

private:
    void applyFilter(AM_Context& image) override { applyBump(image); }

    float highLight = 1, shade = 1;
};
