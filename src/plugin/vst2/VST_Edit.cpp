/*
 * Adds the editor, its gestures and the NKS messages to the VST2 plug-in. Requests from the host
 * arrive in vendorSpecific() and are answered from a constant table, while reports from the engine
 * arrive in hostCallback() and go out as notifications about key lights, controller pages and held
 * keys. Both directions put the kind of message in the high half of the index and an id in the low
 * half. The held keys last sent are remembered, so that only changes go out.
 */
#include "plugin/vst2/VST_Edit.h"

#include "circuit/EngineServices.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "nks/ControllerAssignmetChunk.h"
#include "plugin/HostName.h"
#include "plugin/ProductEngine.h"
#include "plugin/vst2/VST_Editor.h"

#include <cstring>
#include <sstream>
#include <string_view>

using AM_STD::debugLog;

namespace {

// What NKS hosts ask, by the high half of the index; the low half is a property's id.
enum PropertyRequest : uint32_t { PropertyGet = 0x4E49, PropertyInfo = 0x4E69, PropertySet = 0x6E69 };
// The id is added to the low half: HeldKey goes out as 0x4B490013.
constexpr int32_t notification = 0x4B490000;

enum PropertyId { ViewMode = 13, HostVersion = 32, ControllerAssignments = 34 };
enum NotificationId { HeldKey = 19, KeyLight = 20 };

// size says how many bytes of value are exchanged, so it can't be more than 8.
struct Property {
    int32_t id, size;
    bool isSettable;
    int64_t value;
};
constexpr Property properties[] = {
    {12, 4, false, 3},
    {ViewMode, 4, true, 0},
    {28, 1, false, 1},
    {HostVersion, 8, true, 1},
};

const Property* findProperty(int32_t id) {
    for (const Property& property : properties)
        if (property.id == id)
            return &property;
    return nullptr;
}

int32_t getProperty(int32_t id, void* target) {
    debugLog("nks::vse::PROPERTY_GET");
    const Property* const property = findProperty(id);
    if (!property || !target)
        return 0;
    // Copies the first bytes of the value, which on a little-endian machine are the low ones: id
    // 12 writes four bytes that hold 3. No size comes with the request, so the target must have
    // room for the property's own.
    memcpy(target, &property->value, property->size);
    return 1;
}

int32_t getPropertyInfo(int32_t id, void* target) {
    debugLog("nks::vse::PROPERTY_INFO");
    const Property* const property = findProperty(id);
    if (!property)
        return 0;
    // The answer takes nine bytes, eight for the size and one for the flag. Without a target the
    // call only tells whether the property exists.
    if (target) {
        const int64_t size = property->size;
        memcpy(target, &size, sizeof(size));
        memcpy(static_cast<char*>(target) + sizeof(size), &property->isSettable, 1);
    }
    return 1;
}

int32_t setProperty(int32_t id, intptr_t size, const void* source) {
    debugLog("nks::vse::PROPERTY_SET");
    // Comes before the lookup, as the table has no entry for this id.
    if (id == ControllerAssignments) {
        if (size != 0)
            debugLog("nks::vse::CONTROLLER_ASSIGNMENTS_CHANGED %d", size);
        return 1;
    }
    const Property* const property = findProperty(id);
    // An exact size is required, which also keeps the copy below within the eight bytes of value.
    if (!property || !property->isSettable || !source || size != property->size)
        return 0;
    // Starts at zero because a property of 4 bytes fills only half of it.
    int64_t value = 0;
    memcpy(&value, source, property->size);
    if (id == ViewMode)
        debugLog("Set the plugin to %s view", value == 2 ? "compact" : value == 1 ? "big" : "not embedded");
    else
        debugLog("Current nks version of the host is: %d", value);
    return 1;
}

} // namespace

AM_VST_Edit::AM_VST_Edit(audioMasterCallback host)
    : AM_VST_base(host, k_ProductCode),
      // It crashes when a gesture begins while automation in its touch mode plays: there the thread that runs our
      // editor knows no tempo.
      hostSurvivesGestures(!getHostProgramName().starts_with("ardour-7.")),
      editor(std::make_unique<AM_VST_Editor>(*this)) {
    listenToEngine();
}

AM_VST_Edit::~AM_VST_Edit() {
    // Reports end first, so that none arrives while the parts go. The base class lets go of the
    // editor before it is destroyed and keeps no dangling pointer.
    stopEngineReports();
    setEditor(nullptr);
    editor.reset(); // hosts may close the plug-in while its editor is open
}

std::unique_ptr<AM_AudioMan> AM_VST_Edit::createEngine() {
    return createProductEngine(k_ProductCode);
}

