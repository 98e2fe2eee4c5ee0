/*
 * Stands in for the whole pane around it and owns an offscreen buffer of that pane's size.
 * beginBuffer is the way to it: it makes the buffer if there is none, fits it to the pane, empties
 * it and lends it out. All sizes come from getDrawBounds, so drawing and buffer agree on the area.
 */
#include "editor/panels/Surface.h"

#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"

const AM_ControlTypeInfo AM_View_Surface::typeInfo = {"Surface", 28, 28, 0, createControlOf<AM_View_Surface>};

static constexpr const char* k_Graphics[] = {"SurfaceBackground"};
static const ValueNames k_CompositingNames{"switch blendmode", "offscreen buffer", "live drawing"};

AM_View_Surface::AM_View_Surface(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setupControl({.typeFlags = AM_Type_Surface, .graphics = k_Graphics});
    setNumberedName("Surface");
}

AM_View_Surface::~AM_View_Surface() = default;

void AM_View_Surface::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"BlendMode", &blendMode, 0, 10, 0, 1, &k_BlendModeNames},
                             {"compositing", &compositing, 0, 2, 0, 1, &k_CompositingNames},
                             {"keepOffscreenCached", &keepOffscreenCached, true}});
}

AM_Rect AM_View_Surface::getDrawBounds() const {
    // Without a parent its own bounds have to do.
    return getParentControl() ? getParentControl()->getBounds() : bounds;
}

void AM_View_Surface::draw(AM_Context& context) {
    if (AM_Graphic* const graphic = getGraphic(0))
        graphic->drawDefault(context, getDrawBounds(), 1);
}

void AM_View_Surface::addOffScreenContext() {
    if (!getParentControl()) {
        AM_STD::debugLog("AM_View_Surface::addOffScreenContext() with parent NULL");
        return;
    }
    offscreen = getViewMan()->createOffscreenContext(getDrawBounds());
    boundsChanged();
}

void AM_View_Surface::boundsChanged() {
    if (!offscreen)
        return;
    const AM_Rect around = getDrawBounds();
    offscreen->setSize(static_cast<int>(around.width), static_cast<int>(around.height));
    // Puts the pane's corner on the buffer's: for a pane at 40, 25 the origin is -40, -25, so what
    // is drawn at 40, 25 lands on pixel 0, 0.
    offscreen->setOrigin(-around.x, -around.y);
}

AM_Context* AM_View_Surface::beginBuffer() {
    if (!offscreen)
        addOffScreenContext();
    // Still none when there is no parent, so callers must expect null.
    if (!offscreen)
        return nullptr;
    // The pane can have moved or grown since the buffer was last used.
    boundsChanged();
    offscreen->clear();
    offscreen->setBlendMode(1);
    return offscreen.get();
}
