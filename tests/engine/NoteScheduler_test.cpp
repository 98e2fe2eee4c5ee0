/*
 * Drives a note_scheduler with key and pedal events and checks which notes it hands out, at which
 * frame and in which slot. Events go in through putEvent and setSustain. They come out of
 * getNextEvent, which is asked again and again until it returns a negative key, and that ends one
 * call of 64 frames. The first test plays short written scripts, the second plays random ones and
 * looks for notes left sounding, the third watches a delayed note-off.
 */
#include "engine/NoteScheduler.h"

#include <boost/test/unit_test.hpp>

#include <map>
#include <random>
#include <sstream>

namespace {

constexpr int callFrames = 64;

/// "+60@10" note-on at frame 10, "-60" note-off at frame 0, "P" pedal down, "p@9" pedal up, "|" a call of 64 frames.
/// What the call gives is written the same way, with the slot: "+60@10:3".
std::string play(int slots, bool mono, const std::string& script) {
    // The limit and the mode are set before reset, and nothing but the script changes the
    // scheduler afterwards.
    note_scheduler scheduler;
    scheduler.voiceLimit = slots;
    scheduler.monoMode = mono;
    scheduler.reset();
    std::istringstream input(script);
    std::ostringstream output;
    for (std::string word; input >> word;) {
        if (word == "|") {
            // Set anew before each call. It does not show in the reported times: a note queued for
            // frame 0 is printed as @0.
            scheduler.timeOffset = 8;
            for (auto note = scheduler.getNextEvent(callFrames); note.key >= 0;
                 note = scheduler.getNextEvent(callFrames))
                output << (note.velocity ? "+" : "-") << note.key << "@" << note.time << ":" << note.slot << " ";
            output << "| ";
        } else {
            // Without an '@' the position is npos, so the frame is 0 and substr takes the rest of
            // the word. For "+60@10" the position is 3, and substr(1, 2) gives "60". The sign is
            // cut off first, so "+-1" asks for key -1.
            const std::size_t at = word.find('@');
            const int frame = at == std::string::npos ? 0 : std::stoi(word.substr(at + 1));
            if (word[0] == 'P' || word[0] == 'p')
                scheduler.setSustain(word[0] == 'P', frame);
            else
                scheduler.putEvent(std::stoi(word.substr(1, at - 1)), word[0] == '+' ? 100 : 0, frame);
        }
    }
    return output.str();
}

} // namespace

BOOST_AUTO_TEST_SUITE(NoteScheduler)

BOOST_AUTO_TEST_CASE(scripts) {
    // Frames count from the start of each call. In "events come in time order" the note at 70
    // comes out at 70 - 64 = 6 in the second call. In "a note lasts 128 frames at least" the note
    // starts at 10 and is released at 60, so its end moves to 138, which is frame 10 of the third
    // call.
    const struct {
        const char* what;
        // With 4 slots the first note gets slot 3. Once all are taken, the oldest note loses its
        // slot, and its own note-off later prints nothing.
        int slots;
        bool mono;
        // Every call prints "| " even when it is silent, so "| | " in the expected text means that
        // a call gave nothing. The blank at the end belongs to it.
        const char *script, *expected;
    } cases[] = {
        {"slots go from the highest down", 4, false, "+60 +62 +64 +65 |", "+60@0:3 +62@0:2 +64@0:1 +65@0:0 | "},
        {"the oldest note gives way", 4, false, "+60 +62 +64 +65 | +67@5 |",
         "+60@0:3 +62@0:2 +64@0:1 +65@0:0 | +67@5:3 | "},
        {"and its note-off has nothing to end", 2, false, "+60 +62 | +64 | -60 | -64 |",
         "+60@0:1 +62@0:0 | +64@0:1 | | -64@0:1 | "},
        {"free slots are used in the order of release", 4, false, "+60 +62 +64 +65 | -64 | -60 | +70 +71 |",
         "+60@0:3 +62@0:2 +64@0:1 +65@0:0 | -64@0:1 | -60@0:3 | +70@0:1 +71@0:3 | "},
        {"events come in time order, later ones in later calls", 4, false, "+60@40 +62@10 +64@70 | |",
         "+62@10:3 +60@40:2 | +64@6:1 | "},
        {"a note lasts 128 frames at least", 4, false, "+60@10 -60@60 | | |", "+60@10:3 | | -60@10:3 | "},
        {"a longer one ends on time", 4, false, "+60 | | | -60@7 |", "+60@0:3 | | | -60@7:3 | "},
        {"the latest held note sounds", 1, true, "+60 | +64 | -64 | -60 |", "+60@0:0 | +64@0:0 | +60@0:0 | -60@0:0 | "},
        {"a waiting note leaves silently", 1, true, "+60 | +64 | -60 | -64 |", "+60@0:0 | +64@0:0 | | -64@0:0 | "},
        {"the pedal holds notes back", 4, false, "+60 +62 | P -60 | | p -62@5 |",
         "+60@0:3 +62@0:2 | | | -60@0:3 -62@5:2 | "},
        {"a short way up ends what it held", 4, false, "+60 +62 | P -60 -62 | p@5 P@5 +64@5 | -64 |",
         "+60@0:3 +62@0:2 | | -62@5:2 -60@5:3 +64@5:1 | | "},
        {"it doesn't hold what went up before", 4, false, "+60@10 -60@20 P@20 | | |", "+60@10:3 | | -60@10:3 | "},
        {"a new note takes over what the pedal holds", 1, false, "+60 | P -60 | +62 | p |", "+60@0:0 | | +62@0:0 | | "},
        {"a key still held sounds again when the pedal goes up", 1, true, "+60 | +64 | P -64 | p | -60 |",
         "+60@0:0 | +64@0:0 | | +60@0:0 | -60@0:0 | "},
        {"unless it went up before the pedal", 1, true, "+60 | +64 | P -64 | -60 | p |",
         "+60@0:0 | +64@0:0 | | | -60@0:0 | "},
        {"a note-off too many is ignored", 4, false, "+60 | -60 -60 | |", "+60@0:3 | -60@0:3 | | "},
        {"one key twice", 4, false, "+60 | +60 | -60 | -60 |", "+60@0:3 | +60@0:2 | -60@0:3 | -60@0:2 | "},
        {"keys that do not exist", 4, false, "+128 +-1 -128 +127 |", "+127@0:3 | "},
    };
    for (const auto& c : cases)
        BOOST_TEST(play(c.slots, c.mono, c.script) == c.expected, c.what);
}

