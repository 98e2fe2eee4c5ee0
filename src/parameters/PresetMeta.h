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
