/*
 * Runs a VST 2.4 plug-in from a shared library behind the PluginHost interface. Requests to the
 * plug-in go through call into its dispatcher; its own questions come back through the static
 * answer, which finds the object and passes them to answerRequest. The constructor loads, checks
 * and opens the plug-in, start and stop switch processing on and off, and render hands over MIDI
 * before it has the audio computed into the host's buffers. The time structure is shared:
 * setTransport and render write it, and the plug-in reads it by pointer.
 */
#include "host/Vst2Host.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

using namespace vst2;

namespace {

constexpr int maxChannels = 256;

/// While a plug-in is being created it already asks questions, but doesn't know its host's object yet.
thread_local Vst2Host* creating = nullptr;

} // namespace

Vst2Host::Vst2Host(const std::string& libraryPath, Options givenOptions)
    : PluginHost(std::move(givenOptions)), library(libraryPath) {
    // The plug-in may ask for the time while its entry function still runs, so the structure is
    // filled before that.
    setTransport({});

    void* entry = library.find("VSTPluginMain");
    if (!entry)
        entry = library.find("main"); // its older name
    if (!entry)
        throw HostError(libraryPath + " is no VST 2.4 plug-in: it has no VSTPluginMain");
    // Until effect->user is set below, answer can find this object only through creating.
    creating = this;
    effect = reinterpret_cast<AEffect* (*)(audioMasterCallback)>(entry)(answer);
    creating = nullptr;
    if (!effect)
        throw HostError("the plug-in in " + libraryPath + " refused to start");
    // This comes before any other use of the effect: without the right magic number its fields
    // mean nothing, and without a dispatcher it can't even be closed.
    if (effect->magic != effectMagic || !effect->dispatcher)
        throw HostError(libraryPath + " is no VST 2.4 plug-in: it answers with something else");
    effect->user = this;

    // The channel counts become vector sizes, where a negative number would turn into a huge one.
    const bool usable = (effect->flags & canReplacing) && effect->processReplacing && effect->setParameter &&
                        effect->getParameter && effect->numInputs >= 0 && effect->numInputs <= maxChannels &&
                        effect->numOutputs >= 0 && effect->numOutputs <= maxChannels;
    if (!usable) {
        // The destructor doesn't run when the constructor throws, so the plug-in has to be closed
        // here.
        call(toPlugin::close);
        throw HostError("the plug-in in " + libraryPath + " can't render the way of VST 2.4");
    }

    // Each channel gets blockSize frames of silence. The pointers stay good only as long as no
    // buffer is resized, and render must not be asked for more frames than that.
    const auto makeBuffers = [&](int count, auto& buffers, auto& pointers) {
        buffers.assign(size_t(count), std::vector<float>(size_t(options.blockSize)));
        for (auto& buffer : buffers)
            pointers.push_back(buffer.data());
    };
    makeBuffers(effect->numInputs, inputs, inputPointers);
    makeBuffers(effect->numOutputs, outputs, outputPointers);

    call(toPlugin::open);
    call(toPlugin::setSampleRate, 0, 0, nullptr, float(options.sampleRate));
    call(toPlugin::setBlockSize, 0, options.blockSize);
}

Vst2Host::~Vst2Host() {
    // Processing has to end before the plug-in is closed; stop does nothing if it never started.
    stop();
    call(toPlugin::close);
}

intptr_t Vst2Host::call(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    return effect->dispatcher(effect, request, index, value, pointer, number);
}

std::string Vst2Host::getText(int32_t request, int32_t index) {
    char text[1024] = {}; // plug-ins write more than they should
    call(request, index, 0, text);
    // A plug-in that fills the array without a final zero is cut at its end, and one that writes
    // nothing yields an empty string.
    return std::string(text, strnlen(text, sizeof text));
}

// The plug-in hands out a pointer to memory of its own, which is copied at once. The flag travels
// as the index: 1 for the current program, 0 for the whole bank. No data or a size of 0 or less
// gives an empty string.
std::string Vst2Host::getChunk(bool program) {
    void* data = nullptr;
    const intptr_t size = call(toPlugin::getChunk, program, 0, &data);
    return data && size > 0 ? std::string(static_cast<const char*>(data), size_t(size)) : std::string();
}

