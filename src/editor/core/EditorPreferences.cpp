#include "editor/core/EditorPreferences.h"

#include "editor/core/ViewMan.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "storage/Preferences.h"
#include "storage/PreferencesView.h"

#include <cstring>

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
    // Reading the file again is no choice of the user's: who has chosen a skin for this song keeps it.
    const char* const stored = view->getPreferenceValue(group, key, id);
    const bool isKnown = AM_Preferences::isLoading() && stored && !std::strcmp(stored, value);
    view->setPreference(group, key, value, id, kind, viewMan.getProcessDescription(), store, !isKnown);
}

const char* EditorPreferences::getPreference(const char* group, const char* key, int id) {
    AM_PreferencesView* const view = getView();
    return view ? view->getPreferenceValue(group, key, id) : nullptr;
}

void EditorPreferences::setAuthor(const char* text) {
    if (AM_PreferencesView* const view = getView())
        view->setAuthor(text);
}

const char* EditorPreferences::getAuthor() const {
    AM_PreferencesView* const view = getView();
    return view ? view->getAuthor() : "";
}

void EditorPreferences::setQuietly(const char* group, const char* key, const char* value, int id, int type,
                                   bool store) {
    AM_PreferencesView* const view = getView();
    if (!view)
        return;
    // The engine reports all its settings to every editor that opens: most are in the file already.
    const char* const stored = view->getPreferenceValue(group, key, id);
    const bool isStored = stored && !std::strcmp(stored, value);
    view->setPreference(group, key, value, id, type, viewMan.getProcessDescription(), store && !isStored, false);
}

void EditorPreferences::describe(const char* group, const char* key, int id, const AM_PreferenceDescription& entry) {
    AM_PreferencesView* const view = getView();
    if (!view)
        return;
    if (AM_PreferenceRecord* const record = view->getSetupPreferences(group, key, id))
        view->setPreferenceUIInf(record, &entry);
    else
        AM_STD::debugLog("AM_ViewMan::setPreferenceGUIInfo -> no such prederence found: %s %s %d", group, key, id);
}

void EditorPreferences::addListener(const char* group, const char* key, int id, AM_View_IPreferenceListener* listener) {
    if (AM_PreferencesView* const view = getView())
        view->registerListenerToPreference(view->getSetupPreferences(group, key, id), listener);
}

void EditorPreferences::removeListener(const char* group, const char* key, int id,
                                       AM_View_IPreferenceListener* listener) {
    if (AM_PreferencesView* const view = getView())
        view->unregisterListenerToPreference(view->getSetupPreferences(group, key, id), listener);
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
    AM_STD::scanInt(getString(group, key, id, AM_STD::formatText("%d", defaultValue).c_str(), type).c_str(), &value);
    return value;
}

float EditorPreferences::getFloat(const char* group, const char* key, int id, float defaultValue, int type) {
    float value = defaultValue;
    AM_STD::scanFloat(getString(group, key, id, AM_STD::formatText("%f", defaultValue).c_str(), type).c_str(), &value);
    return value;
}

float EditorPreferences::getSkinDefault(const char* group, const char* key, float defaultValue) const {
    AM_PreferencesView* const view = getView();
    if (const char* const text = view ? view->getSkinDefault(group, key, 0) : nullptr)
        AM_STD::scanFloat(text, &defaultValue);
    return defaultValue;
}
