/*
 * Saves the engine's settings as text and loads them back, whole, as a module preset or from
 * files, and compares the result with what went in. A test sets parameters on one engine, takes
 * its state and hands it to a second engine or to the same one after a change. The last suite does
 * this while audio runs: three threads play, load and turn parameters, the main thread collects
 * states, and a fresh engine judges them once the threads have joined. Each test declares its
 * Sandbox before the engines, so the engines are destroyed first.
 */
#include "instrument/Quillane.h"
#include "storage/Filesystem.h"
#include "support/NksFile.h"

#include <boost/test/unit_test.hpp>

#include <atomic>
#include <cmath>
#include <cstring>
#include <thread>

namespace {

/// The product as a wrapper drives it, in a folder of its own.
struct Instrument {
    Quillane_AudioMan engine{k_QuillaneCode};
    // Room for 512 frames a channel; render() hands these to the engine without a check, so its
    // argument must not exceed 512.
    float left[512] = {}, right[512] = {};

    Instrument() { engine.init(); }

    /// The loudest sample.
    float render(int frames) {
        AM_ProcessContext& context = *engine.getProcessContext();
        context.numFrames = frames;
        context.outputs[0] = left;
        context.outputs[1] = right;
        engine.process();
        // Only the left channel is measured. One sample that is not finite makes the peak
        // infinite, and it stays so because std::max keeps the larger value.
        float peak = 0;
        for (int i = 0; i < frames; ++i)
            peak = std::isfinite(left[i]) ? std::max(peak, std::fabs(left[i])) : INFINITY;
        return peak;
    }
    void load(const std::string& state, bool whileHostLoads = true) {
        engine.setStateInfo(state.data(), static_cast<int>(state.size()), whileHostLoads);
    }
    void setAll(float position) {
        for (int i = 0; i < engine.getNumParameters(true); ++i)
            engine.setParameterValueNormalized(i, position, true);
    }
};

} // namespace

BOOST_AUTO_TEST_SUITE(State)

BOOST_AUTO_TEST_CASE(every_parameter_comes_back) {
    Sandbox sandbox;
    for (float position : {0.0f, 0.123f, 0.49999f, 0.777f, 1.0f}) {
        Instrument first, second;
        first.setAll(position);
        const std::string state = first.engine.getStateInfo(nullptr);
        second.render(512);
        const int64_t clock = second.engine.getProcessContext()->chunkClock; // no song brings it back
        second.load(state);
        // The extra parentheses reduce the comparison to a bool, so a failure does not print two
        // whole states.
        BOOST_TEST((second.engine.getStateInfo(nullptr) == state));
        // Loading the engine's own state must change nothing; values that drift by a rounding step
        // on a second pass would show here.
        second.load(second.engine.getStateInfo(nullptr));
        BOOST_TEST((second.engine.getStateInfo(nullptr) == state));
        BOOST_TEST(second.engine.getProcessContext()->chunkClock == clock);
    }
}

// The first engine stands at 0.25, the second at its initial values, so agreement shows that the
// preset carried a module. Six names must agree and Chrs must not: the preset holds the circuit's
// modules, not the whole state.
BOOST_AUTO_TEST_CASE(a_circuit_is_saved_with_its_modules) {
    Sandbox sandbox;
    Instrument first, second;
    first.setAll(0.25f);
    const int circuit = first.engine.getModuleIndex("VCC");
    std::string preset = first.engine.getStateInfo(nullptr, {.module = circuit});
    second.engine.sendMessage(0, AM_Message_ReadModulePreset, circuit, preset.data());
    for (const char* module : {"VCC", "ENV1", "LFO1", "OSC1", "VCF0", "VCA1", "Chrs"}) {
        const int index = first.engine.getModuleIndex(module);
        bool isEqual = true;
        for (int i = 0; i < first.engine.getNumParameters(); ++i) {
            const AM_ParamInfo& info = *first.engine.getParameterInfo(i, false);
            if (info.moduleIndex == index && info.has(AM_ParamFlag_Automatable))
                isEqual = isEqual && std::fabs(first.engine.getParameterValue(i, false) -
                                               second.engine.getParameterValue(i, false)) < 0.006f;
        }
        BOOST_TEST(isEqual == (std::strcmp(module, "Chrs") != 0), module);
    }
}

