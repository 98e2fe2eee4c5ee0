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
        int32_t time = -1;    // frames from the start of the call
        int32_t slot = -1;
    };

    int voiceLimit = maxSlots; // the number of slots; after a reset they go out from the highest down
    bool monoMode = false;     // a held note that loses its slot waits and sounds again
    int timeOffset = 0;        // frames added to arriving events

    note_scheduler() { reset(); }

    /// Forgets all notes, but not the pedal; necessary after a change of voiceLimit or monoMode.
    void reset();
    void putEvent(int key, int velocity, int frame);
    Event getNextEvent(int limitFrames);
    /// The pedal is in line with the notes: it holds the keys that go up after it went down, and a short way up and
    /// down again ends what it held.
    void setSustain(bool isDown, int frame);

    bool isSustaining() const { return sustaining; }
    /// As far as its events have arrived.
    bool isPedalDown() const { return pedalIsDown; }
    /// How often a key is down, as far as its events have been handed out.
    int getHeldCount(int key) const { return heldCount[key & 127]; }
    bool isAnyKeyHeld() const;
    bool isHeldByPedal(int key) const;
    /// True while a note-off of the key has arrived and is still to be handed out.
    bool hasPendingNoteOff(int key) const;

private:
    static constexpr int minimumNoteFrames = 128;

    static constexpr int pedalKey = 128; // of the events that are the pedal's

    struct Pending {
        int32_t key = -1;     // -1: free
        int32_t velocity = 0; // 0: note-off, or pedal up
        int32_t time = -1;    // frames from the start of the next call
        uint32_t arrival = 0; // of equal times the earliest comes first
        bool isHeld = false;  // a note-off that came while the pedal was down
    };
    struct Note {
        int32_t key = -1; // -1: free
        int32_t velocity = 0;
        int32_t slot = -1; // -1: free or waiting
    };
    using Notes = std::array<Note, 128>;

    int numSlots() const;
    int getTime(int frame);
    Pending* findFree();
    Pending* makeRoom();
    void putNoteOff(int key, int time);
    bool endWaitingNote(int key);
    int getLastReturn() const;
    bool takeReleased(Event& result);
    bool takeNoteOff(const Pending& event, Event& result);
    void takeNoteOn(const Pending& event, Event& result);
    void release(Notes::iterator note);

    /// Free notes gather at the front. The latest are at the back: the last numSlots() of them hold the slots,
    /// those before them wait.
    Notes notes;
    std::array<Pending, 64> events;
    uint32_t arrivals = 0;
    uint32_t releaseCounter = 0; // releases since the last time that a note lost its slot to another
    std::array<uint32_t, maxSlots> releaseStamp{};
    std::array<bool, maxSlots> slotBusy{};
    std::array<int32_t, maxSlots> pendingRelease; // the key whose end waits for the pedal, or -1
    bool pedalIsDown = false;                     // as far as its events have arrived
    bool sustaining = false;                      // as far as they have been handed out
    std::array<uint8_t, 128> heldCount{};
    std::array<uint8_t, 128> inputCount{}; // how often a key is down, as far as its events have arrived
    uint32_t lastFrame = 0;
};
