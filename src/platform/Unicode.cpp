/*
 * Converts between UTF-8 and UTF-16 without losing malformed input: a byte that belongs to no
 * well-formed character becomes a lone low surrogate, and the way back turns that into the same
 * byte. Text that came from UTF-8 therefore returns byte for byte, while other lone surrogates
 * come out as U+FFFD.
 */
#include "platform/System.h"

namespace platform {

namespace {

constexpr char16_t strayByte = 0xDC00; // plus the byte, 0x80 to 0xFF

/// The number of bytes of the well-formed character at the start of the text, or 0.
int decode(std::string_view text, char32_t& character) {
    const auto byte = [text](size_t index) { return static_cast<unsigned char>(text[index]); };
    // The text must hold at least one byte; the loop in toWide sees to that.
    const unsigned first = byte(0);
    if (first < 0x80) {
        character = first;
        return 1;
    }
    const int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    // 0x80 to 0xBF only follow, 0xC0 and 0xC1 could only begin overlong forms, and beyond 0xF4
    // everything exceeds U+10FFFF.
    if (first < 0xC2 || first > 0xF4 || text.size() < static_cast<size_t>(length))
        return 0;
    // For E2 82 AC, 0xE2 & 0x0F is 2; the next bytes make it 0x82 and then 0x20AC.
    character = first & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0) != 0x80)
            return 0;
        character = character << 6 | (byte(i) & 0x3F);
    }
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    // Refusing encoded surrogates keeps the units for stray bytes unambiguous.
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    return character < smallest[length] || surrogate || character > 0x10FFFF ? 0 : length;
}

void encode(char32_t character, std::string& text) {
    if (character < 0x80) {
        text += static_cast<char>(character);
        return;
    }
    const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    constexpr unsigned char marks[] = {0, 0xC0, 0xE0, 0xF0};
    text += static_cast<char>(marks[following] | character >> (6 * following));
    for (int i = following - 1; i >= 0; --i)
        text += static_cast<char>(0x80 | (character >> (6 * i) & 0x3F));
}

} // namespace

std::u16string toWide(std::string_view text) {
    std::u16string wide;
    wide.reserve(text.size());
    while (!text.empty()) {
        char32_t character = 0;
        const int length = decode(text, character);
        if (length == 0) {
            wide += static_cast<char16_t>(strayByte + static_cast<unsigned char>(text[0]));
        } else if (character < 0x10000) {
            wide += static_cast<char16_t>(character);
        } else {
            // U+1F600 gives 0xD7C0 + 0x7D = 0xD83D and 0xDC00 + 0x200 = 0xDE00. 0xD7C0 is 0xD800
            // less 0x40, which is 0x10000 >> 10.
            wide += static_cast<char16_t>(0xD7C0 + (character >> 10));
            wide += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        }
        text.remove_prefix(length ? length : 1);
    }
    return wide;
}

std::string fromWide(std::u16string_view text) {
    std::string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t unit = text[i];
        const bool high = unit >= 0xD800 && unit < 0xDC00;
        // Pairs come first, because their second half may lie in the range of stray bytes.
        if (high && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000) {
            encode(0x10000 + ((unit - 0xD800) << 10) + (text[i + 1] - 0xDC00), result);
            ++i;
        } else if (unit >= strayByte + 0x80 && unit <= strayByte + 0xFF) {
            result += static_cast<char>(unit - strayByte);
        } else {
            encode(unit >= 0xD800 && unit < 0xE000 ? 0xFFFD : unit, result);
        }
    }
    return result;
}

} // namespace platform
