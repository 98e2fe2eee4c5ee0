/*
 * Exercises the parameter manager inside a small engine: how values are rounded, limited, glided,
 * saved and reported, what the editor fetches, when modulation sources count as used, how the
 * table is ordered, and what pads and matrix routes do to their targets. The cases add their
 * modules first and then call start, which builds the table, so indexes are looked up afterwards.
 * A value shows in two places: the manager reports a new target at once, while the module's cell
 * follows as render runs.
 */
#include "PresetEngine.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

#include <algorithm>
#include <cmath>

namespace {

// Shortens the calls that the cases below repeat; cell shows where a glide is right now, stored
// what the engine's context holds.
struct Fixture : PresetEngine {
    using PresetEngine::PresetEngine;

    int find(const char* parameter, const char* module = "Mod") { return info(module, parameter).ParamID; }
    void glide(int index, float value) { paraMan->setParam(index, value, 44100, false); }
    // One call of render moves a glide by one step, and a whole glide takes 50 of them, whatever
    // the distance.
    void step(int count = 1) {
        for (; count > 0; --count)
            render(0, 4);
    }
    // Reads a float, so it suits continuous parameters but not integer ones, whose cell is an
    // int32_t.
    float cell(int index) { return *static_cast<float*>(paraMan->getParamPointer(index)); }
    float stored(int index) { return context.parameterValues[index]; }
};

AM_ParamInfo knob(const char* name, float min, float max, uint32_t flags, float defaultValue = 0) {
    return AM_ParamInfo(name, name, AM_Param_Continuous, min, max, defaultValue).withFlags(flags);
}

} // namespace

BOOST_AUTO_TEST_SUITE(Values)

BOOST_AUTO_TEST_CASE(are_rounded_and_kept_in_range) {
    Fixture engine;
    engine.add("Mod: Module",
               {AM_ParamInfo("Whole", "Whole", AM_Param_Integer, -5, 5, 1), knob("Knob", -2, 3, 0),
                knob("Glide", -2, 3, AM_ParamFlag_Ramped), AM_ParamInfo("Meter", "Meter", AM_Param_Meter, 0, 1, 0)});
    engine.start();
    // Halves are rounded up, not away from zero: 2.5 gives 3 and -2.5 gives -2. NaN ends at the
    // minimum as if it were too small, and a meter refuses to be set. Where logged is empty, the
    // log must stay empty.
    const struct {
        const char* parameter;
        float value, result;
        const char* logged;
    } cases[] = {
        {"Whole", 2.5f, 3, ""},
        {"Whole", -2.5f, -2, ""},
        {"Whole", 7, 5, "value > params_Info[ id ].maxValue id="},
        {"Whole", NAN, -5, "value < params_Info[ id ].minValue Whole"},
        {"Knob", 2.5f, 2.5f, ""},
        {"Knob", -INFINITY, -2, "value < params_Info[ id ].minValue Knob"},
        {"Glide", INFINITY, 3, "value > params_Info[ id ].maxValue id="},
        {"Glide", NAN, -2, "value < params_Info[ id ].minValue Glide"},
        {"Meter", 1, 0, "AM_ParaMan::setParam k_meter"},
    };
    CapturedLog log;
    for (const auto& [parameter, value, result, logged] : cases)
        for (bool immediate : {true, false}) {
            log.take();
            engine.paraMan->setParam(engine.find(parameter), value, 44100, immediate);
            // get returns the target even when the parameter glides, so both ways of setting must
            // agree at once.
            BOOST_TEST(engine.get("Mod", parameter) == result, parameter << " " << value);
            const std::string text = log.take();
            BOOST_TEST((*logged ? text.find(logged) != std::string::npos : text.empty()), text);
        }
    engine.paraMan->setParam(9999, 1, 44100, true);
    BOOST_TEST(log.take().find("Can't set Parmeter with ID 9999") != std::string::npos);
    // The revision can't be overwritten: a preset from another one is logged, and the value goes
    // back to the engine's own 4109.
    engine.set("PCore", "Rev", 4000);
    BOOST_TEST(log.take().find("Preset for rev 4000 loaded into rev 4109, Revision") != std::string::npos);
    BOOST_TEST(engine.get("PCore", "Rev") == 4109);
}

