// The voice circuit's parameters: tables, names, cells, and what a change of mode or voice count does.

#include "circuit/EngineServices.h"
#include "circuit/ParameterTable.h"
#include "engine/VoiceCircuit.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "model/NoteRates.h"
#include "parameters/SharedCell.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdio>
#include <span>

namespace {

// Describes the voice circuit's own parameters, which follow those of its base circuit, and turns
// changed values into a new set-up of the note scheduler. The enum gives an index relative to
// getNumCircuitParams(); that index selects the table row, the value names and the cell in values.
// Set-up calls such as disableArpeggiator cut the list at its end, so the remaining indices stay
// as they are. Later, parameterChanged leads to applySettings, which compares five settings with
// the last ones and, on a difference, calls applyMode, fades the sounding voices and restarts the
// notes.
enum OwnParam {
    k_Voices,
    k_Voicing,
    k_Mode,
    k_GlideMode,
    k_Glide,
    k_Glide2,
    k_GlideRange,
    k_BendUp,
    k_BendDown,
    k_Drift,
    k_TuningMode,
    k_TuningName,
    k_TuningTable,
    k_Transpose,
    k_FineTune,
    k_StackDetune1,
    // Leaves 16 to 21 for the detunes of voices 2 to 7, which have rows in the table but no names
    // here.
    k_StackDetune8 = 22,
    k_NotePriority,
    k_MultiCore,
    k_ContinuousEnv,
    k_RemoteNote,
    k_RemoteVelocity,
    k_KeysPressed,
    k_ArpSync,
    k_ArpOrder,
    k_ArpLoop,
    k_ArpOctave,
    k_ArpLoopLength,
    k_ArpGlide,
    k_ArpRunning,
    k_ArpSteps,
    // 16 steps of 6 parameters, stored step by step: 36 + 96 = 132.
    k_NumOwnParams = k_ArpSteps + 96
};
// A count as well as an index: parameters 0 to 28 remain, and everything from Arp Sync on is cut
// off.
constexpr int k_ParamsWithoutArp = k_ArpSync;
// Keeps 0 to 14, which ends with the fine tune; stack detunes, note priority and what follows are
// gone.
constexpr int k_ReducedParams = k_StackDetune1;

using namespace ParameterWords;
using P = AM_VoiceCircuitMin::AM_VoiceCircuitParams;
using Step = P::Step;

// One parameter as constant data. A row's position in its table must equal the parameter's index,
// because getParameterInfo and getParameterPointer look it up by index without comparing names.
struct Row {
    const char* shortName;
    const char* name;
    int kind;
    std::size_t offset; // of the value in the circuit's own ones, or in a step's
    float min, max, defaultValue;
    uint32_t flags = 0;
    uint32_t moreWithoutArp = 0; // a block routine that has no arpeggiator depends on more parameters
};

constexpr uint32_t HeardChoice = k_Choice | Notify;
constexpr uint32_t RoutineChoice = HeardChoice | RefreshProcess; // of the block routine

// clang-format off
constexpr Row table[k_ArpSteps] = {
    // short id, long name, kind, member, minimum, maximum, default, flags, more without arpeggiator
    {"Voices",  "Voices",          Integer,    offsetof(P, voices),           0,   2,   1, HeardChoice, RefreshProcess},
    {"Voicing", "Voice Stack",     Integer,    offsetof(P, voicing),          1,   8,   1, HeardChoice, RefreshProcess},
    {"Mode",    "Mode",            Integer,    offsetof(P, mode),             0,   4,   0, RoutineChoice},
    {"PortaM",  "GlideMode",       Integer,    offsetof(P, glideMode),        0,   1,   0, RoutineChoice},
    {"Porta",   "Glide",           Continuous, offsetof(P, glide),            0, 100,   0, k_Knob},
    {"Porta2",  "Glide2",          Continuous, offsetof(P, glide2),        -100, 100,   0, k_Knob},
    {"PRange",  "PortaRange",      Continuous, offsetof(P, glideRange),       0, 100, 100, k_Knob},
    {"PB",      "PitchBend Up",    Integer,    offsetof(P, bendUp),           0,  24,   2, 0, Automatable},
    {"PBD",     "PitchBend Down",  Integer,    offsetof(P, bendDown),         0,  24,   2, 0, Automatable},
    {"Drft",    "Drift",           Integer,    offsetof(P, drift),            0,   1,   1},
    {"MTunS",   "TuningMode",      Integer,    offsetof(P, tuningMode),       0,   1,   0},
    {"MTunN",   "Tuning",          Text,       offsetof(P, tuningName),       0,  64,   0, Bytes | Notify},
    {"MTunT",   "TuningTable",     Data,       offsetof(P, tuningTable),      0, 512,   1, Notify},
    {"Trsp",    "Transpose",       Integer,    offsetof(P, transpose),      -24,  24, -12, 0, Automatable},
    {"FTun",    "FineTuneCents",   Continuous, offsetof(P, fineTune),      -100, 100,   0, 0, Automatable},
    {"Vc1",     "Voice1",          Continuous, offsetof(P, stackDetune[0]), -24,  24,   0},
    {"Vc2",     "Voice2",          Continuous, offsetof(P, stackDetune[1]), -24,  24,   0},
    {"Vc3",     "Voice3",          Continuous, offsetof(P, stackDetune[2]), -24,  24,   0},
    {"Vc4",     "Voice4",          Continuous, offsetof(P, stackDetune[3]), -24,  24,   0},
    {"Vc5",     "Voice5",          Continuous, offsetof(P, stackDetune[4]), -24,  24,   0},
    {"Vc6",     "Voice6",          Continuous, offsetof(P, stackDetune[5]), -24,  24,   0},
    {"Vc7",     "Voice7",          Continuous, offsetof(P, stackDetune[6]), -24,  24,   0},
    {"Vc8",     "Voice8",          Continuous, offsetof(P, stackDetune[7]), -24,  24,   0},
    {"Prior",   "Note Priority",   Integer,    offsetof(P, notePriority),     0,   2,   0, 0, Notify | RefreshProcess},
    {"MuCore",  "MultiCore",       Integer,    offsetof(P, multiCore),        0,   1,   0, Instance | Notify},
    {"ContEn",  "ContinuousEnv",   Integer,    offsetof(P, continuousEnv),    0,   1,   0, Notify},
    {"RNote",   "RemoteNote",      Integer,    offsetof(P, remoteNote),       0, 127,   0},
    {"RVel",    "RemoteVel",       Integer,    offsetof(P, remoteVelocity),   0, 127,   0, Notify},
    {"KeyP",    "KeyPressed",      Data,       offsetof(P, keysPressed),      0,  16,   1, NotSaved},
    {"ArSc",    "Arp Sync",        Integer,    offsetof(P, arpSync),          0,  16,   4},
    {"ArOrd",   "Arp Order",       Integer,    offsetof(P, arpOrder),         0,   1,   0},
    {"ArLp",    "Arp Loop",        Integer,    offsetof(P, arpLoop),          0,   3,   0},
    {"ArOct",   "Arp Octave",      Integer,    offsetof(P, arpOctave),        0,   2,   1},
    {"ArLL",    "Arp Loop Length", Integer,    offsetof(P, arpLoopLength),    1,  16,  16},
    {"ArTr",    "Arp Glide",       Integer,    offsetof(P, arpGlide),         0,   1,   0},
    {"ArRun",   "Arp Running",     Meter,      offsetof(P, arpRunning),       0,  15,   0},
};

// The six parameters of one arpeggiator step, in the order in which they repeat. Column c of step
// s, both from 0, has the index k_ArpSteps + 6 * s + c. The cases k_ArpSteps + 1 and + 4 in
// getParameterValueNames rely on this order.
constexpr Row stepTable[6] = {
    {"Agte",  "Arp Gate",         Integer,    offsetof(Step, gate),         0,   5, 2},
    {"Atrp",  "Arp Transpose",    Integer,    offsetof(Step, transpose),  -12,  12, 0},
    {"Avoc",  "Arp Voices",       Integer,    offsetof(Step, voices),       0,   6, 1},
    {"Amul",  "Arp Duration",     Integer,    offsetof(Step, duration),     1,   4, 1},
    {"Amod",  "Arp Step Control", Integer,    offsetof(Step, control),      0,   3, 0},
    {"AMDpt", "Arp Step Mod",     Continuous, offsetof(Step, mod),       -100, 100, 0, FineDrag | Ramped | Automatable},
};
// clang-format on

const AM_ValueName voiceAmounts[] = {{"few"}, {"medium"}, {"many"}};
// Must stay parallel to the counts in applyMode; its last index is the maximum of 7 that
// getParameterInfo reports.
const AM_ValueName voiceCounts[] = {{"2"}, {"3"}, {"4"}, {"5"}, {"6"}, {"8"}, {"12"}, {"16"}};
const AM_ValueName modes[] = {{"poly"}, {"retrigger"}, {"legato"}, {"arpeggiator"}, {"duo"}};
// The fourth entry is duo here but arpeggiator in the full list. This works because applyMode
// gives Arpeggiator the same scheduler settings as Duo when noArpeggiator is set. With
// reducedModes the list stops after legato.
const AM_ValueName modesWithoutArp[] = {{"poly"}, {"mono"}, {"legato"}, {"duo"}};
// The renderer tests for 1, so rate must stay second.
const AM_ValueName glideModes[] = {{"time"}, {"rate"}};
// The order carries meaning: applyMode tests for 0 as last, and findMainVoice tests for 0 and 1.
const AM_ValueName priorities[] = {{"last"}, {"lowest"}, {"highest"}};
const AM_ValueName arpOrders[] = {{"by note"}, {"as played"}, {"F -->"}, {"B <--"}};
const AM_ValueName arpLoops[] = {{"F -->"}, {"B <--"}, {"FB <->"}, {"BF >-<"}};
const AM_ValueName stepControls[] = {{"next"}, {"same"}, {"first"}, {"last"}};
// Entry i names the transposition i - 12, from "-12" at 0 to "12" at 24, which matches the range
// of the Atrp row.
const std::array<AM_ValueName, 25> transposes = [] {
    std::array<AM_ValueName, 25> names;
    for (int i = 0; i < 25; i++)
        AM_STD::sprintv(names[i].text, "%d", i - 12);
    return names;
}();

// Leaves moreWithoutArp out, because a row doesn't know the circuit; getParameterInfo adds it.
AM_ParamInfo makeInfo(const Row& row) {
    return AM_ParamInfo(row.shortName, row.name, row.kind, row.min, row.max, row.defaultValue).withFlags(row.flags);
}

} // namespace

