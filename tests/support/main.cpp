// Makes Boost.Test define the test module's initialisation here, so this must precede the include
// and stand in one source only.
#define BOOST_TEST_MODULE Quillane
#include <boost/test/unit_test.hpp>
