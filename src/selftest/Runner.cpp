/*
 * Hosts the Boost test framework and starts it. The included variant of the header compiles the
 * framework into this file, so no second source file may include it, and BOOST_TEST_NO_MAIN must
 * be defined ahead of it because main is defined below. Control goes from main through
 * UnitTestMain into Boost, which calls init_unit_test_suite before it runs the cases. There the
 * registered cases are put into a fixed order.
 */
#include "selftest/Runner.h"

#include "foundation/Log.h"

#define BOOST_TEST_NO_MAIN
#include <boost/test/included/unit_test.hpp>

#include <cstdlib>

using namespace boost::unit_test;

namespace {

// The order in which the cases run. An entry must match the name given to BOOST_AUTO_TEST_CASE
// exactly, since the cases are looked up by it. A case that is missing here still runs, ahead of
// the listed ones.
constexpr const char* caseOrder[] = {
    // paths and filesystems
    "AM_FilePath_construction",
    "AM_FilePath_hasPrefix",
    "AM_FilePath_hasparent",
    "AM_FilePath_getNumSegments",
    "AM_FilePath_getSubSegments",
    "AM_FilePath_iterator",
    "AM_FilePath_iterator_noslash",
    "AM_FilePath_parents",
    "AM_FilePath_backslashes",
    "AM_FilePath_parents_doubleslashes",
    "AM_FilePath_concat",
    "AM_FilePath_concat_toempty",
    "AM_Filesystem_Structure",
    "AM_Filesystem_Open",
    "AM_Filesystem_List_Mounted_Filesystem",
    "AM_Filesystem_List",
    "AM_Filesystem_Mount",
    "AM_Filesystem_Filter",
    "AM_FilesystemFactory_Structure",
    "AM_PlatformFilesystem_Structure",
    "AM_PlatformFilesystem_ReadWrite",
    // description and delay line
    "AM_ProcessDescription_Version",
    "AM_SampleDelay_empty",
    "AM_SampleDelay_single",
    "AM_SampleDelay_integer",
    "AM_SampleDelay_nonpower_length",
    "AM_SampleDelay_set",
    "AM_SampleDelay_interpolation",
    // texts
    "am_std_Find",
    "am_std_find",
    "am_std_strlen",
    "am_std_trimWhitespace",
    "am_std_stdString_trimWhitespaces",
    "am_std_stdString_split_1",
    "am_std_stdString_split_2",
    "am_std_toLower",
    "am_std_sprintv",
    "am_std_sprintf_va",
    "AM_String_construct",
    "AM_String_copyToBuffer",
    // tunings
    "AM_TuneFile_empty",
    "AM_TuneFile_parse_tun",
    "AM_TuneFile_parse_tun_spaces",
    "AM_TuneFile_parse_tun_no_exact",
    "AM_TuneFile_parse_tun_no_ordinary",
    "AM_TuneFile_parse_tun_other_keys",
    "AM_TuneFile_parse_tun_notes_in_comments",
    "AM_TuneFile_parse_tun_line_ends",
    "AM_TuneFile_get_type",
    // rounding, paths of points, dictionary
    "am_math_smart_round_3",
    "am_math_smart_round_6",
    "am_math_smart_round_pow2",
    "am_math_smart_round",
    "am_vectorMath_vf_scanLineIntersection",
    "am_vectorMath_outLinePath",
    "am_vectorMath_getClosestPathSegmentPoints",
    "am_vectorMath_getShortestVecFromPointToLine",
    "am_AM_SerializableDictionary_hasValue",
    "am_AM_SerializableDictionary_hasKey",
    "am_AM_SerializableDictionary_size",
    "am_AM_SerializableDictionary_deserialize",
    "am_AM_SerializableDictionary_serialize",
    // NKS
    "MsgPackChunk_getValueWithWrongType",
    "MsgPackChunk_setValueWithWrongType",
    "MsgPackChunk_readWriteNKSSoundInfoChunk",
    "MsgPackChunk_readWriteNKSControlAssignChunk",
    "MsgPackChunk_MessUpControllerSections",
    "NKS_File_readWrite",
    "NKS_PresetConverter_convert",
    "NKS_DefaultMapping_map",
    // numbers
    "fft",
    "sse_enabled",
    "sse_vf_order",
    "sse_shuffle",
    "sse_reverse",
    "sse_compare",
    "sse_all_equal",
    "nan_tests",
    "VF_LOAD_CONSTANTSTest",
    "testNoteToFrequency",
    "AM_STD_getNote",
    "AM_STD_getFloatExponent",
    "AM_STD_getFloatMantissa",
    "AM_STD_getFloat",
    "TST_copysignf",
};

/// The cases registered themselves in whatever order the linker left their files.
void sortCases(test_suite& suite) {
    // Each case found is taken out and appended, so after the loop the listed cases stand at the
    // end in the order of the list. With B, X, A registered and A, B listed, the suite becomes X,
    // A, B.
    for (const char* name : caseOrder) {
        const test_unit_id id = suite.get(name);
        // A name that is not registered is skipped, so the list may hold more names than the
        // program has cases.
        if (id == INV_TEST_UNIT_ID)
            continue;
        // This only detaches the case from the suite. The framework still knows it by its id, so
        // the next line can fetch it and add it again.
        suite.remove(id);
        suite.add(&framework::get(id, TUT_CASE));
    }
}

// Boost calls this once, after the cases have registered and before the first one runs, which is
// the time to reorder them.
test_suite* init_unit_test_suite(int, char**) {
    AM_STD::setDebugBreak(false);
    sortCases(framework::master_test_suite());
    // The cases already belong to the master suite, so there is no further suite to add, and null
    // says so.
    return nullptr;
}

/// Errors read like a compiler's, whatever format was asked for, so that editors jump to them.
struct log_config {
    // The log takes ownership of the formatter, so it is not deleted here.
    log_config() { unit_test_log.set_formatter(new output::compiler_log_formatter); }
};
BOOST_TEST_GLOBAL_CONFIGURATION(log_config);

} // namespace

// The variable has to be set before Boost reads its settings in unit_test_main. The last argument
// of setenv is 0, so a value that is already in the environment is kept. The result is Boost's
// exit code, which main passes on.
int UnitTestMain(int argc, char** argv) {
    // Colour codes would stand before the file name, where editors look for it. --color_output=yes brings them back.
    setenv("BOOST_TEST_COLOR_OUTPUT", "no", 0);
    return unit_test_main(&init_unit_test_suite, argc, argv);
}

// The attribute keeps main visible to the outside even when the build hides symbols by default.
[[gnu::visibility("default")]] int main(int argc, char** argv) {
    return UnitTestMain(argc, argv);
}
