// Setting, gliding and reading values.

#include "circuit/EngineServices.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "parameters/ParaMan.h"
#include "parameters/PresetMeta.h"
#include "parameters/SharedCell.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

// In sub-blocks of 64 frames at 44,100 Hz, whatever the host's blocks and rate
constexpr float k_RampLength = 50;
// The reciprocal of k_RampLength, so change both together. A glide from 0 to 1 takes 50 steps of
// 0.02, which is 3200 frames at 44,100 Hz or about 73 ms.
constexpr float k_RampFactor = 0.02f;

// Ids of the parameter list beside parameter indexes
constexpr uint16_t k_ListHeader = 0xFFFF;
// Ids above this one are never taken as parameter indexes, which keeps the header's id free.
constexpr uint16_t k_ListLastParameter = 0xFFF0;

// The cells of these types hold an int32_t, not a float, and their values are rounded before they
// are stored.
bool isWholeNumber(const AM_ParamInfo& info) {
    return info.type == AM_Param_Integer || info.type == AM_Param_Reference;
}

/// How many of the bytes the parameter takes; -1 when it refuses them. A length of 0 stands for what its table entry
/// says.
int getAcceptedLength(const AM_ParamInfo& info, int capacity, const void* data, int length) {
    // As unsigned numbers, negative lengths become huge and are refused here too.
    if (static_cast<unsigned>(length) > static_cast<unsigned>(capacity)) {
        AM_STD::debugLog("COMPLEX PARAM TOO BIG");
        return -1;
    }
    if (length == 0)
        length = info.capacity();
    if (info.type != AM_Param_Text)
        return length;
    // A text has to end within the given length. "Pad" in a block of 16 bytes is accepted with 4,
    // its terminator included; 16 characters without a terminator are refused.
    const int characters = static_cast<int>(strnlen(static_cast<const char*>(data), length));
    if (characters == length) {
        AM_STD::debugLog("ALERT! AM_AudioMan::setParameterValueComplex text too long for %s (%d)", info.name, length);
        return -1;
    }
    return characters + 1;
}

template <class Value> void append(std::vector<char>& list, const Value& value) {
    const char* bytes = reinterpret_cast<const char*>(&value);
    list.insert(list.end(), bytes, bytes + sizeof value);
}

/// Without a payload, that many zeros.
void appendRecord(std::vector<char>& list, uint16_t id, const void* payload, uint16_t length) {
    append(list, length);
    append(list, id);
    if (const char* bytes = static_cast<const char*>(payload))
        list.insert(list.end(), bytes, bytes + length);
    else
        list.resize(list.size() + length);
    // Pads the list to a multiple of 4, while the length field keeps the unpadded size. A payload
    // of 5 bytes makes a record of 12, and applyParameterList has to skip by the same rule.
    list.resize((list.size() + 3) & ~std::size_t{3});
}

} // namespace

// Only for parameters that have a ramp slot, as an index of -1 is not caught here.
float AM_ParaMan::rampTarget(int index) {
    return loadCell(rampSlots[rampSlotOf[index]].target);
}

float AM_ParaMan::getParamValue(int index, bool mapped) {
    if (mapped)
        index = mapIndex(index);
    const AM_ParamInfo* info = getInfo(index);
    if (!info)
        return 0;
    // A gliding parameter reports where it is going, not the momentary value, so readers and saved
    // lists don't see steps in between.
    if (rampSlotOf[index] >= 0)
        return rampTarget(index);
    // Read from the module's cell, so a change that the module made there itself is seen as well.
    if (info->type == AM_Param_Integer && cells[index])
        return static_cast<float>(loadCell(*static_cast<int32_t*>(cells[index])));
    if (isModUsageMeter(index)) // changes while nothing is rendered, too
        return loadCell(*static_cast<float*>(cells[index]));
    return loadCell(values[index]);
}

