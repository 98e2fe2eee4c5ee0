/*
 * Tests how files are replaced, copied, moved, listed and resolved on a real disk, with links, a
 * full disk and missing permissions in the way. The cases fill a sandbox folder, act on it mostly
 * through AM_Directory, AM_File or AM_PlatformFilesystem, and check the outcome through the
 * sandbox and std::filesystem. Two conventions meet: AM_Directory and AM_File return 0 when a
 * change succeeds, whereas replaceFile of AM_PlatformFilesystem is true then. Comparing
 * sandbox.count() before and after finds temporary files that stayed behind.
 */
#include "storage/Filesystem.h"
#include "support/FullDisk.h"
#include "support/SomebodyElse.h"

#include <boost/test/unit_test.hpp>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

extern "C" const char* resolveShortcut(const wchar_t* path);

BOOST_AUTO_TEST_CASE(replacing_a_file_changes_its_content_only) {
    const Sandbox sandbox;
    // The old text is longer, so overwriting without truncating would show as "newonger text than
    // the new one".
    sandbox.write("real.txt", "a longer text than the new one");
    ::chmod((sandbox.path / "real.txt").c_str(), 0640);
    constexpr gid_t group = 65534;
    // Passing -1 leaves the owner alone. Only a privileged user or a member of the group may give
    // the file away, so the group is compared below only if this worked.
    const bool canGive = ::chown((sandbox.path / "real.txt").c_str(), -1, group) == 0;
    std::filesystem::create_symlink("real.txt", sandbox.path / "link.txt");
    const long count = sandbox.count();
    BOOST_TEST(AM_Directory(sandbox.getPath()).replaceFile("link.txt", "new") == 0);
    BOOST_TEST(sandbox.read("real.txt") == "new");
    BOOST_TEST(std::filesystem::is_symlink(sandbox.path / "link.txt"));
    struct stat status;
    BOOST_TEST(::stat((sandbox.path / "real.txt").c_str(), &status) == 0);
    BOOST_TEST((status.st_mode & 0777) == 0640u);
    BOOST_TEST((status.st_gid == group || !canGive));
    BOOST_TEST(sandbox.count() == count);
}

// Tries four link targets with both ways of writing. A followed link stays and its target gets the
// text; otherwise a plain file takes the link's place. ../settings/link.txt lies in another folder
// but has the link's own name, and is followed as well.
BOOST_AUTO_TEST_CASE(links_never_lead_to_somebody_elses_file) {
    const struct {
        const char* target;
        bool isFollowed;
    } cases[] = {{"near.txt", true}, {"../settings/link.txt", true}, {"../home/.bashrc", false}, {"../gone", false}};
    for (const auto& test : cases)
        for (const bool isReplaced : {true, false}) {
            const Sandbox sandbox;
            for (const char* name : {"sounds/near.txt", "settings/link.txt", "home/.bashrc"})
                sandbox.write(name, "old");
            std::filesystem::create_symlink(test.target, sandbox.path / "sounds/link.txt");
            AM_PlatformFilesystem filesystem(sandbox.getPath("sounds"));
            if (isReplaced)
                BOOST_TEST(filesystem.replaceFile("link.txt", "new"));
            else
                BOOST_TEST(filesystem.open("link.txt", AM_Filesystem::kWrite)->write("new", 3) == 3);
            BOOST_TEST_CONTEXT(test.target << " " << isReplaced) {
                // Reads "new" in both outcomes, since reading goes through a link that stayed.
                // Only the next check tells them apart.
                BOOST_TEST(sandbox.read("sounds/link.txt") == "new");
                BOOST_TEST(std::filesystem::is_symlink(sandbox.path / "sounds/link.txt") == test.isFollowed);
                BOOST_TEST(sandbox.read("home/.bashrc") == "old");
                BOOST_TEST(!std::filesystem::exists(sandbox.path / "gone"));
            }
        }
}

