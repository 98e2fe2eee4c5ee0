/*
 * Sets up and ends the processor's engine, and answers the host about buses, set-up and state. The
 * engine exists from initialize to terminate, and most calls that need it fail or do nothing
 * outside that time. The controller is to work on the same engine, so its address goes out as a
 * message as soon as there are both an engine and a connection: on connect, or else when the host
 * activates the plug-in. audioPtrSent keeps that to one delivery per connection and engine. State
 * is written from the engine and loaded back through hostStates.
 */
#include "plugin/vst3/VST3_Processor.h"

#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "parameters/ParaMan.h"
#include "plugin/HostName.h"
#include "plugin/ProductEngine.h"
#include "plugin/vst3/Parameter.h"
#include "plugin/vst3/SharedEngine.h"
#include "plugin/vst3/State.h"

#include <cstdio>
#include <string_view>

using namespace vst3;
using AM_STD::debugLog;

// A row of the table in findBus, which holds what differs between buses; getBusInfo fills in the
// rest.
struct AM_VST3_Processor::Bus {
    MediaType media;
    Direction direction;
    int32_t channels;
    const char* name;
};

namespace {

/// The preset that the sound comes from: "Bass.v2o".
std::string getPresetFile(AM_AudioMan& engine) {
    const AM_ParamInfo* const info = engine.findParameterInfo("PCore", "PFile");
    // The text belongs to the engine, so the lock is held until it has been copied into the
    // returned string. A missing parameter or text gives an empty name.
    const std::lock_guard guard(engine.getInstanceLock());
    const void* const text = info ? engine.getParameterText(info->ParamID) : nullptr;
    return text ? static_cast<const char*>(text) : "";
}

} // namespace

AM_VST3_Processor::AM_VST3_Processor(int32_t productCode, const Id& controllerClass)
    : productCode(productCode), controllerClass(controllerClass) {}

AM_VST3_Processor::~AM_VST3_Processor() {
    debugLog("AM_VST3_Processor::~AM_VST3_Processor");
    // For hosts that let go without terminate. After a terminate there is no engine left and this
    // changes nothing.
    endAudioMan();
}

int32_t AM_VST3_Processor::initialize(FUnknown* context) {
    // A second call without terminate in between fails and leaves the running engine alone.
    if (engine)
        return isFalse;
    return answerHost([&] {
        ties.setContext(context);
        createAudioMan();
        return ok;
    });
}

int32_t AM_VST3_Processor::terminate() {
    debugLog("AM_VST3_Processor::terminate");
    endAudioMan();
    ties.cut();
    return ok;
}

void AM_VST3_Processor::createAudioMan() {
    debugLog("INIT AudioProcessor %d", productCode);
    engine = SharedEngine::create(productCode, getHostProgramName().c_str(), "VST3");
    AM_AudioMan& audioMan = engine->getAudioMan();
    // From here on the engine reports its changes to reportParameterChange, until endAudioMan
    // takes the listener away.
    audioMan.getParaMan()->setParameterChangeListener(this);
    if (const std::string preset = getPresetFile(audioMan); preset == "default.v2o" || preset == "...")
        audioMan.setPresetFileName("initialize");
    // Built after the preset's name has been settled, so it starts from the engine as the host
    // will first see it.
    hostStates = HostStates(audioMan);
    debugLog("/ INIT AudioProcessor %d", productCode);
}

// The listener goes before the reference does: an engine that the controller still holds would
// otherwise call a processor that may be gone. Clearing audioPtrSent makes the next engine's
// address go out again.
void AM_VST3_Processor::endAudioMan() {
    if (engine) // the controller may keep it for a while
        engine->getAudioMan().getParaMan()->setParameterChangeListener(nullptr);
    engine.reset();
    audioPtrSent = false;
}

// The controller

int32_t AM_VST3_Processor::connect(IConnectionPoint* other) {
    return answerHost([&] {
        const int32_t result = ties.connect(other);
        // If there is no engine yet or the message fails, the connection still stands, and
        // setActive tries again.
        if (result == ok && engine)
            sendAudioPtr();
        return result;
    });
}

int32_t AM_VST3_Processor::disconnect(IConnectionPoint* other) {
    const int32_t result = ties.disconnect(other);
    if (result == ok)
        audioPtrSent = false; // another controller won't know the engine
    return result;
}

// Needs an engine, which both callers check. A failure leaves audioPtrSent false, so a later call
// repeats the attempt.
bool AM_VST3_Processor::sendAudioPtr() {
    if (audioPtrSent)
        return true;
    // Sent as a number, because that is what the attribute list carries. It means something only
    // within the same process, and it doesn't keep the engine alive. The log shows just its lower
    // 32 bits.
    const auto address = reinterpret_cast<int64_t>(&engine->getAudioMan());
    debugLog("Sending pointer to GUI message via VST3... %X", static_cast<uint32_t>(address));
    const Reference<IMessage> message = ties.makeMessage("audioPtr");
    IAttributeList* const attributes = message ? message->getAttributes() : nullptr;
    if (!attributes) {
        debugLog("allocateMessage() doesn't deliver!");
        return false;
    }
    attributes->setInt("ptr", address);
    audioPtrSent = ties.send(message.get());
    if (!audioPtrSent)
        debugLog("peerConnection is NULL, can not notify");
    return audioPtrSent;
}

int32_t AM_VST3_Processor::notify(IMessage* message) {
    if (!message)
        return invalidArgument;
    return answerHost([&] {
        // Messages without a text are accepted in silence.
        if (const std::string text = getMessageText(*message); !text.empty())
            std::fprintf(stderr, "[AM_VST3_Processor] received: %s\n", text.c_str());
        return ok;
    });
}

