/*
 * Checks the directory tree that AM_FilesystemFactory::createFilesystem exposes. A small factory
 * overrides the folder lookups so that presets and support files land in a scratch folder below
 * the working directory. The test case builds the filesystem from that factory, lets the factory
 * go and then asks for the mounted paths.
 */
#include "storage/FilesystemFactory.h"
#include "storage/Filesystem.h"

#include <boost/test/unit_test.hpp>

#include <filesystem>

namespace {

class AM_TestFilesystemFactory : public AM_FilesystemFactory {
public:
    AM_TestFilesystemFactory(const AM_String& supportFolder, const AM_String& presetFolder)
        : supportFolder(supportFolder), presetFolder(presetFolder) {}

    AM_String getPresetFolderPath(const char*, const char*) override { return presetFolder; }
    AM_String getSupportFolder(const char*) override { return supportFolder; }

private:
    AM_String supportFolder;
    AM_String presetFolder;
};

std::shared_ptr<AM_TestFilesystemFactory> createTestFactory() {
    const std::filesystem::path folder = "./tmp/test_filesystem_factory_Quillane.data";
    std::filesystem::remove_all(folder);
    for (const char* name : {"support", "patches"})
        std::filesystem::create_directories(folder / name);
    return std::make_shared<AM_TestFilesystemFactory>(std::filesystem::absolute(folder / "support").string(),
                                                      std::filesystem::absolute(folder / "patches").string());
}

} // namespace

BOOST_AUTO_TEST_CASE(AM_FilesystemFactory_Structure) {
    auto factory = createTestFactory();
    const auto fs = AM_FilesystemFactory::createFilesystem(*factory, "Test", "Test");
    // Dropped before the checks, so the filesystem has to answer without the factory that built
    // it.
    factory.reset();
    BOOST_CHECK(fs->exists("/patches"));
    // createTestFactory makes no such folder, so it has to come from createFilesystem.
    BOOST_CHECK(fs->exists("/patches/MIDI Programs"));
    BOOST_CHECK(fs->exists("/support"));
}
