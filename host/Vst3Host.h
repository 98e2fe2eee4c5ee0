#pragma once

#include "host/PluginHost.h"
#include "host/Vst3Objects.h"

#include <mutex>

/// A VST 3 plug-in and its host: one object for its sound and one for its parameters, which it connects.
class Vst3Host final : public PluginHost {
public:
    /// The bundle, or the library in it.
    Vst3Host(const std::string& path, Options options);
    explicit Vst3Host(const std::string& path) : Vst3Host(path, Options()) {}
    ~Vst3Host() override;

    vst3::IComponent& getComponent() { return *component.get(); }
    vst3::IAudioProcessor& getProcessor() { return *processor.get(); }
    vst3::IEditController& getController() { return *controller.get(); }
    vst3::IPlugView* getView() { return view.get(); } // null while the editor is closed

    std::string getName() override { return classInfo.name; }
    std::string describe() override;
    int getLatency() override { return int(processor->getLatencySamples()); }

    int getNumParameters() override { return int(parameters.size()); }
    float getParameter(int32_t index) override;
    void setParameter(int32_t index, float value) override;
    std::string getParameterName(int32_t index) override;
    std::string getParameterText(int32_t index) override;
    std::string getParameterUnit(int32_t index) override;
    bool isAutomated(int32_t) override { return true; }
    /// By the plug-in's own number; the value reaches its sound with the next block.
    void setParameterById(uint32_t id, double value);

    std::string getState() override;
    void setState(const std::string& state) override;

    void setTransport(const Transport& transport) override;
    void start() override;
    void stop() override;
    void render(int frames, std::span<const MidiMessage> messages = {}) override;

    std::optional<std::pair<int, int>> getEditorSize() override;
    bool openEditor(uint32_t window) override;
    void closeEditor() override;
    void idleEditor() override;

private:
    class Handler;
    class Frame;

    void create(const std::string& path);
    void setUpBuses();
    void connect(bool on);
    void flushParameters();
    void takeOutputChanges();
    void addMidi(const MidiMessage& message);
    void process(int frames);
    const vst3::ParameterInfo* findParameter(int32_t index) const;
    int findPlace(uint32_t id) const;
    int32_t getProductCode() override;
    void setPreset(const std::string& text) override;

    vst3::ProcessContext time{};
    Library library;
    vst3::ClassInfo classInfo{};
    vst3::Reference<vst3::IPluginFactory> factory;
    vst3::Reference<vst3::HostApplication> application;
    vst3::Reference<vst3::IComponent> component;
    vst3::Reference<vst3::IAudioProcessor> processor;
    vst3::Reference<vst3::IEditController> controller;
    vst3::Reference<vst3::IMidiMapping> midiMapping;
    vst3::Reference<Handler> handler;
    vst3::Reference<Frame> frame;
    vst3::Reference<vst3::IPlugView> view;
    std::vector<vst3::ParameterInfo> parameters; // that can be automated, by id
    bool running = false;

    std::recursive_mutex processLock; // of what goes into a block and comes out of it
    std::vector<vst3::BusBuffers> inputBuses, outputBuses;
    std::vector<float*> inputPointers, outputPointers;
    vst3::Reference<vst3::ParameterChanges> inputChanges, outputChanges;
    vst3::Reference<vst3::EventList> events;

    std::recursive_mutex valueLock; // the controller gets the values in the order in which they came
    std::mutex changeLock;          // other threads set parameters while a block is rendered
    std::vector<std::pair<uint32_t, double>> waitingChanges, reportedChanges;
};
