/*
 * Checks that states and presets are written as expected and come back unchanged, and that odd,
 * damaged or foreign ones do no more than they should. A small synthesizer with parameters of each
 * kind is filled with telling values, written by getStateText() and read into a second instance,
 * whose values or rewritten state are compared. Other cases feed handwritten text to the reader
 * and check single values, covering defaults, locks, source lists, module presets and binary
 * chunks. Nearly every case builds its own Synth, so nothing carries over.
 */
#include "PresetEngine.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>

namespace {

/// Two oscillators and a filter, with a parameter of each kind.
struct Synth : PresetEngine {
    TestModule *osc1, *osc2, *filter;

    Synth() {
        // Positions matter here: setAll() fills cells 4 and 5, Data and Bytes, directly, and the
        // glide test takes Tune from position 1.
        const std::vector<AM_ParamInfo> oscillator = {
            AM_ParamInfo("Wave", "Wave", AM_Param_Integer, 1, 3, 1).withFlags(AM_ParamFlag_SavedByName),
            AM_ParamInfo("Tune", "Tune", AM_Param_Continuous, -24, 24, 0)
                .withFlags(AM_ParamFlag_Ramped | AM_ParamFlag_Automatable),
            AM_ParamInfo("Dest", "Destination", AM_Param_Reference, -1, 0, -1),
            AM_ParamInfo("Text", "Text", AM_Param_Text, 0, 16, 0),
            AM_ParamInfo("Data", "Data", AM_Param_Data, 0, 8, 0),
            AM_ParamInfo("Bytes", "Bytes", AM_Param_Data, 0, 6, 0).withFlags(AM_ParamFlag_Bytes),
        };
        // The two modulation outputs are named ADSR1 and KeyFollow. In the primary source list
        // they follow none and four controllers, at 5 and 6; in the secondary list they stand
        // alone, at 0 and 1.
        osc1 = add("OSC1: Oscillator1", oscillator, 2);
        osc2 = add("OSC2: Oscillator2", oscillator);
        filter =
            add("VCF0: Filter1",
                {
                    AM_ParamInfo("Src", "Source", AM_Param_Integer, 0, 0, 0).withFlags(AM_ParamFlag_ModSourceSelector),
                    AM_ParamInfo("Src2", "Source2", AM_Param_Integer, 0, 0, 0)
                        .withFlags(AM_ParamFlag_ModSourceSelector | AM_ParamFlag_SecondaryList),
                    AM_ParamInfo("Cut", "Cutoff", AM_Param_Continuous, 0, 100, 50),
                    AM_ParamInfo("Hid", "Hidden", AM_Param_Continuous, 0, 100, 50).withFlags(AM_ParamFlag_Hidden),
                    AM_ParamInfo("Inst", "Instance", AM_Param_Continuous, 0, 100, 50).withFlags(AM_ParamFlag_Instance),
                    AM_ParamInfo("NoSav", "NotSaved", AM_Param_Continuous, 0, 100, 50).withFlags(AM_ParamFlag_NotSaved),
                });
        // Wave begins at 1, so the first name belongs to 1: Sine is 1, Saw Tooth 2 and Square 3.
        for (TestModule* module : {osc1, osc2})
            module->valueNames[0] = {{"Sine"}, {"Saw Tooth"}, {"Square"}};
        start();
        // Written in hexadecimal digits, as "#Vers=10201".
        context.patchVersion = 0x10201;
    }

    // Moves parameters of each kind off their defaults, so that a value lost on the way cannot go
    // unnoticed. Dest holds the id of another parameter, which states write as a name. The text
    // contains the marker of the binary section and a quote, both of which the reader could
    // mistake for its own syntax. Hid keeps its default.
    void setAll() {
        set("OSC1", "Wave", 2);
        set("OSC1", "Tune", -12.34f);
        set("OSC1", "Dest", static_cast<float>(info("VCF0", "Cut").ParamID));
        setText("OSC1", "Text", "four $$$$ '");
        osc1->cells[4].assign({1, 2, 3, 4, 5, 6, 7, 8});
        osc1->cells[5].assign({6, 5, 4, 3, 2, 1});
        set("OSC2", "Wave", 3);
        set("VCF0", "Src", 2);
        set("VCF0", "Src2", 1);
        set("VCF0", "Cut", 99.5f);
        set("VCF0", "Inst", 1);
        set("VCF0", "NoSav", 1);
    }
    void setMeta(AM_CoreParam which, const std::string& text) { paraMan->setCoreText(which, text.c_str()); }

