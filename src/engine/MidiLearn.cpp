/*
 * Turns controller messages into parameter changes and page turns, following a list of assignments
 * copied from the product's map. A message first passes through learn, which assigns its
 * controller to the waiting parameters, and then through drive for each assignment that answers to
 * it. The engine's lock is taken for short steps and released before pages or the host are told.
 * exchange carries what was learned into the map and swaps in a fresh copy when the map's revision
 * has moved on.
 */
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

// For a 14-bit assignment to controller 7, controller 39 brings the low half.
bool isLowHalf(const AM_MidiAssign& assign, int controller) {
    return assign.type == AM_MidiType_Continuous14bit && controller >= lowHalfOffset && controller < 2 * lowHalfOffset;
}

// Messages count channels from 0 and assignments from 1, where 0 answers to every channel.
bool answersTo(const AM_MidiAssign& assign, int channel, int controller) {
    return (assign.channel == 0 || assign.channel == channel + 1) &&
           (assign.controller == controller ||
            (isLowHalf(assign, controller) && assign.controller == controller - lowHalfOffset));
}

/// Small ranges need several steps of an encoder for each whole number.
int getStepsPerUnit(const AM_ParamInfo& info) {
    // A range of 1 gives 10 steps, a range of 40 gives 3, and ranges above 64 give 1.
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
        // With 3 steps per unit and a remainder of 2, two more steps make 4: one unit, and 1
        // stays. Division truncates towards zero, so turning back gathers a negative remainder in
        // the same way.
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
        // Octaves start at -126 here, so an old value of 0 lies in the one from -6. The controller
        // then covers 0.1 to 11.9 semitones above that start, which never leaves the octave.
        const float octave = 12 * std::floor((old + 126) / 12) - 126;
        return octave + 0.1f * (value * 118 / 127 + 1);
    }
    const float range = info.maxValue - info.minValue;
    const float place = range == 0 ? 0 : (old - info.minValue) / range;
    const int position = static_cast<int>(std::floor(place * highestPosition + 0.5f));
    const int keptLowBits = type == AM_MidiType_Continuous14bit ? position & 0x7F : 0;
    // Fine mode replaces the low 7 bits and keeps the high ones; otherwise the value becomes the
    // high 7 bits.
    const int newPosition = mode == AM_MidiMode_Fine ? (position & 0x3F80) | value : keptLowBits | (value << 7);
    // Value 63 gives 8064, exactly the middle of the range, and 126 gives 16128, its end. 127
    // lands beyond it, and getNewValue cuts that.
    return info.minValue + newPosition * range / highestPosition;
}

float getOctave(float semitones) {
    return std::floor((semitones + 120) / 12);
}

float getNewValue(AM_MidiControllerType type, AM_MidiMode mode, const AM_ParamInfo& info, float old, int value,
                  int& remainder) {
    float result;
    // The first kind of encoder sends 1 for a step up and 127 for a step down; the second sends 65
    // and 63.
    if (type == AM_MidiType_Encoder127)
        result = turnEncoder(mode, info, old, value < 64 ? value : value - 128, remainder);
    else if (type == AM_MidiType_Encoder64)
        result = turnEncoder(mode, info, old, value - 64, remainder);
    else
        result = std::min(moveTo(type, mode, info, old, value), info.maxValue);

    if (mode == AM_MidiMode_Integer) {
        // The change is rounded, not the value, so the old fraction survives: from 2.3 towards 4.9
        // gives 5.3.
        result = old + std::floor(result - old + 0.5f);
    } else if (mode == AM_MidiMode_Octaves) {
        // Just the octave changes, not the place within it: from 5 towards 30 gives 29. Where that
        // would leave the range the old value stays, since cutting it would change the place.
        result = old + 12 * (getOctave(result) - getOctave(old));
        if (result < info.minValue || result > info.maxValue)
            return old;
    }
    return result >= info.minValue ? std::min(result, info.maxValue) : info.minValue; // also for NaN
}

} // namespace

// With this room reserved, learn can add assignments without allocating while it holds the lock.
MidiLearn::MidiLearn(AM_AudioMan& engine) : engine(engine) {
    assigns.reserve(MidiAssignMap::maxAssigns + maxLearned);
}

