/*
 * Builds one parameter description from a flat argument list, adding flags and sort order in a
 * chain that ends with validated().
 */
#pragma once

#include "model/ParamInfo.h"

/// One row of a module's parameter table.
inline AM_ParamInfo parameterRow(const char* shortName, const char* name, int type, float min, float max,
                                 float defaultValue, uint32_t flags, uint32_t sortOrder = 0) {
    return AM_ParamInfo(shortName, name, type, min, max, defaultValue)
        .withFlags(flags)
        .withSortOrder(sortOrder)
        .validated();
}
