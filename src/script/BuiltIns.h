#pragma once

#include "script/KeyWordMan.h"

#include <span>

/// The functions that every script knows.
std::span<const AM_FunctionEntry> getBuiltInFunctions();
