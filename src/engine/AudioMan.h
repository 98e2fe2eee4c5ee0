#pragma once

#include "circuit/Circuit.h"
#include "circuit/EngineServices.h"
#include "engine/ChannelArrangement.h"
#include "engine/CutSmoother.h"
#include "engine/LevelMeters.h"
#include "engine/MidiEventQueue.h"
#include "engine/MidiLearn.h"
#include "engine/Transport.h"
#include "foundation/Memory.h"
#include "model/ProcessDescription.h"
#include "parameters/StateScope.h"
#include "platform/Timer.h"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class AM_FilePath;
class AM_InterComObject;
class AM_ParaMan;
class AM_ParameterInterface;
class AM_PreferencesAudio;
class AM_RealFFT;
class AM_StopWatch;
class AudioPrefEnum;
class PresetAdapter;
class sampleDelay;
struct AM_InstanceRec;
struct AM_MidiProgram;

/// The engine of one plug-in instance.
///
/// A wrapper constructs it, names host and interface, calls init once and setHostCallback; before each
/// process it fills the context (block, buffers, transport), after a new sample rate it calls reset.
class AM_AudioMan : public AM_Object, public AM_MidiEventChain, public AM_EngineServices {
public:
    using HostCallback = void (*)(int type, int value, void* userData); // type: AM_HostCall

    AM_AudioMan(AM_ObjectHost* host, int mainLoopChannels, int matrixSlots);
    ~AM_AudioMan() override;

    // Construction and teardown (AudioMan_setup.cpp)
    virtual void init();
    virtual void createModules();
    void setupParameters() override {}
    void addToMainLoop(AM_AudioObject* object); // takes ownership
    void createFilesystem();
    void registerInstance(int32_t productCode);
    AM_InstanceRec* getInstanceRecord();
    int getNumInstances();
    int32_t getProductCode() const { return productCode; }
    void setParaManSizes(int xyPads, int xyTargets);
    void setHostCallback(HostCallback callback, void* userData);
    bool hasHostCallback() const { return hostCallback != nullptr; }
    void callHostCallback(int type, int value) override;
    void heldKeysChanged() override { heldKeysReportRequested = true; }
    void setHostName(const char* text);
    const char* getHostName() override { return hostName.c_str(); }
    void setApiName(const char* text);
    const char* getApiName() const { return apiName.c_str(); }
    void setAudioPreference(int index, int value) override;
    int getAudioPreference(int index) override;
    void changePlugInLatency(int frames);
    void sendLatencyToHost();
    void onTimer(); // every 50 ms, on the timer thread
    /// Waits for a running call. Owners do it first of all: what the timer calls may be half destroyed later.
    void stopTimer() { timer.reset(); }
    void setRenderMode(int mode);
    int getRenderMode() const { return renderMode; }
    float getRandomValue(float min, float max) override;
    void getFFTBuffers(float*& time, float*& real, float*& imaginary);
    void performFFT(bool inverse);
    int findModSource(const char* name) override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    const char* getName() const override { return "AudioMan"; }

    // Rendering (AudioMan_process.cpp, AudioMan_multichannel.cpp)
    void process();
    bool isResetting() override { return resetting; }
    bool isRestoringValues() override;
    bool isFromPreset(int index) override;
    AM_MidiEventChain* getMidiInput() override { return this; }
    void createBypassDelays();
    void feedBypassDelays();
    void processBypassDelays();
    void setBypass(bool on);
    bool hasBypassParameter() const { return false; }
    float getInputMeterLevel(int channel) override { return inputMeters.getLevel(channel); }
    float getOutputMeterLevel(int channel) override { return outputMeters.getLevel(channel); }

    // MIDI (AudioMan_midi.cpp), from any thread
    void handleMidiEvent(int type, int id, float field1, float field2, int timestamp) override;
    int processMidiData(const unsigned char* bytes, int timestamp); // bytes consumed

