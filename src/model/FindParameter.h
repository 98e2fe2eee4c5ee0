/*
 * Finds a parameter in two linear searches, first for the module's index, then for a parameter
 * with that index and short name; the first match wins.
 */
#pragma once

#include "model/Object.h"
#include "model/ParamInfo.h"
#include "model/ParameterProvider.h"

#include <cstring>

/// The parameter with these two short ids, null when there is none.
inline AM_ParamInfo* findParameter(AM_IParameterProvider& provider, const char* module, const char* parameter) {
    int moduleIndex = 0;
    const int numModules = provider.getNumModules();
    while (moduleIndex < numModules && std::strcmp(provider.getModule(moduleIndex)->shortId, module) != 0)
        ++moduleIndex;
    // Also true when the provider has no modules at all.
    if (moduleIndex == numModules)
        return nullptr;
    for (int i = 0; i < provider.getNumParameters(); ++i) {
        AM_ParamInfo* info = provider.getParameterInfo(i, false);
        if (info->moduleIndex == moduleIndex && std::strcmp(info->shortName, parameter) == 0)
            return info;
    }
    return nullptr;
}
