#include "parameters/PresetMeta.h"

#include "foundation/Log.h"
#include "foundation/Text.h"

#include <algorithm>

namespace {

/// Names that one source has had at different times.
constexpr const char* modSourceAliases[][2] = {
    {"ArpModulator", "ArpMod"}, {"Pressure", "ATouch"}, {"KeyFollow", "KeyFol"}, {"Voice", "StackVoice"},
    {"ADSR1", "Env1"},          {"ADSR2", "Env2"},      {"ADSR3", "Env3"},       {"ADSR4", "Env4"},
};
constexpr int firstEnvelopeAlias = 4;

std::string withoutBlanks(std::string text) {
    std::erase(text, ' ');
    return text;
}

} // namespace

std::string PresetMeta::escape(const std::string& text, int which) {
    const bool isAuthor = parameters[which] == k_MetaAuthor;
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\'' || (text[i] == '\\' && !isAuthor))
            result += '\\';
        result += text[i];
        if (text[i] == '*' && text[i + 1] == '/')
            result += ' ';
    }
    if (text.ends_with('\\'))
        result += ' ';
    return result;
}

std::string PresetMeta::unescape(std::string_view text, int which) {
    std::string result;
    if (parameters[which] != k_MetaAuthor) {
        result = text;
        AM_STD::unescape(result);
        return result;
    }
    // Authors are stored as they are, but for quotes.
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size() || text[i + 1] != '\'')
            result += text[i];
    }
    return result;
}

PresetMeta::Block PresetMeta::read(std::string_view preset) {
    const MetaBlock source(preset);
    Block block;
    block.end = source.end;
    for (int i = 0; i < numTexts; ++i) {
        block.texts[i] = unescape(source.texts[i], i);
        block.hasTexts = block.hasTexts || !source.texts[i].empty();
    }
    return block;
}

std::string getModuleKind(const char* shortId) {
    std::string kind = shortId;
    for (int removed = 0; removed < 2 && !kind.empty() && kind.back() <= 0x40; ++removed)
        kind.pop_back();
    return kind;
}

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
    if (const int index = findName(); index >= 0)
        return index;
    name = getModSourceAlias(name, isSecondary);
    if (name == "KeyFollow2" && !isSecondary)
        name = "KeyFollow";
    return findName();
}
