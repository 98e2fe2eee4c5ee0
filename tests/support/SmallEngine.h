/*
 * Runs a tree of modules on demand and answers the calls that they make to their engine. start has
 * to follow the last added module and precede any setting or rendering, because it sizes the
 * buffers by what the tree reports and points `context` into them. From then on the modules and
 * render share that context, and parameter cells lie in `memory`, where setParameterValue writes
 * at once. Several services are mere stubs that answer null, 0 or false.
 */
#pragma once

#include "circuit/Circuit.h"
#include "circuit/EngineServices.h"
#include "model/ProcessDescription.h"

#include <cstring>
#include <stdexcept>
#include <string>
#include <vector>

/// The least engine that modules run in: a root circuit, their memory, and a context with all its rows.
/// Add modules to `root`, call start, then render; parameters change at once.
class SmallEngine : public AM_EngineServices {
public:
    explicit SmallEngine(int channels = 2, int routes = 0, double sampleRate = 44100)
        : host(100), root(this, "main: Main Loop Circuit", channels, 0), channels(channels) {
        context.sampleRate = sampleRate;
        context.sampleRateFloat = static_cast<float>(sampleRate);
        context.secondsPerFrame = 1 / sampleRate;
        context.secondsPerFrameFloat = static_cast<float>(1 / sampleRate);
        context.sampleRateInteger = static_cast<int64_t>(sampleRate);
        context.tempo = 120;
        context.barLength = 4;
        context.routeCapacity = routes;
        root.setHost(&host);
    }

    /// Numbers the modules, hands out memory, sets every parameter to its default and prepares the tree.
    void start() {
        // Each broadcast passes a counter by address, and what it holds afterwards is used as the
        // size. Buffers and outputs start at 1, so the totals include a number 0 that is set aside
        // here.
        int buffers = 1, outputs = 1, circuits = 0, objects = 0;
        host.broadcast(nullptr, 0, AM_Message_AssignModBuffers, 0, &buffers);
        host.broadcast(nullptr, 0, AM_Message_AssignModOutputs, 0, &outputs);
        host.broadcast(nullptr, 0, AM_Message_AssignCircuits, 0, &circuits);
        host.broadcast(nullptr, 0, AM_Message_AssignObjects, 0, &objects);

        const int busRows = channels * k_VoicesPerGroup; // also for voices that are rendered side by side
        // One allocation holds the modulation rows, then the main bus, then the second bus; with 2
        // channels the last one gets 2 * 4 + 1 = 9 rows. The context points into the vector, so
        // resizing it means setting these pointers again.
        rows.resize((buffers + busRows + channels * 4 + 1) * k_FramesPerSubBlock);
        context.modulationBuffers = rows.data();
        context.mainBus = rows.data() + buffers * k_FramesPerSubBlock;
        context.secondBus = context.mainBus + busRows * k_FramesPerSubBlock;
        context.modulationBufferCount = buffers;
        context.modulationOutputCount = outputs;
        activity.resize(64);
        context.sourceActivity = activity.data();
        context.mainLoopChannelCount = channels;
        context.modUsage[0] = context.modUsage[1] = 0x3FFFFFFF; // every source

        routes.resize(context.routeCapacity);
        context.routes = routes.data();
        context.circuitCount = circuits;
        // Holds two counts for each circuit and two lists of routeCapacity entries for each. With
        // 3 circuits and 4 routes these are 2 * 3 * 5 = 30 entries: counts from 0 and 3, lists
        // from 6 and 18.
        tables.resize(2 * circuits * (context.routeCapacity + 1));
        context.applyCounts = tables.data();
        context.restoreCounts = context.applyCounts + circuits;
        context.applyLists = context.restoreCounts + circuits;
        context.restoreLists = context.applyLists + circuits * context.routeCapacity;

        const int parameterWords = root.getParameterBlockSizeRecursive() / 4;
        // Sizes come in bytes, the vector counts words of 4. The 4 extra words leave room for the
        // alignment below.
        memory.resize(parameterWords + root.getStateSizeRecursive() / 4 + 4);
        uint32_t* parameters = memory.data();
        // Moves up to the next multiple of 16 bytes: an address that ends in 8 skips (16 - 8) % 16
        // / 4 = 2 words, an aligned one none.
        parameters += (16 - reinterpret_cast<uintptr_t>(parameters) % 16) % 16 / 4;
        uint32_t* states = parameters + parameterWords;
        root.assignMemory(states, parameters, context);

        AM_MidiEventChain** midi = &context.firstMidiReceiver;
        root.collectMidiReceivers(midi);
        AM_AudioObject** voiceEvents = &context.firstVoiceEventReceiver;
        root.collectVoiceEventReceivers(voiceEvents);
        // Indexes and memory have to be in place before the loop below, which finds each parameter
        // by its index and writes the default into its cell.
        numberParameters(&root, 0);
        for (int i = 0; i < getNumParameters(); ++i)
            if (getParameterInfo(i, false)->kind() != AM_Param_Meter && getParameterInfo(i, false)->kind() != 4)
                setParameterValue(i, getParameterInfo(i, false)->defaultValue, false);
        // Comes after the defaults, so that the modules find them in their cells when they finish
        // and prepare.
        root.finishSetupAll();
        root.prepareAll();
    }

    /// Up to 4 chunks of one sub-block.
    void render(int firstChunk, int numChunks) {
        AM_ModuleEntry entry{};
        entry.state = root.getInstanceState(0);
        entry.parameterBlock = root.getParameterBlock();
        entry.module = &root;
        root.getProcessFunction()(firstChunk, numChunks, entry, context);
        // Moves on by the chunks just rendered, so that successive calls continue in time.
        context.chunkClock += numChunks;
    }

