/*
 * Stands for files and folders on disk by their paths and hands the work on them to the platform
 * functions. Paths are held with '\' and go through `toDiskPath` on their way to the system. A
 * folder checks a name and joins it to its own path in `getEntryPath`, then answers for the entry,
 * creates it or points an AM_File at it, which must still be opened. Type and date are remembered
 * in the object. Errors come back as numbers; failures in `createFile` and `open` are also shown
 * to the user.
 */
#include "storage/FileObject.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/ErrorBox.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <exception>
#include <system_error>

namespace {

constexpr char16_t separator = u'\\';

/// The user hears of the first failure of each kind; after that, only the callers do.
void reportOnce(std::atomic<bool>& reported, const char* title, const std::string& problem, AM_FileErr error,
                const char* permissions) {
    // Both codes get the caller's words instead of the system's: "file couldn't be opened C:/a -
    // this is a problem with file permissions."
    const bool isForbidden = error == EACCES || error == EPERM;
    const std::string text =
        problem + " - " + (isForbidden ? permissions : std::system_category().message(error)) + ".";
    // The exchange is atomic and comes first, so of several threads that fail at once just one
    // shows the box. Later texts go to the log, as does the first when the box can't be shown.
    if (reported.exchange(true) || !platform::showErrorBox(title, text))
        AM_STD::debugLog("%s: %s", title, text);
}

void reportOpenFailure(const AM_String& path, bool forWriting, AM_FileErr error) {
    // Reading and writing share this flag: after a failed opening for reading, one for writing
    // shows no box.
    static std::atomic<bool> reported = false;
    const char* format = forWriting ? "file couldn't be written to %s" : "file couldn't be opened %s";
    reportOnce(reported, "orvi Error 3", AM_STD::formatText(format, toDiskPath(path)), error,
               "this is a problem with file permissions");
}

AM_String withBackslashes(AM_String path) {
    if (path.isEmpty())
        return {};
    for (int i = 0; i < path.length(); ++i)
        if (path[i] == u'/')
            path[i] = separator;
    return path;
}

// An empty path stays empty; a lone separator would make a folder without a path the root of the
// disk.
AM_String withSeparator(AM_String path) {
    if (!path.isEmpty() && !AM_STD::isSeparator(path[path.length() - 1]))
        path.appendChar(separator);
    return path;
}

} // namespace

void reportCreateFailure(const std::string& diskPath, AM_FileErr error) {
    static std::atomic<bool> reported = false;
    reportOnce(reported, "orvi Error 1", "file couldn't be created to " + diskPath, error,
               "this is most likely a problem with file permissions");
}

std::string toDiskPath(const AM_String& path) {
    std::string result = path.toUtf8();
    std::replace(result.begin(), result.end(), '\\', '/');
    return result;
}

AM_String fromDiskPath(const std::string& path) {
    return withBackslashes(path);
}

bool isEntryName(const AM_String& name) {
    const std::string text = name.toUtf8();
    // The length 5 keeps the null character in the set, where a plain string would end before it.
    // "a/b" and ".." are refused, "a.b" and "..." pass.
    const bool valid = !text.empty() && text != "." && text != ".." &&
                       text.find_first_of(std::string_view("/\\\n\r\0", 5)) == std::string::npos;
    if (!valid)
        AM_STD::debugLog("not the name of a file or folder: '%s'", text);
    return valid;
}

AM_FileObject::AM_FileObject(const AM_String& path, int type) : path(withBackslashes(path)), type(type) {}

const char* AM_FileObject::getTypeName() const {
    return type == 2 ? "Directory" : "File";
}

// The search runs backwards from the last character but one, to miss a folder's closing separator.
// In "C:\a\b\", of length 7, it starts at 5 and stops at 4; start is 5, end is 6 and the name "b".
AM_String AM_FileObject::getName() const {
    AM_String name;
    const int length = path.isEmpty() ? 0 : path.length();
    const int start = path.findLastFrom(separator, length - 2) + 1;
    const int end = length > 1 && path[length - 1] == separator ? length - 1 : length;
    name.appendPart(path, start, end - start);
    return name;
}

