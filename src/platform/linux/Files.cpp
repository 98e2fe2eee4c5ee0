/*
 * Implements files and folders with Linux system calls; functions that report an error return
 * errno's value, or 0 for success. New content never grows inside an existing file when it goes
 * through replaceFile, which writes a file beside the target, flushes it and renames it, or
 * through copyFile, which demands an unused name. Both rely on NewFile to remove the unfinished
 * file on every early return until keep is called. Symbolic links whose names end in .lnk are
 * treated as shortcuts: getFileKind doesn't follow them, resolveLink does.
 */
#include "platform/Files.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <ctime>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <strings.h>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

// The system call stands in the argument, so errno is read right after it, before anything else
// can change it.
int errorOf(int result) {
    return result < 0 ? errno : 0;
}

/// 0 for what holds bytes, else why it can't be read or written.
int checkIsFile(const struct stat& status) {
    return S_ISREG(status.st_mode) ? 0 : S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
}

// Case doesn't matter, but something must precede the ending: "Lead.LNK" counts, ".lnk" alone
// doesn't.
bool isShortcutName(const std::string& path) {
    constexpr size_t length = 4;
    return path.size() > length && strcasecmp(path.c_str() + path.size() - length, ".lnk") == 0;
}

// "/a/b" gives "/a", "/a" gives "/" and a bare name gives ".", so the result can always be opened
// as a folder's path.
std::string getParent(const std::string& path) {
    const size_t separator = path.rfind('/');
    return separator == std::string::npos ? "." : separator == 0 ? "/" : path.substr(0, separator);
}

std::string getName(const std::string& path) {
    // Without a separator rfind returns npos, and npos + 1 wraps to 0: the whole path is the name.
    return path.substr(path.rfind('/') + 1);
}

/// Where the path leads once all links are followed; empty when it leads nowhere.
std::string followLinks(const std::string& path) {
    std::error_code error;
    // With an error code canonical doesn't throw; it returns an empty path on failure.
    return std::filesystem::canonical(path, error).string();
}

/// An open file or folder.
struct Handle {
    const int number; // below 0 when it couldn't be opened

    explicit Handle(int number) : number(number) {}
    ~Handle() {
        if (number >= 0)
            ::close(number);
    }
    Handle(const Handle&) = delete;
    Handle& operator=(const Handle&) = delete;
};

// A write may take fewer bytes than asked or be interrupted by a signal, so the loop goes on from
// `done`, which is also right when an error ends it.
int writeAll(int handle, const void* source, size_t count, size_t& done) {
    done = 0;
    while (done < count) {
        const ssize_t result = ::write(handle, static_cast<const char*>(source) + done, count - done);
        if (result < 0 && errno != EINTR)
            return errno;
        if (result > 0)
            done += static_cast<size_t>(result);
    }
    return 0;
}

/// A file created on the way to something: removed unless it is kept.
struct NewFile {
    // Must not be copied, as each copy would close the handle and remove the file. createBeside
    // builds its result in place for that reason.
    std::string path;
    int handle;

    ~NewFile() {
        if (handle < 0)
            return;
        ::close(handle);
        ::unlink(path.c_str());
    }

    // A failed close can mean lost content, so the file goes then too. Afterwards the handle is
    // -1, which leaves the destructor nothing to do.
    int keep() {
        const int error = errorOf(::close(handle));
        handle = -1;
        if (error)
            ::unlink(path.c_str());
        return error;
    }
};

constexpr const char* newFilePrefix = ".quillane-";

// Being in the same folder lets replaceFile rename the file onto its target. Process id and
// counter make names such as .quillane-4242-0; when one is taken, O_EXCL fails with EEXIST and the
// next number is tried. Any other error comes back as a negative handle.
NewFile createBeside(const std::string& path) {
    static std::atomic<unsigned> count = 0;
    const std::string start = getParent(path) + "/" + newFilePrefix + std::to_string(::getpid()) + "-";
    for (;;) {
        std::string name = start + std::to_string(count++);
        const int handle = ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (handle >= 0 || errno != EEXIST)
            return {std::move(name), handle};
    }
}

