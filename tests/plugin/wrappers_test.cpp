/// What every host relies on, whatever interface it loads the plug-in through.
#include "plugin/HostValue.h"
#include "plugin/Wrappers.h"
#include "support/Playing.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <thread>
#include <xmmintrin.h>

BOOST_AUTO_TEST_SUITE(Wrappers)

BOOST_AUTO_TEST_CASE(whole_numbers_come_back_from_hosts) {
    // The host sends value / maxValue as a rounded float, for example 0.33333334 for 1 of 3, and
    // multiplying back can land a hair beside the whole number. Each pair up to 128 has to come
    // out exactly.
    AM_ParamInfo info;
    for (int highest = 1; highest <= 128; ++highest)
        for (int value = 0; value <= highest; ++value) {
            info.maxValue = float(highest);
            BOOST_REQUIRE(fromHostValue(info, float(value) / info.maxValue) == value);
        }
}

// The host is a temporary and is gone at the end of its statement, so the second count() sees what
// loading, asking and unloading have left behind.
EVERY_WRAPPER(a_scan_leaves_nothing_behind) {
    const long before = count();
    BOOST_TEST(PluginHost::load(plugin)->getNumParameters() > 0);
    BOOST_TEST(count() == before);
}

EVERY_WRAPPER(a_note_sounds_and_ends) {
    for (const int block : {64, 100, 512}) {
        const auto host = PluginHost::load(plugin, {.blockSize = block});
        host->start();
        // About 24000 frames whatever the block size: 375 blocks of 64, 240 of 100, and 46 of 512,
        // as the division rounds down.
        const int blocks = 24000 / block;
        BOOST_TEST(renderPeak(*host, blocks) < 1e-4f);
        BOOST_TEST(renderPeak(*host, blocks, {noteOn}) > 0.01f);
        renderPeak(*host, 20 * blocks, {noteOff});
        BOOST_TEST(renderPeak(*host, blocks) < 1e-4f);
    }
}

EVERY_WRAPPER(the_pedal_holds_what_it_should) {
    // Controller 64 is the sustain pedal, and MIDI takes values from 64 up as down, which is why
    // 40 must not hold.
    const auto pedal = [](int frame, uint8_t value) { return MidiMessage{frame, {0xB0, 64, value}}; };
    const MidiMessage keyUp{10, {0x80, 60, 0}};
    // Rows count from 0, as in the message below. At equal frames the order of the list decides:
    // in row 1 key and pedal both come at frame 10, the key first, so the note ends. In row 3 the
    // pedal goes up and down again within frame 20, and even that gap must release the note. In
    // row 4 message 123, all notes off, also ends the hold: the key struck at 30 and released at
    // 300 fades although the pedal never came up.
    const struct {
        std::vector<MidiMessage> messages; // in one block, while the note sounds
        bool holds;
    } cases[] = {
        {{pedal(5, 127), keyUp}, true},
        {{keyUp, pedal(10, 127)}, false},
        {{pedal(5, 40), keyUp}, false},
        {{pedal(5, 127), keyUp, pedal(20, 0), pedal(20, 127)}, false},
        {{pedal(5, 127), keyUp, {20, {0xB0, 123, 0}}, {30, {0x90, 60, 100}}, {300, {0x80, 60, 0}}}, false},
    };
    // c has to be a reference, since &c - cases works out the number of the row from its address.
    for (const auto& c : cases) {
        const auto host = PluginHost::load(plugin, {.blockSize = 512});
        host->start();
        renderPeak(*host, 20, {noteOn});
        renderPeak(*host, 1000, c.messages);
        BOOST_TEST((renderPeak(*host, 40) > 1e-4f) == c.holds, "case " << &c - cases);
    }
}

