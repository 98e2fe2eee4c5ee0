// The parameters as hosts list them: the engine's, the program, every controller of every MIDI channel, the bypass.

#include "engine/AudioMan.h"
#include "foundation/Format.h"
#include "foundation/Unicode.h"
#include "plugin/HostValue.h"
#include "plugin/vst3/Parameter.h"
#include "plugin/vst3/SharedEngine.h"
#include "plugin/vst3/Units.h"
#include "plugin/vst3/VST3_Controller.h"
#include "plugin/vst3/VST3_ViewInterface.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace vst3;

namespace {

// The offset of a controller's id from k_Vst3_Midi is channel * numControllers + controller, the
// same sum that getMidiControllerAssignment makes and the processor takes apart. A change of
// numControllers therefore moves the ids of the channels after the first and the list place of the
// bypass.
constexpr int numMidiParameters = 16 * numControllers;

/// One that only hosts know.
struct HostParameter {
    const char *title, *shortTitle, *units;
    int32_t stepCount, unit, flags;
};
/// Does nothing, but projects know its number. Marked as what its name says it would give hosts three presets to offer.
constexpr HostParameter programParameter{"ProgramChange", "ProgramChange", "", 2, programUnit, 0};
constexpr HostParameter midiParameter{"MidiController", "", "Midi", 0, midiUnit, 0};
constexpr HostParameter bypassParameter{"Bypass", "", "", 1, 0, isBypass};

// Whatever is neither program nor bypass counts as a MIDI controller here, so callers rule out
// unknown ids and those of the engine first.
const HostParameter& findHostParameter(uint32_t id) {
    return id == k_Vst3_Program ? programParameter : id == k_Vst3_Bypass ? bypassParameter : midiParameter;
}

// The controllers share one description, so in the host's list they differ by id alone.
ParameterInfo describe(uint32_t id) {
    const HostParameter& parameter = findHostParameter(id);
    ParameterInfo info{};
    info.id = id;
    copyText(info.title, parameter.title);
    copyText(info.shortTitle, parameter.shortTitle);
    copyText(info.units, parameter.units);
    info.stepCount = parameter.stepCount;
    info.unit = parameter.unit;
    info.flags = parameter.flags;
    return info;
}

// Cuts 0 to 1 into stepCount + 1 equal parts. With stepCount 2, 0.5 * 3 = 1.5 gives step 1, while
// 1.0 * 3 = 3 would be one too many and is clamped to 2.
int getStep(double value, int32_t stepCount) {
    return std::clamp(static_cast<int>(value * (stepCount + 1)), 0, stepCount);
}

// The bypass is on above 0.5 and not at it, the same limit that the processor's applyChange uses.
// Other values get four decimals: 0.5 becomes "0.5000".
std::string toString(uint32_t id, double value) {
    if (id == k_Vst3_Bypass)
        return value > 0.5 ? "On" : "Off";
    return AM_STD::formatText("%.4f", value);
}

double normalize(const AM_ParamInfo& parameter, float value) {
    return std::clamp(OrviParameter(&parameter).toNormalized(value), 0.0, 1.0);
}

std::optional<double> fromString(uint32_t id, const std::string& text) {
    // The texts of the steps are tried before plain numbers, which is how "On" finds step 1 of 1
    // and becomes 1.0. A stepCount of 0 skips the loop and with it the division.
    const int32_t stepCount = findHostParameter(id).stepCount;
    for (int32_t step = 0; stepCount > 0 && step <= stepCount; ++step)
        if (const double value = static_cast<double>(step) / stepCount; toString(id, value) == text)
            return value;
    return readNumber(text);
}

} // namespace