// Keeps the separator it finds: "C:\a\b\" gives "C:\a\". "C:\" has none before its last character
// and gives an empty path.
AM_String AM_FileObject::getParentPath() const {
    AM_String parent;
    if (!path.isEmpty())
        parent.appendPart(path, 0, path.findLastFrom(separator, path.length() - 2) + 1);
    return parent;
}

// A file or folder is looked up once and remembered. Missing is 0, the same as not yet asked, so
// the disk is asked again next time.
int AM_FileObject::getType() {
    if (type == 0)
        type = static_cast<int>(platform::getFileKind(toDiskPath(path)));
    return type;
}

int AM_FileObject::getModificationDate() {
    if (modificationDate != 0)
        return modificationDate;
    platform::FileDate date;
    if (const int error = platform::getModificationDate(toDiskPath(path), date)) {
        AM_STD::debugLog("INVALID_HANDLE_VALUE: %d", error);
        access = 0;
        // Not 0, so that a failure is remembered too and the disk isn't asked again.
        modificationDate = 1;
    } else {
        access = 1;
        // Month and day each fit into 8 bits, so these numbers compare as the dates do: 15 March
        // 2024 is 132644864 + 768 + 15 = 132645647.
        modificationDate = date.year * 65536 + date.month * 256 + date.day;
        AM_STD::debugLog("YMD %d %d %d \nmDateModified = [%d]", date.year, date.month, date.day, modificationDate);
    }
    return modificationDate;
}

bool AM_FileObject::isReadable() {
    getModificationDate();
    return access != 0;
}

AM_FileErr AM_FileObject::remove() {
    // A missing entry has type 0 and goes to `removeFolder`, whose error the caller gets.
    return getType() == 1 ? platform::removeFile(toDiskPath(path)) : platform::removeFolder(toDiskPath(path));
}

// The open handle belongs to the old path, so it is closed before the path changes. The other
// file's handle isn't taken over, and assigning a file to itself leaves it open.
AM_File& AM_File::operator=(const AM_File& other) {
    if (this != &other) {
        handle.close();
        AM_FileObject::operator=(other);
    }
    return *this;
}

AM_FileErr AM_File::open(int mode) {
    const auto wanted = mode == 0   ? platform::FileAccess::Read
                        : mode == 1 ? platform::FileAccess::Write
                                    : platform::FileAccess::ReadWrite;
    access = mode == 0 ? 1 : mode == 1 ? 2 : 3;
    const int error = handle.open(toDiskPath(path), wanted);
    if (error)
        reportOpenFailure(path, mode != 0, error);
    return error;
}

AM_FileErr AM_File::close() {
    return handle.close();
}

AM_FileErr AM_File::readBytes(void* target, int64_t count, int64_t& read) {
    size_t done;
    const int error = handle.read(target, static_cast<size_t>(count), done);
    read = static_cast<int64_t>(done);
    return error;
}

AM_FileErr AM_File::writeBytes(const void* source, int64_t count, int64_t& written) {
    size_t done;
    const int error = handle.write(source, static_cast<size_t>(count), done);
    written = static_cast<int64_t>(done);
    return error;
}

// 1 and 2 stand the other way round than the usual values of SEEK_CUR and SEEK_END, so those can't
// be passed here.
AM_FileErr AM_File::seek(int64_t position, int origin) {
    return handle.seek(position, origin == 1   ? platform::SeekOrigin::End
                                 : origin == 2 ? platform::SeekOrigin::Current
                                               : platform::SeekOrigin::Start);
}

AM_FileErr AM_File::tell(int64_t& position) const {
    return handle.tell(position);
}

AM_FileErr AM_File::size(int64_t& size) const {
    return handle.getSize(size);
}

