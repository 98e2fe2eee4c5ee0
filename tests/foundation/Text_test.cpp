/*
 * Holds the text helpers against tables of input and expected result. The functions that change a
 * string in place get a fresh copy for each row. The line reader is the exception, since its rows
 * are successive calls on one reader and depend on their order.
 */
#include "foundation/Text.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(text)

BOOST_AUTO_TEST_CASE(unescape) {
    // Each line break becomes \r\n, whether it is written as \r, \n or a pair in either order. An
    // unknown escape keeps its backslash and loses its letter, while a backslash at the very end
    // stays.
    const char* const rows[][2] = {
        {R"(\"\'\\\t)", "\"'\\\t"}, {R"(a\qb)", R"(a\b)"},       {R"(x\r\ny\n\rz)", "x\r\ny\r\nz"},
        {R"(\n\n)", "\r\n\r\n"},    {R"(\r\n\r\n)", "\r\n\r\n"}, // an empty line stays one
        {R"(\n \r)", "\r\n \r\n"},  {R"(end\)", R"(end\)"},
    };
    for (const auto& [input, expected] : rows) {
        std::string text = input;
        AM_STD::unescape(text);
        BOOST_CHECK_EQUAL(text, expected);
    }
}

BOOST_AUTO_TEST_CASE(file_names) {
    BOOST_CHECK_EQUAL(AM_STD::getFileName("dir/name.ext"), "name.ext");
    BOOST_CHECK_EQUAL(AM_STD::getFileName("dir\\name.ext"), "name.ext");
    BOOST_CHECK_EQUAL(AM_STD::getFileName("dir/sub/"), "sub/");
    BOOST_CHECK_EQUAL(AM_STD::getFileName("/name"), "/name");
    BOOST_CHECK_EQUAL(AM_STD::getFileName(""), "");

    // One extension at most goes, and only with its dot and in the same case. An empty entry ends
    // the list: in "v2o,,fxp" the fxp is not reached.
    const char* const rows[][3] = {{"a.fxp", "v2o,fxp,fxb", "a"}, {"a.fxp.v2o", "v2o,fxp", "a.fxp"},
                                   {"a.FXP", "v2o,fxp", "a.FXP"}, {"afxp", "fxp", "afxp"},
                                   {".fxp", "fxp", ""},           {"xp", "fxp", "xp"},
                                   {"a.fxp", "v2o,,fxp", "a.fxp"}};
    for (const auto& [name, extensions, expected] : rows) {
        std::string text = name;
        AM_STD::removeExtension(text, extensions);
        BOOST_CHECK_EQUAL(text, expected);
    }

    std::string name = "a/b:c?";
    BOOST_CHECK_EQUAL(AM_STD::replaceChars(name, "?:/", '_'), 3);
    BOOST_CHECK_EQUAL(name, "a_b_c_");
}

BOOST_AUTO_TEST_CASE(shorten) {
    const std::string text = "0123456789ab";
    BOOST_CHECK_EQUAL(AM_STD::shortenString(text, 12), text);
    // The limit includes the dots: 5 + 3 + 2 = 10. At a limit of 5 the text is simply cut.
    BOOST_CHECK_EQUAL(AM_STD::shortenString(text, 10), "01234...ab");
    BOOST_CHECK_EQUAL(AM_STD::shortenString(text, 9), "0123...ab");
    BOOST_CHECK_EQUAL(AM_STD::shortenString(text, 5), "01234");
    BOOST_CHECK_EQUAL(AM_STD::shortenString(text, -1), "");
    // Limits count bytes. The five bytes for the front would split the third ä, so four are used
    // and the result has nine.
    BOOST_CHECK_EQUAL(AM_STD::shortenString("ääääää", 10), "ää...ä"); // whole characters only
}

BOOST_AUTO_TEST_CASE(abbreviations) {
    const struct {
        const char* text;
        const char* abbreviation;
        // The number of letters matched, or 0 unless all are found in order, in any case,
        // beginning with the text's first letter.
        int expected;
    } rows[] = {{"Hello", "hl", 2}, {"Hello", "hx", 0}, {"Hello", "H", 1}, {"Hello", "HLLO", 4},
                {"Hello", "e", 0},  {"Hello", "", 0},   {"", "", 0},       {"H", "hh", 0}};
    for (const auto& row : rows)
        BOOST_CHECK_EQUAL(AM_STD::matchAbbreviation(row.text, row.abbreviation), row.expected);
}

BOOST_AUTO_TEST_CASE(lines) {
    AM_LineReader reader("first\r\nmuch too long\nlast");
    char line[6];
    // The result is the length plus one, and 0 at the end, which leaves the buffer alone. The pair
    // \r\n yields an additional empty line. What does not fit is skipped: after "much " comes
    // "last".
    const struct {
        int result;
        const char* text;
    } rows[] = {{6, "first"}, {1, ""}, {6, "much "}, {5, "last"}, {0, "last"}};
    for (const auto& row : rows) {
        BOOST_CHECK_EQUAL(reader.readLine(line), row.result);
        BOOST_CHECK_EQUAL(line, row.text);
    }
    BOOST_CHECK_EQUAL(reader.getLineCount(), 4);
}

BOOST_AUTO_TEST_SUITE_END()
