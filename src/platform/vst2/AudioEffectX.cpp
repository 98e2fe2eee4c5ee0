/*
 * Carries calls both ways between a VST host and a plug-in object. The static functions of
 * HostEntries sit in the record that the host holds; they find the object behind the record and
 * run its virtual methods inside guard. Requests by number go to AudioEffectX::dispatcher first,
 * which hands what it doesn't know to AudioEffect::dispatcher, and that one turns to the editor
 * last. In the other direction, the helpers of AudioEffectX go through askHost, which answers 0
 * without a host. The close request ends the object's life, and the record goes with it because it
 * is a member.
 */
#include "platform/vst2/AudioEffectX.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

/// The functions in the host's record. No exception leaves them.
struct HostEntries {
    // Null for a null record or a cleared object pointer; the callers then do nothing and answer 0
    // where an answer is due.
    static AudioEffect* find(AEffect* record) { return record ? static_cast<AudioEffect*>(record->object) : nullptr; }

    static intptr_t dispatcher(AEffect* record, int32_t request, int32_t index, intptr_t value, void* pointer,
                               float number) {
        AudioEffect* effect = find(record);
        if (!effect)
            return 0;
        // Stays 0 when the operation throws, since guard swallows the exception before the
        // assignment happens.
        intptr_t answer = 0;
        effect->guard([&] { answer = effect->dispatcher(request, index, value, pointer, number); });
        // Deletes even when close() has thrown, and only after guard has returned, because guard
        // is itself a member of the object. From here on the host's record pointer is dangling
        // too. The 1 replaces the 0 that the virtual dispatcher gives for close.
        if (request == vst2::toPlugin::close) {
            delete effect;
            return 1;
        }
        return answer;
    }

    // The index arrives unchecked, so an override must check its range itself; the same holds for
    // getParameter.
    static void setParameter(AEffect* record, int32_t index, float value) {
        if (AudioEffect* effect = find(record))
            effect->guard([&] { effect->setParameter(index, value); });
    }

    static float getParameter(AEffect* record, int32_t index) {
        float value = 0;
        if (AudioEffect* effect = find(record))
            effect->guard([&] { value = effect->getParameter(index); });
        return value;
    }

    // If the operation throws, the outputs keep whatever it had written up to then.
    static void processReplacing(AEffect* record, float** inputs, float** outputs, int32_t frames) {
        if (AudioEffect* effect = find(record))
            effect->guard([&] { effect->processReplacing(inputs, outputs, frames); });
    }

    // Empty functions instead of null pointers, so that a host calling them reaches valid code;
    // the outputs stay as they were.
    static void process(AEffect*, float**, float**, int32_t) {}
    static void processDoubleReplacing(AEffect*, double**, double**, int32_t) {}
};

// The record starts zeroed, so the fields not set here, such as the flags, channel counts and
// unique ID, are 0 until a derived class sets them.
AudioEffect::AudioEffect(audioMasterCallback host, int32_t numPrograms, int32_t numParams) : host(host) {
    record.magic = vst2::effectMagic;
    record.dispatcher = HostEntries::dispatcher;
    record.process = HostEntries::process;
    record.setParameter = HostEntries::setParameter;
    record.getParameter = HostEntries::getParameter;
    record.processReplacing = HostEntries::processReplacing;
    record.processDoubleReplacing = HostEntries::processDoubleReplacing;
    record.numPrograms = numPrograms;
    record.numParams = numParams;
    record.ioRatio = 1;
    // Stored as AudioEffect*, the very type that find casts back to; a void* made from a derived
    // class's pointer could point elsewhere under multiple inheritance.
    record.object = this;
    record.version = 1;
}

AudioEffect::~AudioEffect() {
    record.object = nullptr;
}

// Keeps pointer and flag in step: null clears both, and editor requests are answered with 0 from
// then on.
void AudioEffect::setEditor(AEffEditor* newEditor) {
    editor = newEditor;
    setFlag(vst2::hasEditor, newEditor != nullptr);
}

intptr_t AudioEffect::askHost(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    return host ? host(&record, request, index, value, pointer, number) : 0;
}

