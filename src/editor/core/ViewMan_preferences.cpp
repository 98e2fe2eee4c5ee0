/*
 * Keeps the stored preferences, the editor and the audio engine in step. collectPreferences()
 * gives the list of entries; readDefaultSkin() goes through it to store missing defaults and
 * register this view as a listener, and notifyPreferenceChanged() then applies a change to the
 * skin, the images or the text, or passes it to the engine. In the other direction receiveCom()
 * stores what the engine reports. The rest loads the MIDI assignment table, tells of unconverted
 * presets and shows the preferences page.
 */
#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/AppearanceMenu.h"
#include "editor/core/MessageBox.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewInstance.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "engine/AudioMan.h"
#include "engine/PreferencesAudio.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "storage/PreferencesView.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int k_ViewType = 1;
constexpr int k_AudioType = AM_IPreferencesStorage::audioKind;
constexpr int k_MaxSkins = 10;

constexpr char k_DefaultSkin[] = "DefaultSkin";
constexpr char k_Gamma[] = "Graphics Gamma";
constexpr char k_Antialiasing[] = "Text Antialiasing";
constexpr char k_Unconverted[] = "Unconverted Presets";

const std::vector<AM_PreferenceDescription>& getOwnPreferences() {
    static const std::vector<std::string> noYes = {"NO", "YES"};
    static const std::vector<std::string> gammas(std::begin(k_GammaNames), std::end(k_GammaNames));
    static const std::vector<std::string> sizes = [] {
        std::vector<std::string> names;
        for (const GuiScale& scale : k_GuiScales)
            names.emplace_back(scale.name);
        return names;
    }();
    static const std::vector<AM_PreferenceDescription> preferences = {
        {"AudioPrefs", "BaseLatencyBuffer16", "YES", 0, k_AudioType, noYes},
        {"AudioPrefs", "SmoothMidiCtrls", "LIGHT", 0, k_AudioType, {"OFF", "LIGHT", "SMOOTH"}},
        {"AllViews", k_Gamma, "neutral", 0, k_ViewType, gammas},
        {"All", "MouseWheel Raster", "YES", 0, k_ViewType, noYes},
        {"AllViews", "DefaultUISize", "100%", 0, k_ViewType, sizes},
        {"AllViews", "KeyControl", "NO", 0, k_ViewType, noYes},
        {"AllViews", k_Antialiasing, "YES", 0, k_ViewType, noYes},
        {"AudioPrefs", "NKS Auto Map", "NO", 0, k_AudioType, noYes},
        {"AudioPrefs", "NKS Colour Fit", "NO", 0, k_AudioType, noYes},
        {"AudioPrefs", "Auto Tag Features", "never", 0, k_AudioType, {"never", "on load", "if empty"}},
    };
    return preferences;
}

bool isAudioPreference(const char* key) {
    return std::any_of(getOwnPreferences().begin(), getOwnPreferences().end(),
                       [&](const auto& entry) { return entry.type == k_AudioType && entry.key == key; });
}

} // namespace

AM_PreferencesView* AM_ViewMan::getPreferencesView() {
    return getInstanceRecord().preferences;
}

void AM_ViewMan::loadDefaults() {
    AM_Preferences::loadPreferences(pluginDescription, preferences);
}

/// Shows the table that this process plays with, also when it couldn't be written.
bool AM_ViewMan::loadMidiAssignMap() {
    AM_PreferencesView* const view = getPreferencesView();
    if (!view || !filesystem || !getParameterProvider())
        return false;
    AM_AudioMan* const engine = viewInterface.getAudioMan();
    // With an engine, its own table is brought up to date and copied to the page, and the answer
    // is true whatever the update did. Without one, the file is read straight into the page's
    // table and the answer tells whether that worked.
    if (AM_PreferencesAudio* const played = engine ? engine->getPreferences() : nullptr) {
        played->updateMidiAssignMap(*filesystem, *engine);
        view->getMidiAssignMap().copyFrom(played->getMidiAssignMap());
        return true;
    }
    return view->loadMidiAssignMap(
        *filesystem, MidiAssignMap::getFilePath(pluginDescription.makerName, pluginDescription.pluginName),
        *getParameterProvider());
}

// --- The editor's own preferences