    // Throws when nothing matches, so a misspelt name ends the test instead of changing some other
    // parameter.
    int findParameter(const char* module, const char* parameter) {
        for (int i = 0; i < getNumParameters(); ++i) {
            const AM_ParamInfo* info = getParameterInfo(i, false);
            if (!std::strcmp(info->shortName, parameter) &&
                !std::strcmp(root.findObjectByIndex(info->moduleIndex)->getShortId(), module))
                return i;
        }
        throw std::runtime_error(std::string("no parameter ") + module + ":" + parameter);
    }
    void set(const char* module, const char* parameter, float value) {
        setParameterValue(findParameter(module, parameter), value, false);
    }

    // What modules ask for
    AM_ProcessContext* getProcessContext() override { return &context; }
    AM_ProcessDescription* getPluginDescription() override { return &description; }
    AM_CircuitObject* getMainCircuit() override { return &root; }
    std::shared_ptr<AM_Filesystem> getFilesystem() override { return nullptr; }
    const char* getHostName() override { return "test"; }
    std::recursive_mutex& getInstanceLock() override { return lock; }
    bool isResetting() override { return resetting; }
    bool isRestoringValues() override { return false; }
    AM_MidiEventChain* getMidiInput() override { return context.firstMidiReceiver; }
    // Draws are predictable: with `random` at 0.5, a range from 10 to 20 gives 15.
    float getRandomValue(float min, float max) override { return min + random * (max - min); }
    void setParameterValue(int index, float value, bool) override {
        // The index has to be a valid one, as the result isn't checked for null. It points to the
        // shared `answer`.
        const AM_ParamInfo* info = getParameterInfo(index, false);
        AM_AudioObject* module = root.findObjectByIndex(info->moduleIndex);
        void* cell = root.getTreeParameterPointer(index);
        // Integer parameters are stored as int32_t, cut towards zero: 2.7 becomes 2. Writing the
        // float itself would leave its bit pattern to be read as an integer.
        if (cell && info->kind() == AM_Param_Integer)
            *static_cast<int32_t*>(cell) = static_cast<int32_t>(value);
        else if (cell)
            *static_cast<float*>(cell) = value;
        // Without a cell the module is the only one who can take the value, so it is told in any
        // case; otherwise only if the flag asks for it. The write comes first, so the module
        // already finds the new value.
        if (!cell || info->has(AM_ParamFlag_Notify))
            module->parameterChanged(info->indexInModule, value, context.sampleRateFloat);
        if (info->has(AM_ParamFlag_RefreshProcess))
            host.broadcast(nullptr, 0, AM_Message_RefreshProcess, info->moduleIndex, module->getParameterBlock());
    }
    float getParameterValue(int index, bool) override {
        const AM_ParamInfo* info = getParameterInfo(index, false);
        return root.findObjectByIndex(info->moduleIndex)->getParameterValue(info->indexInModule);
    }
    void* getParameterText(int index) override { return root.getTreeParameterPointer(index); }
    int findParameterIndex(int moduleIndex, int indexInModule) override {
        // A module whose parameters begin at 6 has its index 2 at 8 in the whole tree.
        return root.findObjectByIndex(moduleIndex)->getFirstParameterIndex() + indexInModule;
    }
    AM_AudioObject* getModuleObject(int index) override { return root.findObjectByIndex(index); }
    int getNumModOutputs() override { return context.modulationOutputCount; }
    int findModSource(const char*) override { return 0; }
    void setupParameters() override {}
    void invalidateControllerSources() override {}
    int getAudioPreference(int) override { return 0; }
    bool setPreference(const char*, const char*) override { return false; }
    void callHostCallback(int, int) override {}
    void removeMidiAssignment(int) override {}
    void setMidiLearnParameter(int) override {}
    void addMidiLearnParameter(int) override {}
    void clearMidiAssignments() override {}
    AM_EngineMeters& getMeters() override { return meters; }
    float getInputMeterLevel(int) override { return 0; }
    float getOutputMeterLevel(int) override { return 0; }
    AM_ParamInfo* getParameterInfo(int index, bool) override {
        // All calls fill the same record, so a pointer from an earlier call shows the new
        // parameter after the next one. Copy what has to last.
        return root.copyParameterInfo(index, answer) ? &answer : nullptr;
    }
    int getNumParameters(bool) override { return root.getNumParameters(true); }
    int getNumParameters() override { return root.getNumParameters(true); }
    AM_ObjectNameRecord* findModule(const char*) override { return nullptr; }
    int getNumModules() override { return host.getCount(); }
    AM_ObjectNameRecord* getModule(int) override { return nullptr; }

    AM_ProcessContext context{};
    AM_ProcessDescription description;
    AM_ObjectHost host;
    AM_CircuitObject root;
    bool resetting = false;
    float random = 0.5f; // what every draw gives, from 0 to 1

private:
    // Numbers depth first: an object's own parameters, then its children's, then its next
    // sibling's. If A has 3 parameters and a child B with 2, and C follows A, they begin at 0, 3
    // and 5. The answer is the first free index; for a null object that is `first` unchanged.
    static int numberParameters(AM_AudioObject* object, int first) {
        for (; object; object = object->getNextObject()) {
            object->setFirstParameterIndex(first);
            first = numberParameters(object->getFirstChildObject(), first + object->getNumParameters(false));
        }
        return first;
    }

    int channels;
    std::vector<float> rows;
    std::vector<int32_t> activity, tables;
    std::vector<AM_ModRoute> routes;
    std::vector<uint32_t> memory;
    std::recursive_mutex lock;
    AM_EngineMeters meters;
    AM_ParamInfo answer;
};