void* AM_ParaMan::getParamPointer(int index) {
    return getInfo(index) ? cells[index] : nullptr;
}

void AM_ParaMan::setParamPointer(int index, void* cell) {
    if (getInfo(index))
        cells[index] = cell;
}

void AM_ParaMan::setParameterByIndex(int index, float value, float sampleRate, bool immediate) {
    setParam(index, value, sampleRate, immediate);
}

static float clampValue(const AM_ParamInfo& info, float value) {
    if (value > info.maxValue) {
        AM_STD::debugLog("value > params_Info[ id ].maxValue id=%d value=%f, %s", info.ParamID, value, info.name);
        value = info.maxValue;
    }
    if (value >= info.minValue)
        return value;
    if (std::strcmp(info.name, "Revision") == 0)
        AM_STD::debugLog("Preset for rev %d loaded into rev %d, %s", static_cast<int>(std::max(-1e9f, value)),
                         static_cast<int>(info.minValue), info.name);
    else
        AM_STD::debugLog("value < params_Info[ id ].minValue %s %f < %f", info.name, value, info.minValue);
    return info.minValue; // also for NaN
}

void AM_ParaMan::setParam(int index, float value, float sampleRate, bool immediate) {
    // applyParameterList calls this while it holds the lock, so the lock must let its own thread
    // enter again.
    std::lock_guard guard(owner->getInstanceLock());
    const AM_ParamInfo* info = getInfo(index);
    if (!info) {
        AM_STD::debugLog("Can't set Parmeter with ID %d\n", index);
        return;
    }
    if (info->kind() == AM_Param_Complex)
        return;
    if (info->kind() == AM_Param_Meter) {
        AM_STD::debugLog("AM_ParaMan::setParam k_meter %d %s\n", index, info->name);
        return;
    }
    value = clampValue(*info, value);

    if (glides(index, value, immediate)) {
        startRamp(index, value); // the audio thread writes the cell, step by step
    } else {
        // A glide that is still queued has to be ended first, or its next step would overwrite the
        // value stored below.
        if (rampSlotOf[index] >= 0)
            settleRamp(index, value);
        // Rounds halves upwards: 2.5 becomes 3, and -2.5 becomes -2.
        if (isWholeNumber(*info))
            value = std::floor(value + 0.5f);
        storeCell(values[index], value);
        writeCell(index);
    }

    AM_AudioObject* module = getOwnerOf(*info);
    // Without a cell the call is the only way the module learns of the value. It comes after the
    // cell is written, and for a glide it already carries the target. The module may change the
    // value, but only for a reference is the result stored.
    if (module && (!cells[index] || info->has(AM_ParamFlag_Notify))) {
        module->parameterChanged(info->indexInModule, value, sampleRate);
        if (info->type == AM_Param_Reference)
            storeCell(values[index], value);
        if (info->type == AM_Param_Integer && module->getTypeFlags() & AM_Type_Circuit)
            updateModSourceUsage(false); // it may have switched a module that listens to sources
    }
    if (module && info->has(AM_ParamFlag_RefreshProcess))
        sendMessage(0, AM_Message_RefreshProcess, module->getObjectIndex(), module->getParameterBlock());
}

/// Values glide while the engine renders, unless they are wanted at once or come with a preset.
bool AM_ParaMan::glides(int index, float value, bool isWantedAtOnce) const {
    if (rampSlotOf[index] < 0 || isWantedAtOnce || !reading.glides() || !rampsRunning)
        return false;
    // A queued slot goes through startRamp even if the new value equals the momentary one, since
    // its old target has to be replaced.
    return value != values[index] || isRampQueued(rampSlotOf[index]);
}

// Takes a slot number, not a parameter index, as that is what rampQueue holds.
bool AM_ParaMan::isRampQueued(int slot) const {
    return std::find(rampQueue.begin(), rampQueue.end(), slot) != rampQueue.end();
}

