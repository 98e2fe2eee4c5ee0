/*
 * Checks the bookkeeping of audio objects: splitting names, laying out state per voice, deciding
 * which modulation sources run, and counting the holders of shared memory. Module lets each test
 * choose the state size, outputs and flags. Tests of names and shared memory need no engine and
 * pass a null owner, while those of state and activity hang modules under the root of a
 * SmallEngine and start it before they look.
 */
#include "support/SmallEngine.h"

#include <boost/test/unit_test.hpp>

namespace {

/// A module whose every size can be chosen.
struct Module : AM_AudioObject {
    Module(AM_EngineServices* owner, const char* name, int stateBytes = 0, int outputs = 0, int flags = 0)
        : AM_AudioObject(owner, name), stateBytes(stateBytes) {
        configure(flags, 0, 0, outputs, outputs);
    }
    int getStateSize() override { return stateBytes; }
    int getParameterBlockSize() override { return 0; }
    // Leaves a mark that a test can look for after the start. The state must have room for an int,
    // so a module with zero state bytes must not be reset.
    void reset(AM_ProcessContext&) override { *static_cast<int*>(getInstanceState(0)) = 77; }
    void setCopies(int copies) { voiceCopies = copies; }
    int stateBytes;
};

} // namespace

// Short names stop after 7 characters. In the last case the ID, colon and blank take 16 characters
// and the long name 15, so the full name is cut at 31 and the blank at the end stays. A null name
// counts as "untitled".
BOOST_AUTO_TEST_CASE(names_split_at_the_colon) {
    const struct {
        const char *name, *shortId, *longName;
    } cases[] = {{"OSC1: Oscillator 1", "OSC1", "Oscillator 1"},
                 {"untitled module", "untitle", "untitled module"},
                 {"A:", "A", ""},
                 {nullptr, "untitle", "untitled"},
                 {"LongIdentifier: a name that is much longer than it may be", "LongIde", "a name that is "}};
    for (const auto& [name, shortId, longName] : cases) {
        Module module(nullptr, name);
        BOOST_TEST(module.getShortId() == std::string(shortId));
        BOOST_TEST(module.getLongName() == std::string(longName));
    }
}

// The record holds less than the module does: the 31 characters of the second name are cut to 23.
BOOST_AUTO_TEST_CASE(modulation_outputs_are_named_after_their_module) {
    AM_ModSourceRecord record;
    Module one(nullptr, "LFO1: LFO 1", 0, 1), three(nullptr, "a name without an id of its own", 0, 3);
    one.getModulationOutputName(0, record);
    BOOST_TEST(record.name == std::string("LFO 1"));
    three.getModulationOutputName(2, record);
    BOOST_TEST(record.name == std::string("a name without an id of"));
    BOOST_TEST(record.flags == 0xA0000);
    BOOST_TEST(record.valueCount == 1);
}

// State sizes are rounded up to multiples of 16: 40 becomes 48 and 100 becomes 112. The copies
// multiply the child's state, 8 * 112 = 896, but not that of the parent itself.
BOOST_AUTO_TEST_CASE(children_keep_one_state_per_voice) {
    SmallEngine engine;
    auto* voices = new Module(&engine, "Vcs: Voices", 40);
    auto* child = new Module(&engine, "Ch: Child", 100);
    voices->setCopies(8);
    voices->addChild(child);
    engine.root.addChild(voices);
    BOOST_TEST(voices->getStateSizeRecursive() == 48 + 896);
    engine.start();
    const int* states = static_cast<int*>(child->getInstanceState(0));
    // Voices lie 112 bytes apart, which is 28 ints, so voice 1 starts at index 28. Each must hold
    // the mark, although reset asks only for instance 0.
    for (int voice = 0; voice < 8; ++voice)
        BOOST_TEST(states[voice * 112 / 4] == 77);
    BOOST_TEST(child->getVoiceCount() == 8);
}

BOOST_AUTO_TEST_CASE(modulation_sources_run_while_somebody_listens) {
    SmallEngine engine;
    std::vector<Module*> sources;
    for (int i = 0; i < 25; ++i) {
        sources.push_back(new Module(&engine, "Src: Source", 16, 1, AM_Type_ModSource));
        engine.root.addChild(sources.back());
    }
    engine.start();
    // The root circuit has the buffers 1 to 4.
    engine.context.modUsage[0] = 0x3F800000 | 1 << 22;
    // A word serves 23 buffers: bit 22 of word 0 belongs to buffer 23 and bit 0 of word 1 to
    // buffer 24. The constant sets bits 23 to 29, which must wake no source. With 25 sources there
    // are buffers beyond 24 that would show it if they did.
    engine.context.modUsage[1] = 0x3F800000 | 1;
    for (Module* source : sources)
        BOOST_TEST(source->isActive() == (source->getFirstModBuffer() == 23 || source->getFirstModBuffer() == 24));
    sources[0]->setAlwaysActive(true);
    BOOST_TEST(sources[0]->isActive());
}

// The first module sits in a unique_ptr so that it can die early. The count goes from 1 to 2 when
// the second joins, ignores the third, and falls back to 1, with byte 99 still readable through
// the second.
BOOST_AUTO_TEST_CASE(shared_memory_lives_as_long_as_somebody_holds_it) {
    auto first = std::make_unique<Module>(nullptr, "A: a"), second = std::make_unique<Module>(nullptr, "B: b");
    Module third(nullptr, "C: c");
    static_cast<char*>(first->allocateSharedMemory(100))[99] = 5;
    AM_SharedMemoryRecord* record = first->getSharedMemory();
    second->setSharedMemory(record);
    third.allocateSharedMemory(8);
    third.setSharedMemory(record); // has its own already
    BOOST_TEST(record->referenceCount == 2);
    BOOST_TEST(third.getSharedMemory()->referenceCount == 1);
    first.reset();
    BOOST_TEST(static_cast<char*>(second->getSharedMemory()->data)[99] == 5);
    BOOST_TEST(record->referenceCount == 1);
}
