/*
 * Drives platform::Window on an X server with simulated input and compares what its client is
 * told. The tests move the pointer, press keys and change windows through a TestDisplay;
 * Editor::run() then lets the window process its events, and a Recorder turns each callback into a
 * line of text. Most checks take those lines and compare them in order. Many tests share one
 * display, so keys, buttons, the layout and environment variables have to be put back before a
 * test ends.
 */
#include "platform/Window.h"

#include "foundation/Format.h"
#include "platform/Shell.h"
#include "support/Display.h"
#include "support/DragPeer.h"

#include <boost/test/unit_test.hpp>
#include <filesystem>
#include <fstream>
#include <sys/uio.h>
#include <xcb/randr.h>
#include <xcb/xcbext.h>

using namespace platform;

namespace {

/// Writes down what arrives.
struct Recorder : WindowClient {
    std::vector<std::string> events;
    // The answers given to the window. With takesKeys off, a key counts as unused and should
    // travel on to the host.
    bool takesPresses = true, takesKeys = true;
    int numTicks = 0;
    uint32_t pressTime = 0;
    // Hooks that let a test act in the middle of a callback, for instance start a drag or destroy
    // the window. They start as empty functions, so they can be called without a check.
    std::function<void()> onPress = [] {}, onMove = [] {}, onTick = [] {};

    // The values go through snprintf's variable arguments, so only plain types fit, and strings
    // need c_str(). Texts beyond 1023 characters are cut.
    template <class... Values> void add(const char* format, const Values&... values) {
        char text[1024];
        snprintf(text, sizeof(text), format, values...);
        events.push_back(text);
    }
    std::vector<std::string> take() { return std::exchange(events, {}); }

    bool mouseDown(const MousePress& press) override {
        add("down %g %g m%d", press.x, press.y, press.modifiers);
        pressTime = press.milliseconds;
        // Read before the hook runs, so a hook that changes takesPresses affects the next press
        // and not this one.
        const bool answer = takesPresses;
        onPress();
        return answer;
    }
    void mouseMove(float x, float y, bool isButtonHeld) override {
        add(isButtonHeld ? "drag %g %g" : "move %g %g", x, y);
        onMove();
    }
    void mouseUp(float x, float y) override { add("up %g %g", x, y); }
    void mouseWheel(float x, float y, int modifiers, float steps) override {
        add("wheel %g %g m%d %+g", x, y, modifiers, steps);
    }
    bool keyDown(const KeyPress& press) override {
        add(press.isRepeat ? "key %d m%d '%s' again" : "key %d m%d '%s'", press.key, press.modifiers,
            press.text.c_str());
        return takesKeys;
    }
    void expose(const WindowArea& area) override { add("expose %d %d %d %d", area.x, area.y, area.width, area.height); }
    void hidden() override { add("hidden"); }
    void tick() override {
        numTicks++;
        onTick();
    }
    void dragOver(float x, float y, int modifiers, int type) override {
        add("over %g %g m%d type %d", x, y, modifiers, type);
    }
    void drop(float x, float y, int modifiers, int type, std::string_view data) override {
        // The data is a view and needn't end in a zero, hence the explicit length, which printf
        // wants as an int.
        add("drop %g %g m%d type %d '%.*s'", x, y, modifiers, type, static_cast<int>(data.size()), data.data());
    }
    void dropFile(float x, float y, int modifiers, const std::string& path) override {
        add("file %g %g m%d '%s'", x, y, modifiers, path.c_str());
    }
    void dragFinished(float distance) override { add("dragged %g", distance); }
    void clipboardText(std::string_view text) override {
        add("text '%.*s'", static_cast<int>(text.size()), text.data());
    }
};

// The handle is a window's number in the shape of a pointer, not an address, and must not be
// dereferenced.
void* asParent(xcb_window_t window) {
    return reinterpret_cast<void*>(static_cast<uintptr_t>(window));
}

/// An editor's window of 200 x 100 inside a frame of a host's window.
struct Editor {
    Editor(int x, int y, TestDisplay& display = TestDisplay::shared())
        : display(display), x(x), y(y), host(display.createWindow(x, y, 300, 200)),
          parent(display.createWindow(0, 0, 300, 200, host)) {
        window = Window::create(asParent(parent), 200, 100, client);
        BOOST_REQUIRE(window);
        // Without a window manager, keys would go to whatever is under the pointer.
        xcb_set_input_focus(display.connection, XCB_INPUT_FOCUS_NONE, XCB_NONE, XCB_CURRENT_TIME);
        // Whatever the opening of the window brought is thrown away, so that a test starts with an
        // empty list.
        run();
        client.take();
    }
    ~Editor() {
        // The window goes before the host's, because X destroys child windows along with their
        // parent.
        window.reset();
        display.destroyWindow(host);
    }
    // One turn of the host's loop. The test's own requests travel on another connection than the
    // window's, so they are synchronised first. The window is tested anew at each step since a
    // hook may have reset it during processEvents().
    void run() {
        display.sync();
        if (window)
            window->getScreenArea(); // with the answer, all events from before it are here
        if (window)
            window->processEvents();
        if (window)
            window->getScreenArea(); // waits until the server has done it all
    }
    std::vector<std::string> take() {
        run();
        return client.take();
    }
    // Repeats run() until a recorded line equals the event exactly; the lines stay recorded. A
    // transfer between two windows needs both to be processed, and as all happens in one thread,
    // the other one's run() belongs in others.
    bool waitFor(
        const std::string& event, const std::function<void()>& others = [] {}) {
        return TestDisplay::runUntil(
            [&] {
                run();
                others();
            },
            [&] { return std::count(client.events.begin(), client.events.end(), event) > 0; });
    }

