/*
 * Declares the types through which a host and a plug-in meet: descriptions of what a library
 * contains, a data model with parameters and saved chunks, an editor, and the context that a
 * render call receives. A collection leads to effect descriptors, whose function pointers create
 * the data model and the editor. The editor keeps plain pointers to the model's interface and to
 * the host's container, while the model reaches the host through a controller. Rendering sees none
 * of these objects, only the pointers in its contexts.
 */
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

/// What AAX hosts and a plug-in exchange. No such host runs on Linux, so these shapes are our own.
namespace aax {

using Result = int32_t;
enum : Result {
    ok = 0,
    noSuchParameter = -20001,
    missingObject = -20004, // also a failed post, or too little room
    noSuchChunk = -20006,
    noSuchField = -20025,
};

// The array of five takes four characters and the closing zero. The first character lands in the
// highest byte: code("ABCD") is 0x41424344.
constexpr uint32_t code(const char (&text)[5]) {
    return static_cast<uint32_t>(text[0]) << 24 | static_cast<uint32_t>(text[1]) << 16 |
           static_cast<uint32_t>(text[2]) << 8 | static_cast<uint32_t>(text[3]);
}

/// A piece of a plug-in's state as a session holds it. The data follows.
struct AAX_SPlugInChunk {
    int32_t size, version;
    uint32_t manufacturerId, productId, plugInId, chunkId;
    char name[32];
};
// Six numbers of 4 bytes and a name of 32 make 24 + 32 = 56, so there is no padding and the data
// begins right behind the name.
static_assert(sizeof(AAX_SPlugInChunk) == 56);

// --- Parameters

/// One parameter as the host shows it, automates it and puts it on control surfaces.
struct AAX_CParameter {
    enum Kind { Bool, Int, Float };

    // Equal limits would divide by zero, so such a parameter reads as 0. With limits -12 and 12, a
    // value of 6 gives 18 / 24 = 0.75.
    double getNormalized() const { return maximum != minimum ? (value - minimum) / (maximum - minimum) : 0; }
    // Doesn't clamp: a position outside 0 to 1 gives a value outside the limits.
    void setNormalized(double normalized) {
        const double plain = minimum + normalized * (maximum - minimum);
        // Bool and Int round to the nearest whole number, halves away from zero, because the cast
        // alone cuts towards zero. With limits 0 and 10, 0.25 gives 2.5, and 2.5 + 0.5 is stored
        // as 3; a plain -2.5 becomes -3.
        value = kind == Float ? plain : static_cast<int64_t>(plain + (plain < 0 ? -0.5 : 0.5));
    }

