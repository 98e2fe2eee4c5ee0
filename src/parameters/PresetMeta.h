#pragma once

#include "parameters/ParaMan.h"
#include "storage/MetaBlock.h"

#include <array>
#include <string>
#include <string_view>

/// The texts at the head of a preset: who made it, what it is, and the tags by which the browser finds it.
namespace PresetMeta {

inline constexpr auto& keys = MetaBlock::keys;
constexpr int numTexts = keys.size();
constexpr int features = 4; // their place
inline constexpr AM_CoreParam parameters[numTexts] = {k_MetaAuthor,     k_MetaDescription, k_MetaUsage,
                                                      k_MetaCategories, k_MetaFeatures,    k_MetaCharacter};

/// A text as it stands between the quotes: without anything that would end it or the whole block.
std::string escape(const std::string& text, int which);
std::string unescape(std::string_view text, int which);

struct Block {
    std::array<std::string, numTexts> texts; // empty where the preset has none
    bool hasTexts = false;
    std::size_t end = 0; // of the block
};
Block read(std::string_view preset);

} // namespace PresetMeta

/// A module's short id without its number, "VCF" for "VCF0": what presets of one module are for.
std::string getModuleKind(const char* shortId);

/// The other name of a modulation source that has had two, else the name itself. Secondary lists only know envelopes.
std::string getModSourceAlias(const std::string& name, bool isSecondary = false);

/// Translates the numbers of modulation sources in a preset into those of this engine, by the names that the preset
/// lists.
class PresetSources {
public:
    /// isSecondary: the list of sources that only some selectors offer.
    PresetSources(const std::vector<AM_ModSourceRecord>& engineSources, bool isSecondary)
        : engineSources(engineSources), isSecondary(isSecondary) {}

    void start(int count); // a new list of at most that many names; 0 changes nothing
    void add(const std::string& name);
    int translate(int number) const; // 0, no source, for what the preset doesn't list

private:
    int find(std::string name) const;

    const std::vector<AM_ModSourceRecord>& engineSources;
    const bool isSecondary;
    int maxNumbers = 0;
    std::vector<int> numbers;
};
