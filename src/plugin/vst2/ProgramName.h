#pragma once

#include <atomic>
#include <cstdint>
#include <cstring>
#include <string>

/// A program name of up to 63 characters that any thread reads and writes without waiting.
class ProgramName {
public:
    static constexpr size_t size = 64;

    explicit ProgramName(const char* text) { set(text); }

    void set(const char* text) {
        uint64_t words[numWords] = {};
        std::memcpy(words, text, strnlen(text, size - 1));
        // A slot is written again only after all others: whoever still reads it has time.
        const uint32_t slot = writes.fetch_add(1) % numSlots;
        for (size_t i = 0; i < numWords; ++i)
            slots[slot][i].store(words[i], std::memory_order_relaxed);
        current.store(slot, std::memory_order_release);
    }

    std::string get() const {
        uint64_t words[numWords];
        const auto& slot = slots[current.load(std::memory_order_acquire)];
        for (size_t i = 0; i < numWords; ++i)
            words[i] = slot[i].load(std::memory_order_relaxed);
        const char* text = reinterpret_cast<const char*>(words);
        return std::string(text, strnlen(text, size - 1));
    }

private:
    static constexpr size_t numWords = size / sizeof(uint64_t), numSlots = 8;
    std::atomic<uint64_t> slots[numSlots][numWords] = {};
    std::atomic<uint32_t> writes = 0, current = 0;
};