// Starts with the full set of parameters and nine outputs; the reducing calls below shrink it
// afterwards. The voice count is forced into 1 to k_MaxVoices before the workers get it, so the
// class must declare numVoices ahead of workers: C++ initializes members in the order of
// declaration.
AM_VoiceCircuitMin::AM_VoiceCircuitMin(AM_EngineServices* owner, const char* name, int voices, int reservedRecords,
                                       int channels, int channel)
    : AM_CircuitObject(owner, name, channels, channel), ownParamCount(k_NumOwnParams),
      numVoices(std::clamp(voices, 1, k_MaxVoices)), workers(*this, numVoices, channel + k_VoicesPerGroup * channels) {
    removeControllerPorts();
    voiceCopies = numVoices;
    // A value outside the ranges of these settings, so that the first applySettings finds a
    // difference and sets up the scheduler.
    lastSettings.fill(-1000);
    configure(AM_Type_Circuit | AM_Type_MidiReceiver | AM_Type_VoiceEventReceiver, numParameters + ownParamCount,
              channels, 9, 9);
}

AM_VoiceCircuitMin::~AM_VoiceCircuitMin() = default;

void AM_VoiceCircuitMin::addChild(AM_Tree* object) {
    // The cast is unchecked, so children have to be audio objects. Too many channels are reported,
    // but the object is added all the same.
    if (static_cast<AM_AudioObject*>(object)->getNumChannels() > numChannels)
        std::printf("CIRCUIT ERROR: AudioObject %s needs more Channels than available!\n", object->getName());
    AM_CircuitObject::addChild(object);
}

