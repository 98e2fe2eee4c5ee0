/*
 * Checks how an engine reads presets and state: when its modules are prepared, when the host is
 * told, how the text of another product is translated and what a failed reading leaves behind.
 * CountingEngine holds one Counter, whose value and prepare count the tests read directly. A
 * preset goes in through load() or a message, and its effect shows in counter->value, in the host
 * callback or in the calls that OldProduct logs. The counter exists only after init(), which the
 * constructor of CountingEngine runs.
 */
#include "engine/AudioMan.h"
#include "parameters/ParaMan.h"
#include "parameters/PresetAdapter.h"

#include <boost/test/unit_test.hpp>

#include <future>

namespace {

class Counter final : public AM_AudioObject {
public:
    explicit Counter(AM_EngineServices* owner) : AM_AudioObject(owner, "Cnt: Counter") { configure(0, 1, 1, 0, 0); }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int) override { return &info; }
    void* getParameterPointer(int) override { return &value; }
    void prepare() override { ++prepared; }
    void receiveMessage(AM_Object* sender, int message, int number, void* data) override {
        AM_AudioObject::receiveMessage(sender, message, number, data);
        // With convertsPresets set, a revision above 0 doubles the value, so Val=3 ends as 6. The
        // base class has handled the message by then.
        if (message == AM_Message_PresetRevision && number > 0 && convertsPresets)
            setParameter(0, 2 * getParameter(0), true);
    }

    bool convertsPresets = false;
    AM_ParamInfo info{"Val", "Value", AM_Param_Continuous, 0, 10, 0};
    float value = 0;
    int prepared = 0;
};

struct CountingEngine final : AM_AudioMan {
    // init() stands in this body because it leads to the virtual createModules(): called from the
    // base constructor, it would not reach the override here, and the initializer of counter would
    // then set the pointer to null.
    CountingEngine() : AM_AudioMan(nullptr, 2, 0) { init(); }
    void createModules() override { addToMainLoop(counter = new Counter(this)); }
    void load(const std::string& state) { setStateInfo(state.data(), static_cast<int>(state.size()), false); }
    bool isLocked() {
        // A second thread tries the lock, because the thread that asks may hold it itself: a
        // recursive mutex would let it in again, and a plain std::mutex forbids the attempt. get()
        // waits for the answer, and a lock won here is given back at once.
        return !std::async(std::launch::async, [this] {
                    const bool isFree = getInstanceLock().try_lock();
                    if (isFree)
                        getInstanceLock().unlock();
                    return isFree;
                }).get();
    }

    Counter* counter = nullptr;
};

/// Knows the counter as "Old", which kept a tenth of its value.
struct OldProduct final : PresetAdapter {
    explicit OldProduct(CountingEngine& engine) : engine(engine) {}
    const char* getProductName() const override { return "OldProduct"; }
    void beginPreset() override { calls += "begin "; }
    // With false, settings that a preset leaves out keep their values: the translation test finds
    // the output still at 50, where a preset of an unknown product puts it at 100.
    bool hasDefaults() override { return false; }
    void versionRead() override { calls += "version "; }
    bool adaptModuleName(std::string& shortId) override {
        const bool isOld = shortId == "Old";
        if (isOld)
            shortId = "Cnt";
        return isOld;
    }
    std::string adaptParameterKey(const std::string& key) override { return key == "Value" ? "Val" : key; }
    void finishPreset() override {
        calls += "finish";
        // Value=0.5 becomes 0.5 * 10 = 5. This multiplies whatever the counter holds at the end,
        // so a second run for the same preset would multiply again.
        engine.setParameterValue(engine.getParameterIndex("Cnt", "Val"), engine.counter->value * 10, false);
    }

    CountingEngine& engine;
    std::string calls;
};

/// A reader that fails half-way.
struct BrokenInterface final : AM_ParameterInterface {
    using AM_ParameterInterface::AM_ParameterInterface;
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    void setParameterByIndex(int, float, float, bool) override {}
    void setParameterValueComplex(int, const void*, int) override {}
    std::string getStateText(const char*, const AM_StateScope&) override { return {}; }
    // A thrown string literal arrives as const char*, the type that the test below expects; it is
    // no std::exception.
    bool readSetting(const char*, int, int, const AM_StateScope&) override { throw "Assert failed"; }
    std::vector<char> getParameterList() override { return {}; }
    void applyParameterList(const std::vector<char>&) override {}
};

} // namespace

BOOST_AUTO_TEST_SUITE(State)

