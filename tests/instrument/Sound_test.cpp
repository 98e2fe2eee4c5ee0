/*
 * Judges the rendered sound itself: aliases, pitch, clicks, levels under extreme settings, and
 * whether it repeats. Each test sets up a Player, renders stretches of sound around the event in
 * question and looks at the samples, a Spectrum or a meter parameter. Where two sounds are
 * compared, the settings or the order of events are chosen so that they should differ by no more
 * than rounding. Renders whose result is ignored are there to let time pass, for an attack or a
 * release.
 */
#include "engine/VoiceCircuit.h"
#include "instrument/Player.h"

namespace {

constexpr double rate = 44100;

/// The strongest of what is no harmonic, against the strongest harmonic, in dB.
struct Alias {
    double hertz, level;
};
Alias findAlias(const Sound& sound, double hertz) {
    // Leaves out the first 0.1 s with the attack. The sound must hold at least 37178 frames, which
    // one second at this rate does.
    const Spectrum spectrum(sound[0].data() + 4410, 32768, rate);
    double strongest = -200;
    Alias alias{0, -200};
    // Below bin 20, about 27 Hz, lies what an offset or slow drift leaves behind.
    for (size_t bin = 20; bin < spectrum.levels.size(); bin++) {
        const double at = bin * rate / 32768;
        // In bins from the nearest multiple: at 665 Hz with a tone of 220 Hz, 5 Hz from 660 are
        // 3.7 bins, so this still belongs to the harmonic.
        const double distance = std::fabs(std::remainder(at, hertz)) * 32768 / rate;
        // Zero is a multiple too. Without the second condition whatever lies close to 0 Hz would
        // pass as a harmonic.
        if (distance < 8 && at > hertz / 2)
            strongest = std::max(strongest, spectrum.levels[bin]);
        else if (spectrum.levels[bin] > alias.level)
            alias = {at, spectrum.levels[bin]};
    }
    // From here on relative: -70 dB next to a harmonic of -10 dB becomes -60.
    alias.level -= strongest;
    return alias;
}

} // namespace

BOOST_AUTO_TEST_SUITE(Notes)

BOOST_AUTO_TEST_CASE(are_free_of_aliases) {
    for (const char* wave : {"OSC1:Wave=0", "OSC1:Wave=1", "OSC1:Wave=3", "OSC1:Wave=4"})
        for (int key : {69, 96, 115, 127}) {
            Player player;
            player.set(std::string("ENV1:Sus=100 ") + wave);
            player.play(key);
            const Sound sound = player.render(1);
            keepSound(sound);
            // Key 57 sounds at 110 Hz and key 69 at 220, an octave below what MIDI keys usually
            // stand for.
            const double hertz = 110 * std::exp2((key - 57) / 12.0);
            const Alias alias = findAlias(sound, hertz);
            BOOST_TEST_MESSAGE(wave << " key " << key << " " << hertz << " Hz: " << alias.level << " dB at "
                                    << alias.hertz);
            BOOST_TEST(alias.level < -55);
        }
}

