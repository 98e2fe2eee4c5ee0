/*
 * Builds the engine for the wrappers and gives it the host's sample rate, with the values derived
 * from it set together under the instance lock, before the engine is reset.
 */
#include "plugin/ProductEngine.h"

#include "circuit/ProcessContext.h"
#include "instrument/Quillane.h"

std::unique_ptr<AM_AudioMan> createProductEngine(int32_t productCode) {
    return std::make_unique<Quillane_AudioMan>(productCode);
}

bool setEngineSampleRate(AM_AudioMan& engine, double rate) {
    constexpr double lowest = 1000, highest = 1000000;
    // Put as a negated range, so that NaN is refused too.
    if (!(rate >= lowest && rate <= highest))
        return false;
    const std::lock_guard lock(engine.getInstanceLock());
    AM_ProcessContext& context = *engine.getProcessContext();
    context.sampleRate = rate;
    context.sampleRateFloat = static_cast<float>(rate);
    context.secondsPerFrame = 1 / rate;
    context.secondsPerFrameFloat = 1 / context.sampleRateFloat;
    context.sampleRateInteger = static_cast<int64_t>(context.sampleRateFloat);
    engine.reset();
    return true;
}
