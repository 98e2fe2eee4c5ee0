#pragma once

#include "editor/wires/WireDrawing.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

/// Paints the natural wires of one editor beside it. Jobs and pictures are copies: it knows no control.
class WireCacheUpdater {
public:
    WireCacheUpdater() = default;
    ~WireCacheUpdater(); // at once, whatever is waiting
    WireCacheUpdater(const WireCacheUpdater&) = delete;
    WireCacheUpdater& operator=(const WireCacheUpdater&) = delete;

    /// Answers the job's number. It takes the place of a job that still waits for the same owner.
    int pushPaintWireJob(int owner, const WireLook& wire);
    std::vector<WireImage> takeImages();

private:
    struct PaintWireJob {
        int number, owner;
        WireLook wire;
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