BOOST_FIXTURE_TEST_CASE(they_sound_the_same, ProductFolder) {
    const auto one = PluginHost::load(QUILLANE_LIBRARY), other = PluginHost::load(QUILLANE_BUNDLE);
    const std::vector<MidiMessage> song[] = {
        {{0, {0x90, 48, 127}}, {100, {0x90, 55, 1}}}, {{7, {0xB0, 1, 90}}},
        {{0, {0xE0, 0, 96}}, {300, {0x90, 64, 77}}},  {{20, {0xD0, 64, 0}}, {30, {0x80, 48, 0}}},
        {{0, {0xB0, 64, 127}}, {200, {0x80, 55, 0}}}, {}};
    for (PluginHost* host : {one.get(), other.get()}) {
        host->setParameter(27, 0.3f); // an attack slow enough to hear when it begins
        host->start();
    }
    float peak = 0;
    for (int block = 0; block < 60; ++block) {
        // Blocks 0 to 9 take entry 0 and blocks 50 to 59 the empty entry 5, but only the first
        // block of each ten sends its messages.
        const auto& messages = song[std::min<size_t>(size_t(block) / 10, 5)];
        for (PluginHost* host : {one.get(), other.get()}) {
            host->setTransport({.quarter = block * 0.02, .tempo = 110, .numerator = 3});
            host->render(512, block % 10 ? std::vector<MidiMessage>() : messages);
        }
        for (int channel = 0; channel < 2; ++channel) {
            BOOST_REQUIRE(
                std::equal(one->getOutput(channel), one->getOutput(channel) + 512, other->getOutput(channel)));
            peak = std::max(peak, *std::max_element(one->getOutput(channel), one->getOutput(channel) + 512));
        }
    }
    // Two silent plug-ins would agree as well, so something must have been heard.
    BOOST_TEST(peak > 0.01f);
}

EVERY_WRAPPER(automation_sets_what_it_says) {
    const auto host = PluginHost::load(plugin);
    host->start();
    BOOST_TEST(host->getNumParameters() == 79);
    for (int i = 0; i < host->getNumParameters(); ++i) {
        const std::string name = host->getParameterName(i);
        for (const float value : {0.0f, 1.0f}) {
            host->setParameter(i, value);
            host->render(64);
            // Taking the expected value from the host itself lets this parameter pass in both
            // rounds, as it can't become both 0 and 1.
            const float expected = name.ends_with("Voice Stack") ? host->getParameter(i) : value; // has only one value
            BOOST_TEST(host->getParameter(i) == expected, name);
        }
    }
    host->setParameter(0, 0.25f);
    host->setParameter(0, notANumber);
    host->render(64);
    BOOST_TEST(host->getParameter(0) == 0.25f);
    // These are the neighbours of the valid range, -1 and 79, and the extremes of the type.
    // Reading must give 0 even right after 1 was set.
    for (const int32_t index : {-1, host->getNumParameters(), INT32_MAX, INT32_MIN}) {
        host->setParameter(index, 1);
        BOOST_TEST(host->getParameter(index) == 0);
        BOOST_TEST(host->getParameterName(index) == "");
    }
}

BOOST_TEST_DECORATOR(*boost::unit_test::label("threads"))
EVERY_WRAPPER(a_new_latency_is_announced_where_hosts_expect_it) {
    write(data / "Support" / "com.orvi.Quillane.Preferences.txt",
          "V_PROPERTY name='Preference' id='0' value='AudioPrefs:BaseLatencyBuffer16:NO'\n");
    const auto host = PluginHost::load(plugin, {.blockSize = 512});
    BOOST_TEST_REQUIRE(host->getLatency() == 0);
    host->start();
    renderPeak(*host, 2);
    // Stands for any call a host makes outside of rendering. The new latency is to be announced
    // during such a call and not during render(): the loop checks after each block that ioChanges
    // is still 0, and only then asks.
    const auto askAnything = [&] { host->getParameterText(0); };
    askAnything();
    BOOST_TEST(host->ioChanges == 0);

    // No whole chunks: from here on a buffer helps out. The engine says so on its own thread, whenever that gets to
    // run.
    for (int i = 0; i < 3000 && host->ioChanges == 0; ++i) {
        // 100 frames are six chunks of 16 with 4 left over. With the pause, 3000 rounds give the
        // engine's thread at least 30 seconds.
        host->render(100);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        BOOST_TEST_REQUIRE(host->ioChanges == 0);
        askAnything();
    }
    // Asks once more, so that an announcement made twice would show as 2.
    askAnything();
    BOOST_TEST(host->ioChanges == 1);
    BOOST_TEST(host->getLatency() == 16);
}

