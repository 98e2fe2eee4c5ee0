// The table of all parameters: order, ranges, modulation sources, and the order in which hosts see them.

#include "circuit/Circuit.h"
#include "circuit/EngineServices.h"
#include "circuit/ModUsage.h"
#include "foundation/Log.h"
#include "parameters/ParaMan.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace {

// The result indexes sourceDefaults.ofClass, which has 16 cells, so the flag mask must leave a
// number from 0 to 15 after the shift. Class 0 stands for no class.
int getSourceClass(uint32_t flags) {
    return (flags & AM_ParamFlag_SourceClass) >> 16;
}

// Copies the whole name field, terminator included, so the text of an AM_ValueName must be at
// least as large as the name of a source record.
std::vector<AM_ValueName> getNames(const std::vector<AM_ModSourceRecord>& sources) {
    std::vector<AM_ValueName> names(sources.size());
    for (std::size_t i = 0; i < sources.size(); i++)
        std::memcpy(names[i].text, sources[i].name, sizeof sources[i].name);
    return names;
}

} // namespace

AM_ParamInfo* AM_ParaMan::getInfo(int index) {
    return index >= 0 && index < getNumParams() ? &infos[index] : nullptr;
}

int AM_ParaMan::mapIndex(int publishedIndex) const {
    return publishedIndex >= 0 && publishedIndex < getNumAutomatable() ? automationMap[publishedIndex] : -1;
}

// A module index outside the object table, such as -1, has no owner, so callers have to test for
// null.
AM_AudioObject* AM_ParaMan::getOwnerOf(const AM_ParamInfo& info) {
    return info.moduleIndex >= 0 && info.moduleIndex < context->objectCount ? context->objectTable[info.moduleIndex]
                                                                            : nullptr;
}

void AM_ParaMan::collectModSources() {
    context->modUsage[0] = context->modUsage[1] = k_NoModUsage;
    context->bipolarSources[0] = context->bipolarSources[1] = 0;

    const int count = context->modulationOutputCount;
    modSources.assign(count, {});
    std::strcpy(modSources[0].name, "none");
    sendMessage(0, AM_Message_FillModOutputNames, 1, modSources.data());

    modSourceOffsets.assign(count, 0);
    modSourceCounts.assign(count, 0);
    selectableSources.clear();
    secondaryModSources.clear();
    sourceDefaults = {};
    int offset = 0;
    for (int i = 0; i < count; i++) {
        const AM_ModSourceRecord& source = modSources[i];
        const uint32_t flags = source.flags;
        modSourceOffsets[i] = offset;
        modSourceCounts[i] = source.valueCount;
        // A running sum: sources with 1, 4 and 1 values start at offsets 0, 1 and 5.
        offset += source.valueCount;
        // The bits are split over two words: source k_ModUsageBits is bit 0 of the second one.
        // What would lie past bit 31 is not marked.
        const int word = i >= k_ModUsageBits;
        const int bit = i - word * k_ModUsageBits;
        if (flags & AM_Source_Bipolar && bit < 32)
            context->bipolarSources[word] |= 1u << bit;
        // The first source of a class becomes its default. 0 can mean that none was found yet,
        // because index 0 is the entry "none".
        int& first = sourceDefaults.ofClass[getSourceClass(flags)];
        if (first == 0 && getSourceClass(flags) != 0)
            first = i;
        if (flags & AM_ParamFlag_PreferredDefault && sourceDefaults.preferred == 0)
            sourceDefaults.preferred = i;
        if (flags & AM_ParamFlag_SecondaryList) {
            // This default is a position in the secondary list, where 0 is a real entry, so
            // hasSecondary has to tell whether one was found. If source 7 is the third to enter
            // the list, 2 is stored.
            if (flags & AM_ParamFlag_SecondaryDefault && !sourceDefaults.hasSecondary) {
                sourceDefaults.hasSecondary = true;
                sourceDefaults.secondary = static_cast<int>(secondaryModSources.size());
            }
            selectableSources.push_back(i);
            secondaryModSources.push_back(source);
        }
    }
    modSourceNames = getNames(modSources);
    secondaryModSourceNames = getNames(secondaryModSources);
    // The context gets bare pointers into these vectors, so they are taken after the last
    // push_back and have to be renewed whenever the lists are rebuilt.
    context->modSourceOffsets = modSourceOffsets.data();
    context->modSourceCounts = modSourceCounts.data();
    context->selectableSources = selectableSources.data();
    context->selectableSourceCount = static_cast<int>(selectableSources.size());
}

