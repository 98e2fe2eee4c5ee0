/*
 * Turns a folder kind into a path. Documents and desktop come straight from the platform; the
 * other kinds have a row in `folders` and begin either in the data folder near the library or in
 * the system's applications folder, from where `setToSpecialFolder` enters one level after
 * another. If the user can't write to the data folder, `hasOwnFolders` copies the parts meant for
 * writing to his applications folder, and these are used from then on. The list saved there
 * remembers that decision for later runs.
 */
#include "foundation/Log.h"
#include "platform/Folders.h"
#include "storage/FileObject.h"
#include "storage/ShippedCopies.h"

#include <mutex>

namespace {

constexpr const char* dataFolderName = "Quillane.data";
constexpr const char* dataFolderProduct = "Quillane";
constexpr const char* copiesListName = "Quillane.data.txt";

/// The data folder that lies beside the library, or is linked from there; empty when there is none. Searched anew each
/// time, so that one made while the host runs is found.
AM_String findDataFolder() {
    AM_STD::debugLog("TRYING TO RETRIEVE");
    // The first library folder with a usable entry wins. A link goes before a data folder next to
    // it, and one that can't be resolved falls through to that folder.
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

// On an error `path` keeps what it held.
AM_FileErr findSystemFolder(platform::SystemFolder folder, bool create, AM_String& path) {
    std::string diskPath;
    const int error = platform::getSystemFolder(folder, create, diskPath);
    if (!error)
        path = fromDiskPath(diskPath + "/");
    return error;
}

enum Parent { Application, Maker, Product };
// The parent matters only below the applications folder: "Modules" lies in maker/product/Modules
// there, "CCMaps" in maker/CCMaps and "VST" at the top. In the data folder all of them lie side by
// side. Rows that users don't write to are never copied and stay in the data folder; one with
// `isCreated` false isn't made even when the caller asks for creation.
constexpr struct {
    AM_FolderKind kind;
    Parent parent;
    const char* name;
    bool isWrittenByUsers = true;
    bool isCreated = true;
} folders[] = {
    {AM_Folder_Data, Product, "Data", false},
    {AM_Folder_Presets, Maker, "Presets"}, // with a folder for each product inside
    {AM_Folder_Modules, Product, "Modules"},
    {AM_Folder_NKS, Product, "NKS", true, false},
    {AM_Folder_MetaAssignment, Product, "MetaAssignment"},
    {AM_Folder_Tunefiles, Maker, "Tunefiles"},
    {AM_Folder_CCMaps, Maker, "CCMaps"},
    {AM_Folder_Support, Maker, "Support"},
    {AM_Folder_Support2, Maker, "Support"},
    {AM_Folder_VST, Application, "VST", false},
};

// When the product is installed for all users, its data folder belongs to somebody else. What users write then lies in
// folders of their own, which begin as copies.

bool canWrite(const AM_Directory& parent) {
    // These two stand for the whole data folder: if either can't be written, the answer is no.
    for (const char* name : {"Presets", "Support"}) {
        AM_Directory folder = parent; // where a missing one would be made
        folder.enterSubDirectory(name, false);
        if (!platform::canWriteFolder(toDiskPath(folder.getPath())))
            return false;
    }
    return true;
}

bool copyDataFolder(const AM_Directory& dataFolder, const std::filesystem::path& own, ShippedCopies& copies) {
    bool isComplete = true;
    for (const auto& folder : folders) {
        AM_Directory source = dataFolder;
        if (!folder.isWrittenByUsers || source.enterSubDirectory(folder.name, false) != 0)
            continue;
        const std::filesystem::path parent = folder.parent == Product ? own / dataFolderProduct : own;
        // `update` stands before `isComplete`, so that a failure in one folder doesn't keep the
        // next ones from being copied.
        isComplete = copies.update(toDiskPath(source.getPath()), parent / folder.name, folder.name) && isComplete;
    }
    return isComplete;
}

/// Whether the user's own folders stand in for those of the data folder. That begins once he can't write there and all
/// files have been copied, and it lasts, so that nothing of his vanishes. Without `create` nothing is written.
bool hasOwnFolders(const AM_Directory& dataFolder, const char* maker, bool create) {
    static std::mutex lock;
    static std::string lastCopied; // once in a process is enough
    // Guards `lastCopied` and is held while copying, so a second thread waits and then finds the
    // work done.
    const std::lock_guard guard(lock);

    std::string applications;
    platform::getSystemFolder(platform::SystemFolder::Applications, false, applications);
    const std::filesystem::path own = applications + "/" + maker;
    const std::string listPath = own / copiesListName;
    const std::string source = toDiskPath(dataFolder.getPath());
    // The data folder's own path is an entry in the list, added after the copying, and marks that
    // the switch has been made.
    const bool isKnown = ShippedCopies(listPath).contains(source);
    const std::string copied = source + "\n" + listPath;
    // Without `create` the list alone decides. A known data folder is copied again once in a
    // process, to bring in newer files; an unknown one only if the user can't write there.
    if (!create || (isKnown ? copied == lastCopied : canWrite(dataFolder)))
        return isKnown;

    std::error_code error;
    std::filesystem::create_directories(own, error);
    const platform::FolderLock ownLock(own);
    // Reads the list anew, as the reading for `isKnown` took place before `ownLock`. With false
    // for the same user, the copies are listed by their checksums even where the source's list
    // calls a file its user's own.
    ShippedCopies copies(listPath, source + ShippedCopies::listName, false);
    // An incomplete first copy isn't used, but an incomplete update is, since the earlier copies
    // are still in place.
    if (!canWrite(AM_Directory(fromDiskPath(own))) || (!copyDataFolder(dataFolder, own, copies) && !isKnown))
        return isKnown;
    copies.add(source);
    // If the list can't be saved, `lastCopied` stays as it was, too, so the next call with
    // `create` tries again.
    if (copies.saveList() != 0)
        return isKnown;
    lastCopied = copied;
    return true;
}

} // namespace

// Empty when there is a data folder, else the path in the last library folder where one would be
// found.
std::string getMissingDataFolder() {
    return findDataFolder().isEmpty() ? platform::getLibraryFolders().back() + "/" + dataFolderName : "";
}

AM_FileErr AM_Directory::setToSpecialFolder(AM_FolderKind kind, int flag, const char* maker, const char* product,
                                            bool create) {
    if (kind == AM_Folder_Documents)
        return findSystemFolder(flag == 1 ? platform::SystemFolder::Documents : platform::SystemFolder::SharedDocuments,
                                create, path);
    if (kind == AM_Folder_Desktop)
        return findSystemFolder(platform::SystemFolder::Desktop, create, path);

    for (const auto& folder : folders) {
        if (folder.kind != kind)
            continue;
        const AM_String dataFolder = findDataFolder();
        // The order of the conditions matters, as `hasOwnFolders` may copy files: it is asked only
        // when there is a data folder and the kind is one that users write to.
        const bool isDataFolder = !dataFolder.isEmpty() &&
                                  !(folder.isWrittenByUsers && hasOwnFolders(AM_Directory(dataFolder), maker, create));
        AM_STD::debugLog("SApplicationDir(%s) AM_UseAlternateDir %d getAltDirString() %S", dataFolderName, isDataFolder,
                         dataFolder);
        AM_FileErr error = 0;
        if (isDataFolder)
            path = dataFolder;
        else
            error = findSystemFolder(platform::SystemFolder::Applications, create, path);
        const auto enter = [&](const char* name, bool isCreated) {
            if (!error)
                error = enterSubDirectory(name, isCreated && create);
            // Without `create` a missing folder is no error: its name is appended, so the caller
            // learns where it would be. The separator behind it lets the next level follow, as in
            // "Presets\" and then the product. Other errors stay set, keep later steps from
            // entering anything and reach the caller.
            if (error == AM_FileErr_Missing && isCreated && !create) {
                path.appendCString(name);
                path.appendChar(u'\\');
                error = 0;
            }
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
    // A kind without a row leaves `path` as it was and returns 0.
    return 0;
}
