#pragma once

#include "platform/Files.h"
#include "storage/PreferencesStorage.h"

#include <list>
#include <string>
#include <string_view>
#include <vector>

struct AM_ProcessDescription;

class AM_View_IPreferenceListener;

/// How the preferences pane offers a preference, and who listens to it.
struct AM_PreferenceUIInfo {
    struct Listener {
        AM_View_IPreferenceListener* listener;
        const void* editor; // in which it lives
        bool hasNews = false;
    };

    int kind = -1; // 2 a list of choices
    std::vector<std::string> choices;
    std::vector<Listener> listeners;
};

struct AM_PreferenceRecord {
    static constexpr size_t maxTextLength = 31;

    std::string group, key, value;
    int id = 0;
    int type = 0;
    bool changed = false; // by the user, since the file was last read or written
    AM_PreferenceUIInfo uiInfo;

    bool isFor(std::string_view group, std::string_view key, int id) const {
        return this->id == id && this->group == group && this->key == key;
    }
};

/// A product's preferences file in its support folder, shared by all instances.
namespace AM_Preferences {

/// Reads the file into the storage; false when there is none.
bool loadPreferences(const AM_ProcessDescription& description, AM_IPreferencesStorage& storage);

/// Held from loadPreferences to storePreferences, so that other processes' changes in between aren't lost.
[[nodiscard]] platform::FolderLock lockPreferences(const AM_ProcessDescription& description);

/// Gives the file its new content in one step. After a failure, which returns false, the old one is still there; the
/// user hears of it when he has changed something.
bool storePreferences(const char* fileName, const std::list<AM_PreferenceRecord>& records,
                      const AM_ProcessDescription& description, const char* author, bool hasUserChanges = false);

/// Whether this thread is inside loadPreferences: what the storage hears then must not be stored again.
bool isLoading();

/// Reads lines of a preferences file.
void setPreferencesFromText(const char* text, int length, AM_IPreferencesStorage& storage);
/// Hands over one preference, "group:key:value"; false when the text isn't made of three parts.
bool setPreferenceFromProperty(int id, const char* value, AM_IPreferencesStorage& storage);

} // namespace AM_Preferences
