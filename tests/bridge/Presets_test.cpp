/*
 * Checks the life of presets: finding, loading, stepping, saving and naming them. The fixture
 * writes three small presets to a temporary product folder, and a test then opens a studio on it,
 * which reads them from disk. Results are judged from several sides: the sound and name that the
 * user sees, the texts stored in the engine, the program name at the host, and the editor's record
 * of messages, questions and error boxes. In that record a line with 62 follows a change of folder
 * and one with 61 a change of preset. Single modules and tunings go through the same calls, with
 * the name of their list.
 */
#include "bridge/Studio.h"

#include "nks/NKS_Data.h"
#include "storage/ModulePresetList.h"
#include "support/FullDisk.h"
#include "support/NksFile.h"
#include "support/SomebodyElse.h"

#include <cmath>
#include <numeric>

namespace {

// The extra lines go between the first line and the section of OSC1, so they can hold a directive
// or a whole section for another module.
std::string presetText(int tune, const std::string& more = "") {
    return "#AM=Quillane\n" + more + "#cm=OSC1\nTune=" + std::to_string(tune) + ".00\n";
}

// Copies the number as it lies in memory. VST 3 presets store their numbers with the lowest byte
// first, so this fits machines that do the same.
template <class Number> std::string bytes(Number number) {
    return {reinterpret_cast<const char*>(&number), sizeof number};
}

/// A VST 3 preset with these chunks.
std::string vst3Preset(const std::vector<std::pair<std::string, std::string>>& chunks) {
    // The header takes 4 + 4 + 32 + 8 = 48 bytes, the contents follow it, and the list comes last.
    // Chunks of 3 and 10 bytes therefore start at 48 and 51, and the list starts at 61. Its
    // position is the header's last field, at byte 40.
    std::string data, list = "List" + bytes(static_cast<int32_t>(chunks.size()));
    for (const auto& [id, content] : chunks) {
        list += id + bytes<int64_t>(48 + data.size()) + bytes<int64_t>(content.size());
        data += content;
    }
    return "VST3" + bytes<int32_t>(1) + std::string(32, 'A') + bytes<int64_t>(48 + data.size()) + data + list;
}

// Made anew for each test case. The presets are written before a studio exists, so its first look
// at the folder finds them. The folder is declared before the studio and is therefore destroyed
// after it.
struct PresetStudio {
    PresetStudio() {
        write("A.v2o", presetText(1));
        write("B.v2o", presetText(2));
        write("Pads/Warm/C.v2o", presetText(3));
    }
    void write(const std::string& name, const std::string& content) {
        folder.write(folder.data / "Presets/Quillane" / name, content);
    }
    std::string read(const std::string& name) { return folder.read(folder.data / "Presets/Quillane" / name); }
    bool exists(const std::string& name) { return std::filesystem::exists(folder.data / "Presets/Quillane" / name); }

    Studio& open() {
        // A second call destroys the running studio before it makes the next one, as if the
        // program had been started again. References into the old one are invalid from then on.
        studio.emplace("Presets");
        return *studio;
    }
    /// Loads the preset of the current folder with this file name.
    bool load(const std::string& fileName, bool keepName = false) {
        const size_t dot = fileName.rfind('.');
        // The file may have been written after the list was read, so the list is refreshed first.
        // A file that still isn't listed ends the test, so a result of false means that loading
        // itself was refused.
        studio->view.reloadCurrentFolder(nullptr);
        const PresetListItem* const item =
            studio->view.doesPresetExist(fileName.substr(0, dot), fileName.substr(dot + 1).c_str(), nullptr);
        BOOST_REQUIRE(item);
        // Drops what the editor has recorded so far. What a test finds there afterwards comes from
        // this load alone.
        studio->editor.take();
        return studio->view.loadPresetFile(*item, nullptr, keepName);
    }
    /// Tune and name of the sound, as the user sees them.
    std::string getSound() {
        const int tune = static_cast<int>(studio->get("OSC1", "Tune"));
        return std::to_string(tune) + " " + studio->view.getPresetDisplayName(nullptr) + "." +
               studio->view.getPresetSuffix(nullptr);
    }

    ProductFolder folder;
    std::optional<Studio> studio;
};

} // namespace

BOOST_FIXTURE_TEST_SUITE(Presets, PresetStudio)

BOOST_AUTO_TEST_CASE(modules_of_a_kind_share_their_presets) {
    // Numbers at the end and the part behind a slash are left out, and both envelopes share one
    // kind. The last two cases come back whole, although one has a slash and the other consists of
    // digits.
    const std::pair<const char*, const char*> cases[] = {
        {"Amp Envelope 2", "Envelope"}, {"Mod Envelope", "Envelope"}, {"OSC1/Sub", "OSC"}, {"LFO12", "LFO"},
        {"Presets", "Presets"},         {"VCC Tuning", "VCC Tuning"}, {"A1/", "A1/"},      {"12", "12"}};
    for (const auto& [name, kind] : cases)
        BOOST_TEST(AM_View_Interface::getModuleKind(name) == kind);
}

