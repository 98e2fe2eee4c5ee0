// The sound as a preset file. The old file stays whole until the new one is.

#include "bridge/EditorClient.h"
#include "bridge/PresetName.h"
#include "bridge/ViewInterface.h"
#include "engine/PlugDef.h"
#include "foundation/Log.h"
#include "model/Object.h"
#include "model/ParamInfo.h"
#include "nks/DefaultMapping.h"
#include "nks/NKS_Data.h"
#include "nks/NKS_File.h"
#include "storage/ModulePresetList.h"

#include <libgig/RIFF.h>

#include <cerrno>
#include <system_error>

using AM_STD::debugLog;

/// The file that a preset goes to.
struct AM_View_Interface::SaveTarget {
    int selector; // of the list: AM_PresetSelector
    int format;   // AM_SaveFormat, for a product's preset
    // Without the dot, which is added when fileName is put together.
    std::string extension;
    std::string fileName;
    PresetFolder* listFolder; // what the list knows: files for NKS hosts go elsewhere
    // The folder that is written to. It equals that of listFolder except for NKS, where
    // setToSpecialFolder replaces it.
    AM_Directory folder;

    // Whatever is neither a module's preset nor a tuning holds the sound of the whole product, and
    // only there does the format count.
    bool isOfProduct() const { return selector != AM_Presets_Module && selector != AM_Presets_Tuning; }
    bool isNks() const { return isOfProduct() && format == AM_Save_NKS; }
    // A jukebox patch is an export, so after writing one the sound keeps its former name.
    bool namesPreset() const { return !isOfProduct() || format != AM_Save_Jukebox; }
    std::string getPath() const { return toDiskPath(folder.getPath()) + fileName; }
};

// Turns an empty list name into the null that stands for the main list. The pointer lives only as
// long as the text.
static const char* nullIfEmpty(const std::string& text) {
    return text.empty() ? nullptr : text.c_str();
}

void AM_View_Interface::selectModule(const char* name) {
    // Cleared first, so an unknown path leaves no module selected, and saveCurrentPreset then
    // saves the whole product.
    selectedModule.clear();
    if (!findConnectionByPath(name))
        return;
    selectedModule = cutPath(name);
    debugLog("module selected: %s as %s", name, selectedModule);
}

bool AM_View_Interface::saveCurrentPreset(std::string_view name, bool withoutQuestion) {
    return savePresetFile(name, nullIfEmpty(selectedModule), withoutQuestion);
}

// Finds the target, asks if something is there, writes, and then brings names and lists up to
// date. False can also mean that the question is still open: the answer calls this method again,
// and saved runs after that call has written the file.
bool AM_View_Interface::savePresetFile(std::string_view newName, const char* listName, bool withoutQuestion,
                                       bool withoutRefresh, std::function<void()> saved) {
    const std::string name = cleanPresetName(newName);
    const std::optional<SaveTarget> target = findSaveTarget(name, listName, saveReport);
    if (!target)
        return false;
    if (!withoutQuestion && askToReplace(*target, name, listName, withoutRefresh, saved))
        return false;
    if (!writePreset(*target, name, listName))
        return false;
    // A product's preset got its name in writePreset already; lists of modules and tunings get
    // theirs here.
    if (target->namesPreset())
        setPresetDisplayName(name, target->extension, listName);
    if (target->isOfProduct() && target->namesPreset())
        nativePresetChanged(name.c_str());
    // NKS files lie outside the folders that the list knows, so there would be nothing new to
    // show.
    if (target->namesPreset() && !target->isNks() && !withoutRefresh) {
        // The pointer can be followed without a test, because findSaveTarget gives no target
        // without a list.
        ModulePresetList& list = *getModulePresetList(listName);
        // Whoever saves a preset wants to find it, also under the name of one that he had put away.
        list.setCurrentFolder(list.findFolder(target->folder.getPath()));
        list.loadItems();
        // Looked up only after loadItems, since items from before it don't include a new file.
        PresetListItem* const item = doesPresetExist(name, target->extension.c_str(), listName);
        if (item && item->isJunk())
            list.setTag(*item, "Junk", false);
        tellOfPresets(AM_Message_PresetListChanged, list);
        tellOfPresets(AM_Message_PresetChanged, list);
    }
    if (saved)
        saved();
    return true;
}