BOOST_AUTO_TEST_CASE(glide_to_their_targets) {
    // Setting the same target again must not start the glide anew, which is why the cases repeat
    // it: after 49 steps the knob is at 0.98, and one more step completes the way.
    struct Change {
        float target;
        bool immediate;
        int steps;  // that follow
        float cell; // after them
    };
    // A cyclic knob takes the shorter way, across the end if need be: from 0.9 to 0.1 it is 0.2
    // over the top, 0.004 a step, so 20 steps reach 0.98 and 30 reach 1.02, that is 0.02. From 0.3
    // to 0.7 the direct way of 0.4 is shorter.
    const struct {
        const char* what;
        uint32_t flags;
        float start;
        std::vector<Change> changes;
    } cases[] = {
        {"the whole way", 0, 0, {{1, false, 49, 0.98f}, {1, false, 1, 1}, {1, false, 9, 1}}},
        {"back from half-way", 0, 0, {{1, false, 25, 0.5f}, {0, false, 25, 0.25f}, {0, false, 25, 0}}},
        {"to where it is right now", 0, 0, {{1, false, 25, 0.5f}, {0.5f, false, 10, 0.5f}, {0.5f, false, 60, 0.5f}}},
        {"at once", 0, 0.2f, {{0.7f, true, 0, 0.7f}, {0.7f, true, 60, 0.7f}}},
        {"at once on the way", 0, 0.5f, {{1, false, 10, 0.6f}, {1, true, 0, 1}, {1, true, 40, 1}}},
        {"round the top",
         AM_ParamFlag_Cyclic,
         0.9f,
         {{0.1f, false, 20, 0.98f}, {0.1f, false, 10, 0.02f}, {0.1f, false, 20, 0.1f}}},
        {"round the bottom",
         AM_ParamFlag_Cyclic,
         0.1f,
         {{0.9f, false, 20, 0.02f}, {0.9f, false, 10, 0.98f}, {0.9f, false, 20, 0.9f}}},
        {"the short way inside", AM_ParamFlag_Cyclic, 0.3f, {{0.7f, false, 25, 0.5f}, {0.7f, false, 25, 0.7f}}},
    };
    for (const auto& test : cases) {
        Fixture engine;
        engine.add("Mod: Module", {knob("Knob", 0, 1, test.flags | AM_ParamFlag_Ramped, test.start)});
        engine.start();
        const int index = engine.find("Knob");
        engine.step();
        for (const Change& change : test.changes) {
            engine.paraMan->setParam(index, change.target, 44100, change.immediate);
            BOOST_TEST(engine.paraMan->getParamValue(index, false) == change.target);
            for (int i = 0; i < change.steps; ++i) {
                engine.step();
                // Crossing the end must not let the cell leave the range even for one step.
                BOOST_REQUIRE(engine.cell(index) >= 0);
                BOOST_REQUIRE(engine.cell(index) <= 1);
            }
            BOOST_TEST(std::fabs(engine.cell(index) - change.cell) < 1e-4f, test.what << " " << engine.cell(index));
        }
        // This comparison is exact: the last step has to land on the target itself, not on a sum
        // of rounded steps.
        BOOST_TEST(engine.cell(index) == test.changes.back().target);
        BOOST_TEST(engine.stored(index) == test.changes.back().target);
    }
}

