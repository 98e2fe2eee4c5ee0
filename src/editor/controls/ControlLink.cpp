/*
 * Hands presses, drags, the wheel and double clicks on to up to two linked controls, and offers
 * their parameters for locking and MIDI learning. Mouse events pass through forLinked(), which
 * visits the links that are set and lights the handle for a few ticks. Its flag forwarding is
 * shared with mouseDown() and the marker drawing, so that links forming a circle end there. A
 * press records which controls accepted it, and the drag and release that follow rely on that
 * record.
 */
#include "editor/controls/ControlLink.h"

#include "bridge/ViewInterface.h"
#include "editor/controls/Knob.h"
#include "editor/controls/Painting.h"
#include "editor/controls/Slider.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewMan.h"
#include "foundation/ScopedValue.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <string_view>

static constexpr int kinds[] = {AM_Param_Integer};
static constexpr AM_ControlPortDescriptor portTable[] = {{0, "dummyParam", kinds}}; // every control has one
static constexpr const char* graphicSlots[] = {"ControlLinkBackground", "ControlLinkActiveState"};
static constexpr const char* propertyNames[] = {"linkedControl1", "linkedControl2"};
static constexpr int activeTime = 3; // ticks

const AM_ControlTypeInfo AM_View_ControlLink::typeInfo = {"ControlLink", 28, 28, k_LabelBelow,
                                                          createControlOf<AM_View_ControlLink>};

AM_View_ControlLink::AM_View_ControlLink(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setNumberedName("ControlLink");
    setupControl({.ports = portTable, .graphics = graphicSlots, .wantsTimer = true});
}

/// Links can lead back here: what comes back is not handed on again.
template <class Action> void AM_View_ControlLink::forLinked(const Action& action) {
    if (forwarding)
        return;
    // The flag must fall back when the loop is done, or the handle would stay dead after its first
    // use.
    const ScopedValue guard(forwarding, true);
    // An empty link is skipped without shifting the index, so i still fits pressAccepted and the
    // mirroring of the first link.
    for (int i = 0; i < 2; i++)
        if (AM_ViewControl* const control = linked[i].get())
            action(*control, i);
    activeTicks = activeTime;
    redraw();
}

// --- What the user does

bool AM_View_ControlLink::mouseDown(AM_Point point, int modifiers) {
    if (forwarding)
        return false;
    pressPoint = lastPoint = point;
    // Alt counts at the moment of the press; pressing or releasing it during the drag changes
    // nothing.
    mirrorFirst = modifiers & platform::ModifierAlt;
    if (modifiers & platform::ModifierSecondary) {
        if (!linked[0] && !linked[1])
            return false;
        ControlMenu menu(*this, point);
        collectPortParameters(menu);
        return menu.show();
    }
    // forLinked() does not visit empty links, so an old true has to be cleared here.
    pressAccepted = {};
    // Both get the plain point even with Alt, since the mirrored point is the same at the start of
    // a press.
    forLinked([&](AM_ViewControl& control, int i) { pressAccepted[i] = control.handleMouseDown(point, modifiers); });
    pressed = pressAccepted[0] || pressAccepted[1];
    return pressed;
}

// With Alt the first control gets the point reflected at the press point. Pressed at (50, 100) and
// dragged to (50, 90), it is told 2 * 100 - 90 = 110 for y, so it goes down while the second goes
// up. A control that refused the press gets no drag.
void AM_View_ControlLink::mouseDrag(AM_Point point) {
    lastPoint = point;
    forLinked([&](AM_ViewControl& control, int i) {
        const bool isMirrored = i == 0 && mirrorFirst;
        if (pressAccepted[i])
            control.handleMouseDrag(isMirrored ? pressPoint * 2 - point : point);
    });
}

void AM_View_ControlLink::mouseUp(AM_Point point) {
    forLinked([&](AM_ViewControl& control, int i) {
        const bool isMirrored = i == 0 && mirrorFirst;
        if (pressAccepted[i])
            control.handleMouseUp(isMirrored ? pressPoint * 2 - point : point);
    });
    pressed = false;
    // Cleared after the release is handed on, because the loop above still reads it.
    pressAccepted = {};
}

// The wheel needs no press before it, so both controls get the same steps whatever pressAccepted
// says, and Alt does not mirror them.
void AM_View_ControlLink::mouseWheel(int steps, int modifiers) {
    forLinked([&](AM_ViewControl& control, int) { control.mouseWheel(steps, modifiers); });
}

void AM_View_ControlLink::mouseDoubleClick(AM_Point point, int modifiers) {
    forLinked([&](AM_ViewControl& control, int) { control.mouseDoubleClick(point, modifiers); });
}

