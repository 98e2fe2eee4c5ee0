// Parameters, modules and pages for everybody outside the engine.

#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "model/FindParameter.h"
#include "parameters/ParaMan.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

namespace {

/// What modules and products say when they ask for a parameter that isn't there.
constexpr const char* k_NotHidden = "couldn't hide %s %s";
constexpr const char* k_NotFound = "Couldn't find param object %s %s";

// The entry stays in the table and keeps its other flags, so the indices of the parameters behind
// it don't shift.
void hide(AM_ParamInfo& info) {
    info.flags = (info.flags & ~(AM_ParamFlag_Automatable | AM_ParamFlag_ModTarget)) | AM_ParamFlag_Hidden;
}

} // namespace

// With mapped true the host's index is translated first. Null without a paraMan, which lets the
// methods below do with a test of the result.
AM_ParamInfo* AM_AudioMan::getParameterInfo(int index, bool mapped) {
    if (!paraMan)
        return nullptr;
    return paraMan->getInfo(mapped ? paraMan->mapIndex(index) : index);
}

// The 0 without a paraMan also keeps the searching loops below from touching it.
int AM_AudioMan::getNumParameters(bool mapped) {
    return !paraMan ? 0 : mapped ? paraMan->getNumAutomatable() : paraMan->getNumParams();
}

int AM_AudioMan::getNumParameters() {
    return getNumParameters(false);
}

int AM_AudioMan::getParameterAutomationIndex(int index) {
    const AM_ParamInfo* info = getParameterInfo(index, false);
    return info ? info->automationIndex : -1;
}

int AM_AudioMan::mapParameterIndex(int publishedIndex) {
    return paraMan ? paraMan->mapIndex(publishedIndex) : -1;
}

// Values

bool AM_AudioMan::isRestoringValues() {
    // An engine without parameters yet counts as one that is still restoring them.
    return !paraMan || paraMan->getReading().isRunning();
}

bool AM_AudioMan::isFromPreset(int index) {
    return paraMan->getReading().isFromText(index);
}

// Looks the parameter up once and then goes on with its ParamID, unmapped, so that a host index
// isn't translated twice. The value isn't limited to the range here, and one equal to the present
// value goes no further.
void AM_AudioMan::setParameterValue(int index, float value, bool mapped) {
    const AM_ParamInfo* info = getParameterInfo(index, mapped);
    if (!info)
        return;
    if (info->kind() == AM_Param_Meter) {
        AM_STD::debugLog("type = k_meter!");
        return;
    }
    // Rounds to the nearest whole number, halves upwards: 2.4 becomes 2, 2.5 becomes 3 and -1.5
    // becomes -1.
    if (info->kind() == AM_Param_Integer || info->kind() == AM_Param_Reference)
        value = std::floor(value + 0.5f);
    const float old = getParameterValue(info->ParamID, false);
    if (value < old || value > old) // nothing for NaN
        parameterInterface->setParameterByIndex(info->ParamID, value, context->sampleRateFloat, false);
}

void AM_AudioMan::selectParameter(int index) {
    // The sum is the table index of the page parameter. Turning pages must not take the
    // controllers in mode "selected" away from the sound parameter touched before.
    if (index != paraMan->getFirstParameterIndex() + paraMan->getFirstCoreIndex() + k_Page)
        midiLearn.select(index);
}

// 0 stands for the minimum and 1 for the maximum: in a range from -50 to 50, 0.75 gives 25.
// Whole-number parameters are rounded later by setParameterValue, so 0.5 in a range from 0 to 3
// gives 1.5 and ends as 2. The index is passed on untranslated, together with mapped.
void AM_AudioMan::setParameterValueNormalized(int index, float value, bool mapped) {
    if (const AM_ParamInfo* info = getParameterInfo(index, mapped)) {
        const float range = info->maxValue - info->minValue;
        setParameterValue(index, range == 0 ? info->minValue : info->minValue + value * range, mapped);
    }
}

