/*
 * Checks the ways by which messages and file errors reach an editor. The engine or another thread
 * only leaves them behind; they arrive when the view pumps, so the tests look at the editor before
 * and after a pump, and pump again to see that nothing comes twice. Messages that are too long are
 * recognised by what the log says.
 */
#include "bridge/Studio.h"
#include "platform/ErrorBox.h"

#include <thread>

BOOST_AUTO_TEST_SUITE(Messages)

BOOST_AUTO_TEST_CASE(messages_of_the_engine_reach_their_addressees_once) {
    const ProductFolder folder;
    Studio studio, other;
    const struct {
        const char* addressees;
        Strings received;
    } cases[] = {
        {"MidiLearnPane,MidiAssignMenu", {"MidiLearnPane: news 7", "MidiAssignMenu: news 7"}},
        {"ViewMan", {"ViewMan: news 7"}},
        {"ViewControl,ViewMan", {"ViewMan: news 7"}},
        {"ViewControl,Pane", {"800 3 0 -", "Pane: news 7"}},
        {"ViewGraphic", {"1000 3 0 -"}},
        {"AudioMan", {"1 3 0 -"}},
    };
    for (const auto& test : cases) {
        studio.engine.sendInterComMessage(test.addressees, "news", "7");
        studio.view.pumpMessages();
        // The other studio pumps as well, since a message that strayed there would otherwise stay
        // unseen.
        other.view.pumpMessages();
        BOOST_TEST(studio.editor.take() == test.received, boost::test_tools::per_element());
        studio.view.pumpMessages();
        BOOST_TEST(studio.editor.take().empty());
        BOOST_TEST(other.editor.take().empty());
    }

    // Who is told of a kind asks what it is about, and may answer.
    std::string subject, body;
    studio.editor.onMessage = [&](int message) {
        if (message != AM_Message_InterCom)
            return;
        subject = studio.view.getMessageSubject();
        body = studio.view.getMessageBody();
        // Pumping and sending from inside a delivery must be harmless. Subject and body are copied
        // first, because they are there only while the message is delivered.
        studio.view.pumpMessages();
        studio.view.sendMessage("AudioMan", "COM_REQUEST_AUDIO_PREF", "SmoothMidiCtrls");
    };
    studio.engine.sendInterComMessage("ViewControl", "first", "a");
    studio.view.pumpMessages();
    BOOST_TEST(subject + body == "firsta");
    BOOST_TEST(!studio.view.getMessageSubject());
}

BOOST_AUTO_TEST_CASE(messages_that_do_not_fit_are_not_sent) {
    const ProductFolder folder;
    Studio studio;
    // The limits are tested from both sides: 32 characters fit as subject or addressees and 33
    // don't, and a body may have 498 but not 499.
    const std::string most(32, 's'), many(33, 's');
    const int tune = studio.find("OSC1", "Tune");
    const auto isSent = [&](const std::string& addressees, const std::string& subject, const std::string& body) {
        CapturedLog log;
        studio.view.sendMessage(addressees.c_str(), subject.c_str(), body.c_str());
        const std::string text = log.take();
        return text.find("explode") == std::string::npos && text.find("too long") == std::string::npos;
    };
    BOOST_TEST(isSent("PCore", most, "1"));
    BOOST_TEST(!isSent("PCore", many, "1"));
    BOOST_TEST(isSent(most, "s", "1"));
    BOOST_TEST(!isSent(many, "s", "1"));
    BOOST_TEST(isSent("PCore", "s", std::string(498, 'b')));
    BOOST_TEST(!isSent("PCore", "s", std::string(499, 'b')));
    // This one is followed to its effect: the body carries the parameter's index as text, and the
    // parameter ends up locked.
    studio.view.sendMessage("PCore", "lock Parameter", std::to_string(tune).c_str());
    BOOST_TEST(studio.view.getParameterInfo(tune, false)->has(AM_ParamFlag_Locked));
}

BOOST_AUTO_TEST_CASE(errors_of_files_are_shown_in_an_open_editor) {
    const ProductFolder folder;
    BOOST_TEST(!platform::showErrorBox("Title", "nobody there"));
    CapturedLog log;
    {
        Studio studio;
        {
            Studio second; // closing it leaves the first one its errors
        }
        // The box is requested on a thread that isn't the editor's, so it has to wait for the next
        // pump.
        std::thread([] { BOOST_TEST(platform::showErrorBox("Title", "first")); }).join();
        BOOST_TEST(studio.editor.boxes.empty());
        studio.view.pumpMessages();
        studio.view.pumpMessages();
        BOOST_TEST(studio.editor.boxes == Strings{"Title: first"}, boost::test_tools::per_element());
        // Nobody pumps after this one. When the studio closes, the waiting error must go to the
        // log, which is why the log is declared outside of this block.
        platform::showErrorBox("Title", "last");
    }
    BOOST_TEST(log.take().find("Title: last") != std::string::npos);
    BOOST_TEST(!platform::showErrorBox("Title", "nobody there"));
}

BOOST_AUTO_TEST_SUITE_END()