// Configures the circuit again with fewer own parameters and outputs. Both lists lose their tail,
// so earlier indices keep their meaning. The voice event receiver type that the constructor set is
// not passed again.
void AM_VoiceCircuitMin::reduceTo(int params, int outputs) {
    // Read before ownParamCount and the configured total change, so the new sum builds on the old
    // state.
    const int circuitParams = getNumCircuitParams();
    ownParamCount = params;
    configure(AM_Type_Circuit | AM_Type_MidiReceiver, circuitParams + params, numChannels, outputs, outputs);
}

void AM_VoiceCircuitMin::disableArpeggiator() {
    noArpeggiator = true;
    // Eight outputs drop the ninth, ArpModulator, along with the arpeggiator's parameters.
    reduceTo(k_ParamsWithoutArp, 8);
}

// Output 7 is then called Constant instead of StackVoice. With reduce, five outputs remain, up to
// KeyFollow2.
void AM_VoiceCircuitMin::setConstantOutput(bool reduce) {
    constantOutput = true;
    if (reduce)
        reduceTo(k_ReducedParams, 5);
}

void AM_VoiceCircuitMin::useReducedModes() {
    reducedModes = true;
    // Four outputs end with KeyFollow, so the second pitch has no row of its own and the renderer
    // writes it to scratch memory.
    reduceTo(k_ReducedParams, 4);
}