BOOST_AUTO_TEST_CASE(the_project_remembers_the_folder_of_its_preset) {
    Studio& first = open();
    BOOST_REQUIRE(first.view.getModulePresetRoot("Presets"));
    BOOST_TEST(first.view.getModulePresetRoot("Presets")->getDisplayName() == "Local");
    first.view.setModulePresetFolder(first.view.getModulePresetRoot("Presets")->findByName("Warm"), "Presets");
    BOOST_TEST(first.editor.take() == Strings{"0 62 0 Presets"}, boost::test_tools::per_element());
    BOOST_TEST(load("C.v2o"));
    BOOST_TEST(getSound() == "3 C.v2o");
    // The engine stores the whole path from the root down, here with Pads, although Warm was found
    // by its name alone.
    BOOST_TEST(first.getText("PFold") == "Local/Pads/Warm");
    BOOST_TEST(first.getText("PFile") == "C.v2o");
    first.view.rescanPresets("Presets");
    BOOST_TEST(first.view.getCurrentPresetFolder("Presets")->getDisplayName() == "Warm");

    // Stands for the editor of a reopened project. Nobody chooses a folder in it, so it can know
    // Warm and C only from what the first one left in the engine.
    AM_View_Interface second(first.host);
    second.setupPageParameters(first.editor);
    second.getPatchLocation("Presets", 0);
    BOOST_TEST(second.getCurrentPresetFolder("Presets")->getDisplayName() == "Warm");
    BOOST_TEST(second.getPresetItems("Presets")->getName() == "C");
    second.presentPresetChanged();
    BOOST_TEST(second.getPresetDisplayName(nullptr) == "C");
}

BOOST_AUTO_TEST_CASE(every_kind_of_file_loads_and_whatever_is_none_changes_nothing) {
    open();
    write("host.fxp", std::string(60, 'x') + presetText(4));
    // The loader has to find the right chunk by its name, since another one comes first. In it, 4
    // bytes stand before the text; in the next file it is a block of 4 + 172 = 176 bytes.
    write("three.vstpreset", vst3Preset({{"Cont", "..."}, {"Comp", bytes<int32_t>(40) + presetText(5)}}));
    write("two.vstpreset", vst3Preset({{"Comp", "VstW" + std::string(172, 'x') + presetText(6)}}));
    NKS_Data data = createNksData("#pgm=Hardware\n" + presetText(7));
    write("nks.nksf", writeNksFile(folder, data));
    const std::string whole = vst3Preset({{"Comp", bytes<int32_t>(40) + presetText(9)}});
    // Replaces the position of the list, 8 bytes at 40, by the largest number there is. Adding a
    // length to it would overflow, so a check of the form "position + length <= size" wouldn't
    // hold.
    const std::string farList = std::string(whole).replace(40, 8, bytes<int64_t>(INT64_MAX));
    // Contents that stay empty belong to files written above. That is why the file called empty
    // holds a blank. Of the damaged ones, short.vstpreset has a complete header, but its list
    // would start at 48 + 4 + 32 = 84, behind its 60 bytes. The last one holds a proper text and
    // is refused all the same.
    const struct {
        const char* name;
        std::string content, sound; // an empty sound: it doesn't load
    } cases[] = {
        {"A.v2o", presetText(1), "1 A.v2o"},
        {"host.fxp", "", "4 host.fxp"},
        {"three.vstpreset", "", "5 three.vstpreset"},
        {"two.vstpreset", "", "6 two.vstpreset"},
        {"nks.nksf", "", "7 nks.nksf"},
        {"LOUD.V2O", presetText(8), "8 LOUD.V2O"},
        {"empty.v2o", " ", ""},
        {"picture.v2o", "\x89PNG\r\n", ""},
        {"short.fxp", std::string(60, 'x'), ""},
        {"short.nksf", "RIFF", ""},
        {"short.vstpreset", whole.substr(0, 60), ""},
        {"far.vstpreset", farList, ""},
        {"tiny.vstpreset", vst3Preset({{"Comp", "VstW"}}), ""},
        {"old.aupreset", presetText(9), ""},
    };
    // Moves on only when a file loads. After a refused file the sound must still be the one from
    // the last success, not the initial one.
    std::string sound = getSound();
    for (const auto& test : cases) {
        if (!test.content.empty())
            write(test.name, test.content);
        const Strings before = {studio->getText("PFile"), studio->host.programName};
        BOOST_TEST(load(test.name) == !test.sound.empty(), test.name);
        if (!test.sound.empty()) {
            sound = test.sound;
            BOOST_TEST(studio->editor.take() == Strings{"0 61 0 Presets"}, boost::test_tools::per_element());
            BOOST_TEST(studio->getText("PFile") == test.name);
            BOOST_TEST(studio->host.programName + "." + studio->view.getPresetSuffix(nullptr) == test.name);
        } else {
            BOOST_TEST(studio->editor.take().empty());
            BOOST_TEST((Strings{studio->getText("PFile"), studio->host.programName}) == before,
                       boost::test_tools::per_element());
        }
        BOOST_TEST(getSound() == sound, test.name);
        // The user hears of what can't be read.
        studio->view.pumpMessages();
        // Emptied for the next file, so that each refusal has to bring exactly one box of its own.
        const Strings boxes = std::exchange(studio->editor.boxes, {});
        BOOST_TEST(boxes.size() == (test.sound.empty() ? 1u : 0u));
        BOOST_TEST((boxes.empty() || boxes[0].starts_with("Not loaded: \"" + std::string(test.name) + "\"")));
    }
}

