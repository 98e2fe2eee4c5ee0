/*
 * Pins down how numbers and texts are formatted into strings and fixed buffers, and how they are
 * scanned back. Tables of inputs run through one call each, with the exact result beside them. For
 * buffers the tests check the returned length and the content, for scans the field count and which
 * targets stay untouched. Missing arguments must throw, while null pointers and unsupported fields
 * end in a log message.
 */
#include "foundation/Format.h"

#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <cfloat>
#include <climits>
#include <cmath>

BOOST_AUTO_TEST_SUITE(format)

BOOST_AUTO_TEST_CASE(real_numbers) {
    // Without a precision, "%f" gives two decimals. 0.125 and 0.375 are exact in binary and so are
    // true ties: 12.5 hundredths become 12, and 37.5 become 38. Rounding can carry into the whole
    // part, as with 9.996, and also beyond the range of an int, as with 2147483647.95.
    const struct {
        const char* format;
        double value;
        const char* expected;
    } rows[] = {
        {"%.0f", 2.7, "2"}, // cut, not rounded
        {"%.0f", -0.7, "-0"},
        {"%.2f", 0.125, "0.12"}, // ties go to the even digit
        {"%.2f", 0.375, "0.38"},
        {"%.2f", 0.999, "1.00"},
        {"%.2f", 9.996, "10.00"},
        {"%f", -0.0, "0.00"},
        {"%.9f", 1.0 / 3, "0.333333333"},
        {"%.20f", 0.5, "0.50000000000000000000"},
        {"%.1f", 2147483647.95, "2147483648.0"},
        {"%.1f", 4294967296.25, "4294967296.2"},
        {"%.0f", 4294967296.75, "4294967296"},
        {"%f", 1e20, "100000000000000000000.00"},
        {"%f", NAN, "NaN"},
        {"%f", -INFINITY, "-inf"},
    };
    for (const auto& row : rows)
        BOOST_CHECK_EQUAL(AM_STD::formatText(row.format, row.value), row.expected);
    // The largest double has 309 digits before the point; the point and two decimals add 3.
    BOOST_CHECK_EQUAL(AM_STD::formatText("%f", DBL_MAX).size(), 309u + 3);
    // The precision is capped, so "0." is followed by maxPrecision digits and not by a million.
    BOOST_CHECK_EQUAL(AM_STD::formatText("%.1000000f", 0.5).size(), 2u + AM_STD::maxPrecision);
}

BOOST_AUTO_TEST_CASE(other_specifiers) {
    // INT_MIN has no positive counterpart in an int, so its digits can't be had by simply negating
    // it.
    BOOST_CHECK_EQUAL(AM_STD::formatText("%d %u", INT_MIN, -1), "-2147483648 4294967295");
    // An unknown specifier prints its own letter and needs no argument.
    BOOST_CHECK_EQUAL(AM_STD::formatText("%z"), "z");
    BOOST_CHECK_EQUAL(AM_STD::formatText("%.3d|%d", 5), "d|5"); // no precision for integers: takes no argument
    // The octave is the key divided by 12: 60 gives 5 with remainder 0, a C5, and 11 gives 0 with
    // remainder 11, a B0.
    BOOST_CHECK_EQUAL(AM_STD::formatText("%M %m %M", 60, 61, 11), "C5 C#5 B0");
    BOOST_CHECK_EQUAL(AM_STD::formatText("%d %f %s", 2.9, 2, 5), "2 2.00 NULL"); // types that don't match
    BOOST_CHECK_THROW(AM_STD::formatText("%s"), const char*);
}

BOOST_AUTO_TEST_CASE(targets_are_never_overrun) {
    // Room for seven characters and the terminator. The returned length does not count the
    // terminator.
    char target[8] = "1234567";
    BOOST_CHECK_EQUAL(AM_STD::sprintv(target, "%s", std::string(100000, 'x')), 7);
    BOOST_CHECK_EQUAL(target, "xxxxxxx");
    BOOST_CHECK_EQUAL(AM_STD::sprintv({target, 4}, "%d", 123456), 3);
    BOOST_CHECK_EQUAL(target, "123");
    // The é takes two bytes in UTF-8. After six characters just one byte is free before the
    // terminator, so it is dropped whole; after five it fits exactly.
    BOOST_CHECK_EQUAL(AM_STD::sprintv(target, "123456é"), 6); // no half characters
    BOOST_CHECK_EQUAL(AM_STD::sprintv(target, "12345é"), 7);
    // With a size of 0 not even a terminator is written, so the earlier text stays.
    BOOST_CHECK_EQUAL(AM_STD::sprintv({target, 0}, "abc"), 0);
    BOOST_CHECK_EQUAL(target, "12345é");

    CapturedLog log;
    BOOST_CHECK_EQUAL(AM_STD::sprintv(nullptr, "abc"), 0);
    BOOST_CHECK_EQUAL(AM_STD::sprintv(target, nullptr), 0);
    BOOST_CHECK_EQUAL(log.take(), "AM_STD::sprintv target NULL\nAM_STD::sprintv format NULL\n");
}

