/*
 * Checks how preferences are stored, offered for choice and passed on between editors and the
 * engine. The tests mostly set a value through the storage of one editor, then tick or reopen and
 * look at what came of it. Editors that are open together share stored values, while defaults from
 * a skin stay with the editor that read it. A tick is often what makes an editor take up a change,
 * so the order of set, tick and check matters.
 */
#include "engine/PreferencesAudio.h"
#include "support/CapturedLog.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(preferences)

static constexpr char pane[] = "CONTROL type='Pane' name='P' bounds='0 0 600 400' parent='root'\n";

BOOST_AUTO_TEST_CASE(typed_values) {
    EditorFixture editor(pane);
    AM_ViewMan& viewMan = editor.viewMan();
    BOOST_TEST(viewMan.getPreferencesStorage().getInt("Test", "number", 0, 7, 1) == 7);
    // The first call has stored its default, so 7 comes back and the new default of 9 is ignored.
    // The same number can be read as text below.
    BOOST_TEST(viewMan.getPreferencesStorage().getInt("Test", "number", 0, 9, 1) == 7);
    BOOST_TEST(viewMan.getPreferencesStorage().getFloat("Test", "size", 0, 9.5f, 1) == 9.5f);
    BOOST_TEST(viewMan.getStringPreference("Test", "number", 0, "", 1) == "7");

    // They are there again after the editor was closed, and in another editor at once.
    viewMan.getPreferencesStorage().setPreference("Test", "number", "8", 0, 1, true);
    editor.close();
    editor.open();
    // The default of 0 differs from the stored 8, so the result can't be the default.
    BOOST_TEST(editor.viewMan().getPreferencesStorage().getInt("Test", "number", 0, 0, 1) == 8);
}

BOOST_AUTO_TEST_CASE(skins_to_choose) {
    EditorFixture one(pane);
    std::vector<AM_PreferenceDescription> list;
    one.viewMan().collectPreferences(list);
    // Without skins to choose from, the entry DefaultSkin is left out and BaseLatencyBuffer16
    // comes first.
    BOOST_TEST(list.size() == 10);
    BOOST_TEST(list[0].key == "BaseLatencyBuffer16");

    for (int i = 0; i < 12; i++)
        one.viewMan().getSkins().add("skin" + std::to_string(i) + ".txt", "Skin " + std::to_string(i), 0, false);
    list.clear();
    one.viewMan().collectPreferences(list);
    BOOST_TEST(list.size() == 11);
    BOOST_TEST(list[0].key == "DefaultSkin");
    // Twelve skins were added, but a preference offers ten choices at most here. The first of them
    // is the default.
    BOOST_TEST(list[0].choices.size() == 10);
    BOOST_TEST(list[0].defaultValue == list[0].choices[0]);
}

BOOST_AUTO_TEST_CASE(skins_of_the_product_behind_many_themes) {
    EditorFixture editor(std::string(pane) + "ALTERNATIVE filename='One.txt' name='One'\n"
                                             "ALTERNATIVE filename='Two.txt' name='Two'\n");
    // Numbers from 10 on all have two digits, so order by name and order by number are the same.
    for (int i = 10; i < 30; ++i)
        editor.write(editor.data / ("Support/Themes/T" + std::to_string(i) + "/Scripts/Quillane.txt"), pane);
    // The editor has to be opened again to find the new theme folders.
    editor.close();
    editor.open();
    std::vector<AM_PreferenceDescription> list;
    editor.viewMan().collectPreferences(list);
    // Twenty themes and two skins of the product compete for ten places. The product keeps its two
    // at the end, which leaves eight for the themes, T10 to T17.
    const std::vector<std::string> expected = {"T10", "T11", "T12", "T13", "T14", "T15", "T16", "T17", "One", "Two"};
    BOOST_TEST(list[0].choices == expected, boost::test_tools::per_element());
}

