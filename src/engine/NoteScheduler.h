#pragma once

#include <array>
#include <cstdint>

/// Stands between the MIDI input of a voice circuit and its voices: takes notes as they arrive and hands them out
/// in time order, each with a slot (a group of voices). Audio thread only; allocates nothing.
///
///     scheduler.putEvent(60, 100, frame);
///     scheduler.timeOffset = 8;
///     for (auto note = scheduler.getNextEvent(64); note.key >= 0; note = scheduler.getNextEvent(64)) ...
///
/// Always drain to the end: only then do the times of the remaining events refer to the next call.
class note_scheduler {
public:
    static constexpr int maxSlots = 24;

    struct Event {
        int32_t key = -1;     // -1: nothing left
        int32_t velocity = 0; // 0: note-off
        int32_t time = -1;    // frames from the start of the call; -1 for what waited for the pedal
        int32_t slot = -1;
    };

    int voiceLimit = maxSlots; // the number of slots; after a reset they go out from the highest down
    bool monoMode = false;     // a held note that loses its slot waits and sounds again
    int timeOffset = 0;        // frames added to arriving events

    note_scheduler() { reset(); }

    /// Forgets all notes; necessary after a change of voiceLimit or monoMode.
    void reset();
    void putEvent(int key, int velocity, int frame);
    Event getNextEvent(int limitFrames);
    void setSustain(int value);

    bool isSustaining() const { return sustain == Sustain::down; }
    /// How often a key is down, as far as its events have been handed out.
    int getHeldCount(int key) const { return heldCount[key & 127]; }
    bool isAnyKeyHeld() const;
    /// True while a note-off of the key has arrived and is still to be handed out.
    bool hasPendingNoteOff(int key) const;

private:
    static constexpr int minimumNoteFrames = 128;

    enum class Sustain { none, down, released };

    struct Note {
        int32_t key = -1; // -1: free
        int32_t velocity = 0;
        int32_t slot = -1; // -1: free or waiting
    };
    using Notes = std::array<Note, 128>;

    int numSlots() const;
    void putNoteOff(int key, int time, Event* place);
    bool endWaitingNote(int key);
    bool takeReleased(Event& result);
    bool takeNoteOff(const Event& event, Event& result);
    void takeNoteOn(const Event& event, Event& result);
    void release(Notes::iterator note);

    /// Free notes gather at the front. The latest are at the back: the last numSlots() of them hold the slots,
    /// those before them wait.
    Notes notes;
    std::array<Event, 64> events; // free ones have no key
    uint32_t releaseCounter = 0;  // releases since the last time that a note lost its slot to another
    std::array<uint32_t, maxSlots> releaseStamp{};
    std::array<bool, maxSlots> slotBusy{};
    std::array<int32_t, maxSlots> pendingRelease; // the key whose end waits for the pedal, or -1
    Sustain sustain = Sustain::none;
    std::array<uint8_t, 128> heldCount{};
    std::array<uint8_t, 128> inputCount{}; // how often a key is down, as far as its events have arrived
    uint32_t lastFrame = 0;
};