void AM_ViewMan::collectPreferences(std::vector<AM_PreferenceDescription>& list) {
    const std::vector<AM_SkinScript>& scripts = skins.getAll();
    if (scripts.size() >= 2) {
        AM_PreferenceDescription choice{"AllViews", k_DefaultSkin, scripts[0].name, 0, k_ViewType, {}};
        // However many themes there are, the product's own skins behind them stay within reach.
        const auto isOwn = [](const AM_SkinScript& script) { return script.themeIndex == 0; };
        // With 4 own skins and 12 of themes there is room for 6: the first 6 of the themes and all
        // 4 own ones are listed, in the order of the scripts. With 10 own skins or more the room
        // is 0 or negative, and no theme gets in.
        auto roomForThemes = k_MaxSkins - std::count_if(scripts.begin(), scripts.end(), isOwn);
        for (const AM_SkinScript& script : scripts)
            if (std::ssize(choice.choices) < k_MaxSkins && (isOwn(script) || roomForThemes-- > 0))
                choice.choices.push_back(script.name);
        list.push_back(std::move(choice));
    }
    list.insert(list.end(), getOwnPreferences().begin(), getOwnPreferences().end());
}

bool AM_ViewMan::listensToPreference(const char* key) {
    // Registering and unregistering both go by this test, so they cover the same keys. Other
    // entries have no listener here; KeyControl, for one, is read by isKeyControlEnabled() when it
    // is needed.
    return !std::strcmp(key, k_DefaultSkin) || !std::strcmp(key, k_Gamma) || !std::strcmp(key, k_Antialiasing) ||
           isAudioPreference(key);
}

/// What the user sees when nothing was chosen yet.
std::string AM_ViewMan::getInitialSkinName() {
    std::string path, name;
    // A result other than 0 means that the path belongs to a known skin, whose name is returned,
    // or nothing if no script has that path. Otherwise the path itself serves as the name, unless
    // it contains "default.txt"; then the name comes from the default setup, or failing that from
    // the plugin's name with ".txt" added.
    if (getDefaultSkinName(path) != 0) {
        const AM_SkinScript* const script = skins.findByPath(path);
        return script ? script->name : "";
    }
    if (path.find("default.txt") == std::string::npos)
        return path;
    return readDefaultSetupName(name) ? name : std::string(pluginDescription.pluginName) + ".txt";
}

void AM_ViewMan::readDefaultSkin() {
    std::vector<AM_PreferenceDescription> entries;
    collectPreferences(entries);
    for (const AM_PreferenceDescription& entry : entries) {
        const char* const group = entry.group.c_str();
        const char* const key = entry.key.c_str();
        // Only missing entries are written, so a stored choice stays. The listener is registered
        // after that, so that filling in a default doesn't come back to this view as a change.
        if (!preferences.getPreference(group, key, entry.id)) {
            if (entry.key == k_DefaultSkin)
                preferences.setPreference(group, key, getInitialSkinName().c_str(), entry.id, k_ViewType, false);
            else if (entry.type == k_AudioType)
                preferences.setQuietly(group, key, entry.defaultValue.c_str(), entry.id, entry.type, false);
            else
                preferences.setPreference(group, key, entry.defaultValue.c_str(), entry.id, entry.type, false);
        }
        setPreferenceGUIInfo(group, key, entry.id, entry);
        if (listensToPreference(key))
            registerPreferenceListener(group, key, entry.id, this);
        if (entry.type == k_AudioType)
            viewInterface.sendMessage("AudioMan", "COM_REQUEST_AUDIO_PREF", key);
    }
    // Without graphics there is nothing to reload, so the value is taken over as it is. If there
    // are some, gammaInUse keeps the value they were read with, so that applyGraphicsGamma() can
    // still see a difference.
    if (!graphics) // the first ones will be read with it
        gammaInUse = getGraphicsGamma();
}

void AM_ViewMan::keepUnconverted() {
    // A count of 0 writes nothing and leaves the stored one. tellOfUnconverted() sets it back to
    // "0" after its message, so that one count is reported once.
    if (const int number = viewInterface.getNumUnconverted())
        preferences.setQuietly("AllViews", k_Unconverted, std::to_string(number).c_str(), 0, k_ViewType, true);
}

void AM_ViewMan::tellOfUnconverted() {
    const char* const stored = preferences.getPreference("AllViews", k_Unconverted, 0);
    if (!stored || !std::strcmp(stored, "0"))
        return;
    showMessageBox("Preset Conversion",
                   AM_STD::formatText("The editor was closed before all presets were converted: %s are left.", stored));
    preferences.setQuietly("AllViews", k_Unconverted, "0", 0, k_ViewType, true);
}

