#pragma once

#include "foundation/WideString.h"

#include <memory>

class AM_Filesystem;

/// Names the folders on disk that an instance's filesystem is made of. Paths end with a separator; an empty one stands
/// for a folder that couldn't be found.
class AM_FilesystemFactory {
public:
    /// Without `createFolders` nothing is written: those that are missing stay so.
    explicit AM_FilesystemFactory(bool createFolders = true) : createFolders(createFolders) {}
    virtual ~AM_FilesystemFactory() = default;
    virtual AM_String getPresetFolderPath(const char* fileBaseName, const char* pluginName);
    virtual AM_String getSupportFolder(const char* fileBaseName);
    virtual AM_String getDataFolder(const char* fileBaseName);

    /// The filesystem of a plug-in instance: "/module-patches", "/patches", "/support" and "/data".
    static std::shared_ptr<AM_Filesystem> createFilesystem(AM_FilesystemFactory& factory, const char* fileBaseName,
                                                           const char* pluginName);

private:
    const bool createFolders;
};