BOOST_AUTO_TEST_CASE(a_preset_can_leave_the_name_alone) {
    open();
    BOOST_TEST(load("A.v2o"));
    // The directive lets the sound change while name and file stay those of A, both in the editor
    // and at the host.
    write("D.v2o", presetText(9, "#patchname=no\n"));
    BOOST_TEST(load("D.v2o"));
    BOOST_TEST(getSound() == "9 A.v2o");
    BOOST_TEST(studio->host.programName == "A");
    studio->view.setModulePresetFolder(studio->view.getModulePresetRoot(nullptr)->findByName("Warm"), nullptr);
    write("Pads/Warm/D.v2o", presetText(9, "#patchname=no\n"));
    BOOST_TEST(load("D.v2o"));
    // The file was loaded from Warm, but there is no A.v2o there. Storing the new folder with the
    // old file name would point to nothing.
    BOOST_TEST(studio->getText("PFold") + "/" + studio->getText("PFile") == "Local/A.v2o"); // one that exists
    studio->view.setModulePresetFolder(nullptr, nullptr);

    // This file names a preset itself. With keepName set, neither that name nor the file's own may
    // replace A, and the editor isn't told of a new preset.
    write("E.v2o", presetText(8, "#cm=PCore\nPFile=Inside.v2o\n"));
    studio->editor.take();
    BOOST_TEST(load("E.v2o", true));
    BOOST_TEST(getSound() == "8 A.v2o");
    BOOST_TEST(studio->editor.take().empty());
}

BOOST_AUTO_TEST_CASE(stepping_goes_round_all_folders_past_junk_and_damage) {
    write("B2.v2o", "no preset");
    write("Empty/x.txt", "");
    write("Pads/Warm/D.v2o", presetText(4));
    Studio& opened = open();
    ModulePresetList& list = *opened.view.getModulePresetList("Presets");
    BOOST_TEST(list.setTag(*opened.view.doesPresetExist("B", "v2o", nullptr), "Junk", true));

    // Walks the given number of steps and collects the names shown on the way, in either
    // direction.
    const auto walk = [&](bool forward, int steps) {
        Strings names;
        for (; steps > 0; --steps) {
            BOOST_TEST((forward ? opened.view.goNextPreset(nullptr) : opened.view.stepPreset(nullptr)));
            names.push_back(opened.view.getPresetDisplayName(nullptr));
        }
        return names;
    };
    // The order is A, B, B2, then C and D in Pads/Warm. B is tagged as junk, B2 can't be loaded
    // and the folder Empty has no presets, so after A comes C, and after D it starts again with A.
    BOOST_TEST(walk(true, 5) == (Strings{"A", "C", "D", "A", "C"}), boost::test_tools::per_element());
    BOOST_TEST(walk(false, 3) == (Strings{"A", "D", "C"}), boost::test_tools::per_element());
    opened.editor.showsJunk = true;
    // From C backwards B2 is still passed over, since it is damaged, but B now counts.
    BOOST_TEST(walk(false, 2) == (Strings{"B", "A"}), boost::test_tools::per_element());
    // Five, three and two steps make ten. The files that were passed over have left no undo step
    // of their own.
    BOOST_TEST(opened.editor.undoSteps == 10);
    opened.editor.undoOpen = true; // the step of a gesture takes it along
    walk(true, 1);
    BOOST_TEST(opened.editor.undoSteps == 10);
    BOOST_TEST(opened.editor.undoOpen);

    // With no preset left anywhere a step must fail and end, instead of going round for ever, and
    // the sound of the last successful step stays.
    std::filesystem::remove_all(folder.data / "Presets/Quillane");
    opened.view.reloadCurrentFolder(nullptr);
    BOOST_TEST(!opened.view.goNextPreset(nullptr));
    BOOST_TEST(!opened.view.stepPreset(nullptr));
    BOOST_TEST(getSound() == "2 B.v2o");
}

BOOST_AUTO_TEST_CASE(from_the_initial_sound_the_first_step_already_gives_another_one) {
    write("default.v2o", presetText(5)); // the last one of its folder
    Studio& opened = open();
    opened.view.presentPresetChanged();
    BOOST_TEST(opened.view.getPresetDisplayName(nullptr) == "initialize");
    // The initial sound belongs to the entry called default. The step therefore starts behind it,
    // and as it is the last one of its folder, the next is C in Pads/Warm. Starting in front of it
    // would load the same sound again.
    BOOST_TEST(opened.view.getCurrentPreset(nullptr) == opened.view.doesPresetExist("default", "v2o", nullptr));
    BOOST_TEST(opened.view.goNextPreset(nullptr));
    BOOST_TEST(opened.view.getPresetDisplayName(nullptr) == "C");
}

