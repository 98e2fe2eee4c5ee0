/*
 * Checks where the product finds its folders: in "Quillane.data" beside the library if that is
 * there, else below the system's place for data, and in folders of the user's own, filled with
 * copies, where he can't write the shared ones. find asks for one kind of folder, which as a rule
 * creates it, and gives its place inside the sandbox or the error as text. The later tests go
 * through AM_FilesystemFactory, which builds on the same folders, and through several threads.
 * Much depends on what is on disk at the moment of asking, so the order of the steps within a test
 * matters.
 */
#include "storage/FileObject.h"
#include "storage/Filesystem.h"
#include "storage/FilesystemFactory.h"
#include "support/FullDisk.h"
#include "support/SomebodyElse.h"

#include <boost/test/unit_test.hpp>

#include <atomic>
#include <thread>

namespace {

/// The folder's path inside the sandbox, or the error.
std::string find(const Sandbox& sandbox, AM_FolderKind kind, int flag = 0) {
    AM_Directory folder;
    // Zero is success. An error comes back as its number, so one comparison covers both outcomes.
    if (const AM_FileErr error = folder.setToSpecialFolder(kind, flag, "orvi", "Quillane"))
        return std::to_string(error);
    const std::string path = toDiskPath(folder.getPath());
    BOOST_TEST(std::filesystem::is_directory(path));
    // relative() resolves links, so a linked folder shows up under its real place. The sandbox's
    // path is resolved as well, as it may contain links itself.
    return std::filesystem::relative(path, std::filesystem::canonical(sandbox.path)).string();
}

} // namespace

BOOST_AUTO_TEST_CASE(product_folders_have_fixed_places) {
    // The two places differ in more than their beginning: "orvi/Quillane/Data" is just "Data" in
    // the product's own folder, since that belongs to one product anyway.
    const struct {
        AM_FolderKind kind;
        const char* shared; // below the system's place for data
        const char* own;    // below "Quillane.data"
    } cases[] = {
        {AM_Folder_Data, "orvi/Quillane/Data", "Data"},
        {AM_Folder_Presets, "orvi/Presets/Quillane", "Presets/Quillane"},
        {AM_Folder_Modules, "orvi/Quillane/Modules", "Modules"},
        {AM_Folder_MetaAssignment, "orvi/Quillane/MetaAssignment", "MetaAssignment"},
        {AM_Folder_Tunefiles, "orvi/Tunefiles", "Tunefiles"},
        {AM_Folder_CCMaps, "orvi/CCMaps", "CCMaps"},
        {AM_Folder_Support, "orvi/Support", "Support"},
        {AM_Folder_Support2, "orvi/Support", "Support"},
        {AM_Folder_VST, "VST", "VST"},
    };
    const Sandbox sandbox;
    for (const auto& test : cases)
        BOOST_TEST(find(sandbox, test.kind) == std::string("share/") + test.shared);
    // Unlike the others, this folder isn't created when it's missing. It is found as soon as
    // somebody has made it.
    BOOST_TEST(find(sandbox, AM_Folder_NKS) == "2");
    std::filesystem::create_directory(sandbox.path / "share/orvi/Quillane/NKS");
    BOOST_TEST(find(sandbox, AM_Folder_NKS) == "share/orvi/Quillane/NKS");

    sandbox.write("home/.config/user-dirs.dirs", "XDG_DESKTOP_DIR=\"$HOME/Schreibtisch\"\n");
    BOOST_TEST(find(sandbox, AM_Folder_Desktop) == "home/Schreibtisch");
    // The flag chooses between the user's own documents and the public ones.
    BOOST_TEST(find(sandbox, AM_Folder_Documents, 1) == "home/Documents");
    BOOST_TEST(find(sandbox, AM_Folder_Documents, 0) == "home/Public");

    // Made while the host runs, on a disk that didn't care for case.
    std::filesystem::create_directories(sandbox.path / "plugin/Quillane.data/support");
    // The folders below "share" exist from the first loop, but the data folder wins from the
    // moment it is there: the earlier answer isn't kept.
    for (const auto& test : cases)
        if (test.kind != AM_Folder_Support && test.kind != AM_Folder_Support2)
            BOOST_TEST(find(sandbox, test.kind) == std::string("plugin/Quillane.data/") + test.own);
    // The folder in small letters is used as it is, and no second "Support" is made beside it.
    BOOST_TEST(find(sandbox, AM_Folder_Support) == "plugin/Quillane.data/support");
}

