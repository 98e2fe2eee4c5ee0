#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// An attribute that a line can carry: a row of the tables that skins and preferences are read by.
struct AM_ScriptAttribute {
    enum Kind { Integer, Unsigned, Float, Text, Hexadecimal };

    const char* name;
    Kind kind;
};

/// One line of the text format of skins and preferences, split into words:
///
///     V_PROPERTY name='Author' id='0' value='two words' // a comment
///
/// Blanks, tabs and '=' separate words; single quotes keep blanks. Nothing can be escaped, and comments begin inside
/// quotes too.
class AM_ScriptLine {
public:
    static constexpr int maxNumbers = 16;

    /// A text as it is written between quotes, where nothing can be escaped: an apostrophe becomes a typographic one, a
    /// line end a blank.
    static std::string toQuotedText(const std::string& text);

    /// Reads the line at `position`, which moves on behind the line's end. A comment may span lines.
    void parse(const char* text, int length, int& position);

    int getNumWords() const { return static_cast<int>(words.size()); }
    const char* getWord(int index) const; // empty behind the last one

    /// The word after the attribute's name; null when the line doesn't have the attribute. `count` says how many
    /// numbers the value held; a text counts as one.
    const char* getValue(const AM_ScriptAttribute& attribute, int& count);

    // What the last getValue read, by the attribute's kind; 0 where it found no number.
    int32_t integers[maxNumbers] = {}; // also the unsigned ones
    float floats[maxNumbers] = {};
    uint32_t hexValues[maxNumbers] = {};

private:
    std::vector<std::string> words;
};