    // Order matters here: members are initialised as declared, so display must precede host, host
    // must precede parent, and client must exist before the window that reports to it.
    TestDisplay& display;
    int x, y;
    xcb_window_t host, parent;
    Recorder client;
    std::unique_ptr<Window> window;
};

using Events = std::vector<std::string>;
void check(const Events& found, const Events& expected) {
    BOOST_CHECK_EQUAL_COLLECTIONS(found.begin(), found.end(), expected.begin(), expected.end());
}

} // namespace

// All input is queued before the first run(), as with a host that calls rarely. The positions
// follow from the window's corner: 110, 20 becomes 10 -30 and 90, 700 becomes -10 650. The last
// click leaves no trace since the pointer is outside by then.
BOOST_AUTO_TEST_CASE(a_click_and_a_drag_arrive_whole_even_when_the_host_calls_late) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    display.move(110, 60);
    display.press();
    display.press(3); // ignored, and so is its release
    display.move(110, 20);
    display.release(3);
    display.move(90, 700); // outside the window and outside the host's
    display.release();
    display.click(3);
    check(editor.take(), {"move 10 10", "down 10 10 m0", "drag 10 -30", "drag -10 650", "up -10 650"});
}

// Modifiers add up: Shift 1, right button 2 and Control 4 make the 7 of the first click, and Super
// gives 8. The keys are up again before the window gets to run, so these numbers can only come
// from the events themselves.
BOOST_AUTO_TEST_CASE(presses_carry_their_own_button_modifiers_and_time) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    display.move(110, 60);
    editor.take();
    display.keyDown(key::Shift);
    display.keyDown(key::Control);
    display.click(3);
    display.keyUp(key::Control);
    display.keyUp(key::Shift);
    display.keyDown(key::Super);
    display.click(4);
    display.click(5);
    display.keyUp(key::Super);
    display.click(2);
    check(editor.take(),
          {"down 10 10 m7", "up 10 10", "wheel 10 10 m8 +1", "wheel 10 10 m8 -1", "down 10 10 m0", "up 10 10"});

    // The time is that of the press, not of the call that delivers it.
    std::vector<uint32_t> times;
    editor.client.onPress = [&] { times.push_back(editor.client.pressTime); };
    display.click();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    display.click();
    editor.run();
    // Both presses are delivered by the same run(), so times taken on delivery would hardly
    // differ. The limit of 90 leaves some room below the pause of 100 ms, and the test of the size
    // keeps times[1] from being read if a press is missing.
    BOOST_TEST((times.size() == 2 && times[1] - times[0] >= 90));
}

