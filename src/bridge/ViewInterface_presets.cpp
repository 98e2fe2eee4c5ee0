// Lists of presets, their folders on disk, and what the present preset is called.

#include "bridge/EditorClient.h"
#include "bridge/EditorHost.h"
#include "bridge/PresetName.h"
#include "bridge/ViewInterface.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "model/Object.h"
#include "model/ParamInfo.h"
#include "platform/Shell.h"
#include "storage/ModulePresetList.h"

#include <algorithm>

using AM_STD::debugLog;

static constexpr size_t k_MaxPresetExtensionLength = 63;
static constexpr size_t k_MaxStoredNameLength = 63; // of "PFile", in bytes
static constexpr char k_UnnamedPreset[] = "...";
static constexpr char k_InitialPreset[] = "initialize"; // what hosts and engine call it
static constexpr char k_InitialFile[] = "default";

// What cutPath returns is cut to 31 bytes and then loses its trailing characters below 'A', such
// as digits and spaces: "Filter 12" becomes "Filter", so modules of one kind share one list. The
// two envelope names are merged in the same way.
std::string AM_View_Interface::getModuleKind(const char* moduleName) {
    constexpr size_t longestListName = 31, shortestKind = 3;
    std::string kind = cutText(cutPath(moduleName), longestListName);
    // At least three characters stay, so "A12" is left as it is. The cast matters where char is
    // signed: bytes of non-ASCII letters would otherwise be negative, count as below 'A' and be
    // cut off.
    while (kind.size() > shortestKind && static_cast<unsigned char>(kind.back()) < 'A')
        kind.pop_back();
    return kind == "Mod Envelope" || kind == "Amp Envelope" ? "Envelope" : kind;
}

// Null stands for the head of the chain, the main list, and gives null while no list has been
// made. Other names pass through getModuleKind first, so a caller may hand over the name of a
// numbered module.
ModulePresetList* AM_View_Interface::getModulePresetList(const char* listName) const {
    return listName ? ModulePresetList::find(presetLists.get(), getModuleKind(listName).c_str()) : presetLists.get();
}

PresetFolder* AM_View_Interface::getModulePresetRoot(const char* listName) const {
    const ModulePresetList* const list = getModulePresetList(listName);
    return list ? list->getPresetFolders() : nullptr;
}

PresetFolder* AM_View_Interface::getCurrentPresetFolder(const char* listName) const {
    const ModulePresetList* const list = getModulePresetList(listName);
    return list ? list->getCurrentFolder() : nullptr;
}

PresetListItem* AM_View_Interface::getPresetItems(const char* listName) const {
    const ModulePresetList* const list = getModulePresetList(listName);
    return list ? list->getItems() : nullptr;
}

// Searches the items that the list has loaded, not the disk. For a folder that the list doesn't
// show, call findPreset with items from PresetListItem::readFolder.
PresetListItem* AM_View_Interface::doesPresetExist(std::string_view name, const char* extension,
                                                   const char* listName) const {
    return findPreset(getPresetItems(listName), name, extension);
}

/// With another extension it is only the second choice.
PresetListItem* AM_View_Interface::findPreset(PresetListItem* item, std::string_view name, const char* extension) {
    PresetListItem* found = nullptr;
    for (; item; item = item->getNext(true)) {
        if (item->getName() != name)
            continue;
        if (!extension)
            debugLog("AM_View_Interface::doesPresetExist inSuffix is NULL");
        // Without an extension the first item of that name is good enough.
        if (!extension || item->getExtension() == extension)
            return item;
        // The search goes on, since a later item may have the wanted extension. If none has, the
        // last item of that name is returned.
        found = item;
    }
    return found;
}

// Looks the name up among the loaded items. For the main list the preset that getPresetOfProgram
// finds for "PFile" goes before the displayed name. If "initialize" has no item of its own,
// "default" with the extension "v2o" stands in for it.
PresetListItem* AM_View_Interface::getCurrentPreset(const char* listName) {
    const ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return nullptr;
    const bool isMainList = list == presetLists.get();
    // Another folder can have one of the same name.
    if (const PresetFolder* const own = isMainList ? getFolderOfSound() : nullptr;
        own && own != list->getCurrentFolder())
        return nullptr;
    const std::string program = isMainList ? getPresetOfProgram(getCoreText("PFile")) : "";
    PresetListItem* const item =
        doesPresetExist(program.empty() ? list->presetName : program, list->presetExtension.c_str(), listName);
    const bool isInitial = isMainList && list->presetName == k_InitialPreset;
    return item || !isInitial ? item : doesPresetExist(k_InitialFile, "v2o", listName);
}

