/*
 * Stands between the AAX host, the engine and the editor. The host's changes go to the engine
 * through UpdateParameterNormalizedValue; the engine's reports arrive in receiveReport, which
 * refreshes the host's copies and marks the news for an open editor. The chunk methods carry the
 * state of the session, and the editor reads and writes through GetCustomData and SetCustomData.
 * EffectInit makes the engine that all this works on, and Uninitialize takes it down. guiLock
 * guards the pointer to the editor's interface.
 */
#include "plugin/aax/AAX_Parameters.h"

#include "engine/AudioMan.h"
#include "engine/PlugDef.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/LogExceptions.h"
#include "plugin/ProductEngine.h"
#include "plugin/aax/AAX_ViewInterface.h"
#include "plugin/aax/CustomData.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>
#include <utility>

using namespace aax;
using AM_STD::debugLog;

AM_AAX_Parameters::AM_AAX_Parameters(const AM_PlugDef& definition) : productCode(definition.productCode) {
    debugLog("inPlugDef name %s sub %s", definition.name, definition.name);
}

AM_AAX_Parameters::~AM_AAX_Parameters() {
    // In a destructor this runs the version of this class. After an earlier Uninitialize the
    // engine is gone, and it returns at once.
    Uninitialize();
}

// --- From beginning to end

Result AM_AAX_Parameters::EffectInit() {
    debugLog("EffectInit");
    if (audioMan)
        return ok;
    parameters.add({.id = k_BypassId,
                    .name = "Master Bypass",
                    .kind = AAX_CParameter::Bool,
                    .steps = 2,
                    .stateNames = {"bypass", "on"}});
    // Set as the last step below, since an exception ends in the log and would otherwise go
    // unnoticed here.
    bool isMade = false;
    AM_STD::logExceptions([&] {
        audioMan = createProductEngine(productCode);
        audioMan->setHostName("Pro Tools");
        audioMan->setApiName("AAX");
        audioMan->init();
        // Needs the engine after init: the settings it has now are what later ones are compared
        // with to find the user's changes.
        hostStates = HostStates(*audioMan);
        addParameters();
        // The lambda captures nothing, so that it can serve as a plain function; the object comes
        // back as self. The parameters are added before, so that a report finds them.
        audioMan->setHostCallback(
            [](int type, int value, void* self) { static_cast<AM_AAX_Parameters*>(self)->receiveReport(type, value); },
            this);
        debugLog("adding sampleDelays");
        // Made before reportLatency, which sets their length.
        for (int i = 0; i < 2; i++)
            bypassDelays[i] = std::make_unique<sampleDelay>(4096);
        debugLog("/ adding sampleDelays");
        reportLatency();
        audioMan->createBypassDelays();
        isMade = true;
    });
    debugLog("done EffectInit");
    return isMade ? Result(ok) : Result(missingObject);
}

/// One for each that hosts can automate, behind the bypass.
void AM_AAX_Parameters::addParameters() {
    const bool withModule = audioMan->getPluginDescription()->moduleNamesInParameters;
    for (int i = 0; i < audioMan->getNumParameters(true); i++) {
        const AM_ParamInfo* const info = audioMan->getParameterInfo(i, true);
        // Meters get no parameter, but the ids of the others still follow the automation index, so
        // nothing moves up. updateHostParameter therefore has to expect an index without a
        // parameter.
        if (!info || info->kind() == AM_Param_Meter)
            continue;
        const AM_ObjectNameRecord* const module = audioMan->getModule(info->moduleIndex);
        const bool isWhole = info->kind() == AM_Param_Integer || info->kind() == AM_Param_Reference;
        // What the engine holds after init serves both as the current value and as the default.
        const float range = info->maxValue - info->minValue, value = audioMan->getParameterValue(i, true);
        parameters.add({.id = toParameterId(i),
                        .name = withModule && module ? AM_STD::formatText("%s:%s", module->shortId, info->name)
                                                     : std::string(info->name),
                        .kind = isWhole ? AAX_CParameter::Int : AAX_CParameter::Float,
                        .minimum = isWhole ? std::trunc(info->minValue) : info->minValue,
                        .maximum = isWhole ? std::trunc(info->maxValue) : info->maxValue,
                        .defaultValue = isWhole ? std::trunc(value) : value,
                        .value = isWhole ? std::trunc(value) : value,
                        .steps = static_cast<int>(isWhole ? range : range * 100)});
    }
}

