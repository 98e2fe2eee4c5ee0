#pragma once

/// What a MIDI event means; the comments name what field1 and field2 carry.
enum AM_MidiEventType : int {
    AM_Midi_Note = 0,        // key, velocity 0-127 (0 ends the note)
    AM_Midi_Controller = 1,  // controller number, value 0-1
    AM_Midi_PitchBend = 2,   // 0, value -1 to 1
    AM_Midi_ModWheel = 3,    // 1, value 0-1
    AM_Midi_Pressure = 4,    // key or -1 for the whole channel, value 0-1
    AM_Midi_AllNotesOff = 6, // 123, controller value 0-127
    AM_Midi_Parameter = 7,   // value; the id is the parameter's index
    AM_Midi_Sustain = 8,     // 64, controller value 0-127
};

/// A link of the chain along which MIDI events travel through the engine. The id is the MIDI channel,
/// the timestamp counts frames from the start of the sub-block.
class AM_MidiEventChain {
public:
    virtual ~AM_MidiEventChain() = default;
    virtual void handleMidiEvent(int type, int id, float field1, float field2, int timestamp) {}
    virtual void receiveMidiEvent(int type, int id, float field1, float field2, int timestamp) {
        handleMidiEvent(type, id, field1, field2, timestamp);
        sendMidiEvent(type, id, field1, field2, timestamp);
    }
    virtual void sendMidiEvent(int type, int id, float field1, float field2, int timestamp) {
        if (nextReceiver)
            nextReceiver->receiveMidiEvent(type, id, field1, field2, timestamp);
    }

    AM_MidiEventChain* nextReceiver = nullptr;
};
