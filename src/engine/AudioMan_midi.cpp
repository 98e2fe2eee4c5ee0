// MIDI on its way from the host's threads to the modules.

#include "engine/AudioMan.h"
#include "parameters/ParameterInterface.h"

#include <algorithm>

void AM_AudioMan::handleMidiEvent(int type, int id, float field1, float field2, int timestamp) {
    if (hostName == "AULab")
        timestamp = 0;
    switch (type) {
    case AM_Midi_Parameter:
        if (parameterInterface)
            parameterInterface->setParameterByIndex(id, field1, context->sampleRateFloat, false);
        break;
    case AM_Midi_Note:
    case AM_Midi_Controller:
    case AM_Midi_PitchBend:
    case AM_Midi_ModWheel:
    case AM_Midi_Pressure:
    case AM_Midi_AllNotesOff:
    case AM_Midi_Sustain:
        if (nextReceiver)
            midiQueue.push({type, id, field1, field2, timestamp});
        midiArrived = true;
        break;
    }
}

int AM_AudioMan::processMidiData(const unsigned char* bytes, int timestamp) {
    const int channel = bytes[0] & 0x0F;
    switch (bytes[0] & 0xF0) {
    case 0x80:
        handleMidiEvent(AM_Midi_Note, channel, bytes[1], 0, timestamp);
        return 3;
    case 0x90:
        handleMidiEvent(AM_Midi_Note, channel, bytes[1], bytes[2], timestamp);
        return 3;
    case 0xA0:
        handleMidiEvent(AM_Midi_Pressure, channel, bytes[1], bytes[2] / 127.f, timestamp);
        return 3;
    case 0xB0:
        processMidiController(channel, bytes[1], bytes[2], timestamp);
        return 3;
    case 0xC0:
        if (setMidiProgram(bytes[1], nullptr))
            callHostCallback(k_HostCall_PresetName, 0);
        return 2;
    case 0xD0:
        handleMidiEvent(AM_Midi_Pressure, channel, -1, bytes[1] / 127.f, timestamp);
        return 2;
    case 0xE0:
        handleMidiEvent(AM_Midi_PitchBend, channel, 0, (bytes[2] * 128 + bytes[1] - 8192) / 8192.f, timestamp);
        return 3;
    }
    return 0;
}

/// `waiting` of the block's frames were rendered before it came: their events come at once.
void AM_AudioMan::dispatchMidiEvents(int waiting, int start, int end) {
    if (!nextReceiver)
        return;
    for (const AM_MidiEvent& event : midiQueue)
        if (const int frame = std::max(event.timestamp - waiting, 0); frame >= start && frame < end)
            nextReceiver->receiveMidiEvent(event.type, event.id, event.field1, event.field2, frame - start);
}

/// What lies behind the frames rendered belongs to the next block.
void AM_AudioMan::carryOverMidiEvents(int waiting, int renderedFrames) {
    for (const AM_MidiEvent& event : midiQueue)
        if (std::max(event.timestamp - waiting, 0) >= renderedFrames)
            midiQueue.push({event.type, event.id, event.field1, event.field2, event.timestamp - context->numFrames});
}
