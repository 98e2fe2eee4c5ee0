#pragma once

#include "platform/vst3/abi.h"

#include <optional>
#include <string>

class HostStates;
class SharedEngine;

// The plug-in's state in a host's project: its length, then the preset text.

/// False when the stream doesn't take all of it.
bool writeState(vst3::IBStream& stream, const std::string& text);
/// Nothing when the stream ends early, or holds something else.
std::optional<std::string> readState(vst3::IBStream& stream);
/// Gives the engine a state. A vst3::Result; nothing changes unless the stream holds a preset.
int32_t loadState(vst3::IBStream& stream, SharedEngine& engine, HostStates& states);
