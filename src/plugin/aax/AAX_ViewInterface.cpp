/*
 * Serves an editor that holds no engine: questions and changes pass through the data model's
 * custom data, and automatable numbers through the host's parameter calls. setupPageParameters()
 * has to run before the lookups, as it fills the parameter and module records and the automation
 * map. At its end it registers this object with the data model, and the destructor takes that
 * back. A state moves in two steps, with its scope sent just before the text is asked for or set.
 */
#include "plugin/aax/AAX_ViewInterface.h"

#include "bridge/EditorClient.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "model/Object.h"
#include "model/ParamInfo.h"
#include "parameters/StateScope.h"
#include "platform/Input.h"
#include "plugin/HostValue.h"
#include "plugin/ProductEngine.h"
#include "plugin/aax/CustomData.h"
#include "storage/ModulePresetList.h"

#include <cstring>

using namespace aax;
using AM_STD::debugLog;

// --- To the host

std::unique_ptr<AM_AudioMan> AAX_EditorHost::createEngine() {
    return createProductEngine(k_ProductCode);
}

// Takes an automation index, not a position in paramInfos; index 26 reaches the host as "1a". The
// touch lasts until endEdit() releases the same parameter.
void AAX_EditorHost::beginEdit(int parameter) {
    gui.getEffectParameters()->TouchParameter(toParameterId(parameter).c_str());
}

void AAX_EditorHost::endEdit(int parameter) {
    gui.getEffectParameters()->ReleaseParameter(toParameterId(parameter).c_str());
}

void AAX_EditorHost::setParameterAutomated(int parameter, float value) {
    gui.getEffectParameters()->SetParameterNormalizedValue(toParameterId(parameter).c_str(), value);
}

void AAX_EditorHost::resize(int width, int height) {
    // The host's size has the vertical extent first, so 800 by 600 goes out as {600, 800}.
    gui.getViewContainer()->SetViewSize({static_cast<float>(height), static_cast<float>(width)});
}

// --- The data model's custom data

static int countParameters(AAX_IEffectParameters& model) {
    // The same four bytes carry the id in and the size out, and a failed call counts as no
    // parameters. The model is passed in because the marks are sized in the base's constructor,
    // before effectParameters is set.
    uint32_t size = k_ParamInfoList, written = 0;
    return model.GetCustomData(k_PropertySize, sizeof(size), &size, written) == ok ? size / sizeof(AM_ParamInfo) : 0;
}

AM_AAX_ViewInterface::AM_AAX_ViewInterface(AAX_CEffectGUI& gui)
    : AAX_EditorHost(gui, countParameters(*gui.getEffectParameters())),
      AM_View_Interface(static_cast<EditorHost&>(*this)), effectParameters(*gui.getEffectParameters()) {
    defaultExtension = "tfx";
}

AM_AAX_ViewInterface::~AM_AAX_ViewInterface() {
    // Takes the registration back before any member goes, as the data model can reach the marks
    // from any thread.
    effectParameters.SetCustomData(k_GuiInterface, 0, nullptr);
}

std::string AM_AAX_ViewInterface::ask(uint32_t id) {
    // Carries the id in and the size back. This question can't be left out even for a known size,
    // since k_State is answered only after it.
    uint32_t size = id, written = 0;
    if (effectParameters.GetCustomData(k_PropertySize, sizeof(size), &size, written) != ok)
        return {};
    std::string data(size, '\0');
    if (effectParameters.GetCustomData(id, size, data.data(), written) != ok)
        return {};
    data.resize(written);
    return data;
}

bool AM_AAX_ViewInterface::tell(uint32_t id, const void* data, size_t size) {
    return effectParameters.SetCustomData(id, static_cast<uint32_t>(size), data) == ok;
}

/// Into the same memory when there are as many as before.
template <class Record> void AM_AAX_ViewInterface::readRecords(uint32_t id, std::vector<Record>& records) {
    const std::string data = ask(id);
    // Only an empty list takes its count from the answer. After that a different size is refused
    // and the old records stay, since a resize could move them and leave the controls' pointers
    // dangling.
    if (records.empty())
        records.resize(data.size() / sizeof(Record));
    if (data.size() == records.size() * sizeof(Record) && !data.empty())
        std::memcpy(static_cast<void*>(records.data()), data.data(), data.size());
    else
        debugLog("well... custom data %d says %d bytes\n", id, data.size());
}

void AM_AAX_ViewInterface::setupPageParameters(EditorClient& viewMan) {
    readRecords(k_ModuleList, modules);
    readRecords(k_ParamInfoList, paramInfos);
    for (const AM_ParamInfo& info : paramInfos) {
        if (!info.has(AM_ParamFlag_Automatable) || info.kind() == AM_Param_Complex || info.automationIndex < 0)
            continue;
        // Indexes that no parameter claims stay -1: with only 0 and 3 in use the map has four
        // entries, and getParameterInfo() answers null for 1 and 2.
        if (info.automationIndex >= static_cast<int>(automationMap.size()))
            automationMap.resize(info.automationIndex + 1, -1);
        automationMap[info.automationIndex] = info.ParamID;
    }
    debugLog("numAutomatable %d - numParams %d", automationMap.size(), paramInfos.size());
    AM_View_Interface::setupPageParameters(viewMan);
    // Registration comes last, when the records are filled. The bytes sent are those of the
    // pointer itself, so its type must be exactly the one that the receiver reads.
    AM_AAX_ViewInterface* const self = this;
    tell(k_GuiInterface, &self, sizeof(self));
}

AM_ProcessDescription AM_AAX_ViewInterface::copyPluginDescription() {
    AM_ProcessDescription description;
    const std::string data = ask(k_PluginDescription);
    if (data.size() == sizeof(description))
        std::memcpy(static_cast<void*>(&description), data.data(), sizeof(description));
    else
        debugLog("unable to retrieve plugin info...\n");
    return description;
}

