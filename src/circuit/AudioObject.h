#pragma once

#include "circuit/MidiEventChain.h"
#include "circuit/ProcessContext.h"
#include "model/Object.h"
#include "model/ParamInfo.h"

#include <array>
#include <memory>
#include <span>

class AM_AudioObjectMethod;
struct AM_ParameterRow;
class AM_EngineServices;

/// The description of one modulation output.
struct AM_ModSourceRecord {
    char name[24];
    int32_t flags; // AM_Source_..., with the "secondary" and "preferred" ones of AM_ParamFlag
    int32_t valueCount;

    void set(const char* text, int32_t newFlags); // cuts the name, one value
};

/// What happens to a voice, as triggerVoice tells its modules.
enum AM_VoiceEvent : int {
    AM_VoiceEvent_Release,
    AM_VoiceEvent_Start,
    AM_VoiceEvent_Steal,    // it fades out for another note
    AM_VoiceEvent_Continue, // another note, and the envelopes go on
};

/// Memory that several objects use together; the last one lets it go.
struct AM_SharedMemoryRecord {
    void* data = nullptr;
    int size = 0;
    class AM_AudioObject* creator = nullptr;
    int referenceCount = 0;
};

/// The base of everything that takes part in rendering: modules, circuits, the parameter manager.
///
/// A module's state and parameter block are zero-filled memory that the engine hands out before reset:
/// both are plain structs; the state of voice 0 is copied byte by byte to the other voices after reset.
class AM_AudioObject : public AM_Tree, public AM_MidiEventChain {
public:
    /// name: short id, colon, blank, long name; at most 31 characters.
    AM_AudioObject(AM_EngineServices* owner, const char* name);
    ~AM_AudioObject() override;

    // Object tree
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    const char* getName() const override { return name; }
    void addChild(AM_Tree* node) override;

