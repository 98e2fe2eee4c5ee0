/*
 * Edits and searches zero-terminated texts, with std::string versions on top, and reads a text
 * line by line. The in-place functions write no further than they have read, so they need no
 * second buffer, and changeInPlace then fits a string to its new terminator. Letter case is
 * handled for ASCII only. AM_LineReader hands out lines through nextLine, on which both readLine
 * versions build.
 */
#include "foundation/Text.h"

#include "foundation/Unicode.h"
#include "platform/System.h"

#include <algorithm>
#include <cstring>

namespace {

// Bytes outside A to Z stay as they are, whatever the locale, so UTF-8 sequences survive.
char lowerCase(char c) {
    return c >= 'A' && c <= 'Z' ? c + 32 : c;
}

/// Lets a function that changes a text in place work on a string.
template <class Change> void changeInPlace(std::string& text, Change&& change) {
    // `change` may shorten the text but not lengthen it, as it gets no more room than the string
    // has. A zero inside the string ends it there.
    change(text.data());
    text.resize(strlen(text.c_str()));
}

} // namespace

namespace AM_STD {

// Tells only equal (0) from different (1), so it can't serve for sorting.
int Strcmp(const char* a, const char* b) {
    return strcmp(a, b) != 0;
}

// An empty needle is never found, whereas strstr would report it at the start. With `behind`,
// "key=" in "key=5" yields the "5".
const char* Find(const char* haystack, const char* needle, bool behind) {
    const char* found = *needle ? strstr(haystack, needle) : nullptr;
    return found && behind ? found + strlen(needle) : found;
}

// Takes the needle first, the other way round from Find.
int find(const char* needle, const char* haystack) {
    const char* found = Find(haystack, needle, false);
    return found ? static_cast<int>(found - haystack) : -1;
}

// Turns tabs into spaces, shrinks each run to one space and drops those at both ends: "  a \t b "
// becomes "a b". Line ends are kept.
void trimWhitespace(char* text) {
    char* end = text;
    for (const char* next = text; *next; ++next) {
        const char c = *next == '\t' ? ' ' : *next;
        if (c != ' ' || (end > text && end[-1] != ' '))
            *end++ = c;
    }
    // Runs are already down to one space, so at most one is left to remove.
    if (end > text && end[-1] == ' ')
        --end;
    *end = 0;
}

char* toUpper(char* text) {
    for (char* c = text; *c; ++c)
        if (*c >= 'a' && *c <= 'z')
            *c -= 32;
    return text;
}

// `target` needs room for the terminator too and may be `source` itself. Returns the length.
int toLower(char* target, const char* source) {
    int length = 0;
    for (; source[length]; ++length)
        target[length] = lowerCase(source[length]);
    target[length] = 0;
    return length;
}

// Both \n and \r become a carriage return with a line feed. The two characters of an escape yield
// two at most, so `end` never overtakes `next`.
char* unescape(char* text) {
    char* end = text;
    char openLineEnd = 0; // the escape just before, if the other one would complete it to a pair
    for (const char* next = text; *next; ++next) {
        // A backslash at the very end has nothing to escape and stays.
        if (*next != '\\' || !next[1]) {
            *end++ = *next;
            openLineEnd = 0;
            continue;
        }
        const char escaped = *++next;
        if (escaped == 'n' || escaped == 'r') {
            // The escapes \r\n in a row give one line end, while \n\n gives two. Clearing
            // openLineEnd lets a following \r\n start a new one.
            if (openLineEnd && openLineEnd != escaped) {
                openLineEnd = 0;
                continue;
            }
            *end++ = '\r';
            *end++ = '\n';
            openLineEnd = escaped;
            continue;
        }
        openLineEnd = 0;
        // Of an unknown escape only the backslash stays.
        *end++ = escaped == 't' ? '\t' : escaped == '"' || escaped == '\'' ? escaped : '\\';
    }
    *end = 0;
    return text;
}

// Starts before the last character, so a closing separator doesn't count: "a/b/" gives "b/". A
// separator at index 0 doesn't either: "/abc" comes back whole.
const char* getFileName(const char* path) {
    for (int i = Strlen(path) - 2; i > 0; --i)
        if (isSeparator(path[i]))
            return path + i + 1;
    return path;
}

// The first letters must agree; the others must follow in order, with gaps allowed and case
// ignored. Returns the index of the last letter matched, or 0 for no match: "Frq" in "Frequency"
// gives 3.
int matchAbbreviation(const char* text, const char* abbreviation) {
    if (!*abbreviation || lowerCase(*text) != lowerCase(*abbreviation))
        return 0;
    // The index would be 0 here and read as no match.
    if (!abbreviation[1])
        return 1;
    int position = 0;
    while (*++abbreviation) {
        do {
            if (!text[++position])
                return 0;
        } while (lowerCase(text[position]) != lowerCase(*abbreviation));
    }
    return position;
}

// Goes through the text once per character of `set`, so a replacement that comes later in the set
// counts again: "a-b" with set "ab" and replacement 'b' returns 3.
int replaceChars(char* text, const char* set, char replacement) {
    int replaced = 0;
    for (; *set; ++set)
        for (char* c = text; *c; ++c)
            if (*c == *set) {
                *c = replacement;
                ++replaced;
            }
    return replaced;
}

// `target` needs maximumLength + 1 bytes and must not overlap `source`. Below a maximum of 1 it
// isn't written at all, not even terminated.
int shortenString(char* target, const char* source, int maximumLength) {
    if (maximumLength < 1)
        return 0;
    const size_t length = strlen(source);
    const size_t maximum = maximumLength;
    char* end = target;
    const auto add = [&end](const char* characters, size_t count) {
        memcpy(end, characters, count);
        end += count;
    };
    if (length <= maximum) {
        add(source, length);
    } else if (maximum < 8) {
        add(source, wholeCharacters(source, maximum));
    } else {
        // Keeps front and tail around three dots. A maximum of 10 makes "abcde...op" of the
        // letters a to p: 5 in front, 3 dots, 10 - 5 - 3 = 2 behind.
        add(source, wholeCharacters(source, maximum / 2));
        add("...", 3);
        const char* tail = source + length - (maximum - maximum / 2 - 3);
        // A tail that would start inside a character moves forward, which can only shorten the
        // result, so the maximum still holds.
        if (wholeCharacters(source, tail - source) != static_cast<size_t>(tail - source))
            while (isInsideCharacter(*tail))
                ++tail;
        add(tail, source + length - tail);
    }
    *end = 0;
    return static_cast<int>(end - target);
}

// Entries are separated by commas, carry no dot and match with their case. The first match in list
// order is cut off, and only that one: "wav" makes "a.wav" into "a".
void removeExtension(char* fileName, const char* extensions) {
    constexpr size_t maxExtension = 30;
    const size_t nameLength = strlen(fileName);
    while (*extensions) {
        // A list that goes on with a comma is one last entry.
        const char* comma = *extensions == ',' ? nullptr : strchr(extensions, ',');
        const size_t entryLength = comma ? comma - extensions : strlen(extensions);
        const size_t length = std::min(entryLength, maxExtension);
        // Leaves room for the dot in front of the extension, so `dot` can't point before the name.
        if (length < nameLength) {
            char* const dot = fileName + nameLength - length - 1;
            if (*dot == '.' && memcmp(dot + 1, extensions, length) == 0) {
                *dot = 0;
                return;
            }
        }
        extensions += entryLength + (comma ? 1 : 0);
    }
}

// Adds up to three characters to a base of 24. "A3" is 24 + 9 + 3 * 12 = 69, "C#1" is 24 + 1 + 12
// = 37. C has no case, as it adds nothing.
float getNote(const char* name) {
    float note = 24;
    float octave = 12;
    for (int i = 0; i < 3 && name[i]; ++i) {
        switch (name[i]) {
        case 'D':
        case 'd':
            note += 2;
            break;
        case 'E':
        case 'e':
            note += 4;
            break;
        case 'F':
        case 'f':
            note += 5;
            break;
        case 'G':
        case 'g':
            note += 7;
            break;
        case 'A':
        case 'a':
            note += 9;
            break;
        case 'B':
        case 'H':
        case 'h':
            note += 11;
            break;
        // Lower case b is the flat sign, so the note B needs its capital or an H: "Bb2" is 24 + 11
        // - 1 + 24 = 58.
        case 'b':
            note -= 1;
            break;
        case '#':
            note += 1;
            break;
        // Must stand before the digit to count: "C-1" is 24 - 12 = 12.
        case '-':
            octave = -12;
            break;
        case '1':
        case '2':
        case '3':
        case '4':
            note += static_cast<float>(name[i] - '0') * octave;
            break;
        }
    }
    return note;
}

uint32_t getTickCount() {
    return platform::millisecondTicks();
}

// Touches only the two ends; inner runs and tabs stay, unlike with trimWhitespace.
std::string stdString_trimWhitespaces(std::string text, bool lineEndsToo) {
    const char* const whitespace = lineEndsToo ? " \t\r\n" : " \t";
    const size_t first = text.find_first_not_of(whitespace);
    // Without this exit substr would throw for a text of nothing but whitespace.
    if (first == std::string::npos)
        return {};
    return text.substr(first, text.find_last_not_of(whitespace) - first + 1);
}

std::vector<std::string> stdStringVector_trimWhitespaces(std::vector<std::string> texts, bool lineEndsToo,
                                                         bool dropEmpty) {
    for (std::string& text : texts)
        text = stdString_trimWhitespaces(std::move(text), lineEndsToo);
    // Follows the trimming, so that texts of mere whitespace go too.
    if (dropEmpty)
        std::erase(texts, "");
    return texts;
}

// Escapes protect a delimiter but stay in the piece: with ',' and '!', "a!,b,c" gives "a!,b" and
// "c". An escape of 0 turns this off. Empty text gives one empty piece unless dropEmpty is set.
std::vector<std::string> stdString_split(std::string text, char delimiter, char escape, bool dropEmpty) {
    std::vector<std::string> pieces;
    const auto addPiece = [&](size_t start, size_t end) {
        if (end > start || !dropEmpty)
            pieces.push_back(text.substr(start, end - start));
    };
    size_t start = 0;
    bool escaped = false;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == delimiter && !escaped) {
            addPiece(start, i);
            start = i + 1;
        }
        // An escape that is itself escaped protects nothing, so "a!!,b" is split at the comma.
        escaped = escape && text[i] == escape && !escaped;
    }
    addPiece(start, text.size());
    return pieces;
}

