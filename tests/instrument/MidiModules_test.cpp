/*
 * Sends events into a chain of MIDI modules and compares what arrives at its end with the expected
 * text. handleEvent sorts an event by type and calls the matching method, and plain links hand
 * that call on until a Recorder writes it down. The other cases check the end of the chain and the
 * two stored forms of a control event.
 */
#include "instrument/MidiModules.h"

#include "circuit/MidiEventChain.h"

#include <boost/test/unit_test.hpp>

#include <sstream>

namespace {

/// Writes down what reaches it.
class Recorder : public MM_MidiModule {
public:
    // Nothing separates the entries, so an event that arrives more than once shows up as repeated
    // text.
    void note(int channel, int key, float velocity) override {
        log << "note " << channel << ' ' << key << ' ' << velocity;
    }
    void control(ControlEvent event) override {
        log << "control " << event.channel << ' ' << event.controller << ' ' << event.value;
    }
    void allNotesOff() override { log << "off"; }
    void sustain(float value) override { log << "sustain " << value; }
    void event9(float first, float second) override { log << "9 " << first << ' ' << second; }
    void event10(float first, int second) override { log << "10 " << first << ' ' << second; }

    std::ostringstream log;
};

} // namespace

BOOST_AUTO_TEST_SUITE(MidiModules)

BOOST_AUTO_TEST_CASE(events_reach_the_call_of_their_type) {
    // An empty call with known set means that the type is handled but the event is dropped, as
    // with key 128. Key 60.9 is cut to 60, and pressure adds 1100 to the key, so key 3 becomes
    // controller 1103.
    const struct {
        int type;
        float field1, field2;
        const char* call;
        bool known;
    } cases[] = {
        {AM_Midi_Note, 60.9f, 100, "note 3 60 100", true},
        {AM_Midi_Note, 128, 100, "", true},
        {AM_Midi_Note, -1, 100, "note 3 -1 100", true},
        {AM_Midi_Controller, 74, 0.5f, "control 3 74 0.5", true},
        {AM_Midi_PitchBend, 0, -1, "control 3 -1 -1", true},
        {AM_Midi_ModWheel, 0, 0.25f, "control 3 1 0.25", true},
        {AM_Midi_Pressure, 3, 1, "control 3 1103 1", true},
        {AM_Midi_Sustain, 64, 127, "sustain 127", true},
        {AM_Midi_AllNotesOff, 123, 0, "offoffoff", true}, // each link says so
        {9, 1.5f, 2.5f, "9 1.5 2.5", true},
        {10, 1.5f, 2.5f, "10 1.5 2", true},
        {5, 0, 0, "", false},
    };
    for (const auto& c : cases) {
        Recorder recorder;
        // The last link is made first, since each one takes a pointer to the next.
        MM_MidiModule second(&recorder), first(&second);
        BOOST_TEST(first.handleEvent({c.type, 3, c.field1, c.field2, 0}) == c.known);
        BOOST_TEST(recorder.log.str() == c.call);
    }
}

BOOST_AUTO_TEST_CASE(nothing_follows_the_end) {
    BOOST_CHECK_THROW(MM_Null::get().setNext(nullptr), const char*);
}

BOOST_AUTO_TEST_CASE(control_events_are_read_in_both_forms) {
    ControlEvent event = fromMidiEvent({AM_Midi_Pressure, 3, 7, 0.75f, 0});
    std::stringstream stream;
    event.write(stream);
    const std::string bytes = stream.str();
    for (const std::string& form : {bytes, bytes.substr(4)}) { // the older one has no marker
        std::stringstream input(form);
        ControlEvent copy;
        copy.read(input);
        BOOST_TEST(copy.controller == 1107);
        BOOST_TEST(copy.value == 0.75f);
    }
    // An event that is no controller gives an event with channel -99.
    BOOST_TEST(fromMidiEvent({AM_Midi_Note, 3, 60, 1, 0}).channel == -99);
}

BOOST_AUTO_TEST_SUITE_END()