intptr_t AudioEffect::dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    using namespace vst2;
    char* const text = static_cast<char*>(pointer);
    // Converting a float outside the target's range is undefined, so such modifiers become 0: 3.0
    // gives 3, while -1, 256 and NaN give 0.
    const auto key = [&] {
        return VstKeyCode{index, uint8_t(value), uint8_t(number >= 0 && number < 256 ? number : 0)};
    };

    switch (request) {
    case toPlugin::open:
        open();
        return 0;
    case toPlugin::close:
        close();
        return 0;
    case toPlugin::setProgram:
        // Compared at full width before narrowing, so a huge value can't wrap into the range. With
        // 4 programs, 0 to 3 pass and 4 is ignored.
        if (value >= 0 && value < record.numPrograms)
            setProgram(int32_t(value));
        return 0;
    case toPlugin::getProgram:
        return getProgram();
    case toPlugin::setProgramName:
        if (text)
            setProgramName(text);
        return 0;
    case toPlugin::getProgramName:
        if (text)
            getProgramName(text);
        return 0;
    case toPlugin::getParameterLabel:
        if (text)
            getParameterLabel(index, text);
        return 0;
    case toPlugin::getParameterDisplay:
        if (text)
            getParameterDisplay(index, text);
        return 0;
    case toPlugin::getParameterName:
        if (text)
            getParameterName(index, text);
        return 0;
    case toPlugin::setSampleRate:
        setSampleRate(number);
        return 0;
    case toPlugin::setBlockSize:
        // Clamped rather than cut off: -1 becomes 0, and 2^32 becomes INT32_MAX instead of
        // wrapping to 0.
        setBlockSize(int32_t(std::clamp<intptr_t>(value, 0, INT32_MAX)));
        return 0;
    case toPlugin::mainsChanged:
        value ? resume() : suspend();
        return 0;
    case toPlugin::identify:
        return effectMagic;
    case toPlugin::getChunk:
        return getChunk(static_cast<void**>(pointer), index != 0);
    case toPlugin::setChunk:
        // A size beyond 32 bits is refused with 0, as a shortened one would misstate the data; a
        // negative size is passed on as 0.
        return value > INT32_MAX ? 0 : setChunk(pointer, int32_t(std::max<intptr_t>(value, 0)), index != 0);
    }

    // Everything below needs the editor; the requests above work without one.
    if (!editor)
        return 0;
    switch (request) {
    case toPlugin::editorGetRect:
        return pointer && editor->getRect(static_cast<ERect**>(pointer));
    case toPlugin::editorOpen:
        return editor->open(pointer);
    case toPlugin::editorClose:
        editor->close();
        return 0;
    case toPlugin::editorIdle:
        editor->idle();
        return 0;
    case toPlugin::editorKeyDown:
        return editor->onKeyDown(key());
    case toPlugin::editorKeyUp:
        return editor->onKeyUp(key());
    case toPlugin::editorSetKnobMode:
        return editor->setKnobMode(int32_t(value));
    }
    return 0;
}

intptr_t AudioEffectX::dispatcher(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
    using namespace vst2;
    char* const text = static_cast<char*>(pointer);

    switch (request) {
    case toPlugin::processEvents:
        return pointer ? processEvents(*static_cast<const VstEvents*>(pointer)) : 0;
    case toPlugin::canBeAutomated:
        // The index is checked against the record's current count, so a later setNumParams moves
        // the limit.
        return index >= 0 && index < getAeffect()->numParams && canParameterBeAutomated(index);
    case toPlugin::getProgramNameIndexed:
        return text && getProgramNameIndexed(int32_t(value), index, text);
    case toPlugin::getInputProperties:
        // Only negative pins are refused here; an override must check the upper end and a null
        // pointer.
        return index >= 0 && getInputProperties(index, static_cast<VstPinProperties*>(pointer));
    case toPlugin::getOutputProperties:
        return index >= 0 && getOutputProperties(index, static_cast<VstPinProperties*>(pointer));
    case toPlugin::getPlugCategory:
        return getPlugCategory();
    case toPlugin::setSpeakerArrangement:
        // The input arrangement travels as an address in the integer argument, the output one in
        // the pointer.
        return setSpeakerArrangement(reinterpret_cast<const VstSpeakerArrangement*>(value),
                                     static_cast<const VstSpeakerArrangement*>(pointer));
    case toPlugin::getSpeakerArrangement:
        // Both addresses are required because the operation writes through both.
        return value && pointer &&
               getSpeakerArrangement(reinterpret_cast<VstSpeakerArrangement**>(value),
                                     static_cast<VstSpeakerArrangement**>(pointer));
    case toPlugin::setBypass:
        return setBypass(value != 0);
    case toPlugin::getEffectName:
        return text && getEffectName(text);
    case toPlugin::getVendorString:
        return text && getVendorString(text);
    case toPlugin::getProductString:
        return text && getProductString(text);
    case toPlugin::getVendorVersion:
        return getVendorVersion();
    case toPlugin::vendorSpecific:
        return vendorSpecific(index, value, pointer, number);
    case toPlugin::canDo:
        return text ? canDo(text) : 0;
    case toPlugin::getTailSize:
        return getTailSize();
    case toPlugin::getVstVersion:
        return getVstVersion();
    case toPlugin::startProcess:
        return startProcess();
    case toPlugin::stopProcess:
        return stopProcess();
    case toPlugin::getMidiProgramName:
    case toPlugin::getCurrentMidiProgram:
    case toPlugin::getMidiProgramCategory:
    case toPlugin::hasMidiProgramsChanged:
    case toPlugin::getMidiKeyName:
        return 0; // no names for MIDI programs or keys
    }
    return AudioEffect::dispatcher(request, index, value, pointer, number);
}

