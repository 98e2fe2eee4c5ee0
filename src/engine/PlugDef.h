#pragma once

#include <cstdint>

/// A plug-in that this library contains, as hosts with a catalogue of their own see it.
struct AM_PlugDef {
    int32_t category; // 0 software generator
    int32_t productCode;
    const char* name;
    int32_t sideChain; // 2: has a side-chain input
    // Definition texts of the tag lists, null for none
    const char* categories;
    const char* features;
    const char* characters;
};

/// Null for an unknown plug-in.
const AM_PlugDef* findPlugDef(const char* name);
/// list: "Categories", "Features" or "Characters". Null when there is none.
const char* getPlugDefList(const char* name, const char* list);
/// Exported. Null behind the last plug-in.
extern "C" __attribute__((visibility("default"))) const char* getPlugName(int index);