// The preset read back holds the values that are already set, so the editor thread changes nothing
// and 100 full saves must all equal the first. A difference would mean that a partial save or a
// preset being read shows through in a full one.
BOOST_AUTO_TEST_CASE(a_host_saves_everything_while_the_editor_saves_parts) {
    Sandbox sandbox;
    Instrument instrument;
    instrument.setAll(0.25f);
    const std::string whole = instrument.engine.getStateInfo(nullptr);
    const int module = instrument.engine.getModuleIndex("LFO1");
    std::string preset = instrument.engine.getStateInfo(nullptr, {.module = module});
    std::atomic<bool> isSaving{true};
    std::thread editor([&] {
        while (isSaving) {
            instrument.engine.getStateInfo(nullptr, {.module = module});
            instrument.engine.getStateInfo(nullptr, {.instanceSettings = false});
            instrument.engine.sendMessage(0, AM_Message_ReadModulePreset, module, preset.data());
        }
    });
    int broken = 0;
    for (int i = 0; i < 100; ++i)
        broken += instrument.engine.getStateInfo(nullptr) != whole;
    // The editor's loop ends only on this flag, so it must fall before join(), or the wait would
    // have no end.
    isSaving = false;
    editor.join();
    BOOST_TEST(broken == 0);
}

BOOST_AUTO_TEST_CASE(preset_files) {
    Sandbox sandbox;
    Instrument instrument;
    const int cutoff = instrument.engine.getParameterIndex("VCF0", "Cut");
    BOOST_REQUIRE(cutoff >= 0);
    const float original = instrument.engine.getParameterValue(cutoff, false);
    // Half of a value other than zero is far outside the 1% tolerance used below, so the two
    // outcomes cannot be confused.
    const float changed = original / 2;
    instrument.engine.setParameterValue(cutoff, changed, false);
    const std::string state = instrument.engine.getStateInfo(nullptr);
    const auto filesystem = instrument.engine.getFilesystem();
    NKS_Data data = createNksData(state);
    const std::string nksFile = writeNksFile(sandbox, data);
    // An .fxp file has 60 bytes ahead of the state: 60 letters and the state load, while 59 bytes
    // are too few and exactly 60 leave an empty state. The ending is compared with its case, so
    // the same content under .FXP is refused.
    const struct {
        const char* name;
        std::string content;
        bool isLoaded;
    } files[] = {
        {"/patches/a.v2o", state, true},
        {"/patches/a.fxp", std::string(60, 'x') + state, true},
        {"/patches/a.FXP", std::string(60, 'x') + state, false},
        {"/patches/short.fxp", std::string(59, 'x'), false},
        {"/patches/sixty.fxp", std::string(60, 'x'), false},
        {"/patches/empty.v2o", "", false},
        {"/patches/none.v2o", "Dear diary,\n", false},
        {"/patches/a.nksf", nksFile, true},
    };
    for (const auto& file : files) {
        BOOST_REQUIRE(filesystem->replaceFile(file.name, file.content));
        // Back to the first value, so that a file which does not load cannot pass with the result
        // of the file before it.
        instrument.engine.setParameterValue(cutoff, original, false);
        instrument.engine.loadPreset(file.name);
        BOOST_TEST(instrument.engine.getParameterValue(cutoff, false) == (file.isLoaded ? changed : original),
                   boost::test_tools::tolerance(0.01f));
    }
    // A missing file is ignored without an exception, while half an .nksf file throws. The last
    // file of the table left the cutoff at the changed value, and neither failure may move it.
    instrument.engine.loadPreset("/patches/missing.v2o");
    BOOST_REQUIRE(filesystem->replaceFile("/patches/broken.nksf", nksFile.substr(0, nksFile.size() / 2)));
    BOOST_CHECK_THROW(instrument.engine.loadPreset("/patches/broken.nksf"), std::exception);
    BOOST_TEST(instrument.engine.getParameterValue(cutoff, false) == changed, boost::test_tools::tolerance(0.01f));
}

