#include "host/PluginHost.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

constexpr int maxChannels = 256;

/// While a plug-in is being created it already asks questions, but doesn't know its host's object yet.
thread_local PluginHost* creating = nullptr;

uint32_t readBigEndian(const std::string& data, size_t position) {
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i)
        value = value << 8 | uint8_t(data[position + i]);
    return value;
}

/// The chunk inside a program file: 60 bytes of header, whose last four are the chunk's size.
std::string unpackProgram(const std::string& path, const std::string& file, const AEffect& effect) {
    constexpr size_t headerSize = 60;
    if (file.size() < headerSize || file.compare(0, 4, "CcnK") != 0 || file.compare(8, 4, "FPCh") != 0)
        throw HostError(path + " is no program file with a chunk");
    if (int32_t(readBigEndian(file, 16)) != effect.uniqueID)
        throw HostError(path + " belongs to another plug-in");
    const size_t size = readBigEndian(file, 56);
    if (size > file.size() - headerSize)
        throw HostError(path + " is cut off");
    return file.substr(headerSize, size);
}

} // namespace

std::string readFile(const std::string& path) {
    std::error_code error;
    if (std::filesystem::is_directory(path, error))
        throw HostError(path + " is a folder");
    std::ifstream file(path, std::ios::binary);
    std::ostringstream content;
    if (!file || (file.peek() != EOF && !(content << file.rdbuf())))
        throw HostError("can't read " + path);
    return content.str();
}

PluginHost::Library::Library(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::exists(path, error))
        throw HostError("there is no " + path);
    // A bare file name would be looked for in the system's library folders.
    const std::string file = path.find('/') == std::string::npos ? "./" + path : path;
    handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle) {
        const char* reason = dlerror();
        throw HostError("can't load " + path + (reason ? std::string(": ") + reason : ""));
    }
}

PluginHost::Library::~Library() {
    dlclose(handle);
}

PluginHost::PluginHost(const std::string& libraryPath, Options givenOptions)
    : options(std::move(givenOptions)), library(libraryPath) {
    setTransport({});

    void* entry = dlsym(library.handle, "VSTPluginMain");
    if (!entry)
        entry = dlsym(library.handle, "main"); // its older name
    if (!entry)
        throw HostError(libraryPath + " is no VST 2.4 plug-in: it has no VSTPluginMain");
    creating = this;
    effect = reinterpret_cast<AEffect* (*)(audioMasterCallback)>(entry)(answer);
    creating = nullptr;
    if (!effect)
        throw HostError("the plug-in in " + libraryPath + " refused to start");
    if (effect->magic != vst2::effectMagic || !effect->dispatcher)
        throw HostError(libraryPath + " is no VST 2.4 plug-in: it answers with something else");
    effect->user = this;

    const bool usable = (effect->flags & vst2::canReplacing) && effect->processReplacing && effect->setParameter &&
                        effect->getParameter && effect->numInputs >= 0 && effect->numInputs <= maxChannels &&
                        effect->numOutputs >= 0 && effect->numOutputs <= maxChannels;
    if (!usable) {
        call(vst2::toPlugin::close);
        throw HostError("the plug-in in " + libraryPath + " can't render the way of VST 2.4");
    }

    const auto makeBuffers = [&](int count, auto& buffers, auto& pointers) {
        buffers.assign(size_t(count), std::vector<float>(size_t(options.blockSize)));
        for (auto& buffer : buffers)
            pointers.push_back(buffer.data());
    };
    makeBuffers(effect->numInputs, inputs, inputPointers);
    makeBuffers(effect->numOutputs, outputs, outputPointers);

    call(vst2::toPlugin::open);
    call(vst2::toPlugin::setSampleRate, 0, 0, nullptr, float(options.sampleRate));
    call(vst2::toPlugin::setBlockSize, 0, options.blockSize);
}

PluginHost::~PluginHost() {
    stop();
    call(vst2::toPlugin::close);
}

intptr_t PluginHost::call(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    return effect->dispatcher(effect, request, index, value, pointer, number);
}

std::string PluginHost::getText(int32_t request, int32_t index) {
    char text[1024] = {}; // plug-ins write more than they should
    call(request, index, 0, text);
    return std::string(text, strnlen(text, sizeof text));
}

