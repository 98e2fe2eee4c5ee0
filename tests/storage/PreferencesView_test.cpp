/*
 * Checks how a view keeps preferences: which records it holds and writes, which listeners hear of
 * a change, and how its records meet a file that another process has written meanwhile. Editor
 * opens a view on an empty product folder and passes its own address along as the one who asks. A
 * change goes through setPreference, which can write the file and note the change; the listeners
 * hear of it in the tellListeners call that follows. getInstance gives the same view again for the
 * same name, so Editor has to destroy its view at the end of a test.
 */
#include "foundation/Log.h"
#include "model/ProcessDescription.h"
#include "storage/PreferencesView.h"
#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

namespace {

struct Editor : ProductFolder {
    AM_ProcessDescription description;
    std::filesystem::path file = data / "Support" / "com.orvi.AM_Plugin.Preferences.txt";
    AM_PreferencesView* view = AM_PreferencesView::getInstance("AM_Plugin");

    // Runs before the members and the folder of the base go, so the view is given up while its
    // files are still there.
    ~Editor() { AM_PreferencesView::destroy(view); }

    // The answer is that of setPreference, taken before the listeners run, so nothing they do can
    // change it.
    bool set(const char* group, const char* key, const char* value, int type, bool store, bool notify = false) {
        const bool isStored = view->setPreference(group, key, value, 0, type, description, store, notify, this);
        view->tellListeners(this);
        return isStored;
    }
    void listen(AM_View_IPreferenceListener& listener, const char* group, const char* key) {
        view->registerListenerToPreference(group, key, 0, &listener, this);
    }
    std::string get(const char* group, const char* key) {
        return view->getPreferenceValue(group, key, 0, this).value_or("unknown");
    }
};

struct Listener : AM_View_IPreferenceListener {
    std::string heard;
    std::function<void()> action;

    void notifyPreferenceChanged(const char* key, const char* value) override {
        heard += std::string(key) + "=" + value + " ";
        if (action)
            action();
    }
};

std::string line(const char* text) {
    return std::string("V_PROPERTY name='Preference' id='0' value='") + text + "'\n";
}

} // namespace

BOOST_AUTO_TEST_CASE(preferenceRecords) {
    Editor editor;
    editor.set("AllViews", "Graphics Gamma", "dark", 1, true);
    editor.set("Knob", "Colour", "red", 2, false); // a default of the skin
    editor.set("AudioPrefs", "SmoothMidiCtrls", "LIGHT", 3, true);
    // Setting a key again moves its record to the end, so SmoothMidiCtrls now comes first, here
    // and in the file. The colour of the knob has type 2 and is in neither, though get finds it.
    editor.set("AllViews", "Graphics Gamma", "darker", 1, true);
    BOOST_TEST_REQUIRE(editor.view->getPreferences().size() == 2u);
    BOOST_TEST(editor.view->getPreferences()[0].key == "SmoothMidiCtrls");
    BOOST_TEST(editor.get("Knob", "Colour") == "red");
    BOOST_TEST(editor.get("knob", "Colour") == "unknown");
    BOOST_TEST(editor.read(editor.file) == "V_PROPERTY name='Author' id='0' value=''\n" +
                                               line("AudioPrefs:SmoothMidiCtrls:LIGHT") +
                                               line("AllViews:Graphics Gamma:darker"));

    // Texts beyond 31 bytes are cut, the same way each time.
    const std::string longText = std::string(30, 'x') + "ü";
    // 30 letters and the two bytes of "ü" make 32. A cut at 31 would split the last letter, so it
    // goes as a whole and 30 bytes stay. The second call has to find the record of the first: 2 +
    // 1 = 3.
    editor.set(longText.c_str(), longText.c_str(), longText.c_str(), 1, false);
    editor.set(longText.c_str(), longText.c_str(), longText.c_str(), 1, false);
    BOOST_TEST(editor.view->getPreferences().size() == 3u);
    BOOST_TEST(editor.get(longText.c_str(), longText.c_str()) == std::string(30, 'x'));

    std::string skin;
    editor.view->writeDefaults(skin, &editor);
    BOOST_TEST(skin.ends_with("/\n\nDEFAULT type='Knob' property='Colour' id='0' value='red'"));

    BOOST_TEST(AM_PreferencesView::getInstance("AM_Plugin") == editor.view);
    std::vector<AM_PreferencesView*> others;
    // The editor's own view counts, too: with 31 others there are 32, and the next name gets null.
    while (AM_PreferencesView* other = AM_PreferencesView::getInstance(std::to_string(others.size()).c_str()))
        others.push_back(other);
    BOOST_TEST(others.size() == 31u);
    for (AM_PreferencesView* other : others)
        AM_PreferencesView::destroy(other);
}

