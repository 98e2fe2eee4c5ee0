/*
 * Tests the editor inside a real window on an X display: dragging between two editors, taking
 * files from another program, being hidden by the host, and refusing bad arguments. Shown puts one
 * Board into an EditorWindow whose parent stands for the host's window. Input goes through the
 * shared display, and nothing arrives until processEvents is called, so the tests pump events in a
 * loop until the Board has noted what they wait for.
 */
#include "editor/core/EditorWindow.h"

#include "support/Display.h"
#include "support/DragPeer.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

namespace {

/// A control that drags out what it is given, and writes down what it hears.
struct Board final : AM_ViewControl {
    using AM_ViewControl::AM_ViewControl;
    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    // Hands out data only when a test has set give; otherwise it is a plain press. Returning true
    // takes the press in both cases.
    bool mouseDown(AM_Point, int modifiers) override {
        heard.push_back("down " + std::to_string(modifiers));
        if (give != AM_DragDropType_None)
            getViewMan()->startDrag(this, static_cast<AM_DragDropType>(give), data);
        return true;
    }
    void mouseUp(AM_Point) override { heard.push_back("up"); }
    bool mouseDragEnter(AM_Point, int, int type) override {
        over = type;
        return true;
    }
    void mouseDragLeave() override { over = AM_DragDropType_None; }
    bool mouseDragDrop(AM_Point, int, int type, int size, const char* dropped) override {
        heard.push_back("drop " + std::to_string(type) + " " + std::string(dropped, static_cast<size_t>(size)));
        return true;
    }
    void mouseDragDropFinished(float) override { heard.push_back("finished"); }
    bool hasHeard(const std::string& text) const { return std::find(heard.begin(), heard.end(), text) != heard.end(); }

    // The type to drag out on the next press, and the type that hovers over the board at the
    // moment. The latter is reset by mouseDragLeave, not by the drop.
    int give = AM_DragDropType_None, over = AM_DragDropType_None;
    std::string data;
    std::vector<std::string> heard;
};
const AM_ControlTypeInfo Board::typeInfo = {"Board", 20, 20, 0, createControlOf<Board>};

constexpr const AM_ControlTypeInfo* controls[] = {&Board::typeInfo};

/// A board of 300 x 200, the whole editor, in a window on the screen.
struct Shown {
    // The members are initialised in the order of their declaration, not of this list: display,
    // editor, parent, window, board. The window needs the editor's view manager and the parent's
    // handle, so both must be declared before it.
    Shown(int x, int y)
        : editor("CONTROL type='Board' name='Board' bounds='0 0 300 200' parent='root'\n", {controls, {}}),
          parent(display.createWindow(x, y, 300, 200)),
          window(300, 200, reinterpret_cast<void*>(static_cast<uintptr_t>(parent)), &editor.viewMan()),
          board(editor.find<Board>("Board")) {}
    ~Shown() { display.destroyWindow(parent); }

    TestDisplay& display = TestDisplay::shared();
    EditorFixture editor;
    xcb_window_t parent;
    EditorWindow window;
    Board& board;
};

} // namespace

BOOST_AUTO_TEST_SUITE(EditorWindows)

BOOST_AUTO_TEST_CASE(presets_texts_and_midi_go_from_one_editor_to_another) {
    Shown source(100, 50), target(500, 50);
    TestDisplay& display = source.display;
    // Both windows have to handle their events in turn, since a drag between them goes on only
    // while each side answers the other.
    const auto run = [&] {
        source.window.processEvents();
        target.window.processEvents();
    };
    const Sandbox runtime;
    // Leads the temporary MIDI file into a folder of this test, where its content is read at the
    // end. The folder has to outlive the loop.
    setenv("XDG_RUNTIME_DIR", runtime.path.c_str(), 1);
    for (const int type : {AM_DragDropType_PresetFile, AM_DragDropType_MidiFile, AM_DragDropType_Text}) {
        source.board.give = type;
        source.board.data = type == AM_DragDropType_PresetFile ? "/a.v2o\n/b.v2o" : "data";
        // A type of 2 would press at x = 220. The source covers 100 to 400, so the board is hit
        // each time.
        display.move(200 + 10 * type, 100); // elsewhere each time, or it is a double click
        display.press();
        run();
        // The target covers 500 to 800. The button stays down, and the release waits until the
        // target has seen the right type.
        display.move(600, 100);
        BOOST_TEST(TestDisplay::runUntil(run, [&] { return target.board.over == type; }));
        display.release();
        const std::string dropped = "drop " + std::to_string(type) + " " + source.board.data;
        // The end of the drag is reported to the source by way of events, so it is waited for. The
        // checks below rely on the drop having been handled by then.
        BOOST_TEST(TestDisplay::runUntil(run, [&] { return source.board.hasHeard("finished"); }));
        BOOST_TEST(target.board.hasHeard(dropped));
        BOOST_TEST(target.board.over == AM_DragDropType_None);
        BOOST_TEST(!source.board.hasHeard("up")); // the press ended with the drag
        source.board.heard.clear();
    }
    std::ifstream written(runtime.path / "orvi_midi.mid");
    BOOST_TEST((std::string(std::istreambuf_iterator<char>(written), {}) == "data"));
}

