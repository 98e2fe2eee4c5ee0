#pragma once

#include "model/Object.h"
#include "storage/MidiAssignMap.h"
#include "storage/PreferenceListener.h"
#include "storage/Preferences.h"

/// The preferences of one product as its editors share them, and the defaults that its skin announces. Belongs to the
/// GUI thread.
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
    /// Listeners hear of changes only. False when the file couldn't be written.
    bool setPreference(const char* group, const char* key, const char* value, int id, int type,
                       const AM_ProcessDescription& description, bool store, bool notify);
    AM_PreferenceRecord* getSetupPreferences(const char* group, const char* key, int id); // null when unknown
    const char* getPreferenceValue(const char* group, const char* key, int id);           // null when unknown
    const char* getSkinDefault(const char* group, const char* key, int id);               // the same

    // The preferences for the file, the newest first
    int getNumPreferences() const { return static_cast<int>(setupList.size()); }
    AM_PreferenceRecord* getPreferenceAt(int index);

    /// The author that new presets get.
    const char* getAuthor() const { return author.c_str(); }
    void setAuthor(const char* text);

    /// Writes the file. What another process has changed in it meanwhile stays.
    bool storePreferences(const AM_ProcessDescription& description);
    /// Appends the defaults to the text of a skin.
    void writeDefaults(std::string& skin) const;

    /// The editors' copy of the product's MIDI assignments.
    MidiAssignMap& getMidiAssignMap() { return midiAssignMap; }
    bool loadMidiAssignMap(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider);

    void setPreferenceUIInf(AM_PreferenceRecord* record, const AM_PreferenceDescription* description);
    void registerListenerToPreference(AM_PreferenceRecord* record, AM_View_IPreferenceListener* listener);
    void unregisterListenerToPreference(AM_PreferenceRecord* record, AM_View_IPreferenceListener* listener);
    void unregisterListener(AM_View_IPreferenceListener* listener); // from all records

private:
    explicit AM_PreferencesView(const char* name);
    bool storePreferences(const AM_ProcessDescription& description, AM_PreferenceRecord* added);
    static AM_PreferenceRecord* find(std::list<AM_PreferenceRecord>& list, const char* group, const char* key, int id);

    std::string name;
    std::string author;
    bool authorChanged = false; // since the file was last read or written
    std::list<AM_PreferenceRecord> setupList, defaultsList;
    MidiAssignMap midiAssignMap;
};
