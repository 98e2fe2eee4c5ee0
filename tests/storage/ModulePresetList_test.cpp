/*
 * Tests the preset library: the tree of folders, the items of the current folder, their Favourites
 * and Junk tags, and copying between folders. Library writes preset files to disk and opens lists
 * on them. Each list scans the folders for itself and loads the items of the folder selected in
 * it; several lists, threads or processes meet in the tag files on disk. Those are text: a line
 * with a folder's path, ending in a backslash, and below it the names of the tagged files.
 */
#include "storage/ModulePresetList.h"
#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

/// A preset library on disk, and lists that look at it as the instances of a host do.
struct Library : ProductFolder {
    fs::path presets = data / "Presets" / "Quillane";

    // Each file contains its own relative path, so a test can see by the content which file ended
    // up where.
    explicit Library(std::initializer_list<const char*> files) {
        fs::create_directories(presets);
        for (const char* file : files)
            write(presets / file, file);
    }

    std::unique_ptr<ModulePresetList> open() const {
        auto list = std::make_unique<ModulePresetList>("Quillane", "Presets", AM_Presets_Product);
        auto root = std::make_unique<PresetFolder>(AM_Directory(fromDiskPath(presets.string())), 0, "Local");
        root->scan();
        list->setPresetFolders(std::move(root));
        list->createTaggers();
        // Items are loaded last, once the folders are scanned and the taggers exist, so the marks
        // from disk show at once.
        select(*list, "Local");
        return list;
    }
    // Changing the folder and loading its items are two steps. Selecting the same folder again
    // therefore serves to pick up tags that others have written since.
    static void select(ModulePresetList& list, const char* folder) {
        list.setCurrentFolder(list.getPresetFolders()->findByPath(folder));
        list.loadItems();
    }
};

PresetListItem* findItem(const ModulePresetList& list, const std::string& name) {
    PresetListItem* item = list.getItems();
    while (item && item->getName() != name)
        item = item->getNext(true);
    return item;
}

/// The items as "a* b! c": favourites with a star, junk with an exclamation mark.
std::string describe(const ModulePresetList& list) {
    std::string text;
    for (const PresetListItem* item = list.getItems(); item; item = item->getNext(true))
        text += (text.empty() ? "" : " ") + item->getName() + (item->isFavourite() ? "*" : item->isJunk() ? "!" : "");
    return text;
}

} // namespace

BOOST_AUTO_TEST_CASE(folders_are_found_by_what_the_user_calls_them) {
    // Both long names begin with the same 70 letters, so the path shortened to 63 fits either and
    // finds neither.
    const std::string longName(70, 'n');
    Library library({"A/B/x.v2o", "C/B/x.v2o", (longName + "1/x.v2o").c_str(), (longName + "2/x.v2o").c_str()});
    const auto list = library.open();
    for (const char* path : {"Local", "Local/A", "Local/A/B", "Local/C/B"})
        BOOST_TEST(list->getFolderPath(list->findNamedFolder(path)) == path);
    for (const std::string& path : {std::string("Local/B"), std::string(), "Local/" + longName.substr(0, 63)})
        BOOST_TEST(!list->findNamedFolder(path)); // of two that are called the same nobody knows which was meant
}

BOOST_AUTO_TEST_CASE(presetFolders) {
    // Of the nine nested folders only seven are read, since the tree ends at depth 7.
    Library library({"A/B/Deep/x.v2o", "A/y.v2o", "C/z.fxp", "1/2/3/4/5/6/7/8/9/x.v2o", "Größe/x.v2o"});
    const auto list = library.open();
    PresetFolder* root = list->getPresetFolders();

    std::string tree;
    for (const PresetFolder* folder = root; folder; folder = folder->getNext())
        tree += folder->getRelativePath() + std::to_string(folder->getDepth()) + " ";
    BOOST_TEST(tree == "\\0 \\1\\1 \\1\\2\\2 \\1\\2\\3\\3 \\1\\2\\3\\4\\4 \\1\\2\\3\\4\\5\\5 \\1\\2\\3\\4\\5\\6\\6 "
                       "\\1\\2\\3\\4\\5\\6\\7\\7 \\A\\1 \\A\\B\\2 \\A\\B\\Deep\\3 \\C\\1 \\Größe\\1 ");

    // A path has to begin with the root's name and give every level exactly; an empty part or a
    // slash at the end finds nothing.
    const struct {
        const char* path;
        const char* found;
    } lookups[] = {
        {"Local", "\\"},       {"Local/A/B", "\\A\\B\\"},
        {"Local/B", nullptr},  {"Local/C/B", nullptr},
        {"Local//B", nullptr}, {"/A", nullptr},
        {"Local/A/", nullptr}, {"", nullptr},
        {"A", nullptr},        {"Local/Größe", "\\Größe\\"},
    };
    for (const auto& lookup : lookups) {
        const PresetFolder* folder = root->findByPath(lookup.path);
        BOOST_TEST((folder ? folder->getRelativePath() : "") == (lookup.found ? lookup.found : ""), lookup.path);
    }

    // Folders begin collapsed, so only the root's own subfolders show.
    BOOST_TEST(PresetFolder::countFolders(root, true) == 13);
    BOOST_TEST(PresetFolder::countFolders(root, false) == 5);
    // Adds only B, which is still collapsed itself and hides Deep.
    root->findByName("A")->setCollapsed(false);
    BOOST_TEST(PresetFolder::countFolders(root, false) == 6);
    root->setCollapsed(true);
    BOOST_TEST(PresetFolder::countFolders(root, false) == 1);

    BOOST_TEST(PresetFolder::getPrevious(root, root) == nullptr);
    // Goes by the whole tree, collapsed or not: the last folder below A comes just before C.
    BOOST_TEST(PresetFolder::getPrevious(root, root->findByName("C"))->getDisplayName() == "Deep");
    BOOST_TEST(PresetFolder::getLast(root)->getDisplayName() == "Größe");
}

