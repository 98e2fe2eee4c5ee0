/*
 * Pins the version number that a default-constructed AM_ProcessDescription reports.
 */
#include "model/ProcessDescription.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(AM_ProcessDescription_Version) {
    AM_ProcessDescription pd;
    BOOST_CHECK_EQUAL(pd.getVersion(), 0x00020406);
}
