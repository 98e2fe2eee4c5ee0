/*
 * Paints wires in their slow, fine form on a worker thread that starts with the first job. The
 * editor's thread queues copies of wires and later collects the finished pictures. Both lists are
 * shared under one mutex, which is free while a wire is being painted.
 */
#include "editor/wires/WireCacheUpdater.h"

#include "editor/graphics/Context.h"
#include "foundation/LogExceptions.h"

#include <utility>

WireCacheUpdater::~WireCacheUpdater() {
    if (!worker.joinable())
        return;
    AM_STD::debugLog("killing wirePaintWorker thread");
    worker.request_stop();
    worker.join();
    AM_STD::debugLog("WirePaintWorker killed");
}

int WireCacheUpdater::pushPaintWireJob(int owner, const WireLook& wire) {
    {
        const std::lock_guard guard(mutex);
        // A job that the worker has already taken is no longer in the list, so its picture still
        // arrives; the number tells it from the newer one.
        std::erase_if(jobs, [owner](const PaintWireJob& job) { return job.owner == owner; });
        jobs.push_back({++lastNumber, owner, wire});
    }
    wakeUp.notify_one();
    if (!worker.joinable()) {
        AM_STD::debugLog("start new WireCacheUpdater thread");
        worker = std::jthread([this](const std::stop_token& stop) { work(stop); });
    }
    return lastNumber;
}

std::vector<WireImage> WireCacheUpdater::takeImages() {
    const std::lock_guard guard(mutex);
    return std::exchange(images, {});
}

void WireCacheUpdater::work(const std::stop_token& stop) {
    AM_Context scratch(0, 0);
    std::unique_lock lock(mutex);
    // After a stop request the wait still answers true if jobs are left, hence the second test.
    while (wakeUp.wait(lock, stop, [this] { return !jobs.empty(); }) && !stop.stop_requested()) {
        const PaintWireJob job = std::move(jobs.front());
        jobs.pop_front();
        lock.unlock();
        AM_STD::logExceptions([&] {
            WireImage image = paintWire(job.wire, true, scratch);
            image.number = job.number;
            if (scratch.getWidth() == 0) // no memory for it: the quick picture stays
                return;
            const std::lock_guard guard(mutex);
            images.push_back(std::move(image));
        });
        lock.lock();
    }
}
