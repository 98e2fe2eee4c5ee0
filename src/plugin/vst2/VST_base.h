#pragma once

#include "bridge/ChangeMarks.h"
#include "circuit/HostTransport.h"
#include "platform/vst2/AudioEffectX.h"
#include "plugin/EditorScale.h"
#include "plugin/HeldParameters.h"
#include "plugin/HostStates.h"
#include "plugin/vst2/ProgramName.h"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

class AM_AudioMan;

/// The plug-in as VST 2.4 hosts know it: hands their calls to the engine that it owns. Calls may come on any thread.
///
/// Hosts number the parameters by automation index; from 10000 on follow the engine's own indexes.
class AM_VST_base : public AudioEffectX {
public:
    /// Throws when there can be no engine.
    AM_VST_base(audioMasterCallback host, int32_t uniqueID);
    ~AM_VST_base() override;

    intptr_t dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) override;

    void close() override;
    void suspend() override;
    void resume() override;
    void setSampleRate(float rate) override;
    int32_t startProcess() override;
    int32_t stopProcess() override;
    void processReplacing(float** inputs, float** outputs, int32_t frames) override;
    __attribute__((visibility("default"))) void processReplacing4109(float** inputs, float** outputs, int32_t frames);
    virtual void process(float** inputs, float** outputs, int32_t frames);
    int32_t processEvents(const VstEvents& events) override;

    void setParameter(int32_t index, float value) override;
    float getParameter(int32_t index) override;
    void getParameterLabel(int32_t index, char* text) override;
    void getParameterDisplay(int32_t index, char* text) override;
    void getParameterName(int32_t index, char* text) override;

    void setProgramName(const char* name) override;
    void getProgramName(char* name) override;
    bool getProgramNameIndexed(int32_t category, int32_t index, char* text) override;
    virtual void storeProgramName(const char* name);

    int32_t getChunk(void** data, bool isPreset) override;
    int32_t setChunk(const void* data, int32_t size, bool isPreset) override;

    bool getInputProperties(int32_t index, VstPinProperties* properties) override;
    bool getOutputProperties(int32_t index, VstPinProperties* properties) override;
    bool setSpeakerArrangement(const VstSpeakerArrangement* input, const VstSpeakerArrangement* output) override;
    bool getSpeakerArrangement(VstSpeakerArrangement** input, VstSpeakerArrangement** output) override;

    bool getEffectName(char* text) override;
    bool getVendorString(char* text) override;
    bool getProductString(char* text) override;
    int32_t getVendorVersion() override;
    int32_t getPlugCategory() override;
    int32_t canDo(const char* text) override;

    /// What the engine reports: an AM_HostCall with its value.
    virtual void hostCallback(int32_t type, int32_t value, void* extra);

    virtual int32_t getBaseWidth() { return baseWidth; }
    virtual int32_t getBaseHeight() { return baseHeight; }
    virtual int32_t getSizedWidth();
    virtual int32_t getSizedHeight();

    /// The name of up to 63 characters; getProgramName cuts it for the host.
    std::string getStoredProgramName() const { return programName.get(); }

    /// The folder of the library file, with a separator at its end.
    const std::string& copyDllPath() const { return dllPath; }
    AM_AudioMan* getAudioMan() const { return audioMan; }
    ChangeMarks* getChangeMarks() const { return changeMarks.get(); }
    HeldParameters& getHeldParameters() const { return *heldParameters; }

protected:
    /// The engine reports from now on, on any thread: the last thing that a constructor does.
    void listenToEngine();
    void stopEngineReports(); // the first thing that a destructor does

    void reportFailure(const char* text) noexcept override;

    int32_t heldKeysParamIndex = 0; // "KeyP" of the voice circuit: the mask of held keys
    std::array<uint8_t, 16> heldKeys{};

private:
    struct Parameter;
    Parameter findParameter(int32_t index) const;

    void introduceHost(AM_AudioMan& engine);
    void setUpChannels(bool forceStereo);
    void setUpBuffers(float** inputs, float** outputs);
    void updateProcessLevel();
    AM_HostTransport askTransport();
    void receiveMidi(const VstMidiEvent& event);

    std::unique_ptr<AM_AudioMan> ownedEngine;
    std::atomic<AM_AudioMan*> audioMan = nullptr; // null until the engine is ready; hosts ask for names before

    std::unique_ptr<ChangeMarks> changeMarks; // what an open editor shows on its next tick
    std::unique_ptr<HeldParameters> heldParameters;
    ProgramName programName{"initialize"};
    const int32_t baseWidth = k_EditorWidth, baseHeight = k_EditorHeight;
    const bool isInstrument = true;
    std::string dllPath;
    HostStates hostStates;

    Arrangement inputArrangement, outputArrangement;
    std::atomic<int32_t> arrangedInputs = 0, arrangedOutputs = 0; // their channel counts, for the audio thread
    std::atomic<bool> arrangementFromHost = false;
    std::atomic<bool> requeryProcessLevel = true;
    std::atomic<int32_t> newLatency = -1; // that the host doesn't know yet, -1 for none

    std::mutex chunkLock;
    std::string chunks[2]; // bank and program state: the host copies from here
};
