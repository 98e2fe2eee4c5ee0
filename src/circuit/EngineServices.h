#pragma once

#include "model/ParameterProvider.h"

#include <memory>
#include <mutex>
#include <string>

class AM_AudioObject;
class AM_CircuitObject;
class AM_Filesystem;
class AM_MidiEventChain;
class PresetAdapter;
struct AM_ProcessContext;
struct AM_ProcessDescription;

constexpr float k_SilenceDB = -120;

/// Where the engine keeps the values behind the core meters of the parameter manager.
struct AM_EngineMeters {
    float midiActivity = 0;
    float channelArrangement = 0;
    float inputLevelDB = k_SilenceDB;
    float inputPeakDB = k_SilenceDB;
    float outputLevelDB = k_SilenceDB;
    float outputPeakDB = k_SilenceDB;
};

/// Positions in the engine's own preferences.
enum AM_AudioPreference : int {
    k_Pref_Editor = 0, // 1 makes the skin's editor available
    k_Pref_BaseLatencyBuffer = 1,
    k_Pref_ParameterDump = 2,
    k_Pref_BinaryState = 3, // 1 writes every state into a source file as well
    k_Pref_ControllerSmoothing = 4,
    k_Pref_NoteDebugging = 5, // stored only
    k_NumAudioPreferences
};

/// What the host hears of, and the value that comes with it.
enum AM_HostCall : int {
    k_HostCall_Page = 0,      // the editor's new page
    k_HostCall_Parameter = 1, // the internal index of a parameter that has changed inside the engine
    k_HostCall_PresetName = 2,
    k_HostCall_Latency = 3,         // in frames
    k_HostCall_KeyLights = 4,       // how bright a controller's keys are to be, in percent
    k_HostCall_ControllerPages = 5, // another set of knobs for a controller
    k_HostCall_HeldKeys = 7,
};

/// What objects ask of the engine that owns them.
class AM_EngineServices : public AM_IParameterProvider {
public:
    virtual AM_ProcessContext* getProcessContext() = 0;
    virtual AM_ProcessDescription* getPluginDescription() = 0;
    virtual AM_CircuitObject* getMainCircuit() = 0;
    /// For who writes files: it creates the folders that are missing.
    virtual std::shared_ptr<AM_Filesystem> getFilesystem() = 0;
    virtual const char* getHostName() = 0;
    /// Held while a host block is rendered, a state is read or a parameter is set. Recursive.
    virtual std::recursive_mutex& getInstanceLock() = 0;
    virtual bool isResetting() = 0;
    /// True while a preset or a MIDI program sets the values, not the player.
    virtual bool isRestoringValues() = 0;
    /// While a preset is being read: whether the parameter's value came with it.
    virtual bool isFromPreset(int index) { return true; }
    virtual AM_MidiEventChain* getMidiInput() = 0;
    virtual float getRandomValue(float min, float max) = 0;

    // Parameters. With mapped true an index is the host's, else the internal one.
    virtual void setParameterValue(int index, float value, bool mapped) = 0;
    virtual float getParameterValue(int index, bool mapped) = 0;
    virtual void* getParameterText(int index) = 0; // the data of a complex parameter
    virtual int findParameterIndex(int moduleIndex, int indexInModule) = 0;
    virtual AM_AudioObject* getModuleObject(int index) = 0;
    virtual int getNumModOutputs() = 0;
    virtual int findModSource(const char* name) = 0;
    virtual void setupParameters() = 0; // the product's changes to the parameter table
    virtual void invalidateControllerSources() = 0;
    virtual int getAudioPreference(int index) = 0;
    virtual void setAudioPreference(int index, int value) {}
    virtual PresetAdapter* findPresetAdapter(const char* product) { return nullptr; } // null for none
    /// What a preset that is being read gets for its own feature tags; empty when it keeps them.
    virtual std::string getFeatureTags(bool hasOwnTags) { return {}; }
    virtual bool setPreference(const char* key, const char* value) = 0;

    virtual void callHostCallback(int type, int value) = 0; // type: AM_HostCall
    virtual void heldKeysChanged() {}                       // from the audio thread; the host hears of it on the timer
    virtual void circuitRoutingChanged(AM_CircuitObject* circuit, int routing) {}

    // MIDI learn, as asked for by the parameter "MidiC".
    virtual void removeMidiAssignment(int parameter) = 0;
    virtual void setMidiLearnParameter(int parameter) = 0;
    virtual void addMidiLearnParameter(int parameter) = 0;
    virtual void clearMidiAssignments() = 0;

    virtual AM_EngineMeters& getMeters() = 0;
    virtual float getInputMeterLevel(int channel) = 0;
    virtual float getOutputMeterLevel(int channel) = 0;
};
