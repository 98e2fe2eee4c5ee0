/// Opens the editor of the built library the way a host does, and works in it with mouse and keyboard.
#include "host/PluginWindow.h"
#include "host/Vst2Host.h"
#include "support/Display.h"
#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

using namespace vst2;

namespace {

constexpr int attack = 27; // the parameter that the test's skin has a knob for

/// A host with a window for the editor. Its window stands in the screen's corner.
struct EditorHost : ProductFolder {
    explicit EditorHost(bool withShippedSkin = false) {
        const std::filesystem::path folder = data / "Data";
        std::filesystem::create_directories(folder);
        std::filesystem::copy(TEST_DATA "/../../data/Quillane.data/Data", folder,
                              std::filesystem::copy_options::recursive);
        if (!withShippedSkin)
            std::ofstream(folder / "Scripts/Quillane.txt")
                << "CONTROL type='Pane' name='Page' bounds='0 0 400 300' parent='root'\n"
                   "CONTROL type='Knob' name='Attack' bounds='100 100 100 100' parent='Page'\n"
                   "PARAMETER control='Attack' port='Knob Value' module='ENV1' parameter='Atk'\n";
        options.requestHook = [this](int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
            return answer(request, index, value, pointer, number);
        };
        host = std::make_unique<Vst2Host>(QUILLANE_LIBRARY, options);
    }

    std::optional<intptr_t> answer(int32_t request, int32_t index, intptr_t value, void* pointer, float number) {
        switch (request) {
        case toHost::canDo:
            return canSizeWindow && std::string_view(static_cast<char*>(pointer)) == "sizeWindow";
        case toHost::sizeWindow:
            sizes.emplace_back(index, int(value));
            if (host)
                sizesInCall.push_back(getSize());
            if (closesWhenAsked)
                host->call(toPlugin::editorClose);
            if (window)
                window->resize(index, int(value));
            return 1;
        case toHost::beginEdit:
            edits.push_back("begin " + std::to_string(index));
            return 1;
        case toHost::endEdit:
            edits.push_back("end " + std::to_string(index));
            return 1;
        case toHost::parameterAutomated:
            edits.push_back("set " + std::to_string(index));
            lastValue = number;
            return 1;
        }
        return {};
    }

