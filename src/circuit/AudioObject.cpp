/*
 * Gives the modules of the audio engine their common behaviour as nodes of a tree, linked by
 * firstChild and next. Many methods recurse over both links, so a call on one node also covers the
 * siblings after it. Messages with a running counter hand out the indices, and later messages fill
 * tables at those indices, so assigning has to come first. Memory goes in two steps as well: the
 * size methods note how many words each object needs, then assignMemory deals them out from two
 * cursors. Values are set through the owner, but can also be read straight from the parameter
 * block.
 */
#include "circuit/AudioObject.h"

#include "circuit/EngineServices.h"
#include "circuit/ModUsage.h"
#include "circuit/ParameterTable.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Memory.h"
#include "model/InterComCarrier.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

// 16 stays 16 and 17 becomes 32; it relies on 16 being a power of two.
int roundUpTo16(int bytes) {
    return (bytes + 15) & ~15;
}

/// The object of this row and its subtrees that owns the parameter; index becomes its own index.
AM_AudioObject* findParameterOwner(AM_AudioObject* object, int& index) {
    // A negative index would be smaller than the first count and wrongly pick the first object.
    if (index < 0)
        return nullptr;
    for (; object; object = object->getNextObject()) {
        const int count = object->getNumParameters(false);
        if (index < count)
            return object;
        index -= count;
        if (AM_AudioObject* owner = findParameterOwner(object->getFirstChildObject(), index))
            return owner;
    }
    return nullptr;
}

/// The objects of this row, each followed by its subtree.
template <class Visit> void visitObjects(AM_AudioObject* object, const Visit& visit) {
    for (; object; object = object->getNextObject()) {
        visit(*object);
        visitObjects(object->getFirstChildObject(), visit);
    }
}

} // namespace

void AM_ModSourceRecord::set(const char* text, int32_t newFlags) {
    // The text goes in as an argument, so a percent sign in a name isn't read as a format.
    AM_STD::sprintv(name, "%s", text);
    flags = newFlags;
    valueCount = 1;
}

AM_AudioObject::AM_AudioObject(AM_EngineServices* owner, const char* text) : owner(owner) {
    typeFlags = AM_Type_AudioObject;
    AM_STD::sprintv(name, "%s", text ? text : "untitled");
    // The part before the colon becomes the short name: "OSC1: Oscillator" gives "OSC1". Without a
    // colon it is the whole name, in both cases cut to leave room for the final zero.
    const size_t idLength = std::min(std::strcspn(name, ":"), sizeof shortId - 1);
    std::memcpy(shortId, name, idLength);
    // Clears the whole rest, which ends the text and also leaves no stray bytes when the array is
    // copied as a block for FillNames.
    std::memset(shortId + idLength, 0, sizeof shortId - idLength);
}

// Gives up this object's share of the memory; the last holder frees it.
AM_AudioObject::~AM_AudioObject() {
    setSharedMemory(nullptr);
}

// The flags are added to those already set, while the counts replace the former ones. The table
// isn't touched, so without one getParameterInfo here gives null.
void AM_AudioObject::configure(int flags, int parameters, int channels, int modOutputs, int modBuffers) {
    typeFlags |= flags;
    numParameters = parameters;
    numChannels = channels;
    numModOutputs = modOutputs;
    numModBuffers = modBuffers;
}

void AM_AudioObject::configure(int flags, std::span<AM_ParameterRow> table, int channels, int modOutputs,
                               int modBuffers) {
    configure(flags, static_cast<int>(table.size()), channels, modOutputs, modBuffers);
    // The span only points to the rows, so the table has to outlive the object.
    parameterTable = table;
}

AM_ParamInfo* AM_AudioObject::getParameterInfo(int index) {
    return index >= 0 && index < static_cast<int>(parameterTable.size()) ? &parameterTable[index].info : nullptr;
}

// Null until assignMemory has set the block. The offsets count bytes, hence the cast to char.
void* AM_AudioObject::getParameterPointer(int index) {
    return parameterBlock && index >= 0 && index < static_cast<int>(parameterTable.size())
               ? reinterpret_cast<char*>(parameterBlock) + parameterTable[index].offset
               : nullptr;
}

