/*
 * Implements the parameter manager's own parameters and its services for those of other modules.
 * The own ones share one index range, which describeOwn splits into pad axes, pad assignments,
 * usage meters, matrix slots and core parameters. Changed values arrive in parameterChanged, which
 * may correct them before it updates pads, routes or the host. Usage of modulation sources is
 * counted in modSourceHolds and shown to the engine as bits in the context. prepareMeters has to
 * run before a change listener is set or refreshMeters is called, because it sizes the list of
 * last reported values.
 */
#include "parameters/ParaMan.h"

#include "circuit/Circuit.h"
#include "circuit/EngineServices.h"
#include "circuit/ModUsage.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "parameters/CustomParamTable.h"
#include "parameters/ParamKeyWords.h"
#include "parameters/SharedCell.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

// Marks a hold that counting must leave alone: releaseModSource doesn't change it and
// updateModSourceUsage doesn't reset it.
constexpr int k_HeldForGood = 255;
constexpr int k_MaxModSources = 64;

} // namespace

AM_ParaMan::AM_ParaMan(AM_EngineServices* owner, int xyPads, int xyTargets, int matrixSlots)
    : AM_ParameterInterface(owner, "PCore: Core"), numXY(std::clamp(xyPads, 0, 8)),
      numXYTargets(std::max(xyTargets, 0)), numMatrix(std::max(matrixSlots, 0)),
      keyWords(std::make_shared<ParamKeyWords>(*this, *owner)) {
    AM_STD::debugLog("Starting REVISION %d", k_BuildRevision);
    for (int i = 0; i < k_NumCoreParams; i++) {
        const AM_ParamInfo& info = k_CoreParameters[i].info;
        if (info.type == AM_Param_Integer)
            coreValues[i].integer = static_cast<int32_t>(info.defaultValue);
        else if (info.type == AM_Param_Continuous || info.type == AM_Param_Meter)
            coreValues[i].real = info.defaultValue;
    }
    xyAssignments.resize(numXY * numXYTargets);
    // Zero sizes select the minimum sizes. All text buffers have to exist before
    // setDefaultPresetName writes into one of them.
    setTextBufferSizes(0, 0, 0, 0, 0, 0);
    for (AM_CoreParam text : {k_PatchFolder, k_PatchFile, k_GuiFile, k_CoreName, k_MidiA, k_MidiP})
        growCoreText(text, k_CoreParameters[text].info.capacity());
    setDefaultPresetName();
    configure(AM_Type_ParaMan, getFirstCoreIndex() + k_NumCoreParams, 0, 0, 0);
}

AM_ParaMan::~AM_ParaMan() = default;

int AM_ParaMan::getParameterBlockSize() {
    return sizeof(int32_t); // nothing is kept there, but messages know modules by their block
}

// Adds up the groups in front of the core parameters: per axis its own value and three parameters
// for each target, then two usage meters and five parameters per matrix slot. With 2 axes, 4
// targets and 6 matrix slots that is 2 * 13 + 2 + 30 = 58. It has to agree with the order in
// describeOwn.
int AM_ParaMan::getFirstCoreIndex() const {
    return numXY * (3 * numXYTargets + 1) + 2 + 5 * numMatrix;
}

// Takes off the size of each group until the index falls into one. With 2 axes and 4 targets,
// index 17 becomes 15 behind the axes: axis 15 / 12 = 1, slot 15 / 3 % 4 = 1, item 0, so it is the
// target of the second slot of the second axis. The index counts from this module's first
// parameter.
AM_ParaMan::OwnParameter AM_ParaMan::describeOwn(int index) const {
    if (index < numXY)
        return {OwnParameter::Axis, index, 0, 0};
    index -= numXY;
    if (index < 3 * numXY * numXYTargets)
        return {OwnParameter::Assignment, index / (3 * numXYTargets), index / 3 % numXYTargets, index % 3};
    index -= 3 * numXY * numXYTargets;
    if (index < 2)
        return {OwnParameter::Usage, index, 0, 0};
    index -= 2;
    if (index < 5 * numMatrix)
        return {OwnParameter::Matrix, index / 5, 0, index % 5};
    return {OwnParameter::Core, index - 5 * numMatrix, 0, 0};
}

