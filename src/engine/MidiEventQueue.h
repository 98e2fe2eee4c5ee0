#pragma once

#include "engine/MidiEvent.h"

#include <atomic>
#include <cstdint>
#include <vector>

/// Events pushed from any thread during a block are read by the audio thread in the next one.
class AM_MidiEventQueue {
public:
    static constexpr int k_Capacity = 3072; // per block

    AM_MidiEventQueue();
    /// Offsets before the block count as its start. False when the queue is full: an event is lost, but no note's end.
    bool push(AM_MidiEvent event);
    void swap();            // audio thread, at the start of a block
    void dropStruckNotes(); // of those that wait to be read; their ends and all else stay, in order
    void sort();            // by timestamp; equal ones keep their order
    const AM_MidiEvent* begin() const { return reading.data(); }
    const AM_MidiEvent* end() const { return reading.data() + readCount; }

private:
    AM_MidiEvent replaceLessImportant(const AM_MidiEvent& event);

    std::vector<AM_MidiEvent> reading, writing;
    int readCount = 0;
    int writeCount = 0;
    std::atomic_flag spinFlag = ATOMIC_FLAG_INIT;
    // Room for sorting without allocation.
    std::vector<AM_MidiEvent> sorted;
    std::vector<uint64_t> sortKeys;
};