void AM_ViewMan::unregisterViewsPreferenceListeners() {
    AM_STD::debugLog("AM_ViewMan::unregisterViewsPreferenceListeners");
    std::vector<AM_PreferenceDescription> entries;
    collectPreferences(entries);
    // The skin entry is in the list only while there are two scripts or more. This has to run
    // while the skins are still known, or that listener would stay registered.
    for (const AM_PreferenceDescription& entry : entries)
        if (listensToPreference(entry.key.c_str())) {
            AM_STD::debugLog("unregister %s from prefs", getName());
            unregisterPreferenceListener(entry.group.c_str(), entry.key.c_str(), entry.id, this);
        }
}

/// Also what controls keep in images of their own.
static void redrawAll(AM_ViewControl& control) {
    control.redraw();
    for (AM_ViewControl* child = control.getFirstChildControl(); child; child = child->getNextControl())
        redrawAll(*child);
}

void AM_ViewMan::notifyPreferenceChanged(const char* key, const char* value) {
    if (!std::strcmp(key, k_DefaultSkin)) {
        // With fewer than two scripts there is no choice and the script is null. Nothing is loaded
        // if the result is the current skin already.
        const AM_SkinScript* const script = getScripts().size() < 2 ? nullptr : skins.findByName(value);
        // Reading a skin anew throws away what an author hasn't saved, and every undo step.
        if (script != findCurrentScript() && !editorEnabled)
            chooseSkin(script);
    } else if (!std::strcmp(key, k_Gamma)) {
        applyGraphicsGamma();
    } else if (!std::strcmp(key, k_Antialiasing)) {
        AM_Context::setTextOversampling(!std::strcmp(value, "YES"));
        if (rootControl)
            redrawAll(*rootControl);
    } else if (isAudioPreference(key)) {
        // The engine gets key and value in one text, such as "SmoothMidiCtrls:OFF".
        viewInterface.sendMessage("AudioMan", "COM_SET_AUDIO_PREF", AM_STD::formatText("%s:%s", key, value).c_str());
    }
}

void AM_ViewMan::applyGraphicsGamma() {
    const int gamma = getGraphicsGamma();
    // Reloading the images is spared when the value is the same. A new value is noted even without
    // graphics, since those loaded later are read with it.
    if (gamma == gammaInUse)
        return;
    gammaInUse = gamma;
    if (!graphics)
        return;
    AM_STD::debugLog("RELOAD INITIATED");
    graphics->reload();
    if (!AM_Preferences::isLoading())
        invalidate();
}

// --- The engine's side

void AM_ViewMan::receiveCom(const char* subject, const char* body) {
    if (!std::strcmp(subject, "COM_AUDIO_PREF_STATE_REPORT")) {
        std::string key, value;
        if (AM_PreferencesAudio::decodeAudioPreferenceStateIntercomMessage(body, key, value))
            preferences.setQuietly("AudioPrefs", key.c_str(), value.c_str(), 0, k_AudioType, true);
        else
            AM_STD::debugLog("AM_ViewMan::receiveCom failed to parse %s %s", subject, body);
    } else if (!std::strcmp(subject, "COM_LATENCY_EMERGENCY")) {
        queueMessageBox(std::make_unique<AM_View_BaseLatencyEmergencyMessageBox>(*this));
        preferences.setQuietly("AudioPrefs", "BaseLatencyBuffer16", "YES", 0, k_AudioType, true);
    }
}

// --- The page that shows them

void AM_ViewMan::showPreferencesPane() {
    static constexpr char paneName[] = "preferencesPane";
    if (!rootControl)
        return;
    // The page is loaded once and only shown again after that. It is looked up anew below, because
    // loading may fail.
    if (!findControl(paneName)) {
        AM_STD::debugLog("rootControl.name %s", rootControl->getName());
        loadSetupFile(getPath(AM_ViewPath_PreferencesMenu), false,
                      findControl("MainPane") ? "MainPane" : rootControl->getName());
    }
    if (AM_ViewControl* pane = findControl(paneName))
        pane->setVisibleInLayers(true, 1, false);
    else
        AM_STD::debugLog("preferencesPane still not loaded!!");
}
