/*
 * Checks how the voice circuit hands notes to voices and what modulation each note gets. Most
 * tests set parameters through a short text, play keys through a script or key(), render calls of
 * four chunks and then read either the probe's log of events or the rendered modulation rows. Time
 * moves only when something is rendered, so a key that was pressed shows its effect in the next
 * call. Random playing and checks of glides, the mixer, parameters and tunings complete the
 * scripted cases.
 */
#include "engine/VoiceEngine.h"

#include <boost/test/unit_test.hpp>

#include <cstring>
#include <map>
#include <random>
#include <set>

namespace {

// With these names Mode=1 selects Poly2, whereas in the scripts below the same number is mono. The
// array is static, so the names outlive the call.
void offerPoly2(VoiceEngine& engine) {
    static constexpr AM_VoiceCircuitMin::NamedMode modes[] = {{{"poly"}, AM_VoiceCircuitMin::Poly},
                                                              {{"poly2"}, AM_VoiceCircuitMin::Poly2}};
    engine.circuit->setModeNames(modes);
}

/// The rendered modulation values of the main voice, of one output of the circuit.
const float* getSource(VoiceEngine& engine, int output) {
    // A call of four chunks yields 16 values: [0] is the first and [15] the last one.
    return engine.context.getModulationRow(engine.circuit->getFirstModBuffer() + output);
}
// These are offsets from the first modulation buffer, so their order must be that of the circuit's
// outputs.
enum { Gate, Velocity, Pressure, KeyFollow, KeyFollow2, Alternate, Random, Stack, ArpModulator };

} // namespace

BOOST_AUTO_TEST_SUITE(Voices)

