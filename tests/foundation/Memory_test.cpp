/*
 * Checks the tracked allocator by its return values, its exceptions and its log. The log is
 * captured, and take() hands over the text since the last call, so a check sees only its own
 * messages. Blocks that are not tracked can still be handed out.
 */
#include "foundation/Memory.h"

#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <cstdint>
#include <vector>

BOOST_AUTO_TEST_SUITE(memory)

BOOST_AUTO_TEST_CASE(odd_requests) {
    CapturedLog log;
    BOOST_CHECK(!AM_STD::trackedAlloc(0, 16, "a/File.cpp", 7));
    BOOST_CHECK_EQUAL(log.take(), "Allocating 0 bytes in a/File.cpp - 7\n");
    AM_STD::trackedFree(nullptr, "a/File.cpp", 8);
    BOOST_CHECK_EQUAL(log.take(), "freeing NULL in a/File.cpp 8\n");
    // So near to SIZE_MAX, adding more than 20 bytes to the size would wrap round.
    BOOST_CHECK_THROW(AM_STD::trackedAlloc(SIZE_MAX - 20, 16, "a/File.cpp", 9), const char*);
    BOOST_CHECK(log.take().find("\"Out of Memory?\"") != std::string::npos);
}

BOOST_AUTO_TEST_CASE(blocks_are_aligned_and_usable_to_the_end) {
    for (size_t alignment : {16, 64, 4096})
        for (size_t size : {1, 16, 1000}) {
            char* block = static_cast<char*>(AM_STD::trackedAlloc(size, alignment, "Some/Long/Path/Of/A/File.cpp", 1));
            BOOST_CHECK_EQUAL(reinterpret_cast<uintptr_t>(block) % alignment, 0u);
            block[0] = block[size - 1] = 1;
            AM_STD::trackedFree(block, __FILE__, __LINE__);
        }
}

BOOST_AUTO_TEST_CASE(a_full_table_refuses_nothing) {
    CapturedLog log;
    std::vector<void*> blocks;
    for (int i = 0; i < 10001; ++i)
        blocks.push_back(AM_TRACKED_ALLOC(8));
    // The table has room for the first 10000 blocks, so freeing the last one is reported. It then
    // leaves the list, and the others must be freed silently.
    AM_STD::trackedFree(blocks.back(), "Last.cpp", 1);
    blocks.pop_back();
    BOOST_CHECK_EQUAL(log.take(), "free on non-existant memory block Last.cpp\n");
    for (void* block : blocks)
        AM_TRACKED_FREE(block);
    BOOST_CHECK_EQUAL(log.take(), "");
}

BOOST_AUTO_TEST_SUITE_END()
