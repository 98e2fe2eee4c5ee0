/*
 * Checks how a value travels between editor, engine, host and controls, and what becomes of values
 * that don't fit. Typically a test changes something through the view, then compares what the
 * engine holds, what the host was told and how many deliveries a control has counted. Two tests
 * leave this pattern: one builds an engine of its own with a small modulation matrix, and one lets
 * a second thread write parameters while the view pumps. The folder is declared ahead of the
 * studio, so it is destroyed after it.
 */
#include "bridge/Studio.h"
#include "parameters/ParaMan.h"

#include <atomic>
#include <cmath>
#include <thread>

BOOST_AUTO_TEST_SUITE(Parameters)

BOOST_AUTO_TEST_CASE(a_change_in_the_editor_reaches_engine_host_and_controls_in_this_order) {
    const ProductFolder folder;
    Studio studio;
    const AM_ParamInfo& tune = *studio.view.findParameter("OSC1", "Tune"); // -24 to 24
    const std::string host = std::to_string(tune.automationIndex);
    TestControl first, second;
    BOOST_TEST(studio.view.connect(&first.port, tune.ParamID, true));
    BOOST_TEST(studio.view.connect(&second.port, tune.ParamID, true));
    float engineValue = 0;
    int deliveries = -1;
    // Takes a sample at the moment the host hears of the edit. By then the engine must have the
    // new value and the first control must not. deliveries starts at -1, so the 0 expected below
    // also proves that this hook ran.
    studio.host.onEdit = [&] {
        engineValue = studio.get("OSC1", "Tune");
        deliveries = first.deliveries;
    };
    studio.view.beginEndEdit(tune.ParamID, true);
    studio.view.view_setParameter(tune.ParamID, 12);
    studio.view.beginEndEdit(tune.ParamID, false);
    // The host gets the value scaled to its range: (12 + 24) / 48 = 0.75.
    BOOST_TEST(studio.host.edits == (Strings{"begin " + host, host + " to 0.75", "end " + host}),
               boost::test_tools::per_element());
    BOOST_TEST(engineValue == 12);
    BOOST_TEST(deliveries == 0);
    BOOST_TEST(first.value.number() == 12);
    BOOST_TEST(second.value.number() == 12);
    BOOST_TEST(first.shown == 12);
    BOOST_TEST(second.shown == -1000);

    studio.host.edits.clear();
    // Not a number, a text for a numeric parameter and an index out of range are dropped before
    // they reach the engine or the host, so Tune keeps its 12.
    studio.view.view_setParameter(tune.ParamID, std::nan(""));
    studio.view.view_setParameter(tune.ParamID, AM_ParameterValue("text"));
    studio.view.view_setParameter(-1, 1);
    studio.view.view_setParameter(studio.find("PCore", "LED"), 0.5f); // no business of the host's
    BOOST_TEST(studio.host.edits.empty());
    BOOST_TEST(studio.get("OSC1", "Tune") == 12);
    BOOST_TEST(studio.editor.led == 0.5f);
}

BOOST_AUTO_TEST_CASE(eight_ports_share_a_parameter) {
    const ProductFolder folder;
    Studio studio;
    const int tune = studio.find("OSC1", "Tune"), cut = studio.find("VCF0", "Cut");
    TestControl controls[9];
    for (int i = 0; i < 8; ++i)
        BOOST_TEST(studio.view.connect(&controls[i].port, tune, true));
    CapturedLog log;
    BOOST_TEST(!studio.view.connect(&controls[8].port, tune, true));
    BOOST_TEST(log.take().find("no empty slot found to connect parameter") != std::string::npos);
    // A port belongs to one parameter at a time. Connecting it to Cut ends its connection to Tune,
    // which is why it counts no delivery when Tune changes below, while the ninth port now does.
    BOOST_TEST(studio.view.connect(&controls[0].port, cut, true)); // which leaves a place
    BOOST_TEST(studio.view.connect(&controls[8].port, tune, true));
    studio.view.extern_setParameter(tune, 3);
    BOOST_TEST(controls[0].deliveries == 0);
    BOOST_TEST(controls[8].deliveries == 1);

    studio.view.reportUnconnectedParameters();
    const std::string report = log.take();
    // Cutoff has a port and must not be reported, while other parameters of the same module must
    // be. The line break in the search text keeps a longer name with the same beginning from
    // matching.
    BOOST_TEST(report.find("VCF0:Cutoff\n") == std::string::npos);
    BOOST_TEST(report.find("WARNING: Automatable Parameter w/o UI Control: VCF0:") != std::string::npos);
    // With the last argument true the index counts automatable parameters, so their number is the
    // first index that is out of range.
    studio.view.extern_setParameter(studio.view.getNumParameters(true), 0, true);
    BOOST_TEST(log.take().find("extern_setParameter with numAutomatable") != std::string::npos);
}

