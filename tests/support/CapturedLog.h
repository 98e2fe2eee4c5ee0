#pragma once

#include "foundation/Log.h"

#include <mutex>
#include <string>
#include <utility>

/// Collects what the log says while it lives, one line a message. One at a time.
class CapturedLog {
public:
    CapturedLog() {
        take();
        AM_STD::setLogListener([](const char* piece) {
            const std::lock_guard guard(lock());
            text() += piece;
        });
    }
    ~CapturedLog() { AM_STD::setLogListener(nullptr); }
    CapturedLog(const CapturedLog&) = delete;
    CapturedLog& operator=(const CapturedLog&) = delete;

    /// What came since the last call.
    std::string take() {
        const std::lock_guard guard(lock());
        return std::exchange(text(), {});
    }

private:
    static std::mutex& lock() {
        static std::mutex lock;
        return lock;
    }
    static std::string& text() {
        static std::string text;
        return text;
    }
};