BOOST_AUTO_TEST_CASE(modules_are_prepared_once_for_each_sample_rate) {
    CountingEngine engine;
    engine.reset();
    const int before = engine.counter->prepared;
    engine.reset();
    BOOST_TEST(engine.counter->prepared == before);
    engine.getProcessContext()->sampleRate = 96000;
    engine.reset();
    BOOST_TEST(engine.counter->prepared == before + 1);
    // No reset() follows the new rate, so the next preparation can only come from reading the
    // preset, although its scope is a single module.
    engine.getProcessContext()->sampleRate = 48000;
    const std::string preset = "#cm=Cnt\nVal=1\n"; // of one module, and it ends like every other one
    engine.setStateInfo(preset.data(), static_cast<int>(preset.size()), false,
                        {.module = engine.getModuleIndex("Cnt")});
    BOOST_TEST(engine.counter->prepared == before + 2);
}

BOOST_AUTO_TEST_CASE(the_host_hears_of_changes_when_it_may_wait_for_its_audio_thread) {
    CountingEngine engine;
    struct Heard {
        CountingEngine& engine;
        std::vector<int> values;
    } heard{engine, {}};
    engine.setHostCallback(
        [](int type, int value, void* data) {
            auto& [engine, values] = *static_cast<Heard*>(data);
            // A host may wait here for its audio thread. If the engine held its lock during the
            // call and that thread wanted it, neither could go on.
            BOOST_TEST(!engine.isLocked());
            if (type == 1)
                values.push_back(value);
        },
        &heard);
    const int value = engine.getParameterIndex("Cnt", "Val");
    // Two values for the same parameter make one report, which carries the parameter's index.
    engine.load("#defaults=no\n#cm=Cnt\nVal=1\nVal=2\n");
    BOOST_TEST(heard.values == std::vector<int>{value}, boost::test_tools::per_element());
    char preset[] = "#cm=Cnt\nVal=3\n";
    engine.sendMessage(0, AM_Message_ReadModulePreset, engine.getModuleIndex("Cnt"), preset);
    BOOST_TEST(heard.values.size() == 2u);
    BOOST_TEST(engine.counter->value == 3);
    engine.counter->convertsPresets = true;
    // The counter turns 3 into 6 during this loading, and the host still hears of it once.
    engine.load("#defaults=no\n#cm=Cnt\nVal=3\n");
    BOOST_TEST(heard.values.size() == 3u);
    BOOST_TEST(engine.counter->value == 6);
    // heard is declared after engine and so destroyed before it; the engine must let go of the
    // pointer first.
    engine.setHostCallback(nullptr, nullptr);
}

BOOST_AUTO_TEST_CASE(presets_of_another_product_are_translated) {
    CountingEngine engine;
    OldProduct adapter(engine);
    engine.registerPresetAdapter(&adapter);
    const int output = engine.getParameterIndex("main", "CcOp");
    engine.setParameterValue(output, 50, false);
    const std::string preset = "#AM=Old Product\n#Vers=1\n";
    engine.load(preset + "#cm=Old\nValue=0.5\n");
    BOOST_TEST(engine.counter->value == 5);
    BOOST_TEST(engine.getParameterValue(output, false) == 50);
    BOOST_TEST(adapter.calls == "begin begin version finish");
    // The module has its present name, and the result is 0.1 * 10 = 1: the last line decides, as
    // Value=1 would have given 10.
    engine.load(preset + "#cm=Cnt\nValue=1\nVal=0.1\n"); // as it is called here
    BOOST_TEST(engine.counter->value == 1);
    // No adapter answers to this name, so Old is not translated and its 3 goes nowhere.
    engine.load("#AM=Unknown\n#cm=Old\nValue=3\n");
    BOOST_TEST(engine.counter->value == 0);
    BOOST_TEST(engine.getParameterValue(output, false) == 100);
}

BOOST_AUTO_TEST_CASE(a_failed_reading_leaves_a_working_engine) {
    CountingEngine engine;
    BrokenInterface broken(&engine, "Brk: Broken");
    engine.setParameterInterface(&broken);
    BOOST_CHECK_THROW(engine.load("#cm=Cnt\nVal=1\n"), const char*);
    BOOST_TEST(!engine.isLocked());
    // The next loading needs a reader that works, and broken is destroyed before engine, which
    // must not keep a pointer to it.
    engine.setParameterInterface(engine.getParaMan());
    engine.load("#cm=Cnt\nVal=1\n");
    BOOST_TEST(engine.counter->value == 1);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_CASE(a_preset_is_named_like_its_file_whoever_keeps_that) {
    CountingEngine engine;
    const int file = engine.getParameterIndex("PCore", "PFile");
    for (const char* extension : {"v2o", "nksf", "host", "tfx"}) {
        const std::string text = std::string("St. Bass.") + extension;
        engine.setParameterText(file, text.c_str(), static_cast<int>(text.size()) + 1);
        char name[64];
        engine.getPresetFileName(name, sizeof name);
        // Only the extension is cut off; the dot after "St" stays.
        BOOST_TEST(name == "St. Bass");
    }
}
