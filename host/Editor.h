#pragma once

#include "host/PluginHost.h"
#include "host/Song.h"

#include <functional>
#include <string>

struct EditorOptions {
    std::string library;
    PluginHost::Options host;
    std::function<void(PluginHost&)> setUp; // before the editor opens
    Song song;                              // plays from the start on; may be empty
    std::string soundFile;                  // gets what is played meanwhile; may be empty
    std::string pictureFile;                // takes a picture of the editor and ends; may be empty
    bool measures = false;                  // prints how long the editor takes and ends
};

/// Shows the editor of a plug-in, and plays it in real time, until the user closes the window.
void runEditor(const EditorOptions& options);
