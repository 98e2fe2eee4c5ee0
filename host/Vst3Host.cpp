/*
 * Runs a VST 3 plug-in as two connected objects, a component for the sound and a controller for
 * the values, and keeps both in step. A value set by the host or the editor waits in
 * waitingChanges until process() hands it to the component; what the component changes by itself
 * comes back through reportedChanges, and takeOutputChanges() tells the controller. processLock
 * covers a whole block, valueLock the order of values, and changeLock just the two lists, so it is
 * held briefly and taken last. The constructor brings the plug-in up in a fixed order, which the
 * destructor undoes before the library's exit function runs.
 */
#include "host/Vst3Host.h"

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <poll.h>

using namespace vst3;

namespace {

// Reads up to the terminating zero and turns each unit into one to three bytes. Example: 0xE9 (é)
// is below 0x800, so it becomes 0xC0 | 3 and 0x80 | 0x29, which is C3 A9.
std::string toUtf8(const char16_t* text) {
    std::string result;
    for (; *text; ++text) {
        const unsigned unit = *text;
        if (unit < 0x80) {
            result += char(unit);
        } else if (unit < 0x800) {
            result += char(0xC0 | unit >> 6);
            result += char(0x80 | (unit & 0x3F));
        } else {
            // Four, six and six bits. Example: 0x20AC (€) gives E2 82 AC.
            result += char(0xE0 | unit >> 12);
            result += char(0x80 | (unit >> 6 & 0x3F));
            result += char(0x80 | (unit & 0x3F));
        }
    }
    return result;
}

/// The library in a bundle, which is named like it.
std::string findLibrary(const std::string& path) {
    const std::filesystem::path bundle = path;
    // Anything that is no directory is taken for the library itself.
    if (!std::filesystem::is_directory(bundle))
        return path;
    // Example: /plugins/Echo.vst3 leads to /plugins/Echo.vst3/Contents/x86_64-linux/Echo.so.
    return (bundle / "Contents/x86_64-linux" / bundle.stem()).string() + ".so";
}

} // namespace

/// Hears what the controller tells its host.
class Vst3Host::Handler final : public Object<IComponentHandler> {
public:
    explicit Handler(Vst3Host& host) : host(host) {}

    int32_t beginEdit(uint32_t id) override { return tell(Edit::begin, id, 0); }
    // Called when the user moves something in the editor. The controller knows the value already,
    // so it is only queued for the component.
    int32_t performEdit(uint32_t id, double value) override {
        {
            // The inner block gives the lock back before the hook runs. A hook that sets a
            // parameter takes changeLock again, and since this mutex isn't recursive, it would
            // wait forever.
            const std::lock_guard guard(host.changeLock);
            host.waitingChanges.emplace_back(id, value);
        }
        return tell(Edit::set, id, value);
    }
    int32_t endEdit(uint32_t id) override { return tell(Edit::end, id, 0); }
    int32_t restartComponent(int32_t flags) override {
        // Other flags are accepted without any effect.
        if (flags & latencyChanged)
            ++host.ioChanges;
        return ok;
    }

private:
    int32_t tell(Edit edit, uint32_t id, double value) {
        // The hook gets a place in the sorted list, not the plug-in's id. For a parameter outside
        // the list, or before the constructor has filled it, the place is -1 and the hook isn't
        // called, though performEdit() has queued the value all the same.
        if (const int place = host.findPlace(id); host.options.editHook && place >= 0)
            host.options.editHook(edit, place, float(value));
        return ok;
    }

    Vst3Host& host;
};

/// The window around the editor, and the event loop that the editor lives on.
class Vst3Host::Frame final : public Object<IPlugFrame, IRunLoop> {
public:
    explicit Frame(Vst3Host& host) : host(host) {}