void AM_ParaMan::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_ReadModulePreset && data) {
        readModulePreset(value, static_cast<const char*>(data));
        releaseHostCalls();
    } else if (message == AM_Message_PatchVersion) {
        // Quiet, since the version came in as a message and mustn't be sent out as another one.
        setPatchVersion(value, true);
    }
    AM_AudioObject::receiveMessage(sender, message, value, data);
}

void AM_ParaMan::readModulePreset(int module, const char* text) {
    readSetting(text, static_cast<int>(std::strlen(text)), k_Setting_Module, {.module = module});
}

// The result lies in a member that the next call overwrites, so a caller that needs it for longer
// has to copy it.
AM_ParamInfo* AM_ParaMan::getParameterInfo(int index) {
    if (index < 0 || index >= numParameters)
        return nullptr;
    const OwnParameter own = describeOwn(index);
    const int number = own.number + 1;
    switch (own.group) {
    case OwnParameter::Axis:
        answer = k_XYAxes[own.number];
        return &answer;
    case OwnParameter::Usage:
        answer = k_ModUsageMeters[own.number];
        return &answer;
    case OwnParameter::Assignment: {
        static constexpr const char* sides[3][2] = {{"TargetX", "TargetY"}, {"Right", "Up"}, {"Left", "Down"}};
        const AM_ParamInfo& first = k_XYAssignmentParameters[own.item];
        answer = first;
        AM_STD::sprintv(answer.shortName, "%s%d%d", first.shortName, number, own.slot + 1);
        // Two axes make a pad, the even one X and the odd one Y. Axis 3 with slot 0 and item 1
        // becomes "XY2 Up1".
        AM_STD::sprintv(answer.name, "XY%d %s%d", own.number / 2 + 1, sides[own.item][own.number & 1], own.slot + 1);
        break;
    }
    case OwnParameter::Matrix: {
        const AM_ParamInfo& first = k_MatrixParameters[own.item];
        answer = first;
        AM_STD::sprintv(answer.name, "Matrix%d %s", number, first.name);
        AM_STD::sprintv(answer.shortName, "%s%d", first.shortName, number);
        break;
    }
    case OwnParameter::Core:
        answer = k_CoreParameters[own.number].info;
        if (own.number == k_ChannelLayout && std::strcmp(owner->getHostName(), "Live") == 0)
            answer.defaultValue = 2;
        break;
    }
    answer.ParamID = index;
    answer.indexInModule = index;
    return &answer;
}

int AM_ParaMan::getParameterValueNames(int parameter, const AM_ValueName*& names) {
    const AM_ParamInfo* info = getInfo(parameter);
    if (!info)
        return 0;
    if (info->has(AM_ParamFlag_ModSourceSelector)) {
        const auto& list = info->has(AM_ParamFlag_SecondaryList) ? secondaryModSourceNames : modSourceNames;
        names = list.data();
        // Selector values count from 0, so a maximum of 10 asks for 11 names; the list may be
        // shorter, and then its length is the limit.
        return std::min(static_cast<int>(info->maxValue) + 1, static_cast<int>(list.size()));
    }
    if (info->type != AM_Param_Integer)
        return 0;
    AM_AudioObject* module = getOwnerOf(*info);
    if (module != this)
        return module ? module->getParameterValueNames(info->indexInModule, names) : 0;
    const OwnParameter own = describeOwn(info->indexInModule);
    if (own.group != OwnParameter::Core)
        return 0;
    names = k_CoreParameters[own.number].names.data();
    return static_cast<int>(k_CoreParameters[own.number].names.size());
}