    /// Every value, as one text.
    std::string dump() {
        // Texts and data go in with their whole capacity, so bytes behind a text's terminating
        // zero are compared too. Where has(0x500) holds, only the name is listed and the contents
        // may differ.
        std::string text;
        for (int i = 0; i < paraMan->getNumParams(); ++i) {
            const AM_ParamInfo& info = *paraMan->getInfo(i);
            text += std::string(getModule(info.moduleIndex)->shortId) + ":" + info.shortName + "=";
            if (info.kind() != AM_Param_Complex)
                text += std::to_string(getParameterValue(i, false));
            else if (const char* data = static_cast<char*>(getParameterText(i)); data && !info.has(0x500))
                text += std::string(data, info.capacity());
            text += '\n';
        }
        return text;
    }
};

// Replaces each line feed, so the input should not already contain "\r\n"; that would become
// "\r\r\n".
std::string withLineEnds(const std::string& text, const std::string& lineEnd) {
    std::string result;
    for (char c : text)
        result += c == '\n' ? lineEnd : std::string(1, c);
    return result;
}

// Puts a header of four words before the data: a mark, the size in bytes and two zeros. With
// isReversed the bytes of each header word are turned round, as a machine of the other byte order
// would store them. The data is left as it is, so the caller has to swap it beforehand.
std::string chunk(std::string data, bool isReversed) {
    const uint32_t words[] = {0x414D6263, static_cast<uint32_t>(data.size()), 0, 0};
    std::string header(reinterpret_cast<const char*>(words), sizeof words);
    for (int i = 0; isReversed && i < 16; i += 4)
        std::reverse(header.begin() + i, header.begin() + i + 4);
    return header + data;
}

} // namespace

BOOST_AUTO_TEST_SUITE(Preset)

BOOST_AUTO_TEST_CASE(one_module_is_written_without_its_number) {
    Synth synth;
    synth.setAll();
    synth.setMeta(k_MetaAuthor, "O'Neil");
    synth.setMeta(k_MetaDescription, "AC\\DC */");
    synth.info("OSC1", "Tune").flags |= AM_ParamFlag_Locked;
    // The name has a line end in it, which must not start a new line in the state and comes out as
    // a blank.
    const std::string text = synth.paraMan->getStateText("#pgm=A\nB", {.module = synth.osc1->getObjectIndex()});
    const std::string expected =
        "#pgm=A B\n"
        "/*@meta\n\nAuthor:\n'O\\'Neil'\n\nDescription:\n'AC\\\\DC * /'\n\n*/\n\n"
        "#AM=Quillane\n#Vers=10201\n#Endian=little\n"
        "#nm=7\n#ms=none\n#ms=ModWheel\n#ms=PitchWheel\n#ms=BreathCtrl\n#ms=Expression\n#ms=ADSR1\n#ms=KeyFollow\n"
        "#nv=2\n#mv=ADSR1\n#mv=KeyFollow\n"
        "#cm=OSC\nWave='Saw Tooth'\nTune=-12.34\n#lock=OSC1:Tune\nDest=VCF0:Cut\n"
        "Text=0\nData=1\nBytes=2\n";
    BOOST_TEST(text.substr(0, expected.size()) == expected);
    // Aligned, so that the text part ends with up to three empty lines more.
    const std::string section = "\n\n// Section for ugly compressed binary Data\n// DON'T TOUCH THIS\n\n$$$$78\n?";
    // Gives the position just before the next multiple of four. With an expected size of 100 this
    // is 103, so three line ends are added; with 103 it is 103 again and none is.
    const std::size_t begin = (expected.size() + 4) / 4 * 4 - 1;
    BOOST_TEST(text.substr(expected.size(), begin - expected.size() + section.size()) ==
               std::string(begin - expected.size(), '\n') + section);
    BOOST_TEST(text.ends_with(std::string("\n\0\0", 3)));
}

