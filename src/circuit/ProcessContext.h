#pragma once

#include <cstdint>
#include <span>

class AM_AudioObject;
class AM_MidiEventChain;
struct AM_ModuleEntry;
struct AM_ProcessContext;

// The engine renders sub-blocks of up to 4 chunks of 16 frames; modulation has one value per 4 frames.
constexpr int k_FramesPerChunk = 16;
constexpr int k_FramesPerSubBlock = 64;
constexpr int k_ValuesPerChunk = 4;
constexpr int k_ValuesPerSubBlock = 16;
constexpr int k_MaxHostChannels = 16;
constexpr int k_MaxVoices = 16;
constexpr int k_VoicesPerGroup = 4;      // rendered side by side
constexpr int k_MaxVoiceModBuffers = 32; // a voice keeps the last value of that many

/// A module's routine: renders the chunks [firstChunk, firstChunk + numChunks) of the current sub-block.
using AM_ProcessFunction = void (*)(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);

/// What a circuit knows of one instance of a module while it runs.
struct AM_ModuleEntry {
    enum Flag : int32_t {
        Enabled = 0x1,
        Built = 0x2,
        EndOfVoice = 0x20, // the voice has become silent; handed from module to module
        FadeShift = 16,    // the bypass fade counter, 0 to 511 chunks
        FadeMask = 0xFFF << FadeShift,
    };
    static constexpr int fadeChunks = 511; // of switching the module on or off

    void* state;          // of the voice being rendered
    void* parameterBlock; // shared by all voices
    AM_AudioObject* module;
    AM_ProcessFunction process;
    uint8_t inputChannel;
    uint8_t outputChannel;
    uint8_t runFlag;
    uint8_t voiceIndex;
    int32_t voiceStateOffset; // 32-bit words from the state of voice 0 to this voice's
    int32_t flags;

    template <class State> State& getState() const { return *static_cast<State*>(state); }
    template <class Parameters> Parameters& getParameters() const { return *static_cast<Parameters*>(parameterBlock); }
    int getFadeCounter() const { return (flags & FadeMask) >> FadeShift; }
    /// How much of the module is heard once it has run for some more chunks.
    float getShareAfter(int chunks) const {
        const int left = getFadeCounter() - chunks;
        const float faded = left > 0 ? static_cast<float>(left) / fadeChunks : 0;
        return flags & Enabled ? 1 - faded : faded;
    }
    void setFadeCounter(int chunks) { flags = (flags & ~FadeMask) | (chunks << FadeShift); }
};

/// One of several voices that are rendered side by side. Each has modulation and bus rows of its own.
struct AM_VoiceRun {
    AM_ModuleEntry entry{};
    AM_ProcessContext* context = nullptr;
};

/// A module's routine for up to k_VoicesPerGroup voices at once.
using AM_GroupFunction = void (*)(int firstChunk, int numChunks, std::span<AM_VoiceRun> voices);

/// A modulation route: moves a parameter's value while the modules of its circuit run.
struct AM_ModRoute {
    int32_t source; // modulation buffer
    int32_t target; // parameter index, -1 for none
    float depth;
    int32_t viaSource; // modulation buffer that scales the route, 0 for none
    float viaDepth;    // percent
    float* targetValue;
    float saved; // the cell's value before the route was applied
    float applied;
    int32_t appliedFlag;
    float scale;
    float minimum;
    float maximum;
};

/// Everything a module's routine can see of the engine. One per engine; a voice worker renders with a
/// copy of its own, so it stays plain.
struct alignas(16) AM_ProcessContext {
    // Time. The wrappers write the five rates together, and transport before each block.
    float sampleRateFloat;
    float secondsPerFrameFloat;
    double sampleRate;
    double secondsPerFrame;
    int64_t sampleRateInteger;
    double tempo;        // beats per minute
    double songPosition; // quarter notes; advanced per sub-block
    double lastQuarter;  // the host's position at the last block
    int32_t hostPlays;   // what it said then
    int32_t transportRunning;
    float barLength;    // quarter notes
    double barStart;    // quarter notes
    int32_t newBar;     // 1 when a bar starts within the current sub-block
    int32_t barNumber;  // of that bar, from 0
    int64_t chunkClock; // chunks rendered since the engine was built
    int32_t chunksLeft; // chunks of this host block behind the current sub-block

    // Swing.
    int32_t swingBase; // index into the steps from 1/64 to 8/1
    float swingAmount; // percent
    int32_t swingSync; // non-zero: the grid starts at swingOrigin
    double swungTempo;
    double swungPosition;
    float offBeat; // 1 in the second half of a swing pair
    double swingOrigin;
    double swingPhase;
    double swingShapedPhase;

    int32_t patchVersion;
    float* parameterValues; // the parameter manager's stored values

    // The host's block; absent channels are null.
    int32_t numFrames;
    float* outputs[k_MaxHostChannels];
    float* inputs[k_MaxHostChannels];
    float* sideInputs[k_MaxHostChannels];

    // Rows of 64 frames.
    float* mainBus;          // what modules read and write
    float* secondBus;        // scratch rows for cross-fades
    float* channelPositions; // 16 stereo positions, one per bus row

    // Modulation: buffer and output indexes are the same and start at 1.
    float* modulationBuffers; // rows of 16 values
    float currentValues[64];  // last value of each buffer in the current sub-block
    int32_t* sourceActivity;  // per buffer: 1 while its source sounds; at least k_MaxVoiceModBuffers long
    int32_t modulationBufferCount;
    int32_t modulationOutputCount;
    int32_t* modSourceOffsets; // per output: value counts of the outputs before it
    int32_t* modSourceCounts;
    uint32_t modUsage[2];       // sources in use, see ModUsage.h
    uint32_t bipolarSources[2]; // outputs 0 to 22, and those from 23 on
    int32_t selectableSourceCount;
    int32_t* selectableSources; // value of a selector parameter -> modulation output

    AM_AudioObject** objectTable;
    int32_t objectCount;
    AM_MidiEventChain* firstMidiReceiver;
    AM_AudioObject* firstVoiceEventReceiver;
    int32_t mainLoopChannelCount;

    int32_t denormalMode; // above 1: wrappers flush denormals to zero while rendering
    int32_t currentVoice; // the voice circuit's main voice
    int32_t currentNote;  // of the voice being rendered
    int32_t currentVelocity;
    int32_t controllerSmoothing; // 0 off, 1 light, 2 smooth

    // Modulation routes; routeCapacity 0 switches them off.
    int32_t routeCapacity;
    int32_t circuitCount;
    AM_ModRoute* routes;
    int32_t* circuitObjects; // object index by circuit index
    int32_t* applyCounts;    // per circuit
    int32_t* applyLists;     // per circuit a row of routeCapacity route indexes
    int32_t* restoreCounts;
    int32_t* restoreLists;

    int32_t channelLayout;   // "ChLay"
    int32_t surroundOptions; // "SurrO"

    float* getBusRow(int channel) { return mainBus + channel * k_FramesPerSubBlock; }
    float* getScratchRow(int channel) { return secondBus + channel * k_FramesPerSubBlock; }
    float* getModulationRow(int buffer) { return modulationBuffers + buffer * k_ValuesPerSubBlock; }
};