    // What a module declares
    virtual int getStateSize() = 0;          // bytes per instance and voice
    virtual int getParameterBlockSize() = 0; // bytes
    virtual AM_ParamInfo* getParameterInfo(int index);
    virtual int getParameterValueNames(int index, const AM_ValueName*& names) { return 0; }
    virtual void* getParameterPointer(int index); // to a float, or an int32 for kind 0; null for none
    virtual void* getParameterData(int index) { return nullptr; }
    virtual AM_ProcessFunction getProcessFunction();
    /// For modules without modulation outputs that render several voices together in less time than one by one.
    virtual AM_GroupFunction getGroupFunction() { return nullptr; }
    virtual void process(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {}
    virtual void getModulationOutputName(int output, AM_ModSourceRecord& record);
    virtual bool isSharedBetweenVoices() { return false; }
    /// An operation for scripts; name: what follows the module's. The caller owns it.
    virtual AM_AudioObjectMethod* createMethod(const char* name) { return nullptr; }
    /// Modules that follow this one when it is switched off or on.
    virtual int getLinkedObjects(AM_AudioObject**& objects) { return 0; }

    // What a module hears of
    virtual void reset(AM_ProcessContext& context) {} // memory has been handed out
    virtual void finishSetup() {}
    virtual void prepare() {} // a new sample rate, or a clean start; may allocate
    virtual void voiceCountChanged() {}
    /// A module can change the value of a parameter of kind 5.
    virtual void parameterChanged(int index, float& value, float sampleRate) {}
    virtual void receiveInterComMessage(int index, const void* data, int length) {}
    virtual void setParameterLock(const char* subject, const char* payload) {} // any message from the editor
    /// type: AM_VoiceEvent
    virtual void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {}
    virtual void randomizeParameters(float amountPercent);
    /// Hidden and unsaved parameters and instance settings never are.
    virtual bool isRandomized(int index) { return true; }

    // A watcher sees modules run: asked before, told after, when it answered true.
    virtual bool wantsToWatch(AM_AudioObject* module, int lastValue) { return false; }
    virtual void watch(AM_AudioObject* module) {}
    virtual AM_AudioObject* getNextWatcher() { return nullptr; }

    // Parameters through the engine's table
    virtual void setParameter(int index, float value, bool notify);
    virtual float getParameter(int index);
    virtual float getParameterValue(int index); // from the value cell
    int getFirstParameterIndex() const { return firstParameterIndex; }
    void setFirstParameterIndex(int index) { firstParameterIndex = index; }

    // Whole-tree walks; a node's subtree comes before its following siblings.
    int getStateSizeRecursive();
    int getParameterBlockSizeRecursive();
    void assignMemory(uint32_t*& stateCursor, uint32_t*& parameterCursor, AM_ProcessContext& context);
    void setVoiceCount(int voices, int strideBytes);
    void finishSetupAll();
    void prepareAll();
    void randomizeAll(float amountPercent);
    int getNumParameters(bool recursive) const;
    AM_ParamInfo* getTreeParameterInfo(int index);
    bool copyParameterInfo(int index, AM_ParamInfo& record); // with module index and index in module
    void* getTreeParameterPointer(int index);
    void collectMidiReceivers(AM_MidiEventChain**& link);
    void collectVoiceEventReceivers(AM_AudioObject**& link);
    AM_AudioObject* findObjectByName(const char* text);
    AM_AudioObject* findObjectByIndex(int index);
    void triggerVoiceChain(int voice, int type, float velocity, float pitch, AM_ProcessContext& context);

    virtual bool isActive();
    /// The same when modulation buffers are in use as the two words say.
    bool isActive(const uint32_t* modUsage);
    /// A circuit answers whether the module with that object index runs.
    virtual bool isModuleActive(int objectIndex) { return isActive(); }
    void setAlwaysActive(bool flag);
    int setUsed(bool flag);
    virtual bool isUsed();

    bool matchesShortName(const char* text) const;
    virtual void setAutomationSortKey(int key);
    int getAutomationSortKey() const { return automationSortKey; }
    void setGroupIndex(int index) { groupIndex = index; }
    int getGroupIndex() const { return groupIndex; }
    void setNumInstances(int count) { numInstances = count; }

    void* allocateSharedMemory(int size);
    void setSharedMemory(AM_SharedMemoryRecord* record);
    AM_SharedMemoryRecord* getSharedMemory() const { return sharedMemory; }

    void setTestValue(float* value) { testValue = value; }
    void printTestValue(const char* label);
    virtual void printDataDiagnostics();
    void printSideChain(int number);

    const char* getShortId() const { return shortId; }
    const char* getLongName() const; // behind the colon and the blank; the whole name without one
    int getObjectIndex() const { return objectIndex; }
    int getNumChannels() const { return numChannels; }
    int getNumInstances() const { return numInstances; }
    int getVoiceCount() const { return voiceCount; }
    int getNumModOutputs() const { return numModOutputs; }
    int getFirstModOutputIndex() const { return firstModOutput; }
    int getFirstModBuffer() const { return firstModBuffer; }
    /// The state of instance 0 for one voice.
    template <class State> State& getVoiceState(int voice) const {
        return *reinterpret_cast<State*>(state + voice * (voiceStride / 4));
    }
    void* getInstanceState(int instance) const { return state + instance * (stateWords / numInstances); }
    void* getParameterBlock() const { return parameterBlock; }
    AM_AudioObject* getFirstChildObject() const { return static_cast<AM_AudioObject*>(firstChild); }
    AM_AudioObject* getNextObject() const { return static_cast<AM_AudioObject*>(next); }

protected:
    /// Called by every constructor. typeFlags are added to those the object has.
    void configure(int typeFlags, int numParameters, int numChannels, int numModOutputs, int numModBuffers);
    /// The same for a module whose parameters stand in a table.
    void configure(int typeFlags, std::span<AM_ParameterRow> table, int numChannels, int numModOutputs,
                   int numModBuffers);

    AM_EngineServices* owner;
    char name[32];
    char shortId[8];
    int stateWords = 0;
    int paramWords = 0;
    int voiceCopies = 1; // how many copies of the children's state are kept
    int voiceStride = 0; // bytes between two copies of this object's state
    int voiceCount = 1;
    int numParameters = 0;
    int numChannels = 1;
    int numInstances = 1;
    int numModOutputs = 0;
    int firstModOutput = 0;
    int numModBuffers = 0;
    int firstModBuffer = 0;
    int firstParameterIndex = 0;
    int objectIndex = 0;
    int groupIndex = -1;
    int circuitIndex = -1;
    int useCount = 0;
    int automationSortKey = 0;
    uint32_t* state = nullptr; // instance 0, voice 0
    uint32_t* parameterBlock = nullptr;
    AM_AudioObject* nextVoiceEventReceiver = nullptr;

private:
    static void defaultProcess(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);

    std::span<AM_ParameterRow> parameterTable;
    float* testValue = nullptr;
    AM_SharedMemoryRecord* sharedMemory = nullptr;
    std::unique_ptr<std::array<char, 128>> blockA; // what AM_Message_StoreBlockA left
    std::unique_ptr<std::array<char, 128>> blockB;
};