BOOST_AUTO_TEST_CASE(who_cannot_write_the_data_folder_has_folders_of_his_own) {
    // Data and VST stay in the shared folder even for him. The other kinds move below "share",
    // under the same names as without a data folder.
    const struct {
        AM_FolderKind kind;
        const char* place;
    } cases[] = {
        {AM_Folder_Data, "plugin/Quillane.data/Data"},
        {AM_Folder_Presets, "share/orvi/Presets/Quillane"},
        {AM_Folder_Modules, "share/orvi/Quillane/Modules"},
        {AM_Folder_NKS, "share/orvi/Quillane/NKS"},
        {AM_Folder_MetaAssignment, "share/orvi/Quillane/MetaAssignment"},
        {AM_Folder_Tunefiles, "share/orvi/Tunefiles"},
        {AM_Folder_CCMaps, "share/orvi/CCMaps"},
        {AM_Folder_Support, "share/orvi/Support"},
        {AM_Folder_Support2, "share/orvi/Support"},
        {AM_Folder_VST, "plugin/Quillane.data/VST"},
    };
    const SharedInstallation installation;
    const std::string shared = "plugin/Quillane.data/", presets = "Presets/Quillane/", own = "share/orvi/";
    // Each file contains its own name, so a copy shows where it came from.
    const auto write = [&](const std::string& name) { installation.write(shared + name, name); };
    for (const char* name : {"Presets/Quillane/Pads/a.v2o", "Presets/Quillane/b.v2o", "Presets/Quillane/c.v2o",
                             "NKS/d.nksf", "support/e.txt", "VST/f"})
        write(name);
    installation.write(shared + ".copied.txt", presets + "b.v2o\t1\n"); // the others were made there
    // Leaves "support" as the one folder of that name, so its files have to be found in spite of
    // the case.
    std::filesystem::remove(installation.data / "Support");
    // A link to its own folder: copying that followed it would go round in circles.
    std::filesystem::create_directory_symlink(".", installation.data / presets / "circle");
    // Others may read this one but not write it. His copy must not inherit that, as he changes it
    // further down.
    std::filesystem::permissions(installation.data / presets / "b.v2o",
                                 std::filesystem::perms::owner_read | std::filesystem::perms::others_read);
    const long before = installation.count();
    installation.play([&] {
        // Who only looks leaves nothing behind.
        AM_Directory folder;
        // The last argument says not to create anything, so the answer is the shared folder and
        // the count of files stays the same.
        BOOST_TEST(folder.setToSpecialFolder(AM_Folder_Presets, 0, "orvi", "Quillane", false) == 0);
        BOOST_TEST(toDiskPath(folder.getPath()) == (installation.path / shared / presets).string());
        BOOST_TEST(installation.count() == before);
        for (const auto& test : cases)
            BOOST_TEST(find(installation, test.kind) == test.place);
    });
    // Both kinds have arrived: the one that the list names as copied and those made in the shared
    // folder.
    for (const char* name : {"Presets/Quillane/Pads/a.v2o", "Presets/Quillane/b.v2o", "Quillane/NKS/d.nksf"})
        BOOST_TEST(installation.read(own + name).ends_with(std::filesystem::path(name).filename().string()), name);
    BOOST_TEST(installation.read(own + "Support/e.txt") == "support/e.txt");

    // Later versions come, also of what was made there. What he has deleted and changed stays so.
    write("Presets/Quillane/New/g.v2o");
    // The copy was made in the round before and not touched by him, so it may be replaced.
    installation.write(shared + presets + "Pads/a.v2o", "new");
    installation.play([&] {
        std::filesystem::remove(installation.path / own / presets / "c.v2o");
        installation.write(own + presets + "b.v2o", "his");
        // He asks for the support folder alone, yet the presets are brought up to date as well, as
        // the checks below show.
        BOOST_TEST(find(installation, AM_Folder_Support) == "share/orvi/Support");
    });
    BOOST_TEST(installation.read(own + presets + "b.v2o") == "his");
    BOOST_TEST(!std::filesystem::exists(installation.path / own / presets / "c.v2o"));
    BOOST_TEST(installation.read(own + presets + "New/g.v2o") != "");
    BOOST_TEST(installation.read(own + presets + "Pads/a.v2o") == "new");

    // Root can write the shared folder, yet nothing vanishes.
    BOOST_TEST(find(installation, AM_Folder_Presets) == "share/orvi/Presets/Quillane");
}

BOOST_AUTO_TEST_CASE(who_has_no_place_of_his_own_reads_the_shared_folders) {
    const SharedInstallation installation;
    installation.write("plugin/Quillane.data/Presets/Quillane/a.v2o", "a");
    // Two reasons for the same answer: first he may not write to "share", then a file of 5000
    // bytes doesn't fit on the disk. In both cases he gets the shared folder rather than half a
    // copy.
    for (const bool hasFullDisk : {false, true}) {
        if (hasFullDisk)
            installation.write("plugin/Quillane.data/Presets/Quillane/b.v2o", std::string(5000, 'b'));
        else
            std::filesystem::permissions(installation.path / "share", std::filesystem::perms::owner_all);
        installation.play([&] {
            const FullDisk disk(1000);
            BOOST_TEST(find(installation, AM_Folder_Presets) == "plugin/Quillane.data/Presets/Quillane");
        });
        // Without this, the second round would fail because of the permissions again and say
        // nothing about the full disk.
        std::filesystem::permissions(installation.path / "share", std::filesystem::perms::all);
    }
    // With room and permission the copy is made after all, and complete: whatever the failed try
    // left behind isn't taken for the finished file.
    installation.play([&] { BOOST_TEST(find(installation, AM_Folder_Presets) == "share/orvi/Presets/Quillane"); });
    BOOST_TEST(installation.read("share/orvi/Presets/Quillane/b.v2o").size() == 5000);
}

