/*
 * Checks how the engine stores, rounds, names and numbers parameters, and how it finds modules,
 * with the Inverter of a TestEngine as the subject. The last argument of most calls chooses the
 * numbering: false takes the engine's own index, true the one published to the host. Setting a
 * value changes what getParameterValue returns at once, while the sound follows in a glide. The
 * last test watches the callback through which the host hears of changes.
 */
#include "engine/TestEngine.h"

#include <boost/test/unit_test.hpp>

#include <cmath>
#include <string>
#include <utility>

namespace {

struct Fixture {
    // Must stay the first member, because the indexes below are looked up in it while the fixture
    // is being built.
    TestEngine engine;
    int amount = engine.getParameterIndex("Inv", "Amnt"), step = engine.getParameterIndex("Inv", "Step"),
        meter = engine.getParameterIndex("Inv", "Mtr"), same = engine.getParameterIndex("Inv", "Same");
};

} // namespace

BOOST_FIXTURE_TEST_CASE(whole_numbers_are_rounded_and_ranges_kept, Fixture) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // The rows run in order on one engine, so NaN after 3 still reads 2: it leaves the old value
    // in place. Halves are rounded upwards, 1.5 to 2 and -1.5 to -1, and 7 is cut to the upper
    // limit 2. The meter takes no value from outside, and index -1 reads as 0.
    const struct {
        int index;
        float value, result;
    } cases[] = {{step, 1.5f, 2}, {step, -1.5f, -1}, {step, 7, 2},   {step, -0.5f, 0}, {step, nan, 0},
                 {amount, 3, 2},  {amount, nan, 2},  {amount, 0, 0}, {meter, 1, 0},    {-1, 1, 0}};
    for (const auto& [index, value, result] : cases) {
        engine.setParameterValue(index, value, false);
        BOOST_TEST(engine.getParameterValue(index, false) == result);
    }
    // The range of step is -2 to 2, so 0.75 becomes -2 + 0.75 * 4 = 1.
    engine.setParameterValueNormalized(step, 0.75f, false);
    BOOST_TEST(engine.module->step == 1);
    engine.setParameterValueNormalized(same, 0, false);
    BOOST_TEST(engine.getParameterValue(same, false) == 1);
}

BOOST_AUTO_TEST_CASE(a_glide_takes_73_ms_without_a_jump) {
    for (double sampleRate : {22050.0, 44100.0, 96000.0})
        for (int frames : {16, 48, 64, 1024}) {
            Fixture fixture;
            TestEngine& engine = fixture.engine;
            engine.getProcessContext()->sampleRateFloat = static_cast<float>(sampleRate);
            // The module inverts its input, so with -1 going in each output sample shows the
            // current amount directly.
            std::vector<float> input(frames, -1.f), left(frames), right(frames);
            float* const inputs[] = {input.data(), input.data()};
            float* const outputs[] = {left.data(), right.data()};
            // One block at the old amount, so that the change that follows has something to glide
            // from.
            engine.render(frames, inputs, outputs);
            engine.setParameterValue(fixture.amount, 2, false);
            BOOST_TEST(engine.getParameterValue(fixture.amount, false) == 2);

            int length = 0;
            float last = 1, largestStep = 0;
            // Ends when the output reaches 2, or after one second of sound if it never does.
            while (last < 2 && length < sampleRate) {
                engine.render(frames, inputs, outputs);
                // exchange stores the new sample in last and returns the one before it, so steps
                // across block borders are measured too. Only frames before the target count
                // towards length.
                for (int i = 0; i < frames && last < 2; i++, length++)
                    largestStep = std::max(largestStep, std::fabs(std::exchange(last, left[i]) - left[i]));
            }
            // At 44100 Hz the glide takes about 3202 frames. The 100 frames of tolerance leave
            // room for block sizes.
            BOOST_TEST(std::fabs(length / sampleRate - 0.0726) < 100 / sampleRate, sampleRate << ' ' << frames);
            BOOST_TEST(largestStep < 0.041f);
        }
}