BOOST_AUTO_TEST_CASE(come_back_from_a_list) {
    Fixture engine;
    // The parameters stand for the rules of a list: Knob, Whole and Text come back, while Hid,
    // Inst and the locked Lock keep what they have.
    TestModule* module =
        engine.add("Mod: Module",
                   {knob("Knob", 0, 1, AM_ParamFlag_Ramped), knob("Lock", 0, 1, 0),
                    AM_ParamInfo("Whole", "Whole", AM_Param_Integer, 0, 5, 0), knob("Hid", 0, 1, AM_ParamFlag_Hidden),
                    knob("Inst", 0, 1, AM_ParamFlag_Instance), AM_ParamInfo("Text", "Text", AM_Param_Text, 0, 7, 0)});
    TestModule* idle = engine.add("Off: Inactive", {knob("Knob", 0, 1, 0)});
    idle->active = false;
    engine.start();
    const char* const names[] = {"Knob", "Lock", "Whole", "Hid", "Inst"};
    const auto setAll = [&](float value, const char* text, int version) {
        for (const char* name : names)
            engine.set("Mod", name, value);
        engine.set("Off", "Knob", value);
        engine.setText("Mod", "Text", text);
        engine.paraMan->setPatchVersion(version, true);
    };
    setAll(1, "first", 0x10203);
    const std::vector<char> list = engine.paraMan->getParameterList();
    setAll(0, "other", 5);
    // Set after the list was saved, so it is the lock at the time of loading that counts.
    engine.info("Mod", "Lock").flags |= AM_ParamFlag_Locked;
    // Leaves a glide under way that the list has to end: the cell must be at 1 right after
    // loading, not on its way to 0.5.
    engine.glide(engine.find("Knob"), 0.5f);
    engine.step(10);
    engine.paraMan->applyParameterList(list);

    const float expected[] = {1, 0, 1, 0, 0};
    for (int i = 0; i < 5; ++i)
        BOOST_TEST(engine.get("Mod", names[i]) == expected[i], names[i]);
    BOOST_TEST(engine.get("Off", "Knob") == 1); // a module that is off changes as well
    BOOST_TEST(module->cells[5].data() == std::string("first"));
    BOOST_TEST(engine.context.patchVersion == 0x10203);

    // Until the next sub-block, what a player turns belongs to the new sound.
    const int knob = engine.find("Knob");
    BOOST_TEST(engine.cell(knob) == 1);
    engine.glide(knob, 0.25f);
    BOOST_TEST(engine.cell(knob) == 0.25f);
    // This step ends the phase in which a change lands in the cell at once. The next call starts
    // an ordinary glide, so the cell stays at 0.25 for now.
    engine.step();
    engine.glide(knob, 1);
    BOOST_TEST(engine.cell(knob) == 0.25f);

    // Nothing is compared here; the shortened lists just have to be read without running past
    // their end. The full list afterwards shows that loading still works.
    for (std::size_t length = 0; length < list.size(); ++length) // cut off anywhere
        engine.paraMan->applyParameterList({list.begin(), list.begin() + length});
    engine.paraMan->applyParameterList(list);
    BOOST_TEST(engine.get("Mod", "Whole") == 1);
}

BOOST_AUTO_TEST_CASE(of_many_bytes_fit_or_are_refused) {
    Fixture engine;
    TestModule* module =
        engine.add("Mod: Module", {AM_ParamInfo("Text", "Text", AM_Param_Text, 0, 8, 0).withFlags(AM_ParamFlag_Notify),
                                   AM_ParamInfo("Data", "Data", AM_Param_Data, 0, 8, 0), knob("Knob", 0, 1, 0)});
    engine.start();
    // A text must have its zero within the given length and fit into the 8 bytes together with it,
    // so 7 letters are the limit; the rest of the cell is cleared. Data may be shorter than its
    // cell and leaves the remaining bytes alone. Length 0 stands for as much as there is: up to
    // the zero for a text, the whole cell for data.
    const struct {
        const char* parameter;
        std::string data;
        int length;
        std::string result; // empty: refused
    } cases[] = {
        {"Text", std::string("abc\0xyz", 7), 7, std::string("abc\0\0\0\0\0", 8)},
        {"Text", std::string("hello\0", 6), 0, std::string("hello\0\0\0", 8)}, // no more than the text is read
        {"Text", std::string("\0", 1), 1, std::string(8, '\0')},
        {"Text", "12345678", 8, ""},
        {"Text", "123456789", 0, ""},
        {"Text", "abc", 3, ""},
        {"Data", "12345678", 8, "12345678"},
        {"Data", "12345678", 0, "12345678"},
        {"Data", "123", 3, "123#####"},
        {"Data", "123456789", 9, ""},
        {"Data", "123456789", -1, ""},
        {"Knob", "1234", 4, ""},
    };
    int changes = 0;
    module->onChange = [&] { ++changes; };
    for (const auto& test : cases) {
        const int index = engine.find(test.parameter);
        std::vector<char>& cell = module->cells[engine.info("Mod", test.parameter).indexInModule];
        std::fill(cell.begin(), cell.end(), '#');
        // A std::string keeps a zero behind its last character, which would hide a read beyond the
        // given bytes; the vector has none.
        const std::vector<char> exact(test.data.begin(), test.data.end()); // for the address sanitizer
        changes = 0;
        engine.paraMan->setParameterValueComplex(index, exact.data(), test.length);
        BOOST_TEST(std::string(cell.begin(), cell.end()) ==
                       (test.result.empty() ? std::string(cell.size(), '#') : test.result),
                   test.parameter << " " << test.data);
        // The bool counts as 0 or 1: an accepted text notifies once, while Data lacks
        // AM_ParamFlag_Notify.
        BOOST_TEST(changes == (!test.result.empty() && !std::strcmp(test.parameter, "Text")));
    }
    engine.paraMan->setParameterValueComplex(engine.find("Text"), nullptr, 1);
    engine.paraMan->setParameterValueComplex(9999, "x", 2);
}