BOOST_AUTO_TEST_CASE(keys_arrive_after_a_press_and_unused_ones_go_back_to_the_host) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    // Keys start out at the host's side, as they would before the user has clicked into the
    // editor.
    xcb_set_input_focus(display.connection, XCB_INPUT_FOCUS_PARENT, editor.parent, XCB_CURRENT_TIME);
    display.move(110, 60);
    display.click(4);
    display.type(key::Space); // the wheel doesn't take the keyboard
    editor.take();
    // Empties the test's own queue, so that the loop at the end finds just the events of the key
    // that was handed back.
    while (auto* event = xcb_poll_for_event(display.connection))
        free(event);

    display.click();
    editor.take();
    display.type(key::A);
    display.keyDown(key::Shift);
    display.type(key::A);
    display.keyUp(key::Shift);
    display.type(key::Left);
    display.type(key::F1);
    display.type(key::Return);
    display.keyDown(key::Alt);
    display.type(key::R);
    display.keyUp(key::Alt);
    // The code names the key and the text what it types: A is 65 with or without Shift, but the
    // text changes from 'a' to 'A'. The lines with "key 0" are Shift and Alt themselves going
    // down.
    check(editor.take(), {"key 65 m0 'a'", "key 0 m0 ''", "key 65 m1 'A'", "key 37 m0 ''", "key 112 m0 ''",
                          "key 13 m0 ''", "key 0 m0 ''", "key 82 m8 'r'"});

    editor.client.takesKeys = false;
    display.type(key::Space);
    editor.take();
    // The key has been passed on by now, and syncing makes sure its events have reached this
    // connection before they are polled.
    display.sync();
    std::vector<int> atHost;
    while (auto* event = xcb_poll_for_event(display.connection)) {
        // The top bit marks events that a program sent instead of the server; without the mask, a
        // key sent on by the window wouldn't equal XCB_KEY_PRESS.
        atHost.push_back(event->response_type & 0x7F);
        BOOST_TEST(reinterpret_cast<xcb_key_press_event_t*>(event)->event == editor.host);
        free(event);
    }
    BOOST_TEST(atHost == (std::vector<int>{XCB_KEY_PRESS, XCB_KEY_RELEASE}), boost::test_tools::per_element());
}

BOOST_AUTO_TEST_CASE(a_held_key_repeats) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    display.move(110, 60);
    display.click();
    editor.take();
    // X reports a repeat as a release and a press in quick succession. A second press only 5 ms
    // after a release must still count as a new one, without "again".
    display.type(key::A);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    display.keyDown(key::A);
    check(editor.take(), {"key 65 m0 'a'", "key 65 m0 'a'"});
    const bool isRepeated = editor.waitFor("key 65 m0 'a' again");
    display.keyUp(key::A);
    BOOST_TEST(isRepeated);
}

// Hiding either of the outer windows must end the press at the last position known, 110, 20 on the
// screen or 10 -30 here, and only then report "hidden". Otherwise the client would wait for a
// release that doesn't come.
BOOST_AUTO_TEST_CASE(a_host_that_hides_the_window_ends_a_press) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    for (const xcb_window_t hidden : {editor.host, editor.parent}) {
        display.move(110, 60);
        display.press();
        display.move(110, 20);
        editor.take();
        xcb_unmap_window(display.connection, hidden);
        check(editor.take(), {"up 10 -30", "hidden"});
        // The real button is still down. Letting it go and discarding what showing the window
        // brings gives the second round the same start as the first.
        display.release();
        xcb_map_window(display.connection, hidden);
        editor.take();
    }
}

BOOST_AUTO_TEST_CASE(pictures_show_their_colours_and_lost_areas_are_told) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    std::vector<uint8_t> pixels(200 * 100 * 4);
    for (int y = 0; y < 100; y++)
        for (int x = 0; x < 200; x++) {
            // Each pixel holds its own position: red is x and green is y. At 150, 33 that makes
            // 0x96, 0x21 and 7, the 0x962107 expected below.
            const uint8_t colour[] = {static_cast<uint8_t>(x), static_cast<uint8_t>(y), 7, 255};
            std::copy(colour, colour + 4, &pixels[(y * 200 + x) * 4]);
        }
    editor.window->present(pixels.data(), 200 * 4, {0, 0, 200, 100});
    editor.run();
    BOOST_TEST(display.pixel(100 + 150, 50 + 33) == 0x962107u);

    std::fill(pixels.begin(), pixels.end(), 0xFF);
    editor.window->present(pixels.data(), 200 * 4, {10, 10, 500, 20}); // reaches past the edge
    editor.run();
    // The white area starts at 10, 10 and is cut off at the right edge, so it covers columns 10 to
    // 199 and rows 10 to 29. The pixels just left of it and just below it must keep their old
    // colours.
    BOOST_TEST(display.pixel(100 + 9, 50 + 10) == 0x090A07u);
    BOOST_TEST(display.pixel(100 + 199, 50 + 29) == 0xFFFFFFu);
    BOOST_TEST(display.pixel(100 + 199, 50 + 30) == 0xC71E07u);

    // Covers part of the window and goes away again. Its corner at 120, 70 lies 20, 20 inside the
    // window, which gives the area expected. The events from before are taken first so that this
    // one stands alone.
    const xcb_window_t cover = display.createWindow(120, 70, 30, 40);
    editor.take();
    display.destroyWindow(cover);
    check(editor.take(), {"expose 20 20 30 40"});

    editor.window->setSize(250, 120);
    const WindowArea area = editor.window->getScreenArea();
    BOOST_TEST((area.x == 100 && area.y == 50 && area.width == 250 && area.height == 120));
    BOOST_TEST(editor.take().size() == 2); // the new strips at the right and below
}