    std::pair<int, int> getSize() {
        ERect* rect = nullptr;
        host->call(toPlugin::editorGetRect, 0, 0, &rect);
        return {rect->right - rect->left, rect->bottom - rect->top};
    }
    void open() { window = std::make_unique<PluginWindow>(*host); }
    void run(int milliseconds = 100) {
        display.sync();
        for (int i = 0; i < milliseconds; i += 5) {
            window->idle();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }

    TestDisplay& display = TestDisplay::shared();
    PluginHost::Options options;
    std::unique_ptr<Vst2Host> host;
    std::unique_ptr<PluginWindow> window;
    bool canSizeWindow = true, closesWhenAsked = false;
    std::vector<std::pair<int, int>> sizes, sizesInCall;
    std::vector<std::string> edits;
    float lastValue = -1;
};

int findParameter(Vst2Host& host, const std::string& name) {
    constexpr int engineParameters = 10000;
    for (int i = 0; i < 1000; ++i)
        if (host.getText(toPlugin::getParameterName, engineParameters + i) == name)
            return engineParameters + i;
    throw std::runtime_error("no parameter " + name);
}

} // namespace

BOOST_AUTO_TEST_SUITE(Editor)

BOOST_AUTO_TEST_CASE(hosts_learn_its_size_before_and_after_opening) {
    EditorHost editor;
    BOOST_TEST((editor.host->getEffect().flags & hasEditor));
    BOOST_TEST((editor.getSize() == std::pair(1042, 460)));
    const auto preferences = editor.data / "Support/com.orvi.Quillane.Preferences.txt";
    std::ofstream(preferences) << "V_PROPERTY name='Preference' id='0' value='AllViews:DefaultUISize:200%'\n";
    BOOST_TEST((editor.getSize() == std::pair(2084, 920))); // the user's usual size, until the sound has its own
    const int scale = findParameter(*editor.host, "PCore: GUI Scale");
    editor.host->setParameter(scale, 8.0f / 13); // 5: 150 %
    BOOST_TEST((editor.getSize() == std::pair(1563, 690)));
    editor.open();
    BOOST_TEST((editor.getSize() == std::pair(600, 450)));
    BOOST_REQUIRE(!editor.sizes.empty());
    BOOST_TEST((editor.sizes.back() == std::pair(600, 450)));
    BOOST_TEST((editor.sizes == editor.sizesInCall));
    editor.window.reset();

    editor.canSizeWindow = false;
    editor.sizes.clear();
    editor.open();
    BOOST_TEST(editor.sizes.empty());
    BOOST_TEST(editor.display.countChildren(editor.display.root) > 0u);
}

BOOST_AUTO_TEST_CASE(a_turn_of_a_knob_is_one_edit_for_the_host) {
    EditorHost editor;
    editor.open();
    editor.run();
    editor.edits.clear();
    const float before = editor.host->getParameter(attack);
    editor.display.move(150, 150);
    editor.display.press();
    editor.display.move(150, 140);
    editor.display.move(150, 110);
    editor.display.release();
    editor.run();
    BOOST_REQUIRE(editor.edits.size() >= 3u);
    const std::string number = std::to_string(attack);
    BOOST_TEST(editor.edits.front() == "begin " + number);
    BOOST_TEST(editor.edits[1] == "set " + number);
    BOOST_TEST(editor.edits.back() == "end " + number);
    BOOST_TEST(editor.host->getParameter(attack) > before);
    BOOST_TEST(editor.lastValue == editor.host->getParameter(attack));
}

BOOST_AUTO_TEST_CASE(what_the_host_automates_is_shown) {
    EditorHost editor(true);
    editor.open();
    editor.run();
    const auto before = editor.window->takePicture();
    editor.run();
    BOOST_TEST((editor.window->takePicture() == before));
    std::thread([&] { editor.host->setParameter(attack, 0.9f); }).join();
    editor.run();
    BOOST_TEST((editor.window->takePicture() != before));
}

BOOST_AUTO_TEST_CASE(keys_of_the_host_reach_what_was_touched_last) {
    EditorHost editor;
    editor.open();
    editor.run();
    const auto press = [&](int32_t character, int virtualKey) {
        return editor.host->call(toPlugin::editorKeyDown, character, virtualKey);
    };
    BOOST_TEST(press(' ', keySpace) == 0);
    BOOST_TEST(press('s', 0) == 0);
    BOOST_TEST(press(0, keyF1 + 2) == 0); // means something only to skin authors
}

BOOST_AUTO_TEST_CASE(keys_of_the_host_reach_an_open_menu) {
    EditorHost editor(true);
    editor.open();
    editor.display.move(600, 440);
    editor.run();
    const auto before = editor.window->takePicture();
    const auto press = [&](int32_t character, int virtualKey) {
        return editor.host->call(toPlugin::editorKeyDown, character, virtualKey);
    };
    BOOST_TEST(press(0, keyEscape) == 0);
    editor.display.move(1000, 19); // "Size"
    editor.display.click();
    editor.run();
    BOOST_TEST((editor.window->takePicture() != before));
    BOOST_TEST(press('x', 0) == 1);
    BOOST_TEST(press(0, keyEscape) == 1);
    editor.display.move(600, 440);
    editor.run();
    BOOST_TEST(press('x', 0) == 0);
}

BOOST_AUTO_TEST_CASE(it_closes_in_any_order) {
    EditorHost editor;
    BOOST_TEST(editor.host->call(toPlugin::editorOpen) == 0); // without a window
    editor.host->call(toPlugin::editorClose);
    for (int i = 0; i < 3; ++i) {
        editor.open();
        editor.run(20);
        const auto parent = editor.display.createWindow(0, 0, 100, 100);
        BOOST_TEST(editor.host->call(toPlugin::editorOpen, 0, 0, reinterpret_cast<void*>(uintptr_t(parent))) == 1);
        editor.display.destroyWindow(parent); // the host's window goes before the editor
        editor.host->call(toPlugin::editorIdle);
        editor.window.reset();
    }
    editor.closesWhenAsked = true;
    editor.open();
    editor.run(20);
    editor.closesWhenAsked = false;
    editor.window.reset();

    const auto parent = editor.display.createWindow(0, 0, 100, 100);
    editor.host->call(toPlugin::editorOpen, 0, 0, reinterpret_cast<void*>(uintptr_t(parent)));
    editor.host->call(toPlugin::editorIdle);
    editor.host.reset(); // with its editor open
    BOOST_TEST(editor.display.countChildren(parent) == 0u);
    editor.display.destroyWindow(parent);
}

/// A minute of this is worth a week of use. QUILLANE_STORM_SECONDS makes it longer.
BOOST_AUTO_TEST_CASE(hasty_users_and_busy_hosts_do_no_harm) {
    const char* wanted = std::getenv("QUILLANE_STORM_SECONDS");
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(wanted ? std::atoi(wanted) : 5);
    EditorHost editor(true);
    Vst2Host& host = *editor.host;
    host.start();
    std::jthread player([&](const std::stop_token& stop) {
        std::mt19937 random(1);
        while (!stop.stop_requested()) {
            host.setParameter(int32_t(random() % 79), float(random() % 101) / 100);
            host.render(512, std::array{MidiMessage{0, {0x90, uint8_t(random() % 128), uint8_t(random() % 2 * 100)}}});
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });

    std::mt19937 random(2);
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    const int scale = findParameter(host, "PCore: GUI Scale");
    const std::string state = host.getChunk(false);
    TestDisplay& display = editor.display;
    int held = 0;
    while (std::chrono::steady_clock::now() < end) {
        if (!editor.window)
            editor.open();
        const auto [width, height] = editor.getSize();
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
                host.setParameter(scale, float(pick(14)) / 13);
            break;
        case 6:
            if (pick(20) == 0)
                host.setChunk(state, false);
            break;
        case 7:
            if (pick(50) == 0)
                editor.window.reset();
            break;
        default:
            display.move(pick(width + 20), pick(height + 20));
        }
        if (editor.window && pick(3) == 0)
            editor.window->idle();
    }
    if (held)
        display.release(held);
    player = {};
}

BOOST_AUTO_TEST_SUITE_END()
