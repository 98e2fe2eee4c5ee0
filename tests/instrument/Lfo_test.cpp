// The kinds of LFO that the instrument doesn't use.

#include "instrument/Lfo.h"
#include "support/SmallEngine.h"

#include <boost/test/unit_test.hpp>

#include <cmath>

namespace {

// Counts two kinds of message that its host passes on. Each comparison adds 1 if it holds and 0 if
// not.
struct Listener : AM_Object {
    explicit Listener(AM_ObjectHost* host) { setHost(host); }
    void receiveMessage(AM_Object*, int message, int, void*) override {
        starts += message == AM_Message_CycleStart;
        halves += message == 69;
    }
    int starts = 0, halves = 0;
};

struct Rig : SmallEngine {
    // The host belongs to the base class, so it exists before the listener takes its address.
    explicit Rig(bool threeOutputs) : lfo(new AM_Lfo(this, "LFO2: LFO2", true, threeOutputs)), listener(&host) {
        root.addChild(lfo);
    }
    // Must come before the first getAt. The length of the cycle is set before the voice starts, so
    // that the first cycle already has it.
    void go() {
        start();
        set("LFO2", "Sync", 4); // a cycle a beat
        root.receiveMessage(nullptr, AM_Message_RefreshProcess, 0, nullptr);
        lfo->triggerVoice(0, AM_VoiceEvent_Start, 1, 69, context);
    }
    /// Output `output` after that part of the cycle.
    float getAt(int output, float cycles) {
        // A beat has 22050 frames, and cycles counts beats even where a test sets another Sync.
        // Time only moves forward: an earlier moment renders nothing and reads the last chunk
        // again, so a test asks in ascending order. The value is the last one of the chunk.
        const int chunk = static_cast<int>(cycles * 22050 / k_FramesPerChunk);
        for (; chunks < chunk; chunks++)
            render(0, 1);
        return context.getModulationRow(lfo->getFirstModBuffer() + output)[k_ValuesPerChunk - 1];
    }

    AM_Lfo* lfo;
    Listener listener;
    int chunks = 0;
};

} // namespace

BOOST_AUTO_TEST_SUITE(Lfo)

BOOST_AUTO_TEST_CASE(three_outputs_at_once) {
    Rig rig(true);
    rig.go();
    rig.set("LFO2", "Sym", 25);
    AM_ModSourceRecord record;
    rig.lfo->getModulationOutputName(1, record);
    BOOST_TEST(record.name == std::string("LFO2 Sqr"));

    // With a symmetry of 25 the triangle climbs from -1 to 1 in the first quarter and falls during
    // the rest: at 0.24 it is -1 + 2 * 0.96 = 0.92. The square changes sign at the same quarter.
    const struct {
        float cycles, triangle, square;
    } points[] = {{0.125f, 0, -1}, {0.24f, 0.92f, -1}, {0.26f, 0.97f, 1}, {0.625f, 0, 1}, {0.99f, -0.97f, 1}};
    for (const auto& point : points) {
        BOOST_TEST(std::fabs(rig.getAt(0, point.cycles) - point.triangle) < 0.02f);
        BOOST_TEST(rig.getAt(1, point.cycles) == point.square);
    }
    const float held = rig.getAt(2, 1.26f); // the random output glides at first, then holds
    BOOST_TEST(rig.getAt(2, 1.9f) == held);
    BOOST_TEST(rig.getAt(2, 2.9f) != held);
    // By 2.9 cycles two new ones have begun, at 1 and 2, and the second part of a cycle has been
    // reached three times.
    BOOST_TEST(rig.listener.starts == 2);
    BOOST_TEST(rig.listener.halves == 3);
}

BOOST_AUTO_TEST_CASE(switched_off_it_fades_and_leaves_nothing_behind) {
    Rig rig(false);
    rig.go();
    rig.set("LFO2", "Sync", -1); // ten seconds
    rig.set("LFO2", "Wave", 4);  // 1 for the first half
    rig.set("LFO2", "DMD1", 0);
    BOOST_TEST(rig.getAt(0, 1) == 1, boost::test_tools::tolerance(1e-3f));
    rig.set("main", "#LFO2", 0);
    // 0.185 beats are 93 ms, by which half of the fade is done. At 1.4, 0.2 seconds after the
    // switch, nothing may be left.
    BOOST_TEST(rig.getAt(0, 1 + 0.185f) == 0.5f, boost::test_tools::tolerance(0.01f));
    BOOST_TEST(rig.getAt(0, 1.4f) == 0);
}

BOOST_AUTO_TEST_CASE(exact_steps_and_fade_ins) {
    const struct {
        int curve;
        float startScale;
        float value; // of "sqr hi-lo" at 0.4 of a cycle, which is 0.2 seconds
    } cases[] = {{0, 0, 0.2f}, {1, 0, 0.04f}, {2, 0, 1}, {0, 8, 0}};
    for (const auto& c : cases) {
        Rig rig(false);
        rig.lfo->setPerGroup(true);
        rig.lfo->setDelayCurve(c.curve);
        rig.lfo->setDelayStartScale(c.startScale);
        rig.go();
        rig.set("LFO2", "Wave", 4);
        rig.set("LFO2", "Dly", 6.25f); // a second: 16 * 6.25 %
        // A fifth of the fade-in has passed: curve 0 gives 0.2, curve 1 its square 0.04, and curve
        // 2 is at 1 already.
        BOOST_TEST(std::fabs(rig.getAt(0, 0.4f) - c.value) < 0.01f);
        rig.set("LFO2", "Dly", 0);
        rig.lfo->setDelayStartScale(0);
        BOOST_TEST(rig.getAt(0, 0.45f) == 1);
        // Only 110 frames after the middle of the cycle the value is exactly -1, so the step isn't
        // smoothed.
        BOOST_TEST(rig.getAt(0, 0.505f) == -1);
    }
}

BOOST_AUTO_TEST_SUITE_END()
