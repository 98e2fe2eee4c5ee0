/*
 * Runs a function at intervals on a thread that sleeps on a condition variable, so the destructor
 * can end the wait at once instead of sitting out the interval.
 */
#include "platform/Timer.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

struct PlatformTimer::Worker {
    std::mutex lock;
    std::condition_variable wake;
    bool stop = false;
    std::thread thread;
};

PlatformTimer::PlatformTimer(int intervalMilliseconds, std::function<void()> tick)
    : worker(std::make_unique<Worker>()) {
    worker->thread = std::thread([&state = *worker, intervalMilliseconds, tick = std::move(tick)] {
        const auto interval = std::chrono::milliseconds(intervalMilliseconds);
        std::unique_lock guard(state.lock);
        // The predicate also catches a stop that was set during a tick, when nobody was waiting
        // for the notification.
        while (!state.wake.wait_for(guard, interval, [&state] { return state.stop; })) {
            guard.unlock();
            tick();
            guard.lock();
        }
    });
}

PlatformTimer::~PlatformTimer() {
    {
        std::lock_guard guard(worker->lock);
        worker->stop = true;
    }
    worker->wake.notify_one();
    worker->thread.join();
}