BOOST_AUTO_TEST_CASE(of_bytes_are_saved_beside_one_that_has_none) {
    const std::vector<AM_ParamInfo> infos = {AM_ParamInfo("None", "None", AM_Param_Data, 0, 8, 0),
                                             AM_ParamInfo("Data", "Data", AM_Param_Data, 0, 8, 0)};
    Fixture engine, other;
    TestModule* module = engine.add("Mod: Module", infos);
    TestModule* copy = other.add("Mod: Module", infos);
    // None has no bytes to save. The state must still keep Data in its place: the copy ends with
    // eight zeros in the first cell and the real bytes in the second.
    module->cells = {std::vector<char>(), {1, 2, 3, 4, 5, 6, 7, 8}};
    engine.start();
    other.start();
    other.read(engine.paraMan->getStateText(nullptr));
    BOOST_TEST(copy->cells[0] == std::vector<char>(8), boost::test_tools::per_element());
    BOOST_TEST(copy->cells[1] == module->cells[1], boost::test_tools::per_element());
}

BOOST_AUTO_TEST_CASE(that_changed_are_reported) {
    struct Listener : AM_ParameterChangeListener {
        void reportParameterChange(int index, float value) override { heard.emplace_back(index, value); }
        std::vector<std::pair<int, float>> heard;
    } listener;
    Fixture engine;
    TestModule* module = engine.add("Mod: Module", {AM_ParamInfo("Meter", "Meter", AM_Param_Meter, 0, 1, 0),
                                                    knob("Knob", 0, 1, AM_ParamFlag_Ramped)});
    engine.start();
    const int meter = engine.find("Meter"), knob = engine.find("Knob");
    engine.glide(knob, 0.25f);
    // This refresh runs while nobody listens; the change to 0.25 must nevertheless reach the
    // listener that comes later, and just once.
    engine.paraMan->refreshMeters(0);
    engine.paraMan->setParameterChangeListener(&listener);
    engine.paraMan->refreshMeters(2048); // it knows the defaults only
    BOOST_TEST(std::count(listener.heard.begin(), listener.heard.end(), std::pair(knob, 0.25f)) == 1);
    using Heard = std::vector<std::pair<int, float>>;
    // Blocks 4 and 8 complete 2048 frames and report the meter as 0.4 and 0.8. The knob doesn't
    // wait for this: its change is heard in block 2, as the target and not as a value on the way.
    for (int block = 1; block <= 8; ++block) { // of 512 frames: meters every fourth
        listener.heard.clear();
        *reinterpret_cast<float*>(module->cells[0].data()) = block * 0.1f;
        if (block == 2)
            engine.glide(knob, 0.5f);
        engine.paraMan->refreshMeters(512);
        BOOST_TEST((listener.heard == (block == 2       ? Heard{{knob, 0.5f}}
                                       : block % 4 == 0 ? Heard{{meter, block * 0.1f}}
                                                        : Heard{})),
                   block);
        BOOST_TEST(engine.paraMan->getParamValue(meter, false) == block * 0.1f);
    }
    *reinterpret_cast<float*>(module->cells[0].data()) = NAN;
    engine.paraMan->setMeterInterval(0);
    listener.heard.clear();
    engine.paraMan->refreshMeters(512);
    // NaN differs even from itself, so a plain comparison with the last value would report it at
    // each refresh.
    BOOST_TEST(listener.heard.empty());
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(Editor)

BOOST_AUTO_TEST_CASE(hears_once_of_each_changed_text) {
    Fixture engine;
    engine.start();
    const int query = engine.find("updCplx", "PCore");
    // Reading this parameter takes the next index out of the queue; 0 means that nothing is
    // waiting.
    const auto fetch = [&] { return *static_cast<int32_t*>(engine.getParameterText(query)); };
    BOOST_TEST(fetch() == 0);
    for (int index : {7, 9, 7})
        engine.paraMan->scheduleComplexParamNotification(index);
    BOOST_TEST(fetch() == 7);
    BOOST_TEST(fetch() == 9);
    BOOST_TEST(fetch() == 0);
    // One more than there is room for: 33 takes the place of 1, the oldest, and is therefore
    // fetched before 2.
    for (int index = 1; index <= 33; ++index)
        engine.paraMan->scheduleComplexParamNotification(index);
    BOOST_TEST(fetch() == 33); // the queue holds 32
    BOOST_TEST(fetch() == 2);
}

BOOST_AUTO_TEST_CASE(locks_parameters) {
    Fixture engine;
    engine.start();
    const AM_ParamInfo& info = engine.info("PCore", "Swing");
    const std::string index = std::to_string(info.ParamID);
    // The steps build on one another, as the flag stays from line to line. Payloads that are no
    // number or no valid index change nothing, nor does a subject in another spelling.
    const struct {
        const char* subject;
        std::string payload;
        bool locked;
    } steps[] = {{"lock Parameter", "abc", false},  {"lock Parameter", "", false},  {"lock parameter", index, false},
                 {"lock Parameter", index, true},   {"lock Parameter", "-1", true}, {"unlock Parameter", "99999", true},
                 {"unlock Parameter", index, false}};
    for (const auto& [subject, payload, locked] : steps) {
        engine.paraMan->setParameterLock(subject, payload.c_str());
        BOOST_TEST(info.has(AM_ParamFlag_Locked) == locked, subject << " " << payload);
    }
}

BOOST_AUTO_TEST_CASE(sees_all_levels_in_16_bytes) {
    struct Engine : Fixture {
        float getInputMeterLevel(int channel) override { return levels[channel % 6]; }
        float getOutputMeterLevel(int channel) override { return levels[(channel + 1) % 6]; }
        const float levels[6] = {0.5f, 0.0005f, -1, 2, 1, 0.001f};
    } engine;
    engine.start();
    const auto* bytes = static_cast<unsigned char*>(engine.getParameterText(engine.find("Levels", "PCore")));
    // A byte holds the input level in its upper four bits and the output level in the lower four:
    // for channel 0 the input 0.5 gives 8 and the output 0.0005 gives 1, so 0x81. The negative
    // level gives 0, and both 1 and 2 give 15.
    const int expected[] = {0x81, 0x10, 0x0F, 0xFF, 0xF2, 0x28};
    for (int i = 0; i < 16; ++i)
        BOOST_TEST(int{bytes[i]} == expected[i % 6]);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(Sources)

BOOST_AUTO_TEST_CASE(are_in_use_while_somebody_holds_them) {
    Fixture engine;
    engine.start();
    const uint32_t* words = engine.context.modUsage;
    // A word has 23 flags and sources count from 1, so source 23 is the last bit of the first word
    // and source 24 is bit 0 of the second.
    const auto isUsed = [&](int source) { return (words[(source - 1) / 23] >> (source - 1) % 23 & 1) != 0; };
    for (int source : {1, 23, 24, 46}) {
        BOOST_TEST(!isUsed(source));
        engine.paraMan->releaseModSource(source, true);
        engine.paraMan->releaseModSource(source, true);
        engine.paraMan->releaseModSource(source, false);
        BOOST_TEST(isUsed(source));
        engine.paraMan->releaseModSource(source, false);
        engine.paraMan->releaseModSource(source, false);
        BOOST_TEST(!isUsed(source));
        // A source taken this way stays in use after a release, unlike one that was taken by
        // releaseModSource with true.
        engine.paraMan->acquireModSource(source);
        engine.paraMan->releaseModSource(source, false);
        BOOST_TEST(isUsed(source));
    }
    for (int source : {0, 47, 64, 65})
        engine.paraMan->acquireModSource(source);
    // 0x3F800000 is the bit pattern of 1.0f, and the 23 flags fill the mantissa below it, so the
    // word remains an ordinary float from 1 to below 2. Bits 0 and 22 come from the loop above;
    // sources 0, 47, 64 and 65 lie outside the 46 flags and change nothing.
    BOOST_TEST(words[0] == (0x3F800000u | 1 << 22 | 1));
    BOOST_TEST(words[1] == (0x3F800000u | 1 << 22 | 1));
}

/// Listens to a source and is one itself.
struct Source final : AM_AudioObject {
    Source(AM_EngineServices* owner, const char* name, int flags) : AM_AudioObject(owner, name) {
        configure(flags, 1, 1, 1, 1);
    }
    int getStateSize() override { return 0; }
    int getParameterBlockSize() override { return 0; }
    AM_ParamInfo* getParameterInfo(int) override { return &info; }
    void* getParameterPointer(int) override { return &source; }

    // The range is left at 0 to 0, as the engine sets the maximum of a selector from the sources
    // it has.
    AM_ParamInfo info =
        AM_ParamInfo("From", "From", AM_Param_Integer, 0, 0, 0).withFlags(AM_ParamFlag_ModSourceSelector);
    int32_t source = 0;
};

BOOST_AUTO_TEST_CASE(are_in_use_while_an_active_module_listens) {
    Fixture engine;
    auto* first = new Source(&engine, "S1: Source1", AM_Type_ModSource);
    auto* second = new Source(&engine, "S2: Source2", AM_Type_ModSource);
    auto* effect = new Source(&engine, "Fx: Effect", AM_Type_Bypassable);
    for (Source* module : {first, second, effect})
        engine.root.addChild(module);
    engine.start();
    const auto check = [&](bool firstUsed, bool secondUsed) {
        BOOST_TEST(first->isActive() == firstUsed);
        BOOST_TEST(second->isActive() == secondUsed);
    };
    check(false, false);
    engine.set("S1", "From", 6); // the second source, but who needs the first?
    check(false, false);
    // 5 is the first source. Use passes along the chain: the effect needs S1, and S1 in turn needs
    // S2.
    engine.set("Fx", "From", 5);
    check(true, true);
    engine.set("main", "#Fx", 0);
    check(false, false);
    engine.set("main", "#Fx", 1);
    check(true, true);
    engine.set("S1", "From", 0);
    check(true, false);
    engine.set("S2", "From", 6); // to itself
    check(true, false);

    engine.set("main", "#Fx", 0);
    engine.paraMan->updateModSourceUsage(true); // what listens in vain goes back to its default
    BOOST_TEST(engine.get("Fx", "From") == 0);
    BOOST_TEST(effect->source == 0);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(Table)

/// Where a selector may point, and what it points to at first, follows from the sources that the engine has.
BOOST_AUTO_TEST_CASE(selectors_find_their_sources) {
    const auto selector = [](const char* name, uint32_t flags) {
        return AM_ParamInfo(name, name, AM_Param_Integer, 0, 0, 0).withFlags(AM_ParamFlag_ModSourceSelector | flags);
    };
    Fixture engine;
    TestModule* module =
        engine.add("Mod: Module",
                   {selector("Any", 0), selector("Brth", 0x70000), selector("None", 0x10000),
                    selector("List", AM_ParamFlag_SecondaryList), knob("NoCel", 0, 1, AM_ParamFlag_Ramped)},
                   2);
    module->cells[4] = std::vector<char>(); // no cell
    engine.start();
    const struct {
        const char* parameter;
        float max, defaultValue;
    } cases[] = {{"Any", 6, 0}, {"Brth", 6, 3}, {"None", 6, 0}, {"List", 1, 0}};
    for (const auto& [parameter, max, defaultValue] : cases) {
        const AM_ParamInfo& info = engine.info("Mod", parameter);
        BOOST_TEST(info.minValue == 0);
        BOOST_TEST(info.maxValue == max, parameter);
        BOOST_TEST(info.defaultValue == defaultValue, parameter);
        const AM_ValueName* names = nullptr;
        BOOST_TEST(engine.paraMan->getParameterValueNames(info.ParamID, names) == max + 1);
        BOOST_TEST(names[1].text == std::string(max > 1 ? "ModWheel" : "KeyFollow"));
    }
    BOOST_TEST(engine.context.selectableSources[1] == 6);
    BOOST_TEST(engine.context.bipolarSources[0] == 1u << 2); // the pitch wheel
    // Without a cell there is nothing to glide in, so start takes the flag away and a change takes
    // effect at once.
    BOOST_TEST(!engine.info("Mod", "NoCel").has(AM_ParamFlag_Ramped));
    engine.glide(engine.find("NoCel"), 1);
    BOOST_TEST(engine.get("Mod", "NoCel") == 1);
}

BOOST_AUTO_TEST_CASE(hosts_see_parameters_in_the_order_of_their_keys) {
    const auto automatable = [](const char* name, uint32_t order) {
        return knob(name, 0, 1, AM_ParamFlag_Automatable).withSortOrder(order);
    };
    Fixture engine;
    // The module's key replaces the orders 0 and 500 but leaves 3500 alone; without a key, as in
    // C, the parameter's own order counts. So own becomes 1200 in A and 300 in B. Equal orders
    // keep the sequence in which modules and parameters were added.
    const std::vector<AM_ParamInfo> knobs = {automatable("late", 3500), automatable("own", 500), automatable("none", 0),
                                             knob("hid", 0, 1, 0)};
    engine.add("A: a", knobs)->setAutomationSortKey(1200);
    engine.add("B: b", knobs)->setAutomationSortKey(300);
    engine.add("C: c", knobs);
    engine.start();
    std::string order;
    for (int i = 0; i < engine.paraMan->getNumAutomatable(); ++i) {
        const AM_ParamInfo& info = *engine.getParameterInfo(i, true);
        BOOST_TEST(info.automationIndex == i);
        order += engine.getModule(info.moduleIndex)->shortId + std::string(":") + info.shortName + "=" +
                 std::to_string(info.sortOrder) + " ";
    }
    BOOST_TEST(order == "C:none=0 B:own=300 B:none=300 C:own=500 A:own=1200 A:none=1200 "
                        "A:late=3500 B:late=3500 C:late=3500 ");
    BOOST_TEST(engine.info("A", "hid").automationIndex == -1);
}

BOOST_AUTO_TEST_SUITE_END()

BOOST_AUTO_TEST_SUITE(Assignments)

/// Two axes with two targets each.
struct Pad : Fixture {
    Pad() : Fixture(2, 2, 0) {
        add("Mod: Module", {knob("Knob", 0, 10, AM_ParamFlag_Ramped, 5), knob("Other", 0, 1, 0),
                            AM_ParamInfo("Whole", "Whole", AM_Param_Integer, 0, 9, 0)});
        start();
        step();
    }
    void move(const char* axis, float value) {
        glide(find(axis, "PCore"), value);
        step(50);
    }
    float knobCell() { return cell(find("Knob")); }
};

BOOST_FIXTURE_TEST_CASE(have_names, Pad) {
    // An axis has its own value and three parameters for each of its two targets, which makes 7;
    // two words of source usage follow the axes.
    BOOST_TEST(paraMan->getFirstCoreIndex() == 2 * 7 + 2);
    const char* const names[][2] = {{"X_1", "X1"},           {"Y_1", "Y1"},         {"MT11", "XY1 TargetX1"},
                                    {"ML11", "XY1 Right1"},  {"MR11", "XY1 Left1"}, {"MT12", "XY1 TargetX2"},
                                    {"ML12", "XY1 Right2"},  {"MR12", "XY1 Left2"}, {"MT21", "XY1 TargetY1"},
                                    {"ML21", "XY1 Up1"},     {"MR21", "XY1 Down1"}, {"MT22", "XY1 TargetY2"},
                                    {"ML22", "XY1 Up2"},     {"MR22", "XY1 Down2"}, {"ModU1", "Mod usage1"},
                                    {"ModU2", "Mod usage2"}, {"SBase", "SwingBase"}};
    for (int i = 0; i < 17; ++i) {
        const AM_ParamInfo& info = *paraMan->getInfo(paraMan->getFirstParameterIndex() + i);
        BOOST_TEST(info.shortName == std::string(names[i][0]));
        BOOST_TEST(info.name == std::string(names[i][1]));
    }
}

BOOST_FIXTURE_TEST_CASE(of_pads_move_their_targets, Pad) {
    const int knob = find("Knob");
    set("PCore", "MT11", static_cast<float>(knob));
    BOOST_TEST(get("PCore", "MT11") == knob);
    // The range of a depth follows from the target: the knob spans 10, so the depth runs from -10
    // to 10.
    BOOST_TEST(info("PCore", "ML11").maxValue == 10);
    BOOST_TEST(info("PCore", "ML11").minValue == -10);
    set("PCore", "ML11", 4);
    set("PCore", "MR11", -2);
    // At 100 the full ML11 is added to the knob's 5, which gives 9. At -50 half of MR11 counts: 5
    // - 1 = 4. The knob's own value stays 5 throughout.
    move("X_1", 100);
    BOOST_TEST(knobCell() == 9);
    move("X_1", -50);
    BOOST_TEST(knobCell() == 4);
    BOOST_TEST(get("Mod", "Knob") == 5);

    set("PCore", "MT22", static_cast<float>(knob)); // both axes on one target
    set("PCore", "ML22", 3);
    // The offsets of both axes add up: 5 - 1 + 3 = 7. With X at 100 the sum would be 12 and the
    // cell stops at 10, but the offsets are kept whole: with the knob at 0 the result is 4 + 3 =
    // 7.
    move("Y_1", 100);
    BOOST_TEST(knobCell() == 7);
    move("X_1", 100);
    BOOST_TEST(knobCell() == 10); // and no further
    glide(knob, 0);
    step(50);
    BOOST_TEST(knobCell() == 7);

    paraMan->resetXYAssignments();
    step();
    BOOST_TEST(knobCell() == 0);
}

BOOST_FIXTURE_TEST_CASE(of_pads_refuse_what_cannot_glide, Pad) {
    // A valid target is set before each of these, so a refusal has to clear it and can't pass by
    // leaving an old -1. Other is accepted although it lacks AM_ParamFlag_Ramped.
    for (float target : {static_cast<float>(find("Whole")), 3.0f, -1.0f}) {
        set("PCore", "MT11", static_cast<float>(find("Other")));
        BOOST_TEST(paraMan->getXYAssignment(0, 0).target == find("Other"));
        set("PCore", "MT11", target);
        BOOST_TEST(get("PCore", "MT11") == -1);
        BOOST_TEST(paraMan->getXYAssignment(0, 0).target == -1);
    }
}

BOOST_AUTO_TEST_CASE(of_the_matrix_fill_their_routes) {
    Fixture engine(0, 0, 2);
    engine.add("Mod: Module", {knob("Knob", 0, 1, 0), AM_ParamInfo("Whole", "Whole", AM_Param_Integer, 0, 9, 0)})
        ->setGroupIndex(0);
    engine.add("Out: Outside", {knob("Knob", 0, 1, 0)});
    engine.start();
    BOOST_TEST(engine.info("PCore", "MMVS2").name == std::string("Matrix2 ViaSrc"));
    const AM_ModRoute& route = engine.context.routes[1];
    BOOST_TEST(route.target == -1);
    const auto number = [&](const char* module, const char* parameter) {
        return static_cast<float>(engine.info(module, parameter).ParamID);
    };
    for (const auto& [parameter, value] :
         {std::pair("MMT2", number("Mod", "Knob")), std::pair("MMS2", 1.0f), std::pair("MMD2", -30.0f),
          std::pair("MMVS2", 4.0f), std::pair("MMVD2", 60.0f)})
        engine.set("PCore", parameter, value);
    BOOST_TEST(route.target == number("Mod", "Knob"));
    BOOST_TEST(route.source == 1);
    BOOST_TEST(route.depth == -30);
    BOOST_TEST(route.viaSource == 4);
    BOOST_TEST(route.viaDepth == 60);
    // Refused are an integer, a parameter of a module without the group index, and a depth of the
    // matrix itself. The valid target set before each one proves that the refusal resets the
    // route.
    for (float target : {number("Mod", "Whole"), number("Out", "Knob"), number("PCore", "MMD1")}) {
        engine.set("PCore", "MMT2", number("Mod", "Knob"));
        engine.set("PCore", "MMT2", target);
        BOOST_TEST(route.target == -1);
        BOOST_TEST(engine.get("PCore", "MMT2") == -1);
    }
}

BOOST_AUTO_TEST_SUITE_END()
