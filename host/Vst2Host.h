/*
 * Wraps one loaded VST 2 effect, mostly in single lines that pass a request on to it. Names,
 * texts, chunks and editor requests go through call() or its text variant, while parameter values,
 * latency and the product code are taken straight from the AEffect structure. Traffic in the other
 * direction arrives at the static answer(), with the effect as its first argument.
 */
#pragma once

#include "host/PluginHost.h"
#include "platform/vst2/abi.h"

/// A VST 2.4 plug-in and its host.
class Vst2Host final : public PluginHost {
public:
    Vst2Host(const std::string& libraryPath, Options options);
    explicit Vst2Host(const std::string& libraryPath) : Vst2Host(libraryPath, Options()) {}
    ~Vst2Host() override;

    // Has to wait until the effect is loaded: like the getters below, it follows the pointer
    // without a check.
    AEffect& getEffect() { return *effect; }
    intptr_t call(int32_t request, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);
    /// For requests that write a text.
    std::string getText(int32_t request, int32_t index = 0);
    // Only 1 counts as a yes. A plug-in may also answer 0 for "don't know" or -1 for "no", and
    // both give false here. The cast is needed because call() takes a pointer to changeable data.
    bool canDo(const char* feature) { return call(vst2::toPlugin::canDo, 0, 0, const_cast<char*>(feature)) == 1; }
    std::string getChunk(bool program);
    void setChunk(const std::string& data, bool program);

    std::string getName() override { return getText(vst2::toPlugin::getEffectName); }
    std::string describe() override;
    int getLatency() override { return effect->initialDelay; }

    int getNumParameters() override { return effect->numParams; }
    float getParameter(int32_t index) override { return effect->getParameter(effect, index); }
    void setParameter(int32_t index, float value) override { effect->setParameter(effect, index, value); }
    std::string getParameterName(int32_t index) override { return getText(vst2::toPlugin::getParameterName, index); }
    std::string getParameterText(int32_t index) override { return getText(vst2::toPlugin::getParameterDisplay, index); }
    std::string getParameterUnit(int32_t index) override { return getText(vst2::toPlugin::getParameterLabel, index); }
    bool isAutomated(int32_t index) override { return call(vst2::toPlugin::canBeAutomated, index); }

    // State is the chunk with program set to false, and setState() below has to pass the same
    // value, so that what one returns fits the other.
    std::string getState() override { return getChunk(false); }
    void setState(const std::string& state) override { setChunk(state, false); }

    void setTransport(const Transport& transport) override;
    void start() override;
    void stop() override;
    void render(int frames, std::span<const MidiMessage> messages = {}) override;

    std::optional<std::pair<int, int>> getEditorSize() override;
    bool openEditor(uint32_t window) override;
    void closeEditor() override { call(vst2::toPlugin::editorClose); }
    void idleEditor() override { call(vst2::toPlugin::editorIdle); }

    std::atomic<int> displayUpdates{0}; // how often the plug-in announced new names

private:
    // Static, because a plug-in calls its host through a plain C function pointer, which carries
    // no object.
    static intptr_t answer(AEffect* effect, int32_t request, int32_t index, intptr_t value, void* pointer,
                           float number);
    intptr_t answerRequest(int32_t request, int32_t index, intptr_t value, void* pointer, float number);
    void sendMidi(std::span<const MidiMessage> messages);
    int32_t getProductCode() override { return effect->uniqueID; }
    void setPreset(const std::string& text) override;

    VstTimeInfo time{};
    Library library;
    AEffect* effect = nullptr;
    bool running = false;
    std::vector<float*> inputPointers, outputPointers;
    std::vector<VstMidiEvent> midiEvents;
    // Elements of pointer size keep the pointers aligned and let the list grow with the number of
    // events.
    std::vector<intptr_t> eventList; // a VstEvents with its pointers
};
