/// What passes between a host and a VST 2.4 plug-in on x86-64: records, request numbers and flags.
/// Used by the plug-in side (AudioEffectX) and by the host program alike.
#pragma once

#include <cstddef>
#include <cstdint>

struct AEffect;

/// The host's one function: everything a plug-in wants of its host goes through it.
using audioMasterCallback = intptr_t (*)(AEffect* effect, int32_t request, int32_t index, intptr_t value, void* pointer,
                                         float number);

/// The plug-in as the host sees it.
struct AEffect {
    int32_t magic; // vst2::effectMagic
    intptr_t (*dispatcher)(AEffect* effect, int32_t request, int32_t index, intptr_t value, void* pointer,
                           float number);
    void (*process)(AEffect* effect, float** inputs, float** outputs, int32_t frames); // adds to the outputs
    void (*setParameter)(AEffect* effect, int32_t index, float value);
    float (*getParameter)(AEffect* effect, int32_t index);
    int32_t numPrograms;
    int32_t numParams;
    int32_t numInputs;
    int32_t numOutputs;
    int32_t flags; // vst2::EffectFlag
    intptr_t reserved[2];
    int32_t initialDelay; // frames
    int32_t realTimeQuality;
    int32_t offlineQuality;
    float ioRatio;
    void* object; // the plug-in's own object
    void* user;   // for the host
    int32_t uniqueID;
    int32_t version;
    void (*processReplacing)(AEffect* effect, float** inputs, float** outputs, int32_t frames);
    void (*processDoubleReplacing)(AEffect* effect, double** inputs, double** outputs, int32_t frames);
    char future[56];
};

struct VstTimeInfo {
    double samplePosition;
    double sampleRate;
    double nanoSeconds;
    double ppqPosition; // quarter notes
    double tempo;
    double barStartPosition; // quarter notes
    double cycleStart;
    double cycleEnd;
    int32_t timeSignatureNumerator;
    int32_t timeSignatureDenominator;
    int32_t smpteOffset;
    int32_t smpteRate;
    int32_t samplesToNextClock;
    int32_t flags; // vst2::TimeFlag
};

struct VstEvent {
    int32_t type; // vst2::midiEventType or another
    int32_t byteSize;
    int32_t deltaFrames; // from the start of the next block
    int32_t flags;
    char data[16];
};

struct VstMidiEvent {
    int32_t type;
    int32_t byteSize;
    int32_t deltaFrames;
    int32_t flags;
    int32_t noteLength;
    int32_t noteOffset;
    uint8_t midi[4];
    char spare[4];
};

/// A list of events: `count` pointers follow the record directly.
struct VstEvents {
    int32_t count;
    intptr_t reserved;

    VstEvent** list() { return reinterpret_cast<VstEvent**>(this + 1); }
    VstEvent* const* list() const { return reinterpret_cast<VstEvent* const*>(this + 1); }
};

struct VstPinProperties {
    char label[64];
    int32_t flags; // vst2::PinFlag
    int32_t arrangementType;
    char shortLabel[8];
    char future[48];
};

struct VstSpeaker {
    char data[112];
};

/// More than eight channels need a longer record, which its owner allocates.
struct VstSpeakerArrangement {
    int32_t type;
    int32_t numChannels;
    VstSpeaker speakers[8];
};

struct alignas(8) ERect {
    int16_t top, left, bottom, right;
};

struct VstKeyCode {
    int32_t character;
    uint8_t virtualKey; // 0: none
    uint8_t modifiers;
};

