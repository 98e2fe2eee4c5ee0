/*
 * Connects the VST 2.4 calls of a host to one engine: it creates the engine, feeds it audio, MIDI,
 * transport and parameters, and saves and restores its state. Methods read the atomic pointer
 * audioMan and do little or nothing while it is null, which is the case before the constructor
 * publishes the engine and after the destructor withdraws it. Processing, resetting, parameter
 * writes and arrangement changes share the engine's instance lock. Changes are noted in
 * changeMarks, and a new latency waits in newLatency until dispatcher can tell the host.
 */
#include "plugin/vst2/VST_base.h"

#include "bridge/PresetName.h"
#include "circuit/ProcessContext.h"
#include "engine/AudioMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "platform/FlushToZero.h"
#include "platform/System.h"
#include "plugin/EditorScale.h"
#include "plugin/HostName.h"
#include "plugin/HostValue.h"
#include "plugin/ProductEngine.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

using AM_STD::debugLog;

namespace {

// Below this limit an index is looked up as mapped; from it on, the limit is subtracted and the
// engine's own numbering used. Host index 10003 thus means engine index 3.
constexpr int32_t firstEngineIndex = 10000; // host indexes from here on are the engine's own

/// Copies what fits into a text of the host.
void copyName(char* target, std::string_view text) {
    // copy returns how many characters it wrote, so the terminating zero lands right behind them.
    // The target needs room for maxNameLength + 1 bytes.
    target[text.copy(target, vst2::maxNameLength)] = 0;
}

/// The name in the first line of a bank's state: "#pgm=Bass".
std::optional<std::string> findProgramName(std::string_view state) {
    constexpr std::string_view header = "#pgm=";
    if (!state.starts_with(header))
        return {};
    // In "#pgm=Bass\n" the line break is at 9 and the header takes 5, which leaves 4 characters.
    // Without a line break the count stays huge and substr takes the rest of the state.
    std::string name(state.substr(header.size(), state.find('\n') - header.size()));
    // A line that ended in CR LF still has its CR here, which would otherwise become part of the
    // name.
    if (name.ends_with('\r'))
        name.pop_back();
    return name;
}

// The format may leave the number out, as the side chain's does. The short label is the first six
// characters of the name and one digit: "Synthesizer" with 2 gives "Synthe2".
void describePin(VstPinProperties& pin, const char* format, const char* pluginName, int32_t number) {
    AM_STD::sprintf(pin.label, format, pluginName, number);
    pin.flags = vst2::pinActive | vst2::pinStereo;
    AM_STD::sprintf(pin.shortLabel, "%s%c", std::string(pluginName).substr(0, 6), '0' + number);
}

// Fills every slot, so no pointer from an earlier block survives. With a count of 0, channels
// isn't read and may be null. A single channel goes into the first two slots, so that mono is
// heard as stereo.
void copyChannels(float* (&slots)[k_MaxHostChannels], float** channels, int32_t count) {
    for (int32_t i = 0; i < k_MaxHostChannels; ++i)
        slots[i] = i < count ? channels[i] : nullptr;
    if (count == 1)
        slots[1] = slots[0];
}

} // namespace

// The result of a lookup. It keeps the engine beside the info, so a caller works with the one
// pointer that was checked and needn't read audioMan again.
struct AM_VST_base::Parameter {
    AM_AudioMan* engine = nullptr;
    const AM_ParamInfo* info = nullptr; // null when there is no such parameter

    explicit operator bool() const { return info; }
    float getRange() const { return info->maxValue - info->minValue; }
    // The value in the parameter's own range, not the host's 0 to 1; getParameter does that
    // conversion.
    float getValue() const { return engine->getParameterValue(info->ParamID, false); }
};

// An empty result stands for a missing engine, a negative index or an index the engine doesn't
// know. Callers have to test it before they use info.
AM_VST_base::Parameter AM_VST_base::findParameter(int32_t index) const {
    AM_AudioMan* const engine = audioMan;
    if (!engine || index < 0)
        return {};
    const bool mapped = index < firstEngineIndex;
    return {engine, engine->getParameterInfo(mapped ? index : index - firstEngineIndex, mapped)};
}

// Creation