BOOST_AUTO_TEST_CASE(scripts) {
    // In a script, +60 presses key 60 and -60 lets it go, at the frame after @ if there is one. P
    // and p move the pedal down and up, A ends all notes, and Name=value sets a parameter. A |
    // renders one call of four chunks with 16 frames each, and |3 renders three.
    const struct {
        // An expected event is chunk:voice, followed by +key for a start, - for a release, x for a
        // voice that is cut off and ~key for one that goes on with a new key. In the first case |3
        // has rendered 12 chunks, so -60@32 belongs to chunk 12 + 32 / 16 = 14. A voice that is
        // cut off in chunk 5 can start again in chunk 40, 35 chunks later.
        const char *what, *setUp, *script, *expected;
    } cases[] = {
        {"notes start and end in their chunks", "", "+60@16 +62@48 |3 -60@32 -62@33 |", "1:0+60 3:1+62 14:0- 14:1- "},
        {"a short note lasts 8 chunks", "", "+60@16 -60@20 |4", "1:0+60 9:0- "},
        {"the oldest note gives way, and the new one waits for its voice", "Voices=0",
         "+60 +62 +64 +65 | +67@16 |20 -67 |", "0:0+60 0:1+62 0:2+64 0:3+65 5:0x 40:0+67 84:0- "},
        {"half of the voices by default", "Voices=1", "+1 +2 +3 +4 +5 +6 +7 +8 | +9 |9",
         "0:0+1 0:1+2 0:2+3 0:3+4 0:4+5 0:5+6 0:6+7 0:7+8 4:0x 39:0+9 "},
        {"a key that goes up before its voice is free is still heard", "Voices=0", "+60 +62 +64 +65 | +67 | -67 |11",
         "0:0+60 0:1+62 0:2+64 0:3+65 4:0x 39:0+67 47:0- "},
        {"a stack plays one note", "Voices=0 Voicing=2", "+60 +62 | +64 | -60 -62 |9",
         "0:0+60 0:1+60 0:2+62 0:3+62 4:0x 4:1x 8:2- 8:3- 39:0+64 39:1+64 "},
        {"the pedal holds", "", "+60 | P -60 |10 +60 |10 -60 |4 p |", "0:0+60 44:1+60 100:0- 100:1- "},
        {"the pedal is heard again at once", "", "P +60 +62 | -60 -62 |9 p P +64 | -64 |9",
         "0:0+60 0:1+62 40:0- 40:1- 40:2+64 "},
        {"it stays down whatever ends the notes", "", "P +60 | A |9 +62 | -62 |9 Voices=1 | +64 | -64 |9 p |",
         "0:0+60 4:0- 40:1+62 80:1x 84:0+64 124:0- "},
        {"all notes off", "", "+60 +60 P +62 | -62 | A |", "0:0+60 0:1+60 0:2+62 8:0- 8:1- 8:2- "},
        {"a change of mode ends the notes", "", "+60 +62 |2 Mode=1 | -60 |", "0:0+60 0:1+62 8:0x 8:1x "},
        {"envelopes go on when a voice is taken over", "Voices=0 ContEn=1", "+60 +62 +64 +65 | +67 | -67 |9 +68 |",
         "0:0+60 0:1+62 0:2+64 0:3+65 4:0~67 8:0- 44:0+68 "},

        {"mono: the latest key, and back", "Mode=1", "+60 | +64@32 |4 -64@16 |4 -60 |",
         "0:1+60 4:1x 6:2+64 20:2x 21:3+60 36:3- "},
        {"mono: a chord is one note", "Mode=1", "+60 +64 +67 |4 -67 -64 -60 |", "0:1+67 16:1- "},
        {"mono: continuous envelopes begin again after a release", "Mode=1 ContEn=1", "+60 |4 +64 |4 -64 -60 +62 |",
         "0:0+60 16:0~64 32:0+62 "},
        {"mono stacks take turns", "Mode=1 Voicing=2", "+60 | +64 |", "0:2+60 0:3+60 4:2x 4:4+64 4:5+64 "},
        {"mono: the highest key", "Mode=1 Prior=2", "+60 |2 +64 |2 +62 |2 -64 |2 -62 |2 -60 |",
         "0:0+60 8:0+64 24:0+62 32:0+60 40:0- "},
        {"mono: the highest key under the pedal", "Mode=1 Prior=2", "+64 +60 |2 P -64 |2 p |2 -60 |",
         "0:0+64 16:0+60 24:0- "},
        {"mono: the pedal holds the key that has just got the voice back", "Mode=1", "+60 |4 +64 |4 -64 P -60 |9 p |",
         "0:1+60 16:1x 16:2+64 32:2x 32:3+60 68:3- "},
        {"legato: the same", "Mode=2", "+60 |4 +64 |4 -64 P -60 |9 p |", "0:1+60 68:1- "},
        {"mono: the same after a short note", "Mode=1", "+60 |4 +64 -64 P -60 |9 p |",
         "0:1+60 16:1x 16:2+64 24:2x 24:3+60 52:3- "},
        {"mono: the same with the highest key", "Mode=1 Prior=2", "+60 |4 +64 |4 -64 P -60 |9 p |",
         "0:0+60 16:0+64 32:0+60 68:0- "},
        {"legato: one attack", "Mode=2", "+60 |4 +64 |4 -64 |4 -60 |4 +62 |", "0:1+60 48:1- 64:2+62 "},
        {"legato: the lowest key", "Mode=2 Prior=1", "+64 |4 +60 |4 -60 |4 -64 |4", "0:0+64 48:0- "},
        {"legato: the highest key, notes without a gap", "Mode=2 Prior=2", "+60 |4 -60 +62 |4 -62@20 +62@40 |4",
         "0:0+60 16:0+62 34:0+62 "},
        {"mono: the lowest key twice without a gap", "Mode=1 Prior=1", "+60 |4 -60 +60 |4", "0:0+60 16:0+60 "},
        {"legato: pedal and key go up as the next key goes down", "Mode=2", "+60 |4 P +64 |4 -64 |4 p -60 +67 |4 -67 |",
         "0:1+60 48:1x 48:2+67 64:2- "},
        {"duo", "Mode=4", "+48 |4 +67 |4 -48 |4 -67 |4", "0:0+48 48:0- "},

        // 1/64 at 120 beats a minute is 86 chunks; steps begin with a call
        {"arpeggio: by note, in two octaves", "Mode=3 ArSc=0", "+64 +60 +67 |160 -60 -64 -67 |",
         "0:1+60 44:1- 88:2+64 132:2- 176:3+67 216:3- 260:4+72 304:4- 348:5+76 388:5- 432:6+79 476:6- 520:7+60 "
         "560:7- 604:8+64 640:8- "},
        {"arpeggio: as played, there and back", "Mode=3 ArSc=0 ArOrd=1 ArOct=0 ArLp=2", "+64 +60 +67 |110",
         "0:1+64 44:1- 88:2+60 132:2- 176:3+67 216:3- 260:4+60 304:4- 348:5+64 388:5- 432:6+60 "},
        {"arpeggio: backwards, two notes a step, the second higher", "Mode=3 ArSc=0 ArOct=0 ArLp=1 Avoc2=2 Atrp2=12",
         "+60 +64 +67 |40", "0:1+67 44:1- 88:2+76 88:3+79 132:2- 132:3- "},
        {"arpeggio: a tie goes on without an attack", "Mode=3 ArSc=0 ArOct=0 Agte1=5", "+60 +64 |40", "0:1+60 132:1- "},
        {"arpeggio: the first note after silence begins the loop", "Mode=3 ArSc=0 ArOct=0",
         "+60 +64 |26 -60 -64 +60 +64 |26 -60 -64 |2 +60 +64 |",
         "0:1+60 44:1- 88:2+64 104:2- 104:3+60 148:3- 192:4+64 208:4- 216:5+60 "},
        {"arpeggio: a key that the pedal holds is struck again", "Mode=3 ArSc=0 ArOct=0",
         "P +60 +64 | -60 -64 | +60 +64 | -60 -64 |80", "0:1+60 44:1- 88:2+64 132:2- 176:3+60 216:3- 260:4+64 304:4- "},
        {"arpeggio: a note joins an open step", "Mode=3 ArSc=0 Avoc1=2", "+60 |5 +64 |9",
         "0:1+60 20:2+64 44:1- 44:2- "},
    };
    // In the arpeggio cases a step lasts 86.13 chunks but can only begin at a multiple of four.
    // Two steps are 172.3 chunks and give 176, three are 258.4 and give 260: each start is rounded
    // up on its own, so the delays do not add up.
    for (const auto& c : cases) {
        VoiceEngine engine(c.setUp);
        engine.play(c.script);
        const std::string events = engine.takeEvents();
        BOOST_TEST(events == c.expected, c.what << ": " << events);
    }
}