void Vst2Host::setChunk(const std::string& data, bool program) {
    call(toPlugin::setChunk, program, intptr_t(data.size()), const_cast<char*>(data.data()));
}

void Vst2Host::setPreset(const std::string& text) {
    if (!(effect->flags & programChunks))
        throw HostError("this plug-in takes no preset files");
    // The text goes over with its length, so it may contain zero bytes.
    setChunk(text, true);
}

// Leaves samplePosition alone, which render advances. As the plug-in holds a pointer to this
// structure, a change shows at once; make it between two blocks.
void Vst2Host::setTransport(const Transport& transport) {
    time.sampleRate = options.sampleRate;
    time.ppqPosition = transport.quarter;
    time.barStartPosition = transport.barStart;
    time.tempo = transport.tempo;
    time.timeSignatureNumerator = transport.numerator;
    time.timeSignatureDenominator = transport.denominator;
    time.flags = (transport.isPlaying ? playing : 0) | musicalTime;
}

// Switches the plug-in on and then announces processing; stop undoes both in reverse order. The
// running flag makes repeated calls of either harmless.
void Vst2Host::start() {
    if (running)
        return;
    call(toPlugin::mainsChanged, 0, 1);
    call(toPlugin::startProcess);
    running = true;
}

void Vst2Host::stop() {
    if (!running)
        return;
    call(toPlugin::stopProcess);
    call(toPlugin::mainsChanged, 0, 0);
    running = false;
}

// Builds the event list in two members, which keep their contents until the next call, so that the
// plug-in can still read them while it renders the block.
void Vst2Host::sendMidi(std::span<const MidiMessage> messages) {
    midiEvents.clear();
    for (const MidiMessage& message : messages) {
        VstMidiEvent event{};
        event.type = midiEventType;
        event.byteSize = sizeof event;
        event.deltaFrames = message.frame;
        std::copy(message.bytes.begin(), message.bytes.end(), event.midi);
        midiEvents.push_back(event);
    }
    // The list consists of words the size of a pointer: the head of VstEvents, then one pointer
    // per event. It is made after all events are stored, since a growing midiEvents would move
    // them and leave the pointers dangling.
    eventList.assign(sizeof(VstEvents) / sizeof(intptr_t), 0);
    for (VstMidiEvent& event : midiEvents)
        eventList.push_back(reinterpret_cast<intptr_t>(&event));
    // Taken only now that the list grows no more, for the same reason.
    auto* events = reinterpret_cast<VstEvents*>(eventList.data());
    events->count = int32_t(midiEvents.size());
    call(toPlugin::processEvents, 0, 0, events);
}

void Vst2Host::render(int frames, std::span<const MidiMessage> messages) {
    // The frames of the messages count from the start of the block that is rendered next, so they
    // go first.
    if (!messages.empty())
        sendMidi(messages);
    for (auto& buffer : outputs) // plug-ins may leave a channel alone
        std::fill_n(buffer.begin(), frames, 0.0f);
    effect->processReplacing(effect, inputPointers.data(), outputPointers.data(), frames);
    // Advanced after the block, so that a plug-in asking for the time during it learns the
    // position of its first frame.
    time.samplePosition += frames;
}

std::string Vst2Host::describe() {
    char code[5] = {};
    for (int i = 0; i < 4; ++i) {
        // The highest byte comes first: 0x41424344 reads "ABCD". Bytes that can't be printed
        // become question marks.
        const char character = char(effect->uniqueID >> (24 - 8 * i));
        code[i] = character >= ' ' && character <= '~' ? character : '?';
    }
    const std::string name = getName();
    const std::string product = getText(toPlugin::getProductString), vendor = getText(toPlugin::getVendorString);
    std::string features;
    for (const char* feature : {"receiveVstEvents", "receiveVstMidiEvent", "receiveVstTimeInfo", "2in2out",
                                "plugAsChannelInsert", "plugAsSend", "NKSCallbacks"})
        if (canDo(feature))
            features += std::string(" ") + feature;

    char text[4096];
    // Longer descriptions are cut to the size of the array. The temporary strings live until the
    // call is over, so their c_str() pointers hold.
    std::snprintf(text, sizeof text,
                  "%s%s%s\n"
                  "  code %s, version 0x%llX, VST %lld\n"
                  "  %s, %d inputs, %d outputs, latency %d frames\n"
                  "  %d programs, now \"%s\"; state as %s; %s\n"
                  "  can:%s\n",
                  name.empty() ? "(no name)" : name.c_str(),
                  product.empty() || product == name ? "" : (" (" + product + ")").c_str(),
                  vendor.empty() ? "" : (" by " + vendor).c_str(), code,
                  static_cast<unsigned long long>(call(toPlugin::getVendorVersion)),
                  static_cast<long long>(call(toPlugin::getVstVersion)),
                  effect->flags & isSynth ? "instrument" : "effect", effect->numInputs, effect->numOutputs,
                  effect->initialDelay, effect->numPrograms, getText(toPlugin::getProgramName).c_str(),
                  effect->flags & programChunks ? "a chunk" : "parameters",
                  effect->flags & hasEditor ? "has an editor" : "no editor", features.c_str());
    return text;
}