void AM_AudioObject::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    // data points to a counter shared by the objects: if it is at 5 and this one needs 2, it
    // starts at 5 and leaves 7 for the next.
    const auto takeNumbers = [data](int& first, int count) {
        int& counter = *static_cast<int*>(data);
        first = counter;
        counter += count;
    };
    const auto storeBlock = [data](auto& block) {
        if (!block)
            block = std::make_unique<std::array<char, 128>>();
        // The block is made at the first message and then reused. The sender has to provide a full
        // 128 bytes.
        std::memcpy(block->data(), data, block->size());
    };

    switch (message) {
    case AM_Message_InterCom:
        // The message is ignored if its sender isn't a carrier, as the subject and body come from
        // there.
        if (auto* carrier = dynamic_cast<AM_InterComCarrier*>(sender))
            setParameterLock(carrier->getSubject(), carrier->getBody());
        break;
    case AM_Message_FillNames: {
        // data is a table with a row for each object. objectIndex must have been given out by
        // AssignObjects, and the table must be large enough for it.
        AM_ObjectNameRecord& record = static_cast<AM_ObjectNameRecord*>(data)[objectIndex];
        std::memcpy(record.shortId, shortId, sizeof shortId);
        AM_STD::sprintv(record.longName, "%s", getLongName());
        record.objectIndex = objectIndex;
        record.groupIndex = groupIndex;
        break;
    }
    case AM_Message_AssignModOutputs:
        if (numModOutputs)
            takeNumbers(firstModOutput, numModOutputs);
        break;
    case AM_Message_AssignModBuffers:
        if (numModBuffers)
            takeNumbers(firstModBuffer, numModBuffers);
        break;
    case AM_Message_FillModOutputNames:
        for (int i = 0; i < numModOutputs; ++i)
            getModulationOutputName(i, static_cast<AM_ModSourceRecord*>(data)[firstModOutput + i]);
        break;
    case AM_Message_AssignObjects:
        takeNumbers(objectIndex, 1);
        break;
    case AM_Message_FillObjects:
        static_cast<AM_AudioObject**>(data)[objectIndex] = this;
        break;
    case AM_Message_StoreBlockA:
        storeBlock(blockA);
        break;
    case AM_Message_StoreBlockB:
        storeBlock(blockB);
        break;
    case AM_Message_AssignCircuits:
        if (typeFlags & AM_Type_Circuit)
            takeNumbers(circuitIndex, 1);
        break;
    case AM_Message_FillCircuits:
        // Skips circuits that have no number yet, which would write in front of the table.
        if ((typeFlags & AM_Type_Circuit) && circuitIndex >= 0)
            static_cast<int*>(data)[circuitIndex] = objectIndex;
        break;
    case AM_Message_PrintDiagnostics:
        printDataDiagnostics();
        break;
    }
    // The base class gets the handled messages too, after this object has taken its numbers.
    AM_Tree::receiveMessage(sender, message, value, data);
}

void AM_AudioObject::addChild(AM_Tree* node) {
    AM_Tree::addChild(node);
    // The cast is unchecked, so children must be AM_AudioObjects. They join the group of their
    // parent.
    static_cast<AM_AudioObject*>(node)->setGroupIndex(groupIndex);
}

const char* AM_AudioObject::getLongName() const {
    const char* colon = std::strchr(name, ':');
    if (!colon)
        return name;
    // Skips the colon and the character behind it, normally a blank: "OSC1: Oscillator" gives
    // "Oscillator". If the colon ends the name, the result is empty and the pointer stays within
    // the text.
    return colon[1] ? colon + 2 : colon + 1;
}

// For texts of equal length the last character doesn't count, so "OSC2" matches the short name
// "OSC1". A shorter text matches as a beginning, and an empty one matches anything.
bool AM_AudioObject::matchesShortName(const char* text) const {
    size_t length = std::strlen(text);
    if (length == std::strlen(shortId) && length > 0)
        --length;
    return !std::strncmp(text, shortId, length);
}

AM_ProcessFunction AM_AudioObject::getProcessFunction() {
    return defaultProcess;
}

// A plain function that can be put in a table of function pointers; it passes the work on to the
// module in the entry.
void AM_AudioObject::defaultProcess(int firstChunk, int numChunks, AM_ModuleEntry& entry, AM_ProcessContext& context) {
    entry.module->process(firstChunk, numChunks, entry, context);
}

void AM_AudioObject::getModulationOutputName(int output, AM_ModSourceRecord& record) {
    record.set(getLongName(), AM_Source_Other);
    // Several outputs need telling apart, so they are numbered from 0: "LFO 0", "LFO 1". A single
    // one keeps the plain name.
    if (numModOutputs >= 2)
        AM_STD::sprintv(record.name, "%s %d", getLongName(), output);
}

// Parameters

