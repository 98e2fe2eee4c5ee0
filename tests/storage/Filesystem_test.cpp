/*
 * Checks virtual files and filesystems: a file written to disk, files in memory, one that failed
 * to open, and an AM_Filesystem with others mounted into it. A written file has its content in a
 * buffer, and flush brings that to disk while the file stays usable. A failed open still returns
 * an object, whose hasError tells.
 */
#include "storage/Filesystem.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(flushing_a_written_file_keeps_it) {
    const Sandbox sandbox;
    AM_PlatformFilesystem filesystem(sandbox.getPath());
    const auto file = filesystem.open("file.txt", AM_Filesystem::kWrite);
    BOOST_TEST(file->flush());
    // The 8 doesn't cut the text, which has 18 characters. 3.25 lies exactly between 3.2 and 3.3
    // and is rounded to the even digit.
    file->fprintf(8, "%d presets, %.1f kB", 12, 3.25);
    BOOST_TEST(file->flush());
    BOOST_TEST(sandbox.read("file.txt") == "12 presets, 3.2 kB");

    // A change in the buffer reaches the disk, and the position stays.
    BOOST_TEST(!file->seek(3, 0));
    file->getContentBuffer()[0] = '4';
    BOOST_TEST(file->flush());
    BOOST_TEST(file->tell() == 3);
    BOOST_TEST(sandbox.read("file.txt") == "42 presets, 3.2 kB");
    // The 1 counts from the end of the file here, unlike SEEK_CUR of stdio: from position 3 it
    // goes to 18.
    BOOST_TEST(!file->seek(0, 1));
    BOOST_TEST(file->tell() == 18);
    BOOST_TEST(!filesystem.open("file.txt", AM_Filesystem::kRead)->flush());
}

BOOST_AUTO_TEST_CASE(bytes_outside_of_a_file_are_zero) {
    AM_VirtualMemoryFile text("abc"), empty("");
    const struct {
        AM_VirtualFile& file;
        int64_t position;
        char expected;
    } cases[] = {{text, 0, 'a'}, {text, 2, 'c'}, {text, -1, 'c'}, {text, -3, 'a'},
                 {text, 3, 0},   {text, -4, 0},  {empty, 0, 0},   {empty, -1, 0}};
    // Negative positions count back from the end: in "abc" -1 is c and -3 is a, while -4 and 3 lie
    // outside and give 0.
    for (const auto& [file, position, expected] : cases)
        BOOST_TEST(file.getByteAt(position) == expected, "position " << position);
}

BOOST_AUTO_TEST_CASE(a_file_that_did_not_open_refuses_use) {
    const Sandbox sandbox;
    const auto file = AM_PlatformFilesystem(sandbox.getPath()).open("missing.txt", AM_Filesystem::kRead);
    BOOST_TEST(file->hasError());
    BOOST_TEST(!file->flush());
    BOOST_TEST(!file->loadContent());
    BOOST_TEST(file->getByteAt(0) == 0);
    file->fprintf(10, "%d", 1);
    // Only the size throws; the calls above return a failure value or do nothing.
    BOOST_CHECK_THROW(file->getSize(), const char*);
}

BOOST_AUTO_TEST_CASE(a_filesystem_without_a_folder_is_empty) {
    const Sandbox sandbox;
    const std::filesystem::path workingFolder = std::filesystem::current_path();
    // An empty root taken for a relative path would find file.txt in the working folder, so the
    // sandbox becomes that folder until the end of the case.
    std::filesystem::current_path(sandbox.path);
    sandbox.write("file.txt", "");
    const long count = sandbox.count();
    AM_PlatformFilesystem nowhere(""), missing(sandbox.getPath("missing"));
    for (AM_Filesystem* filesystem : {&nowhere, &missing}) {
        BOOST_TEST(!filesystem->exists(""));
        BOOST_TEST(!filesystem->exists("file.txt"));
        BOOST_TEST(filesystem->list("").empty());
        BOOST_TEST(filesystem->open("new.txt", AM_Filesystem::kWrite)->hasError());
        BOOST_TEST(!filesystem->replaceFile("new.txt", ""));
    }
    BOOST_TEST(AM_Directory().createSubDirectory("new") != 0);
    BOOST_TEST(sandbox.count() == count);
    std::filesystem::current_path(workingFolder);
}

BOOST_AUTO_TEST_CASE(listings_name_entries_from_the_root) {
    const Sandbox sandbox;
    sandbox.write("patches/Pads/Cello.v2o", "");
    sandbox.write("patches/beta.fxp", "");
    sandbox.write("patches/Alpha.v2o", "");
    AM_Filesystem filesystem;
    filesystem.mount("/patches", std::make_shared<AM_PlatformFilesystem>(sandbox.getPath("patches")));
    filesystem.mount("/deep/down", std::make_shared<AM_Filesystem>());
    const auto list = [&](const char* folder) {
        std::string names;
        for (const AM_FilePath& entry : filesystem.list(folder))
            names += std::string(entry.c_str('/')) + "\n";
        return names;
    };
    // Nothing is mounted at /deep itself; it shows because of /deep/down.
    BOOST_TEST(list("/") == "/patches\n/deep\n");
    // Files come before folders, hence Pads after beta.
    BOOST_TEST(list("/patches") == "/patches/Alpha.v2o\n/patches/beta.fxp\n/patches/Pads\n");
    BOOST_TEST(list("/patches/Pads") == "/patches/Pads/Cello.v2o\n");
    BOOST_TEST(list("/patches/missing") == "");
}