BOOST_AUTO_TEST_CASE(texts_are_cut_at_a_letter_and_blocks_are_taken_whole) {
    const ProductFolder folder;
    Studio studio;
    const int author = studio.find("PCore", "MetaA"); // 128 bytes
    // The text has 126 + 2 + 2 = 130 bytes. With its closing zero the field holds 127, which would
    // cut the first accented letter in half, so that letter goes as a whole and 126 bytes remain.
    studio.view.view_setParameter(author, AM_ParameterValue(std::string(126, 'x') + "\u00e9\u00e9"));
    BOOST_TEST(studio.getText("MetaA") == std::string(126, 'x'));
    studio.view.view_setParameter(author, AM_ParameterValue("Ada"));
    BOOST_TEST(studio.getText("MetaA") == "Ada");

    const int tuning = studio.find("VCC", "MTunT");
    std::array<float, 128> notes{};
    // Marks the end of the block. The second call offers 16 bytes where the parameter holds 512,
    // and must leave this last note as it is.
    notes[127] = 5;
    studio.view.view_setParameter(tuning, AM_ParameterValue(notes.data(), sizeof notes));
    studio.view.view_setParameter(tuning, AM_ParameterValue(notes.data(), 16));
    const auto stored = studio.view.getParameterValue(tuning).record<std::array<float, 128>>();
    BOOST_REQUIRE(stored.has_value());
    BOOST_TEST((*stored)[127] == 5);
    // A record is only handed out as a type that fits: 4 bytes can't stand for 512.
    BOOST_TEST(!studio.view.getParameterValue(tuning).record<int>());

    for (int i = 0; i < studio.view.getNumParameters(); ++i)
        BOOST_TEST(studio.view.getParameterText(i).size() < 32u);
}

BOOST_AUTO_TEST_CASE(values_have_the_texts_of_the_instrument) {
    const ProductFolder folder;
    Studio studio;
    // Steps are cut towards zero and not rounded: 2.9 gives the text of choice 2, and -3.9 gives
    // -3. A continuous value is rounded to two places, so 12.345 becomes 12.35.
    const struct {
        const char *module, *parameter;
        float value;
        const char* text;
    } cases[] = {{"PCore", "ChLay", 2.9f, "stereo 1+2"},
                 {"PCore", "GScale", -2, "-2"},
                 {"PCore", "CPU", 12.345f, "12.35"},
                 {"OSC1", "Tune", -3.9f, "-3"},
                 {"PCore", "PForm", 7, "7"}};
    for (const auto& test : cases)
        BOOST_TEST(studio.view.getParameterText(studio.find(test.module, test.parameter), test.value) == test.text);
    BOOST_TEST(studio.view.getParameterText(-1) == "void");
}

BOOST_AUTO_TEST_CASE(a_lock_can_be_set_and_taken_away_wherever_it_came_from) {
    const ProductFolder folder;
    Studio studio;
    // Taken before the lock, so its flags stay as they were. Locking and unlocking must work on
    // the parameter that the copy describes and not on the flags in the copy.
    AM_ParamInfo copy = *studio.view.findParameter("OSC1", "Tune");
    CapturedLog log;
    studio.view.lockParameter(copy, true);
    studio.view.lockParameter(copy, true);
    const std::string text = log.take();
    BOOST_TEST(text.find("locked Tune") != std::string::npos);
    // First and last match are the same, so the second call logged nothing.
    BOOST_TEST(text.find("locked Tune") == text.rfind("locked Tune"));
    BOOST_TEST(studio.view.findParameter("OSC1", "Tune")->has(AM_ParamFlag_Locked));
    studio.view.lockParameter(copy, false); // the copy knows nothing of it
    BOOST_TEST(!studio.view.findParameter("OSC1", "Tune")->has(AM_ParamFlag_Locked));
}