/// Nothing when no preset of that name can be saved, which the report says.
std::optional<AM_View_Interface::SaveTarget>
AM_View_Interface::findSaveTarget(const std::string& name, const char* listName, SaveReport& report) {
    const ModulePresetList* const list = getModulePresetList(listName);
    PresetFolder* const folder = list ? getSaveFolder(name, *list) : nullptr;
    if (!folder) {
        debugLog("Can't save to non-existing preset folder...");
        report.add(name, ENOENT);
        return {};
    }
    // "v2o" is the default and stays for modules whatever the save format is, because the tests
    // for the formats below hold only for the product's presets.
    SaveTarget target{list->getSelector(), saveFormat, "v2o", "", folder, folder->getFolderObject()};
    if (target.selector == AM_Presets_Tuning)
        target.extension = "tun";
    else if (target.isOfProduct() && saveFormat == AM_Save_HostProgram)
        target.extension = defaultExtension;
    else if (target.isNks())
        target.extension = "nksf";
    else if (!target.namesPreset())
        target.extension = "repatch";
    target.fileName = name + "." + target.extension;

    if (target.isNks()) {
        const AM_ProcessDescription description = copyPluginDescription();
        // This changes target.folder alone; listFolder still names the place in the list, which
        // writePreset stores as "PFold".
        if (target.folder.setToSpecialFolder(AM_Folder_NKS, 0, description.makerName, description.fileBaseName) != 0) {
            debugLog("Eeek, AM_FileErr occurred while trying to get the NKS preset folder\n");
            report.add(toDiskPath(target.folder.getPath()) + "NKS/" + target.fileName, ENOENT);
            return {};
        }
    }
    if (!target.folder.isReadable()) {
        debugLog(target.isNks() ? "No permission to save in nks preset directory: %S"
                                : "No permission to save in preset directory: %S",
                 target.folder.getPath());
        // Type 0 is reported as a missing folder, other types as a refused one.
        report.add(target.getPath(), AM_FileObject(target.folder.getPath()).getType() == 0 ? ENOENT : EACCES);
        return {};
    }
    // The name is tested on its own as well, since an empty one would still give a file name,
    // ".v2o".
    if (name.empty() || !isEntryName(target.fileName)) {
        report.add(target.getPath(), EINVAL);
        return {};
    }
    return target;
}

bool AM_View_Interface::replaceFile(const std::string& path, std::string_view content) {
    debugLog("saving to %s", path);
    return saveReport.add(path, platform::replaceFile(path, content));
}

// What is there already

std::optional<std::string> AM_View_Interface::keepCopy(const AM_File& file) {
    const AM_Directory folder(file.getParentPath());
    for (int number = 0;; ++number) {
        const std::string name = AM_STD::formatText("%s.bak%d", file.getName().toUtf8(), number);
        if (folder.exists(name))
            continue;
        AM_String path = folder.getPath();
        path.append(name);
        const bool isCopied = saveReport.add(toDiskPath(path), file.copyTo(path, true));
        return isCopied ? std::optional(toDiskPath(path)) : std::nullopt;
    }
}

std::string AM_View_Interface::getSavePath(std::string_view name, const char* listName) {
    // A report that nobody reads: asking for the path is no attempt to save, so its errors don't
    // belong in saveReport.
    SaveReport unheard;
    const std::optional<SaveTarget> target = findSaveTarget(cleanPresetName(name), listName, unheard);
    return target ? target->getPath() : "";
}

bool AM_View_Interface::backUpPreset(std::string_view name, const char* listName) {
    const std::optional<SaveTarget> target = findSaveTarget(cleanPresetName(name), listName, saveReport);
    AM_File file;
    // No file under that name means that there is nothing to lose, which counts as success. False
    // is left for a missing target or a copy that failed.
    return target && (target->folder.getFile(target->fileName, file, false) != 0 || keepCopy(file));
}

