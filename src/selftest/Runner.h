#pragma once

/// Runs the test cases that the library carries; the arguments are Boost.Test's ("--run_test=fft", "--list_content").
/// Returns 0 when all passed, 201 after failed checks, 200 when the run itself failed. Also exported as `main`.
///
/// To add cases, put a file into this folder that includes <boost/test/unit_test.hpp> and declares them with
/// BOOST_AUTO_TEST_CASE, outside of any suite. They run in the order of the list in Runner.cpp; a case that isn't on it
/// runs before the others.
extern "C" [[gnu::visibility("default")]] int UnitTestMain(int argc, char** argv);