void* AM_ParaMan::getParameterPointer(int index) {
    if (index < 0 || index >= numParameters)
        return nullptr;
    const OwnParameter own = describeOwn(index);
    AM_ProcessContext* engine = owner->getProcessContext();
    switch (own.group) {
    case OwnParameter::Axis:
        return &axisValues[own.number];
    case OwnParameter::Assignment: {
        XYAssignment& assignment = xyAssignments[own.number * numXYTargets + own.slot];
        // Targets have no cell of their own, here or in the matrix below. Their values take effect
        // in parameterChanged, which checks them before storing them as an integer.
        return own.item == 0 ? nullptr : own.item == 1 ? &assignment.up : &assignment.down;
    }
    case OwnParameter::Usage:
        return &engine->modUsage[own.number];
    case OwnParameter::Matrix: {
        AM_ModRoute& route = engine->routes[own.number];
        void* const fields[] = {nullptr, &route.source, &route.depth, &route.viaSource, &route.viaDepth};
        return fields[own.item];
    }
    case OwnParameter::Core:
        break;
    }
    AM_EngineMeters& meterCells = owner->getMeters();
    switch (own.number) {
    case k_SwingBase:
        return &engine->swingBase;
    case k_Swing:
        return &engine->swingAmount;
    case k_SwingLight:
        return &engine->offBeat;
    case k_SwingTrigger:
        return &engine->swingSync;
    case k_ChannelLayout:
        return &engine->channelLayout;
    case k_SurroundOptions:
        return &engine->surroundOptions;
    case k_Slice:
        return &engine->chunkClock;
    case k_MidiActivity:
        return &meterCells.midiActivity;
    case k_ChannelMeter:
        return &meterCells.channelArrangement;
    case k_InputVU:
        return &meterCells.inputLevelDB;
    case k_InputPeak:
        return &meterCells.inputPeakDB;
    case k_OutputVU:
        return &meterCells.outputLevelDB;
    case k_OutputPeak:
        return &meterCells.outputPeakDB;
    case k_MidiLearnCommand:
        return &midiLearnCommand;
    case k_Levels:
    case k_Revision:
    case k_UpdateComplex:
        return nullptr;
    default:
        // A core parameter with a text buffer is reached through that buffer, any other one
        // through its number cell. growCoreText has to renew the pointer when it replaces a
        // buffer.
        if (char* text = coreTexts[own.number].text.get())
            return text;
        return &coreValues[own.number];
    }
}

void AM_ParaMan::parameterChanged(int index, float& value, float sampleRate) {
    const OwnParameter own = describeOwn(index);
    switch (own.group) {
    case OwnParameter::Assignment:
        if (own.item != 0) { // an amount
            // The target stays the same, but the call limits the new amount to the target's range
            // and works out the offset again.
            setXYAssignment(own.number, own.slot, getXYAssignment(own.number, own.slot).target);
            break;
        }
        // The value is a reference, so the caller sees -1, meaning no target, in place of a
        // refused one.
        if (!canMove(value, 3 * numXY * numXYTargets))
            value = -1;
        setXYAssignment(own.number, own.slot, static_cast<int>(value));
        break;
    case OwnParameter::Matrix:
        if (own.item == 0)
            matrixTargetChanged(own.number, index, value);
        break;
    case OwnParameter::Core:
        if (own.number == k_PatchFile)
            callHost(k_HostCall_PresetName, 0);
        else if (own.number == k_MidiLearnCommand)
            runMidiLearnCommand();
        break;
    case OwnParameter::Axis:
    case OwnParameter::Usage:
        break;
    }
}

/// Pads and matrix slots move continuous parameters behind their own ones.
bool AM_ParaMan::canMove(float target, int firstAllowed) {
    // The type is looked at only after getInfo has found the parameter, so an unknown index is
    // refused.
    const int index = static_cast<int>(target);
    const AM_ParamInfo* info = getInfo(index);
    return index >= firstAllowed && info && info->type == AM_Param_Continuous;
}

void AM_ParaMan::matrixTargetChanged(int slot, int ownIndex, float& target) {
    // The table is indexed with the target only once canMove has accepted it. A parameter whose
    // module has a negative groupIndex is refused as well, and the route then gets -1.
    const AM_ObjectNameRecord* module =
        canMove(target, ownIndex) ? owner->getModule(infos[static_cast<int>(target)].moduleIndex) : nullptr;
    if (!module || module->groupIndex < 0)
        target = -1;
    context->routes[slot].target = static_cast<int>(target);
    owner->invalidateControllerSources();
}

