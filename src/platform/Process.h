#pragma once

#include <string>

namespace platform {

/// The full path of the program that runs; empty when the system doesn't tell.
std::string programPath();

} // namespace platform
