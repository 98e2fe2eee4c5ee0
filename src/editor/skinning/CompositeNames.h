#pragma once

#include "editor/graphics/Properties.h"

#include <vector>

// How skins and the inspector call what a layer of a composite view can do.

inline const ValueNames k_MaskModeNames{"normal", "masked", "behind", "mask only", "intersect", "cut out"};

enum EffectType { FX_None, FX_Shadow, FX_Blur, FX_Sharpen, FX_Noise, FX_Tint, FX_HSV, FX_Bump };
inline const ValueNames k_EffectNames{"none", "shadow", "blur", "sharpen", "noise", "tint", "HSV", "bump"};
inline const std::vector<const char*> k_EffectParameters[] = {{},
                                                              {"size", "offset-x", "offset-y", "alpha"},
                                                              {"blur", "direction"},
                                                              {"sharpen"},
                                                              {"strength"},
                                                              {"hue", "saturation"},
                                                              {"hue", "saturation", "value"},
                                                              {"blur", "curve", "alpha"}};

inline constexpr const char* k_LayerFlagNames[] = {"enable_baseplane_shadow", "enable_diffuse",
                                                   "enable_specular",         "enable_opacity",
                                                   "enable_reflection",       "enable_cast_object_shadow"};
