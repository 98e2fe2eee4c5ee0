#pragma once

#include "model/ParamInfo.h"

#include <cmath>

/// A host's value, from 0 to 1, as the parameter's own. Whole numbers come back whole: 13 / 22.f * 22 is a little less.
inline float fromHostValue(const AM_ParamInfo& info, double value) {
    const float plain = info.minValue + (info.maxValue - info.minValue) * static_cast<float>(value);
    const bool isWhole = info.kind() == AM_Param_Integer || info.kind() == AM_Param_Reference;
    return isWhole ? std::floor(plain + 0.5f) : plain;
}
