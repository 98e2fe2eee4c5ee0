/*
 * Queues MIDI events in a TestEngine, renders blocks and compares what the engine's module has
 * recorded with the expected order and frames. An event's timestamp is an offset into the next
 * block, and the event waits in a queue until rendering reaches that frame. Recorded frames count
 * on from block to block. Several tests put a running number into field1, so that a lost or
 * swapped event shows up. The last test starts from raw bytes and looks at a chained receiver
 * instead of the module.
 */
#include "engine/TestEngine.h"

#include <atomic>
#include <boost/test/unit_test.hpp>
#include <thread>

namespace {

std::vector<int64_t> frames(const TestEngine& engine) {
    std::vector<int64_t> result;
    for (const Inverter::Event& event : engine.module->events)
        result.push_back(event.frame);
    return result;
}

} // namespace

// Key numbers tell in which order the events were queued, so the two at 70 can be told apart. The
// offset -3 is raised to 0, and 300 lies beyond two blocks of 128, so it has to survive the first
// two calls.
BOOST_AUTO_TEST_CASE(events_arrive_at_their_frames_in_order) {
    TestEngine engine;
    int key = 0;
    for (int timestamp : {70, 100, 5, -3, 70, 300})
        engine.handleMidiEvent(AM_Midi_Note, 0, key++, 100, timestamp);
    engine.render(128);
    BOOST_TEST((frames(engine) == std::vector<int64_t>{0, 5, 70, 70, 100}));
    BOOST_TEST(engine.module->events[2].field1 == 0); // the first of two at the same time
    BOOST_TEST(engine.module->events[3].field1 == 4);
    engine.render(128);
    BOOST_TEST(engine.module->events.size() == 5u);
    // The third block begins at frame 256, so offset 10 is recorded as 266. It was queued after
    // the event for 300 but still has to come out before it.
    engine.handleMidiEvent(AM_Midi_Note, 0, key, 100, 10);
    engine.render(128);
    BOOST_TEST((frames(engine) == std::vector<int64_t>{0, 5, 70, 70, 100, 266, 300}));
}

// Each block gets an event on its first and one on its last frame, numbered 2 * block and 2 *
// block + 1. The recorded numbers must therefore come out sorted. With length 1 both fall on frame
// 0, and only the order of queueing separates them.
BOOST_AUTO_TEST_CASE(events_stay_in_order_across_blocks_of_any_length) {
    for (const int length : {1, 7, 17, 100, 394}) {
        TestEngine engine;
        constexpr int blocks = 40;
        for (int block = 0; block < blocks; ++block) {
            engine.handleMidiEvent(AM_Midi_Note, 0, 2.f * block, 100, 0);
            engine.handleMidiEvent(AM_Midi_Note, 0, 2.f * block + 1, 100, length - 1);
            engine.render(length);
        }
        engine.render(16); // what the last one has left
        std::vector<float> order;
        for (const Inverter::Event& event : engine.module->events)
            order.push_back(event.field1);
        BOOST_TEST(order.size() == 2u * blocks, length);
        BOOST_TEST(std::is_sorted(order.begin(), order.end()), length);
    }
}

// Two ways of skipping queued events are tried: a block rendered under bypass, and a reset without
// rendering. The module records over the whole test, so the counts also prove that the bend is
// delivered once and not repeated.
BOOST_AUTO_TEST_CASE(notes_that_nobody_rendered_are_not_heard_later_but_wheels_stay_where_they_are) {
    for (const bool isBypassed : {false, true}) {
        TestEngine engine;
        engine.setBypass(isBypassed);
        engine.handleMidiEvent(AM_Midi_Note, 0, 60, 100, 0);
        engine.handleMidiEvent(AM_Midi_PitchBend, 0, 0.5f, 0, 0);
        if (isBypassed)
            engine.render(64);
        else
            engine.reset();
        engine.setBypass(false);
        engine.render(64);
        int notes = 0, bends = 0;
        for (const Inverter::Event& event : engine.module->events) {
            notes += event.type == AM_Midi_Note;
            bends += event.type == AM_Midi_PitchBend;
        }
        BOOST_TEST(notes == 0);
        BOOST_TEST(bends == 1);
    }
}

// One thread queues controller values 1 to 1000 while the other keeps calling reset. A reset may
// swallow older values, but the newest must be the last one the module sees, or a wheel would stay
// in a wrong place.
BOOST_TEST_DECORATOR(*boost::unit_test::label("threads"))
BOOST_AUTO_TEST_CASE(events_stay_in_order_while_the_host_resets_the_engine) {
    for (int round = 0; round < 20; ++round) {
        TestEngine engine;
        constexpr int last = 1000;
        std::atomic<bool> isPlaying{true};
        std::thread player([&] {
            for (int i = 1; i <= last; ++i)
                engine.handleMidiEvent(AM_Midi_Controller, 0, i, 0, 0);
            // Set after the last event is queued, so resets go on for as long as events are being
            // sent.
            isPlaying = false;
        });
        while (isPlaying)
            engine.reset();
        // Joined before rendering, so that value 1000 is in the queue by then.
        player.join();
        engine.render(16);
        BOOST_TEST_REQUIRE(engine.module->events.back().field1 == last);
    }
}