    // Without a hook nobody can resize the window, so the request is refused. Otherwise the window
    // changes first and the view is told afterwards.
    int32_t resizeView(IPlugView* view, ViewRect* size) override {
        if (!host.options.sizeHook)
            return isFalse;
        host.options.sizeHook(size->right - size->left, size->bottom - size->top);
        return view->onSize(size);
    }
    int32_t registerEventHandler(IEventHandler* handler, int32_t descriptor) override {
        descriptors.emplace_back(Reference(handler), descriptor);
        return ok;
    }
    int32_t unregisterEventHandler(IEventHandler* handler) override { return remove(descriptors, handler); }
    int32_t registerTimer(ITimerHandler* handler, uint64_t milliseconds) override {
        // The first tick is due at once, in the next run(), and not after one interval.
        timers.emplace_back(Reference(handler), Timer{std::chrono::milliseconds(milliseconds), Clock::now()});
        return ok;
    }
    int32_t unregisterTimer(ITimerHandler* handler) override { return remove(timers, handler); }

    // One round of the event loop, which has no thread of its own: handlers and timers get their
    // turn only while idleEditor() is called.
    void run() {
        for (const auto& [handler, descriptor] : std::vector(descriptors)) { // they may leave meanwhile
            // The timeout of 0 makes poll() look without waiting, so a quiet descriptor doesn't
            // hold up the caller.
            pollfd state{descriptor, POLLIN, 0};
            if (poll(&state, 1, 0) > 0)
                handler->onFDIsSet(descriptor);
        }
        // Due timers are collected first and called afterwards, because onTimer() may register or
        // unregister timers and so change the list under the loop.
        std::vector<Reference<ITimerHandler>> due;
        for (auto& [handler, timer] : timers)
            if (const auto now = Clock::now(); now >= timer.next) {
                // Counted from now, so missed ticks are dropped and not made up for. Example: a
                // timer of 20 ms that is looked at after 100 ms fires once and is next due at 120
                // ms.
                timer.next = now + timer.interval;
                due.push_back(handler);
            }
        for (const auto& handler : due)
            handler->onTimer();
    }

private:
    using Clock = std::chrono::steady_clock;
    struct Timer {
        std::chrono::milliseconds interval;
        Clock::time_point next;
    };

    // Removes each entry of the handler, so one that was registered for several descriptors loses
    // them all in one call. isFalse means that it wasn't in the list.
    template <class List, class HandlerType> static int32_t remove(List& list, HandlerType* handler) {
        return std::erase_if(list, [=](const auto& entry) { return entry.first.get() == handler; }) ? ok : isFalse;
    }

    Vst3Host& host;
    std::vector<std::pair<Reference<IEventHandler>, int>> descriptors;
    std::vector<std::pair<Reference<ITimerHandler>, Timer>> timers;
};

// Creation

Vst3Host::Vst3Host(const std::string& path, Options givenOptions)
    : PluginHost(std::move(givenOptions)), library(findLibrary(path)),
      application(Reference<HostApplication>::adopt(new HostApplication(options.name))),
      inputChanges(Reference<ParameterChanges>::adopt(new ParameterChanges)),
      outputChanges(Reference<ParameterChanges>::adopt(new ParameterChanges)),
      events(Reference<EventList>::adopt(new EventList)) {
    // Fills in the time first, because the getState() below already has the plug-in process an
    // empty block.
    setTransport({});
    handler = Reference<Handler>::adopt(new Handler(*this));
    frame = Reference<Frame>::adopt(new Frame(*this));
    create(path);
    connect(true);
    controller->setComponentHandler(handler.get());
    setState(getState()); // the controller learns the first values that way
    setUpBuses();

    // Parameters that can't be automated are left out, so an index in this class is a place in
    // this list and not the controller's own index.
    for (int32_t i = 0; i < controller->getParameterCount(); ++i)
        if (ParameterInfo info{}; controller->getParameterInfo(i, &info) == ok && info.flags & canAutomate)
            parameters.push_back(info);
    // Places then depend on the ids alone and not on the order in which the plug-in lists them:
    // the ids 30, 10, 20 end up at places 2, 0, 1.
    std::sort(parameters.begin(), parameters.end(), [](const auto& a, const auto& b) { return a.id < b.id; });
    midiMapping = Reference<IMidiMapping>::ask(controller.get());
}

