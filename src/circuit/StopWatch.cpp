/*
 * Times blocks of rendering and turns them into a load in percent. A start stores the clock; the
 * matching stop hands the elapsed time and the block's length to a ring with running sums, so the
 * load needs no pass over the ring. A start or stop that doesn't fit the running flag is logged
 * and changes nothing.
 */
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
    } else if (running == (what == Start)) {
        AM_STD::debugLog(running ? "StopWatch %s started while running" : "StopWatch %s stopped while idle", getName());
    } else if (what == Start) {
        startTime = now();
        running = true;
    } else {
        stopTime = now();
        running = false;
        if (frames > 0) // an empty block has no slot of its own
            addToAverage(stopTime - startTime, frames, sampleRate);
    }
}

void AM_StopWatch::addToAverage(int64_t elapsed, int frames, double sampleRate) {
    // A block of 100 frames passes two slots: the old content of both leaves the sums, and the
    // second takes the whole block. At most one full round is cleared.
    for (int slots = std::min((frames - 1) / k_FramesPerSubBlock + 1, ringSize); slots > 0; slots--) {
        ringIndex = (ringIndex + 1) % ringSize;
        sum.elapsed -= ring[ringIndex].elapsed;
        sum.frames -= ring[ringIndex].frames;
        ring[ringIndex] = {};
    }
    ring[ringIndex] = {elapsed, frames};
    sum.elapsed += elapsed;
    sum.frames += frames;
    // 64 frames at a rate of 48000 last 1.333 ms, so 0.2 ms of work is a load of 15 percent.
    const double soundNanoseconds = static_cast<double>(sum.frames) / sampleRate * 1e9;
    cpuLoad = static_cast<double>(sum.elapsed) / soundNanoseconds * 100;
    maxCpuLoad = std::max(maxCpuLoad, cpuLoad);
}

int64_t AM_StopWatch::getElapsedTime() const {
    const AM_StopWatch& watch = last();
    return (watch.running ? now() : watch.stopTime.load()) - watch.startTime;
}

void AM_StopWatch::process(int, int numChunks, AM_ModuleEntry&, AM_ProcessContext& context) {
    measure(mode, numChunks * k_FramesPerChunk, context.sampleRate);
}
