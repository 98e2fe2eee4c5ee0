#pragma once

#include "model/ParamInfo.h"

#include <span>

/// One core parameter: its description and its value names, if it has any.
struct AM_CoreParameter {
    AM_ParamInfo info;
    std::span<const AM_ValueName> names;
};

extern const AM_CoreParameter k_CoreParameters[43]; // in the order of AM_CoreParam
extern const AM_ParamInfo k_XYAxes[8];
extern const AM_ParamInfo k_ModUsageMeters[2];

// For slot 1 of pad 1; the names are completed with pad, side and slot.
extern const AM_ParamInfo k_XYAssignmentParameters[3];
extern const AM_ParamInfo k_MatrixParameters[5];
