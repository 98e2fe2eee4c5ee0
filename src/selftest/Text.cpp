#include "foundation/Text.h"

#include "foundation/Format.h"
#include "foundation/Log.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

BOOST_AUTO_TEST_CASE(am_std_Find) {
    AM_STD::debugLog("RUNNING A UNIT TEST");
    BOOST_CHECK_EQUAL(AM_STD::Find("\0|findmenot|", "findmenot", false), static_cast<const char*>(nullptr));
    BOOST_CHECK_EQUAL(AM_STD::Find("|findme|", "findme", false), "findme|");
    BOOST_CHECK_EQUAL(AM_STD::Find("|findme|", "findme|", false), "findme|");
    BOOST_CHECK_EQUAL(AM_STD::Find("|findme|", "|", false), "|findme|");
}

BOOST_AUTO_TEST_CASE(am_std_find) {
    BOOST_CHECK_EQUAL(AM_STD::find("findmenot", "\0|findmenot|"), -1);
    BOOST_CHECK_EQUAL(AM_STD::find("findme", "|findme|"), 1);
    BOOST_CHECK_EQUAL(AM_STD::find("findme|", "|findme|"), 1);
    BOOST_CHECK_EQUAL(AM_STD::find("|", "|findme|"), 0);
}

BOOST_AUTO_TEST_CASE(am_std_strlen) {
    const std::string text(1800, 'x');
    const int diff = AM_STD::Strlen(text.c_str());
    BOOST_CHECK_EQUAL(diff, 1800);
}

BOOST_AUTO_TEST_CASE(am_std_trimWhitespace) {
    const struct {
        const char* input;
        const char* expected;
    } rows[] = {
        {"   space at beginning", "space at beginning"},
        {"\t more space at beginning", "more space at beginning"},
        {"space at end ", "space at end"},
        {"more space at end \t", "more space at end"},
        {"space     inside", "space inside"},
        {"more \t space\t     \tinside", "more space inside"},
    };
    for (const auto& row : rows) {
        char mutableString[64];
        strcpy(mutableString, row.input);
        AM_STD::trimWhitespace(mutableString);
        BOOST_CHECK_EQUAL(mutableString, row.expected);
    }
}

BOOST_AUTO_TEST_CASE(am_std_stdString_trimWhitespaces) {
    const std::vector<std::string> input = {"\n\n SomeText\n ", "\n\n  ", " SomeText", "SomeText \n ", "Some \n Text"};
    const std::vector<std::string> response = {"SomeText", "", "SomeText", "SomeText", "Some \n Text"};
    for (size_t i = 0; i < input.size(); ++i)
        BOOST_CHECK_EQUAL(AM_STD::stdString_trimWhitespaces(input[i]), response[i]);

    std::vector<std::string> bulkResults = AM_STD::stdStringVector_trimWhitespaces(input, true, false);
    // A missing or surplus text throws, which fails the case.
    for (size_t i = 0; i < std::max(bulkResults.size(), response.size()); ++i)
        BOOST_CHECK_EQUAL(bulkResults.at(i), response.at(i));

    bulkResults = AM_STD::stdStringVector_trimWhitespaces(input, true, true);
    BOOST_REQUIRE_EQUAL(bulkResults.size(), 4u);
    BOOST_CHECK_EQUAL(bulkResults[0], response[0]);
    BOOST_CHECK_EQUAL(bulkResults[1], response[2]);
    BOOST_CHECK_EQUAL(bulkResults[2], response[3]);
    BOOST_CHECK_EQUAL(bulkResults[3], response[4]);
}

