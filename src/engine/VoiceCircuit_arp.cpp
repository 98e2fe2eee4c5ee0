// The arpeggiator: held notes, played one step after another in time with the host.

#include "engine/VoiceCircuit.h"
#include "model/NoteRates.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr int tieGate = 5; // longer than the step: the next one continues the notes
// Phase at which the notes of a step are released, by its gate value. The last entry lies past 1,
// where the step usually wraps first: a phase of 1.03 passes 0.99 and releases, but not 1.25.
constexpr float gateEnds[6] = {0.1f, 0.25f, 0.5f, 0.75f, 0.99f, 1.25f};
// Factors on the phase advance, so 0.5 makes a step last twice as long. The index is clamped to 1
// to 4.
constexpr double durationFactors[5] = {1, 1, 0.5, 1 / 3.0, 0.25};
enum StepControl { Next, Same, First, Last };
enum Loop { Forward, Backward, ForwardBackward, BackwardForward };

} // namespace

// Moves the phase on, lets new notes change it, then schedules releases and the next step as
// events at chunk 0, which walkVoices hands to handleArpEvent. Releases come first, so that a new
// step can overwrite them on the voices it takes.
void AM_VoiceCircuitMin::processArpeggiator(Call& call) {
    const AM_VoiceRecord& main = voices[call.mainVoice];
    // Linear between start and goal: a glide from 60 to 72 at progress 0.25 has reached 63.
    call.glideReference = (main.pitch - main.glideStart) * main.glideProgress + main.glideStart;

    const AM_VoiceCircuitParams::Step& step = values.steps[arp.step];
    // Kept here because startArpStep moves arp.step on, while the tie depends on the step before.
    call.endedGate = step.gate;
    float gateEnd = gateEnds[std::clamp(step.gate, 0, tieGate)];
    const double advance = call.count * k_FramesPerChunk *
                           k_NoteRates[std::clamp(values.arpSync, 0, k_NumShortNoteRates - 1)] *
                           call.context.secondsPerFrame * call.context.tempo / 60;
    double phase = arp.phase + durationFactors[std::clamp(step.duration, 1, 4)] * advance;
    // The negated test also catches NaN. Below 2, one subtraction is enough to bring the phase
    // back under 1.
    if (!(phase < 2)) // an absurd tempo plays one step a call
        phase = 1;

    bool restart = false;
    takeArpNotes(call, phase, gateEnd, restart);
    if (phase > gateEnd || arp.noteCount < 1) {
        for (int i = 0; i < numVoices; i++) {
            if (voices[i].playing == AM_VoiceRecord::Free || voices[i].nextVelocity <= 0)
                continue;
            voices[i].nextVelocity = 0;
            voices[i].chunksTillNextEvent = 0;
        }
    }
    if (phase >= 1) {
        // The remainder carries over to keep the beat: 1.03 goes on at 0.03.
        phase -= 1;
        startArpStep(call, restart);
    }
    // Stored only now, since takeArpNotes reads the phase before the call from it.
    arp.phase = phase;
    walkVoices(call, &AM_VoiceCircuitMin::handleArpEvent);
}

