#pragma once

#include <optional>

class AM_ViewMan;

/// The user's choice whether the wheel leads from one whole number to the next.
bool isWheelRastered(AM_ViewMan& viewMan);

/// Where a notch up or down leads with that choice. Nothing where the range holds too few whole numbers to be of use.
std::optional<float> getNextWhole(AM_ViewMan& viewMan, float value, float minimum, float maximum, bool up);
