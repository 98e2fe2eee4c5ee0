/*
 * A pane that lies over the editor while MIDI controllers are being assigned. A press on a
 * learnable control starts learning for it and a double click removes its assignments, while
 * controls that stay usable get the mouse themselves. collectControls gathers what lies beneath
 * when the pane appears and again on each tick while refreshTicks runs down; draw takes the
 * overlay and the markers from that list. For each search the pane sets clickThrough, so that it
 * doesn't stand in its own way. Changed assignments are noticed through messages, receiveCom and
 * the check in timer.
 */
#include "editor/panels/MidiLearnPane.h"

#include "editor/controls/Button.h"
#include "editor/controls/ControlLink.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/panels/PageParts.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "model/ParamInfo.h"

#include <utility>

using AM_STD::debugLog;

namespace {

constexpr int k_LayerKinds[] = {AM_Param_Integer};
constexpr AM_ControlPortDescriptor k_Ports[] = {{0, "LayerMem", k_LayerKinds}};
constexpr const char* k_Colours[] = {"Background", "Border", "BackHighlight", "Tint"};
constexpr const char* k_Graphics[] = {"Background"};

// collectControls searches up to one level below this, which leaves out the pane itself and what
// lies above it.
constexpr int k_OrderLevel = 30;
// The long one follows a press, drag or wheel turn passed on to a control, the short one a
// message.
constexpr int k_LongRefresh = 30, k_ShortRefresh = 5; // ticks
constexpr char k_LinkOverlay[] = "GeneralLinkOVL";

/// Their parameters are always meant together.
bool learnsTogether(const AM_ViewControl& control) {
    return dynamic_cast<const AM_View_ControlLink*>(&control) || dynamic_cast<const AM_View_Button*>(&control);
}

std::vector<const AM_ParamInfo*> getLearnable(AM_ViewControl& control) {
    std::vector<const AM_ParamInfo*> parameters;
    control.collectMidiLearnParameters(parameters);
    return parameters;
}

} // namespace

const AM_ControlTypeInfo AM_View_MidiLearnPane::typeInfo = {"MidiLearnPane", 200, 200, 0,
                                                            createControlOf<AM_View_MidiLearnPane>};

AM_View_MidiLearnPane::AM_View_MidiLearnPane(AM_ViewMan* viewMan, const AM_Rect& bounds)
    : AM_View_Pane(viewMan, bounds), shown(viewMan->share<Shown>()) {
    setupControl({.ports = k_Ports, .colours = k_Colours, .graphics = k_Graphics, .wantsTimer = true});
    setNumberedName("MidiLearnPane");
    setOrderLevel(k_OrderLevel);
}

AM_View_MidiLearnPane::~AM_View_MidiLearnPane() = default;

void AM_View_MidiLearnPane::changeVisibility(bool shows, unsigned layers, bool withSiblings) {
    // The base class decides what becomes of the request, so the state is compared before and
    // after, and the rest runs only on a real change.
    const bool wasVisible = isVisible();
    AM_View_Pane::changeVisibility(shows, layers, withSiblings);
    if (wasVisible == isVisible())
        return;
    if (isVisible()) {
        hideControl(*getViewMan(), "PresetBrowserOVL");
        // Remembered so that hiding the pane brings the links back only if it was the pane that
        // hid them. The preset browser is not brought back.
        linkOverlayHidden = hideControl(*getViewMan(), k_LinkOverlay);
        collectControls();
    } else if (std::exchange(linkOverlayHidden, false)) {
        if (AM_ViewControl* const links = getViewMan()->findControl(k_LinkOverlay))
            links->show();
    }
    // Done on showing as well as hiding, so no learning carries over in either direction.
    getViewMan()->cancelMidiLearn();
}

// --- What lies beneath

AM_ViewControl* AM_View_MidiLearnPane::findBeneath(AM_Point point) {
    // ScopedValue puts the old value back on return, so the pane takes the mouse again after the
    // search.
    const ScopedValue through(clickThrough, true);
    return getViewMan()->getRootControl()->getControlInPoint(point);
}

/// One pane at a time: it tries for each control whether a press would reach it.
void AM_View_MidiLearnPane::collectControls() {
    // Another pane that is still visible keeps its place, and the list here stays as it was. A
    // hidden one is replaced.
    if (shown->pane && shown->pane != this && shown->pane->isVisible())
        return;
    shown->pane = this;
    const ScopedValue through(clickThrough, true);
    std::vector<AM_ViewControl*> found;
    getViewMan()->getRootControl()->collectHitTestableControls(found, k_OrderLevel - 1);
    // The list outlives this call and controls may go in the meantime, so references are kept and
    // tested before each use.
    controls.assign(found.begin(), found.end());
    // The mask of the overlay is cut from the areas of these controls, so a new list calls for a
    // new overlay.
    overlayValid = false;
}

