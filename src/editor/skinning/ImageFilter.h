#pragma once

#include "editor/core/ViewControl.h"

/// A control that paints nothing: it changes what its parent has painted before it into an image of its own. It does so
/// while that image is being made, and rests in edit mode.
class AM_View_ImageFilter : public AM_ViewControl {
public:
    AM_Rect getDrawBounds() const override;
    void drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) override;

protected:
    AM_View_ImageFilter(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind,
                        std::span<const char* const> colourSlots = {});

    virtual void applyFilter(AM_Context& image) = 0;
    /// Otherwise it is always the parent's own image, also where a surface collects what is painted.
    virtual bool filtersGivenImage() const { return false; }
    virtual bool coversParent() const { return true; }
};