// Fills two parallel lists: the parameter's value becomes an index into both, one for the text and
// one for the mode that resolveMode returns. A further call appends to the lists instead of
// replacing them.
void AM_VoiceCircuitMin::setModeNames(std::span<const NamedMode> modes) {
    for (const NamedMode& each : modes) {
        modeNames.push_back(each.name);
        namedModes.push_back(each.mode);
    }
}

// Keeps the pointers and copies nothing, so both levels must outlive their use here. The renderer
// follows the outer pointer anew for each run of a voice, so the table behind it may be absent at
// first or be exchanged.
void AM_VoiceCircuitMin::setGlideTimeSpread(const float* const* spread, int count) {
    glideSpreadTable = spread;
    glideSpreadCount = count;
}

// Builds the description in the member answer and returns its address, so the next call for an own
// parameter overwrites it; copy what has to last. An index past the reduced count gives a null
// pointer.
AM_ParamInfo* AM_VoiceCircuitMin::getParameterInfo(int index) {
    const int own = index - getNumCircuitParams();
    if (own < 0)
        return AM_CircuitObject::getParameterInfo(index);
    if (own >= ownParamCount)
        return nullptr;
    if (own >= k_ArpSteps) {
        // Steps are numbered from 1 in names. Own index 43 gives (43 - 36) / 6 + 1 = 2 and column
        // 1, hence "Atrp2" and "Arp Transpose2".
        const int step = (own - k_ArpSteps) / 6 + 1;
        const Row& row = stepTable[(own - k_ArpSteps) % 6];
        answer = makeInfo(row);
        AM_STD::sprintv(answer.shortName, "%s%d", row.shortName, step);
        AM_STD::sprintv(answer.name, "%s%d", row.name, step);
    } else {
        answer = makeInfo(table[own]);
        if (noArpeggiator)
            answer.flags |= table[own].moreWithoutArp;
        if (own == k_Voices && voiceCountSelector) {
            // The row describes few, medium and many; with the selector the value is an index into
            // the eight voiceCounts, and the default 5 means 8 voices.
            answer.maxValue = 7;
            answer.defaultValue = 5;
        } else if (own == k_Mode) {
            const AM_ValueName* names;
            // The maximum follows from the list in use, so it can't point past the names: five
            // modes give 4, the reduced three give 2.
            answer.maxValue = getParameterValueNames(index, names) - 1.0f;
        } else if (own == k_ContinuousEnv && continuousEnvDefault) {
            answer.defaultValue = 1;
        }
    }
    // The caller's index, which includes the base circuit's parameters, not the own one.
    answer.ParamID = index;
    return &answer;
}

// Returns the number of names and points names at them. A parameter without a list gives 0 and a
// null pointer. Names set by setModeNames are handed out from the circuit's own storage, so that
// pointer holds only until the list grows or the circuit goes.
int AM_VoiceCircuitMin::getParameterValueNames(int index, const AM_ValueName*& names) {
    const int own = index - getNumCircuitParams();
    if (own < 0)
        return AM_CircuitObject::getParameterValueNames(index, names);
    std::span<const AM_ValueName> list;
    // Folds all steps onto the first one, so one case serves 16 parameters: own index 46 becomes
    // 36 + 10 % 6 = 40, the step control.
    switch (own < k_ArpSteps ? own : k_ArpSteps + (own - k_ArpSteps) % 6) {
    case k_Voices:
        // The arrays differ in length and so in type; turning one into a span gives both branches
        // a common type.
        list = voiceCountSelector ? std::span<const AM_ValueName>(voiceCounts) : voiceAmounts;
        break;
    case k_Mode:
        if (!modeNames.empty())
            list = modeNames;
        else if (reducedModes)
            list = std::span<const AM_ValueName>(modesWithoutArp).first(3);
        else
            list = noArpeggiator ? std::span<const AM_ValueName>(modesWithoutArp) : modes;
        break;
    case k_GlideMode:
        list = glideModes;
        break;
    case k_NotePriority:
        list = priorities;
        break;
    case k_ArpSync:
        list = std::span(k_NoteRateNames).first(k_NumShortNoteRates);
        break;
    case k_ArpOrder:
        list = arpOrders;
        break;
    case k_ArpLoop:
        list = arpLoops;
        break;
    case k_ArpSteps + 1:
        list = transposes;
        break;
    case k_ArpSteps + 4:
        list = stepControls;
        break;
    }
    names = list.data();
    return static_cast<int>(list.size());
}

