/*
 * Renders one phrase voice by voice, in groups and on several threads, and compares the bus and
 * the modulation buffers. Rendering voice by voice is the reference: groups must match it exactly,
 * threads within a small tolerance. A module that delays the audio thread gives the workers time
 * to join, and a shared flag tells whether they did. A second test creates and destroys workers
 * from four threads at once.
 */
#include "engine/VoiceEngine.h"

#include <boost/test/unit_test.hpp>

#include <atomic>
#include <thread>

namespace {

// Atomic because several threads write and read it. It is never reset, so the delays end for good
// once another thread has helped.
std::atomic<bool> othersHelp{false};

/// Keeps the audio thread busy until others have joined in.
class SlowModule : public AM_AudioObject {
public:
    explicit SlowModule(AM_EngineServices* owner) : AM_AudioObject(owner, "SLOW: Slow") { configure(0, 0, 1, 0, 0); }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    void process(int, int, AM_ModuleEntry&, AM_ProcessContext&) override {
        if (std::this_thread::get_id() != audioThread)
            othersHelp = true;
        else if (!othersHelp)
            std::this_thread::sleep_for(std::chrono::microseconds(100));
    }

private:
    // Taken at construction, so the module must be made on the thread that renders as the audio
    // thread.
    const std::thread::id audioThread = std::this_thread::get_id();
};

enum Way { OneByOne, InGroups, OnThreads };

/// Everything that a phrase leaves on the bus and in the modulation buffers.
std::vector<float> render(Way way, const char* setUp, int worthWaking = 0) {
    VoiceEngine engine(setUp, [](VoiceEngine& e) { e.circuit->addChild(new SlowModule(&e)); });
    engine.circuit->setWorthWaking(worthWaking);
    engine.probe->keyFollowDepth = 0.5f;
    engine.set("VCC", "MuCore", way == OnThreads);
    // The bool turns into a capacity of 1 or 0, and a capacity of 1 makes the circuit render its
    // voices one by one.
    engine.context.routeCapacity = way == OneByOne;
    engine.circuit->startWorkers();
    // This buffer is left out of the comparison below.
    const int random = engine.circuit->getFirstModBuffer() + 6;
    std::vector<float> result;
    // Each part holds a single "|", so every pass of the inner loop renders one call: the part
    // itself first, then 11 calls in which its effects play out. That makes 120 calls in all.
    for (const char* part :
         {"+40 +43 +47 +50 +52 +55 +59 +62 |", "+64@20 +65@40 +67@50 |", "-40@10 -50 |",
          "+69 +70 +71 +72 +73 +74 +75 +76 |", "P -62 +30@63 |", "-52 |", "p |", "A |", "|", "+60 |"})
        for (int call = 0; call < 12; call++) {
            engine.play(call ? "|" : part);
            result.insert(result.end(), engine.context.mainBus, engine.context.mainBus + 6 * k_FramesPerSubBlock);
            for (int buffer = 0; buffer < engine.context.modulationBufferCount; buffer++)
                if (buffer != random)
                    result.push_back(engine.context.getModulationRow(buffer)[15]);
        }
    return result;
}

} // namespace

BOOST_AUTO_TEST_SUITE(threads)

BOOST_AUTO_TEST_CASE(groups_and_several_threads_render_what_one_does) {
    for (const char* setUp :
         {"", "Voicing=3", "Voices=0 Porta=30", "Mode=1 Voicing=5", "Mode=2 Prior=2", "Mode=3 Avoc1=4", "ContEn=1"}) {
        const std::vector<float> alone = render(OneByOne, setUp);
        BOOST_TEST((render(InGroups, setUp) == alone), setUp);
        for (int worthWaking : {0, 1000, 50000}) {
            const std::vector<float> together = render(OnThreads, setUp, worthWaking);
            // Float sums depend on the order in which they are added, hence a tolerance here where
            // the groups must be equal.
            float difference = 0;
            for (std::size_t i = 0; i < alone.size(); i++)
                difference = std::max(difference, std::fabs(alone[i] - together[i]));
            BOOST_TEST(difference < 1e-5f, setUp << ", " << worthWaking << " ns");
        }
    }
    BOOST_TEST(othersHelp);
}

BOOST_AUTO_TEST_CASE(workers_come_and_go) {
    SmallEngine engine;
    AM_VoiceCircuitMin circuit(&engine, "VCC: VoiceCircuit", 16, 1, 2, 2);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++)
        threads.emplace_back([&] {
            // The temporary is destroyed at the end of the statement, so each thread starts and
            // ends 250 sets of workers on the same circuit.
            for (int k = 0; k < 250; k++)
                VoiceWorkers(circuit, 16, 4).start();
        });
    for (std::thread& thread : threads)
        thread.join();
}

BOOST_AUTO_TEST_SUITE_END()