/// Removes new files that a killed program has left in the folder. Only their age tells: those of today may be in use,
/// also by other machines.
void removeLeftovers(const std::string& folder) {
    constexpr time_t day = 24 * 60 * 60;
    std::vector<FolderEntry> entries;
    readFolder(folder, entries);
    for (const FolderEntry& entry : entries) {
        const std::string path = folder + "/" + entry.name;
        struct stat status;
        // lstat looks at the entry itself, so a link with such a name stays.
        if (entry.name.starts_with(newFilePrefix) && ::lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
            status.st_mtime < ::time(nullptr) - day)
            ::unlink(path.c_str());
    }
}

} // namespace

int File::open(const std::string& path, FileAccess access) {
    // Whatever was open is closed first, even if the new path then fails.
    close();
    const int flags = access == FileAccess::Read ? O_RDONLY : access == FileAccess::Write ? O_WRONLY : O_RDWR;
    // Not blocking: a pipe that somebody named like a preset must not hold the host.
    const int opened = ::open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK);
    if (opened < 0)
        return errno;
    struct stat status;
    // Asks the open handle and not the path, so the file that is checked is the one that is used.
    if (const int error = ::fstat(opened, &status) != 0 ? errno : checkIsFile(status)) {
        ::close(opened);
        return error;
    }
    handle = opened;
    return 0;
}

int File::close() {
    if (handle < 0)
        return EBADF;
    const int result = ::close(handle);
    // Forgotten even when closing failed: Linux has released the number by then, and another file
    // may get it.
    handle = -1;
    return errorOf(result);
}

int File::read(void* target, size_t count, size_t& done) {
    done = 0;
    while (done < count) {
        const ssize_t result = ::read(handle, static_cast<char*>(target) + done, count - done);
        // The end of the file isn't an error; the caller sees it by `done` being less than
        // `count`.
        if (result == 0)
            break;
        if (result < 0 && errno != EINTR)
            return errno;
        if (result > 0)
            done += static_cast<size_t>(result);
    }
    return 0;
}

int File::write(const void* source, size_t count, size_t& done) {
    return writeAll(handle, source, count, done);
}

int File::seek(int64_t offset, SeekOrigin origin) {
    const int whence = origin == SeekOrigin::Start ? SEEK_SET : origin == SeekOrigin::End ? SEEK_END : SEEK_CUR;
    return ::lseek(handle, offset, whence) < 0 ? errno : 0;
}

int File::tell(int64_t& position) const {
    position = ::lseek(handle, 0, SEEK_CUR);
    return position < 0 ? errno : 0;
}

int File::getSize(int64_t& size) const {
    struct stat status;
    if (::fstat(handle, &status) != 0)
        return errno;
    size = status.st_size;
    return 0;
}

FileKind getFileKind(const std::string& path) {
    struct stat status;
    // A shortcut is looked at itself, so it is a File even when it leads to a folder or nowhere.
    // Other links are followed, and one that leads nowhere is Missing.
    const int result = isShortcutName(path) ? ::lstat(path.c_str(), &status) : ::stat(path.c_str(), &status);
    if (result != 0)
        return FileKind::Missing;
    return S_ISDIR(status.st_mode) ? FileKind::Folder : FileKind::File;
}

// Changes the path only on success. An ordinary file named .lnk isn't a link, so it gives false.
bool resolveLink(std::string& path) {
    struct stat status;
    if (!isShortcutName(path) || ::lstat(path.c_str(), &status) != 0 || !S_ISLNK(status.st_mode))
        return false;
    const std::string target = followLinks(path);
    if (target.empty())
        return false;
    path = target;
    return true;
}

