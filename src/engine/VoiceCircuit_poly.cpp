// Several notes at a time, and one at a time when the last key played has priority.

#include "engine/VoiceCircuit.h"
#include "foundation/Log.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// Plays the notes of one call in the poly modes and in the mono modes that use it. First
// mapNoteToVoice or noteBookkeeping writes the coming events into the voice records as key,
// velocity and time; then walkVoices takes the voices through them with handlePolyEvent, which
// starts, steals or releases and returns the time of the voice's next event. The glide reference
// has to be taken before that, while the main voice still holds the old note. The new main voice
// is chosen at the end, when the states of the voices are settled.
void AM_VoiceCircuitMin::processPoly(Call& call) {
    AM_ProcessContext& context = call.context;
    // Modulation routes move the parameters of all voices, so they keep the voices on one thread.
    call.multiCore = values.multiCore && context.routeCapacity == 0 && (isPolyMode() || call.stack > 2);

    const AM_VoiceRecord& main = voices[call.mainVoice];
    const AM_VoiceRecord& reference = isMonoMode() && values.continuousEnv ? voices[0] : main;
    // Where the main voice's glide stands now, so that a new glide can set out from there: from 60
    // to 72 at progress 0.25 gives 63. In mono mode with continuous envelopes the pitches are
    // those of voice 0.
    call.glideReference = (reference.pitch - reference.glideStart) * main.glideProgress + reference.glideStart;

    if (isPolyMode())
        mapNoteToVoice(call);
    else
        noteBookkeeping(call);

    // The old main voice stays candidate unless a note starts.
    call.candidate = call.mainVoice;
    call.releasesHangingNotes = true;
    walkVoices(call, &AM_VoiceCircuitMin::handlePolyEvent);

    // Zero means an open gate; findNearGroup takes anything else as released.
    for (int i = 0; i < numVoices; i++)
        voices[i].chunksSinceGateOff = voices[i].gate ? 0 : voices[i].chunksSinceGateOff + call.count;
    context.currentVoice = findMainVoice(call.candidate);
    checkHangingNotes();
}

/// Gives the notes of the call to groups of voices; a group plays one note. Which one the scheduler has chosen: slots
/// count from the last group down.
void AM_VoiceCircuitMin::mapNoteToVoice(Call& call) {
    // The scheduler counts in frames, the voices in chunks. A negative key ends the list.
    const int limit = call.count * k_FramesPerChunk;
    for (auto note = noteScheduler.getNextEvent(limit); note.key >= 0; note = noteScheduler.getNextEvent(limit)) {
        // With a limit of 4, slot 0 becomes group 3 and slot 3 becomes group 0.
        int group = noteScheduler.voiceLimit - note.slot - 1;
        if (mode == Poly2)
            group = findNearGroup(call, note.key, group);
        for (int i = 0; i < call.stack; i++) {
            const int index = group * call.stack + i;
            // Group 2 with a stack of 4 takes voices 8 to 11. An index past the last voice falls
            // back to voice 0.
            AM_VoiceRecord& voice = voices[index < numVoices ? index : 0];
            const bool isWaiting = voice.nextVelocity > 0 && voice.chunksTillNextEvent != AM_VoiceRecord::k_NoEvent;
            // The key is released before its waiting start was carried out. Storing the release
            // would overwrite that start and the note would be lost, so it is marked to end soon
            // instead.
            voice.endsSoon = isWaiting && note.velocity == 0 && voice.nextNoteKey1 == note.key;
            if (voice.endsSoon)
                continue;
            voice.stackIndex = i;
            voice.nextNoteKey1 = note.key;
            voice.nextVelocity = note.velocity;
            voice.chunksTillNextEvent = note.time / k_FramesPerChunk;
        }
    }
}

/// The group that plays the key, else one that released a near key, else a free one.
int AM_VoiceCircuitMin::findNearGroup(Call& call, int key, int fallback) const {
    int found = -1;
    // More than the distance between any two MIDI keys, so the first usable group wins against it.
    int nearest = 128;
    bool foundReleased = false;
    for (int group = 0; group < noteScheduler.voiceLimit && group * call.stack < numVoices; group++) {
        const AM_VoiceRecord& voice = voices[group * call.stack];
        // An event within this call has claimed the group already.
        if (voice.chunksTillNextEvent < call.count)
            continue;
        const bool isFree = voice.playing == AM_VoiceRecord::Free;
        const int distance = std::abs(voice.nextNoteKey1 - key);
        if (!isFree && distance == 0) {
            AM_STD::debugLog("found same note!");
            return group;
        }
        const bool isReleased = !isFree && voice.chunksSinceGateOff != 0;
        // A released group beats a free one at whatever distance; within the same kind the nearer
        // key wins. For key 60, a group released at 67 is preferred to a free one that last played
        // 60.
        if (isReleased ? !foundReleased || distance < nearest : isFree && !foundReleased && distance < nearest) {
            found = group;
            nearest = distance;
            foundReleased = isReleased;
        }
    }
    // Nothing is found when the groups are held by other keys or already claimed; the scheduler's
    // choice then stands.
    if (found >= 0)
        return found;
    for (int i = 0; i < std::min(noteScheduler.voiceLimit, numVoices); i++)
        AM_STD::debugLog(" %d: note note %d, playing %d chunksTillNextEvent %d, nextNoteKey1 %d, chunksSinceGateOff %d",
                         i, key, voices[i].playing, voices[i].chunksTillNextEvent, voices[i].nextNoteKey1,
                         voices[i].chunksSinceGateOff);
    AM_STD::debugLog("couldn't map voice...?!?");
    return fallback;
}

