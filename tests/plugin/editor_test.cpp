/// Opens the editor of the built library the way a host does, and works in it with mouse and keyboard.
#include "host/PluginWindow.h"
#include "host/Vst2Host.h"
#include "host/Vst3Host.h"
#include "plugin/Wrappers.h"
#include "support/Display.h"
#include "support/ProductFolder.h"

#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <random>
#include <set>
#include <thread>

using namespace vst2;

namespace {

constexpr int attack = 27; // the parameter that the test's skin has a knob for

/// A host with a window for the editor. Its window stands in the screen's corner.
struct EditorHost {
    // Prepares the data folder and the hooks before the library is loaded. withShippedSkin keeps
    // the script that comes with the data; otherwise a 400 by 300 page with a single knob replaces
    // it, so that its place is known to the tests. Without canResize the host offers no way to
    // change its window.
    explicit EditorHost(const std::string& plugin, bool withShippedSkin = false, bool canResize = true) {
        const std::filesystem::path folder = product.data / "Data";
        std::filesystem::create_directories(folder);
        std::filesystem::copy(TEST_DATA "/../../data/Quillane.data/Data", folder,
                              std::filesystem::copy_options::recursive);
        if (!withShippedSkin)
            std::ofstream(folder / "Scripts/Quillane.txt")
                << "CONTROL type='Pane' name='Page' bounds='0 0 400 300' parent='root'\n"
                   "CONTROL type='Knob' name='Attack' bounds='100 100 100 100' parent='Page'\n"
                   "PARAMETER control='Attack' port='Knob Value' module='ENV1' parameter='Atk'\n";
        PluginHost::Options options;
        // Keeps the order of all edits but a value just for set, so lastValue survives the end of
        // a gesture. onEdit comes last and finds both records up to date.
        options.editHook = [this](Edit edit, int parameter, float value) {
            edits.emplace_back(edit, parameter);
            if (edit == Edit::set)
                lastValue = value;
            if (onEdit)
                onEdit(edit, parameter, value);
        };
        if (canResize)
            options.sizeHook = [this](int width, int height) { resize(width, height); };
        host = PluginHost::load(plugin, options);
    }

    // Answers the editor's wish for another size. The size is also read back within the call, as
    // hosts do, so that a test can compare what was asked with what the plug-in says at that
    // moment.
    void resize(int width, int height) {
        sizes.emplace_back(width, height);
        sizesInCall.push_back(getSize());
        if (closesWhenAsked)
            host->closeEditor();
        // Null while PluginWindow is still being constructed, so a wish that comes during opening
        // is recorded and nothing more.
        if (window)
            window->resize(width, height);
    }

    std::pair<int, int> getSize() { return host->getEditorSize().value(); }
    // Saves the present sound where the editor looks for presets. The text is cut to begin at
    // "#pgm=", which drops the binary length in front of a VST 3 state.
    void storePreset(const char* name) {
        const std::string state = host->getState();
        const auto folder = product.data / "Presets/Quillane";
        std::filesystem::create_directories(folder);
        std::ofstream(folder / name) << state.substr(state.find("#pgm="));
    }

