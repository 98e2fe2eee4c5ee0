/*
 * Checks where log messages go, how they are formatted, and how assertions and debugger breaks
 * behave. What a process logs from start to end can't be seen from within, so Home::run starts
 * this program again with one of the disabled cases, and the parent then reads its standard error
 * and log file. The names given to run must therefore match those cases. The remaining tests stay
 * in this process and catch the log with CapturedLog, apart from one that forks and traces a
 * child.
 */
#include "foundation/Log.h"

#include "foundation/Memory.h"
#include "foundation/WideString.h"
#include "platform/System.h"
#include "support/CapturedLog.h"
#include "support/Sandbox.h"

#include <boost/test/unit_test.hpp>

#include <limits>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

BOOST_AUTO_TEST_SUITE(trace_log)

namespace {

/// A home folder for a process that logs from its beginning to its end: this program again, running one case below.
struct Home : Sandbox {
    /// Returns what the process said on standard error.
    std::string run(const std::string& caseName) const {
        // The link is resolved here because in the shell it would lead to the shell itself. Naming
        // a case in --run_test runs it although it is disabled, and without a report standard
        // error holds just what the case itself causes.
        const std::string command = "QUILLANE_DEBUG_OUTPUT= '" + fs::read_symlink("/proc/self/exe").string() +
                                    "' --report_level=no --run_test=trace_log/" + caseName + " >'" +
                                    (path / "out").string() + "' 2>'" + (path / "err").string() + "'";
        BOOST_CHECK_EQUAL(system(command.c_str()), 0);
        return read("err");
    }
};

// Returns the text up to and including the newline that ends the last wanted line. The text must
// have at least count newlines.
std::string firstLines(const std::string& text, int count) {
    size_t end = 0;
    while (count-- > 0)
        end = text.find('\n', end) + 1;
    return text.substr(0, end);
}

} // namespace

// --- what the child processes do

BOOST_AUTO_TEST_CASE(write_messages, *boost::unit_test::disabled()) {
    AM_STD::debugLog("%s", std::string(300, 'x'));
    AM_STD::debugLog("abc\n");
    AM_STD::debugLog("two\nlines");
    AM_STD::debugLog("");
}

BOOST_AUTO_TEST_CASE(write_too_many_messages, *boost::unit_test::disabled()) {
    // Two messages more than the log takes, so that the cut shows.
    for (int i = 1; i <= 100003; ++i)
        AM_STD::debugLog("%d", i);
}

void* leaked[2]; // still reachable, so no business of the sanitizer's

// Two blocks stay allocated, one of them with -1 as its line, and a third is freed again. The
// report at the end of the process has to tell them apart.
BOOST_AUTO_TEST_CASE(leak_memory, *boost::unit_test::disabled()) {
    leaked[0] = AM_STD::trackedAlloc(77, 16, "src/dsp/Filter.cpp", 12);
    leaked[1] = AM_STD::trackedAlloc(88, 16, "src/dsp/Forever.cpp", -1);
    AM_STD::trackedFree(AM_STD::trackedAlloc(99, 16, "Freed.cpp", 1), "Freed.cpp", 2);
}

// --- what must come of it

BOOST_AUTO_TEST_CASE(messages_go_to_the_desktop_when_the_file_waits_there) {
    // The 300 characters stay on one line. "abc\n" gets no second newline, the two-line message
    // gets one at its end, and the empty message leaves an empty line: five lines in all.
    const std::string expected = std::string(251, 'x') + std::string(49, 'x') + "\nabc\ntwo\nlines\n\n";
    Home home;
    // The old text must be gone afterwards, since the new messages are expected from the very
    // first line.
    home.write("home/Desktop/Quillane.log", "of an earlier run");
    const std::string path = (home.path / "home/Desktop/Quillane.log").string();
    BOOST_CHECK_EQUAL(home.run("write_messages"), path + " \ndeskTopFile found \n");
    // Five lines are compared, as the process can log more when it ends.
    BOOST_CHECK_EQUAL(firstLines(home.read("home/Desktop/Quillane.log"), 5), expected);

    // The desktop can have another name.
    home.write("home/.config/user-dirs.dirs", "# comment\nXDG_DESKTOP_DIR=\"$HOME/Schreibtisch\"\n");
    // The first log file still lies in the old folder, so this also shows that the configured name
    // goes first. Its $HOME has to be expanded and the comment line skipped.
    home.write("home/Schreibtisch/Quillane.log", "");
    home.run("write_messages");
    BOOST_CHECK_EQUAL(firstLines(home.read("home/Schreibtisch/Quillane.log"), 5), expected);
}

BOOST_AUTO_TEST_CASE(without_the_file_nothing_is_created) {
    Home home;
    const std::string path = (home.path / "home/Desktop/Quillane.log").string();
    BOOST_CHECK_EQUAL(home.run("write_messages"), path + " \nno deskTopFile found \n");
    BOOST_CHECK(!fs::exists(home.path / "home/Desktop"));
}

BOOST_AUTO_TEST_CASE(silence_after_100001_messages) {
    Home home;
    home.write("home/Desktop/Quillane.log", "");
    home.run("write_too_many_messages");
    const std::string text = home.read("home/Desktop/Quillane.log");
    // Nothing may follow the last number, not even what would be logged at the end of the process.
    BOOST_CHECK(text.ends_with("\n100000\n100001\n"));
}