void AM_ParaMan::runMidiLearnCommand() {
    switch (midiLearnCommand.action) {
    case MidiLearnCommand::Remove:
        owner->removeMidiAssignment(midiLearnCommand.parameter);
        break;
    case MidiLearnCommand::Learn:
        owner->setMidiLearnParameter(midiLearnCommand.parameter);
        break;
    case MidiLearnCommand::Add:
        owner->addMidiLearnParameter(midiLearnCommand.parameter);
        break;
    case MidiLearnCommand::Clear:
        owner->clearMidiAssignments();
        break;
    }
}

// --- Texts

char* AM_ParaMan::getCoreText(AM_CoreParam which) {
    return coreTexts[which].text.get();
}

int AM_ParaMan::getCoreCapacity(AM_CoreParam which) const {
    return coreTexts[which].capacity;
}

// Needs a buffer from growCoreText, since a capacity of 0 would wrap around in the length limit. A
// longer text is cut: a capacity of 8 keeps 7 characters and the terminator. The rest is zeroed so
// that nothing of a longer old text remains.
void AM_ParaMan::setCoreText(AM_CoreParam which, const char* text) {
    char* cell = getCoreText(which);
    const int capacity = getCoreCapacity(which);
    const std::size_t length = strnlen(text, capacity - 1);
    // The text may come from the same buffer, so the ranges can overlap.
    std::memmove(cell, text, length);
    std::memset(cell + length, 0, capacity - length);
}

// Buffers only grow. The new one starts out zeroed and without the old text, so a text has to be
// written after the growth.
void AM_ParaMan::growCoreText(AM_CoreParam which, int capacity) {
    TextBuffer& buffer = coreTexts[which];
    if (buffer.capacity >= capacity)
        return;
    // The old buffer is kept alive, because a pointer handed out by getCoreText or
    // getParameterPointer may still be in use.
    if (buffer.text)
        outgrownTexts.push_back(std::move(buffer.text));
    buffer.text = std::make_unique<char[]>(capacity + 16); // spare bytes for readers that round up
    buffer.capacity = capacity;
    setParamPointer(getFirstParameterIndex() + getFirstCoreIndex() + which, buffer.text.get());
}

void AM_ParaMan::setTextBufferSizes(int author, int description, int usage, int categories, int features,
                                    int character) {
    growCoreText(k_MetaAuthor, std::max(author, 128));
    growCoreText(k_MetaDescription, std::max(description, 512));
    growCoreText(k_MetaUsage, std::max(usage, 512));
    growCoreText(k_MetaCategories, std::max(categories, 512));
    growCoreText(k_MetaFeatures, std::max(features, 512));
    growCoreText(k_MetaCharacter, std::max(character, 512));
}

/// What fits now: presets can have brought longer texts than the table knows of.
int AM_ParaMan::getTextCapacity(const AM_ParamInfo& info) {
    if (getOwnerOf(info) != this)
        return info.capacity();
    const OwnParameter own = describeOwn(info.indexInModule);
    return own.group == OwnParameter::Core ? std::max(coreTexts[own.number].capacity, info.capacity())
                                           : info.capacity();
}

void AM_ParaMan::setDefaultPresetName() {
    setCoreText(k_PatchFile, "initialize.v2o");
}

// --- XY pads

void AM_ParaMan::resetXYAssignments() {
    for (int axis = 0; axis < numXY; axis++)
        for (int slot = 0; slot < numXYTargets; slot++)
            setXYAssignment(axis, slot, -1);
}

const AM_ParaMan::XYAssignment& AM_ParaMan::getXYAssignment(int axis, int slot) const {
    return xyAssignments[axis * numXYTargets + slot];
}

