/*
 * Checks how audio preferences and default presets travel between files, product instances and the
 * editor. Each test makes its own ProductFolders, and products built on the same folders share a
 * name and therefore their files. Preferences are changed through text messages or setPreference
 * and read back as numbers or as text. The last tests cover presets, which are loaded at the start
 * or handed over as state text and may get feature tags.
 */
#include "engine/Product.h"
#include "parameters/ParaMan.h"

#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(AudioPreferences)

BOOST_AUTO_TEST_CASE(a_change_reaches_its_instance_and_every_new_one) {
    const ProductFolders folders;
    const auto writeFile = [&](const std::string& smoothing) {
        folders.write(folders.data + "Support/com.orvi." + folders.name + ".Preferences.txt",
                      "V_PROPERTY name='Preference' id='0' value='AudioPrefs:SmoothMidiCtrls:" + smoothing + "'\n");
    };
    // Written before the first product exists, because a product reads its preferences while it is
    // being built.
    writeFile("SMOOTH");
    Product first(folders);
    BOOST_TEST(first.getAudioPreference(k_Pref_ControllerSmoothing) == 2);
    BOOST_TEST(first.getProcessContext()->controllerSmoothing == 2);
    BOOST_TEST(first.getAudioPreference(k_Pref_BaseLatencyBuffer) == 1);
    BOOST_TEST(first.getPluginDescription()->latencySamples == 16);

    first.send("\\@AudioMan\\#COM_SET_AUDIO_PREF\\+SmoothMidiCtrls:OFF");
    first.send("\\@AudioMan\\#COM_SET_AUDIO_PREF\\+BaseLatencyBuffer16:NO");
    BOOST_TEST(first.getAudioPreference(k_Pref_ControllerSmoothing) == 0);
    BOOST_TEST(first.getPluginDescription()->latencySamples == 0);
    // Built on the same folders after the change, so it has to start with what the first instance
    // was told.
    Product second(folders);
    BOOST_TEST(second.getAudioPreference(k_Pref_ControllerSmoothing) == 0);
    BOOST_TEST(second.getPluginDescription()->latencySamples == 0);

    writeFile("LIGHT"); // by an editor of another host
    Product third(folders);
    BOOST_TEST(third.getAudioPreference(k_Pref_ControllerSmoothing) == 1);
    // The file changed on disk, but an instance that is already running keeps its own value.
    BOOST_TEST(first.getAudioPreference(k_Pref_ControllerSmoothing) == 0);
}

BOOST_AUTO_TEST_CASE(the_editor_asks_and_sets) {
    const ProductFolders folders;
    Product engine(folders);
    // The answer does not come back from send. It waits in the engine until fetch collects it, and
    // only the body of the message is compared.
    const auto ask = [&](const char* key) {
        engine.send(std::string("\\@AudioMan\\#COM_REQUEST_AUDIO_PREF\\+") + key);
        return AM_InterComObject::parseMessage(engine.fetch()).body;
    };
    // Each step sets first and asks afterwards, and an empty message sets nothing, so those rows
    // show the defaults. "always" is not an accepted value and leaves "if empty" standing. A key
    // without a value reads NO, and an unknown key gets an empty answer.
    const struct {
        const char *message, *key, *answer;
    } steps[] = {
        {"", "Auto Tag Features", "Auto Tag Features:never"},
        {"Auto Tag Features:if empty", "Auto Tag Features", "Auto Tag Features:if empty"},
        {"Auto Tag Features:always", "Auto Tag Features", "Auto Tag Features:if empty"},
        {"NKS Auto Map", "NKS Auto Map", "NKS Auto Map:NO"},
        {"", "NKS Colour Fit", "NKS Colour Fit:NO"},
        {"", "SmoothMidiCtrls", "SmoothMidiCtrls:LIGHT"},
        {"unknown:YES", "unknown", ""},
    };
    for (const auto& step : steps) {
        engine.send(std::string("\\@AudioMan\\#COM_SET_AUDIO_PREF\\+") + step.message);
        BOOST_TEST(ask(step.key) == step.answer);
    }
}

BOOST_AUTO_TEST_CASE(a_block_of_odd_length_brings_back_the_latency_buffer_and_the_editor_hears_of_it) {
    const ProductFolders folders;
    Product engine(folders);
    // Switched off first, so that the 1 found below can only come from the odd block.
    engine.setPreference("BaseLatencyBuffer16", "NO");
    std::vector<float> left(100), right(100);
    engine.getProcessContext()->outputs[0] = left.data();
    engine.getProcessContext()->outputs[1] = right.data();
    // 100 is not a multiple of 16, the length of the latency buffer.
    engine.getProcessContext()->numFrames = 100;
    engine.process();
    BOOST_TEST(engine.getAudioPreference(k_Pref_BaseLatencyBuffer) == 1);
    // process changes the number at once. The stored text and the message to the editor are
    // checked only after this tick.
    engine.tick();
    BOOST_TEST(engine.findAudioPreference("BaseLatencyBuffer16")->getName() == std::string("YES"));
    BOOST_TEST(engine.fetch() == "\\@ViewMan\\#COM_LATENCY_EMERGENCY\\+reset");
}

BOOST_AUTO_TEST_CASE(every_instance_begins_with_the_default_preset) {
    const ProductFolders folders;
    // The file has to be there before the products are built. The second instance is checked as
    // well, because it must not depend on being the first of its name.
    folders.writePreset("default.v2o", "0.25");
    Product first(folders), second(folders);
    BOOST_TEST(first.get("Unit") == 0.25f);
    BOOST_TEST(second.get("Unit") == 0.25f);
}

BOOST_AUTO_TEST_CASE(presets_are_tagged_when_the_player_wants_it) {
    const ProductFolders folders;
    Product engine(folders);
    engine.features = std::string(600, 'x'); // more than the usual capacity
    const std::string own = "Bright";
    const struct {
        const char* when;
        std::string ofTagged, ofUntagged;
    } cases[] = {{"never", own, ""}, {"on load", engine.features, engine.features}, {"if empty", own, engine.features}};
    for (const auto& c : cases) {
        engine.setPreference("Auto Tag Features", c.when);
        for (const bool isTagged : {true, false}) {
            const std::string preset = (isTagged ? "/*@meta Features: '" + own + "' */\n" : "") + "#cm=Mod\nUnit=1\n";
            // The same engine loads every preset, and tagged ones come first. With "never" the
            // untagged one must read empty, so a load also clears the tags of the preset before
            // it.
            engine.setStateInfo(preset.data(), static_cast<int>(preset.size()), false);
            BOOST_TEST(engine.getParaMan()->getCoreText(k_MetaFeatures) == (isTagged ? c.ofTagged : c.ofUntagged));
        }
    }
}

BOOST_AUTO_TEST_SUITE_END()
