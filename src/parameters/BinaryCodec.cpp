/*
 * Writes bytes as text and reads them back, in a format on which both directions have to agree.
 * encode() counts the data to choose frequent words, then the bytes that remain frequent beside
 * them, and sends both tables, the body and the final sum through one Writer. decode() starts with
 * the sum, because checkSum() also finds the end of the body; then Tables::read() fills the tables
 * and decodeText() expands item after item. A change to letters, table sizes or separators on one
 * side needs the same change on the other.
 */
#include "parameters/BinaryCodec.h"

#include "foundation/Text.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <numeric>
#include <unordered_map>
#include <vector>

using AM_STD::isDigit;

namespace {

// Both table sizes are bound to the letters that name their entries: q to z are 10, A to Z are 26.
constexpr std::size_t longCount = 10;
constexpr std::size_t byteCount = 26;
constexpr int lineLength = 64;

using Word = std::array<unsigned char, 4>;

// A slot that no word fills keeps four zero bytes and a count of 0. It is still a usable entry:
// four zero bytes in the data match it in writeBody().
struct CountedWord {
    Word bytes{};
    std::uint32_t count = 0;
};

// Copies because `data` may have any alignment. The bytes keep their order, so the text doesn't
// depend on the machine's byte order.
Word wordAt(const unsigned char* data) {
    Word word;
    std::memcpy(word.data(), data, word.size());
    return word;
}

/// Wraps the lines and adds up what it writes.
class Writer {
public:
    explicit Writer(std::string& text) : text(text) {}

    void put(char c) {
        // The break comes with the next character, so that none follows the last one.
        if (column == lineLength) {
            // Goes past put(), so line breaks aren't part of the sum and a text wrapped anew still
            // matches it.
            text += '\n';
            column = 0;
        }
        text += c;
        sum += static_cast<unsigned char>(c);
        ++column;
    }
    // The high half comes first: 0x1F becomes "bp".
    void putByte(unsigned char byte) {
        put(static_cast<char>('a' + (byte >> 4)));
        put(static_cast<char>('a' + (byte & 15)));
    }
    void putNumber(std::uint64_t number) {
        for (char digit : std::to_string(number))
            put(digit);
    }
    // Writes nothing for zero, as an item without a number stands for one copy. The caller's
    // counter is cleared for the next item.
    void putRepeats(std::uint64_t& repeats) {
        if (repeats > 0)
            putNumber(repeats);
        repeats = 0;
    }
    std::uint64_t checksum() const { return sum; }

private:
    std::string& text;
    int column = 0;
    std::uint64_t sum = 0;
};

/// The ten words that occur most often at positions that are multiples of four; of equal counts the earlier one
/// stays ahead. Words of four equal bytes are left to the repeat counts.
std::array<CountedWord, longCount> frequentWords(const unsigned char* data, std::size_t n) {
    // Holds the words in the order in which they first occur, with `places` giving the index of
    // each. The stable sort relies on that order for ties, and the hash map's own order never
    // reaches the text.
    std::vector<CountedWord> words;
    std::unordered_map<std::uint32_t, std::size_t> places;
    for (std::size_t i = 0; i + 4 <= n; i += 4) {
        const Word word = wordAt(data + i);
        if (word[0] == word[1] && word[1] == word[2] && word[2] == word[3])
            continue;
        std::uint32_t key;
        std::memcpy(&key, word.data(), sizeof key);
        const auto [place, isNew] = places.try_emplace(key, words.size());
        if (isNew)
            words.push_back({word, 0});
        ++words[place->second].count;
    }
    std::stable_sort(words.begin(), words.end(),
                     [](const CountedWord& a, const CountedWord& b) { return a.count > b.count; });
    std::array<CountedWord, longCount> table{};
    std::copy_n(words.begin(), std::min(words.size(), longCount), table.begin());
    return table;
}

/// The bytes that occur most often beside those words; of equal counts the smaller one comes first.
std::array<unsigned char, byteCount> frequentBytes(const unsigned char* data, std::size_t n,
                                                   const std::array<CountedWord, longCount>& words) {
    // A run counts once, as it is written once.
    std::array<std::uint32_t, 256> counts{};
    for (std::size_t i = 0; i < n; ++i)
        counts[data[i]] += i == 0 || data[i] != data[i - 1];
    // May wrap below zero, which only puts the byte first.
    for (const CountedWord& word : words) {
        // Takes off what the words will cover, with runs again counted once: the word 01 01 02 03
        // found 5 times takes 5 each from 01, 02 and 03.
        for (std::size_t i = 0; i < word.bytes.size(); ++i) {
            if (i == 0 || word.bytes[i] != word.bytes[i - 1])
                counts[word.bytes[i]] -= word.count;
        }
    }
    // All 256 values take part, so the table is always full and without duplicates. Empty data
    // gives the bytes 0 to 25.
    std::array<unsigned char, 256> order;
    std::iota(order.begin(), order.end(), static_cast<unsigned char>(0));
    std::stable_sort(order.begin(), order.end(),
                     [&](unsigned char a, unsigned char b) { return counts[a] > counts[b]; });
    std::array<unsigned char, byteCount> table;
    std::copy_n(order.begin(), table.size(), table.begin());
    return table;
}

void writeBody(Writer& writer, const unsigned char* data, std::size_t n,
               const std::array<CountedWord, longCount>& words, const std::array<unsigned char, byteCount>& bytes) {
    // Zero means that a byte has no letter and is written as two.
    std::array<char, 256> codes{};
    for (std::size_t i = 0; i < bytes.size(); ++i)
        codes[bytes[i]] = static_cast<char>('A' + i);

    std::uint64_t repeats = 0;
    // Equals no byte, so the first one is always written out.
    int previous = -1;
    for (std::size_t i = 0; i < n;) {
        // Words are used only if the whole length is a multiple of four, but then they are looked
        // for at each position reached, not just at multiples of four.
        if (n % 4 == 0 && n - i >= 4) {
            const Word word = wordAt(data + i);
            const auto slot =
                std::find_if(words.begin(), words.end(), [&](const CountedWord& entry) { return entry.bytes == word; });
            if (slot != words.end()) {
                // A number belongs to the item in front of it, so a byte's pending copies must be
                // written before the word's letter.
                writer.putRepeats(repeats);
                writer.put(static_cast<char>('q' + (slot - words.begin())));
                // Counts further copies of the same word: twelve bytes made of three equal words
                // become one letter and a 2.
                for (i += 4; n - i >= 4 && wordAt(data + i) == word; i += 4)
                    ++repeats;
                writer.putRepeats(repeats);
                // A number behind a word repeats the whole word. Forgetting the last byte makes
                // the next one start an item of its own, even if it is equal.
                previous = -1;
                continue;
            }
        }
        const unsigned char byte = data[i++];
        if (byte == previous) {
            ++repeats;
            continue;
        }
        writer.putRepeats(repeats);
        if (codes[byte])
            writer.put(codes[byte]);
        else
            writer.putByte(byte);
        previous = byte;
    }
    // Writes the count of a run that lasts to the end of the data.
    writer.putRepeats(repeats);
}

bool isNibble(char c) {
    return c >= 'a' && c <= 'p';
}
// The cast keeps characters above 0x7F from being negative and so passing for blanks.
bool isBlank(char c) {
    return static_cast<unsigned char>(c) <= 0x20;
}

/// The two tables in front of the body.
struct Tables {
    // Slots that the text leaves out stay zero, and so does what their letters decode to.
    std::array<Word, longCount> longs{};
    std::array<unsigned char, byteCount> bytes{};

