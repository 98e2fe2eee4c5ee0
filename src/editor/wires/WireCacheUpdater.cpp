#include "editor/wires/WireCacheUpdater.h"

#include "editor/graphics/Context.h"
#include "foundation/Log.h"

#include <cmath>
#include <exception>
#include <utility>

WireCacheUpdater::~WireCacheUpdater() {
    if (!worker.joinable())
        return;
    AM_STD::debugLog("killing wirePaintWorker thread");
    worker.request_stop();
    worker.join();
    AM_STD::debugLog("WirePaintWorker killed");
}

int WireCacheUpdater::pushPaintWireJob(int owner, const NaturalWire& wire) {
    {
        const std::lock_guard guard(mutex);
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
    std::unique_lock lock(mutex);
    while (wakeUp.wait(lock, stop, [this] { return !jobs.empty(); }) && !stop.stop_requested()) {
        const PaintWireJob job = std::move(jobs.front());
        jobs.pop_front();
        lock.unlock();
        WireImage image;
        try {
            image = job.render();
        } catch (const std::exception& error) {
            AM_STD::debugLog("can't paint a wire: %s", error.what());
        }
        lock.lock();
        images.push_back(std::move(image));
    }
}

WireImage WireCacheUpdater::PaintWireJob::render() const {
    const float scale = wire.scale;
    const AM_Rect bounds = getWireBounds(wire.path);
    const auto [left, top, right, bottom] = bounds.getCorners();
    const int x = static_cast<int>(std::floor(left * scale)), y = static_cast<int>(std::floor(top * scale));
    WireImage image{
        number, x, y, static_cast<int>(std::ceil(right * scale)) - x, static_cast<int>(std::ceil(bottom * scale)) - y,
        {}};
    AM_Context context(image.width, image.height);
    context.setScale(scale);
    context.setOrigin(static_cast<float>(-x), static_cast<float>(-y));
    drawNaturalWire(context, wire, true);
    image.pixels.compressFrom(context);
    return image;
}