namespace vst2 {

/// VstKeyCode::virtualKey, as far as anybody here looks at it.
enum VirtualKey : uint8_t {
    keyBack = 1,
    keyTab = 2,
    keyReturn = 4,
    keyEscape = 6,
    keySpace = 7,
    keyEnd = 9,
    keyHome = 10,
    keyLeft = 11,
    keyUp = 12,
    keyRight = 13,
    keyDown = 14,
    keyPageUp = 15,
    keyPageDown = 16,
    keyEnter = 19,
    keyInsert = 21,
    keyDelete = 22,
    keyF1 = 40,
};

constexpr int32_t effectMagic = 0x56737450; // "VstP"
constexpr int32_t interfaceVersion = 2400;
constexpr int32_t midiEventType = 1;
constexpr int32_t maxNameLength = 23; // what every host has room for, without the closing NUL

enum EffectFlag : int32_t {
    hasEditor = 1,
    canReplacing = 0x10,
    programChunks = 0x20,
    isSynth = 0x100,
    noSoundInStop = 0x200,
};

enum PinFlag : int32_t { pinActive = 1, pinStereo = 2 };

enum TimeFlag : int32_t {
    playing = 0x2,
    quartersValid = 0x200,
    musicalTime = 0x2E00, // what a plug-in asks for: position in quarters, tempo, bar start, time signature
};

enum Category : int32_t { categoryEffect = 1, categorySynth = 2 };

/// Requests of the host to the plug-in. Behind each: what index (i), value (v), pointer (p) and number (n) carry.
namespace toPlugin {
enum Request : int32_t {
    open = 0,
    close = 1,      // destroys the plug-in
    setProgram = 2, // v: program
    getProgram = 3,
    setProgramName = 4,      // p: text
    getProgramName = 5,      // p: text out
    getParameterLabel = 6,   // i: parameter, p: text out
    getParameterDisplay = 7, // i: parameter, p: text out
    getParameterName = 8,    // i: parameter, p: text out
    setSampleRate = 10,      // n: frames a second
    setBlockSize = 11,       // v: most frames of a block
    mainsChanged = 12,       // v: 1 resume, 0 suspend
    editorGetRect = 13,      // p: ERect* out
    editorOpen = 14,         // p: parent window
    editorClose = 15,
    editorIdle = 19,
    identify = 22,
    getChunk = 23,              // i: 1 program, 0 bank; p: data pointer out; answers the size
    setChunk = 24,              // i: 1 program, 0 bank; v: size; p: data
    processEvents = 25,         // p: VstEvents
    canBeAutomated = 26,        // i: parameter
    getProgramNameIndexed = 29, // i: program, v: category, p: text out
    getInputProperties = 33,    // i: pin, p: VstPinProperties out
    getOutputProperties = 34,   // i: pin, p: VstPinProperties out
    getPlugCategory = 35,
    setSpeakerArrangement = 42, // v: inputs, p: outputs (VstSpeakerArrangement)
    setBypass = 44,             // v: 1 on
    getEffectName = 45,         // p: text out
    getVendorString = 47,       // p: text out
    getProductString = 48,      // p: text out
    getVendorVersion = 49,
    vendorSpecific = 50,
    canDo = 51, // p: text; answers 1 yes, -1 no, 0 don't know
    getTailSize = 52,
    getVstVersion = 58,
    editorKeyDown = 59, // i: character, v: virtual key, n: modifiers
    editorKeyUp = 60,
    editorSetKnobMode = 61, // v: mode
    getMidiProgramName = 62,
    getCurrentMidiProgram = 63,
    getMidiProgramCategory = 64,
    hasMidiProgramsChanged = 65,
    getMidiKeyName = 66,
    getSpeakerArrangement = 69, // v: inputs, p: outputs (VstSpeakerArrangement* out)
    startProcess = 71,
    stopProcess = 72,
};
}

/// Requests of the plug-in to its host.
namespace toHost {
enum Request : int32_t {
    parameterAutomated = 0, // i: parameter, n: its value: the user has moved it
    version = 1,
    wantMidi = 6,
    getTime = 7,     // v: wanted parts; answers VstTimeInfo* or 0
    ioChanged = 13,  // latency or channel counts have changed
    sizeWindow = 15, // i: width, v: height of the editor; answers 1 when its window has that size
    getSampleRate = 16,
    getBlockSize = 17,
    getProcessLevel = 23,  // vst2::ProcessLevel
    getProductString = 33, // p: text out
    vendorSpecific = 35,
    canDo = 37,         // p: text; answers 1 for yes
    updateDisplay = 42, // names or programs have changed
    beginEdit = 43,     // i: parameter
    endEdit = 44,       // i: parameter
};
}

/// How the host runs the plug-in; 1 to 3 are kinds of real time.
enum ProcessLevel : int32_t { levelUnknown = 0, levelRealtime = 2, levelOffline = 4 };

/// The arrangement type that hosts know for a number of channels; 0 for none.
constexpr int32_t arrangementType(int32_t numChannels) {
    constexpr int8_t types[] = {0, 0, 1, 7, 11, 14, 15, 21, 23, 27, 27, 27, 28, 28, 28, 28, 28, 28, 28};
    return numChannels >= 0 && numChannels < int32_t(sizeof types) ? types[numChannels] : 0;
}

} // namespace vst2

#define VST2_AT(record, member, offset) static_assert(offsetof(record, member) == offset)
static_assert(sizeof(AEffect) == 192);
VST2_AT(AEffect, dispatcher, 8);
VST2_AT(AEffect, process, 16);
VST2_AT(AEffect, setParameter, 24);
VST2_AT(AEffect, getParameter, 32);
VST2_AT(AEffect, numPrograms, 40);
VST2_AT(AEffect, numParams, 44);
VST2_AT(AEffect, numInputs, 48);
VST2_AT(AEffect, numOutputs, 52);
VST2_AT(AEffect, flags, 56);
VST2_AT(AEffect, reserved, 64);
VST2_AT(AEffect, initialDelay, 80);
VST2_AT(AEffect, realTimeQuality, 84);
VST2_AT(AEffect, offlineQuality, 88);
VST2_AT(AEffect, ioRatio, 92);
VST2_AT(AEffect, object, 96);
VST2_AT(AEffect, user, 104);
VST2_AT(AEffect, uniqueID, 112);
VST2_AT(AEffect, version, 116);
VST2_AT(AEffect, processReplacing, 120);
VST2_AT(AEffect, processDoubleReplacing, 128);
VST2_AT(AEffect, future, 136);
static_assert(sizeof(VstTimeInfo) == 88);
VST2_AT(VstTimeInfo, ppqPosition, 24);
VST2_AT(VstTimeInfo, timeSignatureNumerator, 64);
VST2_AT(VstTimeInfo, flags, 84);
static_assert(sizeof(VstEvent) == 32);
static_assert(sizeof(VstMidiEvent) == 32);
VST2_AT(VstMidiEvent, midi, 24);
static_assert(sizeof(VstEvents) == 16);
static_assert(sizeof(VstPinProperties) == 128);
VST2_AT(VstPinProperties, shortLabel, 72);
static_assert(sizeof(VstSpeakerArrangement) == 904);
VST2_AT(VstSpeakerArrangement, speakers, 8);
static_assert(sizeof(ERect) == 8);
#undef VST2_AT
