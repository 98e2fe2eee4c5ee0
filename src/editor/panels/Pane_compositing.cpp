/*
 * Paints a pane with its children, either directly or through an offscreen image that the pane
 * owns. drawWithChildren settles the pane's place in the control order and picks the way;
 * paintOffscreen fills the image, lays it on the target and paints the remaining children live.
 * Two fields carry over from one paint to the next: offscreenValid says that the image can be used
 * again, and firstLiveChild tells from which child on nothing is kept in it. contentChanged reads
 * the latter to decide whether a changed child makes the image stale.
 */
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Context.h"
#include "editor/panels/Pane.h"
#include "editor/panels/Surface.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"

#include <algorithm>

/// Gives a context a blend mode for a while.
class BlendModeScope {
public:
    // Only remembers the mode, so that code in the scope can change it freely and still leave the
    // context as it was.
    explicit BlendModeScope(AM_Context& context) : context(context), before(context.getBlendMode()) {}
    BlendModeScope(AM_Context& context, int mode) : BlendModeScope(context) { context.setBlendMode(mode); }
    ~BlendModeScope() { context.setBlendMode(before); }
    BlendModeScope(const BlendModeScope&) = delete;
    BlendModeScope& operator=(const BlendModeScope&) = delete;

private:
    AM_Context& context;
    int before;
};

static int toBlendMode(int mode) {
    // Whatever lies outside the table becomes 0 too: with 5 names, 4 stays 4, while 5 and -1 give
    // 0.
    return mode > 0 && mode < k_BlendModeNames.getCount() ? mode : 0; // 0 keeps the one in force
}

/// Filters and lights work on the image that has been painted before them.
static bool worksOnImage(const AM_ViewControl& control) {
    return control.getTypeFlags() & (AM_Type_ImageFilter | AM_Type_Light);
}

// --- The image

void AM_View_Pane::addOffScreenContext() {
    AM_STD::debugLog("%s adding OffscreenContext", getName());
    if (offscreen)
        AM_STD::debugLog("ALERT! - There's a context already");
    offscreen = getViewMan()->createOffscreenContext(bounds);
    // The context is in place by now, so boundsChanged sizes it and does not come back here.
    boundsChanged();
}

void AM_View_Pane::boundsChanged() {
    if (!useOffscreen)
        return;
    if (!offscreen) {
        addOffScreenContext();
        return;
    }
    offscreen->setSize(static_cast<int>(bounds.width), static_cast<int>(bounds.height));
    // Children paint with the same coordinates as in the target: with the pane at x 200, a child
    // at 210 lands at 10 in the image.
    offscreen->setOrigin(-bounds.x, -bounds.y);
}

void AM_View_Pane::redraw() {
    offscreenValid = false;
    AM_ViewControl::redraw();
}

void AM_View_Pane::contentChanged(const AM_ViewControl& child) {
    if (!offscreen)
        return;
    // A surface's buffer holds what the siblings after it have painted, so each buffer is given
    // up, whichever child has changed.
    for (AM_ViewControl* control = getFirstChildControl(); control; control = control->getNextControl())
        if (auto* const surface = dynamic_cast<AM_View_Surface*>(control))
            surface->setBufferValid(false);
    if (!isLive(child))
        offscreenValid = false;
}

bool AM_View_Pane::isLive(const AM_ViewControl& child) const {
    // With no live child the walk ends at once and the answer is false. Only direct children are
    // compared, so one further down counts as part of the image.
    const AM_ViewControl* control = firstLiveChild.get();
    while (control && control != &child)
        control = control->getNextControl();
    return control;
}

// --- Painting

void AM_View_Pane::drawDisplayPass(AM_Context& context, const AM_Rect& area) {
    // Lets the call below get past the check that holds back ordered panes in the ordinary pass.
    const ScopedValue isOnTop(overlayDrawing, true);
    drawWithChildren(context, area, true, true);
}

void AM_View_Pane::drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) {
    const int level = std::max(orderLevel, 0);
    // The view manager is told only when the level changes. Back at level 0 the area is marked
    // dirty, because the ordinary pass has to paint the pane again.
    if (level != lastOrderLevel) {
        if (level > 0)
            getViewMan()->addToControlOrder(this);
        else {
            getViewMan()->removeFromControlOrder(this);
            getViewMan()->addDirtyRect(&bounds);
        }
        lastOrderLevel = level;
    }
    if (level != 0 && !overlayDrawing)
        return;

    const BlendModeScope keepsMode(context, toBlendMode(blendMode));
    if (!offscreen && useOffscreen) {
        addOffScreenContext();
        offscreenValid = false;
    }
    if (!offscreen || isInEditMode()) {
        // What is painted directly does not reach the image, so the first paint after edit mode
        // has to fill it anew.
        offscreenValid = false;
        AM_ViewControl::drawWithChildren(context, dirty, drawSelf, drawOverlays);
    } else if (isVisible() && bounds.touches(dirty))
        paintOffscreen(context, drawSelf, drawOverlays);
}

