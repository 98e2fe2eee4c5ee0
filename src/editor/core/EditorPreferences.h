#pragma once

#include "storage/PreferencesStorage.h"

#include <string>

class AM_PreferencesView;
class AM_View_IPreferenceListener;
class AM_ViewMan;
struct AM_PreferenceDescription;

/// The preferences that all open editors of the product share, as one editor reads and changes them. What reads the
/// preferences file writes here, too.
class EditorPreferences final : public AM_IPreferencesStorage {
public:
    explicit EditorPreferences(AM_ViewMan& viewMan) : viewMan(viewMan) {}

    void setPreference(const char* group, const char* key, const char* value, int id, int kind, bool store) override;
    const char* getPreference(const char* group, const char* key, int id) override;
    void setAuthor(const char* text) override;
    const char* getAuthor() const;

    /// Tells no listener.
    void setQuietly(const char* group, const char* key, const char* value, int id, int type, bool store);
    /// How pages show it.
    void describe(const char* group, const char* key, int id, const AM_PreferenceDescription& entry);
    void addListener(const char* group, const char* key, int id, AM_View_IPreferenceListener* listener);
    void removeListener(const char* group, const char* key, int id, AM_View_IPreferenceListener* listener);

    /// What isn't stored yet is stored with the default.
    int getInt(const char* group, const char* key, int id, int defaultValue, int type);
    float getFloat(const char* group, const char* key, int id, float defaultValue, int type);
    std::string getString(const char* group, const char* key, int id, const char* defaultValue, int type);
    /// What new controls begin with, as the skin's DEFAULT lines have it.
    float getSkinDefault(const char* group, const char* key, float defaultValue) const;
    void writeDefaults(std::string& text) const; // for the skin
    void forgetDefaults();

private:
    AM_PreferencesView* getView() const; // null while the editor has none

    AM_ViewMan& viewMan;
};
