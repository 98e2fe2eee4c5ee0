#pragma once

#include <cstdint>

// How VST 3 hosts see the parameters grouped. The engine's modules are the units from 1 on.

constexpr int32_t programUnit = 999, midiUnit = 1000;
constexpr int32_t noProgramList = -1;