/// The parameter takes the value at once.
void AM_ParaMan::settleRamp(int index, float value) {
    const int slotIndex = rampSlotOf[index];
    if (isRampQueued(slotIndex))
        AM_STD::debugLog("Param %d - %s already queued in slot %d", index, infos[index].name, slotIndex);
    // A queued slot leaves the queue with the next step, on the new value.
    RampSlot& slot = rampSlots[slotIndex];
    // With nothing remaining, the next advanceRamps stores the target and drops the slot. The
    // target must therefore be the new value, or the old one would come back.
    slot.remaining = 0;
    storeCell(slot.target, value);
}

void AM_ParaMan::startRamp(int index, float value) {
    const AM_ParamInfo& info = infos[index];
    const int slotIndex = rampSlotOf[index];
    RampSlot& slot = rampSlots[slotIndex];
    const bool queued = isRampQueued(slotIndex);
    // Measured from the momentary value, so a new target during a glide bends it without a jump.
    float distance = value - values[index];
    if (info.has(AM_ParamFlag_Cyclic)) {
        const float range = info.maxValue - info.minValue;
        // A cyclic parameter takes the shorter way round. In a range of 0 to 360, going from 350
        // to 10 is -340 directly but 20 across the end, so the step becomes 0.4.
        const float otherWay = distance >= 0 ? distance - range : distance + range;
        if (std::fabs(otherWay) < std::fabs(distance))
            distance = otherWay;
    }
    // The same target sent again during its glide changes nothing. Otherwise each repetition would
    // start the 50 sub-blocks anew and delay the arrival.
    if (value != slot.target || !queued) {
        slot.step = distance * k_RampFactor;
        slot.remaining = k_RampLength;
    }
    storeCell(slot.target, value);
    if (!queued)
        rampQueue.push_back(slotIndex);
}

/// Copies the stored value into the module's cell.
void AM_ParaMan::writeCell(int index) {
    const AM_ParamInfo& info = infos[index];
    if (!cells[index])
        return;
    if (isWholeNumber(info)) {
        storeCell(*static_cast<int32_t*>(cells[index]), static_cast<int32_t>(values[index]));
        // Another source may now be in use, but this matters only while the module that listens is
        // active.
        if (info.has(AM_ParamFlag_ModSourceSelector) && isOwnerActive(info))
            updateModSourceUsage(false);
    } else if (info.type == AM_Param_Continuous || info.type == AM_Param_XYAxis) {
        storeCell(*static_cast<float*>(cells[index]), values[index]);
    }
}

// --- Ramps

AM_ProcessFunction AM_ParaMan::getProcessFunction() {
    return processRamps;
}

void AM_ParaMan::processRamps(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    // Expresses the rendered frames in sub-blocks at 44,100 Hz, so that glides last equally long
    // at any rate. At 88,200 Hz, 64 frames count as 0.5.
    const float subBlocks = static_cast<float>(numChunks * k_FramesPerChunk) / k_FramesPerSubBlock;
    static_cast<AM_ParaMan*>(entry.module)->advanceRamps(subBlocks * k_SetUpSampleRate / context.sampleRateFloat);
}

