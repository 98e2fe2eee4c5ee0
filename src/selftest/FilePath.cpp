/*
 * Pins down how AM_FilePath splits, compares, joins and prints paths. A leading slash counts as a
 * segment of its own, which the counts, the iterator and the parents all reflect. c_str takes the
 * separator to print with; without one it prints backslashes, so tests that expect "/" in the
 * result pass it explicitly.
 */
#include "storage/FilePath.h"

#include <boost/test/unit_test.hpp>

using path = AM_FilePath;

BOOST_AUTO_TEST_CASE(AM_FilePath_construction) {
    BOOST_CHECK_EQUAL(path("/test/fest.ext").c_str('/'), "/test/fest.ext");
    BOOST_CHECK_EQUAL(path("test/fest.ext").c_str('/'), "test/fest.ext");
    BOOST_CHECK_EQUAL(path("/").c_str('/'), "/");
    BOOST_CHECK_EQUAL(path("").c_str(), "");
}

BOOST_AUTO_TEST_CASE(AM_FilePath_hasPrefix) {
    const path p("/path/with/prefix");
    // A path is a prefix of itself, a slash at the end of the prefix does no harm, and the empty
    // path is a prefix too.
    for (const char* prefix : {"/path/with/prefix", "/path/with", "/path/", "/path", "/", ""})
        BOOST_CHECK_MESSAGE(p.hasPrefix(path(prefix)), prefix);
    for (const char* other : {"/not_path/", "/path/not_with/", "/path/not_with/prefix", "/path/with/prefix/too_long"})
        BOOST_CHECK_MESSAGE(!p.hasPrefix(path(other)), other);
}

BOOST_AUTO_TEST_CASE(AM_FilePath_hasparent) {
    BOOST_CHECK(!path("").has_parent_path());
    BOOST_CHECK(!path("foo").has_parent_path());
    // The root has no parent, while "/foo" has the root as its parent.
    BOOST_CHECK(!path("/").has_parent_path());
    BOOST_CHECK(path("/foo").has_parent_path());
}

BOOST_AUTO_TEST_CASE(AM_FilePath_getNumSegments) {
    // The root and "one" make two; without the root, the empty path has none.
    BOOST_CHECK_EQUAL(path("/one").getNumSegments(), 2);
    BOOST_CHECK_EQUAL(path("/one/two").getNumSegments(), 3);
    BOOST_CHECK_EQUAL(path("/").getNumSegments(), 1);
    BOOST_CHECK_EQUAL(path("").getNumSegments(), 0);
}

// The arguments are the first segment and the number of segments. Segment 0 is the root, so (0, 2)
// gives "/one" and (1, 2) gives "one/two". A count of 0 gives the empty path.
BOOST_AUTO_TEST_CASE(AM_FilePath_getSubSegments) {
    const path p("/one/two/three");
    BOOST_CHECK(p.getSubSegments(0, 0) == path(""));
    BOOST_CHECK(p.getSubSegments(0, 1) == path("/"));
    BOOST_CHECK(p.getSubSegments(0, 2) == path("/one"));
    BOOST_CHECK(p.getSubSegments(0, 3) == path("/one/two"));
    BOOST_CHECK(p.getSubSegments(1, 0) == path(""));
    BOOST_CHECK(p.getSubSegments(1, 1) == path("one"));
    BOOST_CHECK(p.getSubSegments(1, 2) == path("one/two"));
}

BOOST_AUTO_TEST_CASE(AM_FilePath_iterator) {
    const path p("/test/fest.ext");
    path::iterator it = p.begin();
    // The root segment consists of a separator, so it needs the '/' argument; the names after it
    // print the same either way.
    BOOST_CHECK_EQUAL((*it).c_str('/'), "/");
    BOOST_CHECK(it != p.end());
    ++it;
    BOOST_CHECK_EQUAL((*it).c_str(), "test");
    BOOST_CHECK(it != p.end());
    ++it;
    BOOST_CHECK_EQUAL((*it).c_str(), "fest.ext");
    BOOST_CHECK(it != p.end());
    ++it;
    BOOST_CHECK(it == p.end());
}

