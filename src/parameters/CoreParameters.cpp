/*
 * Describes parameters as tables of constant rows: short id, long name, kind, range, default and
 * flags. Rows are built by row(), which passes them through validated(). The core table pairs each
 * row with a list of names for its values, or {} where there is none, so the range of a row and
 * the length of its list belong together. Its size comes from k_NumCoreParams, and more rows than
 * that don't compile. The smaller tables at the end hold plain rows without value names.
 */
#include "parameters/CoreParameters.h"

#include "circuit/ParameterTable.h"
#include "model/NoteRates.h"

namespace {

using namespace ParameterWords;

// The names stand in the order of the values, starting at 0. PForm runs from 0 to 2 and defaults
// to 1, which is "v2o"; putting a name in the middle would shift the meaning of the values behind
// it.
const AM_ValueName patchFormats[] = {{"native"}, {"v2o"}, {"v2o extended"}};
// PComp takes 0 or 1 and starts at 0, "all modules".
const AM_ValueName patchCompressions[] = {{"all modules"}, {"active only"}};
// Counted from 0, so 2 is "stereo 1+2" and 6 is "mono". ChLay starts at 0, "auto/surround".
const AM_ValueName channelLayouts[] = {{"auto/surround"}, {"multichannel"}, {"stereo 1+2"}, {"stereo 3+4"},
                                       {"stereo 5+6"},    {"stereo 7+8"},   {"mono"},       {"stereo-surround"}};
// Three names for SurrO's range of 0 to 2; its default of 1 is "no lfe".
const AM_ValueName surroundOptions[] = {{"all channels"}, {"no lfe"}, {"dry c + lfe"}};
// Eight names for MidiL's range of 0 to 7, with "normal" as the default, 1. A further mode needs a
// higher maximum in that row as well.
const AM_ValueName midiLearnModes[] = {{"none"},    {"normal"},   {"integer"},  {"fine"},
                                       {"octaves"}, {"semitone"}, {"selected"}, {"fineSelected"}};
// Four names for MidiT's range of 0 to 3; the default of 2 is "Continuous7bit".
const AM_ValueName midiTypes[] = {{"Encoder127"}, {"Encoder64"}, {"Continuous7bit"}, {"Continuous14bit"}};

// Flags are bits joined with "|", and a row that names none gets 0. Where minimum, maximum and
// default are equal, as for Revision, the range leaves a single value.
AM_ParamInfo row(const char* shortName, const char* name, int type, float min, float max, float defaultValue,
                 uint32_t flags = 0) {
    // validated() comes last, so it is called on a row that already has its flags.
    return AM_ParamInfo(shortName, name, type, min, max, defaultValue).withFlags(flags).validated();
}

} // namespace

