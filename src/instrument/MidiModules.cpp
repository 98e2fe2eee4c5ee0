/*
 * Turns raw MIDI events into typed calls that travel along a chain of links, and controller-like
 * events into a compact ControlEvent that can be stored. handleEvent picks the call by the event's
 * type; the default version of that call hands it to the next link, and the shared MM_Null end
 * drops it. fromMidiEvent folds controllers, pitch bend, mod wheel and pressure into one
 * numbering.
 */
#include "instrument/MidiModules.h"

#include "circuit/MidiEventChain.h"
#include "foundation/Log.h"

namespace {

constexpr int32_t streamMarker = 864;

} // namespace

std::ostream& ControlEvent::write(std::ostream& stream) const {
    // The marker tells read that the controller comes next; without it, the first number is the
    // controller itself.
    AM_Serialization::writeInt(stream, streamMarker);
    AM_Serialization::writeInt(stream, controller);
    return AM_Serialization::writeFloat(stream, value);
}

std::istream& ControlEvent::read(std::istream& stream) {
    AM_Serialization::readInt(stream, controller);
    if (controller == streamMarker)
        AM_Serialization::readInt(stream, controller);
    return AM_Serialization::readFloat(stream, value);
}

ControlEvent fromMidiEvent(const AM_MidiEvent& event) {
    ControlEvent control;
    control.channel = event.id;
    control.value = event.field2;
    switch (event.type) {
    case AM_Midi_Controller:
        control.controller = static_cast<int32_t>(event.field1);
        return control;
    case AM_Midi_PitchBend:
        control.controller = ControlEvent::k_PitchBend;
        return control;
    case AM_Midi_ModWheel:
        control.controller = ControlEvent::k_ModWheel;
        return control;
    case AM_Midi_Pressure:
        // Pressure joins the numbering by key: key 60 becomes 1160.
        control.controller = static_cast<int32_t>(event.field1) + ControlEvent::k_FirstPressure;
        return control;
    }
    AM_STD::debugLog("ControlEvent fromMidiEvent(AM_MidiEvent e) bad type: %d", event.type);
    control = {};
    // An unknown type leaves controller and value at 0; channel -99 tells it from a real event.
    control.channel = -99;
    return control;
}

// A missing link becomes the shared end, so a new link can forward at once. MM_Null passes itself
// and so avoids calling get() during its own construction.
MM_MidiModule::MM_MidiModule(MM_MidiModule* next) : next(next ? next : &MM_Null::get()) {}

bool MM_MidiModule::handleEvent(const AM_MidiEvent& event) {
    switch (event.type) {
    case AM_Midi_Note: {
        if (event.field1 > 127)
            return true;
        const int key = static_cast<int>(event.field1);
        if (key < 0)
            AM_STD::debugLog("key %d not in range 0-127", key);
        note(event.id, key, event.field2);
        return true;
    }
    case AM_Midi_Controller:
    case AM_Midi_PitchBend:
    case AM_Midi_ModWheel:
    case AM_Midi_Pressure:
        control(fromMidiEvent(event));
        return true;
    case AM_Midi_AllNotesOff:
        allNotesOff();
        next->handleEvent(event);
        return true;
    case AM_Midi_Sustain:
        sustain(event.field2);
        return true;
    case 9:
        event9(event.field1, event.field2);
        return true;
    case 10:
        event10(event.field1, static_cast<int>(event.field2));
        return true;
    default:
        return next->handleEvent(event);
    }
}

MM_Null& MM_Null::get() {
    static MM_Null end;
    return end;
}

void MM_Null::setNext(MM_MidiModule* link) {
    AM_ASSERT_TEXT(false, "Can't setNext on null object!");
}