/// Keeps the list of held notes. The first note after silence restarts the arpeggio.
void AM_VoiceCircuitMin::takeArpNotes(Call& call, double& phase, float& gateEnd, bool& restart) {
    const AM_VoiceCircuitParams::Step& step = values.steps[arp.step];
    const double phaseBefore = arp.phase;
    const int limit = call.count * k_FramesPerChunk;
    for (auto note = noteScheduler.getNextEvent(limit); note.key >= 0; note = noteScheduler.getNextEvent(limit)) {
        HeldNote* const end = arp.notes + arp.noteCount;
        if (note.velocity <= 0) {
            arp.noteCount = static_cast<int>(
                std::remove_if(arp.notes, end, [&](const HeldNote& held) { return held.slot == note.slot; }) -
                arp.notes);
            // If a first note follows in this call, it sets the phase to 1. That exceeds 0.25 but
            // not a tie's 1.25, so the old voices are released even in a tied step.
            if (arp.noteCount == 0)
                gateEnd = 0.25f;
            continue;
        }
        // Taken before the removal below: striking the only held key again does not restart the
        // arpeggio.
        const bool isFirst = arp.noteCount == 0;
        // What the pedal holds leaves when its slot is taken or its key struck again.
        const auto isReplaced = [&](const HeldNote& held) { return held.slot == note.slot || held.key == note.key; };
        arp.noteCount = static_cast<int>(std::remove_if(arp.notes, end, isReplaced) - arp.notes);
        if (isFirst) {
            // Makes the first step start within this call.
            phase = 1;
            // A there-and-back loop over one note has length 0 and advances the cycle at once.
            // From -1 that gives 0, so the first step stays in the lowest octave.
            arp.cycle = -1;
            arp.position = -1;
            arp.step = 0;
            call.endedGate = 0;
            restart = true;
        }
        const HeldNote held = {note.key, note.velocity, note.slot};
        constexpr int capacity = 16;
        // In order of arrival; a full list ignores the new note. The other branch sorts by key: 64
        // goes between 60 and 67, and in a full list the last entry drops out.
        if (values.arpOrder == 1) {
            if (arp.noteCount < capacity)
                arp.notes[arp.noteCount++] = held;
        } else {
            const int searched = std::min(arp.noteCount, capacity - 1);
            HeldNote* const place = std::find_if(arp.notes, arp.notes + searched,
                                                 [&](const HeldNote& other) { return other.key > note.key; });
            arp.noteCount = std::min(arp.noteCount + 1, capacity);
            std::copy_backward(place, arp.notes + arp.noteCount - 1, arp.notes + arp.noteCount);
            *place = held;
        }
        // A restart schedules the note through startArpStep. Otherwise it may join only if the
        // gate was open before this call and the step has voices left.
        if (restart || gateEnd <= phaseBefore || arp.stepNotes >= step.voices)
            continue;
        // The step's gate is still open: the note joins it.
        for (int i = 0; i < numVoices; i++) {
            const int index = (call.mainVoice + i) % numVoices;
            AM_VoiceRecord& voice = voices[index];
            if (voice.playing != AM_VoiceRecord::Free || voice.nextVelocity != 0)
                continue;
            voice.nextNoteKey1 = note.key + 12 * (std::max(arp.cycle, 0) % (values.arpOctave + 1)) + step.transpose;
            voice.struckKey = note.key;
            voice.nextVelocity = note.velocity;
            voice.chunksTillNextEvent = 0;
            call.context.currentVoice = index;
            arp.stepNotes++;
            break;
        }
    }
}

/// The place in a loop over `length` notes; advances the cycle at its end.
int AM_VoiceCircuitMin::findArpNote(int length) {
    const bool thereAndBack = values.arpLoop == ForwardBackward || values.arpLoop == BackwardForward;
    // There and back, the end notes sound once: four notes give 0 1 2 3 2 1, a loop of 6. The test
    // also catches a position left too high after keys went up.
    if (arp.position >= (thereAndBack ? 2 * length - 2 : length)) {
        arp.cycle++;
        arp.position = 0;
    }
    // The position is still -1 if the first step after a restart repeats the same note.
    const int position = std::max(arp.position, 0);
    const int mirrored = 2 * length - position - 2;
    switch (values.arpLoop) {
    case Backward:
        return length - position - 1;
    case ForwardBackward:
        return position >= length ? mirrored : position;
    case BackwardForward:
        return mirrored >= length ? position : mirrored;
    default:
        return position;
    }
}

