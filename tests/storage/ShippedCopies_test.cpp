/*
 * Checks how shipped files are copied to a place where the user works with them, and replaced by
 * later versions without losing what he has made, changed or deleted. ShippedCopies reads a list
 * of what was copied before, update compares source, target and list, and saveList writes the list
 * for the next time. Where nothing tells whose a file is, the one found is kept under a name with
 * "(old)", and getOldFiles names it. Installation plays one such round after the other, and
 * nothing but the files on disk connects them.
 */
#include "storage/ShippedCopies.h"
#include "support/FullDisk.h"
#include "support/Sandbox.h"
#include "support/SomebodyElse.h"

#include <boost/test/unit_test.hpp>

namespace {

struct Installation : Sandbox {
    /// A new version of these files comes, and is copied.
    std::vector<std::string> update(const std::string& version, std::initializer_list<const char*> names) const {
        // Files of earlier rounds that aren't named now stay in the source with their earlier
        // content.
        for (const char* name : names)
            write(std::filesystem::path("shipped") / name, version);
        // A new object for each round: what was copied before, it can learn from the disk alone.
        ShippedCopies copies(path / "list.txt");
        BOOST_TEST(copies.update(path / "shipped", path / "own"));
        // Has to come after update, which finds out what the list must say.
        BOOST_TEST(copies.saveList() == 0);
        return copies.getOldFiles();
    }
    std::string readOwn(const std::string& name) const { return read("own/" + name); }
};

} // namespace

BOOST_AUTO_TEST_CASE(an_update_replaces_what_the_user_has_left_alone) {
    const Installation installation;
    installation.update("1", {"left.v2o", "changed.v2o", "deleted.v2o", "cut.v2o", "Data/deleted.txt"});
    installation.write("shipped/left.v2o", "of an update that was interrupted");
    // Copies without saving the list, as if the program had ended in between. The file now differs
    // from what the list tells, and still must not be taken for the user's.
    ShippedCopies(installation.path / "list.txt").update(installation.path / "shipped", installation.path / "own");
    // The second file is his own, under a name that is shipped later.
    for (const char* name : {"changed.v2o", "made.v2o"})
        installation.write(std::string("own/") + name, "his");
    // The two are treated differently: the deleted preset stays away, the text in Data comes back.
    for (const char* name : {"deleted.v2o", "Data/deleted.txt"})
        std::filesystem::remove(installation.path / "own" / name);
    // An empty file counts as damaged, not as changed, so the next version replaces it.
    installation.write("own/cut.v2o", "");
    // The second round shows that his files are still known as his after the list has been written
    // anew.
    for (const char* version : {"2", "3"}) {
        BOOST_TEST(installation
                       .update(version, {"left.v2o", "changed.v2o", "deleted.v2o", "cut.v2o", "Data/deleted.txt",
                                         "made.v2o", "new/new.v2o"})
                       .empty());
        for (const char* name : {"left.v2o", "cut.v2o", "Data/deleted.txt", "new/new.v2o"})
            BOOST_TEST(installation.readOwn(name) == version, name);
        for (const char* name : {"changed.v2o", "made.v2o"})
            BOOST_TEST(installation.readOwn(name) == "his", name);
        BOOST_TEST(!std::filesystem::exists(installation.path / "own/deleted.v2o"));
    }
}

