#include "engine/NoteScheduler.h"

#include "foundation/Log.h"

#include <algorithm>
#include <tuple>

void note_scheduler::reset() {
    notes.fill({});
    events.fill({});
    releaseCounter = 0;
    timeOffset = 0;
    releaseStamp.fill(0);
    slotBusy.fill(false);
    pendingRelease.fill(-1);
    sustaining = pedalIsDown;
    heldCount.fill(0);
    inputCount.fill(0);
}

int note_scheduler::numSlots() const {
    return std::clamp(voiceLimit, 1, maxSlots);
}

void note_scheduler::setSustain(bool isDown, int frame) {
    if (isDown == pedalIsDown)
        return;
    if (!findFree()) // as after a long bypass: then only the last one matters
        std::replace_if(
            events.begin(), events.end(), [](const Pending& event) { return event.key == pedalKey; }, Pending{});
    if (Pending* const place = makeRoom()) {
        *place = {pedalKey, isDown, getTime(frame), arrivals++};
        pedalIsDown = isDown;
    }
}

bool note_scheduler::isAnyKeyHeld() const {
    return std::any_of(heldCount.begin(), heldCount.end(), [](int count) { return count > 0; });
}

bool note_scheduler::isHeldByPedal(int key) const {
    return std::find(pendingRelease.begin(), pendingRelease.end(), key) != pendingRelease.end();
}

bool note_scheduler::hasPendingNoteOff(int key) const {
    return std::any_of(events.begin(), events.end(),
                       [&](const Pending& event) { return event.key == key && event.velocity == 0; });
}

int note_scheduler::getTime(int frame) {
    frame = std::clamp(frame, 0, 1 << 30);
    if (lastFrame > static_cast<uint32_t>(frame))
        AM_STD::debugLog("note_scheduler::putEvent lastTimeSlice %d > inTimeStamp %d", lastFrame, frame);
    lastFrame = frame;
    return frame + timeOffset;
}

note_scheduler::Pending* note_scheduler::findFree() {
    const auto place = std::find_if(events.begin(), events.end(), [](const Pending& event) { return event.key < 0; });
    return place == events.end() ? nullptr : &*place;
}

/// A note-on gives way if necessary: without a note-off or the pedal's way up its note would hang.
note_scheduler::Pending* note_scheduler::makeRoom() {
    if (Pending* const place = findFree())
        return place;
    const auto noteOn = std::find_if(events.begin(), events.end(),
                                     [](const Pending& event) { return event.velocity > 0 && event.key != pedalKey; });
    if (noteOn != events.end())
        return &*noteOn;
    AM_STD::debugLog("You have to play slower for me!");
    return nullptr;
}

void note_scheduler::putEvent(int key, int velocity, int frame) {
    if (key < 0 || key > 127)
        return;
    const int time = getTime(frame);
    if (velocity <= 0) {
        putNoteOff(key, time);
        return;
    }
    ++inputCount[key];
    if (Pending* const place = findFree())
        *place = {key, velocity, time, arrivals++};
}

/// A note that waits for a slot just leaves: nobody hears it.
bool note_scheduler::endWaitingNote(int key) {
    const auto waiting =
        std::find_if(notes.begin(), notes.end(), [&](const Note& note) { return note.key == key && note.slot < 0; });
    if (waiting == notes.end() || hasPendingNoteOff(key)) // which would find nothing to end
        return false;
    release(waiting);
    if (heldCount[key] > 0)
        --heldCount[key];
    return true;
}

/// When a voice last goes back to a waiting note, as far as its events have arrived; -1 when none does. What the pedal
/// holds keeps its voice.
int note_scheduler::getLastReturn() const {
    int time = -1;
    for (const Pending& event : events)
        if (monoMode && event.key >= 0 && event.key != pedalKey && event.velocity == 0 && !event.isHeld)
            time = std::max(time, event.time);
    return time;
}

