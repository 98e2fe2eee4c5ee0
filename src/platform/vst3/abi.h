/// What passes between a host and a VST 3 plug-in on x86-64: interfaces with their identifiers, records and numbers.
/// Used by the plug-in side and by the host program alike.
///
/// An interface is a table of methods in the order of their declaration, after those of the interface it extends. It
/// has neither data nor a destructor: both would change what the other side sees.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>

namespace vst3 {

// Success is exactly ok. A refusal such as isFalse is positive, so a test for negative values
// catches only noInterface, and a plain truth test takes ok for failure.
enum Result : int32_t {
    noInterface = -1,
    ok = 0, // also "true"
    isFalse = 1,
    invalidArgument = 2,
    notImplemented = 3,
    internalError = 4,
    notInitialised = 5,
    outOfMemory = 6,
};

/// Names an interface or a class: four words, the highest byte of each first.
struct Id {
    uint8_t bytes[16] = {};

    Id() = default;
    // Writes the bytes by shifts, so the layout doesn't depend on the machine's byte order. For a
    // last word of 0x00000046, byte 15 takes a shift of 24 - 8 * 3 = 0 and holds 0x46; copying the
    // words on x86-64 would put it at byte 12.
    constexpr Id(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
        const uint32_t words[] = {a, b, c, d};
        for (int i = 0; i < 16; ++i)
            bytes[i] = uint8_t(words[i / 4] >> (24 - 8 * (i % 4)));
    }
    bool operator==(const Id& other) const {
        return std::equal(std::begin(bytes), std::end(bytes), std::begin(other.bytes));
    }
};

using Text = char16_t[128];

// Records

enum MediaType : int32_t { mediaAudio = 0, mediaEvent = 1 };
enum Direction : int32_t { input = 0, output = 1 };
enum BusType : int32_t { mainBus = 0, sideBus = 1 };
enum BusFlag : uint32_t { activeByDefault = 1 };

struct BusInfo {
    int32_t media; // MediaType
    int32_t direction;
    int32_t channels;
    Text name;
    int32_t type; // BusType
    uint32_t flags;
};

struct RoutingInfo {
    int32_t media, bus, channel;
};

using SpeakerArrangement = uint64_t; // a bit for each speaker
// Bits 0 and 1, so two speakers; the number of bits set is the number of channels.
constexpr SpeakerArrangement stereo = 3;

enum ProcessMode : int32_t { realTime = 0, prefetch = 1, offline = 2 };
enum SampleSize : int32_t { sample32 = 0, sample64 = 1 };

struct ProcessSetup {
    int32_t mode; // ProcessMode
    int32_t sampleSize;
    int32_t longestBlock;
    // Needs an offset that divides by 8, so four bytes of padding follow the three integers and it
    // starts at 16 instead of 12.
    double sampleRate;
};

/// A bus's part in a block.
struct BusBuffers {
    int32_t channels;
    uint64_t silenceFlags; // a bit for each channel that holds only zeros
    float** buffers;       // double** for 64-bit samples
};

// Members such as tempo hold a usable value only when their bit in state is set, so look there
// before reading them.
struct ProcessContext {
    uint32_t state;
    double sampleRate;
    int64_t projectTimeSamples;
    int64_t systemTime;
    int64_t continuousTimeSamples;
    double projectTimeQuarters;
    double barPositionQuarters;
    double cycleStart, cycleEnd;
    double tempo;
    int32_t numerator, denominator;
    uint8_t chord[4];
    int32_t smpteOffset;
    int32_t frameRate[2];
    int32_t samplesToNextClock;
};

/// ProcessContext::state: what moves, and which members are valid.
enum ContextState : uint32_t {
    // These are single bits to test with &, not whole values to compare: a moving transport with a
    // valid tempo gives at least 2 + 1024 = 1026, and other bits can be set beside them.
    playing = 1 << 1,
    quartersValid = 1 << 9,
    tempoValid = 1 << 10,
    barPositionValid = 1 << 11,
    timeSignatureValid = 1 << 13,
};

// The 16-bit base matches Event::type. The numbers have a gap at 2, so a reader must be ready to
// pass over types that it doesn't know.
enum EventType : uint16_t { noteOnEvent = 0, noteOffEvent = 1, polyPressureEvent = 3 };

struct NoteOn {
    int16_t channel, pitch;
    float tuning; // cents
    float velocity;
    int32_t length;
    int32_t noteId; // -1 for none
};
// The members are not in the order of NoteOn: velocity sits at offset 4, where NoteOn has its
// tuning. Choose the union member by Event::type, or a release velocity is read as cents.
struct NoteOff {
    int16_t channel, pitch;
    float velocity;
    int32_t noteId;
    float tuning;
};
struct PolyPressure {
    int16_t channel, pitch;
    float pressure;
    int32_t noteId;
};

struct Event {
    int32_t bus;
    int32_t sampleOffset;
    double quarter;
    uint16_t flags;
    uint16_t type; // EventType
    union {
        // The three records need an alignment of only 4, so without alignas the union would start
        // at 20 instead of 24. The size of Event would still be rounded up to 48, so only the
        // offset check below would notice.
        alignas(8) NoteOn noteOn;
        NoteOff noteOff;
        PolyPressure polyPressure;
        uint8_t content[24];
    };
};

enum ParameterFlag : int32_t {
    canAutomate = 1,
    isReadOnly = 2,
    isProgramChange = 0x8000,
    isBypass = 0x10000,
};

struct ParameterInfo {
    uint32_t id;
    Text title, shortTitle, units;
    // Counts the steps between values, not the values: 1 is a switch with two positions, 3 gives
    // four choices.
    int32_t stepCount; // 0 for continuous values
    // Normalised, from 0 to 1, like the values that pass through setParamNormalized and
    // performEdit.
    double defaultValue;
    int32_t unit;
    int32_t flags;
};

struct UnitInfo {
    int32_t id, parent;
    Text name;
    int32_t programList; // -1 for none
};

struct ProgramListInfo {
    int32_t id;
    Text name;
    int32_t programs;
};

struct ViewRect {
    int32_t left, top, right, bottom;
};

struct FactoryInfo {
    char vendor[64], url[256], email[128];
    int32_t flags;
};
enum FactoryFlag : int32_t { unicodeNames = 16 };

constexpr int32_t manyInstances = 0x7FFFFFFF;

struct ClassInfo {
    Id id;
    int32_t cardinality;
    char category[32], name[64];
};

// The base comes first, so this record begins with the 116 bytes of a ClassInfo. The flags follow
// without padding, and 116 + 4 + 320 bytes of text give 440.
struct ClassInfo2 : ClassInfo {
    uint32_t classFlags;
    char subCategories[128], vendor[64], version[64], sdkVersion[64];
};

constexpr const char* processorCategory = "Audio Module Class";
constexpr const char* controllerCategory = "Component Controller Class";
constexpr const char* editorView = "editor";
// With this type, the parent pointer given to attached carries the number of an X11 window and
// must not be dereferenced.
constexpr const char* x11Platform = "X11EmbedWindowID";

// Interfaces. Methods answer a Result unless they say otherwise; a pointer that isn't const gets the answer.

struct FUnknown {
    // The same identifier as COM's IUnknown, whose three methods come in this order too.
    static constexpr Id id{0x00000000, 0x00000000, 0xC0000000, 0x00000046};
    // On success the answer carries a reference of its own, which the caller has to release;
    // Reference::ask adopts it for that reason.
    virtual int32_t queryInterface(const Id* wanted, void** object) = 0;
    virtual uint32_t addRef() = 0;
    virtual uint32_t release() = 0;
};

// Extends adds nothing to the table of methods. Object::find follows it at compile time, so that
// an object made with just this interface also answers a query for FUnknown; without it, only the
// interface's own id would match.
struct IBStream : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0xC3BF6EA2, 0x30994752, 0x9B6BF990, 0x1EE33E9B};
    enum Origin : int32_t { start = 0, present = 1, end = 2 };
    virtual int32_t read(void* buffer, int32_t bytes, int32_t* done) = 0;
    virtual int32_t write(void* buffer, int32_t bytes, int32_t* done) = 0;
    virtual int32_t seek(int64_t position, int32_t origin, int64_t* result) = 0;
    virtual int32_t tell(int64_t* position) = 0;
};

