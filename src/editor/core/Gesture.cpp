#include "editor/core/Gesture.h"

#include "bridge/ViewInterface.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "model/ParamInfo.h"

#include <algorithm>

void Gesture::begin(const char* name, AM_ViewControl* newControl) {
    if (depth++ > 0)
        return;
    stepName = name;
    control = newControl;
    hasStateUndo = false;
    touched.clear();
    hostEdits.clear();
}

void Gesture::end() {
    if (depth == 0 || --depth > 0)
        return;
    for (const int parameter : hostEdits)
        viewMan.getInterface()->beginEndEdit(parameter, false);
    hostEdits.clear();
    if (viewMan.isUndoOpen())
        viewMan.validateUndo();
}

void Gesture::endAll() {
    depth = std::min(depth, 1);
    end();
}

void Gesture::touch(const AM_ParamInfo& parameter) {
    if (depth == 0 || std::find(touched.begin(), touched.end(), parameter.ParamID) != touched.end())
        return;
    touched.push_back(parameter.ParamID);
    if (parameter.has(AM_ParamFlag_Automatable)) {
        viewMan.getInterface()->beginEndEdit(parameter.ParamID, true);
        hostEdits.push_back(parameter.ParamID);
    }
    addUndo(parameter);
}

void Gesture::addUndo(const AM_ParamInfo& parameter) {
    if (hasStateUndo)
        return;
    if (parameter.has(AM_ParamFlag_PresetUndo)) {
        hasStateUndo = true;
        viewMan.addUndoObject(std::make_unique<AM_ViewControl_StateUndo>(&viewMan, "preset", control.get()));
    } else if (!parameter.has(AM_ParamFlag_NoUndo | AM_ParamFlag_NotSaved) && parameter.kind() != AM_Param_Meter)
        viewMan.addUndoObject(
            std::make_unique<AM_ViewControl_ParameterUndo>(&viewMan, stepName.c_str(), parameter, control.get()));
}

void Gesture::touchPorts(AM_ViewControl& pressed) {
    // A step for the whole state leaves no others, so its parameter comes first.
    for (const bool presetUndo : {true, false})
        for (int port = 0; port < pressed.getNumPorts(); ++port)
            if (const AM_ParamInfo* parameter = pressed.getParamInfo(port))
                if (parameter->has(AM_ParamFlag_PresetUndo) == presetUndo)
                    touch(*parameter);
}
