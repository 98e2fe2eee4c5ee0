#pragma once

#include <string>
#include <string_view>

/// The text's first `maximumBytes` bytes, fewer where a character would be cut in two.
inline std::string cutText(std::string_view text, size_t maximumBytes) {
    if (text.size() > maximumBytes) {
        while (maximumBytes > 0 && (text[maximumBytes] & 0xC0) == 0x80)
            --maximumBytes;
        text = text.substr(0, maximumBytes);
    }
    return std::string(text);
}
