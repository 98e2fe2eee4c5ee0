// MIDI on its way from the host's threads to the modules.

#include "engine/AudioMan.h"
#include "engine/PreferencesAudio.h"
#include "foundation/Log.h"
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

void AM_AudioMan::processMidiController(int channel, int controller, int value, int timestamp) {
    const float number = static_cast<float>(controller);
    switch (controller) {
    case 0:
        midiBank = value;
        AM_STD::debugLog("MidiBankSelect %d", value);
        return;
    case 1:
        handleMidiEvent(AM_Midi_ModWheel, channel, number, value / 127.f, timestamp);
        break;
    case 64:
        return handleMidiEvent(AM_Midi_Sustain, channel, number, static_cast<float>(value), timestamp);
    case 121: // "reset all controllers": hosts send it at "stop", maybe in the middle of a bend
        handleMidiEvent(AM_Midi_ModWheel, channel, 1, 0, timestamp);
        handleMidiEvent(AM_Midi_PitchBend, channel, 0, 0, timestamp);
        handleMidiEvent(AM_Midi_Pressure, channel, -1, 0, timestamp);
        return handleMidiEvent(AM_Midi_Sustain, channel, 64, 0, timestamp);
    case 120: // "all sound off", for which panic buttons stand as well
    case 123: // hosts send it at "stop", too, and the song says anew when its pedal goes down
        handleMidiEvent(AM_Midi_Sustain, channel, 64, 0, timestamp);
        return handleMidiEvent(AM_Midi_AllNotesOff, channel, 123, static_cast<float>(value), timestamp);
    }
    if (controller >= 120) // messages to the whole channel
        return;
    handleMidiEvent(AM_Midi_Controller, channel, number, value / 127.f, timestamp);
    midiLearn.handleController(channel, controller, value);
}

void AM_AudioMan::setMidiLearnParameter(int parameter) {
    midiLearn.waitForOnly(parameter);
}

void AM_AudioMan::addMidiLearnParameter(int parameter) {
    midiLearn.waitFor(parameter);
}

void AM_AudioMan::removeMidiAssignment(int parameter) {
    midiLearn.exchange();
    if (AM_PreferencesAudio* preferences = getPreferences())
        preferences->getMidiAssignMap().removeAssignsOfParameter(parameter);
    saveMidiAssignments();
}

void AM_AudioMan::clearMidiAssignments() {
    midiLearn.exchange();
    if (AM_PreferencesAudio* preferences = getPreferences())
        preferences->getMidiAssignMap().setNumberOfMIDIassigns(0);
    saveMidiAssignments();
}

void AM_AudioMan::saveMidiAssignments() {
    AM_PreferencesAudio* preferences = getPreferences();
    if (!preferences)
        return;
    midiLearn.exchange();
    if (preferences->getMidiAssignMap().isSaved())
        return; // an engine that is only asked what it is writes nothing
    preferences->saveMidiAssignMap(*getFilesystem(), *this, interCom);
    writeMidiBankCache();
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
