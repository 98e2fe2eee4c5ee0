/*
 * Passes image requests from the editor's tick to a decoding thread and the results back. A tick
 * takes the finished results, puts them into the cache and walks the graphics and their frames:
 * each waiting one gets its image, learns of a failure or has its file requested. The mutex guards
 * only the two queues; the set of requested keys belongs to the tick.
 */
#include "editor/graphics/ImageLoader.h"

#include "editor/graphics/PngGraphic.h"
#include "foundation/Log.h"

#include <algorithm>
#include <exception>

namespace {

constexpr int maxRequestsPerTick = 10;

} // namespace

bool ImageLoader::tick(AM_Graphic* first) {
    std::vector<Result> results;
    {
        const std::lock_guard guard(mutex);
        results.swap(finished);
    }
    for (auto& [key, image] : results) {
        requested.erase(key);
        // The cache holds weak pointers only, so results must keep the images alive until the
        // graphics have taken them.
        if (image)
            image = ImageCache::insert(key, std::move(image));
    }
    requestsOfTick = 0;
    imagesArrived = false;
    serve(first, results);
    return imagesArrived;
}

void ImageLoader::serve(AM_Graphic* first, const std::vector<Result>& results) {
    for (AM_Graphic* graphic = first; graphic; graphic = graphic->getNextGraphic()) {
        if (graphic->getGraphicKind() == GraphicKind::Png)
            serve(static_cast<AM_PngGraphic&>(*graphic), results);
        if (graphic->getFirstFrame())
            serve(graphic->getFirstFrame(), results);
    }
}

void ImageLoader::serve(AM_PngGraphic& graphic, const std::vector<Result>& results) {
    if (!graphic.isWaiting())
        return;
    const auto key = graphic.getImageKey();
    const auto result = std::ranges::find(results, key, &Result::key);
    if (auto image = ImageCache::find(key)) {
        graphic.takeImage(std::move(image));
        imagesArrived = true;
    } else if (result != results.end()) {
        graphic.takeImage(nullptr);
    } else if (requestsOfTick < maxRequestsPerTick && !requested.contains(key)) {
        // A graphic without room uses up one of the ten requests as well.
        ++requestsOfTick;
        if (!graphic.hasRoom())
            return graphic.takeImage(nullptr);
        requested.insert(key);
        {
            const std::lock_guard guard(mutex);
            requests.push_back(key);
        }
        wakeUp.notify_one();
        // Starts with the first request. That is already queued, and the thread checks the queue
        // before it sleeps, so no wake-up is lost.
        if (!thread.joinable())
            thread = std::jthread([this](const std::stop_token& stop) { decode(stop); });
    }
}

void ImageLoader::decode(const std::stop_token& stop) {
    std::unique_lock lock(mutex);
    // After a stop the wait still answers true while requests are left, hence the second check.
    while (wakeUp.wait(lock, stop, [this] { return !requests.empty(); }) && !stop.stop_requested()) {
        Result result{std::move(requests.front()), nullptr};
        requests.pop_front();
        // Decoding runs unlocked, so that a tick needn't wait for it.
        lock.unlock();
        try {
            result.image = decodePng(result.key.path, result.key.screenGamma, stop);
        } catch (const std::exception& error) {
            AM_STD::debugLog("problem reading '%s': %s", result.key.path, error.what());
        }
        lock.lock();
        // Failures are handed over, too; otherwise their key would stay in requested and the
        // graphic would go on waiting.
        finished.push_back(std::move(result));
    }
}
