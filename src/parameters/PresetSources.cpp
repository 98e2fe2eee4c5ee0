/*
 * Turns source numbers from a preset into this engine's by comparing names. After start, each add
 * looks up one name and stores the result at the next position, which is the number the preset
 * uses for it. translate then only reads that table, so the whole list has to be added first.
 */
#include "parameters/PresetSources.h"

#include "foundation/Log.h"

#include <algorithm>

namespace {

/// Names that one source has had at different times.
constexpr const char* modSourceAliases[][2] = {
    {"ArpModulator", "ArpMod"}, {"Pressure", "ATouch"}, {"KeyFollow", "KeyFol"}, {"Voice", "StackVoice"},
    {"ADSR1", "Env1"},          {"ADSR2", "Env2"},      {"ADSR3", "Env3"},       {"ADSR4", "Env4"},
};
// Secondary lists search from this row on, so pairs that aren't envelopes belong before it, and
// adding one there raises this number.
constexpr int firstEnvelopeAlias = 4;

std::string withoutBlanks(std::string text) {
    std::erase(text, ' ');
    return text;
}

} // namespace

std::string getModSourceAlias(const std::string& name, bool isSecondary) {
    for (std::size_t i = isSecondary ? firstEnvelopeAlias : 0; i < std::size(modSourceAliases); ++i) {
        const auto& [one, other] = modSourceAliases[i];
        if (name == one || name == other)
            return name == one ? other : one;
    }
    return name;
}

void PresetSources::start(int count) {
    if (count == 0)
        return;
    maxNumbers = count;
    numbers.clear();
}

void PresetSources::add(const std::string& name) {
    // The count only limits: it comes from a file, and may claim anything.
    if (static_cast<int>(numbers.size()) >= maxNumbers)
        return;
    numbers.push_back(find(name));
    if (numbers.back() < 0 && !isSecondary)
        AM_STD::debugLog("Can't find '%s'", name);
    // An unknown name still takes its place as 0, else the numbers after it would shift.
    numbers.back() = std::max(numbers.back(), 0);
}

int PresetSources::translate(int number) const {
    return number >= 0 && number < static_cast<int>(numbers.size()) ? numbers[number] : 0;
}

int PresetSources::find(std::string name) const {
    name = withoutBlanks(name); // the reader drops them outside of quotes
    const auto findName = [&] {
        const auto found = std::find_if(engineSources.begin(), engineSources.end(),
                                        [&](const auto& source) { return withoutBlanks(source.name) == name; });
        return found == engineSources.end() ? -1 : static_cast<int>(found - engineSources.begin());
    };
    // The name as written wins; an alias is tried only when the engine lacks it.
    if (const int index = findName(); index >= 0)
        return index;
    name = getModSourceAlias(name, isSecondary);
    if (name == "KeyFollow2" && !isSecondary)
        name = "KeyFollow";
    return findName();
}