// Returns the address of the value itself, untyped: the caller must read it according to the row's
// kind, as integer, float or block of data. Own index 43 leads to the member transpose in
// steps[1].
void* AM_VoiceCircuitMin::getParameterPointer(int index) {
    const int own = index - getNumCircuitParams();
    if (own < 0)
        return AM_CircuitObject::getParameterPointer(index);
    if (own >= ownParamCount)
        return nullptr;
    const bool isOfStep = own >= k_ArpSteps;
    char* const block =
        isOfStep ? reinterpret_cast<char*>(&values.steps[(own - k_ArpSteps) / 6]) : reinterpret_cast<char*>(&values);
    return block + (isOfStep ? stepTable[(own - k_ArpSteps) % 6] : table[own]).offset;
}

void AM_VoiceCircuitMin::getModulationOutputName(int output, AM_ModSourceRecord& record) {
    // The first eight are in the order of the Source enum in VoiceCircuit_render.cpp, which writes
    // the rows by these numbers; change both together.
    static constexpr struct {
        const char* name;
        uint32_t flags;
    } outputs[] = {{"Gate", AM_Source_Gate | AM_ParamFlag_SecondaryList},
                   {"Velocity", AM_Source_Velocity},
                   {"Pressure", AM_Source_Pressure},
                   {"KeyFollow", AM_Source_KeyFollow | AM_Source_Bipolar},
                   {"KeyFollow2", AM_Source_Bipolar},
                   {"Alternate", AM_Source_Bipolar},
                   {"Random", AM_Source_Other},
                   {"StackVoice", AM_Source_Bipolar},
                   {"ArpModulator", AM_Source_Other | AM_Source_Bipolar}};
    // Only the name changes; the flags stay those of StackVoice. Numbers outside 0 to 8 get the
    // circuit's name and the number.
    if (output == 7 && constantOutput)
        record.set("Constant", outputs[output].flags);
    else if (output >= 0 && output < 9)
        record.set(outputs[output].name, outputs[output].flags);
    else
        record.set(AM_STD::formatText("%s %d", name, output).c_str(), AM_Source_Other);
}

// Without named modes the value is the mode. With them it is an index, and one outside the list
// leaves the current mode in force.
int AM_VoiceCircuitMin::resolveMode() const {
    if (namedModes.empty())
        return values.mode;
    return values.mode >= 0 && values.mode < std::ssize(namedModes) ? namedModes[values.mode] : mode;
}