void AM_AudioObject::setParameter(int index, float value, bool notify) {
    // index counts within this object; the owner's table counts over the whole tree. The host is
    // told after the value is stored.
    const int tableIndex = firstParameterIndex + index;
    owner->setParameterValue(tableIndex, value, false);
    if (notify)
        owner->callHostCallback(k_HostCall_Parameter, tableIndex);
}

float AM_AudioObject::getParameter(int index) {
    return owner->getParameterValue(firstParameterIndex + index, false);
}

// Reads the cell in this object's own block, whereas getParameter asks the owner. Gives 0 before
// memory is assigned or for an unknown index.
float AM_AudioObject::getParameterValue(int index) {
    const void* cell = getParameterPointer(index);
    const AM_ParamInfo* info = getParameterInfo(index);
    if (!cell || !info)
        return 0;
    // These kinds keep an int32_t in the cell, whose bits would make no sense when read as a
    // float.
    if (info->kind() == AM_Param_Integer || info->kind() == AM_Param_Reference)
        return static_cast<float>(*static_cast<const int32_t*>(cell));
    return *static_cast<const float*>(cell);
}

// The recursive count takes in the later siblings too, so call it on the root to get the tree's
// total.
int AM_AudioObject::getNumParameters(bool recursive) const {
    int count = numParameters;
    if (recursive) {
        if (firstChild)
            count += getFirstChildObject()->getNumParameters(true);
        if (next)
            count += getNextObject()->getNumParameters(true);
    }
    return count;
}

AM_ParamInfo* AM_AudioObject::getTreeParameterInfo(int index) {
    AM_AudioObject* object = findParameterOwner(this, index);
    if (!object)
        return nullptr;
    AM_ParamInfo* info = object->getParameterInfo(index);
    if (!info) {
        AM_STD::debugLog("getParameterInfo ( %d ) is NULL in %s", index, object->getName());
        AM_ASSERT_TEXT(info, "Object does not return ParameterInfo for declared numer of parameters");
    }
    return info;
}

bool AM_AudioObject::copyParameterInfo(int index, AM_ParamInfo& record) {
    const AM_ParamInfo* info = getTreeParameterInfo(index);
    if (!info)
        return false;
    record = *info;
    // index is still the number in the tree here, as getTreeParameterInfo worked on its own copy.
    // This call turns it into the owner's own index, which the next line stores, so the two lines
    // can't be swapped.
    record.moduleIndex = findParameterOwner(this, index)->getObjectIndex();
    record.indexInModule = index;
    return true;
}

void* AM_AudioObject::getTreeParameterPointer(int index) {
    AM_AudioObject* object = findParameterOwner(this, index);
    return object ? object->getParameterPointer(index) : nullptr;
}

// Skips parameters that the owner doesn't know, those with one of the three flags and those that
// isRandomized refuses. Other kinds than continuous and integer keep their values.
void AM_AudioObject::randomizeParameters(float amountPercent) {
    for (int i = 0; i < numParameters; ++i) {
        const int index = owner->findParameterIndex(objectIndex, i);
        const AM_ParamInfo* info = index < 0 ? nullptr : owner->getParameterInfo(index, false);
        if (!info || info->has(AM_ParamFlag_Hidden | AM_ParamFlag_NotSaved | AM_ParamFlag_Instance) || !isRandomized(i))
            continue;
        float value = owner->getParameterValue(index, false);
        if (info->kind() == AM_Param_Continuous) {
            const float target = owner->getRandomValue(info->minValue, info->maxValue);
            // Goes part of the way to a random target: from 0.2 towards 0.8 with 50 percent gives
            // 0.5. 0 percent changes nothing.
            value += amountPercent * 0.01f * (target - value);
        } else if (info->kind() == AM_Param_Integer) {
            // Drawn up to 150 so that some draws go beyond 100 and bring back the default. With an
            // amount of 60, a draw below 60 gives a new random value, and one from 60 to 100
            // leaves the old one.
            const float chance = owner->getRandomValue(0, 150);
            if (chance > 100)
                value = info->defaultValue;
            if (amountPercent > chance)
                value = std::floor(owner->getRandomValue(info->minValue, info->maxValue) + 0.5f);
        } else {
            continue;
        }
        owner->setParameterValue(index, value, false);
    }
}

void AM_AudioObject::randomizeAll(float amountPercent) {
    if (firstChild)
        getFirstChildObject()->randomizeAll(amountPercent);
    if (next)
        getNextObject()->randomizeAll(amountPercent);
    randomizeParameters(amountPercent);
}

// Memory and set-up

