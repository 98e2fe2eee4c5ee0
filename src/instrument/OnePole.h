#pragma once

#include "foundation/Vector.h"

/// The recursion y = x + keep * (the last y), four steps at a time.
class OnePole {
public:
    explicit OnePole(float keep)
        : once(keep), twice(keep * keep), powers(keep, keep * keep, keep * keep * keep, keep * keep * keep * keep) {}

    /// last: the y before these four; becomes the fourth.
    VF run(VF x, float& last) const {
        x += later<1>(x) * once;
        x += later<2>(x) * twice;
        x += VF(last) * powers;
        last = x[3];
        return x;
    }

private:
    /// Moved on by that many steps, with zeros behind.
    template <int steps> static VF later(VF x) {
        return _mm_castsi128_ps(_mm_slli_si128(_mm_castps_si128(x), 4 * steps));
    }

    VF once, twice, powers;
};

/// The values one step earlier; last: the one before these four, becomes the fourth.
inline VF takeEarlier(VF x, float& last) {
    const VF earlier = _mm_move_ss(vf_shuffle<3, 0, 1, 2>(x), _mm_set_ss(last));
    last = x[3];
    return earlier;
}
