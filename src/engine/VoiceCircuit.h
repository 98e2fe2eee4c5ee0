#pragma once

#include "circuit/Circuit.h"
#include "engine/NoteScheduler.h"
#include "engine/VoiceWorkers.h"

#include <array>
#include <climits>
#include <span>
#include <vector>

/// One voice: what it plays, what it is about to play, and where its glides and fades stand.
struct AM_VoiceRecord {
    enum Playing : int32_t { Free, Sounding, Stolen };
    static constexpr int k_NoEvent = INT_MAX;
    static constexpr int k_NoFade = 1024; // fade counter of a voice that neither releases nor fades out

    int32_t playing = Free;
    int32_t chunksTillNextEvent = k_NoEvent; // from the start of the next call
    bool retriggerAsNew = false;             // the modules were reset: the next start is a new note
    bool gate = false;
    int32_t chunksSinceGateOff = 0;
    int32_t noteIndex = 0; // transposed
    int32_t struckKey = 0;
    float pitch = 69, pitch2 = 69; // semitones, 12 above the key
    float velocity = 0;
    int32_t fadeCounter = 0; // chunks left
    float alternate = 0;
    float random = 0;
    float stackSpread = 0;
    float glideProgress = 0, glideProgress2 = 0; // 1 when the pitch is reached
    float glideStart = 0, glideStart2 = 0;
    float gateLevel = 0;
    float fadeRate = 0; // of the gate level, per 4 frames
    float keyPressure = 0;
    int32_t nextNoteKey1 = 0; // of the pending event
    int32_t nextVelocity = 0; // of the pending event, 0 to release; stays while the key is down
    bool endsSoon = false;    // the key went up while its note waited for the voice
    int32_t stackIndex = 0;
    float modValues[k_MaxVoiceModBuffers] = {}; // of every modulation buffer after the last render
};

/// A circuit whose modules run once per sounding voice. It turns notes into voices: starts, steals and releases
/// them, glides, arpeggiates, and writes the modulation sources that belong to a note.
class AM_VoiceCircuitMin final : public AM_CircuitObject {
public:
    /// Parameter values.
    struct AM_VoiceCircuitParams {
        int32_t voices, voicing, mode, glideMode;
        float glide, glide2, glideRange;
        int32_t bendUp, bendDown, drift, tuningMode;
        char tuningName[64];
        float tuningTable[128]; // pitch per key
        int32_t transpose;
        float fineTune;
        float stackDetune[8];
        int32_t notePriority, multiCore, continuousEnv, remoteNote, remoteVelocity;
        uint8_t keysPressed[16]; // key k is bit k mod 8 of byte k / 8
        int32_t arpSync, arpOrder, arpLoop, arpOctave, arpLoopLength, arpGlide;
        float arpRunning; // meter: the current step
        struct Step {
            int32_t gate, transpose, voices, duration, control;
            float mod;
        } steps[16];
    };
    enum Mode { Poly, Mono, Legato, Arpeggiator, Duo, Unison, Poly2 };
    /// A mode as the instrument calls it.
    struct NamedMode {
        AM_ValueName name;
        Mode mode;
    };

    AM_VoiceCircuitMin(AM_EngineServices* owner, const char* name, int voices, int reservedRecords, int channels,
                       int channel);
    ~AM_VoiceCircuitMin() override;

    // Set-up, right after construction
    void addChild(AM_Tree* object) override;
    void disableArpeggiator();
    void setConstantOutput(bool reduce);
    void useReducedModes();
    void setContinuousEnvDefault() { continuousEnvDefault = true; }
    void setVoiceCountSelector(bool on) { voiceCountSelector = on; }
    void setModeNames(std::span<const NamedMode> modes); // the ones there are, in the order of the parameter
    void setGlideTimeSpread(const float* const* table, int count);

    // Engine object
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    AM_ParamInfo* getParameterInfo(int index) override;
    int getParameterValueNames(int index, const AM_ValueName*& names) override;
    void* getParameterPointer(int index) override;
    void parameterChanged(int index, float& value, float sampleRate) override;
    bool isRandomized(int index) override;
    void triggerVoice(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) override;
    AM_ProcessFunction getProcessFunction() override;
    void getModulationOutputName(int output, AM_ModSourceRecord& record) override;
    void prepare() override;
    void reset(AM_ProcessContext& context) override;
    void handleMidiEvent(int type, int id, float field1, float field2, int timestamp) override;

    bool isMonoMode() const { return mode >= Mono && mode <= Duo; }
    bool isPolyMode() const { return !isMonoMode(); }
    const uint32_t* getHeldVoiceMask() const { return &heldVoiceMask; }
    const AM_VoiceRecord& getVoice(int voice) const { return voices[voice]; }
    int getNumVoices() const { return numVoices; }
    /// Once "MultiCore" is on. Not for the audio thread: it takes a while.
    void startWorkers();
    /// How much work a worker thread must get to be woken; tests set 0.
    void setWorthWaking(int nanoseconds) { worthWaking = nanoseconds; }

private:
    friend class VoiceWorkers;
    static constexpr int k_NoKey = 150;

