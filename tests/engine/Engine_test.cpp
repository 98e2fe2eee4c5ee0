/*
 * Drives the engine's base class, bare or through small local subclasses, and looks up the product
 * catalogue through free functions. A subclass that needs modules calls init() in its own
 * constructor and adds them in createModules(). Host reports go to callbacks without captures,
 * which find their list or counter through the data pointer. The reports come out when the test
 * ticks the engine or calls onTimer(), so the order of calls decides what is seen.
 */
#include "engine/PlugDef.h"
#include "engine/TestEngine.h"
#include "engine/VoiceCircuit.h"

#include <boost/test/unit_test.hpp>

#include <cmath>

BOOST_AUTO_TEST_CASE(random_numbers_follow_their_seeds) {
    AM_AudioMan engine(nullptr, 2, 0);
    // Both draws come from one generator, so another draw before or between them would change the
    // expected values.
    BOOST_TEST(engine.getRandomValue(0, 1) == 0.558205f, boost::test_tools::tolerance(1e-5f));
    BOOST_TEST(engine.getRandomValue(0, 1) == 0.577465f, boost::test_tools::tolerance(1e-5f));
    for (int i = 0; i < 10000; ++i) {
        const float value = engine.getRandomValue(-3, 5);
        BOOST_REQUIRE(value >= -3);
        BOOST_REQUIRE(value < 5);
    }
}

BOOST_AUTO_TEST_CASE(instances_are_counted_per_product) {
    struct Product : AM_AudioMan {
        explicit Product(int32_t code) : AM_AudioMan(nullptr, 2, 0) { registerInstance(code); }
    };
    // It never registers a code, so it has no record and counts 0 instances, not 1.
    AM_AudioMan nameless(nullptr, 2, 0);
    BOOST_TEST(nameless.getInstanceRecord() == nullptr);
    BOOST_TEST(nameless.getNumInstances() == 0);
    Product first(1);
    {
        // The codes are counted apart: with first still alive there are two of code 1 and one of
        // code 2. Leaving the block destroys both objects and takes code 1 back to 1.
        Product second(1), other(2);
        BOOST_TEST(first.getNumInstances() == 2);
        BOOST_TEST(other.getNumInstances() == 1);
        BOOST_TEST(first.getInstanceRecord() == second.getInstanceRecord());
        BOOST_TEST(first.getInstanceRecord() != other.getInstanceRecord());
    }
    BOOST_TEST(first.getNumInstances() == 1);
}

BOOST_AUTO_TEST_CASE(sources_are_found_by_old_names_too) {
    struct Source : AM_AudioObject {
        explicit Source(AM_EngineServices* owner) : AM_AudioObject(owner, "Src: Pressure") {
            configure(AM_Type_ModSource, 0, 0, 1, 1);
        }
        int getStateSize() override { return 0; }
        int getParameterBlockSize() override { return 0; }
    };
    struct Engine : AM_AudioMan {
        Engine() : AM_AudioMan(nullptr, 2, 0) {
            BOOST_TEST(findModSource("ModWheel") == 0); // no sources yet
            init();
        }
        void createModules() override { addToMainLoop(new Source(this)); }
    } engine;
    BOOST_TEST(engine.getNumModOutputs() == 6);
    // Index 0 means not found, so sources count from 1. Pressure, found without its "Src: "
    // prefix, and ATouch lead to the same index 5.
    BOOST_TEST(engine.findModSource("ModWheel") == 1);
    BOOST_TEST(engine.findModSource("Pressure") == 5);
    BOOST_TEST(engine.findModSource("ATouch") == 5);
    BOOST_TEST(engine.findModSource("Env3") == 0);
}

BOOST_AUTO_TEST_CASE(the_latency_is_reported_as_each_host_can_bear) {
    const struct {
        const char* host;
        bool asked;
        std::vector<int> reports;
    } cases[] = {{"Live", false, {116}}, {"Nuendo", false, {}}, {"Nuendo", true, {116}}};
    for (const auto& test : cases) {
        std::vector<int> reports;
        TestEngine engine(2, true);
        engine.setHostName(test.host);
        engine.tick(); // what the set-up left over
        engine.setHostCallback(
            [](int type, int value, void* data) {
                if (type == 3)
                    static_cast<std::vector<int>*>(data)->push_back(value);
            },
            &reports);
        // A latency of 100 is expected as 116. With "Nuendo" the report is held back until reset()
        // is called, and the second tick shows that it isn't repeated.
        engine.changePlugInLatency(100);
        if (test.asked)
            engine.reset();
        engine.tick();
        engine.tick();
        engine.setHostCallback(nullptr, nullptr);
        BOOST_TEST(reports == test.reports, boost::test_tools::per_element());
    }
}

BOOST_AUTO_TEST_CASE(the_host_hears_when_other_keys_are_held) {
    struct Engine : AM_AudioMan {
        Engine() : AM_AudioMan(nullptr, 2, 0) {
            init();
            timer.reset();
        }
        void createModules() override {
            addToMainLoop(voices = new AM_VoiceCircuitMin(this, "VCC: VoiceCircuit", 16, 1, 2, 2));
        }
        AM_VoiceCircuitMin* voices;
    } engine;
    int reports = 0;
    engine.setHostCallback([](int type, int, void* data) { *static_cast<int*>(data) += type == 7; }, &reports);
    // The counts are running totals: the first press reports once, the second press and the first
    // release change nothing, and the last release makes it 2.
    const struct {
        int velocity, reports;
    } steps[] = {{100, 1}, {90, 1}, {0, 1}, {0, 2}}; // two keyboards hold the same key
    for (const auto& step : steps) {
        engine.voices->handleMidiEvent(AM_Midi_Note, 0, 60, step.velocity, 0);
        engine.onTimer();
        engine.onTimer();
        BOOST_TEST(reports == step.reports);
    }
}

BOOST_AUTO_TEST_CASE(the_shared_transform_goes_there_and_back) {
    AM_AudioMan engine(nullptr, 2, 0);
    float *time, *real, *imaginary;
    engine.getFFTBuffers(time, real, imaginary);
    // Three full sine periods in 2048 samples show up in bin 3, with an imaginary part of 2048 / 2
    // = 1024.
    for (int i = 0; i < 2048; ++i)
        time[i] = std::sin(i * 2 * M_PI * 3 / 2048);
    engine.performFFT(false);
    BOOST_TEST(imaginary[3] == 1024, boost::test_tools::tolerance(1e-3f));
    engine.performFFT(true);
    // The way back isn't scaled, so samples return 2048 times as large. 512 / 3 is the integer
    // 170, close to the first crest, where the sine is almost 1.
    BOOST_TEST(time[512 / 3] == 2048 * std::sin(512 / 3 * 2 * M_PI * 3 / 2048), boost::test_tools::tolerance(1e-3));
}

BOOST_AUTO_TEST_CASE(the_catalogue_ends_behind_the_product) {
    BOOST_TEST(getPlugName(0) == std::string("Quillane"));
    BOOST_TEST(getPlugName(1) == nullptr);
    BOOST_TEST(findPlugDef("Quillane")->productCode == 0x5175696C);
    BOOST_TEST(getPlugDefList("Quillane", "Features") == nullptr);
    BOOST_TEST(getPlugDefList("nobody", "Features") == nullptr);
}