// --- Parameters

AM_ParamInfo* AM_AAX_ViewInterface::getParameterInfo(int index, bool mapped) {
    // A mapped index is an automation index and is translated first. A gap or an index out of
    // range becomes -1, which the next check turns into null.
    if (mapped)
        index = index >= 0 && index < static_cast<int>(automationMap.size()) ? automationMap[index] : -1;
    return index >= 0 && index < static_cast<int>(paramInfos.size()) ? &paramInfos[index] : nullptr;
}

int AM_AAX_ViewInterface::getNumParameters(bool mapped) {
    return static_cast<int>(mapped ? automationMap.size() : paramInfos.size());
}

AM_ObjectNameRecord* AM_AAX_ViewInterface::getModule(int index) {
    return index >= 0 && index < getNumModules() ? &modules[index] : nullptr;
}

void AM_AAX_ViewInterface::sendToEngine(const AM_ParamInfo& info, const AM_ParameterValue& value) {
    const auto id = static_cast<uint32_t>(info.ParamID);
    if (value.isComplex()) { // a text goes with its zero
        tell(id, value.bytes().c_str(), value.bytes().size() + (info.type == AM_Param_Text));
    } else if (info.has(AM_ParamFlag_Automatable)) {
        // The host wants 0 to 1: in a range of -12 to 12, a value of 6 becomes 18 / 24 = 0.75.
        // Equal limits give 0 instead of a division by zero.
        const float range = info.maxValue - info.minValue;
        setParameterAutomated(info.automationIndex, range != 0 ? (value.number() - info.minValue) / range : 0);
    } else {
        const float number = value.number();
        tell(id, &number, sizeof(number));
    }
}

AM_ParameterValue AM_AAX_ViewInterface::getParameterValue(int parameter) {
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    if (!info)
        return {};
    // Automatable numbers are read where sendToEngine() puts them, at the host's parameter, and
    // turned back from 0 to 1 into their own range.
    if (info->has(AM_ParamFlag_Automatable) && info->kind() != AM_Param_Complex) {
        double value = 0;
        effectParameters.GetParameterNormalizedValue(toParameterId(info->automationIndex).c_str(), value);
        return fromHostValue(*info, value);
    }
    if (info->kind() != AM_Param_Complex) {
        float value = 0;
        uint32_t written = 0;
        effectParameters.GetCustomData(static_cast<uint32_t>(parameter), sizeof(value), &value, written);
        return value;
    }
    const std::string data = ask(static_cast<uint32_t>(parameter));
    // Cut at the first zero, so that the closing one doesn't become part of the text.
    if (info->type == AM_Param_Text)
        return AM_ParameterValue(std::string_view(data.data(), strnlen(data.data(), data.size())));
    return AM_ParameterValue(data.data(), data.size());
}

std::string AM_AAX_ViewInterface::getParameterText(int parameter, std::optional<float> value) {
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    if (!info || info->kind() != AM_Param_Integer)
        return AM_View_Interface::getParameterText(parameter, value);
    // One record is both question and answer, its text being filled in place. The length is
    // bounded by the 32 bytes in case no zero closes it.
    AAX_ValueName query = {parameter, value ? *value : getParameterValue(parameter).number(), {}};
    uint32_t written = 0;
    if (const Result error = effectParameters.GetCustomData(k_ValueName, sizeof(query), &query, written); error != ok)
        return "err " + std::to_string(error);
    return std::string(query.text, strnlen(query.text, sizeof(query.text)));
}

/// With the secondary button, Control and Alt together the host can show the parameter's automation.
bool AM_AAX_ViewInterface::handleHostParameterEvent(int parameter, int pressed) {
    constexpr int all = platform::ModifierSecondary | platform::ModifierControl | platform::ModifierAlt;
    const AM_ParamInfo* const info = getParameterInfo(parameter, false);
    // Exactly these three must be pressed; with one more or one less the event is left to the
    // caller.
    if (pressed != all || !info || !info->has(AM_ParamFlag_Automatable))
        return false;
    uint32_t modifiers = 0;
    gui.getViewContainer()->GetModifiers(modifiers);
    gui.getViewContainer()->HandleParameterMouseDown(toParameterId(info->automationIndex).c_str(), modifiers);
    return true;
}

// --- Presets

void AM_AAX_ViewInterface::presentPresetChanged() {
    readRecords(k_ParamInfoList, paramInfos); // locks and ranges can have come with it
    AM_View_Interface::presentPresetChanged();
}

void AM_AAX_ViewInterface::sendScope(const char* listName, AM_StateScope scope) {
    // Only a list of module presets narrows the scope to one module. Without a name, or where the
    // path leads to no module, scope.module keeps its default.
    const ModulePresetList* const list = listName ? getModulePresetList(listName) : nullptr;
    if (list && list->getSelector() == AM_Presets_Module)
        if (const AM_ObjectNameRecord* const module = findConnectionByPath(listName))
            scope.module = module->objectIndex;
    tell(k_StateScope, &scope, sizeof(scope));
}

std::string AM_AAX_ViewInterface::getStateInfo(const char* listName, bool withInstanceSettings) {
    sendScope(listName, {.instanceSettings = withInstanceSettings});
    return ask(k_State);
}

bool AM_AAX_ViewInterface::setStateInfo(std::string_view text, const char* listName, AM_LockedParameters locked) {
    sendScope(listName, {.locked = locked});
    const bool isState = tell(k_State, text.data(), text.size());
    // The records are read again whether or not the text was accepted, and before the values are
    // sent again, since locks and ranges may differ now.
    readRecords(k_ParamInfoList, paramInfos);
    resendAllParameters();
    return isState;
}