BOOST_AUTO_TEST_CASE(linksInCirclesEnd) {
    Library library({});
    // Each level offers ten links back to itself, so even a depth of 7 would give over eleven
    // million folders. The depth limit alone can't keep the count below the bound.
    for (int i = 0; i < 10; i++)
        fs::create_directory_symlink(".", library.presets / std::to_string(i));
    BOOST_TEST(PresetFolder::countFolders(library.open()->getPresetFolders(), true) < 100000);
}

BOOST_AUTO_TEST_CASE(presetItems) {
    Library library({"a.v2o", "b.FXP", "c.vstpreset", "d.txt", "e.tun", "folder.fxp/x.v2o", "fooFXP", "g.h.nksf"});
    const auto list = library.open();
    // Endings count regardless of case, and the last dot separates them: g.h.nksf becomes g.h. A
    // name without a dot is listed too, but d.txt, e.tun and the folder named like a preset
    // aren't.
    BOOST_TEST(describe(*list) == "a b c fooFXP g.h");
    BOOST_TEST(findItem(*list, "fooFXP")->getExtension() == "");
    BOOST_TEST(findItem(*list, "g.h")->getExtension() == "nksf");

    // Steps over junk, unless asked for all
    PresetListItem* head = list->getItems();
    findItem(*list, "b")->setJunk(true);
    findItem(*list, "fooFXP")->setJunk(true);
    findItem(*list, "g.h")->setJunk(true);
    BOOST_TEST(head->getNext(false)->getName() == "c");
    BOOST_TEST(head->getNext(true)->getName() == "b");
    BOOST_TEST(findItem(*list, "c")->getNext(false) == nullptr);
    BOOST_TEST(PresetListItem::getPrevious(head, findItem(*list, "c"), false)->getName() == "a");
    BOOST_TEST(PresetListItem::getPrevious(head, head, true) == nullptr);
    BOOST_TEST(head->count(false) == 2);
    BOOST_TEST(head->count(true) == 5);
    head->selectAll(true, false);
    BOOST_TEST(head->forEach([](PresetListItem&) {}, true) == 2);

    const std::string longName(200, 'x');
    const PresetListItem item(std::make_unique<AM_File>((longName + "." + longName).c_str()));
    BOOST_TEST(item.getName().size() == 127u);
    BOOST_TEST(item.getExtension().size() == 11u);
}