BOOST_AUTO_TEST_CASE(poly2_prefers_the_voice_of_a_near_key) {
    VoiceEngine engine("Mode=1", offerPoly2);
    // The slow release keeps both voices sounding when key 70 comes, so one of them has to be cut
    // off.
    engine.probe->releasePerValue = 0.0001f;
    engine.play("+60 +72 |4 -60 -72 |4 +70 |20 -70 |");
    // Key 70 is two keys away from 72 and ten from 60, so voice 1 gives way in chunk 32 and starts
    // again 35 chunks later.
    BOOST_TEST(engine.takeEvents() == "0:0+60 0:1+72 16:0- 16:1- 32:1x 67:1+70 112:1- ");
}

BOOST_AUTO_TEST_CASE(an_arpeggio_with_few_voices_ends_the_older_ones) {
    VoiceEngine engine("Mode=3 Voices=0 ArSc=0 ArOct=0 AMDpt1=50 AMDpt2=-25");
    engine.probe->releasePerValue = 0.0001f;
    engine.play("+60 |9");
    // Nine calls are 36 chunks, still within the first step and its 50 percent.
    BOOST_TEST(getSource(engine, ArpModulator)[15] == 0.5f);
    engine.play("|18");
    // After 27 calls the last one began at chunk 104, in the second step, which began at 88.
    BOOST_TEST(getSource(engine, ArpModulator)[0] == -0.25f);
    engine.play("|83");
    // Five released notes go on sounding. The sixth ends the oldest, voice 1, but need not wait
    // for it: it starts on voice 6 in the same chunk.
    BOOST_TEST(engine.takeEvents() ==
               "0:1+60 44:1- 88:2+60 132:2- 176:3+60 216:3- 260:4+60 304:4- 348:5+60 388:5- 432:1x 432:6+60 ");
}