// Sends a parameter's present value through setParam once more. setXYAssignment does so for a
// target it takes on and for one it gives up.
void AM_ParaMan::requeueAtCurrentValue(int index) {
    setParam(index, getParamValue(index, false), k_SetUpSampleRate, false);
}

// Sets the target of a slot and brings everything that depends on it up to date: the limits of the
// two amounts, the amounts themselves and the offset. A target of -2 leaves the assignment as it
// is and only renews the offset; other negative values clear it.
void AM_ParaMan::setXYAssignment(int axis, int slot, int target) {
    constexpr int keep = -2;
    XYAssignment& assignment = xyAssignments[axis * numXYTargets + slot];
    if (target != keep) {
        target = std::max(target, -1);
        if (target >= 0) {
            requeueAtCurrentValue(target);
            const float range = infos[target].maxValue - infos[target].minValue;
            // The three parameters of a slot are target, up and down, so the amounts are the
            // second and third. They may span the target's whole range either way: a target from
            // 20 to 20000 gives limits of -19980 and 19980.
            const int firstOwn = getFirstParameterIndex() + numXY + 3 * (axis * numXYTargets + slot);
            for (int amount : {firstOwn + 1, firstOwn + 2}) {
                infos[amount].minValue = -range;
                infos[amount].maxValue = range;
            }
            assignment.up = std::max(std::min(assignment.up, range), -range);
            assignment.down = std::max(std::min(assignment.down, range), -range);
        }
        if (target != assignment.target) {
            // The old target has to be requeued before its index is overwritten below.
            if (assignment.target >= 0)
                requeueAtCurrentValue(assignment.target);
            assignment.target = target;
        }
    }
    if (axis >= static_cast<int>(xyAxes.size()))
        return; // the table is still being built
    const float value = rampTarget(xyAxes[axis]);
    // The axis value counts as a percentage, and its sign picks the amount. With both amounts at
    // 20, an axis at 50 gives 10, and so does one at -50, because the second factor is negative:
    // the sign of the movement comes from the amount alone.
    assignment.offset = value > 0 ? value * 0.01f * assignment.up : value * -0.01f * assignment.down;
    setParam(xyAxes[axis], value, k_SetUpSampleRate, false);
}

// --- Modulation sources, numbered from 1

void AM_ParaMan::acquireModSource(int source) {
    if (source < 1 || source > k_MaxModSources)
        return;
    // Set first, so that the call below leaves the count alone and only sets the usage bit.
    modSourceHolds[source - 1] = k_HeldForGood;
    releaseModSource(source, true);
}

void AM_ParaMan::releaseModSource(int source, bool add) {
    if (source < 1 || source > k_MaxModSources)
        return;
    int& holds = modSourceHolds[source - 1];
    // The count stops at 0, so one release too many can't cancel a later hold.
    if (holds != k_HeldForGood)
        holds = std::max(holds + (add ? 1 : -1), 0);
    markModSource(context->modUsage, source, holds > 0);
}