/// False when there is no such preset, nor one in another format. The list may show another folder, and doesn't know
/// what others have saved meanwhile.
bool AM_View_Interface::askToReplace(const SaveTarget& target, const std::string& name, const char* listName,
                                     bool withoutRefresh, const std::function<void()>& saved) {
    AM_File existing;
    if (target.folder.getFile(target.fileName, existing, false) != 0) {
        // The exact file isn't there, so one of the same name in another format is looked for, in
        // the folder as it is on disk now.
        const auto items = PresetListItem::readFolder(*target.listFolder, target.selector);
        const PresetListItem* const item = findPreset(items.get(), name, target.extension.c_str());
        if (!item || !item->getFileObject())
            return false;
        existing = AM_File(item->getFileObject()->getPath());
    }
    // Without a view there is nobody to ask, and the caller goes on to write.
    if (!viewMan)
        return false;
    // An answer other than these two replaces the file without keeping a copy.
    enum { LeaveAlone, KeepCopy };
    // The answer may come after this method has returned, so the lambda holds copies. The list
    // name is turned into a string, because the caller's pointer may be gone by then.
    const auto save = [=, this, list = std::string(listName ? listName : ""), path = target.getPath()](int answer) {
        // If the wanted copy can't be made, nothing is saved and the old file stays.
        if (answer == LeaveAlone || (answer == KeepCopy && !keepCopy(existing)))
            return;
        // The answer is about this file: another one needs a question of its own.
        savePresetFile(name, nullIfEmpty(list), getSavePath(name, nullIfEmpty(list)) == path, withoutRefresh, saved);
    };
    viewMan->askOverwritePreset(name, save);
    return true;
}

// Writing

bool AM_View_Interface::writePreset(const SaveTarget& target, const std::string& name, const char* listName) {
    if (!target.isOfProduct() || !target.namesPreset())
        return writeContent(target, name, listName);

    getStateInfo(nullptr, false); // the sound notes whose it was, and under which name, while it still has that one

    // The text holds its own name, and so does the head of a host's program.
    const std::string nameBefore = getPresetDisplayName(nullptr), extensionBefore = getPresetSuffix(nullptr);
    setPresetDisplayName(name, target.extension);
    // Holds "PFold" and "PFile" as they were. A parameter that the engine lacks is left out, so
    // nothing is put back for it.
    std::vector<std::pair<int, AM_ParameterValue>> before;
    for (const char* parameter : {"PFold", "PFile"})
        if (const AM_ParamInfo* const info = findParameter("PCore", parameter))
            before.emplace_back(info->ParamID, getParameterValue(info->ParamID));
    // Uses listFolder even for NKS, since "PFold" is looked up among the folders of the list.
    sendPresetNameToAudioMan(presetLists->getFolderPath(target.listFolder));
    if (writeContent(target, name, listName))
        return true;
    setPresetDisplayName(nameBefore, extensionBefore);
    for (const auto& [parameter, value] : before)
        view_setParameter(parameter, value);
    return false;
}

bool AM_View_Interface::writeContent(const SaveTarget& target, const std::string& name, const char* listName) {
    if (target.isNks())
        return writeNksFile(target.getPath(), name);
    if (target.selector == AM_Presets_Tuning) {
        // A tuning has no content from here: an existing file counts as saved and isn't touched, a
        // new one is created empty.
        debugLog("don't save anything for %s\n", target.extension);
        // An old one keeps its notes.
        return target.folder.exists(target.fileName) ||
               saveReport.add(target.getPath(), target.folder.replaceFile(target.fileName, ""));
    }
    const std::string content = !target.namesPreset() ? exportJukeboxPatch({}).value_or("")
                                : target.isOfProduct() && target.format == AM_Save_HostProgram
                                    ? getFxpProgram()
                                    : getStateInfo(listName, false);
    // Stops before the file is replaced, so an old preset isn't overwritten with nothing.
    if (content.empty()) {
        debugLog("don't save anything for %s\n", target.extension);
        return saveReport.add(target.getPath(), ENOTSUP); // not every kind of host has files of its own
    }
    return saveReport.add(target.getPath(), target.folder.replaceFile(target.fileName, content));
}

