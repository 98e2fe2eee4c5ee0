#pragma once

#include "platform/Input.h"

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

/// A text with a caret and a selection, changed by keys. It knows widths only through the function it is given.
class TextField {
public:
    using Measure = std::function<float(std::string_view)>;

    TextField(std::string text, size_t maxLength, bool severalLines);

    /// What a key asks of the clipboard. After a cut the selection is still to be removed.
    enum class Request { None, Copy, Cut, Paste };
    Request keyDown(const platform::KeyPress& press);
    void insert(std::string_view text); // in place of the selection, as much as fits

    const std::string& getText() const { return text; }
    std::string getSelectedText() const { return text.substr(selectionStart(), selectionEnd() - selectionStart()); }
    size_t selectionStart() const { return std::min(caret, anchor); }
    size_t selectionEnd() const { return std::max(caret, anchor); }
    size_t getCaret() const { return caret; }
    void setCaret(size_t position, bool keepAnchor);
    void selectAll();
    void selectWord(size_t position);

    /// One line of what is seen: bytes from `start` up to `end`. Several lines are wrapped at blanks.
    struct Line {
        size_t start, end;
    };
    const std::vector<Line>& layout(float width, const Measure& measure);
    size_t getLineOf(size_t position) const;
    size_t getPositionAt(size_t line, float x, const Measure& measure) const;

private:
    size_t next(size_t position) const;
    size_t previous(size_t position) const;
    size_t nextWord(size_t position) const;
    size_t previousWord(size_t position) const;
    size_t getLineEnd(size_t line) const;
    size_t moveByLines(int count) const;

    std::string text;
    const size_t maxLength;
    const bool severalLines;
    size_t caret, anchor;
    std::vector<Line> lines;
};