AM_VST_base::AM_VST_base(audioMasterCallback host, int32_t uniqueID) : AudioEffectX(host, 1, 1) {
    const std::string libraryPath = platform::libraryPath();
    const std::string libraryName = AM_STD::getFileName(libraryPath.c_str());
    // Only the file name is cut off the end, so the separator before it stays.
    dllPath = libraryPath.substr(0, libraryPath.size() - libraryName.size());
    debugLog("%s", dllPath);
    debugLog("%s", libraryName);
    // The file name of the library decides this: with "_2io" in it, setUpChannels uses two
    // channels per bus whatever the engine describes.
    const bool forceStereo = libraryName.find("_2io") != std::string::npos;
    if (forceStereo)
        debugLog("Force Stereo");

    debugLog("preset=%s", programName.get());
    debugLog("Trying setUniqueID(%d)...", uniqueID);
    setUniqueID(uniqueID);
    debugLog("setUniqueID (%d)", uniqueID);

    ownedEngine = createProductEngine(uniqueID);
    AM_AudioMan& engine = *ownedEngine;
    // A level below 1 means the host didn't say how it processes, and the render mode starts as -1
    // instead of 0.
    const bool levelKnown = getCurrentProcessLevel() >= 1;
    if (!levelKnown)
        debugLog("AM_VST_base getCurrentProcessLevel() < 1");
    engine.setRenderMode(levelKnown ? 0 : -1);
    // The host and API names are set before init, so the engine can already know them there. The
    // Digital Performer check below reads the host's name back.
    introduceHost(engine);
    engine.setApiName("VST2");
    engine.init();
    hostStates = HostStates(engine);
    changeMarks = std::make_unique<ChangeMarks>(engine.getNumParameters(false));
    heldParameters = std::make_unique<HeldParameters>(engine.getNumParameters(false));
    // Published only now: other methods take a non-null audioMan as the sign that changeMarks,
    // heldParameters and hostStates are ready as well.
    audioMan = &engine;

    AM_ProcessDescription& description = *engine.getPluginDescription();
    if (isInstrument && std::string_view(engine.getHostName()) == "Digital Performer") {
        debugLog("fix for Digital Performer VST2 (no inputs)");
        // Has to come before setUpChannels, which multiplies this number to get the inputs the
        // host is told about.
        description.numInputs = 0;
    }
    setNumParams(engine.getNumParameters(true));
    setUpChannels(forceStereo);
    canProcessReplacing(true);
    debugLog("LATENCY %s:%d", description.pluginName, description.latencySamples);
    setInitialDelay(description.latencySamples);
    isSynth(isInstrument);
    noTail(false);
    programsAreChunks(true);

    // Raises requeryProcessLevel, so the first block asks the host for its level again.
    AM_VST_base::suspend();
    heldKeysParamIndex = engine.getParameterIndex("VCC", "KeyP");
}

void AM_VST_base::listenToEngine() {
    // A lambda without captures fits the engine's plain function pointer, and the object travels
    // as the last argument. hostCallback is virtual, so a report arriving while a base constructor
    // still runs wouldn't reach the derived override.
    ownedEngine->setHostCallback(
        [](int type, int value, void* self) {
            auto* plugin = static_cast<AM_VST_base*>(self);
            plugin->guard([&] { plugin->hostCallback(type, value, nullptr); });
        },
        this);
}

void AM_VST_base::introduceHost(AM_AudioMan& engine) {
    char text[256];
    // The product string comes first; the program's name stands in if the host gives none or an
    // empty one. If both are empty, the engine isn't told a name.
    const std::string name = getHostProductString(text) && *text ? text : getHostProgramName();
    if (!name.empty())
        engine.setHostName(name.c_str());
}

void AM_VST_base::setUpChannels(bool forceStereo) {
    const AM_ProcessDescription& description = *ownedEngine->getPluginDescription();
    debugLog("ProcessDescription->inputBusses = %d", description.numInputs);
    // Channels are counted per bus: two input buses of two channels make four inputs.
    const int32_t channels = forceStereo ? 2 : description.channelsPerBus;
    setNumInputs(description.numInputs * channels);
    setNumOutputs(description.numOutputs * channels);

    inputArrangement = allocateArrangement(channels);
    outputArrangement = allocateArrangement(channels);
    if (channels <= 2) {
        inputArrangement->type = outputArrangement->type = vst2::arrangementType(2);
        // Up to two channels per bus, the input arrangement spans all buses, so a side chain makes
        // it four channels, while the output is one stereo pair.
        inputArrangement->numChannels = description.numInputs * 2;
        outputArrangement->numChannels = 2;
    } else if (channels == 6 || channels == 8) {
        inputArrangement->type = outputArrangement->type = vst2::arrangementType(6);
    } else {
        debugLog("WRONG NUMBER OF CHANNELS - FLEASE FIX!");
    }
    // Atomic copies of the counts, which setUpBuffers reads in place of the arrangements
    // themselves.
    arrangedInputs = inputArrangement->numChannels;
    arrangedOutputs = outputArrangement->numChannels;
}

