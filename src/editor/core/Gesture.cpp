/*
 * Gathers what an outermost gesture does to parameters, so that the host gets one edit for a
 * parameter however many values are sent. The first mention of a parameter goes through getChange,
 * which opens the host's edit and settles whether it gets an undo step; later ones find the same
 * entry. When the outermost end comes, the host's edits close first, then the undo steps are added
 * and validated.
 */
#include "editor/core/Gesture.h"

#include "bridge/ViewInterface.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <utility>

void Gesture::begin(const char* name, AM_ViewControl* newControl) {
    if (depth++ > 0)
        return;
    stepName = name;
    control = newControl;
    hasStateUndo = false;
}

void Gesture::end() {
    if (depth == 0 || --depth > 0)
        return;
    // Taken out before the calls below: depth is 0 by now, so a gesture that one of them began
    // would start with an empty list.
    const std::vector<Change> ended = std::exchange(changes, {});
    for (const Change& change : ended)
        viewMan.getInterface()->beginEndEdit(change.parameter->ParamID, false);
    for (const Change& change : ended)
        if (change.hasUndo && change.after != change.before)
            viewMan.addUndoObject(std::make_unique<AM_ViewControl_ParameterUndo>(
                &viewMan, stepName.c_str(), *change.parameter, control.get(), change.before, change.after));
    if (viewMan.isUndoOpen())
        viewMan.validateUndo();
}

void Gesture::endAll() {
    // Depth 3 becomes 1, which end() takes to 0. Depth 0 stays, and end() does nothing.
    depth = std::min(depth, 1);
    end();
}

bool Gesture::hasHostEdits() const {
    return std::any_of(changes.begin(), changes.end(),
                       [](const Change& change) { return change.parameter->has(AM_ParamFlag_Automatable); });
}

void Gesture::change(const AM_ParamInfo& parameter, const AM_ParameterValue& value) {
    getChange(parameter).after = value;
}

void Gesture::hold(const AM_ParamInfo& parameter, const AM_ParameterValue& present) {
    if (Change& change = getChange(parameter); change.after == change.before) // somebody else may have moved it
        change.before = change.after = present;
}

void Gesture::leaveOut(const AM_ParamInfo& parameter) {
    if (isOpen())
        getChange(parameter).hasUndo = false;
}

void Gesture::dropUndo() {
    for (Change& change : changes)
        change.hasUndo = false;
}

Gesture::Change& Gesture::getChange(const AM_ParamInfo& parameter) {
    const auto known = std::find_if(changes.begin(), changes.end(),
                                    [&](const Change& each) { return each.parameter->ParamID == parameter.ParamID; });
    if (known != changes.end())
        return *known;
    viewMan.getInterface()->beginEndEdit(parameter.ParamID, true);
    // The reference holds only until the next new parameter, as the vector may move its elements
    // then.
    Change& change = changes.emplace_back(Change{&parameter, beginUndo(parameter), {}, {}});
    if (change.hasUndo)
        change.before = change.after = viewMan.getInterface()->getParameterValue(parameter.ParamID);
    return change;
}

/// Whether the parameter gets an undo step of its own.
bool Gesture::beginUndo(const AM_ParamInfo& parameter) {
    if (hasStateUndo)
        return false;
    if (parameter.has(AM_ParamFlag_PresetUndo)) {
        // From here on new parameters get no step of their own. Those already in the list keep
        // theirs.
        hasStateUndo = true;
        viewMan.addUndoObject(std::make_unique<AM_ViewControl_StateUndo>(&viewMan, "preset", control.get()));
        return false;
    }
    return !parameter.has(AM_ParamFlag_NoUndo | AM_ParamFlag_NotSaved) && parameter.kind() != AM_Param_Meter;
}