// The second round shows that a queue that was full once takes its whole capacity again after a
// render.
BOOST_AUTO_TEST_CASE(a_full_queue_drops_only_what_does_not_fit) {
    TestEngine engine;
    for (int round = 0; round < 2; ++round) {
        engine.module->events.clear();
        for (int i = 0; i < AM_MidiEventQueue::k_Capacity + 5; ++i)
            engine.handleMidiEvent(AM_Midi_Note, 0, i, 1, 15 - i % 16);
        engine.render(16);
        BOOST_TEST(engine.module->events.size() == size_t{AM_MidiEventQueue::k_Capacity});
        BOOST_TEST(engine.module->events.front().field1 == 15);
        BOOST_TEST(engine.module->events.back().field1 == AM_MidiEventQueue::k_Capacity - 16);
    }
}

// The queue is filled to the brim, once mostly with bends and once with nothing but note-ons. Then
// 200 note-offs and a pedal release follow. The size stays at capacity, so 201 earlier events have
// to make way for them.
BOOST_AUTO_TEST_CASE(a_full_queue_still_takes_what_ends_notes) {
    constexpr int notes = 200;
    for (const bool hasControllers : {true, false}) {
        TestEngine engine;
        for (int i = 0; i < notes; ++i)
            engine.handleMidiEvent(AM_Midi_Note, 0, i % 128, 100, 0);
        for (int i = notes; i < AM_MidiEventQueue::k_Capacity; ++i)
            engine.handleMidiEvent(hasControllers ? AM_Midi_PitchBend : AM_Midi_Note, 0, 0, 0.01f * i, 0);
        for (int i = 0; i < notes; ++i)
            engine.handleMidiEvent(AM_Midi_Note, 0, i % 128, 0, 0);
        engine.handleMidiEvent(AM_Midi_Sustain, 0, 64, 0, 0);
        engine.render(16);
        const auto& events = engine.module->events;
        BOOST_TEST(events.size() == size_t{AM_MidiEventQueue::k_Capacity});
        BOOST_TEST((events.front().type == AM_Midi_Note) == true);
        BOOST_TEST(events.back().type == AM_Midi_Sustain);
        for (int i = 0; i < notes; ++i) // behind everything that came before them
            BOOST_TEST(events[events.size() - 1 - notes + i].field1 == i % 128);
    }
}

BOOST_AUTO_TEST_CASE(one_host_gives_offsets_that_mean_nothing) {
    TestEngine engine;
    engine.setHostName("AULab");
    // For this host the offset counts as 0. Taken at its word, 5000 would lie far beyond the 16
    // frames rendered.
    engine.handleMidiEvent(AM_Midi_Note, 0, 60, 1, 5000);
    engine.render(16);
    BOOST_TEST((frames(engine) == std::vector<int64_t>{0}));
}

BOOST_AUTO_TEST_CASE(raw_bytes_become_events) {
    struct Receiver : AM_MidiEventChain {
        void handleMidiEvent(int t, int i, float a, float b, int) override { type = t, id = i, field1 = a, field2 = b; }
        // The -1 values remain if no event arrives, which is what the rows with type -1 expect.
        int type = -1, id = -1;
        float field1 = 0, field2 = 0;
    };
    const struct {
        std::array<unsigned char, 3> bytes;
        // The number of bytes used up is 0 for a status the engine passes over, such as 0xF8, and
        // for a data byte without a status, such as 0x45. The low half of the status is the
        // channel: 0x85 gives id 5. A note-off loses its release velocity, so 12 becomes 0.
        // Pressure is scaled to 0..1, and for a whole channel the key is -1. Bends join two 7-bit
        // halves: 0x40 << 7 is 8192, the middle, which gives 0.
        int consumed, type, id;
        float field1, field2;
    } cases[] = {{{0x85, 60, 12}, 3, AM_Midi_Note, 5, 60, 0},
                 {{0x90, 60, 100}, 3, AM_Midi_Note, 0, 60, 100},
                 {{0x91, 60, 0}, 3, AM_Midi_Note, 1, 60, 0},
                 {{0xA0, 60, 127}, 3, AM_Midi_Pressure, 0, 60, 1},
                 {{0xD2, 127, 0}, 2, AM_Midi_Pressure, 2, -1, 1},
                 {{0xE3, 0, 0x40}, 3, AM_Midi_PitchBend, 3, 0, 0},
                 {{0xE0, 0, 0}, 3, AM_Midi_PitchBend, 0, 0, -1},
                 {{0xB1, 120, 0}, 3, AM_Midi_AllNotesOff, 1, 123, 0}, // "all sound off"
                 {{0xB2, 121, 0}, 3, AM_Midi_Sustain, 2, 64, 0},      // "reset all controllers"
                 {{0xB0, 126, 1}, 3, -1, -1, 0, 0},
                 {{0xC0, 5, 0}, 2, -1, -1, 0, 0},
                 {{0xF8, 0, 0}, 0, -1, -1, 0, 0},
                 {{0x45, 0, 0}, 0, -1, -1, 0, 0}};
    for (const auto& test : cases) {
        TestEngine engine;
        Receiver receiver;
        engine.nextReceiver = &receiver;
        BOOST_TEST(engine.processMidiData(test.bytes.data(), 0) == test.consumed);
        engine.render(16);
        BOOST_TEST(receiver.type == test.type);
        BOOST_TEST(receiver.id == test.id);
        BOOST_TEST(receiver.field1 == test.field1);
        BOOST_TEST(receiver.field2 == test.field2);
    }
}
