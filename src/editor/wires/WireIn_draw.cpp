/*
 * Works out the path of a wire, marks the screen areas it touches and draws it in the display
 * pass. updateWirePath() takes the ends from the drag or from the controls, and the other methods
 * rely on the path it leaves, where empty means no wire. While the mouse holds it, the wire is
 * drawn directly; at rest it comes from a cached picture. For the natural style a job number in
 * cacheNumber links the wire to a better picture, which replaces the quick one later.
 */
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/VectorMath.h"
#include "editor/wires/WireDesk.h"
#include "editor/wires/WireIn.h"
#include "foundation/Format.h"

#include <algorithm>

// --- Where the wire runs

void AM_View_WireIn::updateWirePath() {
    // Marks the old area while the old path still exists; the call at the end marks the new one.
    // Without this one the former curve would stay on the screen.
    invalidateWire();
    const bool isFree = endDragged || (pressed && desk->newWireFromInput);
    if (isFree)
        path = computeWireCurve(startPoint, endPoint);
    else if (const AM_ViewControl* const start = getStart())
        path = computeWireCurve(start->getBounds().getCentre(), bounds.getCentre());
    else
        path.clear();
    invalidateWire();
}

void AM_View_WireIn::invalidateWire() {
    if (path.empty())
        return;
    const AM_Rect area = getWireBounds(path);
    getViewMan()->addDirtyRect(&area);
}

// Serves both kinds of plugs: an output is met as the source of a wire, an input as its proxy. The
// wires are searched among the controls, so a plug needs no list of them.
void AM_View_WireIn::updateWiresFrom(const AM_ViewControl& plug) {
    for (const ControlRef<AM_ViewControl>& control : plug.getViewMan()->getOrderedControls())
        if (auto* const wire = dynamic_cast<AM_View_WireIn*>(control.get());
            wire && (wire->source == &plug || wire->proxy == &plug))
            wire->updateWirePath();
}

void AM_View_WireIn::boundsChanged() {
    updateWirePath();
    updateWiresFrom(*this);
}

void AM_View_WireIn::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    AM_ViewControl::changeVisibility(shows, layers, withSiblings);
    // The wire can reach far beyond the bounds of its control, so its area is marked separately.
    invalidateWire();
}

AM_Rect AM_View_WireIn::getDisplayBounds() const {
    return path.empty() ? bounds : getWireBounds(path);
}

/// A wire that passes an end of this one, which has just been raised, comes to lie above it.
void AM_View_WireIn::updateControlOrder(ControlList& order, bool inserted, bool extra) {
    static constexpr float k_Touching = 20; // GUI units
    if (!inserted || extra || path.empty())
        return;
    const auto touches = [&](const AM_View_WireIn& wire) {
        // Leaves out the first and last segment. Of 5 points, the segments 1-2 and 2-3 are tested;
        // a path of 3 points or fewer never touches.
        for (size_t i = 1; i + 2 < wire.path.size(); ++i) // not near its own ends
            for (const AM_Point end : {path.front(), path.back()}) {
                AM_Vec2 way;
                AM_VectorMath::getShortestVecFromPointToLine(end, wire.path[i], wire.path[i + 1], way);
                if (way.length() < k_Touching)
                    return true;
            }
        return false;
    };
    for (const ControlRef<AM_ViewControl>& control : order) {
        auto* const wire = dynamic_cast<AM_View_WireIn*>(control.get());
        if (wire && wire != this && wire->source && touches(*wire)) {
            wire->invalidateWire();
            // Raises one wire at most and returns at once, since this call can alter the order
            // that the loop walks.
            getViewMan()->addToControlOrder(wire, true, true);
            return;
        }
    }
}

// --- Drawing

AM_Colour* AM_View_WireIn::pickWireColour(const AM_ViewMan& viewMan, int number) {
    // The names count from one, so 0 gives "WireC1", and so does k_NumWireColours.
    return viewMan.findColour(AM_STD::formatText("WireC%d", number % k_NumWireColours + 1));
}

void AM_View_WireIn::draw(AM_Context& context) {
    drawWirePlug(*this, context);
}

void AM_View_WireIn::drawDisplayPass(AM_Context& context, const AM_Rect& area) {
    // A new wire has no source yet whose visibility could decide, so the drag itself makes it
    // show.
    const bool isNew = pressed && desk->newWireFromInput;
    if (!isVisible() || !(source ? source->isVisible() : isNew) || !findPathRangeNearRect(area, path))
        return;
    const WireLook wire{path, desk->getColour(getColour(k_WireColourSlot)), desk->style, context.getScale()};
    if (pressed || endDragged)
        drawWire(area, context, wire);
    else
        drawCached(context, wire);
}

/// A wire that rests keeps its picture. That of a natural one is painted quickly at first, then well, beside the
/// editor.
void AM_View_WireIn::drawCached(AM_Context& context, const WireLook& wire) {
    if (wire != cachedWire) {
        cachedWire = wire;
        cache = paintWire(wire, false, desk->wireScratchContext);
        // Gives up a job still under way, whose image would show the old look, and makes
        // needsCacheUpdate() ask for a new one.
        cacheNumber = 0;
    }
    if (needsCacheUpdate())
        cacheNumber = desk->updater.pushPaintWireJob(getObjectId(), wire);
    // The picture's position is kept without the origin of the context, which is added at each
    // drawing.
    cache.pixels.blendInto(context, cache.x + static_cast<int>(context.getOrigin().x),
                           cache.y + static_cast<int>(context.getOrigin().y));
}

bool AM_View_WireIn::needsCacheUpdate() const {
    // A number other than 0 means that the job for this look has been given out already. Before
    // the texts are applied, colour and path may still change, so no job is spent on them.
    return desk->style.weight == Wire_Natural && sequenced && cacheNumber == 0;
}