int getModificationDate(const std::string& path, FileDate& date) {
    const Handle handle(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    if (handle.number < 0 || ::fstat(handle.number, &status) != 0)
        return errno;
    tm time;
    if (!::gmtime_r(&status.st_mtime, &time))
        return EOVERFLOW;
    // The date is in UTC. tm counts years from 1900 and months from 0, so 124 and 0 mean January
    // 2024.
    date = {time.tm_year + 1900, time.tm_mon + 1, time.tm_mday};
    return 0;
}

int readFolder(const std::string& path, std::vector<FolderEntry>& entries) {
    entries.clear();
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(::opendir(path.c_str()), ::closedir);
    if (!folder)
        return errno;
    for (;;) {
        // readdir returns null both at the end and on failure; only errno, cleared before each
        // call, tells them apart.
        errno = 0;
        const dirent* entry = ::readdir(folder.get());
        if (!entry)
            break;
        const std::string name = entry->d_name;
        if (name == "." || name == "..")
            continue;
        // The folder usually knows what its entries are, and asking each one takes most of the time.
        FileKind kind = entry->d_type == DT_DIR ? FileKind::Folder : FileKind::File;
        // Links have to be followed, and some file systems don't tell the type. What leads nowhere
        // is left out of the list.
        if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN)
            kind = getFileKind(path + "/" + name);
        if (kind != FileKind::Missing)
            entries.push_back({name, kind});
    }
    // Kept before sorting can change errno. After a failure the entries read so far are still
    // sorted and handed over.
    const int error = errno;
    // Presets and themes are known by their place in the list, whatever the host's language.
    static const locale_t locale = ::newlocale(LC_ALL_MASK, "C", nullptr);
    std::sort(entries.begin(), entries.end(), [](const FolderEntry& a, const FolderEntry& b) {
        const int order = strcasecmp_l(a.name.c_str(), b.name.c_str(), locale);
        // Names that differ only in case need a fixed order too: "Pad" comes before "pad".
        return order != 0 ? order < 0 : a.name < b.name;
    });
    return error;
}

int createFile(const std::string& path, bool overwrite) {
    if (overwrite)
        return replaceFile(path, {});
    // O_EXCL makes an existing path fail with EEXIST instead of opening it.
    const int handle = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return handle < 0 ? errno : errorOf(::close(handle));
}

int createFolder(const std::string& path) {
    return errorOf(::mkdir(path.c_str(), 0777));
}

bool canWriteFolder(const std::string& path) {
    // Adding an entry takes the right to enter the folder as well as the right to write to it.
    return ::access(path.c_str(), W_OK | X_OK) == 0;
}

// A link is removed itself, not what it leads to.
int removeFile(const std::string& path) {
    return errorOf(::unlink(path.c_str()));
}

// Fails for a folder that still has entries.
int removeFolder(const std::string& path) {
    return errorOf(::rmdir(path.c_str()));
}