void AM_ParaMan::advanceRamps(float subBlocks) {
    // Ends the time of immediate changes that prepare or applyParameterList began.
    rampsRunning = true;
    rampedNow.clear();
    for (std::size_t i = 0; i < rampQueue.size();) {
        RampSlot& slot = rampSlots[rampQueue[i]];
        const int index = slot.parameter;
        rampedNow.push_back(index);
        slot.remaining -= subBlocks;
        if (slot.remaining > 0) {
            const AM_ParamInfo& info = infos[index];
            float value = values[index] + slot.step * subBlocks;
            // Carries the value across the end of a cyclic range: from 0 to 360, 359.8 plus 0.4
            // wraps to 0.2.
            if (info.has(AM_ParamFlag_Cyclic)) {
                const float range = info.maxValue - info.minValue;
                value = value < info.minValue ? value + range : value > info.maxValue ? value - range : value;
            }
            storeCell(values[index], value);
            i++;
        } else {
            // Takes the target itself, so neither rounding errors nor a last step that is too long
            // remain in the value.
            storeCell(values[index], slot.target);
            // The last entry fills the gap, and i stays where it is so that this entry gets its
            // step too.
            rampQueue[i] = rampQueue.back();
            rampQueue.pop_back();
        }
    }
    // Where two parameters share a cell, the one that was queued first has the last word.
    for (auto index = rampedNow.rbegin(); index != rampedNow.rend(); ++index)
        storeCell(*static_cast<float*>(cells[*index]), values[*index]);
    // Has to follow the writing of the cells, since the offsets go on top of the stored values and
    // replace what the cells hold.
    if (numXY > 0)
        applyXYOffsets();
}

void AM_ParaMan::applyXYOffsets() {
    touchedTargets.clear();
    for (std::size_t axis = 0; axis < xyAxes.size(); axis++) {
        const float value = values[xyAxes[axis]];
        for (int slot = 0; slot < numXYTargets; slot++) {
            // The assignments lie axis by axis: with 4 targets per axis, slot 1 of axis 2 is
            // number 9.
            XYAssignment& assignment = xyAssignments[axis * numXYTargets + slot];
            if (assignment.target < 0 || !cells[assignment.target])
                continue;
            // Up and down are percentages, and the offset is in the target's own units. An axis at
            // 1 with up at 50 adds 0.5; at -1 with down at -50 it adds -0.5.
            assignment.offset = value > 0 ? value * assignment.up * 0.01f : value * assignment.down * -0.01f;
            float& cell = *static_cast<float*>(cells[assignment.target]);
            const bool touched =
                std::find(touchedTargets.begin(), touchedTargets.end(), assignment.target) != touchedTargets.end();
            if (!touched)
                touchedTargets.push_back(assignment.target);
            // The first offset starts from the stored value, as starting from the cell would add
            // it again with every step. Further axes add to the cell: 0.3 with offsets of 0.5 and
            // -0.1 gives 0.7. The stored value itself stays free of offsets.
            storeCell(cell, (touched ? cell : values[assignment.target]) + assignment.offset);
        }
    }
    // Limited only after the last offset, so that opposite ones can cancel out: in a range of 0 to
    // 1, 0.8 plus 0.5 minus 0.4 gives 0.9, not 0.6.
    for (int target : touchedTargets) {
        float& cell = *static_cast<float*>(cells[target]);
        storeCell(cell, std::min(std::max(cell, infos[target].minValue), infos[target].maxValue));
    }
}

/// A song begins with its automation's first values, and doesn't glide there from wherever the last one ended.
void AM_ParaMan::prepare() {
    stopRamps();
    // glides refuses until advanceRamps runs again, so values set before the first rendered block
    // arrive directly.
    rampsRunning = false;
}

/// What glides arrives at once: nobody else would finish it.
void AM_ParaMan::stopRamps() {
    for (int index : rampQueue) {
        const RampSlot& slot = rampSlots[index];
        storeCell(values[slot.parameter], slot.target);
        // The cell has to be written here, because no later step visits a slot that has left the
        // queue.
        writeCell(slot.parameter);
    }
    rampQueue.clear();
}

// --- Blocks of bytes and texts