BOOST_AUTO_TEST_CASE(after_an_update_that_ended_half_way_nothing_old_stays) {
    enum { Nothing, Files, FilesAndList };
    for (const int before : {Nothing, Files, FilesAndList}) {
        const Installation installation;
        if (before != Nothing)
            installation.update("1", {"a.v2o", "large.v2o"});
        if (before == Files)
            std::filesystem::remove(installation.path / "list.txt");
        for (const char* name : {"a.v2o", "new.v2o"})
            installation.write(std::string("shipped/") + name, "2");
        // Larger than the disk allows below, so the update ends with this file still missing or
        // old, while the small ones can have arrived.
        installation.write("shipped/large.v2o", std::string(5000, '2'));
        {
            const FullDisk disk(1000);
            ShippedCopies(installation.path / "list.txt")
                .update(installation.path / "shipped", installation.path / "own");
        }
        // The interrupted update never saved its list, yet the copies it made must not pass for
        // the user's.
        installation.update("3", {"a.v2o", "large.v2o", "new.v2o"});
        for (const char* name : {"a.v2o", "large.v2o", "new.v2o"})
            BOOST_TEST(installation.readOwn(name) == "3", name);
        const std::filesystem::directory_iterator own(installation.path / "own");
        // Three files, and no remains of a copy that broke off. Without a list, the two of version
        // 1 could be his, so each of them is kept once as "(old)": 3 + 2 = 5.
        BOOST_TEST(std::distance(begin(own), end(own)) == (before == Files ? 5 : 3)); // with the two "(old)"
    }
}

/// Such as a file of an online storage while there is no net.
BOOST_AUTO_TEST_CASE(what_cant_be_read_now_isnt_replaced) {
    const Installation installation;
    using std::filesystem::perms, std::filesystem::permissions;
    permissions(installation.path, perms::all);
    // Root can read a file whatever its permissions say, so the check is left to isTrueForOthers.
    BOOST_TEST(isTrueForOthers([&] {
        const std::filesystem::path own = installation.path / "own/changed.v2o";
        installation.update("1", {"changed.v2o"});
        installation.write("own/changed.v2o", "his");
        // With the right to write alone, the file could be replaced but not compared. Not knowing
        // must count as "his", and the update still has to succeed.
        permissions(own, perms::owner_write);
        installation.update("2", {"changed.v2o"});
        // Lets the test itself read the file again.
        permissions(own, perms::owner_all);
        return installation.readOwn("changed.v2o") == "his";
    }));
}

BOOST_AUTO_TEST_CASE(what_is_his_in_one_place_is_his_in_its_copy) {
    for (const char* list : {"", "/\nsettings.txt\n"}) { // none, or one without checksums
        const Installation installation;
        const std::filesystem::path own = installation.path / "own", copy = installation.path / "copy";
        installation.update("1", {"left.v2o", "changed.v2o"});
        for (const char* name : {"own/changed.v2o", "own/made.v2o", "own/settings.txt"})
            installation.write(name, "his");
        installation.write("copy/settings.txt", "another's");
        if (*list)
            installation.write("copy.txt", list);
        // The list of the source tells which of its files are the user's, so that the target's own
        // list can say the same later.
        const auto install = [&](const std::filesystem::path& source, const std::string& sourceList) {
            ShippedCopies copies(installation.path / "copy.txt", sourceList);
            BOOST_TEST(copies.update(source, copy));
            BOOST_TEST(copies.saveList() == 0);
            BOOST_TEST(copies.getOldFiles().empty());
        };
        install(own, installation.path / "list.txt");
        BOOST_TEST(installation.read("copy/made.v2o") == "his");
        // Both places have settings of their own, and those in the target win, with or without a
        // list that names them.
        BOOST_TEST(installation.read("copy/settings.txt") == "another's");

        // The place where he made them is gone; a later version comes from elsewhere.
        for (const char* name : {"left.v2o", "changed.v2o", "made.v2o"})
            installation.write(std::filesystem::path("shipped") / name, "2");
        // Now without a list of the source: that "changed" and "made" are his has to be known from
        // copy.txt, written in the round before.
        install(installation.path / "shipped", {});
        BOOST_TEST(installation.read("copy/left.v2o") == "2");
        for (const char* name : {"copy/changed.v2o", "copy/made.v2o"})
            BOOST_TEST(installation.read(name) == "his", name);
    }
}