BOOST_AUTO_TEST_CASE(the_editor_shows_the_name_that_came_with_the_sound) {
    open();
    const std::string longName(100, 'n');
    // What the editor showed, what came stored with the sound and what the host calls the program,
    // against the name that must win. A host may shorten a name, so "A sound with a long..." still
    // means the stored one. In "Pad Vol. 2" the dot starts no suffix. The two rows of n are 59 + 4
    // = 63 and 63 characters long and agree with the beginning of the longer name shown, which is
    // kept. "Bass" is also the beginning of "Bass Long", but far too short to have been cut off.
    const struct {
        std::string shown, stored, program, expected;
    } cases[] = {
        {"Old.v2o", "Bass.nksf", "", "Bass.nksf"},
        {"Old.v2o", "Bass.nksf", "Bass", "Bass.nksf"},
        {"Old.v2o", "Bass.nksf", "Lead", "Lead.fxp"}, // the host's name wins
        {"Old.v2o", "A sound with a long name.v2o", "A sound with a long...", "A sound with a long name.v2o"},
        {"Old.v2o", "Pad Vol. 2", "", "Pad Vol. 2.v2o"},
        {"Old.v2o", "", "", "initialize.fxp"},
        {"Old.v2o", "....host", "...", "initialize.fxp"},
        {longName + ".v2o", std::string(59, 'n') + ".v2o", std::string(63, 'n'), longName + ".v2o"},
        {"Bass Long.v2o", "Bass.v2o", "", "Bass.v2o"},
    };
    for (const auto& test : cases) {
        const size_t dot = test.shown.rfind('.');
        studio->view.setPresetDisplayName(test.shown.substr(0, dot), test.shown.substr(dot), nullptr);
        studio->view.view_setParameter(studio->find("PCore", "PFile"), AM_ParameterValue(test.stored));
        studio->host.programName = test.program;
        studio->editor.updates = 0;
        studio->host.marks.markPreset();
        studio->view.pumpMessages();
        BOOST_TEST(studio->view.getPresetDisplayName(nullptr) + "." + studio->view.getPresetSuffix(nullptr) ==
                   test.expected);
        BOOST_TEST(studio->editor.updates == 1);
    }
    studio->host.programName = "Renamed";
    // Only the program name is marked this time, as when the user renames the program in the host.
    // It must be enough to change the name shown.
    studio->host.marks.markProgramName();
    studio->view.pumpMessages();
    BOOST_TEST(studio->view.getPresetDisplayName(nullptr) == "Renamed");
}

// Saving

BOOST_AUTO_TEST_CASE(saving_asks_before_it_replaces_and_can_keep_a_copy) {
    open();
    studio->set("OSC1", "Tune", 5);
    CapturedLog log;
    BOOST_TEST(studio->view.savePresetFile("Bass: Lead?*", "Presets", false));
    BOOST_TEST(log.take().find("Changed 3 characters to '_': Bass_ Lead__") != std::string::npos);
    BOOST_TEST(studio->editor.take() == (Strings{"0 62 0 Presets", "0 61 0 Presets"}),
               boost::test_tools::per_element());
    BOOST_TEST(getSound() == "5 Bass_ Lead__.v2o");
    BOOST_TEST(studio->host.programName == "Bass_ Lead__");
    const std::string file = "Bass_ Lead__.v2o", first = read(file);
    // A wrong name is put in first. As the load below keeps the name, the right one can only come
    // from the text of the file.
    studio->view.view_setParameter(studio->find("PCore", "PFile"), AM_ParameterValue("Other.v2o"));
    BOOST_TEST(load(file, true));
    BOOST_TEST(studio->getText("PFile") == file); // it knows its own name

    // The order matters: these are the numbers that the editor's reply takes, 0 to 2.
    enum { LeaveAlone, KeepCopy, Overwrite };
    int saved = 0;
    // The file exists, so the call returns false and leaves a question behind. The reply is taken
    // out before it is called, which lets the next round notice if no new question was asked. The
    // callback counts the saves that were carried out.
    const auto save = [&](int tune, int answer) {
        studio->set("OSC1", "Tune", tune);
        BOOST_TEST(!studio->view.savePresetFile("Bass_ Lead__", "Presets", false, false, [&] { ++saved; }));
        BOOST_REQUIRE(studio->editor.reply);
        std::exchange(studio->editor.reply, nullptr)(answer);
    };
    save(6, LeaveAlone);
    BOOST_TEST(saved == 0);
    BOOST_TEST(read(file) == first);
    save(7, KeepCopy);
    const std::string second = read(file);
    save(8, KeepCopy);
    BOOST_TEST(saved == 2);
    // The file held 5 at first. The save of 7 moves that to bak0, and the save of 8 moves the 7 to
    // bak1. The last one overwrites the 8 without a copy, so there is no bak2.
    BOOST_TEST(read(file + ".bak0") == first);
    BOOST_TEST(read(file + ".bak1") == second);
    save(9, Overwrite);
    BOOST_TEST(!exists(file + ".bak2"));
    BOOST_TEST(load(file));
    BOOST_TEST(getSound() == "9 Bass_ Lead__.v2o");

    write("Elsewhere.v2o", presetText(1)); // by another instance, since the list was read
    // The list doesn't know this file, so the question can only come from a look at the disk
    // itself.
    BOOST_TEST(!studio->view.savePresetFile("Elsewhere", nullptr, false));
    BOOST_TEST(studio->editor.questions.back() == "Elsewhere");
    BOOST_TEST(studio->view.savePresetFile("Elsewhere", nullptr, true));
}

