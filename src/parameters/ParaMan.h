#pragma once

#include "parameters/CoreParameters.h"
#include "parameters/ParameterInterface.h"
#include "parameters/PresetReading.h"

#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class AM_CircuitObject;
class CustomParamTable;
class ParamKeyWords;

constexpr int k_BuildRevision = 4109;
constexpr float k_SetUpSampleRate = 44100; // what modules hear with values that come from no host

/// The one store of all parameter values of an engine: glides changes, writes and reads presets, and owns
/// the core parameters. It is the first module of the root circuit; each run is one step of the glides.
///
/// Values are set from any thread: setParam, applyParameterList and readSetting take the engine's lock.
class AM_ParaMan final : public AM_ParameterInterface {
public:
    /// One assignment of an XY pad axis.
    struct XYAssignment {
        int32_t target = -1;
        float down = -50;
        float up = 50;
        float offset = 0;
    };

    AM_ParaMan(AM_EngineServices* owner, int xyPads, int xyTargets, int matrixSlots);
    ~AM_ParaMan() override;

    // Engine object
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    int getStateSize() override { return 0; } // the values live in vectors of their own
    int getParameterBlockSize() override;
    AM_ParamInfo* getParameterInfo(int index) override;                             // own parameters
    int getParameterValueNames(int parameter, const AM_ValueName*& names) override; // any parameter of the table
    void* getParameterPointer(int index) override;
    void* getParameterData(int index) override;
    void parameterChanged(int index, float& value, float sampleRate) override;
    void setParameterLock(const char* subject, const char* payload) override;
    AM_ProcessFunction getProcessFunction() override; // the glides
    void prepare() override;

    // Table (ParaMan_table.cpp)
    int buildParamsInfo(AM_ProcessContext& context);
    AM_ParamInfo* getInfo(int index); // null outside the table
    int getNumParams() const { return static_cast<int>(infos.size()); }
    int getNumAutomatable() const { return static_cast<int>(automationMap.size()); }
    const std::vector<int>& getAutomationMap() const { return automationMap; }
    int mapIndex(int publishedIndex) const; // -1 outside the map
    const std::vector<AM_ModSourceRecord>& getModSources() const { return modSources; }
    void applyPublishedParameters(CustomParamTable& table);

    // Values (ParaMan_values.cpp)
    void setParameterByIndex(int index, float value, float sampleRate, bool immediate) override;
    void setParam(int index, float value, float sampleRate, bool immediate);
    void setParameterValueComplex(int index, const void* data, int length) override;
    float getParamValue(int index, bool mapped);
    void* getParamPointer(int index);
    void setParamPointer(int index, void* cell);
    std::vector<char> getParameterList() override;
    void applyParameterList(const std::vector<char>& list) override;
    void scheduleComplexParamNotification(int index);

    // Own parameters (ParaMan.cpp)
    void setDefaultPresetName();
    void resetXYAssignments();
    void setXYAssignment(int axis, int slot, int target);
    const XYAssignment& getXYAssignment(int axis, int slot) const;
    void acquireModSource(int source);
    void releaseModSource(int source, bool add);
    void updateModSourceUsage(bool resetDefaults);
    void setPatchVersion(int version, bool quiet);
    int findModuleIndex(const char* text);
    int findParameterInModule(int moduleIndex, const char* longName);
    void setTextBufferSizes(int author, int description, int usage, int categories, int features, int character);
    /// The value cell of a core text; getCoreCapacity bytes are there, the terminator included.
    char* getCoreText(AM_CoreParam which);
    int getCoreCapacity(AM_CoreParam which) const;
    void setCoreText(AM_CoreParam which, const char* text); // cuts, and clears the rest
    int getCoreInteger(AM_CoreParam which);
    void setCoreInteger(AM_CoreParam which, int value);
    int prepareMeters();
    void refreshMeters(int frames);
    void refreshMeter(int index); // for one that also moves while nothing is rendered
    void setMeterInterval(int frames);
    void setCpuLoad(float percent);
    void setParameterChangeListener(AM_ParameterChangeListener* listener);
    int getFirstCoreIndex() const; // own index of the first core parameter

    // Presets (PresetWriter.cpp, PresetReader.cpp)
    using ParamReport = std::function<void(const char* piece)>;
    void createSetting(const ParamReport& report, const AM_StateScope& scope = {});
    std::string getStateText(const char* header, const AM_StateScope& scope = {}) override;
    /// Appends the data of these parameters, each behind a PresetChunkHeader.
    void writeComplexChunks(const std::vector<int>& parameters, std::string& out);
    bool readSetting(const char* text, int size, int mode, const AM_StateScope& scope = {}) override;
    /// Tells the host what a reading has changed. Without the engine's lock: the host may wait for its audio thread.
    void releaseHostCalls();
    /// True when the call has to wait for that, or is none of the host's business.
    bool holdHostCall(int type, int value);
    PresetReading& getReading() { return reading; }
    int getReadPosition() const { return reading.position; }
    void setReadPosition(int position) { reading.position = position; }
    void setClientData(int64_t data) { clientData = data; }
    int64_t getClientData() const { return clientData; }

private:
    friend class PresetReader;
    friend class PresetWriter;

