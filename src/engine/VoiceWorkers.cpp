#include "engine/VoiceWorkers.h"

#include "engine/VoiceCircuit.h"
#include "platform/FlushToZero.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <emmintrin.h>
#include <mutex>
#include <thread>
#include <vector>

struct VoiceWorkers::Worker {
    enum State { Idle, Pending, Done };

    std::mutex lock;
    std::condition_variable wake;
    bool stop = false;
    std::atomic<int> state{Idle};
    std::thread thread;

    // The job and everything it writes
    AM_ProcessContext context;
    AM_ModuleEntry entry;
    std::array<Job, k_MaxVoices> jobs;
    int numJobs = 0;
    std::vector<float> mainBus, secondBus, modulationBuffers;
    std::array<int32_t, k_MaxVoiceModBuffers> sourceActivity;
};

VoiceWorkers::VoiceWorkers(AM_VoiceCircuitMin& circuit, int count, int rows)
    : circuit(circuit), rows(rows),
      usefulWorkers(std::clamp(static_cast<int>(std::thread::hardware_concurrency()) - 1, 1, count)) {
    for (int i = 0; i < count; i++) {
        auto worker = std::make_unique<Worker>();
        worker->mainBus.resize(rows * k_FramesPerSubBlock);
        worker->secondBus.resize(4 * rows * k_FramesPerSubBlock);
        worker->modulationBuffers.resize(k_MaxVoiceModBuffers * k_ValuesPerSubBlock);
        worker->thread = std::thread([this, &state = *worker] { run(state); });
        workers[i] = std::move(worker);
    }
}

VoiceWorkers::~VoiceWorkers() {
    for (auto& worker : workers) {
        if (!worker)
            continue;
        {
            std::lock_guard guard(worker->lock);
            worker->stop = true;
        }
        worker->wake.notify_one();
        worker->thread.join();
    }
}

void VoiceWorkers::run(Worker& worker) {
    const platform::FlushToZero flushToZero;
    std::unique_lock guard(worker.lock);
    while (true) {
        worker.wake.wait(guard, [&] { return worker.stop || worker.state == Worker::Pending; });
        if (worker.state != Worker::Pending)
            return;
        for (int i = 0; i < worker.numJobs; i++)
            render(worker.jobs[i], worker.entry, worker.context);
        worker.state.store(Worker::Done, std::memory_order_release);
    }
}

void VoiceWorkers::render(const Job& job, const AM_ModuleEntry& entry, AM_ProcessContext& context) {
    circuit.renderVoice(job.firstChunk, job.numChunks, job.voice, entry, context);
}

void VoiceWorkers::wake(Worker& worker, const Job* first, int count, const AM_ModuleEntry& entry,
                        const AM_ProcessContext& context) {
    {
        std::lock_guard guard(worker.lock);
        std::copy_n(first, count, worker.jobs.begin());
        worker.numJobs = count;
        worker.entry = entry;
        worker.context = context;
        worker.context.mainBus = worker.mainBus.data();
        worker.context.secondBus = worker.secondBus.data();
        worker.context.modulationBuffers = worker.modulationBuffers.data();
        worker.context.sourceActivity = worker.sourceActivity.data();
        std::fill(worker.mainBus.begin(), worker.mainBus.end(), 0.0f);
        std::copy_n(context.modulationBuffers, context.modulationBufferCount * k_ValuesPerSubBlock,
                    worker.modulationBuffers.begin());
        std::copy_n(context.sourceActivity, k_MaxVoiceModBuffers, worker.sourceActivity.begin());
        worker.state = Worker::Pending;
    }
    worker.wake.notify_one();
}

void VoiceWorkers::start(const AM_ModuleEntry& entry, AM_ProcessContext& context, int worthWakingNanoseconds) {
    if (numJobs == 0)
        return;
    // The first voice is rendered here: that measures what a voice costs, and modules that run once for all
    // voices have then run.
    const auto before = std::chrono::steady_clock::now();
    render(jobs[0], entry, context);
    const std::chrono::duration<float, std::nano> cost = std::chrono::steady_clock::now() - before;
    nanosecondsPerChunk += (cost.count() / jobs[0].numChunks - nanosecondsPerChunk) * 0.05f;

    const int left = numJobs - 1;
    int shares = left > 0 ? usefulWorkers : 0;
    if (worthWakingNanoseconds > 0) {
        const float work = nanosecondsPerChunk * k_FramesPerSubBlock / k_FramesPerChunk * left;
        shares = std::min(shares, static_cast<int>(work / worthWakingNanoseconds));
    }
    shares = std::min(shares, left);
    int next = 1;
    for (int i = 0; i < shares; i++) {
        const int end = 1 + left * (i + 1) / (shares + (worthWakingNanoseconds > 0 ? 1 : 0));
        wake(*workers[numWoken++], &jobs[next], end - next, entry, context);
        next = end;
    }
    for (; next < numJobs; next++)
        render(jobs[next], entry, context);
    numJobs = 0;
}

void VoiceWorkers::finish(AM_ProcessContext& context) {
    constexpr int patience = 10000; // looks before the processor goes to somebody else
    for (int i = 0; i < numWoken; i++) {
        Worker& worker = *workers[i];
        for (int looks = 0; worker.state.load(std::memory_order_acquire) != Worker::Done; looks++) {
            if (looks < patience)
                _mm_pause();
            else
                std::this_thread::yield();
        }
        worker.state = Worker::Idle;
        for (int frame = 0; frame < rows * k_FramesPerSubBlock; frame++)
            context.mainBus[frame] += worker.mainBus[frame];
    }
    numWoken = 0;
}
