/*
 * Passes error texts to the one box function currently set.
 */
#include "platform/ErrorBox.h"

#include <atomic>

namespace platform {

static std::atomic<ErrorBox> current = nullptr;

void setErrorBox(ErrorBox box) {
    current = box;
}

bool showErrorBox(const std::string& title, const std::string& text) {
    // Loaded once, as another thread may clear it before the call.
    const ErrorBox box = current;
    if (box)
        box(title, text);
    return box;
}

} // namespace platform