void AM_VST_base::stopEngineReports() {
    ownedEngine->stopTimer();
}

void AM_VST_base::close() {
    stopEngineReports();
}

AM_VST_base::~AM_VST_base() {
    debugLog("AM_VST_base::~AM_VST_base ()");
    guard([&] {
        // The count still includes this instance, so 1 means the last one is going, and only that
        // one saves the assignments.
        if (ownedEngine->getNumInstances() == 1)
            ownedEngine->saveMidiAssignments();
    });
    // Withdrawn before the engine is deleted, so that calls which check the pointer from now on
    // find none and return early.
    audioMan = nullptr;
    ownedEngine.reset();
    debugLog("done AM_VST_base::~AM_VST_base () %s", "AM_PACKAGE_NAME");
}

void AM_VST_base::reportFailure(const char* text) noexcept {
    debugLog("%s", text);
}

intptr_t AM_VST_base::dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    const intptr_t answer = AudioEffectX::dispatcher(request, index, value, pointer, number);

    // The engine may notice a new latency on any thread. Hosts want to hear of it on the one that makes these calls.
    using namespace vst2;
    const bool onAudioThread =
        request == toPlugin::processEvents || request == toPlugin::startProcess || request == toPlugin::stopProcess;
    // Close is left out because the effect is going away and has no latency to announce any more.
    if (!onAudioThread && request != toPlugin::close)
        if (const int32_t latency = newLatency.exchange(-1); latency >= 0 && latency != getAeffect()->initialDelay) {
            setInitialDelay(latency);
            ioChanged();
        }
    return answer;
}

// Processing

void AM_VST_base::suspend() {
    debugLog("AM_VST_base::suspend ()");
    // Only raises a flag; the next block asks for the level, from the thread that processes.
    requeryProcessLevel = true;
    debugLog("done AM_VST_base::suspend ()");
}

void AM_VST_base::resume() {
    AudioEffectX::resume();
    debugLog("AM_VST_base::resume ()");
    if (AM_AudioMan* const engine = audioMan) {
        // Processing holds the same lock, so the reset can't fall into the middle of a block.
        std::lock_guard lock(engine->getInstanceLock());
        engine->reset();
    }
    requeryProcessLevel = true;
    debugLog("done AM_VST_base::resume ()");
}

int32_t AM_VST_base::startProcess() {
    requeryProcessLevel = true;
    return 1;
}

int32_t AM_VST_base::stopProcess() {
    requeryProcessLevel = true;
    return 1;
}

void AM_VST_base::setSampleRate(float rate) {
    // The base class takes over the rate only after the engine has accepted it, which keeps the
    // two from disagreeing.
    if (AM_AudioMan* const engine = audioMan; engine && setEngineSampleRate(*engine, rate))
        AudioEffectX::setSampleRate(rate);
}

void AM_VST_base::process(float** inputs, float** outputs, int32_t frames) {
    // Shared by all instances, so the message is logged once and not for each block.
    static std::atomic<bool> told = false;
    if (!told.exchange(true))
        debugLog("VST2.4 doesn't support process() anymore!");
    processReplacing(inputs, outputs, frames);
}

void AM_VST_base::processReplacing(float** inputs, float** outputs, int32_t frames) {
    processReplacing4109(inputs, outputs, frames);
}

void AM_VST_base::processReplacing4109(float** inputs, float** outputs, int32_t frames) {
    AM_AudioMan* const engine = audioMan;
    // Returning before the exchange below keeps a raised flag for the next real block.
    if (!engine || frames <= 0 || !outputs)
        return;
    // The exchange clears the flag, so the host is normally asked once after a suspend, resume,
    // start or stop. In render mode 1 it is asked before every block, so that the end of an
    // offline render is noticed.
    if (requeryProcessLevel.exchange(false) || engine->getRenderMode() == 1)
        updateProcessLevel();

    const AM_HostTransport transport = askTransport(); // without the lock: the host may have locks of its own

    // The context belongs to whoever holds the lock: a state may be set right now.
    std::lock_guard lock(engine->getInstanceLock());
    AM_ProcessContext& context = *engine->getProcessContext();
    // Lives until the function returns and so covers engine->process. It is active only for a
    // denormalMode above 1.
    const platform::FlushToZero flushToZero(context.denormalMode > 1);
    context.numFrames = frames;
    setUpBuffers(inputs, outputs);
    updateTransport(context, transport);
    engine->process();
}