BOOST_TEST_DECORATOR(*boost::unit_test::label("threads"))
EVERY_WRAPPER(an_instance_may_go_while_its_engine_reports) {
    for (int milliseconds = 40; milliseconds < 60; ++milliseconds) { // it tells which keys are held every 50
        // Destroyed at the end of each round with the note still held, after 40 to 59 ms, so that
        // the rounds approach the report at 50 ms from both sides.
        const auto host = PluginHost::load(plugin);
        host->start();
        host->render(512, {{noteOn}});
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    }
}

EVERY_WRAPPER(any_transport_gives_music) {
    // The rows go to one instance in turn, so each also starts from whatever position and tempo
    // the row before has left. No number, far too large, close to zero and negative all have to be
    // survived.
    const struct {
        double quarter, barStart, tempo;
        int numerator, denominator;
    } table[] = {{0, 0, 0, 0, 0},
                 {notANumber, notANumber, notANumber, 4, 4},
                 {1e300, -1e300, 1e300, INT32_MAX, 1},
                 {-8, 0, 1e-300, 1, INT32_MAX},
                 {5, 4, -120, -3, -4}};
    const auto host = PluginHost::load(plugin);
    setRandomParameters(*host, 1);
    host->start();
    for (const auto& row : table) {
        host->setTransport({row.quarter, row.barStart, row.tempo, row.numerator, row.denominator});
        // The peak is not judged here, because random parameters may well give a silent sound; it
        // is enough that rendering comes back.
        renderPeak(*host, 20, {noteOn});
    }
    const auto silentHost = PluginHost::load(plugin, {.givesTime = false});
    silentHost->start();
    BOOST_TEST(renderPeak(*silentHost, 20, {noteOn}) > 0);
}

EVERY_WRAPPER(the_first_note_of_a_song_finds_the_lfo_where_it_belongs) {
    const auto host = PluginHost::load(plugin);
    // It switches the voice on for half a quarter note, and off for the other half.
    host->setState(toState("#AM=Quillane\n#nm=2\n#ms=none\n#ms=LFO1\n#cm=LFO1\nSync=4\nTrig=0\nWave=4\nDMD1=0\n"
                           "#cm=VCA1\nModSrc=1\nModDpt=100\n",
                           plugin));
    host->start();
    for (const double start : {8.25, 8.75, 3.0, 8.25}) {
        host->setTransport({.quarter = start, .isPlaying = false});
        renderPeak(*host, 137, {noteOff});
        for (int block = 0; block < 90; ++block) {
            // 24000 frames make one quarter note, so 90 blocks cover 1.92 of them. From start
            // 8.75, block 20 lies at 9.177, phase 0.177, where the voice must be on.
            const double quarter = start + block * 512 / 24000.0, phase = quarter - std::floor(quarter);
            host->setTransport({.quarter = quarter, .barStart = std::floor(quarter / 4) * 4});
            const float peak = renderPeak(*host, 1, block == 0 ? std::vector{noteOn} : std::vector<MidiMessage>());
            if (block < 4) // the LFO doesn't jump
                continue;
            // phase belongs to the beginning of the block, and a block lasts 0.021 quarter notes:
            // one that begins at 0.449 ends at 0.47, before the switch at 0.5. The gaps around the
            // switches let the sound rise and fade.
            if (phase > 0.1 && phase < 0.45)
                BOOST_TEST(peak > 0.05f, start << ", block " << block);
            else if (phase > 0.6 && phase < 0.95)
                BOOST_TEST(peak < 0.02f, start << ", block " << block);
        }
    }
}

