// What happens in a block: automation, notes, transport, sound, and what the engine itself has changed.

#include "circuit/HostTransport.h"
#include "circuit/ProcessContext.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "platform/FlushToZero.h"
#include "plugin/vst3/Parameter.h"
#include "plugin/vst3/SharedEngine.h"
#include "plugin/vst3/VST3_Processor.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace vst3;

namespace {

constexpr int engineChannels = 2;

/// Null when the host has no such bus, or gives it no channel of that number.
float* getChannel(const BusBuffers* buses, int32_t numBuses, int32_t channel) {
    const bool exists = buses && numBuses > 0 && buses[0].buffers && channel < buses[0].channels;
    return exists ? buses[0].buffers[channel] : nullptr;
}

/// Hosts hand over buffers with old sound in them, and say of each channel whether it is silent.
void silenceOtherChannels(const ProcessData& data, bool isRendered) {
    const size_t sampleSize = data.sampleSize == sample64 ? sizeof(double) : sizeof(float);
    for (int32_t i = 0; data.outputs && i < data.numOutputs; ++i) {
        BusBuffers& bus = data.outputs[i];
        bus.silenceFlags = 0;
        for (int32_t channel = 0; bus.buffers && channel < bus.channels; ++channel) {
            if (isRendered && i == 0 && channel < engineChannels)
                continue;
            if (bus.buffers[channel])
                std::memset(bus.buffers[channel], 0, static_cast<size_t>(data.frames) * sampleSize);
            if (channel < 64)
                bus.silenceFlags |= uint64_t(1) << channel;
        }
    }
}

AM_HostTransport readTransport(const ProcessContext* context) {
    if (!context)
        return {};
    constexpr uint32_t playsAt = vst3::playing | vst3::quartersValid;
    return {context->tempo,
            context->numerator,
            context->denominator,
            context->projectTimeQuarters,
            context->barPositionQuarters,
            (context->state & playsAt) == playsAt};
}

bool isMidiController(uint32_t id) {
    return id >= k_Vst3_Midi && id - k_Vst3_Midi < 16u * numControllers;
}

float finite(float value) {
    return std::isfinite(value) ? value : 0;
}

/// As MIDI has it: what is touched at all is no release.
float toVelocity(float velocity) {
    const float value = std::clamp(finite(velocity), 0.f, 1.f);
    return value > 0 ? std::max(std::floor(value * 127 + 0.5f), 1.f) : 0;
}

} // namespace

int32_t AM_VST3_Processor::process(ProcessData* data) {
    if (!data)
        return invalidArgument;
    return process4109(*data);
}

int32_t AM_VST3_Processor::process4109(ProcessData& data) {
    bool isRendered = false;
    const bool isPlayable = data.sampleSize == sample32;
    AM_STD::logExceptions([&] {
        if (!engine)
            return;
        const platform::FlushToZero flushToZero;
        if (data.inputEvents) // first, so that a key that goes up as the pedal goes down isn't held
            receiveEvents(*data.inputEvents);
        if (data.inputChanges)
            applyChanges(*data.inputChanges);
        isRendered = isPlayable && render(data);
        sendChanges(data.outputChanges);
    });
    if (data.frames > 0)
        silenceOtherChannels(data, isRendered);
    return !engine ? notInitialised : isPlayable ? ok : isFalse;
}

// Automation

void AM_VST3_Processor::applyChanges(IParameterChanges& changes) {
    const int32_t count = changes.getParameterCount();
    for (int32_t i = 0; i < count; ++i) {
        IParamValueQueue* const queue = changes.getParameterData(i);
        int32_t frame = 0;
        double value = 0;
        const int32_t numPoints = queue ? queue->getPointCount() : 0;
        if (numPoints <= 0)
            continue;
        // Of a parameter only the last one counts; of a controller each is a message.
        const uint32_t id = queue->getParameterId();
        for (int32_t point = isMidiController(id) ? 0 : numPoints - 1; point < numPoints; ++point)
            if (queue->getPoint(point, &frame, &value) == ok && !std::isnan(value))
                applyChange(id, std::clamp(value, 0.0, 1.0), frame);
    }
}

void AM_VST3_Processor::applyChange(uint32_t id, double value, int32_t frame) {
    AM_AudioMan& audioMan = engine->getAudioMan();
    if (id < k_Vst3_Midi) {
        setParameter(id, value);
    } else if (isMidiController(id)) {
        const int channel = static_cast<int>(id - k_Vst3_Midi) / numControllers;
        const int controller = static_cast<int>(id - k_Vst3_Midi) % numControllers;
        if (controller == channelPressure)
            audioMan.handleMidiEvent(AM_Midi_Pressure, channel, -1, static_cast<float>(value), frame);
        else if (controller == pitchBend)
            audioMan.handleMidiEvent(AM_Midi_PitchBend, channel, 0, static_cast<float>(value * 2 - 1), frame);
        else
            audioMan.processMidiController(channel, controller,
                                           static_cast<int>(std::floor(static_cast<float>(value * 127) + 0.5f)), frame);
    } else if (id == k_Vst3_Bypass) {
        audioMan.setBypass(value > 0.5);
    } else {
        AM_STD::debugLog("VST3 got bad parameter %d", id);
    }
}

