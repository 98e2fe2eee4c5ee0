#pragma once

#include <cstdint>
#include <string>

/// Value kinds: the low byte of AM_ParamInfo::type.
enum AM_ParamKind : int32_t {
    AM_Param_Integer = 0,
    AM_Param_Continuous = 1,
    AM_Param_XYAxis = 2,
    AM_Param_Meter = 3,
    AM_Param_Complex = 4,
    AM_Param_Reference = 5, // the index of another parameter, -1 for none
    AM_Param_Data = 0x104,  // a complex parameter that holds a block of bytes
    AM_Param_Text = 0x604,  // a complex parameter that holds zero-terminated text
};

enum AM_ParamFlag : uint32_t {
    AM_ParamFlag_FineDrag = 0x1,
    AM_ParamFlag_Ramped = 0x2,
    AM_ParamFlag_Automatable = 0x4,
    AM_ParamFlag_ModTarget = 0x8,
    AM_ParamFlag_ModSourceSelector = 0x10,
    AM_ParamFlag_RefreshProcess = 0x20, // a change can give the module another process routine
    AM_ParamFlag_ModulatorActivity = 0x40,
    AM_ParamFlag_Notify = 0x80, // the module hears of every change, also when it has a value cell
    AM_ParamFlag_Hidden = 0x100,
    AM_ParamFlag_Cyclic = 0x200,
    AM_ParamFlag_NotSaved = 0x400,
    AM_ParamFlag_Locked = 0x800,
    AM_ParamFlag_ChangesOthers = 0x2000,
    AM_ParamFlag_SavedByName = 0x4000,
    AM_ParamFlag_Instance = 0x8000,     // belongs to the instance: kept when a preset is loaded
    AM_ParamFlag_SourceClass = 0xF0000, // for a modulation-source selector: the class of its default source
    AM_ParamFlag_SecondaryDefault = 0x100000,
    AM_ParamFlag_SecondaryList = 0x400000,
    AM_ParamFlag_PreferredDefault = 0x800000,
    AM_ParamFlag_NotLearnable = 0x1000000,
    AM_ParamFlag_Bytes = 0x8000000, // a complex parameter whose data has no byte order
    AM_ParamFlag_NotResent = 0x10000000,
    AM_ParamFlag_NoUndo = 0x20000000,
    AM_ParamFlag_PresetUndo = 0x40000000,
    AM_ParamFlag_ListStyle = 0x80000000,
};

// Classes of modulation sources, for the same flags. A selector starts at the first source of its class.
constexpr uint32_t AM_Source_Bipolar = 0x1; // beside the class
constexpr uint32_t AM_Source_Gate = 0x10000;
constexpr uint32_t AM_Source_KeyFollow = 0x20000;
constexpr uint32_t AM_Source_Velocity = 0x30000;
constexpr uint32_t AM_Source_Pressure = 0x40000;
constexpr uint32_t AM_Source_PitchWheel = 0x50000;
constexpr uint32_t AM_Source_ModWheel = 0x60000;
constexpr uint32_t AM_Source_Controller = 0x70000;
constexpr uint32_t AM_Source_Lfo = 0x80000;
constexpr uint32_t AM_Source_Envelope = 0x90000;
constexpr uint32_t AM_Source_Other = 0xA0000;

/// One parameter as the whole program knows it. Copied as a whole, so it stays plain.
struct AM_ParamInfo {
    int32_t ParamID = 0;    // index in the parameter manager's table
    char shortName[8] = {}; // the key in preset texts
    char name[60] = {};
    int32_t type = 0; // AM_ParamKind
    float minValue = 0;
    float maxValue = 0; // for complex parameters the capacity in bytes
    float defaultValue = 0;
    float curve = 0.5f; // output at half way; 0.5 is linear, negative is symmetric about the middle
    uint32_t flags = 0;
    int32_t moduleIndex = -1;
    int32_t indexInModule = 0;
    int32_t automationIndex = 0;
    uint32_t sortOrder = 0; // orders the automatable parameters, 0 for none
    int32_t reserved = 0;

    AM_ParamInfo() = default;
    AM_ParamInfo(const char* shortName, const char* name, int type, float minValue, float maxValue, float defaultValue);

    AM_ParamInfo withFlags(uint32_t bits);
    AM_ParamInfo withSortOrder(uint32_t order);
    AM_ParamInfo validated() const; // refuses a modulation-source selector that is no integer

    int kind() const { return type & 0xFF; }
    int capacity() const { return static_cast<int>(maxValue); }
    bool has(uint32_t bits) const { return (flags & bits) != 0; }
};

/// A value with two decimals, as presets keep it and hosts show it. What rounds to zero has no sign: it would lose it
/// when it is read back.
std::string formatParameterValue(float value);

/// One entry of a list of value names; entry 0 belongs to the parameter's minimum.
struct AM_ValueName {
    char text[32];
};
