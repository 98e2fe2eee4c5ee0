#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// Files and folders on disk. Paths are UTF-8 with '/'; calls that can fail return 0 or the system's error number.
namespace platform {

enum class FileKind { Missing, File, Folder };
enum class FileAccess { Read, Write, ReadWrite };
enum class SeekOrigin { Start, Current, End };

/// An open file. Opening needs a file that exists and leaves its content alone; destroying closes.
class File {
public:
    File() = default;
    ~File() { close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    int open(const std::string& path, FileAccess access);
    int close();
    bool isOpen() const { return handle >= 0; }

    /// Reads until `count` bytes are there or the file ends.
    int read(void* target, size_t count, size_t& done);
    int write(const void* source, size_t count, size_t& done);
    int seek(int64_t offset, SeekOrigin origin);
    int tell(int64_t& position) const;
    int getSize(int64_t& size) const;

private:
    int handle = -1;
};

/// Symbolic links are followed, except one whose name ends with ".lnk": that is a shortcut, a file of its own.
FileKind getFileKind(const std::string& path);

/// Replaces the path of a shortcut by its target; false when the file is none, or the target is gone.
bool resolveLink(std::string& path);

struct FileDate {
    int year, month, day; // UTC
};
/// When a file or folder was last written. Fails also for what may not be read.
int getModificationDate(const std::string& path, FileDate& date);

struct FolderEntry {
    std::string name;
    FileKind kind;
};
/// What a folder holds, without "." and "..", sorted by name: numbers of MIDI programs depend on the order.
int readFolder(const std::string& path, std::vector<FolderEntry>& entries);

/// An empty file. Without `overwrite` it fails when something stands there already, else it follows links as
/// `replaceFile` does.
int createFile(const std::string& path, bool overwrite);
int createFolder(const std::string& path); // one level
bool canWriteFolder(const std::string& path);
int removeFile(const std::string& path);
int removeFolder(const std::string& path); // an empty one

/// Both fail when the target exists. Moving works across disks.
int copyFile(const std::string& source, const std::string& target, bool onDiskBeforeReturn = false);
int moveFile(const std::string& source, const std::string& target);

/// Fails for all that isn't a file.
int readFile(const std::string& path, std::string& content);

/// Gives a file new content in one step: whatever happens meanwhile, the old content or the new one is there whole.
/// The file need not exist. After a failure it is as it was. A link is followed only to a file beside it, or to one of
/// the same name: other links may come from strangers, and the new file takes their place.
int replaceFile(const std::string& path, std::string_view content);

/// Held while a file of the folder is read and replaced, so that no other process does the same in between. Waits for
/// at most a second, then does without; so it does where a disk has no locks.
class FolderLock {
public:
    explicit FolderLock(const std::string& path);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    int handle;
};

} // namespace platform