    /// Reads up to the "!", moves `position` behind it.
    bool read(std::string_view text, std::size_t& position, std::size_t end) {
        std::size_t longsRead = 0, bytesRead = 0;
        // Longer than the eight letters of a word, yet bounded: a group that would overflow it
        // makes the read fail.
        std::array<unsigned char, 15> nibbles;
        std::size_t n = 0;
        const auto byte = [&](std::size_t i) {
            return static_cast<unsigned char>(nibbles[2 * i] << 4 | nibbles[2 * i + 1]);
        };
        for (; position < end; ++position) {
            const char c = text[position];
            if (isBlank(c))
                continue;
            if (isNibble(c)) {
                if (n == nibbles.size())
                    return false;
                nibbles[n++] = static_cast<unsigned char>(c - 'a');
                continue;
            }
            // The length of a group decides its table: "aaabacad" is the word 00 01 02 03, "ab"
            // the byte 01. Other lengths fill no slot.
            if (n == 8) {
                if (longsRead == longs.size()) {
                    std::printf("more than 10 reference longs!\n");
                    return false;
                }
                longs[longsRead++] = {byte(0), byte(1), byte(2), byte(3)};
            } else if (n == 2) {
                if (bytesRead == bytes.size()) {
                    std::printf("more than 26 reference bytes!\n");
                    return false;
                }
                bytes[bytesRead++] = byte(0);
            }
            n = 0;
            if (c == '!') {
                ++position;
                return true;
            }
        }
        std::printf("reached EOF too early!\n");
        return false;
    }
};

/// Finds the "=" behind the body and compares the sum that follows it.
bool checkSum(std::string_view text, std::size_t start, std::size_t& end) {
    // Starts with the "?", which the Writer has counted but which lies in front of `start`.
    std::uint64_t sum = '?';
    for (end = start; end < text.size() && text[end] != '='; ++end) {
        if (!isBlank(text[end]))
            sum += static_cast<unsigned char>(text[end]);
    }
    // Past this check text[end] is the "=", neither blank nor digit nor a letter a-p. The loops in
    // decodeText() and readRepeats() that look ahead without a bound rely on it to stop.
    if (end == text.size())
        return false;
    std::size_t position = end + 1;
    // Compares digit by digit so that blanks may stand in between, as when a line break splits the
    // number.
    for (char digit : std::to_string(sum)) {
        while (position < text.size() && isBlank(text[position]))
            ++position;
        if (position == text.size() || text[position] != digit) {
            std::printf("Checksum mismatch: %d\n", static_cast<int>(sum));
            return false;
        }
        ++position;
    }
    return true;
}

/// How many copies follow an item. More than fit are all the same, so a count never grows far enough to wrap.
std::size_t readRepeats(std::string_view text, std::size_t& position, std::size_t limit) {
    std::size_t repeats = 0;
    for (; isDigit(text[position]) || isBlank(text[position]); ++position) {
        if (isDigit(text[position]))
            repeats = std::min(repeats * 10 + (text[position] - '0'), limit);
    }
    return repeats;
}

bool decodeText(std::string* out, std::string_view text, std::size_t size) {
    std::size_t position = text.find('?');
    if (position == std::string_view::npos)
        return false;
    ++position;
    std::size_t end;
    Tables tables;
    // The order matters: checkSum() sets `end`, up to which the tables are read.
    if (!checkSum(text, position, end) || !tables.read(text, position, end))
        return false;

    std::size_t written = 0;
    const auto tooLong = [&] {
        std::printf("BUG! - bytesExpanded > maxBytes %d : %d at %d of %d/n", static_cast<int>(written),
                    static_cast<int>(size), static_cast<int>(position), static_cast<int>(end));
        return false;
    };
    for (;;) {
        if (written >= size)
            return tooLong();
        // Reached when the body is empty or ends in characters that were skipped; what has been
        // written so far stands.
        if (position >= end) {
            std::printf("EEEK! - We've read '?' at %d of %d/n", static_cast<int>(position), static_cast<int>(end));
            return true;
        }
        const char c = text[position++];
        Word item{};
        std::size_t itemSize = 1;
        // Digits are consumed by readRepeats() behind their item, so one found here has no item to
        // repeat.
        if (c > 0x20 && c <= 0x40) {
            std::printf("BUG! - Number identifier omitted by previous action/n");
            return false;
        } else if (c >= 'A' && c <= 'Z') {
            item[0] = tables.bytes[c - 'A'];
        } else if (isNibble(c)) {
            while (isBlank(text[position]))
                ++position;
            const char second = text[position++];
            if (!isNibble(second)) {
                std::printf("HEX parse awaited a-p, got %c\n", second);
                return false;
            }
            item[0] = static_cast<unsigned char>((c - 'a') << 4 | (second - 'a'));
        } else if (c >= 'q' && c <= 'z') {
            item = tables.longs[c - 'q'];
            itemSize = item.size();
        } else {
            continue;
        }

        const std::size_t repeats = readRepeats(text, position, size);
        // Divides instead of multiplying, so a large count can't overflow. With 6 bytes left one
        // word fits, as 6 / 4 is 1, but a word with one repeat doesn't.
        if ((size - written) / itemSize < repeats + 1)
            return tooLong();
        written += (repeats + 1) * itemSize;
        if (out && itemSize == 1)
            out->append(repeats + 1, static_cast<char>(item[0]));
        for (std::size_t i = 0; out && itemSize > 1 && i <= repeats; ++i)
            out->append(reinterpret_cast<const char*>(item.data()), itemSize);
        // Has to come before the next round, whose size check would turn an output that is exactly
        // full into a failure.
        if (position == end)
            return true;
    }
}

} // namespace

