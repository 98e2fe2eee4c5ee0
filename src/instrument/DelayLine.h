#pragma once

#include <cmath>

/// What may go into a line that feeds back: one bad value would stay in it for ever.
inline float toLine(float value) {
    return std::fabs(value) < 1e9f ? value : 0;
}