BOOST_AUTO_TEST_CASE(the_data_folder_can_be_linked_or_lie_beside_the_bundle) {
    const Sandbox sandbox;
    const std::filesystem::path plugin = sandbox.path / "plugin";
    std::filesystem::create_directory(sandbox.path / "elsewhere");
    std::filesystem::create_directory(plugin / "Quillane.data");
    // A link that leads nowhere is passed over in favour of the real folder.
    std::filesystem::create_symlink(sandbox.path / "gone", plugin / "Quillane.data.lnk");
    BOOST_TEST(find(sandbox, AM_Folder_Data) == "plugin/Quillane.data/Data");
    std::filesystem::remove(plugin / "Quillane.data.lnk");
    // One that leads to a folder wins, though the real folder is still there.
    std::filesystem::create_symlink(sandbox.path / "elsewhere", plugin / "Quillane.data.lnk");
    BOOST_TEST(find(sandbox, AM_Folder_Data) == "elsewhere/Data");
    std::filesystem::remove(plugin / "Quillane.data.lnk");

    // The library lies three levels deep in the bundle, while the data folder lies beside the
    // bundle, so the search has to go up.
    const std::filesystem::path library = plugin / "Quillane.vst3/Contents/x86_64-linux";
    std::filesystem::create_directories(library);
    ::setenv("QUILLANE_LIBRARY_FOLDER", library.c_str(), 1);
    BOOST_TEST(find(sandbox, AM_Folder_Data) == "plugin/Quillane.data/Data");
}

BOOST_AUTO_TEST_CASE(presets_are_there_without_a_place_for_programs) {
    const Sandbox sandbox;
    const std::filesystem::path presets = sandbox.path / "plugin/Quillane.data/Presets/Quillane";
    sandbox.write("plugin/Quillane.data/Presets/Quillane/default.v2o", "#cm=OSC1\n");
    // The name is taken by a link without a target, so a folder can't be created there either. The
    // presets must appear all the same.
    std::filesystem::create_symlink("gone", presets / "MIDI Programs"); // as in a folder that can't be written
    AM_FilesystemFactory factory;
    const auto filesystem = AM_FilesystemFactory::createFilesystem(factory, "Quillane", "Quillane");
    BOOST_TEST(filesystem->exists("/patches/default.v2o"));
    BOOST_TEST(!filesystem->exists("/patches/MIDI Programs"));
}

BOOST_AUTO_TEST_CASE(a_file_in_the_way_is_an_error) {
    const Sandbox sandbox;
    sandbox.write("share/orvi/Support", "");
    sandbox.write("share/orvi/Presets", "");
    // Not the missing folder's error from above: the name exists, but isn't a folder.
    BOOST_TEST(find(sandbox, AM_Folder_Support) == "80");
    AM_FilesystemFactory factory;
    const auto filesystem = AM_FilesystemFactory::createFilesystem(factory, "Quillane", "Quillane");
    // One place that fails must not take the others along: "/patches" is missing and its list
    // empty, while "/data" works.
    BOOST_TEST(!filesystem->exists("/patches"));
    BOOST_TEST(filesystem->list("/patches").empty());
    BOOST_TEST(filesystem->exists("/data"));
}

BOOST_AUTO_TEST_CASE(instances_can_look_for_folders_at_the_same_time, *boost::unit_test::label("threads")) {
    for (int round = 0; round < 20; ++round) {
        // A new sandbox each round, so the folders are missing and the four threads try to create
        // the same ones at once. One that finds a folder just made by another must count that as
        // success.
        const Sandbox sandbox;
        std::atomic<int> found = 0;
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                AM_Directory folder;
                // Compares here instead of calling find, whose check would run on several threads.
                // The path is in the product's own form and ends with a slash.
                if (folder.setToSpecialFolder(AM_Folder_Data, 0, "orvi", "Quillane") == 0 &&
                    folder.getPath() == fromDiskPath((sandbox.path / "share/orvi/Quillane/Data/").string()))
                    ++found;
            });
        for (std::thread& thread : threads)
            thread.join();
        BOOST_TEST(found == 4);
    }
}