AM_FileErr AM_File::readContent(std::string& content, int64_t maximumSize) {
    content.clear();
    int64_t length = 0;
    AM_FileErr error = open(0);
    if (!error)
        error = size(length);
    if (!error && length > maximumSize)
        error = EFBIG;
    if (!error) {
        // The length comes from the disk and may be more than memory holds; the exception becomes
        // an error number like the other failures.
        try {
            content.resize(static_cast<size_t>(length));
        } catch (const std::exception&) {
            error = ENOMEM;
        }
    }
    if (!error) {
        // The count is passed by value, so `length` can also receive the number of bytes read. The
        // second resize cuts the text down to them, should the file have become shorter since its
        // size was taken.
        error = readBytes(content.data(), length, length);
        content.resize(static_cast<size_t>(length));
    }
    // Reached after a failure as well. The result of closing is dropped, so the first error is the
    // one returned.
    close();
    return error;
}

AM_FileErr AM_File::copyTo(const AM_String& target, bool isSafe) const {
    return platform::copyFile(toDiskPath(path), toDiskPath(target), isSafe);
}

AM_FileErr AM_File::moveTo(const AM_String& target) const {
    return platform::moveFile(toDiskPath(path), toDiskPath(target));
}

AM_Directory::AM_Directory(const AM_String& path) : AM_FileObject(withSeparator(path), 2) {}

// Leaves `entryPath` alone when it returns false. The path of a folder ends with a separator, so
// the name can follow directly.
bool AM_Directory::getEntryPath(const AM_String& name, AM_String& entryPath) const {
    if (path.isEmpty() || !isEntryName(name))
        return false;
    entryPath = path;
    entryPath.append(name);
    return true;
}

bool AM_Directory::exists(const AM_String& name, bool* isFolder) const {
    AM_String entryPath;
    if (isFolder)
        *isFolder = false;
    if (!getEntryPath(name, entryPath))
        return false;
    const platform::FileKind kind = platform::getFileKind(toDiskPath(entryPath));
    if (isFolder)
        *isFolder = kind == platform::FileKind::Folder;
    if (kind != platform::FileKind::Missing)
        return true;
    if (name.findLast(u'.') >= 0)
        return false;
    // "Presets" is tried again as "Presets.lnk", "a.b" isn't. A shortcut found this way leaves
    // `isFolder` false.
    entryPath.appendCString(".lnk");
    return platform::getFileKind(toDiskPath(entryPath)) != platform::FileKind::Missing;
}

AM_FileErr AM_Directory::createSubDirectory(const AM_String& name) const {
    AM_String entryPath;
    return getEntryPath(name, entryPath) ? platform::createFolder(toDiskPath(entryPath)) : EINVAL;
}

// Tries the exact name, then one that differs in case, then creates the folder if asked to. The
// path changes on success only, so after an error this is still the folder it was.
AM_FileErr AM_Directory::enterSubDirectory(const AM_String& name, bool create) {
    AM_String entryPath;
    bool isFolder;
    if (!getEntryPath(name, entryPath))
        return AM_FileErr_Missing;
    if (exists(name, &isFolder)) {
        if (!isFolder)
            return AM_FileErr_FileExists;
        path = withSeparator(entryPath);
        return 0;
    }
    // Data folders that come from a disk that ignores case.
    std::vector<platform::FolderEntry> entries;
    // An error isn't looked at: the list is then empty and the name counts as not found.
    platform::readFolder(toDiskPath(path), entries);
    for (const platform::FolderEntry& entry : entries) {
        if (entry.kind == platform::FileKind::Folder && name.equalsIgnoreCase(entry.name)) {
            // Takes the spelling on disk, as a disk that respects case wouldn't find the folder by
            // `name`.
            path.append(entry.name);
            path.appendChar(separator);
            return 0;
        }
    }
    return create ? createAndEnterSubDirectory(name) : AM_FileErr_Missing;
}

