#pragma once

#include "bridge/ChangeMarks.h"
#include "plugin/HeldParameters.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

class AM_AudioMan;
class OrviParameter;

/// An engine with what its processor, controller and view tell each other. Whoever of them goes last ends it.
class SharedEngine {
public:
    /// Throws when there can be no engine.
    static std::shared_ptr<SharedEngine> create(int32_t productCode, const char* hostName = "",
                                                const char* apiName = "");
    /// The living one with that engine; null for any other address.
    static std::shared_ptr<SharedEngine> find(int64_t address);
    ~SharedEngine();
    SharedEngine(const SharedEngine&) = delete;
    SharedEngine& operator=(const SharedEngine&) = delete;

    AM_AudioMan& getAudioMan() { return *engine; }
    ChangeMarks& getMarks() { return marks; }

    // Values as the host knows them, by parameter: what it has sent or been told. Any thread.
    void noteHostValue(int parameter, float value) { hostValues[parameter].store(value, std::memory_order_relaxed); }
    bool isKnownToHost(int parameter, float value) const {
        return hostValues[parameter].load(std::memory_order_relaxed) == value;
    }

    HeldParameters& getHeldParameters() { return held; }
    /// Whether the user holds what the host wants to set. Then the host doesn't know its value any more.
    bool refuses(const OrviParameter& parameter, double hostValue);

    uint32_t tellLatency(); // what the host asks for
    /// True once after each change that the host doesn't know of, for whoever can tell it.
    bool takeNewLatency() {
        const int32_t latency = newLatency.exchange(-1);
        return latency >= 0 && hostLatency.exchange(latency) != latency;
    }

private:
    explicit SharedEngine(std::unique_ptr<AM_AudioMan> engine);
    void receiveReport(int type, int value); // on any thread

    std::unique_ptr<AM_AudioMan> engine;
    ChangeMarks marks;
    std::vector<std::atomic<float>> hostValues;
    HeldParameters held;
    std::atomic<int32_t> newLatency = -1; // -1 for none
    std::atomic<int32_t> hostLatency;
};
