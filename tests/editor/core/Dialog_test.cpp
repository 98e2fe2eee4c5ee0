/*
 * Checks the text entry, the overwrite question and the save dialog by typing and clicking as a
 * user would. A small control placed in the pane receives the result of a text entry as a message
 * and logs it as "id:text;", and it also counts the presses that reach it through a dialog. The
 * text cases start with ask(), act on the dialog and compare take() with the expected log. The
 * preset cases look at the files on disk instead.
 */
#include "editor/core/Overlay.h"
#include "foundation/Format.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

using namespace platform;

BOOST_AUTO_TEST_SUITE(dialogs)

struct TextControl final : AM_ViewControl {
    using AM_ViewControl::AM_ViewControl;

    bool mouseDown(AM_Point, int) override {
        ++presses;
        return false;
    }
    void mouseWheel(int, int) override { ++presses; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
        // The value is the id given to startTextInput, here 5, and the data is the final text, so
        // accepting "Pad 1" logs "5:Pad 1;". A cancelled entry is logged too, with the text it
        // began with.
        if (message == AM_Message_TextInputEnded)
            log += AM_STD::formatText("%d:%s;", value, static_cast<const char*>(data));
        AM_ViewControl::receiveMessage(sender, message, value, data);
    }

    std::string log;
    int presses = 0;
};

struct Editor : EditorFixture {
    Editor() : EditorFixture("CONTROL type='Pane' name='P' bounds='0 0 800 400' parent='root'\n") {
        auto made = std::make_unique<TextControl>(&viewMan(), AM_Rect{600, 300, 20, 20});
        // The pointer has to be taken before the move below, which hands the control to the pane.
        // It is valid only as long as the control lives.
        control = made.get();
        control->setEditMode(false);
        find("P").addControl(std::move(made), ~0u, false);
    }
    void ask(const char* text, bool severalLines = false, int maxBytes = 20) {
        viewMan().startTextInput(control, maxBytes, text, 5, severalLines);
    }
    // Emptying the log on each call lets a check see just the messages that came since the last
    // one.
    std::string take() { return std::exchange(control->log, {}); }
    bool isOpen() { return viewMan().getOverlays().isDialogOpen(); }

    TextControl* control;
};

BOOST_FIXTURE_TEST_CASE(text_entry, Editor) {
    // The old text starts out selected, so the first letter typed replaces it, while Return alone
    // keeps it. The last row shows the limit of 20 bytes: "a text that is too long" is cut after
    // "a text that is too l".
    const struct {
        const char* text;
        bool severalLines;
        const char* typed; // '<' is Escape
        const char* result;
    } rows[] = {
        {"old", false, "Pad 1\n", "5:Pad 1;"},
        {"old", false, "\n", "5:old;"},
        {"old", false, "new<", "5:old;"},
        {"", false, "new<", "5:;"},
        {"", false, "\n", "5:;"},
        {"", false, "new\n", "5:new;"},
        {"old", false, "a text that is too long\n", "5:a text that is too l;"},
    };
    for (const auto& row : rows) {
        ask(row.text, row.severalLines);
        BOOST_TEST(isOpen());
        for (const char* letter = row.typed; *letter; letter++)
            BOOST_TEST((*letter == '<' ? key(KeyEscape) : type(std::string(1, *letter))));
        BOOST_TEST(take() == row.result);
        BOOST_TEST(!isOpen());
    }

    ask("a\nb", true);
    // End drops the initial selection and puts the caret behind "b"; without it the typing would
    // replace the whole text. With several lines a plain newline belongs to the text, so it takes
    // Control and Return to accept.
    key(KeyEnd);
    type("\nc");
    BOOST_TEST(take() == "");
    key(KeyReturn, ModifierControl);
    BOOST_TEST(take() == "5:a\nb\nc;");
}

BOOST_FIXTURE_TEST_CASE(clipboard, Editor) {
    ask("copied");
    key('C', ModifierControl);
    BOOST_TEST(desktop.clipboard == "copied");
    key(KeyEnd);
    key('V', ModifierControl);
    // Pasting has two steps: the key only requests the text, which is delivered later through
    // handleClipboardText. In an entry of one line the "\r\n" within it becomes a single space.
    BOOST_TEST(desktop.clipboardRequested);
    viewMan().handleClipboardText(" and\r\npasted");
    key(KeyReturn);
    BOOST_TEST(take() == "5:copied and pasted;");
}

BOOST_FIXTURE_TEST_CASE(one_at_a_time, Editor) {
    ask("first");
    type("x");
    // A new question ends the open one, whose control gets its original "first" and not the typed
    // "x".
    ask("second");
    BOOST_TEST(take() == "5:first;"); // as after Cancel
    click(AM_Point{20, 20});          // the editor stays usable meanwhile
    click(AM_Point{610, 310});        // inside the panel, which stands on the control
    BOOST_TEST(control->presses == 0);
    BOOST_TEST(isOpen());
    viewMan().abortTextInput();
    BOOST_TEST(take() == "5:second;");

    ask("one two");
    // The double click selects "one" alone, so "three" replaces that word and " two" stays.
    doubleClick(AM_Point{545, 335}); // on the first word
    type("three\n");
    BOOST_TEST(take() == "5:three two;");

    // A control that goes takes its question along.
    ask("third");
    // The control is destroyed while its question is open, so the Return that follows must not
    // send a result to it.
    control->unlink();
    delete control;
    key(KeyReturn);
    BOOST_TEST(!isOpen());
}