BOOST_AUTO_TEST_CASE(pieces_of_killed_programs_go_after_a_day) {
    const Sandbox sandbox;
    using namespace std::chrono_literals;
    for (const char* name : {".quillane-1-1", ".quillane-1-2", "old.txt"})
        sandbox.write(name, "");
    // Of the three files only the first has both the prefix and an age of over 24 hours, and
    // either alone doesn't get a file deleted. Replacing an unrelated file sets off the cleaning.
    for (const char* name : {".quillane-1-1", "old.txt"})
        std::filesystem::last_write_time(sandbox.path / name, std::filesystem::file_time_type::clock::now() - 25h);
    BOOST_TEST(AM_Directory(sandbox.getPath()).replaceFile("new.txt", "new") == 0);
    BOOST_TEST(!std::filesystem::exists(sandbox.path / ".quillane-1-1"));
    BOOST_TEST(std::filesystem::exists(sandbox.path / ".quillane-1-2"));
    BOOST_TEST(std::filesystem::exists(sandbox.path / "old.txt"));
}

BOOST_AUTO_TEST_CASE(a_full_disk_leaves_the_old_file) {
    const Sandbox sandbox;
    sandbox.write("old.txt", "old");
    const long count = sandbox.count();
    AM_PlatformFilesystem filesystem(sandbox.getPath());
    {
        // The three bytes of "old" still fit, the eleven of "much longer" don't, so the copy
        // succeeds where the replacements fail. The limit ends with this scope.
        const FullDisk fullDisk(4);
        BOOST_TEST(!filesystem.replaceFile("old.txt", "much longer"));
        BOOST_TEST(!filesystem.replaceFile("new.txt", "much longer"));
        BOOST_TEST(AM_File(sandbox.getPath("old.txt")).copyTo(sandbox.getPath("copy.txt")) == 0);
    }
    BOOST_TEST(sandbox.read("old.txt") == "old");
    BOOST_TEST(sandbox.read("copy.txt") == "old");
    // The one extra file is copy.txt: neither a half-written new.txt nor a temporary file was
    // left.
    BOOST_TEST(sandbox.count() == count + 1);
    BOOST_TEST(filesystem.replaceFile("old.txt", "much longer"));
    BOOST_TEST(sandbox.read("old.txt") == "much longer");
    {
        const FullDisk fullDisk(4);
        BOOST_TEST(AM_File(sandbox.getPath("old.txt")).copyTo(sandbox.getPath("copy2.txt")) != 0);
    }
    BOOST_TEST(sandbox.count() == count + 1);
}

BOOST_AUTO_TEST_CASE(missing_permission_leaves_the_old_file) {
    const Sandbox sandbox;
    ::chmod(sandbox.path.c_str(), 0755);
    // Nothing can be created or renamed in locked (0555). In open (0777) the system would let a
    // rename replace file.txt, but the file itself is read-only (0444), and that has to be
    // respected. Locked gets its write permission back at the end, as an ordinary user couldn't
    // delete its content otherwise.
    sandbox.write("locked/file.txt", "old");
    sandbox.write("open/file.txt", "old");
    ::chmod((sandbox.path / "locked").c_str(), 0555);
    ::chmod((sandbox.path / "open").c_str(), 0777);
    ::chmod((sandbox.path / "open/file.txt").c_str(), 0444);
    for (const char* folder : {"locked", "open"}) {
        BOOST_TEST(
            isTrueForOthers([&] { return AM_Directory(sandbox.getPath(folder)).replaceFile("file.txt", "new") != 0; }));
        BOOST_TEST(sandbox.read(std::string(folder) + "/file.txt") == "old");
    }
    // A new name works in the same folder, so the refusal above came from the mode of file.txt.
    BOOST_TEST(isTrueForOthers([&] { return AM_Directory(sandbox.getPath("open")).replaceFile("2.txt", "new") == 0; }));
    BOOST_TEST(sandbox.read("open/2.txt") == "new");
    ::chmod((sandbox.path / "locked").c_str(), 0755);
}

