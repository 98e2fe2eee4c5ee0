#pragma once

#include "circuit/ProcessContext.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

class AM_VoiceCircuitMin;

/// Threads that render voices beside the audio thread. They sleep until there is work that is worth waking one:
/// rendering a voice for a sub-block takes less time than that. Whoever is free takes the next voice, so the audio
/// thread never waits for a thread that wakes up late.
class VoiceWorkers {
public:
    struct Job {
        int voice, firstChunk, numChunks;
    };

    /// rows: how many bus rows a voice writes.
    VoiceWorkers(AM_VoiceCircuitMin& circuit, int voices, int rows);
    ~VoiceWorkers();

    /// The audio thread goes on alone until they are there. Those that run stay.
    void start();

    void renderVoiceOnWorker(const Job& job) { jobs[numJobs++] = job; }
    /// Renders what renderVoiceOnWorker has kept. The last voice leaves its modulation in the context.
    void render(const AM_ModuleEntry& entry, AM_ProcessContext& context, int worthWakingNanoseconds);

private:
    struct VoiceAsyncData;

    void renderVoice(int job, const AM_ModuleEntry& entry, AM_ProcessContext& context);
    void renderNext(const AM_ModuleEntry& entry, AM_ProcessContext& context);
    void wake(VoiceAsyncData& worker, const AM_ModuleEntry& entry, const AM_ProcessContext& context) const;
    void finish(VoiceAsyncData& worker, AM_ProcessContext& context) const;
    void voiceWorkerLoop(VoiceAsyncData& worker);

    AM_VoiceCircuitMin& circuit;
    int rows;
    float nanosecondsPerChunk = 0; // of one voice, as measured
    int callsSinceMeasurement = 0;
    std::array<Job, k_MaxVoices> jobs;
    int numJobs = 0;
    std::atomic<int> nextJob{0}; // those from here to the last but one are anybody's
    int lastJob = 0;
    std::array<std::unique_ptr<VoiceAsyncData>, k_MaxVoices> workers;
    std::atomic<int> numWorkers{0}; // that have been started
    const int maxWorkers;
};
