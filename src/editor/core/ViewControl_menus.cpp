#include "bridge/ViewInterface.h"
#include "editor/core/Menu.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

constexpr int k_MaxListed = 20; // parameters in a control's menu
constexpr char k_RasterGroup[] = "All", k_RasterKey[] = "MouseWheel Raster";

using ParameterList = std::vector<const AM_ParamInfo*>;

int withIndex(int command, int index) {
    return command | index << 16;
}

void* toData(const AM_ParamInfo* parameter) {
    return const_cast<AM_ParamInfo*>(parameter);
}

bool isWheelRastered(AM_ViewMan& viewMan) {
    const char* value = viewMan.getPreferencesStorage().getPreference(k_RasterGroup, k_RasterKey, 0);
    return value && !std::strcmp(value, "YES");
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
void addLearnItems(AM_ViewMan& viewMan, int menu, const ParameterList& parameters) {
    static constexpr std::pair<int, const char*> entries[] = {{AM_MenuCmd_MidiLearn, "MidiLearn"},
                                                              {AM_MenuCmd_MidiUnlearn, "MidiUnLearn"}};
    for (const auto& [command, label] : entries) {
        if (parameters.size() == 1) {
            viewMan.addMenuItem(menu, command, label, {}, 0, toData(parameters[0]));
            continue;
        }
        const int subMenu = viewMan.addSubMenu(menu, label);
        for (size_t i = 0; i < parameters.size(); i++)
            viewMan.addMenuItem(subMenu, withIndex(command, static_cast<int>(i)), parameters[i]->name, {}, 0,
                                toData(parameters[i]));
    }
}

} // namespace

void AM_ViewControl::collectPortParameters(int menu) {
    AM_ViewMan& viewMan = *getViewMan();
    const auto addSeparator = [&] { viewMan.addMenuItem(menu, 0, "-", {}, AM_MenuItem_Separator); };

    ParameterList lockable;
    for (int port = 0; port < std::min(getNumPorts(), k_MaxListed); port++)
        if (const AM_ParamInfo* parameter = getParamInfo(port); parameter && canBeLocked(*parameter))
            lockable.push_back(parameter);
    const ParameterList learnable = getLearnable(*this);

    if (!lockable.empty()) {
        const bool isLocked = std::any_of(lockable.begin(), lockable.end(),
                                          [](const auto* parameter) { return parameter->has(AM_ParamFlag_Locked); });
        viewMan.addMenuItem(menu, AM_MenuCmd_LockParameters, isLocked ? "Locked" : "Lock", {},
                            isLocked ? AM_MenuItem_Checked : AM_MenuItem_Checkable);
    }
    if (viewMan.hasMidiLearnPane() || learnable.empty())
        return;
    if (!lockable.empty())
        addSeparator();
    addLearnItems(viewMan, menu, learnable);
    if (!lockable.empty() || learnable.size() > 1)
        addSeparator();
    viewMan.addMenuItem(menu, withIndex(AM_MenuCmd_WheelRaster, 1), "MouseWheel is rastered", {},
                        isWheelRastered(viewMan) ? AM_MenuItem_Checked : AM_MenuItem_Checkable);
}

void AM_ViewControl::addMidiLearnMenu(int menu) {
    const ParameterList learnable = getLearnable(*this);
    if (!learnable.empty())
        addLearnItems(*getViewMan(), menu, learnable);
}

void AM_ViewControl::addAssignMenu(int menu) {
    AM_ViewMan& viewMan = *getViewMan();
    AM_View_Interface& viewInterface = *viewMan.getInterface();
    if (viewInterface.getMatrixRowCount() == 0) // nothing to assign to
        return;
    for (int port = 0; port < getNumPorts(); port++) {
        const AM_ParamInfo* const parameter = getParamInfo(port);
        if (!parameter || parameter->kind() != AM_Param_Continuous || !parameter->has(AM_ParamFlag_ModTarget))
            continue;
        const int subMenu = viewMan.addSubMenu(menu, "assign to");
        const int count = viewInterface.resetModSourceCursor();
        for (int source = 0; source < count; source++) {
            bool isAssigned = false;
            for (int slot = 0; slot < viewInterface.getMatrixRowCount(); slot++)
                isAssigned |= viewInterface.getModMatrixTarget(source, slot) == parameter->ParamID;
            viewMan.addMenuItem(subMenu, AM_MenuCmd_AssignSource | port << 24 | source << 16,
                                viewInterface.nextModSourceName(), {},
                                isAssigned ? AM_MenuItem_Checked : AM_MenuItem_Checkable);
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