EVERY_WRAPPER(a_song_that_was_stopped_in_a_bend_is_in_tune_again) {
    const auto host = PluginHost::load(plugin, {.blockSize = 4800});
    host->setState(toState("#AM=Quillane\n#nm=2\n#ms=none\n#ms=LFO1\n#cm=VCC\nDrft=0\n#cm=LFO1\nDMD1=0\n", plugin));
    // Restarts the host, gives the messages five blocks to take effect, then records the first
    // block of a note. Samples are compared exactly, so nothing but the messages may make a
    // difference.
    const auto play = [&](std::vector<MidiMessage> before) {
        host->stop();
        host->start();
        renderPeak(*host, 5, std::move(before));
        renderPeak(*host, 1, {noteOn});
        return std::vector(host->getOutput(0), host->getOutput(0) + 4800);
    };
    const std::vector<float> inTune = play({});
    const MidiMessage bend{0, {0xE0, 0, 127}}, wheel{0, {0xB0, 1, 127}}, pressure{0, {0xD0, 127, 0}};
    // Shows first that these controllers change the sound, or the next check would prove nothing.
    // The inner parentheses hide the commas from the macro and keep it from printing whole
    // vectors.
    BOOST_TEST((play({bend, wheel, pressure}) != inTune));
    // The restart alone is not asked to undo the bend: controller 121, reset all controllers,
    // comes before the note.
    BOOST_TEST((play({{0, {0xB0, 121, 0}}}) == inTune));
}

EVERY_WRAPPER(a_song_that_was_stopped_with_the_pedal_down_sounds_the_same_again) {
    const MidiMessage otherNote{40, {0x90, 67, 80}}, otherNoteOff{7, {0x80, 67, 0}}, pedalDown{30, {0xB0, 64, 127}};
    for (const auto& [block, rate] : {std::pair(64, 44100), std::pair(100, 48000), std::pair(1024, 96000)}) {
        const auto host = PluginHost::load(plugin, {.sampleRate = double(rate), .blockSize = block});
        const auto play = [&, block = block, rate = rate] {
            host->start();
            std::vector<float> sound;
            const int blocks = rate / block;
            for (int i = 0; i < blocks; ++i) {
                std::vector<MidiMessage> messages;
                if (i == 0)
                    messages = {noteOn};
                else if (i == blocks / 4)
                    messages = {noteOff, otherNote};
                else if (i == blocks / 2)
                    messages = {otherNoteOff};
                else if (i == blocks - 1)
                    messages = {pedalDown};
                const double quarter = double(i) * block / rate * 2;
                host->setTransport({.quarter = quarter});
                host->render(block, messages);
                sound.insert(sound.end(), host->getOutput(0), host->getOutput(0) + block);
            }
            host->stop();
            return sound;
        };
        // The pedal goes down in the last block, after both keys are up, so play() stops with it
        // held. If it still counted at the next start, the noteOff a quarter of the way in would
        // not end the note, and the samples would differ.
        const std::vector<float> first = play();
        BOOST_TEST(*std::max_element(first.begin(), first.end()) > 0.01f);
        for (int i = 0; i < 2; ++i)
            BOOST_TEST((play() == first), "blocks of " << block);
    }
}

EVERY_WRAPPER(a_song_sounds_as_in_a_new_instance_whatever_was_played_before) {
    const std::string song = toState("#AM=Quillane\n#nm=2\n#ms=none\n#ms=LFO1\n#cm=main\n#Chrs=0\n#Dly1=1\n"
                                     "#cm=Chrs\nMix=50\n#cm=Dly1\nSncL=8\nMix=50\nFeeB=50\n",
                                     plugin);
    const auto play = [](PluginHost& host) {
        std::vector<float> sound;
        for (int block = 0; block < 100; ++block) {
            const double quarter = block * 512 / 24000.0;
            host.setTransport({.quarter = quarter, .barStart = std::floor(quarter / 4) * 4});
            host.render(512, block ? std::vector<MidiMessage>() : std::vector{noteOn});
            sound.insert(sound.end(), host.getOutput(0), host.getOutput(0) + 512);
        }
        return sound;
    };
    const auto fresh = PluginHost::load(plugin);
    fresh->setState(song);
    fresh->start();
    const std::vector<float> expected = play(*fresh);
    BOOST_TEST(*std::max_element(expected.begin(), expected.end()) > 0.05f);

    const auto startedFirst = PluginHost::load(plugin);
    startedFirst->start();
    for (int i = 0; i < startedFirst->getNumParameters(); ++i)
        if (startedFirst->getParameterName(i).find("Active") != std::string::npos)
            startedFirst->setParameter(i, 0);
    startedFirst->setState(song);
    BOOST_TEST((play(*startedFirst) == expected));

    const auto used = PluginHost::load(plugin);
    used->start();
    // Seed 0 marks a round without random values, in which everything named Active is switched
    // off. It comes first, before random values are left in the instance.
    for (const unsigned seed : {0u, 1u, 2u, 3u}) {
        if (seed)
            setRandomParameters(*used, seed);
        for (int i = 0; i < used->getNumParameters(); ++i)
            if (!seed && used->getParameterName(i).find("Active") != std::string::npos)
                used->setParameter(i, 0);
        renderPeak(*used, 20, {noteOn});
        used->setState(song);
        used->stop();
        used->start();
        BOOST_TEST((play(*used) == expected), "after " << seed);
    }
}