BOOST_AUTO_TEST_CASE(memory_report_at_the_end) {
    Home home;
    home.write("home/Desktop/Quillane.log", "");
    home.run("leak_memory");
    const std::string text = home.read("home/Desktop/Quillane.log");
    // All three allocations are counted, but the 88 bytes of the block with line -1 are not
    // awaited. The list names a block by its file without the folders, and its line.
    BOOST_CHECK(text.starts_with("AM_MemoryRecord closing down with 3 allocations vs 1 freed\nawaiting 77 bytes"));
    BOOST_CHECK(text.ends_with(" Filter.cpp-12\n"));
}

BOOST_AUTO_TEST_CASE(formats) {
    CapturedLog log;
    // Taking the log empties it, so each check sees the output of its own message alone.
    const auto check = [&log](const std::string& expected, const char* format, auto... values) {
        AM_STD::debugLog(format, values...);
        BOOST_CHECK_EQUAL(log.take(), expected);
    };
    const float four[] = {1, -2.5f, std::numeric_limits<float>::infinity(), 0};
    const AM_String wide(u"Gerät");
    check("x NULL y\n", "x %s y", static_cast<const char*>(nullptr));
    // A character is cut to one byte: 361 less 256 is 105, an 'i'.
    check("-1 4294967295 ff FF i 100%\n", "%d %u %x %X %c 100%%", -1, -1, 255, 255, 361);
    check("A5 C5\n", "%M %m", 69, 60);
    check("Gerät Gerät\n", "%S %S", wide, &wide);
    check("x\n", "%q1x");
    check("d\n", "%.3d", 5);
    // A percent sign at the very end, or before an unknown letter there, prints nothing.
    check("end\n", "end%");
    check("end\n", "end%q");
    // Unusual floats are reported while the text is still being formatted, so the complaint stands
    // on a line before the message. The value is printed nevertheless.
    check("test_Float infinity at check logging\n1.00 -2.50 inf 0.00\n", "%v", four);
    check("test_Float denormal at check printfdouble\n0.00\n", "%f", -0.0);
    check("test_Float BIGZAHL at 100000.000000 - printfdouble\n100000.0\n", "%.1f", 1e5);
    // 1e300 is a finite double but beyond the range of a float, and comes out as infinity.
    check("test_Float infinity at check printfdouble\ninf\n", "%f", 1e300);
    check("test_Float NaN at check printfdouble\nNaN\n", "%f", std::numeric_limits<double>::quiet_NaN());

    // Hundreds of numbers in a row have no place to cut the line, and still fit.
    std::string format, expected;
    // The number of arguments is decided at run time here, so they are gathered by hand. A hundred
    // numbers of 11 characters make a line of 1100.
    AM_VarArgs arguments;
    for (int i = 0; i < 100; ++i) {
        format += "%d";
        expected += "-1234567890";
        arguments.addInt(-1234567890);
    }
    AM_STD::debugLogWrite(format.c_str(), arguments);
    BOOST_CHECK_EQUAL(log.take(), expected + "\n");
    BOOST_CHECK_THROW(AM_STD::debugLog("%d %d", 1), const char*);
}

BOOST_AUTO_TEST_CASE(many_threads, *boost::unit_test::label("threads")) {
    CapturedLog log;
    constexpr int numThreads = 4, numMessages = 500;
    std::vector<std::thread> threads;
    for (int i = 0; i < numThreads; ++i)
        threads.emplace_back([] {
            // The allocations run alongside the logging, so the records of blocks and the log are
            // both shared by four threads.
            for (int message = 0; message < numMessages; ++message) {
                void* block = AM_TRACKED_ALLOC(16);
                AM_STD::debugLog("%s", "#");
                AM_TRACKED_FREE(block);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    std::string text = log.take();
    // Without the newlines just the 2000 signs may remain. A lost or torn message, or any other
    // text, would break the comparison.
    std::erase(text, '\n');
    BOOST_CHECK(text == std::string(numThreads * numMessages, '#')); // and no complaint about a lost block
}

BOOST_AUTO_TEST_CASE(assertions) {
    CapturedLog log;
    // 5 % 5 is 0, so the assertion fails. Its text contains a percent sign, which must reach the
    // log as it is and not be read as a specifier.
    const int percent = 5;
    // The assertion must stay exactly three lines below this one. A line added between them
    // changes the line number in the message and fails the test.
    const std::string place = "Assert failed at " __FILE__ " line " + std::to_string(__LINE__ + 3) + ": ";
    std::string thrown;
    try {
        AM_ASSERT(percent % 5);
    } catch (const char* message) {
        thrown = message;
    }
    BOOST_CHECK_EQUAL(thrown, place + "\"percent % 5\"");
    BOOST_CHECK_EQUAL(log.take(), thrown + "\n");
    BOOST_CHECK_NO_THROW(AM_ASSERT(percent));
}

BOOST_AUTO_TEST_CASE(a_break_ends_nobody) {
    const pid_t child = fork();
    if (child == 0) {
        // From here on a signal stops the child and is reported to the parent, instead of taking
        // effect at once.
        ptrace(PTRACE_TRACEME);
        platform::debuggerBreak();
        // Unlike exit(), this skips the exit handlers that the child has inherited from the test
        // program.
        _exit(7);
    }
    int status = 0, stops = 0;
    // Each stop is counted and its signal is then delivered to the child, which would die of an
    // unhandled SIGTRAP. The loop ends when waitpid reports the end of the child, and the exit
    // code 7 shows that it came past the break.
    while (waitpid(child, &status, 0) == child && WIFSTOPPED(status) && ++stops)
        ptrace(PTRACE_CONT, child, nullptr, WSTOPSIG(status)); // as a tracer that only listens
    BOOST_TEST(stops == 1);
    BOOST_TEST((WIFEXITED(status) && WEXITSTATUS(status) == 7));
}

BOOST_AUTO_TEST_SUITE_END()