float AM_AudioMan::getParameterValue(int index, bool mapped) {
    return paraMan ? paraMan->getParamValue(index, mapped) : 0;
}

// Only for parameters of the complex kind, null for others. The module is asked for a pointer
// first and for its data when it has none.
void* AM_AudioMan::getParameterText(int index) {
    const AM_ParamInfo* info = getParameterInfo(index, false);
    if (!info || info->kind() != AM_Param_Complex)
        return nullptr;
    AM_AudioObject* module = context->objectTable[info->moduleIndex];
    void* data = module->getParameterPointer(info->indexInModule);
    return data ? data : module->getParameterData(info->indexInModule);
}

void AM_AudioMan::setParameterText(int index, const void* data, int length) {
    if (parameterInterface)
        parameterInterface->setParameterValueComplex(index, data, length);
}

// Returns the number of names. When the parameter is unknown that is 0, and names stays as the
// caller set it.
int AM_AudioMan::getParameterValueStrings(int index, const AM_ValueName*& names, bool mapped) {
    const AM_ParamInfo* info = getParameterInfo(index, mapped);
    return info ? paraMan->getParameterValueNames(info->ParamID, names) : 0;
}

const char* AM_AudioMan::getParameterValueString(int index, bool mapped) {
    const AM_ValueName* names = nullptr;
    const int count = getParameterValueStrings(index, names, mapped);
    if (count > 0) {
        // Names are counted from the minimum: with a minimum of 1 the value 3 is entry 2, the
        // third name. The info can't be null here, as a count above 0 comes only from a parameter
        // that was found.
        const float entry = getParameterValue(index, mapped) - getParameterInfo(index, mapped)->minValue;
        // The cast cuts towards zero, so -0.4 still gives the first name. NaN fails both
        // comparisons and ends at "n/a".
        if (entry > -1 && entry < count)
            return names[static_cast<int>(entry)].text;
    }
    return "n/a";
}

// The way back from getParameterValueString: with a minimum of 1, a match at entry 2 gives 3. A
// failure returns 0, which can be a proper value too, so the caller can't tell them apart.
int AM_AudioMan::getValueForValueString(int index, const char* text, bool mapped) {
    const AM_ValueName* names = nullptr;
    const int count = getParameterValueStrings(index, names, mapped);
    if (!paraMan)
        return 0;
    if (count <= 0) {
        AM_STD::debugLog("ALERT: AM_AudioMan::getValueForValueString Param %d has no value strings", index);
        return 0;
    }
    for (int i = 0; i < count; ++i)
        if (!std::strcmp(names[i].text, text))
            return static_cast<int>(getParameterInfo(index, mapped)->minValue) + i;
    AM_STD::debugLog("ALERT: AM_AudioMan::getValueForValueString Param %d has no value %s", index, text);
    return 0;
}

// Looking up parameters

int AM_AudioMan::findParameterIndex(int moduleIndex, int indexInModule) {
    // A linear search over the unmapped table; the first match wins.
    for (int i = 0; i < getNumParameters(); ++i) {
        const AM_ParamInfo* info = paraMan->getInfo(i);
        if (info->moduleIndex == moduleIndex && info->indexInModule == indexInModule)
            return i;
    }
    return -1;
}

// Compares the parameter's own short name without its module, so among modules that share a name
// the first in the table wins.
AM_ParamInfo* AM_AudioMan::findParameterInfoByName(const char* shortId) {
    for (int i = 0; i < getNumParameters(); ++i)
        if (!std::strcmp(paraMan->getInfo(i)->shortName, shortId))
            return paraMan->getInfo(i);
    return nullptr;
}

AM_ParamInfo* AM_AudioMan::findParameterInfo(const char* module, const char* parameter) {
    return findParameter(*this, module, parameter);
}