/// A source is in use when a selector of an active module names it, and a source's own selectors count only while
/// somebody uses it: so usage spreads until nothing new turns up. Other threads see the old usage, then the new one.
void AM_ParaMan::updateModSourceUsage(bool resetDefaults) {
    std::lock_guard guard(owner->getInstanceLock());
    // Collected in a local copy and stored at the end, so that the context doesn't show a
    // half-finished count. Two words of 32 bits hold the 64 sources.
    uint32_t usage[2] = {k_NoModUsage, k_NoModUsage};
    for (int source = 1; source <= k_MaxModSources; source++) {
        int& holds = modSourceHolds[source - 1];
        if (holds == k_HeldForGood)
            markModSource(usage, source, true);
        else
            holds = 0;
    }
    std::vector<int>& waiting = selectorsToCheck;
    waiting.clear();
    for (int i : modSourceSelectors)
        if (cells[i] && *static_cast<int32_t*>(cells[i]) != 0)
            waiting.push_back(i);
    // Each further round needs at least one selector to have left the list in the round before, so
    // the loop ends. If an active module selects source 5, that sets its bit, and a module that
    // isActive reports as active because of it gets its own selectors counted in turn.
    for (bool found = true; found;) {
        found = false;
        std::erase_if(waiting, [&](int i) {
            AM_AudioObject* module = getOwnerOf(infos[i]);
            // Tested against the usage found so far, not the published one. A selector that isn't
            // counted yet stays in the list for the next round.
            if (module && !module->isActive(usage))
                return false;
            int source = *static_cast<int32_t*>(cells[i]);
            // The secondary list numbers its entries differently, so the value is translated into
            // a source number first. Anything outside the list becomes 0, which counts as no
            // source.
            if (infos[i].has(AM_ParamFlag_SecondaryList))
                source = source > 0 && source < context->selectableSourceCount ? selectableSources[source] : 0;
            if (source >= 1 && source <= k_MaxModSources) {
                if (modSourceHolds[source - 1] != k_HeldForGood)
                    modSourceHolds[source - 1]++;
                markModSource(usage, source, true);
            }
            // The assignment is intended: it asks for another round and removes the selector, so
            // that it can't be counted twice.
            return found = true;
        });
    }
    // What is still waiting belongs to inactive modules. Both the table's value and the module's
    // cell are set, so that they keep agreeing.
    if (resetDefaults) {
        for (int i : waiting) {
            storeCell(values[i], infos[i].defaultValue);
            storeCell(*static_cast<int32_t*>(cells[i]), static_cast<int32_t>(infos[i].defaultValue));
        }
    }
    for (int word = 0; word < 2; word++)
        storeCell(context->modUsage[word], usage[word]);
}

bool AM_ParaMan::isModUsageMeter(int index) const {
    // The index counts over all modules, while describeOwn expects one from this module's first
    // parameter.
    const int own = index - getFirstParameterIndex();
    return own >= 0 && own < numParameters && describeOwn(own).group == OwnParameter::Usage;
}

bool AM_ParaMan::isOwnerActive(const AM_ParamInfo& info) {
    AM_AudioObject* module = getOwnerOf(info);
    // A parameter without a module counts as active.
    return !module || module->isActive();
}

// --- Small operations

int AM_ParaMan::getCoreInteger(AM_CoreParam which) {
    return loadCell(coreValues[which].integer);
}

void AM_ParaMan::setCoreInteger(AM_CoreParam which, int value) {
    storeCell(coreValues[which].integer, value); // the host may be reading it
}

void AM_ParaMan::setPatchVersion(int version, bool quiet) {
    // Others are told only of a real change, and before the new version is stored.
    if (!quiet && context->patchVersion != version)
        sendMessage(0, AM_Message_PatchVersion, version, nullptr);
    context->patchVersion = version;
}

int AM_ParaMan::findModuleIndex(const char* text) {
    if (std::strcmp(text, "Current") == 0)
        return reading.currentModule;
    // Without a selected module, "Selected" means the current one.
    if (std::strcmp(text, "Selected") == 0)
        return reading.selectedModule > 0 ? reading.selectedModule : reading.currentModule;
    const int count = owner->getNumModules();
    for (int i = 0; i < count; i++) {
        // The search starts at the last hit and wraps around, which is quick when a preset names
        // the same module repeatedly. With 5 modules and a last hit of 3 the order is 3, 4, 0, 1,
        // 2.
        const int candidate = (lastFoundModule + i) % count;
        if (std::strcmp(owner->getModule(candidate)->longName, text) == 0)
            return lastFoundModule = candidate;
    }
    return -1;
}

