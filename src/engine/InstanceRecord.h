#pragma once

#include "engine/MidiPrograms.h"
#include "parameters/CustomParamTable.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>

class AM_PreferencesAudio;

/// What all instances of one product in this process share.
struct AM_InstanceRec {
    ~AM_InstanceRec();

    int32_t productCode = 0; // 0: the entry is free
    std::atomic<int32_t> instanceCount{0};

    // An instance that loads its preferences holds the lock; the first one builds the rest.
    std::mutex setUpLock;
    AM_PreferencesAudio* preferences = nullptr;
    std::unique_ptr<CustomParamTable> publishedParameters;
    AM_MidiProgramTable midiPrograms;
};
