/*
 * Joins an instance's folders on disk into one virtual filesystem. createFilesystem asks the
 * factory it is given for the support, preset and data paths and mounts a filesystem over them
 * under fixed names, so that users of a path such as "/patches" needn't know where it lies on
 * disk. The path methods are virtual and are called through that factory, so a subclass can put
 * the folders elsewhere.
 */
#include "storage/FilesystemFactory.h"
#include "foundation/Log.h"
#include "storage/Filesystem.h"

namespace {

constexpr const char* maker = "orvi";

bool isSvnEntry(AM_FilePath path) {
    return path.filename() == ".svn";
}

/// The presets' folder, with a place for the MIDI programs if it can be written; an empty filesystem when there is
/// none.
std::shared_ptr<AM_Filesystem> createPresetFilesystem(const AM_String& folder, bool createFolders) {
    const auto filesystem = std::make_shared<AM_PlatformFilesystem>(folder);
    // A factory that mustn't write leaves here, before the checks: the folder is mounted unseen,
    // even if it doesn't exist.
    if (!createFolders)
        return filesystem;
    if (!filesystem->exists(""))
        return std::make_shared<AM_Filesystem>();
    if (!filesystem->exists("MIDI Programs"))
        AM_Directory(folder).createSubDirectory("MIDI Programs");
    return filesystem;
}

} // namespace

AM_String AM_FilesystemFactory::getPresetFolderPath(const char*, const char* pluginName) {
    AM_Directory folder;
    return folder.setToSpecialFolder(AM_Folder_Presets, 0, maker, pluginName, createFolders) == 0 ? folder.getPath()
                                                                                                  : AM_String();
}

AM_String AM_FilesystemFactory::getSupportFolder(const char* fileBaseName) {
    AM_Directory folder;
    if (folder.setToSpecialFolder(AM_Folder_Support, 0, maker, fileBaseName, createFolders) != 0)
        AM_STD::debugLog("File Error in file %s line %d", __FILE__, __LINE__);
    // Unlike the other two getters this one returns the folder's path even after an error, which
    // is only logged.
    return folder.getPath();
}

AM_String AM_FilesystemFactory::getDataFolder(const char* fileBaseName) {
    AM_Directory folder;
    return folder.setToSpecialFolder(AM_Folder_Data, 0, maker, fileBaseName, createFolders) == 0 ? folder.getPath()
                                                                                                 : AM_String();
}

std::shared_ptr<AM_Filesystem> AM_FilesystemFactory::createFilesystem(AM_FilesystemFactory& factory,
                                                                      const char* fileBaseName,
                                                                      const char* pluginName) {
    const AM_String supportFolder = factory.getSupportFolder(fileBaseName);
    const auto filesystem = std::make_shared<AM_Filesystem>();
    filesystem->addFilter(isSvnEntry);
    // The support folder is mounted twice, here and as "/support": the same files can be reached
    // by both names.
    filesystem->mount("/module-patches", std::make_shared<AM_PlatformFilesystem>(supportFolder));
    filesystem->mount("/patches", createPresetFilesystem(factory.getPresetFolderPath(fileBaseName, pluginName),
                                                         factory.createFolders));
    filesystem->mount("/support", std::make_shared<AM_PlatformFilesystem>(supportFolder));
    filesystem->mount("/data", std::make_shared<AM_PlatformFilesystem>(factory.getDataFolder(fileBaseName)));
    return filesystem;
}
