// MIDI controllers: what the engine itself makes of them, and the parameters and pages they are assigned to.

#include "engine/MidiLearn.h"

#include "engine/AudioMan.h"
#include "engine/PreferencesAudio.h"
#include "foundation/Log.h"
#include "parameters/ParaMan.h"
#include "storage/Filesystem.h"

#include <algorithm>
#include <cmath>
#include <span>

using AM_STD::debugLog;

namespace {

constexpr int lowHalfOffset = 32;      // from a 14-bit controller to the one with its low 7 bits
constexpr int highestPosition = 16128; // 126 * 128: the last value of a 7-bit controller that isn't cut
constexpr int firstChannelMode = 120;  // messages to the whole channel, such as "reset all controllers"

bool isLowHalf(const AM_MidiAssign& assign, int controller) {
    return assign.type == AM_MidiType_Continuous14bit && controller >= lowHalfOffset && controller < 2 * lowHalfOffset;
}

/// Not what keyboards send by themselves: the low half of the bank, and the numbers of registered parameters.
bool isKnob(int controller) {
    return controller != 32 && (controller < 98 || controller > 101);
}

bool answersTo(const AM_MidiAssign& assign, int channel, int controller) {
    return (assign.channel == 0 || assign.channel == channel + 1) &&
           (assign.controller == controller ||
            (isLowHalf(assign, controller) && assign.controller == controller - lowHalfOffset));
}

/// Small ranges need several steps of an encoder for each whole number.
int getStepsPerUnit(const AM_ParamInfo& info) {
    return std::clamp(static_cast<int>(128 / std::max(info.maxValue - info.minValue, 1.f)), 1, 10);
}

float turnEncoder(AM_MidiMode mode, const AM_ParamInfo& info, float old, int steps, int& remainder) {
    switch (mode) {
    case AM_MidiMode_Fine:
        return old + 0.01f * steps;
    case AM_MidiMode_Octaves:
        return old + 12.f * steps;
    case AM_MidiMode_Semitone:
        return old + 0.1f * steps;
    default: {
        const int stepsPerUnit = getStepsPerUnit(info);
        remainder += steps;
        const int units = remainder / stepsPerUnit;
        remainder %= stepsPerUnit;
        return old + units;
    }
    }
}

/// A position has 14 bits; what the controller doesn't send stays as it is.
float moveTo(AM_MidiControllerType type, AM_MidiMode mode, const AM_ParamInfo& info, float old, int value) {
    if (mode == AM_MidiMode_Semitone) {
        const float octave = 12 * std::floor((old + 126) / 12) - 126;
        return octave + 0.1f * (value * 118 / 127 + 1);
    }
    // In ranges as wide below 0 as above, the detent in the middle of a fader (64) means 0.
    const bool hasDetent = info.minValue < 0 && info.minValue == -info.maxValue;
    const int middle = hasDetent ? 64 << 7 : highestPosition / 2;
    const int aboveMiddle = hasDetent ? 63 << 7 : highestPosition / 2;
    const float halfRange = (info.maxValue - info.minValue) / 2;
    const float place = halfRange == 0 ? 0 : (old - info.minValue) / halfRange - 1;
    const int position = middle + static_cast<int>(std::floor(place * (place > 0 ? aboveMiddle : middle) + 0.5f));
    const int keptLowBits = type == AM_MidiType_Continuous14bit ? position & 0x7F : 0;
    const int newPosition = mode == AM_MidiMode_Fine ? (position & 0x3F80) | value : keptLowBits | (value << 7);
    const int distance = newPosition - middle;
    return info.minValue + halfRange + distance * halfRange / (distance > 0 ? aboveMiddle : middle);
}

float getOctave(float semitones) {
    return std::floor((semitones + 120) / 12);
}

float getNewValue(AM_MidiControllerType type, AM_MidiMode mode, const AM_ParamInfo& info, float old, int value,
                  int& remainder) {
    float result;
    if (type == AM_MidiType_Encoder127)
        result = turnEncoder(mode, info, old, value < 64 ? value : value - 128, remainder);
    else if (type == AM_MidiType_Encoder64)
        result = turnEncoder(mode, info, old, value - 64, remainder);
    else
        result = std::min(moveTo(type, mode, info, old, value), info.maxValue);

    if (mode == AM_MidiMode_Integer) {
        result = old + std::floor(result - old + 0.5f);
    } else if (mode == AM_MidiMode_Octaves) {
        result = old + 12 * (getOctave(result) - getOctave(old));
        if (result < info.minValue || result > info.maxValue)
            return old;
    }
    return result >= info.minValue ? std::min(result, info.maxValue) : info.minValue; // also for NaN
}

} // namespace

