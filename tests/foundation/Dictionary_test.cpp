/*
 * Checks how a dictionary behaves at its size limit and how it reads damaged text, by its
 * serialised entries and by what it logs.
 */
#include "foundation/Dictionary.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(Dictionary)

BOOST_AUTO_TEST_CASE(a_full_dictionary_takes_new_values_but_no_new_keys) {
    CapturedLog log;
    AM_SerializableDictionary dict(2);
    dict.set("b", "B");
    dict.set("a", "A");
    dict.set("c", "C");
    BOOST_TEST(log.take() == "can't add new entry. max size of 2 entries reached.\n");
    // Both keys now hold "B", and the search by value returns "a", the first in key order, though
    // "b" was set earlier.
    dict.set("a", "B");
    BOOST_TEST(dict.serialize() == "a>B:b>B");
    BOOST_TEST(dict.getKeyForValue("B") == "a");
    BOOST_TEST(dict.getKeyForValue("C") == "");
}

BOOST_AUTO_TEST_CASE(what_cannot_be_read_is_skipped) {
    // The first '>' divides key and value, so "a>b>c" has the value "b>c", whose '>' is escaped
    // when written back.
    const struct {
        std::string text, entries, log;
    } cases[] = {
        {"a>A:b>B:", "a>A:b>B", ""},
        {"", "", ""},
        {"k>:a>A", "a>A", "error: key or value is empty!\n"},
        {"novalue:a>A", "a>A", "parser error: can't find '>' in string novalue\n"},
        {">A", "", "parser error: can't find '>' in string >A\n"},
        {"::a>A", "a>A", "parser error: can't find '>' in string :\n"},
        {"a>b>c", "a>b\\>c", ""},
    };
    CapturedLog log;
    AM_SerializableDictionary dict(9);
    for (const auto& c : cases) {
        // The dictionary is reused, so each call must also drop the entries of the previous row.
        dict.deserialize(c.text);
        BOOST_TEST(dict.serialize() == c.entries);
        BOOST_TEST(log.take() == c.log);
    }
}

BOOST_AUTO_TEST_SUITE_END()
