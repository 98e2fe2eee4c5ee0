// Construction, initialisation and teardown, and the services that every module may ask for.

#include "circuit/SampleDelay.h"
#include "circuit/StopWatch.h"
#include "engine/AudioMan.h"
#include "engine/InstanceRecord.h"
#include "engine/PlugDef.h"
#include "engine/VoiceCircuit.h"
#include "foundation/Log.h"
#include "foundation/LogExceptions.h"
#include "foundation/RealFFT.h"
#include "parameters/ParaMan.h"
#include "parameters/PresetSources.h"
#include "storage/FilesystemFactory.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdio>
#include <cstring>

namespace {

constexpr int k_TimerMilliseconds = 50;
// At 50 ms per tick this makes one report a second.
constexpr int k_TicksPerLatencyReport = 20;
constexpr int64_t k_LongestRenderNanoseconds = 2'000'000'000;
constexpr int k_FFTLength = 2048;
// Used only if the host hasn't given a rate by the time init() runs.
constexpr double k_SampleRateBeforeHost = 44100;

std::mutex registration; // held while an instance looks for its product's record

/// Many hosts quit without closing their instances. Those go on to the very end, and need what they share.
union InstanceRecords {
    // A union doesn't destroy its members by itself, which leaves the decision to the destructor
    // below. A plain array would always be torn down at exit, even under instances that are still
    // open.
    std::array<AM_InstanceRec, 32> list;

    InstanceRecords() : list() {}
    ~InstanceRecords() {
        // A single open instance of any product keeps all records alive, together with the
        // preferences they own.
        if (std::all_of(list.begin(), list.end(), [](const AM_InstanceRec& entry) { return entry.instanceCount == 0; }))
            std::destroy_at(&list);
    }
} AM_InstanceRecs;

// Code 0 finds a record that no product has taken yet. The caller must hold `registration`.
AM_InstanceRec* findInstanceRecord(int32_t productCode) {
    auto& list = AM_InstanceRecs.list;
    const auto found = std::find_if(list.begin(), list.end(),
                                    [=](const AM_InstanceRec& entry) { return entry.productCode == productCode; });
    return found == list.end() ? nullptr : found;
}

} // namespace

// Without a host from outside the engine makes its own, which then has to outlive the main
// circuit; the destructor sees to that.
AM_AudioMan::AM_AudioMan(AM_ObjectHost* objectHost, int mainLoopChannels, int matrixSlots)
    : AM_Object(objectHost), mainLoopChannels(mainLoopChannels), matrixSlots(matrixSlots),
      fft(std::make_unique<AM_RealFFT>(k_FFTLength)), fftTime(k_FFTLength), fftSpectrum(k_FFTLength) {
    typeFlags = AM_Type_AudioManager;
    fftTime[0] = 1;
    if (!objectHost) {
        ownHost = std::make_unique<AM_ObjectHost>(100);
        ownHost->name = "AudioHost";
        setHost(ownHost.get());
    }
}

// The order matters. The timer goes first, since its callback uses the MIDI assignments, the stop
// watch and the objects that are taken down after it.
AM_AudioMan::~AM_AudioMan() {
    timer.reset();
    if (midiLearn.exchange())
        saveMidiAssignments();
    stopWatch.reset();
    mainCircuit.reset(); // while its memory and its host still stand
    // Members are destroyed before the base class, so an own host would already be gone when
    // AM_Object's destructor runs. It is detached while it still exists.
    if (ownHost)
        setHost(nullptr);

    AM_InstanceRec* record = getInstanceRecord();
    // The last instance leaves the record as it is. Product code, preferences and published
    // parameters stay for the next instance of the same product.
    if (record && --record->instanceCount == 0)
        AM_STD::debugLog("AM_InstanceRecs[ i ].preferences == NULL: %d", record->preferences == nullptr);
}