Result AM_AAX_Parameters::Uninitialize() {
    if (!audioMan)
        return ok;
    debugLog("AM_AAX_Parameters::Uninitialize  1 ");
    audioMan->stopTimer(); // it reports to this object
    for (auto& delay : bypassDelays)
        delay.reset();
    // Has to come before the engine is deleted, while this instance still counts and can save.
    if (audioMan->getNumInstances() == 1)
        audioMan->saveMidiAssignments();
    audioMan.reset();
    debugLog("AM_AAX_Parameters::Uninitialize  2 ");
    const Result result = AAX_CEffectParameters::Uninitialize();
    debugLog("AM_AAX_Parameters::Uninitialize  3 ");
    return result;
}

// --- What the host sets

Result AM_AAX_Parameters::UpdateParameterNormalizedValue(const char* id, double value, int) {
    AAX_CParameter* const parameter = id ? parameters.find(id) : nullptr;
    // NaN has to be refused here, as std::clamp would let it through.
    if (!parameter || std::isnan(value))
        return noSuchParameter;
    value = std::clamp(value, 0.0, 1.0);
    parameter->setNormalized(value);
    ++changeCounter;
    // The bypass is no parameter of the engine. It is only noted here, and GenerateCoefficients
    // passes it on. It also leaves hostChangeCount alone, so it doesn't make the session differ
    // from its chunk.
    if (parameter->id == k_BypassId) {
        bypassChanged = true;
        return ok;
    }
    if (!audioMan)
        return missingObject;
    const int index = fromParameterId(id);
    audioMan->setParameterValueNormalized(index, static_cast<float>(value), true);
    ++hostChangeCount;
    const AM_ParamInfo* const info = audioMan->getParameterInfo(index, true);
    // The engine may have moved other parameters along with this one, so all the host's copies are
    // read again.
    if (info && info->has(AM_ParamFlag_ChangesOthers))
        UpdateParametersInHost();
    return ok;
}

Result AM_AAX_Parameters::GenerateCoefficients() {
    if (!bypassChanged)
        return ok;
    const AAX_CParameter* const bypass = parameters.find(k_BypassId);
    if (!bypass)
        return ok;
    const int32_t isBypassed = bypass->value != 0;
    if (audioMan && !isBypassed)
        audioMan->reset(); // notes that have ended meanwhile would sound on
    // When the packet can't be posted, bypassChanged stays set and the next call tries again.
    if (!controller || controller->postPacket(Field_Bypass, &isBypassed, sizeof(isBypassed)) != ok)
        return missingObject;
    bypassChanged = false;
    return ok;
}

Result AM_AAX_Parameters::ResetFieldData(int field, void* data, uint32_t size) {
    debugLog("ResetFieldData");
    void** const cells = static_cast<void**>(data);
    // The field is an array of pointers: 16 bytes hold two cells where a pointer takes 8.
    const uint32_t count = size / sizeof(void*);
    if (field == Field_AudioMan && audioMan) {
        double rate = 1;
        if (controller && controller->getSampleRate(rate) == ok)
            setEngineSampleRate(*audioMan, rate);
        // Needed even though setEngineSampleRate resets too: without a controller, or with a rate
        // that is refused, that reset doesn't happen.
        audioMan->reset();
        debugLog("AM_AAX_Parameters::ResetFieldData AudioMen: %d", count);
        // All cells point to the one engine, which this object goes on owning.
        std::fill_n(cells, count, audioMan.get());
        return ok;
    }
    if (field == Field_BypassDelays) {
        debugLog("inFieldIndex == eAlgFieldID_BypassDelays");
        for (uint32_t i = 0; i < std::min<uint32_t>(count, k_NumBypassDelays); i++)
            cells[i] = bypassDelays[i].get();
    }
    return noSuchField;
}

// --- What the engine tells

void AM_AAX_Parameters::updateHostParameter(int automationIndex) {
    AAX_CParameter* const parameter = parameters.find(toParameterId(automationIndex));
    if (!parameter)
        return;
    const float value = audioMan->getParameterValue(automationIndex, true);
    // A whole number is rounded to the nearest, so 6.9999 becomes 7 and not 6.
    parameter->value = parameter->kind == AAX_CParameter::Int ? std::floor(value + 0.5f) : value;
}

