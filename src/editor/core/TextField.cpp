/*
 * Edits one text in memory: keys move a caret or change the text, and what lies between caret and
 * anchor is the selection, empty when the two are equal. Text that is typed or given at the start
 * goes in through insert, which cleans it, cuts it to the byte limit and puts it in place of the
 * selection. Positions are byte offsets on character borders. The lines are those of the last
 * layout, so after a change layout has to run again before lines are asked for or the caret moves
 * by them.
 */
#include "editor/core/TextField.h"

#include "foundation/Unicode.h"

#include <algorithm>

// The first text gets the same cleaning and limit as a typed one, and the caret ends up behind it.
// Until the first layout the whole text counts as one line.
TextField::TextField(std::string newText, size_t maxLength, bool severalLines)
    : maxLength(maxLength), severalLines(severalLines), caret(0), anchor(0) {
    insert(newText);
    lines = {{0, text.size()}};
}

size_t TextField::next(size_t position) const {
    if (position < text.size())
        ++position;
    while (position < text.size() && AM_STD::isInsideCharacter(text[position]))
        ++position;
    return position;
}

size_t TextField::previous(size_t position) const {
    if (position > 0)
        --position;
    while (position > 0 && AM_STD::isInsideCharacter(text[position]))
        --position;
    return position;
}

static bool isBetweenWords(char c) {
    return c == ' ' || c == '\t' || c == '\n';
}

// From 0 in "ab cd" it passes the word to 2, then the blank to 3, where the next word starts.
// previousWord skips blanks first, so from 3 it gets to 0.
size_t TextField::nextWord(size_t position) const {
    while (position < text.size() && !isBetweenWords(text[position]))
        ++position;
    while (position < text.size() && isBetweenWords(text[position]))
        ++position;
    return position;
}

size_t TextField::previousWord(size_t position) const {
    while (position > 0 && isBetweenWords(text[position - 1]))
        --position;
    while (position > 0 && !isBetweenWords(text[position - 1]))
        --position;
    return position;
}

void TextField::setCaret(size_t position, bool keepAnchor) {
    caret = std::min(position, text.size());
    if (!keepAnchor)
        anchor = caret;
}

void TextField::selectAll() {
    anchor = 0;
    caret = text.size();
}

// Grows both ways from the position: 4 in "ab cd" selects 3 to 5. On the blank at 2 only the left
// side grows, which selects "ab".
void TextField::selectWord(size_t position) {
    position = std::min(position, text.size());
    anchor = caret = position;
    while (anchor > 0 && !isBetweenWords(text[anchor - 1]))
        --anchor;
    while (caret < text.size() && !isBetweenWords(text[caret]))
        ++caret;
}

// With nothing to add it just removes the selection. The cleaned copy is finished before the text
// changes, so `added` may be a view into the text itself.
void TextField::insert(std::string_view added) {
    std::string clean;
    for (size_t i = 0; i < added.size(); i++) {
        char c = added[i];
        if (c == '\r' || c == '\n') {
            // CR LF and LF CR are one line end.
            if (i + 1 < added.size() && (added[i + 1] == '\r' || added[i + 1] == '\n') && added[i + 1] != c)
                ++i;
            c = severalLines ? '\n' : ' ';
        } else if (static_cast<unsigned char>(c) < ' ' && c != '\t') {
            // Without the cast, bytes from 0x80 up would be negative where char is signed, and
            // would be dropped as well.
            continue;
        }
        clean += c;
    }
    const size_t start = selectionStart(), selected = selectionEnd() - start;
    // The selection makes room, too: with a limit of 10, a text of 8 and 3 selected, 5 bytes fit.
    // The inner minimum keeps the unsigned difference from wrapping around.
    const size_t room = maxLength - std::min(maxLength, text.size() - selected);
    clean.resize(AM_STD::wholeCharacters(clean, std::min(clean.size(), room)));
    text.replace(start, selected, clean);
    setCaret(start + clean.size(), false);
}

/// Where the caret still stands on that line: behind the blank it would be on the next one.
size_t TextField::getLineEnd(size_t line) const {
    const size_t end = lines[line].end;
    return line + 1 < lines.size() && lines[line + 1].start == end ? previous(end) : end;
}

// Keeps the column by counting characters, not widths: from the fifth character of a line it stops
// at the end of one that has three. Above the first line is the start of the text, below the last
// its end.
size_t TextField::moveByLines(int count) const {
    const int line = static_cast<int>(getLineOf(caret)) + count;
    if (line < 0)
        return 0;
    if (line >= static_cast<int>(lines.size()))
        return text.size();
    const Line& from = lines[getLineOf(caret)];
    const Line& to = lines[line];
    size_t position = to.start;
    for (size_t i = from.start; i < caret && position < to.end; i = next(i))
        position = next(position);
    return position;
}

