#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// Helpers for 8-bit texts that end with a zero. They compare bytes and treat only ASCII letters as letters.

namespace AM_STD {

constexpr bool isDigit(char c) {
    return c >= '0' && c <= '9';
}
constexpr bool isBlank(char c) {
    return c == ' ' || c == '\t';
}
/// Whether the character, of 8 or 16 bits, stands between the parts of a path.
constexpr bool isSeparator(char16_t c) {
    return c == u'/' || c == u'\\';
}

/// 0 when equal, else 1: no order.
int Strcmp(const char* a, const char* b);

inline int Strlen(const char* text) {
    int length = 0;
    while (text[length])
        ++length;
    return length;
}

/// The index of the first occurrence, or -1. An empty needle is never found.
int find(const char* needle, const char* haystack);

/// The first occurrence, or with `behind` the character after it; null when absent. Mind the order of the texts.
const char* Find(const char* haystack, const char* needle, bool behind);

/// Drops blanks and tabs at both ends and makes every run of them inside one blank.
void trimWhitespace(char* text);

char* toUpper(char* text);

/// Copies in lower case and returns the length. The target holds the source's length and a terminator.
int toLower(char* target, const char* source);

/// Resolves \" \' \\ \t; \n and \r, alone or as a pair, become CR LF.
char* unescape(char* text);

/// Behind the last separator that isn't the last character.
const char* getFileName(const char* path);

/// How far one must read in `text` to find all letters of the abbreviation in order; 0 when it doesn't fit.
int matchAbbreviation(const char* text, const char* abbreviation);

/// Returns the number of characters replaced.
int replaceChars(char* text, const char* set, char replacement);

/// Cuts the middle out of a long text ("long na...e"). The target holds `maximumLength` characters and a terminator.
int shortenString(char* target, const char* source, int maximumLength);

/// Cuts the first extension of the list ("v2o,fxp,nksf") that the name ends with.
void removeExtension(char* fileName, const char* extensions);

/// "C0" is 24, "C3" 60, "h#1" 48. Reads three characters: a sharp leaves no room for a negative octave.
float getNote(const char* name);

/// Milliseconds; wraps after 49.7 days.
uint32_t getTickCount();

std::string stdString_trimWhitespaces(std::string text, bool lineEndsToo = true);
std::vector<std::string> stdStringVector_trimWhitespaces(std::vector<std::string> texts, bool lineEndsToo,
                                                         bool dropEmpty);

/// Splits at each delimiter that isn't escaped (`escape` 0: none is). Escape characters stay in the pieces.
std::vector<std::string> stdString_split(std::string text, char delimiter, char escape, bool dropEmpty);

// The same on texts that know their length.
void trimWhitespace(std::string& text);
void unescape(std::string& text);
int replaceChars(std::string& text, const char* set, char replacement);
void removeExtension(std::string& fileName, const char* extensions);
std::string shortenString(const std::string& source, int maximumLength);

} // namespace AM_STD

/// Reads a text in memory line by line. The text stays the caller's.
class AM_LineReader {
public:
    explicit AM_LineReader(const char* text) : text(text) {}

    /// Returns the length of the line + 1, or 0 at the end. The rest of a line longer than `maximumLength` is dropped;
    /// the target holds one character more. Each CR and each LF ends a line: CR LF gives an empty line in between.
    int readLine(char* target, int maximumLength);
    template <size_t size> int readLine(char (&target)[size]) { return readLine(target, static_cast<int>(size) - 1); }
    /// A line of any length; false at the end.
    bool readLine(std::string& target);

    int getLineCount() const { return lineCount; }

private:
    bool nextLine(const char*& line, int& length);

    const char* text;
    int32_t position = 0;
    int32_t lineCount = 0;
};