BOOST_AUTO_TEST_CASE(a_preset_remembers_its_first_author) {
    write("Ours.v2o", "/*@meta\n\nAuthor:\n'Quillane'\n\n*/\n" + presetText(1));
    open();
    BOOST_TEST(load("Ours.v2o"));
    // The file tells its author only in the comment at its top. Saving a copy must carry that name
    // over as the author.
    BOOST_TEST(studio->view.savePresetFile("Copy", nullptr, true));
    BOOST_TEST(studio->getText("MetaA") == "Quillane");
    studio->view.view_setParameter(studio->find("PCore", "MetaA"), AM_ParameterValue("Ada"));
    BOOST_TEST(studio->view.savePresetFile("Mine", nullptr, true));
    BOOST_TEST(load("Mine.v2o"));
    BOOST_TEST(studio->getText("MetaA") == "Ada");
    // The user has put in a name of his own, so the one before it moves here, together with the
    // file from which the sound was taken.
    BOOST_TEST(studio->getText("MidiA") == "Quillane");
    BOOST_TEST(studio->getText("MidiP") == "Copy.v2o");
}

BOOST_AUTO_TEST_CASE(a_failed_save_leaves_everything_as_it_was) {
    open();
    BOOST_TEST(load("A.v2o"));
    studio->editor.take();
    studio->set("OSC1", "Tune", 11);
    const std::string before = read("B.v2o");
    // Tries to save and expects that sound, names and the editor's record are as before. Returns
    // the reason, which is the text behind the last colon of the error box.
    const auto fails = [&](const char* name) {
        BOOST_TEST(!studio->view.savePresetFile(name, "Presets", true));
        BOOST_TEST(getSound() == "11 A.v2o");
        BOOST_TEST(studio->getText("PFile") == "A.v2o");
        BOOST_TEST(studio->host.programName == "A");
        BOOST_TEST(studio->editor.take().empty());
        // The user hears of each failure: which file, where, and why.
        studio->view.pumpMessages();
        BOOST_REQUIRE(studio->editor.boxes.size() == 1);
        const std::string box = std::exchange(studio->editor.boxes, {})[0];
        BOOST_TEST(box.starts_with("Not saved: \"" + std::string(name)));
        BOOST_TEST(box.find(folder.data.string()) != std::string::npos);
        return box.substr(box.rfind(": ") + 2);
    };
    for (const int format : {AM_Save_PresetText, AM_Save_HostProgram, AM_Save_NKS}) {
        // Without this folder the NKS format would fail for another reason than the full disk.
        std::filesystem::create_directories(folder.data / "NKS");
        studio->view.setSaveFormat(format);
        // Limits the disk for one round only, so the next format starts without it.
        const FullDisk disk(1000);
        BOOST_TEST((fails("B") == "File too large." || format == AM_Save_NKS)); // which needs more than the disk
    }
    BOOST_TEST(read("B.v2o") == before);
    BOOST_TEST(!exists("B.fxp"));
    studio->view.setSaveFormat(AM_Save_PresetText);
    fails("");
    // Asks, because B exists. The reply is answered below, when the disk has become too small for
    // the copy.
    studio->view.savePresetFile("B", "Presets", false);
    {
        const FullDisk disk(10);
        std::exchange(studio->editor.reply, nullptr)(1); // the copy can't be written
        BOOST_TEST(!studio->view.backUpPreset("B", "Presets"));
    }
    studio->view.pumpMessages();
    // Two failures before one pump share a box: it names the first file and counts the rest.
    BOOST_TEST(std::exchange(studio->editor.boxes, {}).at(0).starts_with("Not saved: \"B.v2o.bak0\" and 1 more"));
    BOOST_TEST(read("B.v2o") == before);
    std::filesystem::remove_all(folder.data / "Presets/Quillane");
    BOOST_TEST(fails("B") == "No such file or directory.");
}

BOOST_AUTO_TEST_CASE(who_may_not_write_the_installation_finds_his_sounds_again) {
    const SharedInstallation installation;
    // The shipped preset lies in the installation. What the user saves goes to a folder of his
    // own, also when it has the name of a shipped one.
    const std::filesystem::path shipped = installation.data / "Presets/Quillane/A.v2o";
    const std::filesystem::path mine = installation.path / "share/orvi/Presets/Quillane/Mine.v2o";
    installation.write(shipped, presetText(1));
    const auto save = [&](const char* name, int tune) {
        studio->set("OSC1", "Tune", tune);
        const bool isSaved = studio->view.savePresetFile(name, "Presets", true);
        studio->view.pumpMessages();
        BOOST_TEST(std::exchange(studio->editor.boxes, {}).size() == (isSaved ? 0u : 1u));
        return isSaved;
    };
    installation.play([&] {
        open();
        BOOST_TEST(save("Mine", 5));
        BOOST_TEST(save("A", 6));
        // Closes the studio inside of the play, not with the fixture afterwards. The second play
        // opens a new one, which can know the sounds only from the disk.
        studio.reset();
    });
    installation.play([&] {
        open();
        BOOST_TEST(load("A.v2o"));
        // Both files called A exist now, with tunings 1 and 6. The user's own wins in the list,
        // while the shipped one still has its old content, as the end of the test confirms.
        BOOST_TEST(getSound() == "6 A.v2o");
        const std::string before = installation.read(mine);
        {
            const FullDisk disk(1000);
            BOOST_TEST(!save("Mine", 7));
        }
        BOOST_TEST(installation.read(mine) == before);
        BOOST_TEST(load("Mine.v2o"));
        BOOST_TEST(getSound() == "5 Mine.v2o");
        studio.reset();
    });
    BOOST_TEST(installation.read(shipped) == presetText(1));
}

