#pragma once

#include "storage/FilePath.h"
#include "storage/VirtualFile.h"

#include <memory>
#include <string_view>
#include <vector>

class AM_Filesystem;
class SaveReport;

struct AM_FilesystemMount {
    AM_FilePath mountPoint;
    std::shared_ptr<AM_Filesystem> filesystem;
};

/// A tree of files and folders: other filesystems at mount points, and what a subclass answers for itself.
class AM_Filesystem {
public:
    enum Mode { kRead, kWrite };
    using Filter = bool (*)(AM_FilePath path); // true hides the path

    virtual ~AM_Filesystem() = default;

    bool exists(const AM_FilePath& path);
    bool isDirectory(const AM_FilePath& path);
    /// Never null: what can't be opened is a file with an error. kWrite creates the file or empties it.
    std::shared_ptr<AM_VirtualFile> open(const AM_FilePath& path, int mode);
    /// Gives a file its whole new content in one step. When it returns false the old file is there, untouched.
    bool replaceFile(const AM_FilePath& path, std::string_view content, SaveReport* report = nullptr);
    /// What lies directly in a folder, as paths of this filesystem.
    std::vector<AM_FilePath> list(const AM_FilePath& path);

    /// Inside an earlier mount point it becomes a mount of the filesystem there.
    void mount(const AM_FilePath& path, std::shared_ptr<AM_Filesystem> filesystem);
    void addFilter(Filter filter) { filters.push_back(filter); }
    bool isExcluded(const AM_FilePath& path) const;

protected:
    // The filesystem's own content, asked for what no mount point takes.
    virtual bool existsInternal(const AM_FilePath& path) { return false; }
    virtual bool isDirectoryInternal(const AM_FilePath& path) { return false; }
    virtual void openInternal(const AM_FilePath& path, std::shared_ptr<AM_VirtualFile>& file, int mode) {}
    virtual bool replaceInternal(const AM_FilePath& path, std::string_view content, SaveReport* report) {
        return false;
    }
    virtual void listInternal(const AM_FilePath& path, std::vector<AM_FilePath>& entries) {}

private:
    /// The mount that takes a path, without a filesystem when none does, and the rest of the path.
    struct Destination {
        AM_FilesystemMount mount;
        AM_FilePath remainder;
    };
    Destination resolve(const AM_FilePath& path) const;
    void addMountPoints(const AM_FilePath& path, std::vector<AM_FilePath>& entries) const;

    std::vector<AM_FilesystemMount> mounts;
    std::vector<Filter> filters;
};

/// A folder on disk. Nothing outside of it can be reached; without a folder it is empty.
class AM_PlatformFilesystem final : public AM_Filesystem {
public:
    explicit AM_PlatformFilesystem(const char* root) : root(root) {}
    explicit AM_PlatformFilesystem(const AM_String& root) : root(root) {}

protected:
    bool existsInternal(const AM_FilePath& path) override;
    bool isDirectoryInternal(const AM_FilePath& path) override;
    void openInternal(const AM_FilePath& path, std::shared_ptr<AM_VirtualFile>& file, int mode) override;
    bool replaceInternal(const AM_FilePath& path, std::string_view content, SaveReport* report) override;
    void listInternal(const AM_FilePath& path, std::vector<AM_FilePath>& entries) override;

private:
    bool locate(const AM_FilePath& path, AM_FilePath& fullPath) const;
    bool lookUp(const AM_FilePath& path, bool& isFolder) const;
    static AM_Directory getFolder(const AM_FilePath& fullPath);

    AM_FilePath root;
};