// Selects the next step and gives its notes to voices. Without held notes the step still advances,
// but nothing is scheduled.
void AM_VoiceCircuitMin::startArpStep(Call& call, bool restart) {
    AM_ProcessContext& context = call.context;
    if (restart) {
        arp.step = 0;
        sendMessage(0, AM_Message_NotesStart, 0, nullptr);
    } else {
        arp.step = arp.step + 1 >= values.arpLoopLength ? 0 : arp.step + 1;
    }
    if (arp.noteCount == 0)
        return;

    const AM_VoiceCircuitParams::Step& step = values.steps[arp.step];
    if (step.control == Next)
        arp.position++;
    else if (step.control == First)
        arp.position = 0;
    else if (step.control == Last)
        arp.position = arp.noteCount - 1;
    const int firstNote = findArpNote(arp.noteCount);
    arp.cycle = std::max(arp.cycle, 0);
    // With arpOctave 1, cycle 3 gives 3 % 2 = 1, so 12 semitones up.
    const int shift = 12 * (arp.cycle % (values.arpOctave + 1)) + step.transpose;
    const int notes = std::min(step.voices, arp.noteCount);

    float* modulator = context.getModulationRow(firstModBuffer + 8);
    // Starts at the call's first chunk, so values written earlier in the sub-block stay.
    std::fill(modulator + call.first * k_ValuesPerChunk, modulator + k_ValuesPerSubBlock, step.mod * 0.01f);
    values.arpRunning = static_cast<float>(arp.step);

    // New notes take the voices behind the main one. After a tie they go back onto those that
    // sound: with 8 voices, main voice 4 and three notes before and now, 5 + 8 - 3 = 10 wraps to
    // voice 2.
    int index = call.mainVoice + 1;
    if (call.endedGate == tieGate && !restart)
        index += numVoices - std::min(arp.stepNotes, notes);
    arp.stepNotes = notes;
    index %= numVoices;
    for (int i = 0; i < notes; i++) {
        const HeldNote& note = arp.notes[(i + firstNote) % arp.noteCount];
        voices[index].nextNoteKey1 = note.key + shift;
        voices[index].struckKey = note.key;
        voices[index].nextVelocity = note.velocity;
        voices[index].chunksTillNextEvent = 0;
        context.currentVoice = index;
        index = (index + 1) % numVoices;
    }

    // With few voices the older ones make room early.
    const int spare = numVoices - 6;
    // With 16 voices, 10 or 5 are stolen at most; with 6 or fewer the loop does not run.
    const int steals = values.voices == 0 ? spare : values.voices == 1 ? spare / 2 : 0;
    for (int i = 0; i < steals; i++) {
        const int other = (index + 1 + i) % numVoices;
        if (voices[other].playing == AM_VoiceRecord::Sounding && voices[other].chunksTillNextEvent != 0)
            tellVoices(context, other, AM_VoiceEvent_Steal, 0, 0);
    }
}

// Releases, starts or delays the pending note. A voice still sounding without a tie fades out
// first, and its note waits in the record for the returned chunk.
int AM_VoiceCircuitMin::handleArpEvent(Call& call, int index, int chunk) {
    AM_VoiceRecord& voice = voices[index];
    const bool tied = call.endedGate >= tieGate;
    constexpr int usualTranspose = -12; // songs rely on it: "Transpose" has no effect here
    int key = voice.nextNoteKey1;
    // getPitch takes the key by reference, so startVoice gets the key as it leaves it.
    const float pitch = getPitch(key, usualTranspose) + getDrift(index);
    const float velocity = voice.nextVelocity / 127.0f;

    if (voice.nextVelocity <= 0) {
        if (voice.playing != AM_VoiceRecord::Free)
            release(call, index, velocity, pitch);
        return AM_VoiceRecord::k_NoEvent;
    }
    // The state before startVoice, which the tests further down need.
    const int playing = voice.playing;
    if (playing == AM_VoiceRecord::Sounding && !tied) {
        fadeOut(voice, 32);
        tellVoices(call.context, index, AM_VoiceEvent_Steal, velocity, pitch);
        return chunk + call.count + 31;
    }
    startVoice(voice, key, pitch, pitch, velocity);
    alternate = -alternate;
    voice.alternate = alternate;
    startGlide(voice, call.glideAllowed && (tied || values.arpGlide == 0), call.glideReference);
    // A tied note on a sounding voice only changes pitch; without a start event the modules are
    // not triggered again.
    if (!tied || playing != AM_VoiceRecord::Sounding)
        tellVoices(call.context, index, AM_VoiceEvent_Start, velocity, pitch);
    if (!call.context.firstVoiceEventReceiver && playing == AM_VoiceRecord::Free)
        std::printf("WTF?\n");
    return AM_VoiceRecord::k_NoEvent;
}
