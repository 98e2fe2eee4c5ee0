#pragma once

#include "circuit/AudioObject.h"
#include "editor/panels/Grid.h"
#include "instrument/Quillane.h"

#include <vector>

/// What parts of the editor work with and the instrument doesn't have: a grid of modules, commands, a block of bytes,
/// wires with the texts that keep their order and colours. Its wires "S0", "S1", ... select one of four sources.
///
///     EditorFixture editor(skin, getEditorTypes(), 0, addEditorModule<3>);
///     editor.get("Edit:S0");
class EditorModule final : public AM_AudioObject {
public:
    EditorModule(AM_EngineServices* engine, int numWires, bool keepsWires)
        : AM_AudioObject(engine, "Edit: Editor"), wires(static_cast<size_t>(numWires)) {
        table = {AM_ParamInfo("Grid", "GridStructure", AM_Param_Data, 0, sizeof grid, 0),
                 AM_ParamInfo("Cmds", "Commands", AM_Param_Integer, 0, 3, 0),
                 AM_ParamInfo("Block", "Block", AM_Param_Data, 0, sizeof block, 0),
                 AM_ParamInfo("WSeq", keepsWires ? "WireSequence" : "Unused", AM_Param_Text, 0, sizeof sequence, 0),
                 AM_ParamInfo("WCol", "WireColorMap", AM_Param_Text, 0, sizeof colours, 0),
                 AM_ParamInfo("Small", "Small Text", AM_Param_Text, 0, sizeof smallText, 0)};
        for (int i = 0; i < numWires; ++i) {
            const std::string name = std::to_string(i);
            table.push_back(AM_ParamInfo(("S" + name).c_str(), ("Source " + name).c_str(), AM_Param_Integer, 0, 3, 0)
                                .withFlags(AM_ParamFlag_Automatable));
        }
        configure(0, static_cast<int>(table.size()), 0, 0, 0);
    }

    /// Goes behind the instrument's own modules as soon as they are there: their parameters keep their indexes, which
    /// all instances of the process share.
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
        if (message == AM_Message_AssignModBuffers)
            moveToLast();
        AM_AudioObject::receiveMessage(sender, message, value, data);
    }

    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int index) override {
        return index >= 0 && index < numParameters ? &table[static_cast<size_t>(index)] : nullptr;
    }
    int getParameterValueNames(int index, const AM_ValueName*& names) override {
        static constexpr AM_ValueName k_Sources[] = {{"none"}, {"LFO"}, {"ENV"}, {"Wheel"}};
        names = k_Sources;
        return index >= k_FirstWire ? 4 : 0;
    }
    void* getParameterPointer(int index) override {
        void* const cells[] = {&grid, &command, block, sequence, colours, smallText};
        return index < k_FirstWire ? cells[index] : &wires[static_cast<size_t>(index - k_FirstWire)];
    }

private:
    static constexpr int k_FirstWire = 6;

    std::vector<AM_ParamInfo> table;
    AM_GridStructure grid{};
    int32_t command = 0;
    char block[64] = {};
    char sequence[12000] = {}, colours[1000] = {}, smallText[16] = {};
    std::vector<int32_t> wires;
};

template <int numWires, bool keepsWires = true> void addEditorModule(Quillane_AudioMan& engine) {
    engine.addToMainLoop(new EditorModule(&engine, numWires, keepsWires));
}
