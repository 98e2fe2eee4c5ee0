#pragma once

#include "circuit/AudioObject.h"

#include <atomic>

/// Measures how long rendering takes and compares it with the sound it makes. In a circuit it starts or stops a
/// measurement when its turn comes; with a partner, all of it goes to the last watch of the chain.
class AM_StopWatch final : public AM_AudioObject {
public:
    enum Mode { Start, Stop };

    /// A plain timer, running from now on.
    AM_StopWatch();
    AM_StopWatch(AM_EngineServices* owner, const char* name, Mode mode = Start, AM_StopWatch* partner = nullptr);
    ~AM_StopWatch() override;

    /// Both calls around a rendered block name its length and rate.
    void measure(Mode mode, int frames, double sampleRate);
    /// Nanoseconds since the last start, or those it took when stopped. Any thread may ask.
    int64_t getElapsedTime() const;
    bool isRunning() const { return last().running; }
    /// Percent of the time that the sound lasts, over the last 64000 frames.
    double getCpuLoad() const { return cpuLoad; }
    double getMaxCpuLoad() const { return maxCpuLoad; }

    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    void process(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) override;

private:
    const AM_StopWatch& last() const { return partner ? partner->last() : *this; }
    void addToAverage(int64_t elapsed, int frames, double sampleRate);

    static constexpr int ringSize = 1000;

    Mode mode = Start;
    AM_StopWatch* partner = nullptr;
    std::atomic<bool> running{false};
    std::atomic<int64_t> startTime; // nanoseconds
    std::atomic<int64_t> stopTime{0};

    // One slot per 64 frames; a longer block fills one and empties those it passes.
    struct Slot {
        int64_t elapsed, frames;
    };
    Slot ring[ringSize] = {};
    Slot sum = {};
    int ringIndex = 0;
    double cpuLoad = 0;
    double maxCpuLoad = 0;
};
