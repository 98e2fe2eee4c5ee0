#pragma once

#include <string>

/// The name of the program that has loaded this library, for hosts that don't introduce themselves; empty when unknown.
std::string getHostProgramName();
