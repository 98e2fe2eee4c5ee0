#include "parameters/CoreParameters.h"

#include "model/NoteRates.h"

namespace {

const AM_ValueName patchFormats[] = {{"native"}, {"v2o"}, {"v2o extended"}};
const AM_ValueName patchCompressions[] = {{"all modules"}, {"active only"}};
const AM_ValueName channelLayouts[] = {{"auto/surround"}, {"multichannel"}, {"stereo 1+2"}, {"stereo 3+4"},
                                       {"stereo 5+6"},    {"stereo 7+8"},   {"mono"},       {"stereo-surround"}};
const AM_ValueName surroundOptions[] = {{"all channels"}, {"no lfe"}, {"dry c + lfe"}};
const AM_ValueName midiLearnModes[] = {{"none"},    {"normal"},   {"integer"},  {"fine"},
                                       {"octaves"}, {"semitone"}, {"selected"}, {"fineSelected"}};
const AM_ValueName midiTypes[] = {{"Encoder127"}, {"Encoder64"}, {"Continuous7bit"}, {"Continuous14bit"}};

AM_ParamInfo row(const char* shortName, const char* name, int type, float min, float max, float defaultValue,
                 uint32_t flags) {
    return AM_ParamInfo(shortName, name, type, min, max, defaultValue).withFlags(flags).validated();
}

} // namespace

// Kinds and flags are those of AM_ParamKind and AM_ParamFlag.
// clang-format off
const AM_CoreParameter k_CoreParameters[43] = {
    // short id   long name                kind  min   max  default  flags
    {row("SBase",   "SwingBase",            0,     0,   23,    4, 0),          k_NoteRateNames},
    {row("Swing",   "Swing",                1,     0,  100,    0, 0xB),        {}},
    {row("SLite",   "Swing Light",          3,     0,    1,    0, 0),          {}},
    {row("STrig",   "SwingTrigger",         0,     0,    1,    1, 0),          {}},
    {row("SelMod",  "SelectModule",         0,     0, 1000,    0, 0x100),      {}},
    {row("PForm",   "PatchFormat",          0,     0,    2,    1, 0x20000100), patchFormats},
    {row("PComp",   "PatchCompression",     0,     0,    1,    0, 0x20000100), patchCompressions},
    {row("PName",   "PatchNamed",           0,     0,    1,    1, 0x100),      {}},
    {row("PSong",   "PatchSong",            0,     0, 1000,    0, 0),          {}},
    {row("PFold",   "PatchFolder",          0x604, 0,  256,    0, 0x8000000),  {}},
    {row("PFile",   "PatchFileName",        0x604, 0,   64,    0, 0x8000080),  {}},
    {row("GFile",   "GUI FileName",         0x604, 0,   64,    0, 0x28008000), {}},
    {row("GScale",  "GUI Scale",            0,    -3,   10,    0, 0x20008000), {}},
    {row("MetaA",   "MetaA",                0x604, 0,  128,    0, 0x100),      {}},
    {row("MetaD",   "MetaD",                0x604, 0,  512,    0, 0x100),      {}},
    {row("MetaH",   "MetaH",                0x604, 0,  512,    0, 0x100),      {}},
    {row("ChLay",   "Channel Layout",       0,     0,    8,    0, 0x8000),     channelLayouts},
    {row("SurrO",   "Surround Options",     0,     0,    2,    1, 0x8000),     surroundOptions},
    {row("Levels",  "Levels",               0x104, 0,   16,    1, 0x400),      {}},
    {row("MidiLed", "Midi Activity",        3,     0,    1,    0, 0),          {}},
    {row("ChanMet", "ChanMet",              3,     0,    9,    0, 0),          {}},
    {row("Rev",     "Revision",             0,  4109, 4109, 4109, 0),          {}},
    {row("LED",     "LED Colour",           1,     0,    1,    0, 0x1),        {}},
    {row("PAGE",    "PAGE",                 0,     0,  128,    0, 0x8080),     {}},
    {row("MidiL",   "MIDI Learn",           0,     0,    7,    1, 0x100),      midiLearnModes},
    {row("MidiT",   "MIDI Type",            0,     0,    3,    2, 0x100),      midiTypes},
    {row("MidiC",   "MIDI Learn Cmd",       4,     0,    8,    1, 0x1180),     {}},
    {row("PagesOn", "Display PAGES",        0,     0,    1,    0, 0x8000),     {}},
    {row("CoreN",   "CoreN",                4,     0,   64,    0, 0x8008000),  {}},
    {row("Slice",   "Slice",                4,     0,    4,    0, 0x8008000),  {}},
    {row("UI_op",   "GUI opens",            0,     0,  100,    0, 0x9000),     {}},
    {row("inVU",    "input VU",             3,  -100,    6,    0, 0),          {}},
    {row("inPeak",  "input Peak",           3,  -100,    6,    0, 0),          {}},
    {row("outVU",   "output VU",            3,  -100,    6,    0, 0),          {}},
    {row("outPeak", "output Peak",          3,  -100,    6,    0, 0),          {}},
    {row("MidiA",   "Midi A param",         0x604, 0,  256,    0, 0),          {}},
    {row("MidiP",   "Midi P param",         0x604, 0,  128,    0, 0),          {}},
    {row("updCplx", "update complex",       4,     0,    4,    0, 0x100),      {}},
    {row("CPU",     "CPU Load",             3,     0,  100,    0, 0),          {}},
    {row("MetaCat", "MetaCatebories",       0x604, 0,  128,    0, 0x100),      {}},
    {row("MetaF",   "MetaFeatures",         0x604, 0,  512,    0, 0x100),      {}},
    {row("MetaCha", "MetaCharacter",        0x604, 0,  512,    0, 0x100),      {}},
    {row("0Instnc", "Do Not Save Instance", 0,     0,    1,    0, 0x100),      {}},
};

const AM_ParamInfo k_XYAxes[8] = {
    row("X_1", "X1", 2, -100, 100, 0, 0x7), row("Y_1", "Y1", 2, -100, 100, 0, 0x7),
    row("X_2", "X2", 2, -100, 100, 0, 0x7), row("Y_2", "Y2", 2, -100, 100, 0, 0x7),
    row("X_3", "X3", 2, -100, 100, 0, 0x7), row("Y_3", "Y3", 2, -100, 100, 0, 0x7),
    row("X_4", "X4", 2, -100, 100, 0, 0x7), row("Y_4", "Y4", 2, -100, 100, 0, 0x7),
};

const AM_ParamInfo k_ModUsageMeters[2] = {
    row("ModU1", "Mod usage1", 3, 1, 2, 1, 0),
    row("ModU2", "Mod usage2", 3, 1, 2, 1, 0),
};

const AM_ParamInfo k_XYAssignmentParameters[3] = {
    row("MT", "Target", 5,   -1,   0,  -1, 0x10080),
    row("ML", "Up",     1, -100, 100,  50, 0x81),
    row("MR", "Down",   1, -100, 100, -50, 0x81),
};

const AM_ParamInfo k_MatrixParameters[5] = {
    row("MMT",  "Target", 5,   -1,   0, -1, 0x10080),
    row("MMS",  "Source", 0,    0,   0,  0, 0x14),
    row("MMD",  "Depth",  1, -100, 100,  0, 0x7),
    row("MMVS", "ViaSrc", 0,    0,   0,  0, 0x14),
    row("MMVD", "Via",    1, -100, 100,  0, 0x7),
};
// clang-format on