void AM_ParaMan::setParameterValueComplex(int index, const void* data, int length) {
    if (!data) {
        AM_STD::debugLog("AM_ParaMan::setParameterValueComplex with NULL data");
        return;
    }
    const AM_ParamInfo* info = getInfo(index);
    if (!info) {
        AM_STD::debugLog("WTF? AM_ParaMan::setParameterValueComplex Param %d is NULL", index);
        return;
    }
    if (info->kind() != AM_Param_Complex)
        return;
    const int capacity = info->type == AM_Param_Text ? getTextCapacity(*info) : info->capacity();
    length = getAcceptedLength(*info, capacity, data, length);
    AM_AudioObject* module = getOwnerOf(*info);
    if (length < 0 || !module)
        return;
    {
        std::lock_guard guard(owner->getInstanceLock());
        char* cell = static_cast<char*>(module->getParameterPointer(info->indexInModule));
        if (cell) {
            // The data may overlap the cell, which memcpy would not allow.
            std::memmove(cell, data, length);
            if (info->type == AM_Param_Text) // what stood behind a longer text must not be saved with this one
                std::memset(cell + length, 0, capacity - length);
        }
        // Without a cell, the module gets the bytes themselves by message.
        if (!cell || info->has(AM_ParamFlag_Notify))
            module->receiveInterComMessage(info->indexInModule, data, length);
    }
    if (info->has(AM_ParamFlag_Notify)) {
        // A block has no single number, so the module is called with 0 as value and as sample
        // rate, and must not calculate with either.
        float value = 0;
        module->parameterChanged(info->indexInModule, value, 0);
    }
}

void* AM_ParaMan::getParameterData(int index) {
    const int core = index - getFirstCoreIndex();
    if (core == k_UpdateComplex) {
        std::lock_guard guard(owner->getInstanceLock());
        complexNotification = 0;
        for (int& waiting : complexNotifications) {
            if (waiting == 0)
                continue;
            // Hands out one waiting index per call and frees its place; 0 tells the caller that
            // none is left. The result lies in a member that the next call overwrites.
            complexNotification = std::exchange(waiting, 0);
            break;
        }
        if (complexNotification > 0)
            AM_STD::debugLog("AM_ParaMan::getParameterData complexParamUpdateResult %d", complexNotification);
        return &complexNotification;
    }
    if (core == k_Levels) {
        // Maps a level to 4 bits: 0 for negative levels, 1 below 0.001, then 2 to 15. An input at
        // 0.5 gives 8 and a silent output 1, which are packed as 0x81.
        const auto nibble = [](float level) {
            return level < 0 ? 0 : level > 1 ? 15 : level >= 0.001f ? 2 + static_cast<int>(level * 13) : 1;
        };
        // levels has 16 cells, so k_MaxHostChannels must not exceed that.
        for (int channel = 0; channel < k_MaxHostChannels; channel++)
            levels[channel] = static_cast<unsigned char>(nibble(owner->getInputMeterLevel(channel)) << 4 |
                                                         nibble(owner->getOutputMeterLevel(channel)));
        return levels;
    }
    AM_STD::debugLog("AM_ParaMan::getParameterData ( int id ) wrong id!!!|n");
    return nullptr;
}

void AM_ParaMan::scheduleComplexParamNotification(int index) {
    std::lock_guard guard(owner->getInstanceLock());
    int* const end = std::end(complexNotifications);
    if (std::find(std::begin(complexNotifications), end, index) != end)
        return;
    // If no place is free, the new index replaces the first one waiting.
    int* const free = std::find(std::begin(complexNotifications), end, 0);
    *(free == end ? complexNotifications : free) = index;
    AM_STD::debugLog("AM_ParaMan::scheduleComplexParamNotification( %d )", index);
}

void AM_ParaMan::setParameterLock(const char* subject, const char* payload) {
    const bool lock = std::strcmp(subject, "lock Parameter") == 0;
    if (!lock && std::strcmp(subject, "unlock Parameter") != 0)
        return;
    // Stays -1 when the payload holds no number, and getInfo then returns null.
    int index = -1;
    AM_STD::SScanf(payload, "%d", &index);
    AM_ParamInfo* info = getInfo(index);
    if (!info)
        return;
    std::lock_guard guard(owner->getInstanceLock()); // a project that is being read locks parameters as well
    if (lock)
        info->flags |= AM_ParamFlag_Locked;
    else
        info->flags &= ~AM_ParamFlag_Locked;
    AM_STD::debugLog(lock ? "locked %s" : "unlocked %s", info->name);
}