void AM_View_ControlLink::timer() {
    // Redraws once, on the tick that reaches 0: after an event that is the third one.
    if (activeTicks > 0 && --activeTicks == 0)
        redraw();
}

AM_ViewControl* AM_View_ControlLink::getControlInPoint(AM_Point point) {
    AM_ViewControl* const found = AM_ViewControl::getControlInPoint(point);
    // While probing, the link acts as if it were not there, so the search goes on to what lies
    // below. In edit mode it can still be found.
    return probing && found == this && !isInEditMode() ? nullptr : found;
}

AM_ViewControl* AM_View_ControlLink::findControlBelow() {
    // Without the flag the search from the root could end at this link itself.
    const ScopedValue guard(probing, true);
    return getViewMan()->getRootControl()->getControlInPoint(bounds.getCentre());
}

// --- Menus

/// The values of linked knobs and sliders; two of them by their names.
std::vector<const AM_ParamInfo*> AM_View_ControlLink::getLinkedParameters(bool knobsOnly) const {
    std::vector<const AM_ParamInfo*> parameters;
    for (const ControlRef<AM_ViewControl>& link : linked) {
        const AM_ViewControl* const control = link.get();
        // An empty link gives null in both casts, so it drops out here and is not dereferenced
        // below.
        const bool isSuitable =
            dynamic_cast<const AM_View_Knob*>(control) || (!knobsOnly && dynamic_cast<const AM_View_Slider*>(control));
        if (const AM_ParamInfo* const parameter = isSuitable ? control->getParamInfo(0) : nullptr)
            parameters.push_back(parameter);
    }
    // string_view makes this compare the letters, not the pointers. The order thus does not depend
    // on which control is linked first.
    std::sort(parameters.begin(), parameters.end(),
              [](const auto* a, const auto* b) { return std::string_view(a->name) < b->name; });
    return parameters;
}

void AM_View_ControlLink::collectPortParameters(ControlMenu& menu) {
    if (const auto knobs = getLinkedParameters(true); !knobs.empty()) {
        // One locked knob is enough to show "Locked". With one of two locked, the entry therefore
        // unlocks both.
        const bool isLocked = std::any_of(knobs.begin(), knobs.end(),
                                          [](const auto* parameter) { return parameter->has(AM_ParamFlag_Locked); });
        menu.addCheck(isLocked ? "Locked" : "Lock", isLocked, [this, isLocked] {
            // The parameters are collected again when the entry is chosen, so no pointer from the
            // time the menu was built is kept.
            for (const AM_ParamInfo* const parameter : getLinkedParameters(true))
                getInterface().lockParameter(*parameter, !isLocked);
            getViewMan()->invalidate(); // the knobs show it
        });
    }
    AM_ViewControl::collectPortParameters(menu);
}

void AM_View_ControlLink::collectMidiLearnParameters(std::vector<const AM_ParamInfo*>& list) {
    const auto parameters = getLinkedParameters(false);
    list.insert(list.end(), parameters.begin(), parameters.end());
}

void AM_View_ControlLink::buildContextMenu(ControlMenu& menu) {
    AM_ViewControl::buildContextMenu(menu);
    menu.addSeparator();
    menu.addControls("Linked Control 1", AM_Message_ListLinkable, linked[0]);
    menu.addControls("Linked Control 2", AM_Message_ListLinkable, linked[1]);
}

// --- Drawing and the skin

void AM_View_ControlLink::draw(AM_Context& context) {
    // 0 and 1 are places in graphicSlots: the background, then the active state on top.
    paintGraphic(*this, context, 0, 1);
    if (pressed || activeTicks > 0)
        paintGraphic(*this, context, 1, 1);
}

void AM_View_ControlLink::drawMidiAssignMarker(AM_Context& context) {
    if (!midiLearnable || forwarding)
        return;
    const ScopedValue guard(forwarding, true);
    // One marker stands for both: the first link's, else the second's, else the handle's own. The
    // guard stops two links that point at each other from calling back and forth.
    if (AM_ViewControl* const control = linked[0] ? linked[0].get() : linked[1].get())
        control->drawMidiAssignMarker(context);
    else
        AM_ViewControl::drawMidiAssignMarker(context);
}

void AM_View_ControlLink::getProperties(PropertyRows& rows) {
    AM_ViewControl::getProperties(rows);
    rows.insert(rows.end(), {{"linkedControl1", &linked[0], getViewMan(), {.id = 1}},
                             {"linkedControl2", &linked[1], getViewMan(), {.id = 1}},
                             {"isMidiLearnable", &midiLearnable, true, {"no", "yes"}, {.id = 1}},
                             {"isMidiLearnable", &midiLearnable, true}});
}
