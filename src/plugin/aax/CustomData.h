#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

/// How the editor reaches the engine where the host stands between them. Below these ids lie the parameters' indexes.
enum AAX_CustomData : uint32_t {
    k_PropertySize = 1000000,  // asks with an id (4 bytes) for its size
    k_ParamInfoList = 1000001, // AM_ParamInfo for every parameter
    k_ModuleList = 1000002,    // AM_ObjectNameRecord for every module
    k_ValueName = 1000003,     // AAX_ValueName
    k_PluginDescription = 1000004,
    k_State = 1000005,        // after its size was asked for
    k_GuiInterface = 1000006, // the editor's AM_AAX_ViewInterface, null when it goes
    k_StateScope = 1000007,   // AM_StateScope: what the next k_State is about
};

/// Asks for the name of a value; the answer is in the text.
struct AAX_ValueName {
    int32_t parameter;
    float value;
    char text[32];
};
static_assert(sizeof(AAX_ValueName) == 40);

/// The id that hosts know a parameter by: its automation index in hexadecimal.
inline std::string toParameterId(int automationIndex) {
    char text[12];
    std::snprintf(text, sizeof(text), "%x", static_cast<unsigned>(automationIndex));
    return text;
}
/// Reads up to the first other character; 0 without any digit.
inline int fromParameterId(const char* id) {
    unsigned index = 0;
    return std::sscanf(id, "%7x", &index) == 1 ? static_cast<int>(index) : 0;
}
