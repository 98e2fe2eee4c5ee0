#pragma once

#include "platform/vst2/AEffEditor.h"
#include "platform/vst2/abi.h"

#include <atomic>
#include <exception>
#include <memory>

/// A VST 2.4 plug-in: owns the record that the host sees and turns the host's calls into virtual operations.
/// Whatever the host passes, an operation gets valid pointers, and none of its exceptions reaches the host.
class AudioEffect {
public:
    AudioEffect(audioMasterCallback host, int32_t numPrograms, int32_t numParams);
    virtual ~AudioEffect();
    AudioEffect(const AudioEffect&) = delete;
    AudioEffect& operator=(const AudioEffect&) = delete;

    AEffect* getAeffect() { return &record; }
    AEffEditor* getEditor() const { return editor; }
    /// The effect doesn't own its editor: whoever deletes it clears it here.
    void setEditor(AEffEditor* newEditor);

    virtual intptr_t dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number);

    virtual void open() {}
    virtual void close() {} // the object is deleted afterwards
    virtual void suspend() {}
    virtual void resume() {}
    virtual void setSampleRate(float rate) { sampleRate = rate; }
    virtual void setBlockSize(int32_t frames) { blockSize = frames; }
    virtual void processReplacing(float** inputs, float** outputs, int32_t frames) = 0;

    virtual void setParameter(int32_t index, float value) {}
    virtual float getParameter(int32_t index) { return 0; }
    virtual void getParameterLabel(int32_t index, char* text) { *text = 0; }
    virtual void getParameterDisplay(int32_t index, char* text) { *text = 0; }
    virtual void getParameterName(int32_t index, char* text) { *text = 0; }

    virtual void setProgram(int32_t index) { program = index; }
    virtual int32_t getProgram() { return program; }
    virtual void setProgramName(const char* name) {}
    virtual void getProgramName(char* name) { *name = 0; }

    /// Answers the size; the data belongs to the plug-in. `data` may be null.
    virtual int32_t getChunk(void** data, bool isPreset) { return 0; }
    virtual int32_t setChunk(const void* data, int32_t size, bool isPreset) { return 0; }

protected:
    void setUniqueID(int32_t id) { record.uniqueID = id; }
    void setNumInputs(int32_t count) { record.numInputs = count; }
    void setNumOutputs(int32_t count) { record.numOutputs = count; }
    void setNumParams(int32_t count) { record.numParams = count; }
    void setInitialDelay(int32_t frames) { record.initialDelay = frames; }
    void canProcessReplacing(bool on) { setFlag(vst2::canReplacing, on); }
    void programsAreChunks(bool on) { setFlag(vst2::programChunks, on); }

    intptr_t askHost(int32_t request, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);
    void setFlag(int32_t flag, bool on) { record.flags = on ? record.flags | flag : record.flags & ~flag; }

    /// Runs an operation for a caller that no exception may reach.
    template <class Operation> void guard(Operation operation) noexcept {
        try {
            operation();
        } catch (const std::exception& error) {
            reportFailure(error.what());
        } catch (const char* text) {
            reportFailure(text ? text : "");
        } catch (...) {
            reportFailure("unknown exception");
        }
    }
    virtual void reportFailure(const char* text) noexcept {}

    std::atomic<float> sampleRate = 44100;
    std::atomic<int32_t> blockSize = 1024;

private:
    friend struct HostEntries;

    AEffect record{};
    const audioMasterCallback host;
    AEffEditor* editor = nullptr;
    std::atomic<int32_t> program = 0;
};

/// What VST 2 added: events, names, speaker arrangements, and questions to the host.
class AudioEffectX : public AudioEffect {
public:
    using AudioEffect::AudioEffect;

    intptr_t dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) override;
    /// Asks the host for MIDI when the plug-in takes it.
    void resume() override;

    virtual int32_t processEvents(const VstEvents& events) { return 0; }
    virtual bool canParameterBeAutomated(int32_t index) { return true; }
    virtual bool getProgramNameIndexed(int32_t category, int32_t index, char* text) { return false; }

    /// `properties` may be null.
    virtual bool getInputProperties(int32_t index, VstPinProperties* properties) { return false; }
    virtual bool getOutputProperties(int32_t index, VstPinProperties* properties) { return false; }
    /// Both may be null.
    virtual bool setSpeakerArrangement(const VstSpeakerArrangement* input, const VstSpeakerArrangement* output) {
        return false;
    }
    virtual bool getSpeakerArrangement(VstSpeakerArrangement** input, VstSpeakerArrangement** output) {
        *input = *output = nullptr;
        return false;
    }

    virtual bool setBypass(bool on) { return false; }
    virtual int32_t startProcess() { return 0; }
    virtual int32_t stopProcess() { return 0; }
    virtual int32_t getTailSize() { return 0; } // 0: not known

    virtual bool getEffectName(char* text) { return false; }
    virtual bool getVendorString(char* text) { return false; }
    virtual bool getProductString(char* text) { return false; }
    virtual int32_t getVendorVersion() { return 0; }
    virtual int32_t getVstVersion() { return vst2::interfaceVersion; }
    virtual int32_t getPlugCategory() { return 0; }
    virtual int32_t canDo(const char* text) { return 0; }
    virtual intptr_t vendorSpecific(int32_t index, intptr_t value, void* pointer, float number) { return 0; }

protected:
    void isSynth(bool on) { setFlag(vst2::isSynth, on); }
    void noTail(bool on) { setFlag(vst2::noSoundInStop, on); }

    // The host's answers; a host may know none of them.
    const VstTimeInfo* getTimeInfo(int32_t parts);
    int32_t getCurrentProcessLevel();
    bool getHostProductString(char (&text)[256]);
    int32_t canHostDo(const char* feature); // 0: no or not known
    bool ioChanged();
    /// The editor has another size; true when the host's window has followed.
    bool sizeWindow(int32_t width, int32_t height) { return askHost(vst2::toHost::sizeWindow, width, height) == 1; }
    bool updateDisplay();

    // What the user does in the editor, for the host to record.
    void beginEdit(int32_t parameter) { askHost(vst2::toHost::beginEdit, parameter); }
    void setParameterAutomated(int32_t parameter, float value) {
        askHost(vst2::toHost::parameterAutomated, parameter, 0, nullptr, value);
    }
    void endEdit(int32_t parameter) { askHost(vst2::toHost::endEdit, parameter); }

    struct DeallocateArrangement {
        void operator()(VstSpeakerArrangement* arrangement) const { deallocateArrangement(arrangement); }
    };
    using Arrangement = std::unique_ptr<VstSpeakerArrangement, DeallocateArrangement>;

    /// An arrangement of the usual type for that many channels.
    static Arrangement allocateArrangement(int32_t numChannels);
    static void deallocateArrangement(VstSpeakerArrangement* arrangement);
    /// Makes `target`, which must have room for the channels of `source`, equal to it.
    static void matchArrangement(VstSpeakerArrangement& target, const VstSpeakerArrangement& source);
};
