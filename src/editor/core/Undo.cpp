/*
 * Keeps what is needed to take back and repeat changes to presets, parameters, controls, graphics
 * and colours. Steps form a tree with siblings and children, and the functions ending in All walk
 * it. Most kinds note the state before in their constructor and the one after in end, which also
 * tells whether anything changed; undo and redo then put one of the two back. Steps refer to their
 * objects through references that can turn out empty, so each use checks them first. A control or
 * colour that is out of the tree belongs to the step that took it out.
 */
#include "editor/core/Undo.h"

#include "bridge/ViewInterface.h"
#include "editor/core/OpenHeight.h"
#include "editor/core/Protocol.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Shape.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <utility>

AM_UndoObject::AM_UndoObject(const char* newName) : AM_GuiObject(nullptr) {
    setName(newName);
}

// Visits a step, then its children, then the steps behind it. `alone` leaves out only those behind
// the first step; its children are still visited, with all their siblings.
void beginAll(AM_UndoObject& step, bool alone) {
    for (AM_UndoObject* each = &step; each; each = alone ? nullptr : each->getNextStep()) {
        each->begin();
        if (AM_UndoObject* child = each->getFirstStep())
            beginAll(*child, false);
    }
}

bool endAll(AM_UndoObject& step, bool alone) {
    bool changed = false;
    for (AM_UndoObject* each = &step; each; each = alone ? nullptr : each->getNextStep()) {
        // The assignment doesn't stop at the first change, as `||` would: each step has to get its
        // end call, because that is where it notes the state after.
        changed |= each->end();
        if (AM_UndoObject* child = each->getFirstStep())
            changed |= endAll(*child, false);
    }
    return changed;
}

// Goes through the steps in the same order as redoAll, not in reverse, so a step must be able to
// go back before the ones behind it have.
void undoAll(AM_UndoObject& step, bool alone) {
    for (AM_UndoObject* each = &step; each; each = alone ? nullptr : each->getNextStep()) {
        each->undo();
        each->done = false;
        if (AM_UndoObject* child = each->getFirstStep())
            undoAll(*child, false);
    }
}

void redoAll(AM_UndoObject& step, bool alone) {
    for (AM_UndoObject* each = &step; each; each = alone ? nullptr : each->getNextStep()) {
        each->redo();
        each->done = true;
        if (AM_UndoObject* child = each->getFirstStep())
            redoAll(*child, false);
    }
}

// Relies on the done steps standing in one run at the front. With done, done, undone this gives
// the second and firstUndone the third; null means that there is nothing to undo.
AM_UndoObject* lastDone(AM_UndoObject* first) {
    AM_UndoObject* last = nullptr;
    for (AM_UndoObject* step = first; step && step->done; step = step->getNextStep())
        last = step;
    return last;
}

AM_UndoObject* firstUndone(AM_UndoObject* first) {
    AM_UndoObject* step = first;
    while (step && step->done)
        step = step->getNextStep();
    return step;
}

AM_ViewControl_StateUndo::AM_ViewControl_StateUndo(AM_ViewMan* viewMan, const char* name, AM_ViewControl* control)
    : AM_UndoObject(name), viewMan(viewMan), control(control) {
    AM_STD::debugLog("AM_ViewControl_StateUndo");
    if (viewMan)
        captureState(before);
    else
        AM_STD::debugLog(" ViewMan == NULL");
}

void AM_ViewControl_StateUndo::captureState(State& state) const {
    AM_View_Interface& interface = *viewMan->getInterface();
    state.text = interface.getStateInfo();
    AM_STD::debugLog("stateInfoSize %d", state.text.size());
    state.displayName = interface.getPresetDisplayName(nullptr);
    state.extension = interface.getPresetSuffix(nullptr);
}

// Any state text counts as a change; it isn't compared with the one before. Without a ViewMan both
// texts stay empty, so this is false and apply does nothing.
bool AM_ViewControl_StateUndo::end() {
    AM_STD::debugLog("AM_ViewControl_StateUndo::end()");
    if (viewMan)
        captureState(after);
    return !after.text.empty();
}

// The state text is followed by the display name and suffix, which were captured separately. The
// message goes out last, when all of it is in place.
void AM_ViewControl_StateUndo::apply(const State& state) const {
    if (!viewMan || state.text.empty())
        return;
    AM_View_Interface& interface = *viewMan->getInterface();
    interface.soundReplaced();
    interface.setStateInfo(state.text, nullptr, AM_LockedParameters::Follow);
    interface.setPresetDisplayName(state.displayName, state.extension);
    interface.nativePresetChanged(state.displayName.c_str());
    viewMan->sendToObjects(0, AM_Message_PresetChanged, 0, nullptr);
}

