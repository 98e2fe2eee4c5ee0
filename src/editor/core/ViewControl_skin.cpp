/*
 * Reads a control's properties from skin lines, writes controls out as such lines and registers
 * their preferences. Writing takes two walks over the tree: one for the controls with their slots
 * and parameters, the other for prototypes, listeners and the remaining properties, which may name
 * other controls. Both go through writeTree, which leaves out disposed controls. For reading,
 * setProperty takes one line at a time and reports whether it could make sense of it. The list of
 * parameters for MIDI learning is collected here as well.
 */
#include "editor/core/ViewControl.h"

#include "bridge/ViewInterface.h"
#include "editor/core/OpenHeight.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"
#include "storage/PreferencesView.h"

// --- Reading

bool AM_ViewControl::setProperty(std::string_view name, int id, std::string_view value) {
    // For a prototype, colour or graphic, "none" counts as understood even though nothing is found
    // by that name. For other properties the row decides.
    const bool isNone = value == "none";
    bool isKnown = isNone;
    if (name == "prototype") {
        // An unknown name leaves the present prototype in place.
        if (AM_ViewControl* const control = viewMan->findControl(value)) {
            setPrototype(control);
            isKnown = true;
        }
    } else if (name == "colours") {
        // An ID without a slot name is out of range and must not be used as an index.
        if (getColourSlotName(id)) {
            // A colour that isn't found empties the slot, too, but is reported as unknown.
            colours[id] = isNone ? nullptr : viewMan->findColour(value);
            isKnown |= colours[id].get() != nullptr;
        }
    } else if (name == "graphics") {
        if (getGraphicSlotName(id)) {
            AM_Graphic* const graphic = isNone ? nullptr : viewMan->findGraphic(value);
            storeGraphic(graphic, id);
            isKnown |= graphic != nullptr;
        }
    } else {
        PropertyRows rows;
        getProperties(rows);
        const AM_ControlPropertyDesc* const row = findProperty(rows, name, id, value);
        isKnown = row;
        if (row) {
            row->readLine(value);
            // Naming layer 3 makes at least 4 layers. The count only grows here; a smaller one has
            // to be set elsewhere.
            if (row->line.isLayer)
                numLayers = std::max(numLayers, id + 1);
            // The row was found but the control it names was not. That counts as a failure, unless
            // the line meant to clear the reference.
            if (row->kind == AM_ControlPropertyDesc::Reference && !row->getObject()) {
                AM_STD::debugLog("WOOOPS... %s wants %s %s, but it doesn't exist...\n", getName(), row->name,
                                 std::string(value));
                isKnown = value.empty() || isNone;
            }
            settingsChanged();
        }
    }
    redraw();
    return isKnown;
}

/// The names of its layers, directly behind the control's own lines.
void AM_ViewControl::addLayerRows(PropertyRows& rows, std::span<std::string> names) {
    // Every name gets a row, so that a layer beyond the present count can still be read. With 2
    // layers and 8 names, only rows 0 and 1 are written. The rows point to the names themselves,
    // which therefore have to outlive them.
    for (int layer = 0; layer < std::ssize(names); ++layer)
        rows.push_back({"layer",
                        &names[layer],
                        31,
                        {.id = layer,
                         .written = layer < numLayers ? SkinLine::Always : SkinLine::Never,
                         .isEntry = true,
                         .isLayer = true}});
}

// --- Writing

/// Of a control, those behind it, and their children.
static void writeTree(AM_ViewControl* control, std::string& skin, void (AM_ViewControl::*write)(std::string&)) {
    for (; control; control = control->getNextControl())
        if (control->isNotDisposed()) { // not the editor's own, with all that is in it
            (control->*write)(skin);
            // Children follow their parent, so that a control within the tree is written after the
            // one it names as its parent.
            writeTree(control->getFirstChildControl(), skin, write);
        }
}

void AM_ViewControl::writeControls(std::string& skin) {
    writeTree(this, skin, &AM_ViewControl::writeControl);
}

void AM_ViewControl::writeControl(std::string& skin) {
    // Without a type no line can be written for the control, but writeTree still goes on to its
    // children.
    const AM_ControlTypeInfo* const type = getControlType();
    if (!type) {
        AM_STD::debugLog("\n# unspecified control %s", getName());
        return;
    }
    if (isDisposed())
        AM_STD::debugLog("%s OUTPUTTING DESPITE DISPOSEFLAG!!!!\n", getName());
    const std::string name = skinValue(getName());
    // The parent decides which place is written for its child; a control without a parent uses its
    // own bounds.
    const AM_Point place =
        getParentControl() ? getParentControl()->getPlaceInSkin(*this) : AM_Point{bounds.x, bounds.y};
    skin += AM_STD::formatText("\n\nCONTROL type='%s' name='%s' bounds='%.2f %.2f %.2f %.2f'", type->typeName,
                               name.c_str(), place.x, place.y, bounds.width, getOpenHeight(*this));
    if (getParentControl())
        skin += AM_STD::formatText(" parent='%s'", skinValue(getParentControl()->getName()).c_str());
    // In hexadecimal: layers 1 and 4 make 2 + 16 = 18, written as 12.
    skin += AM_STD::formatText(" layerMask='%x'", layerMask);

    // Empty slots are written as "none", which setProperty reads as clearing the slot, so a slot
    // filled when the control is created gets emptied again.
    PropertyWriter writer(skin, PropertyWriter::control, getName());
    for (int slot = 0; slot < getNumColours(); ++slot)
        writer.write("colours", getColour(slot) ? getColour(slot)->getName() : "none", slot);
    for (int slot = 0; slot < getNumGraphics(); ++slot)
        writer.write("graphics", getGraphic(slot) ? getGraphic(slot)->getName() : "none", slot);

    for (const AM_ControlPort& port : ports) {
        // Takes back what shiftParameters has added: a port at offset 200 that shows parameter 240
        // is written as parameter 40. The skin thus doesn't depend on the module that happens to
        // be shown.
        const AM_ParamInfo* const parameter =
            port.paramInfo ? getInterface().getParameterInfo(port.paramInfo->ParamID - port.paramOffset, false)
                           : nullptr;
        const AM_ObjectNameRecord* const module =
            parameter ? getInterface().getModule(parameter->moduleIndex) : nullptr;
        // Skips empty ports, parameters without a module, and ports that the control keeps out of
        // the skin.
        if (!module || !isPortInSkin(port.descriptor->index))
            continue;
        skin += AM_STD::formatText("\nPARAMETER control='%s' port='%s' module='%s' parameter='%s'", name.c_str(),
                                   port.descriptor->name, module->shortId, parameter->shortName);
        if (port.valueToString)
            skin += AM_STD::formatText(" valuestring='%s'", port.valueToString->getName());
    }
    PropertyRows rows;
    getProperties(rows);
    writer.write(rows, true);
}