void AM_AudioMan::processMidiController(int channel, int controller, int value, int timestamp) {
    const float number = static_cast<float>(controller);
    switch (controller) {
    case 0:
        midiBank = value;
        debugLog("MidiBankSelect %d", value);
        return;
    case 1:
        handleMidiEvent(AM_Midi_ModWheel, channel, number, value / 127.f, timestamp);
        break;
    case 64:
        return handleMidiEvent(AM_Midi_Sustain, channel, number, static_cast<float>(value), timestamp);
    case 121: // "reset all controllers"
        return handleMidiEvent(AM_Midi_Sustain, channel, 64, 0, timestamp);
    case 120: // "all sound off", for which panic buttons stand as well
    case 123:
        return handleMidiEvent(AM_Midi_AllNotesOff, channel, 123, static_cast<float>(value), timestamp);
    }
    if (controller >= firstChannelMode)
        return;
    handleMidiEvent(AM_Midi_Controller, channel, number, value / 127.f, timestamp);
    if (isKnob(controller))
        learnController(channel, controller);

    // One assignment at a time: pages and hosts mustn't be told while the engine is locked.
    for (size_t next = 0;;) {
        AM_MidiAssign assign;
        {
            const std::lock_guard guard(instanceLock);
            const auto& assigns = midiLearn.assigns;
            while (next < assigns.size() && !answersTo(assigns[next], channel, controller))
                ++next;
            if (next >= assigns.size()) // they may have become fewer meanwhile
                return;
            assign = assigns[next];
        }
        driveParameter(assign, midiLearn.remainders[next], controller, value);
        ++next;
    }
}

/// Assigns the controller to the parameters that wait for one.
void AM_AudioMan::learnController(int channel, int controller) {
    const std::lock_guard guard(instanceLock);
    if (midiLearn.numWaiting > AM_MidiLearnState::maxLearned - midiLearn.numLearned)
        return; // the timer is late: the controller's next message will do
    const int mode = midiLearn.numWaiting ? paraMan->getCoreInteger(k_MidiLearn) : 0;
    for (int i = 0; i < midiLearn.numWaiting; ++i) {
        const int parameter = midiLearn.waiting[i];
        debugLog("Midi Learning %d", parameter);
        debugLog("mode %d", mode);
        if (mode == AM_MidiMode_None || !getParameterInfo(parameter, false))
            continue;
        AM_MidiAssign assign;
        assign.channel = channel + 1;
        assign.controller = controller;
        assign.mode = static_cast<AM_MidiMode>(mode);
        assign.type = static_cast<AM_MidiControllerType>(paraMan->getCoreInteger(k_MidiType));
        assign.page = midiLearn.pages.empty() ? 0 : getPage();
        assign.pageBound = assign.page > 0;
        assign.parameter = parameter;
        debugLog("ch %d, cc %d, page %d, mode %d, type %d, parameter %d", assign.channel, controller, assign.page, mode,
                 assign.type, parameter);
        auto& assigns = midiLearn.assigns;
        if (assigns.size() >= MidiAssignMap::maxAssigns)
            continue;
        if (std::find(assigns.begin(), assigns.end(), assign) == assigns.end())
            assigns.push_back(assign);
        midiLearn.learned[midiLearn.numLearned++] = assign; // the editor may just have deleted it from the map
    }
    midiLearn.numWaiting = 0;
}