AM_ViewControl_ParameterUndo::AM_ViewControl_ParameterUndo(AM_ViewMan* viewMan, const char* name,
                                                           const AM_ParamInfo& parameter, AM_ViewControl* control,
                                                           AM_ParameterValue oldValue, AM_ParameterValue newValue)
    : AM_UndoObject(name), viewMan(viewMan), parameter(parameter), control(control), oldValue(std::move(oldValue)),
      newValue(std::move(newValue)) {}

static bool showsParameter(const AM_ViewControl& control, int parameter) {
    for (int port = 0; port < control.getNumPorts(); ++port)
        if (const AM_ParamInfo* const shown = control.getParamInfo(port); shown && shown->ParamID == parameter)
            return true;
    return false;
}

/// Searches this control, those behind it, and their children: for a visible one, or else for any.
static AM_ViewControl* findShowing(AM_ViewControl* control, int parameter) {
    AM_ViewControl* found = nullptr;
    for (; control && !(found && found->isVisible()); control = control->getNextControl())
        for (AM_ViewControl* const each : {showsParameter(*control, parameter) ? control : nullptr,
                                           findShowing(control->getFirstChildControl(), parameter)})
            if (each && (!found || each->isVisible()))
                found = each;
    return found;
}

// The value is set in any case; the rest only brings a control into view that shows it. If the
// step's own control is hidden but shows the parameter, that one is revealed rather than another.
void AM_ViewControl_ParameterUndo::send(const AM_ParameterValue& value) const {
    viewMan->setParameter(parameter, value);
    AM_ViewControl* revealed = control.get();
    if (revealed && revealed->isVisible())
        return;
    // It can have been deleted, or be the list of presets, which sets it for a preset bar on another page.
    if (!revealed || !showsParameter(*revealed, parameter.ParamID))
        revealed = findShowing(viewMan->getRootControl(), parameter.ParamID);
    if (revealed && !revealed->isVisible() && revealed->getParentControl())
        revealed->getParentControl()->receiveMessage(revealed, AM_Message_Reveal, 0, nullptr);
}

AM_ViewControl_BoundsUndo::AM_ViewControl_BoundsUndo(AM_ViewControl& control, const char* name, bool resize)
    : AM_UndoObject(name), control(&control), before(getState(control)), resize(resize) {}

/// What has collapsed since has changed the height without a step.
AM_Rect AM_ViewControl_BoundsUndo::getState(const AM_ViewControl& control) {
    AM_Rect bounds = control.getBounds();
    bounds.height = getOpenHeight(control);
    return bounds;
}

// Compares open heights, so collapsing or opening a control in between isn't a change by itself.
bool AM_ViewControl_BoundsUndo::end() {
    if (const AM_ViewControl* moved = control.get())
        after = getState(*moved);
    return !(after == before);
}

void AM_ViewControl_BoundsUndo::apply(AM_Rect bounds) const {
    AM_ViewControl* const moved = control.get();
    if (!moved)
        return;
    // Takes off what is hidden at the moment. If the control is 150 high when open and shows 120,
    // going back to 100 gives it 70, and the 30 stay hidden.
    bounds.height -= getOpenHeight(*moved) - moved->getBounds().height;
    if (resize)
        moved->setBounds(bounds);
    else
        moved->moveTo({bounds.x, bounds.y});
}

// The siblings are noted from the nearest to the farthest, so that restore can take the first one
// that is still there.
PresenceUndo::PresenceUndo(AM_ViewControl& control, const char* name)
    : AM_UndoObject(name), control(&control), parent(control.getParentControl()) {
    for (AM_ViewControl* sibling = control.getPreviousControl(); sibling; sibling = sibling->getPreviousControl())
        siblingsBefore.push_back(sibling);
}

PresenceUndo::~PresenceUndo() = default;

bool PresenceUndo::remove() {
    AM_ViewControl* const deleted = control.get();
    if (!deleted || removed)
        return false;
    // Has to come before unlink, while the control still has its place in the view.
    deleted->redraw(); // it can reach out of its parent
    deleted->unlink();
    // From here the step owns the control: if the step is destroyed before restore, the control
    // goes with it.
    removed.reset(deleted);
    deleted->setDisposed(true, false);
    if (AM_ViewControl* from = parent.get())
        from->redraw();
    return true;
}

// Without the parent there is nowhere to put the control, so the step keeps it.
void PresenceUndo::restore() {
    AM_ViewControl* const above = parent.get();
    if (!removed || !above)
        return;
    AM_ViewControl* const restored = removed.release();
    // Some of them can have been deleted in the same gesture, and come back later.
    const auto before = std::find_if(siblingsBefore.begin(), siblingsBefore.end(),
                                     [](const auto& sibling) { return static_cast<bool>(sibling); });
    // If C in A, B, C comes back while B is missing, it goes behind A. When B returns, it goes
    // directly behind A as well, and so in front of C again. With no earlier sibling left, the
    // control becomes the first child.
    if (before != siblingsBefore.end())
        restored->moveAfter(before->get());
    else if (above->getFirstChild())
        restored->moveBefore(above->getFirstChild());
    else
        above->addChild(restored);
    restored->setDisposed(false, false);
    restored->getViewMan()->registerControl(restored); // chains may have been made without it
    restored->updateLayerVisibility();                 // another layer may show now
    restored->redraw();
}