void AM_View_MidiLearnPane::refreshSoon(int ticks) {
    refreshTicks = ticks;
    redraw();
}

void AM_View_MidiLearnPane::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_MidiAssignChanged) {
        debugLog("AM_View_MidiLearnPane::receiveMessage AM_Message_MidiAssignChanged will redraw");
        // Nothing is redrawn here; the next tick of timer does it.
        refreshTicks = k_ShortRefresh;
        return;
    }
    if (message == AM_Message_ViewInitialized)
        refreshSoon(k_ShortRefresh); // what lies beneath has come by now
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_View_MidiLearnPane::receiveCom(const char* subject, const char* body) {
    debugLog("AM_View_MidiLearnPane::receiveCom: %s %s", subject, body);
    if (mapWatch.update(*getViewMan(), subject, body))
        redraw();
}

void AM_View_MidiLearnPane::timer() {
    if (refreshTicks > 0) {
        --refreshTicks;
        // Collected anew on every tick, since controls may still appear, move or vanish after the
        // event that asked for the refresh.
        collectControls();
        redraw();
    }
    if (isVisible() && mapWatch.update(*getViewMan()))
        redraw();
}

// --- The mouse

bool AM_View_MidiLearnPane::mouseDown(AM_Point point, int modifiers) {
    AM_ViewControl* const control = findBeneath(point);
    if (control)
        debugLog("found %s", control->getName());
    // Racks and controls marked as passing through are operated as if the pane weren't there.
    // Being learnable comes first: such a control is learned, not operated.
    if (control && !control->isMidiLearnable() && (control->isThroughMidiLearn() || control->hasType("Rack")))
        return pressUsable(*control, point, modifiers);
    // A press on empty space or on a control that can't be learned ends the learning in progress.
    if (!control || !control->isMidiLearnable())
        getViewMan()->cancelMidiLearn();
    else if (!learn(*control, point))
        return false; // a menu asks
    redraw();
    return AM_View_Pane::mouseDown(point, modifiers);
}

bool AM_View_MidiLearnPane::pressUsable(AM_ViewControl& control, AM_Point point, int modifiers) {
    // The press may remove the control, so the reference is taken before it and control isn't
    // touched afterwards.
    const ControlRef<AM_ViewControl> pressed(&control);
    const bool isTaken = control.mouseDown(point, modifiers);
    // Drags and the release follow to this control only if it took the press; otherwise an earlier
    // target is dropped as well.
    dragTarget = isTaken ? pressed : nullptr;
    refreshSoon(k_LongRefresh);
    return isTaken;
}

/// False when the user is asked which parameter is meant.
bool AM_View_MidiLearnPane::learn(AM_ViewControl& control, AM_Point point) {
    const std::vector<const AM_ParamInfo*> parameters = getLearnable(control);
    if (parameters.empty()) {
        debugLog("weird control has no learnable params connected?");
        return true;
    }
    // Several parameters are learned in one go only by links and buttons. For other controls the
    // menu offers the choice, and learning doesn't start here.
    if (parameters.size() > 1 && !learnsTogether(control)) {
        debugLog("weird control has many learnable params...");
        ControlMenu menu(*this, point);
        control.addMidiLearnMenu(menu);
        menu.show();
        redraw();
        return false;
    }
    // The first parameter starts the learning and the others join it, so this order matters: with
    // three, one start is followed by two additions.
    getViewMan()->startMidiLearn(parameters[0]->ParamID);
    for (size_t i = 1; i < parameters.size(); ++i)
        getViewMan()->addMidiLearnTarget(parameters[i]->ParamID);
    return true;
}

void AM_View_MidiLearnPane::mouseDrag(AM_Point point) {
    if (!dragTarget) {
        AM_View_Pane::mouseDrag(point);
        return;
    }
    dragTarget->mouseDrag(point);
    refreshSoon(k_LongRefresh);
}

void AM_View_MidiLearnPane::mouseUp(AM_Point point) {
    // dragTarget is emptied before the call, so the drag is over even if the release leads back
    // into this pane. The local reference serves for the call.
    if (const ControlRef<AM_ViewControl> target = std::exchange(dragTarget, {}))
        target->mouseUp(point);
    else
        AM_View_Pane::mouseUp(point);
}

