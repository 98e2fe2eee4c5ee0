#pragma once

#include "storage/AudioPrefEnum.h"
#include "storage/PreferencesStorage.h"

/// Takes from a preferences file what concerns the engine.
class AudioPreferenceExtractor final : public AM_IPreferencesStorage {
public:
    explicit AudioPreferenceExtractor(AudioPreferenceList& list) : list(list) {}

    void setPreference(const char* group, const char* key, const char* value, int id, int kind, bool store) override;
    const char* getPreference(const char* group, const char* key, int id) override { return nullptr; }
    void setAuthor(const char* text) override {}

private:
    AudioPreferenceList& list;
};