BOOST_AUTO_TEST_CASE(a_host_program_has_the_header_that_hosts_read) {
    open();
    studio->set("OSC1", "Tune", 7);
    studio->view.setPresetDisplayName("Brass", "v2o", nullptr);
    const std::string image = studio->view.getFxpProgram();
    // Reads four bytes with the highest first, as the format stores them. The cast matters: a
    // signed byte above 127 would fill the upper bits with ones.
    const auto number = [&](size_t position) {
        uint32_t value = 0;
        for (int i = 0; i < 4; ++i)
            value = value << 8 | static_cast<unsigned char>(image[position + i]);
        return value;
    };
    BOOST_TEST(image.substr(0, 4) + image.substr(8, 4) + image.substr(16, 4) == "CcnKFPChQuil");
    // The size field doesn't count itself and the four bytes in front of it, hence 8 less. The
    // length at 56 counts only the content, which starts at 60.
    BOOST_TEST(number(4) == image.size() - 8);
    BOOST_TEST(number(24) == 79);
    // The name has a fixed field of 28 bytes, so "Brass" is followed by 23 zeros. The file saved
    // below must carry the new name there and not this one.
    BOOST_TEST(image.substr(28, 28) == "Brass" + std::string(23, '\0'));
    BOOST_TEST(number(56) == image.size() - 60);

    studio->view.setSaveFormat(AM_Save_HostProgram);
    BOOST_TEST(studio->view.savePresetFile("Horn", nullptr, true));
    BOOST_TEST(read("Horn.fxp").substr(28, 5) == std::string("Horn\0", 5));
    // Changed on purpose before loading, so that the 7 can only come from the file.
    studio->set("OSC1", "Tune", 0);
    BOOST_TEST(load("Horn.fxp"));
    BOOST_TEST(getSound() == "7 Horn.fxp");
}

BOOST_AUTO_TEST_CASE(an_nks_preset_comes_back_with_its_author_and_categories) {
    open();
    studio->view.setSaveFormat(AM_Save_NKS);
    BOOST_TEST(!studio->view.savePresetFile("Hardware", "Presets", false)); // without the folder
    std::filesystem::create_directories(folder.data / "NKS");
    studio->set("OSC1", "Tune", 7);
    const auto setText = [&](const char* parameter, const char* text) {
        studio->view.view_setParameter(studio->find("PCore", parameter), AM_ParameterValue(text));
    };
    setText("MetaA", "Ada");
    setText("MetaCat", "Pads:Warm");
    BOOST_TEST(studio->view.savePresetFile("Hardware", "Presets", false));
    // This format has a folder of its own. The file appears there and not among the presets.
    BOOST_TEST(!exists("Hardware.nksf"));
    const std::string file = folder.read(folder.data / "NKS/Hardware.nksf");
    NKS_Data data;
    NKS_File::load(file, data);
    BOOST_TEST(data.soundInfo.getStringProperty(&SoundInfoChunkProperty::NAME) == "Hardware");
    BOOST_TEST(data.soundInfo.getStringProperty(&SoundInfoChunkProperty::AUTHOR) == "Ada");
    BOOST_TEST(data.pluginState.starts_with("#pgm=Hardware\n"));
    BOOST_TEST(!studio->view.savePresetFile("Hardware", "Presets", false)); // which asks

    // Copied among the presets, where load looks for it. Author, categories and tuning are cleared
    // first, so what is found afterwards was read from the file.
    write("Hardware.nksf", file);
    setText("MetaA", "");
    setText("MetaCat", "");
    studio->set("OSC1", "Tune", 0);
    BOOST_TEST(load("Hardware.nksf"));
    BOOST_TEST(getSound() == "7 Hardware.nksf");
    BOOST_TEST(studio->getText("MetaA") == "Ada");
    BOOST_TEST(studio->getText("MetaCat") == "Pads:Warm");
}

BOOST_AUTO_TEST_CASE(a_module_has_presets_of_its_own) {
    open();
    AM_View_Interface& view = studio->view;
    view.getPatchLocation("LFO1", 2);
    BOOST_REQUIRE(view.getCurrentPresetFolder("LFO1"));
    studio->set("LFO1", "Rate", 20);
    // Read back from the engine, so the comparison below doesn't depend on 20 being stored
    // unchanged.
    const float rate = studio->get("LFO1", "Rate");
    view.selectModule("LFO1/Rate");
    BOOST_TEST(view.saveCurrentPreset("Slow", false));
    studio->set("LFO1", "Rate", 90);
    // Changed after the preset was saved and outside of its module. Loading the preset must bring
    // back the rate and leave this alone.
    studio->set("OSC1", "Tune", 5);
    BOOST_REQUIRE(view.getPresetItems("LFO1"));
    BOOST_TEST(view.loadPresetFile(*view.getPresetItems("LFO1"), "LFO1"));
    BOOST_TEST(studio->get("LFO1", "Rate") == rate);
    BOOST_TEST(studio->get("OSC1", "Tune") == 5);
    BOOST_TEST(view.getPresetDisplayName("LFO1") == "Slow");
    BOOST_TEST(view.getPresetDisplayName("Presets") == "...");
    BOOST_TEST(studio->get("PCore", "SelMod") == 0);
}

