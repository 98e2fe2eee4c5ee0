/*
 * Spreads the rendering of voice groups over the audio thread and helper threads. addVoice()
 * gathers voices into groups; render() takes the first and the last group itself, and those
 * between go to whoever draws the next number from nextGroup. Each helper works on a copy of the
 * context and a bus of its own, which finish() adds to the shared one. A helper's state passes
 * from Idle to Called to Rendering and back, and decides who may touch its data.
 */
#include "engine/VoiceWorkers.h"

#include "engine/VoiceCircuit.h"
#include "foundation/LogExceptions.h"
#include "platform/FlushToZero.h"

#include <algorithm>
#include <chrono>
#include <emmintrin.h>
#include <functional>
#include <thread>
#include <utility>

struct VoiceWorkers::VoiceAsyncData {
    enum State { Idle, Called, Rendering, Stopped };

    ~VoiceAsyncData() {
        if (!thread.joinable())
            return;
        // Relies on render() having returned, so that no worker is left to store Idle over
        // Stopped.
        state = Stopped;
        state.notify_one();
        thread.join();
    }

    std::atomic<int> state{Idle};
    std::thread thread;

    // What it renders into
    VoiceContext context;
    AM_ModuleEntry entry;
    std::vector<float> mainBus, secondBus;
};

void VoiceContext::copy(const AM_ProcessContext& original, int numBuffers) {
    // The assignment copies the pointers too, so both are redirected afterwards; otherwise threads
    // would write their modulation over each other's. They lead into this object, so a plain
    // assignment of a VoiceContext would not give an independent one.
    static_cast<AM_ProcessContext&>(*this) = original;
    std::copy_n(original.modulationBuffers, numBuffers * k_ValuesPerSubBlock, ownBuffers);
    std::copy_n(original.sourceActivity, k_MaxVoiceModBuffers, ownActivity);
    modulationBuffers = ownBuffers;
    sourceActivity = ownActivity;
}

VoiceWorkers::VoiceWorkers(AM_VoiceCircuitMin& circuit, int voices, int rows)
    : circuit(circuit), rows(rows),
      maxWorkers(std::clamp(static_cast<int>(std::thread::hardware_concurrency()) - 1, 1, voices)) {}

// Stands here because VoiceAsyncData is incomplete in the header. The workers are declared after
// the groups and nextGroup, so their threads are joined before those go away.
VoiceWorkers::~VoiceWorkers() = default;

void VoiceWorkers::start() {
    while (numWorkers < maxWorkers) {
        auto worker = std::make_unique<VoiceAsyncData>();
        worker->mainBus.resize(rows * k_FramesPerSubBlock);
        worker->secondBus.resize(rows * k_FramesPerSubBlock);
        worker->thread = std::thread([this, &worker = *worker] { voiceWorkerLoop(worker); });
        workers[numWorkers] = std::move(worker);
        // Counted only once the worker is in place, as render() reads workers up to this number.
        numWorkers++;
    }
}

void VoiceWorkers::voiceWorkerLoop(VoiceAsyncData& worker) {
    const platform::FlushToZero flushToZero;
    while (worker.state != VoiceAsyncData::Stopped) {
        worker.state.wait(VoiceAsyncData::Idle);
        int called = VoiceAsyncData::Called;
        if (!worker.state.compare_exchange_strong(called, VoiceAsyncData::Rendering))
            continue; // too late, the work is done
        std::fill(worker.mainBus.begin(), worker.mainBus.end(), 0.0f);
        AM_STD::logExceptions([&] { renderNext(worker.entry, worker.context); });
        worker.state = VoiceAsyncData::Idle;
    }
}