void Vst3Host::create(const std::string& path) {
    using Entry = bool (*)(void*);
    // The entry function is optional here, but if there is one, it has to succeed before the
    // factory is asked for.
    if (const auto enter = reinterpret_cast<Entry>(library.find("ModuleEntry")); enter && !enter(library.handle))
        throw HostError("the plug-in in " + path + " refused to start");
    const auto getFactory = reinterpret_cast<IPluginFactory* (*)()>(library.find("GetPluginFactory"));
    if (!getFactory)
        throw HostError(path + " is no VST 3 plug-in: it has no GetPluginFactory");
    factory = Reference<IPluginFactory>::adopt(getFactory());
    // Stops at the first class that processes sound and leaves its description in classInfo, which
    // later supplies the name, the id and the product code. Further plug-ins in the same library
    // are not looked at.
    for (int32_t i = 0; factory && i < factory->countClasses(); ++i)
        if (factory->getClassInfo(i, &classInfo) == ok && std::string(classInfo.category) == processorCategory)
            break;

    // Creates an object and initializes it. The interface follows from the type of the target, so
    // the same steps serve the component and the controller.
    const auto make = [this]<class Interface>(const Id& classId, Reference<Interface>& target) {
        void* object = nullptr;
        if (factory && factory->createInstance(&classId, &Interface::id, &object) == ok)
            target = Reference<Interface>::adopt(object);
        return target && target->initialize(application.get()) == ok;
    };
    const bool hasSound = make(classInfo.id, component);
    // Another interface of the component's object, so it is asked for and not created, and needs
    // no initialize() or terminate() of its own.
    processor = Reference<IAudioProcessor>::ask(component.get());
    if (!hasSound || !processor)
        throw HostError("the plug-in in " + path + " refused to start");
    // The component names the class of its controller. Without one, or if it can't be created, the
    // host gives up, since parameters are reached through the controller.
    Id controllerId;
    if (component->getControllerClassId(&controllerId) != ok || !make(controllerId, controller))
        throw HostError("the plug-in in " + path + " has no parameters that a host could reach");
}

// Introduces the two objects to each other, in both directions, so that they can exchange
// messages, or parts them again. Connection points are optional: if either side has none, nothing
// happens.
void Vst3Host::connect(bool on) {
    const auto one = Reference<IConnectionPoint>::ask(component.get());
    const auto other = Reference<IConnectionPoint>::ask(controller.get());
    if (!one || !other)
        return;
    on ? one->connect(other.get()) : one->disconnect(other.get());
    on ? other->connect(one.get()) : other->disconnect(one.get());
}

void Vst3Host::setUpBuses() {
    // Runs once for each direction. It creates the buffers of all buses first, then one flat list
    // of channel pointers, and at last the buses, which point into that list.
    const auto setUp = [this](int32_t direction, auto& buffers, auto& pointers, auto& buses) {
        std::vector<int32_t> channels;
        for (int32_t i = 0; i < component->getBusCount(mediaAudio, direction); ++i) {
            BusInfo info{};
            component->getBusInfo(mediaAudio, direction, i, &info);
            component->activateBus(mediaAudio, direction, i, true);
            channels.push_back(info.channels);
            // One buffer for each channel, of blockSize samples, so a block must not have more
            // frames than that.
            buffers.resize(buffers.size() + size_t(info.channels), std::vector<float>(size_t(options.blockSize)));
        }
        for (auto& buffer : buffers)
            pointers.push_back(buffer.data());
        // Taken only once the list is complete, because a growing vector may move its elements and
        // leave the buses with old addresses. Example: buses of 2 and 1 channels start at
        // pointers[0] and pointers[2].
        float** next = pointers.data();
        for (const int32_t count : channels) {
            buses.push_back({count, 0, next});
            next += count;
        }
    };
    setUp(vst3::input, inputs, inputPointers, inputBuses);
    setUp(vst3::output, outputs, outputPointers, outputBuses);
    // Only event inputs are switched on, which fits process(), where outputEvents is null.
    for (int32_t i = 0; i < component->getBusCount(mediaEvent, vst3::input); ++i)
        component->activateBus(mediaEvent, vst3::input, i, true);
    // The setup has to reach a plug-in that isn't active. That holds here, since flushParameters()
    // has stopped it again after reading and writing the state.
    ProcessSetup setup{options.isOffline ? offline : realTime, sample32, options.blockSize, options.sampleRate};
    processor->setupProcessing(&setup);
}