void AM_VST_base::updateProcessLevel() {
    const int32_t level = getCurrentProcessLevel();
    // The offline level gives 1, levels from 1 up to but not including offline give 0, and
    // everything else gives -1 for unknown.
    audioMan.load()->setRenderMode(level == vst2::levelOffline ? 1 : level >= 1 && level < vst2::levelOffline ? 0 : -1);
}

// Call with the instance lock held and an engine present. The context gets the host's own
// pointers, no samples are copied, so they hold for the current block only.
void AM_VST_base::setUpBuffers(float** inputs, float** outputs) {
    AM_AudioMan& engine = *audioMan;
    AM_ProcessContext& context = *engine.getProcessContext();
    const int32_t inputBuses = isInstrument || !inputs ? 0 : engine.getPluginDescription()->numInputs;
    const bool arranged = arrangementFromHost;

    // Before the host has dealt with arrangements, stereo is assumed; afterwards the arranged
    // count applies. Either way the declared number of inputs is the limit. An arranged count of 1
    // makes copyChannels feed both slots from one channel.
    const int32_t numInputs = inputBuses ? std::min(arranged ? arrangedInputs.load() : 2, getAeffect()->numInputs) : 0;
    copyChannels(context.inputs, inputs, numInputs);
    // The side chain starts at the third channel. With an arrangement the count tells whether it
    // is there; without one it takes a second input bus and a pointer that isn't null. If it is
    // absent, its slots are cleared.
    const bool sideChain = arranged ? numInputs > 2 : inputBuses > 1 && inputs[2];
    copyChannels(context.sideInputs, sideChain ? inputs + 2 : nullptr, sideChain ? 2 : 0);
    copyChannels(context.outputs, outputs, std::min(arranged ? arrangedOutputs.load() : 2, getAeffect()->numOutputs));
}

AM_HostTransport AM_VST_base::askTransport() {
    const VstTimeInfo* time = getTimeInfo(vst2::musicalTime);
    // A host without time information gets the default transport.
    if (!time)
        return {};
    // Both flags are needed: a host that plays but gives no valid quarter position counts as not
    // playing.
    constexpr int32_t playsAt = vst2::playing | vst2::quartersValid;
    return {time->tempo,       time->timeSignatureNumerator, time->timeSignatureDenominator,
            time->ppqPosition, time->barStartPosition,       (time->flags & playsAt) == playsAt};
}

int32_t AM_VST_base::processEvents(const VstEvents& events) {
    // Null entries and events other than MIDI are skipped. The engine is checked here because
    // receiveMidi relies on it.
    if (audioMan)
        for (int32_t i = 0; i < events.count; ++i)
            if (const VstEvent* event = events.list()[i]; event && event->type == vst2::midiEventType)
                receiveMidi(*reinterpret_cast<const VstMidiEvent*>(event));
    return 1;
}

void AM_VST_base::receiveMidi(const VstMidiEvent& event) {
    AM_AudioMan& engine = *audioMan;
    // Data bytes are cut to the 7 bits MIDI allows, while the status byte passes unchanged.
    const unsigned char bytes[] = {event.midi[0], static_cast<unsigned char>(event.midi[1] & 0x7F),
                                   static_cast<unsigned char>(event.midi[2] & 0x7F)};
    // Masking drops the channel: 0xC3 becomes 0xC0, a program change. Every other message goes to
    // the engine, with a negative offset moved to the start of the block.
    if ((bytes[0] & 0xF0) != 0xC0) {
        engine.processMidiData(bytes, std::max(event.deltaFrames, 0));
        return;
    }
    // The host asks for the program's name.
    char name[ProgramName::size] = {};
    // If the engine takes the program, it fills in the name, and state and preset are marked as
    // changed. Otherwise name and marks stay as they were.
    if (engine.setMidiProgram(bytes[1], name)) {
        storeProgramName(name);
        changeMarks->markState();
        changeMarks->markPreset();
    }
}

// Parameters