/// Ranges and defaults that depend on which modulation sources the engine has.
void AM_ParaMan::completeSelector(AM_ParamInfo& info, const AM_AudioObject* module) const {
    if (info.has(AM_ParamFlag_ModSourceSelector)) {
        info.maxValue = static_cast<float>(modSources.size() - 1);
        // A module that runs per voice may only listen to what is rendered before it.
        if (module && module->getNumModOutputs() > 0 && module->getVoiceCount() > 1)
            info.maxValue = static_cast<float>(module->getFirstModOutputIndex() + static_cast<int>(info.minValue) - 1);
        // Cleared only now, because the per-voice limit reads the table's minimum as a shift: with
        // a first own output of 5, a minimum of 0 allows sources up to 4, and a minimum of 2 up to
        // 6.
        info.minValue = 0;
        const int source = sourceDefaults.ofClass[getSourceClass(info.flags)];
        if (source != 0)
            info.defaultValue = static_cast<float>(source);
    }
    // Cast before the subtraction, so that an empty list gives -1 and not a wrapped unsigned
    // number.
    if (info.has(AM_ParamFlag_SecondaryList))
        info.maxValue = static_cast<float>(static_cast<int>(secondaryModSources.size()) - 1);
    if (info.has(AM_ParamFlag_SecondaryDefault))
        info.defaultValue = static_cast<float>(sourceDefaults.secondary);
    // Tested last, so the preferred source wins when an entry has several of these flags.
    if (info.has(AM_ParamFlag_PreferredDefault))
        info.defaultValue = static_cast<float>(sourceDefaults.preferred);
}

// The order matters: the sources must be known before collectParameters completes the selectors,
// the ramp slots must exist before their queues are reserved, and setDefaults goes through
// setParam, which needs the finished entries, cells and slots.
int AM_ParaMan::buildParamsInfo(AM_ProcessContext& engineContext) {
    context = &engineContext;
    AM_CircuitObject& root = *owner->getMainCircuit();
    clearTable(root.getNumParameters(true));
    collectModSources();
    collectParameters(root);
    reserveForAudioThread();
    owner->setupParameters();
    assignAutomationIndexes();
    setDefaults();
    acquireAlwaysActiveSources();
    return prepareMeters();
}

void AM_ParaMan::clearTable(int count) {
    infos.assign(count, {});
    values.assign(count, 0.0f);
    cells.assign(count, nullptr);
    rampSlotOf.assign(count, -1);
    rampSlots.clear();
    xyAxes.clear();
    modSourceSelectors.clear();
    // From here on values must not be resized, or this pointer goes stale.
    context->parameterValues = values.data();
}