BOOST_AUTO_TEST_CASE(sending_everything_again_takes_nothing_out_of_the_engine) {
    const ProductFolder folder;
    Studio studio;
    TestControl control;
    studio.view.connect(&control.port, studio.find("OSC1", "Tune"), true);
    // A message and a notification are left waiting in the engine. Sending all parameters again
    // must not use them up: 77 can still be read afterwards, and the message still arrives with
    // the next pump.
    studio.engine.sendInterComMessage("Preferences", "news", "1");
    studio.engine.getParaMan()->scheduleComplexParamNotification(77);
    studio.view.resendAllParameters();
    BOOST_TEST(control.deliveries == 1);
    BOOST_TEST(studio.view.getParameterValue(studio.find("PCore", "updCplx")).record<int32_t>().value_or(0) == 77);
    studio.view.pumpMessages();
    BOOST_TEST(studio.editor.take() == Strings{"Preferences: news 1"}, boost::test_tools::per_element());

    studio.view.resendParameters(studio.view.findModule("Filter1") ? 0 : 1);
    BOOST_TEST(control.deliveries == 1);
    // Only the parameters of the module with this index are sent again, which brings the control
    // from one delivery to two.
    studio.view.resendParameters(studio.view.findModule("OSC1")->objectIndex);
    BOOST_TEST(control.deliveries == 2);
}

BOOST_AUTO_TEST_CASE(the_page_is_shown_while_pages_are_on) {
    const ProductFolder folder;
    Studio studio;
    studio.set("PCore", "PagesOn", 0);
    studio.view.setProgramChangeParameter(2);
    BOOST_TEST(studio.editor.page == "");
    studio.set("PCore", "PagesOn", 1);
    // The page number is cut to a whole one, so 3.7 shows page 3.
    studio.view.extern_setParameter(studio.find("PCore", "PAGE"), 3.7f);
    BOOST_TEST(studio.editor.page == "#page3");
}

BOOST_AUTO_TEST_CASE(modules_are_shown_while_they_are_in_use) {
    const ProductFolder folder;
    Studio studio;
    const Strings& sources = studio.view.getValueTexts();
    BOOST_REQUIRE(sources.size() > 3);
    uint32_t* const usage = studio.engine.getProcessContext()->modUsage;
    const auto use = [&](uint32_t sources) {
        // Bit n stands for the source at n + 1 in the list, because entry 0 is left out. The value
        // ending in 4 sets bit 2 and so means entry 3; the one ending in 5 adds bit 0, which is
        // entry 1.
        usage[0] = sources;
        studio.engine.getParaMan()->refreshMeter(studio.find("PCore", "ModU1"));
    };
    use(0x3F800004); // the third
    studio.view.updateModuleUsage(true);
    Strings expected;
    for (size_t i = 1; i < sources.size(); ++i)
        expected.push_back("800 28 " + std::string(i == 3 ? "1 " : "0 ") + sources[i]);
    BOOST_TEST(studio.editor.take() == expected, boost::test_tools::per_element());
    use(0x3F800005);
    // With true every source is reported, with false only those that changed since. Entry 3 is
    // still in use and therefore isn't mentioned again.
    studio.view.updateModuleUsage(false);
    BOOST_TEST(studio.editor.take() == Strings{"800 28 1 " + sources[1]}, boost::test_tools::per_element());

    const AM_ObjectNameRecord* const lfo = studio.view.findModule("LFO1");
    BOOST_REQUIRE(lfo);
    BOOST_TEST(studio.view.setConnectionFlag(lfo->longName, false) == lfo);
    BOOST_TEST(!studio.view.hasConnectionFlag(lfo->objectIndex));
    // The part behind the slash is ignored when the module is looked up.
    BOOST_TEST(studio.view.findConnectionByPath("LFO1/Sub") == lfo);
    BOOST_TEST(!studio.view.setConnectionFlag("nobody", true));
}

/// Four parameters from 0 to 100 that can be modulated.
struct Targets final : AM_AudioObject {
    explicit Targets(AM_EngineServices* owner) : AM_AudioObject(owner, "Mod: Targets") { configure(0, 4, 1, 0, 0); }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    // Each call overwrites the same member and returns its address. Whoever needs two parameters
    // at once must copy the first before asking for the second.
    AM_ParamInfo* getParameterInfo(int index) override {
        const std::string name(1, static_cast<char>('A' + index));
        info =
            AM_ParamInfo(name.c_str(), name.c_str(), AM_Param_Continuous, 0, 100, 30).withFlags(AM_ParamFlag_ModTarget);
        return &info;
    }
    void* getParameterPointer(int index) override { return &values[index]; }

