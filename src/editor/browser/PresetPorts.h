#pragma once

#include "bridge/ControlPort.h"
#include "model/ParamInfo.h"

/// The ports of the preset browser's controls: the panes have the first one, the preset bar has all.
enum { Port_Preset, Port_Format, Port_Lockable, Num_PresetPorts };

inline constexpr int k_PresetPortKinds[] = {AM_Param_Text, AM_Param_Integer, AM_Param_Data};
inline constexpr AM_ControlPortDescriptor k_PresetPorts[Num_PresetPorts] = {
    {Port_Preset, "MPreset", std::span(k_PresetPortKinds).subspan(0, 1)},
    {Port_Format, "Format", std::span(k_PresetPortKinds).subspan(1, 1)},
    {Port_Lockable, "Lockable", std::span(k_PresetPortKinds).subspan(2, 1)},
};
