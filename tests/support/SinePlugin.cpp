/// A plug-in whose every sample can be foretold: keys held down are sines, heard 32 frames late. The modulation wheel
/// lets them sway by up to 50 cents, five times a second, and pressure makes them up to twice as loud.
/// The host program's tests load it.
#include "platform/vst2/AudioEffectX.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <string>
#include <vector>
#include <xcb/xcb.h>

namespace {

/// A green area of 120 x 80 that wants to be 150 wide once it is shown.
class SineEditor final : public AEffEditor {
public:
    explicit SineEditor(AudioEffect* effect, std::function<void(int, int)> resizeHost)
        : AEffEditor(effect), resizeHost(std::move(resizeHost)) {}

    bool getRect(ERect** answer) override {
        *answer = &rect;
        return true;
    }
    bool open(void* parent) override {
        connection = xcb_connect(nullptr, nullptr);
        const xcb_window_t window = xcb_generate_id(connection);
        const uint32_t green = 0x00C000;
        // `parent` carries the id of an X window in a pointer. The window is 150 wide from the
        // start, while rect says 120 until idle has run.
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, uint32_t(uintptr_t(parent)), 0, 0, 150, 80, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL, &green);
        xcb_map_window(connection, window);
        xcb_flush(connection);
        return AEffEditor::open(parent), true;
    }
    void close() override {
        // This also removes the window, as the X server destroys what a client has created when
        // its connection ends.
        xcb_disconnect(connection);
        AEffEditor::close();
    }
    void idle() override {
        // The width is stored before the host is called, so the request is made only once, and a
        // host that calls getRect meanwhile already gets 150.
        if (rect.right != 150)
            resizeHost(rect.right = 150, 80);
    }

private:
    ERect rect{0, 0, 80, 120};
    std::function<void(int, int)> resizeHost;
    xcb_connection_t* connection = nullptr;
};

class SinePlugin final : public AudioEffectX {
public:
    static constexpr int latency = 32;

    explicit SinePlugin(audioMasterCallback host) : AudioEffectX(host, 1, 1) {
        setUniqueID(0x53696E65); // "Sine"
        setNumInputs(0);
        setNumOutputs(2);
        setInitialDelay(latency);
        canProcessReplacing(true);
        programsAreChunks(true);
        isSynth(true);
        setEditor(&editor);
    }

    int32_t processEvents(const VstEvents& events) override {
        // MIDI events are copied and wait in `pending` for the next processReplacing; other types
        // are passed over.
        for (int32_t i = 0; i < events.count; ++i)
            if (events.list()[i]->type == vst2::midiEventType)
                pending.push_back(*reinterpret_cast<const VstMidiEvent*>(events.list()[i]));
        return 1;
    }

    void processReplacing(float**, float** outputs, int32_t frames) override {
        for (int32_t frame = 0; frame < frames; ++frame) {
            // An event takes effect exactly at its frame, and those of one frame in order of
            // arrival. One whose deltaFrames lies outside this block is dropped by the clear at
            // the end.
            for (const VstMidiEvent& event : pending)
                if (event.deltaFrames == frame)
                    play(event.midi);
            float sum = 0;
            for (int key = 0; key < 128; ++key)
                if (held[key]) { // a cosine: its first sample is its loudest
                    const double seconds = age[key]++ / sampleRate;
                    // The sway shifts the time, and its slope changes the pitch: at full wheel the
                    // slope reaches 0.0293, and 2^(50/1200) is 1.0293, thus 50 cents. At age 0 it
                    // is 0, so the first sample stays the peak.
                    const double sway = wheel * 0.0293 / (2 * M_PI * 5) * std::sin(2 * M_PI * 5 * seconds);
                    sum += float(std::cos(2 * M_PI * 440 * std::exp2((key - 69) / 12.0) * (seconds + sway)));
                }
            // Reading before writing makes the ring a delay of its full length: what is written
            // now is read when position comes round again, 32 frames later. setInitialDelay
            // reports the same constant, so the two can't drift apart.
            outputs[0][frame] = outputs[1][frame] = delay[position];
            delay[position] = sum * volume * (1 + pressure);
            position = (position + 1) % latency;
        }
        pending.clear();
    }

    void setParameter(int32_t index, float value) override { volume = value; }
    float getParameter(int32_t index) override { return volume; }
    void getParameterName(int32_t index, char* text) override { std::strcpy(text, "Volume"); }
    void getParameterDisplay(int32_t index, char* text) override { std::snprintf(text, 24, "%.2f", volume); }
    bool getEffectName(char* text) override { return std::strcpy(text, "Sine"); }

    int32_t getChunk(void** data, bool isPreset) override {
        // Kept in a member because the caller reads the bytes after the return; they hold until
        // the next call. With the initial volume the text is "volume 0.100000", 15 bytes.
        chunk = "volume " + std::to_string(volume);
        *data = chunk.data();
        return int32_t(chunk.size());
    }
    int32_t setChunk(const void* data, int32_t size, bool isPreset) override {
        // sscanf needs a terminating zero, which the string adds to the sized data. The answer is
        // 1 if a number was read; a text that begins differently gives 0 and leaves the volume as
        // it was.
        return std::sscanf(std::string(static_cast<const char*>(data), size_t(size)).c_str(), "volume %f", &volume);
    }

private:
    void play(const uint8_t (&midi)[4]) {
        // The whole status byte is compared, so wheel and pressure count on the first channel
        // only, while notes are taken from all channels.
        if (midi[0] == 0xB0 && midi[1] == 1)
            wheel = midi[2] / 127.0f;
        if (midi[0] == 0xD0)
            pressure = midi[1] / 127.0f;
        const bool on = (midi[0] & 0xF0) == 0x90 && midi[2] > 0;
        // A note-on with velocity 0 releases the key like a note-off. Age restarts at 0, so a key
        // that is struck again begins at the cosine's peak.
        if (on || (midi[0] & 0xF0) <= 0x90) {
            held[midi[1]] = on;
            age[midi[1]] = 0;
        }
    }

    SineEditor editor{this, [this](int width, int height) { askHost(vst2::toHost::sizeWindow, width, height); }};
    std::vector<VstMidiEvent> pending;
    bool held[128] = {};
    int age[128] = {};
    float delay[latency] = {};
    int position = 0;
    float volume = 0.1f, wheel = 0, pressure = 0;
    std::string chunk;
};

} // namespace

extern "C" __attribute__((visibility("default"))) AEffect* VSTPluginMain(audioMasterCallback host) {
    // A host that answers 0 to the version request gets no plug-in.
    if (!host(nullptr, vst2::toHost::version, 0, 0, nullptr, 0))
        return nullptr;
    return (new SinePlugin(host))->getAeffect();
}
