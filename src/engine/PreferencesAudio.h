#pragma once

#include "model/Object.h"
#include "model/ProcessDescription.h"
#include "storage/AudioPrefEnum.h"
#include "storage/MidiAssignMap.h"

#include <memory>
#include <mutex>
#include <string>

class AM_InterComObject;

/// What all engines of a product share of their player's choices: preferences that concern the sound, and the MIDI
/// controllers' assignments. Any thread but the audio thread may use it.
class AM_PreferencesAudio final : public AM_Object {
public:
    /// The one of that product, made when there is none; null when there are too many.
    static AM_PreferencesAudio* getInstance(const AM_ProcessDescription& description);
    static void destroy(AM_PreferencesAudio* instance);

    ~AM_PreferencesAudio() override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    const char* getName() const override { return "Preferences"; }

    AudioPreferenceList getAudioPreferences();
    const AudioPrefEnum* findPreference(const char* key);                   // null when unknown
    const AudioPrefEnum* setPreference(const char* key, const char* value); // the new value, null when unknown
    bool getPreference(const char* key, std::string& text);                 // "key:value"
    // Both split "key:value"; the second one is for what engines report.
    static bool decodeIntercomMessage(const std::string& text, std::string& key, std::string& value);
    static bool decodeAudioPreferenceStateIntercomMessage(const std::string& text, std::string& key,
                                                          std::string& value);
    /// Takes over what the preferences file says anew. Only the editor writes it.
    void loadPreferences(const AM_ProcessDescription& description);

    MidiAssignMap& getMidiAssignMap() { return midiAssignMap; }
    AM_FilePath getMidiAssignPath() const;
    bool loadMidiAssignMap(AM_Filesystem& filesystem, AM_IParameterProvider& provider);
    /// Takes over what other processes have changed in the file.
    void updateMidiAssignMap(AM_Filesystem& filesystem, AM_IParameterProvider& provider);
    /// What other processes have changed in the file stays, and arrives here. The user hears of a failure.
    void saveMidiAssignMap(AM_Filesystem& filesystem, AM_IParameterProvider& provider, AM_InterComObject* interCom);

    /// Tells the editor that the assignments' file has changed.
    static void sendUpdateMessage(AM_InterComObject* interCom);
    /// Does what an editor asks for: changes, adds or deletes an assignment.
    void receiveCom(const std::string& subject, const std::string& text, AM_InterComObject* interCom,
                    AM_IParameterProvider& provider, const std::shared_ptr<AM_Filesystem>& filesystem);

private:
    explicit AM_PreferencesAudio(const AM_ProcessDescription& description);
    bool editAssigns(const std::string& subject, const std::string& text, AM_IParameterProvider& provider);

    const AM_ProcessDescription description;
    std::mutex lock; // guards the preferences
    AudioPreferenceList preferences;
    std::mutex fileLock;                 // for whoever reads the file
    AudioPreferenceList filePreferences; // as it had them last
    MidiAssignMap midiAssignMap;
};