// Goes backwards through the life of the plug-in: the editor closes while its controller still
// exists, processing stops before the objects end, and they are parted before either terminates.
Vst3Host::~Vst3Host() {
    closeEditor();
    stop();
    controller->setComponentHandler(nullptr);
    connect(false);
    component->terminate();
    controller->terminate();
    // Released by hand, because the members would otherwise let go only after this body, when
    // ModuleExit has already run and the plug-in's objects may no longer be used.
    midiMapping = {};
    controller = {};
    processor = {};
    component = {};
    factory = {};
    if (const auto leave = reinterpret_cast<bool (*)()>(library.find("ModuleExit")))
        leave();
}

std::string Vst3Host::describe() {
    FactoryInfo maker{};
    factory->getFactoryInfo(&maker);
    // Stays empty if the factory has no second interface or doesn't list the class there; the
    // version then prints as nothing and the category as "no category".
    ClassInfo2 details{};
    if (const auto factory2 = Reference<IPluginFactory2>::ask(factory.get()))
        for (int32_t i = 0; i < factory2->countClasses(); ++i)
            if (ClassInfo2 info{}; factory2->getClassInfo2(i, &info) == ok && info.id == classInfo.id)
                details = info;
    // Two digits for each of 16 bytes and the final zero. Each call below writes a zero too, which
    // the next one overwrites.
    char id[33] = {};
    for (int i = 0; i < 16; ++i)
        std::snprintf(id + 2 * i, 3, "%02X", classInfo.id.bytes[i]);
    // Longer text is cut off by snprintf(). The counts in it are channels and not buses, so two
    // stereo inputs show as 4.
    char text[2048];
    std::snprintf(text, sizeof text,
                  "%s%s%s\n  class %s, version %s, %s\n  %s, %zu inputs, %zu outputs, latency %d frames\n  %s\n",
                  classInfo.name, *maker.vendor ? " by " : "", maker.vendor, id, details.version, details.sdkVersion,
                  *details.subCategories ? details.subCategories : "no category", inputs.size(), outputs.size(),
                  getLatency(), getEditorSize() ? "has an editor" : "no editor");
    return text;
}

// The last four bytes of the class id, the first of them highest: 41 42 43 44 becomes 0x41424344.
int32_t Vst3Host::getProductCode() {
    uint32_t code = 0;
    for (int i = 12; i < 16; ++i)
        code = code << 8 | classInfo.id.bytes[i];
    return int32_t(code);
}

// Parameters

const ParameterInfo* Vst3Host::findParameter(int32_t index) const {
    // Null for an index out of range, which the callers turn into 0, an empty text or no action.
    // The pointer stays valid, as the list doesn't change after construction.
    return index >= 0 && index < int32_t(parameters.size()) ? &parameters[size_t(index)] : nullptr;
}

// The way back from an id to a place, or -1 for a parameter that isn't in the list.
int Vst3Host::findPlace(uint32_t id) const {
    const auto found =
        std::find_if(parameters.begin(), parameters.end(), [=](const auto& parameter) { return parameter.id == id; });
    return found == parameters.end() ? -1 : int(found - parameters.begin());
}