/// Whatever the host says, and while it says something else.
BOOST_AUTO_TEST_CASE(stay_sound_at_any_rate_and_tempo) {
    constexpr double tempos[] = {0, -120, 1e-9, 20, 120, 999, 1e9, INFINITY, NAN};
    // One player for the whole test, so that each change of rate or tempo meets what the previous
    // one left in the filters, echoes and voices.
    Player player;
    player.set("VCC:Voices=2 OSC1:TMSrc=16 OSC1:TMDpt=24 OSC1:WPSrc=15 OSC1:WPDpt=100 OSC1:InvVol=0 OSC1:VtoD=100 "
               "VCF0:Cut=70 VCF0:Res=100 VCF0:AFM=100 VCF0:Clk=100 VCF0:FM1=150 VCF0:FS1=16 VCF0:Drv=50 "
               "LFO1:DMD1=0 LFO1:Rate=5 LFO1:FMS1=15 LFO1:FMD1=5 LFO1:Dly=20 LFOG:Trig=1 LFOG:Wave=7 "
               "VCA1:ModSrc=5 VCA1:ModDpt=100 Chrs:Cent=100 Chrs:Dpth=100 Chrs:Sped=0 Chrs:FeeB=90 Chrs:Mix=50 "
               "Dly1:Mix=50 Dly1:FeeB=90 Dly1:CrsB=50 Dly1:SncL=6 Dly1:SncR=0");
    int key = 0;
    for (double sampleRate : {192000.0, 44100.0, 22050.0, 96000.0, 48000.0, 88200.0})
        for (bool reset : {false, true}) { // hosts reset the engine, but only after a while
            player.setSampleRate(sampleRate, reset);
            for (double tempo : tempos) {
                // Starts before the song's zero, where positions in quarters are negative.
                player.transport = {.tempo = tempo, .quarter = -3.3};
                // Steps through the triggers, waves and filter types along with the key, so that
                // many combinations occur without a loop for each.
                player.set("LFO1:Trig=" + std::to_string(key % 4) + " LFO1:Wave=" + std::to_string(key % 8) +
                           " VCF0:Typ=" + std::to_string(key % 3) + " OSC1:Wave=" + std::to_string(key % 5));
                player.release(key);
                // 37 and 128 have no common divisor, so no key comes twice within the 108 passes.
                key = (key + 37) % 128;
                // From 1 to 127. A velocity of 0 would be a release.
                player.play(key, 1 + key % 127);
                const Sound sound = player.render(0.05);
                keepSound(sound, static_cast<int>(sampleRate));
                float loudest = 0;
                // One sample that is no finite number makes the result infinite, and the upper
                // limit below then fails.
                for (float sample : sound[0])
                    loudest = std::isfinite(sample) ? std::max(loudest, std::fabs(sample)) : INFINITY;
                BOOST_TEST(loudest > 0, sampleRate << " Hz, tempo " << tempo);
                BOOST_TEST(loudest < 50, sampleRate << " Hz, tempo " << tempo << ": " << loudest);
            }
        }
}

/// Whatever ends a sound at once, or moves it to other channels, makes no step.
BOOST_AUTO_TEST_CASE(are_cut_off_without_a_click) {
    // The flag ends tells whether the sound has to be gone afterwards. The layout only moves it to
    // other channels, so there it may go on.
    const struct {
        const char* name;
        void (*cut)(AM_AudioMan& engine);
        bool ends;
    } cuts[] = {{"state", [](AM_AudioMan& engine) { engine.refreshState(); }, true},
                {"preset of a module",
                 [](AM_AudioMan& engine) {
                     const AM_StateScope filter{.module = engine.getModuleIndex("VCF0")};
                     // The module gets back the very state it had, so a step could only come from
                     // the loading and not from a different sound.
                     const std::string preset = engine.getStateInfo(nullptr, filter);
                     engine.setStateInfo(preset.data(), static_cast<int>(preset.size()), false, filter);
                 },
                 true},
                {"bypass", [](AM_AudioMan& engine) { engine.setBypass(true); }, true},
                {"layout", [](AM_AudioMan& engine) { engine.getProcessContext()->channelLayout ^= 6; }, false}};
    for (const char* latencyBuffer : {"YES", "NO"})
        for (const auto& [name, cut, ends] : cuts) {
            Player player;
            // Run both with and without this buffer, as each has to cut without a click.
            player.engine.setPreference("BaseLatencyBuffer16", latencyBuffer);
            player.set("main:CcOp=200 VCF0:Cut=30 ENV1:Sus=100 ENV1:Rel=80 Chrs:Mix=50 Chrs:Dpth=100 Dly1:Mix=50");
            float loudest = 0, largestStep = 0;
            for (int i = 0; i < 10; i++) {
                player.play(33);
                // One block longer each time, so that the cuts meet the wave at different points
                // and not by luck where it crosses zero.
                const Sound before = player.render(0.5 + i * 0.0015);
                cut(player.engine);
                const Sound after = player.render(0.1);
                keepSound(before);
                keepSound(after);
                for (int channel : {0, 1}) {
                    // Begins with the last sample before the cut, so the border between the two
                    // renders is measured as well.
                    float last = before[channel].back();
                    loudest = std::max(loudest, std::fabs(last));
                    for (float sample : after[channel])
                        largestStep = std::max(largestStep, std::fabs(std::exchange(last, sample) - sample));
                }
                // Lifts the bypass, for the next note and for the check below: the old sound must
                // have ended and not merely be muted.
                player.engine.setBypass(false);
                const Sound rest = player.render(0.1);
                // Exactly zero, with no tail of chorus or echo left.
                if (ends)
                    BOOST_TEST(rest[0] == std::vector<float>(rest[0].size()), name);
            }
            BOOST_TEST(loudest > 0.05f);
            // The wave of so low a key moves little between samples, so a twentieth of the peak
            // leaves room for it but not for a click.
            BOOST_TEST(largestStep < loudest / 20, name << ", latency buffer " << latencyBuffer << ": " << largestStep);
        }
}

