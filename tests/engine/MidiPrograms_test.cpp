/*
 * Checks how preset files become MIDI programs. The folder "MIDI Programs" is bank 0 and its
 * subfolders are the banks from 1 on; within a bank the presets are numbered by name. Controller 0
 * chooses the bank, and setMidiProgram() then loads a program from it, or returns false and leaves
 * the sound as it was. The presets must be written before the engine is created. They give Unit a
 * distinct value where it has to show which one was loaded.
 */
#include "engine/Product.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(MidiPrograms)

BOOST_AUTO_TEST_CASE(programs_are_numbered_by_folder_and_file) {
    const ProductFolders folders;
    folders.writePreset("default.v2o", "0.5");
    folders.writePreset("MIDI Programs/Alpha.v2o", "0.1");
    folders.writePreset("MIDI Programs/Beta.fxp", "0.2");
    folders.writePreset("MIDI Programs/Broken.v2o", "0.9");
    // The empty file replaces the preset just written. It can't be loaded but keeps its number, so
    // Delta is 3 and not 2. The text file gets no number, though it holds valid settings.
    folders.write(folders.presets + "MIDI Programs/Broken.v2o", "");
    folders.writePreset("MIDI Programs/Delta.v2o", "0.4");
    folders.write(folders.presets + "MIDI Programs/notes.txt", "#cm=Mod\nUnit=0.9\n");
    folders.writePreset("MIDI Programs/Pads/Cello.v2o", "0.3");
    folders.write(folders.presets + "MIDI Programs/Pads/notes.txt", "");
    Product first(folders), engine(folders);
    BOOST_TEST(first.get("Unit") == 0.5f); // reading the programs has left nothing behind

    // The steps build on each other: where there is no program, Unit keeps the value of the step
    // before and the name buffer stays empty.
    const struct {
        int bank, program;
        const char* name; // null: there is no such program
        float unit;
    } steps[] = {
        {0, 0, "0:0 Alpha", 0.1f}, {0, 1, "0:1 Beta", 0.2f},  {0, 2, nullptr, 0.2f}, {0, 3, "0:3 Delta", 0.4f},
        {0, 4, nullptr, 0.4f},     {1, 0, "1:0 Cello", 0.3f}, {1, 1, nullptr, 0.3f}, {2, 0, nullptr, 0.3f},
    };
    for (const auto& step : steps) {
        char name[64] = "", file[64];
        // Only selects the bank; nothing is loaded until the program is set.
        engine.turn(0, step.bank);
        BOOST_TEST(engine.setMidiProgram(step.program, name) == (step.name != nullptr));
        BOOST_TEST(engine.get("Unit") == step.unit);
        BOOST_TEST(name == std::string(step.name ? step.name : ""));
        engine.getPresetFileName(file, sizeof file);
        if (step.name)
            BOOST_TEST(file == step.name);
    }

    const std::string cacheFile = folders.presets + "MIDI Programs/Midi.Bank.Cache.txt";
    engine.saveMidiAssignments();
    BOOST_TEST(!std::filesystem::exists(folders.path / cacheFile)); // nothing has changed
    // Learning gives the engine something to save, and the cache of the banks is written along
    // with it. Pads, selected as bank 1, stands there as bank 0, and its 2 files include the text
    // file.
    engine.learn("Unit");
    engine.turn(74, 1);
    engine.saveMidiAssignments();
    BOOST_TEST(folders.read(cacheFile) ==
               "// Cache file that speeds up loading of MIDI Banks\n\n\n#Banks: up to date\nBank 0: Pads (2)\n");
}