// clang-format off
const AM_CoreParameter k_CoreParameters[k_NumCoreParams] = {
    // short id   long name                kind  min   max  default  flags
    {row("SBase",   "SwingBase",            Integer,       0,   23,    4), k_NoteRateNames},
    {row("Swing",   "Swing",                Continuous,    0,  100,    0, FineDrag | Ramped | ModTarget), {}},
    {row("SLite",   "Swing Light",          Meter,         0,    1,    0), {}},
    {row("STrig",   "SwingTrigger",         Integer,       0,    1,    1), {}},
    {row("SelMod",  "SelectModule",         Integer,       0, 1000,    0, Hidden), {}}, // see AM_StateScope
    {row("PForm",   "PatchFormat",          Integer,       0,    2,    1, Hidden | NoUndo), patchFormats},
    {row("PComp",   "PatchCompression",     Integer,       0,    1,    0, Hidden | NoUndo), patchCompressions},
    {row("PName",   "PatchNamed",           Integer,       0,    1,    1, Hidden), {}},
    {row("PSong",   "PatchSong",            Integer,       0, 1000,    0), {}},
    {row("PFold",   "PatchFolder",          Text,          0,  256,    0, Bytes), {}},
    {row("PFile",   "PatchFileName",        Text,          0,   64,    0, Notify | Bytes), {}},
    {row("GFile",   "GUI FileName",         Text,          0,   64,    0, Instance | Bytes | NoUndo), {}},
    {row("GScale",  "GUI Scale",            Integer,      -3,   10,    0, Instance | NoUndo), {}},
    {row("MetaA",   "MetaA",                Text,          0,  128,    0, Hidden), {}},
    {row("MetaD",   "MetaD",                Text,          0,  512,    0, Hidden), {}},
    {row("MetaH",   "MetaH",                Text,          0,  512,    0, Hidden), {}},
    {row("ChLay",   "Channel Layout",       Integer,       0,    8,    0, Instance), channelLayouts},
    {row("SurrO",   "Surround Options",     Integer,       0,    2,    1, Instance), surroundOptions},
    {row("Levels",  "Levels",               Data,          0,   16,    1, NotSaved), {}},
    {row("MidiLed", "Midi Activity",        Meter,         0,    1,    0), {}},
    {row("ChanMet", "ChanMet",              Meter,         0,    9,    0), {}},
    {row("Rev",     "Revision",             Integer,    4109, 4109, 4109), {}},
    {row("LED",     "LED Colour",           Continuous,    0,    1,    0, FineDrag), {}},
    {row("PAGE",    "PAGE",                 Integer,       0,  128,    0, Notify | Instance), {}},
    {row("MidiL",   "MIDI Learn",           Integer,       0,    7,    1, Hidden), midiLearnModes},
    {row("MidiT",   "MIDI Type",            Integer,       0,    3,    2, Hidden), midiTypes},
    {row("MidiC",   "MIDI Learn Cmd",       Complex,       0,    8,    1, Notify | Hidden), {}},
    {row("PagesOn", "Display PAGES",        Integer,       0,    1,    0, Instance), {}},
    {row("CoreN",   "CoreN",                Complex,       0,   64,    0, Instance | Bytes), {}},
    {row("Slice",   "Slice",                Complex,       0,    4,    0, Instance | Bytes), {}},
    {row("UI_op",   "GUI opens",            Integer,       0,  100,    0, Instance), {}},
    {row("inVU",    "input VU",             Meter,      -100,    6,    0), {}},
    {row("inPeak",  "input Peak",           Meter,      -100,    6,    0), {}},
    {row("outVU",   "output VU",            Meter,      -100,    6,    0), {}},
    {row("outPeak", "output Peak",          Meter,      -100,    6,    0), {}},
    {row("MidiA",   "Midi A param",         Text,          0,  256,    0), {}},
    {row("MidiP",   "Midi P param",         Text,          0,  128,    0), {}},
    {row("updCplx", "update complex",       Complex,       0,    4,    0, Hidden), {}},
    {row("CPU",     "CPU Load",             Meter,         0,  100,    0), {}},
    {row("MetaCat", "MetaCatebories",       Text,          0,  128,    0, Hidden), {}},
    {row("MetaF",   "MetaFeatures",         Text,          0,  512,    0, Hidden), {}},
    {row("MetaCha", "MetaCharacter",        Text,          0,  512,    0, Hidden), {}},
    {row("0Instnc", "Do Not Save Instance", Integer,       0,    1,    0, Hidden), {}}, // see AM_StateScope
};

// Four pairs, each with X in front of Y, so pair k, counted from 1, has its X at index 2k - 2 and
// its Y at 2k - 1: "X_3" is at 4, "Y_3" at 5. The rows differ in their names alone and start in
// the middle of their range. Unlike the core rows they carry Automatable.
const AM_ParamInfo k_XYAxes[8] = {
    row("X_1", "X1", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("Y_1", "Y1", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("X_2", "X2", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("Y_2", "Y2", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("X_3", "X3", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("Y_3", "Y3", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("X_4", "X4", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
    row("Y_4", "Y4", XYAxis, -100, 100, 0, FineDrag | Ramped | Automatable),
};

// Both run from 1 to 2 and start at 1, the lower end, not at 0.
const AM_ParamInfo k_ModUsageMeters[2] = {
    row("ModU1", "Mod usage1", Meter, 1, 2, 1),
    row("ModU2", "Mod usage2", Meter, 1, 2, 1),
};

// Target starts at -1, the bottom of its range. Up and Down share one range and start at opposite
// values, 50 and -50. All three rows carry Notify, and none is Ramped or Automatable, unlike the
// depths of the matrix below.
const AM_ParamInfo k_XYAssignmentParameters[3] = {
    row("MT", "Target", Reference,    -1,   0,  -1, Notify),
    row("ML", "Up",     Continuous, -100, 100,  50, FineDrag | Notify),
    row("MR", "Down",   Continuous, -100, 100, -50, FineDrag | Notify),
};

// Both depths start at 0, the middle of their range, and are Ramped and Automatable. The two
// source rows have 0 as minimum and maximum, so their range alone offers no choice; k_SourceChoice
// marks them instead. Target is the one row here with Notify.
const AM_ParamInfo k_MatrixParameters[5] = {
    row("MMT",  "Target", Reference,    -1,   0, -1, Notify),
    row("MMS",  "Source", Integer,       0,   0,  0, k_SourceChoice),
    row("MMD",  "Depth",  Continuous, -100, 100,  0, FineDrag | Ramped | Automatable),
    row("MMVS", "ViaSrc", Integer,       0,   0,  0, k_SourceChoice),
    row("MMVD", "Via",    Continuous, -100, 100,  0, FineDrag | Ramped | Automatable),
};
// clang-format on
