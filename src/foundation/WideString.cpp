/*
 * Keeps a 16-bit text in an optional, where an absent text differs from an empty one. Assigning
 * and appending go through change, which drops the text when memory runs out, so the caller
 * notices the failure by the string no longer being valid. 8-bit texts pass through toWide on the
 * way in and fromWide on the way out.
 */
#include "foundation/WideString.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "platform/System.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <string_view>

namespace {

using Text = std::optional<std::u16string>;

const std::u16string& valid(const Text& text) {
    AM_ASSERT_TEXT(text.has_value(), "string not valid");
    return *text;
}

/// A text that can't grow for lack of memory is lost.
template <class Change> void change(Text& text, Change&& change) {
    try {
        // An absent text becomes an empty one first, so appending to a cleared string makes it
        // valid again, even when nothing is added.
        change(text ? *text : text.emplace());
    } catch (const std::bad_alloc&) {
        text.reset();
    }
}

bool sameLetters(std::u16string_view a, std::u16string_view b) {
    // Units are folded and compared one for one, so texts of different length never match.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char16_t x, char16_t y) { return x == y || platform::foldCase(x) == platform::foldCase(y); });
}

} // namespace

AM_String::AM_String() : text(std::in_place) {}

AM_String::AM_String(const char* characters) {
    appendCString(characters ? characters : "");
}

AM_String::AM_String(const char16_t* characters) {
    assign(characters);
}

AM_String::AM_String(const std::string& characters) {
    // The conversion runs inside the change, so that its own lack of memory is caught too.
    change(text, [&](std::u16string& own) { own = AM_STD::toWide(characters); });
}

AM_String& AM_String::operator=(const AM_String& other) {
    if (other.text)
        change(text, [&](std::u16string& own) { own = *other.text; });
    else
        text.reset();
    return *this;
}

const char* AM_String::toString() const {
    constexpr int shown = 32;
    constexpr char prefix[] = "AM_String:";
    thread_local char description[sizeof(prefix) + shown];
    memcpy(description, prefix, sizeof(prefix));
    // Ten bytes of prefix and 33 for the text fill the buffer exactly: copyToBuffer writes one
    // byte more than its maximum, starting on the prefix's terminator.
    copyToBuffer(description + sizeof(prefix) - 1, shown, 0);
    return description;
}

void AM_String::clear() {
    text.reset();
}

const char16_t* AM_String::chars() const {
    return text ? text->c_str() : nullptr;
}

int AM_String::length() const {
    return static_cast<int>(valid(text).size());
}

int AM_String::byteSize() const {
    return text ? (length() + 1) * static_cast<int>(sizeof(char16_t)) : 0;
}

bool AM_String::isEmpty() const {
    return !text || text->empty();
}

const char16_t& AM_String::operator[](int position) const {
    AM_ASSERT_TEXT(position >= 0 && position < length(), "illegal Position");
    return (*text)[position];
}

char16_t& AM_String::operator[](int position) {
    return const_cast<char16_t&>(static_cast<const AM_String&>(*this)[position]);
}

int AM_String::copyToBuffer(char* target, int maximumBytes, int start) const {
    AM_ASSERT_TEXT(start >= 0 && start <= length(), "length() >= StartCharacter");
    const std::string converted = AM_STD::fromWide(std::u16string_view(*text).substr(start));
    const size_t maximum = std::max(maximumBytes, 0);
    const size_t needed = converted.size() + 1;
    const size_t count = AM_STD::wholeCharacters(converted, maximum);
    // One byte more than the maximum is cleared and at most the maximum copied, so the target ends
    // with a zero. Even a call with 0, which asks for the size, needs room for one byte.
    memset(target, 0, maximum + 1);
    memcpy(target, converted.c_str(), count);
    return needed <= maximum || maximum == 0 ? static_cast<int>(needed) : 0;
}

std::string AM_String::toUtf8() const {
    return text ? AM_STD::fromWide(*text) : std::string();
}