    // The new window is constructed before an old one would be destroyed, so tests reset the old
    // one first.
    void open() { window = std::make_unique<PluginWindow>(*host); }
    // Plays the host's timer: 100 ms are 20 rounds of idling with 5 ms between them. Needs an open
    // window.
    void run(int milliseconds = 100) {
        display.sync();
        for (int i = 0; i < milliseconds; i += 5) {
            window->idle();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }

    // The keys go through the display and reach the editor as real ones, unlike those of press,
    // which the host hands over by a call.
    void pressAlt(int keycode) {
        display.keyDown(key::Alt);
        display.type(keycode);
        display.keyUp(key::Alt);
        run(40);
    }

    /// Whether the editor uses the key.
    bool press(int character, int virtualKey) {
        if (auto* const vst2Host = dynamic_cast<Vst2Host*>(host.get()))
            return vst2Host->call(toPlugin::editorKeyDown, character, virtualKey) == 1;
        return dynamic_cast<Vst3Host&>(*host).getView()->onKeyDown(char16_t(character), int16_t(virtualKey), 0) ==
               vst3::ok;
    }

    /// 0 is 70 %, each step 10 % more; 3 stands for the user's usual one.
    void setScale(int step) {
        const float value = float(step) / 13;
        if (auto* const vst2Host = dynamic_cast<Vst2Host*>(host.get())) {
            vst2Host->setParameter(findParameter(*vst2Host, "PCore: GUI Scale"), value);
            return;
        }
        auto& vst3Host = dynamic_cast<Vst3Host&>(*host);
        for (int i = 0; i < vst3Host.getController().getParameterCount(); ++i)
            if (vst3::ParameterInfo info; vst3Host.getController().getParameterInfo(i, &info) == vst3::ok &&
                                          std::u16string_view(info.title) == u"PCore: GUI Scale") {
                vst3Host.setParameterById(info.id, value);
                break;
            }
    }

    static int findParameter(Vst2Host& host, const std::string& name) {
        // In VST 2 the names of the engine's own parameters are looked up from this index on,
        // apart from the low indices such as that of the attack.
        constexpr int engineParameters = 10000;
        for (int i = 0; i < 1000; ++i)
            if (host.getParameterName(engineParameters + i) == name)
                return engineParameters + i;
        throw std::runtime_error("no parameter " + name);
    }

    // Declared first and so destroyed last: the folder outlasts the host and the editor that use
    // it.
    ProductFolder product;
    TestDisplay& display = TestDisplay::shared();
    // What the editor says, also while it closes
    bool closesWhenAsked = false;
    std::vector<std::pair<int, int>> sizes, sizesInCall;
    std::vector<std::pair<Edit, int>> edits;
    float lastValue = -1;
    std::function<void(Edit, int, float)> onEdit;
    std::unique_ptr<PluginHost> host;
    // Comes after the host because it refers to it and has to be destroyed before it.
    std::unique_ptr<PluginWindow> window;
};

} // namespace

BOOST_AUTO_TEST_SUITE(Editor)

EVERY_WRAPPER(hosts_learn_its_size_before_and_after_opening) {
    EditorHost editor(plugin);
    // Before it opens, the editor goes by a size of 1042 by 460, whatever the script says; 110 %
    // of it are 1146 by 506. Once open it follows the skin, and 400 by 300 become 440 by 330.
    BOOST_TEST((editor.getSize() == std::pair(1042, 460)));
    editor.setScale(4);
    editor.host->getState(); // the value has arrived
    BOOST_TEST((editor.getSize() == std::pair(1146, 506)));
    editor.open();
    BOOST_TEST((editor.getSize() == std::pair(440, 330)));
    BOOST_REQUIRE(!editor.sizes.empty());
    BOOST_TEST((editor.sizes.back() == std::pair(440, 330)));
    // The plug-in must already report the new size when it asks for it, not just after the host
    // has agreed.
    BOOST_TEST((editor.sizes == editor.sizesInCall));
    editor.window.reset();
}

EVERY_WRAPPER(a_host_may_keep_its_window_as_it_is) {
    EditorHost editor(plugin, false, false);
    editor.open();
    editor.run(20);
    BOOST_TEST((editor.getSize() == std::pair(400, 300)));
    BOOST_TEST(editor.display.countChildren(editor.display.root) > 0u);
}

EVERY_WRAPPER(a_turn_of_a_knob_is_one_edit_for_the_host) {
    EditorHost editor(plugin);
    editor.open();
    editor.run();
    // Drops what opening may have sent, so that the first entry is the press.
    editor.edits.clear();
    const float before = editor.host->getParameter(attack);
    editor.display.move(150, 150);
    editor.display.press();
    editor.display.move(150, 140);
    editor.display.move(150, 110);
    editor.display.release();
    editor.run();
    // Stops the case if there are too few, since the first, second and last entries are read
    // below.
    BOOST_REQUIRE(editor.edits.size() >= 3u);
    BOOST_TEST((editor.edits.front() == std::pair(Edit::begin, attack)));
    BOOST_TEST((editor.edits[1] == std::pair(Edit::set, attack)));
    BOOST_TEST((editor.edits.back() == std::pair(Edit::end, attack)));
    BOOST_TEST(editor.host->getParameter(attack) > before);
    BOOST_TEST(editor.lastValue == editor.host->getParameter(attack));
}

/// Hosts may send back what they have been told, a little late.
BOOST_AUTO_TEST_CASE(an_echo_doesnt_move_a_knob_that_is_held) {
    EditorHost editor(QUILLANE_BUNDLE, true);
    editor.open();
    editor.run();
    editor.display.move(623, 102); // the attack's knob
    editor.display.press();
    editor.display.move(623, 92);
    editor.display.move(623, 62);
    editor.run();
    // The picture is the witness here: it has to stay the same while the button is down, and the
    // same call has to change it after the release.
    const auto held = editor.window->takePicture();
    auto& controller = dynamic_cast<Vst3Host&>(*editor.host).getController();
    // Goes to the controller alone and so is an echo from the host, not an edit of the editor's.
    controller.setParamNormalized(attack, 0);
    editor.run();
    BOOST_TEST((editor.window->takePicture() == held));
    editor.display.release();
    editor.run();
    controller.setParamNormalized(attack, 0);
    editor.run();
    BOOST_TEST((editor.window->takePicture() != held));
}

/// Only what is held is protected from the host.
EVERY_WRAPPER(automation_goes_on_beside_the_fader_that_is_held) {
    EditorHost editor(plugin);
    // Replaces the skin after loading but before opening, which is when the script matters. The
    // box is 320 pixels wide for 16 faders, 20 each: x = 50 is the middle of the first, and y =
    // 150 half its height, hence the 0.5 below. The fifth, from 120 to 140, isn't touched.
    std::ofstream(editor.product.data / "Data/Scripts/Quillane.txt")
        << "CONTROL type='Pane' name='Page' bounds='0 0 400 300' parent='root'\n"
           "CONTROL type='FaderBox16' name='Box' bounds='40 100 320 100' parent='Page'\n"
           "PARAMETER control='Box' port='Value 1' module='ENV1' parameter='Atk'\n"
           "PARAMETER control='Box' port='Value 5' module='ENV1' parameter='Dec'\n";
    PluginHost& host = *editor.host;
    constexpr int decay = attack + 1;
    host.start();
    editor.open();
    editor.run();
    editor.display.move(50, 150);
    editor.display.press();
    editor.run();
    host.render(512); // the host has heard of the press
    // Both get the same automation. The held attack must stay near 0.5, while the decay follows to
    // 0.9.
    for (const int parameter : {attack, decay})
        host.setParameter(parameter, 0.9f);
    host.render(512);
    // A fresh instance that gets the state shows what the engine really holds, apart from what the
    // first host has been told.
    const auto song = PluginHost::load(plugin);
    song->setState(host.getState());
    BOOST_TEST(std::abs(song->getParameter(attack) - 0.5f) < 0.02f);
    BOOST_TEST(std::abs(song->getParameter(decay) - 0.9f) < 0.01f);
    // Lets the check below see whether the release itself reports a value.
    editor.lastValue = -1;
    editor.display.release();
    editor.run();
    BOOST_TEST(host.getParameter(attack) == song->getParameter(attack)); // it reads what sounds
    if (plugin == QUILLANE_BUNDLE)                                       // and hears it: it may go by what it has set
        BOOST_TEST(editor.lastValue == host.getParameter(attack));
    BOOST_TEST((editor.edits.back() == std::pair(Edit::end, attack)));
    // The protection ends with the release, so the same automation gets through now.
    host.setParameter(attack, 0.9f);
    host.render(512);
    BOOST_TEST(std::abs(host.getParameter(attack) - 0.9f) < 0.01f);
}

BOOST_AUTO_TEST_CASE(an_editor_leaves_the_programs_name_as_it_was) {
    EditorHost editor(QUILLANE_LIBRARY);
    editor.host->loadPreset(TEST_DATA "/../../data/Quillane.data/Presets/Quillane/Basses/Cellar Bow.v2o");
    // The state is plain text for this wrapper, so it can be compared from its first character on.
    BOOST_TEST(editor.host->getState().starts_with("#pgm=Cellar Bow\n"));
    editor.open();
    editor.run();
    editor.window.reset();
    BOOST_TEST(editor.host->getState().starts_with("#pgm=Cellar Bow\n"));
}

EVERY_WRAPPER(a_state_of_the_host_ends_what_undo_knows) {
    EditorHost editor(plugin);
    PluginHost& host = *editor.host;
    const std::string song = host.getState();
    host.start();
    editor.open();
    editor.run();
    const float before = host.getParameter(attack);
    // First the host sends back the state that is already there, which must leave the history
    // alone: undo finds the old value and redo the turned one. Then it sends the song from the
    // beginning; the history is gone, and both keys leave the value at that of the song.
    for (const bool isOther : {false, true}) {
        const int x = isOther ? 140 : 150; // no double click
        editor.display.move(x, 150);
        editor.display.press();
        editor.display.move(x, 110);
        editor.display.release();
        editor.run();
        const float turned = host.getParameter(attack);
        BOOST_TEST(turned != before);
        host.setState(isOther ? song : host.getState()); // that one is there already
        editor.run();
        editor.pressAlt(key::U);
        BOOST_TEST(host.getParameter(attack) == before);
        editor.pressAlt(key::R);
        BOOST_TEST(host.getParameter(attack) == (isOther ? before : turned));
        // Takes the redone turn back, so that the second round starts from the same value as the
        // first.
        editor.pressAlt(key::U);
    }
}

/// Some hosts show the editor of an instance before they give it its song's state.
EVERY_WRAPPER(an_open_editor_takes_nothing_from_the_song) {
    // Holds a lock and a GUI scale besides a sound, things that an editor could overwrite with its
    // own when it is open before the state comes.
    const std::string song = toState("#AM=Quillane\n#cm=VCF0\nCut=60\n#lock=VCF0:Cut\n#cm=PCore\nGScale=2\n", plugin);
    for (const bool isTouched : {false, true}) {
        EditorHost editor(plugin, true);
        editor.open();
        editor.run();
        if (isTouched)
            editor.setScale(4);
        editor.run();
        editor.host->setState(song);
        const std::string state = editor.host->getState();
        // Left alone, the editor must keep both entries of the song. After the scale has been set
        // with the editor open, neither of them is expected.
        BOOST_TEST((state.find("#lock=VCF0:Cut") != state.npos) == !isTouched);
        BOOST_TEST((state.find("GScale=2") != state.npos) == !isTouched);
    }
}

BOOST_AUTO_TEST_CASE(a_midi_program_does_so_as_well) {
    EditorHost editor(QUILLANE_LIBRARY);
    editor.host.reset(); // the first instance reads the programs
    const auto programs = editor.product.data / "Presets/Quillane/MIDI Programs";
    std::filesystem::create_directories(programs);
    for (const char* name : {"Slow.v2o", "Slow too.v2o"})
        std::ofstream(programs / name) << "#AM=Quillane\n#cm=ENV1\nAtk=70\n";
    editor.host = PluginHost::load(QUILLANE_LIBRARY);
    PluginHost& host = *editor.host;
    host.start();
    editor.open();
    editor.run();
    // Without this turn there would be nothing to undo, and the keys below would prove nothing.
    editor.display.move(150, 150);
    editor.display.press();
    editor.display.move(150, 110);
    editor.display.release();
    editor.run();
    // A program change to program 0. Both files hold the same attack, so it doesn't matter which
    // of them comes first.
    host.render(64, std::vector<MidiMessage>{{0, {0xC0, 0, 0}}});
    editor.run();
    const float slow = host.getParameter(attack);
    for (const int shortcut : {int(key::U), int(key::R)}) {
        editor.pressAlt(shortcut);
        BOOST_TEST(host.getParameter(attack) == slow);
    }
}

EVERY_WRAPPER(what_the_host_automates_is_shown) {
    EditorHost editor(plugin, true);
    editor.open();
    editor.run();
    const auto before = editor.window->takePicture();
    editor.run();
    // Shows that the picture is still by itself. Otherwise the difference found at the end could
    // come from anything that moves.
    BOOST_TEST((editor.window->takePicture() == before));
    // Uses a thread other than the editor's, as audio threads do. It is joined before the editor
    // runs again, so the two don't overlap here.
    std::thread([&host = *editor.host] {
        host.start();
        host.setParameter(attack, 0.9f);
        host.render(512);
    }).join();
    editor.run();
    BOOST_TEST((editor.window->takePicture() != before));
}

EVERY_WRAPPER(the_host_reads_what_the_hand_has_found) {
    EditorHost editor(plugin);
    editor.open();
    editor.run();
    float found = -1;
    // Reads the parameter from within the begin, the earliest moment at which a host can ask. By
    // then it must already be the value that the press goes on to report.
    editor.onEdit = [&found, &host = *editor.host](Edit edit, int parameter, float) {
        if (edit == Edit::begin)
            found = host.getParameter(parameter);
    };
    editor.host->setParameter(attack, 0.9f); // in VST 3 it isn't in the engine yet, which refuses it now
    editor.display.move(150, 150);
    editor.display.press();
    editor.run();
    BOOST_TEST(found == editor.lastValue); // which a press tells, too
    editor.display.release();
}

EVERY_WRAPPER(the_host_hears_of_a_preset_chosen_in_the_editor) {
    EditorHost editor(plugin, true);
    // The preset is stored with the attack at 1 and the knob then put to 0, so the 1 found later
    // can only have come from the file.
    editor.host->setParameter(attack, 1);
    editor.storePreset("Slow.v2o");
    editor.host->setParameter(attack, 0);
    editor.open();
    editor.run();
    editor.display.move(183, 20); // the next preset
    editor.display.click();
    editor.run();
    BOOST_TEST(editor.host->getParameter(attack) == 1);

    // What the host has set before, and what gets to the engine only now
    editor.host->setParameter(attack, 0.25f);
    editor.display.click();
    editor.run();
    // Processing starts only here, so the 0.25 and the preset chosen after it reach the engine
    // together. The preset is the later one and has to win, in the host's view and in the saved
    // state.
    editor.host->start();
    editor.host->render(512);
    const auto song = PluginHost::load(plugin);
    song->setState(editor.host->getState());
    BOOST_TEST(editor.host->getParameter(attack) == song->getParameter(attack));
}

EVERY_WRAPPER(keys_of_the_host_reach_what_was_touched_last) {
    EditorHost editor(plugin);
    editor.open();
    editor.run();
    // False leaves the key to the host, which may use it for itself, such as the space bar for
    // playing.
    BOOST_TEST(!editor.press(' ', keySpace));
    BOOST_TEST(!editor.press('s', 0));
    BOOST_TEST(!editor.press(0, keyF1 + 2)); // means something only to skin authors
}

EVERY_WRAPPER(keys_of_the_host_type_a_value) {
    EditorHost editor(plugin);
    editor.open();
    editor.run();
    editor.display.move(150, 150);
    // The right button opens the knob's menu, where the letter picks the entry and Return carries
    // it out.
    editor.display.click(3);
    editor.run();
    editor.press('t', 0); // "Type values, arrow keys move on"
    BOOST_TEST(editor.press('\r', keyReturn));
    for (const char letter : std::string("12.5"))
        BOOST_TEST(editor.press(letter, 0));
    BOOST_TEST(editor.press('\r', keyReturn));
    BOOST_TEST(editor.press('\r', keyReturn)); // held: the host has nothing to do with it
    // The typed number is on a scale of 0 to 100, so 12.5 is 0.125 for the host.
    BOOST_TEST(std::abs(editor.host->getParameter(attack) - 0.125f) < 0.001f);
}

EVERY_WRAPPER(keys_of_the_host_reach_an_open_menu) {
    EditorHost editor(plugin, true);
    editor.open();
    // Keeps the pointer away from the menu, so that the pictures don't differ because of something
    // lit up beneath it.
    editor.display.move(600, 440);
    editor.run();
    const auto before = editor.window->takePicture();
    BOOST_TEST(!editor.press(0, keyEscape));
    editor.display.move(1000, 19); // "Size"
    editor.display.click();
    editor.run();
    BOOST_TEST((editor.window->takePicture() != before));
    // An open menu takes letters even if they choose nothing; otherwise the host would act on them
    // behind it. After Escape the same letter is the host's again.
    BOOST_TEST(editor.press('x', 0));
    BOOST_TEST(editor.press(0, keyEscape));
    editor.display.move(600, 440);
    editor.run();
    BOOST_TEST(!editor.press('x', 0));
}

EVERY_WRAPPER(it_closes_in_any_order) {
    EditorHost editor(plugin);
    BOOST_TEST(!editor.host->openEditor(0)); // without a window
    editor.host->closeEditor();
    for (int i = 0; i < 3; ++i) {
        editor.open();
        editor.run(20);
        const auto parent = editor.display.createWindow(0, 0, 100, 100);
        // Asks for a second editor while the first is still open. It must succeed, and what
        // follows must bear losing the parent's window.
        BOOST_TEST(editor.host->openEditor(parent));
        editor.display.destroyWindow(parent); // the host's window goes before the editor
        editor.host->idleEditor();
        editor.window.reset();
    }
    // Makes resize close the editor in the middle of the call in which the editor asks for its
    // size, while open is still at work.
    editor.closesWhenAsked = true;
    editor.open();
    editor.run(20);
    editor.closesWhenAsked = false;
    editor.window.reset();

    const auto parent = editor.display.createWindow(0, 0, 100, 100);
    editor.host->openEditor(parent);
    editor.host->idleEditor();
    editor.host.reset(); // with its editor open
    // The editor's window has to go with the instance, although nobody has called closeEditor.
    BOOST_TEST(editor.display.countChildren(parent) == 0u);
    editor.display.destroyWindow(parent);
}

namespace {

/// A host that automates whatever no hand holds, from a thread of its own, and a hand that moves all over the page.
struct Storm : EditorHost {
    using Values = std::vector<float>;