BOOST_AUTO_TEST_CASE(tagsAreSharedAndStored) {
    Library library({"x.v2o", "Füße & Co/y ß.fxp", "Füße & Co/z.v2o"});
    const fs::path favourites = library.presets / "Favourites.db.txt";
    const fs::path junk = library.presets / "Junk.db.txt";

    // Both are open before either tags, so each has to learn from disk what the other did, and
    // keep it when writing.
    auto first = library.open(), second = library.open();
    first->setTag(*findItem(*first, "x"), "Favourites", true);
    Library::select(*second, "Local/Füße & Co");
    second->setTag(*findItem(*second, "y ß"), "Favourites", true);
    // Written at once: a host that crashes takes nothing with it.
    BOOST_TEST(library.read(favourites) == "\\\nx.v2o\n\\Füße & Co\\\ny ß.fxp\n");
    Library::select(*first, "Local/Füße & Co");
    BOOST_TEST(describe(*first) == "y ß* z");

    // One tag at most, and junk isn't selected.
    first->getItems()->selectAll(true, true);
    // Becoming junk takes y ß out of the favourites, and the line of its folder goes with the last
    // name below it.
    first->setTagForSelected("Junk", true);
    BOOST_TEST(describe(*first) == "y ß! z!");
    BOOST_TEST(first->getItems()->forEach([](PresetListItem&) {}, true) == 0);
    BOOST_TEST(library.read(favourites) == "\\\nx.v2o\n");
    BOOST_TEST(library.read(junk) == "\\Füße & Co\\\ny ß.fxp\nz.v2o\n");

    // Another process tags meanwhile: its marks show, and both stay.
    library.write(favourites, "\\\nx.v2o\n\\Füße & Co\\\nz.v2o\n");
    Library::select(*first, "Local/Füße & Co");
    BOOST_TEST(describe(*first) == "y ß! z*");
    Library::select(*first, "Local");
    // Untagging x removes the line of the root folder too, but not the z of the other process.
    first->setTag(*findItem(*first, "x"), "Favourites", false);
    BOOST_TEST(library.read(favourites) == "\\Füße & Co\\\nz.v2o\n");

    first.reset();
    second.reset();
    first = library.open();
    Library::select(*first, "Local/Füße & Co");
    BOOST_TEST(describe(*first) == "y ß! z*");

    // The file of a tag that nobody uses any more goes at the next end.
    first->setTag(*findItem(*first, "z"), "Favourites", false);
    BOOST_TEST(library.read(favourites) == "");
    first.reset();
    library.open().reset();
    BOOST_TEST(!fs::exists(favourites));
    BOOST_TEST(fs::exists(junk));
}

BOOST_AUTO_TEST_CASE(tagFilesAsFound) {
    // Names count only below the line of their folder: in the first case y is tagged in Sub and
    // not in the root, in the third z stands before any folder. Lines may end in a carriage
    // return, a line feed or both. The explicit lengths keep the zero bytes in the strings, and 18
    // includes the literal's closing one; the z behind the zeros isn't tagged.
    const struct {
        std::string content;
        const char* items;
    } cases[] = {
        {"\\\r\nx.v2o\r\n\r\n\\Sub\\\r\ny.v2o\r\n", "x* y z"},
        {"\\\ry.v2o\r", "x y* z"},
        {"z.v2o\n\\\nx.v2o\ny.v2o", "x* y z"}, // the last line may be half a name
        {std::string("\\\nx.v2o\n\0\0\0z.v2o\n", 18), "x* y z"},
        {std::string("\0\xFF\xFE\\\n", 5), "x y z"},
        {"", "x y z"},
        {"..\\..\\\n/etc/passwd\n\\\nz.v2o\n", "x y z*"},
    };
    for (const auto& entry : cases) {
        Library library({"x.v2o", "y.v2o", "z.v2o"});
        const fs::path file = library.presets / "Favourites.db.txt";
        library.write(file, entry.content);
        // The list lives only for this statement, so it has been closed again before the file is
        // looked at.
        BOOST_TEST(describe(*library.open()) == entry.items);
        // Looking changes nothing. Only a file without any text goes.
        const bool hasText = !entry.content.empty() && entry.content[0] != '\0';
        BOOST_TEST(fs::exists(file) == hasText);
        if (hasText)
            BOOST_TEST(library.read(file) == entry.content);
    }

    // What can't be read isn't overwritten.
    Library library({"x.v2o"});
    fs::create_directory(library.presets / "Favourites.db.txt");
    const auto list = library.open();
    // setTag fails because a folder has the file's name, yet the mark stays on the item in memory.
    BOOST_TEST(!list->setTag(*list->getItems(), "Favourites", true));
    BOOST_TEST(describe(*list) == "x*");
    BOOST_TEST(fs::is_directory(library.presets / "Favourites.db.txt"));
}