void note_scheduler::putNoteOff(int key, int time) {
    if (inputCount[key] == 0)
        return; // one note-off too many
    --inputCount[key];
    // The pedal went down after a voice was left: it holds the note that has the voice back.
    const int lastReturn = pedalIsDown ? getLastReturn() : -1;
    if (lastReturn < 0 && endWaitingNote(key))
        return;

    int pending = 0;           // note-ons minus note-offs of this key that are still to be handed out
    Pending* noteOn = nullptr; // the one that this event ends
    for (Pending& event : events) {
        if (event.key != key)
            continue;
        pending += event.velocity > 0 ? 1 : -1;
        if (event.velocity > 0 && event.time <= time && (!noteOn || event.time > noteOn->time))
            noteOn = &event;
    }
    if (!noteOn && std::none_of(notes.begin(), notes.end(), [&](const Note& note) { return note.key == key; })) {
        // The note has lost its slot to another one. The key must not count as held for ever.
        if (heldCount[key] > 0 && heldCount[key] + pending > inputCount[key])
            --heldCount[key];
        return;
    }

    const int end = std::max({time, lastReturn, noteOn ? noteOn->time + minimumNoteFrames : 0});
    if (noteOn && !findFree())
        *noteOn = {}; // neither of the two will be heard
    else if (Pending* const place = makeRoom())
        *place = {key, 0, end, arrivals++, pedalIsDown};
}

note_scheduler::Event note_scheduler::getNextEvent(int limitFrames) {
    lastFrame = 0;
    for (;;) {
        Pending* next = nullptr;
        for (Pending& event : events) {
            if (event.key >= 0 && event.time < limitFrames &&
                (!next || std::tie(event.time, event.arrival) < std::tie(next->time, next->arrival)))
                next = &event;
        }
        if (!next) {
            for (Pending& event : events) {
                if (event.key >= 0)
                    event.time -= limitFrames;
            }
            timeOffset = std::max(0, timeOffset - limitFrames);
            return {};
        }

        Event result;
        const Pending event = *next;
        if (event.key == pedalKey) {
            sustaining = event.velocity > 0;
            if (!sustaining && takeReleased(result)) { // it stays until the last one is out
                result.time = event.time;
                return result;
            }
        }
        *next = {};
        if (event.key == pedalKey)
            continue;
        if (event.velocity > 0)
            takeNoteOn(event, result);
        else if (!takeNoteOff(event, result))
            continue;
        result.time = event.time;
        return result;
    }
}

/// One of the notes that have waited for the pedal to go up.
bool note_scheduler::takeReleased(Event& result) {
    for (int slot = 0; slot < numSlots(); ++slot) {
        if (pendingRelease[slot] < 0)
            continue;
        result = {pendingRelease[slot], 0, -1, slot};
        pendingRelease[slot] = -1;
        // A key that is still down has taken the slot over meanwhile: it sounds again.
        for (const Note& note : notes) {
            if (note.slot == slot)
                result = {note.key, note.velocity, -1, slot};
        }
        return true;
    }
    return false;
}

/// False when nobody has to hear of it now.
bool note_scheduler::takeNoteOff(const Pending& event, Event& result) {
    if (heldCount[event.key] > 0)
        --heldCount[event.key];
    const auto note =
        std::find_if(notes.begin(), notes.end(), [&](const Note& other) { return other.key == event.key; });
    if (note == notes.end())
        return false;
    const int slot = note->slot;
    release(note);
    if (slot < 0)
        return false;

    result = {event.key, 0, -1, slot};
    if (monoMode) {
        const auto latest =
            std::find_if(notes.rbegin(), notes.rend(), [](const Note& other) { return other.slot < 0; });
        if (latest != notes.rend() && latest->key >= 0) {
            latest->slot = slot;
            result = {latest->key, latest->velocity, -1, slot};
        }
    }
    if (result.velocity == 0) {
        slotBusy[slot] = false;
        releaseStamp[slot] = ++releaseCounter;
    }
    if (sustaining && event.isHeld) {
        pendingRelease[slot] = result.key;
        return false;
    }
    return true;
}

void note_scheduler::takeNoteOn(const Pending& event, Event& result) {
    ++heldCount[event.key];
    Note& oldest = notes[notes.size() - numSlots()];
    int slot = 0;
    if (oldest.slot >= 0) {
        slot = oldest.slot;
        releaseCounter = 0;
        if (monoMode)
            oldest.slot = -1;
        else
            release(notes.end() - numSlots());
    } else {
        // The one that has been free for longest, so that releases can ring out.
        uint32_t earliest = releaseCounter;
        for (int i = 0; i < numSlots(); ++i) {
            if (!slotBusy[i] && releaseStamp[i] <= earliest) {
                earliest = releaseStamp[i];
                slot = i;
            }
        }
    }
    releaseStamp[slot] = 0;
    slotBusy[slot] = true;
    pendingRelease[slot] = -1;
    result = {event.key, event.velocity, -1, slot};
    std::rotate(notes.begin(), notes.begin() + 1, notes.end());
    notes.back() = {event.key, event.velocity, slot};
}

void note_scheduler::release(Notes::iterator note) {
    std::rotate(notes.begin(), note, note + 1);
    notes.front() = {};
}