bool AM_View_Interface::writeNksFile(const std::string& path, const std::string& name) {
    const std::string state = getStateInfo(nullptr, false);
    const std::string product = copyPluginDescription().pluginName;
    const NKS_PresetInfo info{name, "orvi", "INST", {product}};
    const auto tags = [&](const char* list) { return getPlugDefList(product.c_str(), list); };
    try {
        NKS_DefaultMapping mapping(product, tags("Categories"), tags("Features"), tags("Characters"));
        NKS_Data data;
        debugLog("converting state to NKSF %s", name);
        if (!NKS_PresetConverter::convert(&data, info, &mapping, state.c_str(), static_cast<uint32_t>(state.size())))
            debugLog("NKS_PresetConverter::convert returned false with Preset %s", name);
        setControllerSections(data.controllerAssignment);
        // Set after the conversion so that this text is what gets written: a first line such as
        // "#pgm=Bass", then the state.
        data.pluginState = "#pgm=" + name + "\n" + state;

        // 'N' is in the lowest byte, so in little-endian order the four bytes read "NIKS".
        constexpr uint32_t presetForm = 'N' | 'I' << 8 | 'K' << 16 | 'S' << 24;
        RIFF::File file(presetForm);
        NKS_File::addMissingChunks(&file);
        debugLog("saving nks preset %s", path);
        NKS_File(&file, &data).write(path);
        return true;
    } catch (const std::system_error& error) {
        // std::system_error derives from std::exception, so its handler has to come before the
        // general one. It is the one that can report a precise error code.
        return saveReport.add(path, error.code().value());
    } catch (const RIFF::Exception& exception) {
        debugLog("Error while trying to write nks file!\n");
        debugLog("RIFF::Exception: %s", exception.Message);
    } catch (const std::exception& exception) {
        debugLog("Error while trying to write nks file! %s\n", exception.what());
    }
    // The other two kinds of exception end up here with a general error, as they carry no code.
    return saveReport.add(path, EIO);
}

// The values for devices that read patch documents

std::optional<std::string> AM_View_Interface::exportJukeboxPatch(std::span<const AM_JukeboxProperty> properties) {
    std::string text = "<?xml version=\"1.0\"?>\n"
                       "<JukeboxPatch version=\"1.0\" >\n"
                       "\t<DeviceNameInEnglish>\n"
                       "\t\tQuillane\n"
                       "\t</DeviceNameInEnglish>\n"
                       "\t<Properties deviceProductID=\"com.orvi.Quillane\"  deviceVersion=\"0.0\" >\n"
                       "\t\t<Object name=\"custom_properties\" >\n";
    for (const AM_JukeboxProperty& property : properties) {
        const AM_ParamInfo* const info = findParameter(property.module, property.parameter);
        if (!info) {
            debugLog("can't find %s:%s", property.module, property.parameter);
            return {};
        }
        // Both kinds of value count from the minimum. An integer of 5 in a range from 2 is written
        // as 3, and a continuous 25 in a range from 0 to 100 as 0.250000. An empty range gives 0
        // and avoids the division.
        const float above = getParameterValue(info->ParamID).number() - info->minValue;
        const float range = info->maxValue - info->minValue;
        std::string value;
        if (info->type == AM_Param_Integer)
            value = AM_STD::formatText("%d", above + 0.1f); // rounding may have left it just below
        else if (info->type == AM_Param_Continuous)
            value = AM_STD::formatText("%.6f", range != 0 ? above / range : 0);
        else
            continue;
        text += AM_STD::formatText("\t\t\t<Value property=\"%s\"  type=\"number\" >\n\t\t\t\t%s\n\t\t\t</Value>\n",
                                   property.property, value);
    }
    text += "\t\t</Object>\n\t</Properties>\n</JukeboxPatch>";
    debugLog("%s", text);
    return text;
}