/// Steps of two seconds, which many tiny calls add up.
BOOST_AUTO_TEST_CASE(a_held_arpeggio_stays_on_the_beat) {
    VoiceEngine engine("Mode=3 ArSc=6 ArOct=0 Agte1=4");
    engine.key(60, 100);
    constexpr int steps = 30, framesPerStep = 88200;
    // Each call renders a single chunk, so rounding errors would add up over 165375 of them. The
    // two extra calls leave room for a last step that comes a little late.
    for (int i = 0; i < steps * framesPerStep / k_FramesPerChunk + 2; i++)
        engine.render(0, 1);
    std::vector<int64_t> starts;
    for (const auto& events : engine.probe->events)
        for (const VoiceProbe::Event& event : events)
            if (event.type == 1)
                starts.push_back(event.chunk);
    // The first note starts at once, before any step has passed, hence one more than steps.
    BOOST_TEST(starts.size() == steps + 1u);
    // The events lie in several lists, so the last one found need not be the latest.
    const int64_t last = *std::max_element(starts.begin(), starts.end());
    BOOST_TEST(std::abs(last - steps * framesPerStep / k_FramesPerChunk) <= 1);
}

BOOST_AUTO_TEST_CASE(nothing_clicks_or_hangs) {
    const auto toText = [](const char* name, int value) {
        return std::string(" ") + name + "=" + std::to_string(value);
    };
    for (int run = 0; run < 400; run++) {
        // The run number is the seed, so within one build a failed run can be repeated from the
        // number in its message.
        std::mt19937 random(run);
        const auto pick = [&](int count) { return static_cast<int>(random() % count); };
        std::string setUp = toText("Voices", pick(3)) + toText("Voicing", pick(2) ? 1 : 1 + pick(8)) +
                            toText("Mode", pick(5)) + toText("Prior", pick(2) ? 0 : pick(3)) +
                            toText("ContEn", pick(3) == 0) + toText("ArSc", pick(17)) + toText("Porta", pick(2) * 30);
        for (const char* step : {"1", "2", "3"})
            setUp += toText((std::string("Agte") + step).c_str(), pick(6)) +
                     toText((std::string("Avoc") + step).c_str(), 1 + pick(6));
        BOOST_TEST_INFO_SCOPE("run " << run << ":" << setUp);

        VoiceEngine engine(setUp);
        engine.set("VCA1", "VCA", static_cast<float>(pick(2))); // an envelope or the gate
        std::map<int, int> down;
        bool isPedalDown = false;
        // Eight keys make repeated and overlapping presses of the same key likely; every third run
        // uses the whole keyboard.
        const int keys = run % 3 ? 8 : 128;
        for (int call = 0; call < 250; call++) {
            // Every fourth run varies the length of its calls from one to four chunks.
            const int chunks = run % 4 ? 4 : 1 + pick(4);
            int frame = 0;
            // Three of four calls bring no events and the others up to 5, but every fiftieth call
            // can bring up to 99.
            for (int events = pick(4) ? 0 : pick(call % 50 ? 6 : 100); events > 0; events--) {
                // Times never go backwards within a call and stop at its last frame.
                frame = std::min(frame + pick(12), chunks * k_FramesPerChunk - 1);
                const int key = pick(keys);
                if (pick(20) == 0) {
                    engine.pedal(isPedalDown = !isPedalDown);
                } else if (down[key] && pick(3)) {
                    // down counts the presses of each key, at most two at a time, so that later
                    // each press gets its own release.
                    down[key]--;
                    engine.key(key, 0, frame);
                } else if (down[key] < 2) {
                    down[key]++;
                    // The velocity starts at 1, because 0 lets the key go.
                    engine.key(key, 1 + pick(127), frame);
                }
            }
            if (pick(60) == 0)
                engine.play(toText(pick(2) ? "Mode" : "Prior", pick(3)));
            if (pick(60) == 0) {
                // The last frame of the call lies behind all the events above, so these notes are
                // ended as well.
                engine.endAllNotes(chunks * k_FramesPerChunk - 1);
                isPedalDown = false;
                down.clear();
            }
            engine.render(0, chunks);
        }
        for (auto& [key, count] : down)
            for (; count > 0; count--) {
                // A key that was pressed twice is let go twice, with one call or none in between.
                engine.key(key, 0);
                engine.renderCalls(pick(2));
            }
        engine.pedal(false);
        // 400 calls are about 0.58 seconds, in which every voice has to fall silent.
        engine.renderCalls(400);
        BOOST_TEST(engine.countSounding() == 0);
        // An attack alone moves by up to 0.033 a frame.
        BOOST_TEST(engine.getLargestStep() < 0.04f);
        // Drops the events of the random playing, so that a + found below can only come from the
        // new note.
        engine.takeEvents();
        engine.play("+60 |2");
        BOOST_TEST(engine.takeEvents().find('+') != std::string::npos, "no new note sounds");
    }
}

