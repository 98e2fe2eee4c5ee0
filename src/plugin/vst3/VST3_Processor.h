/*
 * Takes the host's blocks to the engine and the engine's own changes back to the host. In a block,
 * process4109 passes on events, then parameter changes, then renders, and last sends what has
 * gathered in changeQueue. The engine is shared with the controller, which learns of it through a
 * message over ties. The queue is filled by reportParameterChange and emptied by sendChanges at
 * the end of the block.
 */
#pragma once

#include "parameters/ParameterInterface.h"
#include "plugin/HostStates.h"
#include "plugin/vst3/HostTies.h"

#include <array>
#include <memory>

class SharedEngine;

/// The half of a VST 3 plug-in that makes sound: gives the engine what the host sends with each block.
class AM_VST3_Processor : public vst3::Object<vst3::IComponent, vst3::IAudioProcessor, vst3::IConnectionPoint>,
                          private AM_ParameterChangeListener {
public:
    AM_VST3_Processor(int32_t productCode, const vst3::Id& controllerClass);
    ~AM_VST3_Processor() override;

    // --- IPluginBase and IComponent
    int32_t initialize(vst3::FUnknown* context) override;
    int32_t terminate() override;
    int32_t getControllerClassId(vst3::Id* classId) override;
    int32_t setIoMode(int32_t) override { return vst3::notImplemented; }
    int32_t getBusCount(int32_t media, int32_t direction) override;
    int32_t getBusInfo(int32_t media, int32_t direction, int32_t index, vst3::BusInfo* info) override;
    int32_t getRoutingInfo(vst3::RoutingInfo*, vst3::RoutingInfo*) override { return vst3::notImplemented; }
    int32_t activateBus(int32_t media, int32_t direction, int32_t index, uint8_t state) override;
    int32_t setActive(uint8_t state) override;
    int32_t setState(vst3::IBStream* stream) override;
    int32_t getState(vst3::IBStream* stream) override;

    // --- IAudioProcessor
    int32_t setBusArrangements(vst3::SpeakerArrangement* inputs, int32_t numInputs, vst3::SpeakerArrangement* outputs,
                               int32_t numOutputs) override;
    int32_t getBusArrangement(int32_t direction, int32_t index, vst3::SpeakerArrangement* arrangement) override;
    // A block of another sample size still has its events and changes applied, but is silenced
    // instead of rendered.
    int32_t canProcessSampleSize(int32_t size) override { return size == vst3::sample32 ? vst3::ok : vst3::isFalse; }
    uint32_t getLatencySamples() override;
    int32_t setupProcessing(vst3::ProcessSetup* setup) override;
    int32_t setProcessing(uint8_t) override { return vst3::ok; }
    // Checks for null and leaves the rest to process4109.
    int32_t process(vst3::ProcessData* data) override;
    __attribute__((visibility("default"))) int32_t process4109(vst3::ProcessData& data);
    uint32_t getTailSamples() override { return vst3::infiniteTail; } // echoes and long releases

    // --- IConnectionPoint
    int32_t connect(vst3::IConnectionPoint* other) override;
    int32_t disconnect(vst3::IConnectionPoint* other) override;
    int32_t notify(vst3::IMessage* message) override;

private:
    struct Bus;
    // The parameter is the engine's number and the value a plain one; sendChanges turns them into
    // the host's id and a value from 0 to 1.
    struct Change {
        int32_t parameter;
        float value;
    };

    // Null for a bus that doesn't exist, and for all of them while there is no engine.
    const Bus* findBus(int32_t media, int32_t direction, int32_t index) const;
    void createAudioMan();
    void endAudioMan();
    bool sendAudioPtr();

    // A block (VST3_Processor_process.cpp)
    void applyChanges(vst3::IParameterChanges& changes);
    // Expects a value within 0 to 1 and no NaN, which applyChanges sees to.
    void applyChange(uint32_t id, double value, int32_t frame);
    // Reads the value back after setting it: if the engine has rounded it, the host gets the
    // rounded one with the same block's changes.
    void setParameter(uint32_t id, double value);
    void receiveEvents(vst3::IEventList& events);
    void receiveEvent(const vst3::Event& event);
    // Holds the engine's instance lock throughout, so loading a state can't change the context in
    // the middle of a block.
    bool render(const vst3::ProcessData& data);
    // Called by the engine as its listener and also by setParameter. Values that the host already
    // knows aren't queued, or it would get its own changes back.
    void reportParameterChange(int index, float value) override;
    // Empties the queue even if the host takes no changes, so that old ones don't turn up in a
    // later block.
    void sendChanges(vst3::IParameterChanges* changes);

    const int32_t productCode;
    const vst3::Id controllerClass;
    HostTies ties{this};
    std::shared_ptr<SharedEngine> engine; // null before initialize and after terminate
    bool audioPtrSent = false;            // the controller knows the engine
    int32_t processMode = -1;
    HostStates hostStates;

    // What the engine has changed during the block, for the host
    std::array<Change, 1024> changeQueue{};
    // Only the entries below this number count. At 1024 the queue is full, and further changes in
    // the block are dropped without growing it.
    size_t changeCount = 0;
};
