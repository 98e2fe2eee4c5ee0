/*
 * Takes a control's settings and puts them back for undo, clones controls with their children, and
 * shows or hides a control with its parent's current layer. Settings are matched by position
 * alone: the lists of graphics, properties, ports and sources must have the same order and length
 * when they are restored as when they were taken. Cloning pairs the slots of the original and the
 * copy in the same way. Both connect ports through connectParameterPort and put the converter in
 * first, because connecting keeps one that fits.
 */
#include "bridge/ViewInterface.h"
#include "editor/core/ControlSettings.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/ParamInfo.h"

#include <algorithm>

// Hands out the addresses of the slots and not their contents, so that one list serves for reading
// as well as for replacing graphics.
void AM_ViewControl::collectGraphics(std::vector<ControlRef<AM_Graphic>*>& places) {
    for (ControlRef<AM_Graphic>& graphic : graphics)
        places.push_back(&graphic);
}

void AM_ViewControl::updateLayerVisibility() {
    const AM_ViewControl* const around = getParentControl();
    // Each layer has a bit: a mask of 5 shows the control on layers 0 and 2. A parent without
    // layers shows it with any mask, and a control without a parent is hidden.
    const bool shows = around && around->isVisible(false) &&
                       (around->getNumLayers() == 0 || (layerMask & 1u << around->getCurrentLayer()));
    if (shows != visible)
        show(shows);
}

// --- For undo

ControlSettings AM_ViewControl::getSettings() {
    ControlSettings settings;
    settings.name = getName();
    settings.text = getText();
    settings.caption = getLabelText();
    settings.layerMask = layerMask;
    settings.numLayers = numLayers;
    settings.isLocked = controlFlags & AM_Control_Locked;
    settings.parent = getParentControl();
    // Parent and previous sibling together give the place in the tree; no previous sibling means
    // that it comes first.
    settings.previous = getPreviousControl();
    settings.colours = colours;
    std::vector<ControlRef<AM_Graphic>*> places;
    collectGraphics(places);
    for (const ControlRef<AM_Graphic>* const place : places)
        settings.graphics.push_back(*place);
    for (const AM_ControlPort& port : ports)
        settings.ports.push_back({port.paramInfo, port.valueToString});
    for (const Listener& listener : listeners)
        settings.sources.push_back({listener.source, listener.port});
    // Each row is kept as number, text and object, since setSettings chooses by the row's kind
    // which of them to put back.
    PropertyRows rows;
    getProperties(rows);
    for (const AM_ControlPropertyDesc& row : rows)
        settings.properties.push_back({row.getValue(), row.getText(), row.getObject()});
    return settings;
}