BOOST_AUTO_TEST_CASE(pictures_reach_a_server_that_shares_no_memory) {
    // The comma has shared() run before the variable is read, so the name is there to be put back
    // at the end.
    const std::string name = (TestDisplay::shared(), getenv("DISPLAY"));
    {
        TestDisplay display("MIT-SHM");
        Editor editor(100, 50, display);
        // Every byte is the same, so the order of the colours can't matter here. The pixel checked
        // is the last one, which shows that the picture arrived to its end.
        const std::vector<uint8_t> pixels(200 * 100 * 4, 0x7F);
        editor.window->present(pixels.data(), 200 * 4, {0, 0, 200, 100});
        editor.run();
        BOOST_TEST(display.pixel(100 + 199, 50 + 99) == 0x7F7F7Fu);
    }
    setenv("DISPLAY", name.c_str(), 1);
}

BOOST_AUTO_TEST_CASE(the_tick_keeps_25_ms_and_doesnt_make_up_for_a_pause) {
    Editor editor(100, 50);
    const auto wait = [](int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); };
    wait(300);
    editor.client.numTicks = 0;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 20; i++)
        editor.run();
    // After 300 ms without a call, 12 ticks would be due if they were made up for. Allowed are 2
    // plus one for each 25 ms that the loop itself takes, for example 4 after 60 ms.
    BOOST_TEST(editor.client.numTicks <=
               2 + (std::chrono::steady_clock::now() - start) / std::chrono::milliseconds(25));

    // A host that calls in the middle of our own call finds nothing to do.
    editor.client.onTick = [&] { editor.window->processEvents(); };
    // Longer than one period, so a tick is due. The nested processEvents() in the hook must not
    // start another, or the count would exceed 1.
    wait(50);
    editor.client.numTicks = 0;
    editor.run();
    BOOST_TEST(editor.client.numTicks == 1);
}

BOOST_AUTO_TEST_CASE(clipboard_texts_go_both_ways) {
    Editor one(100, 50), two(500, 50);
    one.window->setClipboardText("Grüße");
    two.window->requestClipboardText();
    // X keeps no copy of a clipboard text; the window that set it has to answer the request. Hence
    // one must run while two waits.
    BOOST_TEST(two.waitFor("text 'Grüße'", [&] { one.run(); }));
}

BOOST_AUTO_TEST_CASE(closing_in_any_state_leaves_nothing_behind) {
    TestDisplay& display = TestDisplay::shared();
    // Reading the folder takes a descriptor of its own, but it does so in both counts and cancels
    // out. The shared display is fetched before the first count, so its connection isn't taken for
    // a leak.
    const auto countDescriptors = [] {
        const std::filesystem::directory_iterator all("/proc/self/fd");
        return std::distance(begin(all), end(all));
    };
    const auto before = countDescriptors();
    const auto startDrag = [](Editor& editor) {
        editor.window->getDragDrop().doDragDrop(AM_DragDropType_Text, "text", "");
    };
    // Each entry prepares what happens later: nothing, the window destroyed within a press or a
    // move, a drag under way, or the parent destroyed within a press. Each is tried with the
    // button still down and with it released before closing.
    const std::vector<std::function<void(Editor&)>> states = {
        [](Editor&) {},
        [](Editor& editor) { editor.client.onPress = [&] { editor.window.reset(); }; },
        [](Editor& editor) { editor.client.onMove = [&] { editor.window.reset(); }; },
        [&](Editor& editor) { editor.client.onPress = [&] { startDrag(editor); }; },
        [&](Editor& editor) {
            editor.client.onPress = [&] { display.destroyWindow(editor.parent); }; // the host's window goes first
        },
    };
    for (const auto& prepare : states)
        for (const bool isReleased : {false, true}) {
            Editor editor(100, 50);
            prepare(editor);
            display.move(110, 60);
            display.press();
            editor.run();
            display.move(150, 90);
            editor.run();
            if (isReleased)
                display.release();
            editor.run();
            // Does nothing if a hook has already reset the window.
            editor.window.reset();
            BOOST_TEST(display.countChildren(editor.parent) == 0u);
            // Lets go of the button in the rounds that closed while it was held, since the next
            // round starts with a press.
            display.release();
        }
    BOOST_TEST(countDescriptors() == before);
}

