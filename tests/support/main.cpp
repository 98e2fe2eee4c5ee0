#define BOOST_TEST_MODULE Quillane
#include <boost/test/included/unit_test.hpp>