BOOST_AUTO_TEST_CASE(names_never_lead_out_of_their_folder) {
    const Sandbox sandbox;
    sandbox.write("outside.txt", "outside");
    sandbox.write("folder/sub/inside.txt", "inside");
    const long count = sandbox.count();

    for (const char* name : {"", ".", "..", "../outside.txt", "..\\outside.txt", "sub/inside.txt", "/new", "a\nb"}) {
        AM_Directory folder(sandbox.getPath("folder"));
        // A refused enterSubDirectory must not have moved the object, so its path is compared with
        // this one.
        const AM_String path = folder.getPath();
        AM_File file;
        BOOST_TEST_CONTEXT("name '" << name << "'") {
            BOOST_TEST(!folder.exists(name));
            BOOST_TEST(folder.createFile(name, file, true) != 0);
            BOOST_TEST(folder.getFile(name, file, true) != 0);
            BOOST_TEST(folder.replaceFile(name, "x") != 0);
            BOOST_TEST(folder.createSubDirectory(name) != 0);
            BOOST_TEST(folder.enterSubDirectory(name, true) != 0);
            BOOST_TEST((folder.getPath() == path));
        }
    }
    AM_PlatformFilesystem filesystem(sandbox.getPath("folder"));
    for (const char* path : {"../outside.txt", "/../outside.txt", "sub/../../outside.txt", ".."}) {
        BOOST_TEST_CONTEXT("path " << path) {
            BOOST_TEST(!filesystem.exists(path));
            BOOST_TEST(filesystem.open(path, AM_Filesystem::kRead)->hasError());
            BOOST_TEST(filesystem.open(path, AM_Filesystem::kWrite)->hasError());
            BOOST_TEST(!filesystem.replaceFile(path, "x"));
            BOOST_TEST(filesystem.list(path).empty());
        }
    }
    BOOST_TEST(sandbox.read("outside.txt") == "outside");
    BOOST_TEST(sandbox.count() == count);
}

BOOST_AUTO_TEST_CASE(copying_and_moving_never_overwrite) {
    const Sandbox sandbox;
    sandbox.write("source.txt", "source");
    sandbox.write("target.txt", "target");
    const AM_File source(sandbox.getPath("source.txt"));
    BOOST_TEST(source.copyTo(sandbox.getPath("target.txt")) != 0);
    BOOST_TEST(source.moveTo(sandbox.getPath("target.txt")) != 0);
    BOOST_TEST(AM_File(sandbox.getPath("missing.txt")).copyTo(sandbox.getPath("target.txt")) != 0);
    BOOST_TEST(sandbox.read("source.txt") == "source");
    BOOST_TEST(sandbox.read("target.txt") == "target");
    BOOST_TEST(source.copyTo(sandbox.getPath("copy.txt")) == 0);
    BOOST_TEST(source.moveTo(sandbox.getPath("moved.txt")) == 0);
    BOOST_TEST(sandbox.read("copy.txt") == "source");
    BOOST_TEST(sandbox.read("moved.txt") == "source");
    BOOST_TEST(!std::filesystem::exists(sandbox.path / "source.txt"));

    // Usually another disk.
    const std::string other = "/dev/shm/quillane-test-" + std::to_string(::getpid());
    if (!std::filesystem::exists("/dev/shm"))
        return;
    // A rename can't cross file systems, so this move may have to copy the content and delete the
    // source.
    BOOST_TEST(AM_File(sandbox.getPath("moved.txt")).moveTo(other) == 0);
    BOOST_TEST(AM_File(sandbox.getPath("copy.txt")).moveTo(other) != 0);
    // Moving it back also clears the file outside the sandbox.
    BOOST_TEST(AM_File(other).moveTo(sandbox.getPath("back.txt")) == 0);
    BOOST_TEST(sandbox.read("back.txt") == "source");
    BOOST_TEST(!std::filesystem::exists(other));
}

