/*
 * Checks that rendering, controllers and program changes don't allocate memory. The C allocation
 * functions are replaced for the whole program, forward to the C library and count while a pointer
 * is set. A test prepares its engine, points it at a local counter, runs the calls and clears it
 * before checking. The pointer is thread-local, so other threads don't disturb the count.
 */
#include "engine/Product.h"
#include "engine/TestEngine.h"

#include <boost/test/unit_test.hpp>

// The sanitizers bring allocators of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

static thread_local int* allocations = nullptr;

#pragma GCC visibility push(default) // shared libraries must find them
extern "C" {
// The C library's own entry points, since calling malloc from its replacement would recurse
// without end.
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void* __libc_memalign(size_t alignment, size_t size);

void* malloc(size_t size) {
    if (allocations)
        ++*allocations;
    return __libc_malloc(size);
}
void* calloc(size_t count, size_t size) {
    if (allocations)
        ++*allocations;
    return __libc_calloc(count, size);
}
void* realloc(void* block, size_t size) {
    if (allocations)
        ++*allocations;
    return __libc_realloc(block, size);
}
void* aligned_alloc(size_t alignment, size_t size) {
    if (allocations)
        ++*allocations;
    return __libc_memalign(alignment, size);
}
int posix_memalign(void** block, size_t alignment, size_t size) {
    *block = aligned_alloc(alignment, size);
    return 0;
}
}
#pragma GCC visibility pop

BOOST_AUTO_TEST_CASE(rendering_allocates_nothing) {
    for (bool latencyBuffer : {false, true}) {
        TestEngine engine(2, latencyBuffer);
        const int amount = engine.getParameterIndex("Inv", "Amnt");
        engine.render(1024);
        // The test module records what it gets. Room is made beforehand, or its growing vectors
        // would be counted.
        engine.module->events.reserve(10000);
        engine.module->bars.reserve(10000);
        int count = 0;
        allocations = &count;
        ::operator delete(::operator new(1)); // counted, or the rest proves nothing
        for (int i = 0; i < 200; ++i) {
            // Out of order and with a duplicate, so that the events have to be sorted in.
            for (int timestamp : {900, 30, 30, 5})
                engine.handleMidiEvent(AM_Midi_Note, 0, 60, 100, timestamp);
            engine.handleMidiEvent(AM_Midi_Parameter, amount, i % 3, 0, 0);
            engine.setBypass(i % 50 == 49);
            // Without the latency buffer the lengths are multiples of 16, as another length would
            // switch it on.
            engine.render(latencyBuffer ? i * 5 : i * 16 % 1024);
        }
        // 100 isn't a multiple of 16, so this also covers the moment of switching on.
        engine.render(100);
        // Cleared before the check, because the test macros may allocate.
        allocations = nullptr;
        BOOST_TEST(count == 1);
    }
}

BOOST_AUTO_TEST_CASE(controllers_and_program_changes_allocate_nothing) {
    const ProductFolders folders;
    folders.write(folders.assignFile, "Page1:Main, 0, 2, 0, 0\nPage2:A long name of a page, 1, 0, 0, 0\n"
                                      "0:7=Mod:Unit, normal, 0, Continuous7bit, No //\n"
                                      "0:20=none, pageRight, 0, Continuous7bit, No //\n");
    folders.writePreset("MIDI Programs/Alpha.v2o", "0.1");
    folders.writePreset("MIDI Programs/Beta.v2o", "0.2");
    Product engine(folders);
    engine.changedParameters.reserve(1000);
    engine.learn("Wide");
    char name[64];
    int count = 0;
    allocations = &count;
    for (int i = 0; i < 100; ++i) {
        engine.setMidiProgram(i % 3, name);
        engine.turn(74, i);
        engine.turn(7, i);
        engine.turn(20, i % 2);
    }
    allocations = nullptr;
    BOOST_TEST(count == 0);
    // Shows that the turns have reached a parameter, or a count of zero would mean little.
    BOOST_TEST(engine.get("Wide") > 0);
}

#endif
