#include "engine/PreferencesAudio.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(preferences)

static constexpr char pane[] = "CONTROL type='Pane' name='P' bounds='0 0 600 400' parent='root'\n";

BOOST_AUTO_TEST_CASE(typed_values) {
    EditorFixture editor(pane);
    AM_ViewMan& viewMan = editor.viewMan();
    BOOST_TEST(viewMan.getIntPreference("Test", "number", 0, 7, 1) == 7);
    BOOST_TEST(viewMan.getIntPreference("Test", "number", 0, 9, 1) == 7);
    BOOST_TEST(viewMan.getFloatPreference("Test", "size", 0, 9.5f, 1) == 9.5f);
    BOOST_TEST(viewMan.getStringPreference("Test", "number", 0, "", 1) == "7");

    // They are there again after the editor was closed, and in another editor at once.
    viewMan.getPreferencesStorage().setPreference("Test", "number", "8", 0, 1, true);
    editor.close();
    editor.open();
    BOOST_TEST(editor.viewMan().getIntPreference("Test", "number", 0, 0, 1) == 8);
}

BOOST_AUTO_TEST_CASE(skins_to_choose) {
    EditorFixture one(pane);
    std::vector<AM_PreferenceDescription> list;
    one.viewMan().collectPreferences(list);
    BOOST_TEST(list.size() == 10);
    BOOST_TEST(list[0].key == "BaseLatencyBuffer16");

    for (int i = 0; i < 12; i++)
        one.viewMan().addScript("skin" + std::to_string(i) + ".txt", "Skin " + std::to_string(i), 0, false);
    list.clear();
    one.viewMan().collectPreferences(list);
    BOOST_TEST(list.size() == 11);
    BOOST_TEST(list[0].key == "DefaultSkin");
    BOOST_TEST(list[0].choices.size() == 10);
    BOOST_TEST(list[0].defaultValue == list[0].choices[0]);
}

BOOST_AUTO_TEST_CASE(reach_the_engine_and_back) {
    EditorFixture editor(pane);
    const auto getEngineValue = [&] {
        std::string text;
        AM_PreferencesAudio::getInstance(*editor.engine.getPluginDescription())->getPreference("SmoothMidiCtrls", text);
        return text;
    };
    editor.viewMan().getPreferencesStorage().setPreference("AudioPrefs", "SmoothMidiCtrls", "SMOOTH", 0, 3, true);
    editor.tick(2);
    BOOST_TEST(getEngineValue() == "SmoothMidiCtrls:SMOOTH");

    editor.viewMan().receiveCom("COM_AUDIO_PREF_STATE_REPORT", "SmoothMidiCtrls:OFF");
    BOOST_TEST(editor.viewMan().getStringPreference("AudioPrefs", "SmoothMidiCtrls", 0, "", 3) == "OFF");
    BOOST_TEST(getEngineValue() == "SmoothMidiCtrls:SMOOTH"); // it isn't told what it has reported
    editor.viewMan().receiveCom("COM_AUDIO_PREF_STATE_REPORT", "nonsense");
}

BOOST_AUTO_TEST_SUITE_END()