BOOST_AUTO_TEST_CASE(without_a_display_or_a_parent_there_is_no_window) {
    TestDisplay& display = TestDisplay::shared();
    Recorder client;
    // A number that was a window's but no longer is, so creation has to notice the failure on the
    // server's side.
    const xcb_window_t gone = display.createWindow(0, 0, 10, 10);
    display.destroyWindow(gone);
    BOOST_TEST(!Window::create(asParent(gone), 10, 10, client));

    const std::string name = getenv("DISPLAY");
    setenv("DISPLAY", ":99999", 1);
    // Starting from 1 shows that the call writes zeros itself when no display can be reached.
    int x = 1, y = 1;
    getCursorPosition(x, y);
    BOOST_TEST((x == 0 && y == 0 && getModifierKeys() == 0));
    BOOST_TEST(!Window::create(asParent(display.root), 10, 10, client));
    setenv("DISPLAY", name.c_str(), 1);
}

BOOST_AUTO_TEST_CASE(keys_follow_the_layout) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    display.move(110, 60);
    display.click();
    const auto typeIn = [&](const char* layout) {
        // Changes the layout for the whole server, which is why the list below ends with "us":
        // later tests would otherwise type on the German one.
        BOOST_REQUIRE(std::system((std::string("setxkbmap ") + layout).c_str()) == 0);
        // Lets the window hear of the new layout before the key is typed.
        editor.take();
        display.type(key::Z);
        return editor.take();
    };
    for (const auto& [layout, letter] :
         {std::pair("us", "key 90 m0 'z'"), {"de", "key 89 m0 'y'"}, {"us", "key 90 m0 'z'"}})
        check(typeIn(layout), {letter});
}

BOOST_AUTO_TEST_CASE(keyboard_and_mouse_can_be_asked_for) {
    TestDisplay& display = TestDisplay::shared();
    display.move(300, 200);
    BOOST_TEST(getMouseModifierState() == 0);
    const int keys[] = {key::Shift, key::Control, key::Alt};
    for (const int code : keys)
        display.keyDown(code);
    display.press(3);
    // 13 is Shift 1, Control 4 and Alt 8. The right button adds 2, but only to the mouse's state,
    // which makes 15.
    BOOST_TEST(getModifierKeys() == 13);
    BOOST_TEST(getMouseModifierState() == 15);
    display.release(3);
    for (const int code : keys)
        display.keyUp(code);
    int x = 0, y = 0;
    getCursorPosition(x, y);
    BOOST_TEST((x == 300 && y == 200));
}

BOOST_AUTO_TEST_CASE(the_screen_is_the_largest_monitor_not_all_of_them) {
    TestDisplay& display = TestDisplay::shared(); // 1200 x 800
    auto* const reply = xcb_randr_get_monitors_reply(
        display.connection, xcb_randr_get_monitors(display.connection, display.root, true), nullptr);
    BOOST_REQUIRE(reply);
    // xcb_randr_set_monitor reckons the length of its request wrongly.
    struct {
        uint8_t extension, opcode;
        uint16_t length;
        xcb_window_t root;
        xcb_randr_monitor_info_t monitor;
        xcb_randr_output_t output;
    } request{};
    const auto add = [&](xcb_atom_t name, int16_t x, uint16_t width, uint16_t height, uint16_t numOutputs) {
        request.root = display.root;
        request.monitor = {name, 0, 0, numOutputs, x, 0, width, height, 0, 0};
        // xcb uses the two entries before the one it is given for itself, so the data is the third
        // and parts + 2 is passed. A monitor without outputs leaves the last field out: 32 bytes
        // are sent instead of 36.
        iovec parts[3] = {{}, {}, {&request, sizeof(request) - (numOutputs ? 0 : sizeof(request.output))}};
        const xcb_protocol_request_t kind = {1, &xcb_randr_id, XCB_RANDR_SET_MONITOR, 1};
        xcb_send_request(display.connection, 0, parts + 2, &kind);
        display.sync();
    };
    // The output's number is copied out before the reply that holds it is freed.
    request.output = *xcb_randr_monitor_info_outputs(xcb_randr_get_monitors_monitors_iterator(reply).data);
    free(reply);
    add(XCB_ATOM_PRIMARY, 0, 500, 400, 1); // takes the place of the one that covers all
    add(XCB_ATOM_SECONDARY, 500, 700, 600, 0);
    int width = 0, height = 0;
    getScreenSize(width, height);
    // 700 x 600 is larger than 500 x 400, though it comes second. Both together would span 1200.
    BOOST_TEST(width == 700);
    BOOST_TEST(height == 600);

    for (const xcb_atom_t name : {XCB_ATOM_PRIMARY, XCB_ATOM_SECONDARY})
        xcb_randr_delete_monitor(display.connection, display.root, name);
    display.sync();
    getScreenSize(width, height);
    BOOST_TEST(width == 1200);
}

