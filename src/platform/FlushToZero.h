#pragma once

#include <xmmintrin.h>

namespace platform {

/// While it lives, the calling thread computes with zeros instead of denormal numbers, which are slow.
class FlushToZero {
public:
    explicit FlushToZero(bool on = true) : before(_mm_getcsr()) {
        if (on)
            _mm_setcsr(before | denormalResultsAreZero | denormalOperandsAreZero);
    }
    ~FlushToZero() { _mm_setcsr(before); }
    FlushToZero(const FlushToZero&) = delete;
    FlushToZero& operator=(const FlushToZero&) = delete;

private:
    // Bits of the processor's control word
    static constexpr unsigned denormalResultsAreZero = 0x8000, denormalOperandsAreZero = 0x0040;

    const unsigned before;
};

} // namespace platform
