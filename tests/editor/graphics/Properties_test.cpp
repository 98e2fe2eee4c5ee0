/*
 * Checks how named properties travel between the fields of a struct and the text of a skin.
 * `Sample` ties its fields to names, ranges and defaults in `rows()`; the writer, the reader and
 * the copying work through those rows and so change the fields themselves. Further cases cover the
 * escaping of texts inside quotes and the table that gives names to numbers.
 */
#include "editor/graphics/Properties.h"
#include "storage/ScriptLine.h"

#include <boost/test/unit_test.hpp>

#include <cmath>

BOOST_AUTO_TEST_SUITE(properties)

namespace {

// The third name stands for 2, which lies above the maximum of 1 that `mode` has in `rows()`.
const ValueNames switchNames{"Off", "On", "hidden"};

struct Sample {
    float angle = -150, fine = 0;
    int count = 0, mode = 1;
    bool loud = true;
    std::string note;

    // The rows point into this sample, so it has to outlive them. Lists from separate calls reach
    // the same fields, which lets a test read through one and look through another.
    PropertyRows rows() {
        return {{"angle", &angle, -360, 360, -150, 0.01f},
                {"fine", &fine, 0, 1, 0, 0.001f},
                {"count", &count, 0, 100, 0},
                {"mode", &mode, 0, 1, 1, 1, &switchNames},
                {"loud", &loud, true},
                {"note", &note, 5}};
    }
    std::string write() {
        std::string skin;
        PropertyWriter(skin, PropertyWriter::control, "Knob").write(rows());
        return skin;
    }
};

} // namespace

BOOST_AUTO_TEST_CASE(only_what_differs_is_written_and_comes_back) {
    Sample sample;
    // Everything is at its default here. The note's row gives no default, only a length, so it is
    // written even when empty.
    BOOST_CHECK_EQUAL(sample.write(), "\nPROPERTY control='Knob' name='note' id='0' value=''");

    // 16777217 is 2^24 + 1, the first whole number that a float can't hold, so the count must not
    // pass through one. It is also above the row's maximum of 100: writing doesn't bound it.
    sample = {12.345f, 0.125f, 16777217, 0, false, "it's"};
    BOOST_CHECK_EQUAL(sample.write(), "\nPROPERTY control='Knob' name='angle' id='0' value='12.345'"
                                      "\nPROPERTY control='Knob' name='fine' id='0' value='0.12500'"
                                      "\nPROPERTY control='Knob' name='count' id='0' value='16777217'"
                                      "\nPROPERTY control='Knob' name='mode' id='0' value='Off'"
                                      "\nPROPERTY control='Knob' name='loud' id='0' value='NO'"
                                      "\nPROPERTY control='Knob' name='note' id='0' value='it&#39;s'");
    Sample copy;
    copyProperties(sample.rows(), copy.rows());
    BOOST_CHECK_EQUAL(copy.write(), sample.write());
}

BOOST_AUTO_TEST_CASE(texts_of_skins) {
    // The rows run in order on one sample, so "none of these" shows that an unknown name gives
    // "On" and doesn't keep the "Off" before it. Only the exact "YES" counts as true.
    const char* const rows[][3] = {
        {"angle", "-12.5", "-12.50"},    {"angle", "5000", "5000.00"}, // bounded where it is used
        {"angle", "nonsense", "0.00"},   {"count", "17", "17"},        {"mode", "Off", "Off"},
        {"mode", "none of these", "On"}, {"mode", "hidden", "On"}, // above the maximum
        {"loud", "yes", "NO"},           {"loud", "YES", "YES"},       {"note", "long text", "long "}};
    Sample sample;
    for (const auto& [name, text, expected] : rows) {
        BOOST_CHECK(readProperty(sample.rows(), name, text));
        BOOST_CHECK_EQUAL(findProperty(sample.rows(), name)->getText(), expected);
    }
    // Names are matched by case. False means that there is no such property; a value that makes no
    // sense still gives true, as above.
    BOOST_CHECK(!readProperty(sample.rows(), "Angle", "1"));
}

/// Read as a whole line, as nothing in it may end the text.
BOOST_AUTO_TEST_CASE(texts_come_back_as_typed) {
    for (const std::string text : {"It's one", "https://x.org/*y///", "a = b", "two\nlines\r\tand more", "R&B", "&#39;",
                                   "&#&#38;", "it`s", "/"}) {
        // The id behind the value shows whether something in the text ended it early or began a
        // comment, as the line would then not have its 5 words.
        const std::string skin = "PROPERTY value='" + skinValue(text) + "' id='0'\n";
        AM_ScriptLine line;
        int position = 0, count = 0;
        line.parse(skin.data(), static_cast<int>(skin.size()), position);
        BOOST_TEST(readSkinValue(line.getValue({"value", AM_ScriptAttribute::Text}, count)) == text);
        BOOST_TEST(line.getNumWords() == 5);
    }
    BOOST_TEST(skinValue("http://x.org") == "http:/''/x.org"); // begins no comment, and needs no code
}

BOOST_AUTO_TEST_CASE(value_names) {
    const ValueNames names(-1.f, 2.f, [](float value) { return std::to_string(static_cast<int>(value)); });
    BOOST_CHECK_EQUAL(names.getCount(), 4);
    BOOST_CHECK_EQUAL(names[-1], "-1");
    BOOST_CHECK_EQUAL(names[2.9f], "2");
    // Bounds have to be checked before the fraction is dropped: -1.5 would become -1, which has a
    // name. 1e20 and NaN don't fit an int at all.
    for (const float outside : {-1.5f, 3.f, 1e20f, std::nanf("")})
        BOOST_CHECK_EQUAL(names[outside], "");
    // The result is the value, not the place in the list, which would be 2.
    BOOST_CHECK(names.find("1") == 1);
    BOOST_CHECK(!names.find("3"));
    // An empty range must not lead to a division by zero.
    BOOST_CHECK_EQUAL(normalise(5, 5, 5), 0);
}

BOOST_AUTO_TEST_SUITE_END()
