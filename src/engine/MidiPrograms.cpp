// Presets that MIDI program changes select. They are read once, when a product's first instance starts.

#include "engine/MidiPrograms.h"

#include "engine/AudioMan.h"
#include "engine/InstanceRecord.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "parameters/ParaMan.h"
#include "parameters/PresetMeta.h"
#include "storage/Filesystem.h"
#include "storage/PresetFolder.h"
#include "storage/PresetListItem.h"

#include <algorithm>
#include <thread>

using AM_STD::debugLog;

namespace {

constexpr std::string_view presetFolder = "/patches";
constexpr const char* programFolder = "/patches/MIDI Programs";
constexpr const char* bankCacheFile = "/patches/MIDI Programs/Midi.Bank.Cache.txt";
constexpr size_t maxName = 62;
constexpr int numPrograms = 128; // of a bank, and as many banks: more than that no controller can choose

bool isHidden(const AM_FilePath& path) {
    return *path.filename().c_str() == '.';
}

} // namespace

// A reader counts itself before it loads the pointer, so whoever may still hold the old list is in
// the count once the exchange is done. The old list is freed when the count has been seen at 0. A
// thread that has a Reader itself must not call this while there is a list: it would wait for
// itself for ever.
void AM_MidiProgramTable::replace(std::unique_ptr<const AM_MidiProgramList> list) {
    const std::unique_ptr<const AM_MidiProgramList> old(current.exchange(list.release()));
    while (old && readers > 0)
        std::this_thread::yield();
}

void AM_AudioMan::createMidiPrograms() {
    debugLog("void AM_AudioMan::createMidiPrograms()");
    if (!sharedRecord)
        return;
    auto list = std::make_unique<AM_MidiProgramList>();
    list->folder = filesystem->list(programFolder);
    std::erase_if(list->folder, isHidden);
    // A lone file is most likely the one that lists the banks.
    if (list->folder.size() > 1 || (list->folder.size() == 1 && filesystem->isDirectory(list->folder[0]))) {
        // Creating a bank loads each preset into this engine, so its state is kept here and put
        // back afterwards.
        const std::string state = getStateInfo(nullptr);
        // The folder's own files make bank 0. Its subfolders count from 1 in the order of the
        // list, and files between them take no number.
        createMidiBank(list->folder, 0, list->programs);
        int bank = 1;
        for (const AM_FilePath& entry : list->folder)
            if (bank < numPrograms && filesystem->isDirectory(entry))
                createMidiBank(filesystem->list(entry), bank++, list->programs);
        // textSizes needs a place for every entry of PresetMeta::parameters.
        std::transform(std::begin(PresetMeta::parameters), std::end(PresetMeta::parameters), list->textSizes.begin(),
                       [this](AM_CoreParam text) { return paraMan->getCoreCapacity(text); });
        setStateInfo(state.data(), static_cast<int>(state.size()), false);
    }
    // Readers get the list only when it is complete. It is put in place even without programs, and
    // then setMidiProgram finds nothing.
    sharedRecord->midiPrograms.replace(std::move(list));
}

void AM_AudioMan::createMidiBank(const std::vector<AM_FilePath>& files, int bank,
                                 std::vector<AM_MidiProgram>& programs) {
    debugLog("void AM_AudioMan::createMidiBank()");
    int program = -1;
    for (const AM_FilePath& path : files) {
        const AM_FilePath extension = path.getExtension();
        if (isHidden(path) || (extension != "v2o" && extension != "fxp") || filesystem->isDirectory(path))
            continue;
        // Counted before loading, so a preset that fails still uses up its number and those after
        // it keep theirs: the third preset is program 2 even if the second can't be loaded.
        if (++program == numPrograms)
            break;
        if (!loadPreset(path)) // else it would sound like the one before it
            continue;
        // The preset Cello.fxp, first in the first subfolder, becomes "1:0 Cello.fxp".
        std::string name = AM_STD::formatText("%d:%d %s", bank, program, path.filename().c_str());
        // Name and folder are set after loading, which might overwrite them, and before the values
        // are taken below.
        setPresetFileName(name.c_str());
        std::string folder = path.parent_path().c_str('/'); // the preset may say where it was before somebody copied it
        // Expects a path that begins with the preset folder: in "/patches/MIDI Programs/Strings"
        // the first 8 characters give way to the root's name.
        folder.replace(0, presetFolder.size(), PresetFolder::rootName);
        paraMan->setCoreText(k_PatchFolder, folder.c_str());
        AM_STD::removeExtension(name, k_PresetExtensions);
        programs.push_back({cutText(name, maxName), bank, program, parameterInterface->getParameterList()});
    }
}

/// Runs where MIDI arrives, usually on the audio thread.
bool AM_AudioMan::setMidiProgram(int program, char* name) {
    debugLog("AM_AudioMan::setMidiProgram( int inProgram, char* outText )");
    midiArrived = true;
    if (!sharedRecord)
        return false;
    // The reader has to live until the values are applied, since found points into its list.
    const AM_MidiProgramTable::Reader reader(sharedRecord->midiPrograms);
    if (!reader.list)
        return false;
    const auto& programs = reader.list->programs;
    const auto found = std::find_if(programs.begin(), programs.end(), [&](const AM_MidiProgram& candidate) {
        return candidate.bank == midiBank && candidate.program == program;
    });
    // An unknown program leaves the sound as it is.
    if (found == programs.end())
        return false;
    // The caller's buffer must have room for maxName + 2 = 64 characters.
    if (name)
        AM_STD::sprintv({name, maxName + 2}, "%s", found->name);
    // The search needs just the reader; the lock is held only while the values change and the
    // notes fade.
    const std::lock_guard guard(instanceLock);
    parameterInterface->applyParameterList(found->values);
    fadeNotesOver();
    return true;
}

/// For people who look into the folder; nothing reads it.
void AM_AudioMan::writeMidiBankCache() {
    const std::shared_ptr<AM_Filesystem> folders = getFilesystem();
    std::string text = "// Cache file that speeds up loading of MIDI Banks\n\n\n#Banks: up to date\n";
    // Held until the file is written, so a replace on another thread waits that long.
    const AM_MidiProgramTable::Reader reader(sharedRecord->midiPrograms);
    int bank = 0;
    if (reader.list)
        for (const AM_FilePath& entry : reader.list->folder)
            if (folders->isDirectory(entry))
                text += AM_STD::formatText("Bank %d: %s (%d)\n", bank++, entry.filename().c_str(),
                                           folders->list(entry).size());
    debugLog("WRITING midiBankCache");
    if (!folders->replaceFile(bankCacheFile, text))
        debugLog("Can't open midiBankCacheFile for writing");
}