int AM_AudioObject::getStateSizeRecursive() {
    const int own = numInstances * roundUpTo16(getStateSize());
    stateWords = own / 4;
    const int children = firstChild ? getFirstChildObject()->getStateSizeRecursive() : 0;
    const int siblings = next ? getNextObject()->getStateSizeRecursive() : 0;
    return own + voiceCopies * children + siblings;
}

// Unlike the state, the children's blocks aren't multiplied by voiceCopies: the voices share one
// set of parameters.
int AM_AudioObject::getParameterBlockSizeRecursive() {
    const int own = roundUpTo16(getParameterBlockSize());
    paramWords = own / 4;
    const int children = firstChild ? getFirstChildObject()->getParameterBlockSizeRecursive() : 0;
    const int siblings = next ? getNextObject()->getParameterBlockSizeRecursive() : 0;
    return own + children + siblings;
}

// Both size methods must have run, since stateWords and paramWords come from them. The state is
// laid out as this object, its subtree for the first voice, the other voices, and then the
// siblings. The cursors are references and move on in words of four bytes.
void AM_AudioObject::assignMemory(uint32_t*& stateCursor, uint32_t*& parameterCursor, AM_ProcessContext& context) {
    state = stateCursor;
    parameterBlock = parameterCursor;
    stateCursor += stateWords;
    parameterCursor += paramWords;
    if (firstChild) {
        AM_AudioObject* child = getFirstChildObject();
        child->assignMemory(stateCursor, parameterCursor, context);
        if (voiceCopies > 1) {
            const int childBytes = child->getStateSizeRecursive();
            // Runs after the children have been reset, so the other voices start as copies of that
            // state.
            child->setVoiceCount(voiceCopies, childBytes);
            // The first voice has already moved the cursor. With 8 copies of 48 bytes, 7 times 12
            // words are left to skip.
            stateCursor += (voiceCopies - 1) * (childBytes / 4);
        }
    }
    if (next)
        getNextObject()->assignMemory(stateCursor, parameterCursor, context);
    reset(context);
}

// The stride is the size of a whole voice, the complete row of children with their subtrees, so
// siblings and children get the same one.
void AM_AudioObject::setVoiceCount(int voices, int strideBytes) {
    voiceCount = voices;
    voiceStride = strideBytes;
    if (state)
        for (int voice = 1; voice < voices; ++voice)
            std::memcpy(state + voice * (strideBytes / 4), state, stateWords * sizeof *state);
    if (firstChild)
        getFirstChildObject()->setVoiceCount(voices, strideBytes);
    if (next)
        getNextObject()->setVoiceCount(voices, strideBytes);
    voiceCountChanged();
}

void AM_AudioObject::finishSetupAll() {
    if (firstChild)
        getFirstChildObject()->finishSetupAll();
    if (next)
        getNextObject()->finishSetupAll();
    // Comes last, so an object can count on its children having finished.
    finishSetup();
}

void AM_AudioObject::prepareAll() {
    // The subtree of an inactive object is left out, but the object itself and its siblings are
    // still prepared.
    if (firstChild && isActive())
        getFirstChildObject()->prepareAll();
    if (next)
        getNextObject()->prepareAll();
    prepare();
}

// link is the place where the next receiver's address goes. It moves on to the nextReceiver of
// each one found, so the chain keeps the order of the tree and a further call can continue it. The
// end of the chain isn't written here.
void AM_AudioObject::collectMidiReceivers(AM_MidiEventChain**& link) {
    visitObjects(this, [&](AM_AudioObject& object) {
        if (object.typeFlags & AM_Type_MidiReceiver) {
            *link = &object;
            link = &object.nextReceiver;
        }
    });
}

// Works like collectMidiReceivers but has a link of its own, so one object can be in both chains.
void AM_AudioObject::collectVoiceEventReceivers(AM_AudioObject**& link) {
    visitObjects(this, [&](AM_AudioObject& object) {
        if (object.typeFlags & AM_Type_VoiceEventReceiver) {
            *link = &object;
            link = &object.nextVoiceEventReceiver;
        }
    });
}

// Call it on the first receiver of the chain, as those before this one aren't reached.
void AM_AudioObject::triggerVoiceChain(int voice, int type, float velocity, float pitch, AM_ProcessContext& context) {
    for (AM_AudioObject* receiver = this; receiver; receiver = receiver->nextVoiceEventReceiver)
        receiver->triggerVoice(voice, type, velocity, pitch, context);
}

AM_AudioObject* AM_AudioObject::findObjectByName(const char* text) {
    return static_cast<AM_AudioObject*>(findByName(text));
}

