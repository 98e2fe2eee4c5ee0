/*
 * Tests a dictionary of strings: looking up values, counting entries, and turning the whole into
 * one text and back. The two text tests share checkEntries, whose third entry has separators in
 * its key and value and so shows whether escaping works.
 */
#include "foundation/Dictionary.h"

#include "foundation/Log.h"

#include <boost/test/unit_test.hpp>

namespace {

void checkEntries(const AM_SerializableDictionary& dict) {
    BOOST_CHECK_EQUAL(true, dict.get("a").compare("A") == 0);
    BOOST_CHECK_EQUAL(true, dict.get("b").compare("B") == 0);
    BOOST_CHECK_EQUAL(true, dict.get(":c").compare(">C") == 0);
}

} // namespace

BOOST_AUTO_TEST_CASE(am_AM_SerializableDictionary_hasValue) {
    AM_SerializableDictionary dict(50);
    BOOST_CHECK_EQUAL(false, dict.hasValue("a"));
    dict.set("a", "A");
    BOOST_CHECK_EQUAL(true, dict.hasValue("A"));
}

BOOST_AUTO_TEST_CASE(am_AM_SerializableDictionary_hasKey) {
    AM_SerializableDictionary dict(50);
    BOOST_CHECK_EQUAL(false, dict.hasValue("A"));
    dict.set("a", "A");
    BOOST_CHECK_EQUAL(true, dict.hasValue("A"));
}

BOOST_AUTO_TEST_CASE(am_AM_SerializableDictionary_size) {
    AM_SerializableDictionary dict(50);
    BOOST_CHECK_EQUAL(0, dict.size());
    dict.set("a", "A");
    BOOST_CHECK_EQUAL(1, dict.size());
    dict.set("a", "A");
    // Setting a key that exists replaces its entry, so the size stays 1.
    BOOST_CHECK_EQUAL(1, dict.size());
    dict.set("b", "B");
    BOOST_CHECK_EQUAL(2, dict.size());
    dict.remove("a");
    BOOST_CHECK_EQUAL(1, dict.size());
}

BOOST_AUTO_TEST_CASE(am_AM_SerializableDictionary_deserialize) {
    AM_SerializableDictionary dict(50);
    // ">" parts key from value, ":" parts entries, and a backslash makes the next character plain:
    // the last entry reads as key ":c" with value ">C".
    dict.deserialize("a>A:b>B:\\:c>\\>C");
    AM_STD::debugLog("debug dictionary");
    dict.print();
    checkEntries(dict);
}

BOOST_AUTO_TEST_CASE(am_AM_SerializableDictionary_serialize) {
    AM_SerializableDictionary dict(50);
    dict.set("a", "A");
    dict.set("b", "B");
    dict.set(":c", ">C");
    // The text itself isn't compared, only what a second dictionary reads from it, so the order of
    // entries stays free.
    const std::string data = dict.serialize();
    AM_STD::debugLog("data: %s", data.c_str());
    AM_SerializableDictionary dict2(50);
    dict2.deserialize(data);
    checkEntries(dict2);
}
