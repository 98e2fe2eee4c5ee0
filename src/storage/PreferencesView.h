#pragma once

#include "model/Object.h"
#include "storage/MidiAssignMap.h"
#include "storage/PreferenceListener.h"
#include "storage/Preferences.h"

#include <map>
#include <mutex>
#include <optional>

/// The preferences of one product as its editors share them, and the defaults that the skin of each announces: an
/// editor is known by a pointer of its own. Hosts can give each editor a thread of its own, so answers are copies, and
/// listeners are told by their own editor.
class AM_PreferencesView final : public AM_Object {
public:
    /// The instance of that name, made when there is none; null when there are too many.
    static AM_PreferencesView* getInstance(const char* name);
    static void destroy(AM_PreferencesView* instance);

    ~AM_PreferencesView() override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    const char* getName() const override { return "Preferences"; }

    /// Sets a preference, or makes it: of the types 0, 1 and 3 one for the file, of others a default of the skin, which
    /// leaves the user's choice alone.
    /// With `notify` there is news for the listeners of one that isn't new. False when the file couldn't be written.
    bool setPreference(const char* group, const char* key, const char* value, int id, int type,
                       const AM_ProcessDescription& description, bool store, bool notify, const void* editor = nullptr);
    std::optional<std::string> getPreferenceValue(const char* group, const char* key, int id,
                                                  const void* editor = nullptr);
    std::optional<std::string> getSkinDefault(const char* group, const char* key, int id, const void* editor = nullptr);
    std::vector<AM_PreferenceRecord> getPreferences(); // for the file, the newest first

    /// The author that new presets get.
    std::string getAuthor();
    void setAuthor(const char* text);

    /// Writes the file. What another process has changed in it meanwhile stays.
    bool storePreferences(const AM_ProcessDescription& description);
    /// Appends the defaults to the text of a skin.
    void writeDefaults(std::string& skin, const void* editor = nullptr);
    void forgetDefaults(const void* editor);

    /// The editors' copy of the product's MIDI assignments.
    MidiAssignMap& getMidiAssignMap() { return midiAssignMap; }
    bool loadMidiAssignMap(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider);

    // These do nothing for a preference that doesn't exist.
    bool setPreferenceUIInf(const char* group, const char* key, int id, const AM_PreferenceDescription& description,
                            const void* editor = nullptr);
    void registerListenerToPreference(const char* group, const char* key, int id, AM_View_IPreferenceListener* listener,
                                      const void* editor);
    void unregisterListenerToPreference(const char* group, const char* key, int id,
                                        AM_View_IPreferenceListener* listener);
    void unregisterListener(AM_View_IPreferenceListener* listener); // from all
    /// Each editor calls it after its own changes and on every tick.
    void tellListeners(const void* editor);

private:
    struct News {
        AM_View_IPreferenceListener* listener;
        std::string key, value;
    };

    explicit AM_PreferencesView(const char* name);
    bool storePreferences(const AM_ProcessDescription& description, AM_PreferenceRecord* added);
    static AM_PreferenceRecord* find(std::list<AM_PreferenceRecord>& list, const char* group, const char* key, int id);
    AM_PreferenceRecord* getSetupPreferences(const char* group, const char* key, int id,
                                             const void* editor); // null when unknown
    std::vector<std::list<AM_PreferenceRecord>*> getLists();
    std::optional<News> takeNews(const void* editor);

    std::recursive_mutex lock; // of what follows
    std::string name;
    std::string author;
    bool authorChanged = false; // since the file was last read or written
    std::list<AM_PreferenceRecord> setupList;
    std::map<const void*, std::list<AM_PreferenceRecord>> defaults; // of each editor's skin
    MidiAssignMap midiAssignMap;                                    // has a lock of its own
};