    struct HeldNote {
        int key, velocity, slot;
    };
    struct ArpState {
        double phase = 0; // within the current step; held chords stay on the beat for hours
        int cycle = 0;    // how often the loop has wrapped
        int noteCount = 0;
        int position = -1; // in the loop; each step advances it first
        int step = 0;
        int stepNotes = 0; // started in the current step
        HeldNote notes[16];
    };
    /// One call of a block routine.
    struct Call {
        int first, count; // chunks of the current sub-block
        AM_ModuleEntry& entry;
        AM_ProcessContext& context;
        int stack = 1;
        int mainVoice = 0;        // as the call found it
        float glideReference = 0; // the pitch that the main voice has reached
        // Poly, mono and legato
        int candidate = 0; // the next main voice
        bool multiCore = false;
        bool releasesHangingNotes = false; // those of keys that nobody holds any more
        bool suppressStart = false;        // legato: the envelopes go on
        bool glideAllowed = false;
        bool releasedInCall = false;
        // By held keys
        int lowKey = 0, highKey = 0;
        bool keyIsHeld = false;
        bool retrigger = false;
        // Arpeggiator
        int endedGate = 0; // gate length of the step that sounded when the call began
    };
    /// Takes a voice's event at a chunk of the call and answers when its next one comes.
    using EventHandler = int (AM_VoiceCircuitMin::*)(Call& call, int voice, int chunk);

    // VoiceCircuit_params.cpp
    int getNumCircuitParams() const { return numParameters - ownParamCount; }
    void reduceTo(int params, int outputs);
    int resolveMode() const;
    void applyMode();
    void applySettings();

    // VoiceCircuit.cpp
    void restartNotes();
    void writeKeysPressed();
    void checkNotesEnd();
    void tellVoices(AM_ProcessContext& context, int voice, int type, float velocity, float pitch);
    void fadeOut(AM_VoiceRecord& voice, int chunks);
    void release(Call& call, int voice, float velocity, float pitch);
    void startVoice(AM_VoiceRecord& voice, int key, float pitch, float pitch2, float velocity);
    void startGlide(AM_VoiceRecord& voice, bool glides, float reference);
    bool continuesEnvelopes(const AM_VoiceRecord& voice) const;
    float getPitch(int& key, int transpose) const;
    float getDrift(int voice) const;
    void releaseHangingNotes(Call& call, int voice);
    void checkHangingNotes();
    template <void (AM_VoiceCircuitMin::*routine)(Call&)>
    static void processCall(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context);
    void walkVoices(Call& call, EventHandler handler);
    void render(Call& call, int voice, int from, int count);
    void flushRenders(Call& call);
    void lowerFadeCounters(int chunks);

    // VoiceCircuit_poly.cpp
    void processPoly(Call& call);
    void mapNoteToVoice(Call& call);
    int findNearGroup(Call& call, int key, int fallback) const;
    int handlePolyEvent(Call& call, int voice, int chunk);
    int findMainVoice(int candidate) const;

    // VoiceCircuit_mono.cpp
    void processMono(Call& call);
    void noteBookkeeping(Call& call);
    int handleMonoEvent(Call& call, int voice, int chunk);

    // VoiceCircuit_arp.cpp
    void processArpeggiator(Call& call);
    void takeArpNotes(Call& call, double& phase, float& gateEnd, bool& restart);
    int findArpNote(int length);
    void startArpStep(Call& call, bool restart);
    int handleArpEvent(Call& call, int voice, int chunk);

    // VoiceCircuit_render.cpp; on the audio thread or a worker
    void renderVoices(const VoiceGroup& group, const AM_ModuleEntry& entry, AM_ProcessContext& context);
    void startRender(const VoiceGroup& group, int voice, AM_ProcessContext& context);
    void setRouteSources(const AM_VoiceRecord& voice, int lastValue, AM_ProcessContext& context) const;
    void writeSources(int firstChunk, int numChunks, int voice, AM_ProcessContext& context);

    int ownParamCount;
    int numVoices;
    bool noArpeggiator = false;
    bool constantOutput = false;
    bool reducedModes = false;
    bool continuousEnvDefault = false;
    bool voiceCountSelector = false;
    std::vector<AM_ValueName> modeNames; // none: the circuit's own
    std::vector<Mode> namedModes;        // what each of them means
    const float* const* glideSpreadTable = nullptr;
    int glideSpreadCount = 0;
    AM_ParamInfo answer; // of getParameterInfo, until the next call

    AM_VoiceCircuitParams values = {};
    int mode = Poly;
    std::array<int, 5> lastSettings; // what the mode was last derived from
    note_scheduler noteScheduler;
    std::array<AM_VoiceRecord, k_MaxVoices> voices;
    ArpState arp;
    float keyPressure[128] = {};
    int playedLowKey = k_NoKey, playedHighKey = 0; // of the routine that goes by held keys
    float alternate = 1;
    bool voicesActive = false; // between AM_Message_NotesStart and AM_Message_NotesEnd
    bool noteHasSounded = false;
    uint8_t keyDown[128] = {};
    uint32_t heldVoiceMask = 0;
    int childStrideWords = 0;
    int callFirst = 0; // first chunk of the current call

    int worthWaking = 50000; // ns
    VoiceWorkers workers;
};
