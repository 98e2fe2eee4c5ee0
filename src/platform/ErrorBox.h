#pragma once

#include <string>

namespace platform {

/// Shows a modal box with an error icon and waits for the user.
using ErrorBox = void (*)(const std::string& title, const std::string& text);

/// Whoever can open windows supplies the box; null takes it away.
void setErrorBox(ErrorBox box);
/// False when there is nobody who could show it.
bool showErrorBox(const std::string& title, const std::string& text);

} // namespace platform
