/*
 * Checks how scripts and plain name lookups reach engine parameters through ParamKeyWords. An
 * engine with three identical modules is built and started, then short scripts run against it.
 * What they read goes into a script variable x and is looked up in the captured log; what they
 * write is checked through the engine's own values. Presets with embedded scripts go the same way,
 * and the last case calls getValue() and setValue() directly, without a script machine.
 */
#include "parameters/ParamKeyWords.h"

#include "parameters/PresetEngine.h"
#include "script/ScriptMachine.h"
#include "support/CapturedLog.h"

#include <boost/test/unit_test.hpp>

namespace {

/// Three equal oscillators.
class ScriptedEngine : public PresetEngine {
public:
    ScriptedEngine() {
        // The order counts, because the tests also address these 13 by position: Parameter[7] is
        // Step2 with its default of 2. Step3 at 8 is directly followed by E1T1 at 9, so a series
        // that overran its end would show there.
        const std::vector<AM_ParamInfo> parameters = {
            AM_ParamInfo("Wave", "Wave", AM_Param_Integer, 0, 7, 2),
            AM_ParamInfo("Lvl", "Level", AM_Param_Continuous, -10, 10, 0.5f),
            AM_ParamInfo("VMode", "Voice Mode", AM_Param_Integer, 0, 5, 1),
            AM_ParamInfo("Hid", "Secret", AM_Param_Continuous, 0, 1, 0.25f).withFlags(AM_ParamFlag_Hidden),
            AM_ParamInfo("Tmp", "Unsaved", AM_Param_Continuous, 0, 1, 0.25f).withFlags(AM_ParamFlag_NotSaved),
            AM_ParamInfo("VU", "Peak", AM_Param_Meter, 0, 1, 0),
            AM_ParamInfo("S1", "Step1", AM_Param_Continuous, 0, 100, 1),
            AM_ParamInfo("S2", "Step2", AM_Param_Continuous, 0, 100, 2),
            AM_ParamInfo("S3", "Step3", AM_Param_Continuous, 0, 100, 3),
            AM_ParamInfo("E1T1", "Env1 Time1", AM_Param_Continuous, 0, 100, 11),
            AM_ParamInfo("E1T2", "Env1 Time2", AM_Param_Continuous, 0, 100, 12),
            AM_ParamInfo("E2T1", "Env2 Time1", AM_Param_Continuous, 0, 100, 21),
            AM_ParamInfo("E2T2", "Env2 Time2", AM_Param_Continuous, 0, 100, 22),
        };
        // The part before the colon is the id for engine.info() and #cm lines, the part behind it
        // the name that scripts use.
        for (const char* name : {"OSC1: Osc1", "OSC2: Osc2", "OSC3: Osc3"})
            add(name, parameters);
        // Comes after the last add(), since start() sizes its tables by the number of objects
        // present.
        start();
    }
};

// Runs one script with fresh key words on an engine that keeps its values between calls. The log
// is opened before the machine runs, so printed results and error codes both end up in the
// returned text.
std::string run(ScriptedEngine& engine, const std::string& source) {
    CapturedLog log;
    ParamKeyWords keyWords(*engine.paraMan, engine);
    AM_ScriptMachine(keyWords).run(source, 1);
    return log.take();
}

} // namespace

BOOST_AUTO_TEST_SUITE(ScriptAccess)

BOOST_AUTO_TEST_CASE(reading) {
    ScriptedEngine engine;
    // Ids run on from module to module, 13 apiece. Step3 of the second oscillator is therefore
    // firstOsc + 13 + 8, and position 7 of the third is firstOsc + 2 * 13 + 7.
    const int firstOsc = engine.info("OSC1", "Wave").ParamID;
    const int numModules = engine.getNumModules();
    const int osc1 = engine.paraMan->findModuleIndex("Osc1");
    // Whole hundredths keep the table exact: 50 becomes "0.50". A blank in a parameter's name
    // turns into a dot, and a number at the end of a word may be given as an index, so "Env2
    // Time1" answers to Env[2].Time[1].
    const struct {
        std::string name;
        int hundredths;
    } cases[] = {
        {"Osc2.Level", 50},
        {"Osc2.Wave / 4", 0}, // an int
        {"Osc1.Voice.Mode", 100},
        {"Osc1.Voice.Mode.max", 500},
        {"Osc1.Level.min", -1000},
        {"Osc1.Level.type", 100},
        {"Osc1.Level.id", (firstOsc + 1) * 100},
        {"Osc1.Level.moduleID", osc1 * 100},
        {"Osc1.Level.modSource", 0},
        {"Osc[2].Step[3]", 300},
        {"Osc[2].Step[3].id", (firstOsc + 13 + 8) * 100},
        {"Osc1.Env[2].Time[1]", 2100},
        {"Osc1.Env[2].Time2", 2200},
        {"Osc1.Env1.Time[2]", 1200},
        {"Osc1.Parameter[7]", 200},
        {"Osc[3].Parameter[7].id", (firstOsc + 2 * 13 + 7) * 100},
        {"Global.Parameter[" + std::to_string(firstOsc + 8) + "]", 300},
        {"Global.Parameter[" + std::to_string(firstOsc + 8) + "].max", 10000},
        {"Global.numModules", numModules * 100},
        {"Global.numParameters", engine.paraMan->getNumParams() * 100},
        {"Osc1.id", osc1 * 100},
        {"Osc1.active", 100},
        {"Osc1.numParameters", 1300},
        {"Module[" + std::to_string(osc1) + "].numParameters", 1300},
        // Indexes that lead nowhere
        {"Osc[4].Level", 0},
        {"Osc[1].Step[0]", 0},
        {"Osc[1].Step[4]", 0},
        {"Osc[-70000].Step[-5]", 0},
        {"Osc1.Parameter[13]", 0},
        {"Osc1.Parameter[-1]", 0},
        {"Global.Parameter[-1]", 0},
        {"Global.Parameter[99999]", 0},
        {"Module[" + std::to_string(numModules) + "].id", 0},
    };
    for (const auto& row : cases) {
        // The line ends on both sides force a match of the whole printed line, not of a piece of a
        // longer one.
        const std::string expected = AM_STD::formatText("\nx = %.2f\n", row.hundredths / 100.0);
        BOOST_TEST(run(engine, "float x = " + row.name + ";").find(expected) != std::string::npos,
                   row.name << expected);
    }
    // Unknown names are an error, whereas the indexes above that lead nowhere just read as 0. A
    // property of a property and a call on a module fail in the same way.
    for (const char* name :
         {"Osc9.Level", "Osc1.Nothing", "Osc1.Level.nothing", "Module[1].Level", "Global.nothing",
          "Osc1.Parameter[1].max.min", "Osc1.Level.max.min.max", "a.b.c.d.e.f.g.h.i.j", "Osc1.start()"})
        BOOST_TEST(run(engine, std::string("float x = ") + name + ";").find("Code -68") != std::string::npos, name);
    BOOST_TEST(run(engine, "a.b.c.d.e.f.g.h.i;").find("Eeeek, more than 7 dots") != std::string::npos);
}