BOOST_AUTO_TEST_CASE(everybody_hears_when_notes_begin_and_end) {
    const struct {
        const char *setUp, *script;
        // What the probe was told last, when the script is over. In the case with five keys the
        // last note gets a voice after about 35 chunks and lasts 8 more, well within the 60 chunks
        // that are rendered.
        bool notesSound;
    } cases[] = {
        {"", "+60 +62 | -60 |3", true},
        {"", "+60 +62 | -60 -62 |3", false},
        {"", "P +60 | -60 |9", true},
        {"Voices=0", "+60 +61 +62 +63 +64 | -60 -61 -62 -63 |2 -64 |12", false}, // the last one waits for its voice
        {"Mode=1", "+60 | +62 | -60 -62 |9", false},
        {"", "+60 +62 | Mode=2 |", false},
        {"", "+60 +62 | Mode=3 |", false},
    };
    for (const auto& c : cases) {
        VoiceEngine engine(c.setUp);
        engine.play(c.script);
        BOOST_TEST(engine.probe->notesSound == c.notesSound, c.setUp << ": " << c.script);
    }
}

BOOST_AUTO_TEST_CASE(what_a_note_modulates) {
    // Pitch is counted from key 64 in units of 64 semitones. With Trsp=-12 key 64 comes out at 0,
    // so only the 50 cents of FTun remain, which is 0.5 / 64.
    VoiceEngine engine("Trsp=-12 PB=2 PBD=12 FTun=50");
    engine.key(64, 127);
    engine.renderCalls(1);
    const float fineTune = 0.5f / 64;
    for (int value : {0, 15}) {
        BOOST_TEST(getSource(engine, Gate)[value] == 1);
        BOOST_TEST(getSource(engine, Velocity)[value] == 1);
        BOOST_TEST(getSource(engine, KeyFollow)[value] == fineTune);
        BOOST_TEST(getSource(engine, KeyFollow2)[value] == fineTune);
        BOOST_TEST(std::fabs(getSource(engine, Alternate)[value]) == 1);
        BOOST_TEST(std::fabs(getSource(engine, Random)[value]) <= 1);
    }

    const auto send = [&](int type, float field1, float field2) {
        engine.context.firstMidiReceiver->receiveMidiEvent(type, 0, field1, field2, 0);
        engine.renderCalls(2);
    };
    send(AM_Midi_PitchBend, 0, 1);
    // Bending up uses PB, two semitones, and bending down uses PBD, twelve. The second call is
    // read, when the bend has arrived at its target.
    BOOST_TEST(getSource(engine, KeyFollow)[0] == fineTune + 2 / 64.0f);
    send(AM_Midi_PitchBend, 0, -1);
    BOOST_TEST(getSource(engine, KeyFollow)[0] == fineTune - 12 / 64.0f);

    send(AM_Midi_Pressure, -1, 1);
    // Pressure rises by 0.0003 a value, and two calls have 32 values. The whole way takes 3334
    // values or 209 calls, fewer than the 220 that follow.
    BOOST_TEST(getSource(engine, Pressure)[15] == 32 * 0.0003f, boost::test_tools::tolerance(0.001f));
    engine.renderCalls(220);
    BOOST_TEST(getSource(engine, Pressure)[15] == 1, boost::test_tools::tolerance(0.001f));

    // Pressure names the key that was pressed, so it must find its voice even if that one is
    // transposed or belongs to an arpeggio.
    for (const char* setUp : {"", "Trsp=5", "Mode=2 Prior=2", "Mode=3 Trsp=5 ArSc=4"}) {
        VoiceEngine other(setUp);
        other.play("+60 |");
        other.context.firstMidiReceiver->receiveMidiEvent(AM_Midi_Pressure, 0, 60, 1, 0);
        other.renderCalls(2);
        BOOST_TEST(getSource(other, Pressure)[15] > 0, "pressure on one key, " << setUp);
    }

    engine.probe->releasePerValue = 0.0001f;
    engine.key(64, 0);
    engine.renderCalls(14);
    // The gate falls along a square over 448 values. The last of 14 calls ends at value 223, which
    // leaves 1 - 223 / 448 = 0.502, and squared 0.252.
    const float left = 1 - (14 * 16 - 1) / 448.0f;
    BOOST_TEST(getSource(engine, Gate)[15] == left * left, boost::test_tools::tolerance(0.001f));
    BOOST_TEST(engine.countSounding() == 1);
    // 29 calls are 464 values, more than the 448 of the fall.
    engine.renderCalls(15);
    BOOST_TEST(getSource(engine, Gate)[15] == 0);
}

