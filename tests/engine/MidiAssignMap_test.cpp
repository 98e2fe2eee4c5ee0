#include "engine/Product.h"
#include "storage/Filesystem.h"
#include "storage/PreferencesView.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(AssignmentFile)

BOOST_AUTO_TEST_CASE(lines_come_back_as_they_were) {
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

BOOST_AUTO_TEST_CASE(a_file_is_read_and_written_whole) {
    const ProductFolders folders;
    Product engine(folders);
    MidiAssignMap map;
    const std::string heading = "// Global MidiCC Map\n\n\n";
    const std::string content = heading + "Page1:Main, 0, 2, 0, 0\nPage2:A name of 23 characters, 1, 0, 0, 0\n" +
                                "1:74=Mod:Unit, normal, 0, Continuous7bit, No //Module One:Unit\n";
    const AM_FilePath path("/support/map.txt");
    const std::string file = folders.data + "Support/map.txt";
    const int writes = MidiAssignMap::getFileWriteCount();

    BOOST_TEST(!map.readFile(*engine.getFilesystem(), path, engine));
    BOOST_TEST(map.writeFile(*engine.getFilesystem(), path, engine));
    BOOST_TEST(folders.read(file) == heading);
    std::string damaged = content;
    damaged.insert(damaged.find(", 1, 0"), "!"); // one character too many
    folders.write(file, damaged + "Page3:cut, 1\n1:7=Mod:Gone, normal, 0, Encoder64, No //\n\xFF\xFE garbage\n1:74=Mo");
    BOOST_TEST(map.readFile(*engine.getFilesystem(), path, engine));
    BOOST_TEST(map.writeFile(*engine.getFilesystem(), path, engine));
    BOOST_TEST(folders.read(file) == content);
    BOOST_TEST(MidiAssignMap::getFileWriteCount() == writes + 2);

    AM_PreferencesView* editors = AM_PreferencesView::getInstance("Test");
    BOOST_TEST(editors->loadMidiAssignMap(*engine.getFilesystem(), path, engine));
    BOOST_TEST((editors->getMidiAssignMap().getAssigns() == map.getAssigns()));
    AM_PreferencesView::destroy(editors);

    map.setNumberOfMIDIassigns(0);
    BOOST_TEST(!map.writeFile(*engine.getFilesystem(), "/nowhere/map.txt", engine));
    BOOST_TEST(MidiAssignMap::getFileWriteCount() == writes + 2);
}

BOOST_AUTO_TEST_CASE(processes_that_share_a_file_keep_each_others_changes) {
    const ProductFolders folders;
    Product engine(folders);
    const auto getLine = [](const std::string& parameter) {
        return "1:74=Mod:" + parameter + ", normal, 0, Continuous7bit, No //Module One:" + parameter + "\n";
    };
    const AM_FilePath path("/support/map.txt");
    const std::string file = folders.data + "Support/map.txt";
    folders.write(file, getLine("Unit") + getLine("Step") + getLine("Pitch"));
    MidiAssignMap maps[2]; // each stands for a process
    for (MidiAssignMap& map : maps)
        map.readFile(*engine.getFilesystem(), path, engine);

    AM_MidiAssign assign;
    maps[0].removeAssign(0);
    MidiAssignMap::parseLine(getLine("Wide").c_str(), assign, engine);
    maps[0].addAssign(assign);
    maps[1].removeAssign(1);
    MidiAssignMap::parseLine(getLine("Fixed").c_str(), assign, engine);
    maps[1].addAssign(assign);
    for (MidiAssignMap* map : {&maps[0], &maps[1], &maps[0]})
        map->writeFile(*engine.getFilesystem(), path, engine);
    BOOST_TEST(maps[1].getNumberOfMIDIassigns() == 3);
    BOOST_TEST(folders.read(file) ==
               "// Global MidiCC Map\n\n\n" + getLine("Pitch") + getLine("Wide") + getLine("Fixed"));
}

BOOST_AUTO_TEST_CASE(a_full_map_refuses_and_a_parameter_leaves_with_all_its_assignments) {
    MidiAssignMap map;
    AM_MidiAssign assign;
    for (int i = 0; i < 1023; ++i) {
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