BOOST_AUTO_TEST_CASE(verbose_texts_read_like_plain_ones) {
    Synth synth;
    synth.setAll();
    const std::string before = synth.dump();
    // Switches to the verbose form after the dump was taken. The dumps compared below are equal
    // only if the reader does not take this setting over.
    synth.set("PCore", "PForm", 2);
    const std::string text = synth.paraMan->getStateText(nullptr);
    BOOST_TEST(text.find("\n/*\n\n\tOscillator1\n\n*/\n\n#cm=OSC1\nWave='Saw Tooth'\t\t\t\t// Wave=Saw Tooth\n"
                         "Tune=-12.34\t\t\t// Tune\nDest=VCF0:Cut\t// Destination\n") != std::string::npos);
    Synth other;
    other.read(text, k_Setting_HostProject);
    // NoSav is not in the state, so it is set by hand to make the dumps comparable.
    other.set("VCF0", "NoSav", 1);
    BOOST_TEST(other.dump() == before);
}

BOOST_AUTO_TEST_CASE(whatever_users_enter_comes_back) {
    // Each text contains something the reader might act on: comment marks, quotes, escapes, script
    // tags, line ends, keys, the binary marker or bytes outside ASCII.
    const char* const texts[] = {"Big $$ Bass",
                                 "a /* b",
                                 "a */ b",
                                 "Don't",
                                 "AC\\DC",
                                 "it's \\'x\\'",
                                 "ends with \\",
                                 "Usage: 'x'",
                                 "Usage:",
                                 "<? rand(1) ?>",
                                 "// x",
                                 "B\xc3\xb6rn \xe9",
                                 "two\nlines",
                                 "a\r\nb",
                                 "#cm=OSC1",
                                 "$$$$12\n?=63",
                                 "\\n \\t \\\\",
                                 "tab\tand  blanks",
                                 "'",
                                 "@meta Author: 'x'",
                                 "*//*",
                                 "\\",
                                 "''''",
                                 "=",
                                 "\x01\x7f\x80\xff"};
    for (const char* text : texts) {
        Synth synth;
        synth.setAll();
        // The same text goes into the meta fields, the file name, the program name and a parameter
        // at once, so each way of quoting meets each text.
        for (AM_CoreParam which :
             {k_MetaAuthor, k_MetaDescription, k_MetaUsage, k_MetaCategories, k_MetaFeatures, k_MetaCharacter})
            synth.setMeta(which, text);
        synth.setText("PCore", "PFile", text);
        // Text has room for 16 bytes, which leaves 15 characters and the terminating zero.
        synth.setText("OSC1", "Text", std::string(text).substr(0, 15));
        const std::string header = std::string("#pgm=") + text;
        const std::string written = synth.paraMan->getStateText(header.c_str());

        Synth other;
        other.read(written, k_Setting_HostProject);
        BOOST_TEST(other.getText("PCore", "PFile") == text);
        // Cut comes late in the state; if a text had ended a quote or comment wrongly, its line
        // would be lost.
        BOOST_TEST(other.get("VCF0", "Cut") == 99.5f, text);
        // Writing the state again compares all fields at once, including the meta texts that are
        // not checked singly.
        BOOST_TEST(other.paraMan->getStateText(header.c_str()) == written, text);

        // A text with its own line feed is left out, because the conversion would change the text
        // itself and not just the line ends around it. An empty string marks this, and the check
        // below then passes without comparing.
        const std::string plain = std::string(text).find('\n') == std::string::npos ? written : "";
        for (const char* lineEnd : {"\r\n", "\r"}) {
            Synth third;
            third.read(withLineEnds(plain, lineEnd), k_Setting_HostProject);
            BOOST_TEST((plain.empty() || third.paraMan->getStateText(header.c_str()) == written), text);
        }
    }

    const std::string longText(2000, 'x');
    Synth synth;
    const int description = synth.info("PCore", "MetaD").ParamID;
    // The description is far longer than the other texts here and must arrive whole, not cut to
    // some fixed size.
    synth.read("#pgm=x\n/*@meta\n\nDescription:\n'" + longText + "'\n\n*/\n\n#AM=Quillane\n", k_Setting_HostProject);
    BOOST_TEST(static_cast<const char*>(synth.paraMan->getParamPointer(description)) == longText);
    const std::string shorter(1000, 'y'); // as a player edits it
    // The edited text is shorter than the one read before, and getText() must show the new one
    // without a rest of the old.
    synth.setText("PCore", "MetaD", shorter);
    BOOST_TEST(synth.getText("PCore", "MetaD") == shorter);
}

