#pragma once

#include <string>
#include <string_view>

/// Presets are named like their files. All texts are UTF-8 and cut at a character's border.

constexpr size_t k_MaxPresetNameLength = 127; // bytes

/// The same with '_' for characters that not every system has in file names.
std::string cleanPresetName(std::string_view name);

/// "Bass.v2o", the name cut so that the whole has at most so many bytes.
std::string joinPresetName(std::string_view name, std::string_view extension, size_t maximumBytes);

struct PresetNameParts {
    std::string name, extension; // the extension of a preset file, without a dot, or empty
};
PresetNameParts splitPresetName(const std::string& text);

/// "Cello" when the stored name of the sound is that of a MIDI program, "1:0 Cello"; otherwise empty. A preset that
/// somebody has called "1:0 Cello" himself is stored with its extension.
std::string getPresetOfProgram(const std::string& storedName);

/// Whether the host's program is called by the preset's name or by the beginning of it, which is all that hosts keep.
bool isProgramNameOf(std::string_view program, std::string_view presetName);
