#pragma once

#include <cstdio>

/// What the host program says. A plug-in writes to the same two streams, and its lines would come in between.
namespace Output {

extern FILE* results;  // standard output
extern FILE* messages; // standard error

/// From now on only the program itself is heard there.
void silencePlugins();

} // namespace Output
