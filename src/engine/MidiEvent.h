#pragma once

#include "storage/Serialization.h"

#include <atomic>
#include <cstdint>
#include <vector>

/// A MIDI event on its way into the engine; the fields as in AM_MidiEventType.
class AM_MidiEvent : public AM_Serializable {
public:
    AM_MidiEvent() = default;
    AM_MidiEvent(int type, int id, float field1, float field2, int timestamp)
        : type(type), id(id), field1(field1), field2(field2), timestamp(timestamp) {}

    int getSerializedSize() const override;
    std::ostream& write(std::ostream& stream) const override;
    std::istream& read(std::istream& stream) override; // leaves the event alone when the stream holds something else

    int32_t type = 0;
    int32_t id = 0;
    float field1 = 0;
    float field2 = 0;
    int32_t timestamp = 0; // frames from the start of the host's block
};

/// Events pushed from any thread during a block are read by the audio thread in the next one.
class AM_MidiEventQueue {
public:
    static constexpr int k_Capacity = 3072; // per block

    AM_MidiEventQueue();
    /// Offsets before the block count as its start. False when the queue is full: the event is lost.
    bool push(AM_MidiEvent event);
    void swap(); // audio thread, at the start of a block
    void sort(); // by timestamp; equal ones keep their order
    const AM_MidiEvent* begin() const { return reading.data(); }
    const AM_MidiEvent* end() const { return reading.data() + readCount; }

private:
    std::vector<AM_MidiEvent> reading, writing;
    int readCount = 0;
    int writeCount = 0;
    std::atomic_flag spinFlag = ATOMIC_FLAG_INIT;
    // Room for sorting without allocation.
    std::vector<AM_MidiEvent> sorted;
    std::vector<uint64_t> sortKeys;
};
