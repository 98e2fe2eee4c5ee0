/*
 * Gives AM_TuneFile one odd line at a time below a [Tuning] heading. Note 5 must stay at 5 unless
 * the line sets it, as 300 gives 3 and 20000 gives 150, not 200.
 */
#include "storage/TuneFile.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(oddTuningLines) {
    const struct {
        std::string line;
        float target; // of note 5
    } cases[] = {
        {"note 5=20000", 150},
        {"note 5=abc", 5},
        {"note 5", 5},
        {"note 5=", 5},
        {"note 5=1" + std::string(60, '0'), 5},
        {"node 5=300", 5},
        {"scale5=300", 5},
        {"note 133=300", 5},
        {"note -5=300", 5},
        {"note 5=" + std::string(1000, ' ') + "300", 5},
        {"[Else]\nnote 5=300", 5},
        {"note 5=300", 3},
    };
    for (const auto& entry : cases) {
        const AM_TuneFile tuning("tun", ("[Tuning]\n" + entry.line).c_str());
        BOOST_TEST(tuning.getTargetNote(5) == entry.target, entry.line);
    }
    // Failures are thrown as C strings, so the check names that type.
    BOOST_CHECK_THROW(AM_TuneFile("scl", ""), const char*);
    BOOST_CHECK_THROW(AM_TuneFile().getTargetNote(128), const char*);
}