// Without a leading slash there is no root segment, and iteration starts at the first name.
BOOST_AUTO_TEST_CASE(AM_FilePath_iterator_noslash) {
    const path p("test/fest.ext");
    path::iterator it = p.begin();
    BOOST_CHECK_EQUAL((*it).c_str(), "test");
    BOOST_CHECK(it != p.end());
    ++it;
    BOOST_CHECK_EQUAL((*it).c_str(), "fest.ext");
    BOOST_CHECK(it != p.end());
    ++it;
    BOOST_CHECK(it == p.end());
}

// Expects a path that leads to "/test" and its file "fest.ext", and climbs from there to the root,
// where it must stop.
static void checkParents(const char* text) {
    const path p(text);
    BOOST_CHECK_EQUAL(p.c_str('/'), text);
    BOOST_CHECK(p.has_parent_path());
    BOOST_CHECK_EQUAL(p.filename().c_str(), "fest.ext");

    const path parent = p.parent_path();
    BOOST_CHECK_EQUAL(parent.c_str('/'), "/test");
    BOOST_CHECK(parent.has_parent_path());
    BOOST_CHECK_EQUAL(parent.filename().c_str(), "test");

    const path grandparent = parent.parent_path();
    BOOST_CHECK_EQUAL(grandparent.c_str('/'), "/");
    BOOST_CHECK(!grandparent.has_parent_path());
    // The root is its own filename.
    BOOST_CHECK_EQUAL(grandparent.filename().c_str('/'), "/");
}

BOOST_AUTO_TEST_CASE(AM_FilePath_parents) {
    checkParents("/test/fest.ext");
}

BOOST_AUTO_TEST_CASE(AM_FilePath_backslashes) {
    BOOST_CHECK_EQUAL(path("\\test\\fest.ext").c_str('\\'), "\\test\\fest.ext");
    BOOST_CHECK_EQUAL(path("\\").c_str('\\'), "\\");
}

// The doubled slash stays in the printed path, as checkParents compares it with its input, but it
// adds no empty level between file and folder.
BOOST_AUTO_TEST_CASE(AM_FilePath_parents_doubleslashes) {
    checkParents("/test//fest.ext");
}

BOOST_AUTO_TEST_CASE(AM_FilePath_concat) {
    path p("/test");
    p /= path("foo.ext");
    BOOST_CHECK_EQUAL(p.c_str('/'), "/test/foo.ext");
    // Adding an empty path changes nothing, not even by a separator at the end.
    p /= path("");
    BOOST_CHECK_EQUAL(p.c_str('/'), "/test/foo.ext");
    p /= path("/");
    BOOST_CHECK_EQUAL(p.c_str('/'), "/test/foo.ext/");
    // A second "/" is added as well, not merged with the first. "bar" then follows without a
    // further separator, which gives "//bar".
    p /= path("/");
    BOOST_CHECK_EQUAL(p.c_str('/'), "/test/foo.ext//");
    const path p2 = p / path("bar");
    BOOST_CHECK_EQUAL(p.c_str('/'), "/test/foo.ext//");
    BOOST_CHECK_EQUAL(p2.c_str('/'), "/test/foo.ext//bar");
    BOOST_CHECK_EQUAL(p2.c_str(), "\\test\\foo.ext\\\\bar");

    path p3("test");
    const path p4("test2");
    p3 /= p4;
    BOOST_CHECK_EQUAL(p3.c_str('/'), "test/test2");
    BOOST_CHECK_EQUAL(p4.c_str(), "test2");
    // p3 takes over p4's text and then grows; p4 must stay "test2", so the two may not affect each
    // other.
    p3 = p4;
    p3 /= p4;
    BOOST_CHECK_EQUAL(p3.c_str('/'), "test2/test2");
    BOOST_CHECK_EQUAL(p3.c_str('/'), "test2/test2");
    BOOST_CHECK_EQUAL(p4.c_str(), "test2");
    { const path copy(p3); }
    // A copy of p3 has just been made and destroyed; p3 must keep its text.
    BOOST_CHECK_EQUAL(p3.c_str('/'), "test2/test2");
}

// Appending to an empty path puts no separator in front, so the result stays relative.
BOOST_AUTO_TEST_CASE(AM_FilePath_concat_toempty) {
    path p;
    p /= path("Test.v2o");
    BOOST_CHECK_EQUAL(p.c_str(), "Test.v2o");
}
