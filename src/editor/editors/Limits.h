#pragma once

#include <algorithm>

// Numbers from presets, skins and pointers can be anything, also no number.

/// Limited to the range; what is no number becomes its beginning.
inline float limit(float value, float minimum, float maximum) {
    return std::min(std::max(minimum, value), maximum);
}

/// The whole part, of numbers beyond a million a million.
inline int truncate(float value) {
    return static_cast<int>(limit(value, -1e6f, 1e6f));
}