int AM_AudioMan::getParameterIndex(const char* module, const char* parameter) {
    if (const AM_ParamInfo* info = findParameterInfo(module, parameter))
        return info->ParamID;
    AM_STD::debugLog("ALERT: can't find param %s %s", module, parameter);
    return -1;
}

// Modules

int AM_AudioMan::getNumModules() {
    return static_cast<int>(namesTable.size());
}

AM_ObjectNameRecord* AM_AudioMan::getModule(int index) {
    // Takes any index, also the -1 of a failed getModuleIndex, on which findModule relies.
    return index >= 0 && index < getNumModules() ? &namesTable[index] : nullptr;
}

AM_ObjectNameRecord* AM_AudioMan::findModule(const char* shortId) {
    return getModule(getModuleIndex(shortId));
}

int AM_AudioMan::getModuleIndex(const char* shortId) {
    const auto found = std::find_if(namesTable.begin(), namesTable.end(), [=](const AM_ObjectNameRecord& record) {
        return !std::strcmp(record.shortId, shortId);
    });
    return found == namesTable.end() ? -1 : static_cast<int>(found - namesTable.begin());
}

const char* AM_AudioMan::getModuleClassName(int objectIndex) {
    const AM_AudioObject* object = getModuleObject(objectIndex);
    return object ? object->getName() : "";
}

// objectTable is read with the same index as namesTable, whose size guards both.
AM_AudioObject* AM_AudioMan::getModuleObject(int index) {
    return getModule(index) ? objectTable[index] : nullptr;
}

// Long name and short id are tested module by module, so the short id of an earlier module beats
// the long name of a later one.
AM_AudioObject* AM_AudioMan::findModuleObject(const char* text) {
    for (int i = 0; i < getNumModules(); ++i)
        if (!std::strcmp(namesTable[i].longName, text) || !std::strcmp(namesTable[i].shortId, text))
            return objectTable[i];
    return nullptr;
}

// What products change in the table while it is being built

void AM_AudioMan::hideParameter(const char* module, const char* parameter) {
    if (AM_ParamInfo* info = findParameterInfo(module, parameter))
        hide(*info);
    else
        AM_STD::debugLog(k_NotHidden, module, parameter);
}

void AM_AudioMan::hideModuleParameters(const char* module) {
    const int moduleIndex = getModuleIndex(module);
    // An unknown module has index -1, and the loop doesn't start.
    for (int i = 0; moduleIndex >= 0 && i < getNumParameters(); ++i)
        if (paraMan->getInfo(i)->moduleIndex == moduleIndex)
            hide(*paraMan->getInfo(i));
}

void AM_AudioMan::setParameterRange(const char* module, const char* parameter, float min, float max,
                                    float defaultValue) {
    AM_ParamInfo* info = findParameterInfo(module, parameter);
    if (!info) {
        AM_STD::debugLog(k_NotHidden, module, parameter);
        return;
    }
    // Changes the table entry alone; the parameter's present value isn't touched.
    info->minValue = min;
    info->maxValue = max;
    info->defaultValue = defaultValue;
}

void AM_AudioMan::setParameterSortOrder(const char* module, const char* parameter, int order) {
    AM_ParamInfo* info = findParameterInfo(module, parameter);
    if (!info) {
        AM_STD::debugLog(k_NotFound, module, parameter);
        return;
    }
    // Giving an order also publishes the parameter. After hide this brings back the automatable
    // flag but leaves the hidden one set, and a later hide takes it away again, so the order of
    // the calls matters.
    info->flags |= AM_ParamFlag_Automatable;
    info->sortOrder = order;
}

// Such a parameter holds the number of a source. The name is turned into that number now, not when
// the default is used.
void AM_AudioMan::setParameterDefaultModSource(const char* module, const char* parameter, const char* source) {
    if (AM_ParamInfo* info = findParameterInfo(module, parameter))
        info->defaultValue = static_cast<float>(findModSource(source));
    else
        AM_STD::debugLog(k_NotFound, module, parameter);
}

