#pragma once

#include "storage/MidiAssignMap.h"

#include <array>
#include <atomic>
#include <optional>
#include <vector>

class AM_AudioMan;

/// What MIDI controllers turn, and what is to be learned: an engine's own copy of its product's assignments, for its
/// MIDI thread. The engine's lock guards all of it; the timer exchanges changes with the product's map.
class MidiLearn {
public:
    explicit MidiLearn(AM_AudioMan& engine);

    void handleController(int channel, int controller, int value);
    std::optional<AM_MidiPage> getPage(int id);
    void select(int parameter) { selected = parameter; } // what controllers in mode "selected" turn

    void waitFor(int parameter); // until it learns its controller, beside others
    void waitForOnly(int parameter);
    bool isWaiting();

    /// Gives the product what was learned here, and takes over what has changed there. True when something was learned.
    bool exchange();

private:
    static constexpr int maxWaiting = 8;
    static constexpr int maxLearned = 64;

    void learn(int channel, int controller);
    void drive(const AM_MidiAssign& assign, int& remainder, int controller, int value);
    void turnPage(AM_MidiMode mode);

    AM_AudioMan& engine;
    std::atomic<int> selected{-1};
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
