#include "engine/VoiceCircuit.h"

#include "circuit/EngineServices.h"
#include "foundation/FastRandom.h"
#include "foundation/Log.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>

namespace {

// Fixed detunings of the voices in semitones, for "Drift"
constexpr float drifts[36] = {0.0f,   0.01f,   -0.01f,   0.03f,   -0.032f,  0.024f,  -0.022f,  0.008f,  -0.006f,
                              0.02f,  0.012f,  -0.012f,  0.032f,  -0.0322f, 0.0242f, -0.0222f, 0.0082f, -0.0062f,
                              0.018f, 0.015f,  -0.015f,  0.0318f, -0.0325f, 0.0245f, -0.0225f, 0.0185f, -0.0165f,
                              0.013f, 0.0113f, -0.0154f, 0.0118f, -0.0125f, 0.0145f, -0.0125f, 0.0085f, -0.0065f};

} // namespace

/// Every block routine begins like this.
template <void (AM_VoiceCircuitMin::*routine)(AM_VoiceCircuitMin::Call&)>
void AM_VoiceCircuitMin::processCall(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    auto& circuit = *static_cast<AM_VoiceCircuitMin*>(entry.module);
    for (int channel = 0; channel < context.mainLoopChannelCount; channel++)
        std::fill_n(context.getBusRow(channel) + firstChunk * k_FramesPerChunk, numChunks * k_FramesPerChunk, 0.0f);
    circuit.callFirst = firstChunk;
    circuit.noteScheduler.timeOffset = 8;
    Call call{firstChunk, numChunks, entry, context};
    call.stack = std::clamp(circuit.values.voicing, 1, 8);
    call.mainVoice = context.currentVoice;
    call.glideAllowed = circuit.noteHasSounded; // else there is no pitch to come from
    (circuit.*routine)(call);
}

AM_ProcessFunction AM_VoiceCircuitMin::getProcessFunction() {
    constexpr AM_ProcessFunction poly = processCall<&AM_VoiceCircuitMin::processPoly>;
    constexpr AM_ProcessFunction mono = processCall<&AM_VoiceCircuitMin::processMono>;
    const bool byPriority = values.notePriority != 0;
    switch (mode) {
    case Mono:
    case Legato:
        return byPriority ? mono : poly;
    case Arpeggiator:
        return noArpeggiator ? mono : processCall<&AM_VoiceCircuitMin::processArpeggiator>;
    case Duo:
        return mono;
    default:
        return noteScheduler.voiceLimit <= 1 && byPriority ? mono : poly;
    }
}

void AM_VoiceCircuitMin::reset(AM_ProcessContext& context) {
    AM_CircuitObject::reset(context);
    for (int i = 0; i < numVoices; i++)
        voices[i] = {};
    std::fill(std::begin(keyPressure), std::end(keyPressure), 0.0f);
    for (int key = 0; key < 128; key++)
        values.tuningTable[key] = static_cast<float>(key);
    noteHasSounded = false;
    noteScheduler.voiceLimit = std::min(numVoices, note_scheduler::maxSlots);
    noteScheduler.monoMode = false;
    noteScheduler.reset();
    childStrideWords = firstChild ? getFirstChildObject()->getStateSizeRecursive() / 4 : 0;
}

void AM_VoiceCircuitMin::prepare() {
    AM_CircuitObject::prepare();
    const bool goesOn = owner->isResetting();
    for (int i = 0; i < numVoices; i++) {
        if (!goesOn)
            voices[i] = {};
        else if (voices[i].playing == AM_VoiceRecord::Stolen) // the mixer has forgotten its fade
            voices[i].playing = AM_VoiceRecord::Free;
        voices[i].retriggerAsNew = true;
    }
    if (!goesOn) {
        owner->getProcessContext()->currentVoice = 0;
        noteHasSounded = false;
        restartNotes();
        std::memset(keyDown, 0, sizeof keyDown);
        writeKeysPressed();
    }
}

/// Forgets which keys are held. Voices that sound do so without one.
void AM_VoiceCircuitMin::restartNotes() {
    noteScheduler.reset();
    alternate = 1;
    arp.phase = 0;
    arp.noteCount = 0;
    arp.step = 0;
    for (int i = 0; i < numVoices; i++) {
        voices[i].gate = false;
        voices[i].nextVelocity = 0;
        voices[i].endsSoon = false;
        voices[i].chunksTillNextEvent = AM_VoiceRecord::k_NoEvent;
    }
    heldVoiceMask = 0;
    checkNotesEnd();
}

// --- MIDI

