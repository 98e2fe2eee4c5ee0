/*
 * Checks the table of MIDI assignments and the text file behind it. parseLine() and formatAssign()
 * turn one line into an assignment and back, with the engine resolving module and parameter names.
 * readFile() fills a map, edits mark it as unsaved, and writeFile() merges those edits into
 * whatever the file holds by then, instead of replacing it. The file is therefore the state that
 * several maps share.
 */
#include "engine/Product.h"
#include "storage/Filesystem.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(AssignmentFile)

BOOST_AUTO_TEST_CASE(lines_come_back_as_they_were) {
    // An unknown mode or type is accepted and becomes none or Encoder127. Unknown modules and
    // parameters, numbers out of range, a negative page and missing fields are refused. The text
    // behind the slashes is ignored on reading and made anew on writing, so "whatever" becomes
    // "Module One:Unit".
    const struct {
        const char* line;
        const char* written; // null: refused
    } cases[] = {
        {"1:74=Mod:Unit, normal, 0, Continuous7bit, No //whatever",
         "1:74=Mod:Unit, normal, 0, Continuous7bit, No //Module One:Unit\n"},
        {"0:7=Mod:Step, pageDown, 3, Continuous14bit, Yes",
         "0:7=Mod:Step, pageDown, 3, Continuous14bit, Yes //Module One:Step\n"},
        {"2:1=none, page, 3, Encoder64, Yes //no parameter", "2:1=none, page, 3, Encoder64, Yes //no parameter\n"},
        {"1:74=Mod:Unit, strange, 0, strange, No", "1:74=Mod:Unit, none, 0, Encoder127, No //Module One:Unit\n"},
        {"1:74=Gone:Unit, normal, 0, Continuous7bit, No //", nullptr},
        {"1:74=Mod:Gone, normal, 0, Continuous7bit, No //", nullptr},
        {"300:74=Mod:Unit, normal, 0, Continuous7bit, No //", nullptr},
        {"1:330=none, page, 2, Continuous7bit, No //", nullptr},
        {"1:74=Mod:Unit, normal, -1, Continuous7bit, No //", nullptr},
        {"1:74=Mod:Unit, normal", nullptr},
        {"// Global MidiCC Map", nullptr},
        {"", nullptr},
    };
    const ProductFolders folders;
    Product engine(folders);
    for (const auto& test : cases) {
        AM_MidiAssign assign;
        const bool parsed = MidiAssignMap::parseLine(test.line, assign, engine);
        BOOST_TEST(parsed == (test.written != nullptr), test.line);
        if (parsed && test.written)
            BOOST_TEST(MidiAssignMap::formatAssign(assign, engine) == test.written);
    }
}

// Builds a line just as formatAssign() writes it, so the tests can compare it with the file byte
// for byte.
static std::string getLine(const std::string& parameter) {
    return "1:74=Mod:" + parameter + ", normal, 0, Continuous7bit, No //Module One:" + parameter + "\n";
}

static AM_MidiAssign getAssign(const std::string& parameter, Product& engine) {
    AM_MidiAssign assign;
    BOOST_TEST(MidiAssignMap::parseLine(getLine(parameter).c_str(), assign, engine));
    return assign;
}

