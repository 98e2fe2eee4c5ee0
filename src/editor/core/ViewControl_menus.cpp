#include "bridge/ViewInterface.h"
#include "editor/core/ControlMenu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/core/WheelSteps.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

constexpr int k_MaxListed = 20; // parameters in a control's menu
constexpr char k_RasterGroup[] = "All", k_RasterKey[] = "MouseWheel Raster";

using ParameterList = std::vector<const AM_ParamInfo*>;

void* toData(const AM_ParamInfo* parameter) {
    return const_cast<AM_ParamInfo*>(parameter);
}

bool canBeLocked(const AM_ParamInfo& parameter) {
    return parameter.kind() != AM_Param_Meter && !parameter.has(AM_ParamFlag_Instance | AM_ParamFlag_NotSaved);
}

ParameterList getLearnable(AM_ViewControl& control) {
    ParameterList parameters;
    control.collectMidiLearnParameters(parameters);
    if (parameters.size() > k_MaxListed)
        parameters.resize(k_MaxListed);
    return parameters;
}

/// "MidiLearn" and "MidiUnLearn": one item each, or a sub-menu each when there are several parameters.
void addLearnItems(ControlMenu& menu, const ParameterList& parameters) {
    static constexpr std::pair<int, const char*> entries[] = {{AM_MenuCmd_MidiLearn, "MidiLearn"},
                                                              {AM_MenuCmd_MidiUnlearn, "MidiUnLearn"}};
    for (const auto& [command, label] : entries) {
        if (parameters.size() == 1) {
            menu.add(label, 0, 0, command, toData(parameters[0]));
            continue;
        }
        const int subMenu = menu.addSubMenu(label);
        for (const AM_ParamInfo* const parameter : parameters)
            menu.add(parameter->name, 0, subMenu, command, toData(parameter));
    }
}

} // namespace

void AM_ViewControl::collectPortParameters(ControlMenu& menu) {
    ParameterList lockable;
    for (int port = 0; port < std::min(getNumPorts(), k_MaxListed); port++)
        if (const AM_ParamInfo* parameter = getParamInfo(port); parameter && canBeLocked(*parameter))
            lockable.push_back(parameter);
    const ParameterList learnable = getLearnable(*this);

    if (!lockable.empty()) {
        const bool isLocked = std::any_of(lockable.begin(), lockable.end(),
                                          [](const auto* parameter) { return parameter->has(AM_ParamFlag_Locked); });
        menu.addCheck(isLocked ? "Locked" : "Lock", 0, isLocked, 0, AM_MenuCmd_LockParameters);
    }
    if (viewMan->hasMidiLearnPane() || learnable.empty())
        return;
    if (!lockable.empty())
        menu.addSeparator();
    addLearnItems(menu, learnable);
    if (!lockable.empty() || learnable.size() > 1)
        menu.addSeparator();
    menu.addCheck("MouseWheel is rastered", 1, isWheelRastered(*viewMan), 0, AM_MenuCmd_WheelRaster);
}

void AM_ViewControl::addMidiLearnMenu(ControlMenu& menu) {
    const ParameterList learnable = getLearnable(*this);
    if (!learnable.empty())
        addLearnItems(menu, learnable);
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
        const int count = viewInterface.resetModSourceCursor();
        for (int source = 0; source < count; source++) {
            bool isAssigned = false;
            for (int slot = 0; slot < viewInterface.getMatrixRowCount(); slot++)
                isAssigned |= viewInterface.getModMatrixTarget(source, slot) == parameter->ParamID;
            menu.addCheck(viewInterface.nextModSourceName(), port << 8 | source, isAssigned, subMenu,
                          AM_MenuCmd_AssignSource);
        }
    }
}

/// Locks or unlocks the parameters of all ports.
static void lockParameters(AM_ViewControl& control, bool lock) {
    for (int port = 0; port < control.getNumPorts(); port++) {
        const AM_ParamInfo* const parameter = control.getParamInfo(port);
        if (!parameter) {
            AM_STD::debugLog("Port %d empty", port);
        } else if (!canBeLocked(*parameter)) {
            AM_STD::debugLog("CAN NOT LOCK %s", parameter->name);
        } else {
            AM_STD::debugLog("LOCKING %s", parameter->name);
            control.getViewMan()->getInterface()->lockParameter(*parameter, lock);
        }
    }
    control.redraw();
}

static void assignSource(AM_ViewControl& control, int port, int source) {
    const AM_ParamInfo* const parameter = port < control.getNumPorts() ? control.getParamInfo(port) : nullptr;
    if (parameter)
        control.getViewMan()->getInterface()->getModMatrixText(source, parameter->ParamID, -1);
    else
        AM_STD::debugLog(port < control.getNumPorts() ? "AssignMeta Parameter Port empty"
                                                      : "AssignMeta Parameter Port exceeded");
}

bool AM_ViewControl::handleMenuCommand(AM_Point point, int code, int, const AM_MenuItem* item) {
    if (!item)
        return true;
    if (code == k_EditMenu)
        return handleEditCommand(point, *item);
    if (code != k_PlayMenu)
        return false;
    AM_ViewMan& viewMan = *getViewMan();
    const int index = item->command >> 16;
    const AM_ParamInfo* const parameter = static_cast<const AM_ParamInfo*>(item->data);

    switch (item->command & 0xFFFF) {
    case AM_MenuCmd_AssignSource:
        assignSource(*this, index >> 8 & 0xFF, index & 0xFF);
        return false;
    case AM_MenuCmd_SetParameter:
        if (parameter) {
            AM_STD::debugLog("setting Param %d to %d", parameter->ParamID, index);
            viewMan.setParameter(*parameter, static_cast<float>(index));
        }
        return false;
    case AM_MenuCmd_MidiLearn:
        if (parameter)
            viewMan.startMidiLearn(parameter->ParamID);
        return true;
    case AM_MenuCmd_MidiUnlearn:
        if (parameter)
            viewMan.unlearnMidi(parameter->ParamID);
        return true;
    case AM_MenuCmd_LockParameters:
        lockParameters(*this, !item->isChecked());
        return true;
    case AM_MenuCmd_WheelRaster:
        if (index == 1)
            viewMan.getPreferencesStorage().setPreference(k_RasterGroup, k_RasterKey,
                                                          isWheelRastered(viewMan) ? "NO" : "YES", 0, 1, true);
        return false;
    }
    return false;
}