TextField::Request TextField::keyDown(const platform::KeyPress& press) {
    const bool shift = press.modifiers & platform::ModifierShift;
    const bool control = press.modifiers & platform::ModifierControl;
    const bool hasSelection = caret != anchor;
    // Without a selection it first selects up to `to`, so that insert has something to remove. At
    // either end of the text that selection is empty and nothing happens.
    const auto erase = [&](size_t to) {
        if (!hasSelection)
            setCaret(to, true);
        insert({});
    };

    switch (press.key) {
    case platform::KeyLeft:
        setCaret(control ? previousWord(caret) : hasSelection && !shift ? selectionStart() : previous(caret), shift);
        return Request::None;
    case platform::KeyRight:
        setCaret(control ? nextWord(caret) : hasSelection && !shift ? selectionEnd() : next(caret), shift);
        return Request::None;
    case platform::KeyUp:
        setCaret(moveByLines(-1), shift);
        return Request::None;
    case platform::KeyDown:
        setCaret(moveByLines(1), shift);
        return Request::None;
    case platform::KeyHome:
        setCaret(control ? 0 : lines[getLineOf(caret)].start, shift);
        return Request::None;
    case platform::KeyEnd:
        setCaret(control ? text.size() : getLineEnd(getLineOf(caret)), shift);
        return Request::None;
    case platform::KeyBack:
        erase(control ? previousWord(caret) : previous(caret));
        return Request::None;
    case platform::KeyDelete:
        if (shift)
            return hasSelection ? Request::Cut : Request::None;
        erase(control ? nextWord(caret) : next(caret));
        return Request::None;
    case platform::KeyInsert:
        return control && hasSelection ? Request::Copy : shift ? Request::Paste : Request::None;
    case platform::KeyReturn:
        if (severalLines)
            insert("\n");
        return Request::None;
    }
    // With Control held no text is typed: other keys than these four letters end here without
    // effect.
    if (control) {
        if (press.key == 'A')
            selectAll();
        if (press.key == 'V')
            return Request::Paste;
        if (press.key == 'X' && hasSelection)
            return Request::Cut;
        return press.key == 'C' && hasSelection ? Request::Copy : Request::None;
    }
    if (!(press.modifiers & platform::ModifierAlt) && !press.text.empty())
        insert(press.text);
    return Request::None;
}

const std::vector<TextField::Line>& TextField::layout(float width, const Measure& measure) {
    lines.clear();
    if (!severalLines) {
        lines.push_back({0, text.size()});
        return lines;
    }
    size_t start = 0, lastBreak = 0; // where the line can end: behind a blank
    for (size_t i = 0; i <= text.size(); i = next(i)) {
        const bool isEnd = i == text.size();
        if (!isEnd && text[i] != '\n' && text[i] != ' ')
            continue;
        while (measure(std::string_view(text).substr(start, i - start)) > width && i > start) {
            size_t end = lastBreak;
            if (end <= start) { // one long word
                end = next(start);
                while (end < i && measure(std::string_view(text).substr(start, next(end) - start)) <= width)
                    end = next(end);
                // A single character that is wider than the line stays whole, or this loop would
                // never end.
                if (end >= i)
                    break;
            }
            lines.push_back({start, end});
            start = end;
        }
        lastBreak = i + 1;
        if (isEnd || text[i] == '\n') {
            lines.push_back({start, i});
            start = i + 1;
        }
        // At the end of the text next stays where it is, so the loop condition alone would never
        // stop.
        if (isEnd)
            break;
    }
    return lines;
}

size_t TextField::getLineOf(size_t position) const {
    size_t line = 0;
    while (line + 1 < lines.size() && lines[line + 1].start <= position)
        ++line;
    return line;
}

size_t TextField::getPositionAt(size_t line, float x, const Measure& measure) const {
    const Line& range = lines[std::min(line, lines.size() - 1)];
    size_t position = range.start;
    float left = 0;
    while (position < range.end) {
        const size_t after = next(position);
        // Measures from the start of the line each time, as widths of single characters needn't
        // add up. The nearer side of a character wins: if it reaches from 10 to 20, an x of 14 is
        // before it, 16 behind it.
        const float right = measure(std::string_view(text).substr(range.start, after - range.start));
        if (x < (left + right) * 0.5f)
            break;
        position = after;
        left = right;
    }
    return position;
}