int copyFile(const std::string& source, const std::string& target, bool onDiskBeforeReturn) {
    const Handle from(::open(source.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    if (from.number < 0 || ::fstat(from.number, &status) != 0)
        return errno;
    if (const int error = checkIsFile(status))
        return error;

    // O_EXCL refuses an existing target. The handle is negative then, so the NewFile leaves that
    // file alone.
    NewFile copy{target, ::open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, status.st_mode & 0777)};
    if (copy.handle < 0)
        return errno;
    for (;;) {
        // Moves at most 1 GiB at a time and advances the position of both files, so calls are
        // repeated until 0 marks the end.
        const ssize_t result = ::sendfile(copy.handle, from.number, nullptr, size_t(1) << 30);
        if (result == 0)
            break;
        if (result < 0 && errno != EINTR)
            return errno;
    }
    // The times come after the content, since writing would change them again. Failing to set them
    // doesn't fail the copy.
    const timespec times[2] = {status.st_atim, status.st_mtim};
    ::futimens(copy.handle, times);
    if (onDiskBeforeReturn && ::fsync(copy.handle) != 0)
        return errno;
    return copy.keep();
}

int moveFile(const std::string& source, const std::string& target) {
    if (::renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
        return 0;
    // Another disk, or one that can't rename without replacing.
    if (errno != EXDEV && errno != EINVAL)
        return errno;
    // copyFile refuses an existing target as well, so this way replaces nothing either. The copy
    // is flushed before the source goes, or a power cut could cost both.
    if (const int error = copyFile(source, target, true))
        return error;
    // When the source can't be removed the copy is withdrawn, so that a failed move doesn't leave
    // two files.
    if (const int error = removeFile(source)) {
        removeFile(target);
        return error;
    }
    return 0;
}

int readFile(const std::string& path, std::string& content) {
    File file;
    int64_t size = 0;
    size_t done = 0;
    int error = file.open(path, FileAccess::Read);
    if (!error)
        error = file.getSize(size);
    content.resize(error ? 0 : static_cast<size_t>(size));
    if (!error)
        error = file.read(content.data(), content.size(), done);
    // Cuts off what wasn't read, because the file shrank after its size was taken or reading
    // failed.
    content.resize(done);
    return error;
}

int replaceFile(const std::string& path, std::string_view content) {
    std::string target = followLinks(path);
    // A link is written through when its target has the same name or lies in the same folder: a/x
    // leading to b/x or to a/y. If a/x leads to b/y, the link itself is replaced. For a missing
    // file followLinks gives an empty path, which differs in both respects, so the path is used as
    // given.
    if (getName(target) != getName(path) && getParent(target) != followLinks(getParent(path)))
        target = path;
    struct stat status;
    // A link that is still the target is about to be replaced itself, so it doesn't count as
    // existing and its mode isn't taken over.
    const bool exists = ::lstat(target.c_str(), &status) == 0 && !S_ISLNK(status.st_mode);
    if (const int error = exists ? checkIsFile(status) : 0)
        return error;
    // Renaming would pass over a write protection.
    if (exists && ::access(target.c_str(), W_OK) != 0)
        return errno;

    NewFile file = createBeside(target);
    if (file.handle < 0)
        return errno;
    size_t written;
    if (const int error = writeAll(file.handle, content.data(), content.size(), written))
        return error;
    // The group comes first, as the mode says what it may do. Only members can give files to a group.
    if (exists && ::fchown(file.handle, -1, status.st_gid) != 0 && errno != EPERM)
        return errno;
    if (exists && ::fchmod(file.handle, status.st_mode & 0777) != 0)
        return errno;
    // The content must be on disk before the name leads to it, or a crash could leave the name
    // with incomplete content.
    if (::fsync(file.handle) != 0 || ::rename(file.path.c_str(), target.c_str()) != 0)
        return errno;
    // The temporary name is gone after the rename; this closes the handle and stops the destructor
    // from unlinking that name. fsync has already reported write errors, so the result isn't
    // needed.
    file.keep();

    // The new name is safe once the folder is on disk; the content is either way.
    const Handle folder(::open(getParent(target).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (folder.number >= 0)
        ::fsync(folder.number);
    removeLeftovers(getParent(target));
    return 0;
}

FolderLock::FolderLock(const std::string& path) : handle(::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    using namespace std::chrono_literals;
    // Asks every millisecond for about a second. An error other than a held lock or a signal ends
    // the wait at once. The constructor returns in each case without telling whether it got the
    // lock, which binds only those who use flock too.
    const auto end = std::chrono::steady_clock::now() + 1s;
    while (handle >= 0 && ::flock(handle, LOCK_EX | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EINTR) &&
           std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(1ms);
}

FolderLock::~FolderLock() {
    if (handle < 0)
        return;
    ::flock(handle, LOCK_UN); // closing leaves it locked while a forked process has the folder open too
    ::close(handle);
    // Who waits gets a turn before this process locks again.
    std::this_thread::sleep_for(std::chrono::milliseconds(3));
}

} // namespace platform
