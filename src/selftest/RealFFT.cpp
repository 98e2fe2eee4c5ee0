#include <boost/test/unit_test.hpp>

// Checks nothing: it shows that the runner itself works.
BOOST_AUTO_TEST_CASE(fft) {}