AM_FileErr AM_Directory::createAndEnterSubDirectory(const AM_String& name) {
    // Somebody else may have created it just now.
    const AM_FileErr error = createSubDirectory(name);
    // EEXIST is let through because the folder is then there to be entered; if a file has the
    // name, entering returns AM_FileErr_FileExists. Passing false ends the recursion between the
    // two methods.
    return error && error != EEXIST ? error : enterSubDirectory(name, false);
}

// At the top, as in "C:\", the parent is empty and the folder stays where it is.
void AM_Directory::goUp() {
    const AM_String parent = getParentPath();
    if (!parent.isEmpty())
        path = parent;
}

AM_FileErr AM_Directory::createFile(const AM_String& name, AM_File& file, bool overwrite) const {
    AM_String entryPath;
    if (!getEntryPath(name, entryPath))
        return AM_FileErr_CannotCreate;
    if (const int error = platform::createFile(toDiskPath(entryPath), overwrite)) {
        reportCreateFailure(toDiskPath(entryPath), error);
        return AM_FileErr_CannotCreate;
    }
    file = AM_File(entryPath);
    return 0;
}

// A folder of that name counts as missing, even with `create`. `file` changes on success only.
AM_FileErr AM_Directory::getFile(const AM_String& name, AM_File& file, bool create) const {
    AM_String entryPath;
    bool isFolder;
    if (!getEntryPath(name, entryPath))
        return AM_FileErr_Missing;
    if (!exists(name, &isFolder))
        return create ? createFile(name, file, false) : AM_FileErr_Missing;
    if (isFolder)
        return AM_FileErr_Missing;
    file = AM_File(entryPath);
    return 0;
}

AM_FileErr AM_Directory::replaceFile(const AM_String& name, std::string_view content) const {
    AM_String entryPath;
    if (!getEntryPath(name, entryPath))
        return EINVAL;
    return platform::replaceFile(toDiskPath(entryPath), content);
}

AM_DirectoryIterator::AM_DirectoryIterator(const AM_Directory& folder, FilterFunc filter)
    : path(folder.getPath()), filter(filter) {
    // The folder is read once, here, so later changes on disk don't show. If that fails, the list
    // is empty and `next` returns null at once.
    platform::readFolder(toDiskPath(path), entries);
}

std::unique_ptr<AM_FileObject> AM_DirectoryIterator::next() {
    while (position < entries.size()) {
        // The position moves on before the checks, so an entry that is skipped or refused by the
        // filter doesn't come up again.
        const platform::FolderEntry& entry = entries[position++];
        const AM_String name = entry.name;
        if (!isEntryName(name))
            continue;
        AM_String entryPath = path;
        entryPath.append(name);
        std::unique_ptr<AM_FileObject> result;
        // Goes in as the path of the shortcut and holds its target once `resolveLink` succeeds. A
        // shortcut that can't be resolved comes as a plain AM_File.
        std::string target = toDiskPath(entryPath);
        if (entry.kind == platform::FileKind::Folder)
            result = std::make_unique<AM_Directory>(entryPath);
        else if (name.endsWith(".lnk") && platform::resolveLink(target))
            result = std::make_unique<AM_Directory>(fromDiskPath(target));
        else
            result = std::make_unique<AM_File>(entryPath);
        if (!filter || filter(*result))
            return result;
    }
    return nullptr;
}

std::unique_ptr<AM_FileObject> AM_DirectoryIterator::nextFolder() {
    for (;;) {
        // Passes over plain files before an object is built or the filter called. Shortcuts must
        // go through `next`, since they may lead to folders.
        while (position < entries.size() && entries[position].kind == platform::FileKind::File &&
               !AM_String(entries[position].name).endsWith(".lnk"))
            ++position;
        std::unique_ptr<AM_FileObject> entry = next();
        // `next` can still return a file, such as an unresolved shortcut or one behind a folder
        // that the filter refused; the loop then goes on.
        if (!entry || entry->getType() == 2)
            return entry;
    }
}
