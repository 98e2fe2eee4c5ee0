#pragma once

#include "editor/graphics/CompressedImage.h"
#include "editor/wires/WireDrawing.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

/// The picture of a natural wire. Its corner is in pixels, from the editor's origin.
struct WireImage {
    int number = 0; // of the job that it comes from
    int x = 0, y = 0, width = 0, height = 0;
    AM_ViewCompressedImageData pixels;
};

/// Paints the natural wires of one editor beside it. Jobs and pictures are copies: it knows no control.
class WireCacheUpdater {
public:
    WireCacheUpdater() = default;
    ~WireCacheUpdater(); // at once, whatever is waiting
    WireCacheUpdater(const WireCacheUpdater&) = delete;
    WireCacheUpdater& operator=(const WireCacheUpdater&) = delete;

    /// Answers the job's number. It takes the place of a job that still waits for the same owner.
    int pushPaintWireJob(int owner, const NaturalWire& wire);
    std::vector<WireImage> takeImages();

private:
    struct PaintWireJob {
        int number, owner;
        NaturalWire wire;

        WireImage render() const;
    };

    void work(const std::stop_token& stop);

    int lastNumber = 0; // of the editor's thread

    // Of both threads
    std::mutex mutex;
    std::condition_variable_any wakeUp;
    std::deque<PaintWireJob> jobs;
    std::vector<WireImage> images;

    std::jthread worker; // the last member: it ends before the others go
};
