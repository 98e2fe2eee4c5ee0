/*
 * Runs applyFilter() on pixels already painted, when the filter's own turn to paint comes:
 * drawWithChildren() picks the image, then goes on to the base class.
 */
#include "editor/skinning/ImageFilter.h"

#include "editor/graphics/Context.h"

AM_View_ImageFilter::AM_View_ImageFilter(AM_ViewMan* viewMan, const AM_Rect& bounds, const char* kind,
                                         std::span<const char* const> colourSlots)
    : AM_ViewControl(viewMan, bounds) {
    setNumberedName(kind);
    setupControl({.typeFlags = AM_Type_ImageFilter, .colours = colourSlots});
}

AM_Rect AM_View_ImageFilter::getDrawBounds() const {
    // A covering filter changes the parent's whole area, so a repaint outside its own bounds must
    // reach it too.
    return coversParent() && getParentControl() ? getParentControl()->getBounds() : bounds;
}

static bool hasSizeOf(const AM_Context& context, const AM_Rect& rect) {
    return context.getWidth() == static_cast<int>(rect.width) && context.getHeight() == static_cast<int>(rect.height);
}

void AM_View_ImageFilter::drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf,
                                           bool drawOverlays) {
    // The window's own surface keeps what an earlier repaint has left: filtering it would add up.
    if (drawSelf && context.isOffscreen() && isVisible() && !isInEditMode() && getDrawBounds().touches(dirty)) {
        AM_ViewControl* const parent = getParentControl();
        // The given surface is taken only if its size matches the parent's, fractions dropped:
        // 100.7 fits a width of 100. Otherwise the parent's offscreen image is used, and without a
        // parent nothing is filtered.
        const bool takesGiven = parent && filtersGivenImage() && hasSizeOf(context, parent->getBounds());
        AM_Context* const image = takesGiven ? &context : parent ? parent->getOffscreenContext() : nullptr;
        if (image && image->getPixels())
            applyFilter(*image);
    }
    AM_ViewControl::drawWithChildren(context, dirty, drawSelf, drawOverlays);
}