void AM_AAX_Parameters::UpdateParametersInHost() {
    debugLog("AM_AAX_Parameters::UpdateParametersInHost()");
    for (int i = 0; i < audioMan->getNumParameters(true); i++)
        updateHostParameter(i);
    debugLog("/ AM_AAX_Parameters::UpdateParametersInHost()");
}

void AM_AAX_Parameters::receiveReport(int type, int value) {
    // Holds guiLock for the whole change, so that SetCustomData can't withdraw the interface in
    // the middle of it.
    const auto mark = [&](const auto& change) {
        const std::lock_guard guard(guiLock);
        if (guiInterface)
            change(guiInterface->getMarks());
    };
    switch (type) {
    case k_HostCall_Parameter:
        // Reports number all parameters of the engine, while the host's ids follow the automation
        // index, hence the translation below.
        if (const AM_ParamInfo* const info = audioMan->getParameterInfo(value, false)) {
            if (info->kind() != AM_Param_Complex && info->automationIndex >= 0 && info->has(AM_ParamFlag_Automatable))
                updateHostParameter(info->automationIndex);
            mark([&](ChangeMarks& marks) { marks.markParameter(value); });
        }
        break;
    case k_HostCall_PresetName:
        // A preset can change any value, so no single copy is worth picking out.
        UpdateParametersInHost();
        mark([](ChangeMarks& marks) { marks.markPreset(); });
        break;
    case k_HostCall_Latency:
        reportLatency();
        break;
    }
}

void AM_AAX_Parameters::reportLatency() {
    const AM_ProcessDescription& description = *audioMan->getPluginDescription();
    const int latency = description.latencySamples;
    debugLog("%s AAX telling %s about %d samples latency", description.productName, audioMan->getHostName(), latency);
    if (controller)
        controller->setSignalLatency(latency);
    // The callback is set before the delays are made, so a report can come while they are null. A
    // negative latency leaves them as they are.
    for (const auto& delay : bypassDelays)
        if (delay && latency >= 0)
            delay->set(latency);
}

// --- The state in the host's session

Result AM_AAX_Parameters::GetChunkIDFromIndex(int index, uint32_t& id) const {
    // There is a single chunk, at index 0.
    if (index != 0)
        return noSuchChunk;
    id = k_ChunkId;
    return ok;
}

Result AM_AAX_Parameters::GetChunkSize(uint32_t id, uint32_t& size) {
    // Prepares the text that GetChunk then fetches, so that the size given here is that of the
    // same text. For another id, size is left as it was.
    if (id == k_ChunkId && audioMan)
        size = static_cast<uint32_t>(audioMan->prepareStateInfo(nullptr));
    return ok;
}

Result AM_AAX_Parameters::GetChunk(uint32_t id, AAX_SPlugInChunk* chunk) {
    if (id != k_ChunkId || !audioMan || !chunk)
        return ok;
    debugLog("GetChunk");
    const std::string* state = audioMan->fetchStateInfo();
    // Covers a GetChunk that finds nothing prepared, as when no GetChunkSize came before it.
    if (!state) {
        audioMan->prepareStateInfo(nullptr);
        state = audioMan->fetchStateInfo();
    }
    if (!state)
        return missingObject;
    // Counts the text alone, without the header. The text lies right behind the header, where
    // chunk + 1 points, and SetChunk reads it from there.
    chunk->size = static_cast<int32_t>(state->size());
    chunk->version = 1;
    chunk->manufacturerId = k_ManufacturerCode;
    chunk->productId = chunk->plugInId = static_cast<uint32_t>(productCode);
    chunk->chunkId = k_ChunkId;
    std::memcpy(chunk + 1, state->data(), state->size());
    debugLog("/ GetChunk");
    return ok;
}