// Buses

const AM_VST3_Processor::Bus* AM_VST3_Processor::findBus(int32_t media, int32_t direction, int32_t index) const {
    // Without an engine nothing is found, so before initialize the host counts no buses and
    // getBusInfo fails. There is no row for event outputs, which makes their count 0.
    static constexpr Bus buses[] = {
        {mediaAudio, input, 2, "Stereo In"},
        {mediaAudio, output, 2, "Stereo Out"},
        {mediaEvent, input, 1, "Midi In"},
    };
    for (const Bus& bus : buses) // one of each kind
        if (engine && index == 0 && bus.media == media && bus.direction == direction)
            return &bus;
    return nullptr;
}

int32_t AM_VST3_Processor::getControllerClassId(Id* classId) {
    if (!classId)
        return invalidArgument;
    *classId = controllerClass;
    return ok;
}

int32_t AM_VST3_Processor::getBusCount(int32_t media, int32_t direction) {
    // Each kind has one bus or none, so the bool is the count.
    return findBus(media, direction, 0) != nullptr;
}

int32_t AM_VST3_Processor::getBusInfo(int32_t media, int32_t direction, int32_t index, BusInfo* info) {
    const Bus* const bus = findBus(media, direction, index);
    if (!bus || !info)
        return invalidArgument;
    *info = {.media = media,
             .direction = direction,
             .channels = bus->channels,
             .name = {},
             .type = mainBus,
             .flags = activeByDefault};
    copyText(info->name, bus->name);
    return ok;
}

int32_t AM_VST3_Processor::activateBus(int32_t media, int32_t direction, int32_t index, uint8_t) {
    // Only tells whether the bus exists; the wanted state isn't kept, and process works with the
    // buffers it is given.
    return findBus(media, direction, index) ? ok : invalidArgument;
}

/// Hosts may connect fewer buses than there are; the speakers behind them don't matter.
int32_t AM_VST3_Processor::setBusArrangements(SpeakerArrangement*, int32_t numInputs, SpeakerArrangement*,
                                              int32_t numOutputs) {
    debugLog("AM_VST3_Processor::setBusArrangements %d %d", numInputs, numOutputs);
    if (!engine) {
        debugLog("AudioMan == NULL in AM_VST3_Processor::setBusArrangements");
        return isFalse;
    }
    const AM_ProcessDescription& description = *engine->getAudioMan().getPluginDescription();
    // For an engine with outputs but no inputs, 0 in and 1 out is accepted, while 1 in and 1 out
    // is refused. One with inputs takes 0 to 2 of them.
    const bool outputsFit = description.numOutputs == 0 || (numOutputs >= 1 && numOutputs <= 2);
    const bool inputsFit = numInputs >= 0 && numInputs <= (description.numInputs != 0 ? 2 : 0);
    return outputsFit && inputsFit ? ok : isFalse;
}

int32_t AM_VST3_Processor::getBusArrangement(int32_t direction, int32_t index, SpeakerArrangement* arrangement) {
    if (!arrangement || !findBus(mediaAudio, direction, index))
        return invalidArgument;
    *arrangement = stereo;
    return ok;
}

// Set-up

int32_t AM_VST3_Processor::setActive(uint8_t state) {
    return answerHost([&] {
        ties.sendText(state ? "AM_VST3_Processor::setActive (true)" : "AM_VST3_Processor::setActive (false)");
        if (state && engine) {
            // Does nothing if the address went out on connect.
            sendAudioPtr();
            engine->getAudioMan().reset(); // nothing of what was played before is heard again
        }
        return ok;
    });
}

uint32_t AM_VST3_Processor::getLatencySamples() {
    // Asked anew each time instead of being kept here, as the latency can change while the engine
    // runs.
    return engine ? engine->tellLatency() : 0;
}

int32_t AM_VST3_Processor::setupProcessing(ProcessSetup* setup) {
    if (!setup)
        return invalidArgument;
    if (!engine)
        return notInitialised;
    return answerHost([&] {
        // A rate that the engine won't take ends the call before the mode is stored. Another
        // sample size is turned down only afterwards, when rate and mode are already in use.
        if (!setEngineSampleRate(engine->getAudioMan(), setup->sampleRate))
            return isFalse;
        processMode = setup->mode;
        return setup->sampleSize == sample32 ? ok : isFalse;
    });
}

// State

int32_t AM_VST3_Processor::getState(IBStream* stream) {
    debugLog("getState called on processor");
    if (!stream)
        return invalidArgument;
    if (!engine)
        return notInitialised;
    return answerHost([&] {
        constexpr size_t longestHeader = 63;
        AM_AudioMan& audioMan = engine->getAudioMan();
        // "#pgm=" takes 5 of the 63, which leaves 58 for the name: "#pgm=Bass.v2o" fits whole,
        // longer ones lose their end.
        const std::string header = cutText("#pgm=" + getPresetFile(audioMan), longestHeader);
        debugLog("Save preset with chunk-header %s", header);
        const bool isWritten = writeState(*stream, audioMan.getStateInfo(header.c_str()));
        debugLog("done with getState on processor");
        return isWritten ? ok : isFalse;
    });
}

int32_t AM_VST3_Processor::setState(IBStream* stream) {
    debugLog("setState called on processor");
    if (!stream)
        return invalidArgument;
    if (!engine)
        return notInitialised;
    return answerHost([&] {
        const int32_t result = loadState(*stream, *engine, hostStates);
        // Marked only after a successful load, so a stream that can't be read doesn't pass for a
        // new preset.
        if (result == ok)
            engine->getMarks().markPreset();
        debugLog("done with setState on processor");
        return result;
    });
}
