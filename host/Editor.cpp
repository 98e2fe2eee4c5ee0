/*
 * Opens a plug-in's editor in a window while a second thread plays the plug-in in real time. The
 * calling thread looks after the window: it takes a picture, measures, or idles until the user
 * closes it or interrupts the program. Notes from the computer keyboard pass to the playing thread
 * through a list behind a lock. At the end the window goes first, then the thread is joined, and
 * only then is the sound file finished.
 */
#include "host/Editor.h"

#include "host/Output.h"
#include "host/PluginWindow.h"
#include "host/WavFile.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <memory>
#include <mutex>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr auto idleInterval = milliseconds(25);

// The signal handler does no more than set this flag, which the loop in runEditor looks at between
// two idles.
volatile std::sig_atomic_t isInterrupted = false;

/// Plays a plug-in in real time on a thread of its own, into a file or into nothing.
class Player {
public:
    // The file and the started host have to be there before the thread, which uses both at once.
    Player(PluginHost& host, const Song& song, const std::string& soundFile, int sampleRate)
        : host(host), song(song), sampleRate(sampleRate) {
        if (!soundFile.empty())
            file = std::make_unique<WavFile>(soundFile, std::min(host.getNumOutputs(), 2), sampleRate);
        host.start();
        thread = std::jthread([this](std::stop_token stop) { run(stop); });
    }
    // Assigning an empty jthread asks the old one to stop and joins it, so the host is not stopped
    // in the middle of a render.
    ~Player() {
        thread = {};
        host.stop();
    }

    // Called from the window's thread. The message gets frame 0, so it sounds at the start of the
    // next block that picks up the list.
    void send(std::array<uint8_t, 3> message) {
        const std::lock_guard guard(lock);
        waiting.push_back({0, message});
    }
    // Joining first makes it sound to read the failure without the lock and to finish a file that
    // nobody writes to any more. An error of the playing thread comes out here, on the caller's
    // thread.
    void finish() {
        thread = {};
        if (failure)
            std::rethrow_exception(failure);
        if (file)
            file->finish();
    }

private:
    void run(const std::stop_token& stop) {
        const int frames = host.getBlockSize();
        std::vector<const float*> channels;
        for (int i = 0; i < std::min(host.getNumOutputs(), 2); ++i)
            channels.push_back(host.getOutput(i));
        auto event = song.getEvents().begin();
        const auto start = Clock::now();
        try {
            for (int64_t frame = 0; !stop.stop_requested(); frame += frames) {
                // The time is counted from the start and not from the last block, so delays don't
                // add up. At 48000 Hz, frame 512 is due after 10666 microseconds.
                std::this_thread::sleep_until(start + std::chrono::microseconds(frame * 1000000 / sampleRate));
                std::vector<MidiMessage> messages;
                {
                    // The lock is held just for the swap, so a key press never waits for a render.
                    const std::lock_guard guard(lock);
                    messages.swap(waiting);
                }
                // Takes the events that fall before the end of this block. At 48000 Hz an event at
                // 0.02 seconds is frame 960; in the block of 512 that starts at frame 512 it gets
                // offset 448.
                for (; event != song.getEvents().end() && event->seconds * sampleRate < double(frame + frames); ++event)
                    messages.push_back({int32_t(event->seconds * sampleRate - double(frame)), event->bytes});
                host.setTransport(song.getTransport(double(frame) / sampleRate));
                host.render(frames, messages);
                if (file)
                    file->write(channels, frames);
            }
        } catch (...) {
            // An exception that left the thread's function would end the program, so it is kept
            // for finish.
            failure = std::current_exception();
        }
    }

    PluginHost& host;
    const Song& song;
    const int sampleRate;
    std::unique_ptr<WavFile> file;
    std::mutex lock;
    std::vector<MidiMessage> waiting;
    std::exception_ptr failure;
    std::jthread thread;
};

/// The two lower rows of letters as a piano from middle C on: the code of a key gives its note, or 0.
int findNote(int keycode) {
    constexpr int firstKey = 38, first = 60; // the key of A
    constexpr int8_t white[] = {0, 2, 4, 5, 7, 9, 11, 12, 14, 16};
    // The index is the keycode less 25, and -1 marks a key with no black note below it. Keycode 25
    // gives 60 + 1 = 61; keycode 27 hits a -1 and gives 0.
    constexpr int8_t black[] = {1, 3, -1, 6, 8, 10, -1, 13, 15}; // the row above, from W on
    const int inWhite = keycode - firstKey, inBlack = keycode - 25;
    if (inWhite >= 0 && inWhite < int(std::size(white)))
        return first + white[inWhite];
    if (inBlack >= 0 && inBlack < int(std::size(black)) && black[inBlack] >= 0)
        return first + black[inBlack];
    return 0;
}

