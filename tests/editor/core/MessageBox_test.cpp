/*
 * Queues or shows modal boxes in an editor built from a tiny skin, answers them by clicks and
 * keys, and checks what is left. A queued box becomes current during a tick, so a test queues,
 * ticks and only then looks at the title or the named controls of the box. Button B lies under the
 * boxes and tells whether a click got through. The skin, the queue and the title lookup are shared
 * through one fixture, which each test gets anew.
 */
#include "editor/core/MessageBox.h"

#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(message_boxes)

static constexpr char skin[] = "CONTROL type='Pane' name='P' bounds='0 0 600 400' parent='root'\n"
                               "CONTROL type='Button On-Off' name='B' bounds='5 5 20 20' parent='P'\n"
                               "PARAMETER control='B' port='Button' module='LFOG' parameter='OnOff'\n";

struct Editor : EditorFixture {
    Editor() : EditorFixture(skin) {}

    // The box is handed over for good. It isn't current when this returns; a tick has to follow
    // before it can be read or answered.
    void queue(const char* title) {
        viewMan().queueMessageBox(std::make_unique<AM_View_SimpleMessageBox>(viewMan(), title, "text"));
    }
    // A missing box gives a fallback title, so that the tests can compare without checking for
    // null first.
    std::string getTitle() {
        const AM_View_IModalMessageBox* const box = viewMan().getCurrentMessageBox();
        return box ? box->getTitle() : "";
    }
};

BOOST_FIXTURE_TEST_CASE(one_after_the_other, Editor) {
    queue("first");
    queue("second");
    BOOST_TEST(getTitle() == "");
    tick(5);
    BOOST_TEST(getTitle() == "first");
    BOOST_TEST(find("ModalMessageHeadlineLabel").getText() == "first");
    BOOST_TEST(find("ModalMessageMessageLabel").getText() == "text");
    BOOST_TEST(find("ModalMessageConfirmLabel").getText() == "OK");
    click("ModalMessageConfirmButton");
    tick(5);
    BOOST_TEST(getTitle() == "second");
    click("ModalMessageConfirmButton");
    tick(5);
    BOOST_TEST(getTitle() == "");
    // The pane is still found after the last box was answered; it is only invisible.
    BOOST_TEST(!find("ModalMessageBlockerPane").isVisible());
}

BOOST_FIXTURE_TEST_CASE(is_as_high_as_its_text, Editor) {
    // Shows a box, notes its height, checks that the text ends above the button, and closes the
    // box again. As nothing stays open, the two calls below may run in either order.
    const auto measure = [this](const char* text) {
        viewMan().showMessageBox("title", text);
        tick(5);
        const float height = find("ModalMessageBoxPane").getBounds().height;
        const AM_Rect message = find("ModalMessageMessageLabel").getBounds();
        BOOST_TEST(message.y + message.height <= find("ModalMessageConfirmButton").getBounds().y);
        click("ModalMessageConfirmButton");
        tick(5);
        return height;
    };
    // Eleven lines are ten more than one, and each adds 16 to the height: 160 in all.
    BOOST_TEST(measure("1\n2\n3\n4\n5\n6\n7\n8\n9\n10\n11") == measure("1") + 10 * 16);
}

BOOST_FIXTURE_TEST_CASE(keys_answer_it_and_reach_nothing_else, Editor) {
    for (const int answer : {platform::KeyReturn, platform::KeyEscape}) {
        {
            // Gives Alt+U something to take back, or an unchanged value would prove nothing. The
            // inner block ends the gesture before the box is queued.
            const GestureScope gesture(viewMan().getGesture(), "Change Parameter");
            viewMan().setParameter(parameter("VCF0:Cut"), 20.f);
        }
        queue("title");
        tick(2);
        BOOST_TEST(!key('U', platform::ModifierAlt, "u")); // not undone
        BOOST_TEST(get("VCF0:Cut") == 20);
        BOOST_TEST(key(answer));
        tick();
        BOOST_TEST(getTitle() == "");
    }

    // A key that is held answers one at most.
    queue("first");
    queue("second");
    tick();
    key(platform::KeyReturn);
    // Return has just answered "first", and "second" is current without another tick. The repeats
    // of the held key are taken, as the true result shows, but leave "second" open.
    BOOST_TEST(hold(platform::KeyReturn));
    BOOST_TEST(getTitle() == "second");
}

