#pragma once

#include "model/ParamInfo.h"

#include <vector>

/// What others have to know of presets that are being read: one, and those that it makes modules load. The defaults are
/// what holds while none is. The engine's lock guards it.
struct PresetReading {
    int level = -1;                // 0 for the outermost one
    bool isAtOnce = false;         // a MIDI program, or a translator's last word: nothing glides, no host is told
    bool hasDebugSwitches = false; // they count
    std::vector<bool> unmentioned; // parameters that take their defaults at the end

    // Of the innermost one
    int selectedModule = 0;                                           // the only one that is read, 0 when all are
    uint32_t keptFlags = AM_ParamFlag_Hidden | AM_ParamFlag_NotSaved; // of parameters that it leaves as they are
    std::vector<bool> fromText;                                       // parameters that it has set
    int currentModule = -1;                                           // which its lines speak of
    int position = 0;                                                 // in its text; scripts can move it

    bool isRunning() const { return level >= 0 || isAtOnce; }
    bool glides() const { return level <= 0 && !isAtOnce; }
    bool holdsHostCalls() const { return level >= 0; }
    bool keeps(const AM_ParamInfo& info) const { return info.has(keptFlags); }
    bool isFromText(int index) const { return !fromText.empty() && fromText[index]; }
    /// It won't take its default.
    void markAsMentioned(int index) {
        if (!unmentioned.empty())
            unmentioned[index] = false;
        if (!fromText.empty())
            fromText[index] = true;
    }
};
