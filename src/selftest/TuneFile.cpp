#include "storage/TuneFile.h"

#include <boost/test/unit_test.hpp>

static constexpr float k_TolerancePercent = 0.0001f;

BOOST_AUTO_TEST_CASE(AM_TuneFile_empty) {
    AM_TuneFile tf;
    for (int i = 0; i < 128; i++)
        BOOST_CHECK_EQUAL(tf.getTargetNote(i), static_cast<float>(i));
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun) {
    AM_TuneFile tf("tun", "; Created by Scala\n"
                          "; 5 Tone Equal Temperament\n"
                          "[Tuning]\n"
                          "note 0=-8400\n"
                          "note 1=-8160\n"
                          "; AnaMark section\n"
                          "[Exact Tuning]\n"
                          "note 0=-8400.009000\n"
                          "note 1=-8160.005000\n");
    BOOST_CHECK_CLOSE(tf.getTargetNote(0), -84.00009f, k_TolerancePercent);
    BOOST_CHECK_CLOSE(tf.getTargetNote(1), -81.60005f, k_TolerancePercent);
    BOOST_CHECK_EQUAL(tf.getTargetNote(2), 2);
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun_spaces) {
    AM_TuneFile tf("tun", "; Created by Scala\n"
                          "[Tuning]\n"
                          "note 0= -8400\n"
                          "; AnaMark section\n"
                          "[Exact Tuning]\n"
                          "note 0= -8400.000000\n");
    BOOST_CHECK_EQUAL(tf.getTargetNote(0), -84.0f);
    BOOST_CHECK_EQUAL(tf.getTargetNote(1), 1.0f);

    const struct {
        const char* content;
        float target;
    } further[] = {
        {"[Tuning]\n"
         "note 0 =-8500\n"
         "; AnaMark section\n"
         "[Exact Tuning]\n"
         "note 0 =-8500.000000\n",
         -85.0f},
        {"[Tuning]\n"
         " note 0 =-8500\n"
         "; AnaMark section\n"
         "[Exact Tuning]\n"
         " note 0 =-8500.000000\n",
         -85.0f},
        {"[Tuning]\n"
         "  note 0   =    -8600\n"
         "; AnaMark section\n"
         "[Exact Tuning]\n"
         "   note 0   = -8600.000000\n",
         -86.0f},
    };
    for (const auto& text : further) {
        tf.parse("tun", text.content);
        BOOST_CHECK_EQUAL(tf.getTargetNote(0), text.target);
        BOOST_CHECK_EQUAL(tf.getTargetNote(1), 1.0f);
    }
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun_no_exact) {
    AM_TuneFile tf("tun", "[Tuning]\n"
                          "note 0=-8400\n"
                          "note 1=-8160\n"
                          "; AnaMark section\n");
    BOOST_CHECK_CLOSE(tf.getTargetNote(0), -84.0f, k_TolerancePercent);
    BOOST_CHECK_CLOSE(tf.getTargetNote(1), -81.6f, k_TolerancePercent);
    BOOST_CHECK_EQUAL(tf.getTargetNote(2), 2);
}

static void checkFirstNotes(const AM_TuneFile& tf) {
    BOOST_CHECK_EQUAL(tf.getTargetNote(0), -84.0f);
    BOOST_CHECK_EQUAL(tf.getTargetNote(1), -81.6f);
    BOOST_CHECK_EQUAL(tf.getTargetNote(2), 2);
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun_no_ordinary) {
    checkFirstNotes(AM_TuneFile("tun", "[Exact Tuning]\n"
                                       "note 0=-8400.000000\n"
                                       "note 1=-8160.000000\n"));
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun_other_keys) {
    checkFirstNotes(AM_TuneFile("tun", "[Exact Tuning]\n"
                                       "factory thing=99\n"
                                       "note 0=-8400.000000\n"
                                       "string between=\"lalaolo\"\n"
                                       "function_between=(parameters)\n"
                                       ";comment inbetween\n"
                                       "note 1=-8160.000000\n"
                                       ";note 1=999.00000\n"));
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun_notes_in_comments) {
    checkFirstNotes(AM_TuneFile("tun", "[Exact Tuning]\n"
                                       "note 0=-8400.000000\n"
                                       "note 1=-8160.000000\n"
                                       ";note 1=999.00000\n"
                                       ";note 2=12.00000\n"));
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_parse_tun_line_ends) {
    AM_TuneFile tf_nl("tun", "; Created by Scala\n"
                             "; 5 Tone Equal Temperament\n"
                             "; AnaMark section\n"
                             "[Exact Tuning]\n"
                             "note 0=-8400.000000\n"
                             "note 1=-8160.000000\n"
                             "\n");
    checkFirstNotes(tf_nl);
    AM_TuneFile tf_crnl("tun", "; Created by \r\n"
                               "Scala\r\n"
                               "; 5 Tone Equal Temperament\r\n"
                               "; AnaMark section\r\n"
                               "[Exact Tuning]\r\n"
                               "note 0=-8400.000000\r\n"
                               "note 1=-8160.000000\r\n"
                               "\r\n");
    checkFirstNotes(tf_crnl);
}

BOOST_AUTO_TEST_CASE(AM_TuneFile_get_type) {
    const struct {
        const char* extension;
        bool supported;
    } cases[] = {{"tun", true}, {"TuN", true}, {".TuN", true}, {"msf", false}, {"MsF", false}, {"foo", false}};
    for (const auto& entry : cases)
        BOOST_CHECK_EQUAL(AM_TuneFile::isExtensionSupported(entry.extension), entry.supported);
}