void VoiceWorkers::addVoice(int voice, int firstChunk, int numChunks) {
    // Looks at the last group only, so voices for the same chunks share a group only if they are
    // added one after another.
    const VoiceGroup* last = numGroups > 0 ? &groups[numGroups - 1] : nullptr;
    if (!last || last->count == k_VoicesPerGroup || last->firstChunk != firstChunk || last->numChunks != numChunks)
        groups[numGroups++] = {firstChunk, numChunks, 0, {}};
    VoiceGroup& group = groups[numGroups - 1];
    group.voices[group.count++] = voice;
}

/// As long as there is something to take.
void VoiceWorkers::renderNext(const AM_ModuleEntry& entry, AM_ProcessContext& context) {
    // The atomic increment hands out each number once. The last group is left out because render()
    // keeps it for the audio thread.
    for (int group = nextGroup++; group < lastGroup; group = nextGroup++)
        circuit.renderVoices(groups[group], entry, context);
}

void VoiceWorkers::wake(VoiceAsyncData& worker, const AM_ModuleEntry& entry, const AM_ProcessContext& context) const {
    worker.entry = entry;
    worker.context.copy(context, context.modulationBufferCount);
    worker.context.mainBus = worker.mainBus.data();
    worker.context.secondBus = worker.secondBus.data();
    // Comes last: from here on the worker may read all that was written above.
    worker.state = VoiceAsyncData::Called;
    worker.state.notify_one();
}

void VoiceWorkers::finish(VoiceAsyncData& worker, AM_ProcessContext& context) const {
    int called = VoiceAsyncData::Called;
    // Taking the call back keeps a late worker from drawing groups of a later render. It has
    // rendered nothing, so its bus is not added.
    if (worker.state.compare_exchange_strong(called, VoiceAsyncData::Idle))
        return; // it has not even woken up

    constexpr int patience = 10000; // looks before the processor goes to somebody else
    for (int looks = 0; worker.state != VoiceAsyncData::Idle; looks++) {
        if (looks < patience)
            _mm_pause();
        else
            std::this_thread::yield();
    }
    std::transform(worker.mainBus.begin(), worker.mainBus.end(), context.mainBus, context.mainBus, std::plus<>());
}

void VoiceWorkers::render(const AM_ModuleEntry& entry, AM_ProcessContext& context, int worthWakingNanoseconds) {
    const int count = std::exchange(numGroups, 0);
    if (count == 0)
        return;
    // The first group is rendered here: modules that run once for all voices have then run. Now and then it also
    // tells what a group costs; reading the clock every time would cost more than it brings.
    constexpr int callsPerMeasurement = 16;
    if (count == 1 || ++callsSinceMeasurement < callsPerMeasurement) {
        circuit.renderVoices(groups[0], entry, context);
    } else {
        callsSinceMeasurement = 0;
        const auto before = std::chrono::steady_clock::now();
        circuit.renderVoices(groups[0], entry, context);
        const std::chrono::duration<float, std::nano> cost = std::chrono::steady_clock::now() - before;
        // Moves a quarter of the way to the new figure: from 0, two measurements of 400 give 100,
        // then 175. Until the first one the estimate is 0 and no worker is called.
        nanosecondsPerChunk += (cost.count() / groups[0].numChunks - nanosecondsPerChunk) * 0.25f;
    }
    if (count == 1)
        return;

    lastGroup = count - 1;
    nextGroup = 1;
    // Only groups 1 to lastGroup - 1 can be shared. With 4 of them at 20000 ns each and 50000 ns
    // worth waking for, the 1.6 is cut to one worker.
    const float work = nanosecondsPerChunk * k_FramesPerSubBlock / k_FramesPerChunk * (lastGroup - 1);
    const float worthwhile = std::min(work / std::max(worthWakingNanoseconds, 1), static_cast<float>(lastGroup - 1));
    const int called = std::min(static_cast<int>(worthwhile), numWorkers.load());
    for (int i = 0; i < called; i++)
        wake(*workers[i], entry, context);
    renderNext(entry, context);
    circuit.renderVoices(groups[lastGroup], entry, context);
    for (int i = 0; i < called; i++)
        finish(*workers[i], context);
}
