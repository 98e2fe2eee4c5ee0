// Presets from files, and the sound as text.

#include "bridge/EditorClient.h"
#include "bridge/PresetFile.h"
#include "bridge/ViewInterface.h"
#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "model/Object.h"
#include "model/ParamInfo.h"
#include "storage/ModulePresetList.h"
#include "storage/TuneFile.h"

#include <array>
#include <cerrno>

using AM_STD::debugLog;

// One preset on or back

bool AM_View_Interface::goNextPreset(const char* listName) {
    return loadNeighbour(listName, true);
}

bool AM_View_Interface::stepPreset(const char* listName) {
    return loadNeighbour(listName, false);
}

// Goes on from the current preset, through further folders if need be, until one can be loaded.
// Both directions share this code; only the lambdas differ.
bool AM_View_Interface::loadNeighbour(const char* listName, bool forward) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (!viewMan || !list || !list->getCurrentFolder())
        return false;
    bool withJunk = false; // unless a list of presets shows it
    viewMan->sendToObjects(0, AM_Message_AskShowJunk, 0, &withJunk);

    const auto following = [&](PresetListItem* item) {
        return forward ? item->getNext(withJunk) : PresetListItem::getPrevious(list->getItems(), item, withJunk);
    };
    // Going back, a folder is entered at its last item. If the item at that end is junk that isn't
    // shown, one more step leads past it.
    const auto firstOfFolder = [&] {
        PresetListItem* const item = forward ? list->getItems() : PresetListItem::getLast(list->getItems());
        return item && item->isJunk() && !withJunk ? following(item) : item;
    };
    // Both ways lead round: forward the root follows the last folder, backward the last folder
    // comes before the first.
    const auto followingFolder = [&] {
        PresetFolder* const root = list->getPresetFolders();
        if (forward)
            return list->getCurrentFolder()->getNext(); // null is the root
        PresetFolder* const previous = PresetFolder::getPrevious(root, list->getCurrentFolder());
        return previous ? previous : PresetFolder::getLast(root);
    };

    // Has to be asked before addPresetUndo. A step that was open already is left to whoever opened
    // it; only otherwise is it validated at the end.
    const bool joinsUndoStep = viewMan->isUndoOpen();
    viewMan->addPresetUndo();
    PresetListItem* const current = getCurrentPreset(listName);
    // When the current preset isn't in this folder, both directions begin with its first item.
    PresetListItem* item = current ? following(current) : list->getItems();
    bool isLoaded = false;
    // What can't be loaded is passed over, at most once round all folders.
    SaveReport unheard;
    // The number left is that of folder changes, not of folders: with 3 the present folder is
    // searched, then up to three more. The last round can so reach the starting folder again, with
    // the items on the other side of the current one.
    for (int left = PresetFolder::countFolders(list->getPresetFolders(), true);; --left) {
        // Success ends the loop before the item is used again, which matters because loading can
        // have the list read anew. Failures go into a report that ends with this method, so the
        // user isn't told of them.
        while (item && !(isLoaded = loadPresetFile(*item, listName, false, unheard)))
            item = following(item);
        if (isLoaded || left == 0)
            break;
        selectFolder(*list, followingFolder());
        item = firstOfFolder();
    }
    if (!joinsUndoStep)
        viewMan->validateUndo();
    return isLoaded;
}

// Files

static bool readFile(const AM_FileObject& object, std::string& content, SaveReport& report) {
    AM_File file(object.getPath());
    const std::string path = toDiskPath(object.getPath());
    // To open one that has gone would tell the user by itself.
    if (const AM_FileErr error = AM_FileObject(object.getPath()).getType() == 0 ? ENOENT : file.open(0)) {
        debugLog("Eeek, AM_FileErr occurred on AM_File->open()\n");
        return report.add(path, error);
    }
    // A file above the limit comes back as EFBIG instead of being read in part.
    const AM_FileErr error = file.readContent(content, k_MaxPresetSize);
    if (error)
        debugLog(error == EFBIG    ? "Eeek, AM_FileErr occurred on AM_File->size()\n"
                 : error == ENOMEM ? "Eeek, couldn't allocate enough memory for File\n"
                                   : "Eeek, AM_FileErr occurred on AM_File->readBytes()\n");
    // Success goes through the report, too: its answer is what the caller gets in either case.
    return report.add(path, error);
}