BOOST_AUTO_TEST_CASE(folders_are_read_with_their_shortcuts) {
    const Sandbox sandbox;
    const std::filesystem::path folder = sandbox.path / "folder";
    sandbox.write("target/inside.txt", "");
    sandbox.write("folder/b \xC3\xA9.v2o", "");
    sandbox.write("folder/A.v2o", "");
    sandbox.write("folder/plain.lnk", "not a shortcut");
    sandbox.write("folder/two\nlines.v2o", "");
    sandbox.write("folder/back\\slash.v2o", "");
    std::filesystem::create_directory(folder / "Sub");
    std::filesystem::create_directory_symlink(sandbox.path / "target", folder / "Short.lnk");
    std::filesystem::create_symlink(sandbox.path / "gone", folder / "dangling.v2o");
    ::mkfifo((folder / "pipe.v2o").c_str(), 0666);

    std::string found;
    AM_DirectoryIterator iterator{AM_Directory(sandbox.getPath("folder"))};
    while (const auto entry = iterator.next())
        found += std::to_string(entry->getType()) + " " + entry->getName().toUtf8() + "\n";
    // Files (1) come before folders (2). The link to a folder appears under the name of its
    // target, yet stands where Short.lnk sorts, before Sub. The pipe counts as a file. Missing are
    // the dangling link and the two names with a line break or a backslash.
    BOOST_TEST(found == "1 A.v2o\n1 b \xC3\xA9.v2o\n1 pipe.v2o\n1 plain.lnk\n2 target\n2 Sub\n");
    // Opening a pipe for reading normally waits for a writer, so a blocking open would hang the
    // test.
    BOOST_TEST(AM_File(sandbox.getPath("folder/pipe.v2o")).open(0) != 0); // and comes back

    // Starts as true, so that exists has to write the false. The link is found without its .lnk
    // and isn't reported as a folder, although it leads to one.
    bool isFolder = true;
    BOOST_TEST(AM_Directory(sandbox.getPath("folder")).exists("Short", &isFolder));
    BOOST_TEST(!isFolder);
}

BOOST_AUTO_TEST_CASE(modification_dates_are_packed) {
    const Sandbox sandbox;
    sandbox.write("file.txt", "");
    const timespec times[2] = {{1451001599, 0}, {1451001599, 0}}; // 2015-12-24, the last second of the day in UTC
    BOOST_TEST(::utimensat(AT_FDCWD, (sandbox.path / "file.txt").c_str(), times, 0) == 0);
    AM_File file(sandbox.getPath("file.txt"));
    // The sum is 132058136, with the day in the lowest byte and the month in the next. By local
    // time east of UTC it would already be the 25th.
    BOOST_TEST(file.getModificationDate() == 2015 * 65536 + 12 * 256 + 24);
    BOOST_TEST(file.isReadable());
    AM_File missing(sandbox.getPath("missing.txt"));
    BOOST_TEST(missing.getModificationDate() == 1);
    BOOST_TEST(!missing.isReadable());
}

BOOST_AUTO_TEST_CASE(other_programs_can_resolve_shortcuts) {
    const Sandbox sandbox;
    sandbox.write("target.txt", "");
    sandbox.write("plain.lnk", "");
    const std::wstring folder = sandbox.path.wstring();
    // The special characters take two and four bytes in UTF-8, while a wchar_t on Linux holds
    // either in one unit. The link's target is relative, but the result has to be absolute.
    std::filesystem::create_symlink("target.txt", sandbox.path / "Caf\xC3\xA9 \xF0\x9D\x84\x9E.lnk");
    BOOST_TEST(resolveShortcut((folder + L"/Caf\u00E9 \U0001D11E.lnk").c_str()) ==
               std::filesystem::canonical(sandbox.path / "target.txt").string());
    BOOST_TEST(resolveShortcut((folder + L"\\plain.lnk").c_str()) == std::string());
    BOOST_TEST(resolveShortcut(nullptr) == std::string());
}