// The editor

std::optional<std::pair<int, int>> Vst2Host::getEditorSize() {
    if (!(effect->flags & hasEditor))
        return {};
    ERect* rect = nullptr;
    call(toPlugin::editorGetRect, 0, 0, &rect);
    // The rectangle belongs to the plug-in. If it supplies none, the editor gets 400 by 300.
    return rect ? std::pair(rect->right - rect->left, rect->bottom - rect->top) : std::pair(400, 300);
}

bool Vst2Host::openEditor(uint32_t window) {
    // The number of the window itself travels in the pointer argument; it is no address.
    return call(toPlugin::editorOpen, 0, 0, reinterpret_cast<void*>(uintptr_t(window)));
}

// What the plug-in asks

intptr_t Vst2Host::answer(AEffect* effect, int32_t request, int32_t index, intptr_t value, void* pointer,
                          float number) {
    // The effect may be null or lack its user pointer during creation. As creating exists per
    // thread, a question from another thread then finds no host and learns only the version.
    Vst2Host* host = effect && effect->user ? static_cast<Vst2Host*>(effect->user) : creating;
    if (host)
        return host->answerRequest(request, index, value, pointer, number);
    return request == toHost::version ? interfaceVersion : 0;
}

intptr_t Vst2Host::answerRequest(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    const auto tellOfEdit = [&](Edit edit) {
        if (options.editHook)
            options.editHook(edit, index, number);
        return options.editHook != nullptr;
    };
    // The hook sees each request first. A value from it is the final answer, while an empty
    // optional lets the switch below decide.
    if (options.requestHook)
        if (const auto hooked = options.requestHook(request, index, value, pointer, number))
            return *hooked;
    switch (request) {
    case toHost::version:
        return interfaceVersion;
    case toHost::wantMidi:
        return 1;
    case toHost::getTime:
        // A pointer to the live structure, not a copy.
        return options.givesTime ? reinterpret_cast<intptr_t>(&time) : 0;
    case toHost::ioChanged:
        ++ioChanges;
        return 1;
    case toHost::getSampleRate:
        return intptr_t(options.sampleRate);
    case toHost::getBlockSize:
        return options.blockSize;
    case toHost::getProcessLevel:
        return options.isOffline ? levelOffline : levelRealtime;
    case toHost::getProductString:
        if (!pointer)
            return 0;
        // copy returns how many characters it wrote, at most 63, and the zero goes right behind
        // them: a name of 70 characters fills 63 places and ends at index 63.
        static_cast<char*>(pointer)[options.name.copy(static_cast<char*>(pointer), 63)] = 0;
        return 1;
    case toHost::canDo:
        // Of all abilities only "sizeWindow" is affirmed, and only with a hook to carry it out, in
        // line with the answer to the request itself.
        return pointer && options.sizeHook && std::string_view(static_cast<char*>(pointer)) == "sizeWindow";
    case toHost::sizeWindow:
        if (options.sizeHook)
            options.sizeHook(index, int(value));
        return options.sizeHook != nullptr;
    case toHost::parameterAutomated:
        return tellOfEdit(Edit::set);
    case toHost::beginEdit:
        return tellOfEdit(Edit::begin);
    case toHost::endEdit:
        return tellOfEdit(Edit::end);
    case toHost::updateDisplay:
        ++displayUpdates;
        return 1;
    }
    return 0;
}