void AM_ViewControl::setSettings(const ControlSettings& settings) {
    setName(settings.name);
    controlFlags = settings.isLocked ? controlFlags | AM_Control_Locked : controlFlags & ~AM_Control_Locked;

    AM_ViewControl* const newParent = settings.parent.get();
    AM_ViewControl* newPrevious = settings.previous.get();
    // One that still stands elsewhere, perhaps in this very control, comes back to its place before this one by itself.
    if (newPrevious && newPrevious->getParentControl() != newParent)
        newPrevious = newParent == getParentControl() ? getPreviousControl() : nullptr;
    // If the old parent is gone, the control stays where it is.
    if (newParent && (newParent != getParentControl() || newPrevious != getPreviousControl())) {
        // Called while the control is still in its old place, which has to be painted again.
        redraw();
        // Has to come before the parent is asked for its first child, which could otherwise be
        // this very control.
        unlink();
        if (newPrevious)
            moveAfter(newPrevious);
        else if (newParent->getFirstChild())
            moveBefore(newParent->getFirstChild());
        else
            newParent->addChild(this);
    }

    colours = settings.colours;
    std::vector<ControlRef<AM_Graphic>*> places;
    collectGraphics(places);
    for (size_t i = 0; i < places.size(); ++i)
        *places[i] = settings.graphics[i];

    PropertyRows rows;
    getProperties(rows);
    for (size_t i = 0; i < rows.size(); ++i) {
        const auto& [number, text, object] = settings.properties[i];
        // References are compared and set as objects, so a control that has been renamed since is
        // still found.
        if (rows[i].kind == AM_ControlPropertyDesc::Reference) {
            if (object != rows[i].getObject())
                rows[i].setObject(object.get());
        } else if (rows[i].getText() != text) {
            if (rows[i].member && !rows[i].line.neverClears)
                setProperty(rows[i].name, rows[i].line.id, text);
            else
                rows[i].setText(text);
        }
        // After the text, so that the stored number is what remains and not what the text was read
        // as.
        if (rows[i].kind == AM_ControlPropertyDesc::Float)
            rows[i].setValue(number);
    }
    // Has to follow the rows, as setProperty raises the count when it reads the name of a layer.
    numLayers = settings.numLayers;
    for (int i = 0; i < getNumPorts(); ++i) {
        const auto& [parameter, converter] = settings.ports[i];
        // Only a port whose parameter differs is emptied and connected again; for the others just
        // the converter is put back. It goes in between the two steps, since connecting to a
        // continuous parameter without a fitting one would choose the generic converter.
        if (ports[i].paramInfo != parameter)
            connectParameterPort(i, nullptr);
        ports[i].valueToString = converter;
        if (parameter && !ports[i].paramInfo)
            connectParameterPort(i, parameter);
    }
    for (int i = 0; i < getNumListenerPorts(); ++i) {
        // A source that no longer exists leaves the port following nothing.
        AM_ViewControl* const source = settings.sources[i].control.get();
        setListenerSource(i, source ? source->getPort(settings.sources[i].port) : nullptr);
    }
    setText(settings.text);
    setLabelText(settings.caption); // connecting a port has changed it
    // Needed before updateLayerVisibility, which reads the mask and the parent set above.
    layerMask = settings.layerMask;
    settingsChanged();
    updateLayerVisibility();
    redraw();
}

// --- Cloning

/// Skins know controls by their names. Numbers start again with each session, so a new control's can be taken.
void AM_ViewControl::setFreeName(std::string name) {
    // Takes off the digits at the end: "Knob12" gives "Knob", to which new numbers are added until
    // no control has the name. A name that is free already stays whole, and one of digits alone
    // leaves an empty stem.
    const std::string kind = cutText(name.substr(0, name.find_last_not_of("0123456789") + 1), 21);
    while (viewMan->findControl(name))
        name = kind + std::to_string(viewMan->nextObjectId());
    setName(name);
}

/// The parameter so many places behind it in its module, of those that the port accepts.
static const AM_ParamInfo* findParameterBehind(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter,
                                               const AM_ControlPortDescriptor& port, int steps) {
    const AM_ParamInfo* found = &parameter;
    // Only parameters that fit use up a step. From 10 with two steps, if 11 is hidden while 12 and
    // 13 fit, the result is 13. The search ends with null when the IDs run out first, and zero
    // steps give the parameter itself.
    for (int i = parameter.ParamID + 1; found && steps > 0; ++i) {
        found = viewInterface.getParameterInfo(i, false);
        if (found && found->moduleIndex == parameter.moduleIndex && !found->has(AM_ParamFlag_Hidden) &&
            std::find(port.kinds.begin(), port.kinds.end(), found->type) != port.kinds.end())
            --steps;
    }
    return found;
}

/// A linked clone has the same parameters, any other one those behind them, as the root view's cloning mode says.
void AM_ViewControl::cloneConnections(AM_ViewControl& clone) const {
    constexpr int k_MaxStep = 16; // above: the next module
    const int step = viewMan->getGlobalEditOption();
    for (int port = 0; port < getNumPorts(); ++port) {
        const AM_ParamInfo* const parameter = ports[port].paramInfo;
        // An unlinked clone with a step of 0 gets no connections at all.
        if (!parameter || (step == 0 && !viewMan->isCloneLinked()))
            continue;
        const AM_ParamInfo* target = parameter;
        if (!viewMan->isCloneLinked()) {
            const AM_ObjectNameRecord* const module = getInterface().getModule(parameter->moduleIndex + 1);
            target = step <= k_MaxStep ? findParameterBehind(getInterface(), *parameter, *ports[port].descriptor, step)
                     : module          ? getInterface().findParameter(module->shortId, parameter->shortName)
                                       : nullptr;
        }
        // Nothing far enough behind, or no next module: the clone's port stays empty.
        if (!target)
            continue;
        clone.ports[port].valueToString = ports[port].valueToString;
        clone.connectParameterPort(port, target);
    }
}