EVERY_WRAPPER(the_hosts_thread_keeps_its_processor_mode) {
    const auto host = PluginHost::load(plugin);
    host->start();
    const unsigned before = _mm_getcsr();
    // 0x8040 are the two bits that turn denormals into zero, 0x3F the flags of exceptions already
    // met, and 0x2000 selects rounding down. The usual 0x1F80 becomes 0x3F80, which differs from
    // the default enough to be recognised afterwards.
    const unsigned own = (before & ~0x8040u & ~0x3Fu) | 0x2000; // rounds down, keeps denormals
    _mm_setcsr(own);
    host->render(512, {{noteOn}});
    host->render(0);
    const unsigned after = _mm_getcsr() & ~0x3Fu; // but for the exceptions that were met
    // The old mode is back before BOOST_TEST runs, so the test framework doesn't work with the odd
    // rounding.
    _mm_setcsr(before);
    BOOST_TEST(after == own);
}

BOOST_TEST_DECORATOR(*boost::unit_test::label("threads"))
EVERY_WRAPPER(a_project_comes_back_as_it_was_saved) {
    const auto first = PluginHost::load(plugin), second = PluginHost::load(plugin);
    first->start();
    second->start();
    for (const unsigned seed : {1u, 2u, 3u}) {
        setRandomParameters(*first, seed);
        renderPeak(*first, 50, {noteOn});
        const std::string state = first->getState();
        const auto texts = getParameterTexts(*first);

        std::atomic<bool> loaded = false;
        std::thread audio([&] {
            while (!loaded)
                second->render(512, {{noteOn}});
        });
        second->setState(state);
        // Has to be set before join(), or the audio thread would go on rendering for ever.
        loaded = true;
        audio.join();
        second->render(512);
        BOOST_TEST(getParameterTexts(*second) == texts, boost::test_tools::per_element());
        BOOST_TEST(getParameterTexts(*first) == texts, boost::test_tools::per_element());
        // Cuts the text at "$$$$", where the binary part begins, so that just the readable values
        // are compared. Without the mark, npos keeps the whole text.
        const auto values = [&](const std::string& state) {
            const std::string text = toText(state, plugin);
            return text.substr(0, text.find("$$$$"));
        };
        BOOST_TEST(values(second->getState()) == values(state));
    }
}

