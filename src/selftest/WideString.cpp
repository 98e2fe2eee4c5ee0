#include "foundation/WideString.h"

#include <boost/test/unit_test.hpp>

static void checkString(AM_String& s, size_t length, const char* text) {
    constexpr const char* otherText = "njk=!?t not the same";
    char tmp[64];
    BOOST_CHECK_EQUAL(s.length(), static_cast<int>(length));
    if (length != 0)
        BOOST_CHECK_EQUAL(static_cast<char>(s[0]), text[0]);
    s.copyToBuffer(tmp, s.length(), 0);
    BOOST_CHECK_EQUAL(text, tmp);
    BOOST_CHECK(s.chars());
    BOOST_CHECK(s == AM_String(text));
    BOOST_CHECK(s != AM_String(otherText));
    BOOST_CHECK(!(s != AM_String(text)));
    BOOST_CHECK(!(s == AM_String(otherText)));
    BOOST_CHECK_EQUAL(s.isEmpty(), length == 0);

    AM_String copy(s);
    copy.appendChar(u'Q');
    s.copyToBuffer(tmp, s.length(), 0);
    BOOST_CHECK_EQUAL(text, tmp);
}

BOOST_AUTO_TEST_CASE(AM_String_construct) {
    AM_String empty;
    checkString(empty, 0, "");
    AM_String narrow("normal char");
    checkString(narrow, 11, "normal char");
    AM_String wide(u"normal WChar");
    checkString(wide, 12, "normal WChar");
    AM_String copy(narrow);
    checkString(copy, 11, "normal char");
}

BOOST_AUTO_TEST_CASE(AM_String_copyToBuffer) {
    const AM_String s("0123456789");
    char tmp[16];
    s.copyToBuffer(tmp, 1, 0);
    BOOST_CHECK_EQUAL(tmp, "0");
    s.copyToBuffer(tmp, 5, 0);
    BOOST_CHECK_EQUAL(tmp, "01234");
    s.copyToBuffer(tmp, 1, 0);
    BOOST_CHECK_EQUAL(tmp, "0");
}
