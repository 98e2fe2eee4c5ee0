/*
 * Provides an engine with one small, predictable module for tests that render audio. A render()
 * call puts buffer pointers and a frame count into the context and runs process(), in which the
 * module scales the samples; MIDI events and bar numbers pile up in its vectors for the test to
 * read. Construction depends on its order: the channel count comes first, because init() creates
 * the module with it, and the events of reset() are dropped at the end.
 */
#pragma once

#include "engine/TickedEngine.h"

#include <algorithm>
#include <array>
#include <vector>

/// Turns every channel upside down and remembers the MIDI events it gets, and the bars.
class Inverter : public AM_AudioObject {
public:
    struct Event {
        int type;
        float field1;
        int64_t frame; // since the engine was built
    };

    Inverter(AM_EngineServices* owner, int channels) : AM_AudioObject(owner, "Inv: Inverter") {
        configure(AM_Type_MidiReceiver, 4, channels, 0, 0);
    }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int index) override {
        // The order must match the cells in getParameterPointer(). Neither method checks the
        // index, so only 0 to 3 are valid. The table is static and thus shared by the modules of
        // all engines.
        static AM_ParamInfo infos[] = {AM_ParamInfo("Amnt", "Amount", 1, 0, 2, 1).withFlags(0x7),
                                       AM_ParamInfo("Step", "Step", 0, -2, 2, 0).withFlags(0x84),
                                       AM_ParamInfo("Mtr", "Meter", 3, 0, 1, 0),
                                       AM_ParamInfo("Same", "Same", 1, 1, 1, 1)};
        return &infos[index];
    }
    void* getParameterPointer(int index) override {
        void* const cells[] = {&amount, &step, &meter, &same};
        return cells[index];
    }
    int getParameterValueNames(int index, const AM_ValueName*& names) override {
        static constexpr AM_ValueName steps[] = {{"a"}, {"b"}, {"c"}, {"d"}, {"e"}};
        names = steps;
        // Step runs from -2 to 2, which makes five values and five names.
        return index == 1 ? 5 : 0;
    }
    void process(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) override {
        if (context.newBar)
            bars.push_back(context.barNumber);
        for (int channel = 0; channel < numChannels; ++channel) {
            float* row = context.getBusRow(channel);
            // A chunk has 16 frames: firstChunk 2 and numChunks 3 cover the frames 32 to 79.
            for (int i = firstChunk * 16; i < (firstChunk + numChunks) * 16; ++i)
                row[i] *= -amount;
        }
    }
    void handleMidiEvent(int type, int, float field1, float, int timestamp) override {
        // A chunkClock of 10 and a timestamp of 5 give frame 165.
        events.push_back({type, field1, owner->getProcessContext()->chunkClock * 16 + timestamp});
    }

    float amount = 1, meter = 0, same = 1;
    int32_t step = 0;
    std::vector<Event> events;
    std::vector<int> bars;
};

/// An engine with that one module, and buffers for its blocks.
class TestEngine : public TickedEngine {
public:
    explicit TestEngine(int channels = 2, bool latencyBuffer = false) : TickedEngine(nullptr, channels, 0) {
        pluginDescription.channelsPerBus = channels;
        init();
        setAudioPreference(k_Pref_BaseLatencyBuffer, latencyBuffer);
        reset();
        module->events.clear(); // the pedal goes up
    }
    // The timer has to stop before module and rendered are gone, which is too early for the base
    // destructor to see to. That one calls stopTimer() again, so a second call must do no harm.
    ~TestEngine() override { stopTimer(); }
    void createModules() override { addToMainLoop(module = new Inverter(this, mainLoopChannels())); }

    /// Input and output are the first frames of these buffers.
    void render(int frames, float* const* inputs, float* const* outputs) {
        for (int i = 0; i < mainLoopChannels(); ++i) {
            context->inputs[i] = inputs ? inputs[i] : nullptr;
            context->outputs[i] = outputs[i];
        }
        context->numFrames = frames;
        process();
    }
    /// Silence in, the first two channels out.
    void render(int frames) {
        for (auto& channel : rendered)
            channel.resize(std::max<size_t>(frames, channel.size()));
        // The addresses are taken after resize(), which may move the samples. The buffers never
        // shrink, so older output can remain behind the frames of a shorter call.
        context->outputs[0] = rendered[0].data();
        context->outputs[1] = rendered[1].data();
        context->numFrames = frames;
        process();
    }
    int mainLoopChannels() const { return pluginDescription.channelsPerBus; }

    Inverter* module = nullptr;
    std::array<std::vector<float>, 2> rendered;
};