// In a tuning list, moduleNumber is the index of the parameter that holds the table of notes. The
// way to the mode leads from that parameter to its module.
const AM_ParamInfo* AM_View_Interface::findTuningMode(const ModulePresetList& list) {
    const AM_ParamInfo* const table = getParameterInfo(list.moduleNumber, false);
    const AM_ObjectNameRecord* const module = table ? getModule(table->moduleIndex) : nullptr;
    return module ? findParameter(module->shortId, "MTunS") : nullptr;
}

/// The module plays by these notes, or without any as it does by itself.
bool AM_View_Interface::setTuning(const ModulePresetList& list, std::string_view notes) {
    // Index 0 counts as no table. Notes must fill the table exactly; with any other size nothing
    // is changed.
    const AM_ParamInfo* const table = list.moduleNumber ? getParameterInfo(list.moduleNumber, false) : nullptr;
    if (!table || (!notes.empty() && static_cast<int>(notes.size()) != table->capacity()))
        return false;
    // The notes go before the mode, so that it isn't switched on while the old ones are still in
    // the table. Without notes the table stays as it is, and only the mode goes to 0.
    if (!notes.empty())
        view_setParameter(table->ParamID, AM_ParameterValue(notes.data(), notes.size()));
    if (const AM_ParamInfo* const mode = findTuningMode(list))
        view_setParameter(mode->ParamID, AM_ParameterValue(notes.empty() ? 0.f : 1.f));
    return true;
}

bool AM_View_Interface::loadTuning(const PresetListItem& item, const ModulePresetList& list, SaveReport& report) {
    // An item without a file stands for the module's own tuning.
    const AM_FileObject* const file = item.getFileObject();
    if (!file)
        return setTuning(list, {});
    std::string content;
    if (!readFile(*file, content, report))
        return false;
    AM_TuneFile tuning; // the list takes "Neptun" for one, too
    // A file with another extension isn't parsed. Its tuning then stays empty, and the check below
    // turns the file down unless it has no content.
    if (AM_TuneFile::isExtensionSupported(item.getExtension().c_str()))
        tuning.parse(item.getExtension().c_str(), content.c_str());
    if (tuning.isEmpty() && !content.empty()) { // an empty file stands for the usual tuning
        report.addFailure(toDiskPath(file->getPath()), "it holds no tuning in the AnaMark format");
        return false;
    }
    std::array<float, 128> notes;
    for (int note = 0; note < static_cast<int>(notes.size()); ++note)
        notes[note] = tuning.getTargetNote(note);
    // The table's raw bytes: 128 floats of 4 bytes are 512, which has to be the parameter's
    // capacity.
    return setTuning(list, {reinterpret_cast<const char*>(notes.data()), sizeof notes});
}

// Failures go into the editor's own report, which the user gets to see, while loadNeighbour brings
// one that nobody reads.
bool AM_View_Interface::loadPresetFile(const PresetListItem& item, const char* listName, bool keepName) {
    return loadPresetFile(item, listName, keepName, loadReport);
}

// Sound first, then names, then messages: each failure returns before the second part, so the old
// names stay. With keepName it also ends there, and neither host nor lists are told.
bool AM_View_Interface::loadPresetFile(const PresetListItem& item, const char* listName, bool keepName,
                                       SaveReport& report) {
    // Whoever hears of the change may read the list anew, and the item is gone.
    const std::string name = item.getName(), extension = item.getExtension();
    std::string kind = extension; // "X.V2O" comes from another system
    AM_STD::toLower(kind.data(), extension.c_str());
    ModulePresetList* const list = getModulePresetList(listName);
    const bool isMainList = !listName || !std::strcmp(listName, ModulePresetList::mainListName);
    // Fetched before loading, because the new sound can bring other values. They are needed again
    // when the preset asks to keep the name.
    const std::string nameBefore = list ? list->presetName : "", folderBefore = getCoreText("PFold");
    const std::string folder = list ? list->getFolderPath(item.getFolder()) : "";

    if (list && list->getSelector() == AM_Presets_Tuning) {
        if (!loadTuning(item, *list, report))
            return false;
    } else {
        std::string content;
        if (!item.getFileObject() || !readFile(*item.getFileObject(), content, report))
            return false;
        // The extension in lower case is used here, as readPresetFile knows no other; the one with
        // its capitals goes into the display name.
        const std::optional<std::string> text = readPresetFile(content, kind);
        if (!text || !setStateInfo(*text, listName)) {
            report.addFailure(toDiskPath(item.getFileObject()->getPath()), "it is damaged, or no preset");
            return false;
        }
        // Only a module's list gets its parameters shown again here. For the product's list there
        // is no such module, and soundReplaced follows further down.
        if (const AM_ObjectNameRecord* const module = findListModule(listName))
            resendParameters(module->objectIndex);
    }
    if (keepName)
        return true;

    // A preset text can ask to keep the name.
    const AM_ParamInfo* const isNamed = isMainList ? findParameter("PCore", "PName") : nullptr;
    // Read after loading, so it is the new sound's own wish. Only a .v2o in the product's list can
    // refuse the name: with "PName" at 0 the old name and folder are sent again.
    const bool takesName = kind != "v2o" || !isNamed || getParameterValue(isNamed->ParamID).number() > 0;
    if (takesName)
        setPresetDisplayName(name, extension, listName);
    if (isMainList) {
        soundReplaced();
        sendPresetNameToAudioMan(takesName ? folder : folderBefore);
        nativePresetChanged(takesName ? name.c_str() : nameBefore.c_str());
    }
    // Comes last, since listeners may read the list anew; from here on the item must not be used.
    if (list)
        tellOfPresets(AM_Message_PresetChanged, *list);
    return true;
}