std::size_t AM_BinaryCodec::encode(std::string& text, const void* source, std::size_t n) {
    const auto* data = static_cast<const unsigned char*>(source);
    const std::size_t start = text.size();
    // Only spares reallocations; the text may grow longer, as a byte without a letter takes two
    // characters.
    text.reserve(start + n + 400);
    Writer writer(text);

    writer.put('?');
    const std::array<CountedWord, longCount> words = frequentWords(data, n);
    for (const CountedWord& word : words) {
        for (unsigned char byte : word.bytes)
            writer.putByte(byte);
        writer.put(':');
    }
    const std::array<unsigned char, byteCount> bytes = frequentBytes(data, n, words);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (i > 0)
            writer.put(':');
        writer.putByte(bytes[i]);
    }
    writer.put('!');
    writeBody(writer, data, n, words, bytes);

    // Taken before the "=" is put, as put() would add it, while checkSum() stops in front of it.
    const std::uint64_t sum = writer.checksum();
    writer.put('=');
    writer.putNumber(sum);
    return text.size() - start;
}

bool AM_BinaryCodec::decode(std::string* out, std::string_view text, std::size_t size) {
    // `text` must not point into `out`, which is emptied before the text is read.
    if (out)
        out->clear();
    const bool success = decodeText(out, text, size);
    // decodeText() appends as it goes, so a failure halfway leaves bytes that have to be removed.
    if (out && !success)
        out->clear();
    return success;
}