// A walk of its own, because a prototype is looked up by name when its line is read and has to
// exist by then.
void AM_ViewControl::writeAllProperties(std::string& skin) {
    writeTree(this, skin, &AM_ViewControl::writeProperties);
}

void AM_ViewControl::writeProperties(std::string& skin) {
    PropertyWriter writer(skin, PropertyWriter::control, getName());
    if (const AM_ViewControl* const followed = getPrototype())
        writer.write("prototype", followed->getName());
    // Ports that follow nothing give no line. A source that is found also means that the
    // listener's control reference can be used below.
    for (int port = 0; port < getNumListenerPorts(); ++port)
        if (const AM_ControlPort* const source = getListenerSource(port))
            skin += AM_STD::formatText("\nLISTENER control='%s' port='%s' listento='%s' extport='%s'",
                                       skinValue(getName()).c_str(), listenerPorts[port].name,
                                       skinValue(listeners[port].source->getName()).c_str(), source->descriptor->name);
    PropertyRows rows;
    getProperties(rows);
    writer.write(rows);
}

// --- Preferences

/// The group that a preference of a control or of its whole type belongs to.
static const char* getPreferenceGroup(const AM_ViewControl& control, const AM_PreferenceDescription& preference) {
    // Type 0 belongs to the single control, under its name. Others are shared by all controls of
    // its type, and null tells the callers to skip one that has no type.
    if (preference.type == 0)
        return control.getName();
    return control.getControlType() ? control.getControlType()->typeName : nullptr;
}

void AM_ViewControl::registerPreferences(bool withSiblings) {
    // Without siblings the walk ends after this control, but its children are always taken with
    // all of theirs.
    for (AM_ViewControl* control = this; control; control = withSiblings ? control->getNextControl() : nullptr) {
        std::vector<AM_PreferenceDescription> preferences;
        control->collectPreferences(preferences);
        for (const AM_PreferenceDescription& preference : preferences) {
            const char* const group = getPreferenceGroup(*control, preference);
            const char* const key = preference.key.c_str();
            if (!group)
                continue;
            AM_IPreferencesStorage& storage = viewMan->getPreferencesStorage();
            // The default is stored only where there is no value yet, so that a choice made
            // earlier is kept.
            if (!storage.getPreference(group, key, preference.id))
                storage.setPreference(group, key, preference.defaultValue.c_str(), preference.id, 0, false);
            viewMan->setPreferenceGUIInfo(group, key, preference.id, preference);
            // Every preference is stored and described, but only the control's answer makes it a
            // listener.
            if (control->listensToPreference(key))
                viewMan->registerPreferenceListener(group, key, preference.id, control);
        }
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->registerPreferences(true);
    }
}

void AM_ViewControl::unregisterPreferences(bool withSiblings) {
    for (AM_ViewControl* control = this; control; control = withSiblings ? control->getNextControl() : nullptr) {
        std::vector<AM_PreferenceDescription> preferences;
        control->collectPreferences(preferences);
        // Group, key and ID are worked out anew, so they have to come out as they did on
        // registering. For a preference of type 0 this means that the control must still have the
        // same name.
        for (const AM_PreferenceDescription& preference : preferences) {
            const char* const group = getPreferenceGroup(*control, preference);
            if (!group || !control->listensToPreference(preference.key.c_str()))
                continue;
            AM_STD::debugLog("unregister %s from prefs", control->getName());
            viewMan->unregisterPreferenceListener(group, preference.key.c_str(), preference.id, control);
        }
        if (AM_ViewControl* const child = control->getFirstChildControl())
            child->unregisterPreferences(true);
    }
}

void AM_ViewControl::collectMidiLearnParameters(std::vector<const AM_ParamInfo*>& list) {
    // Goes by port order, and a parameter that sits on two ports is listed twice.
    for (const AM_ControlPort& port : ports) {
        const AM_ParamInfo* const parameter = port.paramInfo;
        // Relies on the order of the kinds: just those that come before the meter qualify. A
        // parameter whose minimum equals its maximum has nothing to control.
        if (parameter && parameter->kind() < AM_Param_Meter && parameter->minValue != parameter->maxValue &&
            !parameter->has(AM_ParamFlag_NotSaved | AM_ParamFlag_NotLearnable | AM_ParamFlag_Hidden))
            list.push_back(parameter);
    }
}