// Changes reported by the last blocks are delivered first, or the controller would answer with an
// older value.
float Vst3Host::getParameter(int32_t index) {
    takeOutputChanges();
    const ParameterInfo* const parameter = findParameter(index);
    return parameter ? float(controller->getParamNormalized(parameter->id)) : 0;
}

void Vst3Host::setParameter(int32_t index, float value) {
    if (const ParameterInfo* const parameter = findParameter(index))
        setParameterById(parameter->id, value);
}

// Tells the controller at once and the component with the next block. valueLock is recursive,
// because takeOutputChanges() locks it again.
void Vst3Host::setParameterById(uint32_t id, double value) {
    const std::lock_guard order(valueLock);
    // Example: the plug-in has reported 0.3 and the host now sets 0.7. Delivered later, the 0.3
    // would replace the newer value in the controller.
    takeOutputChanges(); // older than this one
    controller->setParamNormalized(id, value);
    const std::lock_guard guard(changeLock);
    waitingChanges.emplace_back(id, value);
}

std::string Vst3Host::getParameterName(int32_t index) {
    const ParameterInfo* const parameter = findParameter(index);
    return parameter ? toUtf8(parameter->title) : "";
}

std::string Vst3Host::getParameterUnit(int32_t index) {
    const ParameterInfo* const parameter = findParameter(index);
    return parameter ? toUtf8(parameter->units) : "";
}

std::string Vst3Host::getParameterText(int32_t index) {
    const ParameterInfo* const parameter = findParameter(index);
    // Starts as zeros, so an unknown index gives an empty text.
    Text text{};
    if (parameter)
        controller->getParamStringByValue(parameter->id, getParameter(index), text);
    return toUtf8(text);
}

/// What the plug-in itself has changed while it played.
void Vst3Host::takeOutputChanges() {
    // Held from the swap to the last delivery. Otherwise a second thread could fetch a newer batch
    // and deliver it before this one.
    const std::lock_guard order(valueLock);
    std::vector<std::pair<uint32_t, double>> changes;
    {
        // The swap keeps this lock short, since process() needs it in the middle of a block. The
        // controller is called without it, because it may answer with performEdit(), which locks
        // it too.
        const std::lock_guard guard(changeLock);
        changes.swap(reportedChanges);
    }
    for (const auto& [id, value] : changes)
        controller->setParamNormalized(id, value);
}

/// Brings waiting changes to the plug-in without playing.
void Vst3Host::flushParameters() {
    // The methods called below take this lock again, which works as it is recursive. Held
    // throughout, it keeps other threads from starting or stopping the plug-in in between.
    const std::lock_guard guard(processLock);
    const bool wasRunning = running;
    start();
    // A block of no frames carries the parameter changes and makes no sound.
    process(0);
    if (!wasRunning)
        stop();
}

// State

std::string Vst3Host::getState() {
    // Without this, values set since the last block would be absent from the component's state. If
    // the component then fails to write it, the result is an empty text.
    flushParameters();
    const auto stream = Reference<MemoryStream>::adopt(new MemoryStream);
    return component->getState(stream.get()) == ok ? stream->content : "";
}

void Vst3Host::setState(const std::string& state) {
    flushParameters(); // or they would undo it
    component->setState(Reference<MemoryStream>::adopt(new MemoryStream(state)).get());
    {
        // Values reported before the new state are outdated, and takeOutputChanges() would put
        // them over those the controller is about to read.
        const std::lock_guard guard(changeLock);
        reportedChanges.clear();
    }
    // A new stream, because the component has moved the position in the first one. The controller
    // reads the component's state here, not one of its own.
    controller->setComponentState(Reference<MemoryStream>::adopt(new MemoryStream(state)).get());
}

// Puts the length in front of the text, as four bytes in the machine's order. Example: "abc"
// becomes 03 00 00 00 61 62 63. Unlike setState(), it throws if the component refuses, and the
// controller is then left alone.
void Vst3Host::setPreset(const std::string& text) {
    const int32_t length = int32_t(text.size());
    std::string state(reinterpret_cast<const char*>(&length), sizeof length);
    state += text;
    if (component->setState(Reference<MemoryStream>::adopt(new MemoryStream(state)).get()) != ok)
        throw HostError("this plug-in doesn't take the preset");
    controller->setComponentState(Reference<MemoryStream>::adopt(new MemoryStream(state)).get());
}