BOOST_AUTO_TEST_CASE(each_note_has_sources_of_its_own) {
    VoiceEngine engine;
    std::set<float> randoms;
    // Alternate is 1 or -1, so the first note always differs from this 0.
    float last = 0;
    for (int key : {60, 61, 62, 63}) {
        engine.key(key, 100);
        engine.renderCalls(2);
        BOOST_TEST(getSource(engine, Alternate)[0] != last);
        last = getSource(engine, Alternate)[0];
        randoms.insert(getSource(engine, Random)[0]);
    }
    BOOST_TEST(randoms.size() > 1u);
    engine.context.firstMidiReceiver->receiveMidiEvent(AM_Midi_Pressure, 0, 40, 1, 0); // another key's
    engine.renderCalls(200);
    BOOST_TEST(getSource(engine, Pressure)[0] == 0);
}

BOOST_AUTO_TEST_CASE(glides) {
    const struct {
        const char* setUp;
        int from, to;
        float seconds; // 0: it starts on its pitch
    } cases[] = {
        {"Mode=2 Porta=50", 60, 72, 0.5f},
        {"Mode=2 Porta=100", 60, 72, 4},
        {"Mode=2 Porta=50 Prior=2", 60, 72, 0.5f},
        {"Mode=2 Porta=50 PortaM=1", 60, 66, 0.25f},
        {"Porta=50", 60, 72, 0.5f},
        {"Porta=50 PRange=0", 60, 72, 0},
        {"Porta=0", 60, 72, 0},
    };
    for (const auto& c : cases) {
        VoiceEngine engine(c.setUp);
        engine.key(c.from, 100);
        engine.renderCalls(1);
        BOOST_TEST(getSource(engine, KeyFollow)[15] ==
                   (c.from - 64) / 64.0f); // the first note has nowhere to come from
        engine.renderCalls(20);
        engine.key(c.to, 100);
        int calls = 0;
        const float target = (c.to - 64) / 64.0f;
        // The first call is not counted, so a note that starts on its pitch gives 0. The loop
        // waits for a rising value, so a case needs a higher key in to than in from. The limit of
        // 5000 calls ends a glide that never arrives.
        for (engine.renderCalls(1); getSource(engine, KeyFollow)[15] < target - 1e-5f && calls < 5000; calls++)
            engine.renderCalls(1);
        // The tolerance of 0.005 seconds is a little over three calls.
        BOOST_TEST(std::fabs(calls * 64 / 44100.0f - c.seconds) < 0.005f, c.setUp << ": " << calls << " calls");
    }
}

BOOST_AUTO_TEST_CASE(a_first_chord_has_nowhere_to_come_from) {
    for (const char* setUp : {"Mode=0", "Mode=3 Avoc1=2"}) {
        VoiceEngine engine(std::string(setUp) + " Porta=50");
        engine.play("+60 +67 |");
        int count = 0;
        for (int i = 0; i < engine.circuit->getNumVoices(); i++) {
            const AM_VoiceRecord& voice = engine.circuit->getVoice(i);
            count += voice.playing != AM_VoiceRecord::Free;
            // A progress of 1 is a finished glide: no note of the chord may slide from another
            // one.
            BOOST_TEST((voice.playing == AM_VoiceRecord::Free || voice.glideProgress == 1), setUp << ", voice " << i);
        }
        BOOST_TEST(count == 2, setUp);
    }
}