Result AM_AAX_Parameters::SetChunk(uint32_t id, const AAX_SPlugInChunk* chunk) {
    // A negative size would turn into a huge one in the cast below. A chunk with another id is
    // passed over without an error.
    if (id != k_ChunkId || !audioMan || !chunk || chunk->size < 0)
        return ok;
    // Marks of its own for the load, so that guiLock needn't be held while the state is read.
    ChangeMarks news(0);
    const std::string_view state(reinterpret_cast<const char*>(chunk + 1), static_cast<size_t>(chunk->size));
    if (!hostStates.load(*audioMan, news, state))
        return missingObject;
    // The lock ends with this statement. It has to, as receiveReport takes it again.
    if (const std::lock_guard guard(guiLock); guiInterface && news.takeState())
        guiInterface->getMarks().markState();
    receiveReport(k_HostCall_PresetName, 0); // also for an open editor
    // Comes last, since the session now matches its chunk again, whatever was changed before.
    hostChangeCount = 0;
    return ok;
}

Result AM_AAX_Parameters::CompareActiveChunk(const AAX_SPlugInChunk* chunk, bool& isEqual) {
    // Compares no content: the chunk counts as equal until something is changed after the last
    // SetChunk. For another id, isEqual stays untouched.
    if (chunk && chunk->chunkId == k_ChunkId)
        isEqual = hostChangeCount == 0;
    return ok;
}

// --- What the editor asks

bool AM_AAX_Parameters::hasParameter(uint32_t id) const {
    return id < static_cast<uint32_t>(audioMan->getNumParameters(false));
}

uint32_t AM_AAX_Parameters::getPropertySize(uint32_t id) {
    debugLog("AM_AAX_Parameters::getPropertySize");
    switch (id) {
    case k_ParamInfoList:
        debugLog("GetCustomData k_ParamInfoList numParameterInfos %d", audioMan->getNumParameters(false));
        return sizeof(AM_ParamInfo) * audioMan->getNumParameters(false);
    case k_ModuleList:
        debugLog("GetCustomData k_ModuleList numInfos %d", audioMan->getNumModules());
        return sizeof(AM_ObjectNameRecord) * audioMan->getNumModules();
    case k_ValueName:
        return sizeof(AAX_ValueName);
    case k_PluginDescription:
        return sizeof(AM_ProcessDescription);
    case k_State:
        // The text is made here and kept, so that the GetCustomData that follows copies just the
        // bytes counted now. The scope is used up by this: the next query has the default one
        // unless SetCustomData sets it again.
        preparedState = audioMan->getStateInfo(nullptr, std::exchange(stateScope, {}));
        hasPreparedState = true;
        return static_cast<uint32_t>(preparedState.size());
    }
    if (!hasParameter(id))
        return 0;
    const AM_ParamInfo& info = *audioMan->getParameterInfo(static_cast<int>(id), false);
    // The bytes that GetCustomData will write: the full capacity of a complex parameter, else one
    // float.
    return info.kind() == AM_Param_Complex ? info.capacity() : sizeof(float);
}

