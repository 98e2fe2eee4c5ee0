#pragma once

#include "foundation/Text.h"

#include <string_view>

/// Words begin with a letter, "$" or "_"; digits can follow.
constexpr bool isWordStart(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '$' || c == '_';
}
constexpr bool isWordCharacter(char c) {
    return isWordStart(c) || AM_STD::isDigit(c);
}

/// The text of a section, read from left to right with its lines counted.
struct ScriptText {
    std::string_view text;
    int position = 0;
    int line = 0;

    /// A zero ends the text too.
    bool atEnd() const { return peek() == '\0'; }
    char peek(int offset = 0) const {
        const size_t index = static_cast<size_t>(position) + static_cast<size_t>(offset);
        return index < text.size() ? text[index] : '\0';
    }

    bool atLineEnd() const { return peek() == '\n' || peek() == '\r'; }
    /// CR LF and LF CR count as one.
    void skipLineEnd() {
        const char first = peek();
        ++position;
        if (atLineEnd() && peek() != first)
            ++position;
        ++line;
    }

    void skipBlanks() {
        while (AM_STD::isBlank(peek()))
            ++position;
    }

    /// Passes over a comment that begins here; false if none does. One of the kind "//" ends before the end of its
    /// line.
    bool skipComment() {
        if (peek() != '/' || (peek(1) != '/' && peek(1) != '*'))
            return false;
        const bool isBlock = peek(1) == '*';
        position += 2;
        while (!atEnd()) {
            if (isBlock && peek() == '*' && peek(1) == '/') {
                position += 2;
                break;
            }
            if (!atLineEnd())
                ++position;
            else if (isBlock)
                skipLineEnd();
            else
                break;
        }
        return true;
    }

    void skipSpace() {
        for (;;) {
            skipBlanks();
            if (atLineEnd())
                skipLineEnd();
            else if (!skipComment())
                return;
        }
    }

    /// Passes over the rest of the section: up to the '>' of the first "?>" that is not in a comment.
    void skipSection() {
        while (!atEnd() && (peek() != '?' || peek(1) != '>')) {
            if (atLineEnd())
                skipLineEnd();
            else if (!skipComment())
                ++position;
        }
        position += !atEnd();
    }
};