    AM_ParamInfo info;
    float values[4] = {};
};

struct MatrixEngine : AM_AudioMan {
    MatrixEngine() : AM_AudioMan(nullptr, 2, 0) { setParaManSizes(4, 3); }
    void createModules() override { addToMainLoop(new Targets(this)); }
};

BOOST_AUTO_TEST_CASE(the_matrix_assigns_takes_back_and_sets_its_limits) {
    const ProductFolder folder;
    MatrixEngine engine;
    TestHost host(engine);
    TestEditor editor;
    AM_View_Interface view(host);
    view.setupPageParameters(editor);
    BOOST_REQUIRE(view.getMatrixRowCount() == 3);
    BOOST_TEST(view.resetModSourceCursor() == 4);
    BOOST_TEST(view.nextModSourceName() != "NoMeta");

    // Called for its effect; the text it returns is dropped. It works as a switch: a target that
    // already is in the row is taken out again.
    const auto assign = [&](const char* name) {
        view.getModMatrixText(1, view.findParameter("Mod", name)->ParamID, -1);
    };
    const auto getTargets = [&] {
        std::string names;
        for (int slot = 0; slot < 3; ++slot) {
            const AM_ParamInfo* const info = view.getParameterInfo(view.getModMatrixTarget(1, slot), false);
            names += info ? info->name : "-";
        }
        return names;
    };
    const auto get = [&](const char* name) {
        return view.getParameterValue(view.findParameter("PCore", name)->ParamID);
    };
    assign("A");
    assign("B");
    BOOST_TEST(getTargets() == "AB-");
    BOOST_TEST(editor.info.ends_with(" -> B"));
    // The limits are the distances from 30, the last number given to the parameter, to both ends
    // of its range: 100 - 30 = 70 and 0 - 30 = -30.
    BOOST_TEST(get("ML22").number() == 70);
    BOOST_TEST(get("MR22").number() == -30);
    assign("C");
    assign("D"); // the row is full
    BOOST_TEST(getTargets() == "ABC");
    assign("B");
    // The others keep their slots: taking out B leaves a gap and doesn't move C up.
    BOOST_TEST(getTargets() == "A-C");
    BOOST_TEST(editor.info.ends_with(" unassigned"));
}

BOOST_AUTO_TEST_CASE(what_a_host_thread_turns_all_the_time_is_delivered_once_a_tick) {
    const ProductFolder folder;
    Studio studio;
    const int count = studio.view.getNumParameters(true);
    BOOST_TEST(count == 79);
    std::atomic<bool> stop = false;
    std::atomic<int> rounds = 0;
    // Sized once and never grown, because the view keeps working with the addresses of the ports
    // inside.
    std::vector<TestControl> controls(count);
    std::thread host([&] {
        for (int round = 1; !stop; rounds = round++)
            for (int i = 0; i < count; ++i) {
                const AM_ParamInfo& info = *studio.engine.getParameterInfo(i, true);
                // Odd and even rounds write opposite ends of the range, so each round really
                // changes the values.
                studio.engine.setParameterValue(i, round % 2 ? info.minValue : info.maxValue, true);
                studio.host.marks.markParameter(info.ParamID);
            }
    });
    {
        AM_View_Interface view(studio.host);
        view.setupPageParameters(studio.editor);
        for (int i = 0; i < count; ++i)
            view.connect(&controls[i].port, view.getParameterInfo(i, true)->ParamID, true);
        for (int tick = 1; tick <= 20; ++tick) {
            const int before = rounds;
            // Two more rounds guarantee a complete one since the last pump. If 5 was read while
            // round 6 was half done, waiting for 7 means that round 7 marked every parameter from
            // first to last. However often they were marked, each control must get exactly one
            // delivery per tick.
            while (rounds < before + 2)
                std::this_thread::yield();
            view.pumpMessages();
            for (const TestControl& control : controls)
                BOOST_TEST(control.deliveries == tick);
        }
    }
    // The view is already gone here while the host thread was still marking parameters, so closing
    // a view under load is covered too.
    stop = true;
    host.join();
}

BOOST_AUTO_TEST_SUITE_END()