void AM_VoiceCircuitMin::handleMidiEvent(int type, int id, float field1, float field2, int timestamp) {
    const int key = static_cast<int>(field1);
    switch (type) {
    case AM_Midi_Note: {
        if (key < 0 || key > 127)
            return;
        applySettings(); // nobody reports a new priority
        const int velocity = static_cast<int>(field2);
        noteScheduler.putEvent(key, velocity, timestamp);
        if (velocity > 0)
            keyDown[key]++;
        else if (keyDown[key] > 0)
            keyDown[key]--;
        writeKeysPressed();
        break;
    }
    case AM_Midi_Pressure:
        if (key == -1)
            std::fill(std::begin(keyPressure), std::end(keyPressure), field2);
        else
            keyPressure[std::clamp(key, 0, 127)] = field2;
        break;
    case AM_Midi_AllNotesOff: {
        int held[128];
        for (int i = 0; i < 128; i++)
            held[i] = std::max<int>(noteScheduler.getHeldCount(i), keyDown[i]);
        const bool pedalIsDown = noteScheduler.isPedalDown();
        noteScheduler.setSustain(false, timestamp);
        for (int i = 0; i < 128; i++)
            for (; held[i] > 0; held[i]--)
                handleMidiEvent(AM_Midi_Note, id, static_cast<float>(i), 0, timestamp);
        noteScheduler.setSustain(pedalIsDown, timestamp); // the foot is still on it
        std::memset(keyDown, 0, sizeof keyDown);
        writeKeysPressed();
        break;
    }
    case AM_Midi_Sustain:
        noteScheduler.setSustain(field2 >= 64, timestamp); // pedals can rest above 0
        break;
    }
}

/// All of them: a state can have brought those of another time. Others read them while this writes.
void AM_VoiceCircuitMin::writeKeysPressed() {
    bool changed = false;
    for (int byte = 0; byte < 16; byte++) {
        int bits = 0;
        for (int bit = 0; bit < 8; bit++)
            bits |= (keyDown[8 * byte + bit] != 0) << bit;
        const std::atomic_ref pressed(values.keysPressed[byte]);
        if (pressed.load(std::memory_order_relaxed) != bits) {
            pressed.store(static_cast<uint8_t>(bits), std::memory_order_relaxed);
            changed = true;
        }
    }
    if (changed)
        owner->heldKeysChanged();
}

// --- Voice events

void AM_VoiceCircuitMin::tellVoices(AM_ProcessContext& context, int voice, int type, float velocity, float pitch) {
    if (context.firstVoiceEventReceiver)
        context.firstVoiceEventReceiver->triggerVoiceChain(voice, type, velocity, pitch, context);
}

/// The circuit hears its own voice events: it tells everybody when notes begin and end.
void AM_VoiceCircuitMin::triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    if (mode == Arpeggiator && !noArpeggiator)
        return;
    const uint32_t bit = 1u << (voice % 32);
    if (type == AM_VoiceEvent_Start || type == AM_VoiceEvent_Continue) {
        if (!voicesActive)
            sendMessage(0, AM_Message_NotesStart, 0, nullptr);
        voicesActive = true;
        heldVoiceMask |= bit;
        return;
    }
    heldVoiceMask &= ~bit;
    checkNotesEnd();
}

void AM_VoiceCircuitMin::checkNotesEnd() {
    const auto isHeld = [](const AM_VoiceRecord& voice) {
        return voice.playing != AM_VoiceRecord::Free && voice.nextVelocity != 0;
    };
    if (!voicesActive || std::any_of(voices.begin(), voices.begin() + numVoices, isHeld))
        return;
    voicesActive = false;
    sendMessage(0, AM_Message_NotesEnd, 0, nullptr);
}

/// From the level it has now: a voice deep in its release must not stop with a click either.
void AM_VoiceCircuitMin::fadeOut(AM_VoiceRecord& voice, int chunks) {
    voice.playing = AM_VoiceRecord::Stolen;
    voice.gate = false;
    voice.fadeRate = 1 / 127.0f;
    voice.fadeCounter = chunks;
}

void AM_VoiceCircuitMin::release(Call& call, int voice, float velocity, float pitch) {
    voices[voice].fadeRate = 1 / 448.0f;
    voices[voice].fadeCounter = 111;
    tellVoices(call.context, voice, AM_VoiceEvent_Release, velocity, pitch);
}

void AM_VoiceCircuitMin::startVoice(AM_VoiceRecord& voice, int key, float pitch, float pitch2, float velocity) {
    voice.noteIndex = key;
    voice.pitch = pitch;
    voice.pitch2 = pitch2;
    voice.velocity = velocity;
    voice.keyPressure = keyPressure[voice.struckKey];
    voice.fadeRate = 0;
    voice.gateLevel = 1;
    voice.fadeCounter = AM_VoiceRecord::k_NoFade;
    voice.playing = AM_VoiceRecord::Sounding;
    voice.random = (AM_FastRandom::next() - 1) * 2 - 1;
    const int stack = values.voicing;
    voice.stackSpread = stack > 1 ? 1 - 2.0f * voice.stackIndex / (stack - 1) : 1;
    noteHasSounded = true;
}

