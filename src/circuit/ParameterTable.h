#pragma once

#include "model/ParamInfo.h"

#include <cstddef>
#include <type_traits>

// What most rows of a kind have in common
constexpr uint32_t k_Knob =
    AM_ParamFlag_FineDrag | AM_ParamFlag_Ramped | AM_ParamFlag_Automatable | AM_ParamFlag_ModTarget;
constexpr uint32_t k_Choice = AM_ParamFlag_Automatable;
constexpr uint32_t k_SourceChoice = AM_ParamFlag_Automatable | AM_ParamFlag_ModSourceSelector;
constexpr uint32_t k_FixedSource = AM_ParamFlag_Hidden | AM_ParamFlag_ModSourceSelector; // stays at its default

/// The sort order of automatable parameters that came after the first version.
constexpr uint32_t k_AddedLater = 3500;

/// Kinds and flags as large tables write them.
namespace ParameterWords {

constexpr int Integer = AM_Param_Integer;
constexpr int Continuous = AM_Param_Continuous;
constexpr int XYAxis = AM_Param_XYAxis;
constexpr int Meter = AM_Param_Meter;
constexpr int Complex = AM_Param_Complex;
constexpr int Reference = AM_Param_Reference;
constexpr int Data = AM_Param_Data;
constexpr int Text = AM_Param_Text;

constexpr uint32_t FineDrag = AM_ParamFlag_FineDrag;
constexpr uint32_t Ramped = AM_ParamFlag_Ramped;
constexpr uint32_t Automatable = AM_ParamFlag_Automatable;
constexpr uint32_t ModTarget = AM_ParamFlag_ModTarget;
constexpr uint32_t RefreshProcess = AM_ParamFlag_RefreshProcess;
constexpr uint32_t Notify = AM_ParamFlag_Notify;
constexpr uint32_t Hidden = AM_ParamFlag_Hidden;
constexpr uint32_t NotSaved = AM_ParamFlag_NotSaved;
constexpr uint32_t Instance = AM_ParamFlag_Instance;
constexpr uint32_t Bytes = AM_ParamFlag_Bytes;
constexpr uint32_t NoUndo = AM_ParamFlag_NoUndo;

} // namespace ParameterWords

/// One row of a module's parameter table: what the parameter is, and which member of the parameter block holds its
/// value.
struct AM_ParameterRow {
    AM_ParamInfo info;
    std::ptrdiff_t offset = 0; // in the block

    AM_ParameterRow() = default;
    /// Whole numbers are choices; what else there is can be turned.
    /// Songs keep their automation by an index that goes by sort order, then by place. So a new automatable parameter
    /// takes a higher order than all that exist, k_AddedLater + 1 and so on; else it moves the automation of others.
    template <class Block, class Value>
    AM_ParameterRow(const char* shortName, const char* name, Value Block::*member, float min, float max,
                    float defaultValue, uint32_t flags = 0, uint32_t sortOrder = 0)
        : info(AM_ParamInfo(shortName, name, std::is_integral_v<Value> ? AM_Param_Integer : AM_Param_Continuous, min,
                            max, defaultValue)
                   .withFlags(flags)
                   .withSortOrder(sortOrder)
                   .validated()) {
        static_assert(sizeof(Value) == 4);
        static const Block block{};
        offset = reinterpret_cast<const char*>(&(block.*member)) - reinterpret_cast<const char*>(&block);
    }

    /// A value that the module writes for others to see.
    AM_ParameterRow asMeter() const {
        AM_ParameterRow row = *this;
        row.info.type = AM_Param_Meter;
        return row;
    }
};
