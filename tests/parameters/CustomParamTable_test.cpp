/*
 * Checks how a text file of published parameters decides which parameter a host sees in which slot
 * and under which name. Each case starts an engine with three automatable parameters and a hidden
 * one, writes its file if it has one, loads the table and compares the slots. Then the table is
 * applied to the engine, whose parameters must take over the order and the names and still be
 * found by their own names.
 */
#include "PresetEngine.h"
#include "parameters/CustomParamTable.h"
#include "storage/FileObject.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_CASE(published_parameters_follow_the_file) {
    constexpr int automatable = AM_ParamFlag_Automatable;
    // In slots, published=own stands for a renamed parameter. Lines fill the slots that they name,
    // and the other parameters follow in the free ones: with Alpha in slot 2 and Beta in slot 1,
    // Gamma moves to slot 0.
    const struct {
        const char* what;
        const char* file; // null: none
        const char* slots;
    } cases[] = {
        {"no file", nullptr, "Alpha Beta Gamma"},
        {"a placed and renamed parameter", "0:One:c \"New Name\"\n", "New Name=Gamma Alpha Beta"},
        {"a name that another one has", "0:One:a \"Beta\"\n", "Beta=Alpha Beta Gamma"},
        {"line ends and blanks", " 2:One:a \"A\"\r\n1:One:b:x \"B\"\r\n", "Gamma B=Beta A=Alpha"},
        {"the second line for a slot is ignored", "0:One:b \"B\"\n0:One:c \"C\"\n", "B=Beta Alpha Gamma"},
        {"the second slot for a parameter is ignored", "0:One:b \"B\"\n1:One:b \"C\"\n", "B=Beta Alpha Gamma"},
        {"slots and parameters that do not exist",
         "-1:One:b \"B\"\n3:One:b \"B\"\n99999999999:One:b \"B\"\n0:Two:b \"B\"\n0:One:z \"B\"\n0:One:hid \"B\"\n",
         "Alpha Beta Gamma"},
        {"broken lines", "\n0:One\n0:One:b\n:::\n0:VeryLongId:b \"B\"\n0:One:abcdefghijk \"B\"\n\"\"\"\n",
         "Alpha Beta Gamma"},
        {"a long name", "0:One:a \"123456789012345678901234567890\"", "12345678901234567890123=Alpha Beta Gamma"},
    };
    for (const auto& c : cases) {
        Sandbox sandbox;
        std::filesystem::create_directories(sandbox.path / "plugin/Quillane.data");
        PresetEngine engine;
        engine.add("One: First", {AM_ParamInfo("a", "Alpha", 1, 0, 1, 0).withFlags(automatable),
                                  AM_ParamInfo("b", "Beta", 1, 0, 1, 0).withFlags(automatable),
                                  AM_ParamInfo("hid", "Hidden", 1, 0, 1, 0),
                                  AM_ParamInfo("c", "Gamma", 1, 0, 1, 0).withFlags(automatable)});
        engine.start();
        const int first = engine.info("One", "a").automationIndex;
        BOOST_REQUIRE(first == 0);
        // The base name reappears in the folder and the name of the file below; they have to agree
        // for load to find it.
        std::strcpy(engine.description.fileBaseName, "Quillane");
        if (c.file) {
            AM_Directory support;
            BOOST_REQUIRE(support.setToSpecialFolder(AM_Folder_Support, 0, "orvi", "Quillane") == 0);
            BOOST_REQUIRE(support.replaceFile("com.orvi.Quillane.publicparams.txt", c.file) == 0);
        }
        CustomParamTable table;
        table.init(engine);
        table.load(engine);

        std::string slots;
        // Kept as copies, since applying the table below overwrites the names in the infos.
        std::vector<std::string> ownNames;
        for (int i = 0; i < table.getCount(); ++i) {
            const std::string own = engine.paraMan->getInfo(table.getInternalIDFromPublished(i))->name;
            const std::string shown = table.getNameFromPublished(i);
            slots += (i ? " " : "") + (own == shown ? own : shown + "=" + own);
            ownNames.push_back(own);
        }
        BOOST_TEST(slots == c.slots, c.what);

        engine.paraMan->applyPublishedParameters(table);
        for (int i = 0; i < table.getCount(); ++i) {
            const AM_ParamInfo* info = engine.getParameterInfo(i, true);
            BOOST_TEST(info->automationIndex == i);
            // The info has less room than the table: of the 30 digits in the long name the table
            // keeps 23 and the info 22.
            BOOST_TEST(info->name == table.getNameFromPublished(i).substr(0, 22));
            // Scripts know both names.
            const auto find = [&](const char* name) {
                return engine.paraMan->findParameterInModule(info->moduleIndex, name);
            };
            // When Alpha is published as Beta, the name Beta must still lead to the real Beta: own
            // names win over published ones.
            BOOST_TEST(find(ownNames[i].c_str()) == info->ParamID, c.what);
            BOOST_REQUIRE(find(info->name) >= 0);
            // For that reason the parameter found need not be this one; it just has to show the
            // same name.
            BOOST_TEST(engine.paraMan->getInfo(find(info->name))->name == info->name, c.what);
        }
        BOOST_TEST(table.getInternalIDFromPublished(-1) == 0);
        BOOST_TEST(table.getNameFromPublished(99).empty());
    }
}
