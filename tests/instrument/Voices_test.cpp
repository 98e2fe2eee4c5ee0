/*
 * Plays notes through a Player and judges the sound by its loudest sample: above 0.01 counts as
 * sounding, below 0.001 as silent. The tests release keys around interruptions, compare two ways
 * of computing voices sample by sample, and count the threads of the process. After a release, a
 * long render comes before silence is measured, so that the fade has ended.
 */
#include "instrument/Player.h"

#include <filesystem>
#include <thread>

namespace {

/// The loudest sample on the left; infinity when one is no number.
float getPeak(const Sound& sound) {
    float peak = 0;
    for (float sample : sound[0])
        peak = std::isfinite(sample) ? std::max(peak, std::fabs(sample)) : INFINITY;
    return peak;
}

// Velocity 0 lets the keys go; the tests below release chords this way.
void play(Player& player, std::initializer_list<int> keys, int velocity) {
    for (int key : keys)
        player.play(key, velocity);
}

} // namespace

BOOST_AUTO_TEST_SUITE(Voices)

BOOST_AUTO_TEST_CASE(the_keyboard_on_the_screen_plays) {
    Player player;
    player.set("VCC:RNote=60 VCC:RVel=100");
    BOOST_TEST(getPeak(player.render(0.3)) > 0.01f);
    // Taken while the key sounds, so loading it later would strike the key again if the state
    // carried it.
    const std::string state = player.engine.getStateInfo(nullptr);
    player.set("VCC:RVel=0");
    player.render(23);
    BOOST_TEST(getPeak(player.render(0.06)) < 0.001f);
    player.engine.setStateInfo(state.data(), static_cast<int>(state.size()), false); // no key is down in it
    BOOST_TEST(getPeak(player.render(0.3)) < 0.001f);
}

BOOST_AUTO_TEST_CASE(notes_end_whatever_came_between) {
    const auto bypass = [](Player& player) {
        player.engine.setBypass(true);
        player.render(0.01);
        play(player, {60, 64}, 0); // nobody listens
        player.render(0.01);
        player.engine.setBypass(false);
    };
    const auto loadState = [](Player& player) {
        const std::string state = player.engine.getStateInfo(nullptr);
        player.engine.setStateInfo(state.data(), static_cast<int>(state.size()), true);
        player.render(0.01);
        play(player, {60, 64}, 0);
    };
    const auto changeMode = [](Player& player) {
        player.set("VCC:Mode=3");
        // Rendered once in mode 3, so the engine works in that mode with both keys down before it
        // is switched back.
        player.render(0.01);
        player.set("VCC:Mode=1");
        play(player, {60, 64}, 0);
    };
    const auto reset = [](Player& player) {
        player.engine.reset();
        play(player, {60, 64}, 0);
    };
    // The plus turns each lambda into a plain function pointer; without it the list would hold
    // four different types and not compile.
    for (const auto& between : {+bypass, +loadState, +changeMode, +reset}) {
        Player player;
        play(player, {60, 64}, 100);
        BOOST_TEST(getPeak(player.render(0.3)) > 0.01f);
        between(player);
        player.render(23);
        BOOST_TEST(getPeak(player.render(0.06)) < 0.001f);
        // A fresh key must sound, so the silence above does not come from an engine that has
        // stopped playing.
        play(player, {67}, 100);
        BOOST_TEST(getPeak(player.render(0.3)) > 0.01f);
    }
}

BOOST_AUTO_TEST_CASE(side_by_side_they_sound_as_one_by_one) {
    for (const char* filter : {"VCF0:Typ=0 VCF0:Drv=70", "VCF0:Typ=1 VCF0:AFM=80", "VCF0:Typ=2 VCF0:Clk=100"}) {
        const auto playPhrase = [filter](bool isOneByOne) {
            Player player;
            // The bool converts to 1 or 0: the reference run has room for one route, the other run
            // for none.
            player.engine.getProcessContext()->routeCapacity = isOneByOne; // routes would move what voices share
            player.set("VCC:Voices=2 VCF0:Cut=60 VCF0:Res=80 VCF0:FM1=40 VCF0:FS1=5 ENV1:Rel=30 ");
            player.set(filter);
            Sound phrase;
            for (int note = 0; note < 30; note++) {
                player.engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(40 + note), 100, note);
                // Two notes in three release the key before them: note 1 lets go of 40 and note 2
                // of 41, but note 3 leaves 42 down, so held and released keys mix.
                if (note % 3)
                    player.release(39 + note);
                const Sound sound = player.render(0.05);
                for (int channel = 0; channel < 2; channel++)
                    phrase[channel].insert(phrase[channel].end(), sound[channel].begin(), sound[channel].end());
            }
            return phrase;
        };
        const Sound phrase = playPhrase(true);
        // Two silent phrases would be equal too, so the reference has to be audible first. The
        // comparison after it has no tolerance.
        BOOST_TEST(getPeak(phrase) > 0.01f);
        BOOST_TEST((playPhrase(false) == phrase), filter);
    }
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(threads)

BOOST_AUTO_TEST_CASE(only_who_wants_several_cores_gets_threads_for_them) {
    // Linux lists one entry in this folder for each thread of the process.
    const auto countThreads = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    const auto before = countThreads();
    Player player;
    player.render(0.1);
    BOOST_TEST(countThreads() <= before + 1); // the timer's
    player.set("VCC:MuCore=1");
    // The threads need not exist when set() returns, so this waits up to 2000 times 5 ms, ten
    // seconds, and stops as soon as enough are seen.
    for (int waited = 0; countThreads() <= before + 1 && waited < 2000; waited++)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    BOOST_TEST(countThreads() > before + 1);
}

BOOST_AUTO_TEST_SUITE_END()
