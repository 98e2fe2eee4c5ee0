#pragma once

#include "circuit/AudioObject.h"

#include <vector>

/// An object that runs its children in order, switches them off and on without a click, and turns four
/// MIDI controllers into modulation sources.
class AM_CircuitObject : public AM_AudioObject {
public:
    /// channel: the bus row that all modules read and write unless setModule says otherwise.
    AM_CircuitObject(AM_EngineServices* owner, const char* name, int channels, int channel);

    // Set-up, before memory is assigned
    void addChild(AM_Tree* object) override; // refuses (and destroys) an object that needs more channels
    void setReplicatePerChannel(bool on) { replicate = on; }
    void addExtraPort();
    int removeControllerPorts();
    void addSelectorPort(int choices);
    void setSelectorPortNames(const AM_ValueName* names) { selectorNames = names; }
    void setProcessMode(int mode) { processMode = mode; }

    // Execution order, after memory is assigned
    void resetModuleOrder(int count);
    void setModule(const char* moduleName, int inputChannel, int outputChannel);

    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    int getStateSize() override { return sizeof(State); }
    int getParameterBlockSize() override { return sizeof(Parameters); }
    AM_ParamInfo* getParameterInfo(int index) override;
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    void* getParameterPointer(int index) override;
    void parameterChanged(int index, float& value, float sampleRate) override;
    AM_ProcessFunction getProcessFunction() override;
    void getModulationOutputName(int output, AM_ModSourceRecord& record) override;
    void randomizeParameters(float amountPercent) override;
    void reset(AM_ProcessContext& context) override;
    void prepare() override;
    bool isModuleActive(int objectIndex) override;
    void handleMidiEvent(int type, int id, float field1, float field2, int timestamp) override;

    /// Runs one entry: its routine, or the cross-fade while it is being switched.
    virtual void runModule(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    /// The same for each of several voices, together if the module can.
    void runModule(int firstChunk, int numChunks, std::span<AM_VoiceRun> voices);

    static void processMainCircuit(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    static void processCircuit(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);

    float getOutputPercent() const; // the parameter "CcOp"
    int getNumEntries() const { return static_cast<int>(entries.size()); }
    AM_ModuleEntry& getEntry(int index) { return entries[index]; }
    const std::vector<int>& getOrder() const { return order; }

protected:
    /// The circuit's own part of its parameter block; classes below append theirs.
    struct Parameters {
        float output;
        float random;
        int32_t randomize;
        int32_t syncTrigger;
        int32_t selector;
    };
    /// The circuit's own part of its state.
    struct State {
        float target[4]; // mod wheel, pitch wheel, breath, expression
        float current[4];
        float step[4];
        int32_t lastCount;
        int32_t lastFirst;
    };

    AM_AudioObject* checkWatchers(AM_AudioObject* module, int lastValue);
    /// Applies the routes of this circuit from the modulation value at lastValue; see restoreRoutes.
    void applyRoutes(AM_ProcessContext& context, int lastValue) const;
    void restoreRoutes(AM_ProcessContext& context) const;

    int builtInPorts = 3;

private:
    /// The switch of one bypassable child.
    struct BypassPort {
        int32_t active;
        AM_AudioObject* module;
    };

    static AM_CircuitObject& getCircuit(AM_ModuleEntry& entry) { return *static_cast<AM_CircuitObject*>(entry.module); }
    void writeControllerSources(int firstChunk, int numChunks, State& state, AM_ProcessContext& context);
    void writeControllerSourcesSimply(int firstChunk, int numChunks, State& state, AM_ProcessContext& context);
    void runModules(int firstChunk, int numChunks, uint8_t runFlag, AM_ProcessContext& context);
    void buildPorts();
    void buildEntries();
    void switchModule(AM_AudioObject* module, bool on);
    bool hasRun() const; // since the last clean start
    Parameters* getParameters() const { return static_cast<Parameters*>(getParameterBlock()); }
    int getFirstBypassPort() const { return builtInPorts + (selectorChoices > 0); }

    int channel;
    int entryCount = 0; // entries that the children ask for
    int processMode = 1;
    int selectorChoices = 0;
    const AM_ValueName* selectorNames = nullptr;
    bool hasExtraPort = false;
    bool replicate = false;
    std::vector<AM_ParamInfo> ports;
    // Empty before memory is assigned.
    std::vector<BypassPort> bypassPorts;
    std::vector<AM_ModuleEntry> entries;
    std::vector<int> order;
    int64_t preparedAt = -1; // on the engine's clock
    AM_AudioObject* watcher = nullptr;
};