// Carries out the voice's waiting event at this chunk and returns the chunk of its next one, or
// k_NoEvent. A velocity of 0 means release.
int AM_VoiceCircuitMin::handlePolyEvent(Call& call, int index, int chunk) {
    AM_VoiceRecord& voice = voices[index];
    if (voice.nextVelocity <= 0) {
        if (call.suppressStart)
            return chunk;
        if (voice.playing == AM_VoiceRecord::Sounding) {
            release(call, index, 0, 0);
            voice.gate = false;
            // Not 0, which would mean an open gate.
            voice.chunksSinceGateOff = 1;
        }
        return AM_VoiceRecord::k_NoEvent;
    }

    int key = voice.nextNoteKey1;
    const float pitch = getPitch(key, values.transpose) + getDrift(index);
    const float velocity = voice.nextVelocity / 127.0f;

    const bool wasSounding = voice.playing == AM_VoiceRecord::Sounding;
    // A sounding voice can't jump to a new envelope start without a click, so it fades first. The
    // waiting key and velocity stay in the record, and the event comes back after the fade.
    if (wasSounding && !values.continuousEnv && isPolyMode()) {
        fadeOut(voice, 32);
        tellVoices(call.context, index, AM_VoiceEvent_Steal, velocity, pitch);
        return chunk + call.count + 31; // the note waits for the end of the fade
    }
    if (voice.playing == AM_VoiceRecord::Stolen)
        AM_STD::debugLog("oopsidoopsie - stealing a stolen note!");
    // Decided before startVoice changes the record.
    const int type = continuesEnvelopes(voice) ? AM_VoiceEvent_Continue : AM_VoiceEvent_Start;
    voice.retriggerAsNew = false;
    voice.struckKey = voice.nextNoteKey1;
    startVoice(voice, key, pitch, pitch, velocity);
    // In poly modes the sign flips once per note, at the first voice of the stack, so the whole
    // stack shares it.
    if (voice.stackIndex == 0 || isMonoMode())
        alternate = -alternate;
    voice.alternate = alternate;
    startGlide(voice, call.glideAllowed, call.glideReference);
    if (!call.suppressStart)
        tellVoices(call.context, index, type, velocity, pitch);

    if (isMonoMode() && voice.stackIndex == 0 && !values.continuousEnv) {
        // Silences sounding voices outside the new stack, once per note. With 8 voices, a stack of
        // 2 and index 0 these are voices 2 to 7. Clearing nextVelocity keeps them from starting a
        // note of their own.
        for (int i = 0; i < numVoices - call.stack; i++) {
            const int surplus = (index + i + call.stack) % numVoices;
            if (voices[surplus].playing != AM_VoiceRecord::Sounding)
                continue;
            voices[surplus].nextVelocity = 0;
            fadeOut(voices[surplus], 31);
            tellVoices(call.context, surplus, AM_VoiceEvent_Steal, velocity, pitch);
        }
    }
    if (voice.stackIndex == 0 || isPolyMode())
        call.candidate = index;
    voice.gate = true;
    voice.chunksSinceGateOff = 0;
    if (!std::exchange(voice.endsSoon, false))
        return AM_VoiceRecord::k_NoEvent;
    constexpr int shortestNote = 8;
    // Turns the voice's next event into the release that mapNoteToVoice held back, 8 chunks after
    // the start.
    voice.nextVelocity = 0;
    return chunk + shortestNote;
}

/// The voice whose modulation values the rest of the engine sees.
int AM_VoiceCircuitMin::findMainVoice(int candidate) const {
    if (voices[candidate].playing != AM_VoiceRecord::Free)
        return candidate;
    int best = candidate;
    int bestPriority = -1000000;
    for (int i = 0; i < numVoices; i++) {
        const AM_VoiceRecord& voice = voices[i];
        // The greatest number wins, so the lowest key counts negatively: -48 beats -60. On a tie
        // the earlier voice stays, and if none is sounding the candidate does.
        const int priority = values.notePriority == 0   ? voice.stackIndex
                             : values.notePriority == 1 ? -voice.nextNoteKey1
                                                        : voice.nextNoteKey1;
        if (voice.playing == AM_VoiceRecord::Sounding && priority > bestPriority) {
            best = i;
            bestPriority = priority;
        }
    }
    return best;
}
