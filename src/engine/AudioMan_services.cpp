// What an engine does without preferences, MIDI learn, programs and messages to the editor.

#include "engine/AudioMan.h"

#include <cstring>

// Most bodies here are empty, so that init(), onTimer() and the others can call them without
// asking what the engine offers. What remains is the counting of objects, the start of the swing,
// one preference and a fixed meaning for three controllers.
void AM_AudioMan::createInterCom() {}

void AM_AudioMan::sendInterComMessage(const char* addressee, const char* subject, const char* body) {}

void AM_AudioMan::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_CountMe) {
        ++objectCount;
    } else if (message == AM_Message_NotesStart && context->swingSync) {
        context->swingOrigin = context->songPosition;
        context->swungPosition = 0;
    }
    AM_Object::receiveMessage(sender, message, value, data);
}

void AM_AudioMan::loadPreferences() {}

// Knows a single key. Only the exact text "YES" switches it on; any other value switches it off
// and still returns true.
bool AM_AudioMan::setPreference(const char* key, const char* value) {
    if (std::strcmp(key, "BaseLatencyBuffer16"))
        return false;
    setAudioPreference(k_Pref_BaseLatencyBuffer, !std::strcmp(value, "YES"));
    return true;
}

// Mod wheel and ordinary controllers are scaled to 0..1, so 127 becomes 1; sustain and
// all-notes-off keep the raw value.
void AM_AudioMan::processMidiController(int channel, int controller, int value, int timestamp) {
    const float number = static_cast<float>(controller);
    switch (controller) {
    case 1:
        return handleMidiEvent(AM_Midi_ModWheel, channel, number, value / 127.f, timestamp);
    case 64:
        return handleMidiEvent(AM_Midi_Sustain, channel, number, static_cast<float>(value), timestamp);
    case 123:
        return handleMidiEvent(AM_Midi_AllNotesOff, channel, number, static_cast<float>(value), timestamp);
    }
    handleMidiEvent(AM_Midi_Controller, channel, number, value / 127.f, timestamp);
}

void AM_AudioMan::removeMidiAssignment(int parameter) {}
void AM_AudioMan::setMidiLearnParameter(int parameter) {}
void AM_AudioMan::addMidiLearnParameter(int parameter) {}
void AM_AudioMan::clearMidiAssignments() {}
void AM_AudioMan::saveMidiAssignments() {}
void AM_AudioMan::updateControllerSources() {}

// False tells the caller that there is no such program; the name isn't written.
bool AM_AudioMan::setMidiProgram(int program, char* name) {
    return false;
}
void AM_AudioMan::createMidiPrograms() {}