BOOST_FIXTURE_TEST_CASE(values_have_names, Fixture) {
    for (const auto& [value, name] : {std::pair(-2, "a"), std::pair(0, "c"), std::pair(2, "e")}) {
        engine.setParameterValue(step, value, false);
        BOOST_TEST(engine.getParameterValueString(step, false) == std::string(name));
        BOOST_TEST(engine.getValueForValueString(step, name, false) == value);
    }
    BOOST_TEST(engine.getParameterValueString(amount, false) == std::string("n/a"));
    BOOST_TEST(engine.getParameterValueString(99999, true) == std::string("n/a"));
    // An unknown name gives 0. Step stands at 2 by now, so the 0 is not simply its present value.
    BOOST_TEST(engine.getValueForValueString(step, "nobody", false) == 0);
}

BOOST_FIXTURE_TEST_CASE(hosts_have_indexes_of_their_own, Fixture) {
    BOOST_TEST(engine.getParameterInfo(amount, false)->automationIndex >= 0);
    // Passing this index with true has to lead to the same parameter as amount with false. That is
    // checked for the lookup, the info and the setter.
    const int published = engine.getParameterAutomationIndex(amount);
    BOOST_TEST(engine.mapParameterIndex(published) == amount);
    BOOST_TEST(engine.getParameterInfo(published, true) == engine.getParameterInfo(amount, false));
    engine.setParameterValue(published, 0.5f, true);
    BOOST_TEST(engine.getParameterValue(amount, false) == 0.5f);
    BOOST_TEST(engine.getParameterInfo(engine.getNumParameters(true), true) == nullptr);
    BOOST_TEST(engine.getParameterInfo(-1, false) == nullptr);

    engine.hideParameter("Inv", "Amnt");
    // An unknown name is ignored, and the flags of amount stay as the first call left them.
    engine.hideParameter("Inv", "nobody");
    BOOST_TEST(engine.getParameterInfo(amount, false)->flags == 0x103u);
}

BOOST_FIXTURE_TEST_CASE(modules_are_found_by_either_name, Fixture) {
    const int index = engine.getModuleIndex("Inv");
    BOOST_TEST(engine.getModule(index)->longName == std::string("Inverter"));
    BOOST_TEST(engine.getModuleObject(index) == engine.module);
    BOOST_TEST(engine.findModuleObject("Inv") == engine.module);
    BOOST_TEST(engine.findModuleObject("Inverter") == engine.module);
    // Names are compared with upper and lower case kept apart.
    BOOST_TEST(engine.findModuleObject("inverter") == nullptr);
    BOOST_TEST(engine.getModuleClassName(index) == std::string("Inv: Inverter"));
    BOOST_TEST(engine.findModule("nobody") == nullptr);
    // The 1 is the position within the module, and the result is the index in the whole engine.
    BOOST_TEST(engine.findParameterIndex(index, 1) == step);
}

BOOST_FIXTURE_TEST_CASE(the_host_hears_of_a_new_page_once, Fixture) {
    std::vector<std::pair<int, int>> calls;
    engine.setHostCallback(
        [](int type, int value, void* data) {
            // The vector comes in through the data pointer, since a lambda that captures nothing
            // has no other way to reach it.
            static_cast<std::vector<std::pair<int, int>>*>(data)->push_back({type, value});
        },
        &calls);
    const int page = engine.getParameterIndex("PCore", "PAGE");
    engine.setPage(5);
    engine.setPage(5);
    // The second setPage(5) changes nothing and stays silent. The first makes two calls: type 1
    // with the index of the page parameter, then type 0 with the page itself.
    BOOST_TEST((calls == std::vector<std::pair<int, int>>{{1, page}, {0, 5}}));
    BOOST_TEST(engine.getParameterValue(page, false) == 5);
}
