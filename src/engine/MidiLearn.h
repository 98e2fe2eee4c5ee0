#pragma once

#include "storage/MidiAssignMap.h"

#include <array>
#include <atomic>
#include <vector>

/// An engine's own copy of its product's MIDI assignments, which its MIDI thread reads and learns into. The engine's
/// lock guards all of it; the timer exchanges changes with the product's map.
struct AM_MidiLearnState {
    static constexpr int maxWaiting = 8;
    static constexpr int maxLearned = 64;

    AM_MidiLearnState() { assigns.reserve(MidiAssignMap::maxAssigns + maxLearned); }

    std::vector<AM_MidiAssign> assigns;
    std::vector<AM_MidiPage> pages;
    /// By assignment: what an encoder has turned since the last whole step.
    std::array<int, MidiAssignMap::maxAssigns + maxLearned> remainders = {};
    std::atomic<int> revision{0}; // of the map, when it was copied

    std::array<int, maxWaiting> waiting; // parameters for which a controller is to be learned
    int numWaiting = 0;
    std::array<AM_MidiAssign, maxLearned> learned; // may not be in the map yet
    std::atomic<int> numLearned{0};
    int numSaved = 0; // learned before these
};
