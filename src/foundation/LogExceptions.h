#pragma once

#include "foundation/Log.h"

#include <exception>

namespace AM_STD {

/// Runs an operation in a place that no exception may leave, such as a thread of our own: one would end the host.
template <class Operation> void logExceptions(Operation operation) noexcept {
    try {
        operation();
    } catch (const std::exception& error) {
        debugLog("%s", error.what());
    } catch (const char* text) {
        debugLog("%s", text);
    } catch (...) {
        debugLog("unknown exception");
    }
}

} // namespace AM_STD
