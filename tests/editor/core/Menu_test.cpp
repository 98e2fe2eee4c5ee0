/*
 * Exercises the pop-up menus by keyboard, pointer and wheel, then the commands that menus send and
 * the notice of a highlighted name. A MenuControl builds a new ControlMenu on each press from its
 * fill function, and the chosen entry writes its name into the control's log, which the tests take
 * and compare. Menus live in the view manager's overlays, outlast the press that opened them and
 * get input before the controls beneath.
 */
#include "editor/core/ControlMenu.h"

#include "editor/core/Overlay.h"
#include "editor/core/RootView.h"
#include "foundation/Format.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>
#include <functional>

using namespace platform;

BOOST_AUTO_TEST_SUITE(menus)

/// Opens a menu when it is pressed and writes down what was chosen.
struct MenuControl final : AM_ViewControl {
    using AM_ViewControl::AM_ViewControl;

    // show() stands first, so the menu opens whatever keepsPress says. With keepsPress the control
    // also holds on to the press and hears its release.
    bool mouseDown(AM_Point point, int) override {
        ControlMenu menu(*this, point);
        fill(menu);
        return menu.show() || keepsPress;
    }
    void mouseUp(AM_Point) override { log += "up "; }
    std::function<void(ControlMenu&)> fill;
    std::string log;
    bool keepsPress = false;
};

struct Editor : EditorFixture {
    Editor() : EditorFixture("CONTROL type='Pane' name='P' bounds='0 0 400 300' parent='root'\n") {
        // The pane takes ownership, so only a plain pointer is kept here. It stays valid as long
        // as the pane does.
        auto made = std::make_unique<MenuControl>(&viewMan(), AM_Rect{100, 100, 20, 20});
        control = made.get();
        control->setEditMode(false);
        find("P").addControl(std::move(made), ~0u, false);
    }

    /// Entries one behind the other: "-" is a separator, "=Name" a heading, "+Name" a sub-menu that takes the following
    /// ones up to ".".
    void setItems(std::vector<std::string> names) {
        control->fill = [this, names](ControlMenu& menu) {
            std::vector<int> menus = {0};
            for (const std::string& name : names)
                if (name[0] == '+')
                    menus.push_back(menu.addSubMenu(name.substr(1), menus.back()));
                else if (name == ".")
                    menus.pop_back();
                else if (name[0] == '=')
                    menu.add({.text = name.substr(1), .flags = AM_MenuItem_Heading, .menu = menus.back()});
                else
                    menu.add(
                        name, [this, name] { control->log += name; }, menus.back());
        };
    }
    void openMenu() {
        control->log.clear();
        click(AM_Point{110, 110});
    }
    bool isOpen() { return viewMan().getOverlays().isMenuOpen(); }
    std::string take() { return std::exchange(control->log, {}); }

    MenuControl* control;
};

BOOST_FIXTURE_TEST_CASE(keyboard, Editor) {
    // Nothing is highlighted when a menu opens, so Return alone chooses nothing and the menu stays
    // until Escape. Down goes to the first entry and Up to the last, past headings and separators,
    // and both wrap round. A letter goes to the next entry that begins with it: "S" twice gives
    // Sine, and "P" then "S" wraps round to Saw. Left or Escape in a sub-menu closes only that
    // one.
    const struct {
        std::vector<std::string> items;
        std::vector<int> keys; // letters as typed
        const char* chosen;
    } rows[] = {
        {{"A", "-", "B"}, {KeyDown, KeyDown, KeyReturn}, "B"},
        {{"A", "B", "C"}, {KeyUp, KeySpace}, "C"},
        {{"A", "B", "C"}, {KeyEnd, KeyDown, KeyReturn}, "A"},
        {{"-", "A", "-", "-", "B", "-"}, {KeyEnd, KeyReturn}, "B"}, // what stands for nothing is left out
        {{"Saw", "Sine", "Pulse"}, {'S', 'S', KeyReturn}, "Sine"},
        {{"Saw", "Sine", "Pulse"}, {'P', 'S', KeyReturn}, "Saw"},
        {{"A", "+Sub", "B", "-", "C", ".", "D"}, {KeyDown, KeyDown, KeyRight, KeyEnd, KeyReturn}, "C"},
        {{"A", "+Sub", "B", ".", "D"}, {KeyDown, KeyDown, KeyReturn, KeyLeft, KeyDown, KeyReturn}, "D"},
        {{"A", "+Sub", "B", ".", "D"}, {KeyDown, KeyDown, KeyRight, KeyEscape, KeyEscape}, ""},
        {{"A"}, {KeyReturn, KeyEscape}, ""},
        {{"=Saws", "Saw", "Sine"}, {KeyDown, KeyReturn}, "Saw"},
        {{"=Saws", "Saw", "Sine"}, {KeyUp, 'S', KeyReturn}, "Saw"},
    };
    for (const auto& row : rows) {
        setItems(row.items);
        openMenu();
        BOOST_TEST(isOpen());
        // Letters are sent with their text, as a keyboard would; codes below 'A' go without. An
        // open menu uses every key, so none may come back to the host.
        for (const int code : row.keys)
            BOOST_TEST(key(code, 0, code >= 'A' ? std::string(1, static_cast<char>(code)) : ""));
        BOOST_TEST(take() == row.chosen);
        BOOST_TEST(!isOpen());
    }
}

