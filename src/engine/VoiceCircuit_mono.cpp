// One note at a time: the bookkeeping for the last key played, and the routine for the lowest or highest held key.

#include "engine/VoiceCircuit.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cmath>

/// Maps the notes of the call to stacks of voices. Each new note takes the stack behind the main one; in legato a
/// note that joins another keeps its stack, and the envelopes go on.
void AM_VoiceCircuitMin::noteBookkeeping(Call& call) {
    const bool continuous = values.continuousEnv != 0;
    const int limit = call.count * k_FramesPerChunk;
    int noteOns = 0;
    for (auto note = noteScheduler.getNextEvent(limit); note.key >= 0; note = noteScheduler.getNextEvent(limit)) {
        if (note.time < 0)
            AM_STD::debugLog("TimeStamp < 0 - %d", note.time);
        const int event = std::max(note.time, 0) / k_FramesPerChunk;
        const bool isNoteOn = note.velocity > 0;
        if (isNoteOn) {
            noteOns++;
        } else {
            call.suppressStart = false; // what joined another note ends with it
            constexpr int soon = 5;
            for (int i = 0; i < numVoices; i++) {
                AM_VoiceRecord& voice = voices[i];
                if (voice.chunksTillNextEvent < soon && voice.nextVelocity > 0 && voice.nextNoteKey1 == note.key) {
                    voice.nextVelocity = 0;
                    voice.chunksTillNextEvent = AM_VoiceRecord::k_NoEvent;
                }
            }
        }
        for (int i = 0; i < call.stack; i++) {
            const int sounding = continuous ? i : (call.mainVoice + i) % numVoices;
            if (!isNoteOn) {
                voices[sounding].chunksTillNextEvent = event;
                voices[sounding].nextNoteKey1 = note.key;
                voices[sounding].nextVelocity = 0;
                voices[sounding].gate = false; // a note that follows in this call starts anew
                call.releasedInCall = true;
                continue;
            }
            int target = continuous ? i : (call.mainVoice + i + call.stack) % numVoices;
            if (mode == Legato) {
                const bool keyIsDown = voices[continuous ? i : call.mainVoice].nextVelocity != 0;
                if (!keyIsDown || call.releasedInCall) {
                    call.glideAllowed = false;
                } else if (noteOns == 1 || !continuous) {
                    call.suppressStart = true;
                    target = sounding;
                }
            }
            AM_VoiceRecord& voice = voices[target];
            voice.nextNoteKey1 = note.key;
            voice.stackIndex = i;
            voice.nextVelocity =
                call.suppressStart ? static_cast<int>(std::lround(voice.velocity * 127)) : note.velocity;
            voice.chunksTillNextEvent = event;
        }
    }
}

/// Plays the lowest or highest held key, or both, on the first voices, whatever the order in which they came.
void AM_VoiceCircuitMin::processMono(Call& call) {
    const int limit = call.count * k_FramesPerChunk;
    for (auto note = noteScheduler.getNextEvent(limit); note.key >= 0; note = noteScheduler.getNextEvent(limit)) {
        for (int i = 0; i < call.stack; i++) {
            if (note.velocity > 0) {
                voices[i].stackIndex = i;
                voices[i].nextVelocity = note.velocity;
            } else if (!noteScheduler.isAnyKeyHeld()) {
                voices[i].gate = false; // a note that follows in this call starts anew
            }
            voices[i].chunksTillNextEvent = note.time / k_FramesPerChunk;
        }
    }
    call.lowKey = k_NoKey;
    call.highKey = 0;
    const bool pedalHolds = noteScheduler.isSustaining() && !noteScheduler.isAnyKeyHeld();
    for (int key = 0; key < 128; key++) {
        if (pedalHolds ? !noteScheduler.isHeldByPedal(key) : noteScheduler.getHeldCount(key) == 0)
            continue;
        call.lowKey = std::min(call.lowKey, key);
        call.highKey = key;
    }
    call.keyIsHeld = call.lowKey != k_NoKey;
    if (call.keyIsHeld && (mode == Mono || mode == Legato))
        call.lowKey = call.highKey = values.notePriority == 1 ? call.lowKey : call.highKey;

    const bool isChanged = call.lowKey != playedLowKey || call.highKey != playedHighKey;
    // Of keys that other notes have pushed out of the scheduler no event tells.
    if (isChanged && voices[0].chunksTillNextEvent >= call.count && !noteScheduler.isSustaining())
        for (int i = 0; i < call.stack; i++)
            voices[i].chunksTillNextEvent = 0;
    if (voices[0].chunksTillNextEvent < call.count) {
        call.retrigger = mode == Mono && isChanged;
        playedLowKey = call.lowKey;
        playedHighKey = call.highKey;
    }

    call.context.currentVoice = 0;
    walkVoices(call, &AM_VoiceCircuitMin::handleMonoEvent);
}

int AM_VoiceCircuitMin::handleMonoEvent(Call& call, int index, int chunk) {
    AM_VoiceRecord& voice = voices[index];
    if (index >= call.stack)
        return AM_VoiceRecord::k_NoEvent;
    int key = call.lowKey;
    int key2 = call.highKey;
    const float pitch = getPitch(key, values.transpose);
    const float pitch2 = getPitch(key2, values.transpose);
    const float velocity = voice.nextVelocity / 127.0f;

    if (!call.keyIsHeld) {
        if (voice.playing == AM_VoiceRecord::Sounding) {
            voice.fadeRate = 1 / 512.0f;
            voice.fadeCounter = 127;
            voice.gate = false;
            voice.keyPressure = keyPressure[voice.struckKey];
            voice.nextVelocity = 0;
            tellVoices(call.context, index, AM_VoiceEvent_Release, velocity, pitch);
        }
        return AM_VoiceRecord::k_NoEvent;
    }

    const bool continues = continuesEnvelopes(voice);
    voice.retriggerAsNew = false;
    float startVelocity = voice.velocity;
    if (!voice.gate) {
        startVelocity = velocity;
        call.retrigger = true;
    }
    voice.gate = true;
    voice.struckKey = call.lowKey;
    const bool glides = call.glideAllowed && (values.glide > 0 || values.glide2 > 0);
    const float from = 1 - values.glideRange * 0.01f;
    if (voice.pitch != pitch) {
        voice.glideStart += (voice.pitch - voice.glideStart) * voice.glideProgress; // as far as it has come
        voice.glideProgress = from;
    }
    if (voice.pitch2 != pitch2) {
        voice.glideStart2 += (voice.pitch2 - voice.glideStart2) * voice.glideProgress2;
        voice.glideProgress2 = from;
    }
    startVoice(voice, key, pitch, pitch2, startVelocity);
    alternate = -alternate;
    voice.alternate = alternate;
    if (!glides)
        startGlide(voice, false, 0);
    if (call.retrigger)
        tellVoices(call.context, index, continues ? AM_VoiceEvent_Continue : AM_VoiceEvent_Start, velocity, pitch);
    return AM_VoiceRecord::k_NoEvent;
}
