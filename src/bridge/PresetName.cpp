/*
 * Makes, joins and splits the names of preset files, and compares them with the names that hosts
 * keep. The functions share no state; getPresetOfProgram relies on splitPresetName to tell a MIDI
 * program from a file.
 */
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
    // For "Cello", "v2o" and 8 bytes the ending takes 4, which leaves "Cell.v2o". The minimum
    // keeps the subtraction from wrapping when the ending alone is longer.
    return cutText(name, maximumBytes - std::min(ending.size(), maximumBytes)) + ending;
}

PresetNameParts splitPresetName(const std::string& text) {
    std::string name = text; // it may have dots of its own
    // The ending is looked for in a lower-case copy, and only the copy's length is used: both
    // parts come from the text with its capitals.
    AM_STD::toLower(name.data(), text.c_str());
    AM_STD::removeExtension(name, k_PresetExtensions);
    if (name.size() == text.size())
        return {text, {}};
    return {text.substr(0, name.size()), text.substr(name.size() + 1)};
}

std::string getPresetOfProgram(const std::string& storedName) {
    // In "1:0 Cello" the number ends at 3, with a colon before and a space there. "12 Strings" has
    // no colon and gives an empty name.
    const size_t end = std::min(storedName.find_first_not_of("0123456789:"), storedName.size());
    const bool isNumbered = storedName.find(':') < end && storedName.compare(end, 1, " ") == 0;
    return isNumbered && splitPresetName(storedName).extension.empty() ? storedName.substr(end + 1) : "";
}

bool isProgramNameOf(std::string_view program, std::string_view presetName) {
    constexpr size_t longestProgram = 63;
    constexpr std::string_view shortened = "..."; // behind 19 characters
    if (program == presetName.substr(0, longestProgram))
        return true;
    if (!program.ends_with(shortened) || program.size() == shortened.size())
        return false;
    program.remove_suffix(shortened.size());
    // "Bass..." fits "Bass Line" but not "Bass", which nobody would have had to shorten.
    return presetName.size() > program.size() && presetName.starts_with(program);
}