/// Paints the children into the pane's image, the image into the target, and what stands behind the last filter or
/// light straight into the target. An image that is still good is used again.
void AM_View_Pane::paintOffscreen(AM_Context& target, bool drawSelf, bool drawOverlays) {
    const bool reuse = offscreenValid;
    boundsChanged();
    offscreen->setBlendMode(1);
    const AM_Context::ShadingScope scope(*offscreen);
    for (int i = 0; i < target.getNumLights(); ++i)
        offscreen->registerLight(*target.getLight(i));
    // Hidden filters and lights count as well, since the painting loop counts down for each child,
    // visible or not.
    int numWorking = 0;
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl()) {
        numWorking += worksOnImage(*child);
        if (!child->isVisible())
            continue;
        if (auto* const light = dynamic_cast<ContextLight*>(child)) {
            AM_STD::debugLog("%s adds Light %s", getName(), child->getName());
            offscreen->registerLight(*light);
        } else if (auto* const primitive = dynamic_cast<ContextPrimitive*>(child)) {
            AM_STD::debugLog("%s adds Primitive %s", getName(), child->getName());
            offscreen->registerPrimitive(*primitive);
        }
    }

    // Such a background lies beneath the image and is painted on each call, even when the image is
    // used again.
    if (!filtersOnBackground)
        draw(target);
    if (!reuse) {
        offscreen->clear();
        if (filtersOnBackground)
            draw(*offscreen);
    }

    // Without a base, the children whose result is already in the image are passed over until blit
    // makes the target the base.
    AM_Context* base = reuse ? nullptr : offscreen.get(); // what surfaces are laid upon
    AM_Context* current = base;                           // where the next child is painted
    AM_View_Surface* open = nullptr;                      // its buffer is being painted
    bool isBlitted = false;
    firstLiveChild = nullptr;

    const auto blit = [&](AM_ViewControl* firstLive) {
        offscreen->drawContext(target, bounds, 0);
        isBlitted = true;
        base = current = &target;
        firstLiveChild = firstLive;
    };
    const auto close = [&] {
        AM_Context* const buffer = open ? open->getOffscreenContext() : nullptr;
        if (buffer && base) { // an image used again has it already
            const BlendModeScope mode(*base, toBlendMode(open->getBlendMode()));
            buffer->drawContext(*base, bounds, 0);
            open->setBufferValid(true);
        }
        open = nullptr;
    };

    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl()) {
        if (auto* const surface = dynamic_cast<AM_View_Surface*>(child)) {
            close();
            switch (surface->getCompositing()) {
            case AM_View_Surface::SwitchBlendMode:
                current = base;
                if (current)
                    current->setBlendMode(toBlendMode(surface->getBlendMode()));
                break;
            case AM_View_Surface::OffscreenBuffer:
                open = surface;
                current = nullptr;
                // A buffer that is still good is not painted again: current stays null, the
                // children up to the next surface are skipped, and close lays down the old buffer.
                if (base && !(reuse && surface->isBufferValid()))
                    current = surface->beginBuffer();
                break;
            case AM_View_Surface::LiveDrawing:
                // The image has to reach the target first, or it would cover what is painted live.
                if (!isBlitted)
                    blit(child);
                current = &target;
                target.setBlendMode(toBlendMode(surface->getBlendMode()));
                break;
            default:
                open = surface;
            }
        }
        if (current)
            child->drawWithChildren(*current, bounds, drawSelf, drawOverlays);
        // For children A, filter F and B, the count falls from 1 to 0 at F, the image is laid down
        // and B becomes the first live child. An open surface delays this, as its buffer is not in
        // the image yet.
        if (worksOnImage(*child) && --numWorking == 0 && !open && !isBlitted)
            blit(child->getNextControl());
    }
    // A surface still open has to be closed before the last blit, or its buffer would be missing
    // from the image.
    close();
    if (!isBlitted)
        blit(nullptr);
    offscreenValid = keepOffscreenCached;
    if (drawOverlays)
        drawLockMarker(target);
}