void MidiLearn::handleController(int channel, int controller, int value) {
    learn(channel, controller);

    // One assignment at a time: pages and hosts mustn't be told while the engine is locked.
    for (size_t next = 0;;) {
        AM_MidiAssign assign;
        {
            const std::lock_guard guard(engine.getInstanceLock());
            while (next < assigns.size() && !answersTo(assigns[next], channel, controller))
                ++next;
            if (next >= assigns.size()) // they may have become fewer meanwhile
                return;
            // A copy, because exchange may swap the list as soon as the lock is released.
            assign = assigns[next];
        }
        drive(assign, remainders[next], controller, value);
        ++next;
    }
}

/// Assigns the controller to the parameters that wait for one.
void MidiLearn::learn(int channel, int controller) {
    const std::lock_guard guard(engine.getInstanceLock());
    if (numWaiting > maxLearned - numLearned)
        return; // the timer is late: the controller's next message will do
    const int mode = numWaiting ? engine.getParaMan()->getCoreInteger(k_MidiLearn) : 0;
    for (int i = 0; i < numWaiting; ++i) {
        const int parameter = waiting[i];
        debugLog("Midi Learning %d", parameter);
        debugLog("mode %d", mode);
        if (mode == AM_MidiMode_None || !engine.getParameterInfo(parameter, false))
            continue;
        AM_MidiAssign assign;
        assign.channel = channel + 1;
        assign.controller = controller;
        assign.mode = static_cast<AM_MidiMode>(mode);
        assign.type = static_cast<AM_MidiControllerType>(engine.getParaMan()->getCoreInteger(k_MidiType));
        // Without pages the assignment applies everywhere; otherwise it is bound to the current
        // page and drive ignores it on others.
        assign.page = pages.empty() ? 0 : engine.getPage();
        assign.pageBound = assign.page > 0;
        assign.parameter = parameter;
        debugLog("ch %d, cc %d, page %d, mode %d, type %d, parameter %d", assign.channel, controller, assign.page, mode,
                 assign.type, parameter);
        if (assigns.size() >= MidiAssignMap::maxAssigns)
            continue;
        if (std::find(assigns.begin(), assigns.end(), assign) == assigns.end())
            assigns.push_back(assign);
        learned[numLearned++] = assign; // the editor may just have deleted it from the map
    }
    // Parameters that were skipped above stop waiting too.
    numWaiting = 0;
}

void MidiLearn::drive(const AM_MidiAssign& assign, int& remainder, int controller, int value) {
    // An assignment with a page it isn't bound to brings up that page first; a bound one does
    // nothing until its page is selected.
    if (assign.page && !assign.pageBound)
        engine.setPage(assign.page);
    if (assign.page && assign.pageBound) {
        debugLog("if page %d selected - it is %d", assign.page, engine.getPage());
        if (assign.page != engine.getPage())
            return;
    }
    const bool lowHalf = isLowHalf(assign, controller);
    // Page turns must stay the last modes. A value of 0, as from a button let go, turns no page,
    // and neither does the low half, which would turn a second one.
    if (assign.mode >= AM_MidiMode_PageLeft) {
        if (value > 0 && !lowHalf)
            turnPage(assign.mode);
        return;
    }

    int parameter = assign.parameter;
    {
        const std::lock_guard guard(engine.getInstanceLock());
        AM_MidiMode mode = assign.mode;
        const bool isSelected = mode == AM_MidiMode_Selected || mode == AM_MidiMode_FineSelected;
        if (isSelected)
            parameter = selected;
        const AM_ParamInfo* info = engine.getParameterInfo(parameter, false);
        // Parameter 0 can be assigned directly, but not turned as the selected one.
        if (!info || (isSelected && parameter == 0))
            return;
        engine.selectParameter(parameter);
        // From here on the two selected modes are ordinary ones: fine, or whole steps, which
        // integer parameters get in either case.
        if (isSelected)
            mode = mode == AM_MidiMode_FineSelected && info->kind() != AM_Param_Integer ? AM_MidiMode_Fine
                                                                                        : AM_MidiMode_Integer;
        if (mode == AM_MidiMode_None || mode > AM_MidiMode_Semitone)
            return;
        // Whatever the mode, the low half sets only the low 7 bits, which is what moveTo does in
        // fine mode.
        if (lowHalf) {
            debugLog("rewriting CC to LSB");
            mode = AM_MidiMode_Fine;
        }
        const float old = engine.getParameterValue(parameter, false);
        const float newValue = getNewValue(assign.type, mode, *info, old, value, remainder);
        // While an encoder merely gathers steps in its remainder the value stays the same, and the
        // host hears nothing.
        if (newValue == old)
            return;
        engine.setParameterValue(parameter, newValue, false);
    }
    if (!engine.hasHostCallback())
        debugLog("No Host-Callback!");
    engine.callHostCallback(k_HostCall_Parameter, parameter);
}