BOOST_AUTO_TEST_CASE(copyingPresets) {
    Library library({"a.v2o", "b.v2o", "c.v2o", "Sub/a.v2o", "Sub/a 1.v2o"});
    library.write(library.library / "stranger.v2o", "stranger");
    const auto list = library.open();
    PresetFolder& root = *list->getPresetFolders();
    PresetFolder& sub = *root.findByName("Sub");
    list->setTag(*findItem(*list, "a"), "Favourites", true);
    list->setTag(*findItem(*list, "b"), "Junk", true);
    const auto path = [&](const char* name) { return (library.presets / name).string() + "\n"; };

    // Moved, with their tags, to names that are free
    BOOST_TEST(list->copyPresets((path("a.v2o") + path("b.v2o")).c_str(), sub, false));
    // Sub has an a and an a 1 already, so the moved a becomes a 2. Its content shows that it's the
    // one from the root.
    BOOST_TEST(library.read(library.presets / "Sub/a 2.v2o") == "a.v2o");
    BOOST_TEST(library.read(library.presets / "Sub/a.v2o") == "Sub/a.v2o");
    BOOST_TEST(!fs::exists(library.presets / "a.v2o"));
    Library::select(*list, "Local/Sub");
    BOOST_TEST(describe(*list) == "a 1 a 2* a b!");

    // Copied: the mark goes along. Within a folder only copying does anything.
    BOOST_TEST(list->copyPresets(path("Sub/a 2.v2o").c_str(), sub, false));
    // The number is added to the name as it is, so the copy of a 2 is called a 2 1.
    BOOST_TEST(list->copyPresets(path("Sub/a 2.v2o").c_str(), sub, true));
    BOOST_TEST(list->copyPresets(path("Sub/b.v2o").c_str(), root, true));
    Library::select(*list, "Local/Sub");
    // The star went over to the copy, and Sub's b lost its mark to the one in the root.
    BOOST_TEST(describe(*list) == "a 1 a 2 1* a 2 a b");

    // A file from elsewhere stays there.
    BOOST_TEST(list->copyPresets((library.library / "stranger.v2o").c_str(), root, false));
    BOOST_TEST(fs::exists(library.library / "stranger.v2o"));
    Library::select(*list, "Local");
    BOOST_TEST(describe(*list) == "b! c stranger");

    // A move that fails keeps the mark where the file is.
    list->setTag(*findItem(*list, "c"), "Favourites", true);
    // Gone on disk while sub still refers to it, so the move has no folder to put the file in.
    fs::remove_all(library.presets / "Sub");
    BOOST_TEST(!list->copyPresets((path("c.v2o") + path("missing.v2o")).c_str(), sub, false));
    list->loadItems();
    BOOST_TEST(describe(*list) == "b! c* stranger");
}

BOOST_AUTO_TEST_CASE(instancesTagAtTheSameTime, *boost::unit_test::label("threads")) {
    Library library({});
    // That's 200 presets, 25 for each thread, and each thread opens its own list. Even threads
    // make favourites, odd ones junk, so 100 of each are due; fewer would mean that one thread
    // wrote over the tags of another.
    constexpr int numThreads = 8, numPresets = 25;
    for (int i = 0; i < numThreads * numPresets; i++)
        library.write(library.presets / (std::to_string(i) + ".v2o"), "");
    std::vector<std::thread> threads;
    for (int thread = 0; thread < numThreads; thread++)
        threads.emplace_back([&, thread] {
            const auto list = library.open();
            for (int i = 0; i < numPresets; i++)
                list->setTag(*findItem(*list, std::to_string(thread * numPresets + i)),
                             thread % 2 ? "Junk" : "Favourites", true);
        });
    for (std::thread& thread : threads)
        thread.join();
    const auto list = library.open();
    int favourites = 0, junk = 0;
    for (const PresetListItem* item = list->getItems(); item; item = item->getNext(true)) {
        favourites += item->isFavourite();
        junk += item->isJunk();
    }
    BOOST_TEST(favourites == numThreads * numPresets / 2);
    BOOST_TEST(junk == numThreads * numPresets / 2);
}

BOOST_AUTO_TEST_CASE(processesTagAtTheSameTime) {
    Library library({});
    constexpr int numProcesses = 3, numPresets = 20;
    for (int i = 0; i < numProcesses * numPresets; i++)
        library.write(library.presets / (std::to_string(i) + ".v2o"), "");
    for (int process = 0; process < numProcesses; process++) {
        // The parent goes on with the loop; the child tags its 20 presets and leaves through
        // _exit. That runs no destructors, so neither Library nor the list is torn down in the
        // child, and the tags must have reached the disk without the list being closed.
        if (::fork() != 0)
            continue;
        const auto list = library.open();
        for (int i = 0; i < numPresets; i++)
            list->setTag(*findItem(*list, std::to_string(process * numPresets + i)), "Favourites", true);
        ::_exit(0);
    }
    while (::wait(nullptr) > 0) {
    }
    const std::string tags = library.read(library.presets / "Favourites.db.txt");
    // One line for the root folder and 60 names make 61.
    BOOST_TEST(std::count(tags.begin(), tags.end(), '\n') == 1 + numProcesses * numPresets);
}
