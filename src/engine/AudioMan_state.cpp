// The plug-in's state, preset files, and the clean start that follows every change of them.

#include "engine/AudioMan.h"
#include "engine/VoiceMixer.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "nks/NKS_Data.h"
#include "nks/NKS_File.h"
#include "parameters/ParaMan.h"
#include "parameters/PresetAdapter.h"
#include "storage/AudioPrefEnum.h"
#include "storage/Filesystem.h"
#include "storage/PresetListItem.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

using AM_STD::debugLog;

namespace {

constexpr int fxpHeaderSize = 60; // of a program that a VST 2 host has saved

} // namespace

std::string AM_AudioMan::getStateInfo(const char* header, const AM_StateScope& scope) {
    return parameterInterface->getStateText(header, scope);
}

int AM_AudioMan::prepareStateInfo(const char* header) {
    if (stateInfoCachePhase != 0)
        debugLog("stateInfoCachePhase not 0 during prepare");
    stateInfoCache = getStateInfo(header);
    stateInfoCachePhase = 1;
    return static_cast<int>(stateInfoCache.size());
}

const std::string* AM_AudioMan::fetchStateInfo() {
    if (stateInfoCachePhase != 1)
        debugLog("stateInfoCachePhase not 1 during fetch");
    if (stateInfoCache.empty()) {
        debugLog("stateInfoCache was empty during fetchStateInfo");
        return nullptr;
    }
    stateInfoCachePhase = 0;
    return &stateInfoCache;
}

bool AM_AudioMan::setStateInfo(const char* text, int size, bool whileHostLoads, const AM_StateScope& scope) {
    bool isPreset;
    {
        const std::lock_guard guard(instanceLock);
        isPreset = readState(text, size, whileHostLoads, scope);
        if (isPreset) // anything else leaves the sound as it was
            prepareCleanStart();
    }
    // The host may answer with calls that wait for its audio thread.
    paraMan->releaseHostCalls();
    if (initState == Ready)
        sendLatencyToHost();
    return isPreset;
}

/// Notes that sound go on with other values. Voices fade before the effects, which would repeat a click; then the
/// effects themselves do.
void AM_AudioMan::fadeNotesOver() {
    sendMessage(0, AM_Message_OtherSound, 0, nullptr);
    cutSmoother.change(pendingOutputFrames);
}

bool AM_AudioMan::readState(const char* text, int size, bool whileHostLoads, const AM_StateScope& scope) {
    struct Loading {
        std::atomic<int>& counter;
        const bool isOutermost = counter % 2 == 0;

        explicit Loading(std::atomic<int>& counter) : counter(counter) { counter += isOutermost; }
        ~Loading() { counter += isOutermost; }
    };
    const Loading loading(stateLoadCounter);
    if (!loading.isOutermost)
        debugLog("ALERT: setStateInfo interrupts setStateInfo");
    const bool isPreset =
        parameterInterface->readSetting(text, size, whileHostLoads ? k_Setting_HostProject : k_Setting_Preset, scope);
    if (isPreset)
        std::fill_n(context->mainBus, mainLoopChannels * k_FramesPerSubBlock, 0.f);
    return isPreset;
}

void AM_AudioMan::importStateInfo(const char*) {
    debugLog("Call to deprecated method AM_AudioMan::importStateInfo()");
}

void AM_AudioMan::refreshState() {
    const std::string state = getStateInfo(nullptr);
    setStateInfo(state.data(), static_cast<int>(state.size()), true);
}

/// Run by wrappers after a new sample rate, and whenever the host starts to play through the engine.
void AM_AudioMan::reset() {
    {
        const std::lock_guard guard(instanceLock);
        cutSmoother.restart();
        midiQueue.dropStruckNotes(); // while nothing rendered
        if (nextReceiver)            // the song says anew where its pedal is
            nextReceiver->receiveMidiEvent(AM_Midi_Sustain, 0, 64, 0, 0);
    }
    if (prepareCleanStart() && initState == Ready)
        sendLatencyToHost();
}