/// The place in the list, for parameters that exist.
int AM_VST3_Controller::findIndex(uint32_t id) const {
    // The list has the engine's parameters first, then the program, the controllers and last the
    // bypass. With 100 engine parameters the program is 100, the first controller 101 and the
    // bypass 101 + numMidiParameters. getParameterInfo reads the same order backwards and
    // forgetHostValues sizes the list by it, so the three have to change together.
    const std::shared_ptr<SharedEngine> current = getEngine();
    if (!current)
        return -1;
    AM_AudioMan& audioMan = current->getAudioMan();
    const int program = audioMan.getNumParameters(false), firstMidi = program + 1;
    if (id < k_Vst3_Midi) {
        const auto parameter = OrviParameter::find(audioMan, id);
        // The place is the engine's own number for the parameter, not the id that the host uses.
        return parameter ? parameter->getRecord().ParamID : -1;
    }
    if (id == k_Vst3_Program)
        return program;
    if (id == k_Vst3_Bypass)
        return audioMan.hasBypassParameter() ? firstMidi + numMidiParameters : -1;
    // The id is at least k_Vst3_Midi by now, so the difference can't wrap below zero.
    return id - k_Vst3_Midi < numMidiParameters ? firstMidi + static_cast<int>(id - k_Vst3_Midi) : -1;
}

int32_t AM_VST3_Controller::getParameterCount() {
    // Comes before the lock is taken, because it may lead to a call to the host, which may call
    // back into this object.
    passOnLatency();
    const std::lock_guard guard(lock);
    return static_cast<int32_t>(values.size());
}

int32_t AM_VST3_Controller::getParameterInfo(int32_t index, ParameterInfo* info) {
    const std::shared_ptr<SharedEngine> current = getEngine();
    if (!info || !current || index < 0 || index >= getParameterCount())
        return invalidArgument;
    return answerHost([&] {
        AM_AudioMan& audioMan = current->getAudioMan();
        // Place program + 1 gives midi 0, the first controller. The count checked above includes a
        // bypass only if the engine has one, so what lies beyond the controllers can only be that.
        const int program = audioMan.getNumParameters(false), midi = index - program - 1;
        if (index < program) {
            const AM_ParamInfo& record = *audioMan.getParameterInfo(index, false);
            OrviParameter(&record).getInfo(*info);
            // Replaces the title that getInfo has set, so that parameters of the same name in
            // different modules can be told apart.
            if (const AM_ObjectNameRecord* const module = audioMan.getModule(record.moduleIndex))
                copyText(info->title, AM_STD::formatText("%s: %s", module->shortId, record.name));
        } else if (index == program)
            *info = describe(k_Vst3_Program);
        else
            *info = describe(midi < numMidiParameters ? k_Vst3_Midi + static_cast<uint32_t>(midi) : k_Vst3_Bypass);
        return ok;
    });
}

/// From now on a host reads what the engine has, also while what it has set before is on its way there.
void AM_VST3_Controller::forgetHostValues() {
    const std::shared_ptr<SharedEngine> current = getEngine();
    if (!current)
        return;
    AM_AudioMan& audioMan = current->getAudioMan();
    const auto count = static_cast<size_t>(audioMan.getNumParameters(false));
    const std::lock_guard guard(lock);
    // The bool adds one place if there is a bypass. New places start at 0; the fill below touches
    // the engine's part alone, since for the others the value kept here is the only one this class
    // has.
    values.resize(count + 1 + numMidiParameters + audioMan.hasBypassParameter());
    std::fill_n(values.begin(), count, ofEngine);
}

double AM_VST3_Controller::getParamNormalized(uint32_t id) {
    passOnLatency();
    const int index = findIndex(id);
    // Stays null for program, controllers and bypass, which makes the rest of the method return
    // the stored value as it is.
    const std::shared_ptr<SharedEngine> current = id < k_Vst3_Midi ? getEngine() : nullptr;
    double value = 0;
    {
        const std::lock_guard guard(lock);
        // Checked under the lock, as the list may have got another size since findIndex worked out
        // the place.
        if (index < 0 || index >= static_cast<int>(values.size()))
            return 0;
        double& hostValue = values[static_cast<size_t>(index)];
        if (current && current->getHeldParameters().isHeld(index)) // the engine has refused what was on its way there
            hostValue = ofEngine;
        value = hostValue;
    }
    if (current) {
        AM_AudioMan& audioMan = current->getAudioMan();
        const float engineValue = audioMan.getParameterValue(index, false);
        const double normalised = normalize(*audioMan.getParameterInfo(index, false), engineValue);
        // NaN is the mark for "ask the engine". Otherwise the host gets back what it has set, even
        // if no block has taken it to the engine yet.
        if (std::isnan(value))
            value = normalised;
        // Only if both agree does the host know the engine's value. While a change is still on its
        // way they differ, and nothing is noted.
        if (value == normalised)
            current->noteHostValue(index, engineValue);
    }
    return value;
}