BOOST_AUTO_TEST_CASE(a_program_brings_the_texts_of_its_preset) {
    const ProductFolders folders;
    // Long enough to show that a description isn't cut on its way from the file to the parameter.
    const std::string description(900, 'd');
    const std::string path = folders.presets + "MIDI Programs/";
    const auto text = [&](const std::string& meta) {
        return "/*@meta\n" + meta + "*/\n#AM=" + folders.name + "\n#cm=Mod\nUnit=0.5\n";
    };
    folders.write(path + "Alpha.v2o", text("Author:'Ada'\nDescription:'" + description + "'\n"));
    folders.write(path + "Beta.v2o", text("Author:'Bob'\n"));
    Product first(folders), second(folders);
    // Both engines must deliver the texts, not just the one created first. Beta has no
    // description, so Alpha's must be cleared rather than left standing. A null name is allowed
    // when the caller doesn't want it.
    for (Product* const engine : {&first, &second}) {
        BOOST_TEST(engine->setMidiProgram(0, nullptr));
        BOOST_TEST(engine->getText("MetaA") == "Ada");
        BOOST_TEST(engine->getText("MetaD") == description);
        BOOST_TEST(engine->setMidiProgram(1, nullptr));
        BOOST_TEST(engine->getText("MetaA") == "Bob");
        BOOST_TEST(engine->getText("MetaD") == "");
    }
}

BOOST_AUTO_TEST_CASE(hidden_entries_and_what_no_program_change_reaches_are_left_out) {
    const ProductFolders folders;
    // If entries with a leading dot counted, this folder would become bank 1 in place of Bank, and
    // Unit would be 0.9 at the end.
    folders.writePreset("MIDI Programs/.git/config.v2o", "0.9");
    folders.writePreset("MIDI Programs/._000.v2o", "0.9");
    folders.writePreset("MIDI Programs/Bank/A.v2o", "0.5");
    // A program change carries 0 to 127, so of these 130 presets the last two get no number and
    // 128 is refused.
    for (int i = 0; i < 130; ++i)
        folders.writePreset("MIDI Programs/" + std::to_string(1000 + i) + ".v2o", "0.1");
    Product engine(folders);
    BOOST_TEST(engine.setMidiProgram(127, nullptr));
    BOOST_TEST(engine.get("Unit") == 0.1f);
    BOOST_TEST(!engine.setMidiProgram(128, nullptr));
    engine.turn(0, 1);
    BOOST_TEST(engine.setMidiProgram(0, nullptr));
    BOOST_TEST(engine.get("Unit") == 0.5f);
}

BOOST_AUTO_TEST_CASE(what_is_far_too_large_is_no_preset) {
    const ProductFolders folders;
    for (const char* name : {"Alpha.v2o", "Beta.v2o"})
        folders.writePreset("MIDI Programs/" + std::string(name), "0.1");
    // The oversized Alpha is refused but keeps number 0, so Beta is still program 1.
    std::filesystem::resize_file(folders.path / folders.presets / "MIDI Programs/Alpha.v2o", 2'000'000'000); // no disk
    Product engine(folders);
    BOOST_TEST(!engine.setMidiProgram(0, nullptr));
    BOOST_TEST(engine.setMidiProgram(1, nullptr));
}

BOOST_AUTO_TEST_CASE(a_lone_file_is_no_bank) {
    const ProductFolders folders;
    // With a single preset and no subfolder there are no programs, not even number 0. The next
    // case has a single file here too, but a subfolder beside it makes it count.
    folders.writePreset("MIDI Programs/Alpha.v2o", "0.1");
    Product engine(folders);
    BOOST_TEST(!engine.setMidiProgram(0, nullptr));
}

/// Whatever the preset remembers of the place that it was copied from.
BOOST_AUTO_TEST_CASE(a_program_knows_its_own_folder) {
    // The same preset lies in two folders, and its own text names neither. The folder must come
    // from where the file was found.
    const ProductFolders folders;
    for (const char* folder : {"", "Pads/"})
        folders.write(folders.presets + "MIDI Programs/" + folder + "Cello.v2o",
                      "#AM=" + folders.name + "\n#cm=PCore\nPFold=0\nPFile=1\n#cm=Mod\nUnit=0.5\n");
    Product engine(folders);
    for (const auto& [bank, folder] : {std::pair(0, "Local/MIDI Programs"), std::pair(1, "Local/MIDI Programs/Pads")}) {
        // A wrong folder is set before each load, so the expected one can't be left over from the
        // round before. 13 is the 12 characters and the closing zero.
        engine.setParameterText(engine.getParameterIndex("PCore", "PFold"), "Local/Basses", 13);
        engine.turn(0, bank);
        BOOST_TEST(engine.setMidiProgram(0, nullptr));
        BOOST_TEST(engine.getText("PFold") == folder);
    }
}

BOOST_AUTO_TEST_SUITE_END()