    union CoreValue {
        int32_t integer;
        float real;
    };
    /// What an own parameter index stands for.
    struct OwnParameter {
        enum Group { Axis, Assignment, Usage, Matrix, Core } group;
        int number; // axis, usage word, matrix slot or core parameter
        int slot;   // of an assignment
        int item;   // which of an assignment's 3 or a matrix slot's 5 parameters
    };
    struct TextBuffer {
        std::unique_ptr<char[]> text;
        int capacity = 0;
    };
    struct MidiLearnCommand {
        enum Action : int32_t { Remove = 0, Learn = 1, Add = 3, Clear = 4 };
        int32_t parameter;
        int32_t action;
    };

    struct RampSlot {
        int parameter = -1;
        float step = 0;      // per sub-block
        float remaining = 0; // sub-blocks
        float target = 0;
    };

    OwnParameter describeOwn(int index) const;
    bool canMove(float target, int firstAllowed);
    void matrixTargetChanged(int slot, int ownIndex, float& target);
    void runMidiLearnCommand();
    void growCoreText(AM_CoreParam which, int capacity);
    int getTextCapacity(const AM_ParamInfo& info);
    bool isModUsageMeter(int index) const;
    bool isPresetText(int index) const;
    bool isClock(int index) const;
    void clearTable(int count);
    void collectModSources();
    void collectParameters(AM_CircuitObject& root);
    void completeSelector(AM_ParamInfo& info, const AM_AudioObject* module) const;
    void reserveForAudioThread();
    void assignAutomationIndexes();
    void setDefaults();
    void acquireAlwaysActiveSources();
    void requeueAtCurrentValue(int index);
    bool isOwnerActive(const AM_ParamInfo& info);
    bool glides(int index, float value, bool isWantedAtOnce) const;
    bool isRampQueued(int slot) const;
    void startRamp(int index, float value);
    void settleRamp(int index, float value);
    void writeCell(int index);
    float rampTarget(int index);
    void applyXYOffsets();
    void stopRamps();
    static void processRamps(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    void advanceRamps(float subBlocks);
    void readModulePreset(int module, const char* text);
    void callHost(int type, int value);
    void dumpState(const std::string& state);
    AM_AudioObject* getOwnerOf(const AM_ParamInfo& info);

    int numXY, numXYTargets, numMatrix;

    // The table of all parameters, and what is kept per parameter
    std::vector<AM_ParamInfo> infos;
    std::map<int, std::string> originalNames; // of those that hosts see under another one
    std::vector<float> values;
    std::vector<void*> cells;
    std::vector<int> rampSlotOf; // -1 for parameters that do not glide
    std::vector<RampSlot> rampSlots;
    // Reserved once, as they change on the audio thread
    std::vector<int> rampQueue;
    std::vector<int> rampedNow;
    std::vector<int> touchedTargets;
    std::vector<int> selectorsToCheck;
    bool rampsRunning = true; // false from a preset's end to the next sub-block: changes are immediate
    std::vector<int> automationMap;
    std::vector<int> modSourceSelectors; // table indexes
    std::vector<AM_ModSourceRecord> modSources;
    std::vector<AM_ModSourceRecord> secondaryModSources;
    std::vector<AM_ValueName> modSourceNames, secondaryModSourceNames;
    std::vector<int32_t> modSourceOffsets, modSourceCounts, selectableSources;
    struct {
        int ofClass[16];
        int preferred;
        int secondary; // position in the secondary list
        bool hasSecondary;
    } sourceDefaults = {};
    std::vector<XYAssignment> xyAssignments;
    std::vector<int> xyAxes; // table index by axis
    AM_ProcessContext* context = nullptr;

    // Own parameter values live here unless the engine or the context keeps them
    CoreValue coreValues[k_NumCoreParams] = {};
    std::array<float, 8> axisValues = {};
    MidiLearnCommand midiLearnCommand = {};
    std::array<TextBuffer, k_NumCoreParams> coreTexts;  // empty for parameters that are no texts
    std::vector<std::unique_ptr<char[]>> outgrownTexts; // the editor may still look at them
    unsigned char levels[16] = {};
    int complexNotifications[32] = {};
    int32_t complexNotification = 0;
    AM_ParamInfo answer; // of getParameterInfo, until the next call

    int modSourceHolds[64] = {}; // 255: held for good
    int lastFoundModule = 0;
    int lastFoundParameter = 0;

    std::vector<int> meters;
    std::vector<float> lastReported;
    int meterInterval = 0;
    int meterFrames = 0;
    std::atomic<AM_ParameterChangeListener*> changeListener{nullptr};

    // Preset reader and writer
    std::vector<std::pair<int, int>> heldHostCalls; // type, value
    PresetReading reading;
    int64_t clientData = 0; // the caller's own
    std::shared_ptr<ParamKeyWords> keyWords;
};
