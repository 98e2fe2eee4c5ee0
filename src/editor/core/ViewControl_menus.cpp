/*
 * Fills a control's pop-up menu with entries for the parameters on its ports: a lock switch, MIDI
 * learning, a switch for the mouse wheel and the assignment of modulation sources. The ports are
 * read while the menu is built, but the entries carry actions that run later, when one is picked.
 * The learn actions keep a parameter's ID, while the lock and assign actions go through the ports
 * again and so follow a port that has been reconnected meanwhile.
 */
#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/core/WheelSteps.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int k_MaxListed = 20; // parameters in a control's menu
constexpr char k_RasterGroup[] = "All", k_RasterKey[] = "MouseWheel Raster";

using ParameterList = std::vector<const AM_ParamInfo*>;

bool canBeLocked(const AM_ParamInfo& parameter) {
    return parameter.kind() != AM_Param_Meter && !parameter.has(AM_ParamFlag_Instance | AM_ParamFlag_NotSaved);
}

ParameterList getLearnable(AM_ViewControl& control) {
    ParameterList parameters;
    control.collectMidiLearnParameters(parameters);
    // Only the end of the list is cut, so the order in which the control reports its parameters
    // decides which ones stay.
    if (parameters.size() > k_MaxListed)
        parameters.resize(k_MaxListed);
    return parameters;
}

/// "MidiLearn" and "MidiUnLearn": one item each, or a sub-menu each when there are several parameters.
void addLearnItems(AM_ViewMan& viewMan, ControlMenu& menu, const ParameterList& parameters) {
    static constexpr std::pair<const char*, void (AM_ViewMan::*)(int)> entries[] = {
        {"MidiLearn", &AM_ViewMan::startMidiLearn}, {"MidiUnLearn", &AM_ViewMan::unlearnMidi}};
    for (const auto& [label, action] : entries) {
        // 0 puts the items straight into the menu, where the label has to say what they do; in a
        // sub-menu they carry the parameters' names. An empty list would still add two empty
        // sub-menus, so callers check for that first.
        const int subMenu = parameters.size() == 1 ? 0 : menu.addSubMenu(label);
        for (const AM_ParamInfo* const parameter : parameters)
            menu.add(
                subMenu ? parameter->name : label,
                [&viewMan, action = action, index = parameter->ParamID] { (viewMan.*action)(index); }, subMenu);
    }
}

/// Locks or unlocks the parameters of all ports.
void lockParameters(const AM_ViewControl& control, bool lock) {
    for (int port = 0; port < control.getNumPorts(); port++) {
        const AM_ParamInfo* const parameter = control.getParamInfo(port);
        if (!parameter) {
            AM_STD::debugLog("Port %d empty", port);
        } else if (!canBeLocked(*parameter)) {
            AM_STD::debugLog("CAN NOT LOCK %s", parameter->name);
        } else {
            AM_STD::debugLog("LOCKING %s", parameter->name);
            control.getInterface().lockParameter(*parameter, lock);
        }
    }
    control.getViewMan()->invalidate(); // others can show the same parameters
}

} // namespace

void AM_ViewControl::collectPortParameters(ControlMenu& menu) {
    if (mouseButtons & platform::ModifierSecondary)
        menu.needClick(); // a hand that slides a little would lock what it has pressed
    ParameterList lockable;
    // The limit counts ports, empty ones included, and not the parameters found. It bounds only
    // this search, as the action itself goes through every port.
    for (int port = 0; port < std::min(getNumPorts(), k_MaxListed); port++)
        if (const AM_ParamInfo* parameter = getParamInfo(port); parameter && canBeLocked(*parameter))
            lockable.push_back(parameter);
    const ParameterList learnable = getLearnable(*this);

    if (!lockable.empty()) {
        // One locked parameter is enough: with one of three locked, the entry is checked and
        // picking it unlocks all three.
        const bool isLocked = std::any_of(lockable.begin(), lockable.end(),
                                          [](const auto* parameter) { return parameter->has(AM_ParamFlag_Locked); });
        menu.addCheck(isLocked ? "Locked" : "Lock", isLocked, [this, isLocked] { lockParameters(*this, !isLocked); });
    }
    // Leaving here also drops the wheel switch below.
    if (viewMan->hasMidiLearnPane() || learnable.empty())
        return;
    if (!lockable.empty())
        menu.addSeparator();
    addLearnItems(*viewMan, menu, learnable);
    // Left out when this method has added nothing but the two items of a single learnable
    // parameter.
    if (!lockable.empty() || learnable.size() > 1)
        menu.addSeparator();
    menu.addCheck("MouseWheel is rastered", isWheelRastered(*viewMan), [this] {
        // Read again on the click, so that the switch turns the setting as it is then.
        const char* const value = isWheelRastered(*viewMan) ? "NO" : "YES";
        viewMan->getPreferencesStorage().setPreference(k_RasterGroup, k_RasterKey, value, 0, 1, true);
    });
}

void AM_ViewControl::addMidiLearnMenu(ControlMenu& menu) {
    const ParameterList learnable = getLearnable(*this);
    if (!learnable.empty())
        addLearnItems(*viewMan, menu, learnable);
}

void AM_ViewControl::addAssignMenu(ControlMenu& menu) {
    AM_View_Interface& viewInterface = getInterface();
    if (viewInterface.getMatrixRowCount() == 0) // nothing to assign to
        return;
    for (int port = 0; port < getNumPorts(); port++) {
        const AM_ParamInfo* const parameter = getParamInfo(port);
        if (!parameter || parameter->kind() != AM_Param_Continuous || !parameter->has(AM_ParamFlag_ModTarget))
            continue;
        const int subMenu = menu.addSubMenu("assign to");
        // Set back for each port, as the loop takes one name per source from the cursor; a skipped
        // or extra call would put names and source numbers out of step.
        const int count = viewInterface.resetModSourceCursor();
        for (int source = 0; source < count; source++) {
            bool isAssigned = false;
            for (int slot = 0; slot < viewInterface.getMatrixRowCount(); slot++)
                isAssigned |= viewInterface.getModMatrixTarget(source, slot) == parameter->ParamID;
            menu.addCheck(
                viewInterface.nextModSourceName(), isAssigned,
                [this, port, source] {
                    if (const AM_ParamInfo* const target = getParamInfo(port))
                        getInterface().getModMatrixText(source, target->ParamID, -1);
                    else
                        AM_STD::debugLog("AssignMeta Parameter Port empty");
                },
                subMenu);
        }
    }
}