    // Parameters (AudioMan_params.cpp). With mapped true an index is the host's.
    AM_ParamInfo* getParameterInfo(int index, bool mapped) override;
    int getNumParameters(bool mapped) override;
    int getNumParameters() override;
    AM_ObjectNameRecord* findModule(const char* shortId) override;
    int getNumModules() override;
    AM_ObjectNameRecord* getModule(int index) override;
    void setParameterValue(int index, float value, bool mapped) override;
    /// Controllers in mode "selected" turn the last one that the player has touched.
    void selectParameter(int index);
    void setParameterValueNormalized(int index, float value, bool mapped);
    float getParameterValue(int index, bool mapped) override;
    const char* getParameterValueString(int index, bool mapped);
    int getParameterValueStrings(int index, const AM_ValueName*& names, bool mapped);
    int getValueForValueString(int index, const char* text, bool mapped);
    void* getParameterText(int index) override;
    void setParameterText(int index, const void* data, int length);
    int getParameterAutomationIndex(int index);
    int mapParameterIndex(int publishedIndex);
    int findParameterIndex(int moduleIndex, int indexInModule) override;
    AM_ParamInfo* findParameterInfoByName(const char* shortId);
    AM_ParamInfo* findParameterInfo(const char* module, const char* parameter);
    int getParameterIndex(const char* module, const char* parameter);
    int getModuleIndex(const char* shortId);
    const char* getModuleClassName(int objectIndex);
    AM_AudioObject* findModuleObject(const char* text);
    AM_AudioObject* getModuleObject(int index) override;
    int getNumModOutputs() override { return modOutputCounter; }
    void hideParameter(const char* module, const char* parameter);
    void hideModuleParameters(const char* module);
    void setParameterRange(const char* module, const char* parameter, float min, float max, float defaultValue);
    void setParameterSortOrder(const char* module, const char* parameter, int order);
    void setParameterDefaultModSource(const char* module, const char* parameter, const char* source);
    void extendParameterRange(const char* module, const char* parameter, int count);
    void setParameterDefault(const char* module, const char* parameter, float value);
    void updateControllerSources(); // between two blocks
    void setParameterInterface(AM_ParameterInterface* newInterface) { parameterInterface = newInterface; }
    AM_ParaMan* getParaMan() const { return paraMan; }
    int getPage(); // the one that the editor shows
    void setPage(int page);

    // State and presets (AudioMan_state.cpp)
    /// header: first line, null for none
    std::string getStateInfo(const char* header, const AM_StateScope& scope = {});
    int prepareStateInfo(const char* header);
    const std::string* fetchStateInfo(); // null without a state; valid until the next prepare
    /// False when the text is no state.
    bool setStateInfo(const char* text, int size, bool whileHostLoads, const AM_StateScope& scope = {});
    void importStateInfo(const char* text);
    void refreshState();
    void reset();
    void getPresetFileName(char* buffer, int size);
    void setPresetFileName(const char* text);
    void registerPresetAdapter(PresetAdapter* adapter); // must live as long as the engine
    PresetAdapter* findPresetAdapter(const char* product) override;
    virtual std::string describeFeatures() { return {}; } // tags for the present sound, from products that know any
    std::string getFeatureTags(bool hasOwnTags) override;
    /// False when the file holds no preset; a broken NKS file throws a std::exception.
    bool loadPreset(const AM_FilePath& path, const AM_StateScope& scope = {});

    // Preferences (AudioMan_preferences.cpp)
    virtual void loadPreferences();
    bool setPreference(const char* key, const char* value) override;
    const AudioPrefEnum* findAudioPreference(const char* key); // null when unknown
    AM_PreferencesAudio* getPreferences();                     // null for an engine without a product
    void sendInterComMessage(const char* addressee, const char* subject, const char* body);

    // Controllers and what they turn (AudioMan_midi.cpp), MIDI programs (MidiPrograms.cpp)
    void processMidiController(int channel, int controller, int value, int timestamp);
    std::optional<AM_MidiPage> getMidiPage(int id) { return midiLearn.getPage(id); }
    void removeMidiAssignment(int parameter) override;
    void setMidiLearnParameter(int parameter) override;
    void addMidiLearnParameter(int parameter) override;
    bool isLearningMidi() { return midiLearn.isWaiting(); }
    void clearMidiAssignments() override;
    void saveMidiAssignments();
    void invalidateControllerSources() override { controllerSourcesInvalid = true; }
    bool setMidiProgram(int program, char* name); // name: 64 bytes or null
    void createMidiPrograms();

    AM_ProcessContext* getProcessContext() override { return context; }
    AM_ProcessDescription* getPluginDescription() override { return &pluginDescription; }
    AM_CircuitObject* getMainCircuit() override { return mainCircuit.get(); }
    std::shared_ptr<AM_Filesystem> getFilesystem() override;
    std::recursive_mutex& getInstanceLock() override { return instanceLock; }
    AM_EngineMeters& getMeters() override { return meters; }

protected:
    AM_ProcessDescription pluginDescription;
    std::unique_ptr<AM_CircuitObject> mainCircuit; // owns the whole module tree
    AM_ParaMan* paraMan = nullptr;
    AM_ParameterInterface* parameterInterface = nullptr;
    AM_InterComObject* interCom = nullptr;
    AM_ProcessContext* const context = &processContext;
    std::shared_ptr<AM_Filesystem> filesystem;
    std::unique_ptr<PlatformTimer> timer;
    int32_t productCode = 0;

private:
    enum InitState { Constructed, Initialising, Ready };
    enum LatencyReports { EveryTick, Every20Ticks, WhenRequested = 3, Never = 4 };

    /// The host's buffers of one block, and the rows of the main bus that hear and feed them.
    struct Block {
        const float* inputs[k_MaxHostChannels]; // by bus row; null is silence
        int numInputs;
        float* outputs[k_MaxHostChannels];
        int outputRows[k_MaxHostChannels]; // by host output; -1 when the engine doesn't feed it
        int numOutputs;
        bool mono; // outputs get the sum of the rows 0 and 1
    };
    /// Sound on its way between host blocks and whole chunks. What waits for output and what waits for
    /// rendering always make one chunk together, so the engine's delay never changes.
    struct LatencyBuffers {
        float output[k_MaxHostChannels][k_FramesPerChunk];      // by host channel
        float input[k_MaxHostChannels][k_FramesPerChunk];       // by bus row
        float passThrough[k_MaxHostChannels][k_FramesPerChunk]; // by host channel
    };
    /// How far a host block has come.
    struct Progress {
        int waitingInput = 0; // frames in the latency buffers
        int received = 0;     // frames taken from the host's input
        int handedOut = 0;    // frames written to the host's output
    };

