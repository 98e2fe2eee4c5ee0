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

std::string AM_View_Interface::getModuleKind(const char* moduleName) {
    constexpr size_t longestListName = 31, shortestKind = 3;
    std::string kind = cutText(cutPath(moduleName), longestListName);
    while (kind.size() > shortestKind && static_cast<unsigned char>(kind.back()) < 'A')
        kind.pop_back();
    return kind == "Mod Envelope" || kind == "Amp Envelope" ? "Envelope" : kind;
}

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

/// With another extension it is only the second choice.
PresetListItem* AM_View_Interface::doesPresetExist(std::string_view name, const char* extension,
                                                   const char* listName) const {
    PresetListItem* found = nullptr;
    for (PresetListItem* item = getPresetItems(listName); item; item = item->getNext(true)) {
        if (item->getName() != name)
            continue;
        if (!extension)
            debugLog("AM_View_Interface::doesPresetExist inSuffix is NULL");
        if (!extension || item->getExtension() == extension)
            return item;
        found = item;
    }
    return found;
}

PresetListItem* AM_View_Interface::getCurrentPreset(const char* listName) const {
    const ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return nullptr;
    PresetListItem* const item = doesPresetExist(list->presetName, list->presetExtension.c_str(), listName);
    const bool isInitial = list == presetLists.get() && list->presetName == k_InitialPreset;
    return item || !isInitial ? item : doesPresetExist(k_InitialFile, "v2o", listName);
}

// Making and filling lists

ModulePresetList& AM_View_Interface::addPresetList(const char* name, int kind) {
    auto created = std::make_unique<ModulePresetList>(copyPluginDescription().pluginName, name, kind);
    ModulePresetList& list = *created;
    if (presetLists)
        presetLists->append(std::move(created));
    else
        presetLists = std::move(created);
    return list;
}

void AM_View_Interface::getPatchLocation(const char* moduleName, int kind) {
    const std::string key = getModuleKind(moduleName);
    if (getModulePresetList(key.c_str()))
        return;
    ModulePresetList& list = addPresetList(key.c_str(), kind);
    if (!readPresetFolders(list, moduleName)) {
        debugLog("Can't access any Patch Location for '%s'", key);
        return;
    }
    // The project knows where its preset comes from.
    const AM_ParamInfo* const folder = kind == AM_Presets_Product ? findParameter("PCore", "PFold") : nullptr;
    const std::string path = folder ? getParameterValue(folder->ParamID).text() : "";
    selectFolder(list, path.size() > 1 ? list.getPresetFolders()->findByPath(path) : nullptr);
}

std::string AM_View_Interface::getTuningLocation(const AM_ParamInfo* parameter) {
    const AM_ObjectNameRecord* const module = parameter ? getModule(parameter->moduleIndex) : nullptr;
    if (!module)
        return "not applicable";
    const std::string name = AM_STD::formatText("%s Tuning", module->shortId);
    ModulePresetList* const known = getModulePresetList(name.c_str());
    ModulePresetList& list = known ? *known : addPresetList(name.c_str(), AM_Presets_Tuning);
    list.moduleNumber = parameter->ParamID + 1; // the table stands behind the name
    scanPresetFolders(name.c_str());
    return list.getModuleName();
}

void AM_View_Interface::scanPresetFolders(const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (list && readPresetFolders(*list, listName))
        selectFolder(*list, nullptr);
}

/// Where the list's files lie. The module's name can lead to the presets of another product: "OSC1/Other".
AM_FileErr AM_View_Interface::findPresetFolder(const ModulePresetList& list, const char* listName,
                                               AM_Directory& folder) {
    const AM_ProcessDescription description = copyPluginDescription();
    const std::string name = listName ? listName : list.getModuleName();
    const size_t slash = name.find('/');
    const auto enter = [&](AM_FolderKind kind, const char* subFolder) {
        return folder.setToSpecialFolder(kind, 0, description.makerName, subFolder);
    };
    if (list.getSelector() == AM_Presets_Tuning)
        return enter(AM_Folder_Tunefiles, description.fileBaseName);
    if (list.getSelector() != AM_Presets_Module)
        return enter(AM_Folder_Presets, description.fileBaseName);
    if (slash != std::string::npos)
        return enter(AM_Folder_Presets, name.c_str() + slash + 1);
    const AM_FileErr error = enter(AM_Folder_Modules, description.fileBaseName);
    return error ? error : folder.enterSubDirectory(list.getModuleName(), true);
}

/// Afterwards no folder is current. False when there are none.
bool AM_View_Interface::readPresetFolders(ModulePresetList& list, const char* listName) {
    list.setPresetFolders(nullptr);
    AM_Directory folder;
    if (const AM_FileErr error = findPresetFolder(list, listName, folder)) {
        debugLog("AM_FileErr %d AM_View_Interface::scanPresetFolders local", error);
        return false;
    }
    auto root = std::make_unique<PresetFolder>(folder, 0, "Local");
    root->scan();
    list.setPresetFolders(std::move(root));
    list.createTaggers();
    return true;
}

void AM_View_Interface::selectFolder(ModulePresetList& list, PresetFolder* folder) {
    list.setCurrentFolder(folder ? folder : list.getPresetFolders());
    list.loadItems();
    tellOfPresets(AM_Message_PresetListChanged, list);
}

void AM_View_Interface::tellOfPresets(int message, const ModulePresetList& list) {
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
    const AM_ParamInfo* const parameter = findParameter("PCore", "PFold");
    PresetFolder* folder = root && parameter ? root->findByPath(getParameterValue(parameter->ParamID).text()) : nullptr;
    const auto isMeagre = [](PresetFolder& each) {
        const auto items = PresetListItem::readFolder(each, AM_Presets_Product);
        return !items || items->count(true) < 2;
    };
    if (!folder || folder == root)
        for (folder = root; folder && isMeagre(*folder);)
            folder = folder->getNext();
    setModulePresetFolder(folder, nullptr);
}

