#pragma once

/// Receives what a preferences file holds, and answers what is known.
class AM_IPreferencesStorage {
public:
    static constexpr int audioKind = 3; // the preference belongs to the engine

    virtual ~AM_IPreferencesStorage() = default;
    /// With `store` the change is also written to the file.
    virtual void setPreference(const char* group, const char* key, const char* value, int id, int kind, bool store) = 0;
    virtual const char* getPreference(const char* group, const char* key, int id) = 0; // null when unknown
    virtual void setAuthor(const char* text) = 0;
};