void AM_VST_base::setParameter(int32_t index, float value) {
    const Parameter parameter = findParameter(index);
    // NaN has to be caught here, since clamp would let it through. A held parameter belongs to the
    // user's gesture, so the host's automation is ignored until it is released.
    if (!parameter || std::isnan(value) || heldParameters->isHeld(parameter.info->ParamID))
        return;
    const AM_ParamInfo& info = *parameter.info;
    const float plain = fromHostValue(info, std::clamp(value, 0.0f, 1.0f));
    {
        // The lock covers the write alone; the mark is set after it is released.
        std::lock_guard lock(parameter.engine->getInstanceLock());
        parameter.engine->setParameterValue(info.ParamID, plain, false);
    }
    changeMarks->markParameter(info.ParamID);
}

float AM_VST_base::getParameter(int32_t index) {
    const Parameter parameter = findParameter(index);
    if (!parameter)
        return 0;
    const float value = parameter.getValue();
    // With a range from 20 to 120, a value of 45 gives 25 / 100 = 0.25. A range of zero can't be
    // divided by, so the value is returned as it is.
    return parameter.getRange() != 0 ? (value - parameter.info->minValue) / parameter.getRange() : value;
}

void AM_VST_base::getParameterLabel(int32_t index, char* text) {
    copyName(text, "unit");
}

void AM_VST_base::getParameterDisplay(int32_t index, char* text) {
    if (!audioMan)
        return copyName(text, "empty");
    const Parameter parameter = findParameter(index);
    if (!parameter)
        return;
    const float value = parameter.getValue();
    if (parameter.info->kind() == AM_Param_Integer) {
        const AM_ValueName* names = nullptr;
        const int count = parameter.engine->getParameterValueStrings(parameter.info->ParamID, names, false);
        // Names are counted from the minimum: with a minimum of 1, the value 3 picks entry 2, the
        // third name. Values outside the list are shown as numbers further down.
        const int entry = static_cast<int>(value - parameter.info->minValue);
        if (names && entry >= 0 && entry < count)
            return copyName(text,
                            std::string_view(names[entry].text, strnlen(names[entry].text, sizeof(AM_ValueName))));
    }
    copyName(text, formatParameterValue(value));
}

void AM_VST_base::getParameterName(int32_t index, char* text) {
    if (!audioMan)
        return copyName(text, "empty");
    const Parameter parameter = findParameter(index);
    if (!parameter)
        return;
    const AM_ObjectNameRecord* module = parameter.engine->getModule(parameter.info->moduleIndex);
    const char* moduleName = module ? module->shortId : "";
    std::string name = AM_STD::formatText("%s: %s", moduleName, parameter.info->name);
    // The module's name stays and only the parameter's is exchanged for its short form. copyName
    // cuts whatever is still too long.
    if (name.size() > size_t(vst2::maxNameLength))
        name = AM_STD::formatText("%s: %s", moduleName, parameter.info->shortName);
    copyName(text, name);
}

// Program and state

void AM_VST_base::storeProgramName(const char* name) {
    programName.set(name);
    updateDisplay();
}

void AM_VST_base::setProgramName(const char* name) {
    char known[vst2::maxNameLength + 1];
    // The host may know only the shortened name. If it hands that back, comparing with the stored
    // name alone would see a difference and replace the full name with the cut one.
    getProgramName(known);
    if (programName.get() == name || std::string_view(known) == name) // hosts give back what they were told
        return;
    storeProgramName(name);
    changeMarks->markProgramName();
}

void AM_VST_base::getProgramName(char* name) {
    constexpr size_t keptOfLongName = 19;
    std::string text = programName.get();
    // Only the answer is shortened, with dots as a sign of it; programName keeps the full text.
    if (text.size() > size_t(vst2::maxNameLength))
        text = cutText(text, keptOfLongName) + "...";
    AM_AudioMan* const engine = audioMan;
    if (engine && std::string_view(engine->getHostName()) == "Tracktion") {
        // Replaced in wide text because the character takes two bytes in UTF-8, and a bytewise
        // exchange could leave half of it behind.
        std::u16string letters = AM_STD::toWide(text);
        for (const char16_t quote : {u'\xAB', u'\xDCAB'}) // the second one from a text that isn't UTF-8
            std::replace(letters.begin(), letters.end(), quote, u'_');
        text = AM_STD::fromWide(letters);
    }
    copyName(name, text);
}