// Builds the engine in steps that rest on each other: modules first, then the counters they fill,
// the memory sized by those counters, the tables of objects and names, the parameters, and the
// preferences last. Until the state is Ready, process() and tellHost() do nothing.
void AM_AudioMan::init() {
    initState = Initialising;
    paraMan = new AM_ParaMan(this, xyPads, xyTargets, matrixSlots);
    // Also creates the main circuit, so it exists before createModules() adds to it.
    addToMainLoop(paraMan);
    parameterInterface = paraMan;
    createInterCom();
    createModules();

    // These counters size the buffers in layOutMemory(), so each module must have been added by
    // now.
    sendMessage(0, AM_Message_AssignModBuffers, 0, &modBufferCounter);
    sendMessage(0, AM_Message_AssignModOutputs, 0, &modOutputCounter);
    sendMessage(0, AM_Message_AssignCircuits, 0, &circuitCounter);
    setContextDefaults();
    layOutMemory();

    // Done in two passes: the first counts the objects, the second fills the table made to fit.
    // The context holds a bare pointer to it, so the table mustn't be resized later.
    int objects = 0;
    sendMessage(0, AM_Message_AssignObjects, 0, &objects);
    objectTable.resize(objects);
    context->objectTable = objectTable.data();
    context->objectCount = objects;
    sendMessage(0, AM_Message_FillObjects, 0, objectTable.data());

    AM_MidiEventChain** midiLink = &nextReceiver;
    mainCircuit->collectMidiReceivers(midiLink);
    // Copied only after the collecting, which sets the head of the chain through the link.
    context->firstMidiReceiver = nextReceiver;
    AM_AudioObject** voiceEventLink = &context->firstVoiceEventReceiver;
    mainCircuit->collectVoiceEventReceivers(voiceEventLink);

    sendMessage(AM_Type_AudioObject, AM_Message_Answer, AM_Message_CountMe, nullptr); // counts into objectCount
    namesTable.resize(objectCount);
    sendMessage(AM_Type_AudioObject, AM_Message_FillNames, 0, namesTable.data());
    sendMessage(AM_Type_AudioObject, AM_Message_FillCircuits, 0, context->circuitObjects);

    if (const AM_PlugDef* definition = findPlugDef(pluginDescription.pluginName))
        pluginDescription.extendedMidiLearn = definition->category == 0;

    paraMan->buildParamsInfo(*context);
    mainCircuit->finishSetupAll();
    mainCircuit->prepareAll();
    preparedSampleRate = context->sampleRate;
    // Comes after the parameters are built, because it applies the published ones and may load a
    // preset.
    loadPreferences();
    paraMan->setDefaultPresetName();

    stopWatch = std::make_unique<AM_StopWatch>(this, "watch: watch");
    // Started last, after the stop watch that its callback reads. An exception goes to the log
    // instead of into the platform's timer code.
    timer =
        std::make_unique<PlatformTimer>(k_TimerMilliseconds, [this] { AM_STD::logExceptions([this] { onTimer(); }); });
    initState = Ready;
}

void AM_AudioMan::setContextDefaults() {
    // currentValues has a fixed size, unlike the buffers that layOutMemory() allocates to measure.
    AM_ASSERT_TEXT(modBufferCounter <= static_cast<int>(std::size(context->currentValues)),
                   "too many modulation buffers");
    context->patchVersion = pluginDescription.vendorVersion;
    context->controllerSmoothing = 2;
    context->denormalMode = 3;
    context->tempo = 120;
    context->barLength = 4;
    // A rate that the host set earlier is kept. The five fields hold one rate in different forms
    // and must change together.
    if (!context->sampleRate) {
        context->sampleRate = k_SampleRateBeforeHost;
        context->sampleRateFloat = k_SampleRateBeforeHost;
        context->secondsPerFrame = 1 / k_SampleRateBeforeHost;
        context->secondsPerFrameFloat = 1 / k_SampleRateBeforeHost;
        context->sampleRateInteger = k_SampleRateBeforeHost;
    }
    context->modulationBufferCount = modBufferCounter;
    context->modulationOutputCount = modOutputCounter;
    context->mainLoopChannelCount = mainLoopChannels;
    context->routeCapacity = matrixSlots;
    context->circuitCount = circuitCounter;
    context->channelPositions = arrangement.positions;
}