    std::string id, name;
    Kind kind = Float;
    double minimum = 0, maximum = 1, defaultValue = 0, value = 0;
    int steps = 0;
    bool isAutomatable = true;
    // Not owned: the texts must live as long as the parameter is used, as string literals do.
    const char* stateNames[2] = {nullptr, nullptr}; // of a Bool
};

// Owns the parameters and keeps them in the order of adding, which gives each its index.
class AAX_CParameterManager {
public:
    void add(AAX_CParameter parameter) { parameters.push_back(std::make_unique<AAX_CParameter>(std::move(parameter))); }
    int getCount() const { return static_cast<int>(parameters.size()); }
    AAX_CParameter* get(int index) { // null outside the list
        return index >= 0 && index < getCount() ? parameters[index].get() : nullptr;
    }
    // Searches from the front, so of two parameters with the same id the one added first is found.
    // Null for an unknown id.
    AAX_CParameter* find(const std::string& id) {
        for (const auto& parameter : parameters)
            if (parameter->id == id)
                return parameter.get();
        return nullptr;
    }

private:
    // Held by pointer, so that the addresses from get and find stay valid while further parameters
    // are added.
    std::vector<std::unique_ptr<AAX_CParameter>> parameters;
};

/// The host's.
class AAX_IController {
public:
    virtual ~AAX_IController() = default;
    virtual Result postPacket(int field, const void* data, int size) = 0; // to the algorithm
    virtual Result getSampleRate(double& rate) = 0;
    virtual void setSignalLatency(int frames) = 0;
};

/// How an editor reaches the plug-in's data: through the host.
class AAX_IEffectParameters {
public:
    virtual ~AAX_IEffectParameters() = default;
    virtual Result SetParameterNormalizedValue(const char* id, double value) = 0;
    virtual Result GetParameterNormalizedValue(const char* id, double& value) = 0;
    virtual Result TouchParameter(const char* id) = 0;
    virtual Result ReleaseParameter(const char* id) = 0;
    virtual Result GetCustomData(uint32_t id, uint32_t size, void* data, uint32_t& written) = 0;
    virtual Result SetCustomData(uint32_t id, uint32_t size, const void* data) = 0;
};

/// The base of a plug-in's data model.
class AAX_CEffectParameters : public AAX_IEffectParameters {
public:
    virtual Result EffectInit() = 0;
    virtual Result Uninitialize() { return ok; }
    virtual Result UpdateParameterNormalizedValue(const char* id, double value, int source) = 0;
    virtual Result GenerateCoefficients() = 0;
    virtual Result ResetFieldData(int field, void* data, uint32_t size) = 0;
    // One chunk unless a derived model says otherwise. GetChunkIDFromIndex turns an index into the
    // id that the other chunk calls take.
    virtual int GetNumberOfChunks() const { return 1; }
    virtual Result GetChunkIDFromIndex(int index, uint32_t& id) const = 0;
    virtual Result GetChunkSize(uint32_t id, uint32_t& size) = 0;
    virtual Result GetChunk(uint32_t id, AAX_SPlugInChunk* chunk) = 0;
    virtual Result SetChunk(uint32_t id, const AAX_SPlugInChunk* chunk) = 0;
    virtual Result CompareActiveChunk(const AAX_SPlugInChunk* chunk, bool& isEqual) = 0;

    // Stores nothing itself: the derived model's update decides what becomes of the value. The
    // source is passed as 0.
    Result SetParameterNormalizedValue(const char* id, double value) override {
        return UpdateParameterNormalizedValue(id, value, 0);
    }
    // Leaves `value` untouched when the id is unknown. The id must not be null, as find makes a
    // string of it.
    Result GetParameterNormalizedValue(const char* id, double& value) override {
        const AAX_CParameter* const parameter = parameters.find(id);
        if (parameter)
            value = parameter->getNormalized();
        return parameter ? ok : noSuchParameter;
    }
    // Neither this nor ReleaseParameter looks the id up, so an unknown one succeeds as well.
    Result TouchParameter(const char*) override { return ok; } // hosts record from here on
    Result ReleaseParameter(const char*) override { return ok; }

    AAX_CParameterManager& getParameterManager() { return parameters; }
    void setController(AAX_IController* newController) { controller = newController; }
    int getNumPlugInChanges() const { return changeCounter; }

protected:
    AAX_CParameterManager parameters;
    // Not owned, and null until setController is called.
    AAX_IController* controller = nullptr;
    // The base class only reads it; a derived model has to raise it for getNumPlugInChanges to
    // move.
    int changeCounter = 0;
};

// --- The algorithm's context: one pointer for each field

struct MidiPacket {
    uint32_t timestamp;
    uint8_t length, data[4];
};

class AAX_IMidiNode {
public:
    virtual ~AAX_IMidiNode() = default;
    virtual const std::vector<MidiPacket>& getPackets() const = 0;
    virtual Result PostMIDIPacket(const MidiPacket& packet) = 0;
};

class AAX_ITransport {
public:
    virtual ~AAX_ITransport() = default;
    virtual Result GetCurrentTempo(double& tempo) const = 0;
    virtual Result GetCurrentTickPosition(int64_t& ticks) const = 0;
    virtual Result GetTicksPerQuarter(uint32_t& ticks) const = 0;
    virtual Result GetCurrentNativeSampleLocation(int64_t& location) const = 0;
    virtual Result GetBarBeatPosition(int32_t& bars, int32_t& beats, int64_t& displayTicks, int64_t location) const = 0;
    virtual Result GetCurrentMeter(int32_t& numerator, int32_t& denominator) const = 0;
    virtual Result IsTransportPlaying(bool& playing) const = 0;
};

// These numbers are indices into Context::fields. Num_Fields sizes that array, so it has to stay
// last.
enum Field {
    Field_Bypass,
    Field_MidiIn,
    Field_MidiOut,
    Field_Transport,
    Field_AudioMan,
    Field_AudioIn,
    Field_AudioOut,
    Field_Length,
    Field_Meters,
    Field_SideChain,
    Field_BypassDelays,
    Num_Fields
};
struct Context {
    void* fields[Num_Fields];