/// Such as the theme that he has chosen in either of them.
BOOST_AUTO_TEST_CASE(what_he_has_changed_in_one_place_replaces_nothing_in_another) {
    const Installation installation;
    installation.update("1", {"theme.txt"});
    installation.write("copy/theme.txt", "his choice"); // made by hand: no list tells of it
    // First the source holds a choice of his, which may not push aside the one in the target. Then
    // it holds the shipped text again, as its list can tell: that is copied, and "his choice" is
    // kept as the one old file.
    for (const char* source : {"his other choice", "1"}) {
        installation.write("own/theme.txt", source);
        ShippedCopies copies(installation.path / "copy.txt", installation.path / "list.txt");
        BOOST_TEST(copies.update(installation.path / "own", installation.path / "copy"));
        BOOST_TEST(copies.saveList() == 0);
        const bool isShipped = source == std::string("1");
        BOOST_TEST(installation.read("copy/theme.txt") == (isShipped ? "1" : "his choice"));
        BOOST_TEST(copies.getOldFiles().size() == size_t(isShipped));
    }
}

BOOST_AUTO_TEST_CASE(where_nothing_tells_who_has_changed_a_file_both_are_there) {
    for (const char* list : {"", "/\na.v2o\nsame.v2o\nMIDI Programs/\nMIDI Programs/b.v2o\ndeleted.v2o\n"}) {
        const Installation installation;
        for (const char* name : {"a.v2o", "MIDI Programs/b.v2o", "same.v2o"})
            installation.write(std::string("own/") + name, "1");
        installation.write("shipped/same.v2o", "1");
        if (*list)
            installation.write("list.txt", list);
        // Two, not three: same.v2o is equal in both places, so there is nothing to keep.
        BOOST_TEST(installation.update("2", {"a.v2o", "MIDI Programs/b.v2o", "deleted.v2o"}).size() == 2u);
        // The round before has saved what it copied, so nothing is in doubt any more and no
        // further "(old)" appears.
        BOOST_TEST(installation.update("3", {"a.v2o", "MIDI Programs/b.v2o"}).empty());
        for (const char* name : {"a.v2o", "MIDI Programs/b.v2o"})
            BOOST_TEST(installation.readOwn(name) == "3");
        for (const char* name : {"a (old).v2o", "b (old).v2o", "same.v2o"}) // programs are numbered by their order
            BOOST_TEST(installation.readOwn(name) == "1");
        // In the list but not on disk, it was deleted by him and stays away. Without a list it's
        // simply new.
        BOOST_TEST(std::filesystem::exists(installation.path / "own/deleted.v2o") == !*list);
    }
}

/// Copies made by hand have links where presets are MIDI programs, too.
BOOST_AUTO_TEST_CASE(an_old_file_is_kept_where_it_lies) {
    const Installation installation;
    installation.write("own/Pads/a.v2o", "his");
    std::filesystem::create_directory(installation.path / "own/MIDI Programs");
    // The target counts from the folder of the link. Writing through the link would change the
    // file in Pads.
    std::filesystem::create_symlink("../Pads/a.v2o", installation.path / "own/MIDI Programs/a.v2o");
    installation.update("1", {"MIDI Programs/a.v2o", "Pads/a.v2o"});
    // The old file stays in Pads, where it really lay, not beside the link, and both names then
    // lead to the new version.
    BOOST_TEST(installation.readOwn("Pads/a (old).v2o") == "his");
    for (const char* name : {"MIDI Programs/a.v2o", "Pads/a.v2o"})
        BOOST_TEST(installation.readOwn(name) == "1", name);
}

BOOST_AUTO_TEST_CASE(a_link_that_leads_to_itself_doesnt_end_the_update) {
    const Installation installation;
    std::filesystem::create_directory(installation.path / "own");
    // The name leads back to itself, so nothing can be opened or created below it.
    std::filesystem::create_symlink("Pads", installation.path / "own/Pads");
    installation.write("shipped/Pads/a.v2o", "1");
    installation.write("shipped/b.v2o", "1");
    // One file fails, so the result is false, but b.v2o, which has nothing to do with the link, is
    // still copied.
    BOOST_TEST(!ShippedCopies(installation.path / "list.txt")
                    .update(installation.path / "shipped", installation.path / "own"));
    BOOST_TEST(installation.readOwn("b.v2o") == "1");
}