BOOST_AUTO_TEST_CASE(writing) {
    ScriptedEngine engine;
    // Wave goes from 2 to 5.9 and is cut to 5; Step1 stops at its maximum of 100. The loop
    // overwrites the 77 with 2, and its indexes outside 1 to 3 must not touch neighbours such as
    // E1T1. Limits, hidden, unsaved and meter parameters are not writable.
    run(engine, "Osc1.Level = 3.5; Osc2.Wave += 3.9; Osc[3].Step[2] = 77; Osc1.Level.max = 20;"
                "Osc1.Secret = 1; Osc1.Unsaved = 1; Osc1.Peak = 1; Osc1.Step1 = 1000;"
                "for (int i = -100; i < 300; i++) { Osc[3].Step[i] = i; Osc1.Parameter[i] = Osc1.Parameter[i]; }");
    BOOST_TEST(engine.get("OSC1", "Lvl") == 3.5f);
    BOOST_TEST(engine.get("OSC2", "Wave") == 5.0f);
    BOOST_TEST(engine.get("OSC3", "S2") == 2.0f);
    BOOST_TEST(engine.get("OSC3", "E1T1") == 11.0f); // behind the series
    BOOST_TEST(engine.get("OSC1", "Hid") == 0.25f);
    BOOST_TEST(engine.get("OSC1", "Tmp") == 0.25f);
    BOOST_TEST(engine.get("OSC1", "S1") == 100.0f);
    BOOST_TEST(engine.info("OSC1", "Lvl").maxValue == 10.0f);
    run(engine, "for (int i = 0; i < 30000; i++) Osc1.Level = 0.0001 * i;"); // much, but not too much
    // The last round has i = 29999, hence 2.9999; the tolerance covers the rounding of the float.
    BOOST_TEST(engine.get("OSC1", "Lvl") == 2.9999f, boost::test_tools::tolerance(1e-4f));
    // A preset gives its defaults to what neither it nor its scripts set.
    engine.read("#cm=OSC1\nWave=3\n<? Osc1.Level = Osc1.Wave * 2; ?>\n#cm=OSC2\n");
    BOOST_TEST(engine.get("OSC1", "Lvl") == 6.0f);
    BOOST_TEST(engine.get("OSC1", "S1") == 1.0f);
    // Lines of a module's preset set hidden parameters, its scripts don't.
    std::string preset = "#cm=OSC\nHid=0.5\n<? Osc1.Secret = 1; Osc1.Level = 7; ?>\n";
    // The message carries the index of the receiving module, so "#cm=OSC" needs no number.
    engine.host.broadcast(nullptr, 0, AM_Message_ReadModulePreset, engine.paraMan->findModuleIndex("Osc1"),
                          preset.data());
    BOOST_TEST(engine.get("OSC1", "Hid") == 0.5f);
    BOOST_TEST(engine.get("OSC1", "Lvl") == 7.0f);
}

BOOST_AUTO_TEST_CASE(accessByName) {
    ScriptedEngine engine;
    ParamKeyWords keyWords(*engine.paraMan, engine);
    // The result -1000 stands for a refused name, which keeps it apart from a value of 0.
    const auto get = [&](const char* name) {
        float value = -1;
        return keyWords.getValue(name, value) ? value : -1000;
    };
    BOOST_TEST(get("Osc1.Step2") == 2);
    BOOST_TEST(get("Osc1.Step2.max") == 100);
    BOOST_TEST(get("Osc1.NumParameters") == 13);
    BOOST_TEST(get("Osc1.Parameter") == -1000);
    BOOST_TEST(get("Osc1.Parameter0") == -1000);
    BOOST_TEST(get("Modulator.none") == 0);
    BOOST_TEST(get("Modulator.nothing") == -1000);
    // A name that belongs to no module is still accepted here, reading as 1 and taking writes,
    // while an unknown parameter of a known module is refused.
    BOOST_TEST(get("Other.thing") == 1);
    BOOST_TEST(keyWords.setValue("Osc1.Wave", 3.9f));
    BOOST_TEST(engine.get("OSC1", "Wave") == 3);
    BOOST_TEST(!keyWords.setValue("Osc1.Peak", 1));
    BOOST_TEST(!keyWords.setValue("Osc1.Nothing", 1));
    BOOST_TEST(keyWords.setValue("Other.thing", 1));
}

BOOST_AUTO_TEST_SUITE_END()
