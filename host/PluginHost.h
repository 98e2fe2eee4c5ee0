#pragma once

#include "platform/vst2/abi.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

/// What went wrong, as one line for the user.
class HostError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// A whole file; throws HostError when it can't be read.
std::string readFile(const std::string& path);

/// A MIDI message of up to three bytes at a frame of the block that it is rendered with.
struct MidiMessage {
    int32_t frame = 0;
    std::array<uint8_t, 3> bytes{};
};

/// Where the music stands at the start of a block.
struct Transport {
    double quarter = 0;
    double barStart = 0; // quarter notes
    double tempo = 120;
    int numerator = 4;
    int denominator = 4;
};

/// Loads a VST 2.4 plug-in and treats it as hosts do. Throws HostError when the library can't be used.
class PluginHost {
public:
    struct Options {
        double sampleRate = 48000;
        int blockSize = 512;
        std::string name = "Quillane Host"; // what the plug-in learns of its host
        int32_t processLevel = vst2::levelRealtime;
        bool givesTime = true;
        /// Sees every request of the plug-in first, on any thread; an answer replaces the host's own.
        std::function<std::optional<intptr_t>(int32_t request, int32_t index, intptr_t value, void* pointer,
                                              float number)>
            requestHook = nullptr;
    };

    PluginHost(const std::string& libraryPath, Options options);
    explicit PluginHost(const std::string& libraryPath) : PluginHost(libraryPath, Options()) {}
    ~PluginHost();
    PluginHost(const PluginHost&) = delete;
    PluginHost& operator=(const PluginHost&) = delete;

    AEffect& getEffect() { return *effect; }
    int getNumOutputs() const { return int(outputs.size()); }
    int getLatency() const { return effect->initialDelay; }
    int getBlockSize() const { return options.blockSize; }

    intptr_t call(int32_t request, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);
    /// For requests that write a text.
    std::string getText(int32_t request, int32_t index = 0);
    bool canDo(const char* feature) { return call(vst2::toPlugin::canDo, 0, 0, const_cast<char*>(feature)) == 1; }
    float getParameter(int32_t index) { return effect->getParameter(effect, index); }
    void setParameter(int32_t index, float value) { effect->setParameter(effect, index, value); }

    std::string getChunk(bool program);
    void setChunk(const std::string& data, bool program);
    /// A preset text (".v2o") or a program file with a chunk (".fxp").
    void loadPreset(const std::string& path);

    void setTransport(const Transport& transport);

    /// Between start and stop the plug-in can render.
    void start();
    void stop();
    /// Renders up to a block with the given messages; the sound is in getOutput until the next call.
    void render(int frames, std::span<const MidiMessage> messages = {});
    const float* getOutput(int channel) const { return outputs[size_t(channel)].data(); }

    std::atomic<int> ioChanges{0};      // how often the plug-in announced a new latency or channel count
    std::atomic<int> displayUpdates{0}; // how often it announced new names

private:
    static intptr_t answer(AEffect* effect, int32_t request, int32_t index, intptr_t value, void* pointer,
                           float number);
    intptr_t answerRequest(int32_t request, int32_t index, intptr_t value, void* pointer, float number);
    void sendMidi(std::span<const MidiMessage> messages);

    struct Library {
        explicit Library(const std::string& path);
        ~Library();
        void* handle;
    };

    const Options options;
    VstTimeInfo time{};
    Library library;
    AEffect* effect = nullptr;
    bool running = false;
    std::vector<std::vector<float>> inputs, outputs;
    std::vector<float*> inputPointers, outputPointers;
    std::vector<VstMidiEvent> midiEvents;
    std::vector<intptr_t> eventList; // a VstEvents with its pointers
};
