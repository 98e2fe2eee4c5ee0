#pragma once

#include <atomic>
#include <bit>
#include <cstdint>
#include <vector>

/// What has changed outside the editor since it last looked. Whoever makes the engine makes one beside it. Any thread
/// marks, without waiting; the editor takes the marks away.
class ChangeMarks {
public:
    explicit ChangeMarks(int numParameters) : parameters((numParameters + 63) / 64) {}

    void markParameter(int index) {
        if (index >= 0 && index / 64 < static_cast<int>(parameters.size()))
            parameters[index / 64].fetch_or(uint64_t(1) << index % 64, std::memory_order_release);
    }
    void markPreset() { preset.store(true, std::memory_order_release); }
    void markState() { state.store(true, std::memory_order_release); } // the host has set another one
    void markProgramName() { programName.store(true, std::memory_order_release); }

    bool takePreset() { return preset.exchange(false, std::memory_order_acquire); }
    bool takeState() { return state.exchange(false, std::memory_order_acquire); }
    bool takeProgramName() { return programName.exchange(false, std::memory_order_acquire); }
    /// Calls `deliver` with the index of each marked parameter.
    template <class Deliver> void takeParameters(Deliver&& deliver) {
        for (size_t word = 0; word < parameters.size(); ++word)
            if (parameters[word].load(std::memory_order_relaxed))
                for (uint64_t marks = parameters[word].exchange(0, std::memory_order_acquire); marks;
                     marks &= marks - 1)
                    deliver(static_cast<int>(word) * 64 + std::countr_zero(marks));
    }

private:
    std::vector<std::atomic<uint64_t>> parameters; // one bit each
    std::atomic<bool> preset = false, state = false, programName = false;
};