BOOST_AUTO_TEST_CASE(sound_at_the_same_pitch_at_any_rate) {
    for (double sampleRate : {22050.0, 44100.0, 96000.0, 192000.0}) {
        Player player;
        player.setSampleRate(sampleRate);
        player.play(69);
        player.render(0.1);
        // At 22050 Hz this gives 33088 frames, just enough for the 32768 of the spectrum.
        const Sound sound = player.render(1.5);
        const Spectrum spectrum(sound[0].data(), 32768, sampleRate);
        // Within 0.22 Hz. At 192000 Hz a bin is 5.9 Hz wide, so this depends on the parabola in
        // findPeak.
        BOOST_TEST(spectrum.getStrongestHertz() == 220, boost::test_tools::tolerance(0.001));
    }
}

BOOST_AUTO_TEST_CASE(do_not_begin_by_chance) {
    Player player;
    const auto getInstanceSettings = [&] {
        std::vector<float> values;
        // Gathers the parameters marked as belonging to the instance, which a random sound must
        // leave alone.
        for (int i = 0; i < player.engine.getNumParameters(); ++i)
            if (player.engine.getParameterInfo(i, false)->has(AM_ParamFlag_Instance))
                values.push_back(player.engine.getParameterValue(i, false));
        return values;
    };
    const std::vector<float> settings = getInstanceSettings();
    const float cutoff = player.get("VCF0", "Cut");
    player.set("main:RnDm=100");
    for (int i = 0; i < 10; ++i) {
        // Switched on and off again, so that the next pass finds it off and can set it off once
        // more.
        player.set("main:RnDmB=1 main:RnDmB=0");
        BOOST_TEST(player.get("VCF0", "Cut") != cutoff);
        BOOST_TEST((getInstanceSettings() == settings));
        const Sound sound = player.render(0.1);
        // No key was played, so whatever the random settings are, the output must be exactly zero.
        BOOST_TEST(sound[0] == std::vector<float>(sound[0].size()));
    }
}

/// What a voice played before leaves nothing behind.
BOOST_AUTO_TEST_CASE(sound_the_same_in_a_used_voice) {
    Player player;
    // Chorus, echo and drift are off, as they would carry something from note to note or vary by
    // themselves.
    player.set("main:#Chrs=0 main:#Dly1=0 VCC:Drft=0 ENV1:Sus=50 LFO1:Trig=1 LFO1:DMD1=0 LFO1:Dly=20 OSC1:VtoD=100 "
               "VCF0:Cut=60 VCF0:Res=90");
    Sound first;
    for (int note = 0; note < 40; note++) { // each voice plays several
        player.play(60);
        const Sound sound = player.render(0.4);
        player.release(60);
        player.render(0.4);
        // The first note, from voices not used before, is the measure for the others.
        if (note == 0)
            first = sound;
        float difference = 0;
        for (size_t i = 0; i < sound[0].size(); i++)
            difference = std::max(difference, std::fabs(sound[0][i] - first[0][i]));
        // Up to 1e-4, or -80 dB, passes as rounding.
        BOOST_TEST(difference < 1e-4f, "note " << note << ": " << difference);
    }
}