void AM_AudioMan::driveParameter(const AM_MidiAssign& assign, int& remainder, int controller, int value) {
    if (assign.page && !assign.pageBound)
        setPage(assign.page);
    if (assign.page && assign.pageBound) {
        debugLog("if page %d selected - it is %d", assign.page, getPage());
        if (assign.page != getPage())
            return;
    }
    const bool lowHalf = isLowHalf(assign, controller);
    if (assign.mode >= AM_MidiMode_PageLeft) {
        if (value > 0 && !lowHalf)
            turnPage(assign.mode);
        return;
    }

    int parameter = assign.parameter;
    {
        const std::lock_guard guard(instanceLock);
        AM_MidiMode mode = assign.mode;
        const bool isSelected = mode == AM_MidiMode_Selected || mode == AM_MidiMode_FineSelected;
        if (isSelected)
            parameter = currentParameter;
        const AM_ParamInfo* info = getParameterInfo(parameter, false);
        if (!info || (isSelected && parameter == 0))
            return;
        selectParameter(parameter);
        if (isSelected)
            mode = mode == AM_MidiMode_FineSelected && info->kind() != AM_Param_Integer ? AM_MidiMode_Fine
                                                                                        : AM_MidiMode_Integer;
        if (mode == AM_MidiMode_None || mode > AM_MidiMode_Semitone)
            return;
        if (lowHalf) {
            debugLog("rewriting CC to LSB");
            mode = AM_MidiMode_Fine;
        }
        const float old = getParameterValue(parameter, false);
        const float newValue = getNewValue(assign.type, mode, *info, old, value, remainder);
        if (newValue == old)
            return;
        setParameterValue(parameter, newValue, false);
    }
    if (!hostCallback)
        debugLog("No Host-Callback!");
    callHostCallback(k_HostCall_Parameter, parameter);
}

void AM_AudioMan::turnPage(AM_MidiMode mode) {
    int target = 0;
    if (const std::optional<AM_MidiPage> page = getMidiPage(getPage())) {
        const int neighbours[] = {page->left, page->right, page->up, page->down};
        target = neighbours[mode - AM_MidiMode_PageLeft];
        if (mode == AM_MidiMode_PageLeft)
            debugLog("we are at page '%s' going LEFT to %d", page->name, target);
        else if (mode == AM_MidiMode_PageRight)
            debugLog("we are at page '%s' going RIGHT to %d", page->name, target);
    }
    setPage(target ? target : 1);
}

std::optional<AM_MidiPage> AM_AudioMan::getMidiPage(int id) {
    const std::lock_guard guard(instanceLock);
    for (const AM_MidiPage& page : midiLearn.pages)
        if (page.id == id)
            return page;
    debugLog("can't find page %d", id);
    return {};
}

// What the editor asks for

void AM_AudioMan::setMidiLearnParameter(int parameter) {
    const std::lock_guard guard(instanceLock);
    midiLearn.numWaiting = 0;
    addMidiLearnParameter(parameter);
}

void AM_AudioMan::addMidiLearnParameter(int parameter) {
    const std::lock_guard guard(instanceLock);
    if (parameter >= 0 && midiLearn.numWaiting < AM_MidiLearnState::maxWaiting)
        midiLearn.waiting[midiLearn.numWaiting++] = parameter;
}

bool AM_AudioMan::isLearningMidi() {
    const std::lock_guard guard(instanceLock);
    return midiLearn.numWaiting > 0;
}

void AM_AudioMan::removeMidiAssignment(int parameter) {
    exchangeMidiAssignments();
    if (AM_PreferencesAudio* preferences = getPreferences())
        preferences->getMidiAssignMap().removeAssignsOfParameter(parameter);
    saveMidiAssignments();
}

void AM_AudioMan::clearMidiAssignments() {
    exchangeMidiAssignments();
    if (AM_PreferencesAudio* preferences = getPreferences())
        preferences->getMidiAssignMap().setNumberOfMIDIassigns(0);
    saveMidiAssignments();
}

// The product's assignments