/// Gives the note scheduler its slots.
void AM_VoiceCircuitMin::applyMode() {
    mode = resolveMode();
    // The voicing is a divisor below, so zero must not get through.
    if (values.voicing < 1) // else left alone: other threads read it
        values.voicing = 1;
    const int allSlots = std::min(numVoices, note_scheduler::maxSlots);
    switch (mode) {
    case Poly:
    case Poly2: {
        static constexpr int counts[] = {2, 3, 4, 5, 6, 8, 12, 16};
        // With 16 voices, few, medium and many shift by 2, 1 and 0 and give 4, 8 and 16. The
        // clamps keep a stray value from reading past counts or shifting by a negative amount.
        const int wanted = voiceCountSelector ? counts[std::clamp(values.voices, 0, 7)]
                                              : numVoices >> (2 - std::clamp(values.voices, 0, 2));
        // A note takes a whole stack, so the slots are groups, rounded down. 16 voices in stacks
        // of 3 make 5 groups and leave one voice over; 4 voices wanted in stacks of 8 make 0,
        // which means mono mode with the limit raised to 1.
        const int groups = std::min(std::max(wanted, 2), numVoices) / values.voicing;
        noteScheduler.monoMode = groups <= 1;
        noteScheduler.voiceLimit = std::clamp(groups, 1, note_scheduler::maxSlots);
        break;
    }
    case Mono:
    case Legato:
        // With priority for the last key one slot is enough. For lowest or highest the scheduler
        // leaves mono mode and gets as many slots as there are voices, up to its own maximum.
        noteScheduler.monoMode = values.notePriority == 0;
        noteScheduler.voiceLimit = values.notePriority == 0 ? 1 : allSlots;
        break;
    case Arpeggiator:
    case Duo:
        // Without an arpeggiator this mode is set up exactly as Duo. Otherwise the scheduler gets
        // 16 slots, whatever the number of voices, and the arpeggiator's state starts afresh.
        noteScheduler.monoMode = noArpeggiator || mode == Duo;
        noteScheduler.voiceLimit = noteScheduler.monoMode ? allSlots : 16;
        if (!noteScheduler.monoMode)
            arp = {};
        break;
    }
    // Comes last, after monoMode and voiceLimit have their new values.
    noteScheduler.reset();
}

/// Not the keys of the on-screen keyboard: nobody would release them.
bool AM_VoiceCircuitMin::isRandomized(int index) {
    const int own = index - getNumCircuitParams();
    return own != k_RemoteNote && own != k_RemoteVelocity;
}

// Expects the new value to be in values already, since applySettings reads it there and not from
// the argument.
void AM_VoiceCircuitMin::parameterChanged(int index, float& value, float sampleRate) {
    const int own = index - getNumCircuitParams();
    if (own < 0) {
        AM_CircuitObject::parameterChanged(index, value, sampleRate);
        return;
    }
    // A change of the remote velocity plays the remote note, so the note number must be set first.
    // While values are being restored no note is sent.
    if (own == k_RemoteVelocity && !owner->isRestoringValues()) {
        owner->getMidiInput()->handleMidiEvent(AM_Midi_Note, 0, static_cast<float>(values.remoteNote), value, 0);
        return;
    }
    applySettings();
}

/// What decides about modes has changed: the notes end and others can begin.
void AM_VoiceCircuitMin::applySettings() {
    const std::array<int, 5> settings = {values.voices, values.voicing, values.mode, values.notePriority,
                                         values.continuousEnv};
    // Other parameters arrive here too, such as the glide knobs; without this test turning them
    // would cut off the notes.
    if (settings == lastSettings)
        return;
    lastSettings = settings;
    applyMode();

    for (int i = 0; i < numVoices; i++) {
        // Free voices have nothing to end, and voices that were stolen earlier keep the fade they
        // are in.
        if (voices[i].playing != AM_VoiceRecord::Sounding)
            continue;
        fadeOut(voices[i], 31);
        tellVoices(*owner->getProcessContext(), i, AM_VoiceEvent_Steal, 0, 0);
    }
    // After the fades, so that notes begin under the new mode.
    restartNotes();
    sendMessage(0, AM_Message_RefreshProcess, getObjectIndex(), getParameterBlock());
}

// Looks at the setting once, when called. A later change of multiCore doesn't reach this through
// applySettings, which doesn't compare it.
void AM_VoiceCircuitMin::startWorkers() {
    if (loadCell(values.multiCore))
        workers.start();
}

void AM_VoiceCircuitMin::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    AM_CircuitObject::receiveMessage(sender, message, value, data);
    constexpr int lastRevisionWithHalfCents = 2405;
    // Presets up to this revision hold half the number of cents, so 25 becomes 50. A revision of 0
    // or less is left alone.
    if (message == AM_Message_PresetRevision && value >= 1 && value <= lastRevisionWithHalfCents) {
        const int parameter = getNumCircuitParams() + k_FineTune;
        // A value that didn't come from the preset is in today's unit already and must not be
        // doubled. This question takes the engine-wide index, while getParameter and setParameter
        // take the circuit's.
        if (!owner->isFromPreset(getFirstParameterIndex() + parameter))
            return;
        const float cents = getParameter(parameter);
        setParameter(parameter, 2 * cents, true);
        AM_STD::debugLog("AM_VoiceCircuitMin::receiveMessage setting TuningCents to %f", cents);
    }
}