// Moves only the upper end, and calls add up: a range from 0 to 7 ends at 9 after a count of 2 and
// at 11 after another.
void AM_AudioMan::extendParameterRange(const char* module, const char* parameter, int count) {
    if (AM_ParamInfo* info = findParameterInfo(module, parameter))
        info->maxValue += static_cast<float>(count);
    else
        AM_STD::debugLog(k_NotFound, module, parameter);
}

void AM_AudioMan::setParameterDefault(const char* module, const char* parameter, float value) {
    if (AM_ParamInfo* info = findParameterInfo(module, parameter))
        info->defaultValue = value;
    else
        AM_STD::debugLog("Couldn't find param object");
}

// The editor's page

int AM_AudioMan::getPage() {
    return paraMan ? paraMan->getCoreInteger(k_Page) : 0;
}

void AM_AudioMan::setPage(int page) {
    const AM_ParamInfo* info = findParameterInfo("PCore", "PAGE");
    // The page already shown causes no message to the host.
    if (!info || getPage() == page)
        return;
    // The value goes in before the host is told of it, first as a parameter and then as a page.
    setParameterValue(info->ParamID, static_cast<float>(page), false);
    tellHost(k_HostCall_Parameter, info->ParamID);
    tellHost(k_HostCall_Page, page);
}

// Modulation routes

/// Sorts the routes into the lists of the circuits that apply and restore them. Runs between two blocks.
void AM_AudioMan::updateControllerSources() {
    // Object indices of the circuits. They must be in ascending order, or the binary search below
    // fails.
    const auto circuits = std::span(context->circuitObjects, context->circuitCount);
    // Zero counts empty the lists; old entries behind a count don't matter.
    std::fill_n(context->applyCounts, context->circuitCount, 0);
    std::fill_n(context->restoreCounts, context->circuitCount, 0);
    for (int i = 0; i < context->routeCapacity; ++i) {
        AM_ModRoute& route = context->routes[i];
        const AM_ParamInfo* info = getParameterInfo(route.target, false);
        if (!info || info->kind() != AM_Param_Continuous)
            continue;
        // The circuit whose modules the target is one of
        auto owner = circuits.end();
        // Climbs from the module itself towards the root and stops at the first circuit, which is
        // the innermost one.
        for (const AM_Tree* node = getModuleObject(info->moduleIndex); node && owner == circuits.end();
             node = node->getParent())
            owner =
                std::find(circuits.begin(), circuits.end(), static_cast<const AM_AudioObject*>(node)->getObjectIndex());
        // The last circuit that starts before the target runs
        const auto next = std::upper_bound(circuits.begin(), circuits.end(), info->moduleIndex);
        // The two circuits can differ. With circuits at 0, 5 and 12 and a target at 7 that belongs
        // to circuit 0, the one at 5 applies the route and the one at 0 restores it. Without an
        // owner, or with no circuit at or before the target, the route goes into no list.
        if (owner == circuits.end() || next == circuits.begin())
            continue;
        const auto append = [&](int32_t* lists, int32_t* counts, auto circuit) {
            const auto number = circuit - circuits.begin();
            // The lists lie one after another, with room for routeCapacity entries per circuit: at
            // a capacity of 32, entry 3 of circuit 2 is at 67. A route enters either kind of list
            // at most once, so a row can't overflow.
            lists[number * context->routeCapacity + counts[number]++] = i;
        };
        append(context->applyLists, context->applyCounts, next - 1);
        append(context->restoreLists, context->restoreCounts, owner);
        // Pointer and range are copied into the route, so a later change of the parameter's range
        // reaches it only through another run.
        route.targetValue = static_cast<float*>(paraMan->getParamPointer(info->ParamID));
        route.minimum = info->minValue;
        route.maximum = info->maxValue;
        // One hundredth of the range: 1 for -50 to 50, 2 for 0 to 200.
        route.scale = (info->maxValue - info->minValue) * 0.01f;
    }
}