/// Gives the product what was learned here, and takes over what has changed there. True when something was learned.
bool AM_AudioMan::exchangeMidiAssignments() {
    AM_PreferencesAudio* preferences = getPreferences();
    if (!preferences)
        return false;
    MidiAssignMap& map = preferences->getMidiAssignMap();
    if (midiLearn.numLearned == 0 && midiLearn.revision == map.getRevision())
        return false;

    // Timer and editor may be here at once, so what was learned stays until it is in the map.
    std::array<AM_MidiAssign, AM_MidiLearnState::maxLearned> learned;
    int numLearned, numSaved;
    {
        const std::lock_guard guard(instanceLock);
        learned = midiLearn.learned;
        numLearned = midiLearn.numLearned;
        numSaved = midiLearn.numSaved + numLearned;
    }
    for (int i = 0; i < numLearned; ++i)
        map.learnAssign(learned[i]);

    const int revision = map.getRevision();
    const std::vector<AM_MidiAssign> current = map.getAssigns();
    std::vector<AM_MidiPage> pages = map.getPages();
    std::vector<AM_MidiAssign> assigns;
    assigns.reserve(midiLearn.remainders.size());
    assigns.assign(current.begin(), current.end());
    {
        const std::lock_guard guard(instanceLock);
        AM_MidiAssign* const first = midiLearn.learned.data();
        if (const int done = numSaved - midiLearn.numSaved; done > 0) {
            std::copy(first + done, first + midiLearn.numLearned, first);
            midiLearn.numLearned -= done;
            midiLearn.numSaved = numSaved;
        }
        if (revision > midiLearn.revision) {
            for (const AM_MidiAssign& assign : std::span(first, midiLearn.numLearned))
                if (std::find(assigns.begin(), assigns.end(), assign) == assigns.end())
                    assigns.push_back(assign);
            midiLearn.assigns.swap(assigns);
            midiLearn.pages.swap(pages);
            midiLearn.remainders = {};
            midiLearn.revision = revision;
        }
    }
    return numLearned > 0;
}

void AM_AudioMan::saveMidiAssignments() {
    AM_PreferencesAudio* preferences = getPreferences();
    if (!preferences)
        return;
    exchangeMidiAssignments();
    if (preferences->getMidiAssignMap().isSaved())
        return; // an engine that is only asked what it is writes nothing
    preferences->saveMidiAssignMap(*getFilesystem(), *this, interCom);
    writeMidiBankCache();
}

// Modulation routes

/// Sorts the routes into the lists of the circuits that apply and restore them. Runs between two blocks.
void AM_AudioMan::updateControllerSources() {
    const auto circuits = std::span(context->circuitObjects, context->circuitCount);
    std::fill_n(context->applyCounts, context->circuitCount, 0);
    std::fill_n(context->restoreCounts, context->circuitCount, 0);
    for (int i = 0; i < context->routeCapacity; ++i) {
        AM_ModRoute& route = context->routes[i];
        const AM_ParamInfo* info = getParameterInfo(route.target, false);
        if (!info || info->kind() != AM_Param_Continuous)
            continue;
        // The circuit whose modules the target is one of
        auto owner = circuits.end();
        for (const AM_Tree* node = getModuleObject(info->moduleIndex); node && owner == circuits.end();
             node = node->getParent())
            owner =
                std::find(circuits.begin(), circuits.end(), static_cast<const AM_AudioObject*>(node)->getObjectIndex());
        // The last circuit that starts before the target runs
        const auto next = std::upper_bound(circuits.begin(), circuits.end(), info->moduleIndex);
        if (owner == circuits.end() || next == circuits.begin())
            continue;
        const auto append = [&](int32_t* lists, int32_t* counts, auto circuit) {
            const auto number = circuit - circuits.begin();
            lists[number * context->routeCapacity + counts[number]++] = i;
        };
        append(context->applyLists, context->applyCounts, next - 1);
        append(context->restoreLists, context->restoreCounts, owner);
        route.targetValue = static_cast<float*>(paraMan->getParamPointer(info->ParamID));
        route.minimum = info->minValue;
        route.maximum = info->maxValue;
        route.scale = (info->maxValue - info->minValue) * 0.01f;
    }
}