void AM_ParaMan::collectParameters(AM_CircuitObject& root) {
    int currentModuleIndex = -1;
    AM_AudioObject* module = nullptr;
    for (int i = 0; i < getNumParams(); i++) {
        AM_ParamInfo& info = infos[i];
        root.copyParameterInfo(i, info);
        info.ParamID = i;
        // advanceRamps writes through the cell without a test, so a parameter without one must not
        // get a ramp slot.
        cells[i] = root.getTreeParameterPointer(i);
        if (!cells[i])
            info.flags &= ~AM_ParamFlag_Ramped;
        for (int earlier = 0; cells[i] && earlier < i; earlier++)
            if (cells[earlier] == cells[i])
                AM_STD::debugLog("Parm %d %s same ptr as param %d %s", i, info.name, earlier, infos[earlier].name);

        // Expects the parameters of a module to be neighbours: the first one with a new module
        // index gives the module its start in the table.
        if (info.moduleIndex != currentModuleIndex) {
            currentModuleIndex = info.moduleIndex;
            module = root.findObjectByIndex(currentModuleIndex);
            if (module)
                module->setFirstParameterIndex(i);
        }
        if (module)
            info.sortOrder = std::max(info.sortOrder, static_cast<uint32_t>(module->getAutomationSortKey()));
        completeSelector(info, module);

        if (info.has(AM_ParamFlag_ModSourceSelector))
            modSourceSelectors.push_back(i);
        if (info.has(AM_ParamFlag_Ramped)) {
            rampSlotOf[i] = static_cast<int>(rampSlots.size());
            rampSlots.push_back({.parameter = i});
        }
        // This object becomes the owner of an axis, so setParam notifies it with the axis number.
        // The search for modules is not disturbed, as it compares with the index read before.
        if (info.type == AM_Param_XYAxis) {
            info.indexInModule = static_cast<int>(xyAxes.size());
            info.moduleIndex = objectIndex;
            xyAxes.push_back(i);
        }
        if (info.type == AM_Param_Reference)
            info.maxValue = static_cast<float>(getNumParams() - 1);
    }
}

/// The lists that change while sound is rendered.
void AM_ParaMan::reserveForAudioThread() {
    selectorsToCheck.reserve(modSourceSelectors.size());
    rampQueue.clear();
    // A slot is queued at most once, and an assignment adds at most one touched target, so these
    // sizes suffice and push_back does not allocate during rendering.
    rampQueue.reserve(rampSlots.size());
    rampedNow.clear();
    rampedNow.reserve(rampSlots.size());
    touchedTargets.reserve(xyAssignments.size());
}

void AM_ParaMan::setDefaults() {
    for (XYAssignment& assignment : xyAssignments)
        assignment.target = -1;
    // Meters and complex parameters are left out because setParam does not take them.
    for (int i = 0; i < getNumParams(); i++)
        if (infos[i].kind() != AM_Param_Meter && infos[i].kind() != AM_Param_Complex)
            setParameterByIndex(i, infos[i].defaultValue, k_SetUpSampleRate, true);
}

void AM_ParaMan::acquireAlwaysActiveSources() {
    for (int i = 0; i < context->objectCount; i++) {
        AM_AudioObject* object = context->objectTable[i];
        if (!(object->getTypeFlags() & AM_Type_AlwaysActive))
            continue;
        for (int output = 0; output < object->getNumModOutputs(); output++)
            acquireModSource(object->getFirstModOutputIndex() + output);
    }
}

void AM_ParaMan::assignAutomationIndexes() {
    for (int i = 0; i < getNumParams(); i++) {
        const AM_AudioObject* module = getOwnerOf(infos[i]);
        const int key = module ? module->getAutomationSortKey() : 0;
        // A module's key replaces orders below 1000: with key 50, an order of 300 becomes 50,
        // while 1200 stays and sorts behind.
        if (key != 0 && infos[i].sortOrder < 1000)
            infos[i].sortOrder = key;
        if (infos[i].ParamID != i)
            AM_STD::debugLog("ALERT! params_Info[ i ].ParamID %d != Param %d", infos[i].ParamID, i);
    }
    std::vector<int> sorted(infos.size());
    std::iota(sorted.begin(), sorted.end(), 0);
    // Has to be stable, so that parameters with equal sort orders keep their table order.
    std::stable_sort(sorted.begin(), sorted.end(),
                     [&](int a, int b) { return infos[a].sortOrder < infos[b].sortOrder; });
    automationMap.clear();
    for (int i : sorted) {
        if (infos[i].has(AM_ParamFlag_Automatable)) {
            infos[i].automationIndex = getNumAutomatable();
            automationMap.push_back(i);
        } else {
            infos[i].automationIndex = -1;
        }
    }
}
