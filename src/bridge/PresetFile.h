#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// The preset text in a preset file of any kind. Nothing when the content is no such file, or damaged.
std::optional<std::string> readPresetFile(std::string_view content, std::string_view extension);

/// The preset text as a VST 2 program: an ".fxp" file.
std::string formatHostProgram(std::string_view presetText, int32_t productCode, int numParameters,
                              std::string_view programName);
