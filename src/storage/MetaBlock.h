#pragma once

#include <array>
#include <cstddef>
#include <string_view>

/// The comment at the head of a preset text: who made the preset, what it is, and the tags by which browsers find it.
struct MetaBlock {
    static constexpr std::array<std::string_view, 6> keys = {
        "Author:", "Description:", "Usage:", "Categories:", "Features:", "Character:"};

    /// Looks into the text, which must outlive it.
    explicit MetaBlock(std::string_view preset);

    /// The text of a key; empty for an unknown one.
    std::string_view get(std::string_view key) const;

    std::array<std::string_view, keys.size()> texts; // as they stand between their quotes; empty where there is none
    std::size_t end = 0;                             // 0 when the preset has no block
};