int32_t AM_VST3_Controller::setParamNormalized(uint32_t id, double value) {
    return answerHost([&] {
        const int index = findIndex(id);
        // A NaN stored in the list would read as the mark ofEngine.
        if (index < 0 || std::isnan(value))
            return isFalse;
        value = std::clamp(value, 0.0, 1.0);
        const std::shared_ptr<SharedEngine> current = getEngine();
        const auto parameter = current ? OrviParameter::find(current->getAudioMan(), id) : std::nullopt;
        // The host is told ok, but the list keeps its old entry and the editor isn't told.
        if (parameter && current->refuses(*parameter, value))
            return ok;
        {
            const std::lock_guard guard(lock);
            if (index >= static_cast<int>(values.size()))
                return isFalse;
            values[static_cast<size_t>(index)] = value;
        }
        // The lock is free again here, since the view is somebody else's code. The engine isn't
        // set in this method: that happens in the processor's setParameter, when the value comes
        // with a block.
        if (parameter)
            showHostValue(*current, parameter->getRecord(), value);
        passOnLatency();
        return ok;
    });
}

void AM_VST3_Controller::showHostValue(SharedEngine& current, const AM_ParamInfo& parameter, double value) {
    const Reference<AM_VST3_ViewInterface> shown = getView();
    // The mark is for a view that hasn't taken the value itself. Without a view there is neither.
    if (shown && !shown->showHostValue(parameter.ParamID, fromHostValue(parameter, value)))
        current.getMarks().markParameter(parameter.ParamID);
}

// Texts and plain values

int32_t AM_VST3_Controller::getParamStringByValue(uint32_t id, double value, char16_t* text) {
    // NaN has to go before the clamp, which would let it through.
    if (!text || std::isnan(value) || findIndex(id) < 0)
        return isFalse;
    return answerHost([&] {
        const auto parameter = OrviParameter::find(getEngine()->getAudioMan(), id);
        value = std::clamp(value, 0.0, 1.0);
        Text answer;
        copyText(answer, parameter ? parameter->toString(value) : toString(id, value));
        // Copies the whole array and not just the characters in use, so the host's buffer must
        // have room for a complete Text.
        std::memcpy(text, answer, sizeof answer);
        return ok;
    });
}

int32_t AM_VST3_Controller::getParamValueByString(uint32_t id, char16_t* text, double* value) {
    if (!text || !value || findIndex(id) < 0)
        return isFalse;
    return answerHost([&] {
        const auto parameter = OrviParameter::find(getEngine()->getAudioMan(), id);
        const std::string typed = AM_STD::fromWide(text);
        const std::optional<double> read = parameter ? parameter->fromString(typed) : fromString(id, typed);
        // If the text can't be read, the host's value stays untouched.
        if (read)
            *value = *read;
        return read ? ok : isFalse;
    });
}

double AM_VST3_Controller::normalizedParamToPlain(uint32_t id, double value) {
    const std::shared_ptr<SharedEngine> current = getEngine();
    const auto parameter = current ? OrviParameter::find(current->getAudioMan(), id) : std::nullopt;
    if (parameter)
        return parameter->toPlain(value);
    // Only the program has steps to count: 0.5 becomes 1. NaN is kept from getStep, whose cast to
    // int isn't defined for it.
    return id == k_Vst3_Program && !std::isnan(value) ? getStep(value, programParameter.stepCount) : value;
}

double AM_VST3_Controller::plainParamToNormalized(uint32_t id, double value) {
    const std::shared_ptr<SharedEngine> current = getEngine();
    const auto parameter = current ? OrviParameter::find(current->getAudioMan(), id) : std::nullopt;
    if (parameter)
        return parameter->toNormalized(value);
    // Step 1 of 2 gives 0.5, which getStep turns back into 1.
    return id == k_Vst3_Program ? value / programParameter.stepCount : value;
}