struct IAttributeList : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x1E5F0AEB, 0xCC7F4533, 0xA2544011, 0x38AD5EE4};
    virtual int32_t setInt(const char* name, int64_t value) = 0;
    virtual int32_t getInt(const char* name, int64_t* value) = 0;
    virtual int32_t setFloat(const char* name, double value) = 0;
    virtual int32_t getFloat(const char* name, double* value) = 0;
    virtual int32_t setString(const char* name, const char16_t* text) = 0;
    // The room is given in bytes, not characters: for a Text pass 256, not 128.
    virtual int32_t getString(const char* name, char16_t* text, uint32_t bytes) = 0;
    virtual int32_t setBinary(const char* name, const void* data, uint32_t bytes) = 0;
    virtual int32_t getBinary(const char* name, const void** data, uint32_t* bytes) = 0;
};

struct IMessage : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x936F033B, 0xC6C047DB, 0xBB0882F8, 0x13C1E613};
    virtual const char* getMessageID() = 0;
    virtual void setMessageID(const char* text) = 0;
    virtual IAttributeList* getAttributes() = 0; // the message's own
};

struct IHostApplication : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x58E595CC, 0xDB2D4969, 0x8B6AAF8C, 0x36A664E5};
    virtual int32_t getName(char16_t* name) = 0;
    // The object arrives with a reference counted for the caller, so it belongs in
    // Reference::adopt; the constructor would count a second one that nobody releases.
    virtual int32_t createInstance(const Id* classId, const Id* wanted, void** object) = 0;
};