BOOST_AUTO_TEST_CASE(values_by_line) {
    // Each text follows "#cm=VCF0\n"; "Cut" is 10 and "Hid", "Inst" and "NoSav" are 1 before.
    const struct {
        const char *what, *text;
        int mode;
        std::vector<std::pair<const char*, float>> expected;
    } cases[] = {
        {"unmentioned parameters take their defaults, but for hidden, instance and unsaved ones",
         "",
         0,
         {{"Cut", 50}, {"Hid", 1}, {"Inst", 1}, {"NoSav", 1}}},
        {"no preset sets those either",
         "Cut=11\nHid=2\nInst=2\nNoSav=2\n",
         0,
         {{"Cut", 11}, {"Hid", 1}, {"Inst", 1}, {"NoSav", 1}}},
        {"a project sets the instance",
         "Cut=11\nHid=2\nInst=2\nNoSav=2\n",
         1,
         {{"Cut", 11}, {"Hid", 1}, {"Inst", 2}, {"NoSav", 1}}},
        {"blanks, comments and an unknown key", "\tCut = 1 2 .5 // Cut=3\nXyz=4\n/* \nCut=5\n */", 0, {{"Cut", 12.5f}}},
        {"a quote does not change the next line", "Xyz='\nCut= 7\n", 0, {{"Cut", 7}}},
        {"out of range", "Cut=1000\n", 0, {{"Cut", 100}}},
        {"no number", "Cut=x\n", 0, {{"Cut", 0}}},
        {"the text ends at the binary section", "Cut=7\n$$$$\nCut=8\n", 0, {{"Cut", 7}}},
        {"a comment without end", "Cut=7\n/* Cut=8\n", 0, {{"Cut", 7}}},
        {"an unknown module takes its lines along", "Cut=7\n#cm=XYZ\nCut=8\n", 0, {{"Cut", 7}}},
        {"no defaults wanted", "#defaults=no\nInst=2\n", 0, {{"Cut", 10}, {"Inst", 1}}},
        {"a script sets a value", "<? Filter1.Cutoff = 33; ?>\n", 0, {{"Cut", 33}}},
        {"sources go by name", "#nm=3\n#ms=none\n#ms=Key Fol\n#ms=Env 1\n#ms=ignored\nSrc=2\n", 0, {{"Src", 5}}},
        {"an unlisted source", "#nm=3\n#ms=none\n#ms=Key Fol\n#ms=Env 1\nSrc=7\n", 0, {{"Src", 0}}},
        {"a second list, with an unknown name",
         "#nv=2000000000\n#mv=unknown\n#mv=KeyFollow\nSrc2=1\n",
         0,
         {{"Src2", 1}}},
        {"a negative list", "#nm=-5\n#ms=ADSR1\nSrc=0\n", 0, {{"Src", 0}}},
    };
    // The value 10 for Cut differs from its default of 50, so a case can tell "left alone" from
    // "set to the default". For the sources, the number in the preset is looked up in the preset's
    // own list first: Src=2 means "Env 1" there, which is ADSR1 and has place 5 here. A name
    // beyond the announced count is ignored, and a number without a name gives 0.
    for (const auto& c : cases) {
        Synth synth;
        synth.set("VCF0", "Cut", 10);
        for (const char* parameter : {"Hid", "Inst", "NoSav"})
            synth.set("VCF0", parameter, 1);
        // Each text begins inside the filter module, so its lines need no module line of their
        // own.
        synth.read(std::string("#cm=VCF0\n") + c.text, c.mode);
        for (const auto& [parameter, value] : c.expected)
            BOOST_TEST(synth.get("VCF0", parameter) == value,
                       c.what << ": " << parameter << " is " << synth.get("VCF0", parameter));
    }
}