// Sound

void Vst3Host::setTransport(const Transport& transport) {
    // Keeps a block from seeing half of the old and half of the new transport.
    const std::lock_guard guard(processLock);
    // Assigned afresh, so that the playing flag disappears when the transport stops. The position
    // in samples isn't touched here: process() counts it.
    time.state = quartersValid | tempoValid | barPositionValid | timeSignatureValid;
    if (transport.isPlaying)
        time.state |= playing;
    time.sampleRate = options.sampleRate;
    time.projectTimeQuarters = transport.quarter;
    time.barPositionQuarters = transport.barStart;
    time.tempo = transport.tempo;
    time.numerator = transport.numerator;
    time.denominator = transport.denominator;
}

// Activates first and then switches processing on; stop() does the reverse. The flag makes
// repeated calls of either harmless.
void Vst3Host::start() {
    const std::lock_guard guard(processLock);
    if (running)
        return;
    component->setActive(true);
    processor->setProcessing(true);
    running = true;
}

void Vst3Host::stop() {
    const std::lock_guard guard(processLock);
    if (!running)
        return;
    processor->setProcessing(false);
    component->setActive(false);
    running = false;
}

// Notes and key pressure become events, while controllers, channel pressure and pitch bend become
// parameter changes. Other messages, such as program changes, are dropped. Example: status 0x93 is
// kind 0x90 on channel 3.
void Vst3Host::addMidi(const MidiMessage& message) {
    const auto [status, data1, data2] = message.bytes;
    const int16_t channel = status & 0x0F;
    // The plug-in says which parameter a controller moves. Without a mapping, or for an unassigned
    // controller, the message has no effect.
    const auto control = [&, channel = channel](int16_t controllerNumber, double value) {
        uint32_t id = 0;
        if (midiMapping && midiMapping->getMidiControllerAssignment(0, channel, controllerNumber, &id) == ok)
            inputChanges->add(id, value, message.frame);
    };
    Event event{};
    event.sampleOffset = message.frame;
    const int kind = status & 0xF0;
    // A note-on with velocity 0 means note-off in MIDI and falls through to the next branch.
    if (kind == 0x90 && data2 > 0) {
        event.type = noteOnEvent;
        event.noteOn = {channel, data1, 0, float(data2) / 127, 0, -1};
    } else if (kind == 0x80 || kind == 0x90) {
        event.type = noteOffEvent;
        event.noteOff = {channel, data1, float(data2) / 127, -1, 0};
    } else if (kind == 0xA0) {
        event.type = polyPressureEvent;
        event.polyPressure = {channel, data1, float(data2) / 127, -1};
    } else if (kind == 0xB0) {
        return control(data1, double(data2) / 127);
    } else if (kind == 0xD0) {
        return control(channelPressure, double(data1) / 127);
    } else if (kind == 0xE0) {
        // Two groups of 7 bits make 14. Example: the centre, 64 and 0, is 8192 / 16384 = 0.5; the
        // highest value, 16383, stays just below 1.
        return control(pitchBend, double(data2 << 7 | data1) / 16384);
    } else {
        return;
    }
    events->addEvent(&event);
}

void Vst3Host::render(int frames, std::span<const MidiMessage> messages) {
    // Covers the messages and the block together. Otherwise a flushParameters() on another thread
    // could use up the messages in its empty block.
    const std::lock_guard guard(processLock);
    for (const MidiMessage& message : messages)
        addMidi(message);
    process(frames);
}

