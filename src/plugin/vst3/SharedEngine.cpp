/*
 * Builds an engine and keeps beside it the change marks, held parameters, latency and host-known
 * values that its users share. create registers a weak pointer, so that find can turn an address
 * back into shared ownership. The engine's reports arrive in receiveReport, which just leaves
 * marks or a number for others to collect later.
 */
#include "plugin/vst3/SharedEngine.h"

#include "circuit/EngineServices.h"
#include "engine/AudioMan.h"
#include "foundation/LogExceptions.h"
#include "plugin/ProductEngine.h"
#include "plugin/vst3/Parameter.h"

#include <algorithm>
#include <limits>
#include <mutex>

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN(); // equals no value

std::mutex registration;
// Weak, so that the list keeps no engine alive; create sweeps out the expired entries.
std::vector<std::weak_ptr<SharedEngine>> living;

} // namespace

std::shared_ptr<SharedEngine> SharedEngine::create(int32_t productCode, const char* hostName, const char* apiName) {
    std::unique_ptr<AM_AudioMan> engine = createProductEngine(productCode);
    if (*hostName)
        engine->setHostName(hostName);
    if (*apiName)
        engine->setApiName(apiName);
    // The names go in before init, and init runs before the constructor asks for the number of
    // parameters.
    engine->init();
    const std::shared_ptr<SharedEngine> shared(new SharedEngine(std::move(engine)));

    const std::lock_guard guard(registration);
    std::erase_if(living, [](const auto& entry) { return entry.expired(); });
    living.push_back(shared);
    return shared;
}

// The address is only compared, never followed. The pointer from lock keeps the match alive for
// the caller.
std::shared_ptr<SharedEngine> SharedEngine::find(int64_t address) {
    const std::lock_guard guard(registration);
    for (const auto& entry : living)
        if (std::shared_ptr<SharedEngine> shared = entry.lock();
            shared && reinterpret_cast<int64_t>(shared->engine.get()) == address)
            return shared;
    return nullptr;
}

SharedEngine::SharedEngine(std::unique_ptr<AM_AudioMan> newEngine)
    : engine(std::move(newEngine)), marks(engine->getNumParameters(false)), hostValues(engine->getNumParameters(false)),
      held(engine->getNumParameters(false)) {
    tellLatency();
    // Zeros would pass for values that the host knows.
    for (auto& value : hostValues)
        value = unknown;
    // Comes last, since a report may arrive at once on another thread and needs the marks.
    engine->setHostCallback(
        [](int type, int value, void* self) { static_cast<SharedEngine*>(self)->receiveReport(type, value); }, this);
}

SharedEngine::~SharedEngine() {
    engine->stopTimer();
    AM_STD::logExceptions([this] {
        if (engine->getNumInstances() == 1)
            engine->saveMidiAssignments();
    });
}

bool SharedEngine::refuses(const OrviParameter& parameter, double hostValue) {
    const int index = parameter.getRecord().ParamID;
    if (!held.isHeld(index))
        return false;
    // When the host just repeats the engine's value, the two still agree. Any other value makes
    // the entry unknown, so isKnownToHost is false until a value is noted again.
    if (parameter.toNormalized(engine->getParameterValue(index, false)) != hostValue) // no echo
        noteHostValue(index, unknown);
    return true;
}

// Notes what the host is told, so that takeNewLatency stays quiet about it: after 128 was told
// here, a report of 128 gives false and one of 64 gives true.
uint32_t SharedEngine::tellLatency() {
    const int32_t latency = std::atomic_ref(engine->getPluginDescription()->latencySamples).load();
    hostLatency = latency;
    return static_cast<uint32_t>(latency);
}

void SharedEngine::receiveReport(int type, int value) {
    switch (type) {
    case k_HostCall_Parameter:
        marks.markParameter(value);
        break;
    case k_HostCall_PresetName:
        marks.markPreset();
        break;
    case k_HostCall_Latency:
        newLatency = value;
        break;
    }
}
