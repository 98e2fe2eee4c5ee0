/*
 * Checks the UTF-16 string class: conversion from and to 8-bit text, copying, comparing, joining
 * and file extensions. Misuse is expected to throw a message as const char*, which CHECK_ASSERTION
 * compares by its quoted end. A cleared string is a state of its own, different from an empty one,
 * and many methods refuse it until text is appended to it.
 */
#include "foundation/WideString.h"

#include "foundation/Format.h"

#include <boost/test/unit_test.hpp>

#include <string>

BOOST_AUTO_TEST_SUITE(wide_string)

namespace {

// Only the end is compared, so whatever the message has in front of the quoted condition may
// change freely.
bool says(const char* message, const std::string& text) {
    return std::string(message).ends_with("\"" + text + "\"");
}

#define CHECK_ASSERTION(expression, text)                                                                              \
    BOOST_CHECK_EXCEPTION(expression, const char*, [](const char* message) { return says(message, text); })

} // namespace

BOOST_AUTO_TEST_CASE(eight_bit_texts_come_back_unchanged) {
    // After the first two, none of these is valid UTF-8: stray bytes, an encoded surrogate, an
    // overlong form and a character cut short. They must survive the way through UTF-16 all the
    // same.
    const std::string texts[] = {"Gerät",        "\U0001F3B9 piano", "old Ger\xE4t", "\xFF\xC3",
                                 "\xED\xA0\x80", "\xC0\xAF",         "\xF0\x9F"};
    for (const std::string& text : texts)
        BOOST_CHECK_EQUAL(AM_String(text).toUtf8(), text);
    BOOST_CHECK_EQUAL(AM_String("Gerät").length(), 5);
    // Lengths count UTF-16 units, so a character beyond U+FFFF counts as two.
    BOOST_CHECK_EQUAL(AM_String("\U0001F3B9").length(), 2);
    BOOST_CHECK_EQUAL(AM_String(u"a\xD83Cz").toUtf8(), "a\uFFFDz"); // half a character
}

BOOST_AUTO_TEST_CASE(copy_to_buffer) {
    // The result is the number of bytes with the terminator, or 0 if that exceeds the maximum.
    // "0123ä" has six bytes and needs 7, so a maximum of 6 copies it whole and still returns 0. A
    // maximum of 0 asks for the size.
    const struct {
        int maximum, start, result;
        const char* expected;
    } rows[] = {{5, 0, 0, "0123"}, {6, 0, 0, "0123ä"}, {7, 0, 7, "0123ä"},
                {3, 4, 3, "ä"},    {0, 0, 7, ""},      {5, 5, 1, ""}};
    const AM_String text("0123ä");
    for (const auto& row : rows) {
        char target[8] = "xxxxxxx";
        BOOST_CHECK_EQUAL(text.copyToBuffer(target, row.maximum, row.start), row.result);
        BOOST_CHECK_EQUAL(target, row.expected);
        // A terminator is also written at the maximum itself, so the target needs one byte more
        // than that.
        BOOST_CHECK_EQUAL(target[row.maximum], 0);
    }
    char target[8];
    CHECK_ASSERTION(text.copyToBuffer(target, 7, 6), "length() >= StartCharacter");
}

BOOST_AUTO_TEST_CASE(a_string_without_text) {
    AM_String text("abc");
    text.clear();
    BOOST_CHECK(text.isEmpty());
    BOOST_CHECK_EQUAL(text.byteSize(), 0);
    BOOST_CHECK(text != AM_String());
    BOOST_CHECK_EQUAL(text.findLastFrom(u'a', 0), -1);
    CHECK_ASSERTION(text.length(), "string not valid");
    CHECK_ASSERTION(text.appendChar(u'a'), "string not valid");
    CHECK_ASSERTION(text.endsWith(AM_String()), "string not valid");
    CHECK_ASSERTION(AM_STD::formatText("%S", text), "string not valid");
    CHECK_ASSERTION(AM_String().append(text), "parameter error");
    CHECK_ASSERTION(AM_String(static_cast<const char16_t*>(nullptr)), "parameter error");
    CHECK_ASSERTION(AM_String("abc")[3], "illegal Position");
    BOOST_CHECK(AM_String(static_cast<const char*>(nullptr)) == AM_String());

    BOOST_CHECK(text.appendChars(u"abc", 2) == text.chars()); // makes it valid again
    BOOST_CHECK_EQUAL(text.toUtf8(), "ab");
}

BOOST_AUTO_TEST_CASE(comparing_and_joining) {
    BOOST_CHECK(AM_String("GERÄT.Wav").equalsIgnoreCase(AM_String("gerät.wAV")));
    BOOST_CHECK(AM_String("x.WAV").endsWith(AM_String(".wav")));
    BOOST_CHECK(!AM_String("wav").endsWith(AM_String(".wav")));
    AM_String text("ab");
    text.append(text);
    // The count is cut to what is there, so 99 adds just "23".
    text.appendPart(AM_String("0123"), 2, 99);
    text.appendCString("ä");
    BOOST_CHECK(text == AM_String(u"abab23ä"));
    BOOST_CHECK_EQUAL(text.findLast(u'a'), 2);
    BOOST_CHECK_EQUAL(text.findLastFrom(u'a', 1), 0);
    BOOST_CHECK_EQUAL(text.findLastFrom(u'ä', 99), 6);
}

BOOST_AUTO_TEST_CASE(extensions) {
    // The last dot divides the name. A leading dot still gives an extension but no name without
    // it. Where the answer is no, the target must keep its "old" text.
    const struct {
        const char* name;
        const char* without; // null: no
        const char* extension;
    } rows[] = {{"a.b.c", "a.b", "c"},
                {".wav", nullptr, "wav"},
                {"x.", "x", ""},
                {".", nullptr, nullptr},
                {"none", nullptr, nullptr}};
    for (const auto& row : rows) {
        AM_String name(row.name), target("old");
        BOOST_CHECK_EQUAL(name.getWithoutExtension(target), row.without != nullptr);
        BOOST_CHECK_EQUAL(target.toUtf8(), row.without ? row.without : "old");
        target = AM_String("old");
        BOOST_CHECK_EQUAL(name.getExtension(target), row.extension != nullptr);
        BOOST_CHECK_EQUAL(target.toUtf8(), row.extension ? row.extension : "old");
        BOOST_CHECK_EQUAL(name.removeExtension(), row.without != nullptr);
        BOOST_CHECK_EQUAL(name.toUtf8(), row.without ? row.without : row.name);
    }
}

BOOST_AUTO_TEST_SUITE_END()