BOOST_AUTO_TEST_SUITE(drags)

BOOST_AUTO_TEST_CASE(from_one_editor_to_another_whose_host_takes_drops_itself) {
    Editor source(100, 50), target(500, 50);
    TestDisplay& display = source.display;
    const char name[] = "XdndAware";
    auto* atom = xcb_intern_atom_reply(display.connection,
                                       xcb_intern_atom(display.connection, false, sizeof(name) - 1, name), nullptr);
    // The property announces the host's frame as a drop target in its own right. The drag must
    // still reach the editor inside it.
    const uint32_t version = 5;
    xcb_change_property(display.connection, XCB_PROP_MODE_REPLACE, target.parent, atom->atom, XCB_ATOM_ATOM, 32, 1,
                        &version);
    free(atom);

    const auto others = [&] { source.run(); };
    source.client.onPress = [&] {
        source.window->getDragDrop().doDragDrop(AM_DragDropType_MidiFile, "MThd", "/x.mid");
    };
    display.move(110, 60);
    display.press();
    source.run();
    display.move(114, 60); // too little to be a drag
    source.run();
    source.client.take();
    display.move(520, 70);
    BOOST_TEST(target.waitFor("over 20 20 m0 type 2", others));
    // Between and below the two editors, so the target is told that the drag has left, with -1 for
    // position and type.
    display.move(450, 400);
    BOOST_TEST(target.waitFor("over -1 -1 m0 type -1", others));
    target.client.take();
    display.move(530, 80);
    display.release();
    // The distance runs from the press at 110, 60 to the release at 530, 80: the root of 420² +
    // 20² is 420.476. The target has to run as well, since the source waits for its answer.
    BOOST_TEST(source.waitFor("dragged 420.476", [&] { target.run(); }));
    check(target.client.take(), {"over 30 30 m0 type 2", "drop 30 30 m0 type 2 'MThd'"}); // once, not the file as well
    check(source.client.take(), {"dragged 420.476"});
}

BOOST_AUTO_TEST_CASE(keys_count_as_they_were_when_the_button_went_up) {
    Editor source(100, 50), target(500, 50);
    TestDisplay& display = source.display;
    source.client.onPress = [&] { source.window->getDragDrop().doDragDrop(AM_DragDropType_PresetFile, "/x.v2o", ""); };
    display.move(110, 60);
    display.press();
    source.run();
    display.move(530, 80);
    display.keyDown(key::Control);
    BOOST_TEST(target.waitFor("over 30 30 m4 type 1", [&] { source.run(); }));
    display.release();
    // Control is up before either window handles the release, yet the drop must still carry the 4.
    display.keyUp(key::Control);
    BOOST_TEST(target.waitFor("drop 30 30 m4 type 1 '/x.v2o'", [&] { source.run(); }));
}