    // The cast is unchecked: the caller must name the very type that was stored for the field. A
    // null field stays null.
    template <class Type> Type* get(Field field) const { return static_cast<Type*>(fields[field]); }
};
/// Renders a block of each instance in the range.
using ProcessProc = void (*)(const Context* const* begin, const Context* const* end);

// --- Descriptions

enum Property {
    Property_Manufacturer = 11,
    Property_Product = 12,
    Property_NativePlugIn = 13,
    Property_InputStem = 51,
    Property_OutputStem = 52,
    Property_CanBypass = 60,
    Property_SideChain = 116,
    Property_MeterType = 200,
    Property_MeterOrientation = 201,
};
using PropertyMap = std::map<int, int32_t>;

struct AAX_CComponentDescriptor {
    enum Kind { DataInPort, MidiNode, PrivateData, AudioIn, AudioOut, BufferLength, Meters, SideChainIn };
    struct FieldRegistration {
        Kind kind;
        int size = 0;     // of data
        std::string name; // of MIDI nodes
        std::vector<uint32_t> meters;
    };
    // Keyed by number, so fields can be registered in any order and each number has a single
    // entry.
    std::map<int, FieldRegistration> fields;
    PropertyMap properties;
    ProcessProc process = nullptr;
};

// The descriptor only names this class in a function type, for which a declaration is enough.
// Whoever calls createGui needs the full class from further down.
class AAX_CEffectGUI;

struct AAX_CEffectDescriptor {
    struct Meter {
        uint32_t id;
        std::string name;
        PropertyMap properties;
    };
    std::string name;
    int category = 0;
    std::vector<AAX_CComponentDescriptor> components;
    std::vector<Meter> meters;
    // Plain function pointers, so neither factory can carry state of its own. The caller owns what
    // they return, and both are null until they are filled in.
    std::unique_ptr<AAX_CEffectParameters> (*createParameters)() = nullptr;
    std::unique_ptr<AAX_CEffectGUI> (*createGui)() = nullptr;
};

/// What a library contains.
struct AAX_CCollection {
    // A map, so going through the effects follows their ids and not the order in which they were
    // added.
    std::map<std::string, AAX_CEffectDescriptor> effects; // by id
    std::string manufacturer, packageName;
    int packageVersion = 0;
};

// --- The editor

struct AAX_Point {
    // Vertical comes first: a size written in braces is {height, width}.
    float vertical, horizontal;
};

/// The host's part of its window that holds an editor.
class AAX_IViewContainer {
public:
    static constexpr int typeWindow = 3;

    virtual ~AAX_IViewContainer() = default;
    virtual int getType() const = 0;
    virtual void* getWindow() const = 0;
    virtual Result SetViewSize(const AAX_Point& size) = 0;
    virtual Result GetModifiers(uint32_t& modifiers) = 0;
    /// A press that the host may take for itself, to show automation for example.
    virtual Result HandleParameterMouseDown(const char* id, uint32_t modifiers) = 0;
};

/// The base of an editor.
class AAX_CEffectGUI {
public:
    virtual ~AAX_CEffectGUI() = default;
    virtual void CreateViewContents() = 0;
    virtual void CreateViewContainer() = 0;
    virtual void DeleteViewContainer() = 0;
    virtual Result GetViewSize(AAX_Point& size) const = 0;
    virtual Result ParameterUpdated(const char* id) = 0;

    // Both pointers are borrowed and must stay valid as long as the editor uses them. Before this
    // call the getters return null.
    void initialize(AAX_IEffectParameters* parameters, AAX_IViewContainer* container) {
        effectParameters = parameters;
        viewContainer = container;
    }
    AAX_IEffectParameters* getEffectParameters() const { return effectParameters; }
    AAX_IViewContainer* getViewContainer() const { return viewContainer; }

private:
    AAX_IEffectParameters* effectParameters = nullptr;
    AAX_IViewContainer* viewContainer = nullptr;
};

} // namespace aax