BOOST_AUTO_TEST_CASE(preferenceListeners) {
    Editor editor;
    Listener first, second, third, elsewhere;
    editor.set("G", "K", "0", 1, false);
    // The first one is registered twice, yet hears a change once, and taking it off once is
    // enough.
    for (Listener* listener : {&first, &second, &first, &third})
        editor.listen(*listener, "G", "K");
    editor.listen(first, "G", "unknown");
    // Registered under another address than the editor's, so the tellListeners calls in
    // Editor::set pass it by.
    editor.view->registerListenerToPreference("G", "K", 0, &elsewhere, &elsewhere);

    // One that takes itself and the next one off the list while it is told
    first.action = [&] {
        // The second one would be next in turn. It must not be called any more, while the third,
        // behind the gap, still must.
        editor.view->unregisterListenerToPreference("G", "K", 0, &first);
        editor.view->unregisterListenerToPreference("G", "K", 0, &second);
    };
    editor.set("G", "K", "1", 1, false, true);
    editor.set("G", "K", "2", 1, false, true);
    // Changes the value without noting a change, so the third one never hears of 3.
    editor.set("G", "K", "3", 1, false, false);
    BOOST_TEST(first.heard == "K=1 ");
    BOOST_TEST(second.heard == "");
    BOOST_TEST(third.heard == "K=1 K=2 ");
    BOOST_TEST(elsewhere.heard == ""); // its editor can be at work on another thread
    // Changes 1 and 2 were still waiting for this one. It gets a single call, with the value that
    // holds now: 3, although that one was set silently.
    editor.view->tellListeners(&elsewhere);
    BOOST_TEST(elsewhere.heard == "K=3 ");

    editor.set("G", "Default", "0", 2, false);
    editor.listen(third, "G", "Default");
    // Without a group and key this ends both registrations, the one for the preference and the one
    // for the default.
    editor.view->unregisterListener(&third);
    editor.set("G", "K", "4", 1, false, true);
    editor.set("G", "Default", "1", 2, false, true);
    BOOST_TEST(third.heard == "K=1 K=2 ");
}

BOOST_AUTO_TEST_CASE(a_choice_of_the_user_is_kept_where_the_skin_has_a_default) {
    Editor editor;
    Listener listener;
    // The default has type 2 and the choice below type 1. Both records live side by side under one
    // key: a listener registered while there was just the default hears of the choice, and
    // getSkinDefault still finds "short".
    editor.set("Knob", "Travel", "short", 2, false);
    editor.listen(listener, "Knob", "Travel");
    BOOST_TEST(editor.set("Knob", "Travel", "long", 1, true, true));
    BOOST_TEST(listener.heard == "Travel=long ");
    BOOST_TEST(editor.read(editor.file).ends_with(line("Knob:Travel:long")));
    BOOST_TEST(editor.view->getSkinDefault("Knob", "Travel", 0, &editor).value_or("") == "short");
}

BOOST_AUTO_TEST_CASE(preferencesOfTwoProcesses) {
    // A host that gives each instance a process of its own: the file changes while the editor is open.
    Editor editor;
    struct Storage : AM_IPreferencesStorage {
        Editor& editor;
        explicit Storage(Editor& editor) : editor(editor) {}
        // Hands what is loaded to the view and asks it to store at once. The file must stay as it
        // is all the same, or loading would overwrite what it is still reading.
        void setPreference(const char* group, const char* key, const char* value, int id, int kind, bool) override {
            editor.view->setPreference(group, key, value, id, kind, editor.description, true, false);
        }
        const char* getPreference(const char*, const char*, int) override { return nullptr; }
        void setAuthor(const char* text) override { editor.view->setAuthor(text); }
    } storage(editor);
    const std::string author = "V_PROPERTY name='Author' id='0' value='";
    const std::string original = author + "me'\n" + line("G:Mine:0") + line("G:Theirs:0");
    editor.write(editor.file, original);
    BOOST_TEST(AM_Preferences::loadPreferences(editor.description, storage));
    BOOST_TEST(editor.read(editor.file) == original); // loading never writes

    editor.write(editor.file, author + "you'\n" + line("G:Mine:1") + line("G:Theirs:1") + line("G:New:1"));
    // Mine is changed here, so its 2 wins over the 1 in the file. Theirs is untouched here, so the
    // file's 1 stays, as do the new author and New, which this view doesn't know. Mine comes after
    // Theirs because setting it moved it to the end.
    editor.set("G", "Mine", "2", 1, false);
    BOOST_TEST(editor.view->storePreferences(editor.description));
    BOOST_TEST(editor.read(editor.file) == author + "you'\n" + line("G:Theirs:1") + line("G:Mine:2") + line("G:New:1"));
    BOOST_TEST(editor.get("G", "Theirs") == "0"); // a running editor keeps what it works with

    // Defaults of an editor that only now asks for them
    editor.set("G", "New", "0", 1, true);
    editor.set("G", "Newest", "0", 1, true);
    // New is in the file already, so that value wins over the 0 offered as a first value. Newest
    // isn't, so its 0 is written.
    BOOST_TEST(editor.get("G", "New") == "1");
    BOOST_TEST(editor.read(editor.file).find("G:New:1") != std::string::npos);
    BOOST_TEST(editor.read(editor.file).find("G:Newest:0") != std::string::npos);

    // A plain file in place of the folder makes storing impossible, and setPreference has to say
    // so.
    std::filesystem::remove_all(editor.data / "Support");
    editor.write(editor.data / "Support", "not a folder");
    BOOST_TEST(!editor.set("G", "Mine", "3", 1, true));
}
