#pragma once

#include "host/PluginHost.h"

#include <functional>
#include <memory>
#include <string>

struct Sounds {
    std::string presets; // a folder or one file
    double sampleRate;
    /// A new instance with a preset, ready to render.
    std::function<std::unique_ptr<PluginHost>(const std::string& preset)> load;
};

/// Plays every preset and prints a table of what it does with a player's hands.
void showSounds(const Sounds& sounds);