AM_AudioObject* AM_AudioObject::findObjectByIndex(int index) {
    if (objectIndex == index)
        return this;
    if (AM_AudioObject* found = firstChild ? getFirstChildObject()->findObjectByIndex(index) : nullptr)
        return found;
    return next ? getNextObject()->findObjectByIndex(index) : nullptr;
}

void AM_AudioObject::setAutomationSortKey(int key) {
    automationSortKey = key;
    if (firstChild)
        getFirstChildObject()->setAutomationSortKey(key);
}

// Activity

bool AM_AudioObject::isActive() {
    return isActive(owner->getProcessContext()->modUsage);
}

// The flag for always active outranks the parent. Next the parent can switch the module off, and
// last a modulation source with buffers counts as active only if one of them is used.
bool AM_AudioObject::isActive(const uint32_t* modUsage) {
    if (typeFlags & AM_Type_AlwaysActive)
        return true;
    if (parent && !static_cast<AM_AudioObject*>(parent)->isModuleActive(objectIndex))
        return false;
    if (!(typeFlags & AM_Type_ModSource) || !numModBuffers)
        return true;
    for (int buffer = firstModBuffer; buffer < firstModBuffer + numModBuffers; ++buffer) {
        // The counter for AssignModBuffers has to start above 0 for this to hold.
        AM_ASSERT_TEXT(buffer > 0, "ModBuffer > 0");
        if (isModSourceUsed(modUsage, buffer))
            return true;
    }
    return false;
}

void AM_AudioObject::setAlwaysActive(bool flag) {
    typeFlags = flag ? typeFlags | AM_Type_AlwaysActive : typeFlags & ~AM_Type_AlwaysActive;
}

// Counts users, so each call with true needs one with false later. Returns the change, so the
// caller can keep a sum.
int AM_AudioObject::setUsed(bool flag) {
    const int change = flag ? 1 : -1;
    useCount += change;
    return change;
}

bool AM_AudioObject::isUsed() {
    if (useCount)
        return true;
    // A circuit answers for itself alone; other objects count as used as soon as one of their
    // children is.
    if (typeFlags & AM_Type_Circuit)
        return false;
    for (AM_AudioObject* child = getFirstChildObject(); child; child = child->getNextObject())
        if (child->isUsed())
            return true;
    return false;
}

// Shared memory

void* AM_AudioObject::allocateSharedMemory(int size) {
    // The first request makes the record, with this object as its one holder.
    if (!sharedMemory)
        sharedMemory = new AM_SharedMemoryRecord{nullptr, 0, this, 1};
    // The block only grows. A larger request discards the old content and returns new zeroed
    // memory, so pointers from earlier calls are void; a request that fits returns the same block
    // with its content.
    if (sharedMemory->size < size) {
        if (sharedMemory->data)
            AM_TRACKED_FREE(sharedMemory->data);
        sharedMemory->data = AM_TRACKED_ALLOC(size);
        sharedMemory->size = size;
        std::memset(sharedMemory->data, 0, size);
        AM_STD::debugLog("size: %d %s", size, name);
    }
    return sharedMemory->data;
}

// A record makes this object one more holder; null gives up its share. An object that has a record
// already keeps it, and the new one's count stays as it was.
void AM_AudioObject::setSharedMemory(AM_SharedMemoryRecord* record) {
    if (record) {
        if (sharedMemory) {
            AM_STD::debugLog("Duplicate Shared Memory Pointer ERROR in %s", name);
            return;
        }
        sharedMemory = record;
        ++record->referenceCount;
    } else if (sharedMemory) {
        // The last holder frees both the data and the record, whether or not it was the one that
        // made them.
        if (--sharedMemory->referenceCount == 0) {
            AM_STD::debugLog("%s deletes sharedMemoryRec of size %d", name, sharedMemory->size);
            if (sharedMemory->data)
                AM_TRACKED_FREE(sharedMemory->data);
            delete sharedMemory;
        }
        sharedMemory = nullptr;
    }
}

// Diagnostics

void AM_AudioObject::printTestValue(const char* label) {
    // A missing pointer is printed, but a value of 0 prints nothing, so that only values that
    // stand out appear.
    if (!testValue)
        std::printf("#TEST# NULL @ %s - (%s)\n", label, name);
    else if (*testValue != 0)
        std::printf("#TEST# %f @ %s - (%s)\n", *testValue, label, name);
}

void AM_AudioObject::printDataDiagnostics() {
    constexpr char line[] = "--------------------------------------------------------------------\n";
    std::printf("\n%sDataDiagnostics Object %s:\n%s\n", line, name, line);
}

void AM_AudioObject::printSideChain(int number) {
    std::printf("%s SideChain: %d\n", name, number);
}
