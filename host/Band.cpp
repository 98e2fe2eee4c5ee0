/*
 * Mixes several instances of one plug-in into a single set of output channels. Rendering first
 * sorts the messages into a queue for each player, then lets the players render one after another
 * and adds their sound to the mix with a gain. The players have to be started before the first
 * block.
 */
#include "host/Band.h"

#include <algorithm>

namespace {

constexpr uint8_t controlChange = 0xB0, channelVolume = 7;

// Squares the share of full volume: 100 gives 0.787 squared, about 0.62, and 127 gives 1.
float toGain(int volume) {
    const float part = float(volume) / 127;
    return part * part;
}

} // namespace

Band::Band(const std::string& libraryPath, const PluginHost::Options& options, size_t numPlayers) {
    const float volume = numPlayers > 1 ? toGain(100) : 1;
    for (size_t i = 0; i < numPlayers; ++i)
        players.push_back({PluginHost::load(libraryPath, options), volume, volume, {}});
    mix.assign(size_t(getPlayer(0).getNumOutputs()), std::vector<float>(size_t(options.blockSize)));
}

void Band::start() {
    for (Player& player : players)
        player.host->start();
}

void Band::render(int frames, const Transport& transport, std::span<const MidiMessage> messages) {
    for (const MidiMessage& message : messages) {
        // With three players, channel index 4 goes to player 4 % 3 = 1.
        Player& player = players[(message.bytes[0] & 0x0F) % players.size()];
        const bool isVolume = (message.bytes[0] & 0xF0) == controlChange && message.bytes[1] == channelVolume;
        if (isVolume && players.size() > 1)
            player.newVolume = toGain(message.bytes[2]);
        else
            player.messages.push_back(message);
    }

    for (auto& channel : mix)
        std::fill_n(channel.begin(), frames, 0.0f);
    for (Player& player : players) {
        player.host->setTransport(transport);
        player.host->render(frames, player.messages);
        player.messages.clear();
        const float step = (player.newVolume - player.volume) / float(frames); // a jump would click
        for (int channel = 0; channel < getNumOutputs(); ++channel) {
            const float* sound = player.host->getOutput(channel);
            for (int i = 0; i < frames; ++i)
                mix[size_t(channel)][size_t(i)] += sound[i] * (player.volume + step * float(i));
        }
        // The ramp stops one step short of the new volume, so the next block starts exactly on it.
        player.volume = player.newVolume;
    }
}
