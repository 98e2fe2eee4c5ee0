#pragma once

#include "model/ParamInfo.h"

#include <span>

/// The core parameters of the parameter manager, in the order of their table.
enum AM_CoreParam : int {
    k_SwingBase,
    k_Swing,
    k_SwingLight,
    k_SwingTrigger,
    k_SelectModule,
    k_PatchFormat,
    k_PatchCompression,
    k_PatchNamed,
    k_PatchSong,
    k_PatchFolder,
    k_PatchFile,
    k_GuiFile,
    k_GuiScale,
    k_MetaAuthor,
    k_MetaDescription,
    k_MetaUsage,
    k_ChannelLayout,
    k_SurroundOptions,
    k_Levels,
    k_MidiActivity,
    k_ChannelMeter,
    k_Revision,
    k_LedColour,
    k_Page,
    k_MidiLearn,
    k_MidiType,
    k_MidiLearnCommand,
    k_PagesOn,
    k_CoreName,
    k_Slice,
    k_GuiOpens,
    k_InputVU,
    k_InputPeak,
    k_OutputVU,
    k_OutputPeak,
    k_MidiA,
    k_MidiP,
    k_UpdateComplex,
    k_CpuLoad,
    k_MetaCategories,
    k_MetaFeatures,
    k_MetaCharacter,
    k_DoNotSaveInstance,
    k_NumCoreParams
};

/// One core parameter: its description and its value names, if it has any.
struct AM_CoreParameter {
    AM_ParamInfo info;
    std::span<const AM_ValueName> names;
};

extern const AM_CoreParameter k_CoreParameters[k_NumCoreParams]; // in the order of AM_CoreParam
extern const AM_ParamInfo k_XYAxes[8];
extern const AM_ParamInfo k_ModUsageMeters[2];

// For slot 1 of pad 1; the names are completed with pad, side and slot.
extern const AM_ParamInfo k_XYAssignmentParameters[3];
extern const AM_ParamInfo k_MatrixParameters[5];