struct IPluginBase : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x22888DDB, 0x156E45AE, 0x8358B348, 0x08190625};
    // Comes before other use of the object, and terminate ends that use. The context is the host's
    // object, which can be asked for IHostApplication.
    virtual int32_t initialize(FUnknown* context) = 0;
    virtual int32_t terminate() = 0;
};

// Extends has to be declared again here. The one inherited from IPluginBase names FUnknown, so
// Object::find would jump from IComponent straight to FUnknown and a query for IPluginBase would
// fail. The same goes for the other interfaces that extend more than FUnknown.
struct IComponent : IPluginBase {
    using Extends = IPluginBase;
    static constexpr Id id{0xE831FF31, 0xF2D54301, 0x928EBBEE, 0x25697802};
    virtual int32_t getControllerClassId(Id* classId) = 0;
    virtual int32_t setIoMode(int32_t mode) = 0;
    virtual int32_t getBusCount(int32_t media, int32_t direction) = 0; // answers the number
    virtual int32_t getBusInfo(int32_t media, int32_t direction, int32_t index, BusInfo* info) = 0;
    virtual int32_t getRoutingInfo(RoutingInfo* input, RoutingInfo* output) = 0;
    virtual int32_t activateBus(int32_t media, int32_t direction, int32_t index, uint8_t state) = 0;
    virtual int32_t setActive(uint8_t state) = 0;
    virtual int32_t setState(IBStream* stream) = 0;
    virtual int32_t getState(IBStream* stream) = 0;
};

struct IParamValueQueue : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x01263A18, 0xED074F6F, 0x98C9D356, 0x4686F9BA};
    virtual uint32_t getParameterId() = 0;
    virtual int32_t getPointCount() = 0; // answers the number
    // The offset counts samples from the start of the block, and the value is normalised. Valid
    // indices run from 0 to getPointCount() - 1.
    virtual int32_t getPoint(int32_t index, int32_t* sampleOffset, double* value) = 0;
    virtual int32_t addPoint(int32_t sampleOffset, double value, int32_t* index) = 0;
};

struct IParameterChanges : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0xA4779663, 0x0BB64A56, 0xB44384A8, 0x466FEB9D};
    virtual int32_t getParameterCount() = 0; // answers the number
    // The queue is lent for the block and not counted for the caller, so it must not be released
    // or kept afterwards.
    virtual IParamValueQueue* getParameterData(int32_t index) = 0;
    virtual IParamValueQueue* addParameterData(const uint32_t* parameter, int32_t* index) = 0;
};

struct IEventList : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x3A2C4214, 0x346349FE, 0xB2C4F397, 0xB9695A44};
    virtual int32_t getEventCount() = 0; // answers the number
    virtual int32_t getEvent(int32_t index, Event* event) = 0;
    virtual int32_t addEvent(Event* event) = 0;
};

