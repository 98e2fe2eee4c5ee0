#pragma once

#include "editor/graphics/Properties.h"

/// How skins call the ways in which an image is laid over another. The numbers are the drawing context's; "selected"
/// keeps the way that is in force.
inline const ValueNames k_BlendModeNames{"selected", "normal",      "multiply",   "screen",     "overlay", "darken",
                                         "lighten",  "colourdodge", "colourburn", "difference", "colour"};