SettingsUndo::SettingsUndo(AM_ViewControl& control, const char* name)
    : AM_UndoObject(name), control(&control), before(control.getSettings()), layerBefore(control.getCurrentLayer()) {}

bool SettingsUndo::end() {
    if (AM_ViewControl* const changed = control.get()) {
        after = changed->getSettings();
        layerAfter = changed->getCurrentLayer();
    }
    return control && !(after == before);
}

void SettingsUndo::apply(const ControlSettings& settings, int layer) const {
    AM_ViewControl* const changed = control.get();
    if (!changed)
        return;
    // Counted before the settings are applied, to see whether they add or remove a layer. If the
    // number stays, so does the layer that is showing now, even if it is another than at the time
    // of the step.
    const int numLayers = changed->getNumLayers();
    changed->setSettings(settings);
    if (changed->getNumLayers() != numLayers) // the one that it shows has come or gone
        changed->selectLayer(layer);
}

GraphicUndo::GraphicUndo(AM_ViewMan& viewMan, AM_Graphic& graphic, const char* name)
    : AM_UndoObject(name), viewMan(viewMan), graphic(&graphic), before(getState(graphic)) {}

// The state is the text of the graphic and, for a shape, references to its colours, which apply
// sets one by one after reading the text.
GraphicUndo::State GraphicUndo::getState(AM_Graphic& graphic) {
    State state;
    graphic.writeGraphic(state.skin);
    if (auto* const shape = dynamic_cast<AM_Shape*>(&graphic))
        for (int i = 0; i < shape->getColourCount(); ++i)
            state.colours.emplace_back(shape->getColour(i));
    return state;
}

bool GraphicUndo::end() {
    if (AM_Graphic* const changed = graphic.get())
        after = getState(*changed);
    return graphic && !(after == before);
}

void GraphicUndo::apply(const State& state) const {
    AM_Graphic* const changed = graphic.get();
    if (!changed)
        return;
    changed->resetProperties(); // the text leaves out what is as in a new one
    viewMan.parseSetup(state.skin, changed->isNotDisposed());
    if (auto* const shape = dynamic_cast<AM_Shape*>(changed))
        for (int i = 0; i < std::ssize(state.colours); ++i)
            shape->setColour(i, state.colours[i].get());
    // Sent only after text and colours are both back, so that controls don't react to a half
    // restored graphic.
    viewMan.sendMessage(AM_Type_Control, AM_Message_GraphicChanged, 0, changed);
}

ColourUndo::ColourUndo(AM_Colour& colour, const char* name)
    : AM_UndoObject(name), colour(&colour), before(getState(colour)) {}

ColourUndo::State ColourUndo::getState(const AM_Colour& colour) {
    return {colour.getValue(), colour.getLocation()};
}

bool ColourUndo::end() {
    if (const AM_Colour* const changed = colour.get())
        after = getState(*changed);
    return colour && !(after == before);
}

/// Shapes show it, too, and a gradient shows its stops.
static void showChange(AM_Colour* colour) {
    // Tells the colour itself first, then each one around it up to the outermost. The cast
    // requires that the parent of a colour is a colour, too.
    for (; colour; colour = static_cast<AM_Colour*>(colour->getParent()))
        colour->sendMessage(0, AM_Message_ColourChanged, 0, colour);
}

void ColourUndo::apply(const State& state) const {
    AM_Colour* const changed = colour.get();
    if (!changed)
        return;
    changed->setValue(state.value);
    changed->setLocation(state.location);
    showChange(changed);
}

GradientUndo::GradientUndo(AM_Colour& gradient, AM_Colour& added, const char* name)
    : AM_UndoObject(name), gradient(&gradient), added(&added) {}

GradientUndo::~GradientUndo() = default;

// The stop is already in the gradient when the step is made, so undo comes first and takes it out.
// If it is out already, or the gradient is gone, nothing happens.
void GradientUndo::undo() {
    if (!added || !gradient || removed)
        return;
    added->unlink();
    removed.reset(added.get());
    removed->setHost(nullptr); // menus would still offer it
    showChange(gradient.get());
}

void GradientUndo::redo() {
    if (!removed || !gradient)
        return;
    // The gradient takes the stop over from the step, which leaves `removed` empty and lets undo
    // work again.
    gradient->addChild(removed.release());
    showChange(gradient.get());
}
