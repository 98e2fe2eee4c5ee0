#pragma once

#include <string>
#include <string_view>

namespace AM_STD {

/// 8-bit text is UTF-8. Bytes that aren't (old texts, odd file names) survive the way to 16 bits and back: they
/// travel as the single units 0xDC80 to 0xDCFF.
std::u16string toWide(std::string_view text);
std::string fromWide(std::u16string_view text);

void appendCharacter(std::u16string& text, char32_t character);

/// Whether a byte of UTF-8 stands inside a character, not at its beginning.
constexpr bool isInsideCharacter(char byte) {
    return (byte & 0xC0) == 0x80;
}
/// The largest length up to `length` that doesn't cut a UTF-8 character of the text in two.
size_t wholeCharacters(std::string_view text, size_t length);

} // namespace AM_STD

/// The text's first `maximumBytes` bytes, fewer where a character would be cut in two.
std::string cutText(std::string_view text, size_t maximumBytes);