BOOST_FIXTURE_TEST_CASE(what_is_kept_needs_no_ok, Editor) {
    const AM_Point cancel = {680, 370};
    const struct {
        const char* what;
        std::function<void()> end;
        const char* result;
    } rows[] = {
        {"a click elsewhere", [&] { click("P"); }, "5:new;"},
        {"another question", [&] { viewMan().openSavePresetDialog(nullptr); }, "5:new;"},
        {"the window closes", [&] { viewMan().endInput(); }, "5:new;"},
        {"Escape", [&] { key(KeyEscape); }, "5:old;"},
        {"Cancel", [&] { click(cancel); }, "5:old;"},
        {"another sound", [&] { viewMan().soundReplaced(); }, ""},
    };
    for (const auto& row : rows)
        BOOST_TEST_CONTEXT(row.what) {
            // The final true makes the entry keep what was typed when something else ends it;
            // without it, as in one_at_a_time, the old text comes back. Escape and Cancel still
            // restore "old", and a replaced sound sends no message at all.
            viewMan().startTextInput(control, 20, "old", 5, false, {}, true);
            type("new");
            row.end();
            BOOST_TEST(take() == row.result);
            // Closes what the row may have left open, such as the save dialog of the second one,
            // before the next row starts.
            viewMan().endInput();
        }
}

BOOST_FIXTURE_TEST_CASE(closing_with_an_open_entry, Editor) {
    ask("text");
    tick(30);
    close();
}

BOOST_FIXTURE_TEST_CASE(questions, Editor) {
    // Stays at -1 until the callback runs, which tells "not answered yet" from the answers 1 for
    // Return and 0 for Escape.
    int answer = -1;
    const auto askAgain = [&] { viewMan().askOverwritePreset("Pad", [&](int chosen) { answer = chosen; }); };
    askAgain();
    click("P"); // nothing else works until it is answered
    click(on("P", 0.01f, 0.01f));
    click(AM_Point{610, 310});
    wheel(AM_Point{610, 310}, 1);
    BOOST_TEST(control->presses == 0);
    BOOST_TEST(isOpen());
    BOOST_TEST(answer == -1);
    key(KeyReturn);
    BOOST_TEST(answer == 1);
    askAgain();
    key(KeyEscape);
    BOOST_TEST(answer == 0);
}

BOOST_FIXTURE_TEST_CASE(save_preset, Editor) {
    const auto save = [&](const char* name) {
        viewMan().openSavePresetDialog(nullptr);
        type(name);
        key(KeyReturn);
    };
    const auto count = [&] {
        int files = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(path))
            files += entry.path().filename().string().starts_with("Pad 1");
        return files;
    };
    save("Pad 1");
    BOOST_TEST(count() == 1);
    BOOST_TEST(interface().getPresetDisplayName(nullptr) == "Pad 1");

    // The second of two quick clicks on "OK" would fall on "Overwrite", in a question that nobody has seen yet.
    viewMan().openSavePresetDialog(nullptr);
    const AM_Rect editor = viewMan().getBounds();
    // The buttons are placed from the centre of the editor: with this skin of 800 by 400 the point
    // is (496, 234).
    const AM_Point ok = {editor.width / 2 + 96, editor.height / 2 + 34};
    press(ok);
    release();
    // Quick presses on the same spot, or a pixel or two beside it, must leave the new question
    // open and write no file. The ordinary click after the loop does answer it.
    for (const float moved : {0, 2, -1}) {
        press({ok.x + moved, ok.y}, 0, 300);
        release();
        BOOST_TEST(isOpen());
    }
    BOOST_TEST(count() == 1);
    click(ok);
    BOOST_TEST(!isOpen());

    // So would a quick second Return, and one that is held.
    viewMan().openSavePresetDialog(nullptr);
    key(KeyReturn);
    // These keys are reported as handled although they answer nothing, so they are swallowed and
    // not passed on.
    BOOST_TEST(key(KeyReturn, 0, {}, 300));
    BOOST_TEST(hold(KeyReturn));
    BOOST_TEST(key(KeyReturn, 0, {}, 300));
    BOOST_TEST(isOpen());
    BOOST_TEST(count() == 1);
    key(KeyEscape);
    BOOST_TEST(!isOpen());
    BOOST_TEST(hold(KeyEscape)); // the host has nothing to do with it

    save("Pad 1"); // exists: "Backup + Save" is offered first
    BOOST_TEST(isOpen());
    BOOST_TEST(count() == 1);
    // Return takes the offered backup, so the old preset and the new one both exist and the count
    // rises from 1 to 2.
    key(KeyReturn);
    BOOST_TEST(count() == 2);
    BOOST_TEST(!isOpen());
}

BOOST_AUTO_TEST_SUITE_END()