// Making and filling lists

ModulePresetList& AM_View_Interface::addPresetList(const char* name, int kind) {
    // The first list made becomes the head of the chain, which other methods treat as the main
    // list, so the order of creation matters.
    auto created = std::make_unique<ModulePresetList>(copyPluginDescription().pluginName, name, kind);
    // Taken before the move, after which created is null. The list itself stays where it is, so
    // the reference holds.
    ModulePresetList& list = *created;
    if (presetLists)
        presetLists->append(std::move(created));
    else
        presetLists = std::move(created);
    return list;
}

// Works once for each kind of module: a list that exists is left alone, even if its folders
// couldn't be read the first time.
void AM_View_Interface::getPatchLocation(const char* moduleName, int kind) {
    const std::string key = getModuleKind(moduleName);
    if (getModulePresetList(key.c_str()))
        return;
    ModulePresetList& list = addPresetList(key.c_str(), kind);
    // This gets the full moduleName and not the key, because findPresetFolder looks for a slash
    // and the part behind it.
    if (!readPresetFolders(list, moduleName)) {
        debugLog("Can't access any Patch Location for '%s'", key);
        return;
    }
    // The project knows where its preset comes from.
    selectFolder(list, &list == presetLists.get() ? getFolderOfSound() : nullptr);
}

// Each module has a tuning list of its own: "OSC1 Tuning" ends in letters, so getModuleKind leaves
// the digit in it. Returns the name of that list, or a fixed text when there is no parameter or
// module.
std::string AM_View_Interface::getTuningLocation(const AM_ParamInfo* parameter) {
    const AM_ObjectNameRecord* const module = parameter ? getModule(parameter->moduleIndex) : nullptr;
    if (!module)
        return "not applicable";
    const std::string name = AM_STD::formatText("%s Tuning", module->shortId);
    ModulePresetList* const known = getModulePresetList(name.c_str());
    ModulePresetList& list = known ? *known : addPresetList(name.c_str(), AM_Presets_Tuning);
    // Stored one higher than the ParamID, so parameter 0 gives 1. It is written on each call, also
    // for a list that is already known.
    list.moduleNumber = parameter->ParamID + 1; // the table stands behind the name
    if (!known)                                 // a skin can ask thousands of times
        scanPresetFolders(name.c_str());
    return list.getModuleName();
}

// The list must exist already. Afterwards its root folder is the current one, whichever was chosen
// before.
void AM_View_Interface::scanPresetFolders(const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (list && readPresetFolders(*list, listName))
        selectFolder(*list, nullptr);
}

/// Where the list's files lie. The module's name can lead to the presets of another product: "OSC1/Other".
AM_FileErr AM_View_Interface::findPresetFolder(const ModulePresetList& list, const char* listName,
                                               AM_Directory& folder) {
    const AM_ProcessDescription description = copyPluginDescription();
    // Without a name from the caller the list's own name is used, which is the case for the main
    // list.
    const std::string name = listName ? listName : list.getModuleName();
    const size_t slash = name.find('/');
    const auto enter = [&](AM_FolderKind kind, const char* subFolder) {
        return folder.setToSpecialFolder(kind, 0, description.makerName, subFolder);
    };
    if (list.getSelector() == AM_Presets_Tuning)
        return enter(AM_Folder_Tunefiles, description.fileBaseName);
    // Tunings have to be dealt with before this test, which would send them to the preset folder
    // too.
    if (list.getSelector() != AM_Presets_Module)
        return enter(AM_Folder_Presets, description.fileBaseName);
    // The part behind the slash takes the place of this product's name: "OSC1/Other" leads to the
    // preset folder of "Other".
    if (slash != std::string::npos)
        return enter(AM_Folder_Presets, name.c_str() + slash + 1);
    // Modules have one subfolder for each list name below the common folder. It is entered only if
    // the common one was found; otherwise the first error is returned.
    const AM_FileErr error = enter(AM_Folder_Modules, description.fileBaseName);
    return error ? error : folder.enterSubDirectory(list.getModuleName(), true);
}

/// Afterwards no folder is current. False when there are none.
bool AM_View_Interface::readPresetFolders(ModulePresetList& list, const char* listName) {
    // The old tree goes first, so a failure below leaves the list without folders. PresetFolder
    // pointers from before this call must not be used again.
    list.setPresetFolders(nullptr);
    AM_Directory folder;
    if (const AM_FileErr error = findPresetFolder(list, listName, folder)) {
        debugLog("AM_FileErr %d AM_View_Interface::scanPresetFolders local", error);
        return false;
    }
    auto root = std::make_unique<PresetFolder>(folder, 0, PresetFolder::rootName);
    root->scan();
    list.setPresetFolders(std::move(root));
    list.createTaggers();
    return true;
}