    // Set-up
    void setContextDefaults();
    void layOutMemory();
    void printParameters();
    void joinInstances();
    void createInterCom();
    void tellHost(int type, int value); // at once
    bool receivePreferenceMessage(const std::string& subject, const std::string& body);

    // MIDI programs
    void createMidiBank(const std::vector<AM_FilePath>& files, int bank, std::vector<AM_MidiProgram>& programs);
    void writeMidiBankCache();

    // Rendering
    void enterBypass();
    void silenceOutputs();
    void renderBlock(int channels);
    void requireLatencyBuffer();
    void clearLatencyBuffers();
    bool prepareCleanStart();
    void fadeNotesOver();
    bool readState(const char* text, int size, bool whileHostLoads, const AM_StateScope& scope);
    bool hasOneOutput() const; // of a stereo engine
    Block connectStereo() const;
    Block connectArranged(int channels) const;
    void arrangeChannels();
    void renderSubBlocks(const Block& block, bool buffered);
    Progress startBlock(const Block& block, bool buffered);
    void receiveInput(const Block& block, Progress& progress, int end);
    void fillBus(const Block& block, Progress& progress, int length);
    void handOut(const Block& block, Progress& progress, int length);
    void runMainCircuit(int chunks);
    void passThroughChannels(int channels);
    void dispatchMidiEvents(int waiting, int start, int end);
    void carryOverMidiEvents(int waiting, int renderedFrames);

    // Set-up
    std::unique_ptr<AM_ObjectHost> ownHost;
    AM_ProcessContext processContext{};
    std::vector<float> busRows;
    std::vector<int32_t> contextTables;
    std::vector<AM_ModRoute> routes;
    AM_STD::TrackedArray<uint32_t> moduleMemory; // parameter blocks, then states
    std::vector<AM_ObjectNameRecord> namesTable;
    std::vector<AM_AudioObject*> objectTable;
    int objectCount = 0;
    int mainLoopChannels;
    int matrixSlots;
    int xyPads = 0, xyTargets = 0;
    int circuitCounter = 0;
    int modBufferCounter = 1; // index 0 is nobody's
    int modOutputCounter = 1;
    std::atomic<InitState> initState{Constructed};
    std::string hostName, apiName;
    std::atomic<HostCallback> hostCallback{nullptr};
    std::atomic<void*> hostCallbackData{nullptr};
    std::atomic<int32_t> seed1{5687865}, seed2{65107134};
    std::unique_ptr<AM_RealFFT> fft; // 2048 points
    std::vector<float> fftTime, fftSpectrum;

    // Timer and latency
    int latencyCountdown = 0;
    std::atomic<bool> heldKeysReportRequested{false};
    std::atomic<bool> latencyReportRequested{false};
    std::atomic<bool> latencyChanged{false};
    int latency = 0;
    LatencyReports latencyReportMode = EveryTick;
    std::unique_ptr<AM_StopWatch> stopWatch;

    // Rendering
    std::recursive_mutex instanceLock;
    LatencyBuffers latencyBuffers = {};
    int pendingOutputFrames = 0; // rendered, not yet handed out
    int passThroughPosition = 0;
    bool latencyBufferInUse = false;
    std::atomic<bool> latencyBufferForced{false}; // which preferences and editor don't know yet
    float outputGain = -1;                        // where the last sub-block ended, -1 before the first one
    Transport transport;
    CutSmoother cutSmoother;
    std::atomic<int> renderMode{-1};
    std::atomic<bool> controllerSourcesInvalid{false};
    std::atomic<bool> bypassed{false};
    bool bypassEntered = false;
    bool resetting = false;
    std::atomic<int> stateLoadCounter{0}; // odd while a state is being read
    int resetCount = 0;                   // since the last rendered block
    double preparedSampleRate = 0;
    std::atomic<int> audioPreferences[k_NumAudioPreferences] = {};
    AM_EngineMeters meters;
    LevelMeters inputMeters, outputMeters;
    ChannelArrangement arrangement = {};
    std::vector<std::unique_ptr<sampleDelay>> bypassDelays;
    AM_MidiEventQueue midiQueue;
    std::atomic<bool> midiArrived{false};

    // State
    std::string stateInfoCache;
    int stateInfoCachePhase = 0;
    std::vector<PresetAdapter*> presetAdapters;

    // MIDI learn and programs
    std::atomic<int> midiBank{0};
    MidiLearn midiLearn{*this};
    AM_InstanceRec* sharedRecord = nullptr; // null for an engine without a product
};
