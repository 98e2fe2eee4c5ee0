/*
 * Checks the binary form of a MIDI event by writing one to a stream, reading it back and reading
 * damaged input.
 */
#include "engine/MidiEvent.h"

#include <boost/test/unit_test.hpp>

#include <sstream>

BOOST_AUTO_TEST_CASE(midi_events_travel_as_24_bytes) {
    // The length is given because the zeros inside would end the string early.
    const std::string bytes("\xE7\x03\0\0\x01\0\0\0\x03\0\0\0\0\0\0\x3F\0\0\x80\x3F\x11\0\0\0", 24);
    std::stringstream stream;
    const AM_MidiEvent event(1, 3, 0.5f, 1, 17);
    event.write(stream);
    BOOST_TEST(stream.str() == bytes);
    BOOST_TEST(event.getSerializedSize() == 24);

    AM_MidiEvent copy;
    copy.read(stream);
    BOOST_TEST(copy.type == 1);
    BOOST_TEST(copy.id == 3);
    BOOST_TEST(copy.field1 == 0.5f);
    BOOST_TEST(copy.field2 == 1);
    BOOST_TEST(copy.timestamp == 17);

    // Without the leading four bytes, reading stops right behind the first four it finds.
    std::istringstream other(bytes.substr(4));
    copy.read(other);
    BOOST_TEST(other.tellg() == 4);
    std::istringstream cut(bytes.substr(0, 10));
    BOOST_CHECK_THROW(copy.read(cut), const char*);
    BOOST_TEST(copy.timestamp == 17);
}
