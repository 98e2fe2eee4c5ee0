#include "engine/AudioMan.h"
#include "foundation/Log.h"

#include <algorithm>

/// Run by wrappers after a new sample rate, and after every state that was read.
void AM_AudioMan::reset() {
    latencyReportRequested = true;
    AM_STD::debugLog("AM_AudioMan::reset()");
    {
        const std::lock_guard guard(instanceLock);
        if (resetCount++ > 0 && preparedSampleRate == context->sampleRate)
            return;
        preparedSampleRate = context->sampleRate;
        clearLatencyBuffers();
        if (mainCircuit) {
            std::fill_n(context->secondBus, 2 * k_FramesPerSubBlock, 0.f);
            mainCircuit->prepareAll();
            outputGain = mainCircuit->getOutputPercent() * 0.01f;
        }
    }
    if (initState == 2)
        sendLatencyToHost();
}
