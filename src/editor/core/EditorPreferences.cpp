/*
 * Passes one editor's reads and writes of preferences on to the view that its view manager
 * provides, naming this object as the one that asks. The view is fetched anew on each call. While
 * there is none, writes are dropped and reads give null, an empty text or the caller's default.
 * Typed getters go through getString(), which stores a missing value as text before it is read
 * back.
 */
#include "editor/core/EditorPreferences.h"

#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "storage/Preferences.h"
#include "storage/PreferencesView.h"

#include <utility>

AM_PreferencesView* EditorPreferences::getView() const {
    AM_PreferencesView* const view = viewMan.getPreferencesView();
    if (!view)
        AM_STD::debugLog("no Inst rec to provide for prefs");
    return view;
}

void EditorPreferences::setPreference(const char* group, const char* key, const char* value, int id, int kind,
                                      bool store) {
    AM_PreferencesView* const view = getView();
    if (!view)
        return;
    // Reading the file is no choice of the user's: who has chosen a skin for this song keeps it.
    const bool isChoice = !AM_Preferences::isLoading();
    view->setPreference(group, key, value, id, kind, viewMan.getProcessDescription(), store, isChoice, this);
    // Comes after the change, so that a listener who reads the preference finds the new value.
    view->tellListeners(this);
}

/// As it is until the thread asks for the next one.
static const char* keep(std::string text) {
    // getPreference() and getAuthor() share this one buffer, so a caller who needs two results at
    // once must copy the first.
    static thread_local std::string kept;
    kept = std::move(text);
    return kept.c_str();
}

const char* EditorPreferences::getPreference(const char* group, const char* key, int id) {
    AM_PreferencesView* const view = getView();
    std::optional<std::string> stored = view ? view->getPreferenceValue(group, key, id, this) : std::nullopt;
    return stored ? keep(std::move(*stored)) : nullptr;
}

void EditorPreferences::setAuthor(const char* text) {
    if (AM_PreferencesView* const view = getView())
        view->setAuthor(text);
}

const char* EditorPreferences::getAuthor() const {
    AM_PreferencesView* const view = getView();
    return view ? keep(view->getAuthor()) : "";
}

void EditorPreferences::setQuietly(const char* group, const char* key, const char* value, int id, int type,
                                   bool store) {
    AM_PreferencesView* const view = getView();
    if (!view)
        return;
    // The engine reports all its settings to every editor that opens: most are in the file already.
    const bool isStored = view->getPreferenceValue(group, key, id, this) == value;
    view->setPreference(group, key, value, id, type, viewMan.getProcessDescription(), store && !isStored, false, this);
}

void EditorPreferences::writeDefaults(std::string& text) const {
    if (AM_PreferencesView* const view = getView())
        view->writeDefaults(text, this);
}

void EditorPreferences::forgetDefaults() {
    if (AM_PreferencesView* const view = getView())
        view->forgetDefaults(this);
}

void EditorPreferences::describe(const char* group, const char* key, int id, const AM_PreferenceDescription& entry) {
    AM_PreferencesView* const view = getView();
    if (!view)
        return;
    // An entry must exist before it can be described; for others this only leaves a line in the
    // log.
    if (!view->setPreferenceUIInf(group, key, id, entry, this))
        AM_STD::debugLog("AM_ViewMan::setPreferenceGUIInfo -> no such prederence found: %s %s %d", group, key, id);
}

void EditorPreferences::addListener(const char* group, const char* key, int id, AM_View_IPreferenceListener* listener) {
    if (AM_PreferencesView* const view = getView())
        view->registerListenerToPreference(group, key, id, listener, this);
}

void EditorPreferences::removeListener(const char* group, const char* key, int id,
                                       AM_View_IPreferenceListener* listener) {
    if (AM_PreferencesView* const view = getView())
        view->unregisterListenerToPreference(group, key, id, listener);
}

std::string EditorPreferences::getString(const char* group, const char* key, int id, const char* defaultValue,
                                         int type) {
    if (const char* const stored = getPreference(group, key, id))
        return stored;
    setPreference(group, key, defaultValue, id, type, true);
    return defaultValue;
}

int EditorPreferences::getInt(const char* group, const char* key, int id, int defaultValue, int type) {
    int value = defaultValue;
    // The default is handed over as text and stays in `value` if the scan writes nothing.
    AM_STD::scanInt(getString(group, key, id, AM_STD::formatText("%d", defaultValue).c_str(), type).c_str(), &value);
    return value;
}

float EditorPreferences::getFloat(const char* group, const char* key, int id, float defaultValue, int type) {
    float value = defaultValue;
    // The text has six decimals, so a default of 0.1234567 is stored as 0.123457. The first call
    // reads that text as well and gives the same number as later ones.
    AM_STD::scanFloat(getString(group, key, id, AM_STD::formatText("%f", defaultValue).c_str(), type).c_str(), &value);
    return value;
}

float EditorPreferences::getSkinDefault(const char* group, const char* key, float defaultValue) const {
    AM_PreferencesView* const view = getView();
    // Unlike getFloat(), this stores nothing when the skin has no such default.
    if (const auto text = view ? view->getSkinDefault(group, key, 0, this) : std::nullopt)
        AM_STD::scanFloat(text->c_str(), &defaultValue);
    return defaultValue;
}