BOOST_FIXTURE_TEST_CASE(pointer, Editor) {
    // The menu opens with its corner at the pointer; entries are 18 high, below a margin of 4.
    const auto entry = [](int index, float column = 0) {
        return AM_Point{130 + column, 110 + 4 + 18 * static_cast<float>(index) + 9};
    };
    setItems({"A", "B", "+Sub", "C", "D", ".", "E"});

    openMenu();
    click(entry(1));
    BOOST_TEST(take() == "B");

    openMenu();
    click(AM_Point{20, 20}); // beside it: the control there gets nothing
    BOOST_TEST(take() == "");
    BOOST_TEST(!isOpen());

    // The way to the sub-menu leads over the entry below it.
    openMenu();
    // Entry 2 opens the sub-menu. D stands beside E, the entry with index 3, so the pointer
    // crosses E on its way and the sub-menu has to stay open meanwhile.
    move(entry(2), false);
    move(entry(3), false);
    move(entry(3, 70), false);
    tick(20);
    click(entry(3, 70));
    BOOST_TEST(take() == "D");

    // Staying there closes it.
    openMenu();
    move(entry(2), false);
    move(entry(3), false);
    // After resting on E for 20 ticks the sub-menu is gone and E is highlighted, so Return chooses
    // it.
    tick(20);
    BOOST_TEST(key(KeyReturn));
    BOOST_TEST(take() == "E");

    // Pressed, moved, released: it chooses where the pointer has stopped.
    const auto dragTo = [&](int index, int ticks) {
        press({110, 110});
        move(entry(index));
        tick(ticks);
        release();
    };
    dragTo(0, 10);
    BOOST_TEST(take() == "A");

    // The same while the control still holds the press, which ends first.
    control->keepsPress = true;
    dragTo(0, 10);
    BOOST_TEST(take() == "Aup ");

    // Whoever meant to turn a value chooses nothing, and still has the menu.
    dragTo(0, 1);
    BOOST_TEST(take() == "up ");
    click(entry(1));
    BOOST_TEST(take() == "B");
}

BOOST_FIXTURE_TEST_CASE(a_hand_that_slides_locks_nothing, Editor) {
    addSkin("CONTROL type='Knob' name='K' bounds='20 20 28 28' parent='P'\n"
            "PARAMETER control='K' port='Knob Value' module='VCF0' parameter='Cut'\n");
    press({30, 30}, ModifierSecondary);
    move({36, 40});
    // The menu opens with its corner at 30, 30, so its first entry reaches from 34 to 52 and the
    // pointer now lies on it. Such a small slide must not count as choosing, even after a rest.
    tick(16);
    release();
    BOOST_TEST(isOpen());
    BOOST_TEST(!parameter("VCF0:Cut").has(AM_ParamFlag_Locked));
    // The same entry as under the slipped pointer, but clicked on purpose: now the parameter is
    // locked.
    click(AM_Point{40, 43});
    BOOST_TEST(parameter("VCF0:Cut").has(AM_ParamFlag_Locked));
}

