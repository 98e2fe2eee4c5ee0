#pragma once

#include "circuit/ProcessContext.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

class AM_VoiceCircuitMin;

/// Voices that are rendered side by side, for the same chunks.
struct VoiceGroup {
    int firstChunk, numChunks;
    int count;
    int voices[k_VoicesPerGroup];
};

/// For what is rendered beside others: a process context with modulation of its own.
struct VoiceContext : AM_ProcessContext {
    void copy(const AM_ProcessContext& original, int numBuffers);

    alignas(16) float ownBuffers[k_MaxVoiceModBuffers * k_ValuesPerSubBlock];
    int32_t ownActivity[k_MaxVoiceModBuffers];
};

/// Renders voices in groups, and may have threads that do so beside the audio thread. They sleep until there is work
/// that is worth waking one: rendering a group for a sub-block takes less time than that. Whoever is free takes the
/// next group, so the audio thread never waits for a thread that wakes up late.
class VoiceWorkers {
public:
    /// rows: how many bus rows a voice writes.
    VoiceWorkers(AM_VoiceCircuitMin& circuit, int voices, int rows);
    ~VoiceWorkers();

    /// The audio thread goes on alone until they are there. Those that run stay.
    void start();

    void addVoice(int voice, int firstChunk, int numChunks);
    /// Renders the voices that were added. The last one leaves its modulation in the context.
    void render(const AM_ModuleEntry& entry, AM_ProcessContext& context, int worthWakingNanoseconds);

private:
    struct VoiceAsyncData;

    void renderNext(const AM_ModuleEntry& entry, AM_ProcessContext& context);
    void wake(VoiceAsyncData& worker, const AM_ModuleEntry& entry, const AM_ProcessContext& context) const;
    void finish(VoiceAsyncData& worker, AM_ProcessContext& context) const;
    void voiceWorkerLoop(VoiceAsyncData& worker);

    AM_VoiceCircuitMin& circuit;
    int rows;
    float nanosecondsPerChunk = 0; // of one group, as measured
    int callsSinceMeasurement = 0;
    std::array<VoiceGroup, k_MaxVoices> groups;
    int numGroups = 0;
    std::atomic<int> nextGroup{0}; // those from here to the last but one are anybody's
    int lastGroup = 0;
    std::array<std::unique_ptr<VoiceAsyncData>, k_MaxVoices> workers;
    std::atomic<int> numWorkers{0}; // that have been started
    const int maxWorkers;
};
