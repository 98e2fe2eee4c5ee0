// Parameters and modules, and the ports of controls that are connected to them.

#include "bridge/ControlPort.h"
#include "bridge/EditorClient.h"
#include "bridge/EditorHost.h"
#include "bridge/ViewInterface.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/FindParameter.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using AM_STD::debugLog;

// Looks up parameters and modules in the engine and moves values between it and the controls;
// without an engine, lookups give null and counts 0. view_setParameter takes a value from the
// editor, lets fitValue check and limit it, passes it to engine and host, and then calls
// extern_setParameter. That method hands a value to the connected ports and sends nothing to the
// engine, so it also serves for values that come from there. Both use connections, a table by
// parameter number whose slots connect fills and clears. While the table is empty, values from the
// editor still reach the engine.
AM_ParamInfo* AM_View_Interface::getParameterInfo(int index, bool mapped) {
    AM_AudioMan* const engine = getAudioMan();
    return engine ? engine->getParameterInfo(index, mapped) : nullptr;
}

int AM_View_Interface::getNumParameters(bool mapped) {
    if (AM_AudioMan* const engine = getAudioMan())
        return engine->getNumParameters(mapped);
    debugLog("AM_View_Interface::getNumParameters() failed...\n");
    return 0;
}

int AM_View_Interface::getNumParameters() {
    return getNumParameters(false);
}

AM_ParamInfo* AM_View_Interface::findParameter(const char* module, const char* parameter) {
    return ::findParameter(*this, module, parameter);
}

int AM_View_Interface::getNumModules() {
    AM_AudioMan* const engine = getAudioMan();
    return engine ? engine->getNumModules() : 0;
}

AM_ObjectNameRecord* AM_View_Interface::getModule(int index) {
    AM_AudioMan* const engine = getAudioMan();
    return engine ? engine->getModule(index) : nullptr;
}

AM_ObjectNameRecord* AM_View_Interface::findModule(const char* name) {
    // A null name ends the loop before it starts. Short and long names count alike, and the first
    // module that matches either is taken.
    for (int i = 0; name && i < getNumModules(); ++i)
        if (AM_ObjectNameRecord* const module = getModule(i);
            !std::strcmp(module->shortId, name) || !std::strcmp(module->longName, name))
            return module;
    return nullptr;
}

AM_ObjectNameRecord* AM_View_Interface::findConnectionByPath(const char* name) {
    return name ? findModule(cutPath(name).c_str()) : nullptr;
}

std::string AM_View_Interface::cutPath(std::string_view name) {
    // Without a slash, find gives npos, and adding 1 wraps it to 0, so the whole name is kept.
    // Thus osc/wave becomes osc, while osc and osc/ stay as they are.
    const size_t slash = name.find('/');
    return std::string(slash + 1 < name.size() ? name.substr(0, slash) : name);
}

// Values

AM_ParameterValue AM_View_Interface::getParameterValue(int parameter) {
    AM_AudioMan* const engine = getAudioMan();
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    if (!engine || !info)
        return {};
    if (info->kind() != AM_Param_Complex)
        return engine->getParameterValue(parameter, false);
    // The returned value is built before the guard releases the lock, so the audio thread cannot
    // change the data halfway through.
    const std::lock_guard guard(engine->getInstanceLock()); // the audio thread writes them
    const char* const data = static_cast<const char*>(engine->getParameterText(parameter));
    // The search for the zero stops at the capacity, so a text that fills its block without one is
    // not read past its end. Null data counts as length 0.
    if (info->type == AM_Param_Text)
        return AM_ParameterValue(std::string_view(data, data ? strnlen(data, info->capacity()) : 0));
    return AM_ParameterValue(data, info->capacity());
}

std::string nameParameterValue(AM_AudioMan& engine, const AM_ParamInfo& info, float value) {
    const AM_ValueName* names = nullptr;
    const int count = info.kind() == AM_Param_Integer ? engine.getParameterValueStrings(info.ParamID, names, false) : 0;
    // Names are counted from the minimum: with a minimum of 1, a value of 3.7 gives 3 - 1 = 2 and
    // so the third name. The range is tested while entry is still a float, so NaN or a huge number
    // falls through to the plain number and is never converted to an index.
    const float entry = std::trunc(value) - std::trunc(info.minValue);
    if (entry >= 0 && entry < static_cast<float>(count))
        return names[static_cast<int>(entry)].text;
    return AM_STD::formatText("%d", value);
}

std::string AM_View_Interface::getParameterText(int parameter, std::optional<float> value) {
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    // Texts and blocks have no present number to show, so they give void unless the caller brings
    // a value of its own.
    if (!info || (!value && info->kind() == AM_Param_Complex))
        return "void";
    const float shown = value ? *value : getParameterValue(parameter).number();
    if (info->kind() == AM_Param_XYAxis || info->kind() == AM_Param_Meter)
        return formatParameterValue(shown);
    AM_AudioMan* const engine = getAudioMan();
    return engine ? nameParameterValue(*engine, *info, shown) : AM_STD::formatText("%d", shown);
}

