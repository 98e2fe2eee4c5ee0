#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <new>
#include <type_traits>

// Aligned working buffers that remember who asked for them. What is still alive when the library goes is reported in
// the log.

namespace AM_STD {

/// Null for size 0. `line` -1 marks a block that lives as long as the process and stays out of the report.
void* trackedAlloc(size_t size, size_t alignment, const char* file, int line);
void trackedFree(void* block, const char* file, int line);

struct TrackedDelete {
    void operator()(void* block) const { trackedFree(block, __FILE__, __LINE__); }
};

/// An array of plain values in tracked memory.
template <class Value> using TrackedArray = std::unique_ptr<Value[], TrackedDelete>;

/// All bits zero. The place is the caller's; clang 14 has no std::source_location.
template <class Value>
TrackedArray<Value> trackedArray(size_t count, const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
    static_assert(std::is_trivially_copyable_v<Value> && std::is_trivially_destructible_v<Value>);
    if (count > static_cast<size_t>(PTRDIFF_MAX) / sizeof(Value))
        throw std::bad_array_new_length();
    constexpr size_t alignment = alignof(Value) > 16 ? alignof(Value) : 16;
    void* block = trackedAlloc(count * sizeof(Value), alignment, file, line);
    return TrackedArray<Value>(block ? static_cast<Value*>(std::memset(block, 0, count * sizeof(Value))) : nullptr);
}

} // namespace AM_STD

#define AM_TRACKED_ALLOC(size) AM_STD::trackedAlloc(size, 16, __FILE__, __LINE__)
#define AM_TRACKED_FREE(block) AM_STD::trackedFree(block, __FILE__, __LINE__)