BOOST_FIXTURE_TEST_CASE(the_second_of_two_quick_clicks_chooses_nothing, Editor) {
    setItems({"A", "B", "C"});
    const AM_Point low = {110, viewMan().getBounds().height - 15}; // the menu has no room below it
    // The control is laid round the point, 10 to each side, so a press at low hits it whenever no
    // menu is in the way.
    control->setBounds({low.x - 10, low.y - 10, 20, 20});
    // The plus turns the enumerator into an int, so that both values in the list have the same
    // type.
    for (const int button : {0, +ModifierSecondary}) {
        // The first press opens the menu upwards with its last entry under the pointer. The second
        // lands on C at once, too soon to be meant.
        doubleClick(low, button);
        BOOST_TEST(isOpen());
        BOOST_TEST(take() == "");
        doubleClick(low, button); // its second press doesn't reach the control below
        BOOST_TEST(take() == "C");
        BOOST_TEST(!isOpen());
    }
    click(low);
    // Eight to the left is beside the menu but still on the control. So the second press opens a
    // new menu, which is why one is open at the end.
    doubleClick({low.x - 8, low.y}); // the first press closes the menu, the second is for the control beside it
    BOOST_TEST(isOpen());
}

BOOST_FIXTURE_TEST_CASE(long_lists, Editor) {
    std::vector<std::string> names;
    for (int i = 1; i <= 200; i++)
        names.push_back(std::to_string(i));
    setItems(names);
    const AM_Rect editor = viewMan().getBounds();

    openMenu();
    tick();
    key(KeyEnd);
    key(KeyReturn);
    BOOST_TEST(take() == "200");

    openMenu();
    // Far more than the list is long; scrolling must stop at its end. The last entry then has its
    // middle 4 + 9 = 13 above the lower edge.
    wheel(AM_Point{130, 150}, -1000);
    click(AM_Point{130, editor.height - 13});
    BOOST_TEST(take() == "200");

    openMenu(); // the pointer at the lower end scrolls on
    move({130, editor.height - 5}, false);
    tick(1000);
    click(AM_Point{130, editor.height - 13});
    BOOST_TEST(take() == "200");

    // Must stay among the entries that fit without scrolling: a height of 300 would give 16 - 3 =
    // 13.
    int checked = static_cast<int>(editor.height / 18) - 3; // it is seen without scrolling
    // Reads checked anew at each opening, through the reference, so the change to 150 below takes
    // effect. The inner function copies i, because it runs after the loop has ended.
    control->fill = [&](ControlMenu& menu) {
        for (int i = 1; i <= 200; i++)
            menu.addCheck(std::to_string(i), i == checked, [this, i] { control->log += std::to_string(i); });
    };
    openMenu();
    click(AM_Point{130, editor.height - 5}); // below the last entry that fits
    BOOST_TEST(take() == "");
    // The list hasn't been scrolled, so the first entry is at the top, from 4 to 22.
    click(AM_Point{130, 19});
    BOOST_TEST(take() == "1");
    checked = 150;
    openMenu();
    // A checked entry that lies further down is scrolled to the middle of the editor when the menu
    // opens.
    click(AM_Point{130, editor.height / 2});
    BOOST_TEST(take() == "150");
}

BOOST_FIXTURE_TEST_CASE(choice_is_a_gesture, Editor) {
    const float before = get("VCF0:Cut");
    control->fill = [this](ControlMenu& menu) {
        menu.add("set", [this] { viewMan().setParameter(parameter("VCF0:Cut"), 30); });
    };
    takeHostLog();
    openMenu();
    // Opening the menu is no edit. Only the choice makes one, as a complete begin and end for the
    // host and a single undo step.
    BOOST_TEST(countUndoSteps() == 0);
    key(KeyDown);
    key(KeyReturn);
    BOOST_TEST(takeHostLog() == "begin VCF0:Cut; VCF0:Cut; end VCF0:Cut");
    BOOST_TEST(countUndoSteps() == 1);
    viewMan().undo();
    BOOST_TEST(get("VCF0:Cut") == before);

    // Whatever happens under an open menu ends it.
    openMenu();
    viewMan().clearSetup();
    BOOST_TEST(!isOpen());
    // The key is unused again, which shows that nothing of the menu still listens.
    BOOST_TEST(!key(KeyReturn));
}

BOOST_FIXTURE_TEST_CASE(closing_with_an_open_menu, Editor) {
    setItems({"A", "+Sub", "B"});
    press({110, 110});
    key(KeyEnd);
    key(KeyRight);
    // Closes with the button still down and a sub-menu open. There is nothing to compare; the
    // teardown has to get through with both pending.
    close();
}