// Allocates three blocks and hands out pointers into them. The pointers in the context hold only
// as long as none of the blocks is assigned again.
void AM_AudioMan::layOutMemory() {
    // A stereo engine with a side chain needs four rows even if its circuit has fewer.
    const int channels = pluginDescription.channelsPerBus;
    // With 2 channels, 2 main loop channels and, say, 4 voices per group, this is max(4, 4) + 3 *
    // 2 = 10 rows; the scratch rows below add max(8, 2) = 8.
    const int mainRows = std::max(channels + mainLoopChannels, 4) + (k_VoicesPerGroup - 1) * channels;
    const int scratchRows = std::max(channels * 4, mainLoopChannels);
    // One zeroed block holds the main rows, then the scratch rows, then the modulation buffers.
    // The three pointers below divide it in this order.
    busRows.assign((mainRows + scratchRows) * k_FramesPerSubBlock + modBufferCounter * k_ValuesPerSubBlock, 0.f);
    context->mainBus = busRows.data();
    context->secondBus = context->getBusRow(mainRows);
    context->modulationBuffers = context->getScratchRow(scratchRows);

    const int activityFlags = std::max(modBufferCounter, k_MaxVoiceModBuffers);
    const int listSize = circuitCounter * matrixSlots;
    // The sum must match the tables laid out below: the activity flags, three tables with one
    // entry per circuit, and two lists with a row of matrixSlots for each circuit. With 5 circuits
    // and 32 slots the lists take 160 entries each. A new table needs its share here, or the last
    // one runs over the end.
    contextTables.assign(activityFlags + 3 * circuitCounter + 2 * listSize, 0);
    context->sourceActivity = contextTables.data();
    context->circuitObjects = context->sourceActivity + activityFlags;
    context->applyCounts = context->circuitObjects + circuitCounter;
    context->restoreCounts = context->applyCounts + circuitCounter;
    context->applyLists = context->restoreCounts + circuitCounter;
    context->restoreLists = context->applyLists + listSize;
    routes.assign(matrixSlots, {});
    context->routes = routes.data();

    // Sizes come in bytes and are divided into 32-bit words. Parameters lie in front and state
    // behind them, in one allocation that must outlive the main circuit.
    const int parameterWords = mainCircuit->getParameterBlockSizeRecursive() / 4;
    const int stateWords = mainCircuit->getStateSizeRecursive() / 4;
    moduleMemory = AM_STD::trackedArray<uint32_t>(parameterWords + stateWords);
    uint32_t* parameterCursor = moduleMemory.get();
    uint32_t* stateCursor = parameterCursor + parameterWords;
    mainCircuit->assignMemory(stateCursor, parameterCursor, *context);
}

// Called by init() before anything is counted, so modules added at this point get their buffers,
// memory and parameters with the rest.
void AM_AudioMan::createModules() {
    AM_STD::debugLog("void AM_AudioMan::createModules()");
}

// The first object brings the main circuit into being; later ones join it.
void AM_AudioMan::addToMainLoop(AM_AudioObject* object) {
    if (!mainCircuit) {
        mainCircuit = std::make_unique<AM_CircuitObject>(this, "main: Main Loop Circuit", mainLoopChannels, 0);
        mainCircuit->setHost(getHost());
    }
    mainCircuit->addChild(object);
}

/// Creates no folders: an engine that is only asked what it is leaves nothing behind.
void AM_AudioMan::createFilesystem() {
    AM_FilesystemFactory factory(false);
    filesystem =
        AM_FilesystemFactory::createFilesystem(factory, pluginDescription.fileBaseName, pluginDescription.pluginName);
}

/// Made anew, as the user may have been given folders of his own meanwhile.
std::shared_ptr<AM_Filesystem> AM_AudioMan::getFilesystem() {
    AM_FilesystemFactory factory;
    return AM_FilesystemFactory::createFilesystem(factory, pluginDescription.fileBaseName,
                                                  pluginDescription.pluginName);
}

// Works only before init(), which passes the sizes on when it constructs the AM_ParaMan.
void AM_AudioMan::setParaManSizes(int pads, int targets) {
    xyPads = pads;
    xyTargets = targets;
}

// Instances

void AM_AudioMan::registerInstance(int32_t code) {
    productCode = code;
    // Zero stands for no product. It also marks a free record, so it must never be registered.
    if (!code)
        return;
    const std::lock_guard guard(registration);
    // Looks for the product's own record first, then for a free one. Both searches happen under
    // one lock, or two products could take the same free record. If all 32 are taken, the instance
    // stays without.
    AM_InstanceRec* record = findInstanceRecord(code);
    if (!record)
        record = findInstanceRecord(0);
    if (!record)
        return;
    record->productCode = code;
    ++record->instanceCount;
}

// Without the check, code 0 would find a free record and use it as its own. The pointer stays good
// after the lock is released, as the records lie in a fixed array.
AM_InstanceRec* AM_AudioMan::getInstanceRecord() {
    const std::lock_guard guard(registration);
    return productCode ? findInstanceRecord(productCode) : nullptr;
}

