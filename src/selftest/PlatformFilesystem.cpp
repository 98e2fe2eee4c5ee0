/*
 * Checks AM_PlatformFilesystem against real files in a scratch folder below the working directory.
 * Each case rebuilds that folder, so neither depends on what the other left behind. The paths
 * given to the filesystem are relative to the folder it was constructed with.
 */
#include "storage/Filesystem.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>

using path = AM_FilePath;

static std::shared_ptr<AM_PlatformFilesystem> createTestPlatformFilesystem() {
    const std::filesystem::path folder = "./tmp/test_platform_filesystem_Quillane.data";
    // Also removes the file that the write test created in an earlier run. Without this the
    // listing could find more than two entries.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "subfolder");
    std::ofstream(folder / "testfile.txt") << "some test content\nsecond line\n";
    std::ofstream(folder / "subfolder" / "subtestfile.txt") << "some test2 content\nsecond2 line\n";
    return std::make_shared<AM_PlatformFilesystem>(AM_String(std::filesystem::absolute(folder).string()));
}

BOOST_AUTO_TEST_CASE(AM_PlatformFilesystem_Structure) {
    const auto fs = createTestPlatformFilesystem();
    BOOST_CHECK(fs->exists("testfile.txt"));
    BOOST_CHECK(fs->exists("subfolder"));
    BOOST_CHECK(fs->exists("subfolder/subtestfile.txt"));
    BOOST_CHECK(!fs->exists("notexists.txt"));
    BOOST_CHECK(!fs->isDirectory("testfile.txt"));
    BOOST_CHECK(fs->isDirectory("subfolder"));
    BOOST_CHECK(!fs->isDirectory("subfolder/subtestfile.txt"));

    const auto lst = fs->list("/");
    // The listing does not descend, so subtestfile.txt is not counted. The names are searched for
    // below because no order is assumed.
    BOOST_CHECK_EQUAL(lst.size(), 2u);
    std::cout << lst.at(0).c_str() << std::endl;
    for (const char* name : {"testfile.txt", "subfolder"})
        BOOST_CHECK(std::find(lst.begin(), lst.end(), path(name)) != lst.end());
}

BOOST_AUTO_TEST_CASE(AM_PlatformFilesystem_ReadWrite) {
    const auto fs = createTestPlatformFilesystem();
    auto file = fs->open("newtestfile.txt", AM_Filesystem::kWrite);
    // The file is new, so its buffer must read as an empty text. The cast makes Boost compare
    // characters.
    BOOST_CHECK_EQUAL(static_cast<const char*>(file->getContentBuffer()), "");
    // Lets go of the file first, so the check sees what remains on disk after closing.
    file.reset();
    BOOST_CHECK(fs->exists("newtestfile.txt"));
}
