#pragma once

#include <atomic>
#include <vector>

/// The parameters that the user holds in the editor, by index: automation and the host's echoes don't pull them away.
/// Any thread.
class HeldParameters {
public:
    explicit HeldParameters(int count) : held(count) {}

    void hold(int parameter, bool isHeld) { held[parameter].store(isHeld, std::memory_order_relaxed); }
    void releaseAll() {
        for (auto& flag : held)
            flag.store(false, std::memory_order_relaxed);
    }
    bool isHeld(int parameter) const { return held[parameter].load(std::memory_order_relaxed); }

private:
    std::vector<std::atomic<bool>> held;
};