// Plays one block, with processLock held by the caller. It collects what has waited, lets the
// plug-in work, silences flagged channels, keeps the reported values and empties the lists for the
// next block.
void Vst3Host::process(int frames) {
    {
        const std::lock_guard guard(changeLock);
        // These changes carry no time of their own and apply from frame 0.
        for (const auto& [id, value] : waitingChanges)
            inputChanges->add(id, value);
        waitingChanges.clear();
    }
    for (BusBuffers& bus : inputBuses)
        bus.silenceFlags = ~uint64_t(0);
    for (BusBuffers& bus : outputBuses)
        bus.silenceFlags = ~uint64_t(0); // the plug-in has to say where there is sound
    ProcessData data{.mode = options.isOffline ? offline : realTime,
                     .sampleSize = sample32,
                     .frames = frames,
                     .numInputs = int32_t(inputBuses.size()),
                     .numOutputs = int32_t(outputBuses.size()),
                     .inputs = inputBuses.data(),
                     .outputs = outputBuses.data(),
                     .inputChanges = inputChanges.get(),
                     .outputChanges = outputChanges.get(),
                     .inputEvents = events.get(),
                     .outputEvents = nullptr,
                     .context = options.givesTime ? &time : nullptr};
    processor->process(&data);

    // Each bit stands for a channel. With flags of binary 10, channel 0 keeps its sound and
    // channel 1 is filled with zeros, whatever the plug-in left in it.
    for (const BusBuffers& bus : outputBuses)
        for (int32_t channel = 0; channel < bus.channels; ++channel)
            if (bus.silenceFlags >> channel & 1)
                std::fill_n(bus.buffers[channel], frames, 0.0f);
    {
        const std::lock_guard guard(changeLock);
        for (int32_t i = 0; i < outputChanges->getParameterCount(); ++i) {
            IParamValueQueue* const queue = outputChanges->getParameterData(i);
            int32_t offset = 0;
            double value = 0;
            // Only the last point matters, as it is the value at the end of the block. An empty
            // queue asks for index -1, which getPoint() refuses, so it is skipped.
            if (queue->getPoint(queue->getPointCount() - 1, &offset, &value) == ok)
                reportedChanges.emplace_back(queue->getParameterId(), value);
        }
    }
    // Cleared only after the call, since ProcessData merely points to these lists. Left full, they
    // would repeat their notes and changes in the next block.
    inputChanges->clear();
    outputChanges->clear();
    events->events.clear();
    // Counts rendered frames, even while the transport stands still. An empty block adds nothing.
    time.projectTimeSamples += frames;
}

// The editor

std::optional<std::pair<int, int>> Vst3Host::getEditorSize() {
    // Uses the open view if there is one, or else a temporary one that goes away on return, so the
    // size is known before a window exists.
    const auto asked = view ? view : Reference<IPlugView>::adopt(controller->createView(editorView));
    ViewRect rect{};
    if (!asked || asked->isPlatformTypeSupported(x11Platform) != ok || asked->getSize(&rect) != ok)
        return {};
    return std::pair(rect.right - rect.left, rect.bottom - rect.top);
}

bool Vst3Host::openEditor(uint32_t window) {
    // A reference of its own keeps the view alive through attached(), even if a hook closes the
    // editor meanwhile and empties the member.
    const auto opened = Reference<IPlugView>::adopt(controller->createView(editorView));
    if (!opened)
        return false;
    view = opened; // from here on it can ask for another size, or be closed
    view->setFrame(frame.get());
    if (opened->attached(reinterpret_cast<void*>(uintptr_t(window)), x11Platform) == ok)
        return true;
    opened->setFrame(nullptr);
    view = {};
    return false;
}

// Does nothing while the editor is closed, so the destructor can call it in any case.
void Vst3Host::closeEditor() {
    if (!view)
        return;
    // Comes before the frame is taken away, so that the view can still unregister its handlers and
    // timers there.
    view->removed();
    view->setFrame(nullptr);
    view = {};
}

// To be called regularly while the editor is open: it shows the controller what the plug-in has
// changed and then runs the editor's events and timers.
void Vst3Host::idleEditor() {
    takeOutputChanges();
    frame->run();
}