std::string PluginHost::getChunk(bool program) {
    void* data = nullptr;
    const intptr_t size = call(vst2::toPlugin::getChunk, program, 0, &data);
    return data && size > 0 ? std::string(static_cast<const char*>(data), size_t(size)) : std::string();
}

void PluginHost::setChunk(const std::string& data, bool program) {
    call(vst2::toPlugin::setChunk, program, intptr_t(data.size()), const_cast<char*>(data.data()));
}

void PluginHost::loadPreset(const std::string& path) {
    if (!(effect->flags & vst2::programChunks))
        throw HostError("this plug-in takes no preset files");
    const std::string file = readFile(path);
    std::string extension = std::filesystem::path(path).extension().string();
    std::transform(extension.begin(), extension.end(), extension.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    if (extension == ".fxp")
        setChunk(unpackProgram(path, file, *effect), true);
    else if (extension == ".v2o" && file.find("#cm=") != std::string::npos) // starts the values of each module
        setChunk(file, true);
    else
        throw HostError(path + " is no preset: .v2o and .fxp files are");
}

void PluginHost::setTransport(const Transport& transport) {
    time.sampleRate = options.sampleRate;
    time.ppqPosition = transport.quarter;
    time.barStartPosition = transport.barStart;
    time.tempo = transport.tempo;
    time.timeSignatureNumerator = transport.numerator;
    time.timeSignatureDenominator = transport.denominator;
    time.flags = vst2::musicalTime;
}

void PluginHost::start() {
    if (running)
        return;
    call(vst2::toPlugin::mainsChanged, 0, 1);
    call(vst2::toPlugin::startProcess);
    running = true;
}

void PluginHost::stop() {
    if (!running)
        return;
    call(vst2::toPlugin::stopProcess);
    call(vst2::toPlugin::mainsChanged, 0, 0);
    running = false;
}

void PluginHost::sendMidi(std::span<const MidiMessage> messages) {
    midiEvents.clear();
    for (const MidiMessage& message : messages) {
        VstMidiEvent event{};
        event.type = vst2::midiEventType;
        event.byteSize = sizeof event;
        event.deltaFrames = message.frame;
        std::copy(message.bytes.begin(), message.bytes.end(), event.midi);
        midiEvents.push_back(event);
    }
    eventList.assign(sizeof(VstEvents) / sizeof(intptr_t), 0);
    for (VstMidiEvent& event : midiEvents)
        eventList.push_back(reinterpret_cast<intptr_t>(&event));
    auto* events = reinterpret_cast<VstEvents*>(eventList.data());
    events->count = int32_t(midiEvents.size());
    call(vst2::toPlugin::processEvents, 0, 0, events);
}

void PluginHost::render(int frames, std::span<const MidiMessage> messages) {
    if (!messages.empty())
        sendMidi(messages);
    for (auto& buffer : outputs) // plug-ins may leave a channel alone
        std::fill_n(buffer.begin(), frames, 0.0f);
    effect->processReplacing(effect, inputPointers.data(), outputPointers.data(), frames);
    time.samplePosition += frames;
}

intptr_t PluginHost::answer(AEffect* effect, int32_t request, int32_t index, intptr_t value, void* pointer,
                            float number) {
    PluginHost* host = effect && effect->user ? static_cast<PluginHost*>(effect->user) : creating;
    if (host)
        return host->answerRequest(request, index, value, pointer, number);
    return request == vst2::toHost::version ? vst2::interfaceVersion : 0;
}

intptr_t PluginHost::answerRequest(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    using namespace vst2;
    if (options.requestHook)
        if (const auto hooked = options.requestHook(request, index, value, pointer, number))
            return *hooked;
    switch (request) {
    case toHost::version:
        return interfaceVersion;
    case toHost::wantMidi:
        return 1;
    case toHost::getTime:
        return options.givesTime ? reinterpret_cast<intptr_t>(&time) : 0;
    case toHost::ioChanged:
        ++ioChanges;
        return 1;
    case toHost::getSampleRate:
        return intptr_t(options.sampleRate);
    case toHost::getBlockSize:
        return options.blockSize;
    case toHost::getProcessLevel:
        return options.processLevel;
    case toHost::getProductString:
        if (!pointer)
            return 0;
        static_cast<char*>(pointer)[options.name.copy(static_cast<char*>(pointer), 63)] = 0;
        return 1;
    case toHost::updateDisplay:
        ++displayUpdates;
        return 1;
    }
    return 0;
}