BOOST_AUTO_TEST_CASE(a_file_keeps_what_others_have_written_into_it) {
    const ProductFolders folders;
    Product engine(folders);
    MidiAssignMap map;
    const AM_FilePath path("/support/map.txt");
    const std::string file = folders.data + "Support/map.txt";
    // The count is static and goes on over all maps and tests, so only its growth can be checked.
    const int writes = MidiAssignMap::getFileWriteCount();
    const auto write = [&] { BOOST_TEST(map.writeFile(*engine.getFilesystem(), path, engine)); };

    // Reading a missing file fails, but the map stays usable and the first write creates the file
    // with its heading.
    BOOST_TEST(!map.readFile(*engine.getFilesystem(), path, engine));
    write();
    BOOST_TEST(folders.read(file) == "// Global MidiCC Map\n\n\n");

    // Page lines, a remark, a carriage return and an assignment to a module that this engine
    // doesn't have: writing must leave them all untouched and in place.
    const std::string start = "Page1:Main, 0, 2, 0, 0\r\nPage3:cut, 1\n# the filter\n",
                      newer = "1:7=New:Gone, normal, 0, Encoder64, No //\n", wide = getLine("Wide") + "\n";
    // The garbage at the end has no line break. Writing adds one, so that a later assignment
    // starts on its own line.
    folders.write(file, start + getLine("Unit") + newer + getLine("Step") + wide + "\xFF\xFE garbage");
    BOOST_TEST(map.readFile(*engine.getFilesystem(), path, engine));
    BOOST_TEST(map.isSaved());
    const std::string end = wide + "\xFF\xFE garbage\n";
    // Indices count the assignments that could be parsed: Unit 0, Step 1, Wide 2. The line of the
    // unknown module has none. Pitch takes over the place of Unit in the file.
    map.replaceAssign(0, getAssign("Pitch", engine));
    BOOST_TEST(!map.isSaved());
    write();
    BOOST_TEST(folders.read(file) == start + getLine("Pitch") + newer + getLine("Step") + end);
    // Takes away Step, as the unknown module's line before it isn't counted.
    map.removeAssign(1);
    write();
    BOOST_TEST(folders.read(file) == start + getLine("Pitch") + newer + end);
    map.addAssign(getAssign("Fixed", engine));
    write();
    BOOST_TEST(folders.read(file) == start + getLine("Pitch") + newer + end + getLine("Fixed"));
    BOOST_TEST(map.isSaved());
    BOOST_TEST(MidiAssignMap::getFileWriteCount() == writes + 4);

    std::filesystem::resize_file(folders.path / file, 2'000'000'000); // no assignments, and no disk
    BOOST_TEST(!map.readFile(*engine.getFilesystem(), path, engine));

    // A write that fails leaves the map unsaved but still raises the count.
    map.setNumberOfMIDIassigns(0);
    BOOST_TEST(!map.writeFile(*engine.getFilesystem(), "/nowhere/map.txt", engine));
    BOOST_TEST(!map.isSaved());
    BOOST_TEST(MidiAssignMap::getFileWriteCount() == writes + 5); // editors read the table anew
}

BOOST_AUTO_TEST_CASE(processes_that_share_a_file_keep_each_others_changes) {
    const ProductFolders folders;
    Product engine(folders);
    const AM_FilePath path("/support/map.txt");
    const std::string file = folders.data + "Support/map.txt";
    folders.write(file, getLine("Unit") + getLine("Step") + getLine("Pitch"));
    MidiAssignMap maps[2]; // each stands for a process
    for (MidiAssignMap& map : maps)
        map.readFile(*engine.getFilesystem(), path, engine);

    // The first map's write leaves Step, Pitch, Wide. The second then drops Step and adds Fixed,
    // which gives Pitch, Wide, Fixed. The first map writes once more without having seen Fixed,
    // and must neither lose it nor bring anything back.
    maps[0].removeAssign(0);
    maps[0].addAssign(getAssign("Wide", engine));
    maps[1].removeAssign(1);
    maps[1].addAssign(getAssign("Fixed", engine));
    for (MidiAssignMap* map : {&maps[0], &maps[1], &maps[0]})
        map->writeFile(*engine.getFilesystem(), path, engine);
    BOOST_TEST(maps[1].getNumberOfMIDIassigns() == 3);
    BOOST_TEST(folders.read(file) == getLine("Pitch") + getLine("Wide") + getLine("Fixed"));
}

BOOST_AUTO_TEST_CASE(a_full_map_refuses_and_a_parameter_leaves_with_all_its_assignments) {
    MidiAssignMap map;
    AM_MidiAssign assign;
    for (int i = 0; i < 1023; ++i) {
        // Parameter 7 gets the assignments 0, 1 and 5. Two neighbours show whether removal skips
        // the one that moves up. 1023 less 3 leaves 1020, with 1019 as the last valid index.
        assign.parameter = i < 2 || i == 5 ? 7 : i + 100;
        BOOST_TEST_REQUIRE(map.addAssign(assign));
    }
    BOOST_TEST(!map.addAssign(assign));
    map.removeAssignsOfParameter(7);
    BOOST_TEST(map.getNumberOfMIDIassigns() == 1020);
    BOOST_TEST(!map.findAssignByParameter(7));
    BOOST_TEST(!map.removeAssign(1020));
    BOOST_TEST(!map.removeAssign(-1));
}

BOOST_AUTO_TEST_SUITE_END()
