#pragma once

#include <cstddef>
#include <string>
#include <string_view>

/// Turns bytes into printable, line-wrapped text and back, so that the binary part of a preset survives hosts
/// and editors that treat the whole state as text.
///
///     ?<10 frequent words>!... ?aaabacad:...:aa:ab:...!qB4oo=15683
///
/// Behind the "?" stand ten 32-bit words and 26 bytes that occur often; the body names them by one letter (q-z
/// and A-Z), writes every other byte as two letters a-p, and a run as a decimal number of further copies. The
/// sum of all printed characters follows the "=". Characters up to the space mean nothing anywhere.
class AM_BinaryCodec {
public:
    /// Appends the text form of n bytes to `text` and returns the number of characters appended.
    static std::size_t encode(std::string& text, const void* data, std::size_t n);

    /// Reads `text` from its first "?" on. On success `out` holds exactly the bytes read, at most `size` of them;
    /// on failure it is empty. Without `out` the text is only checked.
    static bool decode(std::string* out, std::string_view text, std::size_t size);
};
