#include "bridge/PresetName.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "storage/PresetListItem.h"

#include <algorithm>

std::string cleanPresetName(std::string_view name) {
    std::string clean = cutText(name, k_MaxPresetNameLength);
    if (const int changed = AM_STD::replaceChars(clean, "?\"*/\\':<>|", '_'))
        AM_STD::debugLog("Changed %d characters to '_': %s", changed, clean);
    return clean;
}

std::string joinPresetName(std::string_view name, std::string_view extension, size_t maximumBytes) {
    const std::string ending = std::string(".").append(extension);
    return cutText(name, maximumBytes - std::min(ending.size(), maximumBytes)) + ending;
}

PresetNameParts splitPresetName(const std::string& text) {
    PresetNameParts parts{text, {}}; // a name may have dots of its own
    AM_STD::removeExtension(parts.name, k_PresetExtensions);
    if (parts.name.size() < text.size())
        parts.extension = text.substr(parts.name.size() + 1);
    return parts;
}

bool isProgramNameOf(std::string_view program, std::string_view presetName) {
    constexpr size_t longestProgram = 63;
    constexpr std::string_view shortened = "..."; // behind 19 characters
    if (program == presetName.substr(0, longestProgram))
        return true;
    if (!program.ends_with(shortened) || program.size() == shortened.size())
        return false;
    program.remove_suffix(shortened.size());
    return presetName.size() > program.size() && presetName.starts_with(program);
}
