#include "instrument/Player.h"

namespace {

constexpr int songFrames = 16 * 88200; // bars of two seconds

/// Played from its start, with notes at odd frames and automation every 1024 frames.
Sound playSong(Player& player, int blockSize) {
    Sound sound;
    for (auto& channel : sound)
        channel.resize(songFrames / 1024 * 1024);
    AM_ProcessContext& context = *player.engine.getProcessContext();
    const auto isIn = [&](int event, int first) { return event >= first && event < first + blockSize; };
    for (int frame = 0; frame < static_cast<int>(sound[0].size()); frame += blockSize) {
        if (frame % 1024 == 0) {
            const float turn = static_cast<float>(frame / 1024 % 90);
            player.set("VCF0:Cut=" + std::to_string(10 + turn) + " main:CcOp=" + std::to_string(100 - turn / 2));
        }
        for (int note = 0; note < 40; note++) {
            const int key = 40 + note * 7 % 31, start = note * 33333, end = start + 47777;
            if (isIn(start, frame))
                player.engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), 100, start - frame);
            if (isIn(end, frame))
                player.engine.handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(key), 0, end - frame);
        }
        const double quarter = frame / 22050.0;
        updateTransport(context, {120, 4, 4, quarter, std::floor(quarter / 4) * 4, true});
        context.numFrames = blockSize;
        for (int channel = 0; channel < 2; channel++)
            context.outputs[channel] = sound[channel].data() + frame;
        player.engine.process();
    }
    return sound;
}

} // namespace

BOOST_AUTO_TEST_CASE(a_song_sounds_the_same_each_time_and_in_blocks_of_any_size) {
    const std::string effects = "Dly1:Mix=40 Dly1:FeeB=50 Chrs:Mix=50 LFOG:Trig=4 LFOG:Sync=20 VCA1:ModSrc=5 "
                                "VCA1:ModDpt=50 LFO1:Trig=0 LFO1:DMD1=0 OSC1:VtoD=50 ENV1:Rel=40 ";
    for (const char* voices : {"VCC:Mode=0", "VCC:Mode=1 VCC:Porta=40", "VCC:Mode=3 VCC:ArOct=1"}) {
        Player first, second;
        for (Player* player : {&first, &second}) {
            player->set(effects + voices);
            player->engine.reset();
        }
        const Sound sound = playSong(first, 1024);
        keepSound(sound);
        BOOST_TEST(*std::max_element(sound[0].begin(), sound[0].end()) > 0.05f);
        BOOST_TEST((playSong(second, 64) == sound), voices << " in short blocks");
        first.engine.reset();
        BOOST_TEST((playSong(first, 1024) == sound), voices << " after a reset");
    }
}
