#include "foundation/Log.h"
#include "platform/Folders.h"
#include "storage/FileObject.h"

namespace {

constexpr const char* dataFolderName = "Quillane.data";

/// The data folder that lies beside the library, or is linked from there; empty when there is none. Searched anew each
/// time, so that one made while the host runs is found.
AM_String findDataFolder() {
    AM_STD::debugLog("TRYING TO RETRIEVE");
    for (const std::string& folder : platform::getLibraryFolders()) {
        const AM_Directory libraryFolder(fromDiskPath(folder));
        const std::string path = folder + "/" + dataFolderName;
        const std::string linkName = std::string(dataFolderName) + ".lnk";
        if (libraryFolder.exists(linkName)) {
            std::string target = folder + "/" + linkName;
            AM_STD::debugLog("Link found, HERE WE GO: %s", target);
            if (platform::resolveLink(target)) {
                AM_STD::debugLog("%s", target);
                return fromDiskPath(target + "/");
            }
            AM_STD::debugLog("WRONG Link %s", target);
        }
        if (libraryFolder.exists(dataFolderName)) {
            AM_STD::debugLog("ALTERNATE_DIRECTORY, HERE WE GO: %s", path);
            AM_STD::debugLog("using ALTERNATE_DIRECTORY");
            return fromDiskPath(path + "/");
        }
    }
    AM_STD::debugLog("DOESN'T USE ALT LINK");
    return {};
}

AM_FileErr findSystemFolder(platform::SystemFolder folder, AM_String& path) {
    std::string diskPath;
    const int error = platform::getSystemFolder(folder, diskPath);
    if (!error)
        path = fromDiskPath(diskPath + "/");
    return error;
}

} // namespace

/// `isDataFolder`: the product's own data folder, which has no levels for maker and product.
AM_FileErr AM_Directory::setToApplicationDir(bool& isDataFolder) {
    const AM_String dataFolder = findDataFolder();
    isDataFolder = !dataFolder.isEmpty();
    AM_STD::debugLog("SApplicationDir(%s) AM_UseAlternateDir %d getAltDirString() %S", dataFolderName, isDataFolder,
                     dataFolder);
    if (!isDataFolder)
        return findSystemFolder(platform::SystemFolder::Applications, path);
    path = dataFolder;
    return 0;
}

AM_FileErr AM_Directory::setToSpecialFolder(AM_FolderKind kind, int flag, const char* maker, const char* product) {
    if (kind == AM_Folder_Documents)
        return findSystemFolder(flag == 1 ? platform::SystemFolder::Documents : platform::SystemFolder::SharedDocuments,
                                path);
    if (kind == AM_Folder_Desktop)
        return findSystemFolder(platform::SystemFolder::Desktop, path);

    enum Parent { Application, Maker, Product };
    static constexpr struct {
        AM_FolderKind kind;
        Parent parent;
        const char* name;
        bool isCreated = true;
    } folders[] = {
        {AM_Folder_Data, Product, "Data"},
        {AM_Folder_Presets, Maker, "Presets"}, // with a folder for each product inside
        {AM_Folder_Modules, Product, "Modules"},
        {AM_Folder_NKS, Product, "NKS", false},
        {AM_Folder_MetaAssignment, Product, "MetaAssignment"},
        {AM_Folder_Tunefiles, Maker, "Tunefiles"},
        {AM_Folder_CCMaps, Maker, "CCMaps"},
        {AM_Folder_Support, Maker, "Support"},
        {AM_Folder_Support2, Maker, "Support"},
        {AM_Folder_VST, Application, "VST"},
    };
    for (const auto& folder : folders) {
        if (folder.kind != kind)
            continue;
        bool isDataFolder;
        AM_FileErr error = setToApplicationDir(isDataFolder);
        const auto enter = [&](const char* name, bool create) {
            if (!error)
                error = enterSubDirectory(name, create);
        };
        if (isDataFolder && folder.parent == Product)
            AM_STD::debugLog("going back from ProductApp Support");
        if (!isDataFolder && folder.parent != Application)
            enter(maker, true);
        if (!isDataFolder && folder.parent == Product)
            enter(product, true);
        enter(folder.name, folder.isCreated);
        if (kind == AM_Folder_Presets)
            enter(product, true);
        return error;
    }
    return 0;
}