BOOST_AUTO_TEST_CASE(tunings_go_into_the_table_behind_their_name) {
    open();
    AM_View_Interface& view = studio->view;
    // These are cents, so the notes become 1 and 60.5. The two files after it have "tun" at the
    // end of their names but hold no tuning; if they are listed, each must fail with an error box.
    folder.write(folder.data / "Tunefiles/High.tun", "[Tuning]\nnote 0=100\nnote 60=6050\n");
    folder.write(folder.data / "Tunefiles/Neptun", "the planet");
    folder.write(folder.data / "Tunefiles/Scale.tun", "! renamed.scl\n 12\n 16/15\n 9/8\n");
    const std::string list = view.getTuningLocation(view.findParameter("VCC", "MTunN"));
    BOOST_TEST(list == "VCC Tuning");
    BOOST_TEST(view.getTuningLocation(nullptr) == "not applicable");
    BOOST_REQUIRE(view.getPresetItems(list.c_str()));
    // The first entry of the list stands for no tuning. The one behind it is High, and the loop
    // goes on from there.
    const PresetListItem& none = *view.getPresetItems(list.c_str());
    const int mode = studio->find("VCC", "MTunS"), table = studio->find("VCC", "MTunT");
    BOOST_TEST(view.loadPresetFile(*none.getNext(true), list.c_str()));
    for (const PresetListItem* item = none.getNext(true)->getNext(true); item; item = item->getNext(true)) {
        BOOST_TEST(!view.loadPresetFile(*item, list.c_str()));
        view.pumpMessages();
        const Strings boxes = std::exchange(studio->editor.boxes, {});
        BOOST_TEST((boxes.size() == 1 && boxes[0].find("no tuning") != std::string::npos));
    }
    BOOST_TEST(view.getParameterValue(mode).number() == 1);
    const std::string state = view.getStateInfo(list.c_str());
    // The state is the bare table: 128 notes of 4 bytes each. Anything of another length is
    // refused below.
    BOOST_TEST(state.size() == 512);
    BOOST_TEST(view.getParameterValue(table).bytes() == state);
    BOOST_TEST(view.getParameterValue(studio->find("VCC", "MTunN")).text() == "");
    BOOST_TEST(view.getPresetDisplayName(list.c_str()) == "High");

    BOOST_TEST(view.setStateInfo(std::string(512, '\0'), list.c_str()));
    BOOST_TEST(view.getStateInfo(list.c_str()) == std::string(512, '\0'));
    BOOST_TEST(!view.setStateInfo("short", list.c_str()));
    BOOST_TEST(view.loadPresetFile(none, list.c_str()));
    BOOST_TEST(view.getParameterValue(mode).number() == 0);
    BOOST_TEST(view.getPresetDisplayName(list.c_str()) == "");
    // Succeeds without writing the current table: an existing file keeps its content, and a new
    // one is created empty.
    BOOST_TEST(view.savePresetFile("High", list.c_str(), true)); // the file keeps its notes
    BOOST_TEST(folder.read(folder.data / "Tunefiles/High.tun").ends_with("6050\n"));
    BOOST_TEST(view.savePresetFile("New", list.c_str(), true));
    BOOST_TEST(folder.read(folder.data / "Tunefiles/New.tun") == "");
    BOOST_REQUIRE(view.doesPresetExist("New", "tun", list.c_str()));
    // An empty file does load, in contrast to those with foreign content, and puts each note back
    // to its own number, 0 to 127.
    BOOST_TEST(view.loadPresetFile(*view.doesPresetExist("New", "tun", list.c_str()), list.c_str()));
    float usual[128];
    std::iota(std::begin(usual), std::end(usual), 0.f);
    BOOST_TEST(view.getStateInfo(list.c_str()) == std::string(reinterpret_cast<const char*>(usual), sizeof usual));
}

BOOST_AUTO_TEST_CASE(folders_are_made_where_the_user_is) {
    open();
    // The slash is replaced like other characters that a name can't have. The user gets one folder
    // with this name, not a folder inside of Pads.
    BOOST_TEST(studio->view.createPresetFolder("Pads/Warm", "Presets"));
    BOOST_TEST(exists("Pads_Warm"));
    BOOST_TEST(studio->view.createPresetFolder("Pads", "Presets")); // there is one
    BOOST_TEST(!studio->view.createPresetFolder("Pads", "nobody's"));
}

BOOST_AUTO_TEST_CASE(values_can_be_written_as_a_patch_document) {
    open();
    studio->set("OSC1", "Tune", 12);
    studio->set("PCore", "ChLay", 2);
    const AM_JukeboxProperty properties[] = {
        {"OSC1", "Tune", "tune"}, {"PCore", "ChLay", "layout"}, {"PCore", "CPU", "no"}};
    const std::string text = studio->view.exportJukeboxPatch(properties).value_or("");
    // Tune is written scaled to its range, (12 + 24) / 48 = 0.75, but the choice below keeps its
    // plain number 2.
    BOOST_TEST(text.find("\t\t\t<Value property=\"tune\"  type=\"number\" >\n\t\t\t\t0.750000\n\t\t\t</Value>\n") !=
               std::string::npos);
    BOOST_TEST(text.find("\t\t\t\t2\n") != std::string::npos);
    BOOST_TEST(text.find("no") == text.rfind("no"));
    BOOST_TEST(text.ends_with("\t</Properties>\n</JukeboxPatch>"));
    // One unknown parameter is enough to get no document at all, instead of one with a gap.
    const AM_JukeboxProperty unknown[] = {{"OSC1", "None", "x"}};
    BOOST_TEST(!studio->view.exportJukeboxPatch(unknown));

    studio->view.setSaveFormat(AM_Save_Jukebox);
    BOOST_TEST(studio->view.savePresetFile("Values", nullptr, false));
    BOOST_TEST(read("Values.repatch").ends_with("</JukeboxPatch>"));
    // Such a file is an export. It doesn't become the preset of the sound, so the name shown and
    // the host's program name stay as they were.
    BOOST_TEST(studio->view.getPresetDisplayName(nullptr) == "...");
    BOOST_TEST(studio->host.programName == "");
}

