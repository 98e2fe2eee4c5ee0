#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/VectorMath.h"
#include "editor/wires/WireDesk.h"
#include "editor/wires/WireIn.h"
#include "foundation/Format.h"

#include <algorithm>

// --- Where the wire runs

void AM_View_WireIn::updateWirePath() {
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
            getViewMan()->addToControlOrder(wire, true, true);
            return;
        }
    }
}

// --- Drawing

AM_Colour* AM_View_WireIn::pickWireColour(const AM_ViewMan& viewMan, int number) {
    return viewMan.findColour(AM_STD::formatText("WireC%d", number % k_NumWireColours + 1));
}

void AM_View_WireIn::draw(AM_Context& context) {
    drawWirePlug(*this, context);
}

void AM_View_WireIn::drawDisplayPass(AM_Context& context, const AM_Rect& area) {
    const bool isNew = pressed && desk->newWireFromInput;
    if (!isVisible() || !(source ? source->isVisible() : isNew) || !findPathRangeNearRect(area, path))
        return;
    if (desk->style.weight == Wire_Natural)
        drawCached(context);
    else
        drawWire(area, context, path, desk->getColour(getColour(k_WireColourSlot)), desk->style);
}

/// A wire that rests shows the picture that is painted beside the editor, as soon as there is one.
void AM_View_WireIn::drawCached(AM_Context& context) {
    const WireStyle& style = desk->style;
    const NaturalWire wire{path,
                           desk->getColour(getColour(k_WireColourSlot)),
                           style.getWidth(),
                           style.getAlpha(),
                           style.shading,
                           context.getScale()};
    const bool isCached = sequenced && !pressed;
    if (isCached && wire != cachedWire) {
        cachedWire = wire;
        cacheNumber = desk->updater.pushPaintWireJob(getObjectId(), wire);
    }
    if (!isCached || cache.number != cacheNumber) {
        drawNaturalWire(context, wire, false);
        return;
    }
    AM_Context& scratch = desk->wireScratchContext;
    scratch.setSize(cache.width, cache.height);
    scratch.clear();
    cache.pixels.drawInto(scratch, 0, 0);
    scratch.blendContext(context,
                         {static_cast<float>(cache.x), static_cast<float>(cache.y), static_cast<float>(cache.width),
                          static_cast<float>(cache.height)},
                         0);
}