// Null selects the root. The items are loaded before the message goes out, so whoever reacts to it
// by asking for them gets those of the new folder.
void AM_View_Interface::selectFolder(ModulePresetList& list, PresetFolder* folder) {
    list.setCurrentFolder(folder ? folder : list.getPresetFolders());
    list.loadItems();
    tellOfPresets(AM_Message_PresetListChanged, list);
}

void AM_View_Interface::tellOfPresets(int message, const ModulePresetList& list) {
    // A copy of its own, because the receivers get a pointer to writable text. That pointer is
    // good only until this method returns.
    std::string name = list.getModuleName();
    if (viewMan)
        viewMan->sendToObjects(0, message, 0, name.data());
}

void AM_View_Interface::setModulePresetFolder(PresetFolder* folder, const char* listName) {
    if (ModulePresetList* const list = getModulePresetList(listName))
        selectFolder(*list, folder);
}

/// The initial sound lies alone, so there it is the first folder that has something to choose from.
void AM_View_Interface::showFolderOfPreset() {
    PresetFolder* const root = getModulePresetRoot(nullptr);
    PresetFolder* folder = getFolderOfSound();
    const auto isMeagre = [](PresetFolder& each) {
        const auto items = PresetListItem::readFolder(each, AM_Presets_Product);
        return !items || items->count(true) < 2;
    };
    // Walks on from the root until a folder has at least two items. If none has, folder ends as
    // null, which selectFolder turns into the root again.
    if (!folder || folder == root)
        for (folder = root; folder && isMeagre(*folder);)
            folder = folder->getNext();
    setModulePresetFolder(folder, nullptr);
}

// Selects the same folder once more, which loads its items and tells the objects of the view. New
// folders on disk don't show up by this; that takes rescanPresets.
void AM_View_Interface::reloadCurrentFolder(const char* listName) {
    setModulePresetFolder(getCurrentPresetFolder(listName), listName);
}

void AM_View_Interface::loadPresetItems(const char* listName) {
    if (ModulePresetList* const list = getModulePresetList(listName))
        list->loadItems();
}

// The engine keeps the folder's path in "PFold", so it travels with the sound. Null when there are
// no lists or findNamedFolder knows no such folder.
PresetFolder* AM_View_Interface::getFolderOfSound() {
    return presetLists ? presetLists->findNamedFolder(getCoreText("PFold")) : nullptr;
}

/// A new preset beside the MIDI programs shifts their numbers, so it lies there only when the user wants it to.
PresetFolder* AM_View_Interface::getSaveFolder(std::string_view name, const ModulePresetList& list) {
    if (&list != presetLists.get())
        return list.getCurrentFolder();
    if (PresetFolder* const chosen = list.findFolder(chosenFolder))
        return chosen;
    PresetFolder* const own = getFolderOfSound();
    if (!own)
        return list.getPresetFolders();
    if (!own->getRelativePath().starts_with("\\MIDI Programs\\"))
        return own;
    // A song can come from elsewhere, without its preset.
    const auto items = PresetListItem::readFolder(*own, list.getSelector());
    // Among the MIDI programs a preset may only replace itself: saving "Bass" again stays there if
    // that file exists, while "Bass 2" goes to the root. The folder is read anew, as the list may
    // be showing another one.
    const bool isOwnName = name == presetLists->presetName && !getFileOfSound().empty();
    return isOwnName && findPreset(items.get(), name, getPresetSuffix(nullptr).c_str()) ? own : list.getPresetFolders();
}

void AM_View_Interface::choosePresetFolder(PresetFolder& folder, const char* listName) {
    // Kept as a path and not as a pointer, so that the choice outlives a rescan, which replaces
    // the PresetFolder objects.
    if (getModulePresetList(listName) == presetLists.get())
        chosenFolder = folder.getFolderObject().getPath();
    setModulePresetFolder(&folder, listName);
}

std::string AM_View_Interface::getSaveFolderName(std::string_view name, const char* listName) {
    const ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return {};
    // In this format findSaveTarget leaves the list's folders, so none of their names would be
    // right.
    if (list == presetLists.get() && saveFormat == AM_Save_NKS)
        return "NKS";
    const std::string path = list->getFolderPath(getSaveFolder(cleanPresetName(name), *list));
    // "Presets/Bass" becomes "Bass". Without a slash find gives npos, and npos + 1 wraps to 0, so
    // the whole text stays.
    return path.substr(path.find('/') + 1); // the root's name only where it stands alone
}

