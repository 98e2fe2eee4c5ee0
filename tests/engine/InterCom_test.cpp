/*
 * Checks how text messages are taken apart, queued for the editor and delivered to the engine's
 * objects. A message names its addressees behind \@, its subject behind \# and its body behind \+.
 * The engine puts messages to the editor into a bounded queue with sendInterComMessage(), and the
 * test plays the editor: it takes them with fetch() and talks back with send(). The last case does
 * this from several threads on two engines at once.
 */
#include "engine/Product.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <thread>

BOOST_AUTO_TEST_SUITE(InterCom)

BOOST_AUTO_TEST_CASE(a_text_names_addressees_subject_and_body) {
    // 32 characters is the longest addressee or subject that survives whole: the y behind it is
    // cut off there, but stays in the body.
    const std::string name(32, 'x');
    // Commas split the addressees but mean nothing in the body, which also keeps single
    // backslashes. Text without markers is all body. Of ten addressees the first eight are kept.
    const struct {
        std::string text;
        std::vector<std::string> addressees;
        std::string subject, body;
    } cases[] = {
        {R"(\@One,Two three\#news\+a, b \ c:d)", {"One", "Two three"}, "news", "a, b \\ c:d"},
        {R"(\@One\@Two\#\+)", {"One", "Two"}, "", ""},
        {"no address\\", {}, "", "no address\\"},
        {"\\@1,2,3,4,5,6,7,8,9,10\\#s\\+b", {"1", "2", "3", "4", "5", "6", "7", "8"}, "s", "b"},
        {"\\@" + name + "y\\#" + name + "y\\+" + name + "y", {name}, name, name + "y"},
    };
    for (const auto& test : cases) {
        const AM_InterComMessage message = AM_InterComObject::parseMessage(test.text);
        BOOST_TEST(message.addressees == test.addressees, boost::test_tools::per_element());
        BOOST_TEST(message.subject == test.subject);
        BOOST_TEST(message.body == test.body);
    }
    BOOST_TEST(AM_InterComObject::getTypeFlag("AudioMan") == AM_Type_AudioManager);
    BOOST_TEST(AM_InterComObject::getTypeFlag("ViewSceneObject") == 0x8000);
    BOOST_TEST(AM_InterComObject::getTypeFlag("audioMan") == 0);
}

BOOST_AUTO_TEST_CASE(the_editor_finds_the_newest_messages_in_their_order) {
    const ProductFolders folders;
    Product engine(folders);
    BOOST_TEST(engine.fetch() == "");
    CapturedLog log;
    // The queue holds 64 messages. Two more push out the oldest, 0 and 1, so fetching starts at 2
    // and the log tells of the loss.
    for (int i = 0; i < 66; ++i)
        engine.sendInterComMessage("ViewMan", "count", std::to_string(i).c_str());
    BOOST_TEST(log.take().find("numMessagesQueued >= maxNumMessages") != std::string::npos);
    BOOST_TEST(engine.get("MSGqd", "iCom") == 64);
    for (int i = 2; i < 66; ++i)
        BOOST_TEST(engine.fetch() == "\\@ViewMan\\#count\\+" + std::to_string(i));
    BOOST_TEST(engine.fetch() == "");
    BOOST_TEST(engine.get("MSGqd", "iCom") == 0);

    // The limit of 511 characters covers the whole text, with addressee and subject, so the body
    // loses more than 489 of its 1000.
    engine.sendInterComMessage("ViewMan", "long", std::string(1000, 'x').c_str());
    BOOST_TEST(engine.fetch().size() == 511);
}

BOOST_AUTO_TEST_CASE(messages_reach_objects_by_name_and_by_kind) {
    const ProductFolders folders;
    Product engine(folders);
    const int unit = engine.getParameterIndex("Mod", "Unit");
    const auto isLocked = [&] { return engine.getParameterInfo(unit, false)->has(AM_ParamFlag_Locked); };
    // An unknown name in the list must not keep the message from the others. Each round ends
    // unlocked, so that the next one can't pass on an old lock.
    for (const char* addressees : {"PCore", "nobody,PCore", "AudioMetaProcess", "AudioObject,ViewMan"}) {
        engine.send("\\@" + std::string(addressees) + "\\#lock Parameter\\+" + std::to_string(unit));
        BOOST_TEST(isLocked(), addressees);
        engine.send("\\@" + std::string(addressees) + "\\#unlock Parameter\\+" + std::to_string(unit));
        BOOST_TEST(!isLocked(), addressees);
    }
}

BOOST_AUTO_TEST_SUITE(threads)

/// Editors ask, engines answer, and other threads have news: everything arrives once, whole and in its sender's order.
BOOST_AUTO_TEST_CASE(messages_from_many_threads_and_instances_stay_whole_and_in_order) {
    constexpr int numSenders = 3, numMessages = 2000;
    struct Line {
        explicit Line(const ProductFolders& folders) : engine(folders) {}

        // A sender waits while more than 10 of its messages are untaken, so at most 11 are on
        // their way. Three senders make 33, and one answer makes 34, which fits into the queue of
        // 64.
        void report(int sender) {
            for (int i = 0; i < numMessages; ++i) {
                while (i - taken[sender] > 10) // a full queue loses messages
                    std::this_thread::yield();
                engine.sendInterComMessage("ViewMan", std::to_string(sender).c_str(), std::to_string(i).c_str());
            }
        }
        void edit() {
            int total = 0;
            // Runs until all 6000 messages are taken and the last request is answered. There is
            // never more than one open request. An empty fetch has no subject and just leads to
            // another round.
            for (int asked = 0; total < numSenders * numMessages || answered < asked;) {
                if (asked == answered && total < numSenders * numMessages) {
                    engine.send("\\@AudioMan\\#COM_REQUEST_AUDIO_PREF\\+NKS Auto Map");
                    ++asked;
                }
                const AM_InterComMessage message = AM_InterComObject::parseMessage(engine.fetch());
                if (message.subject == "COM_AUDIO_PREF_STATE_REPORT") {
                    ++answered;
                } else if (!message.subject.empty()) {
                    // The subject is the sender's number and the body its running number, which
                    // must match the count of those taken. Raising that count also lets the
                    // waiting sender go on.
                    std::atomic<int>& next = taken[std::stoi(message.subject)];
                    wrong += message.body != std::to_string(next);
                    ++next;
                    ++total;
                }
            }
        }

        Product engine;
        // Shared between the editor's thread, which counts, and the senders, which wait on it,
        // hence atomic. The two plain counters below belong to the editor's thread until it is
        // joined.
        std::atomic<int> taken[numSenders] = {};
        int answered = 0, wrong = 0;
    };
    const ProductFolders folders;
    // The elements are built in place, which they must be, as atomics can't be copied or moved.
    Line lines[] = {Line(folders), Line(folders)};
    std::vector<std::thread> threads;
    for (Line& line : lines) {
        threads.emplace_back([&] { line.edit(); });
        for (int sender = 0; sender < numSenders; ++sender)
            threads.emplace_back([&, sender] { line.report(sender); });
    }
    for (std::thread& thread : threads)
        thread.join();
    for (const Line& line : lines) {
        BOOST_TEST(line.wrong == 0);
        BOOST_TEST(line.answered > 0);
    }
}

BOOST_AUTO_TEST_SUITE_END()
BOOST_AUTO_TEST_SUITE_END()