void AM_VoiceCircuitMin::startGlide(AM_VoiceRecord& voice, bool glides, float reference) {
    if (glides && (values.glide * 0.01f > 0 || values.glide2 * 0.01f > 0)) {
        voice.glideStart = voice.glideStart2 = (voice.pitch - reference) * (1 - values.glideRange * 0.01f) + reference;
        voice.glideProgress = voice.glideProgress2 = 0;
    } else {
        voice.glideStart = voice.pitch;
        voice.glideStart2 = voice.pitch2;
        voice.glideProgress = voice.glideProgress2 = 1;
    }
}

/// Envelopes that have been released would stay silent, so they start again.
bool AM_VoiceCircuitMin::continuesEnvelopes(const AM_VoiceRecord& voice) const {
    return values.continuousEnv && voice.playing == AM_VoiceRecord::Sounding && voice.gate && !voice.retriggerAsNew;
}

/// The pitch of a key, which becomes the key that is played.
float AM_VoiceCircuitMin::getPitch(int& key, int transpose) const {
    key += transpose;
    float pitch = static_cast<float>(key);
    if (values.tuningMode == 1) {
        key = std::clamp(key, 0, 127);
        const float tuned = values.tuningTable[key];
        constexpr float farOff = 1000; // what a broken preset holds
        pitch = std::fabs(tuned) < farOff ? tuned : static_cast<float>(key);
    }
    return pitch + 12;
}

float AM_VoiceCircuitMin::getDrift(int voice) const {
    return values.drift ? drifts[voice] : 0;
}

void AM_VoiceCircuitMin::releaseHangingNotes(Call& call, int index) {
    AM_VoiceRecord& voice = voices[index];
    const int key = voice.nextNoteKey1 & 127;
    if (noteScheduler.isSustaining() || noteScheduler.getHeldCount(key) > 0 || !voice.gate ||
        voice.chunksTillNextEvent != AM_VoiceRecord::k_NoEvent)
        return;
    flushRenders(call);
    AM_STD::debugLog("releasing hanging note");
    voice.nextVelocity = 0;
    release(call, index, 0, static_cast<float>(key));
    voice.gate = false;
    voice.chunksSinceGateOff = 1;
}

void AM_VoiceCircuitMin::checkHangingNotes() {
    if (noteScheduler.isSustaining())
        return;
    for (int i = 0; i < numVoices; i++) {
        AM_VoiceRecord& voice = voices[i];
        const int key = voice.nextNoteKey1 & 127;
        // A short note whose end still waits in the scheduler does not hang.
        if (voice.playing != AM_VoiceRecord::Sounding || voice.nextVelocity == 0 || keyDown[key] != 0 ||
            noteScheduler.hasPendingNoteOff(key))
            continue;
        voice.nextVelocity = 0;
        voice.chunksTillNextEvent = 0;
        AM_STD::debugLog("Found a hanging note. Releasing it!");
    }
}

// --- What all block routines share

/// Walks the voices, the main one last, so that its modulation values are what the rest of the engine sees. The
/// handler takes a voice's event and answers the chunks from the start of the call to its next one.
void AM_VoiceCircuitMin::walkVoices(Call& call, EventHandler handler) {
    const int last = call.context.currentVoice;
    for (int i = 0; i <= numVoices; i++) {
        if (i == last)
            continue;
        const int index = i == numVoices ? last : i;
        AM_VoiceRecord& voice = voices[index];
        int event = voice.chunksTillNextEvent;
        if (event < 0) {
            AM_STD::debugLog("chunksTillNextEvent < 0 - %d", event);
            event = 0;
        }
        if (event >= call.count) {
            if (voice.playing != AM_VoiceRecord::Free && call.releasesHangingNotes)
                releaseHangingNotes(call, index);
            render(call, index, 0, call.count);
        } else {
            render(call, index, 0, event);
            flushRenders(call); // events of one voice can reach others
            const int next = (this->*handler)(call, index, event);
            render(call, index, event, call.count - event);
            event = next;
        }
        if (event != AM_VoiceRecord::k_NoEvent)
            event = std::max(event - call.count, 0); // an event that was left as it is comes first in the next call
        voice.chunksTillNextEvent = event;
    }
    flushRenders(call); // they read the counters
    lowerFadeCounters(call.count);
    checkNotesEnd(); // also when the last note was given up before it began
}

/// Renders a voice for chunks of the call that are counted from its start, together with others.
void AM_VoiceCircuitMin::render(Call& call, int voice, int from, int count) {
    if (voices[voice].playing == AM_VoiceRecord::Free || count <= 0)
        return;
    workers.addVoice(voice, call.first + from, count);
    if (call.context.routeCapacity != 0) // routes move the parameters of all voices
        flushRenders(call);
}

void AM_VoiceCircuitMin::flushRenders(Call& call) {
    workers.render(call.entry, call.context, call.multiCore ? worthWaking : INT_MAX);
}

/// The renders of all voices fade with the same counter, so it moves on once per call.
void AM_VoiceCircuitMin::lowerFadeCounters(int chunks) {
    for (int i = 0; i < getNumEntries(); i++) {
        AM_ModuleEntry& entry = getEntry(i);
        entry.setFadeCounter(std::max(entry.getFadeCounter() - chunks, 0));
    }
}
