#pragma once

#include "editor/graphics/ColourValue.h"

/// Lays a row of pixels over another one. Mode 1 is normal; others than 0 to 10 leave everything as it is.
void blendRow(int mode, AM_Pixel* row, const AM_Pixel* source, int count);