std::optional<AM_ParameterValue> AM_View_Interface::fitValue(const AM_ParamInfo& info, const AM_ParameterValue& value) {
    const bool isComplex = info.kind() == AM_Param_Complex;
    const size_t capacity = isComplex ? info.capacity() : 0;
    // Number and block must not be mixed up. A block that is no text has to fill its capacity
    // exactly, a text may have any length because it is cut below, and NaN is refused since
    // limiting could not bring it into range.
    const bool fits =
        value.isComplex() == isComplex &&
        (isComplex ? info.type == AM_Param_Text || value.bytes().size() == capacity : !std::isnan(value.number()));
    if (!fits) {
        debugLog("AM_View_Interface::view_setParameter wrong value for %s", info.name);
        return {};
    }
    if (!isComplex) {
        // Limiting comes first, rounding second: with a maximum of 3, 3.7 becomes 3. Halves go up,
        // so 2.5 gives 3 and -2.5 gives -2. Should the minimum exceed the maximum, the minimum
        // wins.
        const float number = std::max(info.minValue, std::min(value.number(), info.maxValue));
        return info.kind() == AM_Param_Integer || info.kind() == AM_Param_Reference ? std::floor(number + 0.5f)
                                                                                    : number;
    }
    if (info.type != AM_Param_Text || value.bytes().size() < capacity)
        return value;
    // One byte stays free for the zero that sendToEngine adds to the length.
    return AM_ParameterValue(cutText(value.text(), capacity - 1));
}

void AM_View_Interface::view_setParameter(int parameter, const AM_ParameterValue& newValue) {
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    const std::optional<AM_ParameterValue> value = info ? fitValue(*info, newValue) : std::nullopt;
    if (!value)
        return;
    sendToEngine(*info, *value);
    if (connections.empty())
        return; // no editor shows it
    extern_setParameter(parameter, *value);
    // The port in the first slot gets the value a second time, through showParameterValue. This
    // happens only for changes made here, not for those that enter by extern_setParameter.
    if (AM_ControlPort* const port = connections[parameter][0]; port && port->owner && port->descriptor)
        port->owner->showParameterValue(port->descriptor->index, *value);
    if (info->has(AM_ParamFlag_ChangesOthers) && viewMan)
        viewMan->requestInterfaceUpdate();
}

void AM_View_Interface::sendToEngine(const AM_ParamInfo& info, const AM_ParameterValue& value) {
    AM_AudioMan* const engine = getAudioMan();
    if (!engine)
        return;
    if (value.isComplex()) { // a text goes with its zero
        const size_t length = value.bytes().size() + (info.type == AM_Param_Text);
        engine->setParameterText(info.ParamID, value.bytes().c_str(), static_cast<int>(length));
        return;
    }
    engine->selectParameter(info.ParamID);
    engine->setParameterValue(info.ParamID, value.number(), false);
    if (info.has(AM_ParamFlag_Automatable)) {
        // The host takes a share of the range: 5 between -10 and 10 is 15 / 20 = 0.75. A parameter
        // whose limits coincide reports 0 instead of dividing by zero.
        const float range = info.maxValue - info.minValue;
        const float normalised = range != 0 ? (value.number() - info.minValue) / range : 0;
        host.setParameterAutomated(info.automationIndex, std::clamp(normalised, 0.f, 1.f));
    }
}

void AM_View_Interface::extern_setParameter(int parameter, const AM_ParameterValue& value, bool mapped) {
    if (parameter < 0) {
        debugLog("extern_setParameter with paramID %d", parameter);
        return;
    }
    // A mapped number counts in the engine's other numbering and has its own upper bound. It is
    // turned into the ParamID first, because connections and the comparisons below use that.
    if (mapped) {
        if (parameter >= getNumParameters(true)) {
            debugLog("extern_setParameter with numAutomatable paramID %d", parameter);
            return;
        }
        const AM_ParamInfo* const info = getParameterInfo(parameter, true);
        if (!info)
            return;
        parameter = info->ParamID;
    }
    if (parameter >= static_cast<int>(connections.size())) {
        debugLog("extern_setParameter with excessive paramID %d", parameter);
        return;
    }
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    if (!info) {
        debugLog("extern_setParameter with inParamInfo NULL %d", parameter);
        return;
    }
    if (isParameterHidden(info))
        viewMan->scheduleModulatorActivityUpdate(false);
    if (parameter == ledParam)
        viewMan->setGraphicsValue(value.number());
    // A negative pagesOnParam means there is no switch for pages, and page changes are then
    // followed at once. Otherwise the switch has to stand at exactly 1. Page 3 highlights #page3.
    if (parameter == pageParam && (pagesOnParam < 0 || getParameterValue(pagesOnParam).number() == 1)) {
        const std::string page = AM_STD::formatText("#page%d", value.number());
        debugLog("touch selecting page '%s'", page);
        viewMan->setHighlightedName(page);
    }
    // Controls may connect and disconnect ports meanwhile.
    for (AM_ControlPort* const& port : connections[parameter]) {
        // Gaps are normal, as connect empties a slot without moving the others up, so the search
        // goes on behind one.
        if (!port)
            continue;
        if (!port->owner || !port->descriptor)
            break;
        port->owner->setParameterValue(port->descriptor->index, value);
    }
}

