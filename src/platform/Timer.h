#pragma once

#include <functional>
#include <memory>

/// Calls a function periodically on a thread of its own. Destroying it waits for a running call.
class PlatformTimer {
public:
    PlatformTimer(int intervalMilliseconds, std::function<void()> tick);
    ~PlatformTimer();
    PlatformTimer(const PlatformTimer&) = delete;
    PlatformTimer& operator=(const PlatformTimer&) = delete;

private:
    struct Worker;
    std::unique_ptr<Worker> worker;
};