    explicit Storm(const std::string& plugin) : EditorHost(plugin, true) {
        onEdit = [this](Edit edit, int parameter, float value) {
            // The automation takes the same lock, so it can't set a parameter between its check of
            // held and this begin.
            const std::lock_guard guard(hands);
            story += (edit == Edit::begin ? " begin " : edit == Edit::end ? " end " : " ") + std::to_string(parameter);
            if (edit == Edit::begin) {
                BOOST_TEST(!held.contains(parameter));
                held.insert(parameter);
                // emplace keeps the first value if a parameter is begun twice in one gesture, so
                // found stays what undo has to bring back, while sent below is overwritten and
                // ends as the last value.
                found.emplace(parameter, host->getParameter(parameter));
            } else if (edit == Edit::end) {
                BOOST_TEST(held.erase(parameter) == 1u);
            } else {
                BOOST_TEST(held.contains(parameter));
                sent[parameter] = value;
                story += " to " + std::to_string(value);
            }
        };
        for (int i = 0; i < host->getNumParameters(); ++i)
            if (host->getParameterName(i) != "VCC: Voice Stack") // has no range
                parameters.push_back(i);
    }

    std::jthread automate() {
        return std::jthread([this](const std::stop_token& stop) {
            std::mt19937 source(1);
            while (!stop.stop_requested()) {
                {
                    // Held from the check until the block is rendered, so that no value for a
                    // parameter is still on its way when a hand takes it. The pause comes after
                    // the lock is given up, to let the hand have its turn.
                    const std::lock_guard guard(hands);
                    const int parameter = parameters[source() % parameters.size()];
                    if (!held.contains(parameter))
                        host->setParameter(parameter, float(source() % 101) / 100);
                    host->render(512);
                }
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        });
    }

    // For what the engine has taken over. readValues renders nothing and so tells what a host sees
    // at once.
    Values getValues() {
        host->render(512); // what waits has arrived
        return readValues();
    }
    Values readValues() {
        Values values;
        for (int i = 0; i < host->getNumParameters(); ++i)
            values.push_back(host->getParameter(i));
        return values;
    }
    // Names the parameter and both values in the message, because the story of the gesture alone
    // wouldn't say which one is off.
    void compare(const Values& values, const Values& expected, const char* when) {
        for (size_t i = 0; i < values.size(); ++i)
            BOOST_TEST(std::abs(values[i] - expected[i]) < 1e-4f, when << ": " << host->getParameterName(int(i))
                                                                       << " is " << values[i] << ", not "
                                                                       << expected[i]);
    }

    void beginGesture() {
        const std::lock_guard guard(hands);
        found.clear();
        sent.clear();
    }
    // One random gesture, done while the automation goes on. It leaves in found and sent what the
    // host has heard of it, and closes a menu that it may have opened.
    void moveSomething() {
        const auto pick = [&](int from, int to) { return from + int(random() % unsigned(to - from)); };
        const int x = pick(10, 1030), y = pick(46, 390); // below the bar, above the piano
        enum { Wheel, Choice, DoubleClick, Drag };
        // Numbers from 0 to 5, where 3, 4 and 5 all become Drag: half of the gestures are drags,
        // and the other kinds get a sixth each.
        const int kind = std::min(pick(0, 6), int(Drag));
        story = std::to_string(kind) + " at " + std::to_string(x) + " " + std::to_string(y) + ":";
        display.move(x, y);
        beginGesture();
        if (kind == Wheel) {
            // One to four steps, each up or down by chance, as buttons 4 and 5 are the wheel in
            // X11.
            for (int i = pick(1, 5); i > 0; --i)
                display.click(4 + int(random() % 2));
            run(600); // the turn of the wheel ends by itself
            return;
        }
        display.press();
        for (int i = kind == Drag ? pick(1, 6) : 0; i > 0; --i) {
            // May end beyond the bar or the piano, since a drag goes on outside the control where
            // it began.
            display.move(pick(0, 1042), pick(0, 460));
            run(10);
        }
        display.release();
        if (kind == DoubleClick) { // a gesture of its own
            run(10);
            // Undo takes back one gesture at a time, so what the first click has changed must not
            // be counted with the second.
            beginGesture();
            display.click();
        }
        run(40);
        display.type(key::Down); // if it was a menu
        // Return picks the entry that the Down key has reached; in the other cases Escape closes
        // the menu without a choice.
        display.type(kind == Choice ? key::Return : key::Escape);
        run(40);
    }

    // A gesture that comes back to where it began counts as none, since its last value equals the
    // one found.
    bool hasMoved() const {
        return std::any_of(sent.begin(), sent.end(),
                           [&](const auto& value) { return value.second != found.at(value.first); });
    }

    std::vector<int> parameters;
    // Recursive, because the test holds it as a pause while run delivers edits, whose handler
    // locks it again on the same thread.
    std::recursive_mutex hands; // whoever moves them
    std::set<int> held;
    std::map<int, float> found, sent; // by the present gesture
    std::string story;                // of it
    // A fixed seed, as in automate: the choices repeat from run to run, though the timing between
    // the threads doesn't.
    std::mt19937 random{2};
};

} // namespace

EVERY_WRAPPER(undo_host_and_editor_agree_in_a_storm) {
    const char* wanted = std::getenv("QUILLANE_STORM_SECONDS");
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(wanted ? std::atoi(wanted) : 5);
    Storm storm(plugin);
    PluginHost& host = *storm.host;
    host.start();
    storm.storePreset("First.v2o");
    const std::string state = host.getState();
    storm.open();
    storm.run();
    std::jthread player = storm.automate();
    int moved = 0;
    // Goes on past the end until three values have moved, so that a short or slow run still checks
    // something.
    while (moved < 3 || std::chrono::steady_clock::now() < end) {
        {
            // Stops the automation, which needs the same lock, until the editor has taken over the
            // fresh state.
            const std::lock_guard pause(storm.hands);
            host.setState(state); // empties the history
            storm.run(40);
        }
        storm.moveSomething();
        if (!storm.hasMoved())
            continue; // the last step can be that of a press before

        const std::lock_guard pause(storm.hands);
        storm.run(40);
        BOOST_TEST(storm.held.empty());
        const Storm::Values after = storm.getValues();
        // Both start as the values after the gesture, so each parameter that the hand hasn't moved
        // must come through undo and redo unchanged. If it found 0.2 and sent 0.7, undone holds
        // 0.2 there and redone 0.7.
        Storm::Values undone = after, redone = after;
        for (const auto& [parameter, value] : storm.sent)
            if (const float before = storm.found.at(parameter); value != before) {
                undone[size_t(parameter)] = before;
                redone[size_t(parameter)] = value;
                ++moved;
            }
        BOOST_TEST_CONTEXT(storm.story) {
            storm.pressAlt(key::U);
            storm.compare(storm.getValues(), undone, "undo");
            storm.pressAlt(key::R);
            storm.compare(storm.getValues(), redone, "redo");
        }
    }
    // Assigning an empty thread asks the old one to stop and waits for it, so nothing automates
    // from here on.
    player = {};
    BOOST_TEST_MESSAGE(moved << " values moved and undone");

    // A preset comes and goes as a whole
    const Storm::Values before = storm.getValues();
    storm.display.move(183, 20);
    storm.display.click();
    storm.run();
    const Storm::Values loaded = storm.getValues();
    BOOST_TEST((loaded != before));
    storm.pressAlt(key::U);
    // Read without rendering a block first: the host must see the old values as soon as the key
    // has been handled.
    storm.compare(storm.readValues(), before, "undone preset"); // at once
    storm.pressAlt(key::R);
    storm.compare(storm.readValues(), loaded, "preset again");

    // The engine's state says the same as the host, and the editor has nothing to change when it is told of it.
    storm.run(3000);
    const auto picture = storm.window->takePicture();
    host.setState(host.getState());
    storm.compare(storm.getValues(), loaded, "the engine");
    storm.run(3000);
    BOOST_TEST((storm.window->takePicture() == picture));
}

/// Some hosts give each window a thread of its own.
BOOST_TEST_DECORATOR(*boost::unit_test::label("threads"))
EVERY_WRAPPER(editors_live_on_several_threads) {
    EditorHost editor(plugin, true);
    const std::unique_ptr<PluginHost> others[] = {PluginHost::load(plugin), PluginHost::load(plugin)};
    // Opens and closes five windows on the calling thread, each idled 20 times with 5 ms between.
    // The window is a local, so the thread that has opened it also closes it.
    const auto openAndClose = [](PluginHost& host, const std::function<void()>& act) {
        for (int i = 0; i < 5; ++i) {
            PluginWindow window(host);
            for (int tick = 0; tick < 20; ++tick) {
                act();
                window.idle();
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
            }
        }
    };
    // Declared after the instances, so the threads are joined before these are destroyed.
    std::vector<std::jthread> threads;
    for (const auto& other : others)
        threads.emplace_back([&] { openAndClose(*other, [] {}); });
    std::mt19937 random(1);
    TestDisplay& display = editor.display;
    // Mouse input comes from this thread alone; the others just open, idle and close.
    openAndClose(*editor.host, [&] { // whichever window is on top
        display.move(int(random() % 1042), int(random() % 460));
        display.click();
    });
}

/// A minute of this is worth a week of use. QUILLANE_STORM_SECONDS makes it longer.
EVERY_WRAPPER(hasty_users_and_busy_hosts_do_no_harm) {
    const char* wanted = std::getenv("QUILLANE_STORM_SECONDS");
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(wanted ? std::atoi(wanted) : 5);
    EditorHost editor(plugin, true);
    PluginHost& host = *editor.host;
    host.start();
    // Takes no lock, unlike the one in Storm: here values, notes and rendering may meet any step
    // of the editor's.
    std::jthread player([&](const std::stop_token& stop) {
        std::mt19937 random(1);
        while (!stop.stop_requested()) {
            host.setParameter(int32_t(random() % 79), float(random() % 101) / 100);
            // The velocity is 0 or 100, and a note-on with velocity 0 counts as a release in MIDI,
            // so about half of the messages let a key go.
            host.render(512, std::array{MidiMessage{0, {0x90, uint8_t(random() % 128), uint8_t(random() % 2 * 100)}}});
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });

    std::mt19937 random(2);
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    const std::string state = host.getState();
    TestDisplay& display = editor.display;
    int held = 0;
    while (std::chrono::steady_clock::now() < end) {
        if (!editor.window)
            editor.open();
        // Asked anew each time, since the scale may have changed or the window been opened again.
        const auto [width, height] = editor.getSize();
        // Twelve equal chances: two to press, one each for release, wheel, key, scale, state and
        // closing, and the remaining four to move the pointer.
        switch (pick(12)) {
        case 0:
        case 1:
            if (!held)
                display.press(held = 1 + pick(3));
            break;
        case 2:
            if (held)
                display.release(std::exchange(held, 0));
            break;
        case 3:
            display.click(4 + pick(2));
            break;
        case 4:
            display.type(9 + pick(90));
            break;
        case 5:
            if (pick(20) == 0)
                editor.setScale(pick(14));
            break;
        case 6:
            if (pick(20) == 0)
                host.setState(state);
            break;
        case 7:
            // One step in 600 on average, 12 times 50. The top of the loop then opens a new
            // window.
            if (pick(50) == 0)
                editor.window.reset();
            break;
        default:
            // Up to 19 pixels past the edges, so that the pointer also leaves the editor.
            display.move(pick(width + 20), pick(height + 20));
        }
        // Two steps out of three go without idling, so several events wait for the editor at once.
        if (editor.window && pick(3) == 0)
            editor.window->idle();
    }
    // The display is shared with other tests, which must not begin with a button down.
    if (held)
        display.release(held);
    player = {};
}

BOOST_AUTO_TEST_SUITE_END()
