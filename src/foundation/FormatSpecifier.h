#pragma once

#include "foundation/Format.h"

// What the formatter and the log's own writer share.

struct FormatPrecision {
    int digits;      // -1: not a precision, and the console was told
    const char* end; // where the format goes on
};
/// Reads "2f" of "%.2f".
FormatPrecision readPrecision(const char* afterPoint);

/// Writes the argument of %d, %u, %x, %X, %c, %M or %m into a target of AM_STD::numberSize characters and returns the
/// length. 0 for every other specifier: its argument isn't taken.
int writeShortArgument(char* target, char specifier, AM_VarArgs& arguments);

/// The argument of %S in 8 bits; empty when it is longer than 10000 characters.
std::string wideArgument(AM_VarArgs& arguments);
