#include "storage/AudioPrefEnum.h"

#include <boost/test/unit_test.hpp>

// Reads the keys while static initialisers still run: link order must not matter.
static const SmartEnum* const foundAtStart = MidiControlSmoothing::OFF.findByName("SMOOTH");

BOOST_AUTO_TEST_CASE(audioPreferenceKeys) {
    BOOST_TEST(foundAtStart == &MidiControlSmoothing::SMOOTH);
    BOOST_TEST(MidiControlSmoothing::OFF.findByName("smooth") == nullptr);
}