BOOST_AUTO_TEST_CASE(no_preset_changes_nothing) {
    Synth synth;
    synth.setAll();
    synth.setMeta(k_MetaAuthor, "Somebody");
    // Writing a state fills in the first author, so this has to happen before the dump is taken.
    synth.paraMan->getStateText(nullptr); // makes her the first author
    const std::string before = synth.dump();
    BOOST_TEST(synth.getText("PCore", "MidiA") == "Somebody");
    // None of these has a "#cm=" line. Without one the text is not taken for a preset, and not
    // even the defaults may be applied or the host be called.
    for (const std::string text : {"", "\n", "Cut=1\nTune=2", "#AM=Quillane\n#Vers=1\n#Endian=little\nCut=1\n", "$$$$",
                                   "<", "/", "#pgm=", "#pgm=x", "/*@meta", "=", "0123456789"}) {
        synth.read(text);
        BOOST_TEST(synth.dump() == before, text);
        BOOST_TEST(synth.hostCalls.empty());
    }
}

BOOST_AUTO_TEST_CASE(of_a_truncated_state_the_beginning_is_read) {
    Synth synth;
    synth.setAll();
    synth.setMeta(k_MetaDescription, "Something");
    const std::string state = synth.paraMan->getStateText("#pgm=x");
    const std::string all = synth.dump();
    Synth other;
    const std::string defaults = other.dump();
    // The position right behind the first "#cm=". A shorter piece names no module and so is read
    // without being checked; it just must not do harm.
    const std::size_t module = state.find("#cm=") + 4;
    // The same instance reads each length in turn. This works because a reading gives unmentioned
    // parameters their defaults, so values from the previous round do not linger.
    for (std::size_t size = 0; size <= state.size(); ++size) {
        other.read(state.substr(0, size), k_Setting_HostProject);
        if (size < module)
            continue;
        for (const auto& [id, parameter] :
             {std::pair("OSC1", "Tune"), std::pair("VCF0", "Cut"), std::pair("OSC2", "Wave")}) {
            const AM_ParamInfo& info = other.info(id, parameter);
            const std::size_t line =
                state.find(std::string("\n") + parameter + "=", state.find(std::string("#cm=") + id));
            const std::size_t end = state.find('\n', line + 1);
            // A value is certain once its line end is included, and has its default while the line
            // has not begun. Between the two nothing is checked: "Tune=-12.34" cut after "-1" is
            // still a number, but a different one.
            if (size > end)
                BOOST_REQUIRE(other.get(id, parameter) == synth.get(id, parameter));
            else if (size <= line)
                BOOST_REQUIRE(other.get(id, parameter) == info.defaultValue);
        }
    }
}

BOOST_AUTO_TEST_CASE(of_many_binary_sections_only_the_last_ones_are_tried) {
    Synth synth;
    synth.setText("OSC1", "Text", "good");
    // Going through c_str() cuts the string at its first zero byte, so the damaged sections can be
    // appended directly behind the text.
    std::string state = synth.paraMan->getStateText(nullptr).c_str(); // without what stands behind the text
    for (int damaged = 0; damaged < 10; ++damaged) {
        Synth other;
        other.read(state);
        // The good section is found with up to seven damaged ones behind it, which makes eight
        // tries. With eight behind it, it is out of reach and the text stays unread.
        BOOST_TEST((other.getText("OSC1", "Text") == "good") == (damaged < 8), damaged << " damaged ones");
        // Appended after the check, so the first round reads the undamaged state.
        state += "$$$$900000 " + std::string(60, 'x');
    }
}