void AudioEffectX::resume() {
    // Compares with 1 because canDo answers -1 for no, which would count as true. A synth isn't
    // asked at all. An override of resume has to call this one to keep the request.
    if ((getAeffect()->flags & vst2::isSynth) || canDo("receiveVstMidiEvent") == 1)
        askHost(vst2::toHost::wantMidi, 0, 1);
}

const VstTimeInfo* AudioEffectX::getTimeInfo(int32_t parts) {
    // Null when there is no host or it answers 0, so callers must check before reading.
    return reinterpret_cast<const VstTimeInfo*>(askHost(vst2::toHost::getTime, 0, parts));
}

int32_t AudioEffectX::getCurrentProcessLevel() {
    return int32_t(askHost(vst2::toHost::getProcessLevel));
}

bool AudioEffectX::getHostProductString(char (&text)[256]) {
    // Emptied first so that a host that writes nothing leaves a valid string; the last byte is
    // closed afterwards in case the host filled the buffer without a NUL.
    text[0] = 0;
    const bool known = askHost(vst2::toHost::getProductString, 0, 0, text) != 0;
    text[sizeof text - 1] = 0;
    return known;
}

int32_t AudioEffectX::canHostDo(const char* feature) {
    return int32_t(askHost(vst2::toHost::canDo, 0, 0, const_cast<char*>(feature)));
}

bool AudioEffectX::ioChanged() {
    return askHost(vst2::toHost::ioChanged) != 0;
}

bool AudioEffectX::updateDisplay() {
    return askHost(vst2::toHost::updateDisplay) != 0;
}

namespace {
constexpr size_t arrangementSize(int32_t numChannels) {
    // Never less than the full struct: 2 channels give 8 + 112 * 8 = 904 bytes, 10 channels give 8
    // + 112 * 10 = 1128.
    return offsetof(VstSpeakerArrangement, speakers) + sizeof(VstSpeaker) * size_t(std::max(numChannels, 8));
}
} // namespace

AudioEffectX::Arrangement AudioEffectX::allocateArrangement(int32_t numChannels) {
    // Zeroed memory leaves every speaker entry blank. It comes from calloc, so it must go back
    // through deallocateArrangement, which the returned pointer's deleter does.
    Arrangement arrangement{static_cast<VstSpeakerArrangement*>(std::calloc(1, arrangementSize(numChannels)))};
    if (!arrangement)
        throw std::bad_alloc();
    // 6 channels give type 15; counts outside the table, such as 19, give 0.
    arrangement->type = vst2::arrangementType(numChannels);
    arrangement->numChannels = numChannels;
    return arrangement;
}

void AudioEffectX::deallocateArrangement(VstSpeakerArrangement* arrangement) {
    std::free(arrangement);
}

void AudioEffectX::matchArrangement(VstSpeakerArrangement& target, const VstSpeakerArrangement& source) {
    // Copies only the speakers in use: for 2 channels 8 + 224 = 232 bytes, leaving later entries
    // of the target as they were. A negative count copies just the two header fields.
    const size_t used = sizeof(VstSpeaker) * size_t(std::max(source.numChannels, 0));
    // memmove, unlike memcpy, also allows both arguments to be the same record.
    std::memmove(&target, &source, offsetof(VstSpeakerArrangement, speakers) + used);
}