// The sound as text

/// The module whose presets the list holds; null for any other list.
AM_ObjectNameRecord* AM_View_Interface::findListModule(const char* listName) {
    const ModulePresetList* const list = listName ? getModulePresetList(listName) : nullptr;
    return list && list->getSelector() == AM_Presets_Module ? findConnectionByPath(listName) : nullptr;
}

std::string AM_View_Interface::getStateInfo(const char* listName, bool withInstanceSettings) {
    AM_AudioMan* const engine = getAudioMan();
    const ModulePresetList* const list = listName ? getModulePresetList(listName) : nullptr;
    if (!engine)
        return {};
    if (list && list->getSelector() == AM_Presets_Tuning) {
        const AM_ParamInfo* const mode = findTuningMode(*list);
        // Empty while the module plays by its own tuning. setStateInfo takes the empty text back
        // as just that, so the two fit together. Without a mode parameter the table is always
        // given.
        return mode && getParameterValue(mode->ParamID).number() == 0 ? ""
                                                                      : getParameterValue(list->moduleNumber).bytes();
    }
    AM_StateScope scope{.instanceSettings = withInstanceSettings};
    if (list && list->getSelector() == AM_Presets_Module) {
        const AM_ObjectNameRecord* const module = findListModule(listName);
        // Without this check the scope would name no module, and the text would hold more than the
        // list is for.
        if (!module) {
            debugLog("getStateInfo Module not found: %s/n", listName);
            return {};
        }
        scope.module = module->objectIndex;
    }
    return engine->getStateInfo(nullptr, scope);
}

bool AM_View_Interface::setStateInfo(std::string_view text, const char* listName, AM_LockedParameters locked) {
    AM_AudioMan* const engine = getAudioMan();
    const ModulePresetList* const list = listName ? getModulePresetList(listName) : nullptr;
    if (!engine)
        return false;
    // Here the text is the bytes of the table, not preset text, and `locked` plays no part.
    if (list && list->getSelector() == AM_Presets_Tuning)
        return setTuning(*list, text);
    AM_StateScope scope{.locked = locked};
    if (list && list->getSelector() == AM_Presets_Module) {
        const AM_ObjectNameRecord* const module = findListModule(listName);
        // Fails rather than let a module's preset loose on the whole sound.
        if (!module)
            return false;
        scope.module = module->objectIndex;
    }
    return engine->setStateInfo(text.data(), static_cast<int>(text.size()), false, scope);
}

std::string AM_View_Interface::getFxpProgram() {
    AM_AudioMan* const engine = getAudioMan();
    const std::string state = getStateInfo(nullptr, false);
    // Without a state there is no file either, instead of a header with nothing behind it.
    if (!engine || state.empty())
        return {};
    // The number of parameters is the host's, not the engine's own. The name is that of the first
    // list, the product's, or "init" before any list has been made; formatHostProgram cuts it to
    // its field.
    return formatHostProgram(state, engine->getProductCode(), getNumParameters(true),
                             presetLists ? presetLists->presetName : "init");
}