/// A block. All pointers can be null.
struct ProcessData {
    // Five 32-bit numbers end at offset 20, and the first pointer needs a multiple of 8, so inputs
    // starts at 24. Seven pointers then bring the record to 24 + 56 = 80 bytes.
    int32_t mode; // ProcessMode
    int32_t sampleSize;
    // Stays within ProcessSetup::longestBlock, and can be 0 when the host only wants to deliver
    // parameter changes.
    int32_t frames;
    int32_t numInputs, numOutputs; // buses
    BusBuffers* inputs;
    BusBuffers* outputs;
    IParameterChanges* inputChanges;
    IParameterChanges* outputChanges;
    IEventList* inputEvents;
    IEventList* outputEvents;
    ProcessContext* context;
};

struct IAudioProcessor : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x42043F99, 0xB7DA453C, 0xA569E79D, 0x9AAEC33D};
    virtual int32_t setBusArrangements(SpeakerArrangement* inputs, int32_t numInputs, SpeakerArrangement* outputs,
                                       int32_t numOutputs) = 0;
    virtual int32_t getBusArrangement(int32_t direction, int32_t index, SpeakerArrangement* arrangement) = 0;
    virtual int32_t canProcessSampleSize(int32_t size) = 0;
    virtual uint32_t getLatencySamples() = 0;
    // Belongs before IComponent::setActive(1), while the plug-in is inactive, so that buffers can
    // be sized from longestBlock before the first process call. A new sample rate or block length
    // means deactivating first.
    virtual int32_t setupProcessing(ProcessSetup* setup) = 0;
    virtual int32_t setProcessing(uint8_t state) = 0;
    virtual int32_t process(ProcessData* data) = 0;
    virtual uint32_t getTailSamples() = 0; // how long sound goes on without input
};

// The largest 32-bit number, so compare before calculating: adding a single sample to it in
// uint32_t wraps round to 0, which would mean no tail at all.
constexpr uint32_t infiniteTail = 0xFFFFFFFF;

struct IConnectionPoint : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x70A4156F, 0x6E6E4026, 0x989148BF, 0xAA60D8D1};
    virtual int32_t connect(IConnectionPoint* other) = 0;
    virtual int32_t disconnect(IConnectionPoint* other) = 0;
    virtual int32_t notify(IMessage* message) = 0;
};

/// The host's ear for the controller.
struct IComponentHandler : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x93A0BEA3, 0x0BD045DB, 0x8E890B0C, 0xC1E46AC6};
    enum RestartFlag : int32_t { valuesChanged = 4, latencyChanged = 8 };
    // Brackets a gesture: beginEdit, then performEdit for each new value, then endEdit with the
    // same parameter. Hosts rely on the pair to know when a control is held while they record
    // automation.
    virtual int32_t beginEdit(uint32_t parameter) = 0;
    virtual int32_t performEdit(uint32_t parameter, double value) = 0;
    virtual int32_t endEdit(uint32_t parameter) = 0;
    virtual int32_t restartComponent(int32_t flags) = 0;
};

// Needed because the frame and the view name each other: resizeView takes a view, and setFrame
// takes a frame.
struct IPlugView;

/// The host's window around a view.
struct IPlugFrame : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x367FAF01, 0xAFA94693, 0x8D4DA2A0, 0xED0882A3};
    virtual int32_t resizeView(IPlugView* view, ViewRect* size) = 0;
};

struct IEventHandler : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x561E65C9, 0x13A0496F, 0x813A2C35, 0x654D7983};
    virtual void onFDIsSet(int32_t descriptor) = 0;
};

struct ITimerHandler : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x10BDD94F, 0x41424774, 0x821FAD8F, 0xECA72CA9};
    virtual void onTimer() = 0;
};

/// The host's event loop on Linux; the frame knows it.
struct IRunLoop : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x18C35366, 0x97764F1A, 0x9C5B8385, 0x7A871389};
    virtual int32_t registerEventHandler(IEventHandler* handler, int32_t descriptor) = 0;
    virtual int32_t unregisterEventHandler(IEventHandler* handler) = 0;
    virtual int32_t registerTimer(ITimerHandler* handler, uint64_t milliseconds) = 0;
    virtual int32_t unregisterTimer(ITimerHandler* handler) = 0;
};