void MidiLearn::turnPage(AM_MidiMode mode) {
    int target = 0;
    if (const std::optional<AM_MidiPage> page = getPage(engine.getPage())) {
        const int neighbours[] = {page->left, page->right, page->up, page->down};
        // The neighbours must stand in the order of the modes from AM_MidiMode_PageLeft on.
        target = neighbours[mode - AM_MidiMode_PageLeft];
        if (mode == AM_MidiMode_PageLeft)
            debugLog("we are at page '%s' going LEFT to %d", page->name, target);
        else if (mode == AM_MidiMode_PageRight)
            debugLog("we are at page '%s' going RIGHT to %d", page->name, target);
    }
    // Page 1 is the fallback when there is no neighbour on that side or the current page is
    // unknown.
    engine.setPage(target ? target : 1);
}

std::optional<AM_MidiPage> MidiLearn::getPage(int id) {
    const std::lock_guard guard(engine.getInstanceLock());
    for (const AM_MidiPage& page : pages)
        if (page.id == id)
            return page;
    debugLog("can't find page %d", id);
    return {};
}

// What the editor asks for

void MidiLearn::waitFor(int parameter) {
    const std::lock_guard guard(engine.getInstanceLock());
    if (parameter >= 0 && numWaiting < maxWaiting)
        waiting[numWaiting++] = parameter;
}

void MidiLearn::waitForOnly(int parameter) {
    const std::lock_guard guard(engine.getInstanceLock());
    numWaiting = 0;
    // waitFor takes the same lock again, so it has to be a recursive one.
    waitFor(parameter);
}

bool MidiLearn::isWaiting() {
    const std::lock_guard guard(engine.getInstanceLock());
    return numWaiting > 0;
}

// The product's assignments

bool MidiLearn::exchange() {
    AM_PreferencesAudio* preferences = engine.getPreferences();
    if (!preferences)
        return false;
    MidiAssignMap& map = preferences->getMidiAssignMap();
    if (numLearned == 0 && revision == map.getRevision())
        return false;

    // Timer and editor may be here at once, so what was learned stays until it is in the map.
    std::array<AM_MidiAssign, maxLearned> saving;
    int numSaving, numSavedThen;
    {
        const std::lock_guard guard(engine.getInstanceLock());
        saving = learned;
        numSaving = numLearned;
        numSavedThen = numSaved + numSaving;
    }
    for (int i = 0; i < numSaving; ++i)
        map.learnAssign(saving[i]);

    // The revision is read before the assignments: a change in between makes the next call copy
    // once more, whereas the other order could miss it.
    const int newRevision = map.getRevision();
    const std::vector<AM_MidiAssign> current = map.getAssigns();
    std::vector<AM_MidiPage> newPages = map.getPages();
    std::vector<AM_MidiAssign> newAssigns;
    // As much room as in the constructor, since this vector takes the place of assigns.
    newAssigns.reserve(remainders.size());
    newAssigns.assign(current.begin(), current.end());
    {
        const std::lock_guard guard(engine.getInstanceLock());
        AM_MidiAssign* const first = learned.data();
        // Say numSaved is 10, one thread copies 3 and aims for 13, another copies 5 and aims for
        // 15. If the second finishes first it drops 5, and the first then drops none; the other
        // way round they drop 3 and 2.
        if (const int done = numSavedThen - numSaved; done > 0) {
            std::copy(first + done, first + numLearned, first);
            numLearned -= done;
            numSaved = numSavedThen;
        }
        // Another thread may have put a newer copy in place meanwhile; then this one is discarded.
        if (newRevision > revision) {
            // What was learned since the copy above isn't in the map yet and would stop working
            // without this.
            for (const AM_MidiAssign& assign : std::span(first, numLearned))
                if (std::find(newAssigns.begin(), newAssigns.end(), assign) == newAssigns.end())
                    newAssigns.push_back(assign);
            // The old vectors are freed at the end of the function, after the lock is released.
            assigns.swap(newAssigns);
            pages.swap(newPages);
            // Remainders go by index, and the new list may have another order.
            remainders = {};
            revision = newRevision;
        }
    }
    return numSaving > 0;
}