void AM_View_Interface::reloadCurrentFolder(const char* listName) {
    setModulePresetFolder(getCurrentPresetFolder(listName), listName);
}

void AM_View_Interface::loadPresetItems(const char* listName) {
    if (ModulePresetList* const list = getModulePresetList(listName))
        list->loadItems();
}

/// The display names from the root down, with '/' between them.
static std::string getFolderPath(const ModulePresetList& list) {
    constexpr size_t longestPath = 254;
    const PresetFolder* const current = list.getCurrentFolder();
    std::vector<std::string_view> names; // of a folder and those around it
    for (const PresetFolder* folder = list.getPresetFolders(); folder && current; folder = folder->getNext()) {
        names.resize(std::min<size_t>(names.size(), folder->getDepth()));
        names.push_back(folder->getDisplayName());
        if (folder == current)
            break;
    }
    std::string path;
    for (const std::string_view name : names)
        path.append(path.empty() ? "" : "/").append(name);
    return cutText(path, longestPath);
}

std::string AM_View_Interface::getSaveFolderName(const char* listName) const {
    const ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return {};
    if (list == presetLists.get() && saveFormat == AM_Save_NKS)
        return "NKS";
    const std::string path = getFolderPath(*list);
    return path.substr(path.find('/') + 1); // the root's name only where it stands alone
}

void AM_View_Interface::rescanPresets(const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (!list) {
        debugLog("no ModulePresetList to rescan...");
        return;
    }
    const std::string path = getFolderPath(*list);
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
    if (!folder.exists(name) && !saveReport.add(path, folder.createSubDirectory(name)))
        return false;
    rescanPresets(listName);
    return true;
}

bool AM_View_Interface::revealFile(const AM_FileObject& file) {
    constexpr int unknownPath = 666;
    AM_FileObject shown = file;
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

bool AM_View_Interface::isPresetNamed(const char* listName) const {
    const std::string& name = getPresetDisplayName(listName);
    return !name.empty() && name != k_UnnamedPreset && name != k_InitialPreset;
}

void AM_View_Interface::setPresetDisplayName(std::string_view name, std::string_view extension, const char* listName) {
    ModulePresetList* const list = getModulePresetList(listName);
    if (!list)
        return;
    if (extension.starts_with('.'))
        extension.remove_prefix(1);
    const std::string shortName = cutText(name, k_MaxPresetNameLength); // the old one may be the caller's
    list->presetExtension = cutText(extension, k_MaxPresetExtensionLength);
    list->presetName = shortName;
}

void AM_View_Interface::notifyPresetName() {
    sendPresetNameToAudioMan();
}

void AM_View_Interface::sendPresetNameToAudioMan(const char* name) {
    if (!presetLists)
        return;
    const std::string presetName = name ? name : presetLists->presetName;
    if (presetName != k_UnnamedPreset)
        storePresetName(presetName, presetLists->presetExtension);
}

void AM_View_Interface::storePresetName(std::string_view name, std::string_view extension) {
    if (const AM_ParamInfo* const folder = findParameter("PCore", "PFold"))
        view_setParameter(folder->ParamID, AM_ParameterValue(getFolderPath(*presetLists)));
    if (const AM_ParamInfo* const file = findParameter("PCore", "PFile")) {
        const std::string text = joinPresetName(name, extension, k_MaxStoredNameLength);
        debugLog("AM_View_Interface::sendPresetNameToAudioMan() %s", text);
        view_setParameter(file->ParamID, AM_ParameterValue(text));
    }
}

std::string AM_View_Interface::getPresetnameFromState(bool keepExtension) {
    const AM_ParamInfo* const file = findParameter("PCore", "PFile");
    const std::string name = file ? getParameterValue(file->ParamID).text() : "";
    debugLog("AM_View_Interface::getPresetnameFromState %s", name);
    return keepExtension ? name : splitPresetName(name).name;
}

void AM_View_Interface::presentPresetChanged() {
    if (!viewMan || !presetLists)
        return;
    const std::string stored = getPresetnameFromState(true);
    auto [name, extension] = splitPresetName(stored);
    if (extension.empty())
        extension = presetLists->presetExtension;
    if (name.empty() || name.starts_with("..")) {
        name = k_InitialPreset;
        extension = defaultExtension;
    }
    // A name that was too long for the engine is still whole here.
    if (joinPresetName(presetLists->presetName, extension, k_MaxStoredNameLength) == stored)
        name = presetLists->presetName;
    const std::string program = host.getProgramName();
    if (!program.empty() && program != k_UnnamedPreset && !isProgramNameOf(program, name)) {
        name = program;
        extension = defaultExtension;
    }
    if (name != presetLists->presetName)
        viewMan->soundReplaced();
    setPresetDisplayName(name, extension);
    debugLog("AM_View_Interface::presentPresetChanged settingpreset to '%s'", name);
    viewMan->requestInterfaceUpdate();
    viewMan->announcePresetName();
    tellOfPresets(AM_Message_PresetChanged, *presetLists);
}

void AM_View_Interface::nativePresetChanged(const char* name) {
    if (viewMan) {
        viewMan->requestInterfaceUpdate();
        viewMan->announcePresetName();
    }
    host.storeProgramName(name);
}

void AM_View_Interface::externSetPresetName(const char* name) {
    if (*name && !isProgramNameOf(name, getPresetDisplayName(nullptr)))
        setPresetDisplayName(name, defaultExtension);
    if (viewMan)
        viewMan->announcePresetName();
}