AM_ViewControl* AM_ViewControl::cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy) {
    const AM_ControlTypeInfo* const creator = getControlType();
    AM_ASSERT(creator != NULL);
    AM_ViewControl* const around = newParent ? newParent : getParentControl();
    if (!around)
        return nullptr;
    // Collected before the first clone is added, as a walk along the live list could run into the
    // clones themselves.
    std::vector<AM_ViewControl*> others; // the clones become siblings, too
    for (AM_ViewControl* next = withSiblings ? getNextControl() : nullptr; next; next = next->getNextControl())
        others.push_back(next);
    // Asked for before the original loses its selected flag below. Children are cloned with a new
    // parent and skip this, since they come along anyway.
    std::vector<AM_ViewControl*> selectionBehind;
    if (!newParent)
        selectionBehind = getSelectionBehind();

    const AM_Rect place{getRelativeX() + dx, getRelativeY() + dy, bounds.width, bounds.height};
    std::unique_ptr<AM_ViewControl> created = creator->create(viewMan, place);
    created->setStateFlags(getStateFlag(), !isNotDisposed(), false);
    created->setFreeName(created->getName());
    // The parent owns the clone from here on; the plain pointer is only for filling it.
    AM_ViewControl* const clone = around->addControl(std::move(created), layerMask, true);
    clone->setLayerMask(layerMask);
    clone->colours = colours;
    std::vector<ControlRef<AM_Graphic>*> from, to;
    collectGraphics(from);
    clone->collectGraphics(to);
    // The clone shares the graphics, and each one is acquired once more for the slot that now also
    // holds it.
    for (size_t i = 0; i < from.size() && i < to.size(); ++i) {
        if (AM_Graphic* const graphic = from[i]->get())
            graphic->acquire();
        *to[i] = *from[i];
    }

    PropertyRows rows, clonedRows;
    getProperties(rows);
    clone->getProperties(clonedRows);
    copyProperties(rows, clonedRows);
    clone->numLayers = numLayers;
    cloneConnections(*clone);
    // Children keep their place within the parent, so the offset applies to the outermost control
    // alone. They go into the clone, which leaves the list walked here unchanged.
    for (AM_ViewControl* child = getFirstChildControl(); child; child = child->getNextControl())
        if (!child->cloneControl(false, clone, 0, 0))
            AM_STD::debugLog("ERROR: couldn't clone child of %s\n", getName());
    copyPropertiesTo(*clone);
    clone->settingsChanged();
    const auto findConnected = [](const std::vector<AM_ControlPort>& ports) {
        const auto port = std::find_if(ports.begin(), ports.end(), [](const auto& each) { return each.paramInfo; });
        return port != ports.end() ? port->paramInfo : nullptr;
    };
    // A label that came from a parameter or from the control's name is renewed to suit the clone.
    // A text of its own stays, as does the label of a linked clone.
    const bool isNamedAfterIt = findConnected(ports) || getLabelText() == getName();
    if (isNamedAfterIt && !viewMan->isCloneLinked()) {
        const AM_ParamInfo* const parameter = findConnected(clone->ports);
        clone->setLabelText(parameter ? parameter->name : clone->getName());
    }

    clone->boundsChanged();
    clone->show(visible);
    // The clone takes the flags before the original is deselected, so a selection moves over to
    // it.
    clone->setControlFlags(controlFlags);
    clone->setPrototype(this);
    controlFlags &= ~AM_Control_Selected;
    redraw();

    // One undo object for the outermost control covers the children, too.
    if (isInEditMode() && !newParent)
        viewMan->addUndoObject(std::make_unique<CreateUndo>(*clone, "clone"));
    for (AM_ViewControl* const other : others)
        other->cloneControl(false, newParent, dx, dy);
    // Only the first is called, because it looks up and clones those behind it in turn.
    if (!selectionBehind.empty())
        selectionBehind.front()->cloneControl(false, nullptr, dx, dy);
    return clone;
}