BOOST_AUTO_TEST_CASE(scanned_numbers) {
    // Numbers too large wrap to 32 bits: 99999999999 less 23 times 4294967296 is 1215752191, and
    // of the long hex number the last eight digits remain. A comma serves as a decimal point, and
    // exponents are not read, so "1e5" gives 1. A minus sign is no part of a "%u" field, which
    // then stores nothing but still counts.
    const struct {
        const char* text;
        const char* format;
        int fields;
        int integer;
        float real;
    } rows[] = {
        // The targets start at -5.
        {"#page12", "#page%d", 1, 12, -5},
        {"abc", "%d", 1, -5, -5}, // counts, and leaves the target alone
        {"", "%d", 0, -5, -5},
        {"-17", "%d", 1, -17, -5},
        {"-17", "%u", 1, -5, -5},
        {"fF", "%X", 1, 255, -5},
        {"123456789abcdef0", "%x", 1, static_cast<int>(0x9abcdef0), -5},
        {"99999999999", "%d", 1, 1215752191, -5},
        {"7:1,5", "%d:%f", 2, 7, 1.5f},
        {" \t 7 -.25", " %d %f", 2, 7, -0.25f},
        {"7 1e5", "%d %f", 2, 7, 1},
        {"7", "%d %f", 1, 7, -5},
        {"Z", "%c", 1, 'Z', -5},
    };
    for (const auto& row : rows) {
        int integer = -5;
        float real = -5;
        // Both targets are passed for every row. Where the format has a single field the second
        // one is surplus and must keep its -5.
        const int fields = AM_STD::SScanf(row.text, row.format, &integer, &real);
        BOOST_TEST_CONTEXT(row.text << " as " << row.format) {
            BOOST_CHECK_EQUAL(fields, row.fields);
            BOOST_CHECK_EQUAL(integer, row.integer);
            BOOST_CHECK_EQUAL(real, row.real);
        }
    }
    // Endless decimals are no reason to lose the number.
    float real = 0;
    // The result is the number of characters read: "0." and a thousand digits make 1002.
    BOOST_CHECK_EQUAL(AM_STD::scanFloat(("0." + std::string(1000, '3')).c_str(), &real), 1002);
    BOOST_CHECK_CLOSE(real, 1.0f / 3, 0.0001f);
    BOOST_CHECK_EQUAL(AM_STD::scanFloat("1.000", &real), 5);
    BOOST_CHECK_EQUAL(real, 1);
    BOOST_CHECK_EQUAL(AM_STD::SScanf("abc", "%f", &real), 1); // unlike "%d", "%f" always stores
    BOOST_CHECK_EQUAL(real, 0);
}

BOOST_AUTO_TEST_CASE(scanned_texts) {
    char name[8];
    std::string rest;
    int number = 0;
    BOOST_CHECK_EQUAL(AM_STD::SScanf("THEME name='dark'", "THEME name='%s'", name), 1);
    BOOST_CHECK_EQUAL(name, "dark");
    // The name keeps seven characters and a terminator, but the scan still runs on to the quote.
    // Otherwise the next field would begin inside the long name.
    BOOST_CHECK_EQUAL(AM_STD::SScanf("12:a very long name\"value\" ", "%d:%s\"%s\" ", &number, name, &rest), 3);
    BOOST_CHECK_EQUAL(name, "a very ");
    BOOST_CHECK_EQUAL(rest, "value");
    // A target of size 1 has room for the terminator alone, yet its field counts.
    BOOST_CHECK_EQUAL(AM_STD::SScanf("b,c", "%s,%s", &rest, AM_TextTarget(name, 1)), 2);
    BOOST_CHECK_EQUAL(rest, "b");
    BOOST_CHECK_EQUAL(name, "");
    BOOST_CHECK_EQUAL(AM_STD::SScanf("5", "%d%d", nullptr, &number), 1); // a skipped field reads nothing
    BOOST_CHECK_EQUAL(number, 5);
    BOOST_CHECK_THROW(AM_STD::SScanf("1 2", "%d %d", &number), const char*);

    CapturedLog log;
    // The unsupported field skips its text up to the comma and is not counted, so the result is 1.
    BOOST_CHECK_EQUAL(AM_STD::SScanf("skipped,5", "%S,%d", &rest, &number), 1);
    BOOST_CHECK_EQUAL(number, 5);
    BOOST_CHECK_EQUAL(log.take(), "percent-S not supported in SScanf!\n");
}

BOOST_AUTO_TEST_SUITE_END()
