#include "storage/AudioPrefEnum.h"

#include <boost/test/unit_test.hpp>

// Reads the keys while static initialisers still run: link order must not matter.
static const SmartEnum* const foundAtStart = MidiControlSmoothing::OFF.findByName("SMOOTH");

BOOST_AUTO_TEST_CASE(audioPreferenceKeys) {
    BOOST_TEST(foundAtStart == &MidiControlSmoothing::SMOOTH);
    BOOST_TEST(MidiControlSmoothing::OFF.findByName("smooth") == nullptr);

    struct {
        const char* key;
        const char* value;
        int number, engineIndex;
        size_t numValues;
    } const defaults[] = {
        {"SmoothMidiCtrls", "LIGHT", 1, 4, 3},    {"BaseLatencyBuffer16", "YES", 1, 1, 2},
        {"Auto Tag Features", "never", 0, -1, 3}, {"NKS Auto Map", "NO", 0, -1, 2},
        {"NKS Colour Fit", "NO", 0, -1, 2},
    };
    const AudioPreferenceList list;
    for (size_t i = 0; i < list.size(); i++) {
        BOOST_TEST(list[i]->getKey() == std::string_view(defaults[i].key));
        BOOST_TEST(list[i]->getName() == std::string_view(defaults[i].value));
        BOOST_TEST(list[i]->getValue() == defaults[i].number);
        BOOST_TEST(list[i]->getAudioManIndex() == defaults[i].engineIndex);
        BOOST_TEST(list[i]->getValues().size() == defaults[i].numValues);
    }
}