BOOST_AUTO_TEST_CASE(data_of_other_byte_order_and_broken_data) {
    const std::string text = "#cm=OSC1\nText=0\nData=1\nBytes=2\n";
    // The first string is the second with the bytes of each four-byte word turned round: 1 2 3 4
    // becomes 4 3 2 1.
    const std::string words("\4\3\2\1\10\7\6\5", 8), rightWords("\1\2\3\4\5\6\7\10", 8);
    const std::string bytes = "abcdef", hello("hello\0", 6);
    for (bool isReversed : {false, true}) {
        Synth synth;
        // Chunks may follow the text as they are, at the next multiple of four.
        std::string raw = text + std::string(4 - text.size() % 4, '\0');
        // Swapped word by word as well: "hell" becomes "lleh", and the two bytes left over, "o"
        // and the zero, change places.
        const std::string swappedHello("lleh\0o", 6);
        // The chunks stand in the order of the numbers 0, 1 and 2 in the text and without gaps:
        // the first takes 16 + 6 = 22 bytes, and the second starts right there. Bytes are the same
        // in both orders, because that parameter's flag exempts it from swapping.
        raw += chunk(isReversed ? swappedHello : hello, isReversed) +
               chunk(isReversed ? words : rightWords, isReversed) + chunk(bytes, isReversed);
        synth.read(raw);
        BOOST_TEST((std::string(synth.osc1->cells[4].data(), 8) == rightWords));
        BOOST_TEST((std::string(synth.osc1->cells[5].data(), 6) == bytes));
        if (!isReversed)
            BOOST_TEST(synth.getText("OSC1", "Text") == "hello");

        // Cuts the data at each possible place, inside headers as well as contents. Nothing is
        // compared; the reader just has to stay within the given size.
        for (std::size_t size = text.size(); size < raw.size(); ++size)
            synth.read(raw.substr(0, size));
    }
    // Numbers and sizes that lead out of the data, a text without end, and data too large for its parameter
    for (const std::string& data :
         {std::string("AMbc"), chunk("", false), chunk(std::string(16, 'x'), false),
          chunk(std::string(17, '\0'), false), std::string("cbMA\xff\xff\xff\xff........", 16),
          std::string("cbMA\xf0\xff\xff\xff........", 16), std::string(40, 'x')}) {
        // The text is set to "old" and defaults are switched off, so "old" is left only if the
        // chunk was refused. Among the sizes, 0xfffffff0 is the tricky one: adding the 16 bytes of
        // the header gives 0 in 32 bits, which would pass a careless range check.
        Synth synth;
        synth.setText("OSC1", "Text", "old");
        std::string state = "#defaults=no\n#cm=OSC1\nText=0\nData=-1\nBytes=2147483647\n";
        // Adds one to four zeros, so the data starts at a multiple of four and the text is
        // terminated in any case.
        state += std::string(4 - state.size() % 4, '\0') + data;
        synth.read(state);
        BOOST_TEST(synth.getText("OSC1", "Text") == "old");
    }
}

BOOST_AUTO_TEST_CASE(locks_travel_with_projects) {
    Synth synth;
    synth.set("VCF0", "Cut", 20);
    synth.info("VCF0", "Cut").flags |= AM_ParamFlag_Locked;
    const std::string state = synth.paraMan->getStateText(nullptr);
    // A locked parameter keeps its 20 although the preset names another value.
    synth.read("#cm=VCF0\nCut=30\n");
    BOOST_TEST(synth.get("VCF0", "Cut") == 20);

    Synth other;
    // Read as a preset, the state brings its values but not its locks; only the project reading
    // below sets them.
    other.read(state);
    BOOST_TEST(!other.info("VCF0", "Cut").has(AM_ParamFlag_Locked));
    other.read(state, k_Setting_HostProject);
    BOOST_TEST(other.info("VCF0", "Cut").has(AM_ParamFlag_Locked));
    BOOST_TEST(other.get("VCF0", "Cut") == 20);
    // Another version may know and lock more.
    other.read("#cm=VCF0\nCut=30\n#lock=None:Y\n#cm=OSC1\nTune=5\n", k_Setting_HostProject);
    BOOST_TEST(other.get("VCF0", "Cut") == 30);
    BOOST_TEST(other.get("OSC1", "Tune") == 5);
    BOOST_TEST(!other.info("VCF0", "Cut").has(AM_ParamFlag_Locked)); // each project has its own
}

