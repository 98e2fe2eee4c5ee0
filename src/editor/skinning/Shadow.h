#pragma once

#include "editor/skinning/ImageFilter.h"

#include <vector>

/// Lights the edges of what its parent has painted, and casts its shadow.
class AM_View_Shadow final : public AM_View_ImageFilter {
public:
    AM_View_Shadow(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;

    void paintShadow(AM_Context& image);

private:
    void applyFilter(AM_Context& image) override { paintShadow(image); }
    bool filtersGivenImage() const override { return true; }
    bool coversParent() const override { return parentBounds; }

    void paintHighlight(AM_Context& image);
    void paintShade(AM_Context& image);
    void paintDropShadow(AM_Context& image);
    void buildLightMask(const AM_Context& image, float turn); // of a full circle
    void blurMask(float coefficient, float gain);
    enum class Direction { Right, Left, Down, Up };
    template <class Step> void runOverMask(Direction direction, const Step& step);

    float angle = 45, distance = 3, blur = 0.5f, alpha = 0.8f; // of the drop shadow; the angle is the light's, too
    bool inside = false;                                       // kept for the skin
    bool parentBounds = true;
    float highLight = 0, shade = 0, depth = 0, softness = 0; // of the edges

    int width = 0, height = 0; // of the mask
    std::vector<uint8_t> mask; // of the image's size
};