bool AM_VST_base::getProgramNameIndexed(int32_t category, int32_t index, char* text) {
    // Whatever the category and index, the answer is the current program's name.
    getProgramName(text);
    return true;
}

int32_t AM_VST_base::getChunk(void** data, bool isPreset) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return 0;
    std::string header;
    // Only a bank's state gets the header that findProgramName reads in setChunk. The name comes
    // from getProgramName and may be shortened, which setChunk makes up for with the preset's file
    // name.
    if (!isPreset) {
        char name[vst2::maxNameLength + 1];
        getProgramName(name);
        header = AM_STD::formatText("#pgm=%s", name);
    }
    std::string state = engine->getStateInfo(isPreset ? nullptr : header.c_str());

    // The engine has built the state by now, so this lock covers only the exchange of the buffer.
    std::lock_guard lock(chunkLock);
    // One buffer for banks and one for presets. The pointer given to the host stays good until the
    // next request of the same kind, and asking for the other kind doesn't disturb it.
    std::string& chunk = chunks[isPreset];
    chunk = std::move(state);
    if (data)
        *data = chunk.data();
    return static_cast<int32_t>(chunk.size());
}

int32_t AM_VST_base::setChunk(const void* data, int32_t size, bool isPreset) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return 0;
    constexpr int32_t smallest = 8;
    // Eight bytes or fewer hold no state: the call reports success and changes nothing.
    if (!data || size <= smallest)
        return 1;

    const char* const text = static_cast<const char*>(data);
    std::optional<std::string> name = findProgramName({text, static_cast<size_t>(size)});
    // When loading fails, the function leaves before it touches the program's name or sets its own
    // marks.
    if (!hostStates.load(*engine, *changeMarks, {text, static_cast<size_t>(size)}))
        return 0;
    if (name) { // reading the state has named the program after its preset file
        char ofFile[ProgramName::size] = "";
        engine->getPresetFileName(ofFile, sizeof ofFile);
        // The header may hold only a shortened name. If it belongs to the name of the preset's
        // file, the file's complete name is used.
        if (isProgramNameOf(*name, ofFile))
            name = ofFile; // whole
        setProgramName(name->c_str());
        // Needed although storeProgramName does the same: setProgramName returns early for a name
        // it already has, and the host still has to show the loaded state.
        updateDisplay();
    }

    changeMarks->markPreset();
    // The placeholder "..." is no real name, so it is logged and not marked here.
    if (name && programName.get() == "...")
        debugLog("Program Name is ...");
    else if (name)
        changeMarks->markProgramName();
    return 1;
}

// Channels

bool AM_VST_base::getInputProperties(int32_t index, VstPinProperties* properties) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return true;
    const AM_ProcessDescription& description = *engine->getPluginDescription();
    // Counts the channels of all input buses: two buses of two channels allow the indexes 0 to 3.
    if (index >= description.numInputs * description.channelsPerBus)
        return false;
    // Index 2 is the first channel after a stereo main bus, and it gets this label only with two
    // input buses and one output bus.
    const bool sideChain = description.numInputs == 2 && description.numOutputs == 1 && index == 2;
    if (properties)
        describePin(*properties, sideChain ? "%s External Sidechain" : "%s-In%d", description.pluginName, index);
    return true;
}

bool AM_VST_base::getOutputProperties(int32_t index, VstPinProperties* properties) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return true;
    const AM_ProcessDescription& description = *engine->getPluginDescription();
    if (index >= description.numOutputs * description.channelsPerBus)
        return false;
    // Labels count from 1, so index 0 is called "Out1".
    if (properties)
        describePin(*properties, "%s-Out%d", description.pluginName, index + 1);
    return true;
}