/// Else whoever changes and saves one would lose the preset, or what he has saved before. Beside the programs it would
/// shift their numbers. The browser and the arrows go on from the program itself.
BOOST_AUTO_TEST_CASE(a_midi_program_is_saved_to_a_file_of_its_own) {
    write("MIDI Programs/Cello.v2o", presetText(1));
    write("MIDI Programs/Flute.v2o", presetText(2));
    open();
    studio->view.choosePresetFolder(*studio->view.getModulePresetRoot(nullptr)->findByName("MIDI Programs"), nullptr);
    BOOST_TEST(load("Cello.v2o"));
    BOOST_TEST(studio->view.savePresetFile("Cello", nullptr, true));
    const std::string cello = read("MIDI Programs/Cello.v2o");
    // A new studio, so that nothing is remembered from loading and saving Cello as an ordinary
    // file.
    AM_View_Interface& view = open().view;
    // In the first round there is no file of this name yet and saving succeeds. In the second the
    // file from the first is there, so the user is asked and the call returns false.
    for (const bool isThere : {false, true}) {
        BOOST_TEST(studio->engine.setMidiProgram(0, nullptr));
        studio->host.programName = "0:0 Cello";
        view.presentPresetChanged();
        BOOST_TEST(view.getPresetDisplayName(nullptr) == "0:0 Cello");
        view.showFolderOfPreset();
        BOOST_REQUIRE(view.getCurrentPreset(nullptr));
        BOOST_TEST(view.getCurrentPreset(nullptr)->getName() == "Cello");
        BOOST_TEST(view.getSavePath("0:0 Cello", nullptr) != view.getFileOfSound());
        BOOST_TEST(view.savePresetFile("0:0 Cello", nullptr, false) == !isThere);
    }
    // The name in the question already has its colon replaced, as in the name of the file.
    BOOST_TEST(studio->editor.questions == Strings{"0_0 Cello"}, boost::test_tools::per_element());
    BOOST_TEST(read("MIDI Programs/Cello.v2o") == cello);
    BOOST_TEST(exists("0_0 Cello.v2o"));

    BOOST_TEST(studio->engine.setMidiProgram(0, nullptr));
    view.presentPresetChanged();
    view.showFolderOfPreset();
    view.goNextPreset(nullptr);
    BOOST_TEST(view.getPresetDisplayName(nullptr) == "Flute");
    // A sound loaded from this folder as a file goes back there under its own name, but under
    // another name it goes to the root.
    BOOST_TEST(view.getSaveFolderName("Flute", nullptr) == "MIDI Programs");
    BOOST_TEST(view.getSaveFolderName("Bright", nullptr) == "Local");
    std::filesystem::create_directories(folder.data / "NKS"); // where a copy for NKS hosts goes
    view.setSaveFormat(AM_Save_NKS);
    BOOST_TEST(view.savePresetFile("Flute", nullptr, true));
    view.setSaveFormat(AM_Save_PresetText);
    // The copy for NKS hosts must not count as the new home of the sound.
    BOOST_TEST(view.getSaveFolderName("Flute", nullptr) == "MIDI Programs");
    std::filesystem::remove(folder.data / "Presets/Quillane/MIDI Programs/Flute.v2o"); // or it is on another machine
    BOOST_TEST(view.getSaveFolderName("Flute", nullptr) == "Local");
    view.externSetPresetName("Warm"); // by the host: there is no such file
    BOOST_TEST(view.getSaveFolderName("Warm", nullptr) == "Local");
}

// The first name begins like that of a MIDI program, two numbers with a colon. The second is what
// remains without them, so taking the numbers off would lead to the wrong file.
BOOST_AUTO_TEST_CASE(a_preset_that_is_called_like_a_midi_program_is_none) {
    for (const char* name : {"Pads/12:30 Train.v2o", "Pads/Train.v2o"}) // copied there by hand
        write(name, presetText(1));
    AM_View_Interface& view = open().view;
    view.setModulePresetFolder(view.getModulePresetRoot(nullptr)->findByName("Pads"), nullptr);
    BOOST_TEST(load("12:30 Train.v2o"));
    BOOST_REQUIRE(view.getCurrentPreset(nullptr));
    BOOST_TEST(view.getCurrentPreset(nullptr)->getName() == "12:30 Train");
    // A new name stays in Pads, the folder of the preset, and isn't sent to the root as it is for
    // a sound from the MIDI programs.
    BOOST_TEST(view.getSaveFolderName("Bell", nullptr) == "Pads");
}

BOOST_AUTO_TEST_SUITE_END()