BOOST_AUTO_TEST_CASE(a_glide_takes_its_time_whatever_the_length_of_calls) {
    for (int chunks : {1, 2, 4}) {
        VoiceEngine engine("Porta=50");
        engine.play("+60 |20 +72");
        const auto renderSeconds = [&](float seconds) {
            // Rounds up to whole calls, so at least the given time is rendered.
            for (int call = 0; call < seconds * 44100 / (chunks * k_FramesPerChunk); call++)
                engine.render(0, chunks);
            return getSource(engine, KeyFollow)[chunks * k_ValuesPerChunk - 1];
        };
        // The glide from 60 to 72 takes half a second. After half of that it is at key 66, which
        // is 2 / 64; the next 0.26 seconds bring it to the end, 8 / 64.
        BOOST_TEST(std::fabs(renderSeconds(0.25f) - 2 / 64.0f) < 0.002f, chunks << " chunks");
        BOOST_TEST(renderSeconds(0.26f) == 8 / 64.0f, chunks << " chunks");
    }
}

BOOST_AUTO_TEST_CASE(a_glide_can_change_its_mind) {
    for (const char* setUp : {"Mode=2 Porta=100", "Mode=2 Porta=100 Prior=2", "Porta=100"}) {
        VoiceEngine engine(setUp);
        engine.play("+60 |9 +72 |300");
        const float before = getSource(engine, KeyFollow)[15];
        // 300 calls are 0.44 of the four seconds, so the pitch has risen by little more than a
        // semitone and is still below key 64.
        BOOST_TEST(before < 0);
        engine.play("+84 |");
        // The glide to 84 has to begin where the one to 72 was, without a jump, even if another
        // voice plays it.
        BOOST_TEST(std::fabs(getSource(engine, KeyFollow)[0] - before) < 0.001f, setUp);
    }
}

BOOST_AUTO_TEST_CASE(the_mixer_pans_and_smooths) {
    const float half = std::sqrt(0.5f);
    const struct {
        float pan, volume, smooth, left, right;
    } cases[] = {
        {0, 100, 1, half, half},
        {0, 100, 0, half, half},
        {100, 50, 1, 0, 0.5f},
        {-100, 50, 1, 0.5f, 0},
    };
    for (const auto& c : cases) {
        VoiceEngine engine;
        engine.set("VCA1", "VCA", 1); // the gate
        engine.set("VCA1", "Pan", c.pan);
        engine.set("VCA1", "Vol", c.volume);
        engine.set("VCA1", "AttS", c.smooth);
        engine.play("+60 |");
        const float* bus = engine.context.mainBus;
        const auto isNear = [](float a, float b) { return std::fabs(a - b) < 1e-4f; };
        // With smoothing the level starts from 0, without it the first frame already has the full
        // one.
        BOOST_TEST(isNear(bus[0], c.smooth ? 0 : c.left));
        engine.play("|");
        // The left channel takes the first 64 floats of the bus and the right one the next 64, so
        // these are the last frames of both.
        BOOST_TEST(isNear(bus[63], c.left));
        BOOST_TEST(isNear(bus[127], c.right));
    }
}

BOOST_AUTO_TEST_CASE(a_module_that_is_switched_off_fades_out_once_for_all_voices) {
    struct Counter : AM_AudioObject {
        explicit Counter(AM_EngineServices* owner) : AM_AudioObject(owner, "CNT: Counter") {
            configure(AM_Type_Bypassable, 0, 1, 0, 0);
        }
        int getStateSize() override { return 0; }
        int getParameterBlockSize() override { return 0; }
        void process(int, int, AM_ModuleEntry&, AM_ProcessContext&) override { runs++; }
        int runs = 0;
    };
    // Static, so that the lambda without captures can set it.
    static Counter* counter;
    VoiceEngine engine("", [](VoiceEngine& e) { e.circuit->addChild(counter = new Counter(&e)); });
    engine.play("+60 +64@20 +67 |200");
    engine.set("VCC", "#CNT", 0);
    // Three voices make three runs a call. The fade ends within call 128, and after that the
    // module is not run at all. If each voice moved the fade on, it would be over after about 170
    // chunks, and the first count would fall short of 381.
    for (int expected : {127 * 3, 3, 0, 0}) { // 511 chunks
        counter->runs = 0;
        engine.renderCalls(expected > 3 ? 127 : 1);
        BOOST_TEST(counter->runs == expected);
    }
}

