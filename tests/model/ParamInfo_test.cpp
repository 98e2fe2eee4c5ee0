/*
 * Checks that a parameter description cuts overlong names and that its validation refuses
 * modulation sources on a continuous parameter.
 */
#include "model/ParamInfo.h"

#include <boost/test/unit_test.hpp>

#include <string>

BOOST_AUTO_TEST_CASE(long_names_are_cut_inside_their_fields) {
    const std::string name(100, 'n');
    const AM_ParamInfo info("12345678", name.c_str(), AM_Param_Integer, 0, 1, 0);
    // Seven and 59 characters are kept; longer input is cut, not refused.
    BOOST_TEST(info.shortName == std::string("1234567"));
    BOOST_TEST(info.name == name.substr(0, 59));
}

BOOST_AUTO_TEST_CASE(only_whole_numbers_select_modulation_sources) {
    AM_ParamInfo info("Src", "Source", AM_Param_Integer, 0, 1, 0);
    // Flags add up: 0x10 and 0x4 give 0x14.
    BOOST_TEST(info.withFlags(0x10).withFlags(0x4).validated().flags == 0x14u);
    info.type = AM_Param_Continuous;
    BOOST_CHECK_EXCEPTION(info.validated(), const char*, [](const char* text) {
        return std::string(text).find("ModSources must be integers!") != std::string::npos;
    });
}