void AM_VST3_Processor::setParameter(uint32_t id, double value) {
    AM_AudioMan& audioMan = engine->getAudioMan();
    const std::optional<OrviParameter> parameter = OrviParameter::find(audioMan, id);
    if (!parameter)
        return;
    if (engine->refuses(*parameter, value))
        return;
    const int index = parameter->getRecord().ParamID;
    const float plain = static_cast<float>(parameter->toPlain(value));
    engine->noteHostValue(index, plain);
    {
        const std::lock_guard guard(audioMan.getInstanceLock());
        audioMan.setParameterValue(index, plain, false);
    }
    reportParameterChange(index, audioMan.getParameterValue(index, false)); // the engine may have rounded it
    engine->getMarks().markParameter(index);
}

// Notes

void AM_VST3_Processor::receiveEvents(IEventList& events) {
    const int32_t count = events.getEventCount();
    for (int32_t i = 0; i < count; ++i) {
        Event event{};
        if (events.getEvent(i, &event) == ok)
            receiveEvent(event);
    }
}

void AM_VST3_Processor::receiveEvent(const Event& event) {
    const auto sendNote = [&](const auto& note, float velocity) {
        const int id = note.noteId == -1 ? note.channel : note.noteId;
        // Notes are whole keys. A host may leave the tuning out when a note ends, so less than a semitone moves none.
        const float pitch = static_cast<float>(note.pitch) + std::trunc(finite(note.tuning) * 0.01f);
        engine->getAudioMan().handleMidiEvent(AM_Midi_Note, id, pitch, velocity, event.sampleOffset);
    };
    switch (event.type) {
    case noteOnEvent:
        sendNote(event.noteOn, toVelocity(event.noteOn.velocity));
        break;
    case noteOffEvent:
        sendNote(event.noteOff, 0);
        break;
    case polyPressureEvent:
        engine->getAudioMan().handleMidiEvent(AM_Midi_Pressure, event.polyPressure.channel, event.polyPressure.pitch,
                                              finite(event.polyPressure.pressure), event.sampleOffset);
        break;
    }
}

// Sound

/// False when the host has no room for it.
bool AM_VST3_Processor::render(const ProcessData& data) {
    AM_AudioMan& audioMan = engine->getAudioMan();
    // The context belongs to whoever holds the lock: a state may be set right now.
    const std::lock_guard guard(audioMan.getInstanceLock());
    AM_ProcessContext& context = *audioMan.getProcessContext();
    context.numFrames = std::max(data.frames, 0);
    updateTransport(context, readTransport(data.context));
    if (context.numFrames == 0 || !getChannel(data.outputs, data.numOutputs, 0))
        return false;

    std::fill(std::begin(context.inputs), std::end(context.inputs), nullptr);
    std::fill(std::begin(context.sideInputs), std::end(context.sideInputs), nullptr);
    std::fill(std::begin(context.outputs), std::end(context.outputs), nullptr);
    for (int32_t i = 0; i < engineChannels; ++i) {
        if (audioMan.getPluginDescription()->numInputs != 0)
            context.inputs[i] = getChannel(data.inputs, data.numInputs, i);
        context.outputs[i] = getChannel(data.outputs, data.numOutputs, i);
    }
    audioMan.process();
    return true;
}

// What the engine has changed

/// The engine tells of each value that isn't what it was in the last block.
void AM_VST3_Processor::reportParameterChange(int index, float value) {
    if (changeCount < changeQueue.size() && !engine->isKnownToHost(index, value))
        changeQueue[changeCount++] = {index, value};
}

void AM_VST3_Processor::sendChanges(IParameterChanges* changes) {
    for (size_t i = 0; changes && i < changeCount; ++i) {
        const auto [index, value] = changeQueue[i];
        const OrviParameter parameter(engine->getAudioMan().getParameterInfo(index, false));
        const uint32_t id = parameter.getId();
        int32_t position = 0;
        if (IParamValueQueue* const queue = changes->addParameterData(&id, &position))
            queue->addPoint(0, std::clamp(parameter.toNormalized(value), 0.0, 1.0), &position);
        engine->noteHostValue(index, value);
    }
    changeCount = 0;
}
