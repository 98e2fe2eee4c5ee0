/*
 * Drives a text field through key presses and inserts and checks the resulting text, caret and
 * selection. Tables feed each row to a fresh field; show() folds its state into one string, so a
 * single comparison covers all three. The clipboard is left to the caller: keyDown only returns a
 * request, and pasted text comes in through insert. For wrapped lines, layout runs before the up
 * and down keys, as keyDown is given neither a width nor a measure.
 */
#include "editor/core/TextField.h"

#include <boost/test/unit_test.hpp>

using namespace platform;

BOOST_AUTO_TEST_SUITE(text_field)

static float countLetters(std::string_view text) {
    // One unit per byte, so the width of 8 used below means eight bytes to a line.
    return static_cast<float>(text.size());
}

static KeyPress typed(const char* text) {
    return {0, 0, text};
}
static KeyPress key(int code, int modifiers = 0) {
    return {code, modifiers, ""};
}

/// The text with the caret as '|' and the other end of the selection as '^'.
static std::string show(const TextField& field) {
    std::string text = field.getText();
    const size_t other = field.getCaret() == field.selectionStart() ? field.selectionEnd() : field.selectionStart();
    if (other == field.getCaret())
        return text.insert(other, "|");
    const bool caretFirst = field.getCaret() < other;
    // The larger offset goes in first; inserting at the smaller one would shift it by a byte.
    text.insert(std::max(field.getCaret(), other), caretFirst ? "^" : "|");
    return text.insert(std::min(field.getCaret(), other), caretFirst ? "|" : "^");
}

BOOST_AUTO_TEST_CASE(keys) {
    const struct {
        const char* text;
        std::vector<KeyPress> keys;
        const char* expected;
    } rows[] = {
        {"Pad", {typed(" "), typed("1")}, "Pad 1|"},
        {"Pad", {key(KeyHome), typed("é"), key(KeyBack)}, "|Pad"},
        {"éa", {key(KeyLeft), key(KeyLeft), key(KeyDelete)}, "|a"},
        {"one two", {key(KeyLeft, ModifierControl), key(KeyRight, ModifierShift)}, "one ^t|wo"},
        {"one two", {key(KeyHome, ModifierShift), typed("x")}, "x|"},
        {"one two", {key(KeyBack, ModifierControl)}, "one |"},
        {"one two", {key('A', ModifierControl), key(KeyLeft)}, "|one two"},
        {"one two", {key('A', ModifierControl), key(KeyRight)}, "one two|"},
        {"one", {key(KeyReturn)}, "one|"},
        {"12345678", {typed("é"), typed("9")}, "123456789|"}, // room for one byte
    };
    for (const auto& row : rows) {
        // The caret starts at the end of the text. The limit of 9 counts bytes: after "12345678"
        // the two bytes of "é" don't fit and are dropped whole, while "9" still does.
        TextField field(row.text, 9, false);
        for (const KeyPress& press : row.keys)
            field.keyDown(press);
        BOOST_CHECK_EQUAL(show(field), row.expected);
    }
}

BOOST_AUTO_TEST_CASE(clipboard) {
    TextField field("one two", 100, false);
    BOOST_CHECK(field.keyDown(key('C', ModifierControl)) == TextField::Request::None); // nothing is selected
    field.keyDown(key('A', ModifierControl));
    BOOST_CHECK(field.keyDown(key('C', ModifierControl)) == TextField::Request::Copy);
    // Cut is only a request as well: the text is still there and selected afterwards, until the
    // insert below replaces it.
    BOOST_CHECK(field.keyDown(key('X', ModifierControl)) == TextField::Request::Cut);
    BOOST_CHECK_EQUAL(field.getSelectedText(), "one two");
    BOOST_CHECK(field.keyDown(key('V', ModifierControl)) == TextField::Request::Paste);
    // "\r\n", "\n\r" and a lone "\r" each count as one break, which a single line turns into a
    // space; the control character is dropped.
    field.insert("a\r\nb\n\rc\rd\1");
    BOOST_CHECK_EQUAL(field.getText(), "a b c d");

    TextField lines("", 100, true);
    lines.insert("a\r\nb\n\rc\rd\n\ne");
    BOOST_CHECK_EQUAL(lines.getText(), "a\nb\nc\nd\n\ne");
}

BOOST_AUTO_TEST_CASE(wrapped_lines) {
    const struct {
        const char* text;
        std::vector<std::string> lines;
    } rows[] = {
        {"", {""}},
        {"one two three", {"one two ", "three"}},
        {"one\n\ntwo\n", {"one", "", "two", ""}},
        {"0123456789ab cd", {"01234567", "89ab cd"}},
        {"one two\nthree four", {"one two", "three ", "four"}},
    };
    for (const auto& row : rows) {
        TextField field(row.text, 100, true);
        std::vector<std::string> lines;
        // Offsets are half open and leave out the line break, but keep the space at which a line
        // wraps: "one two " is 0 to 8.
        for (const auto& [start, end] : field.layout(8, countLetters))
            lines.push_back(field.getText().substr(start, end - start));
        BOOST_CHECK_EQUAL_COLLECTIONS(lines.begin(), lines.end(), row.lines.begin(), row.lines.end());
    }

    TextField field("one two three", 100, true);
    field.layout(8, countLetters);
    // The second line starts at 8 and 2.2 is nearest to its column 2, hence 10.
    BOOST_CHECK_EQUAL(field.getPositionAt(1, 2.2f, countLetters), 10);
    field.setCaret(10, false);
    field.keyDown(key(KeyUp));
    BOOST_CHECK_EQUAL(show(field), "on|e two three");
    field.keyDown(key(KeyEnd));
    // The end of the first line lies beyond the five letters of "three", so the caret stops at the
    // end of the text.
    field.keyDown(key(KeyDown));
    BOOST_CHECK_EQUAL(show(field), "one two three|");
}

BOOST_AUTO_TEST_SUITE_END()
