#pragma once

#include <cstdint>
#include <memory>

class AM_AudioMan;

constexpr int32_t k_ProductCode = 0x5175696C; // "Quil"

/// The engine of the product with that code, for the wrappers. It still has to be initialised. Throws when it can't be
/// built.
std::unique_ptr<AM_AudioMan> createProductEngine(int32_t productCode);

/// The host's sample rate. False for one that no sound has: nothing changes then.
bool setEngineSampleRate(AM_AudioMan& engine, double rate);
