#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

/// What the program asks of the operating system beside files and folders.
namespace platform {

/// The full path of the program that runs; empty when the system doesn't tell.
std::string programPath();
/// The full path of the file that this code was loaded from: the library inside a host, else the program.
std::string libraryPath();
/// The same as the host named it: it can lead through links.
std::string loadedLibraryPath();

/// A text for whoever watches the process: standard error when QUILLANE_DEBUG_OUTPUT is set, else nobody.
void debuggerOutput(const char* text);
bool debuggerOutputIsHeard();

/// Stops the process in its debugger; does nothing while none is attached.
void debuggerBreak();

/// Milliseconds of a clock that never jumps; wraps after 49.7 days.
uint32_t millisecondTicks();
/// Microseconds of the same clock.
int64_t microseconds();

/// Null when there is no memory. The alignment is a power of two.
void* alignedAlloc(size_t size, size_t alignment);
void alignedFree(void* block);

/// Simple case folding of one UTF-16 unit, whatever the locale.
char16_t foldCase(char16_t unit);

} // namespace platform