BOOST_AUTO_TEST_CASE(of_files_only_midi_is_taken) {
    const Sandbox folder;
    Shown target(100, 50);
    TestDisplay& display = target.display;
    const auto run = [&] { target.window.processEvents(); };
    for (const char* name : {"Groove.txt", "Groove.MID"}) {
        const std::string path = folder.path / name;
        std::ofstream(path) << "MThd";
        DragPeer peer(path);
        display.move(900, 100);
        display.press();
        // The pointer comes from outside in steps of 10 and crosses the right edge of the window
        // at 400. Pumping events and pausing at each step gives the peer and the window time to
        // answer each other.
        for (int x = 890; x >= 200; x -= 10) {
            display.move(x, 100);
            run();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        // While it hovers, the text file is announced as MIDI as well. Only the drop makes the
        // difference.
        BOOST_TEST(TestDisplay::runUntil(run, [&] { return target.board.over == AM_DragDropType_MidiFile; }));
        display.release();
        BOOST_TEST(TestDisplay::runUntil(run, [&] { return target.board.over == AM_DragDropType_None; }));
    }
    // Two files were released, but one drop arrived: the one with the ending in capitals. The
    // board gets the content of the file, not its path.
    BOOST_TEST((target.board.heard == std::vector<std::string>{"drop 2 MThd"}));
}

BOOST_AUTO_TEST_CASE(nothing_waits_for_a_controller_when_the_host_hides_the_editor) {
    Shown shown(100, 50);
    TestDisplay& display = shown.display;
    const auto run = [&] { shown.window.processEvents(); };
    display.move(200, 100);
    display.click();
    // The click must be over before learning starts, so that what ends the learning can only be
    // the hiding.
    TestDisplay::runUntil(run, [&] { return shown.board.hasHeard("up"); });
    shown.editor.viewMan().startMidiLearn(shown.editor.parameter("VCF0:Cut").ParamID);
    BOOST_TEST(shown.editor.engine.isLearningMidi());
    // It is the parent that disappears, as when a host closes its own window. XCB only queues the
    // request, so it needs the flush to reach the server.
    xcb_unmap_window(display.connection, shown.parent);
    xcb_flush(display.connection);
    BOOST_TEST(TestDisplay::runUntil(run, [&] { return !shown.editor.engine.isLearningMidi(); }));
}

BOOST_AUTO_TEST_CASE(what_is_missing_is_told) {
    Shown shown(100, 50);
    AM_ViewMan* const viewMan = &shown.editor.viewMan();
    void* const parent = reinterpret_cast<void*>(static_cast<uintptr_t>(shown.parent));
    // Each line spoils one argument and leaves the others valid: no view manager, no parent, no
    // width, no height. The errors are thrown as plain string literals, so the type to catch is
    // const char*.
    BOOST_CHECK_THROW(EditorWindow(10, 10, parent, nullptr), const char*);
    BOOST_CHECK_THROW(EditorWindow(10, 10, nullptr, viewMan), const char*);
    BOOST_CHECK_THROW(EditorWindow(0, 10, parent, viewMan), const char*);
    BOOST_CHECK_THROW(EditorWindow(10, 0, parent, viewMan), const char*);
    BOOST_CHECK_THROW(shown.window.startDrag(Num_AM_DragDropTypes, ""), const char*);
    BOOST_CHECK_THROW(shown.window.startDrag(AM_DragDropType_None, ""), const char*);
}

BOOST_AUTO_TEST_SUITE_END()
