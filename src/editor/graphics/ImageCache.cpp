/*
 * Maps file and gamma to weak pointers under one mutex, so the cache itself keeps no image alive.
 */
#include "editor/graphics/ImageCache.h"

#include <map>
#include <mutex>

namespace {

struct Cache {
    std::mutex mutex;
    std::map<ImageCache::Key, std::weak_ptr<const Image>> images;
};

Cache& getCache() {
    static Cache cache;
    return cache;
}

} // namespace

ImagePointer ImageCache::find(const Key& key) {
    Cache& cache = getCache();
    const std::lock_guard guard(cache.mutex);
    const auto found = cache.images.find(key);
    return found == cache.images.end() ? nullptr : found->second.lock();
}

ImagePointer ImageCache::insert(const Key& key, ImagePointer image) {
    Cache& cache = getCache();
    const std::lock_guard guard(cache.mutex);
    // Drops the entries whose image is gone, which would otherwise pile up.
    std::erase_if(cache.images, [](const auto& entry) { return entry.second.expired(); });
    auto& entry = cache.images[key];
    // The image that came first wins, so that everybody shares one.
    if (auto present = entry.lock())
        return present;
    entry = image;
    return image;
}

void ImageCache::forgetUnshared(const ImagePointer& image) {
    Cache& cache = getCache();
    const std::lock_guard guard(cache.mutex);
    // A count of one is the caller's own pointer, as weak pointers don't count.
    if (image.use_count() == 1)
        std::erase_if(cache.images, [&](const auto& entry) { return entry.second.lock() == image; });
}
