#pragma once

#include <cstdint>

class AM_PreferencesAudio;

/// What all instances of one product in this process share.
struct AM_InstanceRec {
    int32_t productCode = 0; // 0: the entry is free
    int32_t instanceCount = 0;
    AM_PreferencesAudio* preferences = nullptr;
};