struct IPlugView : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x5BC32507, 0xD06049EA, 0xA6151B52, 0x2B755B29};
    virtual int32_t isPlatformTypeSupported(const char* type) = 0;
    // Follows a positive answer from isPlatformTypeSupported for the same type, and is undone by
    // removed before the parent window goes away.
    virtual int32_t attached(void* parent, const char* type) = 0;
    virtual int32_t removed() = 0;
    virtual int32_t onWheel(float distance) = 0;
    virtual int32_t onKeyDown(char16_t character, int16_t key, int16_t modifiers) = 0;
    virtual int32_t onKeyUp(char16_t character, int16_t key, int16_t modifiers) = 0;
    virtual int32_t getSize(ViewRect* size) = 0;
    virtual int32_t onSize(ViewRect* size) = 0;
    virtual int32_t onFocus(uint8_t state) = 0;
    virtual int32_t setFrame(IPlugFrame* frame) = 0;
    virtual int32_t canResize() = 0;
    virtual int32_t checkSizeConstraint(ViewRect* size) = 0;
};

struct IEditController : IPluginBase {
    using Extends = IPluginBase;
    static constexpr Id id{0xDCD7BBE3, 0x7742448D, 0xA874AACC, 0x979C759E};
    // Gets the state that the processor wrote in IComponent::getState, so the controller must be
    // able to read that format. Its own data goes through setState and getState below.
    virtual int32_t setComponentState(IBStream* stream) = 0;
    virtual int32_t setState(IBStream* stream) = 0;
    virtual int32_t getState(IBStream* stream) = 0;
    virtual int32_t getParameterCount() = 0; // answers the number
    virtual int32_t getParameterInfo(int32_t index, ParameterInfo* info) = 0;
    virtual int32_t getParamStringByValue(uint32_t parameter, double value, char16_t* text) = 0;
    virtual int32_t getParamValueByString(uint32_t parameter, char16_t* text, double* value) = 0;
    virtual double normalizedParamToPlain(uint32_t parameter, double value) = 0;
    virtual double plainParamToNormalized(uint32_t parameter, double value) = 0;
    virtual double getParamNormalized(uint32_t parameter) = 0;
    virtual int32_t setParamNormalized(uint32_t parameter, double value) = 0;
    virtual int32_t setComponentHandler(IComponentHandler* handler) = 0;
    // The caller owns the reference that comes with the view and releases it when done; null means
    // that there is no view of that name.
    virtual IPlugView* createView(const char* name) = 0;
};

// Doesn't extend IEditController in spite of its name. It has a table of its own, so a controller
// pointer can't be cast to it; ask through queryInterface.
struct IEditController2 : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x7F4EFE59, 0xF3204967, 0xAC27A3AE, 0xAFB63038};
    virtual int32_t setKnobMode(int32_t mode) = 0;
    virtual int32_t openHelp(uint8_t onlyAsk) = 0;
    virtual int32_t openAboutBox(uint8_t onlyAsk) = 0;
};

struct IUnitInfo : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x3D4BD6B5, 0x913A4FD2, 0xA886E768, 0xA5EB92C1};
    virtual int32_t getUnitCount() = 0; // answers the number
    virtual int32_t getUnitInfo(int32_t index, UnitInfo* info) = 0;
    virtual int32_t getProgramListCount() = 0; // answers the number
    virtual int32_t getProgramListInfo(int32_t index, ProgramListInfo* info) = 0;
    virtual int32_t getProgramName(int32_t list, int32_t program, char16_t* name) = 0;
    virtual int32_t getProgramInfo(int32_t list, int32_t program, const char* attribute, char16_t* value) = 0;
    virtual int32_t hasProgramPitchNames(int32_t list, int32_t program) = 0;
    virtual int32_t getProgramPitchName(int32_t list, int32_t program, int16_t pitch, char16_t* name) = 0;
    virtual int32_t getSelectedUnit() = 0; // answers its id
    virtual int32_t selectUnit(int32_t unit) = 0;
    virtual int32_t getUnitByBus(int32_t media, int32_t direction, int32_t bus, int32_t channel, int32_t* unit) = 0;
    virtual int32_t setUnitProgramData(int32_t listOrUnit, int32_t program, IBStream* data) = 0;
};

