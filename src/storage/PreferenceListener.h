#pragma once

#include <string>
#include <vector>

/// A preference as its owner announces it.
struct AM_PreferenceDescription {
    std::string group, key, defaultValue;
    int id = 0;
    int type = 0;
    std::vector<std::string> choices;
};

/// What has preferences of its own, or hears of changes to those it is registered for.
class AM_View_IPreferenceListener {
public:
    virtual ~AM_View_IPreferenceListener() = default;
    virtual void collectPreferences(std::vector<AM_PreferenceDescription>& list) {}
    virtual void notifyPreferenceChanged(const char* key, const char* value) {}
    virtual bool listensToPreference(const char* key) { return false; }
};
