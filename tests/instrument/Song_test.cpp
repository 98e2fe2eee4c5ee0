/*
 * Plays one song again and again and compares the results. playSong acts as the host, with notes,
 * automation and transport worked out from the frame number, so block size is the only thing that
 * varies. Blocks of 1024 and 64 must agree to the last bit; for 32 and 100 only the levels that
 * measureLevels finds are compared. The engine has to be reset before each run, as it would
 * otherwise start with the end of the last one.
 */
#include "instrument/Player.h"

#include <numeric>

namespace {

constexpr int songFrames = 16 * 88200; // bars of two seconds

/// Played from its start, with notes at odd frames and automation in the first block after every 1024 frames.
Sound playSong(Player& player, int blockSize) {
    Sound sound;
    // Cut to 1378 * 1024 = 1411072 frames, so that blocks of 1024 and of 64 come out even.
    for (auto& channel : sound)
        channel.resize(songFrames / 1024 * 1024);
    AM_ProcessContext& context = *player.engine.getProcessContext();
    const auto isIn = [&](int event, int first) { return event >= first && event < first + blockSize; };
    const int frames = static_cast<int>(sound[0].size());
    for (int frame = 0; frame < frames; frame += blockSize) {
        // With blocks of 100 the change due at frame 1024 comes at 1100, as 1100 % 1024 = 76 is
        // below 100.
        if (frame % 1024 < blockSize) {
            const float turn = static_cast<float>(frame / 1024 % 90);
            player.set("VCF0:Cut=" + std::to_string(10 + turn) + " main:CcOp=" + std::to_string(100 - turn / 2));
        }
        for (int note = 0; note < 40; note++) {
            // Keys run from 40 to 70. A note lasts 14444 frames longer than the distance to the
            // next, so neighbours overlap.
            const int key = 40 + note * 7 % 31, start = note * 33333, end = start + 47777;
            if (isIn(start, frame))
                player.engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), 100, start - frame);
            if (isIn(end, frame))
                player.engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), 0, end - frame);
        }
        const double quarter = frame / 22050.0;
        updateTransport(context, {120, 4, 4, quarter, std::floor(quarter / 4) * 4, true});
        context.numFrames = std::min(blockSize, frames - frame);
        for (int channel = 0; channel < 2; channel++)
            context.outputs[channel] = sound[channel].data() + frame;
        player.engine.process();
    }
    return sound;
}

/// The level of each quarter of a second, in dB.
std::vector<double> measureLevels(const Sound& sound) {
    constexpr int length = 11025;
    std::vector<double> levels;
    // A remainder shorter than a quarter of a second is dropped. The 1e-6 keeps silence at -60 dB,
    // where the logarithm of 0 would be infinite.
    for (auto begin = sound[0].begin(); sound[0].end() - begin >= length; begin += length)
        levels.push_back(10 * std::log10(std::inner_product(begin, begin + length, begin, 1e-6)));
    return levels;
}

} // namespace

BOOST_AUTO_TEST_CASE(a_song_sounds_the_same_each_time_and_in_blocks_of_any_size) {
    const std::string effects = "Dly1:Mix=40 Dly1:FeeB=50 Chrs:Mix=50 LFOG:Trig=4 LFOG:Sync=20 VCA1:ModSrc=5 "
                                "VCA1:ModDpt=50 LFO1:Trig=0 LFO1:DMD1=0 OSC1:VtoD=50 ENV1:Rel=40 ";
    for (const char* voices : {"VCC:Mode=0", "VCC:Mode=1 VCC:Porta=40", "VCC:Mode=3 VCC:ArOct=1"}) {
        Player first, second;
        for (Player* player : {&first, &second}) {
            player->set(effects + voices);
            // After the settings, so that both players start from the same state with these in
            // force.
            player->engine.reset();
        }
        const Sound sound = playSong(first, 1024);
        keepSound(sound);
        // Two silent songs would be equal as well.
        BOOST_TEST(*std::max_element(sound[0].begin(), sound[0].end()) > 0.05f);
        BOOST_TEST((playSong(second, 64) == sound), voices << " in short blocks");
        first.engine.reset();
        BOOST_TEST((playSong(first, 1024) == sound), voices << " after a reset");

        // In these blocks notes begin up to a millisecond elsewhere: echoes would add up with them or cancel them.
        const auto playDry = [&](int blockSize) {
            first.engine.reset();
            return measureLevels(playSong(first, blockSize));
        };
        first.set("Dly1:Mix=0");
        const std::vector<double> levels = playDry(1024);
        for (const int blockSize : {32, 100}) {
            const std::vector<double> others = playDry(blockSize);
            for (std::size_t i = 0; i < levels.size(); i++)
                BOOST_TEST(std::fabs(levels[i] - others[i]) < 3,
                           voices << " in blocks of " << blockSize << ", second " << i / 4.0);
        }
    }
}