BOOST_AUTO_TEST_CASE(locks_hold_against_presets_and_give_way_to_undo) {
    using enum AM_LockedParameters;
    const std::string value = "#cm=VCF0\nCut=30\n", lock = "#lock=VCF0:Cut\n";
    const struct {
        std::string text;
        AM_LockedParameters locked;
        float expected;
    } cases[] = {{value + lock, Stay, 20},
                 {value, FollowLocked, 20},
                 {value + lock, FollowLocked, 30},
                 {"#cm=OSC1\n" + lock, FollowLocked, 20},
                 {value, Follow, 30}};
    for (const auto& [text, locked, expected] : cases) {
        Synth synth;
        synth.set("VCF0", "Cut", 20);
        synth.info("VCF0", "Cut").flags |= AM_ParamFlag_Locked;
        synth.paraMan->readSetting(text.data(), static_cast<int>(text.size()), k_Setting_Preset, {.locked = locked});
        BOOST_TEST(synth.get("VCF0", "Cut") == expected, text);
        // Whatever happens to the value, the lock itself stays in place.
        BOOST_TEST(synth.info("VCF0", "Cut").has(AM_ParamFlag_Locked));
    }
}

BOOST_AUTO_TEST_CASE(a_module_preset_fits_modules_of_its_kind) {
    Synth synth;
    synth.setAll();
    // Taken from the first oscillator only, so the preset has a module line without a number.
    const std::string preset = synth.paraMan->getStateText(nullptr, {.module = synth.osc1->getObjectIndex()});
    Synth other;
    other.set("VCF0", "Cut", 7);
    // The preset is offered to all objects, with the index telling which one is meant. The cast is
    // needed because the message takes its data as a plain, writable pointer.
    const auto load = [&](TestModule* module) {
        other.host.broadcast(nullptr, 0, AM_Message_ReadModulePreset, module->getObjectIndex(),
                             const_cast<char*>(preset.c_str()));
    };
    load(other.filter); // no oscillator
    BOOST_TEST(other.get("OSC2", "Tune") == 0);
    load(other.osc2);
    BOOST_TEST(other.get("OSC2", "Tune") == -12.34f);
    BOOST_TEST(other.get("OSC2", "Wave") == 2);
    BOOST_TEST(other.getText("OSC2", "Text") == "four $$$$ '");
    BOOST_TEST(other.get("OSC1", "Tune") == 0);
    // Modules that are not addressed do not get defaults either; a whole preset without Cut would
    // have set it to 50.
    BOOST_TEST(other.get("VCF0", "Cut") == 7);
    BOOST_TEST(!other.hostCalls.empty());
}

BOOST_AUTO_TEST_CASE(inactive_modules_can_be_left_out) {
    Synth synth;
    synth.osc2->active = false;
    BOOST_TEST(synth.paraMan->getStateText(nullptr).find("#cm=OSC2") != std::string::npos);
    // Being inactive is not enough to be left out; this setting has to be on as well.
    synth.set("PCore", "PComp", 1);
    const std::string text = synth.paraMan->getStateText(nullptr);
    BOOST_TEST(text.find("#cm=OSC2") == std::string::npos);
    BOOST_TEST(text.find("#cm=VCF0") != std::string::npos);
    BOOST_TEST(synth.paraMan->getStateText(nullptr, {.instanceSettings = false}).find("Inst=") == std::string::npos);
}