void AM_VST_Edit::hold(int parameter, bool isHeld) {
    // The host's index is an automation index, but holds are kept by ParamID. An index without a
    // parameter is ignored.
    if (const AM_ParamInfo* const info = getAudioMan()->getParameterInfo(parameter, true))
        getHeldParameters().hold(info->ParamID, isHeld);
}

void AM_VST_Edit::beginEdit(int parameter) {
    // The hold is noted even where the host isn't told of the gesture, and lasts until endEdit()
    // for the same parameter.
    hold(parameter, true);
    if (hostSurvivesGestures)
        AudioEffectX::beginEdit(parameter);
}

void AM_VST_Edit::endEdit(int parameter) {
    hold(parameter, false);
    if (hostSurvivesGestures)
        AudioEffectX::endEdit(parameter);
}

void AM_VST_Edit::resize(int width, int height) {
    editor->resize(width, height);
}

intptr_t AM_VST_Edit::dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    if (request == vst2::toPlugin::canDo && pointer &&
        std::string_view(static_cast<const char*>(pointer)) == "NKSCallbacks") {
        debugLog("nks::vse::effect_can_nks_string()");
        return 1;
    }
    return AM_VST_base::dispatcher(request, index, value, pointer, number);
}

intptr_t AM_VST_Edit::vendorSpecific(int32_t index, intptr_t value, void* pointer, float number) {
    // An index of 0x4E49000D is PropertyGet for id 13, ViewMode. The shift below is unsigned, so
    // that a negative index doesn't fill the high half with ones.
    const int32_t id = index & 0xFFFF;
    switch (static_cast<uint32_t>(index) >> 16) {
    case PropertyGet:
        return getProperty(id, pointer);
    case PropertyInfo:
        return getPropertyInfo(id, pointer);
    case PropertySet:
        return setProperty(id, value, pointer);
    }
    return 0;
}

void AM_VST_Edit::hostCallback(int32_t type, int32_t value, void* extra) {
    AM_VST_base::hostCallback(type, value, extra);
    const bool isForController =
        type == k_HostCall_KeyLights || type == k_HostCall_ControllerPages || type == k_HostCall_HeldKeys;
    if (!isForController || !getAudioMan())
        return;
    const int32_t answer = canHostDo("NIMKPIVendorSpecificCallbacks");
    if (answer == 0 || answer == -1) // some hosts say no that way
        return;
    if (type == k_HostCall_KeyLights)
        sendKeyLights(value);
    else if (type == k_HostCall_ControllerPages)
        sendControllerPages();
    else
        sendHeldKeys();
}

bool AM_VST_Edit::sendNksNotification(int32_t id, void* data, intptr_t size) {
    return askHost(vst2::toHost::vendorSpecific, notification + id, size, data) == 1;
}

void AM_VST_Edit::sendKeyLights(int32_t percent) {
    for (int key = 0; key < 128; ++key) {
        // Scales percent to 0 to 15 and rounds down: 100 gives 15, 50 gives 7, and anything from 0
        // to 6 gives 0.
        uint8_t data[] = {uint8_t(key), uint8_t(percent * 15 / 100)};
        sendNksNotification(KeyLight, data, sizeof(data));
    }
}

void AM_VST_Edit::sendControllerPages() {
    ControllerAssignmetChunk chunk;
    chunk.addPage();
    std::ostringstream packed;
    chunk.pack(packed);
    // A member holds the bytes, so the memory given to the host outlives this call, until the next
    // sending replaces it.
    nksAssignmentBuffer = packed.str();
    sendNksNotification(ControllerAssignments, nksAssignmentBuffer.data(), intptr_t(nksAssignmentBuffer.size()));
}

/// Tells of each key that has changed since the last time.
void AM_VST_Edit::sendHeldKeys() {
    if (heldKeysParamIndex < 1)
        return;
    std::array<uint8_t, 16> now;
    {
        // The mask is the engine's memory and must have 16 bytes, so it is copied under the lock.
        // The lock is released before the host is called below.
        const std::lock_guard lock(getAudioMan()->getInstanceLock());
        const void* const mask = getAudioMan()->getParameterText(heldKeysParamIndex);
        if (!mask)
            return;
        memcpy(now.data(), mask, now.size());
    }
    for (int key = 0; key < 128; ++key) {
        // One bit per key, the lowest first: key 60 is bit 4 of byte 7.
        const uint8_t bit = 1 << (key % 8);
        const bool isHeld = now[key / 8] & bit;
        if (isHeld == bool(heldKeys[key / 8] & bit))
            continue;
        uint8_t data[] = {uint8_t(key), uint8_t(isHeld ? 127 : 0)};
        sendNksNotification(HeldKey, data, sizeof(data));
    }
    // The next call compares with this, whether or not the host accepted the notifications.
    heldKeys = now;
}