int AM_AudioMan::getNumInstances() {
    const AM_InstanceRec* record = getInstanceRecord();
    return record ? record->instanceCount.load() : 0;
}

// The host

void AM_AudioMan::setHostCallback(HostCallback callback, void* userData) {
    // The old callback is switched off before its data changes, and the new one is set only
    // afterwards, so neither is called with data meant for the other.
    if (callback) { // without one the data stays: the timer may be about to call the last one
        hostCallback = nullptr;
        hostCallbackData = userData;
    }
    hostCallback = callback;
}

// The parameter manager may hold the call back, and then nothing is sent now. tellHost() goes past
// this step.
void AM_AudioMan::callHostCallback(int type, int value) {
    if (initState == Ready && !paraMan->holdHostCall(type, value))
        tellHost(type, value);
}

void AM_AudioMan::tellHost(int type, int value) {
    // Copied once, so that the test and the call see the same callback even if another thread
    // changes it in between.
    const HostCallback callback = hostCallback;
    if (callback && initState == Ready)
        callback(type, value, hostCallbackData);
}

void AM_AudioMan::setHostName(const char* text) {
    AM_STD::debugLog("HOST '%s'", text);
    hostName = text;
    // Compares only the beginning, so whatever follows the name doesn't matter. From then on
    // latency is reported only after a request.
    if (hostName.starts_with("Cuba") || hostName.starts_with("Nuen")) {
        AM_STD::debugLog("Cubase/Nuendo safe reporting activated");
        latencyReportMode = WhenRequested;
    }
}

void AM_AudioMan::setApiName(const char* text) {
    AM_STD::debugLog("API '%s'", text);
    apiName = text;
}

void AM_AudioMan::setRenderMode(int mode) {
    // Stores the mode and compares the former one in a single step: an unchanged mode sends
    // nothing, and of two threads that set the same mode only one sends the message.
    if (renderMode.exchange(mode) == mode)
        return;
    AM_STD::debugLog("AM_Message_RenderModeChanged! %d", mode);
    sendMessage(0, AM_Message_RenderModeChanged, mode, nullptr);
}

// Preferences of the engine, and the latency

int AM_AudioMan::getAudioPreference(int index) {
    return index >= 0 && index < k_NumAudioPreferences ? audioPreferences[index].load() : 0;
}

void AM_AudioMan::setAudioPreference(int index, int value) {
    if (index < 0 || index >= k_NumAudioPreferences)
        return;
    const std::lock_guard guard(instanceLock);
    // Stored before the branches, because changePlugInLatency() reads this switch again.
    audioPreferences[index] = value;
    if (index == k_Pref_Editor) {
        // Can only turn the editor on; a later value of 0 doesn't take it away.
        pluginDescription.editorAvailable |= value == 1;
    } else if (index == k_Pref_BaseLatencyBuffer) {
        // The engine's own latency stays the same; the call adds or removes the buffer's chunk in
        // the reported sum.
        changePlugInLatency(latency);
    } else if (index == k_Pref_ControllerSmoothing) {
        context->controllerSmoothing = value;
    } else if (index == k_Pref_ParameterDump) {
        printParameters();
    }
}

void AM_AudioMan::printParameters() {
    for (int i = 0; i < getNumParameters(); ++i) {
        const AM_ParamInfo* info = getParameterInfo(i, false);
        const AM_AudioObject* object = mainCircuit->findObjectByIndex(info->moduleIndex);
        std::printf("%d: %s:%s:\"%s\"\t\t//%s->%s\n", i, object->getShortId(), object->getName(), info->shortName,
                    info->shortName, info->name);
        if (info->automationIndex != i)
            AM_STD::debugLog("WRONG! %d != %d", info->automationIndex, i);
    }
}

// Keeps the engine's own latency apart from the reported one. With chunks of 16, 64 frames are
// reported as 80 while the buffer is on. The flag is raised after the sum is stored, so whoever
// sees the flag finds the new sum.
void AM_AudioMan::changePlugInLatency(int frames) {
    latency = frames;
    const int reported = frames + (audioPreferences[k_Pref_BaseLatencyBuffer] ? k_FramesPerChunk : 0);
    std::atomic_ref(pluginDescription.latencySamples).store(reported);
    AM_STD::debugLog("AM_AudioMan::changePlugInLatency( %d ) -> %d", frames, reported);
    latencyChanged = true;
}