BOOST_FIXTURE_TEST_CASE(commands, Editor) {
    viewMan().handleCommand(fourCharacters("_dir"), "/tmp");
    viewMan().handleCommand(fourCharacters("_web"));
    viewMan().handleCommand(fourCharacters("_web"), "https://example.org");
    viewMan().handleCommand(fourCharacters("_dir"));
    viewMan().handleCommand(fourCharacters("zzzz"), "nothing");
    viewMan().handleCommand(fourCharacters("mmCC"));
    // Only the two commands that came with a text have opened something. Without one, or with an
    // unknown command, nothing is opened and nothing fails.
    const std::vector<std::string> expected = {"/tmp", "https://example.org"};
    BOOST_TEST(desktop.opened == expected, boost::test_tools::per_element());
}

BOOST_FIXTURE_TEST_CASE(commands_for_selected_controls, Editor) {
    std::vector<AM_ViewControl*> controls;
    for (const float x : {10, 50, 90}) {
        auto made = std::make_unique<AM_ViewControl>(&viewMan(), AM_Rect{x, x, 20, 20});
        controls.push_back(find("P").addControl(std::move(made), ~0u, false));
        // The flags are set directly, past the usual selecting by click, so collectSelection is
        // needed to make the view manager aware of them.
        controls.back()->setControlFlags(AM_Control_EditMode | AM_Control_Selected);
    }
    viewMan().collectSelection();
    const auto places = [&] {
        std::string text;
        for (const AM_ViewControl* each : controls) {
            const AM_Rect& bounds = each->getBounds();
            text += AM_STD::formatText("%d,%d,%d ", static_cast<int>(bounds.x), static_cast<int>(bounds.y),
                                       static_cast<int>(bounds.width));
        }
        return text;
    };
    AM_RootView& root = *viewMan().getRootView();
    const struct {
        // A reference to the array keeps its size of four letters and the closing zero, which a
        // plain pointer would lose.
        const char (&command)[5];
        int x, y, width; // percent
        // x, y and width of each control. A shift of 5, -3 takes 10,10 to 15,7, and 200 percent
        // makes a width of 20 into 40 without moving the corner. The two alignments set x or y of
        // all three to the smallest, 10, and the unknown command leaves them as they are.
        const char* result;
    } rows[] = {
        {"xfrm", 5, -3, 100, "15,7,20 55,47,20 95,87,20 "}, {"xfrm", 5, 0, 200, "15,10,40 55,50,40 95,90,40 "},
        {"alnl", 0, 0, 100, "10,10,20 10,50,20 10,90,20 "}, {"alnt", 0, 0, 100, "10,10,20 50,10,20 90,10,20 "},
        {"zzzz", 0, 0, 100, "10,10,20 50,50,20 90,90,20 "},
    };
    for (const auto& row : rows) {
        root.transformX = row.x;
        root.transformY = row.y;
        root.transformWidth = row.width;
        viewMan().handleCommand(fourCharacters(row.command));
        BOOST_TEST(places() == row.result);
        viewMan().undo();
        BOOST_TEST(places() == "10,10,20 50,50,20 90,90,20 ");
        // Empties the history, so that the undo of the next row can't reach back into this one.
        // That matters for the unknown command, which adds no step of its own.
        viewMan().flushUndoHistory();
    }
}

BOOST_FIXTURE_TEST_CASE(highlighted_name, Editor) {
    struct Listener final : AM_ViewControl {
        using AM_ViewControl::AM_ViewControl;
        // Notes the name with 1 for on and 0 for off, then passes every message on, so the control
        // otherwise behaves as usual.
        void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
            if (message == AM_Message_Highlight)
                log += AM_STD::formatText("%s%d ", static_cast<const char*>(data), value);
            AM_ViewControl::receiveMessage(sender, message, value, data);
        }
        std::string log;
    };
    auto made = std::make_unique<Listener>(&viewMan(), AM_Rect{0, 0, 10, 10});
    // Still valid after the move below, since only the ownership goes to the pane and the object
    // stays where it is.
    const Listener& listener = *made;
    find("P").addControl(std::move(made), ~0u, false);
    for (const char* name : {"a", "a", "b"})
        viewMan().setHighlightedName(name);
    // Setting "a" again announces it once more without turning it off. On the change to "b" the
    // old name is turned off before the new one is turned on.
    BOOST_TEST(listener.log == "a1 a1 a0 b1 ");
}

BOOST_AUTO_TEST_SUITE_END()
