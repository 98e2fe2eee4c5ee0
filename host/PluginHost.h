#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>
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
    bool isPlaying = true;
};

/// What the editor tells of the user's hand on a parameter.
enum class Edit { begin, set, end };

/// A plug-in of any interface, loaded and treated as hosts do. Parameters are known by their place among those that can
/// be automated, and have values from 0 to 1.
class PluginHost {
public:
    struct Options {
        double sampleRate = 48000;
        int blockSize = 512;
        std::string name = "Quillane Host"; // what the plug-in learns of its host
        bool isOffline = false;             // renders as fast as it can
        bool givesTime = true;
        std::function<void(Edit edit, int parameter, float value)> editHook = nullptr;
        /// The editor wants another size. Without it the host's window can't change.
        std::function<void(int width, int height)> sizeHook = nullptr;
        /// VST 2.4: sees every request of the plug-in first, on any thread; an answer replaces the host's own.
        std::function<std::optional<intptr_t>(int32_t request, int32_t index, intptr_t value, void* pointer,
                                              float number)>
            requestHook = nullptr;
    };

    /// A VST 3 bundle when the name ends so, else a VST 2.4 library. Throws HostError when it can't be used.
    static std::unique_ptr<PluginHost> load(const std::string& path, const Options& options);
    static std::unique_ptr<PluginHost> load(const std::string& path) { return load(path, Options()); }

    virtual ~PluginHost() = default;
    PluginHost(const PluginHost&) = delete;
    PluginHost& operator=(const PluginHost&) = delete;

    virtual std::string getName() = 0;
    virtual std::string describe() = 0; // in a few lines
    virtual int getLatency() = 0;
    int getBlockSize() const { return options.blockSize; }
    int getNumOutputs() const { return int(outputs.size()); }

    virtual int getNumParameters() = 0;
    virtual float getParameter(int32_t index) = 0;
    virtual void setParameter(int32_t index, float value) = 0;
    virtual std::string getParameterName(int32_t index) = 0;
    virtual std::string getParameterText(int32_t index) = 0; // of its present value
    virtual std::string getParameterUnit(int32_t index) = 0;
    virtual bool isAutomated(int32_t index) = 0;

    /// All that a project keeps of the plug-in.
    virtual std::string getState() = 0;
    virtual void setState(const std::string& state) = 0;
    /// A preset text (".v2o") or a program file with a chunk (".fxp").
    void loadPreset(const std::string& path);

    virtual void setTransport(const Transport& transport) = 0;

    /// Between start and stop the plug-in can render.
    virtual void start() = 0;
    virtual void stop() = 0;
    /// Renders up to a block with the given messages; the sound is in getOutput until the next call.
    virtual void render(int frames, std::span<const MidiMessage> messages = {}) = 0;
    const float* getOutput(int channel) const { return outputs[size_t(channel)].data(); }

    // The editor. The window is the host's.
    virtual std::optional<std::pair<int, int>> getEditorSize() = 0; // nothing without an editor
    virtual bool openEditor(uint32_t window) = 0;
    virtual void closeEditor() = 0;
    virtual void idleEditor() = 0;

    std::atomic<int> ioChanges{0}; // how often the plug-in announced a new latency or channel count

protected:
    explicit PluginHost(Options options) : options(std::move(options)) {}

    /// An open library. Throws HostError when it can't be loaded.
    struct Library {
        explicit Library(const std::string& path);
        ~Library();
        void* find(const char* name) const; // null when it has nothing of that name
        void* handle;
    };

    virtual int32_t getProductCode() = 0; // by which program files know it
    /// Throws HostError when the plug-in doesn't take it.
    virtual void setPreset(const std::string& text) = 0;

    const Options options;
    std::vector<std::vector<float>> inputs, outputs;
};
