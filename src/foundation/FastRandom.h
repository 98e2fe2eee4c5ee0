#pragma once

#include <atomic>
#include <bit>
#include <cstdint>

/// The random numbers of the whole process: every instance, thread and script draws from one sequence.
/// Draws of several threads may interleave; nobody waits.
class AM_FastRandom {
public:
    /// A value from 1 up to, but not including, 2.
    static float next() {
        const uint32_t first = seed1.load(std::memory_order_relaxed) + 0x3336A4C3u;
        const uint32_t second = (seed2.load(std::memory_order_relaxed) ^ 0x8C52Fu) + first;
        seed1.store(first, std::memory_order_relaxed);
        seed2.store(second, std::memory_order_relaxed);
        return std::bit_cast<float>((second & 0x7FFFFFu) | 0x3F800000u);
    }

private:
    inline static std::atomic<uint32_t> seed1{0};
    inline static std::atomic<uint32_t> seed2{0};
};