void AM_View_MidiLearnPane::mouseDoubleClick(AM_Point point, int) {
    AM_ViewControl* const control = findBeneath(point);
    if (!control || !control->isMidiLearnable())
        return;
    const std::vector<const AM_ParamInfo*> parameters = getLearnable(*control);
    // Several parameters are unlearned only if they belong together; otherwise it isn't clear
    // which is meant and all assignments stay.
    if (parameters.size() == 1 || learnsTogether(*control))
        for (const AM_ParamInfo* const parameter : parameters)
            getViewMan()->unlearnMidi(parameter->ParamID);
    else
        debugLog("weird control has many learnable params...don't know what to do..");
    // Ends any learning that a press before the double click has started.
    getViewMan()->cancelMidiLearn();
    redraw();
}

/// Scrolls the rack in the middle, wherever the pointer is.
void AM_View_MidiLearnPane::mouseWheel(int steps, int modifiers) {
    AM_ViewControl* const control = findBeneath(bounds.getCentre());
    AM_ViewControl* const rack = control ? control->findParentRack() : nullptr;
    if (!rack)
        return;
    rack->mouseWheel(steps, modifiers);
    getViewMan()->deferCall(this);
    refreshSoon(k_LongRefresh);
}

// --- Drawing

/// The tint, weaker over what stays usable. In GUI units.
void AM_View_MidiLearnPane::paintOverlay() {
    const AM_Rect size{0, 0, bounds.width, bounds.height};
    overlay = getViewMan()->createOffscreenContext(size);
    // Needs colour 0 to be set; draw checks that before it comes here.
    overlay->setPaintColour(getColour(0));
    overlay->fillRect(size);
    overlayAlpha = clickThroughAlpha;
    overlayValid = true;
    // At full strength the usable controls are tinted like the rest, so no mask is needed.
    if (!(clickThroughAlpha < 1))
        return;
    const std::unique_ptr<AM_Context> mask = getViewMan()->createOffscreenContext(size);
    mask->setColour(0xFFFFFFFFu);
    mask->fillRect(size);
    mask->setColour(clickThroughAlpha, clickThroughAlpha, clickThroughAlpha, 1);
    // The mask is white where the tint stays whole and grey over usable controls: 0.5 leaves about
    // half of it. Racks that aren't marked as passing through keep the full tint although they
    // take presses.
    for (const ControlRef<AM_ViewControl>& control : controls)
        if (control && !control->isMidiLearnable() && control->isThroughMidiLearn()) {
            const AM_Rect& area = control->getBounds();
            // The mask starts at the corner of the pane: with the pane at 100, 50, a control at
            // 130, 70 is filled from 30, 20.
            mask->fillRect({area.x - bounds.x, area.y - bounds.y, area.width, area.height});
        }
    // The grey has been painted as colour and must become alpha before the mask is applied. The
    // blur softens the edges of the areas.
    mask->alphaFromFirstChannel();
    mask->blurIIRGraded(0.2f, 0.2f, 0.2f, 0.2f, 0.2f, 0.2f, 0.2f, 0.2f);
    overlay->applyMask(*mask, 1, false);
}

void AM_View_MidiLearnPane::draw(AM_Context& context) {
    if (getColour(0)) {
        const bool hasSize = overlay && overlay->getWidth() == static_cast<int>(bounds.width) &&
                             overlay->getHeight() == static_cast<int>(bounds.height);
        // The overlay is kept between paints and made anew only after a new list, another size or
        // another alpha.
        if (!overlayValid || !hasSize || overlayAlpha != clickThroughAlpha)
            paintOverlay();
        overlay->drawContext(context, bounds, 0);
    }
    // The markers come after the overlay, so the tint doesn't cover them.
    for (const ControlRef<AM_ViewControl>& control : controls) {
        if (!control || !control->isMidiLearnable())
            continue;
        const AM_ViewControl* const rack = control->findParentRack();
        context.pushClip();
        // Keeps the marker of a control that is scrolled partly out of its rack from showing
        // outside it.
        if (rack)
            context.clipTo(rack->getBounds());
        control->drawMidiAssignMarker(context);
        context.popClip();
    }
}

void AM_View_MidiLearnPane::getProperties(PropertyRows& rows) {
    AM_View_Pane::getProperties(rows);
    // Edits go straight into the member; draw notices them by comparing it with overlayAlpha.
    rows.push_back({"clickThroughAlpha", &clickThroughAlpha, 0, 1, 0.5f, 0.1f});
}
