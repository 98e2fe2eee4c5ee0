#pragma once

#include "circuit/ProcessContext.h"

#include <array>
#include <memory>

class AM_VoiceCircuitMin;

/// Threads that render voices beside the audio thread, one per voice, asleep until there is work that is worth
/// waking one: rendering a voice for a sub-block can take less time than that.
///
/// The audio thread keeps renders with add; start hands them out, finish waits for them and adds their sound.
class VoiceWorkers {
public:
    struct Job {
        int voice, firstChunk, numChunks;
    };

    /// rows: how many bus rows a voice writes.
    VoiceWorkers(AM_VoiceCircuitMin& circuit, int count, int rows);
    ~VoiceWorkers();

    void add(const Job& job) { jobs[numJobs++] = job; }
    /// Renders on this thread whatever is not handed out.
    void start(const AM_ModuleEntry& entry, AM_ProcessContext& context, int worthWakingNanoseconds);
    void finish(AM_ProcessContext& context);

private:
    struct Worker;

    void render(const Job& job, const AM_ModuleEntry& entry, AM_ProcessContext& context);
    void wake(Worker& worker, const Job* first, int count, const AM_ModuleEntry& entry,
              const AM_ProcessContext& context);
    void run(Worker& worker);

    AM_VoiceCircuitMin& circuit;
    int rows;
    int usefulWorkers;             // no more than there are other processor cores
    float nanosecondsPerChunk = 0; // of one voice, as measured
    std::array<Job, k_MaxVoices> jobs;
    int numJobs = 0;
    int numWoken = 0;
    std::array<std::unique_ptr<Worker>, k_MaxVoices> workers;
};