/// A parameter that hosts see under another name answers to both, the original ones first.
int AM_ParaMan::findParameterInModule(int moduleIndex, const char* longName) {
    AM_AudioObject* module =
        moduleIndex >= 0 && moduleIndex < context->objectCount ? context->objectTable[moduleIndex] : nullptr;
    if (!module)
        return -1;
    const int first = module->getFirstParameterIndex();
    const int count = module->getNumParameters(false);
    // Starts at the last hit if it lies in this module, otherwise at the module's first parameter.
    const int start =
        lastFoundParameter >= first && lastFoundParameter < first + count ? lastFoundParameter - first : 0;
    int renamed = -1;
    for (int i = 0; i < count; i++) {
        const int candidate = first + (start + i) % count;
        const auto original = originalNames.find(candidate);
        const bool matches = std::strcmp(infos[candidate].name, longName) == 0;
        if (original == originalNames.end() ? matches : original->second == longName)
            return lastFoundParameter = candidate;
        // Only remembered, since a later parameter may have this as its original name. If Cutoff
        // was renamed to "Resonance", that text still finds the real Resonance.
        if (matches)
            renamed = candidate;
    }
    return renamed;
}

// --- Meters and the listener that hears of changed values

int AM_ParaMan::prepareMeters() {
    meters.clear();
    for (int i = 0; i < getNumParams(); i++)
        if (infos[i].kind() == AM_Param_Meter) {
            meters.push_back(i);
            refreshMeter(i);
        }
    lastReported.assign(infos.size(), 0.0f);
    meterFrames = 0;
    // An interval that was set earlier is kept. It must not stay 0, because refreshMeters divides
    // by it.
    if (meterInterval == 0)
        meterInterval = 2048;
    return meterInterval;
}

void AM_ParaMan::setMeterInterval(int frames) {
    meterInterval = std::max(frames, 1);
}

/// It knows the table, so it hears of what isn't at its default.
void AM_ParaMan::setParameterChangeListener(AM_ParameterChangeListener* listener) {
    std::lock_guard guard(owner->getInstanceLock());
    for (int i = 0; i < getNumParams(); i++)
        lastReported[i] = infos[i].defaultValue;
    // Set last, when the values to compare with are ready.
    changeListener = listener;
}

void AM_ParaMan::refreshMeter(int index) {
    if (!getInfo(index) || !cells[index])
        return;
    storeCell(values[index], loadCell(*static_cast<float*>(cells[index])));
}

// Meter values are copied on every call, but the listener hears of them only once per interval.
// Other parameters are compared on each call.
void AM_ParaMan::refreshMeters(int frames) {
    for (int i : meters)
        refreshMeter(i);

    meterFrames += frames;
    const bool metersDue = meterFrames >= meterInterval;
    // Keeps the remainder, so the reports don't drift. With an interval of 2048 and 512 frames a
    // call, every fourth call is due; a single call of 3000 frames is due once and carries over
    // 952.
    meterFrames %= meterInterval;
    // Read once, so that the check and the calls below use the same listener.
    AM_ParameterChangeListener* listener = changeListener;
    if (!listener)
        return;
    for (int i = 0; i < getNumParams(); i++) {
        const int kind = infos[i].kind();
        if (kind == AM_Param_Complex || (kind == AM_Param_Meter && !metersDue))
            continue;
        const float value = getParamValue(i, false);
        // NaN is unequal even to itself and would otherwise be reported again on each call.
        if (std::isnan(value) || value == lastReported[i])
            continue;
        lastReported[i] = value;
        listener->reportParameterChange(i, value);
    }
}

void AM_ParaMan::setCpuLoad(float percent) {
    coreValues[k_CpuLoad].real = percent;
}

// Gives the automation slots the order and names of the table. A slot for which the table has no
// known parameter keeps its present mapping.
void AM_ParaMan::applyPublishedParameters(CustomParamTable& table) {
    for (int i = 0; i < getNumAutomatable(); i++) {
        const int parameter = table.getInternalIDFromPublished(i);
        if (!getInfo(parameter))
            continue;
        automationMap[i] = parameter;
        infos[parameter].automationIndex = i;
        const std::string name = table.getNameFromPublished(i);
        if (name.empty() || name == infos[parameter].name)
            continue;
        // Has to happen before the name is overwritten, because findParameterInModule needs the
        // original. emplace doesn't replace an existing record, so the first name survives a
        // second renaming.
        originalNames.emplace(parameter, infos[parameter].name);
        AM_STD::sprintv(infos[parameter].name, "%s", cutText(name, 22));
    }
}
