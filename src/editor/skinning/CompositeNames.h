/*
 * Gives the modes, effects and flags of a composite layer their names. The tables are tied
 * together by position only, so an entry put into one of them has to go to the same place in the
 * others.
 */
#pragma once

#include "editor/graphics/Properties.h"

#include <vector>

// How skins and the inspector call what a layer of a composite view can do.

inline const ValueNames k_MaskModeNames{"normal", "masked", "behind", "mask only", "intersect", "cut out"};

// The values index both tables below: FX_Blur is 2, which gives "blur" and the parameters "blur"
// and "direction".
enum EffectType { FX_None, FX_Shadow, FX_Blur, FX_Sharpen, FX_Noise, FX_Tint, FX_HSV, FX_Bump };
inline const ValueNames k_EffectNames{"none", "shadow", "blur", "sharpen", "noise", "tint", "HSV", "bump"};
// The longest list has four entries, as many as k_EffectRows has parameter names for a slot.
inline const std::vector<const char*> k_EffectParameters[] = {{},
                                                              {"size", "offset-x", "offset-y", "alpha"},
                                                              {"blur", "direction"},
                                                              {"sharpen"},
                                                              {"strength"},
                                                              {"hue", "saturation"},
                                                              {"hue", "saturation", "value"},
                                                              {"blur", "curve", "alpha"}};

/// The type of each effect, and its parameters.
inline constexpr const char* k_EffectRows[][5] = {
    {"FX_0_type", "FX_0_param_1", "FX_0_param_2", "FX_0_param_3", "FX_0_param_4"},
    {"FX_1_type", "FX_1_param_1", "FX_1_param_2", "FX_1_param_3", "FX_1_param_4"},
    {"FX_2_type", "FX_2_param_1", "FX_2_param_2", "FX_2_param_3", "FX_2_param_4"},
    {"FX_3_type", "FX_3_param_1", "FX_3_param_2", "FX_3_param_3", "FX_3_param_4"}};

// The position of a name is the index of its flag in the layer.
inline constexpr const char* k_LayerFlagNames[] = {"enable_baseplane_shadow", "enable_diffuse",
                                                   "enable_specular",         "enable_opacity",
                                                   "enable_reflection",       "enable_cast_object_shadow"};