BOOST_AUTO_TEST_CASE(parameters) {
    VoiceEngine engine;
    const auto find = [&](const char* name) { return engine.findParameter("VCC", name); };
    BOOST_TEST(engine.getParameterInfo(find("Agte1"), false)->name == "Arp Gate1");
    BOOST_TEST(engine.getParameterInfo(find("AMDpt16"), false)->name == "Arp Step Mod16");
    // Holds the distance between two parameters: one that is added or removed between them changes
    // it.
    BOOST_TEST(find("AMDpt16") - find("Voices") == 131);

    // Fine tuning was half as strong once.
    for (const auto& [revision, cents] : std::map<int, float>{{0, 10}, {1, 20}, {2405, 20}, {2406, 10}, {4109, 10}}) {
        // Set anew in each round, because the message may change the value in place. Revisions 1
        // to 2405 double the 10 cents; 0 and everything from 2406 on leave them alone.
        engine.set("VCC", "FTun", 10);
        engine.host.broadcast(nullptr, 0, AM_Message_PresetRevision, revision, nullptr);
        BOOST_TEST(engine.getParameterValue(find("FTun"), false) == cents, "revision " << revision);
    }

    const auto* pressed = static_cast<const uint8_t*>(engine.getParameterText(find("KeyP")));
    // One bit stands for each key: key 60 is bit 4 of byte 7, as 60 = 7 * 8 + 4. It was pressed
    // twice and let go once, so its bit is still set.
    engine.play("+0 +60 +60 +127 -60 |");
    BOOST_TEST((pressed[0] == 1 && pressed[7] == 1 << 4 && pressed[15] == 1 << 7));
    engine.play("-0 -60 -127 |");
    BOOST_TEST((pressed[0] == 0 && pressed[7] == 0 && pressed[15] == 0));
    engine.play("+60 |");
    engine.root.prepareAll(); // a host that has stopped may never tell that the key went up
    BOOST_TEST(pressed[7] == 0);
}

BOOST_AUTO_TEST_CASE(tunings) {
    VoiceEngine engine("MTunS=1");
    auto* table = static_cast<float*>(engine.getParameterText(engine.findParameter("VCC", "MTunT")));
    // The table is read twelve places below the key, and twelve is added to what it holds: key 62
    // finds 49.5 in table[50] and sounds as 61.5.
    table[50] = 49.5f;
    table[51] = INFINITY;
    table[52] = NAN;
    // An entry that is not finite counts as its own index, so key 63 gets 51. Key 1 would lie
    // below the table and gets 0.
    for (const auto& [key, pitch] : std::map<int, float>{{62, 49.5f}, {63, 51}, {64, 52}, {1, 0}}) {
        // Ends the previous note and gives it 160 chunks to fade.
        engine.play("A |40");
        engine.key(key, 100);
        engine.renderCalls(1);
        BOOST_TEST(getSource(engine, KeyFollow)[15] == (pitch + 12 - 64) / 64, "key " << key);
    }
}

BOOST_AUTO_TEST_CASE(an_arpeggio_is_in_tune_and_never_transposed) {
    for (const char* setUp : {"Trsp=-12", "Trsp=0", "Trsp=-12 MTunS=1", "Trsp=0 MTunS=1"}) {
        VoiceEngine engine(setUp);
        auto* table = static_cast<float*>(engine.getParameterText(engine.findParameter("VCC", "MTunT")));
        table[48] = 48.5f;
        engine.play("Mode=3 +60 |");
        // Key 60 reads table[48], so with the table it sounds as 48.5 + 12 = 60.5. Trsp makes no
        // difference in either case.
        BOOST_TEST(getSource(engine, KeyFollow)[15] == (std::strstr(setUp, "MTunS") ? 60.5f : 60) / 64 - 1, setUp);
    }
}

BOOST_AUTO_TEST_SUITE_END()