bool AM_VST_base::setSpeakerArrangement(const VstSpeakerArrangement* input, const VstSpeakerArrangement* output) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return true;
    if (!input || !output)
        return false;
    const AM_ProcessDescription& description = *engine->getPluginDescription();

    // Copies the host's wish into our arrangement if its channel count lies within the limits. If
    // not, a fresh arrangement for one bus takes its place and the answer is false, so ours never
    // keeps a refused count.
    const auto take = [&](VstSpeakerArrangement& own, const VstSpeakerArrangement& wanted, int32_t least,
                          int32_t most) {
        const bool accepted = wanted.numChannels >= least && wanted.numChannels <= most;
        matchArrangement(own, accepted ? wanted : *allocateArrangement(description.channelsPerBus));
        return accepted;
    };
    // setUpBuffers runs under the same lock, so a block sees both new counts or neither.
    const std::lock_guard lock(engine->getInstanceLock()); // hosts may call from several threads
    // With two input buses of two channels, 0 to 4 inputs are accepted. The output needs at least
    // 1 channel and at most one bus.
    const int32_t mostInputs = description.numInputs * description.channelsPerBus;
    const bool inputTaken = take(*inputArrangement, *input, 0, mostInputs);
    const bool outputTaken = take(*outputArrangement, *output, 1, description.channelsPerBus);
    arrangedInputs = inputArrangement->numChannels;
    arrangedOutputs = outputArrangement->numChannels;
    // From now on setUpBuffers goes by the arranged counts and no longer assumes stereo.
    arrangementFromHost = true;
    debugLog("resulting in SpeakerArrangement %d - %d", arrangedInputs.load(), arrangedOutputs.load());
    // Both sides have been applied before this, so refusing one doesn't undo the other.
    return inputTaken && outputTaken;
}

bool AM_VST_base::getSpeakerArrangement(VstSpeakerArrangement** input, VstSpeakerArrangement** output) {
    *input = inputArrangement.get();
    *output = outputArrangement.get();
    // A host that reads the arrangement is expected to follow it, so it counts like one that set
    // it. The pointers handed out still belong to this object.
    arrangementFromHost = true;
    return true;
}

// Names

bool AM_VST_base::getEffectName(char* text) {
    AM_AudioMan* const engine = audioMan;
    strcpy(text, engine ? engine->getPluginDescription()->pluginName : "empty fx");
    return true;
}

bool AM_VST_base::getVendorString(char* text) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return strcpy(text, "orvi fx");
    debugLog("AM_VST_base::getVendorString (char* text)");
    strcpy(text, engine->getPluginDescription()->makerName);
    debugLog("/ AM_VST_base::getVendorString (char* text)");
    return true;
}

bool AM_VST_base::getProductString(char* text) {
    AM_AudioMan* const engine = audioMan;
    strcpy(text, engine ? engine->getPluginDescription()->productName : "empty fx");
    return true;
}

int32_t AM_VST_base::getVendorVersion() {
    AM_AudioMan* const engine = audioMan;
    return engine ? engine->getPluginDescription()->vendorVersion : 0;
}

int32_t AM_VST_base::getPlugCategory() {
    return isInstrument ? vst2::categorySynth : vst2::categoryEffect;
}

int32_t AM_VST_base::canDo(const char* text) {
    constexpr std::string_view features[] = {"receiveVstEvents", "receiveVstMidiEvent", "receiveVstTimeInfo",
                                             "2in2out",          "plugAsChannelInsert", "plugAsSend"};
    // The comparison is by text, not by pointer. Features not in the list get a plain no, -1, and
    // not the 0 that stands for "don't know".
    return std::find(std::begin(features), std::end(features), text) != std::end(features) ? 1 : -1;
}

// The engine's reports

void AM_VST_base::hostCallback(int32_t type, int32_t value, void* extra) {
    AM_AudioMan* const engine = audioMan;
    if (!engine)
        return;
    const AM_ProcessDescription& description = *engine->getPluginDescription();

    switch (type) {
    case k_HostCall_Parameter:
        // The engine has the value: setting it once more would round it, or undo what the host sets meanwhile.
        if (engine->getParameterInfo(value, false))
            changeMarks->markParameter(value);
        break;
    // The name is read from the engine, as the report's value doesn't carry it. setProgramName
    // then ignores a name that hasn't changed.
    case k_HostCall_PresetName: {
        char name[ProgramName::size] = "";
        engine->getPresetFileName(name, sizeof name);
        setProgramName(name);
        break;
    }
    case k_HostCall_Latency:
        debugLog("%s VST telling %s about %d samples latency", description.pluginName, engine->getHostName(), value);
        // Only stored here, as this may be any thread; dispatcher passes it on. If several reports
        // come in before that, the last one counts.
        newLatency = value;
        break;
    }
}

// The editor's size

int32_t AM_VST_base::getSizedWidth() {
    // Worked out anew on each call and not stored; the editor asks for it while it is closed.
    return scaleToEditor(audioMan, baseWidth);
}

int32_t AM_VST_base::getSizedHeight() {
    return scaleToEditor(audioMan, baseHeight);
}