BOOST_AUTO_TEST_CASE(preset_names) {
    Sandbox sandbox;
    Instrument instrument;
    // The ending .v2o is dropped, while A.txt keeps its own, and an empty remainder shows as
    // initialize. 300 letters come back as 63, which is the engine's limit, since the buffer here
    // holds 256.
    const struct {
        std::string name, shown;
    } cases[] = {
        {"Lead.v2o", "Lead"},  {"", "initialize"}, {".v2o", "initialize"},
        {"..x", "initialize"}, {"A.txt", "A.txt"}, {std::string(300, 'n'), std::string(63, 'n')},
    };
    for (const auto& c : cases) {
        char name[256];
        instrument.engine.setPresetFileName(c.name.c_str());
        instrument.engine.getPresetFileName(name, sizeof name);
        BOOST_TEST(name == c.shown);
    }
    // Four bytes hold three letters and the closing zero, so Bright is cut to Bri.
    char small[4];
    instrument.engine.setPresetFileName("Bright");
    instrument.engine.getPresetFileName(small, sizeof small);
    BOOST_TEST(small == std::string("Bri"));
}

BOOST_AUTO_TEST_CASE(hosts_may_ask_for_the_size_first) {
    Sandbox sandbox;
    Instrument instrument;
    // Nothing can be fetched before it is prepared. prepareStateInfo() builds the state and
    // returns its size; fetching then hands out the stored string, and a second fetch returns the
    // same pointer, so fetching does not use it up.
    BOOST_TEST(instrument.engine.fetchStateInfo() == nullptr);
    const int size = instrument.engine.prepareStateInfo("#pgm=x");
    const std::string* state = instrument.engine.fetchStateInfo();
    BOOST_REQUIRE(state);
    BOOST_TEST(static_cast<int>(state->size()) == size);
    BOOST_TEST(state->starts_with("#pgm=x\n"));
    BOOST_TEST(instrument.engine.fetchStateInfo() == state);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(threads)

BOOST_AUTO_TEST_CASE(states_are_loaded_and_asked_for_while_the_engine_plays) {
    Sandbox sandbox;
    Instrument instrument;
    AM_AudioMan& engine = instrument.engine;
    instrument.setAll(0.25f);
    const std::string quarter = instrument.engine.getStateInfo(nullptr);
    instrument.setAll(0.75f);
    const std::string other = instrument.engine.getStateInfo(nullptr);
    // Set by the audio thread after its 1500 blocks; the two other threads and the main loop run
    // until then.
    std::atomic<bool> stop{false};

    std::thread audio([&] {
        for (int i = 0; i < 1500; ++i) {
            // The velocity is 0 when 3 divides i. The 40 keys come round in turn and 40 leaves 1
            // when divided by 3, so the silent turn moves on: key 40 gets 0 at i = 0, 100 at 40
            // and 80, and 0 again at 120.
            engine.handleMidiEvent(AM_Midi_Note, 0, 40 + i % 40, i % 3 ? 100 : 0, 0);
            BOOST_REQUIRE(std::isfinite(instrument.render(64 + i % 3 * 16)));
        }
        stop = true;
    });
    std::thread loader([&] {
        // Four turns cover both states with both values of the flag: 0 and 1 load with true, 2 and
        // 3 with false.
        for (int i = 0; !stop; ++i)
            instrument.load(i % 2 ? quarter : other, i % 4 < 2);
    });
    std::thread player([&] {
        for (int i = 0; !stop; ++i) {
            engine.setParameterValueNormalized(i % engine.getNumParameters(true), i % 11 * 0.1f, true);
            for (int index = 0; index < engine.getNumParameters(); ++index)
                engine.getParameterValue(index, false);
            char name[64];
            engine.getPresetFileName(name, sizeof name);
        }
    });
    std::vector<std::string> states;
    // At most the latest 200 states are kept, which bounds the memory and the check below.
    while (!stop) {
        states.push_back(engine.getStateInfo("#pgm=Big $$ Bass"));
        if (states.size() > 200)
            states.erase(states.begin());
    }
    audio.join();
    loader.join();
    player.join();

    // What a state holds depends on timing, so there is no known text to compare it with. Instead
    // it is loaded and saved again, which must give the same bytes. The reader is reused, so a
    // load must also replace what the previous one left.
    Instrument reader;
    for (const std::string& state : states) {
        reader.load(state);
        BOOST_REQUIRE((reader.engine.getStateInfo("#pgm=Big $$ Bass") == state));
    }
}

BOOST_AUTO_TEST_SUITE_END()
