#pragma once

#include "bridge/ViewInterface.h"
#include "model/Object.h"
#include "model/ParamInfo.h"

/// What users read of a parameter. One that switches a module, such as "#Chrs", goes by that module's long name.
inline const char* getShownName(AM_View_Interface& viewInterface, const AM_ParamInfo& parameter) {
    const AM_ObjectNameRecord* const module =
        parameter.shortName[0] == '#' ? viewInterface.findConnectionByPath(parameter.shortName + 1) : nullptr;
    return module ? module->longName : parameter.name;
}
