/*
 * Converts between UTF-8 and 16-bit text and finds places where UTF-8 can be cut. toWide takes one
 * character after another and sends a byte that starts no well-formed one over as a unit of its
 * own; fromWide turns such units back into bytes. The round trip relies on decode refusing
 * surrogates, so that no encoded character can yield a lone unit of that range.
 */
#include "foundation/Unicode.h"

namespace AM_STD {

namespace {

constexpr char16_t strayByte = 0xDC00; // plus the byte, 0x80 to 0xFF

/// The number of bytes of the well-formed character at the start of the text, or 0.
int decode(std::string_view text, char32_t& character) {
    const auto byte = [text](size_t index) { return static_cast<unsigned char>(text[index]); };
    const unsigned first = byte(0);
    if (first < 0x80) {
        character = first;
        return 1;
    }
    const int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    if (first < 0xC2 || first > 0xF4 || text.size() < static_cast<size_t>(length))
        return 0;
    // For E2 82 AC the length 3 leaves the mask 0x0F and thus 2; six bits from each further byte
    // make it 0x20AC.
    character = first & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if (!isInsideCharacter(text[i]))
            return 0;
        character = character << 6 | (byte(i) & 0x3F);
    }
    // Forms longer than needed are refused: E0 80 80 would give 0, but three bytes start at 0x800.
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    return character < smallest[length] || surrogate || character > 0x10FFFF ? 0 : length;
}

void appendCharacter(std::string& text, char32_t character) {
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

void appendCharacter(std::u16string& text, char32_t character) {
    if (character < 0x10000) {
        text += static_cast<char16_t>(character);
        return;
    }
    // 0xD7C0 is 0xD800 less 0x10000 >> 10, which saves a subtraction: 0x1F600 gives 0xD83D and
    // 0xDE00.
    text += static_cast<char16_t>(0xD7C0 + (character >> 10));
    text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
}

std::u16string toWide(std::string_view text) {
    std::u16string wide;
    wide.reserve(text.size());
    while (!text.empty()) {
        char32_t character = 0;
        const int length = decode(text, character);
        appendCharacter(wide, length ? character : strayByte + static_cast<unsigned char>(text[0]));
        // After a failure only one byte is skipped, so a good character right behind a stray byte
        // is still recognised.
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
        // Pairs are tested first, since their second unit may lie in the range of the stray bytes.
        if (high && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000) {
            appendCharacter(result, 0x10000 + ((unit - 0xD800) << 10) + (text[i + 1] - 0xDC00));
            ++i;
        } else if (unit >= strayByte + 0x80 && unit <= strayByte + 0xFF) {
            result += static_cast<char>(unit - strayByte);
        } else {
            appendCharacter(result, unit >= 0xD800 && unit < 0xE000 ? 0xFFFD : unit);
        }
    }
    return result;
}

size_t wholeCharacters(std::string_view text, size_t length) {
    if (length >= text.size())
        return text.size();
    if (!isInsideCharacter(text[length]))
        return length;
    // The beginning lies at most three bytes back. For 61 E2 82 AC and a length of 3 the search
    // stops at 1; three bytes from there reach 4, so the cut moves to 1.
    size_t start = length;
    while (start > 0 && length - start < 3 && isInsideCharacter(text[start]))
        --start;
    const unsigned char first = text[start];
    const size_t size = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC0 ? 2 : 1;
    return start + size > length ? start : length; // else no UTF-8, and any place is as good
}

} // namespace AM_STD

std::string cutText(std::string_view text, size_t maximumBytes) {
    return std::string(text.substr(0, AM_STD::wholeCharacters(text, maximumBytes)));
}
