#pragma once

#include "model/ParamInfo.h"

/// Cycles per quarter note, by the value of a sync parameter: 1/64 to 1/1, dotted, triplets, then 2/1 to 8/1.
constexpr double k_NoteRates[24] = {16,      8,       4,        2,       1,    0.5,      0.25,     16 / 3.0,
                                    8 / 3.0, 4 / 3.0, 2 / 3.0,  1 / 3.0, 6,    3,        1.5,      0.75,
                                    0.375,   0.125,   1 / 12.0, 0.0625,  0.05, 1 / 24.0, 1 / 28.0, 0.03125};

constexpr AM_ValueName k_NoteRateNames[24] = {
    {"1/64"},     {"1/32"},    {"1/16"},    {"1/8"},     {"1/4"},       {"1/2"},      {"1/1"},      {"1/32 dot"},
    {"1/16 dot"}, {"1/8 dot"}, {"1/4 dot"}, {"1/2 dot"}, {"1/16 trip"}, {"1/8 trip"}, {"1/4 trip"}, {"1/2 trip"},
    {"1/1 trip"}, {"2/1"},     {"3/1"},     {"4/1"},     {"5/1"},       {"6/1"},      {"7/1"},      {"8/1"}};

/// Those before 2/1, for what repeats within a bar.
constexpr int k_NumShortNoteRates = 17;
