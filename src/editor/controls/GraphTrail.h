#pragma once

#include "editor/graphics/Properties.h"

class AM_Context;

/// What becomes of a data graph's last picture when the next one is drawn over it.
enum GraphMode { GraphMode_Eco, GraphMode_Fast, GraphMode_Glow, GraphMode_Fire, GraphMode_Wind, Num_GraphModes };

inline const ValueNames k_GraphModeNames{"eco", "fast", "glow", "fire", "wind"};
constexpr int k_NumPlainGraphModes = GraphMode_Fire; // the others need an oscilloscope

void fadeTrail(AM_Context& image, GraphMode mode, bool isOscilloscope);
