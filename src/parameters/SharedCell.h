#pragma once

#include <atomic>

// Stored values, modules' cells and targets of glides change on one thread while others read them.

template <class Number> Number loadCell(Number& cell) {
    return std::atomic_ref(cell).load(std::memory_order_relaxed);
}

template <class Number> void storeCell(Number& cell, Number value) {
    std::atomic_ref(cell).store(value, std::memory_order_relaxed);
}
