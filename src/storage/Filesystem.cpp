/*
 * Routes each request either to a filesystem mounted over the path or to the subclass's own
 * content. The public methods call `resolve` and pass the remainder on to the mounted filesystem,
 * which does the same with its own mounts and filters; without a mount the `Internal` methods get
 * the whole path. The subclass for a disk folder checks paths in `locate`, puts them behind its
 * root and works through AM_Directory.
 */
#include "storage/Filesystem.h"
#include "foundation/Log.h"
#include "storage/SaveReport.h"

#include <algorithm>

// The mount point with the most segments wins, and among equals the earlier one. With a mount at
// "\data", which has 2 segments, "\data\x\y" leaves "x\y" and "\data" itself an empty path.
// Without a match the remainder is the whole path.
AM_Filesystem::Destination AM_Filesystem::resolve(const AM_FilePath& path) const {
    AM_FilesystemMount found;
    int numSegments = 0;
    for (const AM_FilesystemMount& mount : mounts) {
        const int mountSegments = mount.mountPoint.getNumSegments();
        if (mountSegments > numSegments && path.hasPrefix(mount.mountPoint)) {
            numSegments = mountSegments;
            found = mount;
        }
    }
    return {found, path.getSubSegments(numSegments, path.getNumSegments())};
}

bool AM_Filesystem::isExcluded(const AM_FilePath& path) const {
    bool excluded = false;
    // Filters see paths as this filesystem names them; a mounted one applies its own to the
    // remainder.
    for (const Filter filter : filters)
        excluded |= filter(path);
    return excluded;
}

bool AM_Filesystem::exists(const AM_FilePath& path) {
    if (isExcluded(path))
        return false;
    const auto [mount, remainder] = resolve(path);
    return mount.filesystem ? mount.filesystem->exists(remainder) : existsInternal(path);
}

bool AM_Filesystem::isDirectory(const AM_FilePath& path) {
    if (isExcluded(path))
        return false;
    const auto [mount, remainder] = resolve(path);
    return mount.filesystem ? mount.filesystem->isDirectory(remainder) : isDirectoryInternal(path);
}

std::shared_ptr<AM_VirtualFile> AM_Filesystem::open(const AM_FilePath& path, int mode) {
    // Unlike the other requests, opening an excluded path is a mistake of the caller, who has to
    // ask `isExcluded` first.
    AM_ASSERT_TEXT(!isExcluded(path), "!isExcluded(p)");
    std::shared_ptr<AM_VirtualFile> file;
    const auto [mount, remainder] = resolve(path);
    if (mount.filesystem)
        file = mount.filesystem->open(remainder, mode);
    else
        openInternal(path, file, mode);
    // `openInternal` reports failure by leaving the pointer null.
    if (!file)
        file = std::make_shared<AM_VirtualErrorFile>();
    return file;
}

bool AM_Filesystem::replaceFile(const AM_FilePath& path, std::string_view content, SaveReport* report) {
    if (isExcluded(path))
        return false;
    const auto [mount, remainder] = resolve(path);
    return mount.filesystem ? mount.filesystem->replaceFile(remainder, content, report)
                            : replaceInternal(path, content, report);
}

std::vector<AM_FilePath> AM_Filesystem::list(const AM_FilePath& path) {
    std::vector<AM_FilePath> entries;
    const auto [mount, remainder] = resolve(path);
    if (mount.filesystem) {
        // The mounted filesystem knows nothing of its mount point, so that is put back in front:
        // "x\f" from a mount at "\data" becomes "\data\x\f".
        for (const AM_FilePath& entry : mount.filesystem->list(remainder))
            entries.push_back(mount.mountPoint / entry);
    } else {
        listInternal(path, entries);
        addMountPoints(path, entries);
    }
    // Comes last, so that the filters see complete paths and mount points can be hidden too.
    std::erase_if(entries, [this](const AM_FilePath& entry) { return isExcluded(entry); });
    return entries;
}

/// A mount point further down shows as the folder on the way to it.
void AM_Filesystem::addMountPoints(const AM_FilePath& path, std::vector<AM_FilePath>& entries) const {
    for (const AM_FilesystemMount& mount : mounts) {
        if (!mount.mountPoint.hasPrefix(path))
            continue;
        // An empty path lacks the root segment that the mount point may have. For "\a\b" the count
        // is then 0 + 1 + 1 and the entry "\a"; without the extra one it would be "\". Listing "\"
        // already counts the root and gives "\a" as well.
        const int rootSegments = path.getNumSegments() == 0 && mount.mountPoint.has_parent_path();
        const AM_FilePath entry = mount.mountPoint.getSubSegments(0, path.getNumSegments() + rootSegments + 1);
        // Several mounts below one folder, or a folder that is already listed under the same path,
        // give one entry.
        if (std::find(entries.begin(), entries.end(), entry) == entries.end())
            entries.push_back(entry);
    }
}

