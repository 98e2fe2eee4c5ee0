#pragma once

#include <cstdint>

/// What a plug-in says of itself. Copied as one block by the editor, so it stays plain.
struct AM_ProcessDescription {
    char productName[32] = "AM_Plugin"; // with the version: what hosts show
    char makerName[32] = "orvi";
    char fileBaseName[32] = "AM_PluginComponent"; // names the product's data folders
    char pluginName[32] = "AM_Plugin";            // names preferences, skins and presets
    int32_t numInputs = 1;                        // buses
    int32_t numOutputs = 1;
    int32_t channelsPerBus = 2;
    int32_t latencySamples = 16; // as reported to the host
    bool inSong = false;         // the state arrived while the host loaded its project
    int32_t vendorVersion = 0;   // major << 16 | minor << 8 | patch
    bool moduleNamesInParameters = false;
    bool editorAvailable = false;
    bool extendedMidiLearn = false;

    int32_t getVersion() const { return 0x00020406; } // the framework's
};
using AM_PluginDescription = AM_ProcessDescription;