// --- The list that MIDI programs keep: records of {uint16 length, uint16 id, payload padded to 4 bytes}

/// Author, description and tags: no parameters that anybody turns, but they belong to the sound.
bool AM_ParaMan::isPresetText(int index) const {
    // Turns a table index into a core parameter number by taking off this object's start in the
    // table and the own parameters before the core ones.
    const int core = index - getFirstParameterIndex() - getFirstCoreIndex();
    return std::find(std::begin(PresetMeta::parameters), std::end(PresetMeta::parameters), core) !=
           std::end(PresetMeta::parameters);
}

/// States hold zeros for it and never set it: an untouched song would change all the time, and modules rely on it.
bool AM_ParaMan::isClock(int index) const {
    return index == getFirstParameterIndex() + getFirstCoreIndex() + k_Slice;
}

std::vector<char> AM_ParaMan::getParameterList() {
    std::lock_guard guard(owner->getInstanceLock());
    std::vector<char> list;
    list.reserve(16384);
    appendRecord(list, k_ListHeader, &context->patchVersion, 4);
    for (int i = 0; i < getNumParams() && i <= k_ListLastParameter; i++) {
        const AM_ParamInfo& info = infos[i];
        // Comes before the test of the flags, so these texts are listed even if they are hidden or
        // not saved.
        if (isPresetText(i)) {
            // Leaves room for the terminator, as the record's length has only 16 bits: at most
            // 65534 bytes and 1.
            const std::string text = cutText(static_cast<const char*>(cells[i]), UINT16_MAX - 1);
            appendRecord(list, i, text.c_str(), static_cast<uint16_t>(text.size() + 1));
            continue;
        }
        if (info.kind() == AM_Param_Meter ||
            info.has(AM_ParamFlag_Hidden | AM_ParamFlag_NotSaved | AM_ParamFlag_Instance))
            continue;
        if (info.kind() == AM_Param_Complex) {
            appendRecord(list, i, owner->getParameterText(i), info.capacity());
        } else {
            const float value = getParamValue(i, false);
            appendRecord(list, i, &value, sizeof value);
        }
    }
    // Reads as a record of length 0, which ends the loop in applyParameterList.
    append(list, uint32_t{0});
    return list;
}

void AM_ParaMan::applyParameterList(const std::vector<char>& list) {
    std::lock_guard guard(owner->getInstanceLock());
    const ScopedValue immediate(reading.isAtOnce, true);
    // Ends older glides before the first record, so they cannot run on over the new values.
    stopRamps();
    rampsRunning = false;

    std::size_t position = 0;
    while (position + 4 <= list.size()) {
        uint16_t length, id;
        std::memcpy(&length, &list[position], 2);
        std::memcpy(&id, &list[position + 2], 2);
        const char* payload = list.data() + position + 4;
        position += (4 + length + 3) & ~3;
        // A record that is cut off ends the reading, while those before it stay applied.
        if (length == 0 || position > list.size())
            return;
        const AM_ParamInfo* info = id <= k_ListLastParameter ? getInfo(id) : nullptr;
        if (id == k_ListHeader) {
            int32_t version;
            // Copied, as the payload is plain bytes. Even a shorter length leaves 4 bytes to read,
            // because padding fills it up and the position was checked with it.
            std::memcpy(&version, payload, 4);
            setPatchVersion(version, false);
        } else if (info && !info->has(AM_ParamFlag_Locked)) {
            if (info->kind() == AM_Param_Complex) {
                setParameterValueComplex(id, payload, length);
            } else if (info->kind() != AM_Param_Meter) {
                float value;
                std::memcpy(&value, payload, 4);
                setParameterByIndex(id, value, k_SetUpSampleRate, true);
            }
        }
    }
}