BOOST_FIXTURE_TEST_CASE(locks_and_settings_come_with_the_song_and_hold_against_later_states, ProductFolder) {
    // plugin has to stand before host: members are initialized in the order of their declaration,
    // and host is loaded from plugin.
    struct Instance {
        const std::string plugin;
        std::unique_ptr<PluginHost> host = PluginHost::load(plugin);

        // The scale follows from the cutoff, so that it tells the states apart: 30 gives 1, 60
        // gives 2, 90 gives 3, and 120 gives 4.
        void load(int cutoff, bool isLocked) const {
            const std::string lock = isLocked ? "#lock=VCF0:Cut\n" : "", scale = std::to_string(cutoff / 30);
            host->setState(toState("#AM=Quillane\n#cm=VCF0\nCut=" + std::to_string(cutoff) + "\n" + lock +
                                       "#cm=PCore\nGScale=" + scale + "\n",
                                   plugin));
        }
        std::string getCutoff() const {
            for (int i = 0; i < host->getNumParameters(); ++i)
                if (host->getParameterName(i).ends_with("Cutoff"))
                    return host->getParameterText(i);
            return "";
        }
        bool holds(const char* line) const { return host->getState().find(line) != std::string::npos; }
        bool isLocked() const { return holds("#lock=VCF0:Cut"); }
    };
    const Instance instances[] = {{QUILLANE_LIBRARY}, {QUILLANE_BUNDLE}},
                   lateOnes[] = {{QUILLANE_LIBRARY}, {QUILLANE_BUNDLE}};
    for (const Instance& instance : instances) {
        instance.load(30, false); // a default, which some hosts set first
        instance.load(60, true);
        BOOST_TEST(instance.getCutoff() == "60.00");
        BOOST_TEST(instance.isLocked());
        BOOST_TEST(instance.holds("GScale=2")); // the editor's size
    }
    for (const Instance& late : lateOnes) {
        late.host->start(); // songs also come to instances that play already
        renderPeak(*late.host, 20);
        late.host->setState("Dear diary, today I have learnt to play the organ.\n");
        std::string own = late.host->getState();
        own.replace(own.find("UI_op=0"), 7, "UI_op=1"); // saved by somebody who had the editor open
        late.host->setState(own);
    }
    // Ends the time in which a state still counts as the song. From then on the locked cutoff
    // stays at 60 where a state without the lock says 90, while a state that has the lock itself
    // gets through with 120. The scale stays 2 although these states say 3 and 4.
    std::this_thread::sleep_for(std::chrono::milliseconds(2050));
    for (const Instance& instance : instances) {
        instance.load(90, false); // a preset
        BOOST_TEST(instance.getCutoff() == "60.00");
        instance.load(120, true); // a step of the host's undo
        BOOST_TEST(instance.getCutoff() == "120.00");
        BOOST_TEST(instance.holds("GScale=2"));
    }
    // They were loaded over two seconds ago, but neither the diary nor their own state counted as
    // the song, so the next state still brings its lock along.
    for (const Instance& late : lateOnes) {
        late.load(60, true); // the first one that is a state and not its own
        BOOST_TEST(late.isLocked());
    }
}

EVERY_WRAPPER(what_is_no_state_changes_nothing) {
    const auto host = PluginHost::load(plugin);
    host->start();
    setRandomParameters(*host, 4);
    renderPeak(*host, 50);
    host->setState(host->getState()); // some hosts know only now how exactly the engine keeps the values
    const auto values = getParameters(*host);
    std::mt19937 random(5);
    std::string noise(60'000'000, 0);
    for (char& byte : noise)
        byte = char(random());
    for (const std::string& text :
         {noise, noise.substr(0, 9), noise.substr(0, 5000), std::string(5000, '\0'), std::string(5000, ' '),
          std::string(100000, '('), std::string("Dear diary, today I have learnt to play the organ.\n")}) {
        // Each text goes in twice: packed by toState(), so that the noise sits where a state's
        // text belongs, and then bare, without any packing.
        host->setState(toState(text, plugin));
        BOOST_TEST(getParameters(*host) == values, boost::test_tools::per_element());
        host->setState(text);
        BOOST_TEST(getParameters(*host) == values, boost::test_tools::per_element());
    }
    renderPeak(*host, 20, {noteOn});
}

EVERY_WRAPPER(damaged_states_do_no_harm) {
    const auto host = PluginHost::load(plugin);
    host->start();
    setRandomParameters(*host, 6);
    host->render(512);
    const std::string text = toText(host->getState(), plugin);
    const auto texts = getParameterTexts(*host);
    std::mt19937 random(7);
    for (int round = 0; round < 300; ++round) {
        std::string damaged = text.substr(0, round % 2 ? text.size() : random() % text.size());
        // Overwrites 0 to 19 bytes: round 21 changes one byte of the full text, while round 40
        // just cuts it. An empty text must skip this, as the remainder would divide by zero.
        for (int i = 0; i < round % 20 && !damaged.empty(); ++i)
            damaged[random() % damaged.size()] = char(random());
        host->setState(toState(damaged, plugin));
        renderPeak(*host, 2, {noteOn});
    }
    // What is readable counts: here everything before the binary part.
    host->setState(toState(text.substr(0, text.find("$$$$") + 20), plugin));
    // One readable text after 300 damaged ones brings all values back, so nothing of the damage
    // may have stuck.
    BOOST_TEST(getParameterTexts(*host) == texts, boost::test_tools::per_element());
}

BOOST_AUTO_TEST_SUITE_END()