/// Also in a pane that keeps what it has painted.
BOOST_AUTO_TEST_CASE(smooth_text_in_every_editor) {
    const std::string skin = std::string(pane) +
                             "COLOUR name='black' rgba='000000ff'\nCOLOUR name='white' rgba='ffffffff'\n"
                             "CONTROL type='Pane' name='Own' bounds='0 0 100 40' parent='P'\n"
                             "PROPERTY control='Own' name='useOffscreen' id='0' value='YES'\n"
                             "PROPERTY control='Own' name='colours' id='0' value='black'\n"
                             "CONTROL type='Label' name='L' bounds='0 0 100 40' parent='Own'\n"
                             "PROPERTY control='L' name='colours' id='0' value='white'\n"
                             "PROPERTY control='L' name='labeltext' id='0' value='SOS'\n";
    // Both editors are open throughout, so a change made in one has to reach the other while it
    // runs.
    EditorFixture one(skin), two(skin);
    // Counts the pixels of the label, white on black. Pixels of either pure colour go into
    // numBlack; the rest are blends at the edges of letters, and more than ten of them count as
    // smooth.
    const auto isSmooth = [](const EditorFixture& editor) {
        int numBlack = 0, numGrey = 0;
        for (float y = 0; y < 40; ++y)
            for (float x = 0; x < 100; ++x) {
                const uint32_t pixel = editor.pixel({x, y});
                ++(pixel == 0 ? numBlack : pixel == 0xFFFFFF ? numBlack : numGrey);
            }
        // Without any pure pixel the picture isn't the expected one, and grey alone would pass for
        // smooth text.
        BOOST_TEST(numBlack > 0);
        return numGrey > 10;
    };
    // Going back to true shows that the switch works in both directions, also for the pane that
    // had kept its hard-edged picture.
    for (const bool smooth : {true, false, true}) {
        // Set through the first editor only; the second has to follow with its next tick.
        one.viewMan().getPreferencesStorage().setPreference("AllViews", "Text Antialiasing", smooth ? "YES" : "NO", 0,
                                                            1, true);
        for (EditorFixture* const editor : {&one, &two}) {
            editor->tick();
            BOOST_TEST(isSmooth(*editor) == smooth);
        }
    }
}

BOOST_AUTO_TEST_CASE(defaults_of_two_skins) {
    // The 9 is what comes back when the skin has no such default.
    const auto getSize = [](EditorFixture& editor) { return editor.viewMan().getSkinDefault("Font", "FontSize", 9); };
    EditorFixture one(std::string(pane) + "DEFAULT type='Font' property='FontSize' id='0' value='20'\n");
    EditorFixture two(pane);
    BOOST_TEST(getSize(one) == 20);
    // The 20 from the skin of the other open editor must not show up here.
    BOOST_TEST(getSize(two) == 9);
}

BOOST_AUTO_TEST_CASE(chosen_skin) {
    EditorFixture editor(pane);
    for (const char* name : {"One", "Two"}) {
        // Each skin has a pane named like itself, so finding that pane tells which skin is loaded.
        editor.write(editor.data / "Data/Scripts" / (std::string(name) + ".txt"),
                     std::string("CONTROL type='Pane' name='") + name + "' bounds='0 0 300 200' parent='root'\n");
        editor.viewMan().getSkins().add(std::string(name) + ".txt", name, 0, false);
    }
    editor.viewMan().readDefaultSkin(); // with two skins there is a choice
    AM_IPreferencesStorage& storage = editor.viewMan().getPreferencesStorage();
    storage.setPreference("AllViews", "DefaultSkin", "Two", 0, 1, true);
    // Setting the preference doesn't change the skin at once; the tick does.
    BOOST_TEST(!editor.viewMan().findControl("Two"));
    editor.tick();
    BOOST_TEST(editor.viewMan().findControl("Two"));
    BOOST_TEST(editor.getText("PCore:GFile") == "Two");
    // There is no skin of this name, so the current one stays.
    storage.setPreference("AllViews", "DefaultSkin", "Three", 0, 1, true);
    editor.tick();
    BOOST_TEST(editor.viewMan().findControl("Two"));
}

