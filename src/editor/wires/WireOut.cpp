/*
 * Runs the drag that starts at an output plug, and the plug's menu and drawing. mouseDown() fixes
 * the kind of drag and the colour, updateWirePath() follows the mouse, and mouseUp() either
 * connects the input under it or sends a message that moves all wires of the source. The path is
 * filled only during a drag, and both the drawing and the display bounds go by that. The desk
 * shares the drag flag, the colour counter and the style with the inputs.
 */
#include "editor/wires/WireOut.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Painting.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/wires/WireDesk.h"
#include "editor/wires/WireIn.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "platform/Input.h"

const AM_ControlTypeInfo AM_View_WireOut::typeInfo = {"Wire Out", 24, 24, 0, createControlOf<AM_View_WireOut>};

// The order must match k_Colours, as these numbers pick its entries.
enum { Colour_Ring, Colour_Inner, Colour_Wire };
static constexpr const char* k_Colours[] = {"Ring", "Inner", "Wire"};
static constexpr const char* k_Graphics[] = {"WirePlug"};

// Both naming and searching go through here, so that a shortened name is still found.
std::string getPlugName(std::string_view source) {
    return cutText(std::string(k_PlugPrefix).append(source), 31); // as controls keep their names
}

AM_View_WireOut::AM_View_WireOut(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds), desk(viewMan->share<WireDesk>()) {
    setupControl({.colours = k_Colours, .graphics = k_Graphics});
    setNumberedName("WireOut");
}

void AM_View_WireOut::setWireColour(AM_Colour* colour) {
    wireColour = colour;
}

AM_Colour* AM_View_WireOut::getWireColour() const {
    // Until a wire has been handled, the colour of the skin serves.
    return wireColour ? wireColour.get() : getColour(Colour_Wire);
}

void AM_View_WireOut::boundsChanged() {
    AM_View_WireIn::updateWiresFrom(*this);
}

void AM_View_WireOut::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    AM_ViewControl::changeVisibility(shows, layers, withSiblings);
    // A wire shows only while its source is visible. Computing its path anew also marks its area
    // for repainting.
    AM_View_WireIn::updateWiresFrom(*this);
}

// --- Dragging

bool AM_View_WireOut::mouseDown(AM_Point point, int modifiers) {
    desk->wireDragInProgress = true;
    dragStart = bounds.getCentre();
    // Must be known before updateWirePath(), which chooses the shape of the line by it.
    menuDrag = modifiers & platform::ModifierSecondary;
    if (menuDrag) {
        int count = 0;
        sendMessage(0, AM_Message_CountWires, 0, &count);
        AM_STD::debugLog("numWires: %d", count);
    } else {
        // The counter is shared, so wires drawn one after another differ even if they come from
        // different plugs. From k_NumWireColours - 1 it steps on and the modulo gives 0.
        colourIndex = ++desk->wireColourCounter % k_NumWireColours;
        // A skin without this colour leaves the plug the one it had.
        if (AM_Colour* const colour = AM_View_WireIn::pickWireColour(*getViewMan(), colourIndex))
            setWireColour(colour);
        redraw();
    }
    updateWirePath(point);
    // Raises the plug for the length of the drag; mouseUp() undoes it.
    getViewMan()->addToControlOrder(this);
    return true;
}

void AM_View_WireOut::mouseDrag(AM_Point point) {
    updateWirePath(point);
}

void AM_View_WireOut::mouseUp(AM_Point point) {
    updateWirePath(point);
    // Only after the area has been marked: without a path the display bounds shrink to the plug,
    // and the line would stay on the screen.
    path.clear();
    getViewMan()->removeFromControlOrder(this);

    AM_ViewControl* const target = getViewMan()->getRootControl()->getControlInPoint(point);
    if (menuDrag) {
        auto* const plug = dynamic_cast<AM_View_WireOut*>(target);
        // A local copy, since the message takes a pointer to letters that can be written; it lives
        // until the call returns. Null, when no plug was hit, tells the wires to go.
        std::string name = plug ? plug->getName() : "";
        sendMessage(0, AM_Message_WireSourceMoved, 0, plug ? name.data() : nullptr);
    } else if (auto* const wire = dynamic_cast<AM_View_WireIn*>(target))
        wire->connectTo(*this, colourIndex);
    // Cleared after the message or the connection, so that whatever they store still counts as
    // part of the drag.
    desk->wireDragInProgress = false;
    menuDrag = false;
}

/// Repaints what the wire covered and what it covers with its new end.
void AM_View_WireOut::updateWirePath(AM_Point end) {
    const auto repaint = [&] {
        const AM_Rect area = getDisplayBounds();
        getViewMan()->addDirtyRect(&area);
    };
    repaint();
    dragEnd = end;
    // For a menu drag the two points serve the display bounds; drawDisplayPass() draws the line
    // from dragStart and dragEnd.
    path = menuDrag ? WirePath{dragStart, dragEnd} : computeWireCurve(dragStart, dragEnd);
    repaint();
}

// --- The menu of edit mode

/// Offers the sources that have no plug yet. They are known once an input has shown its menu.
void AM_View_WireOut::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    if (const AM_View_WireIn* const wire = desk->lastSourceMenuWire.get())
        for (const std::string& source : wire->getSourceNames()) {
            const std::string name = getPlugName(source);
            if (getViewMan()->getEditRootControl()->findByKey(name))
                AM_STD::debugLog("%s already exists", name);
            else
                menu.add(source, [this, name] {
                    AM_STD::debugLog("%s", name);
                    // The name ties the plug to its source: it is what mouseUp() sends when wires
                    // are moved here.
                    setName(name);
                });
        }
}

// --- Drawing

void drawWirePlug(AM_ViewControl& plug, AM_Context& context) {
    // The control passed in must keep its ring and inner colours in the same slots as this plug,
    // since they are picked by number.
    paintGraphic(plug, context, 0, 1);
    fillWithColour(plug, context, Colour_Ring, plug.getBounds());
    frameWithColour(plug, context, Colour_Inner);
}

void AM_View_WireOut::draw(AM_Context& context) {
    drawWirePlug(*this, context);
}

void AM_View_WireOut::drawDisplayPass(AM_Context& context, const AM_Rect& area) {
    // Half of it, 2.5, lies on each side of the line, well within the margin of 8 that
    // getWireBounds() adds.
    static constexpr float k_MenuDragWidth = 5;
    if (path.empty())
        return;
    if (menuDrag) {
        context.setPaintColour(getWireColour());
        context.drawLine(dragStart, dragEnd, k_MenuDragWidth);
    } else
        drawWire(area, context, {path, desk->getColour(getWireColour()), desk->style, context.getScale()});
}

AM_Rect AM_View_WireOut::getDisplayBounds() const {
    return path.empty() ? bounds : getWireBounds(path);
}
