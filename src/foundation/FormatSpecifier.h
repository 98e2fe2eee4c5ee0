#pragma once

#include "foundation/Format.h"

// What the formatter and the log's own writer share.

struct FormatPrecision {
    int digits;      // -1: not a precision, and the console was told
    const char* end; // where the format goes on
};
/// Reads "2f" of "%.2f".
FormatPrecision readPrecision(const char* afterPoint);

/// "C#5" for 61; returns the length.
int noteName(char* target, int note);

/// The argument of %S in 8 bits; empty when it is longer than 10000 characters.
std::string wideArgument(AM_VarArgs& arguments);
