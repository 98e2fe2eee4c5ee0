/*
 * Splits script text into words, one line a call, and reads attributes out of them. `parse`
 * replaces the words and moves `position` on, so calling it again until `position` reaches
 * `length` walks through a text. `getValue` then searches the words and fills the arrays of
 * numbers, which hold until its next call.
 */
#include "storage/ScriptLine.h"

#include "foundation/Format.h"
#include "foundation/Text.h"

#include <algorithm>
#include <iterator>
#include <string_view>

static constexpr size_t k_MaxLineLength = 1023; // of the words and the separators between them

std::string AM_ScriptLine::toQuotedText(const std::string& text) {
    std::string result;
    for (const char character : text) {
        // "//" and "/*" begin a comment, unless the quotes are closed and opened again in between.
        if ((character == '/' || character == '*') && result.ends_with('/'))
            result += "''";
        if (character == '\'')
            result += "\u2019";
        else
            result += character == '\n' || character == '\r' ? ' ' : character;
    }
    return result;
}

void AM_ScriptLine::parse(const char* text, int length, int& position) {
    words.clear();
    std::string word;
    size_t stored = 0;
    bool quoted = false;
    bool wordEnded = true; // by a separator; the next word has no character yet
    // Characters beyond the limit are dropped, but the scan goes on, so that `position` still ends
    // up behind the line.
    const auto store = [&](char character) {
        wordEnded = false;
        if (stored < k_MaxLineLength) {
            word += character;
            ++stored;
        }
    };

    while (position < length) {
        const char character = text[position++];
        const char following = position < length ? text[position] : '\0';
        if (character == '\0' || character == '\n' || character == '\r')
            break;
        // Quotes only switch the mode and aren't stored, so n='' with a blank behind it yields no
        // word for the value.
        if (character == '\'') {
            quoted = !quoted;
        } else if (character == '/' && following == '/') {
            while (position < length && text[position] != '\0' && text[position] != '\n' && text[position] != '\r')
                ++position;
        } else if (character == '/' && following == '*') {
            const std::string_view rest(text + position + 1, length - position - 1);
            const size_t end = rest.find("*/");
            position = end == rest.npos ? length : position + 1 + static_cast<int>(end) + 2;
        } else if (AM_STD::isBlank(character) || character == '=') {
            if (stored == 0)
                continue;
            // In quotes '=' turns into a blank as well: 'a=b' is kept as "a b".
            if (quoted) {
                store(' ');
            } else if (!wordEnded) {
                words.push_back(std::move(word));
                word.clear();
                ++stored;
                wordEnded = true;
            }
        } else {
            store(character);
        }
    }
    // After a separator at the end this adds an empty word: "A b " counts three.
    if (stored > 0)
        words.push_back(std::move(word));
}

const char* AM_ScriptLine::getWord(int index) const {
    return index >= 0 && index < getNumWords() ? words[index].c_str() : "";
}

// The result may point into `words`, so it mustn't be used after the next `parse`.
const char* AM_ScriptLine::getValue(const AM_ScriptAttribute& attribute, int& count) {
    count = 0;
    std::fill(std::begin(integers), std::end(integers), 0);
    std::fill(std::begin(floats), std::end(floats), 0.0f);
    std::fill(std::begin(hexValues), std::end(hexValues), 0);
    // Names and values take turns behind the keyword, but for values that are empty. What is called "value" comes first
    // as a value itself.
    int index = 1;
    while (index < getNumWords() && words[index] != attribute.name)
        index += 2;
    // An empty value shifts the pairs: P a='' b='2' becomes P, a, b, 2. The loop looks at 1 and 3
    // and misses b at 2; this search finds it.
    if (index >= getNumWords())
        index = static_cast<int>(std::find(words.begin(), words.end(), attribute.name) - words.begin());
    if (index == getNumWords())
        return nullptr;
    const char* value = getWord(index + 1);
    if (attribute.kind == AM_ScriptAttribute::Text) {
        count = 1;
        return value;
    }
    for (const std::string& number : AM_STD::stdString_split(value, ' ', 0, true)) {
        if (count == maxNumbers)
            break;
        switch (attribute.kind) {
        case AM_ScriptAttribute::Integer:
            AM_STD::SScanf(number.c_str(), "%d", &integers[count]);
            break;
        case AM_ScriptAttribute::Unsigned:
            AM_STD::SScanf(number.c_str(), "%u", &integers[count]);
            break;
        case AM_ScriptAttribute::Float:
            AM_STD::SScanf(number.c_str(), "%f", &floats[count]);
            break;
        default:
            AM_STD::SScanf(number.c_str(), "%x", &hexValues[count]);
        }
        // A piece that is no number counts too: "7 x 9" gives a count of 3 and the numbers 7, 0,
        // 9.
        ++count;
    }
    return value;
}