void AM_View_Interface::resendParameters(int module) {
    // Module -1 stands for all modules. The bound is the table of connections, so nothing is
    // resent while that is empty.
    for (int i = 0; i < static_cast<int>(connections.size()); ++i)
        if (const AM_ParamInfo* const info = getParameterInfo(i, false);
            info && (module == -1 || info->moduleIndex == module) && !info->has(AM_ParamFlag_NotResent))
            showPresentValue(*info);
}

/// Reading some parameters takes a message out of the engine, and reading a block waits for the audio thread.
void AM_View_Interface::showPresentValue(const AM_ParamInfo& info) {
    const bool isFetchedOnce = std::find(fetchedOnce.begin(), fetchedOnce.end(), info.ParamID) != fetchedOnce.end();
    if (info.kind() == AM_Param_Meter || isFetchedOnce ||
        (info.kind() == AM_Param_Complex && !isConnected(info.ParamID)))
        return;
    extern_setParameter(info.ParamID, getParameterValue(info.ParamID));
}

void AM_View_Interface::beginEndEdit(int parameter, bool begin) {
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    if (!info || !info->has(AM_ParamFlag_Automatable))
        return;
    if (begin)
        host.beginEdit(info->automationIndex);
    else
        host.endEdit(info->automationIndex);
}

void AM_View_Interface::lockParameter(const AM_ParamInfo& parameter, bool lock) {
    // The caller's record may be outdated, so the flag is looked up anew, and a message goes out
    // only if it differs. The flag is not changed here; the request travels by sendMessage.
    const AM_ParamInfo* const info = getParameterInfo(parameter.ParamID, false); // not a copy
    if (info && info->has(AM_ParamFlag_Locked) != lock)
        sendMessage("PCore,GC1", lock ? "lock Parameter" : "unlock Parameter",
                    AM_STD::formatText("%d", info->ParamID).c_str());
}

void AM_View_Interface::setParameterRange(const char* module, const char* parameter, float minimum, float maximum,
                                          float defaultValue) {
    if (AM_AudioMan* const engine = getAudioMan())
        engine->setParameterRange(module, parameter, minimum, maximum, defaultValue);
}

void AM_View_Interface::setProgramChangeParameter(int page) {
    // Going this way limits the page number, tells the engine, and lets extern_setParameter
    // highlight the page.
    view_setParameter(pageParam, static_cast<float>(page));
}

bool AM_View_Interface::isLearningMidi() const {
    AM_AudioMan* const engine = getAudioMan();
    return !engine || engine->isLearningMidi(); // out of reach it says nothing
}

void AM_View_Interface::clearMidiLearnTarget() {
    if (viewMan)
        viewMan->clearMidiLearnTargets();
}

// Connections

bool AM_View_Interface::connect(AM_ControlPort* port, int parameter, bool connect) {
    // The port is first taken out of every slot, so it never sits in two, and connecting it again
    // moves it. If no slot is free or the number is out of range, it ends up unconnected. The cast
    // is needed because std::replace wants both values of one type.
    for (Connections& slots : connections)
        std::replace(slots.begin(), slots.end(), port, static_cast<AM_ControlPort*>(nullptr));
    if (!connect)
        return true;
    if (parameter >= 0 && parameter < static_cast<int>(connections.size())) {
        Connections& slots = connections[parameter];
        const auto free = std::find(slots.begin(), slots.end(), nullptr);
        if (free != slots.end()) {
            *free = port;
            return true;
        }
    }
    debugLog("Error: AM_View_Interface::connect, no empty slot found to connect parameter");
    return false;
}

bool AM_View_Interface::isConnected(int parameter) const {
    // The number is not checked here; callers must pass one below the size of connections.
    const Connections& slots = connections[parameter];
    return std::any_of(slots.begin(), slots.end(), [](const AM_ControlPort* port) { return port; });
}

void AM_View_Interface::reportUnconnectedParameters() {
    for (int i = 0; i < static_cast<int>(connections.size()); ++i) {
        const AM_ParamInfo* const info = getParameterInfo(i, false);
        const AM_ObjectNameRecord* const module = info ? getModule(info->moduleIndex) : nullptr;
        // Parameters without a module are passed over, since the warning needs the module's name.
        if (module && info->has(AM_ParamFlag_Automatable) && !isConnected(i))
            debugLog("WARNING: Automatable Parameter w/o UI Control: %s:%s", module->shortId, info->name);
    }
}