BOOST_AUTO_TEST_CASE(nothing_hangs) {
    // A fixed seed makes every execution play the same events, so a reported run number can be
    // repeated.
    std::mt19937 random(7);
    for (int run = 0; run < 600; ++run) {
        note_scheduler scheduler;
        scheduler.voiceLimit = 1 + random() % 24;
        scheduler.monoMode = run % 2;
        scheduler.reset();
        // Follows the output alone: a note-on overwrites its slot, a note-off clears it. What is
        // left at the end is a hanging note.
        std::map<int, int> sounding; // key by slot
        // Counts the presses sent for each key, whether or not a crowded queue took them. Releases
        // therefore match presses as they would on a real keyboard.
        std::map<int, int> down;
        // Two runs of three use only 6 keys, which makes the same key come up again while it is
        // still down.
        const int keys = run % 3 ? 6 : 128;
        const auto drain = [&] {
            for (auto note = scheduler.getNextEvent(callFrames); note.key >= 0;
                 note = scheduler.getNextEvent(callFrames)) {
                BOOST_REQUIRE(note.slot >= 0);
                BOOST_REQUIRE(note.slot < scheduler.voiceLimit);
                if (note.velocity)
                    sounding[note.slot] = note.key;
                else
                    sounding.erase(note.slot);
            }
        };
        for (int call = 0; call < 60; ++call) {
            // Now and then more than the queue holds.
            int frame = 0;
            for (int i = random() % (call % 20 ? 12 : 200); i > 0; --i) {
                // Frames never go backwards within a call and stop at 63, the last one of the
                // call.
                frame = std::min<int>(frame + random() % 8, callFrames - 1);
                const int key = random() % keys;
                if (random() % 20 == 0)
                    scheduler.setSustain(random() % 2, frame);
                // A key can be down twice at most. If it is down once, it is released or pressed
                // again with equal chance; if it is down twice, it is released or left alone.
                if (down[key] && random() % 2) {
                    --down[key];
                    scheduler.putEvent(key, 0, frame);
                } else if (down[key] < 2) {
                    ++down[key];
                    scheduler.putEvent(key, 1 + random() % 127, frame);
                }
            }
            drain();
        }
        for (auto& [key, count] : down) {
            for (; count; --count) {
                scheduler.putEvent(key, 0, 0);
                BOOST_REQUIRE(scheduler.getHeldCount(key) >= 0);
                // Emptied after each release, so that the queue does not fill up here and lose
                // one.
                drain();
            }
        }
        scheduler.setSustain(false, 0);
        // Four calls are 256 frames, enough for a note-off that was put back by the minimum length
        // of 128.
        for (int call = 0; call < 4; ++call)
            drain();
        for (const auto& [slot, key] : sounding)
            BOOST_ERROR("run " << run << ": slot " << slot << " plays key " << key);
        for (int key = 0; key < 128; ++key)
            BOOST_TEST(scheduler.getHeldCount(key) == 0, "run " << run << ": key " << key << " counts as held");
    }
}

// The note starts at 0 and is released at 20, but may only end at 128. The first call gives the
// note-on alone and leaves the note-off pending.
BOOST_AUTO_TEST_CASE(a_short_note_announces_its_end) {
    note_scheduler scheduler;
    scheduler.putEvent(60, 100, 0);
    BOOST_TEST(!scheduler.hasPendingNoteOff(60));
    scheduler.putEvent(60, 0, 20);
    while (scheduler.getNextEvent(callFrames).key >= 0) {
    }
    BOOST_TEST(scheduler.hasPendingNoteOff(60));
    // These calls cover frames 64 to 191, so the end at 128 falls into the second of them.
    for (int call = 0; call < 2; ++call) {
        while (scheduler.getNextEvent(callFrames).key >= 0) {
        }
    }
    BOOST_TEST(!scheduler.hasPendingNoteOff(60));
}

BOOST_AUTO_TEST_SUITE_END()