// Keeps the window alive for about the given time; false means that it was closed before.
bool runFor(PluginWindow& window, milliseconds time) {
    for (const auto end = Clock::now() + time; Clock::now() < end; std::this_thread::sleep_for(idleInterval))
        if (!window.idle())
            return false;
    return true;
}

/// The editor as it looks when it has come to rest.
PluginWindow::Picture takeQuietPicture(PluginWindow& window) {
    // Two equal pictures, 150 ms apart, count as rest. An editor that keeps moving would never
    // give them, so after five seconds the latest picture has to do.
    const auto end = Clock::now() + std::chrono::seconds(5);
    runFor(window, milliseconds(500));
    PluginWindow::Picture picture = window.takePicture();
    while (Clock::now() < end) {
        runFor(window, milliseconds(150));
        PluginWindow::Picture next = window.takePicture();
        if (next == picture)
            break;
        picture = std::move(next);
    }
    return picture;
}

double millisecondsOf(const std::function<void()>& step) {
    const auto start = Clock::now();
    step();
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

/// Time that this thread has spent working, in milliseconds.
double getWorkTime() {
    // The CPU clock of the calling thread leaves out sleeping and the playing thread, which a wall
    // clock or a process clock would count.
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

void measure(PluginHost& host, PluginWindow& window, double opening) {
    std::fprintf(Output::results, "%-46s %7.1f ms\n", "opened", opening);
    runFor(window, milliseconds(1000));

    // Times ten idles after the given step and keeps the longest, as the repaint may come in any
    // of them. The step itself is not timed.
    const auto longestIdle = [&](const std::function<void()>& before) {
        double longest = 0;
        before();
        for (int i = 0; i < 10; ++i) {
            std::this_thread::sleep_for(idleInterval);
            longest = std::max(longest, millisecondsOf([&] { window.idle(); }));
        }
        return longest;
    };
    std::fprintf(Output::results, "%-46s %7.1f ms\n", "shown again after it was covered",
                 longestIdle([&] { window.uncover(); }));
    std::vector<float> values;
    for (int i = 0; i < host.getNumParameters(); ++i)
        values.push_back(host.getParameter(i));
    // Moves each value by 0.3 towards the other half, so that it changes and still stays between 0
    // and 1: 0.2 becomes 0.5, and 0.9 becomes 0.6.
    const auto change = [&] {
        for (size_t i = 0; i < values.size(); ++i)
            host.setParameter(int32_t(i), values[i] < 0.5f ? values[i] + 0.3f : values[i] - 0.3f);
    };
    std::fprintf(Output::results, "%-46s %7.1f ms\n", "repainted after a change of all parameters",
                 longestIdle(change));
    // The old values come back, and a second passes, so that repainting them doesn't count as work
    // at rest.
    for (size_t i = 0; i < values.size(); ++i)
        host.setParameter(int32_t(i), values[i]);
    runFor(window, milliseconds(1000));

    constexpr int seconds = 3;
    const double before = getWorkTime();
    runFor(window, std::chrono::seconds(seconds));
    // Milliseconds of work over 3 seconds, as a percentage: 30 ms / 30 is 1 %.
    std::fprintf(Output::results, "%-46s %7.2f %% of a core\n", "at rest", (getWorkTime() - before) / (seconds * 10));
}

} // namespace

void runEditor(const EditorOptions& options) {
    // The size hook can be called before the window exists or while it closes; null makes it do
    // nothing then.
    PluginWindow* shown = nullptr;
    PluginHost::Options hostOptions = options.host;
    hostOptions.sizeHook = [&](int width, int height) {
        if (shown)
            shown->resize(width, height);
    };
    const auto plugin = PluginHost::load(options.library, hostOptions);
    PluginHost& host = *plugin;
    if (options.setUp)
        options.setUp(host);
    const bool isForUser = options.pictureFile.empty() && !options.measures;
    if (isForUser)
        std::signal(SIGINT, [](int signal) {
            isInterrupted = true; // the sound file is finished first
            // A second Ctrl+C ends the program at once, should finishing take too long.
            std::signal(signal, SIG_DFL);
        });
    // Declared before the window, so that when something throws, the window closes first and the
    // player stops after it.
    Player player(host, options.song, options.soundFile, int(hostOptions.sampleRate));
    std::unique_ptr<PluginWindow> window;
    const double opening = millisecondsOf([&] {
        window = std::make_unique<PluginWindow>(host);
        shown = window.get();
        window->idle();
    });

    if (!options.pictureFile.empty())
        takeQuietPicture(*window).writePng(options.pictureFile);
    if (options.measures)
        measure(host, *window, opening);
    if (isForUser) {
        window->setKeyListener([&](int keycode, bool isDown) {
            if (const int note = findNote(keycode))
                player.send({uint8_t(isDown ? 0x90 : 0x80), uint8_t(note), uint8_t(isDown ? 100 : 0)});
        });
        while (window->idle() && !isInterrupted)
            std::this_thread::sleep_for(idleInterval);
    }
    shown = nullptr;
    window.reset();
    player.finish();
}
