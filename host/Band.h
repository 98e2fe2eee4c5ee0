#pragma once

#include "host/PluginHost.h"

#include <memory>
#include <string>
#include <vector>

/// Instances of a plug-in that play together. Several take turns over the MIDI channels, and controller 7 sets their
/// volumes; a lone one gets every message and is heard as it is.
class Band {
public:
    Band(const std::string& libraryPath, const PluginHost::Options& options, size_t numPlayers);

    PluginHost& getPlayer(size_t index) { return *players[index].host; }
    int getNumOutputs() const { return int(mix.size()); }
    int getLatency() const { return players[0].host->getLatency(); } // the same for all

    void start();
    void render(int frames, const Transport& transport, std::span<const MidiMessage> messages);
    const float* getOutput(int channel) const { return mix[size_t(channel)].data(); }

private:
    struct Player {
        std::unique_ptr<PluginHost> host;
        float volume, newVolume;
        std::vector<MidiMessage> messages; // of the current block
    };
    std::vector<Player> players;
    std::vector<std::vector<float>> mix;
};
