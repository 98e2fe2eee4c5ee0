/*
 * Finds the "@meta" block in a preset text and notes where the quoted text of each known key
 * stands. The constructor does all the work in one pass and get only looks up the result. The
 * texts are views into the preset, so nothing is copied.
 */
#include "storage/MetaBlock.h"

#include <algorithm>

static bool isBlank(unsigned char c) {
    return c <= ' ' || c >= 0x80; // also a no-break space, in whatever encoding
}

MetaBlock::MetaBlock(std::string_view preset) {
    constexpr std::string_view mark = "@meta";
    std::size_t position = preset.find(mark);
    if (position == preset.npos)
        return;
    std::array<bool, keys.size()> isRead{};
    // Keys count outside of the quoted texts only, as a text may well say "Usage:".
    for (position += mark.size(); position < preset.size() && !preset.substr(position).starts_with("*/");) {
        std::size_t which = 0;
        while (which < keys.size() && (isRead[which] || !preset.substr(position).starts_with(keys[which])))
            ++which;
        if (which == keys.size()) {
            ++position;
            continue;
        }
        // The first occurrence of a key counts, even if no quoted text follows it; a later one is
        // passed over.
        isRead[which] = true;
        position += keys[which].size();
        while (position < preset.size() && isBlank(preset[position]))
            ++position;
        if (position == preset.size() || preset[position] != '\'')
            continue;
        const std::size_t begin = position + 1;
        std::size_t close = preset.find('\'', begin);
        // A quote behind a backslash doesn't end the text: 'Jo\'s' gives Jo\'s, with the backslash
        // still in it.
        while (close != preset.npos && close > begin && preset[close - 1] == '\\')
            close = preset.find('\'', close + 1);
        if (close == preset.npos)
            continue;
        texts[which] = preset.substr(begin, close - begin);
        position = close + 1;
    }
    end = std::min(position + 2, preset.size());
}

std::string_view MetaBlock::get(std::string_view key) const {
    const std::size_t which = std::find(keys.begin(), keys.end(), key) - keys.begin();
    return which < keys.size() ? texts[which] : std::string_view();
}