/// With "single" all voices swing together, from the first key after silence on.
BOOST_AUTO_TEST_CASE(can_share_an_lfo) {
    Player player;
    player.set("LFO1:Trig=2 LFO1:Wave=2 LFO1:Sync=-2 LFO1:DMD1=0 ENV1:Rel=50");
    // Reads the LFO from its meter parameter, so the sound need not be analysed.
    const auto getSwing = [&] { return player.get("LFO1", "VMet"); };
    player.render(0.3);
    for (int phrase = 0; phrase < 2; phrase++) {
        player.play(60);
        player.render(0.25);
        // The swing rises by 0.5 in a quarter of a second, so it began at -1 with the key. The
        // second phrase must find it there again.
        BOOST_TEST(std::fabs(getSwing() + 0.5f) < 0.05f);
        player.play(64);
        player.render(0.25);
        // Had the second key started it anew, this would be -0.5 again.
        BOOST_TEST(std::fabs(getSwing()) < 0.05f);
        player.release(60);
        player.render(0.25);
        // Letting go the key that started the swing must not disturb it either.
        BOOST_TEST(std::fabs(getSwing() - 0.5f) < 0.05f);
        player.release(64);
        player.render(0.1);
    }
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(threads)

BOOST_AUTO_TEST_CASE(voices_sound_the_same_on_one_and_on_several) {
    for (const char* restart : {"1", "2"}) { // an LFO per voice, and one for all
        Sound sounds[2];
        for (int several : {0, 1}) {
            Player player;
            player.set(
                "VCC:Voices=2 LFO1:DMD1=0 LFO1:Wave=4 OSC1:VtoD=100 VCF0:Cut=60 VCF0:Res=60 VCF0:FM1=50 VCF0:FS1=15 "
                "ENV1:Rel=50 LFO1:Trig=" +
                std::string(restart) + " VCC:MuCore=" + std::to_string(several));
            auto* voices = dynamic_cast<AM_VoiceCircuitMin*>(player.engine.findModuleObject("VCC"));
            // Ends the test if the module is missing or of another type, as the pointer is used
            // right below.
            BOOST_REQUIRE(voices);
            voices->setWorthWaking(0);
            // From here on the timer runs only when called by hand, so the threads start at a
            // known moment before the first note.
            player.engine.stopTimer();
            player.engine.onTimer(); // starts the threads
            for (int i = 0; i < 60; i++) {
                // The offset stays from 0 to 63, within the first block of 64 that render makes:
                // 13 * 5 = 65 gives 1.
                player.engine.handleMidiEvent(AM_Midi_Note, 0, 36 + i * 7 % 48, i % 3 ? 100 : 0, i * 5 % 64);
                const Sound part = player.render(0.02);
                sounds[several][0].insert(sounds[several][0].end(), part[0].begin(), part[0].end());
            }
        }
        float difference = 0, loudest = 0;
        for (size_t i = 0; i < sounds[0][0].size(); i++) {
            difference = std::max(difference, std::fabs(sounds[0][0][i] - sounds[1][0][i]));
            loudest = std::max(loudest, std::fabs(sounds[0][0][i]));
        }
        // Guards the comparison, which two silent runs would pass.
        BOOST_TEST(loudest > 0.1f);
        // Not exact equality: 1e-5, or -100 dB, leaves room for rounding.
        BOOST_TEST(difference < 1e-5f);
    }
}

BOOST_AUTO_TEST_SUITE_END()