/// Once between two blocks is enough, unless the sample rate has changed; then false.
bool AM_AudioMan::prepareCleanStart() {
    latencyReportRequested = true;
    debugLog("AM_AudioMan::reset()");
    const std::lock_guard guard(instanceLock);
    outputGain = -1;
    if (resetCount++ > 0 && preparedSampleRate == context->sampleRate)
        return false;
    preparedSampleRate = context->sampleRate;
    cutSmoother.breakOff();
    clearLatencyBuffers();
    if (mainCircuit) {
        std::fill_n(context->secondBus, 2 * k_FramesPerSubBlock, 0.f);
        mainCircuit->prepareAll();
    }
    return true;
}

void AM_AudioMan::getPresetFileName(char* buffer, int size) {
    const AM_ParamInfo* info = findParameterInfo("PCore", "PFile");
    if (!info || size <= 0)
        return;
    std::string name;
    {
        const std::lock_guard guard(instanceLock); // a state may be read right now
        name = static_cast<const char*>(getParameterText(info->ParamID));
    }
    AM_STD::removeExtension(name, k_PresetExtensions);
    if (name.empty() || name.starts_with("..") || (name[0] == '.' && name.size() < 3))
        name = "initialize";
    AM_STD::sprintv({buffer, static_cast<size_t>(size)}, "%s", cutText(name, size - 1));
}

void AM_AudioMan::setPresetFileName(const char* text) {
    const AM_ParamInfo* info = findParameterInfo("PCore", "PFile");
    if (!info)
        return;
    std::string name = text;
    AM_STD::removeExtension(name, k_PresetExtensions);
    name = cutText(name, info->capacity() - 1);
    setParameterText(info->ParamID, name.c_str(), static_cast<int>(name.size()) + 1);
}

void AM_AudioMan::registerPresetAdapter(PresetAdapter* adapter) {
    constexpr std::size_t maxPresetAdapters = 16;
    if (presetAdapters.size() < maxPresetAdapters)
        presetAdapters.push_back(adapter);
}

PresetAdapter* AM_AudioMan::findPresetAdapter(const char* product) {
    const auto found = std::find_if(presetAdapters.begin(), presetAdapters.end(), [&](const PresetAdapter* adapter) {
        return !std::strcmp(adapter->getProductName(), product);
    });
    return found == presetAdapters.end() ? nullptr : *found;
}

/// The player chooses whether presets are tagged by themselves.
std::string AM_AudioMan::getFeatureTags(bool hasOwnTags) {
    const std::string tags = describeFeatures();
    if (tags.empty())
        return {}; // without waiting for whoever reads the preferences' file
    const AudioPrefEnum* when = findAudioPreference("Auto Tag Features");
    const bool isWanted = when == &AutoTag_Features::ON_LOAD || (when == &AutoTag_Features::IF_EMPTY && !hasOwnTags);
    return isWanted ? tags : std::string();
}

bool AM_AudioMan::loadPreset(const AM_FilePath& path, const AM_StateScope& scope) {
    debugLog("void AM_AudioMan::loadPreset()");
    AM_ASSERT_TEXT(filesystem, "Plugin must call createFilesystem() in it's constructor!");
    const std::shared_ptr<AM_VirtualFile> file = filesystem->open(path, AM_Filesystem::kRead);
    if (file->hasError() || file->getSize() > k_MaxPresetSize || !file->loadContent())
        return false;
    const char* content = file->getContentBuffer();
    const int size = static_cast<int>(file->getSize());
    const AM_FilePath extension = path.getExtension();
    if (extension == AM_FilePath("v2o"))
        return setStateInfo(content, size, false, scope);
    if (extension == AM_FilePath("fxp") && size > fxpHeaderSize)
        return setStateInfo(content + fxpHeaderSize, size - fxpHeaderSize, false, scope);
    if (extension != AM_FilePath("nksf"))
        return false;
    std::printf("loading .nksf\n");
    NKS_Data data;
    NKS_File::load({content, static_cast<size_t>(size)}, data);
    return setStateInfo(data.pluginState.data(), static_cast<int>(data.pluginState.size()), false, scope);
}