BOOST_AUTO_TEST_CASE(onto_itself_cancelled_and_refused) {
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    editor.client.onPress = [&] { editor.window->getDragDrop().doDragDrop(AM_DragDropType_Text, "hello", ""); };
    // Presses at 110, 60 and moves on, with the lines up to the press discarded. To 140, 100 it is
    // 30 across and 40 down, hence "dragged 50".
    const auto drag = [&](int x, int y) {
        display.move(110, 60);
        display.press();
        editor.run();
        editor.client.take();
        display.move(x, y);
        editor.run();
    };
    drag(140, 100);
    display.release();
    BOOST_TEST(editor.waitFor("dragged 50"));
    check(editor.client.take(), {"over 40 50 m0 type 3", "drop 40 50 m0 type 3 'hello'", "dragged 50"});

    drag(140, 100);
    // Escape ends the drag while the button is still down. The source must hear dragFinished()
    // even so, with the distance covered.
    display.type(key::Escape);
    BOOST_TEST(editor.waitFor("dragged 50"));
    display.release();
    editor.client.take();

    drag(110, 500); // nobody is there
    display.release();
    BOOST_TEST(editor.waitFor("dragged 440"));
}

BOOST_AUTO_TEST_CASE(to_and_from_another_program) {
    // The space and the capital extension are deliberate trials: the name must survive the
    // transfer unchanged and still count as type 2.
    const std::string file = std::filesystem::temp_directory_path() / "Groove 1.MID";
    std::ofstream(file) << "MThd";
    Editor editor(100, 50);
    TestDisplay& display = editor.display;
    DragPeer peer(file);

    display.move(900, 100);
    display.press();
    // Small steps with pauses, because the other program runs on its own and needs time to follow
    // the pointer. The last step is at 150, 100, which is 50 50 in the window.
    for (int x = 890; x >= 150; x -= 10) {
        display.move(x, 100);
        editor.run();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    BOOST_TEST(editor.waitFor("over 50 50 m0 type 2"));
    display.release();
    BOOST_TEST(editor.waitFor("file 50 50 m0 '" + file + "'"));
    BOOST_TEST(peer.readLine() == "dragged"); // until then it holds the pointer

    editor.client.onPress = [&] { editor.window->getDragDrop().doDragDrop(AM_DragDropType_MidiFile, "MThd", file); };
    display.move(110, 60);
    display.press();
    editor.run();
    editor.client.take();
    for (int i = 0; i < 50; i++) {
        display.move(900 + i, 100);
        editor.run();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    display.release();
    // The last move went to 949, 100, which is 839 across and 40 down from the press.
    BOOST_TEST(editor.waitFor("dragged 839.953"));
    BOOST_TEST(peer.readLine() == "dropped " + file);
    std::filesystem::remove(file);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_CASE(only_folders_and_web_addresses_are_opened) {
    // What is opened ends up in a stand-in for the desktop's opener.
    const auto folder = std::filesystem::temp_directory_path() / ("opener" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    // The script appends its arguments as one line to the file "opened". Streaming a path puts it
    // in quotes, which the shell needs if the folder's name has spaces.
    std::ofstream(folder / "xdg-open") << "#!/bin/sh\nprintf '%s\\n' \"$*\" >>" << (folder / "opened") << "\n";
    std::filesystem::permissions(folder / "xdg-open", std::filesystem::perms::owner_all);
    const std::string path = getenv("PATH");
    setenv("PATH", (folder.string() + ":" + path).c_str(), 1);
    for (const std::string refused :
         {"", "file:///etc", "/etc/passwd", "/no such folder", "javascript:x", "-h", "https://"})
        BOOST_TEST(!openInDesktop(refused), refused);
    // Has characters that a shell would act on. They must arrive as they are, which shows that the
    // address reaches the opener as a single plain argument.
    const std::string address = "https://example.org/?a=1&b=$(x) ;c";
    // Lists this thread's child processes. One that has ended but hasn't been waited for would
    // still be listed.
    const auto getChildren = [] {
        std::ifstream file("/proc/thread-self/children");
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    const std::string children = getChildren();
    BOOST_TEST(openInDesktop(address));
    BOOST_TEST(getChildren() == children); // no dead ones either
    std::string line;
    // The opener runs on its own after the call has returned, so its line may take a while to
    // appear.
    BOOST_TEST(TestDisplay::runUntil(
        [&] {
            std::ifstream file(folder / "opened");
            std::getline(file, line);
        },
        [&] { return !line.empty(); }));
    BOOST_TEST(line == address);

    std::filesystem::remove(folder / "xdg-open");
    // With the script gone and this folder as the whole path, no opener can be found, and the call
    // must report that.
    setenv("PATH", folder.c_str(), 1);
    BOOST_TEST(!openInDesktop(address)); // nobody is there to open it
    setenv("PATH", path.c_str(), 1);
    std::filesystem::remove_all(folder);
}
