#pragma once

#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/ControlRef.h"
#include "editor/wires/WireCacheUpdater.h"
#include "editor/wires/WireDrawing.h"

#include <string>
#include <string_view>

class AM_View_WireIn;

/// What all wires of an editor have in common.
struct WireDesk {
    WireStyle style;
    /// A wire without a colour takes that of the wire drawn before.
    const AM_ColourValue& getColour(const AM_Colour* colour) {
        return colour ? lastColour = colour->getValue() : lastColour;
    }
    AM_ColourValue lastColour{0x808080FFu};

    int wireColourCounter = 0; // moves on with every new wire
    bool wireDragInProgress = false;
    bool newWireFromInput = false; // it began at an input without a source
    ControlRef<AM_View_WireIn> lastSourceMenuWire;

    WireCacheUpdater updater;
    AM_Context wireScratchContext{0, 0}; // for the pictures of wires
};

constexpr int k_NumWireColours = 6; // "WireC1" to "WireC6"

/// The plug of a modulation source is named after it.
constexpr std::string_view k_PlugPrefix = "Wire@";
std::string getPlugName(std::string_view source);
