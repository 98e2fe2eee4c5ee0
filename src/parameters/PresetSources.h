#pragma once

#include "circuit/AudioObject.h"

#include <string>
#include <vector>

/// The other name of a modulation source that has had two, else the name itself. Secondary lists only know envelopes.
std::string getModSourceAlias(const std::string& name, bool isSecondary = false);

/// Translates the numbers of modulation sources in a preset into those of this engine, by the names that the preset
/// lists.
class PresetSources {
public:
    /// isSecondary: the list of sources that only some selectors offer.
    PresetSources(const std::vector<AM_ModSourceRecord>& engineSources, bool isSecondary)
        : engineSources(engineSources), isSecondary(isSecondary) {}

    void start(int count); // a new list of at most that many names; 0 changes nothing
    void add(const std::string& name);
    int translate(int number) const; // 0, no source, for what the preset doesn't list

private:
    int find(std::string name) const;

    const std::vector<AM_ModSourceRecord>& engineSources;
    const bool isSecondary;
    int maxNumbers = 0;
    std::vector<int> numbers;
};