void AM_AudioMan::sendLatencyToHost() {
    // In the mode Never the flag isn't touched and the change stays marked. Otherwise it is
    // cleared before the value is read, so a change that arrives in between is sent next time.
    if (latencyReportMode == Never || !latencyChanged.exchange(false))
        return;
    const int reported = std::atomic_ref(pluginDescription.latencySamples).load();
    AM_STD::debugLog("sending latency to host... %d", reported);
    tellHost(k_HostCall_Latency, reported);
}

// Does what the audio thread only asks for: calls to the host, messages to the editor and saving.
// Each request is a flag that is cleared as it is read, so one request is served once.
void AM_AudioMan::onTimer() {
    // Cleared on every tick, whatever the mode, so an old request can't take effect after the mode
    // has changed.
    const bool requested = latencyReportRequested.exchange(false);
    const bool periodic = --latencyCountdown < 1;
    if (periodic)
        latencyCountdown = k_TicksPerLatencyReport;
    if (latencyReportMode == EveryTick || (latencyReportMode == Every20Ticks && periodic) ||
        (latencyReportMode == WhenRequested && requested))
        sendLatencyToHost();
    if (latencyBufferForced.exchange(false)) {
        // Without a shared record there is no preference to set; the switch itself was already set
        // in requireLatencyBuffer().
        if (sharedRecord)
            setPreference("BaseLatencyBuffer16", "YES");
        sendInterComMessage("ViewMan", "COM_LATENCY_EMERGENCY", "reset");
    }
    if (heldKeysReportRequested.exchange(false))
        tellHost(k_HostCall_HeldKeys, 0);
    if (midiLearn.exchange())
        saveMidiAssignments();
    for (AM_AudioObject* object : objectTable)
        if (auto* voices = dynamic_cast<AM_VoiceCircuitMin*>(object))
            voices->startWorkers();

    // Static, so all instances together write this alert once. The plain test comes first because
    // it is cheap; the exchange at the end lets only one thread through.
    static std::atomic<bool> alertWaits{true};
    if (alertWaits && stopWatch->isRunning() && stopWatch->getElapsedTime() > k_LongestRenderNanoseconds &&
        alertWaits.exchange(false))
        AM_STD::debugLog("ALERT: Render longer than 2 sec. Crash?");
}

// Services for modules

float AM_AudioMan::getRandomValue(float min, float max) {
    const auto draw = [](std::atomic<int32_t>& seed, uint32_t factor) {
        const int32_t last = seed.load(std::memory_order_relaxed);
        const uint32_t next = static_cast<uint32_t>(last >> 16) + (static_cast<uint32_t>(last) & 0xFFFF) * factor;
        seed.store(static_cast<int32_t>(next), std::memory_order_relaxed);
        return next;
    };
    const uint32_t high = draw(seed1, 36969);
    const uint32_t low = draw(seed2, 18000);
    const uint32_t mantissa = ((high << 16) + low) & 0x7FFFFF;
    return (max - min) * (std::bit_cast<float>(0x3F800000 | mantissa) - 1) + min;
}

// Hands out the engine's own buffers, not copies, so the next user overwrites them. The spectrum
// is one array with the real half in front and the imaginary half from 1024 on.
void AM_AudioMan::getFFTBuffers(float*& time, float*& real, float*& imaginary) {
    time = fftTime.data();
    real = fftSpectrum.data();
    imaginary = real + k_FFTLength / 2;
}

// Works on the buffers that getFFTBuffers() gives out, so these must be filled before the call.
void AM_AudioMan::performFFT(bool inverse) {
    if (inverse)
        fft->inverse(fftSpectrum.data(), fftTime.data());
    else
        fft->forward(fftSpectrum.data(), fftTime.data());
}

// Returns 0 for a name that isn't found, and also while the sources aren't there yet. The entry at
// index 0 therefore can't be told from a failure.
int AM_AudioMan::findModSource(const char* name) {
    if (!paraMan || paraMan->getModSources().empty()) {
        AM_STD::debugLog("can't not find modSource %s yet", name);
        return 0;
    }
    const auto& sources = paraMan->getModSources();
    const auto find = [&](const std::string& text) {
        const auto found = std::find_if(sources.begin(), sources.end(),
                                        [&](const AM_ModSourceRecord& record) { return text == record.name; });
        return found == sources.end() ? 0 : static_cast<int>(found - sources.begin());
    };
    const int index = find(name);
    // The alias is tried only if the name itself leads nowhere, so a source that really bears the
    // name wins.
    return index ? index : find(getModSourceAlias(name));
}
