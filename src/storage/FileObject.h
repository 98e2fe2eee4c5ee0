#pragma once

#include "foundation/WideString.h"
#include "platform/Files.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// 0, or what went wrong: one of the codes below or another error number of the system.
using AM_FileErr = int;
enum : AM_FileErr {
    AM_FileErr_Missing = 2,
    AM_FileErr_CannotCreate = 5,
    AM_FileErr_FileExists = 80, // a file stands where a folder was expected
};

/// Tells the user, the first time only, that a file couldn't be written. What he has asked for by himself is for a
/// SaveReport.
void reportCreateFailure(const std::string& diskPath, AM_FileErr error);

/// The same path for the system's own file functions: 8-bit text with '/'.
std::string toDiskPath(const AM_String& path);
AM_String fromDiskPath(const std::string& path);

/// A file or folder on disk, by its path. Paths are written with '\'; those of folders end with one.
class AM_FileObject {
public:
    AM_FileObject() = default;
    explicit AM_FileObject(const AM_String& path) : AM_FileObject(path, 0) {}
    virtual ~AM_FileObject() = default;
    virtual const char* getTypeName() const;

    const AM_String& getPath() const { return path; }
    AM_String getName() const;       // the last component
    AM_String getParentPath() const; // ends with a separator; empty when there is none
    int getType();                   // 0 missing, 1 file, 2 folder
    /// When it was last written: year * 65536 + month * 256 + day, or 1 when that can't be read. Read once.
    int getModificationDate();
    bool isReadable();
    AM_FileErr remove(); // a folder must be empty

protected:
    AM_FileObject(const AM_String& path, int type);

    AM_String path;
    int type = 0;
    int access = 0; // what `open` was asked for, or whether the date could be read
    int modificationDate = 0;
};

class AM_File : public AM_FileObject {
public:
    AM_File() : AM_File(AM_String()) {}
    explicit AM_File(const AM_String& path) : AM_FileObject(path, 1) {}
    AM_File(const AM_File& other) : AM_FileObject(other) {} // the copy is closed
    AM_File& operator=(const AM_File& other);

    /// Mode 0 reads, 1 writes, 2 does both. The file must exist and keeps its content.
    AM_FileErr open(int mode);
    AM_FileErr close();
    AM_FileErr readBytes(void* target, int64_t count, int64_t& read);
    AM_FileErr writeBytes(const void* source, int64_t count, int64_t& written);
    AM_FileErr seek(int64_t position, int origin); // origin 0 is the start, 1 the end, 2 the current position
    AM_FileErr tell(int64_t& position) const;
    AM_FileErr size(int64_t& size) const;

    /// Opens the file, reads it whole and closes it. One that is larger is an error.
    AM_FileErr readContent(std::string& content, int64_t maximumSize = INT64_MAX);
    /// Both fail when the target exists, and leave this object as it is. A copy can wait until it is safe on disk.
    AM_FileErr copyTo(const AM_String& target, bool isSafe = false) const;
    AM_FileErr moveTo(const AM_String& target) const;

private:
    platform::File handle;
};

/// What AM_Directory::setToSpecialFolder finds.
enum AM_FolderKind : int {
    AM_Folder_Data = 1,
    AM_Folder_Presets = 2,
    AM_Folder_Modules = 3,
    AM_Folder_NKS = 4, // the only one that isn't created
    AM_Folder_MetaAssignment = 5,
    AM_Folder_Tunefiles = 6,
    AM_Folder_CCMaps = 7,
    AM_Folder_Documents = 8, // of all users; with the flag 1 the user's own
    AM_Folder_Support = 9,
    AM_Folder_VST = 10,
    AM_Folder_Desktop = 12,
    AM_Folder_Support2 = 13, // the same as AM_Folder_Support
};

/// Where the product's data folder should lie; empty when there is one.
std::string getMissingDataFolder();

/// Whether a folder's entry can have this name: it is no way out of the folder, and fits into a path and into the files
/// that hold a path a line.
bool isEntryName(const AM_String& name);

/// A folder. It refuses names that aren't those of single entries. One without a path holds nothing.
class AM_Directory : public AM_FileObject {
public:
    AM_Directory() : AM_FileObject(AM_String(), 2) {}
    explicit AM_Directory(const AM_String& path);

    /// A missing name without any '.' is also looked for with ".lnk" behind it.
    bool exists(const AM_String& name, bool* isFolder = nullptr) const;
    AM_FileErr createSubDirectory(const AM_String& name) const;
    /// When no folder has the name exactly, one whose name differs in case is entered.
    AM_FileErr enterSubDirectory(const AM_String& name, bool create);
    AM_FileErr createAndEnterSubDirectory(const AM_String& name);
    void goUp();

    // Both point `file` at an entry; it still has to be opened.
    AM_FileErr createFile(const AM_String& name, AM_File& file, bool overwrite) const;
    AM_FileErr getFile(const AM_String& name, AM_File& file, bool create) const;
    /// Gives an entry its whole new content in one step. After a failure the old file is there, untouched, and it is up
    /// to the caller who hears of it.
    AM_FileErr replaceFile(const AM_String& name, std::string_view content) const;
    /// Held from reading a file to replacing it, so that other processes' changes in between aren't lost.
    [[nodiscard]] platform::FolderLock lock() const { return platform::FolderLock(toDiskPath(path)); }

    /// One of the product's or the system's folders, created level by level. After a failure the path holds the levels
    /// that were reached. Without `create` it is the folder's place, whether there is one or not.
    AM_FileErr setToSpecialFolder(AM_FolderKind kind, int flag, const char* maker, const char* product,
                                  bool create = true);

private:
    bool getEntryPath(const AM_String& name, AM_String& entryPath) const;
};

/// Walks through a folder, sorted by name.
class AM_DirectoryIterator {
public:
    using FilterFunc = bool (*)(AM_FileObject& entry);

    explicit AM_DirectoryIterator(const AM_Directory& folder, FilterFunc filter = nullptr);

    /// The next entry that the filter accepts: an AM_File or an AM_Directory; null at the end. A shortcut comes as a
    /// folder on its target.
    std::unique_ptr<AM_FileObject> next();
    /// The next folder. Passing over files costs next to nothing, however many there are.
    std::unique_ptr<AM_FileObject> nextFolder();

private:
    AM_String path;
    FilterFunc filter;
    std::vector<platform::FolderEntry> entries;
    size_t position = 0;
};