void AM_View_Interface::rescanPresets(const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (!list) {
        debugLog("no ModulePresetList to rescan...");
        return;
    }
    // The path has to be taken before readPresetFolders discards the tree. If the folder is gone
    // afterwards, findByPath has nothing to give and selectFolder goes to the root.
    const std::string path = list->getFolderPath(list->getCurrentFolder());
    if (readPresetFolders(*list, listName))
        selectFolder(*list, list->getPresetFolders()->findByPath(path));
}

bool AM_View_Interface::createPresetFolder(std::string_view folderName, const char* listName) {
    const PresetFolder* const parent = getCurrentPresetFolder(listName);
    if (!parent) {
        debugLog("no ModulePresetList to craete new folder into...");
        return false;
    }
    const AM_String name = cleanPresetName(folderName);
    const AM_Directory& folder = parent->getFolderObject();
    const std::string path = toDiskPath(folder.getPath()) + name.toUtf8();
    // A folder that is there already counts as success. Otherwise the outcome of creating it goes
    // into the report, and a failure ends here.
    if (!folder.exists(name) && !saveReport.add(path, folder.createSubDirectory(name)))
        return false;
    // This has to be last: parent and folder belong to the tree that the rescan replaces.
    rescanPresets(listName);
    return true;
}

void AM_View_Interface::dropPresets(const std::string& paths, PresetFolder& target, bool copies, const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return;
    // Read before the copying starts, since the callback changes the name and folder from which
    // getFileOfSound puts this path together.
    const std::string own = getFileOfSound();
    list->copyPresets(paths.c_str(), target, copies, [&](const AM_String& from, const AM_String& to) {
        // The other files are just copied or moved; only the one that the present sound came from
        // changes its name and folder.
        if (toDiskPath(from) != own)
            return;
        const PresetListItem preset(std::make_unique<AM_File>(to)); // its name may have got a number
        // The display name has to be set before the next call, which builds "PFile" from it.
        setPresetDisplayName(preset.getName(), preset.getExtension());
        sendPresetNameToAudioMan(list->getFolderPath(&target));
        nativePresetChanged(preset.getName().c_str());
    });
    reloadCurrentFolder(listName);
}

bool AM_View_Interface::revealFile(const AM_FileObject& file) {
    constexpr int unknownPath = 666;
    AM_FileObject shown = file;
    // With type 2 the path itself is opened, otherwise the folder around it. An empty result skips
    // the attempt and leads to the message below.
    const std::string folder = toDiskPath(shown.getType() == 2 ? shown.getPath() : shown.getParentPath());
    if (!folder.empty() && platform::openInDesktop(folder))
        return true;
    if (viewMan)
        viewMan->showMessageBox("Not opened", (folder.empty() ? file.getPath().toUtf8() : folder) +
                                                  " couldn't be opened. Is it still there, and is xdg-open installed?");
    debugLog("Error %d revealing file %s", folder.empty() ? unknownPath : AM_FileErr_Missing, file.getPath().toUtf8());
    return false;
}

// Names

const std::string& AM_View_Interface::getPresetDisplayName(const char* listName) const {
    static const std::string none;
    const ModulePresetList* const list = getModulePresetList(listName);
    return list ? list->presetName : none;
}

const std::string& AM_View_Interface::getPresetSuffix(const char* listName) const {
    static const std::string none;
    const ModulePresetList* const list = getModulePresetList(listName);
    return list ? list->presetExtension : none;
}

// "..." and "initialize" are placeholders and count as no name.
bool AM_View_Interface::isPresetNamed(const char* listName) const {
    const std::string& name = getPresetDisplayName(listName);
    return !name.empty() && name != k_UnnamedPreset && name != k_InitialPreset;
}

void AM_View_Interface::setPresetDisplayName(std::string_view name, std::string_view extension, const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return;
    // ".v2o" and "v2o" are both accepted and stored as "v2o"; the dot is put back when a file name
    // is made.
    if (extension.starts_with('.'))
        extension.remove_prefix(1);
    const std::string shortName = cutText(name, k_MaxPresetNameLength); // the old one may be the caller's
    list->presetExtension = cutText(extension, k_MaxPresetExtensionLength);
    list->presetName = shortName;
}