BOOST_AUTO_TEST_CASE(a_preset_remembers_where_it_comes_from) {
    Synth synth;
    synth.setMeta(k_MetaAuthor, "Ann");
    // The state itself is not needed here; writing it is what records Ann as the first author.
    synth.paraMan->getStateText(nullptr);
    BOOST_TEST(synth.getText("PCore", "MidiA") == "Ann");
    BOOST_TEST(synth.getText("PCore", "MidiP").empty());
    synth.setText("PCore", "PFile", "Lead.v2o");
    // The change of author comes after the first writing, so the next state must still name Ann as
    // the origin and not Bob.
    synth.setMeta(k_MetaAuthor, "Bob");
    const std::string state = synth.paraMan->getStateText(nullptr);
    // A preset without an origin clears the field, which proves that the name found below comes
    // from the state.
    synth.read("#cm=OSC1\n");
    BOOST_TEST(synth.getText("PCore", "MidiA").empty());
    synth.read(state);
    BOOST_TEST(synth.getText("PCore", "MidiA") == "Ann");
    BOOST_TEST(synth.getText("PCore", "MidiP") == "Lead.v2o");
}

BOOST_AUTO_TEST_CASE(modules_hear_of_the_revision) {
    Synth synth;
    // The modules are told the revision the preset was made with, while the parameter itself holds
    // 4109 afterwards.
    synth.read("#cm=PCore\nRev=2405\n#cm=OSC1\n");
    BOOST_TEST(synth.osc1->revision == 2405);
    BOOST_TEST(synth.get("PCore", "Rev") == 4109);
    // A line of the same name in another module is not the revision, so the modules hear 4109.
    synth.read("#cm=OSC1\nRev=2405\n");
    BOOST_TEST(synth.osc1->revision == 4109);
}

BOOST_AUTO_TEST_CASE(a_preset_can_make_a_module_load_another) {
    Synth synth;
    int level = 0;
    // Without this flag the module would not be told of the change, and the callback would not
    // run.
    synth.info("OSC1", "Tune").flags |= AM_ParamFlag_Notify;
    // Each of the first 11 calls reads another preset that sets Tune and so leads to the next
    // call; the twelfth reads none and ends the chain. Defaults are off in these presets, so they
    // change just the two parameters they name.
    synth.osc1->onChange = [&] {
        if (++level < 12)
            synth.read("#defaults=no\n#cm=OSC1\nTune=" + std::to_string(level) + "\n#cm=VCF0\nCut=9\n");
    };
    synth.read("#cm=OSC1\nTune=20\nWave='Square'\n");
    // One reading from outside and 11 from the callback make 12 calls, so each reading has
    // notified exactly once.
    BOOST_TEST(level == 12);
    BOOST_TEST(synth.get("OSC1", "Wave") == 3); // went on where it was
    // The outer preset does not mention Cut, and must not put the default of 50 over the 9
    // afterwards.
    BOOST_TEST(synth.get("VCF0", "Cut") == 9);
    // The level is back at -1, so each nested reading has been closed again.
    BOOST_TEST(synth.paraMan->getReading().level == -1);
}

BOOST_AUTO_TEST_CASE(glides_end_where_they_were_going) {
    Synth synth;
    synth.render(0, 4);
    AM_ParamInfo& tune = synth.info("OSC1", "Tune");
    // The lock keeps the preset from giving Tune its default of 0, which would hide where the
    // glide was going.
    tune.flags |= AM_ParamFlag_Locked;
    // With false at the end the value is approached in steps, so after a short render the cell is
    // still below 24.
    synth.paraMan->setParam(tune.ParamID, 24, 44100, false);
    synth.render(0, 4);
    const float& cell = *static_cast<float*>(synth.osc1->getParameterPointer(1));
    BOOST_TEST(cell < 24);
    // The text does not mention Tune. Reading it still has to finish the glide, so the cell jumps
    // to the target and does not stay halfway.
    synth.read("#cm=OSC2\n");
    BOOST_TEST(cell == 24);
}

BOOST_AUTO_TEST_SUITE_END()
