/*
 * Works out the next whole number for a turn of the wheel, if the preference asks for it.
 */
#include "editor/core/WheelSteps.h"

#include "editor/core/ViewMan.h"

#include <algorithm>
#include <cmath>
#include <cstring>

bool isWheelRastered(AM_ViewMan& viewMan) {
    const char* const value = viewMan.getPreferencesStorage().getPreference("All", "MouseWheel Raster", 0);
    return value && !std::strcmp(value, "YES");
}

std::optional<float> getNextWhole(AM_ViewMan& viewMan, float value, float minimum, float maximum, bool up) {
    constexpr float shortestRange = 20, tolerance = 0.005f; // controls round to hundredths
    if (maximum - minimum < shortestRange || !isWheelRastered(viewMan))
        return {};
    // The tolerance takes 3.998 for 4, so up leads to 5 and not to 4, which would hardly move.
    const float next = up ? std::floor(value + tolerance) + 1 : std::ceil(value - tolerance) - 1;
    return std::clamp(next, minimum, maximum);
}