BOOST_FIXTURE_TEST_CASE(catches_every_click, Editor) {
    // The active control after a click tells who received it.
    const auto pressed = [this] { return viewMan().getActiveControl(); };
    click("B");
    // Without a box B does get the click, which gives meaning to the opposite checks below.
    BOOST_TEST(pressed() == &find("B"));
    queue("title");
    tick();
    click("B");
    BOOST_TEST(pressed() != &find("B"));

    // Also in the skin that takes the place of this one
    write(data / "Data/Scripts/Large.txt", "CONTROL type='Pane' name='P' bounds='0 0 900 500' parent='root'\n"
                                           "CONTROL type='Button On-Off' name='B' bounds='860 460 20 20' parent='P'\n");
    // In this skin B lies at 860, 460, outside the 600 by 400 of the first one. Something that
    // still had the old size would let the click through.
    viewMan().getSkins().add("Large.txt", "Large", 0, false);
    // The index is that of the last script, where add is expected to have put Large.txt.
    viewMan().scheduleThemeLoad(static_cast<int>(viewMan().getScripts().size()) - 1);
    tick();
    viewMan().setGuiScale(1.5f);
    BOOST_TEST(getTitle() == "title");
    click("B");
    BOOST_TEST(pressed() != &find("B"));
    click("ModalMessageConfirmButton");
    tick();
    click("B");
    BOOST_TEST(pressed() == &find("B"));
}

BOOST_FIXTURE_TEST_CASE(three_answers, Editor) {
    struct Box final : AM_View_BaseModalMessageBox {
        Box(AM_ViewMan& viewMan, std::string& answers)
            : AM_View_BaseModalMessageBox("title", "text", "Yes", AM_ModalMessageBoxLayout::confirmAbortAndDisagree,
                                          viewMan),
              answers(answers) {}
        void onConfirmButtonClicked() override { answers += "confirm "; }
        void onAbortButtonClicked() override { answers += "abort "; }
        void onDisagreeButtonClicked() override { answers += "disagree "; }
        // Refers to the string of the test, which has to outlive the boxes, since they belong to
        // the view manager once queued.
        std::string& answers;
    };
    std::string answers;
    // Each handler appends its own word, so one comparison at the end checks which handler ran, in
    // what order and that none ran twice.
    for (const char* button : {"ModalMessageAbortButton", "ModalMessageDisagreeButton", "ModalMessageConfirmButton"}) {
        viewMan().queueMessageBox(std::make_unique<Box>(viewMan(), answers));
        tick(5);
        click(button);
        tick(5);
    }
    BOOST_TEST(answers == "abort disagree confirm ");
}

BOOST_FIXTURE_TEST_CASE(latency_emergency, Editor) {
    // Starts from NO, so that the YES below can only come from the message.
    viewMan().getPreferencesStorage().setQuietly("AudioPrefs", "BaseLatencyBuffer16", "NO", 0, 3, false);
    viewMan().receiveCom("COM_LATENCY_EMERGENCY", "");
    tick(2);
    BOOST_TEST(getTitle() == "Base Latency Reset");
    BOOST_TEST(viewMan().getStringPreference("AudioPrefs", "BaseLatencyBuffer16", 0, "", 3) == "YES");
    click("ModalMessageConfirmButton");
    tick(2);
    BOOST_TEST(getTitle() == "");
}

BOOST_AUTO_TEST_SUITE_END()
