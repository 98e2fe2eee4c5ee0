/*
 * Tests AM_Filesystem as a tree of mounted filesystems, with a small one in memory at its leaves.
 * Each test builds its own tree, so mounts and filters don't carry over to the next. A request for
 * a path below "/presets" ends in the overrides of AM_TestPresetFileSystem, and what they list
 * comes back with the mount point in front. Trees are also mounted in one another to check nested
 * paths.
 */
#include "storage/Filesystem.h"

#include <boost/test/unit_test.hpp>

using path = AM_FilePath;

namespace {

/// "Test.v2o" and "folder/Test2.v2o", without a disk.
class AM_TestPresetFileSystem : public AM_Filesystem {
    // Paths are compared as seen from inside the mount: "/presets/Test.v2o" is asked for here as
    // "Test.v2o".
    bool existsInternal(const path& p) override { return p == path("Test.v2o") || p == path("folder/Test2.v2o"); }

    bool isDirectoryInternal(const path& p) override {
        return p == path("") || p == path("/") || p == path("folder") || p == path("/folder");
    }

    // Goes by the filename alone, whatever the folder. For other names `file` is left as it came
    // in, which the test of a missing file relies on.
    void openInternal(const path& p, std::shared_ptr<AM_VirtualFile>& file, int) override {
        if (p.filename() == path("Test.v2o") || p.filename() == path("Test2.v2o"))
            file = std::make_shared<AM_VirtualMemoryFile>("preset file content");
    }

    // Entries begin with a slash and are relative to this filesystem; "/folder" reaches the caller
    // as "/presets/folder". Their order is the one the tests expect. Other paths add nothing.
    void listInternal(const path& p, std::vector<path>& entries) override {
        if (p == path("")) {
            entries.push_back(path("/Test.v2o"));
            entries.push_back(path("/folder"));
        } else if (p.filename() == path("folder")) {
            entries.push_back(path("/folder/Test2.v2o"));
        }
    }
};

// Looks at the filename only, so it matches wherever the file is mounted.
bool isTest2Preset(path p) {
    return p.filename() == path("Test2.v2o");
}

std::shared_ptr<AM_Filesystem> createTestFilesystem() {
    const auto fs = std::make_shared<AM_Filesystem>();
    fs->mount("/presets", std::make_shared<AM_TestPresetFileSystem>());
    return fs;
}

} // namespace

BOOST_AUTO_TEST_CASE(AM_Filesystem_Structure) {
    const auto fs = createTestFilesystem();
    BOOST_CHECK(fs->exists("/presets/Test.v2o"));
    BOOST_CHECK(fs->exists("/presets/folder/Test2.v2o"));
    BOOST_CHECK(!fs->exists("/presets/NoTest.v2o"));
    BOOST_CHECK(fs->isDirectory("/presets"));
    BOOST_CHECK(fs->isDirectory("/presets/folder"));
    BOOST_CHECK(!fs->isDirectory("/presets/Test.v2o"));
    BOOST_CHECK(!fs->isDirectory("/presets/folder/Test2.v2o"));
}

BOOST_AUTO_TEST_CASE(AM_Filesystem_Open) {
    const auto fs = createTestFilesystem();
    const auto file = fs->open("/presets/Test.v2o", AM_Filesystem::kRead);
    BOOST_CHECK(file);
    BOOST_CHECK_EQUAL(static_cast<const char*>(file->getContentBuffer()), "preset file content");
    // Opening a missing file still gives an object, not null; its error flag tells the failure.
    const auto missing = fs->open("/presets/DOESNOTEXIST", AM_Filesystem::kRead);
    BOOST_CHECK(missing);
    BOOST_CHECK(missing->hasError());
}

BOOST_AUTO_TEST_CASE(AM_Filesystem_List_Mounted_Filesystem) {
    const auto fs = createTestFilesystem();
    auto l = fs->list("/");
    BOOST_CHECK_EQUAL(l.size(), 1u);
    BOOST_CHECK(l.at(0) == path("/presets"));
    // A mount below "/presets" must not appear in the list of the root, which shows only the first
    // level.
    fs->mount("/presets/subfs", createTestFilesystem());
    l = fs->list("/");
    BOOST_CHECK_EQUAL(l.size(), 1u);
    BOOST_CHECK(l.at(0) == path("/presets"));
}

BOOST_AUTO_TEST_CASE(AM_Filesystem_List) {
    const auto l = createTestFilesystem()->list("/presets");
    BOOST_CHECK_EQUAL(l.size(), 2u);
    BOOST_CHECK(l.at(0) == path("/presets/Test.v2o"));
    BOOST_CHECK(l.at(1) == path("/presets/folder"));
}

BOOST_AUTO_TEST_CASE(AM_Filesystem_Mount) {
    const auto fs = createTestFilesystem();
    // The mounted tree has its own "/presets", which now lies at "/presets2/presets".
    fs->mount("/presets2", createTestFilesystem());
    auto l = fs->list("/presets2");
    BOOST_CHECK_EQUAL(l.size(), 1u);
    BOOST_CHECK(l.at(0) == path("/presets2/presets"));
    // A mount point inside another mount is listed next to that one's own entries, and after them.
    fs->mount("/presets2/presets3", createTestFilesystem());
    l = fs->list("/presets2");
    BOOST_CHECK_EQUAL(l.size(), 2u);
    BOOST_CHECK(l.at(0) == path("/presets2/presets"));
    BOOST_CHECK(l.at(1) == path("/presets2/presets3"));
}

BOOST_AUTO_TEST_CASE(AM_Filesystem_Filter) {
    const auto fs = createTestFilesystem();
    // Makes sure that the file is visible first, so that its absence below is due to the filter.
    BOOST_CHECK(fs->exists("/presets/folder/Test2.v2o"));
    // A filter names what to hide: paths for which it answers true vanish from both list and
    // exists.
    fs->addFilter(isTest2Preset);
    BOOST_CHECK_EQUAL(fs->list("/presets/folder").size(), 0u);
    BOOST_CHECK(!fs->exists("/presets/folder/Test2.v2o"));
}