// A parameter that the engine doesn't have gives the same empty text as one without a value.
std::string AM_View_Interface::getCoreText(const char* name) {
    const AM_ParamInfo* const parameter = findParameter("PCore", name);
    return parameter ? getParameterValue(parameter->ParamID).text() : "";
}

void AM_View_Interface::setCoreText(const char* name, const std::string& text) {
    if (const AM_ParamInfo* const parameter = findParameter("PCore", name))
        view_setParameter(parameter->ParamID, AM_ParameterValue(text));
}

// Call setPresetDisplayName first, as "PFile" is made from the displayed name. The folder is
// stored in any case, but while the name is "..." the engine keeps its former "PFile".
void AM_View_Interface::sendPresetNameToAudioMan(const std::string& folder) {
    setCoreText("PFold", folder);
    if (!presetLists || presetLists->presetName == k_UnnamedPreset)
        return;
    // The joined name is limited to 63 bytes. Whoever compares something with "PFile" must join
    // with the same limit, or long names would never match.
    const std::string file =
        joinPresetName(presetLists->presetName, presetLists->presetExtension, k_MaxStoredNameLength);
    debugLog("AM_View_Interface::sendPresetNameToAudioMan() %s", file);
    setCoreText("PFile", file);
}

std::string AM_View_Interface::getPresetnameFromState(bool keepExtension) {
    const std::string name = getCoreText("PFile");
    debugLog("AM_View_Interface::getPresetnameFromState %s", name);
    return keepExtension ? name : splitPresetName(name).name;
}

/// The host may have renamed the program since: there can be a file of that name that the user hasn't seen.
std::string AM_View_Interface::getFileOfSound() {
    const PresetFolder* const folder = getFolderOfSound();
    // Compared in the shortened form that the engine stores. The path below is then built from the
    // full names, since the file on disk has those.
    if (!folder || getCoreText("PFile") !=
                       joinPresetName(presetLists->presetName, presetLists->presetExtension, k_MaxStoredNameLength))
        return {};
    return toDiskPath(folder->getFolderObject().getPath()) + presetLists->presetName + "." +
           presetLists->presetExtension;
}

/// What was chosen and asked for the former one ends.
void AM_View_Interface::soundReplaced() {
    forgetChosenFolder();
    if (viewMan)
        viewMan->soundReplaced();
}

// Works out the name after the engine or the host has changed the sound. "PFile" is the starting
// point, and a program name of the host that doesn't fit it wins. The result is stored, then the
// view is told.
void AM_View_Interface::presentPresetChanged() {
    if (!viewMan || !presetLists)
        return;
    const std::string stored = getPresetnameFromState(true);
    auto [name, extension] = splitPresetName(stored);
    if (extension.empty())
        extension = presetLists->presetExtension;
    // This catches the placeholder "..." too, so an unnamed sound shows up as "initialize".
    if (name.empty() || name.starts_with("..")) {
        name = k_InitialPreset;
        extension = defaultExtension;
    }
    // A name that was too long for the engine is still whole here.
    if (joinPresetName(presetLists->presetName, extension, k_MaxStoredNameLength) == stored)
        name = presetLists->presetName;
    const std::string program = host.getProgramName();
    // isProgramNameOf decides whether the host's name is just its own form of the present one. If
    // so, the fuller name and its extension stay.
    if (!program.empty() && program != k_UnnamedPreset && !isProgramNameOf(program, name)) {
        name = program;
        extension = defaultExtension;
    }
    // Has to come before setPresetDisplayName, which overwrites the name compared here. If the
    // name is the same, the user's chosen folder stays in force.
    if (name != presetLists->presetName)
        soundReplaced();
    setPresetDisplayName(name, extension);
    debugLog("AM_View_Interface::presentPresetChanged settingpreset to '%s'", name);
    viewMan->requestInterfaceUpdate();
    viewMan->announcePresetName();
    tellOfPresets(AM_Message_PresetChanged, *presetLists);
}

// The host gets the name even while no editor is open.
void AM_View_Interface::nativePresetChanged(const char* name) {
    if (viewMan) {
        viewMan->requestInterfaceUpdate();
        viewMan->announcePresetName();
    }
    host.storeProgramName(name);
}

void AM_View_Interface::externSetPresetName(const char* name) {
    // The pointer must not be null. An empty name changes nothing, and one that fits the present
    // preset leaves its full name and extension alone.
    if (*name && !isProgramNameOf(name, getPresetDisplayName(nullptr)))
        setPresetDisplayName(name, defaultExtension);
    if (viewMan)
        viewMan->announcePresetName();
}