bool AM_String::operator==(const AM_String& other) const {
    // Two strings that aren't valid are equal, but neither equals an empty text.
    return text == other.text;
}

bool AM_String::equalsIgnoreCase(const AM_String& other) const {
    return text && other.text ? sameLetters(*text, *other.text) : text.has_value() == other.text.has_value();
}

bool AM_String::endsWith(const AM_String& other) const {
    const std::u16string_view own = valid(text);
    const std::u16string_view end = valid(other.text);
    // The sizes are compared first, as their unsigned difference would wrap for an ending longer
    // than the text. An empty ending fits any text.
    return end.size() <= own.size() && sameLetters(own.substr(own.size() - end.size()), end);
}

void AM_String::assign(const char16_t* characters) {
    const std::u16string copy = characters ? characters : u""; // may point into this very text
    text.reset();
    AM_ASSERT_TEXT(characters, "parameter error");
    change(text, [&](std::u16string& own) { own = copy; });
}

void AM_String::append(const char16_t* characters) {
    AM_ASSERT_TEXT(characters, "parameter error");
    change(text, [&](std::u16string& own) { own += characters; });
}

void AM_String::append(const AM_String& other) {
    append(other.chars());
}

const char16_t* AM_String::appendChars(const char16_t* characters, int count) {
    AM_ASSERT_TEXT(characters, "parameter error");
    // Stops at the terminator or at the count, whichever comes first; a count of 0 or less adds
    // nothing.
    int length = 0;
    while (length < count && characters[length])
        ++length;
    change(text, [&](std::u16string& own) { own.append(characters, length); });
    return chars();
}

void AM_String::appendPart(const AM_String& other, int start, int count) {
    AM_ASSERT_TEXT(other.text, "parameter error");
    // A start past the end is moved onto the terminator, where appendChars finds nothing to add.
    appendChars(other.chars() + std::clamp(start, 0, other.length()), count);
}

void AM_String::appendChar(char16_t unit) {
    // Checked here because change would quietly create a text.
    valid(text);
    change(text, [&](std::u16string& own) { own += unit; });
}

void AM_String::appendCString(const char* characters) {
    // A null isn't measured but passed on, to meet the assertion in appendMultiByte.
    appendMultiByte(characters, characters ? AM_STD::Strlen(characters) : 0);
}

const char16_t* AM_String::appendMultiByte(const char* characters, int count) {
    AM_ASSERT_TEXT(characters, "parameter error");
    // The text is converted up to its terminator and cut afterwards, so the count limits 16-bit
    // units, not bytes. The byte count from appendCString cuts nothing, as no unit comes from less
    // than one byte.
    change(text, [&](std::u16string& own) { own += AM_STD::toWide(characters).substr(0, std::max(count, 0)); });
    return chars();
}

int AM_String::findLast(char16_t unit) const {
    return findLastFrom(unit, length());
}

int AM_String::findLastFrom(char16_t unit, int start) const {
    // The cast turns npos into -1. A string that isn't valid gives -1 here, while findLast already
    // asserts in length().
    return text && start >= 0 ? static_cast<int>(text->rfind(unit, start)) : -1;
}

bool AM_String::removeExtension() {
    const int dot = findLast(u'.');
    // "a.b.wav" has its last dot at 3 and becomes "a.b"; ".wav" has it at 0 and stays whole.
    if (dot < 1)
        return false;
    text->resize(dot);
    return true;
}

bool AM_String::getWithoutExtension(AM_String& target) const {
    const int dot = findLast(u'.');
    if (dot < 1)
        return false;
    target.text = text->substr(0, dot);
    return true;
}

bool AM_String::getExtension(AM_String& target) const {
    const int dot = findLast(u'.');
    // A lone dot is refused, but "name." succeeds with an empty extension.
    if (dot < 0 || length() == 1)
        return false;
    target.text = text->substr(dot + 1);
    return true;
}
