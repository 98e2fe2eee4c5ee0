/*
 * Gives the editors' tests a module whose parameters point straight at its public members. The
 * constructor registers name, type, range and address of each member, and the engine then reaches
 * them by index through the getters. Since addresses of members are kept, the object must stay
 * where it was made.
 */
#pragma once

#include "circuit/AudioObject.h"
#include "editor/editors/StageEnvelope.h"
#include "editor/editors/StepPattern.h"
#include "editor/editors/WaveSet.h"
#include "instrument/Quillane.h"

#include <array>
#include <string>
#include <vector>

/// What the editors edit and the instrument doesn't have: steps, an envelope, waves and an equaliser.
class EditorsModule final : public AM_AudioObject {
public:
    explicit EditorsModule(AM_EngineServices* engine) : AM_AudioObject(engine, "Edit: Editors") {
        // For a data parameter the maximum is the size of its record in bytes, such as 16 for four
        // floats.
        add("Steps", AM_Param_Data, 0, sizeof(StepPattern::Values), steps.data());
        add("Few", AM_Param_Data, 0, 16, fewSteps.data());
        add("Env", 0x504, 0, sizeof envelope, &envelope);
        add("Curve", 0x204, 0, sizeof waves.points, &waves.points);
        add("Waves", 0x404, 0, sizeof waves.samples, &waves.samples);
        add("Count", AM_Param_Integer, 0, 17, &numbers[0]);
        add("Style", AM_Param_Integer, 0, 2, &numbers[1]);
        add("Mode", AM_Param_Integer, 0, 3, &numbers[2]);
        add("EQ", AM_Param_Integer, 0, 2, &numbers[3]);
        add("Select", AM_Param_Continuous, 0, 15, &values[0]);
        add("Freq", AM_Param_Continuous, 0, 100, &values[1]);
        add("Gain", AM_Param_Continuous, -24, 24, &values[2]);
        add("Q", AM_Param_Continuous, 0, 100, &values[3]);
        add("Out", AM_Param_Continuous, -36, 36, &values[4]);
        add("FreqM", AM_Param_Meter, 0, 100, &values[5]);
        add("Play", AM_Param_Meter, 0, 16, &values[6]);
        // Comes after the last add, as it passes on how many parameters there are.
        configure(0, static_cast<int>(table.size()), 0, 0, 0);
    }

    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int index) override {
        return index >= 0 && index < numParameters ? &table[static_cast<size_t>(index)] : nullptr;
    }
    // The count tells whether names are valid: 3 for the parameter "EQ", whose values are 0 to 2,
    // and 0 for others. Text is compared, not addresses.
    int getParameterValueNames(int index, const AM_ValueName*& names) override {
        static constexpr AM_ValueName k_Modes[] = {{"4 Peaks"}, {"LS-P-P-P-P-HS"}, {"LP-BP-BP-HP"}};
        names = k_Modes;
        return table[static_cast<size_t>(index)].shortName == std::string("EQ") ? 3 : 0;
    }
    void* getParameterPointer(int index) override { return cells[static_cast<size_t>(index)]; }

    StepPattern::Values steps{};
    std::array<float, 4> fewSteps{};
    StageEnvelope envelope;
    WaveSet waves;
    std::array<int32_t, 4> numbers{};
    std::array<float, 7> values{};

private:
    // Both lists grow together, so one index finds a parameter's description and its memory.
    void add(const char* name, int type, float minimum, float maximum, void* cell) {
        table.push_back(AM_ParamInfo(name, name, type, minimum, maximum, 0));
        cells.push_back(cell);
    }

    std::vector<AM_ParamInfo> table;
    std::vector<void*> cells;
};