// Goes down through the mounts that exist by now, so the outer one has to be mounted before those
// inside it.
void AM_Filesystem::mount(const AM_FilePath& path, std::shared_ptr<AM_Filesystem> filesystem) {
    const auto [outer, remainder] = resolve(path);
    if (outer.filesystem)
        outer.filesystem->mount(remainder, std::move(filesystem));
    else
        mounts.push_back({path, std::move(filesystem)});
}

/// False when the path leads out of the root, or there is no root.
bool AM_PlatformFilesystem::locate(const AM_FilePath& path, AM_FilePath& fullPath) const {
    if (root.getNumSegments() == 0)
        return false;
    // The root segment is let through, as the join below puts it behind `root`: "C:\data" and "\x"
    // give "C:\data\x". A ".." anywhere is refused, and `fullPath` is then left alone.
    for (const AM_FilePath& segment : path)
        if (segment != "/" && !isEntryName(segment.getText()))
            return false;
    fullPath = root / path;
    return true;
}

bool AM_PlatformFilesystem::lookUp(const AM_FilePath& path, bool& isFolder) const {
    AM_FilePath fullPath;
    isFolder = false;
    if (!locate(path, fullPath))
        return false;
    // Asking the parent folder brings in the rules of `AM_Directory::exists`, such as the second
    // try with ".lnk". The root can't be asked for that way without leaving it, so its type is
    // read directly.
    if (path.getNumSegments() > 0 && path != "/")
        return getFolder(fullPath).exists(fullPath.filename().getText(), &isFolder);
    const int type = AM_FileObject(root.getText()).getType();
    isFolder = type == 2;
    return type != 0;
}

AM_Directory AM_PlatformFilesystem::getFolder(const AM_FilePath& fullPath) {
    return AM_Directory(fullPath.parent_path().getText());
}

bool AM_PlatformFilesystem::existsInternal(const AM_FilePath& path) {
    bool isFolder;
    return lookUp(path, isFolder);
}

bool AM_PlatformFilesystem::isDirectoryInternal(const AM_FilePath& path) {
    bool isFolder;
    return lookUp(path, isFolder) && isFolder;
}

void AM_PlatformFilesystem::openInternal(const AM_FilePath& path, std::shared_ptr<AM_VirtualFile>& result, int mode) {
    // Starts as the path asked for, so that the log has something to name when `locate` refuses
    // it.
    AM_FilePath fullPath = path;
    AM_File file;
    const bool located = locate(path, fullPath);
    const AM_String name = fullPath.filename().getText();
    const AM_Directory folder = getFolder(fullPath);
    const bool reads = mode == kRead;
    // Reading needs an existing file; other modes create it or empty it, and then use mode 2,
    // which allows reading back what was written.
    if (located && (reads ? folder.getFile(name, file, false) : folder.createFile(name, file, true)) == 0)
        result = std::make_shared<AM_VirtualFile_AMFile>(file, reads ? 0 : 2);
    else
        AM_STD::debugLog(reads ? "Failed to open file %s" : "Failed to create file %s", fullPath.c_str());
}

bool AM_PlatformFilesystem::replaceInternal(const AM_FilePath& path, std::string_view content, SaveReport* report) {
    AM_FilePath fullPath = path;
    const AM_FileErr error = locate(path, fullPath)
                                 ? getFolder(fullPath).replaceFile(fullPath.filename().getText(), content)
                                 : AM_FileErr_Missing;
    if (error)
        AM_STD::debugLog("Failed to create file %s", fullPath.c_str());
    // The report is optional and gets the path in the system's form; a path that `locate` refused
    // appears as it was asked for.
    if (error && report)
        report->add(toDiskPath(fullPath.getText()), error);
    return !error;
}

void AM_PlatformFilesystem::listInternal(const AM_FilePath& path, std::vector<AM_FilePath>& result) {
    AM_FilePath fullPath;
    std::vector<platform::FolderEntry> entries;
    if (!locate(path, fullPath))
        return;
    // A failure is only logged; the caller gets the entries read so far, if there are any.
    if (const int error = platform::readFolder(toDiskPath(fullPath.getText()), entries))
        AM_STD::debugLog("can't list %s: %d", fullPath.c_str(), error);
    // Used as a number to skip the root segment: listing "\x" gives "x\f", listing "\" gives "f".
    const bool hasRoot = path.getNumSegments() > 0 && *path.begin() == "/";
    const AM_FilePath folder = path.getSubSegments(hasRoot, path.getNumSegments());
    for (const platform::FolderEntry& entry : entries)
        if (const AM_String name = entry.name; isEntryName(name))
            result.push_back(folder / name);
}
