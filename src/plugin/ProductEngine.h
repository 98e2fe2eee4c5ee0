#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

class AM_AudioMan;
class ChangeMarks;

constexpr int32_t k_ProductCode = 0x5175696C; // "Quil"

/// The engine of the product with that code, for the wrappers. It still has to be initialised. Throws when it can't be
/// built.
std::unique_ptr<AM_AudioMan> createProductEngine(int32_t productCode);

/// Gives the engine a state that the host has kept, and marks it when the sound isn't that one already. False when it
/// is no state.
bool setHostState(AM_AudioMan& engine, ChangeMarks& marks, std::string_view state, bool whileHostLoads);

/// The host's sample rate. False for one that no sound has: nothing changes then.
bool setEngineSampleRate(AM_AudioMan& engine, double rate);
