/*
 * Collects events in one vector, under a spin lock, while the audio thread reads another. swap
 * exchanges the two, and the new events stay readable until the next swap. sort works on the
 * reading side without the lock, so it belongs after swap and on the same thread.
 */
#include "engine/MidiEventQueue.h"

#include "circuit/MidiEventChain.h"
#include "foundation/Log.h"

#include <algorithm>

namespace {

struct SpinGuard {
    explicit SpinGuard(std::atomic_flag& flag) : flag(flag) {
        while (flag.test_and_set(std::memory_order_acquire))
            ;
    }
    ~SpinGuard() { flag.clear(std::memory_order_release); }
    std::atomic_flag& flag;
};

// A note whose field2 is 0 counts as a note's end, so it is neither dropped nor made to give way.
bool isStruck(const AM_MidiEvent& event) {
    return event.type == AM_Midi_Note && event.field2 > 0;
}

/// Also wheels and pressure; not the pedal, which ends notes.
bool isController(const AM_MidiEvent& event) {
    return event.type >= AM_Midi_Controller && event.type <= AM_Midi_Pressure;
}

} // namespace

AM_MidiEventQueue::AM_MidiEventQueue()
    : reading(k_Capacity), writing(k_Capacity), sorted(k_Capacity), sortKeys(k_Capacity) {}

bool AM_MidiEventQueue::push(AM_MidiEvent event) {
    event.timestamp = std::max(event.timestamp, 0);
    int excess;
    {
        const SpinGuard guard(spinFlag);
        // The count runs on past the capacity: with 3071 events waiting, excess is -1 and the last
        // place is filled; the next event gets 0 and finds the queue full.
        excess = writeCount++ - k_Capacity;
        if (excess < 0)
            writing[writeCount - 1] = event;
        else if (!isStruck(event) && !isController(event))
            event = replaceLessImportant(event);
    }
    if (excess < 0)
        return true;
    AM_STD::debugLog("BAD! difference between write and after-write pointer %d", -excess);
    AM_STD::debugLog("AM_MidiEvent( type %d, id %d, field1 %f, field2 %f, timestamp %d ) ", event.type, event.id,
                     event.field1, event.field2, event.timestamp);
    return false;
}

/// Without its end a note would hang: the oldest controller makes room, or else a note that is only about to begin.
/// Gives what is lost.
AM_MidiEvent AM_MidiEventQueue::replaceLessImportant(const AM_MidiEvent& event) {
    for (const auto givesWay : {isController, isStruck})
        if (const auto found = std::find_if(writing.begin(), writing.end(), givesWay); found != writing.end()) {
            // The later events move down by one and the new one goes last, so the order of arrival
            // stays.
            const AM_MidiEvent lost = *found;
            *std::move(found + 1, writing.end(), found) = event;
            return lost;
        }
    return event;
}

void AM_MidiEventQueue::swap() {
    const SpinGuard guard(spinFlag);
    reading.swap(writing);
    readCount = std::min(writeCount, k_Capacity);
    writeCount = 0;
}

void AM_MidiEventQueue::dropStruckNotes() {
    const SpinGuard guard(spinFlag);
    const auto begin = writing.begin();
    writeCount = static_cast<int>(std::remove_if(begin, begin + std::min(writeCount, k_Capacity), isStruck) - begin);
}

void AM_MidiEventQueue::sort() {
    const auto earlier = [](const AM_MidiEvent& a, const AM_MidiEvent& b) { return a.timestamp < b.timestamp; };
    if (std::is_sorted(begin(), end(), earlier))
        return;
    // The timestamp fills the upper 32 bits and the index the lower, so equal timestamps compare
    // by index and std::sort, which isn't stable, keeps their order. This needs timestamps that
    // aren't negative, which push ensures.
    for (int i = 0; i < readCount; ++i)
        sortKeys[i] = static_cast<uint64_t>(reading[i].timestamp) << 32 | i;
    std::sort(sortKeys.begin(), sortKeys.begin() + readCount);
    for (int i = 0; i < readCount; ++i)
        sorted[i] = reading[static_cast<uint32_t>(sortKeys[i])];
    reading.swap(sorted);
}
