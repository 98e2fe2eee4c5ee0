/*
 * Answers lookups in one constant table of plug-ins, by name or by index. Names must match
 * exactly. The tag list lookup finds the plug-in first, so its null can mean an unknown plug-in,
 * an unknown list or a list without text.
 */
#include "engine/PlugDef.h"

#include "foundation/Log.h"

#include <cstring>
#include <iterator>

static constexpr AM_PlugDef k_PlugDefs[] = {
    {0, 'Q' << 24 | 'u' << 16 | 'i' << 8 | 'l', "Quillane", 0, nullptr, nullptr, nullptr},
};

const AM_PlugDef* findPlugDef(const char* name) {
    for (const AM_PlugDef& definition : k_PlugDefs)
        if (!std::strcmp(definition.name, name))
            return &definition;
    return nullptr;
}

const char* getPlugDefList(const char* name, const char* list) {
    const AM_PlugDef* definition = findPlugDef(name);
    if (!definition)
        return nullptr;
    return !std::strcmp(list, "Categories")   ? definition->categories
           : !std::strcmp(list, "Features")   ? definition->features
           : !std::strcmp(list, "Characters") ? definition->characters
                                              : nullptr;
}

const char* getPlugName(int index) {
    AM_STD::debugLog("getPlugName %d", index);
    // With one row, index 0 gives "Quillane"; 1 and -1 give null.
    return index >= 0 && index < static_cast<int>(std::size(k_PlugDefs)) ? k_PlugDefs[index].name : nullptr;
}