struct IMidiMapping : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0xDF0FF9F7, 0x49B74669, 0xB63AB732, 0x7ADBF5E5};
    // The controller runs from 0 to 129, that is up to numControllers - 1, and parameter gets an
    // id only when the answer is ok.
    virtual int32_t getMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller,
                                                uint32_t* parameter) = 0;
};

/// IMidiMapping's numbers for what MIDI has beside its 128 controllers.
enum ExtraController : int16_t { channelPressure = 128, pitchBend = 129, numControllers = 130 };

struct IPluginFactory : FUnknown {
    using Extends = FUnknown;
    static constexpr Id id{0x7A4D811C, 0x52114A1F, 0xAED9D2EE, 0x0B43BF9F};
    virtual int32_t getFactoryInfo(FactoryInfo* info) = 0;
    virtual int32_t countClasses() = 0; // answers the number
    virtual int32_t getClassInfo(int32_t index, ClassInfo* info) = 0;
    virtual int32_t createInstance(const Id* classId, const Id* wanted, void** object) = 0;
};

// Adds its method behind those of the first factory: three from FUnknown and four from
// IPluginFactory, so getClassInfo2 is the eighth entry. Callers that know only the first seven can
// still use the same object.
struct IPluginFactory2 : IPluginFactory {
    using Extends = IPluginFactory;
    static constexpr Id id{0x0007B650, 0xF24B4C0B, 0xA464EDB9, 0xF00B2ABB};
    virtual int32_t getClassInfo2(int32_t index, ClassInfo2* info) = 0;
};

// Stops the build when a record's layout moves. Sizes alone don't suffice, since padding can hide
// a shifted member, so the places where padding or a long text comes before a member are checked
// too.
#define VST3_AT(record, member, offset) static_assert(offsetof(record, member) == offset)
static_assert(sizeof(Id) == 16 && alignof(Id) == 1);
static_assert(sizeof(BusInfo) == 276);
VST3_AT(BusInfo, name, 12);
VST3_AT(BusInfo, type, 268);
static_assert(sizeof(RoutingInfo) == 12);
static_assert(sizeof(ProcessSetup) == 24);
VST3_AT(ProcessSetup, sampleRate, 16);
static_assert(sizeof(BusBuffers) == 24);
VST3_AT(BusBuffers, silenceFlags, 8);
static_assert(sizeof(ProcessContext) == 112);
VST3_AT(ProcessContext, projectTimeQuarters, 40);
VST3_AT(ProcessContext, tempo, 72);
VST3_AT(ProcessContext, numerator, 80);
VST3_AT(ProcessContext, chord, 88);
VST3_AT(ProcessContext, smpteOffset, 92);
VST3_AT(ProcessContext, frameRate, 96);
VST3_AT(ProcessContext, samplesToNextClock, 104);
static_assert(sizeof(NoteOn) == 20 && sizeof(NoteOff) == 16 && sizeof(PolyPressure) == 12);
static_assert(sizeof(Event) == 48);
VST3_AT(Event, quarter, 8);
VST3_AT(Event, type, 18);
VST3_AT(Event, noteOn, 24);
static_assert(sizeof(ProcessData) == 80);
VST3_AT(ProcessData, inputs, 24);
VST3_AT(ProcessData, inputChanges, 40);
VST3_AT(ProcessData, inputEvents, 56);
VST3_AT(ProcessData, context, 72);
static_assert(sizeof(ParameterInfo) == 792);
VST3_AT(ParameterInfo, title, 4);
VST3_AT(ParameterInfo, stepCount, 772);
VST3_AT(ParameterInfo, defaultValue, 776);
VST3_AT(ParameterInfo, unit, 784);
static_assert(sizeof(UnitInfo) == 268 && sizeof(ProgramListInfo) == 264 && sizeof(ViewRect) == 16);
static_assert(sizeof(FactoryInfo) == 452 && sizeof(ClassInfo) == 116 && sizeof(ClassInfo2) == 440);
#undef VST3_AT

} // namespace vst3