void trimWhitespace(std::string& text) {
    changeInPlace(text, [](char* characters) { trimWhitespace(characters); });
}

void unescape(std::string& text) {
    changeInPlace(text, [](char* characters) { unescape(characters); });
}

int replaceChars(std::string& text, const char* set, char replacement) {
    // The length stays the same, so this needs no changeInPlace.
    return replaceChars(text.data(), set, replacement);
}

void removeExtension(std::string& fileName, const char* extensions) {
    changeInPlace(fileName, [extensions](char* characters) { removeExtension(characters, extensions); });
}

std::string shortenString(const std::string& source, int maximumLength) {
    // Sized for the longest result. The terminator then falls at most on the string's own, where
    // writing a zero is allowed.
    std::string text(std::max(maximumLength, 0), 0);
    text.resize(shortenString(text.data(), source.c_str(), maximumLength));
    return text;
}

} // namespace AM_STD

// `line` points into the text and ends after `length` characters, without a terminator. Returns
// false at the end and for a null text, leaving both outputs unset.
bool AM_LineReader::nextLine(const char*& line, int& length) {
    if (!text || !text[position])
        return false;
    line = text + position;
    length = static_cast<int>(strcspn(line, "\r\n"));
    // Steps over one character of a line end, but not past the terminator. A text that closes with
    // a single line end gives no empty line after it.
    position += length + (line[length] ? 1 : 0);
    ++lineCount;
    return true;
}

// Returns the length plus 1, so that an empty line (1) differs from the end of the text (0).
// `target` needs maximumLength + 1 bytes.
int AM_LineReader::readLine(char* target, int maximumLength) {
    const char* line;
    int length;
    if (!nextLine(line, length))
        return 0;
    // nextLine has already moved on, so the rest of a longer line is dropped and not delivered by
    // the next call.
    length = std::clamp(length, 0, std::max(maximumLength, 0));
    memcpy(target, line, length);
    target[length] = 0;
    return length + 1;
}

bool AM_LineReader::readLine(std::string& target) {
    const char* line;
    int length;
    if (!nextLine(line, length))
        return false;
    target.assign(line, length);
    return true;
}