namespace {

using Pieces = std::vector<std::string>;

struct SplitRow {
    const char* input;
    Pieces responseA; // with empty pieces
    Pieces responseB; // without
};

const std::vector<SplitRow> splitRows = {
    {"Some, String,String", {"Some", " String", "String"}, {"Some", " String", "String"}},
    {", String", {"", " String"}, {" String"}},
    {" , ", {" ", " "}, {" ", " "}},
    {",Test,,", {"", "Test", "", ""}, {"Test"}},
    {",,,Test", {"", "", "", "Test"}, {"Test"}},
    {"Test,,,", {"Test", "", "", ""}, {"Test"}},
    // from here on with an escape character
    {"Test/,,,", {"Test/,", "", ""}, {"Test/,"}},
    {"A//,B/,,", {"A//", "B/,", ""}, {"A//", "B/,"}},
    {"/,//,,/", {"/,//", "", "/"}, {"/,//", "/"}},
};

void checkSplits(size_t numRows, char escape) {
    for (size_t i = 0; i < numRows; ++i) {
        const SplitRow& row = splitRows[i];
        const Pieces resultA = AM_STD::stdString_split(row.input, ',', escape, false);
        const Pieces resultB = AM_STD::stdString_split(row.input, ',', escape, true);
        const bool correctSize = resultA.size() == row.responseA.size() && resultB.size() == row.responseB.size();
        BOOST_CHECK(correctSize);
        if (correctSize)
            BOOST_CHECK(resultA == row.responseA && resultB == row.responseB);
    }
}

} // namespace

BOOST_AUTO_TEST_CASE(am_std_stdString_split_1) {
    checkSplits(6, 0);
}

BOOST_AUTO_TEST_CASE(am_std_stdString_split_2) {
    checkSplits(9, '/');
}

BOOST_AUTO_TEST_CASE(am_std_toLower) {
    char target[16];
    int len = AM_STD::toLower(target, "aaAAlzZ");
    BOOST_CHECK_EQUAL(target, "aaaalzz");
    BOOST_CHECK_EQUAL(len, 7);
    len = AM_STD::toLower(target, "1239<>?-_");
    BOOST_CHECK_EQUAL(target, "1239<>?-_");
    BOOST_CHECK_EQUAL(len, 9);
}

BOOST_AUTO_TEST_CASE(am_std_sprintv) {
    char target[64];
    const auto check = [&target](const char* expected, int expectedLen, const char* format, auto... values) {
        const int len = AM_STD::sprintv(target, format, values...);
        BOOST_CHECK_EQUAL(target, expected);
        BOOST_CHECK_EQUAL(len, expectedLen);
    };
    check("1234", 4, "%d", 1234);
    check("4d2", 3, "%x", 1234);
    check("4D2", 3, "%X", 1234);
    check("7.10", 4, "%f", 7.1f);
    check("7.10", 4, "%f", 7.1);
    check("1234", 4, "%u", 1234);
    check("i", 1, "%c", 361);
    check("lalofo", 6, "%s", "lalofo");
    check("", 0, "");
    check("nothing", 7, "nothing");
    check("-7 equals -7.00", 15, "%d %s %f", -7, "equals", -7.0);
    check("this is", 7, "this is");
    check("this is", 7, "this is%");
    check("lalalu=7.00\n\0", 12, "%s=%.2f\n", "lalalu", 7.0);
}

BOOST_AUTO_TEST_CASE(am_std_sprintf_va) {
    AM_VarArgList integer, real, character, mixed, text, empty;
    integer.addInt(1234);
    real.addDouble(7.1);
    character.addInt(361);
    mixed.addInt(-7);
    mixed.addPtr("equals");
    mixed.addDouble(-7.0);
    text.addPtr("lalofo");

    // Each record serves again: the formatter reads a copy.
    const struct {
        const char* format;
        const AM_VarArgList& arguments;
        const char* expected;
        int expectedLen;
    } rows[] = {
        {"%d", integer, "1234", 4},
        {"%x", integer, "4d2", 3},
        {"%X", integer, "4D2", 3},
        {"%f", real, "7.10", 4},
        {"%u", integer, "1234", 4},
        {"%c", character, "i", 1},
        {"%s", text, "lalofo", 6},
        {"", empty, "", 0},
        {"%d %s %f", mixed, "-7 equals -7.00", 15},
        {"this is", empty, "this is", 7},
        {"this is%", empty, "this is", 7},
    };
    char target[64];
    for (const auto& row : rows) {
        const int len = AM_STD::sprintf_va(target, row.format, row.arguments);
        BOOST_CHECK_EQUAL(target, row.expected);
        BOOST_CHECK_EQUAL(len, row.expectedLen);
    }
}