BOOST_AUTO_TEST_CASE(the_users_name_stays_whatever_the_skin) {
    // The name in the skin serves until the user enters one. After reopening, the skin is read
    // again and still says "A theme", but "Anna" wins.
    EditorFixture editor(std::string(pane) + "V_PROPERTY name='Author' id='0' value='A theme'\n");
    const EditorPreferences& preferences = editor.viewMan().getPreferencesStorage();
    BOOST_TEST(preferences.getAuthor() == std::string("A theme"));
    editor.viewMan().getPreferencesStorage().setAuthor("Anna");
    editor.close();
    editor.open();
    BOOST_TEST(editor.viewMan().getPreferencesStorage().getAuthor() == std::string("Anna"));
}

BOOST_AUTO_TEST_CASE(page) {
    EditorFixture editor("CONTROL type='Pane' name='MainPane' bounds='0 0 300 200' parent='root'\n");
    editor.viewMan().showPreferencesPane(); // the file is missing
    BOOST_TEST(!editor.viewMan().findControl("preferencesPane"));
    editor.write(editor.data / "Data/Scripts/PreferencesMenu.txt",
                 "CONTROL type='Pane' name='preferencesPane' bounds='10 10 50 50' parent='*placeholder*'\n");
    // The second round shows that the page can be opened again after it was hidden, without
    // MainPane getting a second child.
    for (int i = 0; i < 2; i++) {
        editor.viewMan().showPreferencesPane();
        BOOST_TEST(editor.find("preferencesPane").isVisible());
        BOOST_TEST(editor.find("MainPane").getNumChildren() == 1);
        editor.find("preferencesPane").hide();
    }
}

/// Images are read anew when the gamma is another one, and only then.
BOOST_AUTO_TEST_CASE(gamma) {
    EditorFixture first, second;
    // Runs the change while the log is captured and counts how often a reload was announced.
    // Reloads of both editors end up in the same count.
    const auto countReloads = [](auto&& change) {
        CapturedLog log;
        change();
        const std::string text = log.take();
        int count = 0;
        for (size_t at = text.find("RELOAD INITIATED"); at != text.npos; at = text.find("RELOAD INITIATED", at + 1))
            ++count;
        return count;
    };
    const auto set = [&](const char* value) {
        return countReloads([&] {
            // Only the second editor is ticked. The one that makes the change needs no tick to act
            // on it.
            first.viewMan().getPreferencesStorage().setPreference("AllViews", "Graphics Gamma", value, 0, 1, true);
            second.tick();
        });
    };
    // Neutral is in force from the start, so nothing changes.
    BOOST_TEST(set("neutral") == 0);
    BOOST_TEST(set("darker") == 2); // in both editors
    BOOST_TEST(set("darker") == 0);
    BOOST_TEST(countReloads([&] { first.viewMan().loadDefaults(); }) == 0);
    BOOST_TEST(countReloads([&] {
                   // The other way round: the second editor changes the gamma, and the first
                   // learns of it by its tick.
                   second.viewMan().setGraphicsGamma(1);
                   first.tick();
               }) == 2);
}

BOOST_AUTO_TEST_CASE(reach_the_engine_and_back) {
    EditorFixture editor(pane);
    // Asks the engine's side instead of the editor's storage. The text comes back as key and value
    // with a colon between them.
    const auto getEngineValue = [&] {
        std::string text;
        AM_PreferencesAudio::getInstance(*editor.engine.getPluginDescription())->getPreference("SmoothMidiCtrls", text);
        return text;
    };
    editor.viewMan().getPreferencesStorage().setPreference("AudioPrefs", "SmoothMidiCtrls", "SMOOTH", 0, 3, true);
    // The value reaches the engine only after ticks, not within setPreference.
    editor.tick(2);
    BOOST_TEST(getEngineValue() == "SmoothMidiCtrls:SMOOTH");

    editor.viewMan().receiveCom("COM_AUDIO_PREF_STATE_REPORT", "SmoothMidiCtrls:OFF");
    BOOST_TEST(editor.viewMan().getStringPreference("AudioPrefs", "SmoothMidiCtrls", 0, "", 3) == "OFF");
    BOOST_TEST(getEngineValue() == "SmoothMidiCtrls:SMOOTH"); // it isn't told what it has reported
    // There is no colon to part key and value. Nothing is checked afterwards; the call only has to
    // return.
    editor.viewMan().receiveCom("COM_AUDIO_PREF_STATE_REPORT", "nonsense");
}

BOOST_AUTO_TEST_SUITE_END()