Result AM_AAX_Parameters::GetCustomData(uint32_t id, uint32_t size, void* data, uint32_t& written) {
    written = 0;
    if (!audioMan || !data)
        return missingObject;
    // Copies everything or nothing: when the buffer is too small, written stays 0 and the caller
    // gets an error.
    const auto answer = [&](const void* source, size_t length) {
        if (length > size)
            return Result(missingObject);
        std::memcpy(data, source, length);
        written = static_cast<uint32_t>(length);
        return Result(ok);
    };
    if (id == k_PropertySize) {
        debugLog("k_PropertySize");
        if (size < sizeof(uint32_t))
            return missingObject;
        // The buffer holds the question first and the answer afterwards, so the id is copied out
        // before the size overwrites it.
        uint32_t asked;
        std::memcpy(&asked, data, sizeof(asked));
        const uint32_t found = getPropertySize(asked);
        return answer(&found, sizeof(found));
    }
    if (id == k_State) {
        if (!hasPreparedState) {
            debugLog("can not get k_State prior to size query");
            return ok;
        }
        // The text is kept after this, so reading it twice gives the same bytes until the size is
        // asked for again.
        return answer(preparedState.data(), preparedState.size());
    }
    if (id == k_ValueName) {
        AAX_ValueName query;
        if (size < sizeof(query))
            return missingObject;
        std::memcpy(&query, data, sizeof(query));
        const AM_ParamInfo* const info = audioMan->getParameterInfo(query.parameter, false);
        // For another kind of parameter, or an index without one, the query goes back as it came.
        if (info && info->kind() == AM_Param_Integer)
            AM_STD::sprintv(query.text, "%s", nameParameterValue(*audioMan, *info, query.value));
        return answer(&query, sizeof(query));
    }
    if (id == k_ParamInfoList || id == k_ModuleList) {
        // The records go out as raw bytes, one behind the other, so the reader has to use the same
        // struct layouts. The total is what getPropertySize gives for the list.
        std::string records;
        const auto append = [&](const auto* record) {
            records.append(reinterpret_cast<const char*>(record), sizeof(*record));
        };
        if (id == k_ParamInfoList)
            for (int i = 0; i < audioMan->getNumParameters(false); i++)
                append(audioMan->getParameterInfo(i, false));
        else
            for (int i = 0; i < audioMan->getNumModules(); i++)
                append(audioMan->getModule(i));
        return answer(records.data(), records.size());
    }
    if (id == k_PluginDescription) {
        const std::lock_guard guard(audioMan->getInstanceLock());
        return answer(audioMan->getPluginDescription(), sizeof(AM_ProcessDescription));
    }
    if (!hasParameter(id))
        return noSuchParameter;
    const int index = static_cast<int>(id);
    const AM_ParamInfo& info = *audioMan->getParameterInfo(index, false);
    if (info.kind() != AM_Param_Complex) {
        const float value = audioMan->getParameterValue(index, false);
        return answer(&value, sizeof(value));
    }
    const std::lock_guard guard(audioMan->getInstanceLock()); // the audio thread writes them
    const auto* const block = static_cast<const char*>(audioMan->getParameterText(index));
    if (!block)
        debugLog("comnplex Param %s is NULL", info.name);
    const size_t capacity = info.capacity();
    // Text is read only up to its end, other blocks in full. With a capacity of 16, "abc" is
    // copied as 3 bytes and then filled up with 13 zeros; a null block gives 16 zeros.
    std::string content(block ? block : "", !block                       ? 0
                                            : info.type == AM_Param_Text ? strnlen(block, capacity)
                                                                         : capacity);
    content.resize(capacity); // a text can lie in less memory
    return answer(content.data(), capacity);
}

Result AM_AAX_Parameters::SetCustomData(uint32_t id, uint32_t size, const void* data) {
    if (!audioMan)
        return missingObject;
    if (id == k_GuiInterface) {
        // Waits for a mark that is being made. Once a call with null data returns, no report uses
        // the old interface any more, and it can be deleted.
        const std::lock_guard guard(guiLock);
        guiInterface = nullptr;
        // The data is the pointer itself, not the interface. With no data or another size, the
        // pointer stays null.
        if (data && size == sizeof(guiInterface))
            std::memcpy(&guiInterface, data, sizeof(guiInterface));
        return ok;
    }
    if (!data)
        return missingObject;
    if (id == k_StateScope) {
        if (size != sizeof(stateScope))
            return missingObject;
        // Waits for the next k_State, be it a size query or a new state, which uses it up.
        std::memcpy(&stateScope, data, size);
        return ok;
    }
    if (id == k_State) {
        const bool isState = audioMan->setStateInfo(static_cast<const char*>(data), static_cast<int>(size), false,
                                                    std::exchange(stateScope, {}));
        // The copies on the host's side know nothing of a state that comes from the editor, so
        // they are all read again.
        UpdateParametersInHost();
        ++hostChangeCount;
        return isState ? ok : Result(missingObject);
    }
    if (!hasParameter(id))
        return noSuchParameter;
    const int index = static_cast<int>(id);
    const AM_ParamInfo& info = *audioMan->getParameterInfo(index, false);
    if (info.kind() == AM_Param_Complex) {
        audioMan->setParameterText(index, data, static_cast<int>(size));
    } else {
        float value;
        // A plain parameter takes exactly one float; a complex one above takes its bytes in the
        // size given.
        if (size != sizeof(value))
            return missingObject;
        std::memcpy(&value, data, sizeof(value));
        audioMan->selectParameter(index);
        // This is the parameter's own value under the engine's index, whereas the host sends 0 to
        // 1 under the automation index.
        audioMan->setParameterValue(index, value, false);
        if (info.has(AM_ParamFlag_ChangesOthers))
            UpdateParametersInHost();
    }
    // Changes from the editor count as well, so CompareActiveChunk then finds the session changed.
    ++hostChangeCount;
    return ok;
}
