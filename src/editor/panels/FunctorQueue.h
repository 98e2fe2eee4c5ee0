#pragma once

#include <cstdint>
#include <functional>
#include <vector>

/// Calls that are due later. Those still waiting at its end are never made.
class AM_FunctorQueue {
public:
    void push(std::function<void()> call, uint32_t dueTime); // AM_STD::getTickCount
    void run(uint32_t now);                                  // what is due, in the order of the queue

private:
    struct Functor {
        std::function<void()> call;
        uint32_t dueTime;
    };
    std::vector<Functor> functors;
};
