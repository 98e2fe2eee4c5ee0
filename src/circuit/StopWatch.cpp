#include "circuit/StopWatch.h"

#include "foundation/Log.h"
#include "platform/System.h"

#include <algorithm>

static int64_t now() {
    return platform::microseconds() * 1000;
}

AM_StopWatch::AM_StopWatch() : AM_StopWatch(nullptr, "StopWatch") {
    running = true;
}

AM_StopWatch::AM_StopWatch(AM_EngineServices* owner, const char* name, Mode mode, AM_StopWatch* partner)
    : AM_AudioObject(owner, name), mode(mode), partner(partner), startTime(now()) {
    configure(AM_Type_PerChannel, 0, 2, 0, 0);
}

AM_StopWatch::~AM_StopWatch() {
    AM_STD::debugLog("max CPU @ %s: %f", getName(), maxCpuLoad);
}

void AM_StopWatch::measure(Mode what, int frames, double sampleRate) {
    if (partner) {
        partner->measure(what, frames, sampleRate);
        return;
    }
    if (what == Start) {
        if (running) {
            AM_STD::debugLog("StopWatch %s started while running", getName());
            return;
        }
        startTime = now();
        running = true;
        return;
    }
    if (!running) {
        AM_STD::debugLog("StopWatch %s stopped while idle", getName());
        return;
    }
    stopTime = now();
    running = false;
    if (frames <= 0) // an empty block has no slot of its own
        return;
    for (int slots = std::min((frames - 1) / k_FramesPerSubBlock + 1, ringSize); slots > 0; slots--) {
        ringIndex = (ringIndex + 1) % ringSize;
        sum.elapsed -= ring[ringIndex].elapsed;
        sum.frames -= ring[ringIndex].frames;
        ring[ringIndex] = {};
    }
    ring[ringIndex] = {stopTime - startTime, frames};
    sum.elapsed += ring[ringIndex].elapsed;
    sum.frames += ring[ringIndex].frames;
    const int64_t microsecondsPerFrame = sum.elapsed / (sum.frames * 1000);
    cpuLoad = static_cast<double>(microsecondsPerFrame) * (sampleRate * 100) * 0.000001;
    maxCpuLoad = std::max(maxCpuLoad, cpuLoad);
}

int64_t AM_StopWatch::getElapsedTime() const {
    const AM_StopWatch& watch = last();
    return (watch.running ? now() : watch.stopTime.load()) - watch.startTime;
}

void AM_StopWatch::process(int, int numChunks, AM_ModuleEntry&, AM_ProcessContext& context) {
    measure(mode, numChunks * k_FramesPerChunk, context.sampleRate);
}
