#pragma once

#include "editor/graphics/ImageCache.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

class AM_Graphic;
class AM_PngGraphic;

/// Decodes the images of one editor beside it, and hands them to its graphics on the editor's ticks.
class ImageLoader {
public:
    ImageLoader() = default;
    ImageLoader(const ImageLoader&) = delete;
    ImageLoader& operator=(const ImageLoader&) = delete;

    /// Serves the graphics of this list that wait for their image. True when something new can be drawn.
    bool tick(AM_Graphic* first);

private:
    struct Result {
        ImageCache::Key key;
        ImagePointer image; // null: damaged
    };

    void serve(AM_Graphic* first, const std::vector<Result>& results);
    void serve(AM_PngGraphic& graphic, const std::vector<Result>& results);
    void decode(const std::stop_token& stop);

    // Of the editor's thread
    std::set<ImageCache::Key> requested; // on their way
    int requestsOfTick = 0;
    bool imagesArrived = false;

    // Of both threads
    std::mutex mutex;
    std::condition_variable_any wakeUp;
    std::deque<ImageCache::Key> requests;
    std::vector<Result> finished;

    std::jthread thread; // the last member: it ends before the others go, in the middle of an image if need be
};
