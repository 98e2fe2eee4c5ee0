#pragma once

#include "engine/AudioMan.h"

/// An engine whose timer a test can take over.
class TickedEngine : public AM_AudioMan {
public:
    using AM_AudioMan::AM_AudioMan;
    ~TickedEngine() override { stopTimer(); }

    /// Does the timer's work now, and from now on only when asked.
    void tick() {
        timer.reset();
        onTimer();
    }
};
